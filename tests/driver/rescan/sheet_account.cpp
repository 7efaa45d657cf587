#include "tests/driver/rescan/sheet_account.h"
#include <algorithm>
#include <cmath>
#include <utility>

using Pages = std::vector<std::string>;

bool PageForm::IsLike(const PageForm& other) const {
    constexpr double Tolerance = 1.5;
    return std::abs(width - other.width) < Tolerance && std::abs(length - other.length) < Tolerance &&
           PageForm{dpi, bits, isJpeg} == PageForm{other.dpi, other.bits, other.isJpeg};
}
std::string PageForm::Describe() const {
    return std::to_string(std::lround(width)) + " x " + std::to_string(std::lround(length)) + " mm, " +
           std::to_string(dpi) + " dpi, " + std::to_string(bits) + " bit" + (isJpeg ? " JPEG" : "");
}

std::string WantedPages::Describe() const {
    std::string text;
    for (const std::vector<PageForm>* forms : {&frontForms, &backForms})
        for (const PageForm& form : *forms) text += (text.empty() ? "" : " or ") + form.Describe();
    return text;
}

// The side that comes first has the front's windows, and where blank pages are skipped the other one too.
bool WantedPages::HasForm(const PageForm& form, bool isBack, double scannedLength) const {
    constexpr int Duplex = 4;
    const auto isAmong = [&](const std::vector<PageForm>& forms) {
        return std::ranges::any_of(forms, [&](PageForm each) {
            const bool isWhole = each.IsLike(form);
            each.length = std::min(each.length, scannedLength);
            return isWhole || each.IsLike(form);
        });
    };
    const bool isSecond = isBack != backFirst;
    return (isSecond && isAmong(backForms)) || ((!isSecond || type != Duplex) && isAmong(frontForms));
}

// In several forms a driver neither skips nor looks for patch codes.
Pages WantedPages::Of(const StorySheet& sheet) const {
    constexpr int Duplex = 4, ScanSeparator = 1;
    const bool skips = onlyPrinted && type != Duplex && hasOneForm;
    const bool separates =
        readsPatches && separation != 0 && hasOneForm && !backFirst && sheet.patch != StorySheet::None;
    const bool isKept = separation == ScanSeparator, endsJob = separates && sheet.patch == StorySheet::OnlySeparates;
    if (endsJob && !isKept) return {"|"};

    const std::string &first = backFirst ? sheet.back : sheet.front, &second = backFirst ? sheet.front : sheet.back;
    Pages pages(size_t(frontWindows), first); // the side that comes first has the front's windows
    if (type == Duplex || skips) pages.insert(pages.end(), size_t(backWindows), second);
    if (endsJob) pages.back() += '|';
    if (skips) std::erase_if(pages, [](const std::string& page) { return page == "0f" || page == "0b"; });
    if (separates && !endsJob) pages.insert(pages.begin(), "|");
    return pages;
}

// ---- Sheets ----

static bool Erase(Pages& pages, const std::string& page) {
    const auto found = std::ranges::find(pages, page);
    if (found == pages.end()) return false;
    pages.erase(found);
    return true;
}

bool SheetAccount::Sheet::TakeDue(const std::string& page) {
    if (toCome.empty() || (toCome.front() != page && isInOrder) || !Erase(toCome, page)) return false;
    given.push_back(page);
    return true;
}
bool SheetAccount::Sheet::TakePossible(const std::string& page) {
    if (!Erase(mayCome, page)) return false;
    given.push_back(page);
    return true;
}

// A sheet that the scanner keeps has no more than was scanned of it, whatever is set by now.
bool SheetAccount::Sheet::MayHaveForm(const PageForm& form, bool isBack) const {
    return std::ranges::any_of(inForce, [&](const WantedPages& wanted) {
        return std::ranges::any_of(inForce, [&](const WantedPages& scanned) {
            return wanted.HasForm(form, isBack, scanned.frontForms.front().length);
        });
    });
}

std::string SheetAccount::Leave(size_t sheets) {
    for (; m_Current < sheets; ++m_Current)
        if (!m_Sheets[m_Current].toCome.empty())
            return "sheet " + std::to_string(m_Current + 1) + " is lost (" + m_Sheets[m_Current].toCome.front() + ")";
    return "";
}

// ---- The operator ----

void SheetAccount::PutIn(StorySheet sheet) {
    sheet.beginsJob = m_nWishes > 0;
    if (!m_bAhead) m_InForceAhead = {m_Wanted};
    m_Sheets.push_back({sheet, GetTickCount(), m_InForceAhead.front().Of(sheet)});
    m_Sheets.back().inForce = m_InForceAhead;
    if (m_bAhead) Rewrite(m_Sheets.back(), m_InForceAhead.front(), true);
}

void SheetAccount::WishNewJob() {
    const bool isSameJob = m_LastWish == NextToLeave() && !m_bGaveUp;
    if (m_Wanted.separation == 0 || isSameJob) return;
    m_LastWish = NextToLeave();
    m_nWishes = m_Wanted.frontWindows; // each is told for itself
    m_bGaveUp = false;
    if (NextToLeave() < m_Sheets.size()) m_Sheets[NextToLeave()].beginsJob = true;
}

void SheetAccount::Stop() {
    constexpr size_t LettingThrough = 2; // sheets behind the one that was in the scanner
    m_bMayEndEarly = m_bInStack;
    m_LastOfStop = m_bHasBegun ? NextToLeave() + LettingThrough : size_t(-1); // else it may be for the stack before
    m_bGaveUp = true;
}

void SheetAccount::Strike(bool isSwitchedOff) {
    ++m_Untold;
    if (isSwitchedOff && NextToLeave() < m_Sheets.size()) m_Sheets[NextToLeave()].wasSwitchedOff = true;
}

