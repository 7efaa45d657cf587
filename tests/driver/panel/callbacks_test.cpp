// What the panel library asks of the driver from its own thread, and the libraries' view of the host
#include "driver/panel/help.h"
#include "driver/panel/panel_events.h"
#include "driver/panel/panel_library.h"
#include "tests/driver/panel/panel_host.h"
#include "tests/person.h"
#include <future>
#include <thread>

using testing::Contains, testing::ElementsAre, testing::HasSubstr;

namespace {

LPARAM At(const void* address) { return reinterpret_cast<LPARAM>(address); }

void TurnHostsMessageLoop() {
    MSG message;
    PeekMessageA(&message, nullptr, 0, 0, PM_REMOVE);
}

TEST(PanelCallbacks, UnfitCommandsGetTheirCodeAndLeaveTheDriverFreeToEnd) {
    SettingsPanelHost host;
    const PanelControlInfo cut{.size = 8}, unknown{.control = PanelControl::Stop},
        throwing{.control = PanelControl::PageSize};
    char caption[PanelCaptionSize];
    const struct {
        PanelCommand command;
        WPARAM w;
        LPARAM l;
        int code;
    } cases[] = {{PanelCommand(2), 0, 0, PixError::NotSupported},
                 {PanelCommand::Change, 0, 0, PixError::Parameter},
                 {PanelCommand::Change, 0, At(&cut), PixError::Parameter},
                 {PanelCommand::Change, 0, At(&unknown), PixError::Parameter},
                 {PanelCommand::Change, 0, At(&throwing), PixError::Parameter},
                 {PanelCommand::Caption, WPARAM(PanelControl::PageSize), At(caption), PixError::Software},
                 {PanelCommand::Caption, WPARAM(PanelControl::Start), 0, PixError::Parameter}};
    for (const auto& each : cases) EXPECT_EQ(panel::Send(each.command, each.w, each.l), each.code) << &each - cases;
    EXPECT_EQ(panel::Change(PanelControl::ContrastSlider, 2), 0);
    EXPECT_EQ(host.Get("Contrast"), 2);
}

TEST(PanelLibrary, LendsMemoryOnlyIfItTakesItBack) {
    static char memory;
    PanelHost host;
    platform::ReplaceExport(korpanel::FileName, "KorMemoryAlloc",
                            platform::Export(+[](DWORD) -> void* { return &memory; }));
    EXPECT_EQ(PanelLibrary().KorMemoryAlloc(1), nullptr);
    platform::ReplaceExport(korpanel::FileName, "KorMemoryFree",
                            platform::Export(+[](void* block) -> BOOL { return block == &memory; }));
    const PanelLibrary library;
    EXPECT_EQ(library.KorMemoryAlloc(1), &memory);
    EXPECT_TRUE(library.KorMemoryFree(&memory));
    EXPECT_TRUE(library.KorMemoryFree(nullptr));
}

TEST(PanelCallbacks, EndOfTheDriverWaitsForARunningCommandAndRefusesLaterOnes) {
    PanelHost host;
    const PanelScannerInfo scanner = panel::Look().scanner;
    const auto send = [&](PanelCommand command) { return scanner.commandProc(scanner.driver, nullptr, command, 0, 0); };
    std::promise<void> runs;
    std::atomic<bool> isFirst = true;
    host.scanner.BeforeCommand([&](const std::string&) {
        if (!isFirst.exchange(false)) return;
        runs.set_value();
        while (send(PanelCommand::ScanMode) != PixError::Refused) std::this_thread::yield();
        EXPECT_NE(panel::Look().window, nullptr);
    });
    auto poll = std::async(std::launch::async, send, PanelCommand::Poll);
    runs.get_future().wait();
    host.End();
    EXPECT_EQ(poll.get(), 0);
    EXPECT_EQ(send(PanelCommand::About), PixError::NotStarted); // the address is nobody's now
    EXPECT_EQ(panel::Look().scanner.driver, nullptr);
}

TEST(PanelCallbacks, EndOfTheDriverClosesTheDialogThatThePanelHasOpened) {
    PanelHost host;
    std::promise<void> isOpen;
    auto about = std::async(std::launch::async, [&] {
        return Person::In([] { return panel::Send(PanelCommand::About); },
                          [&](Person& box) {
                              isOpen.set_value();
                              while (box.IsOpen()) TurnHostsMessageLoop();
                          });
    });
    isOpen.get_future().wait();
    host.End();
    EXPECT_EQ(about.get(), 0);
}

TEST(PanelCallbacks, PanelPollsAndChangesWhileTheHostScansAndEnds) {
    SettingsPanelHost host;
    host.scanner.AddSheets({{}, {}, {}});
    std::jthread person([](std::stop_token stop) {
        for (int level = 0; !stop.stop_requested(); ++level) {
            const auto isExpected = testing::AnyOf(0, panel::ControlIsOff, PixError::Refused, PixError::NotStarted);
            EXPECT_THAT(panel::Send(PanelCommand::Poll), isExpected);
            EXPECT_THAT(panel::Change(PanelControl::BrightnessSlider, 1 + level % 255), isExpected);
        }
    });
    EXPECT_EQ(host.ScanAll().size(), 3u);
    host.End();
}

TEST(PanelCallbacks, PollReadsTheScannersKeysUnlessATwainHostHasPushedItsSettings) {
    PanelHost host;
    host.scanner.HoldKeys({.manualFeed = true});
    EXPECT_EQ(panel::Send(PanelCommand::Poll), 0);
    EXPECT_EQ(host.Get("ManualFeedEx"), ManualFeeding);

    host.BecomeTwainHost();
    host.Send(Message::SaveValue, intptr_t{0});
    host.scanner.ForgetCommands();
    EXPECT_EQ(panel::Send(PanelCommand::Poll), 0);
    EXPECT_EQ(host.scanner.CommandNames(), "");

    host.Send(Message::FlushValue, intptr_t{0});
    EXPECT_EQ(host.Send(Message::RestoreValue, intptr_t{0}), PixError::Parameter) << "no copy is left";
    EXPECT_EQ(panel::Send(PanelCommand::Poll), 0);
    EXPECT_NE(host.scanner.CommandNames(), "");
}

TEST(PanelCallbacks, StartButtonIsTheOkOfTheMainDialog) {
    PanelHost host;
    ASSERT_GE(host.Send(Message::ExtendedDialog, intptr_t{0}), 0);
    ASSERT_TRUE(host.Inside().m_OpenDialogs.IsMainDialogOpen());
    panel::Press(PanelStart);
    TurnHostsMessageLoop();
    EXPECT_FALSE(host.Inside().m_OpenDialogs.IsMainDialogOpen());
}

TEST(PanelCallbacks, OpenDialogsAreTouchedOnlyByTheHostsThread) {
    SettingsPanelHost host;
    const auto about = [] { return panel::Send(PanelCommand::About); };
    EXPECT_EQ(Person::In(about, &Person::Ok), 0) << "no dialog is open, and nobody has to turn a loop";

    ASSERT_GE(host.Send(Message::ExtendedDialog, intptr_t{0}), 0);
    const Person main(host.Inside().m_hDialog);
    EXPECT_EQ(panel::Change(PanelControl::ContrastSlider, 2), 0);
    EXPECT_NE(main.Text("ContrastUser"), "2");
    TurnHostsMessageLoop();
    EXPECT_EQ(main.Text("ContrastUser"), "2");

    EXPECT_EQ(about(), 0);
    Person::In(TurnHostsMessageLoop, [](Person& box) { EXPECT_EQ(GetParent(box.dialog), panel::Look().window); });
}

TEST(PanelCallbacks, OperatorChangesSettingsWhileTheHostOpensAndClosesDialogs) {
    SettingsPanelHost host;
    std::jthread person([](std::stop_token stop) {
        for (int level = 0; !stop.stop_requested(); ++level) panel::Change(PanelControl::ContrastSlider, 1 + level % 7);
    });
    for (int round = 0; round < 5; ++round)
        Person::In([&] { return host.Send(Message::SetDialog); }, [](Person&) { TurnHostsMessageLoop(); });
    EXPECT_THAT(platform::Boxes(), testing::IsEmpty());
}

TEST(PanelCallbacks, CaptionsNameTheirKey) {
    const std::pair<const char*, const char*> cases[] = {{"&Brightness :", "Brightness (Alt+B)"},
                                                         {"Presca&n", "Prescan (Alt+N)"},
                                                         {"Akarusa(&B):", "Akarusa (Alt+B)"},
                                                         {"Black && (&white)", "Black && (white) (Alt+W)"},
                                                         {"Contrast :", "Contrast :"},
                                                         {"Odd&", "Odd&"}};
    PanelHost host;
    for (const auto& [caption, spoken] : cases) EXPECT_EQ(BuildAccessibleCaption(nullptr, caption), spoken);

    platform::AddTranslation("Presca&n", "&" + std::string(500, 'v'));
    platform::AddTranslation("(Alt+%c)", "(Alt+%s)");
    std::vector<char> text(PanelCaptionSize);
    EXPECT_EQ(panel::Send(PanelCommand::Caption, WPARAM(PanelControl::Prescan), At(text.data())), 0);
    EXPECT_EQ(text.data(), std::string(PanelCaptionSize - 1, 'v'));
}

TEST(PanelCallbacks, TextsAreCutToTheirRoom) {
    PanelHost host;
    WCHAR text[40];
    EXPECT_EQ(
        panel::AskText({.flags = PanelTextRequest::Translation, .source = u"Start", .output = text, .capacity = 4}), 1);
    EXPECT_EQ(std::u16string(text), u"Sta");
    EXPECT_EQ(
        panel::AskText({.flags = PanelTextRequest::ErrorText, .error = PixError::Jam, .output = text, .capacity = 40}),
        1);
    const std::string jam = host.Inside().GetString(PixError::Jam).substr(0, 39);
    EXPECT_EQ(std::u16string(text), std::u16string(jam.begin(), jam.end()));
    EXPECT_EQ(panel::AskText({.source = u"Start", .output = text, .capacity = 40}), 0);
    EXPECT_EQ(panel::AskText({.flags = PanelTextRequest::Translation, .source = u"Start", .output = text}), 0);
}

TEST(PanelCallbacks, HelpOpensInTheNearestLanguage) {
    const std::string folder = "C:\\Program Files\\Orvik Electronics\\Help\\";
    PanelHost host([&] {
        EXPECT_EQ(FindHelpFile("TQ7730X.pxn"), "TQ7730X.HLP");
        WritePrivateProfileStringA("TQ7730X", "iLanguage", "1031", "setscan.ini");
        for (const std::string below : {"..\\Help", "0007", "0009"})
            CreateDirectoryA((folder + below).c_str(), nullptr);
        for (const std::string language : {"0007", "0009"})
            WritePrivateProfileStringA("a", "b", "c", (folder + language + "\\TQ7730X.HLP").c_str());
    });
    panel::Send(PanelCommand::Help, HelpOfViewer);
    panel::Send(PanelCommand::Help, HelpOfPanel);
    host.End();
    std::vector<std::pair<UINT, DWORD>> pages;
    for (const platform::HelpCall& call : platform::HelpCalls()) {
        EXPECT_EQ(call.file, folder + "0007\\TQ7730X.HLP");
        pages.emplace_back(call.command, call.data);
    }
    EXPECT_THAT(pages, ElementsAre(std::pair(HELP_CONTEXT, 302), std::pair(HELP_FINDER, 0), std::pair(HELP_QUIT, 0)));
}

TEST(HostInfo, LibraryLogsMessagesOnlyWithTheDriversLog) {
    for (const char* const mode : {"0", "1"}) {
        PanelHost host([&] { WritePrivateProfileStringA("TQ7730X", "WriteLog", mode, "setscan.ini"); });
        host.End();
        const std::vector<std::string> log = panel::Log();
        EXPECT_EQ(log.front(), std::string(program_invocation_short_name) + ".exe");
        if (*mode == '0') {
            EXPECT_EQ(log.size(), 1u);
            continue;
        }
        EXPECT_THAT(log, Contains(std::to_string(int(Message::StartDriver)) + " -> 0"));
        EXPECT_THAT(log.back(), HasSubstr("Terminate"));
    }
}

TEST(HostInfo, NextDriverKnowsWhatTheHostHasAskedFor) {
    ScanningHost host([] { platform::DescribeHost({.lJpeg = 1}); });
    EXPECT_EQ(host.Inside().m_HostAppInfo.lJpeg, 1);
    host.Set("WindowCountFront", 1);
    host.Set("DetectJobSep", 2);
    EXPECT_FALSE(host.Inside().m_HostAppInfo.bBatchSepApp);
    EXPECT_TRUE(KorHostInfo().bBatchSepApp);
    EXPECT_FALSE(KorHostInfo().bMultiStreamApp);
}

} // namespace
