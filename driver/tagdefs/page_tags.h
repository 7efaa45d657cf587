// Page size, borders, margins and rotation, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

class PageSizeExC : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;
};

class CustomPageLengthC : public RationalTag {
public:
    using RationalTag::RationalTag, RationalTag::operator=;
};

struct PageTags {
    explicit PageTags(Driver& driver);
    RationalTag PageWidthInch, PageLengthInch;
    LongTag PageWidth, PageLength, TagAutoSize, TagAutoSizeMedthod, TagAutoSizeMedthodEx, TagAutoSizeOption;
    PageSizeExC PageSizeEx;
    LongTag Margin, Marginmm, MarginLengthEx, ImageWidthPlusMargin, ImageLengthPlusMargin;
    TextTag CustomPageSize;
    CustomPageLengthC CustomPageWidthInch, CustomPageLengthInch;
    LongTag AddPageSizeEnabled, DeletePageSizeEnabled, BorderModeMethod, BorderMarginMM, BorderMode;
    LongTag TagSpreadSize, TagRotationPage, RecognizeDirection, RecognizedAngle, PageSizeLegal, PageSizeRotated;
    LongTag LastPageSide;
};
