#include "platform/sti.h"
#include "tests/platform/scanner_host.h"

#include <thread>

using platform::ScannerAddress;

namespace {

constexpr char Inquiry[] = "12 00 00 00 24 00";

std::string Product(const AspiHost& host) {
    const Reply reply = host.Read(Inquiry, 36);
    return reply.result == "good" ? std::string(reply.data.begin() + 8, reply.data.begin() + 24) : reply.result;
}

} // namespace

TEST_F(ScannerTest, IsFoundByAdapterTargetAndUnit) {
    platform::AddScanner({2, 5, 1}, "TQ-3410");
    const struct {
        ScannerAddress address;
        const char* answer;
    } Cases[] = {{{0, 3, 0}, "ORVIK   TQ-7730X"}, {{2, 5, 1}, "ORVIK   TQ-3410 "}, {{0, 5, 1}, "status 82"},
                 {{2, 5, 0}, "status 82"},        {{1, 3, 0}, "status 81"},        {{3, 3, 0}, "status 81"}};
    for (const auto& each : Cases) EXPECT_EQ(Product(AspiHost(each.address)), each.answer) << each.address.adapter;

    const HMODULE library = LoadLibraryA("wnaspi32.dll");
    EXPECT_EQ(reinterpret_cast<GetASPI32SupportInfoFunction>(GetProcAddress(library, "GetASPI32SupportInfo"))(),
              0x103U);
    SRB_HAInquiry adapter{};
    AspiHost().Call(adapter);
    EXPECT_EQ(adapter.SRB_Status, SS_COMP);
    EXPECT_EQ(adapter.HA_SCSI_ID, 7);
    EXPECT_EQ(std::string(adapter.HA_Identifier, 9), "SIMULATED");
    EXPECT_EQ(ToHex(adapter.HA_Unique), "03 00 00 00 00 00 01 00 11 00 00 00 00 00 00 00");
    adapter.SRB_HaId = 1;
    AspiHost().Call(adapter);
    EXPECT_EQ(adapter.HA_SCSI_ID, 0xFF);

    platform::RemoveScanner({0, 3, 0});
    EXPECT_EQ(Product(AspiHost()), "status 82");
    EXPECT_EQ(AspiHost({2, 5, 1}).ReadImage(0x10001).result, "status E6");
}

TEST_F(ScannerTest, ScansOnTwoScannersAtOnce) {
    std::size_t sizes[2] = {};
    std::thread hosts[2];
    for (int i = 0; i < 2; ++i) {
        platform::AddScanner({i, 4, 0}).AddSheets(std::vector<platform::Sheet>(3));
        hosts[i] = std::thread([&size = sizes[i], i] {
            const AspiHost host({i, 4, 0});
            while (host.Write(ScanOne, "00").result == "good") size += host.ReadWholeImage().data.size();
        });
    }
    for (std::thread& host : hosts) host.join();
    for (const std::size_t size : sizes) EXPECT_EQ(size, 3U * 3600 * 3507);
}

// The host waits for the event, gives up and aborts; a stubborn command comes to its end later.
TEST_F(ScannerTest, CommandHangsUntilItIsAbortedOrFinished) {
    const AspiHost host;
    const HANDLE event = CreateEventA(nullptr, TRUE, FALSE, nullptr);
    const struct {
        bool stubborn, aborted, finished;
        BYTE status;
        bool dataArrives;
    } Cases[] = {{false, true, false, SS_ABORTED, false},
                 {true, true, false, SS_PENDING, false},
                 {true, true, true, SS_COMP, false},
                 {false, false, true, SS_COMP, true}};
    for (const auto& each : Cases) {
        platform::HangCommand("INQ", each.stubborn);
        EXPECT_EQ(host.Do(TestUnitReady).result, "good");
        Bytes data(36);
        SRB_ExecSCSICmd request = host.Request(FromHex(Inquiry), SRB_DIR_IN | SRB_EVENT_NOTIFY, data);
        request.SRB_PostProc = event;
        ResetEvent(event);
        host.Call(request);
        EXPECT_EQ(request.SRB_Status, SS_PENDING);
        SRB_Abort abort{SC_ABORT_SRB, 0, 0, 0, 0, &request};
        if (each.aborted) host.Call(abort);
        if (each.finished) platform::FinishHungCommands();
        EXPECT_EQ(request.SRB_Status, each.status);
        EXPECT_EQ(WaitForSingleObject(event, 0), each.status == SS_PENDING ? WAIT_TIMEOUT : WAIT_OBJECT_0);
        EXPECT_EQ(data[8] == 'O', each.dataArrives);
        platform::FinishHungCommands();
    }
    CloseHandle(event);
}

