// The records that travel with a page, in the driver's log: a line each field
#pragma once

class FilterParameter;
struct ADDONINFO;

// All are costly: ask IsDriverLogOn first.
void LogPageDescription(const FilterParameter& page); // on its way to the filter thread
void LogAddonInfo(const ADDONINFO& info);
void LogImageParameters(const FilterParameter& parameter); // of an image that the driver filters itself
