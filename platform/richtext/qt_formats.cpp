/*
 * Translates the look of characters and the alignment of paragraphs between the platform's types
 * and Qt's text formats. What Qt has no place for, or would round, travels beside its own values
 * under the user properties of qt_properties.h: cvToQt writes them, and cvFormatOf reads them
 * back. For face, size, colors and other words, an absent property means that the format leaves
 * them open, so cvToQt sets nothing for them when they are empty or 0.
 */
#include "platform/draw/qt_shapes.h"
#include "platform/draw/text/glyphs.h"
#include "platform/richtext/qt_document.h"
#include "platform/richtext/qt_properties.h"
#include "platform/rows_by.h"

#include <cmath>

namespace {

constexpr Qt::AlignmentFlag kAlignments[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter, Qt::AlignJustify};
// An index into the array is the value of a CVAlignment, in both directions. Only the count is
// checked here, so a new order in the enum has to be repeated in the array.
static_assert(std::size(kAlignments) == cvValueCount<CVAlignment>());

std::optional<CVColor> colorOf(const QBrush& brush) {
    const QColor color = brush.color();
    // A brush that was never set still answers with black, so its style tells an open color from a
    // chosen one.
    return brush.style() == Qt::NoBrush ? std::nullopt : std::optional(cvRgb(color.red(), color.green(), color.blue()));
}

} // namespace

CVRichFormat cvFormatOf(const QTextCharFormat& source) {
    using enum CVTextStyle;
    CVRichFormat format{.face = source.fontFamilies().toStringList().value(0).toStdU16String(),
                        .family = CVFontFamily(source.intProperty(kFamily)),
                        .halfPoints = source.intProperty(kHalfPoints),
                        .color = colorOf(source.foreground()),
                        .ground = colorOf(source.background()),
                        .others = source.stringProperty(kOthers).toStdU16String()};
    format.styles.set(bold, source.fontWeight() >= QFont::Bold);
    format.styles.set(italic, source.fontItalic());
    format.styles.set(underlined, source.fontUnderline());
    format.styles.set(struckOut, source.fontStrikeOut());
    format.styles.set(subscript, source.verticalAlignment() == QTextCharFormat::AlignSubScript);
    format.styles.set(superscript, source.verticalAlignment() == QTextCharFormat::AlignSuperScript);
    return format;
}

QTextCharFormat cvToQt(const CVRichFormat& source, double pixelsPerInch, RFFlags<CVTextStyle> mask) {
    using enum CVTextStyle;
    QTextCharFormat format;
    if (!source.face.empty()) {
        // With those that stand in for it when the text is shown, so that its lines break alike.
        format.setFontFamilies(CVGlyphs::of(CVFont({.face = source.face, .family = source.family})).font().families());
        format.setProperty(kFamily, int(source.family));
    }
    if (source.halfPoints > 0) {
        format.setProperty(kHalfPoints, source.halfPoints);
        // Half points are 144 to the inch: 24 of them at 96 pixels per inch give 16 pixels. Both
        // 22 and 23 round to 15, and only kHalfPoints keeps them apart.
        format.setProperty(QTextFormat::FontPixelSize,
                           std::max(1, int(std::lround(source.halfPoints * pixelsPerInch / 144))));
    }
    if (source.letterGap != 0) {
        // Without this type, Qt would read the number as a percentage. At 96 pixels per inch, 15
        // twips are one pixel.
        format.setFontLetterSpacingType(QFont::AbsoluteSpacing);
        format.setFontLetterSpacing(source.letterGap * pixelsPerInch / kTwipsPerInch);
    }
    if (!source.others.empty())
        format.setProperty(kOthers, QString::fromStdU16String(source.others));
    if (source.color)
        format.setForeground(cvToQt(*source.color));
    if (source.ground)
        format.setBackground(cvToQt(*source.ground));
    // Normal is said outright, so that merging this format can also take bold away.
    if (mask.has(bold))
        format.setFontWeight(source.styles.has(bold) ? QFont::Bold : QFont::Normal);
    if (mask.has(italic))
        format.setFontItalic(source.styles.has(italic));
    if (mask.has(underlined))
        format.setFontUnderline(source.styles.has(underlined));
    if (mask.has(struckOut))
        format.setFontStrikeOut(source.styles.has(struckOut));
    // Both styles share one property in Qt, so either of them in the mask sets it for both, and
    // superscript wins.
    if (mask.hasAny({subscript, superscript}))
        format.setVerticalAlignment(source.styles.has(superscript) ? QTextCharFormat::AlignSuperScript
                                    : source.styles.has(subscript) ? QTextCharFormat::AlignSubScript
                                                                   : QTextCharFormat::AlignNormal);
    return format;
}

CVAlignment cvAlignmentOf(const QTextBlockFormat& block) {
    const auto found =
        std::ranges::find_if(kAlignments, [&](Qt::AlignmentFlag side) { return block.alignment().testFlag(side); });
    return found == std::end(kAlignments) ? CVAlignment::left : CVAlignment(found - kAlignments);
}

Qt::Alignment cvToQt(CVAlignment alignment) {
    // Without AlignAbsolute, Qt would swap left and right in paragraphs that run from right to
    // left.
    return kAlignments[size_t(alignment)] | Qt::AlignAbsolute;
}
