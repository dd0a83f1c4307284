// Pictures: objects that show a file, and items and computed fields that name one.
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/picture_files.h"
#include "rf/engine/report/rowframe.h"

namespace {

// An object that took the size of its picture is larger by a margin, and stretching over that would blur the picture.
CVRect withoutMargin(const RFInstance& instance, CVSize size, const CVRect& rect) {
    constexpr int kRounding = 2;
    const CVSize own = rfZoomedMetric(instance, size),
                 margin = rfZoomedMetric(instance, {kPictureMargin, kPictureMargin});
    const auto isWithin = [](int rest, int most) { return rest >= 0 && rest <= most + kRounding; };
    // Both directions must fit. With an own width of 100 and a margin of 4, widths from 100 to 106
    // count as the picture's own size; at 99 or 107 the whole rectangle is used.
    const bool hasItsSize =
        isWithin(rect.width() - own.width, margin.width) && isWithin(rect.height() - own.height, margin.height);
    return hasItsSize ? CVRect::at(rect.left, rect.top, own.width, own.height) : rect;
}

} // namespace

int RFPaintService::VisitBitmap(RFBitmapGob& bitmap) {
    const int row = m_place.row;
    const RFBorderLook border = borderOf(bitmap, bitmap.GetBorderStyle(m_instance, row));
    const int turn = rfInstanceEvalInteger(m_instance, row, bitmap.rotation);
    const std::optional<CVRect> place = findPlace(bitmap, border.border, turn != 0);
    if (!place || place->isEmpty())
        return 1;
    const Cut cut(*this, InflateByBorder(m_instance, *place, border.border), turn != 0);
    // Here the border comes before the picture, unlike with columns.
    DrawBorder(m_device, m_instance, *place, border);

    PictureLook look;
    // Without an expression for it, the transparent color stays unset and becomes part of the
    // search for the picture in that form.
    if (bitmap.transparentColor)
        look.transparentColor =
            rfResolveColor(uint32_t(rfInstanceEvalInteger(m_instance, row, bitmap.transparentColor)));
    look.page = rfInstanceEvalInteger(m_instance, row, bitmap.page);
    look.mode = CVPictureMode(rfInstanceEvalInteger(m_instance, row, bitmap.stretch));
    look.turn = turn;
    look.isOriginalSize = bitmap.originalSize;
    look.transparency = rfInstanceEvalInteger(m_instance, row, bitmap.effects.transparency);
    paintPicture(bitmap, rfInstanceEvalStringProperty(m_instance, row, bitmap.fileName), *place, look);
    // Inverting works on what is already on the surface, so it has to come last.
    if (rfInstanceEvalInteger(m_instance, row, bitmap.invert) != 0)
        m_device.invertRect(*place);
    return 1;
}

void RFPaintService::paintPicture(const RFGob& object, std::u16string_view file, const CVRect& rect,
                                  const PictureLook& look) {
    RFPictures& pictures = rfRendererOf(m_instance).pictures;
    std::u16string ofHost;
    // While printing, the report resolves the name first. ofHost owns the result and file only
    // refers to it, so ofHost must live as long as file is used, down to the warning.
    if (m_instance.units.isPrinting)
        file = ofHost = m_instance.report->ResolveResourceName(file);
    CVPicture picture =
        pictures.find({rfPictureFile(m_instance, file), look.transparentColor, look.page, look.isDisabled});
    // An empty name means no picture and gives no warning. A missing file is reported even if the
    // rectangle is empty, because that is tested afterwards.
    if (!picture && !file.empty())
        rfWarnOfMissingPicture(m_instance, object, file);
    if (!picture || rect.isEmpty())
        return;
    // Only on the screen do pictures move. The current frame replaces the picture, and if it has a
    // time to rest, the rectangle is painted again after that.
    if (!isOnPaper()) {
        const RFPictures::Frame frame = pictures.frameNow(picture);
        picture = frame.picture;
        if (frame.rest.count() > 0)
            rfRendererOf(m_instance).invalidateLater(rect, frame.rest);
    }

    std::optional<CVSavedState> saved;
    if (look.turn != 0) {
        saved.emplace(m_device);
        // Turned about the center of the rectangle: edges at 10 and 110 give 60. The saved state
        // undoes the turn when the method ends.
        m_device.rotate(look.turn, {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2});
    }
    // Taken after the frame is chosen, so that the size is that of the picture really drawn.
    const CVSize size = picture.size();
    const CVRect place = look.isOriginalSize ? withoutMargin(m_instance, size, rect) : rect;
    const CVRect drawn = rfPicturePlace(size, place, look.mode);
    // For a turned picture this rectangle does not tell where the lower end is, so the test is
    // left out.
    if (look.turn == 0 && endsBelowBand(drawn))
        rfWarnOfLowBand(m_instance, object);
    m_device.drawPicture(picture, drawn, {0, 0, size.width, size.height}, look.transparency);
}
