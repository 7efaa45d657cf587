// A scanned page, as the driver describes and delivers it
#pragma once
#include "host/next_module.h"
#include <optional>

namespace host {

struct Barcode {
    int type = 0;
    std::string text;
    int x = 0, y = 0, width = 0, length = 0; // pixels of the page

    std::string Describe() const; // Code 39 "AB-12" at 236, 531, size 270 x 118
    bool operator==(const Barcode&) const = default;
};

struct Page {
    int width = 0, length = 0;
    int samples = 1, bits = 8; // a pixel; bits of a sample
    int photometric = 0;       // 0: 0 is white, 1: 0 is black, 2: red, green and blue
    int compression = 1;       // 6: the data are a JPEG picture
    double xResolution = 0, yResolution = 0;
    bool back = false;
    std::vector<unsigned char> data;

    std::optional<int> turn; // degrees clockwise by which the text lay turned; none: not recognised
    std::string printed;     // by the imprinter, or into the image
    std::vector<Barcode> barcodes;
    bool isImage = true;    // false: it only stands for a separator
    bool separates = false; // a new job begins behind it

    bool IsJpeg() const { return compression == 6; }
    size_t LineBytes() const { return (size_t(width) * samples * bits + 7) / 8; }
    std::string Describe() const; // "1653 x 2338, grey 8 bit, 200 dpi", then its turn and its printed text
    bool operator==(const Page&) const = default;
};

class PageReader {
public:
    explicit PageReader(Driver& driver);
    bool Read(Page& page); // false: the feeder is empty
private:
    void Hear(const Told& told);
    void ReadData();

    Driver& m_Driver;
    Page m_Page;
    Barcode m_Barcode; // as far as it has been told
    NextModule m_Next;
};

} // namespace host
