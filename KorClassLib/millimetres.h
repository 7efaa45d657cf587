// Margins are set in whole millimetres
#pragma once

constexpr int PixelsFromMillimetres(int millimetres, int dpi) { // cut toward 0
    return static_cast<int>(10LL * millimetres * dpi / 254);
}
