// The TQ-3410, TQ-5520 and TQ-7730X: what this family does in its own way
#pragma once
#include "driver/sdk_driver.h"

class BexaDriver : public SDK_DRIVERC {
public:
    // driver/Bexa/start_up.cpp
    std::span<const DeviceListEntry> GetDeviceList() const override;
    void NewDriver() override;
    void StartDriver() override;

    // driver/Bexa/inquiry.cpp
    InquiryInfo Inquiry(bool refresh) override;
    long GetInquiryWidthPixels(long resolution) override;
    long GetSyncFromWidth(long width, bool keepPixelBytes, long samples, long bits) override;
    long GetByteSync(const ImageForm& form) override;
    TranStatus ReadTransferByteCalc(long budget, const ImageForm& form) override;
    long GetMaxTransferLength(int hostAdapter) override;

    // driver/Bexa/scan_commands.cpp
    int TestUnitReadyWait() override;
    void ModeSelect() override;
    void SendInitialSettings() override;
    void ObjectPosition(int function) override;
    void ScanCommand(bool bothSides, bool front) override;
    void StopBatch() override;
    void AmountOfMargin() override;

    // driver/Bexa/set_window.cpp
    void SetDefaultWindow() override;
    void SetWindow(bool back, long samples, long bits, long xResolution, long yResolution, long biLevelMode) override;

    // driver/Bexa/scan_mode.cpp
    void DefineScanMode(bool batch, long samples, long bits) override;
    long SetScanModeFlags(long value, bool query) override;
    void DefineImprinter(long counter1, long counter2) override;
    std::string GetImprinterFormat() override;

    // driver/Bexa/panel.cpp
    long GetScannerStatus(long request) override;
    PanelReadRecord GetReadPanel() override;
    OperationPanelRecord ReadOperationPanel() override;
    void SendOperationPanel(const OperationPanelRecord& record) override;
    void ScanReadPanel() override;

    // driver/Bexa/scan_field.cpp
    PaperSizeInfo GetPaperSize(bool asFed) override;
    long GetScanPageField(ImageTerritoryInfo& territory, const PaperPixels& paper, const WindowPixels& window,
                          long resolution, bool asFed, long resolution2) override;
    long GetScanImageField(ImageTerritoryInfo& territory, const PaperPixels& paper, const WindowPixels& window,
                           long resolution, bool asFed, long resolution2) override;

    // driver/Bexa/model_queries.cpp
    Choice GetEndorserIncReasonChoice(long defaultValue) override;
    Choice GetEndorserResetReasonChoice(long defaultValue) override;
    void SetPageSizeLimits(RationalLimits& width, RationalLimits& length) override;
    Rational GetMaxLengthInches() override;
    bool IsImageAnalysable() override;
    bool IsImageAutoSize() override;
    bool IsImageBlankSkip() override;
    HEAVYIMAGEINFO MergeHeavyImageInfo(const HEAVYIMAGEINFO& first, const HEAVYIMAGEINFO& second) override;
    int GetDuplexType() override { return EachSideAStream; }
    long GetPagePackingMode() override { return 1; }
};
