// Numbers as settings files and users write them
#pragma once
#include "KorClassLib/rational.h"
#include <string>

int ReadNumber(const std::string& text);        // at the start, after blanks; 0 without digits
Rational ReadRational(const std::string& text); // "3/4" or "3"
std::string ToText(int value);
std::string ToText(const Rational& value);
