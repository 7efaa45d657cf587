#include "tests/driver/rescan/scan_story.h"
#include "platform/makers/korpanel_operator.h"
#include "sdklib/tags/tag_scopes.h"
#include "tests/drawn_sheets.h"
#include "tests/rest.h"

namespace panel = platform::panel;

constexpr double PaperWidth = 105, PaperLength = 148; // millimetres

static ScanStory* g_Story; // for its YieldProc

static void PrepareMachine(const std::string& model) {
    platform::RemoveScanner({});
    platform::AddScanner({}, model);
    ChooseScanner(model, "SCSI 3");
    platform::InstallLibrary(korpanel::FileName);
}

ScanStory::ScanStory(const std::string& model) : host("", [&] { PrepareMachine(model); }), m_Account(host.scanner) {
    g_Story = this;
    host.Inside().m_lScanAheadWindows = 2; // then a scan ahead waits for the host
    host.scanner.BeforeCommand([this](const std::string& command) {
        if (command == "SCAN") m_Account.BeginsScan();
        Reach(command);
    });
    panel::WhileWaiting([this](int poll) { AnswerWait(poll); });
    host.Set("YieldProc", reinterpret_cast<intptr_t>(+[] {
                 if (std::exchange(g_Story->m_bMayYield, false))
                     g_Story->AwaitScanner(), g_Story->ReachWithin("YieldProc");
                 return 0;
             }));
    FollowSettings();
}

ScanStory::~ScanStory() {
    host.scanner.BeforeCommand({});
    host.Set("YieldProc", 0);
}

std::string ScanStory::FaultOf(const std::string& model, const std::vector<Step>& steps) {
    ScanStory story(model);
    for (const Step& step : steps) {
        step.take(story);
        if (!story.m_Fault.empty()) break;
    }
    if (story.m_Fault.empty()) story.ReadRest();
    return story.m_Fault.empty() ? "" : story.m_Fault + " behind " + story.m_Got;
}

// ---- Moments ----

void ScanStory::At(const Moment& moment, Act act) {
    const std::lock_guard lock(m_Lock);
    m_LaterActs.push_back({moment, std::move(act)});
}

void ScanStory::Reach(const std::string& moment) {
    Act act;
    {
        const std::lock_guard lock(m_Lock);
        auto due = m_LaterActs.end(); // one at a time
        for (auto each = m_LaterActs.begin(); each != m_LaterActs.end(); ++each)
            if (each->moment.name == moment && --each->moment.time <= 0 && due == m_LaterActs.end()) due = each;
        if (due == m_LaterActs.end()) return;
        act = std::move(due->act);
        m_LaterActs.erase(due);
    }
    act(*this);
}

// A question that comes in between may end the stack: the host still waits for its page.
void ScanStory::ReachWithin(const std::string& message) {
    Reach(message);
    m_Account.Asks(host.Get("ScanAhead") == 1);
}

// So that whatever comes next meets the same state each time
void ScanStory::AwaitScanner() {
    const HANDLE thread = host.Inside().m_hScanThread;
    if (thread && WaitForSingleObject(thread, 0) != WAIT_OBJECT_0) AwaitRest();
}

// ---- The operator ----

// It bears its number further down.
constexpr double BelowPatch = 20;
static const platform::Sheet& SeparatorSheet(StorySheet::Patch patch, int number) {
    static std::map<std::pair<int, int>, platform::Sheet> drawn;
    platform::Sheet& sheet = drawn[{patch, number}];
    if (!sheet.pictures[0])
        sheet = SheetOf("", DrawnSide()
                                .Patch(patch == StorySheet::BeginsJob ? "WnnW" : "nWnW")
                                .Black(15 + BelowPatch, 20 + BelowPatch, 5 * number, 10));
    return sheet;
}

void ScanStory::PutSheetIn(StorySheet::Patch patch) {
    const int number = int(m_Account.Sheets()) + 1;
    if (number > MostSheets) return;
    const int front = number % 4 == 3 && !patch ? 0 : number, back = number % 3 == 2 ? 0 : MostSheets + number;
    platform::Sheet sheet = MarkedSheet(front, back);
    if (patch) sheet.pictures[0] = SeparatorSheet(patch, number).pictures[0];
    host.scanner.AddSheet(sheet);
    const StorySheet names{std::to_string(front) + 'f', std::to_string(back) + 'b', patch};
    m_Sides[names.front] = sheet.pictures[0];
    m_Sides[names.back] = sheet.pictures[1];
    m_Account.PutIn(names);
}

