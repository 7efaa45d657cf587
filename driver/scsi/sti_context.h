// The Still Image library and the one device of it that is open
#pragma once
#include "platform/windows.h"
#include <optional>
#include <string>
#include <vector>

class IStillImage;
class IStiDevice;

struct StiDeviceRecord {
    std::string displayName; // at most 32 characters
    std::u16string internalName;

    std::string GetNameEnd() const; // the last four characters of the internal name
};

class StiContext {
public:
    StiContext(); // without devices where the system has no Still Image
    StiContext(const StiContext&) = delete;
    ~StiContext();

    const std::vector<StiDeviceRecord>& GetRecords() const { return m_Records; }
    void Choose(const std::u16string& internalName); // closes any other device
    void OpenDevice(); // the chosen one; -1111: somebody else has locked it
    void CloseDevice();
    bool IsOpen() const { return m_pDevice != nullptr; }
    const std::u16string& GetChosenName() const { return m_ChosenName; }
    bool Escape(DWORD function, void* in); // false: no device is open
    bool IsLargeTransferDevice(); // 1 MiB with one command

private:
    void LoadLibrary();
    void ListDevices();

    HMODULE m_hLibrary = nullptr;
    IStillImage* m_pStillImage = nullptr;
    IStiDevice* m_pDevice = nullptr;
    std::vector<StiDeviceRecord> m_Records;
    std::u16string m_ChosenName;
    std::optional<bool> m_LargeTransfers;
};