// ---- The host ----

void SheetAccount::Wants(const WantedPages& pages) {
    const WantedPages before = std::exchange(m_Wanted, pages);
    if (pages == before) return;
    const size_t begun = m_bAhead ? m_Sheets.size() : std::max(m_Scanned, NextToLeave() + m_bIsAsking);
    for (size_t i = m_Current; i < m_Sheets.size(); ++i) {
        Rewrite(m_Sheets[i], before, i < begun);
        if (i >= begun) m_Sheets[i].inForce.clear();
        m_Sheets[i].inForce.push_back(m_Wanted);
    }
    m_InForceAhead.push_back(m_Wanted);
}

// What the scanner has begun with may come in the old form or in the new one, or with a side that neither has.
void SheetAccount::Rewrite(Sheet& sheet, const WantedPages& before, bool hasBegun) const {
    const bool mayShowBlanks = before.onlyPrinted && !m_Wanted.onlyPrinted; // a white back that waits in the scanner
    Pages wanted = m_Wanted.Of(sheet);
    for (const std::string& page : sheet.given) Erase(wanted, page);
    if (wanted == sheet.toCome && !mayShowBlanks) return;
    if (!hasBegun) return void(sheet.toCome = std::move(wanted));
    std::erase_if(sheet.toCome, [&](const std::string& page) { return !Erase(wanted, page); });
    sheet.mayCome = {sheet.front, sheet.front, sheet.back, sheet.back};
    if (sheet.patch) sheet.mayCome.insert(sheet.mayCome.end(), {"|", sheet.front + '|', sheet.back + '|'});
    for (const std::string& page : sheet.given) Erase(sheet.mayCome, page);
    for (const std::string& page : sheet.toCome) Erase(sheet.mayCome, page);
    sheet.isInOrder = false;
}

void SheetAccount::Asks(bool isAhead) {
    if (!m_bAhead) m_InForceAhead = {m_Wanted};
    m_bAhead |= isAhead;
    m_bIsAsking = true;
    if (!m_bInStack || !m_bAhead) m_Asked = GetTickCount();
    m_bInStack = true;
}

// It may have been the page of a sheet before, and the one that looks like it is still to come.
void SheetAccount::KeepDoubt(size_t taken, const std::string& page) {
    for (size_t i = m_Current; i < taken; ++i)
        if (Erase(m_Sheets[i].mayCome, page)) return m_Sheets[taken].mayCome.push_back(page);
}

// Pages look alike: it is one of a later sheet only if it cannot belong to those before, whose pages would be lost.
size_t SheetAccount::TakeFromSheet(const std::string& page) {
    size_t next = m_Current;
    while (next < m_Sheets.size() && m_Sheets[next].toCome.empty()) ++next;
    for (const size_t end : {std::min(next + 1, m_Sheets.size()), m_Sheets.size()})
        for (const auto take : {&Sheet::TakeDue, &Sheet::TakePossible})
            for (size_t i = m_Current; i < end; ++i)
                if ((m_Sheets[i].*take)(page)) return KeepDoubt(i, page), i;
    return m_Sheets.size();
}

std::string SheetAccount::GetsPage(const std::string& page, const PageForm& form) {
    m_bPromised = m_bIsAsking = false;
    m_bHasBegun = true;
    if (page == "|" && m_nWishes > 0) return --m_nWishes, ""; // maybe before its first sheet is in
    const size_t i = TakeFromSheet(page);
    if (i == m_Sheets.size()) return page + " is none of those that are to come";
    if (m_Sheets[i].beginsJob && std::exchange(m_nWishes, 0) > 0 && !m_bGaveUp) return "nobody tells of the new job";
    if (m_bMayEndEarly && i > m_LastOfStop) return "the stop does nothing";
    if (page != "|" && !m_Sheets[i].MayHaveForm(form, page.find('b') != page.npos))
        return page + " comes in another form than " + m_Sheets[i].inForce.back().Describe() + ": " + form.Describe();
    return Leave(i);
}

std::string SheetAccount::GetsNoPaper() {
    const bool mayEnd = m_bMayEndEarly, wasPromised = m_bPromised;
    EndStack();
    const auto isNew = [this](const Sheet& sheet) { return int(m_Asked - sheet.putIn) < int(AWhile); };
    if (wasPromised) return "there was paper, and no page comes";
    return mayEnd ? "" : Leave(size_t(std::ranges::find_if(m_Sheets, isNew) - m_Sheets.begin()));
}

std::string SheetAccount::GetsError(int code) {
    EndStack();
    if (m_Untold == 0) return "error " + std::to_string(code) + " without a cause";
    --m_Untold;
    const std::vector<platform::EjectedSheet> out = m_Scanner.Ejected();
    for (size_t i = m_Current; i < m_Sheets.size(); ++i) {
        const bool hasJammed = i < out.size() && out[i].end == platform::SheetEnd::Jammed;
        if (m_Sheets[i].toCome.empty() || !(hasJammed || m_Sheets[i].wasSwitchedOff)) continue;
        if (!hasJammed) // it may still have been in the feeder
            m_Sheets[i].mayCome.insert(m_Sheets[i].mayCome.end(), m_Sheets[i].toCome.begin(), m_Sheets[i].toCome.end());
        m_Sheets[i].toCome.clear();
        break;
    }
    return "";
}

void SheetAccount::DropsPages() {
    EndStack();
    m_bGaveUp = true; // what was wished with them may be gone too
    const size_t out = std::min(NextToLeave(), m_Sheets.size());
    for (size_t i = m_Current; i < out; ++i) m_Sheets[i].toCome.clear(), m_Sheets[i].mayCome.clear();
}

std::string SheetAccount::Missing() { return Leave(m_Sheets.size()); }
