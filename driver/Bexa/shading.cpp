#include "driver/Bexa/shading.h"
#include "driver/Bexa/bexa_driver.h"
#include "driver/Bexa/chunk_file.h"
#include "driver/log/driver_log.h"
#include "driver/scsi/command_set.h"
#include "KorClassLib/image_info.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"
#include "platform/isis.h"
#include <algorithm>
#include <atomic>
#include <new>
#include <utility>

namespace {

using Line = std::vector<unsigned char>;

// What the scanner is asked for. The qualifier is also the record's type in the file: a colour and its drop-out share
// one.
struct ShadingSource {
    unsigned char dataTypeCode, qualifier;
};
constexpr unsigned char Black = 0x90, White = 0x91;
constexpr ShadingSource Sources[] = { // by ShadingData::Type
    {Black, 0x00}, {White, 0x07}, {White, 0x0C}, {White, 0x0A},
    {White, 0x09}, {White, 0x0C}, {White, 0x0A}, {White, 0x09}};

constexpr Rational Resolutions[] = {600, 400, 300, 240, 200, 150, 100};
constexpr int BytesPerSample = 2;

// Empty: the maker's folder is unknown, or the path too long
std::string PathInDriverFolder(SDK_DRIVERC& driver, const std::string& file) {
    const std::string folder = GetSharedFolderPath(MakerFolder);
    const std::string path = folder + driver.GetModuleBaseName() + "\\" + file;
    return folder.empty() || path.size() >= MAX_PATH ? std::string() : path;
}

bool OpenShadingFile(SDK_DRIVERC& driver, CChunkFile& file) {
    const std::string path = GetShadingFileName(driver);
    return !path.empty() && file.Open(path.c_str());
}

// `fill` gets the source of the type and a line of the right length. Empty: something has failed.
template <class Fill> Line MakeLine(SDK_DRIVERC& driver, int type, Rational resolution, Fill fill) try {
    if (type < 0 || type >= std::ssize(Sources)) ThrowError(PixError::Software);
    Line line(size_t(driver.GetByteSync({.resolution = resolution.IntegerPart()})) * BytesPerSample);
    if (!fill(Sources[type], line)) return {};
    WriteDriverLog("ShadingRead");
    return line;
} catch (int) {
    return {};
} catch (const std::bad_alloc&) {
    return {};
}

void ReadFromScanner(SDK_DRIVERC& driver, ShadingSource source, int dpi, Bytes line) {
    if (driver.m_Device.IsNoDevice()) {
        std::ranges::fill(line, source.dataTypeCode == White ? 0xFF : 0x00);
        return;
    }
    Command<ReadShadingCDB> cdb;
    cdb.Set<"DataTypeCode">(source.dataTypeCode);
    cdb.Set<"DataType">(source.qualifier);
    cdb.Set<"Resolution">(dpi / 10);
    cdb.Set<"TransferLength">(line.size());
    driver.ExecuteRead(cdb, line);
}

void LoadAll(BexaDriver& driver, Line (BexaDriver::*read)(int, Rational)) {
    ShadingData& data = driver.m_ShadingData;
    for (const Rational resolution : GetShadingResolutionTable()) {
        for (int type = ShadingData::Types - 1; type >= 0; --type) data.lines[type] = (driver.*read)(type, resolution);
        data.resolution = resolution;
        data.lineLength = int(std::ranges::max(data.lines, {}, &Line::size).size()) / BytesPerSample;
    }
}

} // namespace

// ---- One line ----

Line BexaDriver::ShadingRead(int type, Rational resolution) {
    return MakeLine(*this, type, resolution, [&](ShadingSource source, Bytes line) {
        ReadFromScanner(*this, source, resolution.IntegerPart(), line);
        ConvertShadingData(line);
        CChunkFile file;
        if (!OpenShadingFile(*this, file)) ThrowError(PixError::CannotOpen);
        // With the new stamp, a line that cannot be read or written now must be missing: an old one would count.
        const bool isCurrent = file.GetHeader() == m_dwShadingStamp || file.StartAnew(m_dwShadingStamp);
        if (!isCurrent || !file.ReplaceRecord(line, source.qualifier, resolution))
            WriteDriverLog("Shading data are not kept");
        return true;
    });
}

Line BexaDriver::ShadingReadEx(int type, Rational resolution) {
    bool isMissing = false;
    Line kept = MakeLine(*this, type, resolution, [&](ShadingSource source, Bytes line) {
        CChunkFile file;
        OpenShadingFile(*this, file);
        m_dwShadingStamp = file.GetHeader();
        isMissing = !file.ReadRecord(line, source.qualifier, resolution);
        return !isMissing;
    });
    return isMissing ? ShadingRead(type, resolution) : std::move(kept);
}

void ConvertShadingData(Bytes data) {
    if (data.size() % 2 == 0) SplitLines8InPlace(data.data(), int(data.size()), 1);
}

// ---- All lines ----

std::span<const Rational> GetShadingResolutionTable() { return Resolutions; }

std::string GetShadingFileName(SDK_DRIVERC& driver) {
    return PathInDriverFolder(driver, driver.IsStiConnection()
                                          ? "ShadingSTI.dat"
                                          : FormatText("Shading%d.dat", int(driver.m_Device.GetTargetId())));
}

bool NeedShadingLoad() {
    static std::atomic<bool> isFirst = true;
    return isFirst.exchange(false);
}

bool CheckShadingChanged(BexaDriver& driver) {
    constexpr size_t StampOffset = 64;
    driver.ReadServiceInfo(); // a failed read leaves the copy before
    DWORD stamp = 0;
    for (const unsigned char byte : ConstBytes(driver.m_abServiceData).subspan(StampOffset, sizeof stamp))
        stamp = stamp << 8 | byte;
    return std::exchange(driver.m_dwShadingStamp, stamp) != stamp;
}

// Reading the file takes over its stamp: one that is out of date shows in the second check.
void LoadShadingTable(BexaDriver& driver) {
    if (NeedShadingLoad()) {
        CheckShadingChanged(driver);
        LoadAll(driver, &BexaDriver::ShadingReadEx);
    }
    if (CheckShadingChanged(driver)) LoadAll(driver, &BexaDriver::ShadingRead);
}

// ---- The adjustment program ----

std::optional<MaintenanceCommand> GetMaintenanceCommand(SDK_DRIVERC& driver) {
    std::string program = PathInDriverFolder(driver, "shading.exe");
    if (program.empty()) return {};
    return MaintenanceCommand{std::move(program), FormatText("-card %d -target %d -lang %d -ignore_multiple",
                                                             int(driver.m_Device.GetHostAdapterId()),
                                                             int(driver.m_Device.GetTargetId()), isis::GetLanguage())};
}
