// A scan outside of any batch, only to learn how large a sheet is
#pragma once
#include "driver/tagdefs/page_size.h"

PageDimensions DetectCustomPageSize(Driver& driver); // feeds one sheet, on the caller's thread; no setting changes
