// The driver's own stage between scanner and host: each marked page goes through the filter steps
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/image_info_list.h"
#include <algorithm>
#include <cstring>

namespace {
bool MarksPage(const SDKMsgC& message) {
    if (message.GetMsgType() != SDK_MSG_TAG_LONG) return false;
    const auto& tag = static_cast<const SDKMsgTagLongC&>(message);
    return tag.m_wTagId == TagId::ProcessThisPage && tag.m_lValue != 0;
}
// Records for the filters; on a page that is not filtered nobody wants them.
bool IsPrivate(const SDKMsgC& message) {
    return dynamic_cast<const SDKMsgTagRecordC<ForwardTags>*>(&message) ||
           dynamic_cast<const SDKMsgTagRecordC<ADDONINFO>*>(&message);
}

class PageFilter {
public:
    explicit PageFilter(Driver& driver) : m_Driver(driver) {}
    ~PageFilter() { EndPipeline(); }
    bool Handle(MsgPtr message); // false: the scan has ended

private:
    void TakeData(DataMsgPtr data);
    void StartPage();
    void TakeBlock(ImagePtr block);
    void FinishPage();
    void FinishJpegPage();
    void FinishImage();
    ImagePtr MakeWhite(int lines);
    void EndPipeline();
    void NextPage();

