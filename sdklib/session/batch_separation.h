// What becomes of a separator sheet: the values of DetectJobSep
#pragma once

namespace JobSep {
enum : int { Off, NoStopNoEject, NoStopEject, StopNoEject, StopEject, NoStopEjectScan, StopEjectScan };

constexpr bool KeepsSheet(int mode) { return mode == NoStopNoEject || mode == StopNoEject; } // as a page of its job
constexpr bool DropsSheet(int mode) { return mode > Off && mode <= StopEjectScan && !KeepsSheet(mode); }
} // namespace JobSep
