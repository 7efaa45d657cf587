// The driver's own stage between scanner and host: each marked page goes through the filter steps
#include "driver/FilterProcess/filter_messages.h"
#include "driver/FilterProcess/filter_process.h"
#include "driver/FilterProcess/perf_stopwatch.h"
#include "driver/FilterProcess/pipeline.h"
#include "driver/FilterProcess/steps/jpeg_page.h"
#include "driver/FilterProcess/steps/page_size.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/image_info_list.h"
#include <algorithm>
#include <optional>

namespace {
// Records for the filters; on a page that is not filtered nobody wants them.
bool IsPrivate(const SDKMsgC& message) {
    return dynamic_cast<const SDKMsgTagRecordC<FilterParameter>*>(&message) ||
           dynamic_cast<const SDKMsgTagRecordC<ADDONINFO>*>(&message);
}

void FlushExtInfoQueue(Driver& driver) {
    WriteDriverLog("FlushExtInfoQueue");
    driver.m_qExtInfo.Clear();
}

// A message that carries another one: that one waits there until the page's data are through.
bool HoldBackCarried(Driver& driver, MsgPtr& message) {
    MsgPtr carried = SDKMsgTagRecordC<SDKMsgC>::Take(*message);
    if (!carried) return false;
    driver.PutBuffer(driver.m_qExtInfo, std::move(carried));
    message.reset();
    return true;
}
void PutExtraQueueFromExtInfoQueue(Driver& driver) {
    WriteDriverLog("PutExtraQueueFromExtInfoQueue");
    while (!driver.m_qExtInfo.IsEmpty()) driver.PutBuffer(driver.m_qExtra, driver.GetBuffer(driver.m_qExtInfo));
}

void ThreadProcessInitialize(Driver& driver, FilterParameter& parameter) {
    WriteDriverLog("ThreadProcessInitialize");
    parameter.Clear();
    FlushExtInfoQueue(driver);
}

class PageFilter {
public:
    explicit PageFilter(Driver& driver) : m_Driver(driver) { ThreadProcessInitialize(m_Driver, m_Parameter); }
    bool Handle(MsgPtr message); // false: the scan has ended

private:
    void TakeData(DataMsgPtr data);
    void StartPage();
    void TakeBlock(ImagePtr block);
    void FinishPage();
    void FinishJpegPage();
    void FinishImage();
    ImagePtr FilterWholePage();
    ImagePtr FilterMissingLines();
    ImagePtr PreFilter(ImagePtr block) const;
    FilterContext& Context();
    void EndWindow();
    void NextPage();

