#include "sdklib/chain/image_processing.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/driver_base.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/typed_tag.h"

namespace {
constexpr CLSID ObjectClass{0xCC533B32, 0xF4D8, 0x11D1, {0x84, 0x93, 0x00, 0x60, 0x97, 0x93, 0x3B, 0x36}},
    HelpFileClass{0x27F8C0C5, 0x2D7C, 0x11D2, {0x84, 0xB8, 0x00, 0x60, 0x97, 0x93, 0x3B, 0x36}};

struct ItemKind {
    CLSID type;
    IID face; // by which an item of this kind is known
    SDKTagBaseC* CachedTags::*enabled;
    SDKTagBaseC* CachedTags::*parameters;
};
constexpr ItemKind Kinds[] = {
    {{0x603804C6, 0x0181, 0x11D2, {0x84, 0xA3, 0x00, 0x60, 0x97, 0x93, 0x3B, 0x36}},
     {0x603804C5, 0x0181, 0x11D2, {0x84, 0xA3, 0x00, 0x60, 0x97, 0x93, 0x3B, 0x36}},
     &CachedTags::m_pBarcodeEnabledTag,
     &CachedTags::m_pBarcodeParametersTag},
    {{0xCDB28ED4, 0x98B4, 0x40EA, {0xBB, 0xED, 0xD7, 0x11, 0xEA, 0xA7, 0xB5, 0xB7}},
     {0x8E6FD02D, 0x2CEF, 0x4D4F, {0xA6, 0x6E, 0xB9, 0x3D, 0x65, 0xE2, 0xDC, 0xA2}},
     &CachedTags::m_pPatchcodeEnabledTag,
     &CachedTags::m_pPatchcodeParametersTag},
};
const ItemKind& FactsOf(IpKind kind) { return Kinds[static_cast<int>(kind)]; }

template <class Face> IpPtr<Face> Create(const CLSID& type) { // null: not installed
    void* object = nullptr;
    CoCreateInstance(type, nullptr, CLSCTX_INPROC_SERVER | CLSCTX_INPROC_HANDLER | CLSCTX_LOCAL_SERVER, type, &object);
    return IpPtr<Face>(static_cast<Face*>(object));
}

std::u16string Wide(const std::string& text) {
    std::u16string wide(text.size() + 1, u'\0');
    wide.resize(std::max(MultiByteToWideChar(CP_ACP, 0, text.c_str(), -1, wide.data(), wide.size()) - 1, 0));
    return wide;
}
std::string Narrow(const WCHAR* wide) {
    std::string text(std::max(WideCharToMultiByte(CP_ACP, 0, wide, -1, nullptr, 0, nullptr, nullptr), 1), '\0');
    WideCharToMultiByte(CP_ACP, 0, wide, -1, text.data(), text.size(), nullptr, nullptr);
    text.pop_back();
    return text;
}

bool IsOn(SDKTagBaseC* tag) { return ValueOf(tag, 0) != 0; }
void Check(HRESULT result) {
    if (result < 0) ThrowError(PixError::Software);
}
} // namespace

std::pair<IpPtr<IIpUnknown>, int> FindIpItem(IIpObject& object, IpKind kind) {
    int count = 0;
    if (object.GetCount(&count) < 0) count = 0;
    for (int index = count; index > 0; --index) {
        IIpUnknown* item = nullptr;
        if (object.GetItem(index, &item) < 0 || !item) continue;
        const IpPtr<IIpUnknown> owner(item);
        void* found = nullptr;
        if (item->QueryInterface(FactsOf(kind).face, &found) >= 0 && found)
            return {IpPtr<IIpUnknown>(static_cast<IIpUnknown*>(found)), index};
    }
    return {};
}

// Without the item the chain still runs.
void AddIpItem(SDKDriverBaseC& driver, IIpObject& object, IpKind kind) {
    const ItemKind& facts = FactsOf(kind);
    if (!IsOn(driver.*facts.enabled) || FindIpItem(object, kind).first) return;
    const auto item = Create<IIpItem>(facts.type);
    if (!item) return;
    if (SDKTagBaseC* const parameters = driver.*facts.parameters)
        item->SetSettings(Wide(parameters->GetAscii()).c_str());
    int count = 0;
    if (object.GetCount(&count) >= 0) object.Insert(count + 1, item.get());
}

