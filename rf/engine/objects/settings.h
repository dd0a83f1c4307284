// Groups of settings that several kinds of objects and bands share. Each has its attribute table in settings.cpp.
#pragma once

#include "rf/engine/definition/attributes/attributes.h"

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
    RFProperty enabled, tip, title, isBubble, textColor, backColor, icon, maxWidth, transparency, delayVisible,
        delayInitial, hasCloseButton, position;
};

// How one text of a graph looks.
struct RFGraphDisp {
    RFProperty alignment, autosize, backColor, format, textColor, displayExpression;
    RFFont font; // its width is no report measure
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

// Names without a prefix: objects hold their background as "background.", group bands as "header." and "trailer.".
std::span<const RFAttribute> rfBackgroundAttributes(); // of objects: the mode, then those of bands
std::span<const RFAttribute> rfBandBackgroundAttributes();
std::span<const RFAttribute> rfEffectsAttributes();
// Names with their prefix.
std::span<const RFAttribute> rfFontAttributes();
std::span<const RFAttribute> rfBrushAttributes();
std::span<const RFAttribute> rfPenAttributes();
std::span<const RFAttribute> rfTooltipAttributes();
std::span<const RFAttribute> rfHtmlLinkAttributes();
std::span<const RFAttribute> rfGraphDispAttributes();

// Reads `name = "expression" | name = "expression"` into the link's arguments; false when the text is malformed.
bool rfSyntaxParseHtmlLinkArgs(RFCompileContext&, std::u16string_view text, RFHtmlLink&);
