// What scan steps and the panel's own code do with the panel on the screen
#pragma once
#include "platform/makers/korpanel_values.h"
#include "platform/windows.h"
#include <string>

class SDK_DRIVERC;

void ConnectPanel(SDK_DRIVERC& driver);                // at the start: from here on the panel may call the driver
void ShowPhase(SDK_DRIVERC& driver, PanelPhase phase); // and which controls are free in it

// A scan works with a copy of the settings. This carries the operator's changes over: from the scan's thread to the
// host's values, from any other thread to the scan's.
void PutSettingToNextPage(SDK_DRIVERC& driver);

bool IsScannerOpen(const SDK_DRIVERC& driver);
bool TakesPanelChanges(const SDK_DRIVERC& driver); // some models take them only in the viewer
bool IsScanGivenUp(SDK_DRIVERC& driver);           // the driver ends, or nobody reads the scan's pages any more
int PanelPollProc(SDK_DRIVERC& driver);            // PanelStatus bits of the scanner's side

// The top of a window that makes way for the mouse; as it is when the mouse is not near it
int TopAwayFromCursor(const RECT& window, POINT cursor, int screenHeight);
