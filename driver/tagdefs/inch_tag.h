// One value of the scan area in inches
#pragma once
#include "driver/tagdefs/member_tag.h"

class InchTagC : public RationalTag {
public:
    using RationalTag::RationalTag, RationalTag::operator=;
    Rational GetScaledRational(int index);      // on the paper that lies in the scanner
    void SetScaledRational(int index, const Rational& inches);
};
