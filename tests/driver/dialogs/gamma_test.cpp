// Custom gamma through its dialog, on the curve and from a file
#include "driver/tagdefs/dialogs/gamma_curve.h"
#include "platform/makers/kordlg.h"
#include "tests/driver/dialogs/dialog_host.h"
#include "tests/thrown_code.h"
#include <fstream>

using platform::GammaDialogUser;

namespace {

struct CustomGamma : testing::Test {
    DialogHost host;
    Driver& d = host.Inside();

    std::vector<std::uint8_t> FirstTableSent() {
        host.Choose("XResolution=100, BitsPerSample=8");
        host.scanner.AddSheet();
        host.ScanAll();
        for (const platform::CommandRecord& command : host.scanner.Commands())
            if (command.name == "GAMMA W") return command.data;
        return {};
    }
};

// No template of the driver has a curve: this one is put into an open dialog, a pixel for each level.
struct Curve : CustomGamma {
    static constexpr int Left = 10, Top = 20;
    const HWND dialog = host.OpenModeless().dialog;
    const HWND control = platform::AddWindow(dialog, GammaCurveControl, "", {Left, Top, Left + 255, Top + 255});

    void Mouse(UINT message, int entry, int level) {
        platform::HoldKey(VK_LBUTTON, message != WM_LBUTTONUP);
        SendMessageA(dialog, message, 0, LPARAM(MAKEWPARAM(Left + entry, Top + 255 - level)));
    }
    static auto Count(const char* call) {
        return std::ranges::count(platform::Drawing(), call, &platform::DrawCall::name);
    }
};

} // namespace

TEST_F(CustomGamma, WhatTheDialogHandsBackIsStoredAndReachesTheScanner) {
    platform::AddTranslation("MS Sans Serif/8", "A/B/9");
    const GammaDialogUser user([](const GammaDialogUser::Dialog& dialog) {
        GammaDialogInfo& info = dialog.info;
        EXPECT_STREQ(dialog.fontFace, "A/B");
        EXPECT_EQ(dialog.fontSize, 9);
        char cut[4];
        EXPECT_EQ(info.lpCommon->lpfnGetText("MS Sans Serif/8", cut, sizeof cut, info.lpCommon->lpContext), 5);
        EXPECT_STREQ(cut, "A/B");
        EXPECT_EQ(info.nCurveCount, 8) << "also while gamma is off";
        EXPECT_STREQ(info.lplpCurveName[5], "Back - Red");
        EXPECT_EQ(info.lpGammaColor[5], RGB(255, 0, 0));
        for (int entry = 0; entry < info.nGammaLength; ++entry) info.lplpGamma[0][entry] = entry / 2;
        info.lpnGammaMode[0] = kordlg::TableMode;
        std::ranges::copy(std::array{1.26F, 0.1F, 7.0F}, info.lpfGammaParameter + 1);
        info.bGammaEnable = TRUE;
        return 0;
    });
    EXPECT_EQ(host.Call("SDKGammaDlgFunc"), 0);
    EXPECT_EQ(Rational(d.GammaFactorRedFront), Rational(13, 10));
    EXPECT_EQ(Rational(d.GammaFactorGreenFront), Rational(1, 5));
    EXPECT_EQ(Rational(d.GammaFactorBlueFront), Rational(5));
    EXPECT_EQ(FirstTableSent().at(200), 100);
}

TEST_F(CustomGamma, CancelAndFailuresChangeNothing) {
    ASSERT_EQ(d.UserPreference.SavePreference("Mine"), 0);
    d.UserPreference.Select("Mine");
    const std::pair<int, int> rows[] = {{ERROR_CANCELLED, PixError::Cancelled},
                                        {ERROR_INVALID_PARAMETER, PixError::Parameter},
                                        {ERROR_ACCESS_DENIED, PixError::Software}};
    for (const auto& row : rows) {
        const GammaDialogUser user([&](const GammaDialogUser::Dialog& dialog) {
            dialog.info.lplpGamma[0][5] = 99;
            dialog.info.bGammaEnable = TRUE;
            return row.first;
        });
        EXPECT_EQ(host.Call("SDKGammaDlgFunc"), row.second);
    }
    platform::RemoveLibrary(kordlg::FileName);
    EXPECT_LT(host.Call("SDKGammaDlgFunc"), 0);
    EXPECT_EQ(BoxTexts().size(), 3u) << "none for Cancel";
    EXPECT_EQ(host.Get("Gamma"), 0);
    EXPECT_EQ(d.GammaGrayFront.Stored(5), 5);
    EXPECT_EQ(d.UserPreference.GetAscii(), "Mine");
}

TEST_F(CustomGamma, AFileIsLoadedWholeOrNotAtAll) {
    const auto load = [&](int lines) {
        std::ofstream file(platform::HostPath("C:\\table.pxg"));
        file << "Flat\r\n256\r\n";
        for (int line = 0; line < lines; ++line) file << "77\r\n";
        file.close();
        platform::AnswerFileDialog("C:\\table.pxg");
        return ThrownCode([&] { host.Call("SDKOpenGammaFunc"); });
    };
    host.Set("Gamma", 1);
    d.GammaMode = FromTable;
    EXPECT_EQ(host.Call("SDKOpenGammaFunc"), 0) << "cancelled";
    EXPECT_LT(load(100), 0);
    EXPECT_EQ(d.GammaGrayFront.Stored(5), 5);
    EXPECT_EQ(load(256), 0);
    EXPECT_EQ(FirstTableSent().at(200), 77);
}

TEST_F(Curve, TheMouseDrawsATableOrPointsAtAFactor) {
    Mouse(WM_LBUTTONDOWN, 64, 128);
    EXPECT_EQ(Rational(d.GammaFactorGrayFront), Rational(1)) << "gamma is off";
    host.Set("Gamma", 1);
    Mouse(WM_LBUTTONDOWN, 64, 128);
    EXPECT_EQ(Rational(d.GammaFactorGrayFront), Rational(2));

    d.GammaMode = FromTable;
    Mouse(WM_LBUTTONDOWN, 20, 100);
    Mouse(WM_MOUSEMOVE, 40, 140);
    Mouse(WM_LBUTTONUP, 40, 140);
    Mouse(WM_LBUTTONDOWN, 250, 7); // a new drag, which leaves the control
    Mouse(WM_MOUSEMOVE, 300, 7);
    Mouse(WM_LBUTTONUP, 300, 7);
    const std::pair<int, int> levels[] = {{19, 19}, {20, 100}, {30, 120}, {40, 140}, {41, 41}, {249, 249}, {255, 7}};
    for (const auto& [entry, level] : levels) EXPECT_EQ(d.GammaGrayFront.Stored(entry), level) << entry;
}

TEST_F(Curve, IsDrawnAfterAChangeAndOnceMoreAfterPainting) {
    host.Set("Gamma", 1);
    EXPECT_EQ(Count("BitBlt"), 1);
    EXPECT_EQ(Count("Ellipse"), GammaLevels + 6) << "a dot for each entry, and three markers with shadows";

    platform::FreezeClock();
    SendMessageA(dialog, WM_PAINT, 0, 0);
    for (int round = 0; round < 2; ++round) {
        platform::Advance(60);
        platform::RunDueTimers();
        EXPECT_EQ(Count("BitBlt"), 3);
    }
    platform::FreezeClock(false);
}
