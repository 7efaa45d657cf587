#include "KorClassLib/gdi_objects.h"
#include "KorClassLib/paint_static.h"
#include "platform/testing.h"
#include <gtest/gtest.h>

namespace {

class Painting : public testing::Test {
protected:
    void SetUp() override { platform::Reset(); }

    static std::string Drawn(const std::string& only = "") {
        std::string text;
        for (const platform::DrawCall& call : platform::Drawing()) {
            if (!only.empty() && only.find(call.name) == only.npos) continue;
            text += call.name;
            for (const int number : call.numbers) text += " " + std::to_string(number);
            text += "\n";
        }
        return text;
    }
};

struct Probe : CPaintStatic {
    int& alive;
    explicit Probe(int& count) : alive(count) { ++alive; }
    ~Probe() override { --alive; }
    void OnPaint() override { alive += 10; }
};

TEST_F(Painting, AControlLivesAsLongAsItsWindow) {
    int alive = 0;
    const HWND dialog = platform::AddWindow(nullptr, 0), item = platform::AddWindow(dialog, 5, "", {3, 4, 23, 14});
    EXPECT_FALSE(CPaintStatic::Create(std::make_unique<Probe>(alive), dialog, 6));
    EXPECT_EQ(alive, 0);
    ASSERT_TRUE(CPaintStatic::Create(std::make_unique<Probe>(alive), dialog, 5));
    const HWND window = GetWindow(item, GW_CHILD);
    ASSERT_NE(CPaintStatic::Find(window), nullptr);
    const RECT area = CPaintStatic::Find(window)->GetPaintRect();
    EXPECT_EQ(area.right, 21);
    EXPECT_EQ(area.bottom, 11);
    SendMessageA(window, WM_PAINT, 0, 0);
    EXPECT_EQ(alive, 11);
    SendMessageA(window, STM_SETICON, 0x77, 0); // the static control's own work goes on
    EXPECT_EQ(SendMessageA(window, STM_GETICON, 0, 0), 0x77);
    DestroyWindow(dialog);
    EXPECT_EQ(alive, 10);
    EXPECT_EQ(CPaintStatic::Find(window), nullptr);
}

LRESULT g_iconSet = 0;

TEST_F(Painting, AnIconGoesToTheItem) {
    const HWND dialog = platform::AddWindow(nullptr, 0);
    const auto procedure = [](HWND, UINT message, WPARAM w, LPARAM) -> LRESULT {
        return message == STM_SETICON ? g_iconSet = w : 0;
    };
    const HWND item = platform::AddWindow(dialog, 5, "", {0, 0, 20, 10}, procedure);
    ASSERT_TRUE(CPaintStatic::Create(std::make_unique<CIconStatic>(reinterpret_cast<HICON>(0x77)), dialog, 5));
    EXPECT_EQ(g_iconSet, 0x77);
    EXPECT_FALSE(IsWindowVisible(GetWindow(item, GW_CHILD)));
}

TEST_F(Painting, SymbolsHaveTheirGeometry) {
    const HWND window = platform::AddWindow(nullptr, 0, "", {0, 0, 32, 32}); // paints 33 by 33
    PaintBrightSun(window);
    EXPECT_EQ(Drawn("Rectangle MoveToEx LineTo Ellipse"), "Rectangle 0 0 34 34\n"
                                                          "MoveToEx 16 0\nLineTo 16 6\nMoveToEx 16 31\nLineTo 16 25\n"
                                                          "MoveToEx 0 16\nLineTo 6 16\nMoveToEx 31 16\nLineTo 25 16\n"
                                                          "MoveToEx 26 5\nLineTo 21 10\nMoveToEx 26 26\nLineTo 21 21\n"
                                                          "MoveToEx 5 26\nLineTo 10 21\nMoveToEx 5 5\nLineTo 10 10\n"
                                                          "Ellipse 9 9 24 24\n");
    platform::Reset();
    const HWND disc = platform::AddWindow(nullptr, 0, "", {0, 0, 32, 40});
    PaintLowContrast(disc);
    EXPECT_EQ(Drawn("Ellipse Chord"), "Ellipse 4 4 28 28\nChord 4 4 28 28 16 28 16 4\nEllipse 4 4 28 28\n");
}

TEST_F(Painting, ObjectsLeaveTheContextBeforeTheyAreDeleted) {
    const HWND window = platform::AddWindow(nullptr, 0);
    {
        CPaintContext context(window);
        CGdiPen outer(PS_SOLID, 1, 0);
        context.Select(outer);
        {
            CGdiPen inner(PS_SOLID, 2, 0);
            context.Select(inner);
            EXPECT_TRUE(outer.DeleteObject()); // no longer selected
        }
        context.FillRect({0, 0, 5, 5}, 0);
        CGdiBitmap bitmap(1, 1, 1, 1, nullptr);
        context.Select(bitmap);
    }
    EXPECT_TRUE(platform::Boxes().empty());
}

} // namespace
