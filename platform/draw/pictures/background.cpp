/*
 * Paints the background of a shape as a plain colour, a gradient or a picture, on whatever device
 * it is given. ShrPaintBackground saves the device's state, turns it if needed and picks the
 * painter by mode; a picture goes over the colour. Pictures are blurred, cropped, sized and
 * perhaps tiled, in that order, and each step relies on the sizes the one before left.
 */
#include "platform/draw/pictures/background.h"

#include <cmath>

namespace {
constexpr int kLeastTile = 128; // pixels that are drawn at once: a file of a million pieces is of no use

// The table follows the order of the modes from horizontal on, so a new gradient mode needs its
// entry at the same place. Solid and picture modes must not get here.
CVGradientKind gradientKind(CVBrushMode mode) {
    constexpr CVGradientKind kinds[] = {CVGradientKind::horizontal, CVGradientKind::vertical, CVGradientKind::angular,
                                        CVGradientKind::elliptic, CVGradientKind::rectangular};
    return kinds[int(mode) - int(CVBrushMode::horizontal)];
}

// Mode 2 gives the count itself, mode 1 the length of one run, which is scaled and fitted to the
// nearest whole count: 100 pixels with a length of 30 give 3. Anything else runs once.
int repetitions(const CVBackground& background, const CVRect& area, double scaleX, double scaleY) {
    if (background.repetitionMode == 2)
        return std::max(1, background.repetitionCount);
    if (background.repetitionMode != 1 || background.repetitionLength <= 0)
        return 1;
    const bool runsDown = background.mode == CVBrushMode::vertical;
    const double length = background.repetitionLength * (runsDown ? scaleY : scaleX);
    return std::max(1, int(std::lround((runsDown ? area.height() : area.width()) / std::max(length, 1.0))));
}

void paintGradient(CVDevice& device, const CVBackground& background, const CVShape& shape, double scaleX,
                   double scaleY) {
    CVGradient gradient;
    gradient.kind = gradientKind(background.mode);
    gradient.from = background.color;
    gradient.fromTransparency = background.hasNoColor ? 100 : background.transparency;
    gradient.to = background.gradientColor;
    gradient.toTransparency = background.gradientTransparency;
    gradient.angle = background.mode == CVBrushMode::angular ? background.gradientAngle : 0;
    gradient.focus = background.focus;
    gradient.scale = background.scale;
    gradient.spread = background.spread;
    gradient.repetitions = repetitions(background, shape.rect, scaleX, scaleY);
    device.fillGradient(shape, gradient);
}

void paintColor(CVDevice& device, const CVBackground& background, CVShape shape) {
    ++shape.rect.right; // without a pen the last row and column stay free
    ++shape.rect.bottom;
    device.drawShape(shape, CVPen::none(), CVBrush::solid(background.color, background.transparency));
}

// The size that one copy of the picture takes.
CVSize pictureSize(const CVBackground& background, CVSize own, const CVRect& area, const CVDeviceMetrics& device) {
    // On paper it is as large as on the screen.
    double x = background.pictureScaleX / 100.0 * device.dpiX / 96,
           y = background.pictureScaleY / 100.0 * device.dpiY / 96;
    // A picture of 200 by 100 in an area of 100 by 100 has the factors 0.5 and 1. Fitting the
    // width or both gives 100 by 50; fitting the height gives 200 by 100, and the clip cuts off
    // what sticks out.
    const double byWidth = double(area.width()) / own.width, byHeight = double(area.height()) / own.height;
    switch (background.pictureMode) {
    case CVPictureMode::fitWidth:
        x = y = byWidth;
        break;
    case CVPictureMode::fitHeight:
        x = y = byHeight;
        break;
    case CVPictureMode::fitBoth:
        x = y = std::min(byWidth, byHeight);
        break;
    case CVPictureMode::stretch:
        return {area.width(), area.height()};
    default:
        break;
    }
    // At least one pixel each way, because the tiling divides by this size.
    return {std::max(1, int(std::lround(own.width * x))), std::max(1, int(std::lround(own.height * y)))};
}

void paintPicture(CVDevice& device, const CVBackground& background, const CVShape& shape) {
    CVPicture picture = CVPicture::load(background.pictureFile);
    if (!picture)
        return;
    // Blurs by shrinking and enlarging again: a blur of 3 takes 200 by 100 down to 50 by 25 and
    // back. The size stays the same, so the crop below is unaffected.
    if (background.blur > 0) {
        const CVSize size = picture.size();
        const int factor = std::clamp(background.blur, 1, 100) + 1;
        picture = picture.scaled({std::max(1, size.width / factor), std::max(1, size.height / factor)}).scaled(size);
    }
    const CVSize whole = picture.size();
    const auto part = [](int length, int percent) { return length * std::clamp(percent, 0, 100) / 100; };
    // Crops are percentages of each side: 10 left and 25 right on a width of 200 keep 20 to 150.
    // Crops that meet leave nothing to draw.
    const CVRect source{part(whole.width, background.clipLeft), part(whole.height, background.clipTop),
                        whole.width - part(whole.width, background.clipRight),
                        whole.height - part(whole.height, background.clipBottom)};
    if (source.isEmpty())
        return;

    const CVRect& area = shape.rect;
    const CVSize size = pictureSize(background, {source.width(), source.height()}, area, device.metrics());
    CVSavedState saved(device);
    device.clipShape(shape);
    if (background.pictureMode != CVPictureMode::tile)
        return device.drawPicture(picture, CVRect::at(area.left, area.top, size.width, size.height), source,
                                  background.pictureTransparency);
    // Small tiles are joined until they reach kLeastTile: a width of 50 needs 3 copies, which
    // makes steps of 150. A width of 200 needs one.
    const CVSize copies{(kLeastTile + size.width - 1) / size.width, (kLeastTile + size.height - 1) / size.height};
    const CVSize step{size.width * copies.width, size.height * copies.height};
    CVRect piece = source;
    if (step != size) {
        // A picture to be shown smaller is reduced before it is repeated, which keeps the joined
        // one small. Otherwise it is repeated with its own pixels and enlarged while drawing.
        const bool isReduced = source.width() > size.width || source.height() > size.height;
        picture = picture.part(source);
        picture = (isReduced ? picture.scaled(size) : picture).repeated(copies);
        piece = {0, 0, picture.size().width, picture.size().height};
    }
    const CVRect seen = area.intersected(device.clipBounds());
    // Starts at the last tile border at or before the visible part, counted from the area's
    // corner, so the pattern does not shift with the clip. With the area at 10, steps of 150 and
    // the visible part from 400, the first tile is at 310.
    for (int y = seen.top - (seen.top - area.top) % step.height; y < seen.bottom; y += step.height)
        for (int x = seen.left - (seen.left - area.left) % step.width; x < seen.right; x += step.width)
            device.drawPicture(picture, CVRect::at(x, y, step.width, step.height), piece,
                               background.pictureTransparency);
}
} // namespace

bool ShrBackgroundNeedsPaint(const CVBackground& background) {
    return background.mode != CVBrushMode::solid || background.transparency > 0;
}

// The scales matter only for the repetition length of gradients.
void ShrPaintBackground(CVDevice& device, const CVBackground& background, const CVShape& shape, double scaleX,
                        double scaleY, double angle, CVPoint about) {
    if (shape.rect.isEmpty())
        return;
    CVSavedState saved(device);
    // The turn comes before any clipping or drawing, so that shape, clip and tiles turn together.
    if (angle != 0)
        device.rotate(angle, about);
    if (background.mode != CVBrushMode::solid && background.mode != CVBrushMode::picture) {
        paintGradient(device, background, shape, scaleX, scaleY);
        return;
    }
    // The colour is painted under a picture too, and shows where the picture is transparent, does
    // not reach or cannot be loaded.
    if (!background.hasNoColor)
        paintColor(device, background, shape);
    if (background.mode == CVBrushMode::picture)
        paintPicture(device, background, shape);
}
