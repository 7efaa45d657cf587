// What scan steps and the panel's own code do with the panel on the screen
#pragma once
#include "platform/makers/korpanel_values.h"

class SDK_DRIVERC;

void ShowPhase(SDK_DRIVERC& driver, PanelPhase phase); // and which controls are free in it
