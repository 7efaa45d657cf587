// The maker's optional helper library. Without it nothing happens.
#pragma once

void HelperSetExceptionHandler(); // when setscan.ini asks for it
// It keeps m_bTwainExecBatchSep for the next driver of the process.
void HelperSaveBuffer(bool twainExecBatchSep);
void HelperRestoreBuffer(bool& twainExecBatchSep);
bool HelperIsMultiStartChecked(); // two programs may not start a driver for one scanner; true without the library
