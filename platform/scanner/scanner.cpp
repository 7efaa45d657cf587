#include "platform/scanner/scanner.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>
#include <numeric>
#include <stdexcept>
#include <utility>

namespace platform {
namespace {

constexpr std::size_t KeptCommands = 200'000;
constexpr std::size_t KeptData = 256; // of each command; only pixels are longer

constexpr int BestResolution = 600;
constexpr int LowestResolution = 100;
constexpr int LongestWindow = 60 * UnitsPerInch;
constexpr std::uint8_t ImprinterFitted = 0x40;

std::uint32_t Number(const std::uint8_t* bytes, int count) {
    return std::accumulate(bytes, bytes + count, 0U,
                           [](std::uint32_t value, std::uint8_t byte) { return value << 8 | byte; });
}

template <std::size_t Count> std::array<std::uint8_t, Count * 4> Words(const int (&values)[Count]) {
    std::array<std::uint8_t, Count * 4> bytes;
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        bytes[i] = static_cast<std::uint8_t>(static_cast<std::uint32_t>(values[i / 4]) >> (24 - i % 4 * 8));
    }
    return bytes;
}

std::array<std::uint8_t, SenseSize> SenseBytes(const Sense& sense) {
    std::array<std::uint8_t, SenseSize> bytes{0x70, 0, sense.key};
    bytes[7] = 6;
    if (sense.endOfImage) {
        const auto missing = Words({static_cast<int>(sense.missingBytes)});
        bytes[0] = 0xF0;
        bytes[2] = 0x20;
        std::copy(missing.begin(), missing.end(), bytes.begin() + 3);
    }
    bytes[12] = sense.code;
    bytes[13] = sense.qualifier;
    return bytes;
}

constexpr int HexDigit(char digit) {
    if (digit >= '0' && digit <= '9') {
        return digit - '0';
    }
    return digit >= 'A' && digit <= 'F' ? digit - 'A' + 10 : -1;
}

// A CDB as text: hex digits stand for themselves, n for the data's length, any other small letter for any digit.
bool Fits(const char* pattern, std::span<const std::uint8_t> cdb, std::size_t& length) {
    std::size_t told = 0;
    bool tells = false;
    std::size_t nibble = 0;
    for (; *pattern != '\0'; ++pattern) {
        if (*pattern == ' ') {
            continue;
        }
        if (nibble == cdb.size() * 2) {
            return false;
        }
        const int value = cdb[nibble / 2] >> (nibble % 2 == 0 ? 4 : 0) & 0xF;
        ++nibble;
        if (*pattern == 'n') {
            told = told << 4 | static_cast<std::size_t>(value);
            tells = true;
        } else if (HexDigit(*pattern) >= 0 && HexDigit(*pattern) != value) {
            return false;
        }
    }
    length = tells ? told : length;
    return nibble == cdb.size() * 2;
}

struct UnfitCommands {
    std::mutex mutex;
    std::vector<std::string> texts;
};

UnfitCommands& AllUnfitCommands() {
    static UnfitCommands& commands = *new UnfitCommands;
    return commands;
}

// "28 00 90, read, 16 bytes"
void RecordUnfitCommand(std::span<const std::uint8_t> cdb, Direction direction, std::size_t size) {
    std::string text;
    for (const std::uint8_t byte : cdb) {
        char digits[4];
        std::snprintf(digits, sizeof digits, "%02X ", byte);
        text += digits;
    }
    constexpr const char* Names[] = {"no data", "read", "write"};
    text += std::string(Names[static_cast<int>(direction)]) + ", " + std::to_string(size) + " bytes";
    std::fprintf(stderr, "scanner: no such command: %s\n", text.c_str());
    const std::lock_guard lock(AllUnfitCommands().mutex);
    AllUnfitCommands().texts.push_back(std::move(text));
}

bool MovesSheet(const Sense& sense) {
    return sense == PaperJam || sense == CoverOpen || sense == JamInside || sense == DoubleFeed;
}

std::size_t SideIndex(std::uint8_t id) { return id % 2; }

Side SideOf(std::uint8_t id) {
    if (id > 1) {
        throw BadParameter;
    }
    return id == 0 ? Side::Front : Side::Back;
}

} // namespace

