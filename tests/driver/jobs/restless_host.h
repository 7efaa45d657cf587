// A host that cannot leave the settings alone: between any two of its messages it reads some, sets them to the value
// that they have, asks for their defaults, pushes and pops them, looks at another window, or opens a dialog and cancels
// it. Nothing of this may show in its pages.
#pragma once
#include "sdklib/driver_entry.h"

namespace restless {
void Begin(unsigned seed);                                                              // which fixes what it does when
int Entry(InstanceRecord* host, int message, intptr_t parameter1, intptr_t parameter2); // instead of PixMain
} // namespace restless
