// A scan that has run out of paper waits for its operator
#include "driver/panel/scan_panel.h"
#include "sdklib/session/batch_separation.h"
#include "tests/driver/panel/panel_host.h"

using testing::AllOf, testing::ElementsAre, testing::Ge, testing::Le, testing::SizeIs, testing::StartsWith;

namespace {

std::vector<int> StartLights(platform::Scanner& scanner) {
    std::vector<int> lights;
    for (const platform::CommandRecord& command : scanner.Commands())
        if (command.name == "PANEL W") lights.push_back(command.data[2]);
    return lights;
}

TEST(PanelFeeding, EachWayOfFeedingTakesTheSheetAtItsOwnSign) {
    using Sign = void (*)(platform::Scanner&);
    const struct {
        const char* name;
        int feeding;
        Sign sign;               // at poll 6; the sheet comes at poll 2
        int firstPoll, lastPoll; // that ends the wait; the scanner's keys are read once a second
    } cases[] = {{"screen", PanelFeeding, [](platform::Scanner&) { panel::Press(PanelStart); }, 6, 6},
                 {"key", PanelFeeding, [](platform::Scanner& scanner) { scanner.PressKeys({.start = true}); }, 6, 7},
                 {"by hand", ManualFeeding, nullptr, 2, 2},
                 {"automatic", AutomaticFeeding, nullptr, 3, 3}};
    for (const auto& [name, feeding, sign, firstPoll, lastPoll] : cases) {
        SCOPED_TRACE(name);
        PanelHost host;
        host.Set("ManualFeedEx", feeding);
        host.scanner.ForgetCommands();
        host.Operate({{2, [&] { host.scanner.AddSheet({.name = "1"}); }}, {6, [&, act = sign] { act(host.scanner); }}});
        ASSERT_EQ(host.AskForPaper(), ScanningHost::Paper);
        EXPECT_THAT(host.polls - 1, AllOf(Ge(firstPoll), Le(lastPoll)));
        EXPECT_THAT(StartLights(host.scanner), ElementsAre(0, 1, 0));
        EXPECT_EQ(panel::Look().Phase(), PanelPhase::Prescanned);
        host.Set("ScanType", ScanTypeC::Duplex);
        EXPECT_EQ(host.Get("ScanType"), ScanTypeC::Feeder) << "the sheet was loaded for it";
        EXPECT_EQ(host.ScanPage(), 0);
        EXPECT_EQ(host.page.Tag("ImageLength") * host.page.LineBytes(), host.page.data.size());
        EXPECT_EQ(host.SheetsOut(), "1");
        EXPECT_EQ(panel::Look().Phase(), PanelPhase::Idle);
    }
}

TEST(PanelFeeding, StartIsNoPaper) {
    for (const int backFirst : {0, 1}) {
        PanelHost host;
        host.Set("ManualFeedEx", PanelFeeding);
        host.Set("ReverseScanType", backFirst);
        host.Operate({{1, [] { panel::Press(PanelStart); }}});
        EXPECT_NE(host.AskForPaper(), ScanningHost::Paper) << backFirst;
    }
}

TEST(PanelFeeding, BatchGoesOnAfterEachWaitUntilStop) {
    for (const bool scanAhead : {false, true})
        for (const bool onScreen : {false, true}) {
            SCOPED_TRACE(testing::Message() << "scan ahead " << scanAhead << ", on screen " << onScreen);
            PanelHost host;
            host.Set("ManualFeedEx", PanelFeeding);
            host.Set("ScanAhead", scanAhead);
            host.Set("ScanAheadMaxPages", 0);
            host.scanner.AddSheet({.name = "1"});
            const auto stop = [&] { onScreen ? panel::Press(PanelStop) : host.scanner.PressKeys({.stop = true}); };
            host.Operate({{1, [] { panel::Press(PanelStart); }}, // without paper it only begins a new wait
                          {3,
                           [&] {
                               host.scanner.AddSheets({{.name = "2"}, {.name = "3"}}), panel::Press(PanelStart);
                           }},
                          {6, stop}});
            EXPECT_THAT(host.ScanAll(), SizeIs(3));
            EXPECT_EQ(host.SheetsOut(), "1 2 3");
            EXPECT_LE(host.polls, 9);
        }
}

TEST(PanelFeeding, KeyThatIsHeldWhenTheWaitBeginsDoesNotCount) {
    for (const int feeding : {PanelFeeding, ManualFeeding}) {
        PanelHost host;
        host.Set("ManualFeedEx", feeding);
        host.scanner.HoldKeys({.start = true});
        platform::Advance(1000);
        host.Operate({{3, [&] { host.scanner.AddSheet({.name = "1"}); }},
                      {8, [&] { host.scanner.HoldKeys({}); }},
                      {12, [&] { host.scanner.HoldKeys({.start = true}); }}});
        EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
        EXPECT_GT(host.polls, feeding == PanelFeeding ? 12 : 8);
        EXPECT_EQ(host.ScanPage(), 0);
        EXPECT_EQ(host.SheetsOut(), "1");
    }
}

// The panel on the screen shows the scanner's keys: it reads them, and the scanner tells each press once.
TEST(PanelFeeding, KeyCountsWhoeverReadsIt) {
    for (const bool starts : {true, false}) {
        PanelHost host;
        host.Set("ManualFeedEx", PanelFeeding);
        const auto press = [&] {
            host.scanner.PressKeys({.start = starts, .stop = !starts});
            EXPECT_EQ(panel::Send(PanelCommand::Poll), 0);
        };
        host.Operate({{2, [&] { host.scanner.AddSheet(); }}, {4, press}});
        EXPECT_EQ(host.AskForPaper(), starts ? ScanningHost::Paper : ScanningHost::NoPaper);
        EXPECT_LE(host.polls, 6);
    }
}

TEST(PanelFeeding, StartKeyIsToldToAHostThatHasAskedForPaperMeanwhile) {
    for (const bool skipsBlankSheets : {false, true})
        for (const bool hasPaper : {false, true}) {
            PanelHost host;
            host.Set("TagBlankSkip", skipsBlankSheets); // which the question scans
            if (hasPaper) host.scanner.AddSheet();
            host.scanner.PressKeys({.start = true});
            host.AskForPaper();
            EXPECT_EQ(host.Get("ScannerButton"), 1) << skipsBlankSheets << hasPaper;
        }
}

// The operator keeps his finger on it, or presses again.
TEST(PanelFeeding, StartKeyStartsOneStack) {
    PanelHost host;
    host.scanner.AddSheet();
    host.scanner.PressKeys({.start = true});
    EXPECT_EQ(host.Get("ScannerButton"), 1);
    host.scanner.PressKeys({.start = true});
    EXPECT_EQ(host.ScanAll().size(), 1);
    EXPECT_EQ(host.Get("ScannerButton"), 0);
}

TEST(PanelFeeding, AutomaticFeedingWaitsForTheStackToTheMillisecond) {
    for (const bool isLate : {false, true}) {
        PanelHost host;
        host.Set("ManualFeedEx", AutomaticFeeding);
        host.Set("TagScanWait", 2);
        DWORD seen = 0;
        host.Operate({{1, [&] { host.scanner.AddSheet(); }},
                      {3, [&] { host.scanner.EmptyFeeder(); }}, // taken out again: the time begins anew
                      {4, [&] { host.scanner.AddSheet(), seen = GetTickCount(); }},
                      {8, [&] { platform::Advance(isLate); }}});
        EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
        EXPECT_EQ(GetTickCount() - seen, isLate ? 2001u : 2500u);
    }
}

TEST(PanelFeeding, SheetThatJamsOnItsWayInIsReported) {
    for (const int feeding : {ManualFeeding, AutomaticFeeding}) {
        PanelHost host;
        host.Set("ManualFeedEx", feeding);
        host.Operate({{2, [&] {
                           host.scanner.AddSheets({{.name = "1"}, {.name = "2"}});
                           host.scanner.SetFault({"POS 1", {3, 0x80, 0}});
                       }}});
        EXPECT_EQ(host.AskForPaper(), PixError::Jam);
        EXPECT_THAT(host.SheetsOut(), StartsWith("1!"));
    }
}

TEST(PanelFeeding, CoverThatWasOpenDuringTheWaitCostsNoSheet) {
    for (const int feeding : {PanelFeeding, ManualFeeding, AutomaticFeeding}) {
        PanelHost host;
        host.Set("ManualFeedEx", feeding);
        const auto openCover = [&] { host.scanner.SetFault({"PANEL", platform::CoverOpen}); };
        const auto putIn = [&] { host.scanner.AddSheets({{}, {}}); };
        host.Operate({{2, openCover}, {8, putIn}, {10, [] { panel::Press(PanelStart); }}});
        EXPECT_THAT(host.ScanAll(), SizeIs(2)) << feeding;
    }
}

TEST(PanelFeeding, SeparationReachesTheHostBetweenTheSheets) {
    enum { Automatic = 1, AtPanel = 2 };
    const struct {
        int partition;
        bool button, key;
        int windows;           // of each side
        const char* delivered; // pages and separators
        int type = ScanTypeC::Feeder;
        int mode = JobSep::NoStopEject;
    } cases[] = {{AtPanel, true, false, 1, "P|PP"},
                 {AtPanel, false, true, 1, "P|PP"},
                 {AtPanel, false, false, 1, "PPP"},
                 {Automatic, false, false, 1, "P|PP"},
                 {AtPanel, true, false, 2, "PP||PPPP"},
                 {AtPanel, true, false, 2, "PPPP||PPPPPPPP", ScanTypeC::Duplex},
                 {AtPanel, true, false, 2, "PP||PPPP", ScanTypeC::Feeder, JobSep::NoStopNoEject}};
    for (const auto& each : cases)
        for (const bool scanAhead : {false, true}) {
            SCOPED_TRACE(testing::Message() << "case " << &each - cases << ", scan ahead " << scanAhead);
            PanelHost host;
            host.Set("ManualFeedEx", PanelFeeding);
            host.Set("TagBatchPartition", each.partition);
            host.Set("WindowCountFront", each.windows);
            host.Set("WindowCountBack", each.windows);
            host.Set("ScanType", each.type);
            host.Set("DetectJobSep", each.mode);
            host.Set("ScanAhead", scanAhead);
            host.Set("ScanAheadMaxPages", 0);
            host.scanner.AddSheet({.name = "1"});
            host.Operate({{2, [&] {
                               host.scanner.AddSheets({{.name = "2"}, {.name = "3"}});
                               if (each.key) return host.scanner.PressKeys({.start = true, .newFile = true});
                               panel::Press(PanelStart | (each.button ? PanelSeparation : 0));
                           }}});
            std::string delivered;
            while (host.AskForPaper() == ScanningHost::Paper && delivered.size() < 20) {
                const int result = host.ScanPage();
                delivered += result == 0 ? 'P' : result == PixError::BatchSeparation ? '|' : '?';
                if (result == 0 && host.Get("JobSepDetected") != 0) delivered += '|'; // told behind the page
            }
            EXPECT_EQ(delivered, each.delivered);
            EXPECT_EQ(host.SheetsOut(), "1 2 3");
        }
}

// The cancel comes before each command of the wait in turn, from its preparation to its polls.
TEST(PanelFeeding, CancelAtAnyMomentEndsTheWaitWithinOnePoll) {
    for (int moment = 0; moment < 16; ++moment) {
        SCOPED_TRACE(moment);
        PanelHost host;
        host.Set("ManualFeedEx", AutomaticFeeding);
        int commands = 0, pollsBefore = -1;
        host.scanner.BeforeCommand([&](const std::string&) {
            if (commands++ != moment) return;
            host.Inside().SetScanCancel();
            pollsBefore = host.polls;
        });
        host.Operate({{50, [] {}}});
        EXPECT_EQ(host.AskForPaper(), ScanningHost::NoPaper);
        host.scanner.BeforeCommand({});
        EXPECT_LE(host.polls, pollsBefore + 1);
        EXPECT_EQ(panel::Look().Phase(), PanelPhase::Idle);
    }
}

// Behind the only sheet, the scan ahead waits for its operator.
static void ScanUntilItWaits(PanelHost& host) {
    host.Set("ManualFeedEx", PanelFeeding);
    host.Set("ScanAhead", 1);
    host.Set("ScanAheadMaxPages", 0);
    host.scanner.AddSheet({.name = "1"});
    const auto waits = std::make_shared<std::atomic<bool>>(false); // the wait outlasts this function
    panel::WhileWaiting([waits](int) {
        *waits = true;
        waits->notify_one();
    });
    EXPECT_EQ(host.ScanPage(), 0);
    waits->wait(false);
}

TEST(PanelFeeding, HostEndsAScanAheadThatWaits) {
    for (const bool endsDriver : {false, true}) {
        PanelHost host;
        ScanUntilItWaits(host);
        if (endsDriver) {
            host.End();
            EXPECT_EQ(panel::Look().window, nullptr);
        } else {
            EXPECT_GE(host.Send(Message::ScanAheadClear), 0);
            EXPECT_EQ(panel::Look().Phase(), PanelPhase::Idle);
        }
    }
}

// Nobody has stopped: the next page waits for him again.
TEST(PanelFeeding, OperatorIsAwaitedOnWhenTheHostEndsScanningAhead) {
    for (const bool asks : {false, true}) {
        PanelHost host;
        ScanUntilItWaits(host);
        host.Set("ScanAhead", 0);
        WaitForSingleObject(host.Inside().m_hScanThread, INFINITE);
        host.Operate({{3, [&] { host.scanner.AddSheet({.name = "2"}), panel::Press(PanelStart); }}});
        if (asks) {
            EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
        }
        EXPECT_EQ(host.ScanPage(), 0);
        EXPECT_EQ(host.SheetsOut(), "1 2");
    }
}

TEST(PanelFeeding, TwainHostMayStopAPollOutsideTheWait) {
    PanelHost host;
    host.Set("TwainYieldProc", reinterpret_cast<intptr_t>(+[] { return 1; }));
    EXPECT_EQ(PanelPollProc(host.Inside()), PanelStop);
    host.Set("ManualFeedEx", ManualFeeding);
    host.Operate({{2, [&] { host.scanner.AddSheet(); }}});
    EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
}

TEST(PanelFeeding, WithoutAnyOneExportPagesAreScanned) {
    const char* const exports[] = {"CreatePanelA",      "CreatePanelExA", "DestroyPanel",         "GetWindowHandle",
                                   "ShowPanel",         "SetPanelState",  "GetPanelState",        "SetScannerInfoW",
                                   "DeleteScannerInfo", "NotifyPanel",    "GetVersionA",          "PrescanA",
                                   "SetLogFileA",       "WriteLogA",      "WriteHandleMessageLog"};
    for (const char* const missing : exports) {
        SCOPED_TRACE(missing);
        PanelHost host([&] {
            platform::RemoveExport(korpanel::FileName, missing);
            WritePrivateProfileStringA("TQ7730X", "WriteLog", "2", "setscan.ini");
        });
        host.Set("ManualFeedEx", PanelFeeding);
        host.scanner.AddSheet({.name = "1"});
        int reads = 0;
        host.scanner.BeforeCommand([&](const std::string& name) {
            if (name == "PANEL" && !host.scanner.Ejected().empty() && ++reads > 8)
                host.scanner.PressKeys({.stop = true});
        });
        EXPECT_THAT(host.ScanAll(), SizeIs(1));
        host.scanner.BeforeCommand({});
    }
}

} // namespace
