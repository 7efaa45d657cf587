#include "tests/driver/jobs/job.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "sdklib/driver_base.h"
#include "tests/driver/jobs/expected_pages.h"
#include "tests/scanned_pages.h"
#include <cmath>
#include <sstream>

static std::string SettingsOf(const ImageKindAndDpi& form) {
    const std::string depth = form.kind == Kind::Plain ? "1" : "8";
    return (IsColour(form.kind) ? "SamplesPerPixel=3" : "SamplesPerPixel=1, BitsPerSample=" + depth) +
           (IsJpeg(form.kind) ? ", Compression=6" : ", Compression=1") + ", XResolution=" + std::to_string(form.dpi);
}

std::string Workplace::Describe() const {
    return model + (usb ? " over USB" : "") + (twain ? ", TWAIN" : "") + (buffersInFiles ? ", buffers in files" : "") +
           (logs ? ", with log" : "") + (enhancesAdaptively ? ", adaptive text enhancement" : "");
}

Job Job::WithAllOn(Kind kind) {
    return {.form = {kind},
            .sides = JobSides::Printed,
            .size = Size::ByImage,
            .patches = Patches::Eject,
            .barcodes = Barcodes::Both,
            .deskew = true,
            .direction = true};
}

bool Job::HasSecondWindow(bool isBack) const {
    return second == SecondForm::BothWindows || second == (isBack ? SecondForm::BackWindow : SecondForm::FrontWindow);
}

std::string Job::Settings() const {
    constexpr const char* Orientations[] = {"Portrait", "Landscape", "180-Degrees", "270-Degrees"};
    std::string settings = SettingsOf(form) + (onA5 ? ", PageSize=A5" : ", PageSize=A6") + cleaning;
    const auto add = [&](bool isOn, const std::string& more) { settings += isOn ? ", " + more : ""; };
    const auto addSecondForm = [&](bool isOn, const std::string& window) {
        add(isOn, "Window=" + window + ", " + SettingsOf(secondForm) + ", Window=Front");
    };
    add(true, sides == JobSides::Both ? "ScanType=Duplex" : "ScanType=Feeder");
    add(sides == JobSides::Printed, "TagBlankSkip=1");
    add(backFirst, "ReverseScanType=1");
    add(true, ahead ? "ScanAhead=1" : "ScanAhead=0");
    add(pageLimit != 0, "ScanAheadMaxPages=" + std::to_string(pageLimit));
    add(turn != 0, std::string("DataOrientation=") + Orientations[turn / 90]);
    add(size != Size::Fixed, "TagAutoSize=1");
    add(size == Size::ByImage, "TagAutoSizeMedthod=1");
    add(deskew, "Deskew=1");
    add(removesBorder, "CropDetect=2");
    add(reversed, "TransparencyType=1");
    add(direction, "RecognizeDirection=1");
    add(barcodes != Barcodes::Off, "BarcodeEnable=1");
    add(barcodes == Barcodes::Front, "BarAutoReadBack=0");
    add(barcodes == Barcodes::Back, "BarAutoReadFront=0");
    add(patches != Patches::Off, "PatchcodeEnable=1");
    add(patches == Patches::Scan, "DetectJobSep=Scan");
    add(addon, "EndorserString=No.<C3>, EndorserPrintType=0, EndorserAddonEnable=1, EndorserIncStart=1");
    add(addon, "EndorserXOffset=" + std::to_string(int(AddonPlace.x)));
    add(addon, "EndorserYOffset=" + std::to_string(int(AddonPlace.y)));
    add(HasSecondWindow(false), "WindowCountFront=2");
    add(HasSecondWindow(true), "WindowCountBack=2");
    addSecondForm(HasSecondWindow(false), "Front Window 2");
    addSecondForm(HasSecondWindow(true), "Back Window 2");
    addSecondForm(second == SecondForm::Back, "Back");
    const auto inches = [](double millimetres) { return millimetres / 25.4; };
    char text[8];
    std::snprintf(text, sizeof text, "%.2f", inches(margin));
    add(margin != 0, std::string("Marginmm=") + text);
    const auto addPixels = [&](const std::string& setting, double millimetres) {
        add(true, setting + '=' + std::to_string(std::lround(inches(millimetres) * form.dpi)));
    };
    if (area) {
        addPixels("ImageWidth", area->size.width);
        addPixels("ImageLength", area->size.length);
        addPixels("XPosition", area->start.x);
        addPixels("YPosition", area->start.y);
    }
    return settings;
}

