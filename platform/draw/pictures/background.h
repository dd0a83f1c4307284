// Backgrounds that are more than a colour: gradients, pictures, see-through and turned fills.
#pragma once

#include "platform/draw/pictures/picture.h"

#include <string>

// The numbers are stored in definitions.
enum class CVBrushMode : std::int16_t {
    solid = 0,
    horizontal = 1,
    vertical = 2,
    angular = 3,
    elliptic = 4,
    rectangular = 5,
    picture = 6,
};

enum class CVPictureMode : std::int16_t {
    original = 0, // as large as it is, times its scale
    fitWidth = 1,
    fitHeight = 2,
    fitBoth = 3, // as large as the area allows, undistorted
    stretch = 4,
    tile = 5,
};

struct CVBackground {
    CVBrushMode mode = CVBrushMode::solid;
    CVColor color = kWhite;
    bool hasNoColor = false; // what lies below stays
    int transparency = 0;

    CVColor gradientColor = kWhite;
    int gradientTransparency = 0;
    int gradientAngle = 0;
    int repetitionMode = 0; // 0: the colours run once; 1: again after the length; 2: as often as the count says
    int repetitionCount = 0;
    int repetitionLength = 100; // report units
    int focus = 0, scale = 100, spread = 100;

    std::u16string pictureFile;
    CVPictureMode pictureMode = CVPictureMode::original;
    int pictureScaleX = 100, pictureScaleY = 100;                 // percent
    int clipLeft = 0, clipRight = 0, clipTop = 0, clipBottom = 0; // percent of the picture that is cut off
    int blur = 0;
    int pictureTransparency = 0;
};

// A plain colour needs no more than fillRect.
bool ShrBackgroundNeedsPaint(const CVBackground& background);

// `scaleX` and `scaleY` are the pixels that a report unit takes. The shape is turned clockwise about a point.
void ShrPaintBackground(CVDevice& device, const CVBackground& background, const CVShape& shape, double scaleX = 1,
                        double scaleY = 1, double angle = 0, CVPoint about = {});
