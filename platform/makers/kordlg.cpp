// The library of shared dialogs: it opens a window and leaves the editing to whoever plays the user.
#include "platform/makers/kordlg.h"
#include "platform/testing.h"

#include <utility>

namespace {

platform::GammaDialogUser::Script g_User; // dialogs live on the host's thread

int ShowGammaDialog(HWND owner, GammaDialogInfo* info, const char* fontFace, int fontSize) {
    if (!info || info->cbSize != sizeof *info || info->nCurveCount < 1) return ERROR_INVALID_PARAMETER;
    const GammaDialogCommon* const common = info->lpCommon;
    if (!common || common->cbSize != sizeof *common) return ERROR_INVALID_PARAMETER;

    const HWND window = platform::AddWindow(owner, 0, common->lpszTitle);
    if (common->lpfnHook) common->lpfnHook(window, WM_INITDIALOG, 0, 0);
    const int result = g_User ? g_User({window, *info, fontFace, fontSize}) : int(ERROR_CANCELLED);
    DestroyWindow(window);
    return result;
}

[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({.fileName = kordlg::FileName,
                               .folder = platform::SharedFiles,
                               .exports = {platform::Export(kordlg::ShowGammaDialogA, ShowGammaDialog)}});

} // namespace

platform::GammaDialogUser::GammaDialogUser(Script script) { g_User = std::move(script); }
platform::GammaDialogUser::~GammaDialogUser() { g_User = nullptr; }
