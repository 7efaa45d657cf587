// Each source's own part of platform::Reset.
#pragma once
namespace platform {

void ResetClock();
void ResetDialogs();
void ResetDrawing();
void ResetErrorTexts();
void ResetHelper();
void ResetHostDescription();
void ResetModules();
void ResetPanel();
void ResetRuntimes();
void ResetStillImage(); // by ResetScanners
void ResetSystem();
void ResetText();
void ResetTimers();
void ResetWindows();

} // namespace platform
