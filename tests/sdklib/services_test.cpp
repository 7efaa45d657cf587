#include "sdklib/chain/image_processing.h"
#include "sdklib/debug_log.h"
#include "sdklib/localisation.h"
#include "tests/file_content.h"
#include "tests/sdklib/test_driver.h"
#include "tests/thrown_code.h"
#include <gmock/gmock.h>
#include <sstream>

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

TEST(Texts, ATranslationIsAFormatOnlyWithTheSameConversions) {
    platform::Reset();
    EXPECT_EQ(TranslateFormat(nullptr, "%d sec", 5), "5 sec");
    platform::AddTranslation("%d sec", "nach %d Sek. (100%%)");
    EXPECT_EQ(TranslateFormat(nullptr, "%d sec", 5), "nach 5 Sek. (100%)");
    for (const char* wrong : {"%s", "%d %d", "keine", "%n%d", "%d %", "%ld"}) {
        platform::AddTranslation("%d sec", wrong);
        EXPECT_EQ(TranslateFormat(nullptr, "%d sec", 5), "5 sec") << wrong;
    }
}

TEST(Texts, AreCutAtWholeCharacters) {
    platform::Reset();
    char buffer[8];
    const auto cut = [&](const char* text, size_t size) {
        std::ranges::fill(buffer, '#');
        CopyStringTruncated(buffer, text, size);
        return std::string(buffer, std::max<size_t>(size, 1));
    };
    using namespace std::string_literals;
    EXPECT_EQ(cut("abcdef", 4), "abc\0"s);
    EXPECT_EQ(cut("abcdef", 7), "abcdef\0"s);
    EXPECT_EQ(cut("abcdef", 1), "\0"s);
    EXPECT_EQ(cut("abcdef", 0), "#"s);
    platform::SetCodePage(932);
    EXPECT_EQ(cut("a\x83\x5C"
                  "b",
                  3)
                  .substr(0, 2),
              "a\0"s)
        << "not half of a character";
}

namespace {
std::vector<std::string> LogLines(int mask, const std::function<void(SDKDebugLog&)>& write) {
    platform::Reset();
    WritePrivateProfileStringA("Scanner", "SDKDebug", std::to_string(mask).c_str(), "setscan.ini");
    WritePrivateProfileStringA("Scanner", "SDKDebugFile", "C:\\debug.log", "setscan.ini");
    {
        SDKDebugLog log;
        write(log);
    }
    std::istringstream file(FileContent("C:\\debug.log"));
    std::vector<std::string> lines;
    for (std::string line; std::getline(file, line);) lines.push_back(line);
    return lines;
}
} // namespace

TEST(DebugLog, WritesTheCategoriesThatAreOn) {
    const auto lines = LogLines(8, [](SDKDebugLog& log) {
        log.Print(1, "general");
        log.Print(8, "message %d\n\n", 5);
        log.Print(8, "%s", std::string(500, 'x').c_str());
    });
    ASSERT_EQ(lines.size(), 4u) << "with loading and unloading";
    EXPECT_THAT(lines[0], HasSubstr("Driver loaded on "));
    EXPECT_THAT(lines[1], testing::ContainsRegex("^   0\\.[0-9]{3} t[0-9a-f]+ +ISIS_MSG  message 5\r$"));
    EXPECT_EQ(std::ranges::count(lines[2], 'x'), 257);
    EXPECT_EQ(LogLines(-2, [](SDKDebugLog& log) { log.Print(1, "general"); }).size(), 3u);
    EXPECT_TRUE(LogLines(0, [](SDKDebugLog& log) { log.Print(1, "general"); }).empty());
}

TEST(DebugLog, DumpsBytes) {
    std::vector<unsigned char> bytes(600, 'A');
    bytes[17] = 7;
    const auto small = LogLines(4, [&](SDKDebugLog& log) { log.Dump(4, "data", ConstBytes(bytes).first(20)); });
    ASSERT_EQ(small.size(), 7u);
    EXPECT_THAT(small[1], HasSubstr("Description: data, Len 20"));
    EXPECT_THAT(small[4], EndsWith(" 16 - 41 07 41 41 " + std::string(36, ' ') + "A.AA\r"));
    const auto large = LogLines(4, [&](SDKDebugLog& log) { log.Dump(4, "data", bytes); });
    ASSERT_EQ(large.size(), 10u);
    EXPECT_THAT(large[7], HasSubstr("...etc..."));
}

TEST(FilterChain, FollowsRotationAndImageProcessing) {
    TestHost host;
    TestDriver& driver = *host.driver;
    TestTag<SDKTagLongC> barcodes(driver, "BarcodeEnabled", 0, OnOff());
    EXPECT_EQ(driver.GetFilterChain(), "");
    driver.TagSetLong(IdOf("DataOrientation"), 0, 2);
    EXPECT_EQ(driver.GetFilterChain(), "") << "these models do not rotate";
    driver.m_lRotationMode = 1;
    EXPECT_EQ(driver.GetFilterChain(), "PIXROT,1");
    driver.TagSetLong(IdOf("Compression"), 0, 4);
    EXPECT_EQ(driver.GetFilterChain(), "PIXROT");
    driver.m_pBarcodeEnabledTag = &barcodes;
    barcodes.Initialize();
    barcodes.SetLong(0, 1);
    EXPECT_EQ(driver.GetFilterChain(), "PIXROT,1|PIXIP");
    driver.TagSetLong(IdOf("DataOrientation"), 0, 1);
    EXPECT_EQ(driver.GetFilterChain(), "G42RUN|RUN2RAS|PIXIP");
}