const Scanner::Command Scanner::Table[] = {
    {"TUR", "00 00 00 00 00 00", Direction::None, 0, &Scanner::TestUnitReady},
    {"SENSE", "03 00 00 00 0E 00", Direction::Read, 14, &Scanner::RequestSense},
    {"INQ", "12 00 00 00 24 00", Direction::Read, 36, &Scanner::Inquiry},
    {"INQ F0", "12 01 F0 00 1E 00", Direction::Read, 30, &Scanner::InquiryOfScanField},
    {"UNITS", "15 10 00 00 0C 00", Direction::Write, 12, &Scanner::SelectUnits},
    {"SCAN", "1B 00 00 00 nn 00", Direction::Write, 0, &Scanner::Scan},
    {"DIAG", "1C 00 00 00 08 00", Direction::Read, 8, &Scanner::Diagnosis},
    {"WINDOW", "24 00 00 00 00 00 00 00 34 00", Direction::Write, 52, &Scanner::SetWindow},
    {"IMAGE", "28 00 00 00 00 00 nn nn nn 00", Direction::Read, 0, &Scanner::ReadImage},
    {"GAMMA", "28 00 03 00 tt tt 00 01 00 00", Direction::Read, 256, &Scanner::ReadGamma},
    {"GAMMA W", "2A 00 03 00 tt tt 00 01 00 00", Direction::Write, 256, &Scanner::WriteGamma},
    {"SIZE", "28 00 80 00 00 00 00 00 10 00", Direction::Read, 16, &Scanner::ReadSize},
    {"MARGINS", "28 00 80 00 00 01 00 00 10 00", Direction::Read, 16, &Scanner::ReadMargins},
    {"PANEL", "28 00 84 00 00 00 00 00 08 00", Direction::Read, 8, &Scanner::ReadPanel},
    {"PANEL", "28 00 84 00 01 00 00 00 08 00", Direction::Read, 8, &Scanner::ReadPanel},
    {"PANEL W", "2A 00 84 00 00 00 00 00 08 00", Direction::Write, 8, &Scanner::WritePanel},
    {"PAPER", "28 00 8B 00 00 00 00 00 01 00", Direction::Read, 1, &Scanner::PaperSensor},
    {"SERVICE", "28 00 8C 00 00 00 00 00 80 00", Direction::Read, 128, &Scanner::ReadService},
    {"SERVICE W", "2A 00 8C 00 00 00 00 00 80 00", Direction::Write, 128, &Scanner::WriteService},
    {"PRINTED", "28 00 8E 00 00 00 00 00 52 00", Direction::Read, 82, &Scanner::ReadPrintedText},
    {"SHADING", "28 00 90 00 0t rr nn nn nn 00", Direction::Read, 0, &Scanner::ReadShading},
    {"SHADING", "28 00 91 00 0t rr nn nn nn 00", Direction::Read, 0, &Scanner::ReadShading},
    {"POS 0", "31 00 00 00 00 00 00 00 00 00", Direction::None, 0, &Scanner::Eject},
    {"POS 1", "31 01 00 00 00 00 00 00 00 00", Direction::None, 0, &Scanner::Load},
    {"POS 2", "31 02 00 00 00 00 00 00 00 00", Direction::None, 0, &Scanner::Load},
    {"RESCAN", "C3 00 00 00 01 00", Direction::Write, 1, &Scanner::Rescan},
    {"DISCARD", "C4 00 00 00 01 00", Direction::Write, 1, &Scanner::Discard},
    {"GETMODE", "D5 00 32 00 14 00", Direction::Read, 20, &Scanner::ReadScanMode},
    {"GETMODE 34", "D5 10 34 00 5A 00", Direction::Read, 90, &Scanner::ReadImprinterMode},
    {"MODE", "D6 10 00 00 nn 00", Direction::Write, 0, &Scanner::DefineMode},
    {"STOP", "D8 00 00 00 00 00", Direction::None, 0, &Scanner::StopBatch},
    {"STOP", "D8 00 00 00 00 00 00", Direction::None, 0, &Scanner::StopBatch},
    {"KEYS", "E2 00 00 00 00 00 00 00 02 00", Direction::Write, 2, &Scanner::Accept},
    {"KEYS", "E3 00 00 00 00 00 00 00 02 00", Direction::Write, 2, &Scanner::Accept},
};

