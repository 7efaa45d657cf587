// The maker's optional helper library. Without it nothing happens.
#pragma once

void HelperSetExceptionHandler(); // when setscan.ini asks for it
bool HelperIsMultiStartChecked(); // two programs may not start a driver for one scanner; true without the library
