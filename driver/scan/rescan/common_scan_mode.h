// The scan mode of a kept sheet in its common form. No scan needs it: the models send that of DefineScanMode.
#pragma once

class SDK_DRIVERC;

void ReScanDefineScanMode(SDK_DRIVERC& driver, bool batch);
