// Gamma tables, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

class GammaColorC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
};

class GammaFactorC : public RationalTag {
public:
    using RationalTag::RationalTag, RationalTag::operator=;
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
