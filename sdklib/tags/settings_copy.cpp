#include "sdklib/tags/settings_copy.h"
#include "sdklib/driver_base.h"
#include "sdklib/tags/tag_base.h"

SettingsCopy::SettingsCopy(SDKDriverBaseC& driver) {
    for (const TagRegistryEntry& entry : driver.m_Tags) {
        SDKTagBaseC& tag = *entry.tag;
        if (!tag.IsSaveable()) continue;
        m_Settings.push_back({&tag, {}});
        Setting& setting = m_Settings.back();
        tag.ForEachVersion([&] {
            setting.versions.push_back({tag.GetType() == TagType::Ascii ? 1 : tag.GetLength(), tag.StoredText()});
        });
    }
}

void SettingsCopy::Restore() const {
    for (const auto& [tag, versions] : m_Settings) {
        auto before = versions.begin();
        tag->ForEachVersion([&, &tag = *tag] {
            const auto& [length, text] = *before++;
            if (tag.StoredText() == text) return;
            tag.SetLength(length);
            tag.StoreText(text);
        });
    }
}
