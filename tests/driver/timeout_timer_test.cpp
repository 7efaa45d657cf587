#include "driver/scan/timeout_timer.h"
#include "platform/testing.h"
#include <gtest/gtest.h>

TEST(Timers, RunUntilTheirDeadlineAndThenStayOff) {
    platform::Reset();
    platform::FreezeClock();
    platform::SetTick(5000);
    CTimeoutTimer timer;
    EXPECT_FALSE(timer.IsRunning());
    timer.SetDuration(1000);
    timer.SetTime();
    platform::SetTick(5999);
    EXPECT_TRUE(timer.IsRunning());
    platform::SetTick(6000);
    EXPECT_FALSE(timer.IsRunning());
    EXPECT_FALSE(timer.IsArmed());

    platform::SetTick(0xFFFFFF00); // the counter begins anew before the deadline
    timer.SetTime();
    EXPECT_FALSE(timer.IsArmed());
}
