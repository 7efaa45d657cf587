// The imprinter, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

class EndorserStringC : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;
};

struct EndorserTags {
    explicit EndorserTags(Driver& driver);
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
