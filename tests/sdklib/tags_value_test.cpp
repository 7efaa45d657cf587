#include "sdklib/tags/tag_scopes.h"
#include "tests/sdklib/test_driver.h"
#include "tests/thrown_code.h"
#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;

// A tag of which a test says whether it is enabled, and what its setter refuses
template <class Base> struct ToggledTag : TestTag<Base> {
    using TestTag<Base>::TestTag;
    using Value = decltype(std::declval<Base>().Read(0));
    bool enabled = true;
    std::optional<Value> refused;
    std::vector<int> writtenAt; // the windows that were selected

    bool IsEnabled() override { return enabled; }
    Value GetDisabledValue() override { return Value(7); }
    void Write(int index, const Value& value) override {
        if (refused && value == *refused) ThrowError(PixError::Parameter);
        writtenAt.push_back(this->GetDriver().m_pWindowTag->GetLong(0));
        TestTag<Base>::Write(index, value);
    }
};
using LongTag = ToggledTag<SDKTagLongC>;
using RationalTag = ToggledTag<SDKTagRationalC>;
using TextTag = TestTag<SDKTagAsciiC>;

struct Tags : testing::Test {
    TestDriver driver;
    SDKTagBaseC& window = driver.FindTagByName("window");

    Tags() {
        window.Initialize();
        driver.m_pWindowTag = &window;
    }
    template <class Tag> static void Prepare(Tag& tag) {
        tag.Initialize();
        tag.SetDefault();
        if constexpr (requires { tag.writtenAt; }) tag.writtenAt.clear();
    }
};

TEST_F(Tags, ReadAsTheNearestValueThatIsOffered) {
    struct {
        const char* what;
        Choice choice;
        int stored, read;
    } const longs[] = {
        {"rounded down", Range(0, 100, 5, 0), 12, 10},
        {"rounded up", Range(0, 100, 5, 0), 13, 15},
        {"too small", Range(0, 100, 5, 0), -3, 0},
        {"too large", Range(0, 100, 5, 0), 250, 100},
        {"odd step", Range(1, 10, 3, 1), 5, 4},
        {"odd step", Range(1, 10, 3, 1), 6, 7},
        {"every value", Range(0, 100, 1, 0), 12, 12},
        {"no step", Range(0, 100, 0, 0), 12, 12},
        {"not listed", List({1, 2, 4}, 2), 3, 2},
        {"listed", List({1, 2, 4}, 2), 4, 4},
        {"any value", Any(0), -9, -9},
    };
    for (const auto& [what, choice, stored, read] : longs) {
        SCOPED_TRACE(what);
        LongTag tag(driver, "Long", 1, choice);
        Prepare(tag);
        tag.SetLong(0, stored);
        EXPECT_EQ(tag.GetLong(0), read);
        EXPECT_EQ(tag.Stored(0), stored);
    }
    struct {
        const char* what;
        Choice choice;
        Rational stored, read;
    } const rationals[] = {
        {"rounded up", Range(0, 8, {1, 4}, 0), {3, 8}, {1, 2}},    {"too small", Range(1, 10, {1, 2}, 1), {1, 2}, 1},
        {"rounded up", Range(1, 10, {1, 2}, 1), {33, 10}, {7, 2}}, {"too large", Range(1, 10, {1, 2}, 1), 11, 10},
        {"no step", Range(1, 10, 0, 1), {33, 10}, {33, 10}},       {"not listed", List({100, 200}, 200), 150, 200},
        {"negative", Range(-2, 2, 0, 0), {-1, 2}, {-1, 2}},
    };
    for (const auto& [what, choice, stored, read] : rationals) {
        SCOPED_TRACE(what);
        RationalTag tag(driver, "Rational", 2, choice);
        Prepare(tag);
        tag.SetRational(0, stored);
        EXPECT_EQ(tag.GetRational(0), read);
    }
}

TEST_F(Tags, KeepTheirValueWhileTheyAreDisabled) {
    LongTag tag(driver, "Long", 1, Range(0, 100, 1, 50));
    Prepare(tag);
    tag.SetLong(0, 20);
    tag.enabled = false;
    tag.SetLong(0, 30);
    EXPECT_EQ(tag.GetLong(0), 7);
    EXPECT_EQ(tag.GetChoice().GetCount(), 1);
    EXPECT_EQ(tag.GetChoice().GetLong(0), 7);
    {
        const IgnoreDisabled open(driver);
        EXPECT_EQ(tag.GetLong(0), 20);
        EXPECT_EQ(tag.GetChoice().GetCount(), 101);
        tag.SetLong(0, 30);
        std::thread([&] { EXPECT_EQ(tag.GetLong(0), 7); }).join(); // a scan may be running
    }
    tag.enabled = true;
    EXPECT_EQ(tag.GetLong(0), 30);

    tag.enabled = false;
    tag.SetDefault();
    tag.enabled = true;
    EXPECT_EQ(tag.GetLong(0), 50);
    tag.refused = 50;
    tag.SetDefault(); // its error goes no further
    EXPECT_FALSE(IgnoreDisabled::Is(driver));
}

