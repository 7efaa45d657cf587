// What must become of each sheet, as the operator and the host see it: its pages come once and in their order, or the
// host has an error for it. Nothing here knows how the driver works.
#pragma once
#include "platform/scanner/scanner.h"
#include "platform/windows.h"
#include <string>
#include <vector>

struct StorySheet {
    std::string front, back; // "3f" and "12b", "0b" when it is white
    enum Patch { None, BeginsJob, OnlySeparates } patch = None;
    bool beginsJob = false; // by the operator's wish
};

struct PageForm {
    int dpi = 0, bits = 0; // of a pixel
    bool isJpeg = false;
    double width = 0, length = 0; // millimetres

    bool IsLike(const PageForm& other) const; // but for what rounding makes of a size
    bool operator==(const PageForm&) const = default;
    std::string Describe() const;
};

struct WantedPages {
    int type = 3; // ScanType: 3 fronts, 4 both sides
    bool onlyPrinted = false, backFirst = false;
    int frontWindows = 1, backWindows = 1;
    bool hasOneForm = true; // one window a side, and both alike
    bool readsPatches = false;
    int separation = 0;                          // DetectJobSep: 1 scans the separator
    std::vector<PageForm> frontForms, backForms; // of the windows

    bool operator==(const WantedPages&) const = default;
    std::vector<std::string> Of(const StorySheet& sheet) const; // "|" where the host learns of a new job
    bool HasForm(const PageForm& form, bool isBack, double scannedLength) const;
    std::string Describe() const; // its forms
};

class SheetAccount {
public:
    static constexpr unsigned AWhile = 3000; // for less, a host may be told of an empty feeder or of a stop again

    explicit SheetAccount(const platform::Scanner& scanner) : m_Scanner(scanner) {}

    // ---- The operator ----
    void PutIn(StorySheet sheet);
    void WishNewJob();               // with the sheet that comes next
    void Strike(bool isSwitchedOff); // else a jam, or an open cover
    void Stop();                     // a key that is pressed between two stacks is for none

    // ---- The scanner ----
    void BeginsScan() { m_Scanned = NextToLeave() + 1; }

    // ---- The host: those with an answer tell what is wrong, or nothing ----
    void Wants(const WantedPages& pages);
    void Asks(bool isAhead); // for paper, or for a page
    void FindsPaper() { m_bPromised = m_bHasBegun = true, m_bIsAsking = false; }
    std::string GetsPage(const std::string& page, const PageForm& form); // none: a separator's
    std::string GetsNoPaper();
    std::string GetsError(int code);
    void DropsPages(); // all that have been scanned

    size_t Sheets() const { return m_Sheets.size(); }
    std::string Missing(); // when all is over

private:
    struct Sheet : StorySheet {
        unsigned putIn; // milliseconds
        std::vector<std::string> toCome, mayCome = {}, given = {};
        bool isInOrder = true, wasSwitchedOff = false;
        std::vector<WantedPages> inForce = {}; // since its scan may have begun
        bool TakeDue(const std::string& page);
        bool TakePossible(const std::string& page);
        bool MayHaveForm(const PageForm& form, bool isBack) const;
    };
    void Rewrite(Sheet& sheet, const WantedPages& before, bool hasBegun) const; // as it is wanted now
    size_t NextToLeave() const { return m_Scanner.Ejected().size(); }
    size_t TakeFromSheet(const std::string& page); // Sheets(): it belongs to none
    void KeepDoubt(size_t taken, const std::string& page);
    std::string Leave(size_t sheets); // no page of these comes any more
    void EndStack() { m_bInStack = m_bMayEndEarly = m_bAhead = m_bPromised = m_bHasBegun = m_bIsAsking = false; }

    const platform::Scanner& m_Scanner;
    WantedPages m_Wanted;
    std::vector<WantedPages> m_InForceAhead; // since the scan ahead began: that keeps its settings
    std::vector<Sheet> m_Sheets;
    size_t m_Current = 0, m_Scanned = 0;
    int m_Untold = 0; // troubles
    bool m_bInStack = false, m_bHasBegun = false, m_bMayEndEarly = false, m_bAhead = false;
    bool m_bPromised = false;       // the host was told of a sheet
    bool m_bIsAsking = false;       // it waits for an answer, and the scan has its settings
    int m_nWishes = 0;              // for a new job, of which the host is not told yet
    size_t m_LastOfStop = 0;        // the last sheet that a stop may let through
    bool m_bGaveUp = false;         // since then
    size_t m_LastWish = size_t(-1); // by the sheet that came next
    unsigned m_Asked = 0;           // when: with scan ahead, for the first page of the stack
};
