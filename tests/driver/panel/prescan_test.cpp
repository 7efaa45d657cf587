// The operator looks at a sheet in the prescan viewer before the host gets it
#include "tests/driver/filters/crooked_paper.h"
#include "tests/driver/panel/panel_host.h"
#include <future>

namespace {

enum PrescanMode { Once = 1, Always = 3 };

// Within white edges it goes from dark to light, so that each brightness gives another picture
platform::Sheet Wedge(const std::string& name) {
    platform::Sheet sheet{.name = name, .width = 6000, .length = 7200};
    sheet.painter = [](platform::Side side, int x, int y) {
        if (x < 600 || x > 5400 || y < 600 || y > 6600) return platform::Rgb{255, 255, 255};
        const auto grey = std::uint8_t((side == platform::Side::Front ? x : 6000 - x) * 255 / 6000);
        return platform::Rgb{grey, grey, std::uint8_t(y < 3000 ? grey : grey / 2)};
    };
    return sheet;
}

std::function<int(panel::Viewer&)> Brighten(int brightness, int result = 0) {
    return [=](panel::Viewer& viewer) {
        EXPECT_EQ(panel::Change(PanelControl::BrightnessSlider, brightness), 0);
        EXPECT_EQ(viewer.Refresh(), 0);
        return result;
    };
}

int Count(platform::Scanner& scanner, const std::string& name) {
    return int(std::ranges::count(scanner.Commands(), name, &platform::CommandRecord::name));
}

// What a host knows of its pages
using Look = std::tuple<int, int, int, int, int, std::string, size_t>;
std::vector<Look> Looks(const std::vector<DeliveredPage>& pages) {
    std::vector<Look> looks;
    for (const DeliveredPage& page : pages)
        looks.emplace_back(page.Tag("ImageWidth"), page.Tag("ImageLength"), page.Tag("PhotoMetric"),
                           page.Tag("Compression"), page.Tag("LastPageSide"), page.Text("LastPageEndorser"),
                           std::hash<std::string>()({page.data.begin(), page.data.end()}));
    return looks;
}

TEST(Prescan, AnotherBrightnessGivesAnotherPictureOfTheKeptSheet) {
    PanelHost host;
    host.Set("TagPreScan", 1);
    host.scanner.AddSheets({Wedge("1"), Wedge("2")});
    std::vector<unsigned char> first, second;
    panel::UseViewer([&](panel::Viewer& viewer) {
        EXPECT_EQ(std::tuple(viewer.header.lWidth, viewer.header.lBps),
                  std::tuple(host.Inside().ImageWidth.GetLong(0), 1));
        first = viewer.pixels;
        EXPECT_EQ(viewer.Refresh(), 0);
        EXPECT_EQ(Count(host.scanner, "RESCAN"), 1); // nothing has changed
        Brighten(60)(viewer);
        second = viewer.pixels;
        EXPECT_EQ(Count(host.scanner, "SCAN"), 1);
        return 0;
    });
    panel::UseViewer([](panel::Viewer&) { return ADD_FAILURE() << "one prescan was asked for", 0; });
    const std::vector<DeliveredPage> pages = host.ScanAll();
    ASSERT_EQ(pages.size(), 2u);
    EXPECT_NE(first, second);
    EXPECT_EQ(pages[0].data, pages[1].data);
    EXPECT_EQ(host.SheetsOut(), "1 2");
    EXPECT_EQ(host.Get("Brightness"), 60);
    EXPECT_EQ(host.Get("TagPreScan"), 0);
}

// However the viewer is left, and whichever thread scans, a host gets what that brightness gives without prescan.
struct PrescanWith : testing::TestWithParam<const char*> {
    std::vector<Look> Scan(const std::function<void(PanelHost&)>& prepare) {
        PanelHost host;
        host.SetText("PageSize", "A5 - 148 x 210 mm");
        host.Choose(GetParam());
        host.scanner.AddSheets({Wedge("1"), Wedge("2")});
        prepare(host);
        const std::vector<Look> looks = Looks(host.ScanAll());
        EXPECT_EQ(host.SheetsOut(), "1 2");
        return looks;
    }