TEST_F(Tags, TakeAValueForAllWindowsOnBothSides) {
    LongTag tag(driver, "Long", 1, Range(0, 100, 1, 50), PerWindow::Yes);
    RationalTag rational(driver, "Rational", 2, Range(0, 100, 0, 50), PerWindow::Yes);
    Prepare(tag);
    Prepare(rational);
    const auto storedAt = [&](auto& of, int number) {
        const Selected selected(window, number);
        return of.Stored(0);
    };
    EXPECT_EQ(storedAt(tag, 0), 0);       // while all are selected, a default goes to the first window of each side,
    EXPECT_EQ(storedAt(rational, 0), 50); // but a rational tag keeps its own for window 0

    tag.SetLong(0, 20);
    rational.SetRational(0, 20);
    EXPECT_THAT(tag.writtenAt, ElementsAre(1, -1));
    EXPECT_THAT(rational.writtenAt, ElementsAre(1, -1));
    EXPECT_EQ(storedAt(tag, -2), 50);
    EXPECT_EQ(tag.GetLong(0), 20);
    EXPECT_EQ(window.GetLong(0), 0);

    window.SetLong(0, 2);
    tag.SetLong(0, 30);
    EXPECT_EQ(tag.GetLong(0), 30);
    EXPECT_TRUE(TextTag(driver, "Text", 3, {}).IsLockedByWindow());
    EXPECT_FALSE(tag.IsLockedByWindow());
    window.SetLong(0, 0);
    EXPECT_EQ(tag.GetLong(0), 20);

    tag.refused = 40;
    EXPECT_EQ(ThrownCode([&] { tag.SetLong(0, 40); }), PixError::Parameter);
    EXPECT_EQ(window.GetLong(0), 0);
}

TEST_F(Tags, HaveAValueForEachCombinationOfTheirVersionTags) {
    struct : TestTag<SDKTagLongC> {
        using TestTag::TestTag;
        std::vector<const char*> GetVersionTags() const override { return {"Window", "SubWindow"}; }
    } tag{driver, "Long", 1, Any(0)};
    driver.FindTagByName("SubWindow").Initialize();
    tag.Initialize();
    tag.Initialize(); // a second start begins afresh
    EXPECT_EQ(tag.GetVersionCount(), 10);
    std::vector<std::string> keys;
    tag.ForEachVersion([&] {
        keys.push_back(tag.GetVersionKey());
        tag.Store(0, static_cast<int>(keys.size()));
    });
    EXPECT_THAT(std::vector(keys.begin(), keys.begin() + 3), ElementsAre("Long(-2)(0)", "Long(-2)(1)", "Long(-1)(0)"));
    const Selected second(window, 2), sub(driver.FindTagByName("SubWindow"), 1);
    EXPECT_EQ(tag.GetVersionIndex(), 9);
    EXPECT_EQ(tag.Stored(0), 10);
    const Selected beyond(window, 3);
    EXPECT_EQ(ThrownCode([&] { tag.Stored(0); }), PixError::Parameter);
}

TEST_F(Tags, AnswerAForeignTypeWithoutStoring) {
    LongTag number(driver, "Long", 1, Any(0));
    RationalTag rational(driver, "Rational", 2, Any(0));
    TextTag text(driver, "Text", 3, AnyText("A4"));
    Prepare(number);
    Prepare(rational);
    Prepare(text);
    number.SetAscii("5");
    number.SetRational(0, 5);
    text.SetLong(0, 5);
    rational.SetLong(0, 3);
    EXPECT_EQ(number.GetAscii(), "bad");
    EXPECT_EQ(number.GetRational(0), 1);
    EXPECT_EQ(number.GetLong(0), 0);
    EXPECT_EQ(text.GetLong(0), 1);
    EXPECT_EQ(text.GetAscii(), "A4");
    EXPECT_EQ(text.GetLength(), 3);
    EXPECT_EQ(rational.GetRational(0), 3);
    EXPECT_EQ(rational.GetLong(0), 1);
}

