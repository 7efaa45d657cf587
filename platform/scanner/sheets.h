// The sheets that lie in the simulated feeder, and the pictures on them
#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace platform {

enum class Side { Front, Back };

struct Rgb {
    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;
};

// A picture that covers one side of a sheet, whatever its resolution. One sample a pixel is grey, three are R, G, B.
struct Bitmap {
    int width = 0;
    int height = 0;
    int samples = 1;
    std::vector<std::uint8_t> pixels;
    double xResolution = 0; // pixels an inch, as the file tells it; 0: not told
    double yResolution = 0;
};

// Draws a sheet point by point: x and y in units from the top left corner of that side.
using Painter = std::function<Rgb(Side side, int x, int y)>;

constexpr int UnitsPerInch = 1200;

constexpr int UnitsFromMillimetres(double millimetres) { return static_cast<int>(millimetres * UnitsPerInch / 25.4); }

struct Margins {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;
};

// Paper for the simulated feeder: white A4 unless told otherwise. All lengths in units (1/1200 inch).
struct Sheet {
    std::string name;
    int width = UnitsFromMillimetres(210);
    int length = UnitsFromMillimetres(297);
    int shift = 0;      // to the right of the feeder's middle
    int extraLines = 0; // lines that the scanner sends after the last one asked for
    Margins margins;    // how much larger than the paper the scanner measures it

    Painter painter;                                       // draws both sides; without it the pictures count
    std::array<std::shared_ptr<const Bitmap>, 2> pictures; // front, back; none = white

    // Called once, when the sheet is first in the feeder, to bring its pictures. False: there is no such sheet.
    std::function<bool(Sheet& sheet)> load;

    std::function<void()> cut; // called when it leaves the scanner and a part of its paper was in no image
};

// The sheets of a folder of pictures, in the order of their names: IMG_1.jpg or IMG_1-front.jpg, with IMG_1-back.jpg as
// its back. Capitals do not matter. PNG, JPEG and binary PBM, PGM, PPM serve, whatever their names end with. IMG_1.txt
// may give width and length in millimetres; without it the picture's own resolution tells them, or at least its shape.
// A missing side is white. What cannot be used is named on stderr, and its sheet is left out.
std::vector<Sheet> SheetsFromFolder(const std::string& folder);
int PicturesLeftOut(); // so far, of all folders
// Since the last call: the pictures of sheets that were scanned, but for a part of their paper
std::vector<std::string> TakeCutSheets();

} // namespace platform
