#include "sdklib/image_processing.h"
#include "sdklib/driver_base.h"
#include "sdklib/tags/typed_tag.h"

static bool IsOn(SDKTagBaseC* tag) { return tag && tag->GetLong(0) != 0; }

bool IsImageProcessingWanted(SDKDriverBaseC& driver) {
    return IsOn(driver.m_pTag5409) || IsOn(driver.m_pBarcodeEnabledTag) || IsOn(driver.m_pPatchcodeEnabledTag);
}

// Names of modules in the host system's notation: "|" between them, a module's value behind a comma
std::string SDKDriverBaseC::GetFilterChain() {
    static constexpr long Group4 = 4;
    const bool rotates = m_lRotationMode != 0 && GetRotationStep() != 1;
    auto* const compression = dynamic_cast<SDKTagLongC*>(m_pCompressionTag);
    if (IsImageProcessingWanted(*this)) {
        if (rotates) return "PIXROT,1|PIXIP";
        return compression && compression->GetForScan(0) == Group4 ? "G42RUN|RUN2RAS|PIXIP" : "PIXIP";
    }
    if (!rotates) return {};
    return compression && compression->GetLong(0) == Group4 ? "PIXROT" : "PIXROT,1";
}
