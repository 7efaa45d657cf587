#include "platform/scanner/scanner.h"

#include <gtest/gtest.h>

// A command that no scanner of the family knows is the host's fault, also when the host got over the refusal.
class UnfitCommandsFail : public testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo&) override {
        EXPECT_EQ(platform::Scanner::TakeUnfitCommands(), std::vector<std::string>{})
            << "The scanner got commands that it does not know.";
    }
};

[[maybe_unused]] static const bool listens = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new UnfitCommandsFail);
    return true;
}();
