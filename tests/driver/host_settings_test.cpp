// What the host program needs beyond a scan's own settings
#include "driver/tagdefs/window_values.h"
#include "KorClassLib/scoped_value.h"
#include "tests/driver/settings_fixture.h"
#include "tests/thrown_code.h"

using HostSettingsTest = SettingsTest;

TEST_F(HostSettingsTest, AnAddressOfTheHostStaysWhole) {
    int (*const first)() = [] { return 1; };
    int (*const second)() = [] { return 2; };
    host.Set("YieldProc", reinterpret_cast<intptr_t>(first));
    const int lowHalf = host.Get("YieldProc");
    for (const intptr_t writtenBack : {intptr_t(lowHalf), intptr_t(unsigned(lowHalf))}) {
        host.Set("YieldProc", reinterpret_cast<intptr_t>(second));
        EXPECT_EQ(d.m_lpfnYield, second);
        host.Set("YieldProc", writtenBack);
        EXPECT_EQ(d.m_lpfnYield, first);
    }
    host.Set("YieldProc", 0);
    EXPECT_EQ(d.m_lpfnYield, nullptr);
}

TEST_F(HostSettingsTest, JobSeparationIsByPatchcodeOrByPartition) {
    d.ManualFeedEx = 3;
    d.PatchcodeEnable = 1;
    EXPECT_EQ(+d.DetectJobSep, 2);
    d.TagBatchPartition = d.TagBatchPartition.GetChoice().GetLong(Choice::Last);
    ASSERT_NE(+d.TagBatchPartition, 0);
    EXPECT_EQ(+d.PatchcodeEnable, 0);
    d.PatchcodeEnable = 1;
    EXPECT_EQ(+d.TagBatchPartition, 0);
    EXPECT_EQ(+d.DetectJobSep, 2);
    d.PatchcodeEnable = 0;
    EXPECT_EQ(+d.DetectJobSep, 0);

    d.TagBatchPartition = 1;
    d.ManualFeedEx = 0; // which hides it
    d.PatchcodeEnable = 1;
    d.ManualFeedEx = 3;
    EXPECT_EQ(+d.TagBatchPartition, 0);

    d.PatchcodeEnable = 1;
    d.DetectJobSep = 0;
    d.TagBatchPartition = 1;
    EXPECT_EQ(+d.TagBatchPartition, 1);
    EXPECT_EQ(+d.DetectJobSep, 2);
}

TEST_F(HostSettingsTest, UserBrightnessFoldsSwitchAndLevelForEachSide) {
    d.BrightnessFront = 0;
    EXPECT_EQ(+d.BrightnessManualFront, 96);
    d.BrightnessFront = -3;
    EXPECT_EQ(+d.BrightnessManualFront, 96);
    EXPECT_EQ(+d.BrightnessFront, -3);
    EXPECT_EQ(+d.BrightnessBack, -3);
    EXPECT_FALSE(d.BrightnessBack.IsEnabled());
    d.BrightnessFront = 100;
    d.BrightnessBackEnabled = 1;
    d.BrightnessBack = 50;
    EXPECT_EQ(+d.BrightnessFront, 100);

    d.SpreadBrightnessToWindows();
    for (const int window : {-2, -1, 1, 2}) {
        d.Window = window;
        EXPECT_EQ(+d.BrightnessManual, window < 0 ? 50 : 100) << window;
    }
    d.BrightnessManual = 70; // of window 2
    d.Window = 1;
    d.BrightnessManual = 80;
    d.Window = 0;
    d.BrightnessManualFront = 10;
    d.StoreFrontWindowBrightness();
    EXPECT_EQ(+d.BrightnessManualFront, 80);
}

TEST_F(HostSettingsTest, TwainBrightnessIsTheDriversInAnotherMeasure) {
    d.Mode = 0x101;
    struct {
        Rational threshold;
        int brightness;
    } const cases[] = {{128, 128}, {0, 1}, {255, 255}, {100, 101}, {{9961, 100}, 100}};
    for (const auto& [threshold, brightness] : cases) {
        d.TwainBrightness = threshold;
        EXPECT_EQ(+d.BrightnessManual, brightness) << brightness;
        EXPECT_EQ(d.TwainBrightness.GetRational(0), threshold) << brightness;
    }
    d.BrightnessManual = 200;
    EXPECT_EQ(d.TwainBrightness.GetRational(0), Rational(19978, 100));
    d.BrightnessManual = 128;
    EXPECT_EQ(d.TwainBrightness.GetRational(0), 128);
}

