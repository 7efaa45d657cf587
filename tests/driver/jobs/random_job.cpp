#include "tests/driver/jobs/random_job.h"

Workplace RandomWorkplace(Dice& dice) {
    return {.model = dice.OneOf({"TQ-3410", "TQ-5520", "TQ-7730X", "TQ-7730X", "TQ-7730X"}),
            .usb = dice.OneIn(2),
            .twain = dice.OneIn(3),
            .buffersInFiles = dice.OneIn(8),
            .logs = dice.OneIn(16),
            .enhancesAdaptively = dice.OneIn(3)};
}

static ImageKindAndDpi RandomForm(Dice& dice, const Workplace& place) {
    using enum Kind;
    const bool isColour = place.model == "TQ-7730X" && dice.OneIn(2);
    return {isColour ? dice.OneOf({Colour, ColourJpeg}) : dice.OneOf({Plain, Plain, Plain, Grey, GreyJpeg}),
            dice.OneIn(16) ? dice.OneOf({240, 300}) : dice.OneOf({100, 100, 100, 150, 200})};
}

static std::string RandomCleaning(Dice& dice, Kind kind) {
    std::string cleaning;
    const auto maybe = [&](bool isOffered, const std::string& setting) {
        const bool isOn = isOffered && dice.OneIn(5);
        if (isOn) cleaning += ", " + setting;
        return isOn;
    };
    const bool isPlain = kind == Kind::Plain, enhancesText = maybe(isPlain, "FilterTextEnhanced=1");
    maybe(enhancesText, "TextEnhanceBrightness=140");
    maybe(isPlain && !enhancesText, dice.OneOf({"FilterAsc=1", "Brightness=Auto", "Dither=Error Diffusion"}));
    maybe(isPlain, "TagGomiErase=1");
    maybe(isPlain, "TagNotchErase=1");
    maybe(enhancesText || kind == Kind::Grey || kind == Kind::Colour, "MedianFilter=1");
    maybe(!isPlain, "FilterEnhancedColor=1");
    return cleaning;
}

Job RandomJob(Dice& dice, const Workplace& place) {
    Job job{.place = place, .form = RandomForm(dice, place)};
    job.cleaning = RandomCleaning(dice, job.form.kind);
    job.reversed = place.twain && job.form.kind == Kind::Plain && dice.OneIn(2);
    job.ahead = dice.OneIn(2);
    if (job.ahead && dice.OneIn(4)) job.pageLimit = 1 + dice.Below(4);
    job.sides = dice.OneOf({JobSides::Front, JobSides::Both, JobSides::Printed});
    job.size = dice.OneOf({Size::Fixed, Size::ByScanner, Size::ByImage});
    job.deskew = dice.OneIn(3);
    if (!job.deskew && dice.OneIn(3)) job.margin = dice.OneOf({-5, -2, 3, 10});
    job.removesBorder = dice.OneIn(6);
    job.direction = dice.OneIn(4);
    job.addon = dice.OneIn(4);
    if (dice.OneIn(4)) job.barcodes = dice.OneOf({Barcodes::Both, Barcodes::Both, Barcodes::Front, Barcodes::Back});
    if (dice.OneIn(3)) job.patches = dice.OneOf({Patches::Scan, Patches::Eject});
    if (dice.OneIn(5)) job.turn = dice.OneOf({90, 180, 270});
    if (dice.OneIn(5)) {
        using enum SecondForm;
        job.second =
            job.sides == JobSides::Both ? dice.OneOf({Back, FrontWindow, BackWindow, BothWindows}) : FrontWindow;
        job.secondForm = RandomForm(dice, place);
        if (job.secondForm.dpi == job.form.dpi) job.secondForm.dpi = job.form.dpi == 150 ? 100 : 150;
    }
    if (job.size == Size::Fixed) job.onA5 = dice.OneIn(3);
    const bool mayLackItsMarks = job.sides == JobSides::Printed || job.patches != Patches::Off ||
                                 job.barcodes != Barcodes::Off || job.addon || job.direction;
    if (job.size == Size::Fixed && !mayLackItsMarks && job.second == SecondForm::None && dice.OneIn(2))
        job.area = {{double(dice.Below(60)), double(dice.Below(60))}, {30.0 + dice.Below(15), 30.0 + dice.Below(15)}};
    job.backFirst = job.second == SecondForm::None && !job.addon && dice.OneIn(8);
    return job;
}

const JobSheet& RandomSheet(Dice& dice) { return JobSheet::All()[dice.Below(JobSheet::All().size())]; }
