// The sheets that stacks are made of, and what lies at each point of them
#pragma once
#include "platform/scanner/sheets.h"
#include <span>
#include <string_view>

struct Point { // millimetres
    double x = 0, y = 0;
    Point Turned(double degrees) const; // clockwise
};
struct Extent { // millimetres
    double width = 0, length = 0;
    Extent Around(double degrees) const; // the upright box around it, turned so
    Extent Grown(double by) const { return {width + 2 * by, length + 2 * by}; }
};

// Blue: the side's number; Mixed: in text or bars; Ground: beside the paper
enum class Shade { White, Black, Blue, Mixed, Ground, Unknown };

struct JobSide {
    enum Print { Blank, Form, Letter, Patch } print = Blank; // all but the first carry the side's number
    int turn = 0;                                            // of the print on the paper, clockwise
    const char* code = nullptr;                              // the text of a barcode, or the bars of a patch

    bool HasBarcode() const { return code && print != Patch; }
};

struct JobSheet {
    const char* name;
    Extent paper;
    double degrees; // by which it lies crooked
    JobSide front, back;
    double ground = 0; // black all round it, which the scanner takes for a part of the sheet

    static constexpr Extent A6{105, 148}, Small{80, 100};
    static std::span<const JobSheet> All();
    static const JobSheet& Named(std::string_view name);

    const JobSide& SideOf(bool isBack) const { return isBack ? back : front; }
    Extent AsFed() const { return paper.Around(degrees).Grown(ground); }
    Shade ShadeAt(bool isBack, Point fromMiddle) const; // of the paper, when it lies straight
    Point BarcodeMiddle(bool isBack) const;             // from the middle of the paper
    const platform::Sheet& Drawn() const;
};
