// What the steps of a scan do with the scanner: load a sheet, start its scan, read it, and start over
#include "driver/FilterProcess/jpeg_markers.h"
#include "driver/log/driver_log.h"
#include "driver/scan/batch_separation.h"
#include "driver/scan/image_end.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/sheet_life.h"
#include "driver/sdk_driver.h"
#include <algorithm>

// ---- Starting over ----

// A scanner that stays not ready is left alone: whatever asks it next learns why.
void SDK_DRIVERC::InitializeScanner() {
    constexpr int MostTries = 10;
    constexpr DWORD BetweenTries = 100;
    WriteDriverLog("SCSI InitializeScanner Start");
    SheetIsGone(*this); // whatever the scanner answers
    for (int tries = 0; tries < MostTries; ++tries) {
        try {
            WriteDriverLog("SCSI InitializeScanner Start While Loop");
            if (const int code = TestUnitReady()) ThrowError(code);
            ObjectPosition(SheetMove::Eject);
            WriteDriverLog("SCSI InitializeScanner Break While Loop");
            break;
        } catch (int code) {
            if (code != PixError::NotReady) {
                WriteDriverLog("SCSI InitializeScanner Break Wihle Loop");
                throw;
            }
            WriteDriverLog("SCSI InitializeScanner TestUnitReady Not Ready");
            Sleep(BetweenTries);
        }
    }
    WriteDriverLog("SCSI InitializeScanner End");
}

void SDK_DRIVERC::InitializeVariable() {
    m_bBothSides = false;
    m_bKor_Front = true;
    m_NewJob = {};
    m_Keys.EndStack();
    SheetIsGone(*this);
}

// ---- Pages kept from the last scan ----

bool SDK_DRIVERC::EraseLostPages() {
    const bool isDue = m_bPagesLost.exchange(false);
    if (isDue) PagesAreLost(*this);
    return isDue;
}

// ---- A sheet and its scan ----

// The operator puts paper in, or stops. The panel shows what is awaited. 0: the host ends this scan.
int SDK_DRIVERC::WaitForPaper(int interval) {
    m_pKorPanel->SetPaperWait(MayBeginJob(*this) && TagBatchPartition == BatchPartition::AtPanel);
    const int keys = WaitOnPanel(interval);
    m_pKorPanel->SetPaperWait(false);
    if (keys != 0) NoteNewJob(*this, keys);
    return keys;
}

// The jam may have shown in a command whose errors count for nothing. Without this, the next sheet would be scanned in
// place of the lost one. A jam, or an open cover, while there is no sheet has taken none.
void SDK_DRIVERC::CheckSheetLost() {
    if (!m_bPageFed && !m_ScannerState.Is(bScan)) m_nSheetLostBy = 0;
    if (const int code = m_nSheetLostBy) ThrowError(code);
}

void SDK_DRIVERC::FeedPage() {
    CheckSheetLost();
    const bool hasNoSheet = !m_bPageFed && !m_ScannerState.Is(bScan); // the last one leaves the feeder empty
    if (hasNoSheet && IsAutoFeedMode() && !GetReadPaperCheck()) ThrowError(PixError::NoPage);
    if (DocumentPlace != FlatbedPlace) {
        ObjectPosition(SheetMove::Load);
        const bool hasPaper = !m_Device.IsNoDevice() || ManualFeedEx == 0 || GetAsyncKeyState(VK_CONTROL) < 0;
        if (!hasPaper) ThrowError(PixError::NoPage);
    }
    m_bPageFed = true;
}

void SDK_DRIVERC::ScanConditionSetup() {
    WriteDriverLog("ScanConditionSetup start");
    RefreshSide();
    if (!m_ScannerState.Is(bScan)) {
        ScanReadPanel();
        if (TagSpreadSize == 0) m_bBothSides = TagReadPage & SidesCode::BothSides;
        TestUnitReadyWait(); // a scanner that is still not ready refuses the next command
        ModeSelect();
    }
    if (m_bBothSides || m_bKor_Front) SetWindow(false);
    if (m_bBothSides || !m_bKor_Front) SetWindow(true);
    DefineScanMode(ScanAhead != 0);
    m_bScanAheadActive = ScanAhead != 0;
    AllReset(bParameterSet, 0);
    WriteDriverLog("ScanConditionSetup finish");
}

