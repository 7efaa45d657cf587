// Tags that the framework asks for often. All but the first are null until the driver has started.
#pragma once

class SDKTagBaseC;

struct CachedTags {
    // The host's thread sets the pointers; every thread follows them.
    SDKTagBaseC *m_pWindowTag = nullptr, *m_pWindowCountFrontTag = nullptr, *m_pWindowCountBackTag = nullptr,
                *m_pScanTypeTag = nullptr, *m_pScanOrientationTag = nullptr, *m_pDataOrientationTag = nullptr,
                *m_pTag5409 = nullptr, *m_pTag5408 = nullptr, *m_pBarcodeEnabledTag = nullptr,
                *m_pBarcodeParametersTag = nullptr, *m_pPatchcodeEnabledTag = nullptr,
                *m_pPatchcodeParametersTag = nullptr, *m_pSamplesPerPixelTag = nullptr, *m_pBitsPerSampleTag = nullptr,
                *m_pCompressionTag = nullptr, *m_pGroup3OptionsTag = nullptr, *m_pPhotoMetricTag = nullptr,
                *m_pColorReductMethodTag = nullptr, *m_pScanBitsPerPixelTag = nullptr, *m_pModeLimitTag = nullptr,
                *m_pNopageTimeoutTag = nullptr, *m_pJobSepDetectedTag = nullptr, *m_pXResolutionTag = nullptr,
                *m_pYResolutionTag = nullptr, *m_pTag1294 = nullptr, *m_pImageWidthTag = nullptr,
                *m_pImageLengthTag = nullptr, *m_pXPositionInchTag = nullptr, *m_pYPositionInchTag = nullptr,
                *m_pImageWidthInchTag = nullptr, *m_pImageLengthInchTag = nullptr, *m_pTag5777 = nullptr,
                *m_pEndorserIncStartTag = nullptr, *m_pTag1770 = nullptr, *m_pTag1771 = nullptr, *m_pTag1772 = nullptr;
};
