#include "driver/FilterProcess/filter_process.h"
#include "driver/FilterProcess/barcode/barcode_step.h"
#include "driver/FilterProcess/debug_images.h"
#include "driver/FilterProcess/pipeline.h"
#include "driver/log/delete_trace.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"

namespace {
enum FilterIndex { OfFilterThread, OfOtherThreads };
FilterIndex GetFilterIndex(unsigned filterThreadId) {
    return GetCurrentThreadId() == filterThreadId ? OfFilterThread : OfOtherThreads;
}

void ReadBarcodes(Driver& driver, const CImageInfo& page, const FilterParameter& parameter, CFilterParams* requests) {
    FLTBarcode(page, parameter, requests,
               {.reader = *driver.m_pBarcodeThread,
                .givesUp = [&] { return driver.m_bScanCancel || driver.m_bEnding; },
                .tellHost = [&](MsgPtr message) { driver.PutThreadMessage(std::move(message)); },
                .logFile = driver.BarLogFile.GetAscii(),
                .hasScanner = !driver.m_Device.IsNoDevice()});
}
} // namespace

FilterProcessScope::FilterProcessScope(Driver& driver, FilterParameter& parameter) {
    parameter.FilterIndex = GetFilterIndex(driver.m_dwFilterThreadId);
    WriteDriverLogF("BeginFilterProcess(pTIP=0x%08zx)", reinterpret_cast<uintptr_t>(&parameter));
    WriteDriverLogF("  Width=%d  Length=%d  XRes=%d", parameter.Width, parameter.Length, parameter.XRes.IntegerPart());
    WriteDriverLogF("  nFilterIndex=%d", parameter.FilterIndex);

    m_Context.pGeneral = driver.m_lpregGeneral.get();
    m_Context.moduleName = driver.GetModuleBaseName();
    m_Context.preDetectThresholds = driver.GetPreDetectThresholds();
    if (parameter.FilterIndex == OfFilterThread)
        m_Context.readBarcodes = std::bind_front(ReadBarcodes, std::ref(driver));
}

FilterProcessScope::~FilterProcessScope() {
    static constexpr std::pair<const char*, std::unique_ptr<CFilter> FilterContext::*> Slots[] = {
        {"m_cfBin[nFilterIndex]", &FilterContext::m_cfBin},
        {"m_cfBinFilter[nFilterIndex]", &FilterContext::m_cfBinFilter},
        {"m_cfMedian[nFilterIndex]", &FilterContext::m_cfMedian},
        {"m_cfAddon[nFilterIndex]", &FilterContext::m_cfAddon}};
    for (const auto& [name, slot] : Slots)
        if (const std::unique_ptr<CFilter> filter = std::move(m_Context.*slot))
            TraceDelete("FilterProcess", name, filter.get());
    WriteDriverLog("EndFilterProcess");
}

void WriteToPage(CLargeBuffer& page, const char* logName, ConstBytes bytes, bool isLast) {
    try {
        page.Write(bytes.data(), bytes.size(), isLast);
    } catch (int code) {
        WriteDriverLogF("%s throw %d (LastError = %d)", logName, code, int(GetLastError()));
        throw;
    }
}

// The buffer keeps the image as the steps got it, for those who work on it again.
static void StoreUnfiltered(CPageImageBuffer& page, const CImageInfo& image) {
    page.SetPointer(0);
    WriteToPage(page, "lpScanDataPointer->Write", {image.GetBuffer(), image.GetSize()}, true);
    page.lLineBytes = image.GetLineBytes();
}

void FilterPageData(Driver& driver, CPageImageBuffer& page, FilterParameter& parameter) {
    // Such a page passes the filter thread untouched: its add-on text has to go in here.
    if (driver.IsImageBlankSkip() || driver.IsImageAutoSize()) driver.GetEndorserString(&parameter);
    if (page.bImageFilterDone) return;

    FilterProcessScope scope(driver, parameter);
    ImagePtr image = CreateImageInfoFromBuffer(page, parameter);
    SaveDebugImage(*image, "filterproc");
    image = PreFilterBlock(std::move(image), parameter);
    if (!image) ThrowError(PixError::NoMemory);
    StoreUnfiltered(page, *image);
    page.pPage = PageFilterProcess(std::move(image), parameter, scope.Context());
    page.bImageFilterDone = true;
}
