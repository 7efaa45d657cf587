// What KorJpgDC.dll exports: an object that decodes a JPEG stream, lets its caller change the image, and encodes that
#pragma once
#include "platform/makers/export_name.h"
#include "platform/makers/image_header.h"

#include <cstdint>

// What the codec tells during a run, in this order, with the words a and b
namespace JpgEvent {
constexpr int Header = 1;   // a: the IMAGEINFO of the stream, without pixels
constexpr int Progress = 2; // a: lines decoded, b: of so many
// a: the IMAGEINFO of the decoded image, without pixels when they cannot be decoded. What the callback leaves in it is
// encoded, with the stream's tables, and must last to the end of the run. The answer 0 ends the run.
constexpr int Image = 3;
constexpr int Output = 4; // a: the next bytes of the new stream, b: their count
} // namespace JpgEvent

struct JpgCallback {
    static constexpr int WantsImage = 1;

    intptr_t (*routine)(void* context, int event, intptr_t a, intptr_t b); // must not throw
    void* context;
    int flag; // without WantsImage the image is encoded as it was decoded
};
static_assert(sizeof(void*) != 4 || sizeof(JpgCallback) == 12);

// The order of the operations is the library's interface.
class IKorJpgDC {
public:
    virtual void Release() = 0;
    virtual void Register(const JpgCallback* callback) = 0; // copies it
    virtual void Reserved2() {}
    virtual void Reserved3() {}
    virtual void Run(const unsigned char* stream, unsigned length) = 0; // a run that fails has no output

protected:
    ~IKorJpgDC() = default;
};

namespace korjpgdc {
inline constexpr char FileName[] = "KorJpgDC.dll";
inline constexpr ExportName<IKorJpgDC*()> CreateJpgDCClassObject{"CreateJpgDCClassObject"}; // null: no memory
} // namespace korjpgdc
