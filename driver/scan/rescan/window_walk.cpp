#include "driver/scan/rescan/window_walk.h"
#include "driver/sdk_driver.h"

// Front windows count up from 1, back windows down from -1.
void PrepareMultiScan(Driver& d) {
    for (SideOfSheet* side : {&d.m_Sides.front, &d.m_Sides.back}) *side = {.direction = side->direction};
    d.m_WindowWalk = {d.m_bKor_Front, d.m_bBothSides, {d.WindowCountFront, -d.WindowCountBack}};
}

void ResetMultiScanWindow(Driver& d) {
    d.Window = d.m_WindowWalk.hasBothSides && d.m_WindowWalk.isFront ? -1 : 1;
    d.AllReset(0, AllScannerFlags);
    PrepareMultiScan(d);
}

void NextMultiScanWindow(Driver& d) {
    const bool isBack = d.m_WindowWalk.hasBothSides && !d.m_WindowWalk.isFront;
    const int window = d.Window, last = d.m_WindowWalk.lastWindow.of(!isBack);
    if (window == last) {
        ResetMultiScanWindow(d);
    } else {
        if (isBack == (window > last)) d.Window = isBack ? window - 1 : window + 1;
        PrepareMultiScan(d);
    }
    d.AllReset(0, bReSamplingScan | bReSamplingParameterSet);
}
