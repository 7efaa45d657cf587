#include "sdklib/controls/file_buttons.h"
#include "sdklib/driver_base.h"

namespace {
enum TableTag { DitherA = 1352, DitherB, GammaRed = 1384, GammaGreen, GammaBlue, GammaMono };

template <auto Read> int ReadIfPresent(SDKDriverBaseC* driver, TableTag id, HWND owner) {
    if (driver->FindTagNE(id)) (driver->*Read)(id, owner);
    return 0;
}
constexpr auto ReadGamma = ReadIfPresent<&SDKDriverBaseC::ReadGammaFile>;
constexpr auto ReadDither = ReadIfPresent<&SDKDriverBaseC::ReadDitherFile>;
} // namespace

int SDKGammaMonoReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadGamma(driver, GammaMono, owner); }
int SDKGammaRedReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadGamma(driver, GammaRed, owner); }
int SDKGammaGreenReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadGamma(driver, GammaGreen, owner); }
int SDKGammaBlueReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadGamma(driver, GammaBlue, owner); }
int SDKDitherAReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadDither(driver, DitherA, owner); }
int SDKDitherBReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadDither(driver, DitherB, owner); }
