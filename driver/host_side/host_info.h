// What the maker's libraries know of the host program, and their log of its messages
#pragma once
#include "KorClassLib/bytes.h"
#include "platform/makers/korchkap.h"
#include <cstdint>
#include <memory>
#include <string>

class KorHostInfo : public HostAppInfo {
public:
    KorHostInfo(); // zeros without the library
    static int SetMultiStreamApp(int value);
    static int SetBatchSepApp(int value);
};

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
