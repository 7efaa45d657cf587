#include "tests/driver/jobs/expected_pages.h"
#include "tests/driver/filters/crooked_paper.h"
#include "tests/scanned_pages.h"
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

// By which the page reaches beyond its page size, or beyond the sheet as it was fed, at each edge
double MarginOf(const Job& job, const JobSheet& sheet) {
    if (job.size == Size::Fixed) return job.margin;
    return job.size == Size::ByScanner ? 0 : std::min(job.margin - sheet.ground, 0.0);
}

Layout LayoutOfPage(const Job& job, const JobSheet& sheet, bool isBack) {
    const int chosen = isBack ? -job.turn : job.turn; // as the pages of a book
    const int turn = -(job.direction ? RecognizedTurn(job, sheet.SideOf(isBack)).value_or(0) : chosen);
    const Extent fed = sheet.AsFed(), straight = sheet.paper.Around(turn);
    const Extent area = job.size == Size::Fixed ? job.PageSize() : fed;
    const Extent page = area.Grown(MarginOf(job, sheet)).Around(turn);
    if (job.deskew)
        return {job.size == Size::ByImage ? straight : page, {straight.width / 2, straight.length / 2}, double(turn)};
    const Point offCentre = Point{0, (fed.length - area.length) / 2}.Turned(turn);
    return {page, {page.width / 2 + offCentre.x, page.length / 2 + offCentre.y}, turn + sheet.degrees};
}

Layout LayoutOf(const Job& job, const JobSheet& sheet, bool isBack) {
    Layout layout = LayoutOfPage(job, sheet, isBack);
    if (!job.area) return layout;
    layout.page = job.area->size.Grown(job.margin);
    layout.middle = {layout.middle.x - job.area->start.x, layout.middle.y - job.area->start.y};
    return layout;
}

bool FillsItsPage(const Job& job, const JobSheet& sheet) {
    if (job.deskew && job.size == Size::ByImage) return true;
    return sheet.degrees == 0 && sheet.ground + MarginOf(job, sheet) <= 0 &&
           (job.size != Size::Fixed || sheet.paper.width == job.PageSize().width);
}

// ---- Which pages come ----

// The driver leaves out a tenth of the page at each edge when it looks for print.
bool LooksBlank(const Job& job, const JobSheet& sheet, bool isBack) {
    constexpr double Step = 2;
    const Layout layout = LayoutOf(job, sheet, isBack);
    const auto [width, length] = layout.page;
    for (double y = length / 10; y < length * 9 / 10; y += Step)
        for (double x = width / 10; x < width * 9 / 10; x += Step) {
            const Shade shade = sheet.ShadeAt(isBack, layout.OnPaper({x, y}));
            if (shade != Shade::White && shade != Shade::Ground) return false;
        }
    return true;
}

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
        const bool isBlank = skips && !separates && LooksBlank(job, sheet, isBack);
        if (isBlank && FillsItsPage(job, sheet)) continue;
        pages.push_back({&sheet, isBack, isBack && job.second == SecondForm::Back, separates, isBlank, count});
        if (job.HasSecondWindow(isBack)) pages.push_back({&sheet, isBack, true, false, false, count});
    }
}

// ---- What each looks like ----

class PageCheck {
public:
    PageCheck(const Job& job, const Expected& expected, const host::Page& page)
        : m_Job(job), m_Expected(expected), m_Sheet(*expected.sheet), m_Side(m_Sheet.SideOf(expected.isBack)),
          m_Form(expected.isSecondForm ? job.secondForm : job.form), m_Layout(LayoutOf(job, m_Sheet, expected.isBack)),
          m_Page(page), m_Scale(page.xResolution / MillimetresPerInch) {}

    std::string Fault() {
        for (const auto check :
             {&PageCheck::Form, &PageCheck::Data, &PageCheck::Print, &PageCheck::Codes, &PageCheck::Addon})
            if (std::string fault = (this->*check)(); !fault.empty()) return fault;
        return "";
    }

private:
    std::string Form() {
        const auto [kind, dpi] = m_Form;
        if (m_Page.back != m_Expected.isBack) return "the other side";
        if (m_Page.samples != (IsColour(kind) ? 3 : 1) || m_Page.bits != (kind == Kind::Plain ? 1 : 8) ||
            m_Page.xResolution != dpi || m_Page.yResolution != dpi || m_Page.IsJpeg() != IsJpeg(kind))
            return "another form";
        if (m_Page.turn != RecognizedTurn(m_Job, m_Side)) return "another direction";
        const double width = m_Page.width / m_Scale, length = m_Page.length / m_Scale;
        if (std::abs(width - m_Layout.page.width) > Tolerance || std::abs(length - m_Layout.page.length) > Tolerance)
            return Format("size %.1f x %.1f instead of %.1f x %.1f", width, length, m_Layout.page.width,
                          m_Layout.page.length);
        return "";
    }

    std::string Data() {
        try {
            m_Picture = PictureOf(m_Page);
            return "";
        } catch (const std::runtime_error& error) {
            return error.what();
        }
    }

