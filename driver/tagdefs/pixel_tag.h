// One value of the scan area in pixels: a view of the same value in inches
#pragma once
#include "driver/tagdefs/inch_tag.h"

class PixelTagC : public LongTag {
public:
    PixelTagC(Driver& owner, const char* name, int id, InchTagC& inches);
    using LongTag::operator=;
    long GetPixels(int index);                  // on the paper that lies in the scanner
    void SetPixels(int index, long pixels);

    long Read(int index) override;
    long GetForScan(int index) override;        // after the image was turned
    void SetDefault() override { m_Inches.SetDefault(); }
    void SaveValue() override { m_Inches.SaveValue(); }
    void RestoreValue() override { m_Inches.RestoreValue(); }
    void FlushValue() override { m_Inches.FlushValue(); }
protected:
    Choice OwnChoice() override;
    void WriteOwn(int index, const long& pixels) override;
private:
    InchTagC& m_Inches;
};
