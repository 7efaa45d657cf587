#include "sdklib/stream/thresholder.h"
#include "KorClassLib/shared_library.h"
#include "sdklib/debug_log.h"
#include <cstring>

static HMODULE Library(const SDKThresholderC& thresholder) { return static_cast<HMODULE>(thresholder.m_hModule); }

static bool BindFunctions(SDKThresholderC& thresholder) {
    const auto bind = [&](auto& function, const char* name) {
        function = FindFunction<std::remove_reference_t<decltype(function)>>(Library(thresholder), name);
        return function != nullptr;
    };
    return bind(thresholder.ThrVerLen, "ThrVerLen") && bind(thresholder.ThrVerCopy, "ThrVerCopy") &&
           bind(thresholder.ThrEnum, "ThrEnum") && bind(thresholder.ThrPropNum, "ThrPropNum") &&
           bind(thresholder.ThrPropHndl, "ThrPropHndl") && bind(thresholder.ThrOpen, "ThrOpen") &&
           bind(thresholder.ThrClose, "ThrClose") && bind(thresholder.ThrInit, "ThrInit") &&
           bind(thresholder.ThrDeInit, "ThrDeInit");
}

static bool ReadModes(SDKThresholderC& thresholder) {
    int count = 0;
    if (thresholder.ThrEnum(&count) != 0) {
        SDKDebugPrint(GeneralLog, "need thresholder, but can't get thresholder properties");
        return false;
    }
    while (count-- > 0) {
        ThresholderProperty property;
        if (thresholder.ThrPropNum(count, &property) != 0) return false;
        if (property.m_dwKind == 1) thresholder.m_aModes.push_back(3);
        if (property.m_dwKind == 2) thresholder.m_aModes.push_back(5);
        if (property.m_dwKind == 3) thresholder.m_aModes.push_back(4);
    }
    return true;
}
static bool Open(SDKThresholderC& thresholder) {
    thresholder.m_lMode = HighestSpeed;
    if (thresholder.ThrOpen(&thresholder.m_Open, ThresholderFlags(HighestSpeed)) == 0) return true;
    SDKDebugPrint(GeneralLog, "need thresholder, but can't open HIGHEST_SPEED thresholder");
    return false;
}

static std::string ReadVersion(const SDKThresholderC& thresholder) {
    char text[512] = "";
    int length = 0;
    if (thresholder.ThrVerLen(&length) != 0 || length >= static_cast<int>(sizeof text)) return {};
    return thresholder.ThrVerCopy(text) == 0 ? std::string(text, strnlen(text, sizeof text)) : "";
}

void LoadThresholder(SDKThresholderC& thresholder) {
    SDKDebugPrint(GeneralLog, "Software thresholding enabled.  trying to load THR.DLL");
    thresholder.m_hModule = LoadLibraryA("THR.DLL");
    SDKDebugPrint(GeneralLog, "After LoadLibrary of THR.DLL");
    const auto forget = [&] {
        if (thresholder.m_hModule) FreeLibrary(Library(thresholder));
        thresholder.m_hModule = nullptr;
        thresholder.m_aModes.clear();
    };
    if (!thresholder.m_hModule || !BindFunctions(thresholder)) {
        forget();
        SDKDebugPrint(GeneralLog, "need thresholder, but not loaded");
    } else if (thresholder.ThrInit() != 0) {
        SDKDebugPrint(GeneralLog, "need thresholder, but can't initialize thresholder");
        forget();
    } else if (!ReadModes(thresholder) || !Open(thresholder)) {
        thresholder.ThrDeInit();
        forget();
    } else {
        thresholder.m_szVersion = ReadVersion(thresholder);
    }
}

void ReleaseThresholder(SDKThresholderC& thresholder) {
    if (!thresholder.m_hModule) return;
    thresholder.ThrClose(&thresholder.m_Open);
    thresholder.ThrDeInit();
    FreeLibrary(Library(thresholder));
    thresholder.m_hModule = nullptr;
}
