// One value of the scan area in inches
#pragma once
#include "driver/tagdefs/resolution.h"

enum Axis : int { Vertical, Horizontal }; // as the driver's axis operations count them
enum class AreaValue { Position, Size };

class InchTagC : public RationalTag {
public:
    InchTagC(Driver& owner, const char* name, Axis along, AreaValue value);
    using RationalTag::operator=;
    Rational GetScaledRational(int index); // on the paper that lies in the scanner

    bool IsSize() const { return m_Value == AreaValue::Size; }
    ResolutionC& GetResolution();
    int GetMostPixels(); // that the model allows for this size; 0: as many as there are
    const Axis axis;

    Rational GetDisabledValue() override;
    std::string GetValueAscii(int index, unsigned mask = 0) override;
    void SetValueAscii(const std::string& text, unsigned mask = 0) override;

protected:
    Choice OwnChoice() override;
    void WriteOwn(int index, const Rational& inches) override;

private:
    Choice GetExactChoice();
    bool RunsAcrossFeeder();
    const AreaValue m_Value;
};
