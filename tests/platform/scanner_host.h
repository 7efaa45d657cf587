// A host for the simulated scanner: commands and data as hex digits, sent through wnaspi32.dll
#pragma once
#include "platform/aspi.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "tests/hex.h"

#include <cstdlib>
#include <gtest/gtest.h>

using Bytes = std::vector<BYTE>;

inline Bytes FromHex(std::string_view text) {
    Bytes bytes;
    std::string digits;
    for (const char c : text) {
        if (c != ' ') digits += c;
        if (digits.size() == 2)
            bytes.push_back(static_cast<BYTE>(std::strtoul(std::exchange(digits, {}).c_str(), nullptr, 16)));
    }
    return bytes;
}

struct Reply {
    std::string result; // "good", "3/3A00", "end, 55422 missing", "status 82"
    Bytes data;
    Bytes sense;
};

class AspiHost {
public:
    explicit AspiHost(platform::ScannerAddress address = {})
        : m_address(address), m_library(LoadLibraryA("wnaspi32.dll")),
          m_send(reinterpret_cast<SendASPI32CommandFunction>(GetProcAddress(m_library, "SendASPI32Command"))) {}
    AspiHost(const AspiHost&) = delete;
    ~AspiHost() { FreeLibrary(m_library); }

    Reply Read(std::string_view cdb, std::size_t size) const {
        return Send(FromHex(cdb), SRB_DIR_IN, Bytes(size, 0xEE));
    }
    Reply Write(std::string_view cdb, std::string_view data) const {
        return Send(FromHex(cdb), data.empty() ? 0 : SRB_DIR_OUT, FromHex(data));
    }
    Reply Do(std::string_view cdb) const { return Write(cdb, {}); }

    Reply ReadImage(std::size_t size) const {
        const auto byte = [size](int shift) { return static_cast<BYTE>(size >> shift); };
        return Send({0x28, 0, 0, 0, 0, 0, byte(16), byte(8), byte(0), 0}, SRB_DIR_IN, Bytes(size, 0xEE));
    }
    // The image that waits, or as much of it as arrives, in rounds of so many bytes; the result is the last command's.
    Reply ReadWholeImage(std::size_t round = 0x100000, std::size_t most = 65504) const {
        Reply whole{"good", {}, {}};
        for (std::size_t left = round; whole.result == "good"; left = left > most ? left - most : round) {
            const Reply part = ReadImage(std::min(left, most));
            whole.data.insert(whole.data.end(), part.data.begin(), part.data.end());
            whole.result = part.result;
            whole.sense = part.sense;
        }
        return whole;
    }

    Reply Send(const Bytes& cdb, BYTE direction, Bytes data) const {
        SRB_ExecSCSICmd request = Request(cdb, direction, data);
        m_send(&request);
        return Judge(request, std::move(data));
    }

    SRB_ExecSCSICmd Request(const Bytes& cdb, BYTE direction, Bytes& data) const {
        SRB_ExecSCSICmd request{};
        request.SRB_Cmd = SC_EXEC_SCSI_CMD;
        request.SRB_HaId = static_cast<BYTE>(m_address.adapter);
        request.SRB_Target = static_cast<BYTE>(m_address.target);
        request.SRB_Lun = static_cast<BYTE>(m_address.unit);
        request.SRB_Flags = direction;
        request.SRB_BufLen = data.size();
        request.SRB_BufPointer = data.data();
        request.SRB_SenseLen = 14;
        request.SRB_CDBLen = static_cast<BYTE>(cdb.size());
        std::copy(cdb.begin(), cdb.end(), request.CDBByte);
        return request;
    }

    template <class Block> void Call(Block& block) const { m_send(&block); }

private:
    static Reply Judge(const SRB_ExecSCSICmd& request, Bytes data) {
        char text[40] = "good";
        Reply reply{{}, std::move(data), {}};
        if (request.SRB_Status == SS_ERR && request.SRB_TargStat == TARGET_CHECK) {
            const BYTE* sense = request.SenseArea;
            reply.sense.assign(sense, sense + 14);
            const unsigned missing = sense[3] << 24 | sense[4] << 16 | sense[5] << 8 | sense[6];
            if (sense[2] & 0x20) {
                std::snprintf(text, sizeof text, "end, %u missing", missing);
                reply.data.resize(reply.data.size() - missing);
            } else {
                std::snprintf(text, sizeof text, "%X/%02X%02X", sense[2], sense[12], sense[13]);
            }
        } else if (request.SRB_Status != SS_COMP || request.SRB_TargStat != TARGET_GOOD) {
            std::snprintf(text, sizeof text, "status %02X", request.SRB_Status);
        }
        reply.result = text;
        return reply;
    }

    platform::ScannerAddress m_address;
    HMODULE m_library;
    SendASPI32CommandFunction m_send;
};

class ScannerTest : public testing::Test {
protected:
    ScannerTest() { platform::Reset(); }
};

constexpr char LoadSheet[] = "31 01 00 00 00 00 00 00 00 00", EjectSheet[] = "31 00 00 00 00 00 00 00 00 00",
               TestUnitReady[] = "00 00 00 00 00 00", SetWindow[] = "24 00 00 00 00 00 00 00 34 00",
               ScanOne[] = "1B 00 00 00 01 00", ScanTwo[] = "1B 00 00 00 02 00", DefineMode[] = "D6 10 00 00 14 00",
               Rescan[] = "C3 00 00 00 01 00", Discard[] = "C4 00 00 00 01 00", StopBatch[] = "D8 00 00 00 00 00";
