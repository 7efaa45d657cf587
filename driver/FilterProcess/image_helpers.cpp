#include "driver/FilterProcess/image_helpers.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/large_buffer.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>

static constexpr int PixelByPixel = 0, InPlanes = 1;

ImagePtr CreateImageInfoOnMessage(SDKMsgDataC& data, int width, int sync, int height, int bits, int samples) {
    return std::make_unique<CImageInfo>(CImageInfo::OnBufferEx(width, sync, height, bits, samples, PixelByPixel,
                                                               data.Detach(), static_cast<unsigned>(sync * height)));
}

ImagePtr ReadImageFromLargeBuffer(CLargeBuffer& page, int width, int sync, int height, int bits, int samples) {
    auto image = std::make_unique<CImageInfo>(width, sync, height, bits, samples, PixelByPixel);
    image->SetPolarity(image->GetBitsPerPixel() == 1);
    page.SetPointer(0);
    page.Read(image->GetBuffer(), image->GetSize());
    return image;
}

DataMsgPtr CreateSDKMsgDataC(size_t size) {
    WriteDriverLogF("CreateSDKMsgDataC( %zu )", size);
    return std::make_unique<SDKMsgDataC>(size);
}

// ---- No scan needs this ----

// The sync from the height, or the height from the sync
static int OtherDimension(ConstBytes data, int known, int samples, int rgbOrder) {
    if (known == 0 || data.empty()) ThrowError(PixError::Software);
    if (rgbOrder != InPlanes) {
        ShowNoCodeHere("FilterProcess");
        ThrowError(PixError::Software);
    }
    const int other = int(data.size()) / (known * samples);
    if (other == 0) ThrowError(PixError::Software);
    return other;
}

static void CopyLines(CImageInfo& image, ConstBytes data, size_t lines) {
    const size_t sync = image.Sync(), dataSync = data.size() / lines;
    if (dataSync != sync)
        WriteDriverLogF("CreateImageInfo adjust sync (pImg->Sync()=%zu, lBufSync=%zu)", sync, dataSync);
    for (size_t line = 0; line < lines; ++line)
        std::copy_n(&data[line * dataSync], std::min(sync, dataSync), image.GetBuffer() + line * sync);
}

ImagePtr CreateImageInfo(ConstBytes data, int width, int sync, int height, int bits, int samples, int rgbOrder) {
    WriteDriverLogF("CreateImageInfo  lpBuffer=0x%08zx  dwBufferSize=%zu  lWidth=%d  lSync=%d  lHeight=%d  lBps=%d  "
                    "lSpp=%d  lRGBOrder=%d",
                    reinterpret_cast<uintptr_t>(data.data()), data.size(), width, sync, height, bits, samples,
                    rgbOrder);
    if (height == 0) height = OtherDimension(data, sync, samples, rgbOrder);
    if (sync == 0) sync = OtherDimension(data, height, samples, rgbOrder);
    auto image = std::make_unique<CImageInfo>(width, sync, height, bits, samples, rgbOrder);
    if (!data.empty()) CopyLines(*image, data, size_t(height) * (rgbOrder == InPlanes ? samples : 1));
    return image;
}