    // Points all over the page show what the paper has there; text and bars are neither all white nor all dark.
    std::string Print() {
        constexpr const char* Names[] = {"white", "black", "blue"};
        constexpr double AreaOfAPoint = 4;
        constexpr Point Stride{0.7548776662, 0.5698402910}; // spreads them evenly, and in no rows that run along a bar
        constexpr int FewPoints = 25;
        const Extent inner = m_Layout.page.Grown(-Tolerance);
        int mixed = 0, darkOfMixed = 0;
        for (int i = 0; i < inner.width * inner.length / AreaOfAPoint; ++i) {
            const Point point{Tolerance + std::fmod(i * Stride.x, 1) * inner.width,
                              Tolerance + std::fmod(i * Stride.y, 1) * inner.length};
            const Shade shade = ShadeAt(point), seen = SeenAt(point);
            if (shade == Shade::Mixed) ++mixed, darkOfMixed += seen != Shade::White;
            if (shade == Shade::Mixed || shade == Shade::Unknown || shade == seen || IsAtEdge(point)) continue;
            return Format("not %s at %.0f, %.0f", Names[int(shade)], point.x, point.y);
        }
        const bool isPlain = mixed > FewPoints && (darkOfMixed == 0 || darkOfMixed == mixed);
        return isPlain ? "no text or bars" : "";
    }

    bool IsAtEdge(Point onPage) const {
        const Shade shade = ShadeAt(onPage);
        for (const double right : {-Tolerance, Tolerance})
            for (const double down : {-Tolerance, Tolerance})
                if (ShadeAt({onPage.x + right, onPage.y + down}) != shade) return true;
        return false;
    }

    std::string Codes() {
        const bool isRead = m_Job.barcodes == Barcodes::Both ||
                            m_Job.barcodes == (m_Expected.isBack ? Barcodes::Back : Barcodes::Front);
        const size_t count = isRead && m_Side.HasBarcode();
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
        // The text lies on the black ground, or beside the area.
        if (m_Sheet.degrees != 0 || m_Sheet.ground != 0 || m_Job.area) return "";
        constexpr double Step = 0.3;
        constexpr Extent Beginning{15, 3};
        int dark = 0;
        for (double y = 0; y < Beginning.length; y += Step)
            for (double x = 0; x < Beginning.width; x += Step)
                dark += SeenAt(m_Layout.OnPage({AddonCorner().x + x, AddonCorner().y + y})) != Shade::White;
        return (dark > 0) == HasAddon() ? "" : dark > 0 ? "an add-on text" : "no add-on text";
    }

    bool HasAddon() const { return m_Job.addon && !m_Expected.isBack; }
    Point AddonCorner() const {
        return {Job::AddonPlace.x - FieldWidth / 2, Job::AddonPlace.y - m_Sheet.AsFed().length / 2};
    }

    Shade ShadeAt(Point onPage) const {
        const Point onPaper = m_Layout.OnPaper(onPage);
        if (HasAddon() && onPaper.Turned(m_Sheet.degrees).y < AddonCorner().y + AddonText.length) return Shade::Unknown;
        const Shade shade = m_Sheet.ShadeAt(m_Expected.isBack, onPaper);
        if (shade == Shade::Blue && !IsColour(m_Form.kind)) return Shade::Black;
        if (shade != Shade::Ground) return shade;
        if (m_Job.removesBorder && m_Sheet.degrees == 0) return Shade::White;
        return m_Job.deskew || m_Job.removesBorder ? Shade::Unknown : Shade::Black;
    }

    Shade SeenAt(Point onPage) const {
        const int column = std::clamp(int(onPage.x * m_Scale), 0, m_Page.width - 1);
        const int line = std::clamp(int(onPage.y * m_Scale), 0, m_Page.length - 1);
        const bool isReversed = m_Job.reversed && m_Form.kind == Kind::Plain;
        if (LooksDark(column, line) == isReversed) return Shade::White;
        const size_t last = (size_t(line) * m_Picture.width + column + 1) * m_Picture.samples - 1;
        return IsColour(m_Form.kind) && m_Picture.pixels[last] >= 128 ? Shade::Blue : Shade::Black;
    }

    // Dither has single white dots in a dark shade: as for the eye, its neighbours count with each.
    bool LooksDark(int column, int line) const {
        const bool isDithered = m_Form.kind == Kind::Plain && m_Job.cleaning.find("Dither") != std::string::npos;
        if (!isDithered) return IsDark(m_Picture, column, line);
        int dark = 0, all = 0;
        for (int y = std::max(line - 1, 0); y <= std::min(line + 1, m_Page.length - 1); ++y)
            for (int x = std::max(column - 1, 0); x <= std::min(column + 1, m_Page.width - 1); ++x, ++all)
                dark += IsDark(m_Picture, x, y);
        return 2 * dark > all;
    }

    const Job& m_Job;
    const Expected& m_Expected;
    const JobSheet& m_Sheet;
    const JobSide& m_Side;
    const ImageKindAndDpi m_Form;
    const Layout m_Layout;
    const host::Page& m_Page;
    const double m_Scale; // pixels a millimetre
    platform::Bitmap m_Picture;
};

std::string FaultOfPage(const Job& job, const Expected& expected, const host::Page& page) {
    const bool isImage = job.place.twain ? page.length > 1 : page.isImage; // TWAIN has one line for a separator
    if (isImage != (expected.sheet != nullptr)) return isImage ? "an image" : "a separator";
    if (page.separates != expected.separates) return page.separates ? "the end of a job" : "no end of a job";
    return isImage ? PageCheck(job, expected, page).Fault() : "";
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
