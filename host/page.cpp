#include "host/page.h"
#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <utility>

namespace host {

namespace {
enum TagId {
    ImageWidth = 256,
    ImageLength = 257,
    BitsPerSample = 258,
    Compression = 259,
    PhotoMetric = 262,
    SamplesPerPixel = 277,
    XResolution = 282,
    YResolution = 283,
    JobSepDetected = 1448,
    BarDataType = 1730,
    BarDataXPosition = 1731,
    BarDataYPosition = 1732,
    BarDataWidth = 1733,
    BarDataLength = 1734,
    BarDataText = 1735,
    LastPageSide = 1791,
    RecognizedAngle = 1841,
    LastPageEndorser = 5086
};
constexpr int NoPaper = 1;

constexpr struct BarType {
    int code;
    const char* name;
} BarTypes[] = {{1, "EAN-8"},      {2, "EAN-13"},   {3, "Code 39"}, {4, "Interleaved 2 of 5"},
                {10, "Patch III"}, {12, "Codabar"}, {13, "UPC-E"},  {14, "Code 93"},
                {15, "Code 128"},  {18, "UPC-A"},   {31, "PDF417"}};

// What is on the paper must neither break the line nor drive the terminal.
std::string Quoted(const std::string& text) {
    std::string quoted = "\"";
    for (const char character : text) {
        char code[5];
        std::snprintf(code, sizeof code, "\\x%02X", static_cast<unsigned char>(character));
        if (character == '"' || character == '\\') quoted += '\\';
        quoted += std::iscntrl(static_cast<unsigned char>(character)) ? code : std::string(1, character);
    }
    return quoted + '"';
}

// A level that the host has opened. An error within closes it too: the driver would refuse the next page.
class Level {
public:
    Level(Driver& driver, Message open, Message close) : m_Driver(driver), m_Close(close) {
        ModuleRecord record{};
        driver.Send(open, 0, &record);
    }
    Level(const Level&) = delete;
    ~Level() {
        if (m_bOpen) m_Driver.Ask(m_Close);
    }
    void Close() {
        m_bOpen = false;
        m_Driver.Send(m_Close);
    }

private:
    Driver& m_Driver;
    Message m_Close;
    bool m_bOpen = true;
};
} // namespace

std::string Barcode::Describe() const {
    const auto known = std::ranges::find(BarTypes, type, &BarType::code);
    return (known != std::end(BarTypes) ? known->name : "type " + std::to_string(type)) + ' ' + Quoted(text) + " at " +
           std::to_string(x) + ", " + std::to_string(y) + ", size " + std::to_string(width) + " x " +
           std::to_string(length);
}

std::string Page::Describe() const {
    const std::string kind = samples == 3 ? "colour " : bits == 1 ? "black and white " : "grey ";
    std::string text = std::to_string(width) + " x " + std::to_string(length) + ", " + kind +
                       std::to_string(samples * bits) + " bit, " + std::to_string(std::lround(xResolution)) + " dpi";
    if (turn) text += ", text lay at " + std::to_string(*turn) + " degrees";
    if (!printed.empty()) text += ", printed " + Quoted(printed);
    return text;
}

PageReader::PageReader(Driver& driver) : m_Driver(driver), m_Next(driver, [this](const Told& told) { Hear(told); }) {}

void PageReader::Hear(const Told& told) {
    if (told.message == Message::BarDataReady) return m_Page.barcodes.push_back(std::exchange(m_Barcode, {}));
    const int value = int(told.number);
    switch (told.tag) {
    case ImageWidth: m_Page.width = value; break;
    case ImageLength: m_Page.length = value; break;
    case BitsPerSample: m_Page.bits = value; break;
    case SamplesPerPixel: m_Page.samples = value; break;
    case PhotoMetric: m_Page.photometric = value; break;
    case Compression: m_Page.compression = value; break;
    case XResolution: m_Page.xResolution = told.number; break;
    case YResolution: m_Page.yResolution = told.number; break;
    case LastPageSide: m_Page.back = value != 0; break;
    case RecognizedAngle: m_Page.turn = value > 0 ? std::optional((value - 1) * 90) : std::nullopt; break;
    case LastPageEndorser: m_Page.printed = told.text; break;
    case BarDataType: m_Barcode.type = value; break;
    case BarDataText: m_Barcode.text = told.text; break;
    case BarDataXPosition: m_Barcode.x = value; break;
    case BarDataYPosition: m_Barcode.y = value; break;
    case BarDataWidth: m_Barcode.width = value; break;
    case BarDataLength: m_Barcode.length = value; break;
    default: break;
    }
}

void PageReader::ReadData() {
    m_Driver.Send(Message::ForwardTags);
    m_Page.data.reserve(m_Page.LineBytes() * size_t(m_Page.length) + LargestBlock); // the last request needs room too
    for (;;) {
        const int answer = ReadBlock(m_Driver, m_Page.data);
        m_Page.isImage = Driver::ErrorCode(answer) != BatchSeparation;
        if (Driver::ErrorCode(answer) == EndOfZone || !m_Page.isImage) return;
        m_Driver.Check(answer);
    }
}

bool PageReader::Read(Page& page) {
    m_Page = {.data = std::move(page.data)}; // the last page's memory serves again
    m_Page.data.clear();
    Level stack(m_Driver, Message::NewStack, Message::EndStack);
    int answer = 0;
    m_Driver.Send(Message::IsPaperLoaded, 1, &answer);
    if (answer != NoPaper) {
        Level onePage(m_Driver, Message::NewPage, Message::EndPage);
        Level zone(m_Driver, Message::NewZone, Message::EndZone);
        ReadData();
        zone.Close();
        onePage.Close();
    }
    stack.Close();
    // Of a separator sheet that is scanned like any other, the driver tells only now.
    m_Page.separates = !m_Page.isImage || m_Driver.GetLong({"JobSepDetected", JobSepDetected}) != 0;
    page = std::move(m_Page);
    return answer != NoPaper;
}

} // namespace host
