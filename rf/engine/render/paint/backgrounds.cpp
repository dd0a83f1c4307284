/*
 * Turns the backgrounds stored in a definition into the form that the platform paints. Those of
 * the report are plain values, while those of bands and objects are evaluated for a row. Both ways
 * share the same treatment of brush codes and of the bit for no colour. Painting then resolves the
 * picture file and adds the scale from report units to pixels.
 */
#include "rf/engine/render/paint/backgrounds.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/render/theme/lookup.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/picture_files.h"
#include "rf/engine/report/rowframe.h"

namespace {
// A code outside the range from solid to picture becomes solid, so no value without an enumerator
// gets through.
CVBrushMode brushMode(int code) {
    const bool isKnown = code >= int(CVBrushMode::solid) && code <= int(CVBrushMode::picture);
    return isKnown ? CVBrushMode(code) : CVBrushMode::solid;
}

// The bit is kept apart from the resolved colour: a stored 0x20000000 sets hasNoColor, 0x00FF0000
// does not.
void setColor(CVBackground& background, int32_t stored) {
    background.color = rfResolveColor(uint32_t(stored));
    background.hasNoColor = (uint32_t(stored) & kNoColor) != 0;
}
} // namespace

CVBackground rfReportBackground(const RFInstance& instance) {
    const RFReportBackground& from = instance.report->settings.background;
    CVBackground background;
    setColor(background, from.color);
    // A theme replaces a colour but does not fill a report that has none. Returning here leaves
    // out the brush, gradient and picture of the definition.
    if (const RFThemeColor themed = rfThemeGetBackground(instance); themed && !background.hasNoColor) {
        background.color = *themed;
        return background;
    }
    background.mode = brushMode(from.brushMode);
    background.transparency = from.transparency;
    background.gradientColor = rfResolveColor(uint32_t(from.gradientColor));
    background.gradientTransparency = from.gradientTransparency;
    background.gradientAngle = from.gradientAngle;
    background.repetitionMode = from.gradientRepetitionMode;
    background.repetitionCount = from.gradientRepetitionCount;
    background.repetitionLength = from.gradientRepetitionLength;
    background.focus = from.gradientFocus;
    background.scale = from.gradientScale;
    background.spread = from.gradientSpread;
    background.pictureFile = from.pictureFile;
    background.pictureMode = CVPictureMode(from.pictureMode);
    background.pictureScaleX = from.pictureScaleX;
    background.pictureScaleY = from.pictureScaleY;
    background.clipLeft = from.pictureClipLeft;
    background.clipRight = from.pictureClipRight;
    background.clipTop = from.pictureClipTop;
    background.clipBottom = from.pictureClipBottom;
    background.blur = from.pictureBlur;
    background.pictureTransparency = from.pictureTransparency;
    return background;
}

CVColor rfDetailBandColor(RFInstance& instance, int row) {
    const RFProperty& own = instance.report->detail->background.color;
    // A band without a colour value falls back to kNoColor, and then the colour of the report
    // shows through.
    const uint32_t color = uint32_t(rfInstanceEvalInteger(instance, row, own, int32_t(kNoColor)));
    return color & kNoColor ? rfReportBackground(instance).color : rfResolveColor(color);
}

CVBackground rfReadBackground(RFInstance& instance, int row, const RFBackground& from) {
    const auto read = [&](const RFProperty& property, int otherwise = 0) {
        return rfInstanceEvalInteger(instance, row, property, otherwise);
    };
    CVBackground background;
    background.mode = brushMode(read(from.brushMode));
    background.transparency = read(from.transparency);
    setColor(background, read(from.color, int32_t(kNoColor)));
    // The check needs mode, transparency and colour, so these are read first. When nothing would
    // be painted, the gradient expressions are not evaluated for this row.
    if (!ShrBackgroundNeedsPaint(background))
        return background;
    background.gradientColor = rfResolveColor(uint32_t(read(from.gradientColor)));
    background.gradientTransparency = read(from.gradientTransparency);
    background.gradientAngle = read(from.gradientAngle);
    background.repetitionMode = read(from.gradientRepetitionMode);
    background.repetitionCount = read(from.gradientRepetitionCount);
    // Without a value, length, scale and spread count as 100, the other gradient settings as 0.
    background.repetitionLength = read(from.gradientRepetitionLength, 100);
    background.focus = read(from.gradientFocus);
    background.scale = read(from.gradientScale, 100);
    background.spread = read(from.gradientSpread, 100);
    return background;
}

void rfPaintBackground(const RFInstance& instance, CVDevice& device, const CVBackground& background,
                       const CVShape& shape, double angle, CVPoint about) {
    // A copy, because the caller's background must keep its own file name. The scales below are
    // taken over 100 units to keep fractions: if 100 units make 26 pixels, one unit is 0.26.
    CVBackground found = background;
    found.pictureFile = rfPictureFile(instance, background.pictureFile);
    // Lengths of a gradient are report units.
    ShrPaintBackground(device, found, shape, instance.units.toPixelsX(100) / 100.0,
                       instance.units.toPixelsY(100) / 100.0, angle, about);
}
