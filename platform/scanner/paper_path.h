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
    explicit PaperPath(Imprinter& imprinter) : m_Imprinter(imprinter) {}

    ScanSettings settings;
    std::array<Window, 2> windows; // front, back
    std::array<GammaTables, 2> gamma;

    void AddSheet(Sheet sheet) { m_Feeder.push_back(std::move(sheet)); }
    void EmptyFeeder() { m_Feeder.clear(); }
    bool HasPaper();
    const std::vector<EjectedSheet>& Ejected() const { return m_Ejected; }

    void Load();
    void Eject(bool jammed = false); // then the operator takes the sheet out
    void Scan(std::vector<Side> sides);
    void Stop();
    void Rescan(Side side);
    void Discard(Side side);

    // Bytes of the image that waits; fewer than asked for end it. In a batch the next sheet starts by itself.
    std::size_t ReadImage(std::uint8_t* data, std::size_t size);
    const Sheet& MeasuredSheet() const;

private:
    enum class State { Empty, Loaded, Started };

    bool IsBusy() const;
    bool BatchIsUsedUp() const { return m_Batch && m_Limited && m_SheetsLeft == 0; }
    bool IsKept(Side side) const { return m_Kept[static_cast<std::size_t>(side)]; }
    void RemoveSheet(bool jammed = false);
    void TakeNextSheet();
    void StartSheet();
    void StartSheetOfBatch();
    void ForgetImages();
    bool HasUnseenPaper();

    Imprinter& m_Imprinter;
    std::deque<Sheet> m_Feeder;
    std::vector<EjectedSheet> m_Ejected;
    State m_State = State::Empty;
    Sheet m_Sheet;
    ReducedPictures m_Reduced;           // of this sheet
    std::vector<Side> m_ScannedSides;    // of the latest scan; each sheet of a batch has the same
    std::deque<Side> m_Waiting;          // images to be read, in their order
    std::unique_ptr<SheetImage> m_Image; // the first of them, once its reading has begun
    Area m_Seen;                         // of the field, by all images of this sheet
    std::array<bool, 2> m_Kept{};
    bool m_Read = false; // the host has at least a part of the sheet
    bool m_Batch = false;
    bool m_Limited = false;
    int m_SheetsLeft = 0;
    bool m_Stopped = false;
};

} // namespace platform
