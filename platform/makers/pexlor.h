// The maker's deskew library. Mode and results belong to the library as a whole: one thread at a time.
#pragma once
#include "platform/makers/export_name.h"

namespace pexlor {

inline constexpr char FileName[] = "pexlor.dll";

enum Mode : int { QueryMode = -1, BiLevel = 0, MultiLevel = 1, Straighten = 4 }; // the last is added to a kind
constexpr int DepthOfPlanes = 124; // colour, each line holding its red, its green and its blue samples

struct Info {
    int ownWords[6]; // the library may write what it likes there
};
static_assert(sizeof(Info) == 24);

// Moves the paper upright into the top left corner of a destination of the same form; the rest becomes 0, which is
// black in every depth: 1, 8, 24 or DepthOfPlanes. 0: done.
inline constexpr ExportName<int(unsigned char* source, unsigned char* destination, int lineBytes, int width, int height,
                                int depth, int parameter)>
    pex_lor{"pex_lor"};
inline constexpr ExportName<int(int mode)> pxl_modeset{"pxl_modeset"}; // answers the mode that holds from now on

// Tells where the page lies in the next source, whose sheet begins at the page's top; or where the upright box around
// the sheet lies. May be missing: then dark print at a sheet's edges can count as ground.
inline constexpr ExportName<void(int x, int y, int width, int height, bool isBox)> pxl_setpage{"pxl_setpage"};

// Of the last page
inline constexpr ExportName<double()> get_slant{"get_slant"}; // degrees by which it lay turned clockwise
inline constexpr ExportName<int()> pxl_getwidth{"pxl_getwidth"}, pxl_getheight{"pxl_getheight"};
inline constexpr ExportName<void(Info* info)> pxl_getinfo{"pxl_getinfo"}; // to be called after each page
// Where its paper's top left corner was in the source. May be missing.
inline constexpr ExportName<void(int* x, int* y)> pxl_getcorner{"pxl_getcorner"};

} // namespace pexlor