// A host knows one brightness, whichever message it sends.
TEST_F(HostSettingsTest, WhereTextIsEnhancedBrightnessIsThatOfTheText) {
    host.Set("FilterTextEnhanced", 1);
    const struct {
        const char* name;
        std::function<void()> set;
        int brightness;
    } cases[] = {{"number", [&] { host.Set("Brightness", 200); }, 200},
                 {"text", [&] { host.SetText("Brightness", "90"); }, 90},
                 {"default", [&] { host.Send(Message::SetDefault, "Brightness"); }, 128},
                 {"threshold", [&] { host.SetRational("TwainBrightness", 255); }, 255},
                 {"pop", [&] { host.Send(Message::RestoreValue, "Brightness"); }, 70}};
    host.Set("Brightness", 70);
    host.Send(Message::SaveValue, "Brightness");
    for (const auto& [name, set, brightness] : cases) {
        set();
        EXPECT_EQ(host.Get("TextEnhanceBrightness"), brightness) << name;
        EXPECT_EQ(host.Get("Brightness"), brightness) << name;
        EXPECT_EQ(host.GetText("Brightness"), std::to_string(brightness)) << name;
        EXPECT_EQ(+d.BrightnessManual, brightness) << name;
    }
    host.SetText("Gamma", "Custom");
    EXPECT_EQ(host.GetText("Brightness"), "70") << "the scan's is automatic";
    LinkedDriver notStarted;
    for (const char* setting : {"Brightness", "ScanType"})
        EXPECT_EQ(notStarted.SendNumber(Message::SetLong, IdOf(setting), 1), PixError::Parameter) << setting;
}

TEST_F(HostSettingsTest, JpegQualityHasOneValueUnderTwoNames) {
    for (const auto& [set, quality] : {std::pair{-3, 10}, {-2, 75}, {-1, 90}, {40, 40}, {500, 100}}) {
        d.TwainJpegQuality = set;
        EXPECT_EQ(d.m_lJpegQuality, quality);
        EXPECT_EQ(+d.JpegCompressionFactor, quality);
    }
    d.JpegCompressionFactor.SaveValue();
    d.JpegCompressionFactor = 20;
    d.JpegCompressionFactor.RestoreValue();
    EXPECT_EQ(d.m_lJpegQuality, 100);
}

TEST_F(HostSettingsTest, HostsKnowTheWayOfFeedingByAnotherNumber) {
    constexpr int Own = 2140, ForHosts = 0x1061;
    char text[32] = "";
    unsigned short count = 0, length = 0;
    EXPECT_EQ(host.Send(Message::ChoiceCount, ForHosts, &count), 0);
    EXPECT_EQ(count, 4);
    EXPECT_EQ(host.Send(Message::ChoiceCount, Own, &count), PixError::NoSuchTag);
    for (const int id : {Own, ForHosts}) {
        EXPECT_EQ(host.Send(Message::ChoiceTextLength, id | 1 << 16, &length), 0) << id;
        EXPECT_EQ(length, sizeof "Manual Feeding") << id;
        EXPECT_EQ(host.Send(Message::ChoiceText, id | 1 << 16, text), 0) << id;
        EXPECT_STREQ(text, "Manual Feeding") << id;
        EXPECT_EQ(host.Send(Message::GetText, id | static_cast<int>(sizeof text) << 16, text), 0) << id;
        EXPECT_STREQ(text, "Standard Feeding") << id;
    }

    // A section's name may lie at an address that ends in such a number.
    std::vector<char> memory(0x20000);
    const auto start = reinterpret_cast<uintptr_t>(memory.data());
    char* const section = memory.data() + ((ForHosts - start) & 0xFFFF);
    lstrcpyA(section, "Mine");
    EXPECT_EQ(host.Send(Message::SaveFile, reinterpret_cast<intptr_t>(section), const_cast<char*>("C:\\own.ini")), 0);
    EXPECT_EQ(GetPrivateProfileIntA("Mine", "ScanType", -1, "C:\\own.ini"), 3u);
}

TEST_F(HostSettingsTest, PageSizeOfTwainHostsIsTheSizeOfTheImage) {
    host.BecomeTwainHost();
    d.TagAutoSize = 1;
    const int widest = host.Get("ImageWidth"), longest = host.Get("ImageLength");
    host.Send(Message::SetText, IdOf("PageSize"), "A5 - 148 x 210 mm");
    EXPECT_EQ(host.Get("ImageWidth"), +d.ImageWidth);
    EXPECT_EQ(host.Get("ImageLength"), +d.ImageLength);
    EXPECT_LT(+d.ImageLength, longest);
    host.Send(Message::SetDefault, IdOf("Brightness")); // anything else
    EXPECT_EQ(host.Get("ImageWidth"), widest);
    EXPECT_EQ(host.Get("ImageLength"), longest);
}

