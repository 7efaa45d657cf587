#include "platform/scanner/paper_path.h"

#include <algorithm>
#include <utility>

namespace platform {

namespace {

bool IsCut(const Area& sheet, const Area& seen) {
    constexpr int Unmissed = UnitsFromMillimetres(2); // sheets of one size differ by that much
    return sheet.x + Unmissed < seen.x || sheet.y + Unmissed < seen.y ||
           sheet.x + sheet.width > seen.x + seen.width + Unmissed ||
           sheet.y + sheet.length > seen.y + seen.length + Unmissed;
}

// Around both
Area Union(const Area& one, const Area& other) {
    const int x = std::min(one.x, other.x);
    const int y = std::min(one.y, other.y);
    return {x, y, std::max(one.x + one.width, other.x + other.width) - x,
            std::max(one.y + one.length, other.y + other.length) - y};
}

// Around all that is lighter than the scanner's ground: a crooked sheet is a picture of paper on a black one.
Area PaperArea(const Sheet& sheet, const Bitmap& picture) {
    constexpr std::uint8_t LightestGround = 32;
    int left = picture.width;
    int top = picture.height;
    int right = 0;
    int bottom = 0;
    const std::uint8_t* pixel = picture.pixels.data();
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x, pixel += picture.samples) {
            if (*std::max_element(pixel, pixel + picture.samples) > LightestGround) {
                left = std::min(left, x);
                top = std::min(top, y);
                right = std::max(right, x + 1);
                bottom = y + 1;
            }
        }
    }
    const auto across = [&](int pixels) {
        return static_cast<int>(std::int64_t{sheet.width} * pixels / picture.width);
    };
    const auto down = [&](int lines) { return static_cast<int>(std::int64_t{sheet.length} * lines / picture.height); };
    const Area whole = MeasuredArea(sheet);
    return {whole.x + across(left), whole.y + down(top), across(right - left), down(bottom - top)};
}

} // namespace

// Sheets whose pictures cannot be read never were in the feeder.
bool PaperPath::HasPaper() {
    while (!m_Feeder.empty()) {
        const auto load = std::exchange(m_Feeder.front().load, nullptr);
        if (!load || load(m_Feeder.front())) {
            return true;
        }
        m_Feeder.pop_front();
    }
    return false;
}

bool PaperPath::IsBusy() const {
    const bool unread = !m_Waiting.empty() || m_Kept[0] || m_Kept[1];
    return m_State == State::Loaded || (m_State == State::Started && unread);
}

void PaperPath::ForgetImages() {
    m_Waiting.clear();
    m_Image.reset();
    m_Kept = {};
}

bool PaperPath::HasUnseenPaper() {
    constexpr int PixelAMillimetre = 25; // dpi; dust on the ground vanishes
    return IsCut(MeasuredArea(m_Sheet), m_Seen) &&
           std::ranges::any_of(std::array{Side::Front, Side::Back}, [this](Side side) {
               const auto picture = m_Reduced.Get(m_Sheet, side, PixelAMillimetre, PixelAMillimetre);
               return picture && IsCut(PaperArea(m_Sheet, *picture), m_Seen);
           });
}

void PaperPath::RemoveSheet(bool jammed) {
    if (!jammed && m_Read && m_Sheet.cut && HasUnseenPaper()) {
        m_Sheet.cut();
    }
    if (m_State != State::Empty) {
        const SheetEnd end = m_Read ? SheetEnd::Scanned : SheetEnd::Unscanned;
        m_Ejected.push_back({m_Sheet.name, jammed ? SheetEnd::Jammed : end});
    }
    m_Sheet = {};
    m_Reduced = {};
    m_Read = false;
    m_State = State::Empty;
    ForgetImages();
}

void PaperPath::TakeNextSheet() {
    if (m_State == State::Loaded) {
        return;
    }
    RemoveSheet();
    if (!HasPaper()) {
        throw NoPaper;
    }
    m_Sheet = std::move(m_Feeder.front());
    m_Feeder.pop_front();
    m_State = State::Loaded;
}

