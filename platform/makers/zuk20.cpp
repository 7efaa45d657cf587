// Leptonica goes by Latin lower case, in which more strokes reach above the line than below it.
#include "platform/makers/zuk20.h"
#include "platform/library_table.h"
#include "platform/makers/leptonica.h"
#include <algorithm>
#include <cmath>
#include <new>
#include <optional>
#include <vector>

namespace zuk20 {

namespace {
constexpr int Recognised = 0, NotRecognised = 1;

std::optional<int> TurnOfStrokes(PIX* page) {
    float up = 0, left = 0;
    int orientation = L_TEXT_ORIENT_UNKNOWN;
    if (pixOrientDetect(page, &up, &left, 0, 0) == 0) makeOrientDecision(up, left, 0, 0, &orientation, 0);
    switch (orientation) {
    case L_TEXT_ORIENT_UP: return 0;
    case L_TEXT_ORIENT_RIGHT: return 90;
    case L_TEXT_ORIENT_DOWN: return 180;
    case L_TEXT_ORIENT_LEFT: return 270;
    default: return {};
    }
}

// As it stands when the page is set upright
struct Letter {
    int left, top, right, bottom;
    int Height() const { return bottom - top; }
    Letter TurnedLeft() const { return {top, -right, bottom, -left}; }
};

std::vector<Letter> FindLetters(PIX* page) {
    constexpr int Smallest = 8, Largest = 300; // pixels
    const auto destroy = [](BOXA* boxes) { boxaDestroy(&boxes); };
    const std::unique_ptr<BOXA, decltype(destroy)> boxes(pixConnCompBB(page, 8));
    if (!boxes) throw std::bad_alloc();
    std::vector<Letter> letters;
    for (int i = 0, x, y, width, height; i < boxaGetCount(boxes.get()); ++i) {
        boxaGetBoxGeometry(boxes.get(), i, &x, &y, &width, &height);
        if (const int size = std::max(width, height); size >= Smallest && size <= Largest)
            letters.push_back({x, y, x + width, y + height});
    }
    return letters;
}

// Letters that stand side by side. Small ones differ in height, and more often at their heads than at their feet.
struct Pairs {
    int all = 0, atHead = 0, atFoot = 0;

    bool AreLowerCase() const { return atHead + atFoot >= std::max(all / 12, 10); }
    double LeadOfHeads() const { return (atHead - atFoot) / std::sqrt(atHead + atFoot); } // standard deviations
};

Pairs CountPairs(std::vector<Letter> letters, int turn) {
    for (; turn > 0; turn -= 90) std::ranges::transform(letters, letters.begin(), &Letter::TurnedLeft);
    std::ranges::sort(letters, {}, &Letter::left);
    Pairs pairs;
    for (auto first = letters.begin(); first != letters.end(); ++first)
        for (auto next = first + 1; next != letters.end() && next->left < first->right + first->Height() / 2; ++next) {
            const int height = std::min(first->Height(), next->Height());
            const int head = std::abs(first->top - next->top), foot = std::abs(first->bottom - next->bottom);
            if (5 * std::min(head, foot) > height || 4 * std::max(head, foot) > 3 * height) continue; // of another line
            ++pairs.all;
            if (4 * std::abs(head - foot) > height) ++(head > foot ? pairs.atHead : pairs.atFoot);
        }
    return pairs;
}

// The strokes of capitals point any way, so the letters must not speak against them. Where the letters are quite sure,
// they also do for a page with too few strokes.
std::optional<int> FindTurn(const Page& page) {
    constexpr double NotAgainst = -2, Sure = 4;
    const platform::PixPtr pix = platform::ToPix(page.pixels, page.lineBytes, page.width, page.height, 1);
    const std::vector<Letter> letters = FindLetters(pix.get());
    const auto leadsBy = [&](int turn, double lead) {
        const Pairs pairs = CountPairs(letters, turn), across = CountPairs(letters, (turn + 90) % 360);
        return pairs.all >= across.all && pairs.AreLowerCase() && pairs.LeadOfHeads() >= lead;
    };
    if (const std::optional<int> turn = TurnOfStrokes(pix.get()); turn && leadsBy(*turn, NotAgainst)) return turn;
    std::vector<int> sure;
    for (const int turn : {0, 90, 180, 270})
        if (leadsBy(turn, Sure)) sure.push_back(turn);
    return sure.size() == 1 ? std::optional(sure[0]) : std::nullopt;
}

int Recognize(const Page* page, int* degrees) try {
    const std::optional<int> turn = FindTurn(*page);
    if (!turn) return NotRecognised;
    *degrees = *turn;
    return Recognised;
} catch (const std::bad_alloc&) {
    return NotRecognised;
}

[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({FileName, platform::SharedFiles, {platform::Export(OcrRecognizeDirection, Recognize)}});
} // namespace

} // namespace zuk20
