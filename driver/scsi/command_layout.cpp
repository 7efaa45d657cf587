#include "driver/scsi/command_layout.h"
#include "driver/log/driver_log.h"
#include "sdklib/debug_log.h"
#include <algorithm>
#include <string>

SDKCmdC::SDKCmdC(const char* name, std::span<const SDKCmdFieldC> fields, int length)
    : m_Name(name), m_Fields(fields), m_Buffer(length) {
    for (const SDKCmdFieldC& field : fields)
        if (field.initial != 0) SetField(field, field.initial);
}

void SDKCmdC::CopyFrom(ConstBytes bytes) {
    std::copy_n(bytes.begin(), std::min(bytes.size(), m_Buffer.size()), m_Buffer.begin());
}

unsigned SDKCmdC::GetField(const SDKCmdFieldC& field) const {
    const unsigned char* bytes = &m_Buffer[field.offset];
    if (field.type == CMDType::Bits) return (*bytes & field.mask) >> field.Shift();
    unsigned value = 0;
    for (int i = 0; i < field.size; ++i) value = value << 8 | bytes[i];
    return value;
}

void SDKCmdC::SetField(const SDKCmdFieldC& field, unsigned value) {
    unsigned char* bytes = &m_Buffer[field.offset];
    if (field.type == CMDType::Bits) *bytes = (*bytes & ~field.mask) | (value << field.Shift() & field.mask);
    for (int i = field.size; i-- > 0; value >>= 8) bytes[i] = static_cast<unsigned char>(value);
}

namespace {
std::string DescribeField(const SDKCmdFieldC& field, unsigned value) {
    static constexpr const char* Words[] = {"", "byte", "word", "3", "dword", "btfld", "bit"};
    if (field.type == CMDType::Container) return FormatText("%-3d btfld %-25s %-10s ", field.offset, "", "");
    if (field.type == CMDType::Area)
        return FormatText("%-3d %-3d   %-25s %10s ", field.offset, field.size, field.name, "");
    return FormatText("%-3d %-5s %-25s %-10d ", field.offset, Words[static_cast<int>(field.type)], field.name,
                      static_cast<int>(value));
}

// Up to four bytes in hex, as wide as four, then as text
std::string DescribeBytes(ConstBytes bytes) {
    std::string hex, text;
    for (const unsigned char byte : bytes) {
        hex += FormatText("%02x ", byte);
        text += byte >= 0x20 && byte < 0x80 ? static_cast<char>(byte) : '.';
    }
    hex.resize(12, ' ');
    return hex + text;
}
} // namespace

void SDKCmdC::DumpCdb(int category) const {
    if (!IsSDKDebugOn(category)) return;
    static constexpr char Rule[] = "--- ----- ------------------------- ---------- ----------- -----\n";
    SDKDebugPrint(category, "Dump of \"%s\" (%d bytes):\n", m_Name, static_cast<int>(m_Buffer.size()));
    SDKDebugPrint(category, "Off Size  Name                      Decimal    Bytes       Ascii\n");
    SDKDebugPrint(category, Rule);
    for (const SDKCmdFieldC& field : m_Fields) {
        std::string line = DescribeField(field, field.type == CMDType::Area ? 0 : GetField(field));
        ConstBytes rest = GetBuffer().subspan(field.offset, field.size);
        if (field.type != CMDType::Bits) line += DescribeBytes(rest.first(std::min<std::size_t>(4, rest.size())));
        while (rest.size() > 4) {
            SDKDebugPrint(category, "%s\n", line.c_str());
            rest = rest.subspan(4);
            line = std::string(47, ' ') + DescribeBytes(rest.first(std::min<std::size_t>(4, rest.size())));
        }
        SDKDebugPrint(category, "%s\n", line.c_str());
    }
    SDKDebugPrint(category, Rule);
}
