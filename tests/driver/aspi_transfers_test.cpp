// Plain transfers over ASPI, and the memory that the layer lends
#include "driver/scsi/aspi_transfers.h"
#include "KorClassLib/throw_error.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "tests/thrown_code.h"
#include <gmock/gmock.h>

using namespace testing;

namespace {
struct AspiTransfers : Test {
    AspiTransfers() {
        platform::Reset();
        device.Initialize(0);
        device.Open("SCSI 3");
    }
    AspiDevice device;
};

TEST_F(AspiTransfers, CarryTheirLengthAndReportARefusal) {
    unsigned char data[0x102]{};
    EXPECT_EQ(ThrownCode([&] { AspiRead(device, data); }), PixError::CommandFailed);
    EXPECT_THAT(platform::TheScanner().Commands().back().cdb, ElementsAre(0x08, 0, 0, 1, 2, 0));
    EXPECT_EQ(ThrownCode([&] { AspiSend(device, data); }), PixError::CommandFailed);
    EXPECT_THAT(platform::TheScanner().Commands().back().cdb, ElementsAre(0x0A, 0, 0, 1, 2, 0));
}

TEST_F(AspiTransfers, TheBufferIsAsLargeAsTheLayerHasOneAndGoesBack) {
    static BYTE memory[20000];
    static int lent = 0;
    EXPECT_FALSE(AspiTransferBuffer().AllocateTransferBuffer(device, 0));
    platform::ReplaceExport(AspiDevice::LibraryName, "GetASPI32Buffer",
                            platform::Export(+[](ASPI32BUFF* buffer) -> BOOL {
                                if (buffer->length > sizeof memory) return FALSE;
                                buffer->pointer = memory;
                                return ++lent;
                            }));
    platform::ReplaceExport(AspiDevice::LibraryName, "FreeASPI32Buffer",
                            platform::Export(+[](ASPI32BUFF*) -> BOOL { return lent--; }));
    for (AspiTransferBuffer buffer; const auto& [asked, given] : {std::pair{0u, 16384u}, {100u, 100u}}) {
        EXPECT_TRUE(buffer.AllocateTransferBuffer(device, asked));
        EXPECT_EQ(buffer.Get().size(), given);
    }
    EXPECT_EQ(lent, 0);
}
} // namespace
