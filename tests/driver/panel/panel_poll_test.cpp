// The panel asks the scanner from a thread of its own, at any moment.
#include "tests/drawn_sheets.h"
#include "tests/driver/panel/panel_host.h"
#include <thread>

namespace {

// The question for paper reads the page itself where blank ones are skipped.
TEST(PanelPoll, LeavesAPageToItsReaderWhenItMeetsAJam) {
    PanelHost host;
    host.Choose("TagBlankSkip=1, BitsPerSample=8");
    const platform::Sheet printed = SheetOf("1", DrawnSide(216, 280).Black(20, 20, 40, 40));
    for (int round = 0; round < 20; ++round) {
        host.scanner.EmptyFeeder();
        host.scanner.AddSheet(printed);
        std::atomic<bool> isOver = false;
        host.scanner.SetFault({"PANEL", platform::PaperJam});
        std::thread panelsOwn([&] {
            do panel::Send(PanelCommand::Poll);
            while (!isOver);
        });
        host.AskForPaper();
        isOver = true;
        panelsOwn.join();
        host.Send(Message::ScanAheadClear);
        platform::Advance(3000);
    }
    host.scanner.EmptyFeeder();
    host.scanner.AddSheet(printed);
    EXPECT_EQ(host.ScanAll().size(), 1u);
}

} // namespace
