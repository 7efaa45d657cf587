// Rules that several groups of settings share
#pragma once
#include "driver/tagdefs/member_tag.h"

// Lengths in the user's unit and with the user's decimal separator. Pixels count at the given resolution.
std::string LengthAsText(Driver& driver, const Rational& inches, RationalTag& resolution);
Rational LengthFromText(Driver& driver, const std::string& text, RationalTag& resolution); // inches
