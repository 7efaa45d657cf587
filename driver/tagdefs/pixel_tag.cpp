#include "driver/tagdefs/pixel_tag.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/round_up.h"
#include <algorithm>

PixelTagC::PixelTagC(Driver& owner, const char* name, int id, InchTagC& inches)
    : LongTag(owner, {.name = name, .id = id, .sticky = false}), m_Inches(inches) {}

int PixelTagC::Read(int) { return driver.GetAlignedAxisPixels(m_Inches.axis, m_Inches.IsSize()); }
int PixelTagC::GetForScan(int) { return driver.GetRotatedAxisPixels(m_Inches.axis, m_Inches.IsSize()); }
void PixelTagC::WriteOwn(int, const int& pixels) {
    if (pixels == Read(0)) return m_Inches.Confirm(); // whole pixels would replace the exact length
    m_Inches.SetRational(0, pixels / Rational(m_Inches.GetResolution()));
}

Choice PixelTagC::OwnChoice() {
    if (!m_Inches.IsEnabled()) {
        const Rational size = m_Inches.IsSize() ? m_Inches.GetRational(0) : 0;
        return Single((size * m_Inches.GetResolution()).IntegerPart());
    }
    const AxisLimits limits = driver.GetAxisLimits(m_Inches.axis);
    if (!m_Inches.IsSize())
        return Range(0, RoundUp(limits.maximum - limits.minimum, limits.alignment), limits.alignment, 0);
    const int position = m_Inches.axis == Horizontal ? driver.XPosition : driver.YPosition;
    const int rest = RoundUp(limits.maximum - position, limits.step);
    const int most = m_Inches.GetMostPixels() / limits.step * limits.step;
    return Range(limits.minimum, most ? std::min(rest, most) : rest, limits.step, rest);
}
