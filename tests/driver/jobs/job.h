// A scanner with its settings, and a host that scans stacks with them
#pragma once
#include "host/page.h"
#include "tests/driver/jobs/job_sheets.h"
#include "tests/linked_driver.h"

enum class Kind { Plain, Grey, Colour, GreyJpeg, ColourJpeg };
enum class JobSides { Front, Both, Printed };
enum class Size { Fixed, ByScanner, ByImage };
enum class Patches { Off, Scan, Eject };
enum class Barcodes { Off, Both, Front, Back };
enum class SecondForm { None, Back, FrontWindow, BackWindow, BothWindows }; // the images that have it

inline bool IsColour(Kind kind) { return kind == Kind::Colour || kind == Kind::ColourJpeg; }
inline bool IsJpeg(Kind kind) { return kind == Kind::GreyJpeg || kind == Kind::ColourJpeg; }

struct PageArea { // millimetres, on the page as the host gets it
    Point start;
    Extent size;
};

struct ImageKindAndDpi {
    Kind kind = Kind::Plain;
    int dpi = 100;
};

// What stays from one job of a driver to the next
struct Workplace {
    std::string model = "TQ-7730X";
    bool usb = false, twain = false;
    bool buffersInFiles = false, logs = false, enhancesAdaptively = false;

    std::string Describe() const;
};

struct Job {
    Workplace place;
    ImageKindAndDpi form;
    JobSides sides = JobSides::Front;
    Size size = Size::Fixed;
    Patches patches = Patches::Off;
    Barcodes barcodes = Barcodes::Off;
    SecondForm second = SecondForm::None;
    ImageKindAndDpi secondForm;
    bool onA5 = false;            // a page larger than any sheet; else A6
    std::optional<PageArea> area; // none: the page
    int turn = 0;                 // by which the host says that the print lies turned
    int margin = 0;               // millimetres
    int pageLimit = 0;            // of one scan ahead
    bool ahead = false, backFirst = false, deskew = false, removesBorder = false, direction = false;
    bool addon = false, reversed = false;
    std::string cleaning; // settings that leave clean print as it is: ", MedianFilter=1"

    Extent PageSize() const { return onA5 ? Extent{148, 210} : JobSheet::A6; }
    static constexpr Point AddonPlace{127, 4}; // from the corner of the scanner's field

    static Job WithAllOn(Kind kind);
    bool HasSecondWindow(bool isBack) const;
    std::string Settings() const;
};

using Stack = std::vector<const JobSheet*>;
Stack StackOf(const std::string& names); // "letter white"

struct InstalledScanner {
    explicit InstalledScanner(const Workplace& place);
    platform::Scanner& scanner;
};

class JobHost : public InstalledScanner, public LinkedDriver {
public:
    explicit JobHost(const Job& job, host::ModuleEntry entry = nullptr);
    void ChangeTo(const Job& job); // at the same workplace

    void Feed(const Stack& stack);
    bool Read(host::Page& page) { return m_Reader->Read(page); }
    std::vector<host::Page> ReadAll();
    void GiveUp(const Stack& stack, int pagesRead); // asks for the next, drops it, and takes the paper away
    std::vector<host::Page> Scan(const Stack& stack);
    std::string FaultOfScan(const Stack& stack); // the first that is found; empty: each page is as it should be

private:
    void Begin(const Job& job);

    Job m_Job;
    int m_SheetsOfJob = 0;
    std::optional<host::PageReader> m_Reader;
};
