#include "driver/tagdefs/config_1.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/scoped_value.h"
#include "sdklib/localisation.h"
#include "sdklib/setscan_ini.h"

static constexpr std::string_view On = " on "; // "Orvik TQ-7730X on SCSI 3"

// A driver that has its connection asks no other scanner.
Choice Config_1C::OwnChoice() {
    auto& list = driver.m_DeviceList;
    if (!list.built && ReadSetscanText(driver, "Connection").empty()) list.useConfigured = false;
    if (list.useConfigured || (!list.built && driver.m_bScanning)) return AnyText(""); // a scan has the connection
    if (!list.built) FindScanners();
    list.built = true;
    return Texts(m_Scanners, m_Scanners.front().text);
}

void Config_1C::WriteOwn(int index, const std::string& scanner) {
    Store(index, scanner);
    const size_t on = scanner.rfind(On, scanner.size() - std::min(scanner.size(), On.size() + 1));
    if (on != scanner.npos && on + On.size() < scanner.size())
        WriteSetscanTexts(driver, {{"Model", scanner.substr(0, on)}, {"Connection", scanner.substr(on + On.size())}});
}
void Config_1C::SetDefaultOne() {
    SetAscii(ReadSetscanText(driver, "Model") + std::string(On) + ReadSetscanText(driver, "Connection"));
}

bool Config_1C::Offers(int model, const std::string& connection) {
    driver.m_nModelStringId = model;
    if (!driver.MatchesModel()) return false;
    SDKDeviceBaseC& device = driver.GetDevice();
    if (device.IsNoDevice()) return true;
    try {
        device.Open(connection);
        const bool accepted = driver.IsModelAccepted();
        device.Close();
        return accepted;
    } catch (int) {
        return false; // the others may still answer
    }
}

// Looks for the model that ScannerID names; where there is none, for all.
void Config_1C::FindScanners() {
    const CCritSecLock commandsWait(GetCommandLock()); // the panel's would reach the scanner that is being asked
    driver.InitializeDevice();
    SDKDeviceBaseC& device = driver.GetDevice();
    int& model = driver.m_nModelStringId;
    const ScopedValue present(model, model); // the walk tries one model after the other

    m_Scanners.clear();
    std::string wanted = driver.ScannerID.GetAscii();
    do {
        std::string connection, description;
        device.IterateBegin();
        while (device.IterateNext(connection, description)) {
            for (int id = FIRST_MODEL; !ModelName(id).empty(); ++id) {
                const std::string name = ModelName(id);
                const bool isWanted = wanted.empty() || lstrcmpiA(wanted.c_str(), name.c_str()) == 0;
                if (isWanted && Offers(id, connection))
                    m_Scanners.push_back({std::string(name).append(On).append(connection), id});
            }
        }
    } while (m_Scanners.empty() && !std::exchange(wanted, {}).empty());
    if (m_Scanners.empty()) m_Scanners = {{Translate(&driver, "No Devices Found")}};
    if (driver.m_szConnection.empty()) return;
    try {
        device.Open(driver.m_szConnection); // back to the driver's own scanner
    } catch (int) {
        // It does not answer now. The next command will say so.
    }
}
