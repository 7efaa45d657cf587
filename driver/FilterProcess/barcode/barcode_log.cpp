#include "driver/FilterProcess/barcode/barcode_log.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/handle_holder.h"

// Control characters stand as ^A to ^_, so that a page stays on its line.
static std::string Field(const std::string& text) {
    std::string field = "\"";
    for (const char character : text) {
        const bool isControl = static_cast<unsigned char>(character) < ' ';
        if (isControl || character == '^') field += '^';
        if (character == '"') field += '"';
        field += isControl ? char(character + '@') : character;
    }
    return field + '"';
}

void AppendToBarcodeLog(const std::string& path, std::span<const Barcode> barcodes) {
    if (path.empty() || barcodes.empty()) return;
    std::string line = Field(LocalDateAndTime(" "));
    for (const Barcode& barcode : barcodes) line += ',' + Field(barcode.text.value_or("error"));
    line += "\r\n";

    const CHandleHolder file(
        CreateFileA(path.c_str(), GENERIC_WRITE, 0, nullptr, OPEN_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr));
    if (file.IsInvalid()) return;
    const DWORD end = SetFilePointer(file.Get(), 0, nullptr, FILE_END);
    DWORD written = 0;
    if (WriteFile(file.Get(), line.data(), DWORD(line.size()), &written, nullptr) && written == line.size()) return;
    WriteDriverLogF("The barcodes of a page could not be written to %s", path.c_str());
    SetFilePointer(file.Get(), LONG(end), nullptr, FILE_BEGIN); // the next page's would go on in half a line
    SetEndOfFile(file.Get());
}
