// The TQ-3410, TQ-5520 and TQ-7730X: what this family does in its own way
#pragma once
#include "driver/sdk_driver.h"

class BexaDriver : public SDK_DRIVERC {
public:
    // driver/Bexa/start_up.cpp
    std::span<const DeviceListEntry> GetDeviceList() const override;
    void StartDriver() override;

    // driver/Bexa/inquiry.cpp
    InquiryInfo Inquiry(bool refresh) override;
    int GetInquiryWidthPixels(int resolution) override;
    int GetSyncFromWidth(int width, bool keepPixelBytes, int samples, int bits) override;
    int GetByteSync(const ImageForm& form) override;
    TranStatus ReadTransferByteCalc(int budget, const ImageForm& form) override;
    int GetMaxTransferLength(int hostAdapter) override;

    // driver/Bexa/scan_commands.cpp
    int TestUnitReadyWait() override;
    void ModeSelect() override;
    void SendInitialSettings() override;
    void ObjectPosition(SheetMove move) override;
    void ScanCommand(bool bothSides, bool front) override;
    void StopBatch() override;
    void AmountOfMargin() override;

    // driver/Bexa/set_window.cpp
    void SetDefaultWindow() override;
    void SetWindow(bool back, int samples, int bits, int xResolution, int yResolution, int biLevelMode) override;

    // driver/Bexa/scan_mode.cpp
    void DefineScanMode(bool batch, int samples, int bits) override;
    int SetScanModeFlags(int value, bool query) override;
    void DefineImprinter(int counter1, int counter2) override;
    std::string GetImprinterFormat() override;

    // driver/Bexa/panel.cpp
    int GetScannerStatus(int request) override;
    PanelReadRecord GetReadPanel() override;
    OperationPanelRecord ReadOperationPanel() override;
    void SendOperationPanel(const OperationPanelRecord& record) override;
    void ScanReadPanel() override;
    int WaitOnPanel(int interval) override;
    int PollPaperFeed() override;
    int PollPanel() override;
    void Prescan() override;
    int CheckPrescanStop(int& status) override;

    // driver/Bexa/scan_field.cpp
    PaperSizeInfo GetPaperSize(bool asFed) override;
    void GetScanPageField(ImageTerritoryInfo& territory, const PaperPixels& paper, int resolution, bool asFed,
                          int resolution2) override;
    void GetScanImageField(ImageTerritoryInfo& territory, const PaperPixels& paper, int resolution, bool asFed,
                           int resolution2) override;

    // driver/Bexa/shading.cpp
    std::vector<unsigned char> ShadingRead(int type, Rational resolution) override;   // from the scanner, into the file
    std::vector<unsigned char> ShadingReadEx(int type, Rational resolution) override; // from the file, if it is there
    DWORD m_dwShadingStamp = 0; // the scanner changes its own with every adjustment

    // driver/Bexa/model_queries.cpp
    Choice GetEndorserIncReasonChoice(int defaultValue) override;
    Choice GetEndorserResetReasonChoice(int defaultValue) override;
    void SetPageSizeLimits(RationalLimits& width, RationalLimits& length) override;
    Rational GetMaxLengthInches() override;
    bool IsImageAnalysable() override;
    bool IsImageAutoSize() override;
    std::pair<int, int> GetPreDetectThresholds() override { return {700, 700}; }
    bool IsImageBlankSkip() override;
    bool CanReScanSize() override { return true; }
    HEAVYIMAGEINFO MergeHeavyImageInfo(const HEAVYIMAGEINFO& first, const HEAVYIMAGEINFO& second) override;
    int GetDuplexType() override { return EachSideAStream; }
    int GetPagePackingMode() override { return 1; }
};
