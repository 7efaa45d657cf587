#include "driver/FilterProcess/libraries/direction_detect.h"
#include "driver/tag_ids.h"

int CDirectionDetect::GetTagId() const { return TagId::RecognizeDirection; }

int CDirectionDetect::Recognize(const IMAGEINFO& image, int& degrees) const {
    const zuk20::Page page{image.lpBuffer, image.lSync, image.lWidth, image.lHeight, image.lXResolution};
    degrees = 0;
    return OcrRecognizeDirection(&page, &degrees);
}
