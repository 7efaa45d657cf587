// The scanner in use: a model and the connection it is attached to
#pragma once
#include "driver/tagdefs/member_tag.h"

class Config_1C : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;
    void SetDefaultOne() override;

protected:
    Choice OwnChoice() override;
    void WriteOwn(int index, const std::string& scanner) override;

private:
    void FindScanners();
    bool Offers(int model, const std::string& connection);
    std::vector<SDKChoiceAsciiEntryC> m_Scanners; // their first value is the model
};