void ScanStory::PressStop() {
    m_Account.Stop();
    host.scanner.PressKeys({.stop = true});
}

void ScanStory::PressAtPanel(int keys) {
    if (keys & PanelStop)
        m_Account.Stop();
    else if (keys & PanelSeparation && host.Inside().TagBatchPartition == 2)
        m_Account.WishNewJob();
    panel::Press(keys);
}

void ScanStory::Strike(const platform::Fault& trouble) {
    m_Account.Strike(trouble.sense == platform::UnitAttention);
    host.scanner.SetFault(trouble);
}

// Whoever has nothing more to do stops the wait.
void ScanStory::AnswerWait(int poll) {
    constexpr int Pace = 3;
    if (poll % Pace != Pace - 1) return;
    if (m_AtWaits.empty()) return PressAtPanel(PanelStop);
    const Act act = std::move(m_AtWaits.front());
    m_AtWaits.pop_front();
    act(*this);
}

// ---- The host ----

// As the settings tell it of a window. With automatic size, it is that of the paper.
static PageForm FormOfWindow(Driver& driver, int window) {
    const Selected selected(driver.Window, window);
    const int dpi = driver.XResolution.Dpi();
    const auto millimetres = [&](int pixels) { return pixels * MillimetresPerInch / dpi; };
    const bool isMeasured = driver.TagAutoSize != 0;
    return {.dpi = dpi,
            .bits = driver.BitsPerSample * driver.SamplesPerPixel,
            .isJpeg = driver.Compression == Jpeg,
            .width = isMeasured ? PaperWidth : millimetres(driver.ImageWidth),
            .length = isMeasured ? PaperLength : millimetres(driver.ImageLength)};
}

void ScanStory::FollowSettings() {
    WantedPages wanted{.type = host.Get("ScanType"),
                       .onlyPrinted = host.Get("TagBlankSkip") != 0,
                       .backFirst = host.Get("ReverseScanType") != 0,
                       .frontWindows = host.Get("WindowCountFront"),
                       .backWindows = host.Get("WindowCountBack"),
                       .hasOneForm = host.Inside().IsFrontBackSameSetting(),
                       .readsPatches = host.Get("PatchcodeEnable") != 0,
                       .separation = host.Get("DetectJobSep")};
    for (int i = 1; i <= wanted.frontWindows; ++i) wanted.frontForms.push_back(FormOfWindow(host.Inside(), i));
    for (int i = 1; i <= wanted.backWindows; ++i) wanted.backForms.push_back(FormOfWindow(host.Inside(), -i));
    m_Account.Wants(wanted);
}

// What a host sets is passed on to its next module too, and is no fact of the page.
void ScanStory::Change(const std::function<void()>& change) {
    const std::vector<host::Told> facts = host.page.told;
    change();
    host.page.told = facts;
    FollowSettings();
}

void ScanStory::Set(const std::string& settings) {
    Change([&] { host.SetNumbers(settings); });
}

void ScanStory::Ask() {
    m_Account.Asks(host.Get("ScanAhead") == 1);
    m_bMayYield = true;
}

bool ScanStory::TakeAnswer(int answer) {
    if (answer >= 0 && answer != PageHost::NoPaper) return true;
    if (answer == PixError::BatchSeparation) return true;
    Tell(std::to_string(answer));
    const bool isEmpty = answer == PageHost::NoPaper || answer == PixError::NoPage;
    Check(isEmpty ? m_Account.GetsNoPaper() : m_Account.GetsError(answer));
    Wait();
    return false;
}

bool ScanStory::AskForPaper() {
    Ask();
    const int answer = host.AskForPaper();
    AwaitScanner();
    if (!TakeAnswer(answer)) return false;
    m_Account.FindsPaper();
    return true;
}

void ScanStory::AskWithin() {
    Ask();
    const int answer = host.AskForPaper();
    AwaitScanner();
    const bool isPageOpen = answer == PixError::Software;
    if (!isPageOpen) TakeAnswer(answer);
}

void ScanStory::AskAlone() {
    if (AskForPaper()) host.Send(Message::EndStack);
}

