// From the new driver to its end: finds the scanner that is configured and sets up all settings for its model
#include "KorClassLib/throw_error.h"
#include "platform/isis.h"
#include "platform/module_exports.h"
#include "sdklib/debug_log.h"
#include "sdklib/driver_base.h"
#include "sdklib/localisation.h"
#include "sdklib/setscan_ini.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_base.h"
#include <algorithm>
#include <cstring>
#include <strings.h>

namespace {

// They serve the choice of a scanner, so they exist before one is chosen.
bool IsEarlyTag(const SDKTagBaseC& tag) {
    static constexpr const char* Names[] = {"ScannerID", "Configurations", "Rescan",          "Config_1", "Config_2",
                                            "Config_3",  "Config_4",       "DefaultPageSize", "WiaHandle"};
    return std::ranges::any_of(Names, [&](const char* name) { return std::strcmp(name, tag.GetName()) == 0; });
}

int FindModel(const std::string& name) { // -1: unknown
    for (int model = FIRST_MODEL; !ModelName(model).empty(); ++model)
        if (lstrcmpiA(ModelName(model).c_str(), name.c_str()) == 0) return model;
    return -1;
}
// One model's name may begin another's.
int FindModelAtStart(const std::string& text) {
    int found = -1;
    size_t longest = 0;
    for (int model = FIRST_MODEL; !ModelName(model).empty(); ++model) {
        const std::string name = ModelName(model);
        if (name.size() <= longest || strncasecmp(text.c_str(), name.c_str(), name.size()) != 0) continue;
        found = model;
        longest = name.size();
    }
    return found;
}

void SetTimeout(SDKDriverBaseC& driver, int parameter, int whenMissing) {
    const ModelTable anyModel(driver.GetModelParameterTable(), FIRST_MODEL);
    driver.GetDevice().SetTimeout(anyModel.GetLong(parameter, whenMissing));
}

bool OpenScanner(SDKDriverBaseC& driver, const std::string& connection) {
    driver.InitializeDevice();
    SDKDeviceBaseC& device = driver.GetDevice();
    try {
        device.Open(connection);
    } catch (int) {
        return false;
    }
    if (driver.MatchesModel() && driver.IsModelAccepted()) {
        driver.m_szConnection = connection;
        return true;
    }
    device.Close();
    return false;
}

// The model and the connection that the user chose last
bool OpenConfiguredScanner(SDKDriverBaseC& driver) {
    SDKTagBaseC* const scanner = driver.FindTagNE(TagId::ScannerID);
    std::string name = scanner ? scanner->GetAscii() : "";
    if (name.empty()) name = ReadSetscanText(driver, "Model");
    const std::string connection = ReadSetscanText(driver, "Connection");
    const int model = name.empty() || connection.empty() ? -1 : FindModel(name);
    if (model < 0) return false;
    driver.m_nModelStringId = model;
    if (!OpenScanner(driver, connection)) return false;
    driver.TagSetAscii(TagId::ScannerID, name);
    return true;
}

// The only scanner there is needs no choice.
bool ConfigureOnlyScanner(SDKDriverBaseC& driver) {
    const LocaleContextGuard context(&driver);
    SDKTagBaseC* const connection = driver.FindTagNE(TagId::Config_1);
    if (!connection) return false;
    auto& list = driver.m_DeviceList;
    const bool useConfigured = std::exchange(list.useConfigured, false);
    const Choice found = connection->GetChoice();
    if (found.kind == ChoiceKind::List && found.GetCount() == 1) {
        const std::string scanner = found.GetAscii(0); // "Orvik TQ-3410 on SCSI 3"
        if (scanner != Translate(&driver, "No Devices Found")) {
            EvenIfUnkept([&] { connection->SetAscii(scanner); });
            if (const int model = FindModelAtStart(scanner); model >= 0) {
                driver.TagSetAscii(TagId::ScannerID, ModelName(model));
                driver.m_nModelStringId = model;
                list.useConfigured = useConfigured;
                return true;
            }
        }
    }
    list = {.built = false, .useConfigured = false};
    return false;
}

// Some hosts have no active window while they start the driver.
HWND FindHostWindow() {
    HWND window = GetActiveWindow();
    if (window) return window;
    SDKDebugPrint(GeneralLog, "No parent window found, probably capture, trying to locate Capture dialog");
    window = FindWindowA("CaptureMain", nullptr);
    SDKDebugPrint(GeneralLog, "FindWindow returned %04zx", reinterpret_cast<intptr_t>(window));
    if (window) return window;
    SDKDebugPrint(GeneralLog, "No parent window found, probably exchange, trying to locate Exchange dialog");
    window = FindWindowA(nullptr, "Acrobat Exchange");
    SDKDebugPrint(GeneralLog, "FindWindow returned %04zx", reinterpret_cast<intptr_t>(window));
    return window;
}

void FindScanner(SDKDriverBaseC& driver) {
    constexpr int MostAttempts = 10;
    bool hasAsked = false;
    for (int attempts = 0; !OpenConfiguredScanner(driver);) {
        if (ConfigureOnlyScanner(driver)) {
            if (++attempts > MostAttempts) ThrowError(PixError::NoScanner);
            continue;
        }
        if (hasAsked) ThrowError(PixError::NoScanner);
        SDKDebugPrint(GeneralLog, "Driver needs to be configured - preparing to display configure dialog.");
        driver.ConfigureDialog(FindHostWindow());
        hasAsked = true;
    }
}

// ---- Settings ----

struct CachedTag {
    SDKTagBaseC* CachedTags::*tag;
    int id; // 0: found by name
    const char* name;
    bool isRequired = false;
};
using T = CachedTags;
constexpr bool Required = true;
constexpr CachedTag Cached[] = {
    {&T::m_pWindowTag, 0, "Window", Required},
    {&T::m_pWindowCountFrontTag, 0, "WindowCountFront"},
    {&T::m_pWindowCountBackTag, 0, "WindowCountBack"},
    {&T::m_pScanTypeTag, 1300, "ScanType"},
    {&T::m_pScanOrientationTag, 275, "ScanOrientation"},
    {&T::m_pDataOrientationTag, 276, "DataOrientation"},
    {&T::m_pTag5409, 5409, ""},
    {&T::m_pTag5408, 5408, ""},
    {&T::m_pBarcodeEnabledTag, 0, "BarcodeEnabled"},
    {&T::m_pBarcodeParametersTag, 0, "BarcodeParameters"},
    {&T::m_pPatchcodeEnabledTag, 0, "PatchcodeEnabled"},
    {&T::m_pPatchcodeParametersTag, 0, "PatchcodeParameters"},
    {&T::m_pSamplesPerPixelTag, 277, "SamplesPerPixel", Required},
    {&T::m_pBitsPerSampleTag, 258, "BitsPerSample", Required},
    {&T::m_pCompressionTag, 259, "Compression", Required},
    {&T::m_pGroup3OptionsTag, 292, "Group3Options"},
    {&T::m_pPhotoMetricTag, 262, "PhotoMetric", Required},
    {&T::m_pColorReductMethodTag, 4159, "ColorReductMethod"},
    {&T::m_pScanBitsPerPixelTag, 5412, "ScanBitsPerPixel"},
    {&T::m_pModeLimitTag, 5371, "ModeLimit"},
    {&T::m_pNopageTimeoutTag, 5361, "NopageTimeout"},
    {&T::m_pJobSepDetectedTag, 1448, "JobSepDetected"},
    {&T::m_pXResolutionTag, 282, "XResolution", Required},
    {&T::m_pYResolutionTag, 283, "YResolution", Required},
    {&T::m_pTag1294, 1294, "PageSize", Required},
    {&T::m_pImageWidthTag, 256, "ImageWidth", Required},
    {&T::m_pImageLengthTag, 257, "ImageLength", Required},
    {&T::m_pXPositionInchTag, 0, "XPositionInch", Required},
    {&T::m_pYPositionInchTag, 0, "YPositionInch", Required},
    {&T::m_pImageWidthInchTag, 0, "ImageWidthInch", Required},
    {&T::m_pImageLengthInchTag, 0, "ImageLengthInch", Required},
    {&T::m_pTag5777, 5777, ""},
    {&T::m_pEndorserIncStartTag, 1412, "EndorserIncStart"},
    {&T::m_pTag1770, 1770, ""},
    {&T::m_pTag1771, 1771, ""},
    {&T::m_pTag1772, 1772, ""},
};

void CacheTags(SDKDriverBaseC& driver) {
    for (const CachedTag& cached : Cached) {
        SDKTagBaseC*& tag = driver.*cached.tag;
        tag = cached.id != 0 ? driver.FindTagNE(cached.id) : driver.FindTagByNameNE(cached.name);
        if (!tag && cached.isRequired) ThrowError(PixError::NoSuchTag);
    }
}

void IdentifyTags(SDKDriverBaseC& driver) {
    driver.m_nIsisTags = 0;
    for (TagRegistryEntry& entry : driver.m_Tags) {
        if (!IsEarlyTag(*entry.tag)) entry.id = entry.tag->GetTagId();
        if (entry.id != 0) ++driver.m_nIsisTags;
        SDKDebugPrint(GeneralLog, "tagid = 0x%x, name = \"%s\"\n", entry.id, entry.tag->GetName());
    }
}

void InitializeTags(SDKDriverBaseC& driver) {
    for (const TagRegistryEntry& entry : driver.m_Tags)
        if (!IsEarlyTag(*entry.tag)) entry.tag->Initialize();
}

// Not those that name the scanner
bool HasDefault(const TagRegistryEntry& entry) {
    return entry.id != TagId::ScannerID && (entry.id < 0x600 || entry.id > 0x604) && entry.id != 0x7FFF &&
           std::strcmp(entry.tag->GetName(), "Rescan") != 0;
}
} // namespace

