// Gamma tables and dither patterns from files that the user picks, and the endorser's counters as one text
#include "KorClassLib/throw_error.h"
#include "platform/isis.h"
#include "sdklib/controls/file_buttons.h"
#include "sdklib/driver_base.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/tag_base.h"
#include "sdklib/tags/tag_text.h"
#include <algorithm>
#include <cctype>

namespace {
struct FileKind {
    const char* name;
    const char* pattern;
};

// A text file of the host system: each line ends with a carriage return and a line feed.
class LineFile {
public:
    explicit LineFile(const std::string& path) : m_File(isis::OpenFile(path.c_str())) {
        if (m_File < 0) ThrowError(PixError::CannotOpen);
    }
    LineFile(const LineFile&) = delete;
    ~LineFile() { isis::CloseFile(m_File); }

    std::string ReadLine() {
        constexpr size_t LongestLine = 77;
        std::string line;
        char letter;
        while (Read(letter) && letter != '\r') {
            if (line.size() == LongestLine) ThrowError(PixError::Parameter);
            line += letter;
        }
        Read(letter);
        return line;
    }

private:
    bool Read(char& letter) {
        const int count = isis::ReadFile(m_File, &letter, 1);
        if (count < 0) ThrowError(count);
        return count == 1;
    }
    const int m_File;
};

// Takes the digits at the start; the caller tells what stands between two numbers.
class Numbers {
public:
    explicit Numbers(const std::string& line) : m_Line(line) {}
    int Next() { // behind one separator
        if (m_nRead++ > 0) ++m_Position;
        m_nDigits = 0;
        unsigned value = 0;
        for (; m_Position < m_Line.size() && std::isdigit(static_cast<unsigned char>(m_Line[m_Position]));
             ++m_Position) {
            value = value * 10 + (m_Line[m_Position] - '0');
            ++m_nDigits;
        }
        return static_cast<int>(value);
    }
    bool HadDigits() const { return m_nDigits > 0; }

private:
    const std::string& m_Line;
    size_t m_Position = 0;
    int m_nRead = 0, m_nDigits = 0;
};

std::string AskForFile(SDKDriverBaseC& driver, HWND owner, const FileKind& kind) { // empty: cancelled
    const std::string filter = Translate(&driver, kind.name) + '\0' + kind.pattern + '\0' +
                               Translate(&driver, "All Files (*.*)") + '\0' + "*.*" + '\0';
    char path[261] = "";
    OPENFILENAMEA request{};
    request.lStructSize = sizeof request;
    request.hwndOwner = owner;
    request.lpstrFilter = filter.c_str();
    request.nFilterIndex = 1;
    request.lpstrFile = path;
    request.nMaxFile = sizeof path;
    request.Flags = OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST;
    return GetOpenFileNameA(&request) ? path : "";
}

void CheckOffered(SDKTagBaseC* tag, int value) {
    if (!tag) return;
    const Choice choice = tag->GetChoice();
    for (int entry = 0; entry < choice.GetCount(); ++entry)
        if (choice.GetLong(entry) == value) return;
    ThrowError(PixError::Parameter);
}
void SetIfThere(SDKTagBaseC* tag, int value) {
    if (tag) tag->SetLong(0, value);
}
void SetList(SDKTagBaseC& tag, const std::vector<unsigned short>& values) {
    tag.SetLength(static_cast<int>(values.size()));
    for (size_t i = 0; i < values.size(); ++i) tag.SetLong(static_cast<int>(i), values[i]);
}

// What one size allows may depend on the other.
void SetPatternSize(SDKTagBaseC* widthTag, int width, SDKTagBaseC* heightTag, int height) {
    if (!widthTag || !heightTag) {
        if (width != height) ThrowError(PixError::Parameter);
        CheckOffered(widthTag, width);
        CheckOffered(heightTag, height);
        return;
    }
    try {
        CheckOffered(widthTag, width);
        widthTag->SetLong(0, width);
        CheckOffered(heightTag, height);
    } catch (int) {
        CheckOffered(heightTag, height);
        heightTag->SetLong(0, height);
        CheckOffered(widthTag, width);
    }
}
} // namespace

