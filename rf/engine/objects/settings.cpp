/*
 * Ties the attribute names of a definition to the members that hold their values, in one constant
 * table per group of settings. Each row pairs a name with the way to a member, and may add a
 * default, the kind of expression, an axis and what a change refreshes. Rows hold no values of
 * objects: they apply to whichever struct of the group they are used on. The functions at the end
 * give out the tables as views of static arrays, which stay valid as long as the program runs.
 */
#include "rf/engine/objects/settings.h"

namespace {

// What an object without the setting shows.
constexpr int32_t kNoColor = 1 << 29, kHollow = 7;

// The mode has to stay first, because rfBandBackgroundAttributes leaves out exactly one row from
// the front. A missing colour becomes kNoColor, 1 << 29 or 536870912, rather than 0.
constexpr RFAttribute kBackground[] = {
    property<&RFBackground::mode>(u"mode"),
    property<&RFBackground::color>(u"color").otherwise(kNoColor),
    property<&RFBackground::transparency>(u"transparency"),
    property<&RFBackground::gradientColor>(u"gradient.color"),
    property<&RFBackground::gradientTransparency>(u"gradient.transparency"),
    property<&RFBackground::gradientAngle>(u"gradient.angle"),
    property<&RFBackground::brushMode>(u"brushmode"),
    property<&RFBackground::gradientRepetitionMode>(u"gradient.repetition.mode"),
    property<&RFBackground::gradientRepetitionLength>(u"gradient.repetition.length").otherwise(100),
    property<&RFBackground::gradientRepetitionCount>(u"gradient.repetition.count"),
    property<&RFBackground::gradientFocus>(u"gradient.focus"),
    property<&RFBackground::gradientScale>(u"gradient.scale").otherwise(100),
    property<&RFBackground::gradientSpread>(u"gradient.spread").otherwise(100),
};

// Both names are bare, and the background has a transparency too, so the prefix of the holder must
// tell the two apart.
constexpr RFAttribute kEffects[] = {
    property<&RFEffects::blur>(u"blur"),
    property<&RFEffects::transparency>(u"transparency"),
};

// Face, height, italic and weight refresh the content height when modified; the other rows name no
// effect of their own. The width alone is tied to the horizontal axis.
constexpr RFAttribute kFont[] = {
    property<&RFFont::charset>(u"font.charset"),
    property<&RFFont::face>(u"font.face", RFExprKind::text).refreshes(RFModifyEffect::contentHeight),
    property<&RFFont::family>(u"font.family"),
    property<&RFFont::height>(u"font.height").refreshes(RFModifyEffect::contentHeight),
    property<&RFFont::italic>(u"font.italic").refreshes(RFModifyEffect::contentHeight),
    property<&RFFont::pitch>(u"font.pitch"),
    property<&RFFont::strikethrough>(u"font.strikethrough"),
    property<&RFFont::weight>(u"font.weight").otherwise(400).refreshes(RFModifyEffect::contentHeight),
    property<&RFFont::width>(u"font.width", RFExprKind::longInteger, RFAxis::horizontal),
    property<&RFFont::underline>(u"font.underline"),
    property<&RFFont::escapement>(u"font.escapement"),
    property<&RFFont::orientation>(u"font.orientation"),
};

constexpr RFAttribute kBrush[] = {
    property<&RFBrush::hatch>(u"brush.hatch").otherwise(kHollow),
    property<&RFBrush::color>(u"brush.color"),
};

// The width is a horizontal measure like that of a font, but its change asks for a repaint, not
// for new content heights.
constexpr RFAttribute kPen[] = {
    property<&RFPen::style>(u"pen.style"),
    property<&RFPen::width>(u"pen.width", RFExprKind::longInteger, RFAxis::horizontal)
        .refreshes(RFModifyEffect::repaint),
    property<&RFPen::color>(u"pen.color"),
};

// Colours with bit 27 stand for the system colour of the number in the low 16 bits.
constexpr std::u16string_view kSystemTooltipText = u"134217751";
// Bit 27 is 134217728, so this is system colour 24 and the one above is 23.
constexpr std::u16string_view kSystemTooltipBackground = u"134217752";

// Defaults are given as text in this table, even those that are numbers.
constexpr RFAttribute kTooltip[] = {
    property<&RFTooltip::enabled>(u"tooltip.enabled").otherwise(u"0"),
    property<&RFTooltip::tip>(u"tooltip.tip", RFExprKind::text),
    property<&RFTooltip::title>(u"tooltip.title", RFExprKind::text),
    property<&RFTooltip::isBubble>(u"tooltip.isbubble").otherwise(u"0"),
    property<&RFTooltip::textColor>(u"tooltip.textcolor").otherwise(kSystemTooltipText),
    property<&RFTooltip::backColor>(u"tooltip.backcolor").otherwise(kSystemTooltipBackground),
    property<&RFTooltip::icon>(u"tooltip.icon").otherwise(u"0"),
    property<&RFTooltip::maxWidth>(u"tooltip.maxwidth"),
    property<&RFTooltip::transparency>(u"tooltip.transparency"),
    property<&RFTooltip::delayVisible>(u"tooltip.delay.visible").otherwise(u"32000"),
    property<&RFTooltip::delayInitial>(u"tooltip.delay.initial").otherwise(u"0"),
    property<&RFTooltip::hasCloseButton>(u"tooltip.hasclosebutton"),
    property<&RFTooltip::position>(u"tooltip.position"),
};

// A pointer to member cannot lead through font to a member of it, so a plain property row does not
// serve here. The function without captures takes both steps; its argument must really be an
// RFGraphDisp, for the cast does not check it.
template <auto Member>
constexpr RFAttribute graphFont(std::u16string_view name, RFExprKind kind = RFExprKind::longInteger) {
    return {.name = name,
            .codec = &rfattribute::kProperty,
            .member = [](void* display) -> void* { return &(static_cast<RFGraphDisp*>(display)->font.*Member); },
            .kind = kind};
}

// The default of settings that a graph chooses by itself, so that no number stands for it.
constexpr int32_t kNoNumber = INT32_MIN;

// These rows start from an RFGraphDisp, so kFont, whose rows start from an RFFont, cannot be
// reused for the font.
constexpr RFAttribute kGraphDisp[] = {
    property<&RFGraphDisp::alignment>(u"alignment").otherwise(kNoNumber),
    property<&RFGraphDisp::autosize>(u"autosize").otherwise(kNoNumber),
    property<&RFGraphDisp::backColor>(u"backcolor").otherwise(kNoNumber),
    graphFont<&RFFont::charset>(u"font.charset"),
    graphFont<&RFFont::face>(u"font.face", RFExprKind::text),
    graphFont<&RFFont::family>(u"font.family"),
    graphFont<&RFFont::height>(u"font.height").otherwise(kNoNumber),
    graphFont<&RFFont::italic>(u"font.italic"),
    graphFont<&RFFont::pitch>(u"font.pitch"),
    graphFont<&RFFont::strikethrough>(u"font.strikethrough"),
    graphFont<&RFFont::weight>(u"font.weight").otherwise(kNoNumber),
    graphFont<&RFFont::width>(u"font.width"),
    graphFont<&RFFont::underline>(u"font.underline"),
    graphFont<&RFFont::escapement>(u"font.escapement").otherwise(kNoNumber),
    graphFont<&RFFont::orientation>(u"font.orientation").otherwise(kNoNumber),
    property<&RFGraphDisp::format>(u"format", RFExprKind::text),
    property<&RFGraphDisp::textColor>(u"textcolor"),
    property<&RFGraphDisp::displayExpression>(u"displayexpression", RFExprKind::text),
};

} // namespace

std::span<const RFAttribute> rfBackgroundAttributes() {
    return kBackground;
}

// Thirteen rows become twelve, beginning with the colour.
std::span<const RFAttribute> rfBandBackgroundAttributes() {
    return std::span(kBackground).subspan(1);
}

std::span<const RFAttribute> rfEffectsAttributes() {
    return kEffects;
}

std::span<const RFAttribute> rfFontAttributes() {
    return kFont;
}

std::span<const RFAttribute> rfBrushAttributes() {
    return kBrush;
}

std::span<const RFAttribute> rfPenAttributes() {
    return kPen;
}

std::span<const RFAttribute> rfTooltipAttributes() {
    return kTooltip;
}

std::span<const RFAttribute> rfGraphDispAttributes() {
    return kGraphDisp;
}