// A table that the scanner refuses does not keep it from scanning.
void SDK_DRIVERC::SendUserGamma() {
    if (!m_bHardwareHasUserGamma) return;
    const bool back = m_bBothSides || ReverseScanType != 0, front = m_bBothSides || !back;
    const auto send = [this](bool isScanned, std::initializer_list<LongTag*> tables) {
        if (!isScanned) return;
        for (LongTag* table : tables) SendGammaData(table->GetTagId()); // one that fails does not stop the others
    };
    send(front, {&GammaGrayFront});
    send(back, {&GammaGrayBack});
    send(front, {&GammaRedFront, &GammaGreenFront, &GammaBlueFront});
    send(back, {&GammaRedBack, &GammaGreenBack, &GammaBlueBack});
}

void SDK_DRIVERC::ScanSheet(bool bothSides, bool front) {
    CheckSheetLost();
    if (Gamma == 1) SendUserGamma();
    ScanCommand(bothSides, front);
    m_NewJob = {}; // it has begun
    MarkSidesInProcess(bothSides, front);
    AllReset(bScan, 0);
    if (IsSentForGood(*this)) KeepTagsForSheet();
}

// ---- Reading ----

// The header of a JPEG page was written before the scanner knew how many lines there would be.
void SDK_DRIVERC::CorrectJpegSize(Bytes data) {
    const ImageTerritoryInfo territory = ImageTerritoryPLUS_Margin(GetPaperSizePixels(), GetDeskewMargin());
    JpegSof0Size(data, territory.ImageWidthPLUS, territory.ImageLengthPLUS);
}

// Without a scanner the image ends after the bytes of a page.
int SDK_DRIVERC::ReadTransfer(Bytes destination) {
    const int code = ReadImageData(destination);
    if (code != 0 || !m_Device.IsNoDevice()) return code;
    const int left = m_lSimulatedPageBytes - m_lImageBytes;
    if (int(destination.size()) <= left) return 0;
    m_dwShortTransferResidue = destination.size() - std::max(left, 0);
    return PixError::EndOfImage;
}

int SDK_DRIVERC::ReadRound(SDKMsgDataC& data, const TranStatus& transfer) {
    WriteDriverLogF("ReadRound  pTemp=0x%08zx  trnByteCount=%u  lTransferByteCount=%u", reinterpret_cast<size_t>(&data),
                    transfer.dwLineBytes, transfer.dwLineBytes);
    const size_t most = m_MaxTransferBytes / m_lReadLineUnit * m_lReadLineUnit;
    data.SetSize(transfer.dwTranByteCount);
    const Bytes buffer = data.GetData();
    const bool beginsImage = m_lImageBytes == 0;
    size_t received = 0;
    int code = 0;
    while (code == 0 && received < buffer.size()) {
        const size_t left = buffer.size() - received;
        const size_t count = left < size_t(m_MaxTransferBytes) ? left : most;
        const Bytes part = buffer.subspan(received, count);
        code = ReadTransfer(part);
        if (m_lImageBytes > 0 && BeginsNextImage(GetWindowFormat(), code, part)) return PixError::Software;
        if (code != 0 && code != PixError::EndOfImage) return code;
        // What the scanner reports missing is no more than was asked for.
        const size_t missing = code == 0 ? 0 : std::min<size_t>(m_dwShortTransferResidue, count);
        received += count - missing;
        m_lImageBytes += int(count - missing);
    }
    data.SetSize(received);
    if (HoldsNextImage(GetWindowFormat(), m_lImageBytes / int(transfer.dwLineBytes))) return PixError::Software;

    if (GetWindowFormat().isJpeg && beginsImage) CorrectJpegSize(data.GetData());
    if (code == PixError::EndOfImage) {
        AllReset(0, bReSamplingParameterSet | bReSamplingScan);
        CountPage();
    }
    return code;
}
