// Groups of settings that several kinds of objects and bands share. Each has its attribute table in settings.cpp.
#pragma once

#include "rf/engine/definition/attributes.h"

struct RFBackground {
    RFProperty mode; // objects only
    RFProperty color, transparency, brushMode;
    RFProperty gradientColor, gradientTransparency, gradientAngle;
    RFProperty gradientRepetitionMode, gradientRepetitionLength, gradientRepetitionCount;
    RFProperty gradientFocus, gradientScale, gradientSpread;
};

struct RFEffects {
    RFProperty blur, transparency;
};

struct RFFont {
    RFProperty charset, face, family, height, italic, pitch, strikethrough, weight, width, underline, escapement,
        orientation;
};

struct RFBrush {
    RFProperty hatch, color;
};

struct RFPen {
    RFProperty style, width, color;
};

struct RFTooltip {
    RFProperty tip, title, icon, textColor, backColor, transparency, isBubble, hasCloseButton, delayInitial,
        delayVisible, maxWidth, enabled, font; // names and order are settled by its table
};

struct RFHtmlLink {
    struct Argument {
        std::u16string name;
        RFProperty value;
    };
    RFProperty link, target;
    std::u16string argumentText;
    std::vector<Argument> arguments;
};

std::span<const RFAttribute> rfBackgroundAttributes(); // with the mode; bands leave out the first row
std::span<const RFAttribute> rfEffectsAttributes();
std::span<const RFAttribute> rfFontAttributes();
std::span<const RFAttribute> rfBrushAttributes();
std::span<const RFAttribute> rfPenAttributes();
std::span<const RFAttribute> rfTooltipAttributes();