Scanner::Scanner(std::string product) : m_Product(std::move(product)), m_Sense(SenseBytes({})) {}

const Scanner::Command* Scanner::FindCommand(std::span<const std::uint8_t> cdb, Direction direction, std::size_t size) {
    const auto* found = std::find_if(std::begin(Table), std::end(Table), [&](const Command& command) {
        std::size_t length = command.length;
        return Fits(command.cdb, cdb, length) && command.direction == direction && length == size;
    });
    return found == std::end(Table) ? nullptr : found;
}

std::string Scanner::CommandName(std::span<const std::uint8_t> cdb, Direction direction,
                                 std::span<const std::uint8_t> data) {
    const Command* command = FindCommand(cdb, direction, data.size());
    std::string name = command == nullptr ? "" : command->name;
    if (name == "MODE" && data.size() > 4) {
        char page[4];
        std::snprintf(page, sizeof page, " %02X", data[4] & 0x3F);
        name += page;
    }
    return name;
}

std::vector<std::string> Scanner::TakeUnfitCommands() {
    const std::lock_guard lock(AllUnfitCommands().mutex);
    return std::exchange(AllUnfitCommands().texts, {});
}

void Scanner::Transfer::Answer(std::span<const std::uint8_t> bytes) {
    moved = std::min(bytes.size(), size);
    std::memcpy(data, bytes.data(), moved);
}

Outcome Scanner::Execute(std::span<const std::uint8_t> cdb, Direction direction, std::uint8_t* data, std::size_t size) {
    const std::string name = CommandName(cdb, direction, {data, size});
    std::unique_lock lock(m_Lock);
    if (const auto action = m_BeforeCommand) {
        lock.unlock();
        action(name);
        lock.lock();
    }
    Transfer transfer{cdb, direction, data, size};
    Outcome outcome;
    try {
        Run(name, transfer);
    } catch (const Sense& sense) {
        outcome.good = false;
        outcome.sense = m_Sense = SenseBytes(sense);
    }
    outcome.moved = transfer.moved;
    Record(name, transfer, outcome.good);
    if (m_Line) {
        m_Line(name, {data, direction == Direction::Read ? outcome.moved : 0}, outcome);
    }
    return outcome;
}

void Scanner::Run(const std::string& name, Transfer& transfer) {
    const Command* command = FindCommand(transfer.cdb, transfer.direction, transfer.size);
    if (command == nullptr) {
        const auto sameCode = [&](const Command& known) {
            std::size_t length = 0;
            return Fits(std::string(known.cdb, 2).c_str(), transfer.cdb.first(1), length);
        };
        if (transfer.cdb.empty() || std::none_of(std::begin(Table), std::end(Table), sameCode)) {
            throw UnknownCommand;
        }
        RecordUnfitCommand(transfer.cdb, transfer.direction, transfer.size);
        throw BadCommandField;
    }
    if (const auto fault = TakeFault(name)) {
        RunWithFault(*command, *fault, transfer);
    } else {
        (this->*command->run)(transfer);
    }
}

std::optional<Fault> Scanner::TakeFault(const std::string& name) {
    auto struck = m_Faults.end();
    for (auto i = m_Faults.begin(); i != m_Faults.end(); ++i) {
        if (i->command == name && --i->time <= 0 && struck == m_Faults.end()) {
            struck = i;
        }
    }
    if (struck == m_Faults.end()) {
        return std::nullopt;
    }
    Fault fault = std::move(*struck);
    m_Faults.erase(struck);
    return fault;
}

