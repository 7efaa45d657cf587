// Page size, borders, margins and rotation, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

// Width or length of a page size that the user makes. Without limits only 0 fits.
class CustomPageLengthC : public RationalTag {
public:
    using RationalTag::RationalTag, RationalTag::operator=;
    void SetLimits(const RationalLimits& limits) { m_Limits = limits; }

protected:
    void WriteOwn(int index, const Rational& inches) override;

private:
    RationalLimits m_Limits;
};

namespace SizeMethod { // of TagAutoSizeMedthod
constexpr int ByImage = 1, ByScanner = 2;
}

struct PageTags {
    explicit PageTags(Driver& driver);
    RationalTag PageWidthInch, PageLengthInch;
    LongTag PageWidth, PageLength, TagAutoSize, TagAutoSizeMedthod, TagAutoSizeMedthodEx, TagAutoSizeOption;
    TextTag PageSizeEx;
    LongTag Margin, Marginmm, MarginLengthEx, ImageWidthPlusMargin, ImageLengthPlusMargin;
    TextTag CustomPageSize;
    CustomPageLengthC CustomPageWidthInch, CustomPageLengthInch;
    LongTag AddPageSizeEnabled, DeletePageSizeEnabled, BorderModeMethod, BorderMarginMM, BorderMode;
    LongTag TagSpreadSize, TagRotationPage, RecognizeDirection, RecognizedAngle, PageSizeLegal, PageSizeRotated;
    LongTag LastPageSide;
};
