// Gamma tables to and from the scanner, and lines of its shading data
#include "driver/log/driver_log.h"
#include "driver/scsi/command_set.h"
#include "driver/sdk_driver.h"
#include <algorithm>

// ---- Gamma ----

static constexpr size_t GammaSize = 256;
struct GammaTable {
    LongTag GammaTags::*tag;
    int identification;
};
// clang-format off
static constexpr GammaTable GammaTables[] = {
    {&GammaTags::GammaGrayFront, 0x8200},  {&GammaTags::GammaGrayBack, 0xC200},
    {&GammaTags::GammaRedFront, 0x9000},   {&GammaTags::GammaRedBack, 0xD000},
    {&GammaTags::GammaGreenFront, 0x8800}, {&GammaTags::GammaGreenBack, 0xC800},
    {&GammaTags::GammaBlueFront, 0x8400},  {&GammaTags::GammaBlueBack, 0xC400},
};
// clang-format on

// Runs the transfer of a table with its tag and its number in the scanner; answers 0 or the code.
template <class Transfer> static int TransferGamma(SDK_DRIVERC& driver, int tagId, Transfer transfer) {
    SDKTagBaseC* const tag = driver.FindTagNE(tagId);
    const GammaTable* const table =
        std::ranges::find_if(GammaTables, [&](const GammaTable& each) { return &(driver.*each.tag) == tag; });
    if (table == std::end(GammaTables)) return PixError::Parameter;
    try {
        transfer(*tag, table->identification);
    } catch (int code) {
        return code;
    }
    return 0;
}

int SDK_DRIVERC::ReadGammaData(int tagId) {
    return TransferGamma(*this, tagId, [this](SDKTagBaseC& tag, int identification) {
        unsigned char values[GammaSize]{};
        Command<ReadGammaCDB> cdb;
        cdb.Set<"TransferIdentification">(identification);
        ExecuteRead(cdb, values);
        for (size_t i = 0; i < GammaSize; ++i) tag.SetLong(static_cast<int>(i), values[i]);
    });
}

int SDK_DRIVERC::SendGammaData(int tagId) {
    return TransferGamma(*this, tagId, [this](SDKTagBaseC& tag, int identification) {
        unsigned char values[GammaSize];
        for (size_t i = 0; i < GammaSize; ++i) values[i] = static_cast<unsigned char>(tag.GetLong(static_cast<int>(i)));
        Command<SendGammaCDB> cdb;
        cdb.Set<"TransferIdentification">(identification);
        ExecuteWrite(cdb, values);
    });
}

// ---- Shading ----

std::vector<unsigned char> SDK_DRIVERC::ShadingRead(int type, Rational resolution) {
    constexpr unsigned char Black = 0x90, White = 0x91;
    static constexpr int ColourBits[] = {0, 7, 12, 10, 9, 4, 2, 1}; // of the white types 1 to 7
    constexpr int AllWhite = 101;
    const bool isListed = type > 0 && type < static_cast<int>(std::size(ColourBits));
    const int dpi = resolution.IntegerPart();
    std::vector<unsigned char> line(GetByteSync({.resolution = dpi}));
    Command<ReadShadingCDB> cdb;
    cdb.Set<"DataTypeCode">(isListed || type == AllWhite ? White : Black);
    cdb.Set<"DataType">(isListed ? ColourBits[type] : 0);
    cdb.Set<"Resolution">(dpi / 10);
    cdb.Set<"TransferLength">(line.size());
    try {
        ExecuteRead(cdb, line);
    } catch (int) {
        return {};
    }
    WriteDriverLog("Read");
    return line;
}

std::vector<unsigned char> SDK_DRIVERC::ShadingReadEx(int type, Rational resolution) {
    return ShadingRead(type, resolution);
}
