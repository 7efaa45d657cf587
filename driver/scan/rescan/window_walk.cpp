#include "driver/scan/rescan/window_walk.h"
#include "driver/sdk_driver.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>

// Front windows count up from 1, back windows down from -1.
static SideWindowRecord WindowsOfSide(Driver& d, int first, int count, bool isScanned) {
    SideWindowRecord side{.lLastWindow = first * count, .lFirstWindow = first};
    for (int number = 1; isScanned && number <= count; ++number) {
        const Selected selected(d.Window, first * number);
        side.lHighestResolution = std::max(side.lHighestResolution, d.XResolution.Dpi());
    }
    return side;
}

void PrepareMultiScan(Driver& d) {
    MultiScanState& state = d.m_MultiScanState;
    state.Reset();
    state.lFront = d.m_bKor_Front;
    state.lDuplex = d.m_bBothSides;
    state.FrontWindows = WindowsOfSide(d, 1, d.WindowCountFront, state.lDuplex || state.lFront);
    state.BackWindows = WindowsOfSide(d, -1, d.WindowCountBack, state.lDuplex || !state.lFront);
}

void ResetMultiScanWindow(Driver& d) {
    d.Window = d.m_MultiScanState.lDuplex && d.m_MultiScanState.lFront ? -1 : 1;
    d.AllReset(0, AllScannerFlags);
    PrepareMultiScan(d);
}

void NextMultiScanWindow(Driver& d) {
    MultiScanState& state = d.m_MultiScanState;
    const bool isBack = state.lDuplex && !state.lFront;
    const int window = d.Window, last = state.WindowsOf(!isBack).lLastWindow;
    if (window == last) {
        ResetMultiScanWindow(d);
    } else {
        if (isBack == (window > last)) d.Window = isBack ? window - 1 : window + 1;
        PrepareMultiScan(d);
    }
    d.AllReset(0, bReSamplingScan | bReSamplingParameterSet);
}
