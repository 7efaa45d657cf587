#include "tests/driver/jobs/expected_pages.h"
#include "tests/driver/filters/crooked_paper.h"
#include "tests/driver/filters/jpeg_streams.h"
#include <cstdio>

namespace {
constexpr double Tolerance = 1.5; // millimetres by which a size or a place may be off
constexpr double FieldWidth = 12 * MillimetresPerInch;
constexpr Extent AddonText{75, 7};

template <class... Values> std::string Format(const char* format, Values... values) {
    char text[200];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

struct Expected {
    const JobSheet* sheet = nullptr; // none: it only stands for a separator
    bool isBack = false, isSecondForm = false, separates = true;
    bool mayBeSkipped = false; // a blank side with some of the black ground around it
    int count = 0;             // of its sheet
};

// How the paper lies on its page
struct Layout {
    Extent page;
    Point middle;
    double degrees;

    Point OnPaper(Point onPage) const { return Point{onPage.x - middle.x, onPage.y - middle.y}.Turned(-degrees); }
    Point OnPage(Point onPaper) const {
        const Point turned = onPaper.Turned(degrees);
        return {turned.x + middle.x, turned.y + middle.y};
    }
};

std::optional<int> RecognizedTurn(const Job& job, const JobSide& side) {
    return job.direction && side.print == JobSide::Letter ? std::optional(side.turn) : std::nullopt;
}

Layout LayoutOf(const Job& job, const JobSheet& sheet, bool isBack) {
    const int chosen = isBack ? -job.turn : job.turn; // as the pages of a book
    const int turn = -(job.direction ? RecognizedTurn(job, sheet.SideOf(isBack)).value_or(0) : chosen);
    const Extent fed = sheet.paper.Around(sheet.degrees), straight = sheet.paper.Around(turn);
    const Extent area = job.size == Size::Fixed ? JobSheet::A6 : fed, page = area.Around(turn);
    if (job.deskew)
        return {job.size == Size::ByImage ? straight : page, {straight.width / 2, straight.length / 2}, double(turn)};
    const Point offCentre = Point{0, (fed.length - area.length) / 2}.Turned(turn);
    return {page, {page.width / 2 + offCentre.x, page.length / 2 + offCentre.y}, turn + sheet.degrees};
}

bool FillsItsPage(const Job& job, const JobSheet& sheet) {
    if (job.deskew && job.size == Size::ByImage) return true;
    return sheet.degrees == 0 && (job.size != Size::Fixed || sheet.paper.width == JobSheet::A6.width);
}

// ---- Which pages come ----

void ExpectSheet(const Job& job, const JobSheet& sheet, int count, std::vector<Expected>& pages) {
    const bool hasOneForm = job.second == SecondForm::None; // else the driver neither skips nor separates
    const bool skips = job.sides == JobSides::Printed && hasOneForm;
    const bool hasBothSides = job.sides == JobSides::Both || skips;
    const JobSide& first = sheet.SideOf(job.backFirst);
    bool endsJob = job.patches != Patches::Off && hasOneForm && first.print == JobSide::Patch;
    const bool startsJob = endsJob && first.code[0] == 'W';
    if (startsJob || (endsJob && job.patches == Patches::Eject)) {
        pages.emplace_back();
        if (!startsJob) return;
        endsJob = false;
    }
    for (const bool isFirst : {true, false}) {
        if (!isFirst && !hasBothSides) break;
        const bool isBack = isFirst == job.backFirst, separates = endsJob && isFirst != hasBothSides;
        const bool isBlank = skips && !separates && sheet.SideOf(isBack).print == JobSide::Blank;
        if (isBlank && FillsItsPage(job, sheet)) continue;
        pages.push_back({&sheet, isBack, !isFirst && job.second == SecondForm::Back, separates, isBlank, count});
        if (isFirst && job.second == SecondForm::Window) pages.push_back({&sheet, isBack, true, false, false, count});
    }
}

// ---- What each looks like ----

class PageCheck {
public:
    PageCheck(const Job& job, const Expected& expected, const host::Page& page)
        : m_Job(job), m_Expected(expected), m_Sheet(*expected.sheet), m_Side(m_Sheet.SideOf(expected.isBack)),
          m_Layout(LayoutOf(job, m_Sheet, expected.isBack)), m_Page(page),
          m_Scale(page.xResolution / MillimetresPerInch) {}

    std::string Fault() {
        for (const auto check :
             {&PageCheck::Form, &PageCheck::Data, &PageCheck::Print, &PageCheck::Barcodes, &PageCheck::Addon})
            if (std::string fault = (this->*check)(); !fault.empty()) return fault;
        return "";
    }

private:
    std::string Form() {
        const Kind kind = m_Expected.isSecondForm ? Kind::Grey : m_Job.kind;
        const int samples = kind == Kind::Colour || kind == Kind::ColourJpeg ? 3 : 1;
        const int dpi = m_Expected.isSecondForm ? Job::SecondDpi : m_Job.dpi;
        if (m_Page.back != m_Expected.isBack) return "the other side";
        if (m_Page.samples != samples || m_Page.bits != (kind == Kind::Plain ? 1 : 8) || m_Page.xResolution != dpi ||
            m_Page.IsJpeg() != (kind >= Kind::GreyJpeg))
            return "another form";
        if (m_Page.turn != RecognizedTurn(m_Job, m_Side)) return "another direction";
        const double width = m_Page.width / m_Scale, length = m_Page.length / m_Scale;
        if (std::abs(width - m_Layout.page.width) > Tolerance || std::abs(length - m_Layout.page.length) > Tolerance)
            return Format("size %.1f x %.1f instead of %.1f x %.1f", width, length, m_Layout.page.width,
                          m_Layout.page.length);
        return "";
    }

    std::string Data() {
        if (!m_Page.IsJpeg())
            return m_Page.data.size() == m_Page.LineBytes() * m_Page.length ? ""
                                                                            : Format("%zu bytes", m_Page.data.size());
        m_Decoded = DecodedPicture(m_Page.data);
        const bool fits =
            m_Decoded.width == m_Page.width && m_Decoded.height == m_Page.length && m_Decoded.samples == m_Page.samples;
        return fits ? "" : Format("a stream of %d x %d", m_Decoded.width, m_Decoded.height);
    }

    std::string Print() {
        constexpr double Step = 4;
        for (double y = Tolerance; y < m_Layout.page.length - Tolerance; y += Step)
            for (double x = Tolerance; x < m_Layout.page.width - Tolerance; x += Step) {
                const Shade shade = ShadeAt({x, y});
                if (shade == Shade::Unknown || IsDarkAt({x, y}) == (shade == Shade::Black)) continue;
                bool isAtEdge = false;
                for (const double right : {-Tolerance, Tolerance})
                    for (const double down : {-Tolerance, Tolerance})
                        isAtEdge |= ShadeAt({x + right, y + down}) != shade;
                if (!isAtEdge) return Format("not %s at %.0f, %.0f", shade == Shade::Black ? "black" : "white", x, y);
            }
        return "";
    }

    std::string Barcodes() {
        const size_t count = m_Job.barcodes && m_Side.HasBarcode();
        if (m_Page.barcodes.size() != count) return Format("%zu barcodes", m_Page.barcodes.size());
        for (const host::Barcode& code : m_Page.barcodes) {
            const Point middle = m_Layout.OnPage(m_Sheet.BarcodeMiddle(m_Expected.isBack));
            const double off = std::hypot((code.x + code.width / 2.0) / m_Scale - middle.x,
                                          (code.y + code.length / 2.0) / m_Scale - middle.y);
            if (code.text != m_Side.code || off > 2 * Tolerance) return code.Describe() + Format(", %.0f mm off", off);
        }
        return "";
    }

    // A back that is judged for blankness is told the text of its sheet.
    std::string Addon() {
        const bool isTold = m_Job.addon && (!m_Expected.isBack || !m_Page.printed.empty());
        if (m_Page.printed != (isTold ? Format("No.%03d", m_Expected.count) : "")) return "another printed text";
        if (m_Sheet.degrees != 0) return ""; // the text lies on the black ground
        constexpr double Step = 0.3, Beginning = 15;
        int dark = 0;
        for (double y = Tolerance; y < AddonText.length - Tolerance; y += Step)
            for (double x = 0; x < Beginning; x += Step)
                dark += IsDarkAt(m_Layout.OnPage({AddonCorner().x + x, AddonCorner().y + y - Tolerance}));
        return (dark > 0) == HasAddon() ? "" : dark > 0 ? "an add-on text" : "no add-on text";
    }

    bool HasAddon() const { return m_Job.addon && !m_Expected.isBack; }
    Point AddonCorner() const {
        return {Job::AddonPlace.x - FieldWidth / 2,
                Job::AddonPlace.y - m_Sheet.paper.Around(m_Sheet.degrees).length / 2};
    }

    Shade ShadeAt(Point onPage) const {
        const Point onPaper = m_Layout.OnPaper(onPage);
        if (HasAddon() && onPaper.Turned(m_Sheet.degrees).y < AddonCorner().y + AddonText.length) return Shade::Unknown;
        const Shade shade = m_Sheet.ShadeAt(m_Expected.isBack, onPaper);
        if (shade != Shade::Ground) return shade;
        if (m_Job.removesBorder && m_Sheet.degrees == 0) return Shade::White;
        return m_Job.deskew || m_Job.removesBorder ? Shade::Unknown : Shade::Black;
    }

    bool IsDarkAt(Point onPage) const {
        const int column = std::clamp(int(onPage.x * m_Scale), 0, m_Page.width - 1);
        const int line = std::clamp(int(onPage.y * m_Scale), 0, m_Page.length - 1);
        if (m_Page.IsJpeg()) return IsDark(m_Decoded, column, line);
        const size_t bit = size_t(column) * m_Page.samples * m_Page.bits;
        const bool isHigh = m_Page.data[line * m_Page.LineBytes() + bit / 8] & 0x80 >> bit % 8;
        return isHigh == (m_Page.photometric == 0);
    }

    const Job& m_Job;
    const Expected& m_Expected;
    const JobSheet& m_Sheet;
    const JobSide& m_Side;
    const Layout m_Layout;
    const host::Page& m_Page;
    const double m_Scale; // pixels a millimetre
    platform::Bitmap m_Decoded;
};

std::string FaultOfPage(const Job& job, const Expected& expected, const host::Page& page) {
    if (page.isImage != (expected.sheet != nullptr)) return page.isImage ? "an image" : "a separator";
    if (page.separates != expected.separates) return page.separates ? "the end of a job" : "no end of a job";
    return page.isImage ? PageCheck(job, expected, page).Fault() : "";
}
} // namespace

std::string FaultOfPages(const Job& job, const Stack& stack, const std::vector<host::Page>& pages, int sheetsBefore) {
    std::vector<Expected> all;
    for (const JobSheet* sheet : stack) ExpectSheet(job, *sheet, ++sheetsBefore, all);
    auto page = pages.begin();
    for (const Expected& expected : all) {
        const std::string fault = page == pages.end() ? "nothing" : FaultOfPage(job, expected, *page);
        if (fault.empty())
            ++page;
        else if (!expected.mayBeSkipped)
            return fault + Format(" as page %d, for ", int(page - pages.begin()) + 1) +
                   (expected.sheet ? expected.sheet->name : "a separator") + (expected.isBack ? "'s back" : "") +
                   (page == pages.end() ? "" : " (" + page->Describe() + ")");
    }
    return page == pages.end() ? "" : "a page too many (" + page->Describe() + ")";
}
