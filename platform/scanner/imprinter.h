// The scanner's imprinter: a text with up to two counters, printed on each sheet.
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <string>

namespace platform {

class Imprinter {
public:
    // The parameter page that the host writes and reads back: the text is at [6], the rules of the counters at [77].
    using Page = std::array<std::uint8_t, 90>;
    // Year (two bytes), month, day, hour, minute, second.
    using Clock = std::array<std::uint8_t, 7>;

    Page page{0, 0, 0, 0, 0x34, 84}; // the counters in its text go on with each sheet
    Clock clock{};
    bool formsText = false; // for each sheet, on the paper or only for the host
    bool newFile = false;   // the next sheet begins a new file

    void PassSheet();
    const std::string& Printed() const { return m_Printed; } // on the latest sheet

private:
    std::string Text() const;
    std::string OnPaper(const std::string& text) const;
    std::string DateOrTime(std::string_view token) const;

    std::string m_Printed;
};

} // namespace platform
