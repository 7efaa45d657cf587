#include "platform/isis.h"
#include "platform/module_exports.h"
#include "sdklib/chain/filter_pipe.h"
#include "sdklib/dispatch/pix_messages.h"
#include "tests/sdklib/message_text.h"
#include "tests/sdklib/test_driver.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(FilterPipe, WhatTheChainPutsOutBecomesMessages) {
    TestHost host;
    host.driver->m_qDriver.SetMaxBytes(100'000);
    ModuleRecord module;
    ASSERT_EQ(isis::CreateModule(0, FiltMini, &module, 1), 0);
    const auto send = [&](Message message, intptr_t parameter1 = 0, const void* parameter2 = nullptr) {
        return FiltMini(module.instance, int(message), parameter1, reinterpret_cast<intptr_t>(parameter2));
    };
    EXPECT_EQ(send(Message::SetLong, IdOf("PhotoMetric")), 0) << "before it knows the driver";
    HMODULE driverModule = nullptr;
    EXPECT_EQ(send(Message::GetModule, 0, &driverModule), 0);
    EXPECT_EQ(driverModule, platform::DriverModule());
    EXPECT_EQ(send(Message(PixDrv::PipeQuestion1)), 4);

    EXPECT_EQ(isis::SetModuleValue(&module, 0, host.driver), 0);
    const RationalPair resolution{300, 1};
    const std::vector<char> data(10'000);
    send(Message(0x10000 + int(Message::NewZone))); // the high word does not count
    send(Message::SetText, IdOf("LastPageEndorser"), "text");
    send(Message::SetLong, 0x10000 + IdOf("PhotoMetric"), reinterpret_cast<void*>(1));
    send(Message::SetRational, IdOf("XResolution"), &resolution);
    send(Message::Data, 10'000, data.data());
    send(Message::Data, 0, data.data());
    send(Message::NextPage);
    std::vector<std::string> messages;
    while (const MsgPtr message = host.driver->m_qDriver.GetBuffer(SDKQueueC::AtOnce))
        messages.push_back(message->GetMsgType() == SDK_MSG_DATA
                               ? std::to_string(static_cast<const SDKMsgDataC&>(*message).GetSize())
                               : Text(*message));
    EXPECT_THAT(messages, ElementsAre("start", "LastPageEndorser=text", "PhotoMetric=1", "XResolution=300/1", "4096",
                                      "4096", "1808", "next"));
    isis::CloseModule(&module);
}
