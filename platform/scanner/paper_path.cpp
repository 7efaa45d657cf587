#include "platform/scanner/paper_path.h"

#include <algorithm>
#include <utility>

namespace platform {

// Sheets whose pictures cannot be read never were in the feeder.
bool PaperPath::HasPaper() {
    while (!feeder_.empty()) {
        const auto load = std::exchange(feeder_.front().load, nullptr);
        if (!load || load(feeder_.front())) {
            return true;
        }
        feeder_.pop_front();
    }
    return false;
}

bool PaperPath::IsBusy() const {
    const bool unread = !waiting_.empty() || kept_[0] || kept_[1];
    return state_ == State::Loaded || (state_ == State::Started && unread);
}

void PaperPath::ForgetImages() {
    waiting_.clear();
    image_.reset();
    kept_ = {};
}

void PaperPath::RemoveSheet(bool jammed) {
    if (state_ != State::Empty) {
        const SheetEnd end = read_ ? SheetEnd::Scanned : SheetEnd::Unscanned;
        ejected_.push_back({sheet_.name, jammed ? SheetEnd::Jammed : end});
    }
    sheet_ = {};
    reduced_ = {};
    read_ = false;
    state_ = State::Empty;
    ForgetImages();
}

void PaperPath::TakeNextSheet() {
    if (state_ == State::Loaded) {
        return;
    }
    RemoveSheet();
    if (!HasPaper()) {
        throw NoPaper;
    }
    sheet_ = std::move(feeder_.front());
    feeder_.pop_front();
    state_ = State::Loaded;
}

void PaperPath::StartSheet() {
    TakeNextSheet();
    state_ = State::Started;
    waiting_.assign(scannedSides_.begin(), scannedSides_.end());
    if (settings.backFirst) {
        std::reverse(waiting_.begin(), waiting_.end());
    }
    for (const Side side : scannedSides_) {
        kept_[static_cast<std::size_t>(side)] = settings.keepSides;
    }
    if (batch_ && limited_) {
        --sheetsLeft_;
    }
    imprinter_.PassSheet();
}

void PaperPath::Load() {
    if (IsBusy()) {
        return;
    }
    if (stopped_) {
        throw NoPaper;
    }
    if (!BatchIsUsedUp()) {
        TakeNextSheet();
    }
}

void PaperPath::Eject() {
    RemoveSheet();
    batch_ = stopped_ = false;
}

void PaperPath::Scan(std::vector<Side> sides) {
    if (state_ == State::Started && IsBusy()) {
        throw WrongState;
    }
    batch_ = stopped_ = false;
    TakeNextSheet();
    scannedSides_ = std::move(sides);
    batch_ = settings.batch;
    limited_ = settings.batchSheets > 0;
    sheetsLeft_ = settings.batchSheets;
    StartSheet();
}

void PaperPath::Stop() {
    if (state_ != State::Empty) {
        batch_ = false;
        stopped_ = true;
    }
}

void PaperPath::StartSheetOfBatch() {
    if (scannedSides_.empty()) { // switched on again, and no SCAN since
        throw WrongState;
    }
    if (stopped_) {
        if (state_ != State::Loaded) {
            throw NoPaper;
        }
    } else if (!batch_ || BatchIsUsedUp()) {
        throw WrongState;
    }
    StartSheet();
}

void PaperPath::Rescan(Side side) {
    if (waiting_.empty() && !kept_[0] && !kept_[1]) {
        StartSheetOfBatch();
    }
    if (!IsKept(side)) {
        throw WrongState;
    }
    waiting_.assign(1, side);
    image_.reset();
}

void PaperPath::Discard(Side side) {
    kept_[static_cast<std::size_t>(side)] = false;
    if (!waiting_.empty() && waiting_.front() == side) {
        image_.reset();
    }
    std::erase(waiting_, side);
}

std::size_t PaperPath::ReadImage(std::uint8_t* data, std::size_t size) {
    if (waiting_.empty()) {
        if (kept_[0] || kept_[1]) {
            throw WrongState;
        }
        StartSheetOfBatch();
    }
    if (!image_) {
        const auto side = static_cast<std::size_t>(waiting_.front());
        Window window = windows[side];
        window.dropOut = settings.dropOut[side];
        const Area area = settings.measureSheet ? MeasuredArea(sheet_) : window.area;
        Sheet seen = sheet_; // as the sensor does at that resolution
        seen.pictures[side] = reduced_.Get(sheet_, waiting_.front(), window.xResolution, window.yResolution);
        image_ =
            std::make_unique<SheetImage>(seen, waiting_.front(), window, area, window.gamma ? &gamma[side] : nullptr);
    }
    const std::size_t count = image_->Read(data, size);
    read_ |= count > 0;
    if (count < size) {
        image_.reset();
        waiting_.pop_front();
    }
    return count;
}

const Sheet& PaperPath::MeasuredSheet() const {
    if (state_ == State::Empty) {
        throw WrongState;
    }
    return sheet_;
}

void PaperPath::Jam() {
    RemoveSheet(true);
    batch_ = false;
}

} // namespace platform
