// The maker's general image library. Its filters and detectors have headers of their own.
#pragma once
#include "platform/makers/export_name.h"
#include "platform/makers/image_header.h"

namespace korip {

inline constexpr char FileName[] = "KORIP.DLL";

enum Error : int { NoError = 0, NoMemory = 8, BadArgument = 87 };
inline constexpr ExportName<int()> IpGetLastError{"IpGetLastError"}; // of this thread's last call of a filter

// Every filter has this form. It may write the destination's header too.
template <class Record> using FilterName = ExportName<int(IMAGEINFO* destination, IMAGEINFO* source, Record* record)>;

} // namespace korip
