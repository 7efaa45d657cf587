#include "tests/sdklib/test_driver.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() { return std::make_unique<TestDriver>(); }
