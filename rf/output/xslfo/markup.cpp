/*
 * Builds the parts of an XSL-FO document as strings: the head with its page layouts, positioned
 * boxes, text attributes, and small SVG drawings for check boxes, radio buttons and lines. The
 * functions hold no state and write nothing themselves; callers put the pieces together. Lengths
 * come in thousandths of an inch and go out through rfXslfoFormatLength, colours through
 * rfXslfoColor. Each attribute starts with a blank, so that pieces can be joined in a tag without
 * further separators.
 */
#include "rf/output/xslfo/markup.h"
#include "platform/rows_by.h"
#include "rf/engine/render/paint/borders.h"

#include "rf/engine/report/colors.h"
#include "rf/engine/report/messages.h"
#include "rf/output/xml/export_context.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Text = std::u16string_view;

std::u16string attribute(Text name, Text value) {
    // The value is inserted as it stands, so it must already be fit for a quoted attribute.
    return std::u16string(u" ").append(name).append(u"=\"").append(value) + u'"';
}

std::u16string backgroundOf(const RFXSLFOStyle& style) {
    return attribute(u"background-color",
                     style.isTransparent || style.background == 0 ? u"transparent" : rfXslfoColor(style.background));
}

std::u16string borderOf(int border) {
    constexpr Text kStyles[] = {u"none",  u"groove", u"solid",  u"double", u"none none solid",
                                u"inset", u"outset", u"outset", u"inset"};
    // As an unsigned number a negative border is huge, so one comparison rules out both ends. An
    // unknown border gives no attribute at all.
    if (size_t(border) >= std::size(kStyles))
        return {};
    // With three values the first is for the top, the second for both sides and the third for the
    // bottom: "none none solid" draws a line below the text.
    return attribute(u"border-style", kStyles[border]) +
           (border == RFBorderStyle::none ? u"" : u" border-width=\"0.001in\"");
}

RFXSLFOBoxTag placed(const std::u16string& attributes, const RFXSLFOStyle& style) {
    // The height of a line in thousandths of an inch, at 16.7 a point and rounded up: 9 points
    // give 1512 / 10 = 151. A box is made at least that high, or its text would not fit.
    const int32_t lineHeight = (style.points * 167 + 9) / 10;
    // The tag is cut in two inside the quotes of "top", and the caller's value for it goes between
    // the parts.
    return {u"<fo:block-container" + attributes + u" position=\"absolute\"" +
                rfXslfoLengthAttribute(u"left", style.left) + u" top=\"",
            u"\"" + rfXslfoLengthAttribute(u"width", style.width) +
                rfXslfoLengthAttribute(u"height", std::max(style.height, lineHeight)) + u">\r\n"};
}

// A formatter has the fourteen standard fonts, and whatever it was told to take for "Cyberbit".
Text familyOf(const RFXSLFOStyle& style) {
    constexpr int kAnyFamily = 0, kSansSerif = 2;
    const std::u16string face = ShrLower(style.font->face);
    // Faces are compared in lower case. Text that needs Unicode takes its font whatever the face
    // is called.
    if (style.needsUnicode)
        return u"Cyberbit";
    const bool isFixed = face.starts_with(u"courier") || face == u"lucida console",
               isRoman = face.starts_with(u"times");
    // The family decides before the face does: "courier new" gives Courier when the family is
    // unspecified, but Helvetica when it is sans serif. An unspecified family with an unfamiliar
    // face also ends as Helvetica.
    if (style.font->family == kSansSerif || (style.font->family == kAnyFamily && !isFixed && !isRoman))
        return face == u"wingdings" ? u"ZapfDingbats" : u"Helvetica";
    if (isFixed)
        return u"Courier";
    return face == u"symbol" ? u"Symbol" : face == u"webdings" ? u"ZapfDingbats" : u"Times";
}

