#include "driver/FilterProcess/libraries/addon.h"
#include "driver/turn.h"
#include <span>
#include <utility>

namespace {
using Setting = void (IKorAddon::*)();

// The paper in the image, by its clockwise quarter turns
struct DocumentTurn {
    Setting shape, turn;
    bool isSideways, flipsX, flipsY;
    int textAngle; // counter-clockwise; half a turn the library adds by itself
};
constexpr DocumentTurn DocumentTurns[] = {
    {&IKorAddon::SetDocumentUpright, &IKorAddon::SetDocument0, false, false, false, 0},
    {&IKorAddon::SetDocumentSideways, &IKorAddon::SetDocument90, true, true, false, 270},
    {&IKorAddon::SetDocumentUpright, &IKorAddon::SetDocument180, false, true, true, 0},
    {&IKorAddon::SetDocumentSideways, &IKorAddon::SetDocument270, true, false, true, 90}};
constexpr Setting CharacterOrders[] = {&IKorAddon::SetLeftToRight, &IKorAddon::SetRightToLeft};
constexpr Setting AddonTypes[] = {&IKorAddon::SetBlackOnWhite, &IKorAddon::SetWhiteOnBlack,
                                  &IKorAddon::SetBlackOnImage};

void Choose(IKorAddon& addon, std::span<const Setting> settings, int index) {
    if (index >= 0 && index < std::ssize(settings)) (addon.*settings[index])();
}

const DocumentTurn& TurnOf(const ADDONINFO& info) {
    return DocumentTurns[Turn::OfSetting(info.lDocumentOrientation).Quarters()];
}
int NearestPixel(int millimetres, int resolution) { return (millimetres * resolution * 10 + 127) / 254; }
} // namespace

void CAddon::Prepare(const CImageInfo& image) {
    m_OnPaper = {NearestPixel(m_Info.lPaperOffsetX, image.GetXResolution()) - m_Info.lScannerOffsetX,
                 NearestPixel(m_Info.lPaperOffsetY, image.GetYResolution()) - m_Info.lScannerOffsetY};
    IKorAddon& addon = *m_pAddon;
    const DocumentTurn& document = TurnOf(m_Info);
    (addon.*document.shape)();
    (addon.*document.turn)();
    addon.SetAngle((Turn::OfSetting(m_Info.lEndorserOrientation).Degrees() + document.textAngle) % 360);
    Choose(addon, CharacterOrders, m_Info.lEndorserCharacterOrder);
    Choose(addon, AddonTypes, m_Info.lEndorserAddonType);
    m_Info.bEndorserSmallFont ? addon.SetSmallFont() : addon.SetNormalFont();
}

POINT CAddon::GetPosition(const CImageInfo& image) const {
    const DocumentTurn& turn = TurnOf(m_Info);
    POINT position = m_OnPaper;
    if (turn.isSideways) std::swap(position.x, position.y);
    if (turn.flipsX) position.x = image.GetWidth() - 1 - position.x;
    if (turn.flipsY) position.y = image.GetHeight() - 1 - position.y;
    return position;
}

// The position as seen from these lines, which count as printed from now on
POINT CAddon::TakeLines(const CImageInfo& image) {
    POINT position = GetPosition(image);
    position.y -= m_lPrintedLines;
    m_lPrintedLines += image.GetHeight();
    return position;
}

int CAddon::PrintPage(CImageInfo& page) {
    if (!m_Info.stAddString[0]) return 0;
    Prepare(page);
    const auto [x, y] = TakeLines(page);
    return m_pAddon->Print(page.GetHeader(), x, y, m_Info.stAddString);
}

int CAddon::BeginPrint(CImageInfo& firstBand) {
    if (!m_Info.stAddString[0]) return 0;
    Prepare(firstBand);
    m_lPrintedLines = 0;
    const auto [x, y] = GetPosition(firstBand);
    return m_pAddon->Begin(firstBand.GetHeader(), x, y, m_Info.stAddString);
}

int CAddon::PrintBlock(CImageInfo& band) {
    const auto [x, y] = TakeLines(band);
    return m_pAddon->PrintBand(band.GetHeader(), x, y);
}
