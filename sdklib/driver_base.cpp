#include "sdklib/driver_base.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/controls/control_base.h"
#include "sdklib/controls/control_classes.h"
#include "sdklib/controls/dialog_param.h"
#include "sdklib/debug_log.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_scopes.h"
#include "sdklib/tags/typed_tag.h"

SDKDriverBaseC::SDKDriverBaseC() {
    SDKDebugPrint(GeneralLog, "SDKDriverBaseC init\n");
    m_NoScanner.SetDriver(this);
    m_szModuleName = GetModuleBaseName();
    for (char& letter : m_szModuleName)
        if (letter >= 'a' && letter <= 'z') letter -= 'a' - 'A';
}
SDKDriverBaseC::~SDKDriverBaseC() {
    Join();
    m_pModelessDialog.reset();
    if (m_pControlClasses) {
        m_pControlClasses.reset();
        UnregisterAnimateCtrlClass();
    }
    SDKDebugPrint(GeneralLog, "SDKDriverBaseC destroyed\n");
}

SDKDeviceBaseC& SDKDriverBaseC::GetDevice() { return m_NoScanner; }

// ---- Tags ----

void SDKDriverBaseC::RegisterTag(SDKTagBaseC& tag) { m_Tags.push_back({&tag, 0}); }

SDKTagBaseC* SDKDriverBaseC::FindTagNE(int id) {
    for (const TagRegistryEntry& entry : m_Tags)
        if (entry.id == id) return entry.tag;
    return nullptr;
}
SDKTagBaseC& SDKDriverBaseC::FindTag(int id) {
    // Hosts ask several questions about one tag in a row.
    static std::atomic<size_t> lastHit = 0;
    if (const size_t last = lastHit; last < m_Tags.size() && m_Tags[last].id == id) return *m_Tags[last].tag;
    for (size_t i = 0; i < m_Tags.size(); ++i) {
        if (m_Tags[i].id != id) continue;
        lastHit = i;
        return *m_Tags[i].tag;
    }
    ThrowError(PixError::NoSuchTag);
}

SDKTagBaseC* SDKDriverBaseC::FindTagByNameNE(std::string_view name) {
    const std::string wanted(name);
    for (const TagRegistryEntry& entry : m_Tags)
        if (lstrcmpiA(entry.tag->GetName(), wanted.c_str()) == 0) return entry.tag;
    return nullptr;
}
SDKTagBaseC& SDKDriverBaseC::FindTagByName(std::string_view name) {
    SDKTagBaseC* const tag = FindTagByNameNE(name);
    if (!tag) ThrowError(PixError::NoSuchTag);
    return *tag;
}

bool SDKDriverBaseC::IsScanThread() const { return m_dwScanThreadId == GetCurrentThreadId(); }

// ---- What the settings describe ----

// A palette in place of three samples. The tag itself asks for the kind of image, so only its stored value is read.
bool SDKDriverBaseC::IsReducedColour() {
    if (!(m_bColor1Bit || m_bColorLowBits) || !(m_dwColorReduction & 1)) return false;
    auto* const photoMetric = dynamic_cast<SDKTagLongC*>(m_pPhotoMetricTag);
    if (!photoMetric) return false;
    std::optional<Selected> window;
    if (photoMetric->IsWindowZero()) window.emplace(*m_pWindowTag, 1); // it speaks for all
    return photoMetric->Stored(0) == 3;
}
bool SDKDriverBaseC::IsImageKind(int kind) {
    const int samples = ValueOf(m_pSamplesPerPixelTag, 1);
    switch (kind) {
    case ImageKind::BiLevel: return samples == 1 && ValueOf(m_pBitsPerSampleTag, 1) == 1;
    case ImageKind::Grey: return samples == 1 && ValueOf(m_pBitsPerSampleTag, 1) >= 1 && !IsReducedColour();
    case ImageKind::Colour: return samples == 3 || (samples == 1 && IsReducedColour());
    default: return false;
    }
}
int SDKDriverBaseC::GetImageKind() {
    if (ValueOf(m_pSamplesPerPixelTag, 1) == 3) return ImageKind::Colour;
    if (ValueOf(m_pBitsPerSampleTag, 1) < 2) return ImageKind::BiLevel;
    return IsReducedColour() ? ImageKind::Colour : ImageKind::Grey;
}
int SDKDriverBaseC::GetRotationStep() {
    return ((ValueOf(m_pDataOrientationTag, 1) - ValueOf(m_pScanOrientationTag, 1)) & 3) + 1;
}

// ---- Dialogs ----

// Any thread may ask: the panel's does when its operator has changed a setting.
void SDKDriverBaseC::UpdateControls(bool reason) {
    const HWND dialog = m_hDialog;
    if (!dialog || LeaveToDialogThread(dialog, SDKDialogParamC::RefreshMessage, reason)) return;
    struct Updating {
        bool& flag;
        ~Updating() { flag = false; }
    } scope{m_bUpdatingControls};
    m_bUpdatingControls = reason;
    for (size_t i = 0; i < m_Controls.size(); ++i) m_Controls[i]->Refresh(); // which may close a dialog
}

void SDKDriverBaseC::ResetDialogTags(HWND dialog) {
    for (size_t i = 0; i < m_Controls.size(); ++i) {
        const ControlBase& control = *m_Controls[i];
        if (!control.m_hWindow || !control.m_pTag || control.m_pTag->GetTagId() == 0) continue;
        const HWND parent = GetParent(control.m_hWindow);
        if (parent == dialog || GetParent(parent) == dialog) TagSetDefault(control.m_pTag->GetTagId());
    }
}
