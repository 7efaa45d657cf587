// Sheets with something on them to recognise: text, dust, patch codes, barcodes
#pragma once
#include "platform/makers/korbar.h"
#include "platform/scanner/sheets.h"
#include <string_view>

// One side of a sheet, white at first. All places and lengths are millimetres from its top left corner.
class DrawnSide {
public:
    static constexpr int Dpi = 300;
    explicit DrawnSide(double width = 105, double length = 148); // A6: quick to scan

    static constexpr const char* English =
        "The clerk lifted the bundle of old letters, shook the dust off and laid it with both hands into the "
        "feeder, which took the sheets to the little black box behind the desk. ";
    // The sentence over and over, from margin to margin; 0: to the foot
    DrawnSide& Text(double top = 10, double bottom = 0, std::string_view sentence = English);
    DrawnSide& Dust();                       // a few specks, as on a white sheet
    DrawnSide& Patch(std::string_view bars); // along the top edge; "WnnW": wide and narrow, from the edge inward
    // `text` has all that the bars hold: check digit, a Codabar's start and stop, an add-on behind a blank.
    DrawnSide& Barcode(korbar::Type type, const std::string& text, double x, double y, bool standing = false);
    DrawnSide& Black(double x, double y, double width, double length);
    DrawnSide& Turn(int degrees); // clockwise; a multiple of 90 turns the paper, any other angle the print on it

    const platform::Bitmap& Picture() const { return m_Picture; } // grey
    std::vector<unsigned char> Bits() const;                      // lines of whole bytes; a set bit is black

    static constexpr double BarLength = 10;
    static int Pixels(double millimetres) { return int(millimetres * Dpi / 25.4 + 0.5); }

private:
    void Fill(int x, int y, int width, int height);
    platform::Bitmap m_Picture;
};

platform::Sheet SheetOf(std::string name, const DrawnSide& front); // with a white back
platform::Sheet SheetOf(std::string name, const DrawnSide& front, const DrawnSide& back);
