#include "tests/driver/jobs/job.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "tests/driver/jobs/expected_pages.h"
#include <csignal>
#include <sstream>
#include <unistd.h>

namespace {
platform::Scanner& Install(const Job& job) {
    const auto write = [](const char* key, const std::string& value) {
        WritePrivateProfileStringA("TQ7730X", key, value.c_str(), "setscan.ini");
    };
    write("Model", "Orvik " + job.model);
    write("Connection", job.usb ? "STI - 0001" : "SCSI 3");
    if (job.buffersInFiles) write("BufferSize", "0");
    platform::RemoveScanner({});
    return job.usb ? platform::AddStillImageDevice({.description = "ORVIK " + job.model + " USB", .product = job.model})
                   : platform::AddScanner({}, job.model);
}

platform::Scanner* g_pInstalled;
std::string g_Watched;
} // namespace

Job Job::WithAllOn(Kind kind) {
    return {.kind = kind,
            .sides = JobSides::Printed,
            .size = Size::ByImage,
            .patches = Patches::Eject,
            .deskew = true,
            .direction = true,
            .barcodes = true};
}

std::string Job::Settings() const {
    constexpr const char* Kinds[] = {"BitsPerSample=1", "BitsPerSample=8", "SamplesPerPixel=3",
                                     "BitsPerSample=8, Compression=6", "SamplesPerPixel=3, Compression=6"};
    constexpr const char* Orientations[] = {"Portrait", "Landscape", "180-Degrees", "270-Degrees"};
    const std::string secondForm = ", BitsPerSample=8, XResolution=" + std::to_string(SecondDpi) + ", Window=Front";
    std::string settings = Kinds[int(kind)] + (", PageSize=A6, XResolution=" + std::to_string(dpi)) + cleaning;
    const auto add = [&](bool isOn, const std::string& more) { settings += isOn ? ", " + more : ""; };
    add(true, sides == JobSides::Both ? "ScanType=Duplex" : "ScanType=Feeder");
    add(sides == JobSides::Printed, "TagBlankSkip=1");
    add(backFirst, "ReverseScanType=1");
    add(ahead, "ScanAhead=1");
    add(turn != 0, std::string("DataOrientation=") + Orientations[turn / 90]);
    add(size != Size::Fixed, "TagAutoSize=1");
    add(size == Size::ByImage, "TagAutoSizeMedthod=1");
    add(deskew, "Deskew=1");
    add(removesBorder, "CropDetect=2");
    add(direction, "RecognizeDirection=1");
    add(barcodes, "BarcodeEnable=1");
    add(patches != Patches::Off, "PatchcodeEnable=1");
    add(patches == Patches::Scan, "DetectJobSep=Scan");
    add(addon, "EndorserString=No.<C3>, EndorserPrintType=0, EndorserAddonEnable=1, EndorserIncStart=1");
    add(addon, "EndorserXOffset=" + std::to_string(int(AddonPlace.x)));
    add(addon, "EndorserYOffset=" + std::to_string(int(AddonPlace.y)));
    add(second == SecondForm::Window, "WindowCountFront=2, Window=Front Window 2" + secondForm);
    add(second == SecondForm::Back, "Window=Back" + secondForm);
    return settings;
}

std::string Job::Describe() const {
    return model + (usb ? " over USB" : "") + (buffersInFiles ? ", buffers in files: " : ": ") + Settings();
}

Stack StackOf(const std::string& names) {
    Stack stack;
    std::istringstream list(names);
    for (std::string name; list >> name;) stack.push_back(&JobSheet::Named(name));
    return stack;
}

int NumberFromEnvironment(const char* name, int otherwise) {
    const char* const text = std::getenv(name);
    return text ? std::stoi(text) : otherwise;
}

Watchdog::Watchdog(const std::string& what) {
    g_Watched = "\nhangs: " + what + "\n";
    std::signal(SIGALRM, [](int) {
        if (write(STDERR_FILENO, g_Watched.data(), g_Watched.size()) >= 0) std::abort();
    });
    alarm(120);
}
Watchdog::~Watchdog() { alarm(0); }

JobHost::JobHost(const Job& job)
    : FreshMachine([&] { g_pInstalled = &Install(job); }), scanner(*g_pInstalled), m_Job(job) {
    Start();
    m_Reader.emplace(*this);
    Choose(job.Settings());
}

void JobHost::Feed(const Stack& stack) {
    platform::Advance(3000); // an empty feeder is remembered for a while
    for (const JobSheet* sheet : stack) scanner.AddSheet(sheet->Drawn());
}

std::vector<host::Page> JobHost::ReadAll() {
    std::vector<host::Page> pages;
    for (host::Page page; Read(page);) pages.push_back(std::move(page));
    return pages;
}

std::string JobHost::FaultOfScan(const Stack& stack) {
    const size_t before = scanner.Ejected().size();
    Feed(stack);
    const std::vector<host::Page> pages = ReadAll();
    const std::string fault = FaultOfPages(m_Job, stack, pages, int(before));
    const std::vector<platform::EjectedSheet> ejected = scanner.Ejected();
    if (!fault.empty()) return fault;
    if (ejected.size() != before + stack.size()) return "a sheet is still in the scanner";
    for (const platform::EjectedSheet& sheet : std::span(ejected).subspan(before))
        if (sheet.end != platform::SheetEnd::Scanned) return sheet.name + " left the scanner unread";
    return "";
}
