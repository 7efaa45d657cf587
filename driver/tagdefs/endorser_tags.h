// The imprinter, in the order of the registry
#pragma once
#include "driver/tagdefs/endorser_string.h"

struct EndorserTags {
    explicit EndorserTags(Driver& driver);
    bool m_bTwoCounterLengths = true; // the token that a user inserts has two counters
    LongTag EndorserPrintType, EndorserAddonEnable, EndorserEnable, EndorserAddonType, EndorserSmallFont;
    TextTag EndorserFont, LastPageEndorser;
    EndorserStringC EndorserString;
    TextTag EndorserStringEx;
    LongTag EndorserTiming, EndorserCharacterOrder, EndorserXOffset, EndorserYOffset, EndorserOrientation;
    LongTag EndorserIncStart, EndorserIncStep, EndorserIncRestart, EndorserIncStart2, EndorserIncStep2;
    LongTag EndorserIncRestart2, EndorserIncReason, EndorserResetReason, EndorserIncReason2;
    LongTag EndorserResetReason2, EndorserCounterLength, EndorserCounterLength2, EndorserBackSlashChar;
    LongTag EndorserCounterIndex, EndorserIncStartDlg, EndorserIncStepDlg, EndorserIncReasonDlg;
    LongTag EndorserIncRestartDlg, EndorserResetReasonDlg, EndorserSide, EndorserType;
};