void Scanner::RunWithFault(const Command& command, const Fault& fault, Transfer& transfer) {
    const bool moves = MovesSheet(fault.sense);
    const bool reads = command.direction == Direction::Read;
    if (moves || (reads && fault.afterBytes > 0)) {
        const std::size_t size = transfer.size;
        if (reads) {
            transfer.size = std::min(size, fault.afterBytes);
        }
        try {
            (this->*command.run)(transfer);
        } catch (const Sense& sense) {
            if (!sense.endOfImage) {
                throw;
            }
        }
        transfer.size = size;
    }
    if (moves) {
        m_Path.Eject(true);
    }
    throw fault.sense;
}

void Scanner::Record(const std::string& name, const Transfer& transfer, bool good) {
    CommandRecord record{name, {transfer.cdb.begin(), transfer.cdb.end()}, {}, transfer.moved, good};
    const std::size_t length = transfer.direction == Direction::Write ? transfer.size : transfer.moved;
    if (length <= KeptData) {
        record.data.assign(transfer.data, transfer.data + length);
    }
    m_Commands.push_back(std::move(record));
    if (m_Commands.size() > KeptCommands) {
        m_Commands.pop_front();
    }
}

void Scanner::Accept(Transfer& transfer) { transfer.moved = transfer.size; }

void Scanner::TestUnitReady(Transfer&) {
    if (std::exchange(m_UnitAttention, false)) {
        throw UnitAttention;
    }
    if (m_NotReady > 0) {
        --m_NotReady;
        throw NotReady;
    }
}

void Scanner::RequestSense(Transfer& transfer) {
    transfer.Answer(m_Sense);
    m_Sense = SenseBytes({});
}

void Scanner::Inquiry(Transfer& transfer) {
    std::array<std::uint8_t, 36> answer{0x06, 0x00, 0x02, 0x02, 0x1F, 0x00, 0x00, 0x10};
    char text[29];
    std::snprintf(text, sizeof text, "%-8.8s%-16.16s%-4.4s", "ORVIK", m_Product.c_str(), "0.02");
    std::copy_n(text, 28, answer.begin() + 8);
    transfer.Answer(answer);
}

void Scanner::InquiryOfScanField(Transfer& transfer) {
    static constexpr std::uint8_t Answer[30] = {
        0x06, 0xF0,           0x00, 0x00, 0x19,       // 25 bytes follow
        0x02, 0x58,           0x02, 0x58, 0x11,       // basic resolutions 600, steps 1
        0x02, 0x58,           0x02, 0x58,             // highest 600
        0x00, 0x64,           0x00, 0x64, 0x01, 0x2C, // lowest 100, standard 300
        0x00, 0x00,           0x1C, 0x20,             // width 7200: 12 inch
        0x00, 0x00,           0x27, 0xEA,             // length 10218: 43.25 cm
        0x00, ImprinterFitted};
    transfer.Answer(Answer);
}

void Scanner::Diagnosis(Transfer& transfer) {
    transfer.Answer(Words({static_cast<int>(0x80000004), static_cast<int>(m_HardwareError)}));
}

void Scanner::SelectUnits(Transfer& transfer) {
    static constexpr std::uint8_t Inches1200[12] = {0, 0, 0, 0, 3, 6, 0, 0, 0x04, 0xB0, 0, 0};
    if (!std::equal(std::begin(Inches1200), std::end(Inches1200), transfer.data)) {
        throw BadParameter;
    }
    Accept(transfer);
}