TEST_F(Tags, KeepListsWithinTheirBorders) {
    LongTag tag(driver, "Long", 1, Any(0));
    Prepare(tag);
    tag.SetLong(0, 5);
    tag.SetLength(3);
    tag.SetLong(2, 7);
    for (const int index : {-1, 3, 65536}) {
        EXPECT_EQ(ThrownCode([&] { tag.SetLong(index, 1); }), PixError::Parameter) << index;
        EXPECT_EQ(ThrownCode([&] { tag.GetLong(index); }), PixError::Parameter) << index;
    }
    for (const int length : {-1, 65537})
        EXPECT_EQ(ThrownCode([&] { tag.SetLength(length); }), PixError::Parameter) << length;
    EXPECT_THAT(tag.Stored(), ElementsAre(5, 0, 7));

    tag.SaveValue();
    tag.SetLength(0);
    tag.SaveValue();
    tag.SetLength(1);
    tag.RestoreValue();
    EXPECT_EQ(tag.GetLength(), 0);
    tag.SaveValue();
    tag.FlushValue();
    tag.RestoreValue();
    EXPECT_THAT(tag.Stored(), ElementsAre(5, 0, 7));
    EXPECT_EQ(ThrownCode([&] { tag.RestoreValue(); }), PixError::Parameter);
    EXPECT_EQ(ThrownCode([&] { tag.FlushValue(); }), PixError::Parameter);

    TextTag text(driver, "Text", 2, AnyText("A4"));
    Prepare(text);
    text.SetLength(0);
    EXPECT_EQ(text.GetAscii(), "A4");
}

TEST_F(Tags, LetTheScanThreadWorkOnItsOwnCopy) {
    LongTag tag(driver, "Long", 1, Any(0), PerWindow::Yes);
    Prepare(tag);
    tag.SetLong(0, 20);
    for (SDKTagBaseC* each : {static_cast<SDKTagBaseC*>(&tag), &window}) each->CopyForScan();
    driver.m_bScanning = true;
    std::thread scan([&] {
        driver.m_dwScanThreadId = GetCurrentThreadId();
        window.SetLong(0, 2);
        tag.SetLong(0, 30);
        EXPECT_EQ(tag.GetLong(0), 30);
        driver.m_dwScanThreadId = 0;
    });
    scan.join();
    EXPECT_EQ(tag.GetLong(0), 20);
    EXPECT_EQ(window.GetLong(0), 0);
    const Selected second(window, 2);
    EXPECT_EQ(tag.GetLong(0), 0);
}

TEST_F(Tags, AreReadWhileAnotherThreadWrites) {
    TextTag text(driver, "Text", 1, AnyText(""));
    Prepare(text);
    std::atomic<bool> done = false;
    std::thread reader([&] {
        while (!done) {
            const std::string read = text.GetAscii();
            EXPECT_EQ(read, std::string(read.size(), 'x'));
        }
    });
    for (int i = 0; i < 2000; ++i) text.SetAscii(std::string(i % 99, 'x'));
    done = true;
    reader.join();
}

TEST_F(Tags, ShowAndTakeTheirValuesAsText) {
    platform::Reset();
    platform::AddTranslation("Fast", "Schnell");
    LongTag bits(driver, "Bits", 1, Any(0));
    LongTag stepped(driver, "Stepped", 2, Range(0, 100, 5, 0));
    LongTag unstepped(driver, "Unstepped", 3, Range(0, 100, 0, 0));
    RationalTag rational(driver, "Rational", 4, List({{3, 4}, 2, {-3, 4}}, 2));
    TextTag listed(driver, "Listed", 5, Texts({{"Slow"}, {"Fast"}}, "Slow"));
    TextTag free(driver, "Free", 6, AnyText("Fast"));
    Prepare(bits);
    Prepare(stepped);
    Prepare(unstepped);
    Prepare(rational);
    Prepare(listed);
    Prepare(free);

    bits.SetLong(0, 0x25);
    EXPECT_EQ(bits.GetValueAscii(0, 0x30), "2");
    bits.SetValueAscii("1", 0x30);
    EXPECT_EQ(bits.GetLong(0), 0x15);

    stepped.Store(0, 12);
    EXPECT_EQ(stepped.GetValueAscii(0), "10");
    stepped.SetValueAscii("95");
    EXPECT_EQ(stepped.GetLong(0), 95);
    unstepped.SetValueAscii(" 42 dpi");
    EXPECT_EQ(unstepped.GetValueAscii(0), "42");

    rational.SetValueAscii("-3/4");
    EXPECT_EQ(rational.GetValueAscii(0), "-3/4");
    rational.SetValueAscii("2/0");
    EXPECT_EQ(rational.GetValueAscii(0), "2");

    EXPECT_EQ(listed.GetValueAscii(0), "Slow");
    listed.SetValueAscii("Schnell");
    EXPECT_EQ(listed.GetAscii(), "Fast");
    EXPECT_EQ(listed.GetValueAscii(0), "Schnell");

    EXPECT_EQ(free.GetValueAscii(0), "Schnell");
    free.SetValueAscii("Other");
    EXPECT_EQ(free.GetValueAscii(0), "Other");
    free.SetValueAscii("Schnell");
    EXPECT_EQ(free.GetAscii(), "Fast");
}
