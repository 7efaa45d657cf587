#include "KorClassLib/throw_error.h"
#include "sdklib/tags/choice.h"
#include "tests/thrown_code.h"
#include <climits>
#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(Choice, CountsAndNamesTheEntriesOfARange) {
    struct {
        const char* what;
        Choice choice;
        int count;
        Rational first, second, last, step;
    } const cases[] = {
        {"even steps", Range(0, 10, 1, 0), 11, 0, 1, 10, 1},
        {"the last step does not reach the end", Range(0, 10, 3, 0), 4, 0, 3, 9, 3},
        {"without steps", Range(0, 1, 0, 0), 1201, 0, {1, 1200}, 1, 0},
        {"fractions", Range({-5, 2}, 0, {1, 2}, 0), 6, {-5, 2}, -2, 0, {1, 2}},
        {"more entries than a count can tell", Range(0, INT_MAX, 1, 0), INT_MAX, 0, 1, INT_MAX, 1},
        {"empty", Range(3, 2, 1, 0), 0, 3, 4, 2, 1},
    };
    for (const auto& [what, choice, count, first, second, last, step] : cases) {
        SCOPED_TRACE(what);
        EXPECT_EQ(choice.GetFlags(), ChoiceKind::Range);
        EXPECT_EQ(choice.GetCount(), count);
        EXPECT_EQ(choice.GetRational(Choice::First), first);
        EXPECT_EQ(choice.GetRational(1), second);
        EXPECT_EQ(choice.GetRational(Choice::Last), last);
        EXPECT_EQ(choice.GetRational(Choice::Step), step);
    }
    EXPECT_EQ(Range({-5, 2}, 0, 1, 0).GetLong(0), -2);
}

TEST(Choice, RefusesEntriesThatAListDoesNotHave) {
    const Choice list = List({1, 2, 4}, 2), texts = Texts({{"None", 0, 7}, {"G4", 4, 0}}, "G4");
    EXPECT_EQ(list.GetLong(Choice::First), 1);
    EXPECT_EQ(list.GetLong(-2), 4);
    EXPECT_EQ(texts.GetAscii(Choice::Last), "G4");
    for (const int entry : {3, -4, int{Choice::Step}, -3}) {
        EXPECT_EQ(ThrownCode([&] { list.GetLong(entry); }), PixError::Parameter) << entry;
        EXPECT_EQ(ThrownCode([&] { texts.GetAscii(entry); }), PixError::Parameter) << entry;
    }
    EXPECT_EQ(ThrownCode([] { List(std::span<const int>()).GetLong(Choice::Last); }), PixError::Parameter);
    EXPECT_EQ(Single(5).GetLong(Choice::Step), 5);

    EXPECT_EQ(texts.FindAscii("None").second, 7);
    EXPECT_EQ(texts.FindAscii("none").second, 0);
    EXPECT_EQ(ThrownCode([&] { list.FindAscii("1"); }), PixError::Parameter);
}

TEST(Choice, KeepsAListOfAnyLength) {
    std::vector<int> many(100);
    for (int i = 0; i < 100; ++i) many[i] = i * i;
    const Choice copy = Choice(List(many, 49));
    EXPECT_EQ(copy.GetCount(), 100);
    EXPECT_EQ(copy.GetLong(99), 99 * 99);
    EXPECT_EQ(copy.defaultValue, 49);
}
