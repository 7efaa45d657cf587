// The log of the host program's messages, which the panel library writes
#pragma once
#include "KorClassLib/bytes.h"
#include <cstdint>
#include <memory>
#include <string>

class KorPanelLog {
public:
    KorPanelLog();
    ~KorPanelLog();

    void SetLogFile(const std::string& name); // at first the host program's
    std::string GetLogFile() const;           // empty without the library
    void SetLogMaxSize(int bytes);
    int GetLogMaxSize() const; // -1 without the library

    void Enable();                   // until then nothing is written
    void WriteLog(const char* text); // null: an empty line
    void WriteMemoryLog(ConstBytes bytes);
    void WriteHandleMessageLog(void* instance, int message, intptr_t parameter1, intptr_t parameter2,
                               const int* result);

    // Empty: the library has no name for it
    std::string GetTagName(int id) const;
    std::string GetErrorName(int code) const;

private:
    struct Library;
    const std::unique_ptr<Library> m_pLibrary;
    bool m_bEnabled = false;
};
