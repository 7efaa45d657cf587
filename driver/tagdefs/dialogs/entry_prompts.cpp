#include "driver/tagdefs/dialogs/entry_prompts.h"
#include "driver/sdk_driver.h"
#include "sdklib/localisation.h"
#include "sdklib/text_helpers.h"

std::string TidyEntryName(const std::string& typed) {
    char cut[LongestEntryName + 1];
    CopyStringTruncated(cut, typed.c_str(), sizeof cut); // in whole characters
    std::string name = cut;
    TrimLeftSpaces(name);
    TrimRightSpaces(name);
    return name;
}

static int ShowBox(Driver& driver, HWND owner, const std::string& text, const char* caption, UINT buttons) {
    const std::string title = caption ? Translate(&driver, caption) : "";
    return MessageBoxA(owner, text.c_str(), caption ? title.c_str() : nullptr, buttons | MB_ICONWARNING);
}
void Warn(Driver& driver, HWND owner, const std::string& text, const char* caption) {
    ShowBox(driver, owner, text, caption, MB_OK);
}
bool Confirm(Driver& driver, HWND owner, const std::string& question, const char* caption) {
    return ShowBox(driver, owner, question, caption, MB_YESNO) == IDYES;
}
bool ConfirmDeletion(Driver& driver, HWND owner, const std::string& name, const char* caption) {
    return Confirm(driver, owner, TranslateFormat(&driver, "Are you sure you want to delete '%s'?", name.c_str()),
                   caption);
}
int RefuseName(Driver& driver, const char* caption) {
    Warn(driver, GetActiveWindow(), Translate(&driver, "Invalid name."), caption);
    return PixError::Cancelled;
}

void PassFocusOn(Driver& driver, HWND button, UINT neighbour) {
    driver.UpdateControls(true);
    if (const HWND next = GetWindow(button, neighbour)) SetFocus(next);
}
