#include "tests/sdklib/test_driver.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
// A module that follows the driver in the host's pipe. It takes part in every level.
struct NextModule {
    static inline std::vector<std::string> heard;
    static inline int answer;
    static inline std::function<void()> atNewZone;
    static int Entry(InstanceRecord* instance, int message, intptr_t parameter1, intptr_t parameter2) {
        char text[40];
        std::snprintf(text, sizeof text, "%x", message);
        heard.push_back(text);
        if (message >= int(Message::NewStack) && message <= int(Message::NewZone))
            *reinterpret_cast<ModuleRecord*>(parameter2) = {Entry, 0, instance, 0};
        if (message == int(Message::NewZone) && atNewZone) std::exchange(atNewZone, {})();
        if (message == int(Message::Data))
            heard.push_back(std::string(reinterpret_cast<char*>(parameter2), parameter1));
        return answer;
    }
    NextModule() {
        heard.clear();
        answer = 0;
    }
    ModuleRecord record{Entry, 0, reinterpret_cast<InstanceRecord*>(this), 0};
};
std::vector<std::string> Heard() { return std::exchange(NextModule::heard, {}); }
} // namespace

TEST(PipeLevels, TheNextModuleTakesPartInEveryLevel) {
    NextModule next;
    TestHost host;
    ModuleRecord out;
    host.driver->feeder.assign(1, {1, 3});
    EXPECT_EQ(host.Send(Message::SetNextModule, reinterpret_cast<intptr_t>(&next.record)), 0);
    EXPECT_EQ(host.Send(Message::GetNextModule, 0, &out), 0);
    EXPECT_EQ(out.entry, NextModule::Entry);
    for (const Message message : {Message::NewStack, Message::NewPage, Message::NewZone})
        EXPECT_EQ(host.Send(message, 0, &out), 0);
    EXPECT_EQ(out.entry, PixMain);
    EXPECT_EQ(host.driver->m_nLevel, 3);
    EXPECT_THAT(Heard(), testing::IsSupersetOf({"511", "512", "513"}));

    EXPECT_EQ(host.Send(Message::NewZone, 0, &out), Packed(PixError::Software)) << "there is no fifth level";
    EXPECT_EQ(host.driver->m_nLevel, 3);

    char buffer[10];
    EXPECT_EQ(host.Send(Message::ForwardTags), 0);
    Heard();
    EXPECT_EQ(host.Send(Message::Data, sizeof buffer, buffer), 3);
    EXPECT_THAT(Heard(), ElementsAre("602", std::string(3, 0)));

    for (const Message message : {Message::EndZone, Message::EndPage, Message::EndStack})
        EXPECT_EQ(host.Send(message), 0);
    EXPECT_EQ(host.driver->m_nLevel, 0);
    EXPECT_THAT(Heard(), ElementsAre("533", "532", "531"));

    NextModule::answer = Packed(PixError::NoMemory);
    EXPECT_EQ(host.Send(Message::NewStack, 0, &out), Packed(PixError::NoMemory));
    EXPECT_EQ(host.driver->m_nLevel, 0) << "the next module refused";
    EXPECT_EQ(host.Send(Message::SetNextModule, 0), 0);
    host.Send(Message::GetNextModule, 0, &out);
    EXPECT_EQ(out.entry, nullptr);
}

TEST(PipeLevels, NewDataAreFetchedWhenTheNextModuleWantsThem) {
    NextModule next;
    TestHost host;
    host.Send(Message::SetNextModule, reinterpret_cast<intptr_t>(&next.record));
    EXPECT_EQ(host.Send(Message::NewData, 5, 6), 0);
    EXPECT_THAT(Heard(), ElementsAre("600"));
    NextModule::answer = 1;
    EXPECT_EQ(host.Send(Message::NewData, 5, 6), 1);
    EXPECT_THAT(Heard(), ElementsAre("600", "601"));
}

TEST(PipeLevels, TheNextModuleMayOpenOneItself) {
    NextModule next;
    TestHost host;
    ModuleRecord out;
    host.driver->feeder.assign(1, {1, 3});
    host.Send(Message::SetNextModule, reinterpret_cast<intptr_t>(&next.record));
    NextModule::atNewZone = [&] { EXPECT_EQ(host.Send(Message::NewStack, 0, &out), 0); };
    for (const Message message : {Message::NewStack, Message::NewPage, Message::NewZone})
        EXPECT_EQ(host.Send(message, 0, &out), 0);
    EXPECT_EQ(host.driver->m_nLevel, 3);
}
