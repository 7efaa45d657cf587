// Whether a page is worth keeping
#pragma once
#include "KorClassLib/image_info.h"

class CRegistryKey;

// At most so many per mille of its middle are black. The driver's General key may say how large that middle is.
bool IsBlankPage(const CImageInfo& page, int perMille, int slice, const CRegistryKey* general);