IpPtr<IIpObject> CreateIpObject(SDKDriverBaseC& driver) {
    auto object = Create<IIpObject>(ObjectClass);
    if (object && driver.m_pTag5408) object->SetSettings(Wide(driver.m_pTag5408->GetAscii()).c_str());
    return object;
}

void StoreIpSettings(SDKDriverBaseC& driver, IIpObject& object) {
    int count = 0;
    const WCHAR* settings = nullptr;
    Check(object.GetCount(&count));
    Check(object.GetSettings(&settings));
    if (driver.m_pTag5408) driver.m_pTag5408->SetAscii(Narrow(settings));
    if (driver.m_pTag5409) driver.m_pTag5409->SetLong(0, count != 0);
}

// The driver module has no dialog of its own for it.
void ShowPixipDialog(IpPtr<IIpObject> object, HWND parent) { object->ShowDialog(parent); }

// ---- In a filter chain ----

bool IsImageProcessingWanted(SDKDriverBaseC& driver) {
    return IsOn(driver.m_pTag5409) || IsOn(driver.m_pBarcodeEnabledTag) || IsOn(driver.m_pPatchcodeEnabledTag);
}

// Names of modules in the host system's notation: "|" between them, a module's value behind a comma
std::string SDKDriverBaseC::GetFilterChain() {
    static constexpr int Group4 = 4;
    const bool rotates = m_lRotationMode != 0 && GetRotationStep() != 1;
    auto* const compression = dynamic_cast<SDKTagLongC*>(m_pCompressionTag);
    if (IsImageProcessingWanted(*this)) {
        if (rotates) return "PIXROT,1|PIXIP";
        return compression && compression->GetForScan(0) == Group4 ? "G42RUN|RUN2RAS|PIXIP" : "PIXIP";
    }
    if (!rotates) return {};
    return compression && compression->GetLong(0) == Group4 ? "PIXROT" : "PIXROT,1";
}

static std::string ModuleFolder() {
    char windows[MAX_PATH] = "";
    GetWindowsDirectoryA(windows, sizeof windows);
    std::string folder = windows;
    if (folder.ends_with('\\')) folder.pop_back();
    return folder + "\\TAVRO\\";
}
enum ModuleUse : int { EndsUse = 0, BeginsUse = 768 };
static void TellModule(HMODULE module, ModuleUse use) {
    if (const auto entry = FindFunction<void (*)(int)>(module, "PixMain2")) entry(use);
}

ImageProcessing::ImageProcessing(SDKDriverBaseC& driver) : m_hModule(GetModuleHandleA("PIXIP.PXN")) {
    if (!m_hModule) {
        m_hModule = LoadLibraryA((ModuleFolder() + "PIXIP.PXN").c_str());
        m_bLoaded = m_hModule != nullptr;
    }
    if (m_hModule) {
        TellModule(m_hModule, BeginsUse);
        NameHelpFile(driver);
    }
    m_pObject = IsOn(driver.m_pTag5409) ? CreateIpObject(driver) : Create<IIpObject>(ObjectClass);
    if (!m_pObject) return;
    AddIpItem(driver, *m_pObject, IpKind::Barcode);
    AddIpItem(driver, *m_pObject, IpKind::PatchCode);
}
ImageProcessing::~ImageProcessing() {
    m_pObject.reset();
    if (!m_hModule) return;
    TellModule(m_hModule, EndsUse);
    if (m_bLoaded) FreeLibrary(m_hModule);
}

// The driver's own help file, or else the general one
void ImageProcessing::NameHelpFile(SDKDriverBaseC& driver) {
    const auto component = Create<IIpItem>(HelpFileClass);
    if (!component) return;
    for (const std::string& english : {driver.m_szModuleName + "_pixipdlg.hlp", std::string("pixipdlg.hlp")}) {
        const std::string name = Translate(&driver, english);
        const HANDLE file = CreateFileA((ModuleFolder() + name).c_str(), 0, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                                        OPEN_EXISTING, 0, nullptr);
        if (file == INVALID_HANDLE_VALUE) continue;
        CloseHandle(file);
        component->SetSettings(Wide(name).c_str());
        return;
    }
}