Stack StackOf(const std::string& names) {
    Stack stack;
    std::istringstream list(names);
    for (std::string name; list >> name;) stack.push_back(&JobSheet::Named(name));
    return stack;
}

InstalledScanner::InstalledScanner(const Workplace& place) : scanner(InstallScanner(place.model, place.usb)) {
    const auto write = [](bool isOn, const char* key, const char* value) {
        if (isOn) WritePrivateProfileStringA("TQ7730X", key, value, "setscan.ini");
    };
    write(place.buffersInFiles, "BufferSize", "0");
    write(place.logs, "WriteLog", "1");
    write(place.enhancesAdaptively, "TextEnhancedMode", "0");
}

constexpr intptr_t AllSettings = 0;

JobHost::JobHost(const Job& job, host::ModuleEntry entry) : InstalledScanner(job.place), LinkedDriver(entry) {
    Start();
    if (job.place.twain) BecomeTwainHost();
    m_Reader.emplace(*this);
    Begin(job);
}

void JobHost::ChangeTo(const Job& job) {
    Driver::Send(Message::RestoreValue, AllSettings);
    Begin(job);
}

void JobHost::Begin(const Job& job) {
    Driver::Send(Message::SaveValue, AllSettings);
    Choose(job.Settings());
    m_Job = job;
    m_SheetsOfJob = 0;
}

void JobHost::Feed(const Stack& stack) {
    platform::Advance(3000); // an empty feeder is remembered for a while
    for (const JobSheet* sheet : stack) {
        platform::Sheet fed = sheet->Drawn();
        constexpr int Extra = platform::UnitsFromMillimetres(3); // the scanner tells of it, and it must not show
        if (m_Job.deskew) fed.margins = {Extra, Extra, Extra, Extra};
        scanner.AddSheet(fed);
    }
}

std::vector<host::Page> JobHost::ReadAll() { return ::ReadAll(*m_Reader); }

void JobHost::GiveUp(const Stack& stack, int pagesRead) {
    Feed(stack);
    for (host::Page page; pagesRead > 0; --pagesRead) Read(page);
    int answer = 0;
    Driver::Send(Message::IsPaperLoaded, 1, &answer);
    Driver::Send(Message::ScanAheadClear);
    scanner.EmptyFeeder();
}

std::vector<host::Page> JobHost::Scan(const Stack& stack) {
    Feed(stack);
    std::vector<host::Page> pages = ReadAll();
    // Blank sheets may use up a limited batch, which then ends like an empty feeder.
    for (size_t again = 0; m_Job.pageLimit != 0 && m_Job.sides == JobSides::Printed && again < stack.size(); ++again) {
        Feed({});
        std::ranges::move(ReadAll(), std::back_inserter(pages));
    }
    return pages;
}

std::string JobHost::FaultOfScan(const Stack& stack) {
    const size_t before = scanner.Ejected().size();
    const std::vector<host::Page> pages = Scan(stack);
    if (Inside().m_bScanning) return "the feeder is empty, but the scan goes on"; // it would refuse some settings
    const std::string fault = FaultOfPages(m_Job, stack, pages, m_SheetsOfJob);
    m_SheetsOfJob += int(stack.size());
    if (!fault.empty()) return fault;
    const std::vector<platform::EjectedSheet> ejected = scanner.Ejected();
    if (ejected.size() != before + stack.size()) return "a sheet is still in the scanner";
    for (const platform::EjectedSheet& sheet : std::span(ejected).subspan(before))
        if (sheet.end != platform::SheetEnd::Scanned) return sheet.name + " left the scanner unread";
    return "";
}
