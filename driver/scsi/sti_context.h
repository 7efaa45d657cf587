// The Still Image library and the one device of it that is open
#pragma once
#include "platform/sti.h"
#include <string>
#include <vector>

struct StiDeviceRecord {
    std::string displayName; // at most 32 characters
    std::string internalName;
    std::u16string wideName; // the internal name, as the library takes it

    std::string GetConnection() const; // "STI - 0001"
    bool HasConnection(const std::string& connection) const;
};

class StiContext {
public:
    static constexpr char ConnectionPrefix[] = "STI - ";

    StiContext() = default;
    StiContext(const StiContext&) = delete;
    ~StiContext();

    const std::vector<StiDeviceRecord>& FindDevices(); // none where the system has no Still Image
    const std::vector<StiDeviceRecord>& GetRecords() const { return m_Records; } // found last
    StiDeviceRecord Choose(StiDeviceRecord record); // closes any other device; answers the choice before
    void OpenDevice();                              // the chosen one, if it can be made; throws PixError::DeviceLocked
    void CloseDevice();
    bool IsOpen() const { return m_pDevice != nullptr; }
    const std::string& GetChosenName() const { return m_Chosen.internalName; }
    void Escape(DWORD function, void* in); // does nothing while no device is open
    bool IsLargeTransferDevice();          // 1 MiB with one command

private:
    void LoadStillImage();
    void ListDevices();

    HMODULE m_hLibrary = nullptr;
    IStillImage* m_pStillImage = nullptr;
    IStiDevice* m_pDevice = nullptr;
    std::vector<StiDeviceRecord> m_Records;
    StiDeviceRecord m_Chosen;
};
