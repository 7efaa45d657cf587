// Every setting of the driver against the list that its programs share
#include "tests/driver/started_driver.h"
#include "tests/linked_driver.h"
#include "tests/project_files.h"
#include <fstream>
#include <sstream>

// The numbers begin to count when the driver has started: some depend on the scanner.
class Registry : public testing::TestWithParam<const char*> {
protected:
    Registry() { host.Start(); }
    platform::Scanner& scanner = InstallScanner(GetParam());
    LinkedDriver host;
};

static std::string Describe(SDKTagBaseC& tag, int id) {
    std::ostringstream line;
    line << tag.GetName() << '\t';
    line << (tag.GetType() == 2 ? "ASCII" : tag.GetType() == 4 ? "LONG" : "RATIONAL") << '\t';
    line << id << '\t' << (tag.IsSaveable() ? "yes" : "no") << '\t';
    line << (tag.GetTwainInfo() ? "0x" : "") << std::hex << tag.GetTwainInfo();
    return line.str();
}

TEST_P(Registry, HasEverySettingOfTheList) {
    SDK_DRIVERC& d = static_cast<SDK_DRIVERC&>(host.Inside());
    ASSERT_TRUE(d.m_bDriverStarted);
    std::ifstream list(ProjectFile("host/tags.tsv"));
    std::string line;
    std::getline(list, line);
    for (const TagRegistryEntry& entry : d.m_Tags) {
        ASSERT_TRUE(std::getline(list, line));
        const bool hasNoGroup3 = entry.tag == &d.Group3Options && !d.m_bG3OneDim && !d.m_bG3TwoDim;
        EXPECT_EQ(entry.id, entry.tag->GetTagId()) << line;
        const size_t meaning = std::min(line.rfind('\t'), line.size());
        EXPECT_EQ(Describe(*entry.tag, hasNoGroup3 ? 292 : entry.id), line.substr(0, meaning));
        EXPECT_GT(line.size(), meaning + 1) << line << " lacks its meaning";
    }
    EXPECT_FALSE(std::getline(list, line)) << line;
}
INSTANTIATE_TEST_SUITE_P(Models, Registry, testing::ValuesIn(platform::Products));
