// A scanner with its settings, and a host that scans stacks with them
#pragma once
#include "host/page.h"
#include "tests/driver/jobs/job_sheets.h"
#include "tests/linked_driver.h"

namespace platform {
class Scanner;
}

enum class Kind { Plain, Grey, Colour, GreyJpeg, ColourJpeg };
enum class JobSides { Front, Both, Printed };
enum class Size { Fixed, ByScanner, ByImage };
enum class Patches { Off, Scan, Eject };
enum class SecondForm { None, Window, Back }; // in grey at another resolution

struct Job {
    std::string model = "TQ-7730X";
    bool usb = false, buffersInFiles = false;
    Kind kind = Kind::Plain;
    int dpi = 100;
    JobSides sides = JobSides::Front;
    Size size = Size::Fixed;
    Patches patches = Patches::Off;
    SecondForm second = SecondForm::None;
    int turn = 0; // by which the host says that the print lies turned
    bool ahead = false, backFirst = false, deskew = false, removesBorder = false, direction = false, barcodes = false;
    bool addon = false;
    std::string cleaning; // settings that leave clean print as it is: ", MedianFilter=1"

    static constexpr int SecondDpi = 150;
    static constexpr Point AddonPlace{127, 2}; // from the corner of the scanner's field

    static Job WithAllOn(Kind kind);
    std::string Settings() const;
    std::string Describe() const;
};

using Stack = std::vector<const JobSheet*>;
Stack StackOf(const std::string& names); // "letter white"

int NumberFromEnvironment(const char* name, int otherwise); // long runs are asked for there

// Ends the process, and says so, when one lives for too long.
struct Watchdog {
    explicit Watchdog(const std::string& what);
    ~Watchdog();
};

class JobHost : FreshMachine, public LinkedDriver {
public:
    explicit JobHost(const Job& job);

    void Feed(const Stack& stack);
    bool Read(host::Page& page) { return m_Reader->Read(page); }
    std::vector<host::Page> ReadAll();
    std::string FaultOfScan(const Stack& stack); // the first that is found; empty: each page is as it should be

    platform::Scanner& scanner;

private:
    const Job m_Job;
    std::optional<host::PageReader> m_Reader;
};
