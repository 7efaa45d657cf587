// The moments in the life of a sheet that change what is known of it. FeedPage loads it, ScanSheet scans it.
#pragma once

class SDK_DRIVERC;

enum class SideEnd { Delivered, Blank };
void SideIsDone(SDK_DRIVERC& driver, bool front, SideEnd end); // behind the last side the sheet is done too
bool IsBetweenSides(SDK_DRIVERC& driver);                      // one is done, the other still to come
// The host takes one side with each scan: between two of them the scanner may hold the rest of a sheet, or all of a
// patch sheet behind its separator.
bool IsSideWaiting(SDK_DRIVERC& driver);
bool IsSentForGood(SDK_DRIVERC& driver);  // scanned, and the scanner keeps nothing of it
void PagesAreLost(SDK_DRIVERC& driver);   // the command that meets a jam: the step that it belongs to ends the scan
void SheetIsGone(SDK_DRIVERC& driver);    // ejected, jammed or given up, with all that was read of it
void BeginSheetAnew(SDK_DRIVERC& driver); // the settings have changed
