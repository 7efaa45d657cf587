// Exported for buttons that load a gamma table or a dither pattern from a file which the user picks.
// Each answers 0, also when he cancels; a file that cannot be read throws.
#pragma once
#include "platform/windows.h"

class SDKDriverBaseC;

// The settings that take one
namespace TableTag {
enum : int { DitherA = 1352, DitherB, GammaRed = 1384, GammaGreen, GammaBlue, GammaMono };
}

int SDKGammaMonoReadFunc(SDKDriverBaseC* driver, HWND owner);
int SDKGammaRedReadFunc(SDKDriverBaseC* driver, HWND owner);
int SDKGammaGreenReadFunc(SDKDriverBaseC* driver, HWND owner);
int SDKGammaBlueReadFunc(SDKDriverBaseC* driver, HWND owner);
int SDKDitherAReadFunc(SDKDriverBaseC* driver, HWND owner);
int SDKDitherBReadFunc(SDKDriverBaseC* driver, HWND owner);
