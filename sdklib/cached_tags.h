// Tags that the framework asks for often. All but the first two are null until the driver has started.
#pragma once

class SDKTagBaseC;

// The host's thread sets the pointers; every thread follows them.
struct CachedTags {
    SDKTagBaseC *m_pWindowTag = nullptr, *m_pWiaHandleTag = nullptr;
    SDKTagBaseC *m_pSubWindowTag = nullptr, *m_pWindowCountFrontTag = nullptr, *m_pWindowCountBackTag = nullptr;
    SDKTagBaseC *m_pScanTypeTag = nullptr, *m_pScanOrientationTag = nullptr, *m_pDataOrientationTag = nullptr;
    SDKTagBaseC *m_pTag5409 = nullptr, *m_pTag5408 = nullptr;
    SDKTagBaseC *m_pAnyFilterEnabledTag = nullptr, *m_pAnyFilterConfigureDlgTag = nullptr;
    SDKTagBaseC *m_pBarcodeEnabledTag = nullptr, *m_pBarcodeParametersTag = nullptr;
    SDKTagBaseC *m_pBarTypeTag = nullptr, *m_pPatchcodeEnabledTag = nullptr;
    SDKTagBaseC *m_pPatchcodeParametersTag = nullptr, *m_pPreviewSpeedTag = nullptr;
    SDKTagBaseC *m_pSamplesPerPixelTag = nullptr, *m_pBitsPerSampleTag = nullptr;
    SDKTagBaseC *m_pModeTag = nullptr, *m_pCompressionTag = nullptr;
    SDKTagBaseC *m_pGroup3OptionsTag = nullptr, *m_pPhotoMetricTag = nullptr;
    SDKTagBaseC *m_pColorReductMethodTag = nullptr, *m_pScanBitsPerPixelTag = nullptr;
    SDKTagBaseC *m_pModeLimitTag = nullptr, *m_pUseOldAffectsTag = nullptr;
    SDKTagBaseC *m_pNopageTimeoutTag = nullptr, *m_pJobSepDetectedTag = nullptr;
    SDKTagBaseC *m_pDetectJobSepTag = nullptr, *m_pXResolutionTag = nullptr;
    SDKTagBaseC *m_pYResolutionTag = nullptr, *m_pUnitsTag = nullptr;
    SDKTagBaseC *m_pTag1294 = nullptr, *m_pXPositionTag = nullptr;
    SDKTagBaseC *m_pYPositionTag = nullptr, *m_pImageWidthTag = nullptr;
    SDKTagBaseC *m_pImageLengthTag = nullptr, *m_pXPositionInchTag = nullptr;
    SDKTagBaseC *m_pYPositionInchTag = nullptr, *m_pImageWidthInchTag = nullptr;
    SDKTagBaseC *m_pImageLengthInchTag = nullptr, *m_pBrightnessTag = nullptr;
    SDKTagBaseC *m_pBrightnessAutoTag = nullptr, *m_pBrightnessManualTag = nullptr;
    SDKTagBaseC *m_pContrastTag = nullptr, *m_pContrastAutoTag = nullptr;
    SDKTagBaseC *m_pContrastManualTag = nullptr, *m_pDisableTimerTag = nullptr;
    SDKTagBaseC *m_pTag5777 = nullptr, *m_pEndorserIncStartTag = nullptr;
    SDKTagBaseC *m_pTag1770 = nullptr, *m_pTag1771 = nullptr, *m_pTag1772 = nullptr;
};
