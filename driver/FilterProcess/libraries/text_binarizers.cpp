#include "driver/FilterProcess/libraries/text_binarizers.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/throw_error.h"
#include <utility>

// ---- lvlib32 ----

// The library shows a window of its own as soon as it is loaded.
CLumi::CLumi() : CFilter("CLumi", lvlib32::FileName) {
    if (const HWND icon = FindWindowA(lvlib32::WindowClass, lvlib32::WindowTitle))
        ShowWindow(icon, SW_HIDE);
    else
        MessageBoxA(nullptr, SystemErrorText(GetLastError()).c_str(), "Error", MB_OK | MB_ICONINFORMATION);
}

void CLumi::BeginJob() {
    static constexpr lvlib32::Parameters ForText{8, {1, 1, 1, 1, 0}, {0.1F, 1.5F, 21.0F}, {245, 25, 64, 64}};
    if (m_lJob != 0) return;
    m_lJob = StartLMVNJOB32();
    if (m_lJob == 0) ThrowError(PixError::Software);
    SetLMVNParameter32(m_lJob, &ForText);
}

int CLumi::Binarize(CImageInfo& destination, const CImageInfo& source) {
    const lvlib32::Images images{source.GetBuffer(), destination.GetBuffer(), source.GetWidth(), source.GetHeight()};
    const int result = LMVNBinarize32(m_lJob, &images);
    destination.Invert();
    return result;
}

void CLumi::EndJob() {
    if (m_lJob != 0) EndLMVNJOB32(std::exchange(m_lJob, 0));
}

int CLumi::Start(CImageInfo& destination, CImageInfo& source) {
    BeginJob();
    return Binarize(destination, source);
}

int CLumi::Finish(CImageInfo& destination, CImageInfo& source) {
    const int result = Binarize(destination, source);
    EndJob();
    return result;
}

int CLumi::Process(CImageInfo& destination, CImageInfo& source) {
    BeginJob();
    return Finish(destination, source);
}

// ---- Brindle_Ex ----

static void LogCall(const brindle::Source& source, const brindle::Destination& destination, int brightness) {
    WriteDriverLog("CBrindleEx parameters:");
    WriteDriverLogF("Source address=0x%08zx", reinterpret_cast<uintptr_t>(source.pAddr));
    WriteDriverLogF("  width=%d  sync=%d  length=%d", source.nWidth, source.nScanWidth, source.nLines);
    WriteDriverLogF("  IsBadReadPtr()=%d", IsBadReadPtr(source.pAddr, size_t(source.nScanWidth) * source.nLines));
    WriteDriverLogF("Destination address=0x%08zx", reinterpret_cast<uintptr_t>(destination.pAddr));
    WriteDriverLogF("  sync=%d  size=%d", destination.nScanWidth, destination.nSize);
    WriteDriverLogF("  IsBadWritePtr()=%d", IsBadWritePtr(destination.pAddr, destination.nSize));
    WriteDriverLogF("Brightness=%d", brightness);
}

int CBrindleEx::Process(CImageInfo& destination, CImageInfo& source) {
    const int lines = source.GetHeight();
    const brindle::Source grey{source.GetBuffer(), source.Sync(), lines, 0, 0, source.GetWidth(), lines};
    const brindle::Destination bits{destination.GetBuffer(), int(destination.GetSize()), destination.Sync()};
    if (IsDriverLogOn()) LogCall(grey, bits, m_lBrightness);
    const int result = Brindle_Bina_Ex(grey, bits, m_lBrightness);
    WriteDriverLogF("CBrindleEx return %d", result);
    if (result == brindle::Done) {
        destination.SetBlackIsZero(false);
        WriteDriverLog("CBrindleEx Reverse() complete.");
    }
    return result;
}