std::u16string drawing(const std::u16string& size, Text style, const std::u16string& shapes) {
    // Font size and line height of zero keep the surrounding block from adding a text line's
    // height to the drawing.
    return u"<fo:block font-size=\"0pt\" line-height=\"0pt\"><fo:instream-foreign-object>\r\n"
           u"<svg:svg xmlns:svg=\"http://www.w3.org/2000/svg\"" +
           size + u">\r\n<svg:g" + attribute(u"style", style) + u">\r\n" + shapes +
           u"</svg:g>\r\n</svg:svg>\r\n</fo:instream-foreign-object></fo:block>\r\n";
}

constexpr Text kMarkStyle = u"fill:white; stroke:#000000";

std::u16string squareOf(RFXSLFOMark mark, int points, int otherwise) {
    // A mark that follows the font has its side in points, such as "12pt"; others have a plain
    // number in the drawing's own units.
    const std::u16string side = mark.followsFont() ? ShrIntegerText(points) + u"pt" : ShrIntegerText(otherwise);
    return attribute(u"width", side) + attribute(u"height", side);
}

} // namespace

bool rfTextNeedsUnicode(Text text) {
    // Text up to 0xFF is settled without a conversion. For the rest a round trip through the
    // western code page tells: letters that come back unchanged do not need the Unicode font.
    return std::ranges::any_of(text, [](char16_t c) { return c > 0xFF; }) &&
           ShrMultiByteToWide(ShrWideToMultiByte(text, kWesternCodePage), kWesternCodePage) != text;
}

std::u16string rfXslfoFormatLength(int64_t length) {
    std::u16string digits = ShrIntegerText(std::abs(length));
    // Zeros are put in front until three decimals can be split off, with one more digit before the
    // point unless the length is negative: 50 gives "0.050in", 12500 gives "12.500in" and -50
    // gives "-.050in".
    const size_t least = length < 0 ? 3 : 4;
    digits.insert(0, least - std::min(least, digits.size()), u'0');
    digits.insert(digits.size() - 3, 1, u'.').append(u"in");
    return length < 0 ? u'-' + digits : digits;
}

std::u16string rfXslfoLengthAttribute(Text name, int64_t length) {
    return attribute(name, rfXslfoFormatLength(length));
}

std::u16string rfXslfoColor(uint32_t color) {
    // With anything in the top byte the number is no plain mixture of red, green and blue, and
    // silver stands in for it.
    if (color >> 24 != 0)
        return u"silver";
    std::u16string text = u"#";
    // Two digits each, in this order: red 255, green 128 and blue 0 give "#ff8000".
    for (const int part : {cvRed(color), cvGreen(color), cvBlue(color)})
        text += {u"0123456789abcdef"[part >> 4], u"0123456789abcdef"[part & 15]};
    return text;
}

RFXSLFOBoxTag rfXslfoBoxTag(const RFXSLFOStyle& style, uint32_t reportColor) {
    if (style.border != RFBorderStyle::none || !style.isTransparent)
        return placed(backgroundOf(style) + borderOf(style.border), style);
    // A transparent box without a border gets one after all, in the report's resolved colour if
    // the top byte is set, otherwise in the style's own background.
    const uint32_t color = reportColor >> 24 != 0 ? rfResolveColor(reportColor) : style.background;
    return placed(backgroundOf(style) + borderOf(RFBorderStyle::box) + attribute(u"border-color", rfXslfoColor(color)),
                  style);
}

RFXSLFOBoxTag rfXslfoButtonTag(RFXSLFOStyle style) {
    const std::u16string face =
        style.background == 0 ? u" background-color=\"silver\" border-color=\"silver\"" : backgroundOf(style);
    return placed(u" border-style=\"outset\" border-width=\"0.02in\"" + face, style);
}

