// Answers to the host's questions about one setting, beside those that the driver itself asks (driver_base.h)
#pragma once
#include "sdklib/driver_base.h"

// Missing: PixError::NoSuchTag, except for the setters, which do nothing then
Rational TagGetRational(SDKDriverBaseC& driver, int id, int index);
std::string TagGetAscii(SDKDriverBaseC& driver, int id, int length); // length: of the host's buffer, for the log
int TagGetLength(SDKDriverBaseC& driver, int id);                    // id 0: the number of settings
int TagGetTwainInfo(SDKDriverBaseC& driver, int id);
void TagSetRational(SDKDriverBaseC& driver, int id, int index, const Rational& value);
void TagSetLength(SDKDriverBaseC& driver, int id, int length);

int TagGetLongDefault(SDKDriverBaseC& driver, int id, int index);
Rational TagGetRationalDefault(SDKDriverBaseC& driver, int id, int index);
std::string TagGetAsciiDefault(SDKDriverBaseC& driver, int id, int length);
int TagGetLengthDefault(SDKDriverBaseC& driver, int id);

int GetType(SDKDriverBaseC& driver, int id);
int TagGetAffectCount(SDKDriverBaseC& driver, int id); // settings that a change of this one may change
int TagGetAffect(SDKDriverBaseC& driver, int id, int index);

int GetChoiceCount(SDKDriverBaseC& driver, int id);
int GetChoiceFlags(SDKDriverBaseC& driver, int id);
int GetChoiceLong(SDKDriverBaseC& driver, int id, int entry);
Rational GetChoiceRational(SDKDriverBaseC& driver, int id, int entry);
std::string GetChoiceAscii(SDKDriverBaseC& driver, int id, int entry);
int GetChoiceAsciiLen(SDKDriverBaseC& driver, int id, int entry);
