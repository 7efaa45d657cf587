// The user's preferences: all saved settings under a name, kept in the registry. The tag's text is the selected one.
#pragma once
#include "driver/tagdefs/member_tag.h"

class UserPreferenceC : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;

    void Open(); // the store of the driver's scanner; from now on, a name set is loaded
    bool IsSelected() { return !Stored(0).empty(); }
    void OnSettingChanged();              // a setting was changed: no preference is selected any more
    void Select(const std::string& name); // without loading it
    int GetMaxCount() const;

    // They answer the registry's own code, 0 on success.
    int SavePreference(const std::string& name); // replaces one of that name, unless the new one cannot be saved
    int DeletePreference(const std::string& name);
    int SelectAndLoad(const std::string& name); // as a set, for a caller that may show no box now
    void TellOfFailedLoad(int result);          // that box; nothing for 0

    void SetDefaultOne() override { OnSettingChanged(); }
    std::string GetChoiceAscii(int entry, unsigned mask = 0) override; // as the user wrote it
protected:
    Choice OwnChoice() override; // no preference, then all that are stored
private:
    void WriteOwn(int index, const std::string& name) override;
    int LoadSelected(); // a failure leaves none selected
    int LoadPreference(const std::string& name);
    std::string m_szKeyName; // empty: not opened yet
};
