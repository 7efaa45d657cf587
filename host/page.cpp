#include "host/page.h"
#include <algorithm>
#include <cmath>

namespace host {

namespace {
enum TagId {
    ImageWidth = 256,
    ImageLength = 257,
    BitsPerSample = 258,
    PhotoMetric = 262,
    SamplesPerPixel = 277,
    XResolution = 282,
    YResolution = 283,
    LastPageSide = 1791
};
constexpr int NoPaper = 1;
} // namespace

std::string Page::Describe() const {
    const std::string kind = samples == 3 ? "colour " : bits == 1 ? "black and white " : "grey ";
    return std::to_string(width) + " x " + std::to_string(length) + ", " + kind + std::to_string(samples * bits) +
           " bit, " + std::to_string(std::lround(xResolution)) + " dpi";
}

PageReader::PageReader(Driver& driver)
    : m_Driver(driver), m_Next(driver, [this](const Told& told) { Describe(told.tag, told.number); }) {}

void PageReader::Describe(int tag, double value) {
    switch (tag) {
    case ImageWidth: m_Page.width = int(value); break;
    case ImageLength: m_Page.length = int(value); break;
    case BitsPerSample: m_Page.bits = int(value); break;
    case SamplesPerPixel: m_Page.samples = int(value); break;
    case PhotoMetric: m_Page.photometric = int(value); break;
    case XResolution: m_Page.xResolution = value; break;
    case YResolution: m_Page.yResolution = value; break;
    case LastPageSide: m_Page.back = value != 0; break;
    default: break;
    }
}

void PageReader::ReadData() {
    m_Driver.Send(Message::ForwardTags);
    m_Page.data.reserve(m_Page.LineBytes() * size_t(m_Page.length));
    for (;;) {
        const int answer = ReadBlock(m_Driver, m_Page.data);
        if (Driver::ErrorCode(answer) == EndOfZone) return;
        m_Driver.Check(answer);
    }
}

bool PageReader::Read(Page& page) {
    m_Page = {};
    ModuleRecord level{};
    m_Driver.Send(Message::NewStack, 0, &level);
    int answer = 0;
    m_Driver.Send(Message::IsPaperLoaded, 1, &answer);
    if (answer != NoPaper) {
        m_Driver.Send(Message::NewPage, 0, &level);
        m_Driver.Send(Message::NewZone, 0, &level);
        ReadData();
        m_Driver.Send(Message::EndZone);
        m_Driver.Send(Message::EndPage);
    }
    m_Driver.Send(Message::EndStack);
    page = std::move(m_Page);
    return answer != NoPaper;
}

} // namespace host
