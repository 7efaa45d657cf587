// The curve of the gamma channel that is shown, in a dialog that has a place for it; the user draws on it
#pragma once
#include "platform/windows.h"

class SDK_DRIVERC;

constexpr int GammaCurveControl = 1122;      // marks that place
constexpr int GammaLevels = 256;             // of a curve, in and out
constexpr int FromTable = 0, FromFactor = 1; // modes of a channel

void RefreshGammaCurves(SDK_DRIVERC& driver); // in every open dialog

// Sees each message of a dialog first. True: it was the curve's alone.
bool HandleCurveMessage(SDK_DRIVERC& driver, HWND dialog, UINT message, WPARAM w, LPARAM l);
