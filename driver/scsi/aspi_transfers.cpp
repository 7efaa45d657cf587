#include "driver/scsi/aspi_transfers.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>

namespace {
consteval auto TransferLayout(const char* name, unsigned char code, const char* reserved) {
    return CommandLayout{
        name,
        {Byte("OperationCode", code), Container(), Bits("LUN", 0xE0), Triple("TransferLength"), Area(reserved, 1)}};
}
constexpr auto Read6CDB = TransferLayout("ReadCDB", 0x08, "reserved_58");
constexpr auto Send6CDB = TransferLayout("SendCDB", 0x0A, "reserved_76");

size_t LongestTransfer(const AspiDevice& device) {
    constexpr unsigned LongestInCommand = 0xFFFFFF;
    return std::min(device.GetMaxTransfer(), LongestInCommand);
}

void Run(AspiDevice& device, const ScsiRequest& request) {
    const CCritSecLock lock(GetCommandLock());
    device.ExecuteAndCheck(request);
}

ASPI32BufferFunction FindFree(HMODULE library) {
    return FindFunction<ASPI32BufferFunction>(library, "FreeASPI32Buffer");
}
} // namespace

size_t AspiRead(AspiDevice& device, Bytes data) {
    data = data.first(std::min(data.size(), LongestTransfer(device)));
    Command<Read6CDB> cdb;
    cdb.Set<"TransferLength">(data.size());
    Run(device, ScsiRequest::Read(cdb, data));
    return data.size();
}

void AspiSend(AspiDevice& device, ConstBytes data) {
    if (data.size() > LongestTransfer(device)) ThrowError(PixError::Parameter);
    Command<Send6CDB> cdb;
    cdb.Set<"TransferLength">(data.size());
    Run(device, ScsiRequest::Write(cdb, data));
}

AspiTransferBuffer::~AspiTransferBuffer() {
    Free();
    if (m_hLibrary) FreeLibrary(m_hLibrary);
}

void AspiTransferBuffer::Free() {
    if (m_Buffer.pointer) FindFree(m_hLibrary)(&m_Buffer);
    m_Buffer = {};
}

bool AspiTransferBuffer::AllocateTransferBuffer(const AspiDevice& device, unsigned size) {
    constexpr unsigned Largest = 0x80000;
    constexpr int Step = 8192;
    Free();
    const auto get = FindFunction<ASPI32BufferFunction>(m_hLibrary, "GetASPI32Buffer");
    if (!get || !FindFree(m_hLibrary)) return false;
    for (int length = int(std::min({size ? size : Largest, Largest, device.GetMaxTransfer()})); length > 0;
         length -= Step) {
        ASPI32BUFF buffer{.length = DWORD(length)};
        if (!get(&buffer)) continue;
        m_Buffer = buffer;
        return true;
    }
    return false;
}