void Scanner::SetWindow(Transfer& transfer) {
    const std::uint8_t* data = transfer.data;
    const auto number = [data](int offset, int size) { return static_cast<int>(Number(data + offset, size)); };
    Window window;
    window.xResolution = number(10, 2);
    window.yResolution = number(12, 2);
    window.area = {number(14, 4), number(18, 4), number(22, 4), number(26, 4)};
    window.halftone = data[33] == 1;
    window.colour = data[33] == 5;
    window.brightness = data[data[33] == 0 ? 31 : 30]; // line art has a threshold in its place
    window.contrast = data[32];
    window.bitsPerPixel = data[34];
    window.jpegQuality = data[40] == 0x80 ? std::clamp<int>(data[41], 1, 100) : 0;
    window.rotation = number(48, 2);
    window.gamma = (data[50] & 0x08) != 0;

    const auto between = [](int value, int low, int high) { return value >= low && value <= high; };
    const Area& area = window.area;
    const bool valid =
        number(6, 2) == 44 && data[8] <= 3 && between(window.xResolution, LowestResolution, BestResolution) &&
        between(window.yResolution, LowestResolution, BestResolution) && between(area.x, -FieldWidth, FieldWidth) &&
        between(area.width, 0, 2 * FieldWidth) && between(area.y, -LongestWindow, LongestWindow) &&
        between(area.length, 0, LongestWindow) && (data[33] <= 2 || window.colour) &&
        (window.bitsPerPixel == 8 || (window.bitsPerPixel == 1 && !window.colour && window.jpegQuality == 0)) &&
        window.rotation % 90 == 0 && window.rotation < 360;
    if (!valid) {
        throw BadParameter;
    }
    m_Path.windows[SideIndex(data[8])] = window;
    Accept(transfer);
}

void Scanner::Eject(Transfer&) { m_Path.Eject(); }

void Scanner::Load(Transfer&) { m_Path.Load(); }

void Scanner::Scan(Transfer& transfer) {
    std::vector<Side> sides;
    std::transform(transfer.data, transfer.data + transfer.size, std::back_inserter(sides), SideOf);
    const bool both = sides == std::vector{Side::Front, Side::Back};
    if (sides.size() != 1 && !both) {
        throw BadParameter;
    }
    m_Path.Scan(std::move(sides));
    Accept(transfer);
}

void Scanner::ReadImage(Transfer& transfer) {
    try {
        transfer.moved = m_Path.ReadImage(transfer.data, transfer.size);
    } catch (const std::runtime_error&) { // a JPEG stream cannot hold it
        throw BadParameter;
    }
    if (transfer.moved < transfer.size) {
        throw Sense{.endOfImage = true, .missingBytes = static_cast<std::uint32_t>(transfer.size - transfer.moved)};
    }
}

void Scanner::Rescan(Transfer& transfer) {
    m_Path.Rescan(SideOf(transfer.data[0]));
    Accept(transfer);
}

void Scanner::Discard(Transfer& transfer) {
    m_Path.Discard(SideOf(transfer.data[0]));
    Accept(transfer);
}

void Scanner::StopBatch(Transfer&) { m_Path.Stop(); }

void Scanner::ReadSize(Transfer& transfer) {
    const Area area = MeasuredArea(m_Path.MeasuredSheet());
    transfer.Answer(Words({area.x, area.y, area.width, area.length}));
}

void Scanner::ReadMargins(Transfer& transfer) {
    const Margins& margins = m_Path.MeasuredSheet().margins;
    transfer.Answer(Words({margins.left, margins.top, margins.right, margins.bottom}));
}

void Scanner::PaperSensor(Transfer& transfer) {
    const std::uint8_t state = m_Path.HasPaper() ? 1 : 0;
    transfer.Answer({&state, 1});
}

void Scanner::ReadPanel(Transfer& transfer) {
    std::array<std::uint8_t, 8> answer = m_Panel;
    m_PressedKeys.push_back(m_HeldKeys);
    for (const PanelKeys& keys : std::exchange(m_PressedKeys, {})) {
        answer[0] = static_cast<std::uint8_t>(answer[0] | keys.start << 7 | keys.stop << 6);
        answer[1] = static_cast<std::uint8_t>(answer[1] | keys.manualFeed << 2 | keys.countOnly << 1 | keys.newFile);
    }
    transfer.Answer(answer);
}

void Scanner::WritePanel(Transfer& transfer) {
    std::copy_n(transfer.data + 1, 2, m_Panel.begin() + 1);
    std::copy_n(transfer.data + 4, 4, m_Panel.begin() + 4);
    Accept(transfer);
}

void Scanner::ReadService(Transfer& transfer) { transfer.Answer(m_Service); }

