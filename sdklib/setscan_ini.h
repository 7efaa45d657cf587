// setscan.ini: the driver's own section, where model, connection and options stand, and the options of all drivers
#pragma once
#include "KorClassLib/throw_error.h"
#include "sdklib/ini_section.h"
#include <mutex>
#include <optional>

class SDKDriverBaseC;

std::string ReadSetscanText(const SDKDriverBaseC& driver, const char* key, const std::string& whenMissing = {});
int ReadSetscanNumber(const SDKDriverBaseC& driver, const char* key, int whenMissing);
// All or none. What the file does not take, as that of an ordinary user may not, still counts for this driver. Its
// setter tells it by PixError::CannotWrite.
void WriteSetscanTexts(SDKDriverBaseC& driver, const IniValues& texts);

// For whoever needs a text now, and not at the next start
template <class Write> void EvenIfUnkept(Write write) {
    try {
        write();
    } catch (int code) {
        if (code != PixError::CannotWrite) throw;
    }
}

class UnkeptTexts {
public:
    std::optional<std::string> Find(const std::string& key) const;
    void Note(const IniValues& texts, bool areKept);

private:
    mutable std::mutex m_Lock; // a scan reads while the host writes
    IniValues m_Texts;
};

bool IsSetscanOptionOn(const char* key, bool whenMissing = false); // of [Options]
