// Custom gamma: all curves in the dialog of the maker's library, or one table from a file
#include "driver/log/delete_trace.h"
#include "driver/log/driver_log.h"
#include "driver/panel/help.h"
#include "driver/sdk_driver.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "driver/tagdefs/dialogs/gamma_curve.h"
#include "KorClassLib/byte_helpers.h"
#include "KorClassLib/optional_library.h"
#include "platform/isis.h"
#include "platform/makers/kordlg.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/tag_scopes.h"
#include "sdklib/text_helpers.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

// ---- What the library calls ----

struct GammaDialogContext {
    Driver& driver;
    DialogId dialog;
};

int GammaDialogHookProc(HWND window, UINT message, WPARAM, LPARAM) {
    if (message == WM_INITDIALOG) isis::LocaliseWindow(window);
    return 0;
}

int GammaDialogGetTextProc(const char* english, char* buffer, int size, void* context) {
    if (!english) return 0;
    const std::string text = Translate(&static_cast<GammaDialogContext*>(context)->driver, english);
    if (!buffer) return static_cast<int>(text.size()) + 1;
    lstrcpynA(buffer, text.c_str(), size);
    return static_cast<int>(text.size());
}

int GammaDialogHelpProc(HWND window, void* context) {
    const auto& [driver, dialog] = *static_cast<GammaDialogContext*>(context);
    ShowHelp(driver, window, dialog);
    return 0;
}

// ---- The curves, as the library takes them ----

float AsFloat(const Rational& value) { return float(value.num) / float(value.den); }

COLORREF DisplayColour(const GammaChannel& channel) {
    constexpr COLORREF White = RGB(255, 255, 255);
    constexpr COLORREF OfCode[] = {White, White, RGB(255, 0, 0), RGB(0, 255, 0), RGB(0, 0, 255)};
    return OfCode[channel.code & ~GammaChannel::Back];
}

// Copies: no setting changes before the user has said OK.
class Curves {
public:
    explicit Curves(Driver& driver);
    Curves(const Curves&) = delete;
    ~Curves();
    GammaDialogInfo Describe(const GammaDialogCommon& common);
    void Apply(bool enable);

private:
    void Add(const GammaChannel& channel, std::string name);

    Driver& m_Driver;
    std::vector<const GammaChannel*> m_Channels;
    std::vector<std::string> m_Names;
    std::vector<const char*> m_NamePointers;
    std::vector<std::array<int, GammaLevels>> m_Tables;
    std::vector<int*> m_TablePointers;
    std::vector<float> m_Factors;
    std::vector<int> m_Modes;
    std::vector<COLORREF> m_Colours;
};

Curves::Curves(Driver& driver) : m_Driver(driver) {
    const IgnoreDisabled alsoWhileOff(driver);
    const Choice codes = driver.GammaColor.GetChoice();
    for (int entry = 0; entry < codes.GetCount(); ++entry)
        if (const GammaChannel* const channel = GammaChannel::Find(codes.GetLong(entry)))
            Add(*channel, driver.GammaColor.GetChoiceAscii(entry));
    for (const std::string& name : m_Names) m_NamePointers.push_back(name.c_str());
    for (auto& table : m_Tables) m_TablePointers.push_back(table.data());
}

void Curves::Add(const GammaChannel& channel, std::string name) {
    const bool isTable = (m_Driver.*channel.mode).Stored(0) == FromTable;
    std::vector<int> levels = (m_Driver.*channel.table).Stored(); // as read, they would follow the factor
    levels.resize(GammaLevels);
    std::ranges::transform(levels, m_Tables.emplace_back().begin(),
                           [](int level) { return std::clamp(level, 0, GammaLevels - 1); });
    m_Channels.push_back(&channel);
    m_Names.push_back(std::move(name));
    m_Factors.push_back(isTable ? 1 : AsFloat((m_Driver.*channel.factor).GetRational(0)));
    m_Modes.push_back(isTable ? kordlg::TableMode : kordlg::FactorMode);
    m_Colours.push_back(DisplayColour(channel));
}

Curves::~Curves() {
    for (const int* table : m_TablePointers) TraceDelete("Gamma", "info.lplpGamma[i]", table);
    TraceDelete("Gamma", "info.lplpGamma", m_TablePointers.data());
    TraceDelete("Gamma", "info.lplpCurveName", m_NamePointers.data());
    TraceDelete("Gamma", "info.lpfGammaParameter", m_Factors.data());
    TraceDelete("Gamma", "info.lpnGammaMode", m_Modes.data());
    TraceDelete("Gamma", "info.lpGammaColor", m_Colours.data());
    TraceDelete("Gamma", "pCurveName", m_Names.data());
}

