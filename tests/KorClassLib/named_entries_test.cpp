// What a user has saved stays whole, whenever the registry begins to fail and for however long.
#include "KorClassLib/named_entries.h"
#include "platform/testing.h"
#include <gmock/gmock.h>

namespace {
using platform::RegistryCall;

class NamedEntriesTest : public testing::Test {
protected:
    int Save(DWORD value) {
        return entries.Save("Mine", [&](CRegistryKey& key) {
            const int result = key.SetDword(value, "First");
            return result == ERROR_SUCCESS ? key.SetDword(value, "Second") : result;
        });
    }
    void ExpectEntry(DWORD value) { // 0: there is none
        CRegistryKey key;
        EXPECT_EQ(entries.Open(key, "Mine"), value ? ERROR_SUCCESS : ERROR_FILE_NOT_FOUND);
        EXPECT_EQ(entries.GetNames(32), std::vector<std::string>(value != 0, "Mine"));
        EXPECT_EQ(key.GetDword("First", 0), value);
        EXPECT_EQ(key.GetDword("Second", 0), value);
    }
    static void Fail(const std::vector<RegistryCall>& calls, LONG error, int after = 0) {
        for (const RegistryCall call : calls) platform::FailRegistryCalls(call, error, after);
    }
    NamedEntries entries{"Software\\Test\\Entries"};
};

TEST_F(NamedEntriesTest, AreTheOldOneOrTheNewOne) {
    constexpr int MostCalls = 6; // of one kind for a save
    const std::vector<RegistryCall> all = {RegistryCall::Create, RegistryCall::Write, RegistryCall::Delete};
    for (const auto& calls : {all, {RegistryCall::Create}, {RegistryCall::Write}, {RegistryCall::Delete}})
        for (int after = 0; after < MostCalls; ++after)
            for (DWORD saved : {0, 1}) {
                SCOPED_TRACE(testing::Message()
                             << testing::PrintToString(calls) << " after " << after << ", was " << saved);
                platform::Reset();
                if (saved) Save(saved);
                for (const DWORD value : {2, 3}) { // the second meets what the first has left
                    Fail(calls, ERROR_DISK_FULL, after);
                    if (Save(value) == ERROR_SUCCESS) saved = value;
                    ExpectEntry(saved);
                }
                Fail(calls, ERROR_SUCCESS);
                EXPECT_EQ(entries.Delete("Mine"), saved ? ERROR_SUCCESS : ERROR_FILE_NOT_FOUND);
                ExpectEntry(0);
                EXPECT_EQ(Save(4), ERROR_SUCCESS);
                ExpectEntry(4);
            }
}

TEST_F(NamedEntriesTest, AreAllDeletedWithTheirDrafts) {
    platform::Reset();
    Fail({RegistryCall::Create}, ERROR_DISK_FULL, 1);
    EXPECT_EQ(Save(1), ERROR_SUCCESS);
    EXPECT_EQ(entries.DeleteAll(), ERROR_SUCCESS);
    ExpectEntry(0);
}

} // namespace
