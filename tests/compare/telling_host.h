// A host that tells all that it gets from a driver, a line each: "fact ImageWidth: 413"
#pragma once
#include "tests/driver/jobs/job.h"
#include "tests/driver/page_host.h"

class TellingHost : public InstalledScanner {
public:
    TellingHost(const Workplace& place, host::ModuleEntry driver);
    void Restart(); // another driver, with the same scanner
    void End();
    PageHost& Driver() { return *m_Driver; }

    void Do(const std::function<void(TellingHost&)>& step); // when the driver's threads have nothing to do
    void ListChoices();
    void Choose(const host::TagFacts& tag, int percent); // of the way through what it allows
    int AskForPaper();
    bool ReadPage(bool leavesEarly = false);
    void ReadStack();

private:
    void Start();

    const bool m_IsTwain;
    std::optional<PageHost> m_Driver;
};