    Driver& m_Driver;
    const CFilter m_Library; // stays loaded for the whole scan
    FilterParameter m_Parameter;
    std::unique_ptr<CFilterParams> m_pRequests;   // the further images of the page
    std::optional<FilterProcessScope> m_Pipeline; // from the first data to the end of the window
    SDKMsgDataListC m_Jpeg;
    CImageInfoList m_Blocks; // of a page that is worked on as a whole
    bool m_bMarked = false, m_bWindowStarted = false, m_bPageStarted = false, m_bWholePage = false;
};

FilterContext& PageFilter::Context() {
    if (!m_Pipeline) ThrowError(PixError::Software);
    FilterContext& context = m_Pipeline->Context();
    context.pRequests = m_pRequests.get();
    return context;
}

void PageFilter::EndWindow() {
    m_Pipeline.reset();
    m_pRequests.reset();
}

void PageFilter::NextPage() {
    EndWindow();
    m_Blocks.RemoveAll();
    while (m_Jpeg.GetBufferData()) {
    }
    ThreadProcessInitialize(m_Driver, m_Parameter);
    m_bMarked = m_bWindowStarted = m_bPageStarted = m_bWholePage = false;
}

bool PageFilter::Handle(MsgPtr message) {
    const int type = message->GetMsgType();
    if (m_Driver.m_bEnding) ThrowError(PixError::Software);
    if (type == SDK_MSG_ERROR && m_bMarked) SendImageParameter(m_Driver, m_Parameter);
    if (EndsScan(*message)) {
        WriteDriverLog("SDK_DRIVERC ThreadProcess  ->  EXIT_Check Yes");
        m_Driver.PutBuffer(m_Driver.m_qExtra, std::move(message));
        return false;
    }
    if (IsProcessThisPageMessage(*message)) m_bMarked = true;
    if (auto requests = SDKMsgTagRecordC<CFilterParams>::Take(*message)) {
        m_pRequests = std::move(requests);
        return true;
    }
    if (type == SDK_MSG_WINDOW_START) m_bWindowStarted = true;
    if (HoldBackCarried(m_Driver, message)) return true;
    if (m_bMarked && HandleFilterMessage(*message, m_Parameter)) return true;
    if (m_bWindowStarted) {
        if (type == SDK_MSG_DATA && m_bMarked) {
            TakeData(DataMsgPtr(static_cast<SDKMsgDataC*>(message.release())));
            return true;
        }
        if (type == SDK_MSG_WINDOW_DONE) {
            if (m_bMarked) FinishPage();
            EndWindow();
            PutExtraQueueFromExtInfoQueue(m_Driver);
        }
    }
    if (type == SDK_MSG_NEXTPAGE) NextPage();
    if (!IsPrivate(*message)) m_Driver.PutBuffer(m_Driver.m_qExtra, std::move(message));
    return true;
}

void PageFilter::StartPage() {
    if (std::exchange(m_bPageStarted, true)) return;
    m_Pipeline.emplace(m_Driver, m_Parameter);
    m_Parameter.ClearLineCounters();
    SendImageParameter(m_Driver, m_Parameter);
    m_bWholePage = m_Parameter.NeedsPageProcessing() || Context().GetSetting("Page Process") != 0;
}

void PageFilter::TakeData(DataMsgPtr data) {
    StartPage();
    if (m_Parameter.IsJpeg()) {
        const size_t size = data->GetSize();
        m_Jpeg.PutBufferData(std::move(data));
        return WriteDriverLogF("SDKMsgDataListC::PutBufferData %zu(Total = %zu)", size, m_Jpeg.GetTotalSize());
    }
    data->SetSize(size_t(m_Parameter.AlignToInputSync(int(data->GetSize()))));
    if (data->GetSize() == 0) return;
    m_Parameter.m_lReceivedLines += m_Parameter.GetInputLines(int(data->GetSize()));
    ImagePtr block = CreateImageInfoFromMessage(*data, m_Parameter);
    data.reset();
    TakeBlock(PreFilter(std::move(block)));
}

ImagePtr PageFilter::PreFilter(ImagePtr block) const {
    block = PreFilterBlock(std::move(block), m_Parameter);
    if (!block) ThrowError(PixError::NoMemory);
    return block;
}

void PageFilter::TakeBlock(ImagePtr block) {
    if (m_bWholePage) {
        m_Blocks.AddTail(std::move(block));
        return;
    }
    m_Parameter.KeepLinesBelowTopOffset(*block);
    if (block->GetHeight() == 0) return;
    block = BlockFilterProcess(std::move(block), m_Parameter, Context());
    block->SetHeight(m_Parameter.ClipToRemainingLines(block->GetHeight()));
    if (block->GetHeight() == 0) return;
    m_Parameter.m_lDeliveredLines += block->GetHeight();
    SendImageData1M(m_Driver, std::move(block), m_Parameter);
}

void PageFilter::FinishPage() {
    if (m_Parameter.IsJpeg())
        FinishJpegPage();
    else
        FinishImage();
}

// The steps may change its size. A separator's page has no data.
void PageFilter::FinishJpegPage() {
    DataMsgPtr stream = m_Jpeg.IsEmpty() ? nullptr : JpegDataToImage(m_Jpeg, m_Parameter, Context());
    SendImageParameter(m_Driver, m_Parameter);
    if (stream) SendData(m_Driver, std::move(stream));
}

// Null when no data came and the page's size is still open
ImagePtr PageFilter::FilterWholePage() {
    const int missing = m_Parameter.Length - m_Parameter.m_lReceivedLines;
    const bool isCutLater = m_Parameter.Is(FilterState::Deskew) || m_Parameter.Is(FilterState::AutoSize);
    if (missing > 0 && !isCutLater) m_Blocks.AddTail(PreFilter(CreateWhiteLines(missing, m_Parameter)));
    WriteDriverLogF("CustomFilterPages Image Data (1Page) Send %d %d", m_bMarked, m_bWindowStarted);
    ImagePtr joined = m_Blocks.Join(m_Parameter.Is(FilterState::Deskew) ? GroundColumns : 0);
    ImagePtr page = PageFilterProcess(std::move(joined), m_Parameter, Context());
    if (!page) return nullptr;
    SendImageParameter(m_Driver, m_Parameter);
    m_Parameter.m_lDeliveredLines += page->GetHeight();
    return page;
}

// White up to the length that the host was told, behind the line that a filter may have held back. Null: none is
// missing.
ImagePtr PageFilter::FilterMissingLines() {
    const int missing = m_Parameter.GetFinalLength() - m_Parameter.m_lDeliveredLines;
    if (missing <= 0) return nullptr;
    ImagePtr fill = PreFilter(CreateWhiteLines(m_Parameter.YPosition + missing, m_Parameter));
    fill = BlockFilterProcess(std::move(fill), m_Parameter, Context(), true);
    if (fill->GetHeight() > missing) fill->SetHeight(missing);
    m_Parameter.m_lDeliveredLines += fill->GetHeight();
    return fill;
}

void PageFilter::FinishImage() {
    if (!m_bPageStarted) {
        m_Parameter.Photo = 0;
        StartPage();
    }
    ImagePtr page = std::exchange(m_bWholePage, false) ? FilterWholePage() : nullptr;
    ImagePtr fill = FilterMissingLines();

    const unsigned bytes = (page ? page->GetSize() : 0) + (fill ? fill->GetSize() : 0);
    CPerfStopwatch watch;
    watch.Start();
    SendImageData1M(m_Driver, std::move(page), m_Parameter);
    SendImageData1M(m_Driver, std::move(fill), m_Parameter);
    watch.Stop();
    WriteDriverLogF("Send image data to application. %u[bytes], %lld[milliseconds]", bytes,
                    watch.GetElapsedMicroseconds() / 1000);
}

// This thread, for as long as it filters
class FilterThreadMark {
public:
    explicit FilterThreadMark(Driver& driver) : m_Driver(driver) {
        SetThreadLogName("FILTER  ");
        driver.m_dwFilterThreadId = GetCurrentThreadId();
        WriteDriverLog("CustomFilterPages Start");
    }
    FilterThreadMark(const FilterThreadMark&) = delete;
    ~FilterThreadMark() {
        FlushExtInfoQueue(m_Driver);
        m_Driver.m_dwFilterThreadId = 0;
        WriteDriverLog("SDK_DRIVERC ThreadProcess   -->>  End process");
        ClearThreadLogName();
    }

private:
    Driver& m_Driver;
};
} // namespace

void SDK_DRIVERC::CustomFilterPages() {
    const FilterThreadMark mark(*this);
    try {
        PageFilter filter(*this);
        while (filter.Handle(GetBuffer(*m_pqExtraGet))) {
        }
    } catch (...) {
        const int code = CaughtError();
        WriteDriverLogF("Error %d in filter thread", code);
        WriteDriverLog("Flush m_pqExtraGet");
        m_pqExtraGet->Close(); // the scan thread stops at its next message
        m_pqExtraGet->Clear();
        WriteDriverLog("Put SDKMsgErrorC and SDKMsgScanDoneC");
        m_qExtra.PutBuffer(std::make_unique<SDKMsgErrorC>(code));
        m_qExtra.PutBuffer(std::make_unique<SDKMsgScanDoneC>());
    }
}
