// Leptonica goes by Latin lower case, in which more strokes reach above the line than below it.
#include "platform/makers/zuk20.h"
#include "platform/library_table.h"
#include "platform/makers/leptonica.h"

namespace zuk20 {

namespace {
constexpr int Recognised = 0, NotRecognised = 1;

int Orientation(const Page& page) {
    const platform::PixPtr pix = platform::ToPix(page.pixels, page.lineBytes, page.width, page.height, 1);
    float up = 0, left = 0;
    int orientation = L_TEXT_ORIENT_UNKNOWN;
    if (pixOrientDetect(pix.get(), &up, &left, 0, 0) == 0) makeOrientDecision(up, left, 0, 0, &orientation, 0);
    return orientation;
}

int Recognize(const Page* page, int* degrees) {
    try {
        switch (Orientation(*page)) {
        case L_TEXT_ORIENT_UP: *degrees = 0; return Recognised;
        case L_TEXT_ORIENT_RIGHT: *degrees = 90; return Recognised;
        case L_TEXT_ORIENT_DOWN: *degrees = 180; return Recognised;
        case L_TEXT_ORIENT_LEFT: *degrees = 270; return Recognised;
        default: return NotRecognised;
        }
    } catch (const std::bad_alloc&) {
        return NotRecognised;
    }
}

[[maybe_unused]] const bool registered =
    platform::RegisterLibrary({FileName, platform::SharedFiles, {platform::Export(OcrRecognizeDirection, Recognize)}});
} // namespace

} // namespace zuk20
