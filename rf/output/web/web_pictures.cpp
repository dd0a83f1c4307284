/*
 * Paints a report's object into a PNG and gives an address for it. If the host has an image
 * callback, the picture goes there and the host supplies the address; otherwise the address holds
 * the picture itself. No value means that fonts were lacking, an empty address that the host did
 * not keep the picture.
 */
#include "rf/output/web/web_pictures.h"

#include "platform/draw/painter_device.h"
#include "platform/draw/pictures/picture.h"
#include "platform/draw/text/glyphs.h"
#include "rf/engine/render/paint/items/added_object.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"
#include "runtime/reason.h"
#include "runtime/text/base64.h"

#include <algorithm>

std::u16string rfPictureAddress(const CVPicture& picture) {
    return u"data:image/png;base64," + ShrToBase64(picture.png());
}

bool rfHostKeepsPictures(const RFInstance& instance) {
    const auto* host = instance.states.find<RFHostSettings>();
    return host && host->webImageCallback;
}

std::optional<std::u16string> rfPaintForWeb(RFInstance& instance, RFAddedGob& object, CVSize size, int row,
                                            double density) {
    constexpr int kLargestSide = 4096, kLongestAddress = 1024;
    // Each side is at least 1 and at most 4096 pixels: 0 by 5000 becomes 1 by 4096, and the host
    // is told this size.
    size = {std::clamp(size.width, 1, kLargestSide), std::clamp(size.height, 1, kLargestSide)};
    const std::u16string name = object.name;
    CVPictureDevice device = CVPictureDevice::withoutGround(size, density);
    // A row below 0 is painted as row 0, but the callback further down gets the number as it was
    // given.
    object.Paint(instance, std::max(row, 0), device, {0, 0, size.width, size.height});
    instance.stopIfEnded();
    if (CVGlyphs::of(CVFont()).isStandIn()) { // a chart paints its texts on a device of its own, which knows more
        ShrNoteReason(kCVNoFonts);
        return std::nullopt;
    }

    if (!rfHostKeepsPictures(instance))
        return rfPictureAddress(device.picture());
    const std::vector<std::byte> png = device.picture().png();
    // Only points into png, which therefore has to live until the callback returns.
    const RFWebPicture picture{png.data(), int32_t(png.size()), size.width, size.height};
    std::u16string address(kLongestAddress, u'\0');
    const bool isKept = instance.states.find<RFHostSettings>()->webImageCallback(&picture, name.c_str(), row,
                                                                                 address.data(), kLongestAddress);
    instance.stopIfEnded();
    // c_str() ends the text at the first null, dropping the unused rest of the buffer.
    return isKept ? address.c_str() : u"";
}
