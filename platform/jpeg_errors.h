// Keeps libjpeg from ending the process and from writing to stderr
#pragma once

#include <csetjmp>
#include <cstdio>

#include <jerror.h>
#include <jpeglib.h>

namespace platform {

// A progressive picture of the whole field at 600 dpi needs 440 MB. A stream may ask for any amount.
inline constexpr int MaxDecoderMemory = 512 << 20;

struct JpegErrors : jpeg_error_mgr {
    std::jmp_buf escape;
    char text[JMSG_LENGTH_MAX];
    bool damaged = false;

    JpegErrors() {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr codec) {
            auto* self = static_cast<JpegErrors*>(codec->err);
            self->format_message(codec, self->text);
            std::longjmp(self->escape, 1);
        };
        // Many cameras leave needless bytes between the segments; any other warning means lost pixels.
        emit_message = [](j_common_ptr codec, int level) {
            auto* self = static_cast<JpegErrors*>(codec->err);
            self->damaged |= level < 0 && self->msg_code != JWRN_EXTRANEOUS_DATA;
        };
    }

    // Nothing that `work` keeps on its own stack may need a destructor: an error leaves it by a jump.
    template <typename Work> bool Run(Work&& work) {
        if (setjmp(escape) != 0) {
            return false;
        }
        work();
        return true;
    }
};

} // namespace platform
