#include "driver/tagdefs/page_size_store.h"
#include "KorClassLib/registry_key.h"
#include "platform/testing.h"
#include <gmock/gmock.h>

using testing::ElementsAre, testing::IsEmpty, testing::Pair;

namespace {

class PageSizeStoreTest : public testing::Test {
protected:
    PageSizeStoreTest() { platform::Reset(); }
    std::vector<std::pair<std::string, int>> Places() const {
        std::vector<std::pair<std::string, int>> places;
        for (const StoredPageSize& size : store.Read()) places.emplace_back(size.name, size.index);
        return places;
    }
    CRegistryKey Key(const std::string& name) const {
        CRegistryKey key;
        const std::string sizes = "Software\\Orvik Electronics Inc.\\TQ7730X-Test\\PageSize\\";
        key.Open(HKEY_CURRENT_USER, sizes + name, KEY_ALL_ACCESS);
        return key;
    }
    PageSizeStore store{"TQ7730X-Test"};
};

TEST_F(PageSizeStoreTest, KeepsWhatItIsTold) {
    const StoredPageSize receipt{.name = "Receipt",
                                 .width = 0x20007,
                                 .length = 0x1000B,
                                 .units = 2,
                                 .custom = true,
                                 .rotated = true,
                                 .partner = "Receipt (Rotated)",
                                 .index = 4};
    EXPECT_EQ(store.Save(receipt), 0);
    EXPECT_THAT(store.Read(), ElementsAre(receipt));

    StoredPageSize again = receipt;
    again.partner.clear();
    EXPECT_EQ(store.Save(again), 0);
    EXPECT_EQ(store.Read().front().partner, "Receipt (Rotated)");
    EXPECT_EQ(store.SetPartner("Receipt", ""), 0);
    EXPECT_EQ(store.Read().front().partner, "");
}

TEST_F(PageSizeStoreTest, ListsTheUsersSizesLast) {
    store.Save({.name = "Mine", .width = 1, .length = 1, .custom = true});
    store.Save({.name = "A5", .width = 1, .length = 1, .index = 1});
    store.Save({.name = "A4", .width = 1, .length = 1, .index = 0});
    store.Save({.name = "Yours", .width = 1, .length = 1, .custom = true});
    EXPECT_THAT(Places(), ElementsAre(Pair("A4", 0), Pair("A5", 1), Pair("Mine", 0), Pair("Yours", 3)));

    EXPECT_EQ(store.Delete("A4"), 0);
    EXPECT_THAT(Places(), ElementsAre(Pair("A5", 0), Pair("Mine", 0), Pair("Yours", 2)));

    Key("A5").SetDword(0, "Width");
    Key("Yours").DeleteValue("Index"); // the registry's own order from now on
    EXPECT_THAT(Places(), ElementsAre(Pair("Mine", 0), Pair("Yours", -1)));

    EXPECT_EQ(store.DeleteAll(), 0);
    EXPECT_THAT(Places(), IsEmpty());
}

TEST_F(PageSizeStoreTest, TellsTheRegistrysErrors) {
    EXPECT_EQ(store.Save({.width = 1, .length = 1}), ERROR_INVALID_PARAMETER);
    EXPECT_EQ(store.Delete("A4"), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(store.DeleteAll(), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(store.SetPartner("A4", "A4 (Rotated)"), ERROR_FILE_NOT_FOUND);
}

TEST_F(PageSizeStoreTest, ASizeThatCannotBeSavedChangesNothing) {
    const StoredPageSize old{.name = "Mine", .width = 1, .length = 2, .custom = true, .index = 0};
    const auto fail = [&] {
        platform::FailRegistryCalls(platform::RegistryCall::Write, ERROR_DISK_FULL, 2);
        EXPECT_EQ(store.Save({.name = "Mine", .width = 3, .length = 4, .partner = "Yours"}), ERROR_DISK_FULL);
        platform::FailRegistryCalls(platform::RegistryCall::Write, ERROR_SUCCESS);
    };
    fail();
    EXPECT_NE(Key("Mine").GetDword("Length", 0), 4u);
    store.Save(old);
    fail();
    EXPECT_THAT(store.Read(), ElementsAre(old));
}

} // namespace