TEST_F(ScannerTest, IsReachedThroughStillImage) {
    EXPECT_EQ(LoadLibraryA("STI.DLL"), nullptr);
    platform::AddStillImageDevice();
    platform::AddStillImageDevice({"OrvikUsbScanner\\0002", "ORVIK TQ-3410 USB", "TQ-3410", false, 0x8000});

    const HMODULE library = LoadLibraryA("STI.DLL");
    ASSERT_NE(library, nullptr);
    IStillImage* stillImage = nullptr;
    const auto create = reinterpret_cast<StiCreateInstanceWFunction>(GetProcAddress(library, "StiCreateInstanceW"));
    ASSERT_EQ(create(nullptr, STI_VERSION, &stillImage), S_OK);
    DWORD count = 0;
    STI_DEVICE_INFORMATIONW* records = nullptr;
    ASSERT_EQ(stillImage->GetDeviceList(0, 0, &count, &records), S_OK);
    ASSERT_EQ(count, 2U);
    EXPECT_EQ(std::u16string(records[1].szDeviceDescription), u"ORVIK TQ-3410 USB");

    IStiDevice *device = nullptr, *other = nullptr;
    ASSERT_EQ(stillImage->CreateDevice(records[1].szDeviceInternalName, 3, &device, nullptr), S_OK);
    ASSERT_EQ(stillImage->CreateDevice(records[1].szDeviceInternalName, 3, &other, nullptr), S_OK);
    EXPECT_EQ(device->LockDevice(1000), S_OK);
    platform::FreezeClock();
    EXPECT_LT(other->LockDevice(1000), 0);

    Bytes data(36);
    StiCommandRecord record{StiReadData, {0x12, 0, 0, 0, 36, 0}, 6, 36, data.data(), nullptr, 0, 0, {}};
    record.statusAddress = &record.status;
    EXPECT_EQ(device->Escape(StiExecuteCommand, &record, 0, nullptr, 0), S_OK);
    EXPECT_EQ(record.status, StiGood);
    EXPECT_EQ(std::string(data.begin() + 16, data.begin() + 23), "TQ-3410");
    record = {StiNoData, {0x31, 1}, 10, 0, nullptr, &record.status, 0, 0, {}}; // an empty feeder
    device->Escape(StiExecuteCommand, &record, 0, nullptr, 0);
    EXPECT_EQ(record.status, StiCheck);
    record = {StiReadData, {0x03, 0, 0, 0, 14, 0}, 6, 14, data.data(), &record.status, 0, 0, {}};
    for (const char* sense :
         {"70 00 03 00 00 00 00 06 00 00 00 00 3A 00", "70 00 00 00 00 00 00 06 00 00 00 00 00 00"}) {
        device->Escape(StiExecuteCommand, &record, 0, nullptr, 0);
        EXPECT_EQ(ToHex({data.data(), 14}), sense);
    }
    DWORD large = 0, largest = 0;
    device->Escape(StiAskLargeTransfers, &large, 0, nullptr, 0);
    device->Escape(StiAskMaxTransfer, &largest, 0, nullptr, 0);
    EXPECT_EQ(large, 0U);
    EXPECT_EQ(largest, 0x8000U);

    device->Release();
    EXPECT_EQ(other->LockDevice(0), S_OK);
    other->Release();
    platform::FailCreateDevice();
    EXPECT_LT(stillImage->CreateDevice(records[1].szDeviceInternalName, 3, &device, nullptr), 0);
    stillImage->Release();
}
