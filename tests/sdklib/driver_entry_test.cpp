#include "tests/sdklib/test_driver.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

TEST(DriverEntry, TheInstanceRecordTellsTheHostWhereItIs) {
    platform::Reset();
    ModuleRecord creation{PixMain, 7, nullptr, 9};
    ASSERT_EQ(PixMain(nullptr, 0x510, 0, reinterpret_cast<intptr_t>(&creation)), 0);
    InstanceRecord* const record = creation.instance;
    ASSERT_NE(record, nullptr);
    EXPECT_EQ(record->module.entry, PixMain);
    EXPECT_EQ(record->module.word1, 7);
    EXPECT_EQ(record->module.instance, record);
    EXPECT_EQ(record->module.word2, 9);
    EXPECT_EQ(record->size, sizeof(InstanceRecord));
    EXPECT_EQ(record->driver->m_lpInstance, record);

    EXPECT_EQ(PixMain(record, 0x530, 0, 0), 0);
    EXPECT_EQ(PixMain(record, 0x310, 282, 0), 0) << "an old address";
    EXPECT_EQ(PixMain(record, 0x530, 0, 0), 0);
    EXPECT_EQ(PixMain(nullptr, 0x310, 282, 0), 0);
    EXPECT_EQ(PixMain(nullptr, 0x530, 0, 0), 0);
}

TEST(DriverEntry, WithoutMemoryNothingIsCreated) {
    platform::Reset();
    for (int failing : {1, 2, 20}) { // the record, the driver, one of its settings
        ModuleRecord creation{PixMain};
        platform::FailAllocation(failing);
        EXPECT_EQ(PixMain(nullptr, 0x510, 0, reinterpret_cast<intptr_t>(&creation)), -4500) << failing;
        EXPECT_EQ(creation.instance, nullptr);
    }
    ASSERT_EQ(platform::Boxes().size(), 2u);
    EXPECT_THAT(platform::Boxes()[0].text, HasSubstr("TAVRO: Out of Memory (allocation size "));
    EXPECT_EQ(platform::Boxes()[0].caption, "TAVRO Error");
    EXPECT_EQ(PixMain(nullptr, 0x510, 0, 0), -4501) << "no creation record";
}

TEST(DriverEntry, ErrorsReadAsCodeAndText) {
    TestHost host;
    std::string text = "before";
    EXPECT_EQ(FormatPixError(host.driver, 0, text), 0);
    EXPECT_EQ(text, "before");
    EXPECT_EQ(FormatPixError(nullptr, -4502, text), -4502);
    EXPECT_EQ(text, "Error -4502 (-4502)");
    EXPECT_EQ(FormatPixError(nullptr, Packed(-4502, 0x1234), text), -4502);
    EXPECT_EQ(text, "Error -4502 (-4502)");
    EXPECT_EQ(FormatPixError(host.driver, Packed(-4502, 0x1234), text), -4502);
    EXPECT_EQ(text, "Error -4502 [Error 4660] (-4502)") << "with the error that the host has set";

    EXPECT_EQ(ShowPixError(host.driver, 1), 0);
    EXPECT_TRUE(platform::Boxes().empty());
    platform::AddTranslation("TAVRO Error", "Fehler");
    EXPECT_EQ(ShowPixError(host.driver, -4401), -4401);
    EXPECT_EQ(platform::Boxes().back().caption, "Fehler");
}

TEST(DriverEntry, TheHostGetsTheTextsOfTheModule) {
    TestHost host;
    char text[128];
    const auto ask = [&](int code) {
        EXPECT_EQ(host.Send(0x220, code, text), 0);
        return std::string(text);
    };
    EXPECT_EQ(ask(-4500), "Not enough memory.");
    EXPECT_EQ(ask(Packed(-4429)), "Scanner cover is open.");
    EXPECT_EQ(ask(-4502), "Error -4502") << "the host system's own";
    platform::AddTranslation("Seek error.", "Positionsfehler.");
    EXPECT_EQ(ask(-4517), "Positionsfehler.");

    // The error id in the low word belongs to the next module, unless the host has set it.
    static constexpr auto next = [](InstanceRecord*, int message, intptr_t, intptr_t parameter2) -> int {
        if (message == 0x220) lstrcpyA(reinterpret_cast<char*>(parameter2), "of the next module");
        return 0;
    };
    const ModuleRecord module{next, 0, host.record, 0};
    host.Send(0x110, reinterpret_cast<intptr_t>(&module));
    EXPECT_EQ(ask(Packed(-4500, 17)), "of the next module");
    host.Send(0x200, 17);
    EXPECT_EQ(ask(Packed(-4500, 17)), "Not enough memory.");
}