int SDKDriverBaseC::GammaFileDialog(SDKTagBaseC& table, SDKTagBaseC* count, HWND owner) {
    const std::string path = AskForFile(*this, owner, {"Gamma Table (*.PXG)", "*.pxg"});
    if (path.empty()) return PixError::Cancelled;
    LineFile file(path);
    file.ReadLine();
    const std::string header = file.ReadLine();
    const int length = Numbers(header).Next();
    if (length < 0 || length > SDKTagBaseC::MaxLength) ThrowError(PixError::Parameter);
    CheckOffered(count, length);
    SetIfThere(count, length);
    table.SetLength(length);
    for (int i = 0; i < length; ++i) {
        const std::string line = file.ReadLine();
        Numbers numbers(line);
        const int value = numbers.Next() & 0xFFFF;
        if (!numbers.HadDigits()) ThrowError(PixError::Parameter); // the entries before stay
        table.SetLong(i, value);
    }
    return 0;
}

int SDKDriverBaseC::DitherFileDialog(SDKTagBaseC& pattern, SDKTagBaseC* heightTag, SDKTagBaseC* widthTag, HWND owner) {
    const std::string path = AskForFile(*this, owner, {"Dither Pattern (*.PXH)", "*.pxh"});
    if (path.empty()) return PixError::Cancelled;
    LineFile file(path);
    file.ReadLine();
    const std::string header = file.ReadLine();
    Numbers size(header);
    const int width = size.Next(), height = size.Next();
    constexpr int MostValues = 1024;
    if (width < 0 || height < 0 || width > MostValues || height > MostValues || width * height > MostValues)
        ThrowError(PixError::Parameter);
    SetPatternSize(widthTag, width, heightTag, height);

    std::vector<unsigned short> values;
    for (int row = 0; row < height; ++row) {
        const std::string line = file.ReadLine();
        Numbers numbers(line);
        for (int column = 0; column < width; ++column) values.push_back(static_cast<unsigned short>(numbers.Next()));
    }
    SetIfThere(widthTag, width);
    SetIfThere(heightTag, height);
    SetList(pattern, values);
    return 0;
}

// The numbers of a table and of what describes it lie a fixed distance apart.
int SDKDriverBaseC::ReadGammaFile(int id, HWND owner) {
    return GammaFileDialog(FindTag(id), FindTagNE(id - 16), owner);
}
int SDKDriverBaseC::ReadDitherFile(int id, HWND owner) {
    SDKTagBaseC& pattern = FindTag(id);
    if (id != TableTag::DitherA && id != TableTag::DitherB) ThrowError(PixError::Parameter); // it would become a list
    return DitherFileDialog(pattern, FindTagNE(id - 48), FindTagNE(id - 16), owner);
}

// Scanners that take tables have them sent by their driver.
int SDKDriverBaseC::SendGamma(int id) { return FindTag(id), 0; }
int SDKDriverBaseC::SendDither(int id) { return FindTag(id), 0; }

// ---- Counters ----

static bool WaitWhileScanning(const SDKDriverBaseC& driver) {
    for (int i = 0; driver.m_bScanning && i < 10; ++i) Sleep(500);
    return !driver.m_bScanning;
}

std::string SDKDriverBaseC::GetCounterTags() {
    if (!m_pTag5777) ThrowError(PixError::Parameter);
    std::vector<int> counters;
    if (m_pTag5777->GetLong(0) == 1) { // what the last page carried
        if (m_pEndorserIncStartTag) counters.push_back(m_aKeptCounters[0] + 1);
        if (m_pTag1770)
            counters.insert(counters.end(), {m_aKeptCounters[1] + 1, m_aKeptCounters[2], m_aKeptCounters[3]});
    } else {
        WaitWhileScanning(*this);
        if (m_pEndorserIncStartTag) counters.push_back(m_pEndorserIncStartTag->GetLong(0));
        if (m_pTag1770)
            for (SDKTagBaseC* tag : {m_pTag1770, m_pTag1771, m_pTag1772}) counters.push_back(tag ? tag->GetLong(0) : 0);
    }
    std::string text;
    for (int counter : counters) text += (text.empty() ? "" : ",") + ToText(counter);
    return text;
}

void SDKDriverBaseC::SetCounterTags(const std::string& text) {
    if (!m_pTag5777 || !WaitWhileScanning(*this)) ThrowError(PixError::Parameter);
    if (m_pTag5777->GetLong(0) == 0) return;
    std::string rest = text;
    const auto setNext = [&](SDKTagBaseC* tag) {
        if (!tag || rest.empty()) return;
        tag->SetLong(0, ReadNumber(rest));
        rest.erase(0, std::min(rest.find(','), rest.size() - 1) + 1);
    };
    setNext(m_pEndorserIncStartTag);
    if (m_pTag1770)
        for (SDKTagBaseC* tag : {m_pTag1770, m_pTag1771, m_pTag1772}) setNext(tag);
}
