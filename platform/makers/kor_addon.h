// What KorAddon.dll exports: an object that draws one line of text into images
#pragma once
#include "platform/makers/export_name.h"
#include "platform/makers/image_header.h"

// The order of the operations is the library's interface. In 1-bit images 1 is black, in all others 0.
class IKorAddon {
public:
    virtual void Release() = 0;
    virtual void Reserved1() {}
    virtual void Reserved2() {}

    virtual void SetBlackOnWhite() = 0;
    virtual void SetWhiteOnBlack() = 0;
    virtual void SetBlackOnImage() = 0;

    // How the characters follow each other on the paper. Upwards counts as to the left.
    virtual void SetRightToLeft() = 0;
    virtual void SetLeftToRight() = 0;
    virtual void Reserved8() {}

    virtual void SetNormalFont() = 0;
    virtual void SetSmallFont() = 0;
    virtual void SetAngle(int degrees) = 0; // counter-clockwise, in the image; SetDocument180 adds half a turn

    // How far the paper lies turned clockwise in the image
    virtual void SetDocumentUpright() = 0; // 0 or 180
    virtual void SetDocumentSideways() = 0;
    virtual void SetDocument0() = 0;
    virtual void Reserved15() {}
    virtual void SetDocument180() = 0;
    virtual void SetDocument90() = 0;
    virtual void SetDocument270() = 0;

    // From the pixel (x, y) the text reaches to the paper's right and bottom. These answer 0 when all went well.
    virtual int Begin(IMAGEINFO* firstBand, int x, int y, const char* text) = 0; // prints nothing
    virtual int Print(IMAGEINFO* image, int x, int y, const char* text) = 0;
    virtual void Reserved21() {}
    virtual int PrintBand(IMAGEINFO* band, int x, int y) = 0; // y counts from the band's first line
    virtual void Reserved23() {}
    virtual void End() = 0;

protected:
    ~IKorAddon() = default;
};

namespace koraddon {
inline constexpr char FileName[] = "KorAddon.dll";
inline constexpr ExportName<IKorAddon*()> CreateAddonInstance{"CreateAddonInstance"}; // null: no font or no memory
} // namespace koraddon