void PaperPath::StartSheet() {
    TakeNextSheet();
    m_State = State::Started;
    m_Waiting.assign(m_ScannedSides.begin(), m_ScannedSides.end());
    if (settings.backFirst) {
        std::reverse(m_Waiting.begin(), m_Waiting.end());
    }
    for (const Side side : m_ScannedSides) {
        m_Kept[static_cast<std::size_t>(side)] = settings.keepSides;
    }
    if (m_Batch && m_Limited) {
        --m_SheetsLeft;
    }
    m_Imprinter.PassSheet();
}

void PaperPath::Load() {
    if (IsBusy()) {
        return;
    }
    if (m_Stopped) {
        throw NoPaper;
    }
    if (!BatchIsUsedUp()) {
        TakeNextSheet();
    }
}

void PaperPath::Eject(bool jammed) {
    RemoveSheet(jammed);
    m_Batch = m_Stopped = false;
}

void PaperPath::Scan(std::vector<Side> sides) {
    if (m_State == State::Started && IsBusy()) {
        throw WrongState;
    }
    m_Batch = m_Stopped = false;
    TakeNextSheet();
    m_ScannedSides = std::move(sides);
    m_Batch = settings.batch;
    m_Limited = settings.batchSheets > 0;
    m_SheetsLeft = settings.batchSheets;
    StartSheet();
}

void PaperPath::Stop() {
    if (m_State != State::Empty) {
        m_Batch = false;
        m_Stopped = true;
    }
}

void PaperPath::StartSheetOfBatch() {
    if (m_ScannedSides.empty()) { // switched on again, and no SCAN since
        throw WrongState;
    }
    if (m_Stopped) {
        if (m_State != State::Loaded) {
            throw NoPaper;
        }
    } else if (!m_Batch || BatchIsUsedUp()) {
        throw WrongState;
    }
    StartSheet();
}

void PaperPath::Rescan(Side side) {
    if (m_Waiting.empty() && !m_Kept[0] && !m_Kept[1]) {
        StartSheetOfBatch();
    }
    if (!IsKept(side)) {
        throw WrongState;
    }
    m_Waiting.assign(1, side);
    m_Image.reset();
}

void PaperPath::Discard(Side side) {
    m_Kept[static_cast<std::size_t>(side)] = false;
    if (!m_Waiting.empty() && m_Waiting.front() == side) {
        m_Image.reset();
    }
    std::erase(m_Waiting, side);
}

std::size_t PaperPath::ReadImage(std::uint8_t* data, std::size_t size) {
    if (m_Waiting.empty()) {
        if (m_Kept[0] || m_Kept[1]) {
            throw WrongState;
        }
        StartSheetOfBatch();
    }
    if (!m_Image) {
        const auto side = static_cast<std::size_t>(m_Waiting.front());
        Window window = windows[side];
        window.dropOut = settings.dropOut[side];
        const Area area = settings.measureSheet ? MeasuredArea(m_Sheet) : window.area;
        Sheet seen = m_Sheet; // as the sensor does at that resolution
        seen.pictures[side] = m_Reduced.Get(m_Sheet, m_Waiting.front(), window.xResolution, window.yResolution);
        m_Seen = m_Read ? Union(m_Seen, area) : area;
        m_Image =
            std::make_unique<SheetImage>(seen, m_Waiting.front(), window, area, window.gamma ? &gamma[side] : nullptr);
    }
    const std::size_t count = m_Image->Read(data, size);
    m_Read |= count > 0;
    if (count < size) {
        m_Image.reset();
        m_Waiting.pop_front();
    }
    return count;
}

const Sheet& PaperPath::MeasuredSheet() const {
    if (m_State == State::Empty) {
        throw WrongState;
    }
    return m_Sheet;
}

} // namespace platform
