// The scanner in use: a model and the connection it is attached to
#pragma once
#include "driver/tagdefs/member_tag.h"

class Config_1C : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;
    bool SetFreeText(bool freeText);    // any text, or a choice of the scanners found; answers the setting before
    void ListDevicesAgain();            // the next choice looks for scanners
};
