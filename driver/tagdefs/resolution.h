// The resolution of one axis
#pragma once
#include "driver/tagdefs/member_tag.h"

class ResolutionC : public RationalTag {
public:
    using RationalTag::RationalTag, RationalTag::operator=;
    int Dpi() { return Get(0).IntegerPart(); }
    void UpdateAxisLengths();         // the scanner's limits in inches follow the resolution
    bool MayFollowHorizontal() const; // for some kind of image
    Rational Read(int index) override;
    Rational GetDisabledValue() override;

protected:
    Choice OwnChoice() override;
    void WriteOwn(int index, const Rational& value) override;

private:
    enum Form : int { InSteps, Listed, AsHorizontal };
    bool IsHorizontal() const;
    int GetKind();            // its place in the model's resolutions
    bool FollowsHorizontal(); // the scanner has one resolution for both axes
};
