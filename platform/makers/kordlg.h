// The maker's library of dialogs that several drivers share
#pragma once
#include "platform/makers/export_name.h"
#include "platform/windows.h"

#include <functional>

struct GammaDialogCommon {
    DWORD cbSize;
    int (*lpfnHook)(HWND window, UINT message, WPARAM w, LPARAM l);
    int (*lpfnGetText)(const char* english, char* buffer, int size, void* context);
    int (*lpfnHelp)(HWND window, void* context);
    void* lpContext;
    DWORD dwOptions, dwLanguage;
    const char* lpszTitle;
};
static_assert(sizeof(void*) != 4 || sizeof(GammaDialogCommon) == 32);

// Each array has an entry for each curve. After OK the tables, factors, modes and the switch hold the result.
struct GammaDialogInfo {
    DWORD cbSize;
    const GammaDialogCommon* lpCommon;
    int nCurveCount;
    const char* const* lplpCurveName;
    int nGammaLength;
    int* const* lplpGamma;
    int nGammaMax;
    float* lpfGammaParameter;
    float fGammaParameterMax, fGammaParameterMin;
    BOOL bGammaEnable;
    int* lpnGammaMode;
    const COLORREF* lpGammaColor;
};
static_assert(sizeof(void*) != 4 || sizeof(GammaDialogInfo) == 52);

namespace kordlg {

inline constexpr char FileName[] = "kordlg.dll";
constexpr int FactorMode = 0, TableMode = 1;

// Modal. 0: OK; else ERROR_CANCELLED or another code of the system
inline constexpr ExportName<int(HWND owner, GammaDialogInfo* info, const char* fontFace, int fontSize)>
    ShowGammaDialogA{"ShowGammaDialogA"};

} // namespace kordlg

namespace platform {

// For tests: while it lives, its script edits the record and gives the answer. Without one the dialog is cancelled.
class GammaDialogUser {
public:
    struct Dialog {
        HWND window;
        GammaDialogInfo& info;
        const char* fontFace;
        int fontSize;
    };
    using Script = std::function<int(const Dialog&)>;

    explicit GammaDialogUser(Script script);
    GammaDialogUser(const GammaDialogUser&) = delete;
    ~GammaDialogUser();
};

} // namespace platform