std::u16string rfXslfoTextAttributes(const RFXSLFOStyle& style) {
    // A weight of 500 is still normal, anything above it is bold.
    constexpr int kHeaviestNormal = 500;
    constexpr CVRowsBy<RFWebAlignment, Text> kAlignments({u"left", u"right", u"center", u"justify"});
    constexpr Text kDecorations[] = {u"none", u"underline", u"line-through", u"underline line-through"};
    const RFWebFont& font = *style.font;
    return backgroundOf(style) + attribute(u"color", rfXslfoColor(style.textColor)) +
           attribute(u"font-size", ShrIntegerText(style.points) + u"pt") + attribute(u"font-family", familyOf(style)) +
           attribute(u"font-style", font.isItalic ? u"italic" : u"normal") +
           attribute(u"font-weight", font.weight > kHeaviestNormal ? u"bold" : u"normal") +
           attribute(u"text-decoration", kDecorations[font.isUnderlined + 2 * font.isStruckOut]) +
           attribute(u"text-align", kAlignments[style.alignment]) +
           (style.keepsLines ? u" linefeed-treatment=\"preserve\"" : u"") + borderOf(style.border);
}

std::u16string rfXslfoDocumentHead(int64_t contentWidth, bool hasHeader, int32_t footerExtent, uint32_t reportColor) {
    constexpr int kUsualWidth = 8000, kMargins = 500;
    constexpr uint32_t kSeeThrough = 0x60000000;
    // The usual page has room for 8 inches between margins of a quarter inch. Wider content gets a
    // wider page: 9000 gives 9000 + 500, or "9.500in".
    const std::u16string width = contentWidth > kUsualWidth ? rfXslfoFormatLength(contentWidth + kMargins) : u"8.5in";
    const std::u16string color = reportColor & kSeeThrough ? u"transparent" : rfXslfoColor(rfResolveColor(reportColor));
    // The body lies over the header and would hide it: the header's region brings the colour for both.
    const std::u16string bodyColor = hasHeader ? u"transparent" : color;
    // The header's region is stretched over the page to carry the colour: 11 inches less two
    // margins leave 10500. With a footer there is no lower margin, so a footer of 500 leaves 10750
    // - 500 = 10250. Nothing is needed when the body has the colour itself or the page is white.
    const std::u16string before =
        bodyColor == color || color == u"#ffffff"
            ? u""
            : rfXslfoLengthAttribute(u"extent", footerExtent == 0 ? 10'500 : 10'750 - footerExtent) +
                  attribute(u"background-color", color);
    std::u16string head = u"<?xml version=\"1.0\"" + attribute(u"encoding", kDefaultXmlEncoding) +
                          u"?>\r\n<fo:root xmlns:fo=\"http://www.w3.org/1999/XSL/Format\">\r\n"
                          u"<fo:layout-master-set>\r\n";
    // Both layouts are alike except for their names, which the references below rely on.
    for (const Text name : {u"first", u"rest"}) {
        head += u"<fo:simple-page-master\r\nmargin-right=\"0.25in\" margin-left=\"0.25in\"";
        head += footerExtent == 0 ? u" margin-bottom=\"0.25in\"" : u"";
        head += u" margin-top=\"0.25in\"\r\npage-width=\"" + width + u"\" page-height=\"11in\"" +
                attribute(u"master-name", name) + u">\r\n<fo:region-body" + attribute(u"background-color", bodyColor);
        // With a footer the body ends above it by this margin, which replaces the page's lower
        // margin; otherwise the body would run into the footer.
        head += footerExtent == 0 ? u"" : rfXslfoLengthAttribute(u"margin-bottom", footerExtent);
        head += u"/>\r\n<fo:region-before" + before + u"/>\r\n";
        if (footerExtent != 0)
            head += u"<fo:region-after" + rfXslfoLengthAttribute(u"extent", footerExtent) + u"/>\r\n";
        head += u"</fo:simple-page-master>\r\n";
    }
    return head + u"<fo:page-sequence-master master-name=\"psmRF\">\r\n"
                  u"<fo:repeatable-page-master-alternatives>\r\n"
                  u"<fo:conditional-page-master-reference master-reference=\"first\"\r\npage-position=\"first\" />\r\n"
                  u"<fo:conditional-page-master-reference master-reference=\"rest\"\r\npage-position=\"rest\" />\r\n"
                  u"<!-- recommended fallback procedure -->\r\n"
                  u"<fo:conditional-page-master-reference master-reference=\"rest\" />\r\n"
                  u"</fo:repeatable-page-master-alternatives>\r\n"
                  u"</fo:page-sequence-master>\r\n"
                  u"</fo:layout-master-set>\r\n";
}

