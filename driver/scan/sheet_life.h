// The moments in the life of a sheet that change what is known of it. It is loaded by FeedPage and scanned by
// PageProcessingSet.
#pragma once

class SDK_DRIVERC;

enum class SideEnd { Delivered, Blank };
void SideIsDone(SDK_DRIVERC& driver, bool front, SideEnd end); // behind the last side the sheet is done too
void SheetIsGone(SDK_DRIVERC& driver);    // ejected, jammed or given up, with all that was read of it
void BeginSheetAnew(SDK_DRIVERC& driver); // the settings have changed
