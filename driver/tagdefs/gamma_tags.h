// Gamma tables, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"
#include <span>

// The curve of one colour on one side of the sheet: a table of levels, or a factor that gives them
struct GammaTags;
struct GammaChannel {
    static constexpr int Back = 0x80; // bit of the code
    int code;
    LongTag GammaTags::*table;
    LongTag GammaTags::*length;
    LongTag GammaTags::*mode; // 0 table, 1 factor
    RationalTag GammaTags::*factor;
    static std::span<const GammaChannel> All();
    static const GammaChannel* Find(int code); // null: none has it
};

class GammaColorC : public LongTag { // the code of the channel that GammaMode and GammaFactor show
public:
    using LongTag::LongTag, LongTag::operator=;
    const GammaChannel* GetChannel() { return GammaChannel::Find(GetLong(0)); }
};

class GammaFactorC : public RationalTag {
public:
    using RationalTag::RationalTag, RationalTag::operator=;
    static constexpr Rational Minimum{1, 5}, Maximum = 5;
    Rational SetFromCurvePoint(int x, int y); // the curve through this point, levels of 0 to 255; answers the factor
    void SetRounded(const Rational& factor);  // to tenths
};

struct GammaTags {
    explicit GammaTags(Driver& driver);
    GammaColorC GammaColor;
    LongTag GammaGrayFront, GammaGrayBack, GammaGrayLength, GammaRedFront, GammaGreenFront, GammaBlueFront;
    LongTag GammaRedBack, GammaGreenBack, GammaBlueBack, GammaRedLength, GammaGreenLength, GammaBlueLength;
    LongTag GammaMode, GammaModeGrayFront, GammaModeGrayBack, GammaModeRedFront, GammaModeGreenFront;
    LongTag GammaModeBlueFront, GammaModeRedBack, GammaModeGreenBack, GammaModeBlueBack;
    GammaFactorC GammaFactor;
    LongTag GammaFactorLong;
    RationalTag GammaFactorGrayFront, GammaFactorGrayBack, GammaFactorRedFront, GammaFactorGreenFront;
    RationalTag GammaFactorBlueFront, GammaFactorRedBack, GammaFactorGreenBack, GammaFactorBlueBack;
    LongTag Gamma, GammaOpenDialogEnabled;
};