TEST_F(HostSettingsTest, DetachingTheNextModuleWaitsForNoThreadThatWaitsForTheHost) {
    d.m_bTwainHost = d.m_bWaitFilterThread = true;
    d.m_hCustomFilterThread = CreateEventA(nullptr, FALSE, TRUE, nullptr);     // a wait takes the signal away
    for (const auto state : {ScanSession::ScanStart, ScanSession::ScanIdle}) { // pages are left, or none
        d.m_ScanState = state;
        host.Send(Message::SetNextModule);
        EXPECT_EQ(WaitForSingleObject(d.m_hCustomFilterThread, 0) == WAIT_OBJECT_0, state == ScanSession::ScanStart);
        SetEvent(d.m_hCustomFilterThread);
    }
}

TEST_F(HostSettingsTest, OnlyListsHaveAnotherLengthThanOne) {
    const auto setLength = [&](LongTag& tag, int length) {
        return host.SendNumber(Message::SetLength, tag.GetTagId(), length);
    };
    for (const int length : {1, 2}) {
        d.Units.SetLength(length);
        EXPECT_EQ(setLength(d.Units, 0), PixError::Parameter);
        EXPECT_EQ(setLength(d.Units, 3), PixError::Parameter);
    }
    EXPECT_EQ(+d.Units, 1);
    EXPECT_EQ(setLength(d.BarType, 3), 0);
    EXPECT_EQ(d.BarType.GetLength(), 3);
    EXPECT_EQ(setLength(d.BarType, 0), 0);
    EXPECT_EQ(d.BarType.GetLength(), 0);
    int length = 0;
    EXPECT_EQ(host.Send(Message::GetLengthDefault, "BarType", &length), 0);
    EXPECT_EQ(length, 8) << "also while no barcodes are read";
}

TEST_F(HostSettingsTest, ADisabledResolutionOffersWhatItReads) {
    d.XResolution = 200;
    d.DisableTags = 2;
    const ScopedValue open(d.m_hDialog, platform::AddWindow(nullptr, 1));
    ASSERT_FALSE(d.XResolution.IsEnabled());
    for (ResolutionC* axis : {&d.XResolution, &d.YResolution}) EXPECT_EQ(axis->GetChoice().GetRational(0), 200);
}

TEST_F(HostSettingsTest, WindowListNamesWhatEachWindowHasForItself) {
    EXPECT_EQ(d.WindowIndexedTags.Stored(),
              (std::vector<int>{1711, 282, 283, 277, 258, 259, 1280, 1282, 1281, 4880, 5149, 1851, 1823, 1410}));
    d.WindowIndexedTags.SetLength(1);
    d.WindowIndexedTags = 5;
    EXPECT_EQ(d.WindowIndexedTags.GetLength(), 14);
}

TEST_F(HostSettingsTest, WindowsExchangeAllTheirSettings) {
    d.Window = 1;
    d.DropOut = 1;
    d.XResolution = 200;
    d.Window = 2;
    d.DropOut = 3;
    d.XResolution = 600;
    SwapWindows(d, 1, 2);
    EXPECT_EQ(+d.Window, 2);
    EXPECT_EQ(+d.DropOut, 1);
    EXPECT_EQ(d.XResolution.GetRational(0), 200);
    d.Window = 1;
    EXPECT_EQ(+d.DropOut, 3);
    EXPECT_EQ(d.XResolution.GetRational(0), 600);
    EXPECT_EQ(ThrownCode([&] { SwapWindows(d, 1, 3); }), PixError::Parameter);
    EXPECT_EQ(+d.DropOut, 3);

    d.Window = 0;
    d.DropOutBack = 2;
    EXPECT_EQ(+d.DropOutFront, 3);
    d.Window = -2;
    d.DropOutFront = 1; // the other side of the selected window
    EXPECT_EQ(+d.DropOut, 2);
    d.Window = 2;
    EXPECT_EQ(+d.DropOut, 1);
}

TEST_F(HostSettingsTest, PlainReadsNeedNoHeap) {
    for (SDKTagBaseC* tag : std::initializer_list<SDKTagBaseC*>{&d.MaxPages, &d.Window, &d.DropOut, &d.Compression,
                                                                &d.ScanType, &d.PatchcodeEnable}) {
        platform::FailAllocation(1);
        EXPECT_NO_THROW(tag->GetLong(0)) << tag->GetName();
        platform::FailAllocation(0);
    }
}