    Driver& m_Driver;
    const CFilter m_Library; // stays loaded for the whole scan
    FilterParameter m_Parameter;
    SDKMsgDataListC m_Jpeg;
    CImageInfoList m_Blocks; // of a page that is worked on as a whole
    bool m_bMarked = false, m_bWindowStarted = false, m_bPageStarted = false;
    bool m_bPipelineOpen = false, m_bWholePage = false;
};

void PageFilter::EndPipeline() {
    if (std::exchange(m_bPipelineOpen, false)) m_Driver.EndFilterProcess();
}

void PageFilter::NextPage() {
    EndPipeline();
    m_Parameter.Clear();
    m_Blocks.RemoveAll();
    while (m_Jpeg.GetBufferData()) {
    }
    m_Driver.m_qExtInfo.Clear();
    m_bMarked = m_bWindowStarted = m_bPageStarted = m_bWholePage = false;
}

bool PageFilter::Handle(MsgPtr message) {
    const int type = message->GetMsgType();
    if (m_Driver.m_bEnding) ThrowError(PixError::Software);
    if (type == SDK_MSG_ERROR && m_bMarked) m_Driver.SendImageParameter(m_Parameter);
    if (EndsScan(*message)) {
        WriteDriverLog("SDK_DRIVERC ThreadProcess  ->  EXIT_Check Yes");
        m_Driver.PutBuffer(m_Driver.m_qExtra, std::move(message));
        return false;
    }
    if (MarksPage(*message)) m_bMarked = true;
    if (type == SDK_MSG_WINDOW_START) m_bWindowStarted = true;
    if (m_Driver.DeleteMessage(message)) return true;
    if (m_bMarked && m_Driver.HandleFilterMessage(*message, m_Parameter)) return true;
    if (m_bWindowStarted) {
        if (type == SDK_MSG_DATA && m_bMarked) {
            TakeData(DataMsgPtr(static_cast<SDKMsgDataC*>(message.release())));
            return true;
        }
        if (type == SDK_MSG_WINDOW_DONE) {
            if (m_bMarked) FinishPage();
            m_Driver.PutExtraQueueFromExtInfoQueue();
        }
    }
    if (type == SDK_MSG_NEXTPAGE) NextPage();
    if (!IsPrivate(*message)) m_Driver.PutBuffer(m_Driver.m_qExtra, std::move(message));
    return true;
}

void PageFilter::StartPage() {
    if (std::exchange(m_bPageStarted, true)) return;
    if (!std::exchange(m_bPipelineOpen, true)) m_Driver.BeginFilterProcess(m_Parameter);
    m_Parameter.ClearLineCounters();
    m_Driver.SendImageParameter(m_Parameter);
    m_bWholePage = m_Parameter.NeedsPageProcessing() ||
                   (m_Driver.m_lpregGeneral && m_Driver.m_lpregGeneral->GetDword("Page Process", 0) != 0);
}

void PageFilter::TakeData(DataMsgPtr data) {
    StartPage();
    if (m_Parameter.IsJpeg()) return m_Jpeg.PutBufferData(std::move(data));
    data->SetSize(size_t(m_Parameter.AlignToInputSync(int(data->GetSize()))));
    if (data->GetSize() == 0) return;
    m_Parameter.m_lReceivedLines += m_Parameter.GetInputLines(int(data->GetSize()));
    ImagePtr block = m_Driver.CreateImageInfoFromMessage(*data, m_Parameter);
    if (!block) ThrowError(PixError::NoMemory);
    data.reset();
    TakeBlock(m_Driver.PreFilterBlock(std::move(block), m_Parameter));
}

void PageFilter::TakeBlock(ImagePtr block) {
    if (m_bWholePage) {
        m_Blocks.AddTail(std::move(block));
        return;
    }
    m_Parameter.KeepLinesBelowTopOffset(*block);
    if (block->GetHeight() == 0) return;
    block = m_Driver.BlockFilterProcess(std::move(block), m_Parameter);
    block->SetHeight(m_Parameter.ClipToRemainingLines(block->GetHeight()));
    if (block->GetHeight() == 0) return;
    m_Parameter.m_lDeliveredLines += block->GetHeight();
    m_Driver.SendImageData1M(std::move(block), m_Parameter);
}

void PageFilter::FinishPage() {
    if (m_Parameter.IsJpeg())
        FinishJpegPage();
    else
        FinishImage();
    EndPipeline();
}

// Its data is handed on as the scanner compressed it.
void PageFilter::FinishJpegPage() {
    m_Driver.SendImageParameter(m_Parameter);
    if (m_Jpeg.IsEmpty()) return;
    if (m_Driver.m_bEnding) ThrowError(PixError::Software);
    m_Driver.PutBuffer(m_Driver.m_qExtra, m_Jpeg.JoinBufferData());
}

// Lines that the scanner did not deliver, in the form in which it would have
ImagePtr PageFilter::MakeWhite(int lines) {
    const bool isBiLevel = m_Parameter.TrueBitsPerSample == 1;
    auto white = std::make_unique<CImageInfo>(m_Parameter.Width, m_Parameter.GetInputLineSync(), lines,
                                              m_Parameter.BitsPerSample, m_Parameter.TrueSamplesPerPixel, 0);
    white->SetPolarity(isBiLevel);
    std::memset(white->GetBuffer(), isBiLevel ? 0x00 : 0xFF, white->GetSize());
    return m_Driver.PreFilterBlock(std::move(white), m_Parameter);
}

void PageFilter::FinishImage() {
    if (!m_bPageStarted) {
        m_Parameter.Photo = 0;
        StartPage();
    }
    if (std::exchange(m_bWholePage, false)) {
        const int missing = m_Parameter.Length - m_Parameter.m_lReceivedLines;
        const bool isCutLater = m_Parameter.Is(FilterState::Deskew) || m_Parameter.Is(FilterState::AutoSize);
        if (missing > 0 && !isCutLater) m_Blocks.AddTail(MakeWhite(missing));
        WriteDriverLog("CustomFilterPages Image Data (1Page) Send");
        if (ImagePtr page = m_Blocks.Join()) {
            page = m_Driver.PageFilterProcess(std::move(page), m_Parameter);
            m_Driver.SendImageParameter(m_Parameter);
            m_Parameter.m_lDeliveredLines += page->GetHeight();
            m_Driver.SendImageData1M(std::move(page), m_Parameter);
        }
    }
    const int missing = m_Parameter.GetFinalLength() - m_Parameter.m_lDeliveredLines;
    if (missing <= 0) return;
    ImagePtr fill = m_Driver.BlockFilterProcess(MakeWhite(missing), m_Parameter);
    if (fill->GetHeight() > missing) fill->SetHeight(missing);
    m_Parameter.m_lDeliveredLines += fill->GetHeight();
    m_Driver.SendImageData1M(std::move(fill), m_Parameter);
}

// This thread, for as long as it filters
class FilterThreadMark {
public:
    explicit FilterThreadMark(Driver& driver) : m_Driver(driver) {
        SetThreadLogName("FILTER  ");
        driver.m_dwFilterThreadId = GetCurrentThreadId();
        driver.m_qExtInfo.Clear();
        WriteDriverLog("CustomFilterPages Start");
    }
    FilterThreadMark(const FilterThreadMark&) = delete;
    ~FilterThreadMark() {
        m_Driver.m_qExtInfo.Clear();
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
        m_pqExtraGet->Close(); // the scan thread stops at its next message
        m_pqExtraGet->Clear();
        m_qExtra.PutBuffer(std::make_unique<SDKMsgErrorC>(code));
        m_qExtra.PutBuffer(std::make_unique<SDKMsgScanDoneC>());
    }
}