std::u16string rfXslfoCheckBox(RFXSLFOMark mark, int points) {
    // The square is drawn whether checked or not; the branches below only add the mark. The fixed
    // coordinates fit a side of 8.
    const std::u16string size = squareOf(mark, points, 8);
    std::u16string shapes = u"<svg:rect x=\"0\" y=\"0\"" + size + u"/>\r\n";
    if (mark.isChecked && mark.isThreeD)
        shapes += u"<svg:polyline points=\"1,4 3,7 7,1\"/>\r\n";
    else if (mark.isChecked && mark.isScaled)
        shapes += rfFormatMessage(u"<svg:polyline points=\"%d,%d %d,%d %d,%d\"/>\r\n",
                                  {points / 4, points / 2, 3 * points / 8, 3 * points / 4, 7 * points / 8, points / 8});
    else if (mark.isChecked)
        shapes += u"<svg:line x1=\"0\" y1=\"0\" x2=\"8\" y2=\"8\"/>\r\n"
                  u"<svg:line x1=\"0\" y1=\"8\" x2=\"8\" y2=\"0\"/>\r\n";
    return drawing(size, kMarkStyle, shapes);
}

std::u16string rfXslfoRadioButton(RFXSLFOMark mark, int points) {
    // Half the side of the square, which is 10 when the font does not count.
    const int centre = mark.followsFont() ? points / 2 : 5;
    const auto circle = [&](int inset, Text more) {
        // The radius is what the inset leaves, but at least 1, so the dot does not vanish in a
        // small font. At 12 points the centre is 6, the ring has radius 5 and the dot 2.
        return rfFormatMessage(u"<svg:circle cx=\"%d\" cy=\"%d\" r=\"%d\"%s/>\r\n",
                               {centre, centre, std::max(centre - inset, 1), more});
    };
    // The dot's own fill outweighs the white that it would inherit from the group.
    return drawing(squareOf(mark, points, 10), kMarkStyle,
                   circle(1, u"") + (mark.isChecked ? circle(4, u" fill=\"black\"") : u""));
}

// One that hardly falls is drawn level.
std::u16string rfXslfoLine(int32_t width, int32_t height, bool rises) {
    constexpr int32_t kLeastRoom = 100, kLargestLevelFall = 200;
    // A width of 3000 with a height of 150 is drawn level, with 250 it slopes. An upright line has
    // no width and keeps its height however short it is.
    const int32_t fall = height > kLargestLevelFall || width == 0 ? height : 0;
    const std::u16string start = rises && fall > 0 ? rfXslfoLengthAttribute(u"y1", fall) : u" y1=\"0\"";
    // A level or upright line has no extent in one direction, and a drawing of size zero would
    // show nothing, so it gets some room there.
    return drawing(rfXslfoLengthAttribute(u"width", width == 0 ? kLeastRoom : width) +
                       rfXslfoLengthAttribute(u"height", height == 0 ? kLeastRoom : height),
                   u"fill:currentColor; stroke:#000000; stroke-width:0.001in",
                   u"<svg:line x1=\"0\"" + start + rfXslfoLengthAttribute(u"x2", width) +
                       rfXslfoLengthAttribute(u"y2", rises ? 0 : fall) + u"/>\r\n");
}
