// What is attached, and which of its keys was pressed
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include <cstring>

// Vendor and product, with the blanks between them
static std::string ReadProduct(TextTag& tag, int) {
    constexpr size_t Vendor = 8, Length = 20;
    if (!tag.driver.m_bDriverStarted) return {};
    try {
        const ConstBytes inquiry = tag.driver.StandardInquiry().subspan(Vendor, Length);
        const auto* const text = reinterpret_cast<const char*>(inquiry.data());
        return std::string(text, strnlen(text, inquiry.size()));
    } catch (int code) {
        WriteDriverLogF("ScannerProductInfo: error %d", code);
        return {};
    }
}

// Each press is told once.
static int TakePressedKeys(LongTag& tag, int) {
    enum : int { StartKey = 1, StopKey = 2 };
    Driver& d = tag.driver;
    int pressed = 0;
    const auto take = [&] {
        if (d.m_Keys.TakeStart()) pressed |= StartKey;
        if (d.m_Keys.TakeStop()) pressed |= StopKey;
    };
    try {
        d.ExchangePanelValue(1);
        take();
        if (pressed == 0) {
            WriteDriverLogF("CheckButton return %08x", d.GetScannerStatus());
            take();
        }
    } catch (int code) {
        WriteDriverLogF("ScannerButtonC::GetLong error %d", code);
    }
    WriteDriverLogF("ScannerButtonC::GetLong return %08x", pressed);
    return pressed;
}

// clang-format off
ScannerTags::ScannerTags(Driver& driver) :
    ScannerProductInfo(driver, {
        .name    = "ScannerProductInfo", .id = 1817,
        .read    = ReadProduct }),

    ScannerButton(driver, {
        .name    = "ScannerButton", .id = 1818,
        .enabled = &Driver::m_bScannerButtonSupported,
        .choice  = List({0, 1, 2, 3}),
        .read    = TakePressedKeys,
        .twain   = 0x1802A }),

    // Icons of the device. This module has none.
    DriverIcon16(driver, {
        .name    = "DriverIcon16", .id = 2141,
        .choice  = List({0}),
        .twain   = 0x1802D }),

    DriverIcon32(driver, {
        .name    = "DriverIcon32", .id = 2142,
        .choice  = List({0}),
        .twain   = 0x1802E })
{}
// clang-format on
