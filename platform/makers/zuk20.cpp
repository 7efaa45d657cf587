// In most scripts dots and accents stand over letters, and full stops and commas at their feet.
#include "platform/makers/zuk20.h"
#include "platform/library_table.h"
#include "platform/makers/leptonica.h"
#include <algorithm>
#include <cmath>
#include <map>
#include <new>
#include <optional>
#include <utility>
#include <vector>

namespace zuk20 {

namespace {
constexpr int Recognised = 0, NotRecognised = 1;
constexpr int SmallestMark = 3, LargestMark = 30, SmallestLetter = 8, LargestLetter = 300; // pixels

struct Votes {
    int yes = 0, no = 0;

    void Add(bool isYes) { ++(isYes ? yes : no); }
    // More than chance, by standard deviations, and a clear majority: the pieces of broken letters vote both ways.
    bool AreSure() const {
        return std::abs(yes - no) > 2.5 * std::sqrt(yes + no) && std::max(yes, no) >= 2 * std::min(yes, no);
    }
};

// As it stands when the page is set upright
struct Box {
    int left, top, right, bottom;

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    int Size() const { return std::max(Width(), Height()); }
    bool MayBeMark() const { return Size() <= std::min({LargestMark, 3 * Width(), 3 * Height()}); }
    Box TurnedLeft() const { return {top, -right, bottom, -left}; }
    bool operator==(const Box&) const = default;
};

std::vector<Box> FindPrint(PIX* page) {
    const auto destroy = [](BOXA* boxes) { boxaDestroy(&boxes); };
    const std::unique_ptr<BOXA, decltype(destroy)> boxes(pixConnCompBB(page, 8));
    if (!boxes) throw std::bad_alloc();
    std::vector<Box> print;
    for (int i = 0, x, y, width, height; i < boxaGetCount(boxes.get()); ++i) {
        boxaGetBoxGeometry(boxes.get(), i, &x, &y, &width, &height);
        const Box box{x, y, x + width, y + height};
        if (box.Size() >= SmallestMark && box.Size() <= LargestLetter) print.push_back(box);
    }
    return print;
}

struct Letter : Box {
    bool isInLine = false;
    Votes marks; // yes: it stands upright

    // Side by side, their heads or their feet level
    bool IsInLineWith(const Letter& next) const {
        const int height = std::min(Height(), next.Height());
        const int head = std::abs(top - next.top), foot = std::abs(bottom - next.bottom);
        return 5 * std::min(head, foot) <= height && 4 * std::max(head, foot) <= 3 * height;
    }
};

struct Nearest {
    Letter* letter = nullptr;
    int gap = LargestLetter;

    void Meet(Letter& other, int distance) { // of two as near the left one
        if (distance < gap || (distance == gap && &other < letter)) letter = &other, gap = distance;
    }
    bool Bears(const Box& mark) const {
        return letter && letter->isInLine && gap >= 0 && 2 * std::max(gap, mark.Height()) <= letter->Height();
    }
};

class Text {
public:
    explicit Text(std::vector<Box> print) : m_Print(std::move(print)) {
        for (const Box& box : m_Print)
            if (box.Size() >= SmallestLetter) m_Letters.push_back({box});
        std::ranges::sort(m_Letters, {}, &Letter::left);
        for (Letter& letter : m_Letters) {
            m_Bands[letter.top >> BandBits].push_back(&letter);
            m_Largest = std::max(m_Largest, letter.Size());
        }
    }

    int FindLines() { // the number of neighbours in them
        int neighbours = 0;
        for (Letter& letter : m_Letters) {
            const int height = letter.Height();
            const Box around{letter.left, letter.top - height, letter.right + height / 2, letter.top + height};
            ForEachThatBeginsIn(around, [&](Letter& next) {
                if (&next > &letter && letter.IsInLineWith(next)) letter.isInLine = next.isInLine = true, ++neighbours;
            });
        }
        return neighbours;
    }

    Votes CountMarks() {
        for (const Box& box : m_Print)
            if (box.MayBeMark()) GiveToLetter(box);
        Votes all;
        for (const Letter& letter : m_Letters)
            if (const auto& [yes, no] = letter.marks; yes + no <= 2) all.yes += yes, all.no += no; // more: a picture
        return all;
    }

private:
    // Their left upper corners decide. On a grid or a halftone the letters of the whole page would be far too many.
    void ForEachThatBeginsIn(const Box& area, auto work) {
        for (auto band = m_Bands.lower_bound(area.top >> BandBits);
             band != m_Bands.end() && band->first <= area.bottom >> BandBits; ++band) {
            auto letter = std::ranges::lower_bound(band->second, area.left, {}, &Letter::left);
            for (; letter != band->second.end() && (*letter)->left < area.right; ++letter) work(**letter);
        }
    }

    void GiveToLetter(const Box& mark) {
        Nearest inColumn, inLine;
        const int reach = m_Largest / 2 + 1; // farther from its letter no mark stands
        const Box around{mark.left - reach - m_Largest, mark.top - reach - m_Largest, mark.right + reach,
                         mark.bottom + reach};
        ForEachThatBeginsIn(around, [&](Letter& letter) {
            if (mark == letter) return;
            const int aside = std::max(letter.left - mark.right, mark.left - letter.right);
            const int apart = std::max(letter.top - mark.bottom, mark.top - letter.bottom);
            if (aside < 0)
                inColumn.Meet(letter, apart);
            else if (apart < 0)
                inLine.Meet(letter, aside);
        });
        if (inColumn.Bears(mark))
            inColumn.letter->marks.Add(mark.top < inColumn.letter->top);
        else if (inLine.Bears(mark) && 2 * inColumn.gap > inLine.letter->Height()) {
            const int middle = (inLine.letter->top + inLine.letter->bottom) / 2;
            if (mark.top >= middle || mark.bottom <= middle) inLine.letter->marks.Add(mark.top >= middle);
        }
    }

    std::vector<Box> m_Print;
    std::vector<Letter> m_Letters; // from left to right
    static constexpr int BandBits = 6;
    std::map<int, std::vector<Letter*>> m_Bands; // the same, by the 64 pixels in which their tops lie
    int m_Largest = 0;
};

std::optional<int> FindTurn(PIX* page) {
    std::vector<Box> print = FindPrint(page);
    Text asItLies(print);
    std::ranges::transform(print, print.begin(), &Box::TurnedLeft);
    Text turnedLeft(std::move(print));

    const Votes lines{asItLies.FindLines(), turnedLeft.FindLines()};
    if (!lines.AreSure()) return {};
    const bool isOnSide = lines.no > lines.yes;
    const Votes marks = (isOnSide ? turnedLeft : asItLies).CountMarks();
    if (!marks.AreSure()) return {};
    return (isOnSide ? 90 : 0) + (marks.yes > marks.no ? 0 : 180);
}

int Recognize(const Page* page, int* degrees) try {
    const platform::PixPtr pix = platform::ToPix(page->pixels, page->lineBytes, page->width, page->height, 1);
    std::optional<int> turn = FindTurn(pix.get());
    if (!turn) {
        pixInvert(pix.get(), pix.get()); // light print on dark paper
        turn = FindTurn(pix.get());
    }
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
