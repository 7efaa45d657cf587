// The simulated document scanner: it takes the commands that a real one of the family takes, and tests play its
// operator. Every function may be called from any thread.
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/scanner/imprinter.h"
#include "platform/scanner/paper_path.h"
#include "platform/scanner/sense.h"
#include "platform/scanner/sheets.h"

namespace platform {

// Of the data of a command: none, to the host, to the scanner.
enum class Direction { None, Read, Write };

inline constexpr std::size_t SenseSize = 14;

struct Outcome {
    bool good = true;
    std::size_t moved = 0;                       // bytes of data
    std::array<std::uint8_t, SenseSize> sense{}; // only when not good
};

struct CommandRecord {
    std::string name; // "SCAN", "POS 1", "MODE 32"
    std::vector<std::uint8_t> cdb;
    std::vector<std::uint8_t> data; // both directions; pixels are left out
    std::size_t moved = 0;
    bool good = false;
};

// Strikes once, at the n-th command of that name from now. A jam, an open cover or a double feed comes after the
// sheet has moved and takes it out of the path; any other fault takes the place of the command's effect.
struct Fault {
    std::string command;
    Sense sense;
    int time = 1;
    std::size_t afterBytes = 0; // data that still arrive
};

struct PanelKeys {
    bool start = false;
    bool stop = false;
    bool manualFeed = false;
    bool countOnly = false;
    bool newFile = false;
};

// The scanners of the family that it can play
inline constexpr const char* Products[] = {"TQ-7730X", "TQ-3410", "TQ-5520"};

class Scanner {
public:
    explicit Scanner(std::string product = Products[0]);

    // The host's side: one command with its data.
    Outcome Execute(std::span<const std::uint8_t> cdb, Direction direction, std::uint8_t* data, std::size_t size);

    // The operator's side.
    void AddSheet(Sheet sheet = {});
    void AddSheets(std::vector<Sheet> sheets);
    void EmptyFeeder();
    void HoldKeys(PanelKeys keys);  // until the next call
    void PressKeys(PanelKeys keys); // seen by the next read of the panel only

    // What a test can make happen.
    void SetFault(Fault fault);
    void SetUnitAttention();
    void SetNotReady(int times);
    void SetHardwareError(std::uint32_t code); // what the diagnosis reports
    void SetDelay(int milliseconds);           // of each command; the bus waits that long
    int Delay() const;
    void BeforeCommand(std::function<void(const std::string& name)> action); // may use the scanner and the driver

    // What comes over a bad cable: it gets each answer of a command, and may not use the scanner.
    using Line = std::function<void(const std::string& name, std::span<std::uint8_t> answer, Outcome& outcome)>;
    void SetLine(Line line);

    // What happened.
    std::vector<CommandRecord> Commands() const;
    std::string CommandNames() const; // "TUR, POS 1, SCAN"
    void ForgetCommands();
    std::vector<EjectedSheet> Ejected() const;

    // The name a command will have in the records; empty when the scanner does not know it.
    static std::string CommandName(std::span<const std::uint8_t> cdb, Direction direction,
                                   std::span<const std::uint8_t> data);

    // Of all scanners since the last call: commands that none of the family understands. The host is at fault.
    static std::vector<std::string> TakeUnfitCommands();

private:
    struct Transfer {
        std::span<const std::uint8_t> cdb;
        Direction direction;
        std::uint8_t* data;
        std::size_t size;
        std::size_t moved = 0;

        void Answer(std::span<const std::uint8_t> bytes);
    };
    struct Command {
        const char* name;
        const char* cdb; // as in the table in scanner.cpp
        Direction direction;
        std::size_t length; // of the data, unless the CDB tells it
        void (Scanner::*run)(Transfer& transfer);
    };
    static const Command Table[];
    static const Command* FindCommand(std::span<const std::uint8_t> cdb, Direction direction, std::size_t size);

    void Run(const std::string& name, Transfer& transfer);
    void RunWithFault(const Command& command, const Fault& fault, Transfer& transfer);
    std::optional<Fault> TakeFault(const std::string& name);
    void Record(const std::string& name, const Transfer& transfer, bool good);

    void TestUnitReady(Transfer& transfer);
    void RequestSense(Transfer& transfer);
    void Inquiry(Transfer& transfer);
    void InquiryOfScanField(Transfer& transfer);
    void Diagnosis(Transfer& transfer);
    void SelectUnits(Transfer& transfer);
    void SetWindow(Transfer& transfer);
    void Eject(Transfer& transfer);
    void Load(Transfer& transfer);
    void Scan(Transfer& transfer);
    void ReadImage(Transfer& transfer);
    void Rescan(Transfer& transfer);
    void Discard(Transfer& transfer);
    void StopBatch(Transfer& transfer);
    void ReadSize(Transfer& transfer);
    void ReadMargins(Transfer& transfer);
    void PaperSensor(Transfer& transfer);
    void ReadPanel(Transfer& transfer);
    void WritePanel(Transfer& transfer);
    void ReadService(Transfer& transfer);
    void WriteService(Transfer& transfer);
    GammaTable& GammaTableOf(std::span<const std::uint8_t> cdb);
    void ReadGamma(Transfer& transfer);
    void WriteGamma(Transfer& transfer);
    void ReadShading(Transfer& transfer);
    void ReadPrintedText(Transfer& transfer);
    void ReadScanMode(Transfer& transfer);
    void ReadImprinterMode(Transfer& transfer);
    void DefineMode(Transfer& transfer);
    void DefineScanMode(std::span<const std::uint8_t> page);
    void Accept(Transfer& transfer);

    const std::string m_Product;
    mutable std::mutex m_Lock;
    Imprinter m_Imprinter;
    PaperPath m_Path{m_Imprinter};
    std::array<std::uint8_t, 20> m_ScanMode{0, 0, 0, 0, 0x32, 14};
    std::array<std::uint8_t, 8> m_Panel{};
    std::array<std::uint8_t, 128> m_Service{};
    std::array<std::uint8_t, SenseSize> m_Sense; // of the latest failure, until it is read

    PanelKeys m_HeldKeys;
    std::vector<PanelKeys> m_PressedKeys; // since the panel was read
    std::vector<Fault> m_Faults;
    bool m_UnitAttention = false;
    int m_NotReady = 0;
    std::uint32_t m_HardwareError = 0;
    int m_Delay = 0;
    std::function<void(const std::string&)> m_BeforeCommand;
    Line m_Line;
    std::deque<CommandRecord> m_Commands;
};

} // namespace platform
