#include "platform/makers/korip_area.h"
#include "platform/library_table.h"
#include "platform/makers/korip_errors.h"
#include "platform/makers/sheet_on_page.h"
#include <cstring>

namespace {
using korip::Area;
using platform::Raster;

int CountPlanes(const IMAGEINFO& image) { return image.lRGBOrder == 1 ? image.lSpp : 1; }

Raster PlaneOf(const IMAGEINFO& image, int plane) {
    const int planes = CountPlanes(image);
    korip::Require(image.lpBuffer && planes > 0);
    const int depth = image.lBps * image.lSpp / planes;
    korip::Require(1LL * image.lWidth * depth <= 8LL * image.lSync);
    return {image.lpBuffer + plane * image.lSync, planes * image.lSync, image.lWidth, image.lHeight, depth, depth == 1};
}

thread_local platform::SlantedEdges g_Edges;

// Edges against the black ground need no thresholds.
template <bool IsSheetsBox> const Area* FindArea(const IMAGEINFO* image, korip::WidthRecord*) {
    thread_local Area area;
    std::optional<platform::PaperBox> box;
    korip::Attempt([&] {
        const Raster green = PlaneOf(*image, CountPlanes(*image) / 2);
        korip::Require(green.depth == 1 || image->lBps == 8);
        const platform::PageArea whole{0, 0, green.width, green.height, true};
        const int room = image->lXResolution * 20 / 254; // 2 mm, which border removal whitens beside the ground
        box = IsSheetsBox ? FindPaperBox(green, whole) : FindSheet(green, room);
    });
    g_Edges = box ? box->edges : platform::SlantedEdges{};
    if (!box) return nullptr;
    area = {box->x, box->y, box->width, box->height};
    return &area;
}

void GetEdges(platform::SlantedEdges* edges) { *edges = g_Edges; }

bool Holds(const Raster& image, const Area& area) {
    return area.x >= 0 && area.y >= 0 && area.width >= 0 && area.height >= 0 && area.width <= image.width - area.x &&
           area.height <= image.height - area.y;
}

// Whole bytes where they begin alike, which all but 1-bit pixels do
void CopyBits(std::uint8_t* target, int targetBit, const std::uint8_t* source, int sourceBit, int count) {
    int done = 0;
    if (targetBit % 8 == 0) {
        std::uint8_t* const to = target + targetBit / 8;
        const std::uint8_t* const from = source + sourceBit / 8;
        const int shift = sourceBit % 8, bytes = count / 8;
        if (shift == 0)
            std::memcpy(to, from, bytes);
        else
            for (int i = 0; i < bytes; ++i) to[i] = std::uint8_t(from[i] << shift | from[i + 1] >> (8 - shift));
        done = 8 * bytes;
    }
    for (int to = targetBit + done, from = sourceBit + done; done < count; ++done, ++to, ++from) {
        const int mask = 0x80 >> to % 8;
        target[to / 8] =
            std::uint8_t(source[from / 8] << from % 8 & 0x80 ? target[to / 8] | mask : target[to / 8] & ~mask);
    }
}

int CopyArea(IMAGEINFO* destination, IMAGEINFO* source, korip::ClipRecord* record) {
    return korip::Attempt([&] {
        const Area &from = record->area, to{record->originX, record->originY, from.width, from.height};
        korip::Require(CountPlanes(*destination) == CountPlanes(*source));
        for (int plane = 0; plane < CountPlanes(*source); ++plane) {
            const Raster in = PlaneOf(*source, plane), out = PlaneOf(*destination, plane);
            korip::Require(in.depth == out.depth && Holds(in, from) && Holds(out, to));
            for (int y = 0; y < from.height; ++y)
                CopyBits(out.Line(to.y + y), to.x * in.depth, in.Line(from.y + y), from.x * in.depth,
                         from.width * in.depth);
        }
    });
}

using platform::Export;
[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({korip::FileName,
                               platform::SharedFiles,
                               {Export(korip::DetectWidth, FindArea<false>), Export(korip::DetectWaku, FindArea<false>),
                                Export(korip::DetectInBox, FindArea<true>), Export(korip::GetPaperEdges, GetEdges),
                                Export(korip::ClipView, CopyArea)}});
} // namespace
