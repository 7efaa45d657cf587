// The sheets of the scanner, from the feeder to the tray, and the images read from them.
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "platform/scanner/imprinter.h"
#include "platform/scanner/reduced_pictures.h"
#include "platform/scanner/sense.h"
#include "platform/scanner/sheet_image.h"
#include "platform/scanner/sheets.h"

namespace platform {

// What became of a sheet that left the scanner. Of an unscanned one the host read nothing: a lost page.
enum class SheetEnd { Scanned, Jammed, Unscanned };

struct EjectedSheet {
    std::string name;
    SheetEnd end;

    bool operator==(const EjectedSheet&) const = default;
};

// What the host's scan-mode pages ask of the next scan.
struct ScanSettings {
    bool backFirst = false;
    bool keepSides = false; // for scanning the same sheet again
    bool measureSheet = false;
    bool batch = false;
    int batchSheets = 0;          // 0: no limit
    std::array<int, 2> dropOut{}; // front, back: as in Window
};

class PaperPath {
public:
    explicit PaperPath(Imprinter& imprinter) : imprinter_(imprinter) {}

    ScanSettings settings;
    std::array<Window, 2> windows; // front, back
    std::array<GammaTables, 2> gamma;

    void AddSheet(Sheet sheet) { feeder_.push_back(std::move(sheet)); }
    void EmptyFeeder() { feeder_.clear(); }
    bool HasPaper();
    const std::vector<EjectedSheet>& Ejected() const { return ejected_; }

    void Load();
    void Eject();
    void Scan(std::vector<Side> sides);
    void Stop();
    void Rescan(Side side);
    void Discard(Side side);

    // Bytes of the image that waits; fewer than asked for end it. In a batch the next sheet starts by itself.
    std::size_t ReadImage(std::uint8_t* data, std::size_t size);
    const Sheet& MeasuredSheet() const;

    // The sheet in the path gets stuck. The operator takes it out.
    void Jam();

private:
    enum class State { Empty, Loaded, Started };

    bool IsBusy() const;
    bool BatchIsUsedUp() const { return batch_ && limited_ && sheetsLeft_ == 0; }
    bool IsKept(Side side) const { return kept_[static_cast<std::size_t>(side)]; }
    void RemoveSheet(bool jammed = false);
    void TakeNextSheet();
    void StartSheet();
    void StartSheetOfBatch();
    void ForgetImages();

    Imprinter& imprinter_;
    std::deque<Sheet> feeder_;
    std::vector<EjectedSheet> ejected_;
    State state_ = State::Empty;
    Sheet sheet_;
    ReducedPictures reduced_;           // of this sheet
    std::vector<Side> scannedSides_;    // of the latest scan; each sheet of a batch has the same
    std::deque<Side> waiting_;          // images to be read, in their order
    std::unique_ptr<SheetImage> image_; // the first of them, once its reading has begun
    std::array<bool, 2> kept_{};
    bool read_ = false; // the host has at least a part of the sheet
    bool batch_ = false;
    bool limited_ = false;
    int sheetsLeft_ = 0;
    bool stopped_ = false;
};

} // namespace platform