GammaDialogInfo Curves::Describe(const GammaDialogCommon& common) {
    return {.cbSize = sizeof(GammaDialogInfo),
            .lpCommon = &common,
            .nCurveCount = static_cast<int>(m_Channels.size()),
            .lplpCurveName = m_NamePointers.data(),
            .nGammaLength = GammaLevels,
            .lplpGamma = m_TablePointers.data(),
            .nGammaMax = GammaLevels - 1,
            .lpfGammaParameter = m_Factors.data(),
            .fGammaParameterMax = AsFloat(GammaFactorC::Maximum),
            .fGammaParameterMin = AsFloat(GammaFactorC::Minimum),
            .bGammaEnable = m_Driver.Gamma != 0,
            .lpnGammaMode = m_Modes.data(),
            .lpGammaColor = m_Colours.data()};
}

void Curves::Apply(bool enable) {
    for (size_t i = 0; i < m_Channels.size(); ++i) {
        const IgnoreDisabled alsoWhileOff(m_Driver);
        const GammaChannel& channel = *m_Channels[i];
        for (int entry = 0; entry < GammaLevels; ++entry) (m_Driver.*channel.table).SetLong(entry, m_Tables[i][entry]);
        const float factor = std::fmin(std::fmax(m_Factors[i], 0.0F), AsFloat(GammaFactorC::Maximum));
        m_Driver.*channel.factor = Rational(std::lround(factor * 10), 10);
        m_Driver.*channel.mode = m_Modes[i] == kordlg::TableMode ? FromTable : FromFactor;
    }
    m_Driver.Gamma = enable;
}

int ShowGammaDialog(Driver& driver, HWND owner) {
    constexpr DWORD Options = 7;
    constexpr int NoDialogLibrary = -4594;
    const LocaleContextGuard locale(&driver);
    if (IsDriverLogOn()) SetSharedLibraryFailureCallback([](const char* text) { WriteDriverLog(text); });
    const OptionalLibrary library(kordlg::FileName);
    const auto show = library.Find(kordlg::ShowGammaDialogA);
    if (!show) return NoDialogLibrary;

    GammaDialogContext context{driver, DialogId::Gamma};
    const std::string title = Translate(&driver, "Gamma Settings");
    const GammaDialogCommon common{.cbSize = sizeof(GammaDialogCommon),
                                   .lpfnHook = GammaDialogHookProc,
                                   .lpfnGetText = GammaDialogGetTextProc,
                                   .lpfnHelp = GammaDialogHelpProc,
                                   .lpContext = &context,
                                   .dwOptions = Options,
                                   .dwLanguage = LOWORD(isis::GetLanguage()),
                                   .lpszTitle = title.c_str()};
    Curves curves(driver);
    GammaDialogInfo info = curves.Describe(common);

    const std::string font = Translate(&driver, "MS Sans Serif/8"); // a language may need another one
    const char* const slash = StrRChrMB(font.c_str(), '/');
    const std::string face = slash ? std::string(font.c_str(), slash) : "";
    switch (show(owner, &info, slash ? face.c_str() : nullptr, slash ? std::atoi(slash + 1) : 0)) {
    case ERROR_SUCCESS: curves.Apply(info.bGammaEnable != 0); return 0;
    case ERROR_CANCELLED: return PixError::Cancelled;
    case ERROR_INVALID_PARAMETER: return PixError::Parameter;
    default: return PixError::Software;
    }
}

} // namespace

int SDKGammaDlgFunc(Driver& driver, HWND window) {
    const int result = ShowGammaDialog(driver, window);
    if (result != 0 && result != PixError::Cancelled) ErrorMessageBox(driver, window, result);
    return result;
}

int LoadGammaTable(Driver& driver, const GammaChannel& channel, HWND owner) {
    LongTag& table = driver.*channel.table;
    int result = 0;
    table.SaveValue();
    try {
        result = driver.GammaFileDialog(table, &(driver.*channel.length), owner);
    } catch (...) {
        table.RestoreValue();
        throw;
    }
    table.FlushValue();
    return result;
}

int SDKOpenGammaFunc(Driver& driver, HWND owner) {
    const GammaChannel* const channel = driver.GammaColor.GetChannel();
    if (!channel) return PixError::Parameter;
    LoadGammaTable(driver, *channel, owner); // to cancel is no error here
    RefreshGammaCurves(driver);
    return 0;
}
