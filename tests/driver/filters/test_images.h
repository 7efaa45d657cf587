// Tiny images for the tests of the filter steps
#pragma once
#include "driver/FilterProcess/filter_parameter.h"
#include "KorClassLib/image_info.h"
#include <functional>
#include <string>
#include <vector>

using Rows = std::vector<std::string>; // '#' black, '.' white

// 1 bit, as the scanner delivers it: packed lines, a set bit is black
inline ImagePtr BiLevelImage(const Rows& rows) {
    const int width = int(rows.front().size());
    auto image = std::make_unique<CImageInfo>(width, (width + 7) / 8, int(rows.size()), 1, 1, 0);
    image->SetPolarity(true);
    for (int y = 0; y < image->GetHeight(); ++y)
        for (int x = 0; x < width; ++x) image->SetBit(x, y, rows[y][x] == '#');
    return image;
}

// Of a 1-bit image, whichever its polarity
inline Rows RowsOf(const CImageInfo& image) {
    Rows rows(image.GetHeight());
    for (int y = 0; y < image.GetHeight(); ++y)
        for (int x = 0; x < image.GetWidth(); ++x)
            rows[y] += bool(image.GetBit(x, y)) == image.IsWhiteZero() ? '#' : '.';
    return rows;
}

// 8 bits a sample in packed lines, 0 is black. x counts samples.
inline ImagePtr PaintedImage(int width, int height, const std::function<int(int x, int y)>& sample, int samples = 1) {
    auto image = std::make_unique<CImageInfo>(width, width * samples, height, 8, samples, 0);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width * samples; ++x)
            image->GetPixelAddress(0, y)[x] = static_cast<unsigned char>(sample(x, y));
    return image;
}

// The record of a page that the host wants as it is, but for the processing that is named
inline FilterParameter ParameterFor(const CImageInfo& page, std::initializer_list<FilterState> states = {}) {
    FilterParameter parameter;
    parameter.Width = parameter.TrueWidth = parameter.AddScaleWidth = page.GetWidth();
    parameter.Length = parameter.TrueLength = parameter.AddScaleLength = page.GetHeight();
    parameter.BitsPerSample = parameter.TrueBitsPerSample = parameter.UsedBitsPerSample = page.GetBps();
    parameter.SamplesPerPixel = parameter.TrueSamplesPerPixel = page.GetSpp();
    parameter.TransferWidthSync = page.Sync() / page.GetSpp();
    parameter.Photo = page.IsWhiteZero() ? 0 : 1;
    for (const FilterState state : states) parameter.Set(state, true);
    return parameter;
}
