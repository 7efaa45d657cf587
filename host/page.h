// A scanned page, as the driver describes and delivers it
#pragma once
#include "host/next_module.h"

namespace host {

struct Page {
    int width = 0, length = 0;
    int samples = 1, bits = 8; // a pixel; bits of a sample
    int photometric = 0;       // 0: 0 is white, 1: 0 is black, 2: red, green and blue
    double xResolution = 0, yResolution = 0;
    bool back = false;
    std::vector<unsigned char> data;

    bool IsJpeg() const { return data.size() > 2 && data[0] == 0xFF && data[1] == 0xD8; }
    size_t LineBytes() const { return (size_t(width) * samples * bits + 7) / 8; }
    std::string Describe() const; // "1653 x 2338, grey 8 bit, 200 dpi"
};

class PageReader {
public:
    explicit PageReader(Driver& driver);
    bool Read(Page& page); // false: the feeder is empty
private:
    void Describe(int tag, double value);
    void ReadData();

    Driver& m_Driver;
    Page m_Page;
    NextModule m_Next;
};

} // namespace host
