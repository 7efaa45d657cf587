// Which way the text of a page runs
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "platform/makers/zuk20.h"

class CDirectionDetect : public CFilterRequest {
public:
    bool IsRequired() const override { return true; }
    ImageRequest GetParam() const override { return BiLevelRequest(300); }
    int GetTagId() const override;

    // Of a 1-bit image in which white is 0. 0: recognised; the text lies turned clockwise by so many degrees.
    int Recognize(const IMAGEINFO& image, int& degrees) const;

private:
    const CFilterLibrary m_Library{zuk20::FileName};
    Import<zuk20::OcrRecognizeDirection> OcrRecognizeDirection{m_Library};
};
