// New jobs within a stack
#pragma once

class CPageImageBuffer;
class SDK_DRIVERC;

// Looks at the first side of a sheet and writes m_Patch; true: this page separates.
// assumeUpright: the page's image lies as the sheet was fed.
bool DetectPatchCodeSeparator(SDK_DRIVERC& driver, CPageImageBuffer& page, bool assumeUpright);

bool IsAheadOfItsSheet(SDK_DRIVERC& driver); // the page in work is a separator, and the sheet behind it is loaded

void BatchSeparationByCaseColorMode(SDK_DRIVERC& driver, int mode); // a separator's page; 100: only its data

bool MayBeginJob(SDK_DRIVERC& driver);             // at the wish of the operator
void NoteNewJob(SDK_DRIVERC& driver, int buttons); // PanelStatus bits, with which he has ended a wait
