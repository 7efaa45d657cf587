#include "driver/scan/timers.h"
#include "platform/testing.h"
#include <gtest/gtest.h>

TEST(Timers, RunUntilTheirDeadlineAndThenStayOff) {
    platform::Reset();
    platform::FreezeClock();
    platform::SetTick(5000);
    CPanelWaitTimer wait;
    CTimeoutTimer timeout;
    EXPECT_FALSE(wait.IsRunning());
    wait.SetLimit(1000);
    timeout.SetDuration(1000);
    wait.Start(2, 7);
    timeout.SetTime();
    platform::SetTick(5999);
    EXPECT_TRUE(wait.IsRunning() && timeout.IsRunning());
    EXPECT_EQ(wait.GetFeeding(), 2);
    platform::SetTick(6000);
    EXPECT_FALSE(wait.IsRunning() || timeout.IsRunning());
    EXPECT_FALSE(wait.IsArmed() || timeout.IsArmed());
    EXPECT_EQ(wait.GetFeeding(), -1);

    platform::SetTick(0xFFFFFF00); // the counter begins anew before the deadline
    wait.Start(2, 7);
    timeout.SetTime();
    EXPECT_FALSE(wait.IsArmed() || timeout.IsArmed());
}