namespace {
struct FakeItem final : IIpItem {
    bool knowsBarcodes = false;
    int references = 1;
    HRESULT QueryInterface(const IID&, void** object) override {
        *object = knowsBarcodes ? this : nullptr;
        if (!knowsBarcodes) return E_FAIL;
        ++references;
        return S_OK;
    }
    ULONG AddRef() override { return ++references; }
    ULONG Release() override { return --references; }
    HRESULT UnusedDispatch(int) override { return E_FAIL; }
    HRESULT SetSettings(const WCHAR*) override { return S_OK; }
};
struct FakeProcessing final : IIpObject {
    FakeItem items[6];
    HRESULT QueryInterface(const IID&, void**) override { return E_FAIL; }
    ULONG AddRef() override { return 1; }
    ULONG Release() override { return 1; }
    HRESULT UnusedDispatch(int) override { return E_FAIL; }
    HRESULT GetCount(int* count) override { return *count = 6, S_OK; }
    HRESULT GetItem(int index, IIpUnknown** item) override {
        items[index - 1].AddRef();
        *item = &items[index - 1];
        return S_OK;
    }
    HRESULT Insert(int, IIpItem*) override { return S_OK; }
    HRESULT GetSettings(const WCHAR** text) override { return *text = u"two steps", S_OK; }
    HRESULT SetSettings(const WCHAR*) override { return S_OK; }
    HRESULT ShowDialog(HWND) override { return S_OK; }
};
} // namespace

TEST(ImageProcessing, TheLastItemOfAKindCounts) {
    FakeProcessing processing;
    EXPECT_EQ(FindIpItem(processing, IpKind::Barcode).second, 0);
    processing.items[1].knowsBarcodes = processing.items[4].knowsBarcodes = true;
    EXPECT_EQ(FindIpItem(processing, IpKind::Barcode).second, 5);
    for (const FakeItem& item : processing.items) EXPECT_EQ(item.references, 1);

    TestHost host(TestHost::Later);
    TestTag<SDKTagAsciiC> settings(*host.driver, "Settings", 5408, {});
    TestTag<SDKTagLongC> enabled(*host.driver, "Enabled", 5409, OnOff());
    host.Send(Message::StartDriver);
    StoreIpSettings(*host.driver, processing);
    EXPECT_EQ(settings.GetAscii(), "two steps");
    EXPECT_EQ(enabled.GetLong(0), 1);
}

TEST(QueuedTags, GoOnBeforeTheDriverTakesThem) {
    TestHost host;
    constexpr int NoSuchTag = 4711;
    static std::vector<int> heard;
    static std::vector<unsigned short> palette;
    heard.clear();
    const ModuleRecord next{[](InstanceRecord*, int message, intptr_t parameter1, intptr_t parameter2) -> int {
                                heard.push_back(message);
                                if (message == int(Message::SetArray)) {
                                    const auto* const levels = reinterpret_cast<unsigned short*>(parameter2);
                                    palette.assign(levels, levels + (parameter1 >> 16));
                                }
                                return message == int(Message::SetRational) ? Packed(PixError::Parameter, 9) : 0;
                            },
                            0, host.record, 0};
    host.Send(Message::SetNextModule, reinterpret_cast<intptr_t>(&next));
    const auto apply = [&](MsgPtr message, bool passOn = true) {
        host.driver->ApplyTagMessage(std::move(message), passOn);
    };
    apply(std::make_unique<SDKMsgTagLongC>(IdOf("Brightness"), 9));
    apply(std::make_unique<SDKMsgTagLongC>(NoSuchTag, 9));
    apply(std::make_unique<SDKMsgTagAsciiC>(IdOf("PageSize"), "A3"), false);
    EXPECT_EQ(host.driver->TagGetLong(IdOf("Brightness")), 9);
    EXPECT_EQ(host.driver->FindTag(IdOf("PageSize")).GetAscii(), "A3");
    EXPECT_EQ(ThrownCode([&] { apply(std::make_unique<SDKMsgTagRatC>(IdOf("XResolution"), Rational(200))); }),
              Packed(PixError::Parameter, 9));
    EXPECT_EQ(host.driver->FindTag(IdOf("XResolution")).GetRational(0), Rational(200))
        << "taken although the next module refused";
    apply(std::make_unique<SDKMsgTagLongC>(IdOf("ColorMap"), 0));
    EXPECT_THAT(heard, ElementsAre(int(Message::SetLong), int(Message::SetLong), int(Message::SetRational),
                                   int(Message::SetLength), int(Message::SetArray)));
    ASSERT_EQ(palette.size(), 48u);
    EXPECT_THAT(std::vector(palette.begin(), palette.begin() + 9),
                ElementsAre(0, 0, 0, 0, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0));
}
