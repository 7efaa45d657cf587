#include "driver/FilterProcess/libraries/jpeg_codec.h"
#include "driver/FilterProcess/image_helpers.h"
#include "KorClassLib/throw_error.h"

void CJpegCodec::RegisterCallback(int flag) {
    const JpgCallback callback{OnCodecEvent, this, flag};
    m_pCodec->Register(&callback);
}

DataMsgPtr CJpegCodec::Run(ConstBytes stream) {
    m_pCodec->Run(stream.data(), unsigned(stream.size()));
    if (m_nError != 0) ThrowError(m_nError);
    if (m_Output.GetSize() == 0) ThrowError(PixError::NoMemory);
    DataMsgPtr output = CreateSDKMsgDataC(m_Output.GetSize());
    m_Output.SetPointer(0);
    m_Output.Read(output->GetData().data(), m_Output.GetSize());
    return output;
}

intptr_t CJpegCodec::OnCodecEvent(void* codec, int event, intptr_t a, intptr_t b) noexcept {
    auto& self = *static_cast<CJpegCodec*>(codec);
    try {
        return self.TakeEvent(event, a, b);
    } catch (...) {
        self.m_nError = CaughtError();
        return 0;
    }
}

intptr_t CJpegCodec::TakeEvent(int event, intptr_t a, intptr_t b) {
    auto* const header = reinterpret_cast<IMAGEINFO*>(a);
    switch (event) {
    case JpgEvent::Header:
    case JpgEvent::Progress: return 0;
    case JpgEvent::Image:
        if (!header) ThrowError(PixError::NoMemory);
        OnImageData(*header);
        return a;
    case JpgEvent::Output: WriteOutput(reinterpret_cast<const void*>(a), unsigned(b)); return 0;
    default: return event;
    }
}

void CJpegCodec::WriteOutput(const void* bytes, unsigned count) {
    if (m_nError == 0) m_Output.Write(bytes, count);
}
