// KorJpgDC: decodes a JPEG stream, shows its image to a derived class, and encodes what that makes of it
#pragma once
#include "driver/FilterProcess/libraries/library_object.h"
#include "KorClassLib/bytes.h"
#include "KorClassLib/large_buffer.h"
#include "platform/makers/kor_jpg_dc.h"
#include "sdklib/session/messages.h"

class CJpegCodec : public CFilter {
public:
    CJpegCodec() : CFilter(nullptr, korjpgdc::FileName) { RegisterCallback(JpgCallback::WantsImage); }
    // The new stream. Throws what failed during the run, and PixError::NoMemory when the library wrote nothing.
    DataMsgPtr Run(ConstBytes stream);

protected:
    // The image that the header describes afterwards is encoded; it must last as long as this object. May throw.
    virtual void OnImageData(IMAGEINFO& header) = 0;

private:
    void RegisterCallback(int flag);
    static intptr_t OnCodecEvent(void* codec, int event, intptr_t a, intptr_t b) noexcept;
    intptr_t TakeEvent(int event, intptr_t a, intptr_t b);
    void WriteOutput(const void* bytes, unsigned count);

    CLargeBuffer m_Output;
    int m_nError = 0; // nothing is thrown through the library
    LibraryObject<IKorJpgDC> m_pCodec{m_Library, korjpgdc::CreateJpgDCClassObject};
};

// Encodes an image of its own, in the form of the stream that it runs over.
class CJpegImageCodec final : public CJpegCodec {
public:
    CJpegImageCodec(int width, int height, int bits, int samples)
        : m_Image(CImageInfo::Aligned(width, height, bits, samples, 0)) {}
    CImageInfo& GetImage() { return m_Image; }

private:
    void OnImageData(IMAGEINFO& header) override { m_Image.CopyHeader(header); }

    CImageInfo m_Image;
};
