// One value of the scan area in pixels: a view of the same value in inches
#pragma once
#include "driver/tagdefs/inch_tag.h"

class PixelTagC : public LongTag {
public:
    PixelTagC(Driver& owner, const char* name, int id, InchTagC& inches);
    using LongTag::operator=;

    int Read(int index) override;
    int GetForScan(int index) override; // after the image was turned
    void SetDefault() override { m_Inches.SetDefault(); }
    void SaveValue() override { m_Inches.SaveValue(); }
    void RestoreValue() override { m_Inches.RestoreValue(); }
    void FlushValue() override { m_Inches.FlushValue(); }

protected:
    Choice OwnChoice() override;
    void WriteOwn(int index, const int& pixels) override;

private:
    InchTagC& m_Inches;
};
