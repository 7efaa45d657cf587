// New jobs within a stack
#pragma once

class CPageImageBuffer;
class SDK_DRIVERC;

// Looks at the first side of a sheet and writes m_PatchResult; true: this page separates.
// assumeUpright: the page's image lies as the sheet was fed.
bool DetectPatchCodeSeparator(SDK_DRIVERC& driver, CPageImageBuffer& page, bool assumeUpright);

// DetectJobSep, for the sheet that waits behind its separator. The host may change it, then it is the host's own again.
bool TellsOfSeparator(SDK_DRIVERC& driver);

void TwainExecBatchSep(SDK_DRIVERC& driver, bool duringRead);       // PixError::EndOfZone when the sheet is dropped
void BatchSeparationByCaseColorMode(SDK_DRIVERC& driver, int mode); // a separator's page; 100: only its data

bool MayBeginJob(SDK_DRIVERC& driver); // at the wish of the operator
