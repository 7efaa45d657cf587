// A host and an operator who do one thing after the other, and what is wrong with that which comes of it
#pragma once
#include "tests/driver/rescan/marked_sheets.h"
#include "tests/driver/rescan/sheet_account.h"
#include <mutex>

class ScanStory {
public:
    using Act = std::function<void(ScanStory&)>;
    struct Step {
        std::string name;
        Act take;
    };
    static std::string FaultOf(const std::string& model, const std::vector<Step>& steps); // the first; empty: none

    explicit ScanStory(const std::string& model);
    ~ScanStory();

    // Later, at the n-th command of that name which the scanner gets, or behind that message of the host
    struct Moment {
        std::string name;
        int time = 1;
    };
    void At(const Moment& moment, Act act);
    void Wait() { platform::Advance(SheetAccount::AWhile); }

    // ---- The operator ----
    void PutSheetIn(StorySheet::Patch patch = StorySheet::None);
    void PressStop();
    void PressAtPanel(int keys);
    void Strike(const platform::Fault& trouble);                      // at the next command of that name
    void AtNextWait(Act act) { m_AtWaits.push_back(std::move(act)); } // of the driver, for him

    // ---- The host ----
    void Set(const std::string& settings);
    void Change(const std::function<void()>& change); // of settings
    bool AskForPaper();                               // false: nothing comes now; likewise below
    bool ReadPage();
    void ReadStack();
    void LeavePage(); // behind its first lines
    void DropPages();
    void AskWithin(); // other work: it only wants to know
    void AskAlone();  // and ends the stack

    MarkedScans host;

private:
    static constexpr int MostSheets = 8;
    struct LaterAct {
        Moment moment;
        Act act;
    };
    void Check(const std::string& fault) {
        if (m_Fault.empty()) m_Fault = fault;
    }
    void Tell(const std::string& answer) { m_Got += (m_Got.empty() ? "" : ", ") + answer; }
    void AwaitScanner();
    void Reach(const std::string& moment);
    void ReachWithin(const std::string& message);
    void AnswerWait(int poll);
    void FollowSettings();
    void ReadRest();
    void Ask();
    int OpenPage();
    void ClosePage();
    bool TakeAnswer(int answer);
    std::string NameOfPage();
    PageForm FormOfPage();

    std::map<std::string, std::shared_ptr<const platform::Bitmap>> m_Sides; // that lay in the feeder, by name
    SheetAccount m_Account;
    std::mutex m_Lock;
    std::vector<LaterAct> m_LaterActs;
    std::deque<Act> m_AtWaits;
    std::string m_Got, m_Fault;
    bool m_bMayYield = false; // once a message: how often it is called depends on the time
};
