#include "sdklib/controls/file_buttons.h"
#include "sdklib/driver_base.h"

namespace {
template <auto Read> int ReadIfPresent(SDKDriverBaseC* driver, int id, HWND owner) {
    if (driver->FindTagNE(id)) (driver->*Read)(id, owner);
    return 0;
}
constexpr auto ReadGamma = ReadIfPresent<&SDKDriverBaseC::ReadGammaFile>;
constexpr auto ReadDither = ReadIfPresent<&SDKDriverBaseC::ReadDitherFile>;
} // namespace

int SDKGammaMonoReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadGamma(driver, TableTag::GammaMono, owner); }
int SDKGammaRedReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadGamma(driver, TableTag::GammaRed, owner); }
int SDKGammaGreenReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadGamma(driver, TableTag::GammaGreen, owner); }
int SDKGammaBlueReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadGamma(driver, TableTag::GammaBlue, owner); }
int SDKDitherAReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadDither(driver, TableTag::DitherA, owner); }
int SDKDitherBReadFunc(SDKDriverBaseC* driver, HWND owner) { return ReadDither(driver, TableTag::DitherB, owner); }
