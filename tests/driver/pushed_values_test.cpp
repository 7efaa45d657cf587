// A host pushes a setting, changes it and pops it: whichever tags hold the value, it comes back.
#include "tests/driver/settings_fixture.h"

namespace {

std::string Value(SDKTagBaseC& tag) { return tag.GetLength() > 0 ? tag.GetValueAscii(0) : "none"; }

void ChangeValue(SDKTagBaseC& tag) {
    const std::string before = Value(tag);
    const Choice choice = tag.GetChoice();
    if (choice.kind == ChoiceKind::Any) tag.SetValueAscii("2");
    for (const int entry : {0, std::min(1, choice.GetCount() - 1), choice.GetCount() - 1})
        if (choice.kind != ChoiceKind::Any && Value(tag) == before) tag.SetValueAscii(tag.GetChoiceAscii(entry));
}

class PushedValues : public SettingsTest {
protected:
    PushedValues() { // a setting that is off takes no change
        for (LongTag* on : {&d.BarcodeEnable, &d.EndorserEnable, &d.TagBlankSkip, &d.PatchcodeEnable}) *on = 1;
    }
    // What the host may set; not what the driver counts or tells, an address, or the choice of a scanner
    std::vector<SDKTagBaseC*> Settings() {
        const std::vector<SDKTagBaseC*> others = {&d.TagScannedPageCount, &d.TagFeedCount, &d.LastError,
                                                  &d.StartButtonColor,    &d.Config_1,     &d.ScannerID,
                                                  &d.DefaultPageSize};
        std::vector<SDKTagBaseC*> tags;
        for (const TagRegistryEntry& entry : d.m_Tags)
            if (entry.id != 0 && std::ranges::count(others, entry.tag) == 0 && !dynamic_cast<AddressTag*>(entry.tag))
                tags.push_back(entry.tag);
        return tags;
    }
};

TEST_F(PushedValues, ComeBackOneByOne) {
    for (SDKTagBaseC* tag : Settings()) {
        SCOPED_TRACE(tag->GetName());
        const std::string before = Value(*tag);
        d.TagSaveValue(0); // a change may take other settings with it
        tag->SaveValue();
        tag->SaveValue();
        tag->FlushValue();
        ChangeValue(*tag);
        tag->RestoreValue();
        d.SpreadBrightnessToWindows(); // as a scan does
        EXPECT_EQ(Value(*tag), before);
        d.TagRestoreValue(0);
    }
    for (const TagRegistryEntry& entry : d.m_Tags)
        EXPECT_THROW(entry.tag->FlushValue(), int) << "no copy is left of " << entry.tag->GetName();
}

TEST_F(PushedValues, ComeBackAllAtOnce) {
    d.ImageWidthInch = 2; // less than the page
    const auto values = [&] {
        std::map<std::string, std::string> all;
        for (SDKTagBaseC* tag : Settings()) all[tag->GetName()] = Value(*tag);
        return all;
    };
    const auto before = values();
    d.TagSaveValue(0);
    for (SDKTagBaseC* tag : Settings()) ChangeValue(*tag);
    d.TagRestoreValue(0);
    EXPECT_THAT(values(), testing::ContainerEq(before));
}

} // namespace
