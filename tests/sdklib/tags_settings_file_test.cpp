#include "sdklib/tags/settings_file.h"
#include "tests/sdklib/test_driver.h"
#include "tests/thrown_code.h"
#include <gmock/gmock.h>
#include <map>

using testing::ElementsAre;
using testing::Pair;

struct SettingsFile : testing::Test {
    TestDriver driver;
    std::map<std::string, std::string> lines;

    SettingsFile() {
        driver.m_pWindowTag = &driver.FindTagByName("Window");
        driver.m_pWindowTag->Initialize();
    }
    void Save(SDKTagBaseC& tag) {
        lines.clear();
        const auto write = [&](const char*, const char* key, const char* value, const char*) {
            lines[key] = value;
            return 0;
        };
        SaveToProfile(tag, write, "Section", nullptr);
    }
    void Restore(SDKTagBaseC& tag) {
        const auto read = [&](const char*, const char* key, const char*, char* value, int size, const char*) {
            const std::string text = lines.contains(key) ? lines[key].substr(0, size - 1) : "";
            text.copy(value, text.size());
            value[text.size()] = '\0';
            return static_cast<int>(text.size());
        };
        RestoreFromProfile(tag, read, "Section", nullptr);
    }
};

TEST_F(SettingsFile, HoldsEveryVersionOfAValue) {
    TestTag<SDKTagLongC> perWindow(driver, "DropOut", 1410, Range(0, 3, 1, 2), PerWindow::Yes);
    TestTag<SDKTagLongC> list(driver, "List", 1, Any(0).WithLength(2));
    TestTag<SDKTagRationalC> rational(driver, "Slice", 2, Any(0));
    TestTag<SDKTagAsciiC> text(driver, "Text", 3, AnyText(""));
    for (SDKTagBaseC* tag : std::initializer_list<SDKTagBaseC*>{&perWindow, &list, &rational, &text}) tag->Initialize();

    perWindow.SetDefault();
    Save(perWindow);
    EXPECT_THAT(lines, ElementsAre(Pair("DropOut(-1)", "2"), Pair("DropOut(-2)", "2"), Pair("DropOut(0)", "0"),
                                   Pair("DropOut(1)", "2"), Pair("DropOut(2)", "2")));
    lines.erase("DropOut(1)");
    lines["DropOut(-1)"] = "3";
    Restore(perWindow);
    Save(perWindow);
    EXPECT_EQ(lines["DropOut(1)"] + lines["DropOut(-1)"], "23");

    const std::vector<int> many(100, 12345678);
    for (const std::vector<int>& values : {std::vector<int>{1, 20, 300}, {7}, {}, many}) {
        list.Store(values);
        Save(list);
        EXPECT_EQ(lines["List.Length"], values.size() == 1 ? "" : std::to_string(values.size()));
        list.Store({5, 6});
        Restore(list);
        EXPECT_EQ(list.Stored(), values);
    }
    for (const Rational& value : {Rational(3), Rational(3, 4), Rational(-3, 4)}) {
        rational.Store(0, value);
        Save(rational);
        rational.Store(0, 9);
        Restore(rational);
        EXPECT_EQ(rational.Stored(0), value);
    }
    text.Store(0, std::string(200, 'x'));
    Save(text);
    EXPECT_EQ(lines.size(), 1u);
    text.Store(0, "");
    Restore(text);
    EXPECT_EQ(text.Stored(0).size(), 200u);
}

TEST_F(SettingsFile, LeavesAValueThatIsDamaged) {
    using Values = std::vector<int>;
    struct {
        const char *what, *length, *value;
        Values expected;
    } const cases[] = {
        {"nothing", "", "", {1, 2}},          {"length without a value", "3", "", {1, 2}},
        {"too long", "65537", "8", {8, 2}},   {"negative length", "-1", "8 9", {8, 9}},
        {"text as length", "x", "", {1, 2}},  {"length 0 with a value", "0", "8", {8, 2}},
        {"more values", "", "7 8 9", {7, 8}}, {"text as value", "2", "x 9", {0, 9}},
        {"two blanks", "2", "7  9", {7, 0}},
    };
    TestTag<SDKTagLongC> list(driver, "List", 1, Any(0));
    list.Initialize();
    for (const auto& [what, length, value, expected] : cases) {
        list.Store({1, 2});
        lines = {{"List.Length", length}, {"List", value}};
        Restore(list);
        EXPECT_EQ(list.Stored(), expected) << what;
    }
    list.Store({1});
    lines = {{"List.Length", "0"}};
    Restore(list);
    EXPECT_EQ(list.Stored(), Values{1});
    const auto fail = [](auto...) { return PixError::CannotWrite; };
    EXPECT_THROW(SaveToProfile(list, fail, "Section", nullptr), int);
    EXPECT_THROW(RestoreFromProfile(list, fail, "Section", nullptr), int);
    const auto neverFits = [](const char*, const char*, const char*, char*, int size, const char*) { return size; };
    EXPECT_EQ(ThrownCode([&] { RestoreFromProfile(list, neverFits, "Section", nullptr); }), PixError::Parameter);
}
