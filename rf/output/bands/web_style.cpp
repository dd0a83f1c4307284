/*
 * Translates fonts, alignment, pictures, turned text and borders into CSS values. The functions
 * keep no state and can be called in any order. rfCssPicture ends its declarations with a
 * semicolon, while rfCssTurn leaves the last one open, so whoever joins them must add it.
 */
#include "rf/output/bands/web_style.h"

#include "platform/draw/look.h"
#include "platform/draw/text/font.h"
#include "rf/engine/render/paint/borders.h"
#include "runtime/text/text.h"

#include <algorithm>

int RFWebFont::lineHeight() const {
    constexpr int kPixelsPerInch = 96;
    // Builds the font to measure it. Family and pitch are held to their ranges before they become
    // enum values.
    return CVFont({.face = face,
                   .height = cvFontHeightFromPoints(points, kPixelsPerInch),
                   .weight = weight,
                   .isItalic = isItalic,
                   .family = CVFontFamily(std::clamp(family, 0, 5)),
                   .pitch = CVFontPitch(std::clamp(pitch, 0, 2))})
        .metrics()
        .height;
}

std::u16string RFWebFont::shorthand() const {
    constexpr std::u16string_view kFamilies[] = {u"",        u", serif",   u", sans-serif",
                                                 u", serif", u", cursive", u", fantasy"};
    std::u16string text = ShrIntegerText(points) + u"pt \"" + face + u'"';
    // A known family decides before the pitch does; the check also keeps the index inside the
    // table.
    if (family >= 1 && family <= 5)
        return text += kFamilies[family];
    if (pitch == 1)
        return text + u", monospaced";
    return text + u", sans-serif"; // for a font that is missing, as it is painted; browsers would take one with serifs
}

std::u16string_view RFWebFont::decoration() const {
    if (isUnderlined)
        return isStruckOut ? u"underline line-through" : u"underline";
    return isStruckOut ? u"line-through" : u"none";
}

std::u16string_view rfCssAlignment(RFWebAlignment alignment) {
    using enum RFWebAlignment;
    return alignment == right ? u"right" : alignment == center ? u"center" : u"left";
}

std::u16string rfCssPicture(const RFWebLook& look) {
    std::u16string css = look.keepsShape ? u"object-fit:contain;object-position:0 0;" : u"";
    // CSS counts the other way round: a transparency of 30 gives an opacity of 70%, and 0 writes
    // nothing.
    return look.transparency ? css + u"opacity:" + ShrIntegerText(100 - look.transparency) + u"%;" : css;
}

std::u16string rfCssTurn(const RFWebLook& look) {
    constexpr int kUp = 900, kUpsideDown = 1800, kDown = 2700, kFullTurn = 3600;
    if (look.turn == 0)
        return {};
    // Vertical writing runs downwards by itself; the half turn makes it run upwards.
    if (look.turn == kUp || look.turn == kDown)
        return std::u16string(u"overflow:visible;white-space:nowrap;writing-mode:vertical-rl") +
               (look.turn == kUp ? u";transform:rotate(180deg)" : u"");
    // The turn counts tenths of a degree against the clock, CSS with it: 455 becomes 3145 and is
    // written as 314.5deg. It must stay below 3600, or the digits would get minus signs.
    const int clockwise = kFullTurn - look.turn;
    const std::u16string turned = u"overflow:visible;transform:rotate(" + ShrIntegerText(clockwise / 10) + u'.' +
                                  ShrIntegerText(clockwise % 10) + u"deg)";
    if (look.turn == kUpsideDown)
        return turned;
    if (!look.isLowAsLine)
        return turned + u";display:flex;align-items:center;justify-content:center";
    constexpr std::u16string_view kOrigins[] = {u"0 100%", u"100% 0", u"50% 50%", u"0 100%"}; // by alignment
    // A single line turns about a point chosen by its alignment, which must be one of the four
    // table entries.
    return turned + u";white-space:nowrap;transform-origin:" + std::u16string(kOrigins[size_t(look.alignment)]);
}

std::u16string_view rfCssBorder(int16_t border) {
    constexpr std::u16string_view kBorders[] = {u"none",   u"groove", u"solid", u"double", u"none none solid", u"inset",
                                                u"outset", u"outset", u"inset", u"ridge",  u"groove"};
    // A negative border becomes a huge index and gives an empty text, like one past the end. The
    // entry with three words draws only the lower edge.
    return size_t(border) < std::size(kBorders) ? kBorders[border] : u"";
}

RFPlainFrame rfWithPlainFrame(RFWebLook look) {
    constexpr int kWidthOfBevel = 2;
    using Border = RFBorderStyle;
    if (look.border != Border::shadowBox && look.border != Border::resize && look.border < Border::lowered)
        return {look};
    const int width = look.borderWidth >= 0 ? look.borderWidth : kWidthOfBevel;
    look.border = Border::box;
    look.borderWidth = int16_t(std::min(width, 1));
    if (look.borderColor == kNoWebColor)
        look.borderColor = GetSysColor(CVLook::kFrame);
    // The line takes at most one pixel and the rest is returned beside it, so the sum stays the
    // same: a width of 5 gives 1 and 4, an unset one gives 1 and 1.
    return {look, width - look.borderWidth};
}
