// Settings change while a sheet is in the prescan viewer. It was scanned before that, and comes all the same.
#include "platform/makers/korpanel_operator.h"
#include "tests/driver/rescan/marked_sheets.h"

namespace panel = platform::panel;

namespace {
using Change = std::function<void(MarkedScans&)>;

// The operator's, and those of a host whose window goes on working
Change Toggle(const char* setting) {
    return [=](MarkedScans& host) { host.Set(setting, !host.Get(setting)); };
}
// One change behind the other, with each that widens the area behind one that narrows it
const Change changes[] = {
    [](MarkedScans& host) { host.Set("ImageLength", host.Get("ImageLength") - 50); },
    [](MarkedScans& host) { host.Set("BitsPerSample", 9 - host.Get("BitsPerSample")); },
    Toggle("BarcodeEnable"),
    Toggle("RecognizeDirection"),
    [](MarkedScans& host) { host.Set("ScanType", ScanTypeC::Duplex); }, // the sheet's type is fixed
    [](MarkedScans& host) { EXPECT_EQ(panel::Change(PanelControl::Resolution, 300 - host.Get("XResolution")), 0); }};

// The numbers on the pages. Each sheet has its own on both sides.
std::string Scan(const std::string& settings, int result) {
    MarkedScans host("PrescanMode=3, " + settings, [] { platform::InstallLibrary(korpanel::FileName); });
    host.Feed({{1, 1}, {2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}});
    for (size_t viewer = 0; viewer < 12; ++viewer)
        panel::UseViewer([&, viewer](panel::Viewer& view) {
            changes[viewer % std::size(changes)](host);
            EXPECT_EQ(view.Refresh(), 0);
            return result;
        });
    std::string numbers;
    for (const DeliveredPage& page : host.ScanAll()) numbers += std::to_string(NumberOn(page));
    EXPECT_EQ(host.SheetsOut(), "11 22 33 44 55 66");
    return numbers;
}

TEST(PrescannedSheets, ComeWhateverIsChangedInTheViewer) {
    for (const char* const kind : {"BitsPerSample=1, ", "BitsPerSample=8, "})
        for (const auto& [sides, pages] :
             {std::pair("ScanType=3", "123456"), {"ScanType=4", "112233445566"}, {"TagBlankSkip=1", "112233445566"}})
            for (const int result : {0, int(korpanel::PrescanImageTaken)})
                EXPECT_EQ(Scan(kind + std::string(sides), result), pages) << kind << sides << ", viewer: " << result;
}
} // namespace
