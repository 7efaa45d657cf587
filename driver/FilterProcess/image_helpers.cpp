#include "driver/FilterProcess/image_helpers.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>
#include <cstring>

ImagePtr CreateImageInfo(ConstBytes data, long width, long sync, long height, long bits, long samples, long rgbOrder) {
    const long planes = rgbOrder == 1 ? samples : 1;
    const long size = long(data.size());
    if (planes <= 0 || ((height == 0 || sync == 0) && size == 0) || (height == 0 && sync == 0)) ThrowError(-4433);
    if ((height == 0 || sync == 0) && rgbOrder != 1) {
        ShowNoCodeHere();
        ThrowError(-4433);
    }
    if (height == 0) height = size / (sync * planes);
    if (height == 0) ThrowError(-4433);
    if (sync == 0) sync = size / (height * planes);

    auto image = std::make_unique<CImageInfo>(width, sync, height, bits, samples, rgbOrder);
    if (data.empty()) return image;
    const long lines = height * planes, dataSync = size / lines;
    if (dataSync == sync) {
        std::memcpy(image->GetBuffer(), data.data(), std::min<size_t>(data.size(), image->GetSize()));
        return image;
    }
    for (long line = 0; line < lines; ++line)
        std::memcpy(image->GetBuffer() + line * sync, data.data() + line * dataSync, size_t(std::min(dataSync, sync)));
    return image;
}
