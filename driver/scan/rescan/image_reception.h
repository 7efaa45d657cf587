// Images of the side that the scanner keeps, received into a buffer
#pragma once
#include "driver/FilterProcess/image_request.h"

class CPageImageBuffer;
class FilterParameter;
class SDK_DRIVERC;

// Scans the side in work again in the form of the request and leaves the filtered image in copy.pPage, described by
// copy.m_Parameter. It lies as the page will, unless asFed. A size that is still open is found on the way.
void ReScanCopy(SDK_DRIVERC& driver, const ImageRequest& request, bool asFed, CPageImageBuffer& copy);
void DescribeCopy(SDK_DRIVERC& driver, FilterParameter& copy, const ImageRequest& request, bool asFed);

// The image that a RESCAN has asked for, as the scanner sends it
void ImageDataReceive(SDK_DRIVERC& driver, const ImageRequest& request, CPageImageBuffer& page, const ImageForm& form);
