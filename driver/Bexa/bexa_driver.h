// The TQ-3410, TQ-5520 and TQ-7730X: what this family does in its own way
#pragma once
#include "driver/sdk_driver.h"

class BexaDriver : public SDK_DRIVERC {
public:
    void NewDriver() override;
    void StartDriver() override;
    void ScanReadPanel() override;
    std::span<const DeviceListEntry> GetDeviceList() const override;
    int TestUnitReadyWait() override;
    InquiryInfo Inquiry(bool refresh) override;
    long GetMaxTransferLength(int hostAdapter) override;
    void ModeSelect() override;
    void SetDefaultWindow() override;
    void SendInitialSettings() override;
    void SetWindow(bool back, long samples, long bits, long xResolution, long yResolution, long biLevelMode) override;
    void DefineScanMode(bool batch, long samples, long bits) override;
    void ObjectPosition(int function) override;
    void ScanCommand(bool bothSides, bool front) override;
    void StopBatch() override;
    TranStatus ReadTransferByteCalc(long budget, const ImageForm& form) override;
    long GetByteSync(const ImageForm& form) override;
    int GetDuplexType() override;
    PaperSizeInfo GetPaperSize(bool asFed) override;
    void SetPageSizeLimits(RationalLimits& width, RationalLimits& length) override;
    long GetScanPageField(ImageTerritoryInfo& territory, const PaperPixels& paper, const WindowPixels& window, long resolution, bool asFed, long resolution2) override;
    long GetScanImageField(ImageTerritoryInfo& territory, const PaperPixels& paper, const WindowPixels& window, long resolution, bool asFed, long resolution2) override;
    long GetInquiryWidthPixels(long resolution) override;
    Rational GetMaxLengthInches() override;
    long GetScannerStatus(long request) override;
    void SetupImageParameter(FilterParameter& parameter, const ImageForm& form) override;
    long GetPagePackingMode() override;
    HEAVYIMAGEINFO MergeHeavyImageInfo(const HEAVYIMAGEINFO& first, const HEAVYIMAGEINFO& second) override;
    bool IsImageAnalysable() override;
    bool IsImageAutoSize() override;
    bool IsImageBlankSkip() override;
    long WaitOnPanel(long interval) override;
    long PollPaperFeed() override;
    long PollPanel() override;
    PanelReadRecord GetReadPanel() override;
    OperationPanelRecord ReadOperationPanel() override;
    void SendOperationPanel(const OperationPanelRecord&) override;
    long SetScanModeFlags(long value, bool query) override;
    void DefineImprinter(long counter1, long counter2) override;
    std::string GetImprinterFormat() override;
    Choice GetEndorserIncReasonChoice(long defaultValue) override;
    Choice GetEndorserResetReasonChoice(long defaultValue) override;
    void AmountOfMargin() override;
    std::vector<unsigned char> ShadingRead(int type, Rational resolution) override;
    std::vector<unsigned char> ShadingReadEx(int type, Rational resolution) override;
    long GetSyncFromWidth(long width, bool keepPixelBytes, long samples = 0, long bits = 0); // bytes a line
};