    std::vector<Look> ScanWithViewer(PrescanMode mode, int result) {
        prescans = 0;
        return Scan([&](PanelHost& host) {
            host.Set("PrescanMode", mode);
            host.Set("TagPreScan", 1);
            for (int side = 0; side < 8; ++side)
                panel::UseViewer([=, this](panel::Viewer& viewer) {
                    return prescans++ == 0 ? Brighten(60, result)(viewer) : result;
                });
        });
    }
    size_t prescans = 0;
};

TEST_P(PrescanWith, HostGetsEachSideOnceWithTheFinalSettings) {
    const std::vector<Look> expected = Scan([](PanelHost& host) { host.Set("Brightness", 60); });
    EXPECT_EQ(ScanWithViewer(Once, korpanel::PrescanImageTaken), expected);
    EXPECT_EQ(prescans, 1u);
    EXPECT_EQ(ScanWithViewer(Always, 0), expected);
    EXPECT_EQ(prescans, expected.size());
}

INSTANTIATE_TEST_SUITE_P(Settings, PrescanWith,
                         testing::Values("ScanType=Duplex", "ScanType=Duplex, ScanAhead=1, ScanAheadMaxPages=0",
                                         "SamplesPerPixel=3, BitsPerSample=8", "BitsPerSample=8, Compression=6",
                                         "TagAutoSize=1", "TagAutoSize=1, TagAutoSizeMedthod=1, BitsPerSample=8",
                                         "TagBlankSkip=1", "FilterTextEnhanced=1", "BarcodeEnable=1",
                                         "EndorserString=Seen, EndorserAddonEnable=1"));

TEST(Prescan, SizeAndResolutionFromTheViewerHoldForBothSides) {
    const std::pair<const char*, int (*)()> choices[] = {
        {"TagAutoSize=1", [] { return panel::Choose(PanelControl::PageSize, "Auto-detection"); }},
        {"XResolution=150", [] { return panel::Change(PanelControl::Resolution, 150); }}};
    for (const auto& [setting, choose] : choices) {
        const auto sizes = [&, act = choose](const std::string& settings, bool usesViewer) {
            PanelHost host;
            host.Choose("PageSize=A5, ScanType=Duplex, " + settings);
            host.scanner.AddSheet(Wedge("1"));
            if (usesViewer) panel::UseViewer([=](panel::Viewer&) { return act(); });
            std::vector<std::pair<int, int>> told;
            for (const DeliveredPage& page : host.ScanAll())
                told.emplace_back(page.Tag("ImageWidth"), page.Tag("ImageLength"));
            return told;
        };
        EXPECT_EQ(sizes("TagPreScan=1", true), sizes(setting, false)) << setting;
    }
}

TEST(Prescan, AViewerThatChangesNothingLeavesEachSideItsOwn) {
    PanelHost host;
    host.Choose("ScanType=Duplex, TagPreScan=1");
    const std::pair<int, int> levels[] = {{1, 60}, {-1, 200}};
    const auto set = [&](const auto& each) {
        host.SetNumbers("Window=" + std::to_string(each.first) + ", Brightness=" + std::to_string(each.second) +
                        ", Window=0");
    };
    std::ranges::for_each(levels, set);
    host.scanner.AddSheet(Wedge("1"));
    panel::UseViewer([](panel::Viewer&) { return 0; });
    EXPECT_EQ(host.ScanAll().size(), 2u);
    for (const auto& [window, level] : levels) {
        host.Set("Window", window);
        EXPECT_EQ(host.Get("Brightness"), level) << window;
    }
}

// No model of this family offers spreads, and its scanners send one side at a time: the spread is the front alone.
TEST(Prescan, SpreadIsShownWithEachBrightnessToo) {
    std::vector<Look> expected;
    {
        PanelHost host;
        host.Set("Brightness", 60);
        host.scanner.AddSheet(Wedge("1"));
        expected = Looks(host.ScanAll());
    }
    for (const int result : {0, korpanel::PrescanImageTaken}) {
        PanelHost host;
        host.Inside().m_bSpreadSizeAvailable = true;
        host.Choose("TagSpreadSize=1, TagPreScan=1");
        host.scanner.AddSheet(Wedge("1"));
        panel::UseViewer([=](panel::Viewer& viewer) {
            const std::vector<unsigned char> first = viewer.pixels;
            Brighten(60)(viewer);
            EXPECT_TRUE(viewer.pixels != first);
            return result;
        });
        ASSERT_EQ(host.AskForPaper(), ScanningHost::Paper);
        EXPECT_EQ(host.ScanPage(), 0);
        EXPECT_EQ(Looks({host.page}), expected) << result;
    }
}

TEST(Prescan, OverUsbTheOperatorFeedsAndLooksAtASheet) {
    platform::Scanner* usb = nullptr;
    PanelHost host([&] {
        usb = &platform::AddStillImageDevice();
        WritePrivateProfileStringA("TQ7730X", "Connection", "STI - 0001", "setscan.ini");
    });
    EXPECT_TRUE(panel::Look().scanner.isSti);
    host.Set("ManualFeedEx", PanelFeeding);
    host.Set("TagPreScan", 1);
    host.Operate({{2, [&] { usb->AddSheet(Wedge("1")), usb->PressKeys({.start = true}); }}});
    panel::UseViewer(Brighten(60));
    EXPECT_EQ(host.ScanAll().size(), 1u);
    EXPECT_EQ(host.Get("Brightness"), 60);
    EXPECT_EQ(Count(*usb, "SCAN"), 1);
    EXPECT_EQ(usb->Ejected().size(), 1u);
    EXPECT_EQ(host.scanner.CommandNames(), "") << "the one at the SCSI bus";
}

TEST(Prescan, TakenPictureKeepsTheSettingsThatMadeIt) {
    for (const bool asksForPaper : {true, false}) {
        PanelHost host;
        host.Set("TagPreScan", 1);
        host.scanner.AddSheet(Wedge("1"));
        panel::UseViewer([&](panel::Viewer& viewer) {
            Brighten(60)(viewer);
            panel::Change(PanelControl::BrightnessSlider, 200);
            return korpanel::PrescanImageTaken;
        });
        if (asksForPaper) {
            EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
        }
        EXPECT_EQ(host.ScanPage(), 0);
        EXPECT_EQ(Count(host.scanner, "RESCAN"), 2);
        EXPECT_EQ(host.Get("Brightness"), 60) << asksForPaper;
    }
}

TEST(Prescan, TakenPictureHasTheWholeMarginAroundItsPaper) {
    const auto scan = [](int millimetres, bool usesViewer) {
        PanelHost host;
        host.Choose("TagAutoSize=1, TagAutoSizeMedthod=1, BitsPerSample=8");
        host.Set("Marginmm", millimetres);
        host.scanner.AddSheet(CrookedSheet({.ground = 12}));
        host.Set("TagPreScan", usesViewer);
        if (usesViewer) panel::UseViewer([](panel::Viewer&) { return korpanel::PrescanImageTaken; });
        return Looks(host.ScanAll());
    };
    for (const int millimetres : {1, 5, -3})
        EXPECT_EQ(scan(millimetres, true), scan(millimetres, false)) << millimetres;
}

TEST(Prescan, EachDriverOfAProgramHasItsOwnViewer) {
    PanelHost first;
    LinkedDriver second;
    ASSERT_EQ(second.Send(Message::StartDriver), 0);
    second.SetResolution(100);
    const auto prescan = [&](LinkedDriver& driver, int brightness) {
        std::optional<panel::Viewer> closed;
        driver.Set("TagPreScan", 1);
        first.scanner.AddSheet(Wedge("1"));
        panel::UseViewer([&](panel::Viewer& viewer) {
            closed.emplace(viewer);
            return Brighten(brightness)(viewer);
        });
        int answer = 0;
        EXPECT_EQ(driver.Send(Message::IsPaperLoaded, 1, &answer), 0);
        EXPECT_EQ(answer, ScanningHost::Paper);
        ASSERT_TRUE(closed);
        EXPECT_EQ(closed->Refresh(), PixError::NotStarted);
        EXPECT_EQ(driver.Send(Message::ScanAheadClear), 0);
    };
    prescan(second, 60);
    prescan(first, 90);
    EXPECT_EQ(first.Get("Brightness"), 90);
    EXPECT_EQ(second.Get("Brightness"), 60);
}

TEST(Prescan, CancelTakesBackAllThatTheOperatorHasChangedAndNothingElse) {
    PanelHost host;
    const auto settings = [&] {
        std::map<std::string, std::string> stored;
        for (const TagRegistryEntry& entry : host.Inside().m_Tags)
            if (entry.tag->IsSaveable())
                entry.tag->ForEachVersion([&] { stored[entry.tag->GetVersionKey()] = entry.tag->StoredText(); });
        return stored;
    };
    host.BecomeTwainHost();
    host.Choose("TwainScanMode=Page, ScanAhead=1, DetectJobSep=Eject Separator, TagPreScan=1, Brightness=90");
    host.scanner.AddSheet(Wedge("1"));
    const auto before = settings();
    panel::UseViewer(Brighten(60, korpanel::PrescanCancelled));
    EXPECT_EQ(host.AskForPaper(), PixError::Cancelled);
    EXPECT_THAT(settings(), testing::ContainerEq(before));
}

// Whichever thread scans, and works on which copy of the settings
TEST(Prescan, HostsChangesStayWhenTheOperatorsAreTakenBack) {
    for (const bool asksForPaper : {true, false})
        for (const bool isCancelled : {true, false}) {
            SCOPED_TRACE(testing::Message() << "asks for paper " << asksForPaper << ", cancelled " << isCancelled);
            PanelHost host;
            host.Set("TagPreScan", 1);
            host.scanner.AddSheet(Wedge("1"));
            panel::UseViewer([&](panel::Viewer& viewer) {
                Brighten(60)(viewer);
                panel::Change(PanelControl::BrightnessSlider, 200);
                panel::Change(PanelControl::ContrastSlider, 2);
                host.Set("Contrast", 3);
                host.Set("Deskew", 1);
                return isCancelled ? korpanel::PrescanCancelled : korpanel::PrescanImageTaken;
            });
            asksForPaper ? host.AskForPaper() : host.ScanPage();
            EXPECT_EQ(host.Get("Brightness"), isCancelled ? 128 : 60);
            EXPECT_EQ(host.Get("Contrast"), 3);
            EXPECT_EQ(host.Get("Deskew"), 1);
        }
}

TEST(Prescan, TakenPictureCostsATwainHostNeitherSettingsNorSheets) {
    PanelHost host;
    host.BecomeTwainHost();
    host.Choose("TwainScanMode=Page, ScanAhead=1, DetectJobSep=Eject Separator, TagPreScan=1");
    host.scanner.AddSheets({Wedge("1"), Wedge("2")});
    panel::UseViewer(Brighten(60, korpanel::PrescanImageTaken));
    EXPECT_EQ(host.ScanAll().size(), 2u);
    EXPECT_EQ(host.Get("DetectJobSep"), 2);
    EXPECT_EQ(host.Get("ScanAhead"), 1);
}

TEST(Prescan, NoSideIsLostWhenTheHostGetsANewPanelForEachStack) {
    PanelHost host([] { platform::DescribeHost({.bPanelAsTwain = 1}); });
    host.Choose("PrescanMode=All, ScanType=Duplex");
    host.scanner.AddSheet(Wedge("1"));
    for (const int side : {0, 1}) {
        platform::Advance(2000);
        ASSERT_EQ(host.AskForPaper(), ScanningHost::Paper);
        ASSERT_EQ(host.ScanPage(), 0);
        EXPECT_EQ(host.page.Tag("LastPageSide"), side);
    }
}

TEST(Prescan, CancelOrFaultLeavesTheScannerReady) {
    for (const int code : {PixError::Cancelled, PixError::Jam})
        for (const bool asksForPaper : {false, true}) {
            SCOPED_TRACE(testing::Message() << code << ", asks for paper " << asksForPaper);
            PanelHost host;
            host.Set("TagPreScan", 1);
            host.scanner.AddSheets({Wedge("1"), Wedge("2")});
            panel::UseViewer([&](panel::Viewer& viewer) {
                if (code == PixError::Jam) host.scanner.SetFault({"IMAGE", {3, 0x80, 0}});
                panel::Change(PanelControl::BrightnessSlider, 60);
                const int result = viewer.Refresh();
                return result != 0 ? result : korpanel::PrescanCancelled;
            });
            EXPECT_EQ(asksForPaper ? host.AskForPaper() : host.ScanPage(), code);
            EXPECT_EQ(host.scanner.Ejected().size(), 1u);
            EXPECT_EQ(host.Get("Brightness"), 128);
            EXPECT_EQ(panel::Look().Phase(), PanelPhase::Idle);
            EXPECT_EQ(host.ScanAll().size(), 1u);
            EXPECT_THAT(host.SheetsOut(), testing::EndsWith(" 2"));
        }
}

TEST(Prescan, ViewerHearsOfKeysAndOfItsOwnMistakes) {
    PanelHost host;
    host.Set("TagPreScan", 1);
    host.scanner.AddSheet(Wedge("1"));
    panel::UseViewer([&](panel::Viewer& viewer) {
        EXPECT_FALSE(IsWindowVisible(panel::Look().window)); // the viewer has its place
        int keys = 0;
        host.scanner.PressKeys({.start = true});
        platform::Advance(1000);
        EXPECT_EQ(viewer.Tick(keys), 0);
        EXPECT_EQ(keys, PanelStart);
        EXPECT_EQ(viewer.Call(KOR_PRESCAN_TIMER), 0);
        EXPECT_EQ(viewer.Call(KOR_PRESCAN_VIEWFINISH + 1), PixError::NotSupported);
        IMAGEINFO cut{.dwHeaderSize = 8};
        EXPECT_EQ(viewer.Call(KOR_PRESCAN_FILTERIMAGE, 0, reinterpret_cast<LPARAM>(&cut)), PixError::Parameter);
        viewer.Call(KOR_PRESCAN_VIEWFINISH, PrescanWaitsForStart);
        EXPECT_EQ(panel::Look().Phase(), PanelPhase::WaitsForStart);
        return 0;
    });
    host.Inside().ShowScanPanel(SW_SHOWNA, false);
    EXPECT_EQ(host.ScanAll().size(), 1u);
    EXPECT_TRUE(IsWindowVisible(panel::Look().window));
}

TEST(Prescan, HostClosesTheViewerOfASheetThatIsScannedAhead) {
    for (const bool endsDriver : {false, true}) {
        PanelHost host;
        host.Choose("PrescanMode=All, ScanAhead=1, ScanAheadMaxPages=0");
        host.scanner.AddSheets({Wedge("1"), Wedge("2")});
        std::promise<void> isOpen;
        int keys = 0;
        panel::UseViewer([](panel::Viewer&) { return 0; });
        panel::UseViewer([&](panel::Viewer& viewer) {
            isOpen.set_value();
            int code = 0;
            while (code == 0) code = viewer.Tick(keys);
            return code;
        });
        EXPECT_EQ(host.ScanPage(), 0);
        isOpen.get_future().wait();
        endsDriver ? host.End() : void(host.Send(Message::ScanAheadClear));
        EXPECT_EQ(keys, PanelStop);
        EXPECT_EQ(host.scanner.Ejected().size(), 2u);
    }
}

} // namespace
