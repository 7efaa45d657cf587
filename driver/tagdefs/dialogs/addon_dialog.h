// The imprinter's text field, which is no control of the framework: its text is checked before a tag gets it
#pragma once

class SDK_DRIVERC;

constexpr int EndorserTextField = 1121;

void EnableEndorserTextControls(SDK_DRIVERC& driver); // in every open dialog, while either printer is on