void SDKDriverBaseC::InitializeDevice() {
    if (m_bDeviceInitialized) return;
    GetDevice().Initialize(0);
    SetTimeout(*this, ModelParameter::SearchTimeout, 1000);
    m_bDeviceInitialized = true;
}
bool SDKDriverBaseC::MatchesModel() {
    using namespace ModelParameter;
    const ModelTable model(GetModelParameterTable(), m_nModelStringId);
    return GetDevice().Match(model.GetText(InquiryTemplate, ""), model.GetText(InquiryMask, ""),
                             model.GetLong(InquiryLength, 36));
}
bool SDKDriverBaseC::IsModelAccepted() {
    const ModelTable model(GetModelParameterTable(), m_nModelStringId);
    return GetDevice().IsNoDevice() || IsDeviceAccepted(model.GetText(ModelParameter::InquiryTemplate, ""));
}

void SDKDriverBaseC::NewDriver() {
    SDKDebugPrint(MessageLog, "NewDriver\n");
    const LocaleContextGuard context(this);
    isis::SetLocalisationFile((GetModuleBaseName() + ".loc").c_str());
    m_nIsisTags = 0;
    for (TagRegistryEntry& entry : m_Tags) {
        if (!IsEarlyTag(*entry.tag)) continue;
        entry.tag->Initialize();
        entry.id = entry.tag->GetTagId();
        entry.tag->SetDefault();
        if (entry.id != 0) ++m_nIsisTags;
    }
    SDKDebugPrint(MessageLog, "Done w/NewDriver\n");
    m_Thresholder = {};
    m_bDriverStarted = false;
}