// The first word is the factory's adjustment; the host sends it as 0.
void Scanner::WriteService(Transfer& transfer) {
    std::copy_n(transfer.data + 4, 12, m_Service.begin() + 4);
    std::copy_n(transfer.data + 64, 64, m_Service.begin() + 64);
    Accept(transfer);
}

// Grey, red, green and blue; the back side's tables have a bit of their own.
GammaTable& Scanner::GammaTableOf(std::span<const std::uint8_t> cdb) {
    constexpr unsigned Tables[] = {0x8200, 0x9000, 0x8800, 0x8400}, Back = 0x4000;
    const std::uint32_t code = Number(&cdb[4], 2);
    const auto* found = std::find(std::begin(Tables), std::end(Tables), code & ~Back);
    if (found == std::end(Tables)) {
        throw BadCommandField;
    }
    return m_Path.gamma[(code & Back) != 0 ? 1 : 0][static_cast<std::size_t>(found - Tables)];
}

void Scanner::ReadGamma(Transfer& transfer) { transfer.Answer(GammaTableOf(transfer.cdb)); }

void Scanner::WriteGamma(Transfer& transfer) {
    GammaTable& table = GammaTableOf(transfer.cdb);
    std::copy_n(transfer.data, table.size(), table.begin());
    Accept(transfer);
}

void Scanner::ReadShading(Transfer& transfer) {
    std::memset(transfer.data, transfer.cdb[2] == 0x90 ? 0x00 : 0xFF, transfer.size);
    Accept(transfer);
}

void Scanner::ReadPrintedText(Transfer& transfer) {
    const std::string text = m_Imprinter.Printed().substr(0, 80);
    std::array<std::uint8_t, 82> answer{0, static_cast<std::uint8_t>(text.size())};
    std::copy(text.begin(), text.end(), answer.begin() + 2);
    transfer.Answer(answer);
}

void Scanner::ReadScanMode(Transfer& transfer) { transfer.Answer(m_ScanMode); }

void Scanner::ReadImprinterMode(Transfer& transfer) { transfer.Answer(m_Imprinter.page); }

void Scanner::DefineMode(Transfer& transfer) {
    const std::span<const std::uint8_t> page(transfer.data, transfer.size);
    const int code = page.size() > 4 ? page[4] & 0x3F : 0;
    if (page.size() != (code == 0x34 ? 90U : 20U) || page[5] != page.size() - 6) {
        throw BadParameter;
    }
    switch (code) {
    case 0x32: DefineScanMode(page); break;
    case 0x30:
        m_Imprinter.formsText = (page[6] & 0x01) != 0;
        m_Path.settings.keepSides = (page[9] & 0x08) != 0;
        break;
    case 0x34: std::copy(page.begin(), page.end(), m_Imprinter.page.begin()); break;
    case 0x36: // emphasised edges and colours do not show in the simulated picture
        if (page[11] > 3 || page[12] > 3) {
            throw BadParameter;
        }
        m_Path.settings.dropOut = {page[11], page[12]};
        break;
    case 0x37: // only a host that wants a text sets the clock: it may print it into the image itself
        std::copy_n(page.begin() + 6, m_Imprinter.clock.size(), m_Imprinter.clock.begin());
        m_Imprinter.formsText = true;
        break;
    default: throw BadParameter;
    }
    Accept(transfer);
}

void Scanner::DefineScanMode(std::span<const std::uint8_t> page) {
    ScanSettings& settings = m_Path.settings;
    settings.backFirst = page[6] == 3;
    settings.batch = (page[10] & 0x40) != 0;
    settings.measureSheet = (page[10] & 0x20) != 0;
    settings.batchSheets = static_cast<int>(Number(&page[12], 2));
    m_Imprinter.newFile |= (page[14] & 0x80) != 0;
    // The host reads the page and sends it back; "during a scan" and "new file" hold for one sending only.
    std::copy(page.begin(), page.end(), m_ScanMode.begin());
    m_ScanMode[4] &= 0x7F;
    m_ScanMode[14] &= 0x7F;
}

} // namespace platform
