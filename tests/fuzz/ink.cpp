/*
 * Bytes that can be read as ink are drawn, erased around one point and written out; what is
 * written must be readable and give the same bytes again.
 */
#include "rf/hosted/ink/ink.h"

#include "platform/draw/painter_device.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::optional<RFInk> ink = RFInk::read({reinterpret_cast<const char*>(data), size});
    if (!ink)
        return 0;
    CVPictureDevice picture({64, 64});
    ink->draw(picture, {}, 96, kWhite);
    ink->erase({500, 500}, 300, size % 2 == 0);
    const std::optional<RFInk> again = RFInk::read(ink->bytes());
    if (!again || again->bytes() != ink->bytes())
        std::abort();
    return 0;
}