void SDKDriverBaseC::DriverPerms(const std::string& model, int permissions) {
    SDKDebugPrint(MessageLog, "DriverPerms(model=%s  dwDrvPerm=0x%x)", model.c_str(), permissions);
    SDKTagBaseC* const scanner = FindTagNE(TagId::ScannerID);
    if (!model.empty() && scanner) scanner->SetAscii(model);
}

bool SDKDriverBaseC::IsDeviceAccepted(const std::string&) { return true; }

void SDKDriverBaseC::StartDriver() {
    SDKDebugPrint(MessageLog, "StartDriver\n");
    if (m_hScanThread) ScanAheadClearInternal(); // a scan uses the settings, which begin afresh
    m_bDriverStarted = false;
    constexpr unsigned Hour = 3'600'000;
    m_dwLastNoPageTick = GetTickCount() - Hour;
    FindScanner(*this);
    SetTimeout(*this, ModelParameter::Timeout, 25'000);
    GetModelCapabilities();

    IdentifyTags(*this);
    CacheTags(*this);
    InitializeTags(*this);
    for (const TagRegistryEntry& entry : m_Tags)
        if (HasDefault(entry)) entry.tag->SetDefault();
    m_bWindowsSwitchable = m_pWindowTag->GetChoice().GetCount() > 1;

    ReleaseThresholder(m_Thresholder);
    m_Thresholder.m_aModes.clear();
    if (m_bSoftThreshold) LoadThresholder(m_Thresholder);
    m_bDriverStarted = true;
}

void SDKDriverBaseC::EndDriver() {
    SDKDebugPrint(MessageLog, "EndDriver\n");
    if (m_bDeviceInitialized) {
        ScanAheadClearInternal();
        GetDevice().Terminate();
    }
    ReleaseThresholder(m_Thresholder);
}
