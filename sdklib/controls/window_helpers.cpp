#include "sdklib/controls/window_helpers.h"
#include "KorClassLib/paint_static.h"
#include "platform/module_exports.h"
#include "sdklib/localisation.h"
#include "sdklib/setscan_ini.h"
#include <array>
#include <cstdlib>

std::string WindowText(HWND window) {
    std::string text(GetWindowTextLengthA(window), '\0');
    text.resize(GetWindowTextA(window, text.data(), static_cast<int>(text.size()) + 1));
    return text;
}

bool HasDialogTemplate(const std::string& name) {
    constexpr WORD AmericanEnglish = 1033;
    return FindResourceExA(platform::DriverModule(), RT_DIALOG, name.c_str(), AmericanEnglish) != nullptr;
}

std::string WithoutContext(const std::string& text) { return text.substr(0, text.find('~')); }
std::string TranslateLabel(SDKDriverBaseC& driver, const std::string& english) {
    return english.empty() ? english : WithoutContext(Translate(&driver, english));
}

bool IsWindowOptionOn(const char* key) { return IsSetscanOptionOn(key, true); }

// The system lets only the thread that has the user's input bring a window to the front.
void SetForegroundDialog(HWND window) {
    if (!IsWindowOptionOn("SetForeground")) return;
    const DWORD own = GetCurrentThreadId(), front = GetWindowThreadProcessId(GetForegroundWindow(), nullptr);
    const bool attached = AttachThreadInput(own, front, TRUE);
    SetForegroundWindow(window);
    if (attached) AttachThreadInput(own, front, FALSE);
}

// ---- Arrows ----

namespace {
// A black triangle on a clear ground
HICON DrawArrow(int arrow) {
    constexpr int Side = 16, Middle = Side / 2, Length = 5;
    std::array<BYTE, Side * Side / 8> clear{}, colour{};
    for (int y = 0; y < Side; ++y) {
        for (int x = 0; x < Side; ++x) {
            const bool sideways = arrow == ArrowLeft || arrow == ArrowRight;
            const int along = (sideways ? x : y) - Middle, across = (sideways ? y : x) - Middle;
            const int fromTip = Length / 2 + (arrow == ArrowLeft || arrow == ArrowUp ? along : -along);
            if (fromTip >= Length || std::abs(across) > fromTip) clear[(y * Side + x) / 8] |= 0x80 >> x % 8;
        }
    }
    return CreateIcon(platform::DriverModule(), Side, Side, 1, 1, clear.data(), colour.data());
}

class CArrowStatic : public CIconStatic {
public:
    explicit CArrowStatic(HICON icon) : CIconStatic(icon), m_hArrow(icon) {}
    ~CArrowStatic() override { DestroyIcon(m_hArrow); }

private:
    const HICON m_hArrow;
};
} // namespace

void CreateArrowIcon(HWND dialog, int control, int arrow) {
    if (!IsWindowOptionOn("SetIcon")) return;
    CPaintStatic::Create(std::make_unique<CArrowStatic>(DrawArrow(arrow)), dialog, control);
}
