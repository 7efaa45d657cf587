#include "host/page.h"
#include <algorithm>
#include <cmath>

namespace host {

namespace {
enum TagId { ImageWidth = 256, ImageLength = 257, BitsPerSample = 258, PhotoMetric = 262,
             SamplesPerPixel = 277, XResolution = 282, YResolution = 283, LastPageSide = 1791 };
constexpr int NoPaper = 1;
constexpr size_t LargestBlock = 0xFFFF;
} // namespace

std::string Page::Describe() const {
    const std::string kind = samples == 3 ? "colour " : bits == 1 ? "black and white " : "grey ";
    return std::to_string(width) + " x " + std::to_string(length) + ", " + kind + std::to_string(samples * bits) +
           " bit, " + std::to_string(std::lround(xResolution)) + " dpi";
}

PageReader::PageReader(Driver& driver) : m_Driver(driver) {
    m_Driver.SetNextModule({Receive, 0, reinterpret_cast<InstanceRecord*>(this), 0});
}

int PageReader::Receive(InstanceRecord* self, int message, intptr_t parameter1, intptr_t parameter2) {
    auto& reader = *reinterpret_cast<PageReader*>(self);
    const int tag = parameter1 & 0xFFFF;
    switch (Message(message)) {
    case Message::NewStack:
    case Message::NewPage:
    case Message::NewZone: // each level has a module of its own: here always this one
        *reinterpret_cast<ModuleRecord*>(parameter2) = {Receive, 0, self, 0};
        break;
    case Message::SetLong: reader.Describe(tag, int(parameter2)); break;
    case Message::SetRational: {
        const auto value = reinterpret_cast<const int*>(parameter2);
        if (value[1]) reader.Describe(tag, double(value[0]) / double(value[1]));
        break;
    }
    default: break;
    }
    return 0;
}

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
        const size_t filled = m_Page.data.size();
        m_Page.data.resize(filled + LargestBlock);
        const int answer = m_Driver.Ask(Message::Data, LargestBlock, m_Page.data.data() + filled);
        m_Page.data.resize(filled + size_t(std::max(answer, 0)));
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