int ScanStory::OpenPage() {
    Ask();
    host.page = {};
    host::ModuleRecord level{};
    for (const auto& [name, message] : {std::pair("NewStack", Message::NewStack),
                                        {"NewPage", Message::NewPage},
                                        {"NewZone", Message::NewZone},
                                        {"ForwardTags", Message::ForwardTags}}) {
        const int answer = host.Send(message, 0, message == Message::ForwardTags ? nullptr : &level);
        AwaitScanner();
        if (answer < 0) return answer;
        ReachWithin(name);
    }
    return 0;
}

PageForm ScanStory::FormOfPage() {
    return {.dpi = host.page.Tag("XResolution"),
            .bits = host.page.Tag("BitsPerSample") * host.page.Tag("SamplesPerPixel"),
            .isJpeg = host.page.Tag("Compression") == Jpeg,
            .width = Millimetres(host.page, "ImageWidth"),
            .length = Millimetres(host.page, "ImageLength")};
}

// Wherever the paper is all white or all black, the page must be so too.
static bool Shows(const platform::Bitmap& page, const PageForm& form, const platform::Bitmap& side, double left) {
    constexpr double Step = 3, Around = 1.5;
    const auto isDarkOnPaper = [&](double x, double y) {
        return IsDark(side, int(x * side.width / PaperWidth), int(y * side.height / PaperLength));
    };
    const double scale = form.dpi / MillimetresPerInch;
    for (double y = Step; y < std::min(PaperLength, form.length) - Step; y += Step)
        for (double x = std::max(-left, 0.0) + Step; x < std::min(PaperWidth, form.width - left) - Step; x += Step) {
            const bool isDark = isDarkOnPaper(x, y);
            if (IsDark(page, int((x + left) * scale), int(y * scale)) == isDark) continue;
            if (isDarkOnPaper(x - Around, y - Around) == isDark && isDarkOnPaper(x + Around, y - Around) == isDark &&
                isDarkOnPaper(x - Around, y + Around) == isDark && isDarkOnPaper(x + Around, y + Around) == isDark)
                return false;
        }
    return true;
}

std::string ScanStory::NameOfPage() {
    const platform::Bitmap picture = PictureOf(host.page);
    const PageForm form = FormOfPage();
    const char side = "fb"[host.page.Tag("LastPageSide")];
    const double inMiddle = (form.width - PaperWidth) / 2; // where the feeder leads it; deskew moves it to the left
    const auto isOnPage = [&](const auto& known) {
        return known.first.back() == side &&
               (Shows(picture, form, *known.second, inMiddle) || Shows(picture, form, *known.second, 0));
    };
    const auto found = std::ranges::find_if(m_Sides, isOnPage);
    return (found == m_Sides.end() ? std::string("spoilt ") + side : found->first) +
           (host.Get("JobSepDetected") ? "|" : "");
}

void ScanStory::ClosePage() {
    for (const Message message : {Message::EndZone, Message::EndPage, Message::EndStack}) {
        AwaitScanner();
        host.Send(message);
    }
    AwaitScanner();
}

bool ScanStory::ReadPage() {
    int result = OpenPage();
    while (result >= 0) {
        AwaitScanner();
        result = host::Driver::ErrorCode(host::ReadBlock(host, host.page.data));
        if (result == 0) continue;
        if (result == host::EndOfZone) result = 0;
        break;
    }
    ClosePage();
    if (!TakeAnswer(result)) return false;
    const std::string page = result == PixError::BatchSeparation ? "|" : NameOfPage();
    Tell(page);
    Check(m_Account.GetsPage(page, page == "|" ? PageForm() : FormOfPage()));
    if (page.back() == '|') Reach("separator");
    return true;
}

void ScanStory::ReadStack() {
    for (int pages = 0; pages <= 4 * MostSheets && AskForPaper(); ++pages)
        if (!ReadPage()) return;
}

void ScanStory::ReadRest() {
    {
        const std::lock_guard lock(m_Lock);
        m_LaterActs.clear();
    }
    m_AtWaits.clear();
    Wait();
    for (int stacks = 0; stacks < 4 && m_Fault.empty(); ++stacks) ReadStack();
    Check(m_Account.Missing());
}

void ScanStory::LeavePage() {
    int result = OpenPage();
    std::uint8_t lines[100];
    if (result >= 0) result = host.Send(Message::Data, sizeof lines, lines);
    ClosePage();
    if (result == PixError::BatchSeparation) return Check(m_Account.GetsPage("|", {}));
    if (TakeAnswer(result)) m_Account.DropsPages();
}

void ScanStory::DropPages() {
    host.Send(Message::ScanAheadClear);
    m_Account.DropsPages();
}
