// Chooses and measures the two fonts of a run, and writes their attributes.
#include "rf/gen/context.h"
#include "runtime/database/describe/describe.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>

namespace {

// From a font height of a catalogue or description, where negative heights are points.
int pixelHeight(const RFSyntaxGenContext& run, int16_t height) {
    // Heights from zero up count in 64ths of the default font's height: with a default of 16
    // pixels, 128 gives 128 * 16 * 2 / 128 = 32. The division has to stay last, because 32 / 128
    // on its own would be 0.
    return height < 0 ? cvFontHeightFromPoints(-height, run.style.units.screenY)
                      : height * CVFont().metrics().height * 2 / 128;
}

// The table's font comes first, then the one that the style asks for, then Tahoma in the default
// font's height. An empty face means that the style asks for no font, and the rest of `asked` is
// then ignored.
CVFontSpec chooseFont(const RFSyntaxGenContext& run, CVFontSpec asked, std::optional<CVFontSpec> ofTable) {
    // In a query, a face given in the style wins over the table's font.
    if (ofTable && !(run.style.isQuery && !asked.face.empty())) {
        // `ofTable` is a copy, so the column's attributes keep their own height. The cast restores
        // the sign of a 16-bit value: 65526 becomes -10, which means 10 points. The height of
        // `asked` is not converted.
        ofTable->height = pixelHeight(run, int16_t(ofTable->height));
        return *ofTable;
    }
    if (!asked.face.empty())
        return asked;
    return {.face = u"Tahoma",
            .height = CVFont().metrics().height,
            .charset = 0,
            .family = CVFontFamily::swiss,
            .pitch = CVFontPitch::variable};
}

RFSyntaxGenFont measured(const RFSyntaxGenContext& run, const CVFontSpec& spec) {
    const CVFont font(spec);
    const CVTextMetrics& metrics = font.metrics();
    // Points leave out the internal leading, while the line height below adds the external one.
    // With a height of 16, an internal leading of 3 and 96 pixels per inch, 13 * 72 / 96 = 9.75 is
    // rounded to 10.
    const double points = (metrics.height - metrics.internalLeading) * 72.0 / run.style.units.screenY;
    return {font, metrics.height + metrics.externalLeading, metrics.averageCharWidth, int(std::lround(points))};
}

// The minus sign before the height marks it as points, as in pixelHeight. The weight is a
// parameter because bold fields share the face and size of the column font.
void writeFace(RFSyntaxGenContext& run, const RFSyntaxGenFont& font, int weight) {
    const CVFontSpec& spec = font.font->spec();
    run.writeQuoted(u"font.face", spec.face);
    run.write(
        uR"(font.height="-{}" font.weight="{}" font.charset="{}" font.pitch="{}" font.family="{}" font.underline="{}" font.italic="{}" )",
        font.points, weight, spec.charset, int(spec.pitch), int(spec.family), int(spec.isUnderlined),
        int(spec.isItalic));
}

void writeColors(RFSyntaxGenContext& run, const RFStyleLook& look) {
    run.write(uR"(border="{}" color="{}" background.mode="{}" background.color="{}" )", look.border, look.color,
              look.backgroundMode, look.backgroundColor);
}

// Writes the font's attributes, which are the same for every object. True the first time.
bool writeClause(RFSyntaxGenContext& run, bool isHeading) {
    // Each of the two fonts keeps its own clause. Once filled, it is appended as it stands, so
    // nothing that differs between objects may be written into it.
    RFSyntaxGenFont& font = isHeading ? run.headingFont : run.columnFont;
    if (!font.clause.empty()) {
        run.text += font.clause;
        return false;
    }
    // A font from the description is written directly and leaves the clause empty, so this branch
    // also runs, and returns true, for later objects with the same font.
    if (run.description) {
        if (const std::optional<RFDescFont>& given =
                (isHeading ? run.description->headings : run.description->fields).font) {
            rfSyntaxGenWriteDescFont(run, *given, false);
            return true;
        }
    }
    // The clause is cut out of the report's text from this position, so everything written from
    // here to the end of the function becomes part of it.
    const size_t start = run.text.size();
    writeFace(run, font, font.font->spec().weight);
    run.write(uR"(font.strikethrough="{}" )", int(font.font->spec().isStruckOut));
    writeColors(run, isHeading ? run.style.headings : run.style.fields);
    run.write(uR"(background.brushmode="0" background.gradient.color="8421504" background.gradient.scale="100" )"
              uR"(background.gradient.spread="100" background.gradient.repetition.mode="0" )"
              uR"(background.gradient.repetition.count="0" background.gradient.repetition.length="100" )"
              uR"(tooltip.enabled="0" tooltip.icon="0" tooltip.backcolor="134217752" tooltip.textcolor="134217751" )"
              uR"(tooltip.delay.initial="0" tooltip.delay.visible="32000" {}tooltip.isbubble="0" )",
              isHeading ? u" " : u"");
    font.clause = run.text.substr(start);
    return true;
}

// Looks at the first character only: "1" and "-1" are set, "0" and an empty text are not.
bool isSet(std::u16string_view text) {
    return !text.empty() && text[0] != u'0';
}

} // namespace

void RFSyntaxGenContext::resolveFonts(bool hasLabels) {
    // The first column decides for the whole report, even when later columns come from other
    // tables. Without columns or attributes, the empty default leaves the choice to the style.
    const CVTableAttributes table =
        !columns.empty() && columns[0].attributes ? *columns[0].attributes : CVTableAttributes();
    // Both fonts are chosen and measured anew here, so widths and heights may be computed from
    // them only after this call.
    columnFont = measured(*this, chooseFont(*this, style.fields.font, table.dataFont));
    headingFont =
        measured(*this, chooseFont(*this, style.headings.font, hasLabels ? table.labelFont : table.headingFont));
}

// Measures whole lines, because kerning and ligatures make them narrower than the sum of their letters.
RFSyntaxGenSize RFSyntaxGenContext::measure(std::u16string_view words, const RFSyntaxGenFont& font) const {
    // Looks for the widest line and counts the lines. An empty text has one line, and a break at
    // the end adds an empty one: "a\r\n" gives two.
    int widest = 0, lines = 0;
    // `<=` lets the loop run once more when `start` is just at the end, which is what counts that
    // last empty line.
    for (size_t start = 0; start <= words.size(); ++lines) {
        const size_t end = std::min(words.find_first_of(u"\r\n", start), words.size());
        widest = std::max(widest, font.font->textExtent(words.substr(start, end - start)).width);
        // "\r\n" is one break, while a single "\r" or "\n" is one as well. After the last line
        // this moves `start` past the end, which ends the loop.
        start = end + (words.substr(end, 2) == u"\r\n" ? 2 : 1);
    }
    return {style.units.coveringPixelsX(widest), unitsY(int64_t(lines) * font.lineHeight)};
}

int32_t rfSyntaxGenAttrToInt(std::u16string_view text) {
    // Reads the leading number and ignores what follows: "12abc" gives 12, and a text without a
    // number gives 0. Values beyond 32 bits stop at the limits, so "99999999999" gives 2147483647.
    return int32_t(
        std::clamp<long long>(std::strtoll(ShrToUtf8(text.substr(0, 30)).c_str(), nullptr, 10), INT32_MIN, INT32_MAX));
}

CVFont rfSyntaxGenCreateDescFont(const RFSyntaxGenContext& run, const RFDescFont& font) {
    // Attributes of a description are texts. A family outside 1 to 5 or a pitch other than 1 or 2
    // becomes 0 below, so that no number without a meaning reaches the enumerations.
    const int32_t family = rfSyntaxGenAttrToInt(font.family), pitch = rfSyntaxGenAttrToInt(font.pitch);
    return CVFont({.face = font.face.substr(0, 31),
                   .height = pixelHeight(run, int16_t(rfSyntaxGenAttrToInt(font.height))),
                   .width = run.style.units.toPixelsX(int16_t(rfSyntaxGenAttrToInt(font.width))),
                   .weight = rfSyntaxGenAttrToInt(font.weight),
                   .isItalic = isSet(font.italic),
                   .isUnderlined = isSet(font.underline),
                   .charset = uint8_t(rfSyntaxGenAttrToInt(font.charset)),
                   .family = CVFontFamily(family >= 1 && family <= 5 ? family : 0),
                   .pitch = CVFontPitch(pitch == 1 || pitch == 2 ? pitch : 0)});
}

// `column` may be null, for objects that are not columns of a select. They get no tag, but do get
// the edit attributes below.
void rfSyntaxGenWriteColumnFont(RFSyntaxGenContext& run, const CVColumnDesc* column) {
    if (column && !column->tag.empty())
        run.write(u"tag=\"{}\"", rfSyntaxGenEscaped(ShrDbExpandText(column->tag)));
    const bool isFirst = writeClause(run, false);
    const RFSyntaxGenStyle& style = run.style;
    // These depend on the column and therefore stay outside the shared clause. A column with an
    // edit style does not get them.
    if (!column || column->editStyleName.empty())
        run.write(u" edit.autoselect={} edit.autohscroll={} edit.autovscroll={} edit.focusrectangle={} ",
                  style.autoSelect, style.autoHScroll, style.autoVScroll, style.focusRectangle);
    if (isFirst && run.description)
        rfSyntaxGenWriteDescLook(run, run.description->fields);
}

void rfSyntaxGenWriteHeadingFont(RFSyntaxGenContext& run, int alignment) {
    const bool isFirst = writeClause(run, true);
    // The alignment can differ from heading to heading, so it follows the clause instead of being
    // part of it.
    run.write(u"alignment=\"{}\" ", alignment);
    if (isFirst && run.description)
        rfSyntaxGenWriteDescLook(run, run.description->headings);
}

void rfSyntaxGenWriteBoldFont(RFSyntaxGenContext& run, const std::optional<RFDescFont>& given) {
    if (given)
        return rfSyntaxGenWriteDescFont(run, *given, true);
    // The stored clause has the normal weight and cannot be used here, so the face is written
    // again with 700.
    writeFace(run, run.columnFont, 700);
    writeColors(run, run.style.fields);
}

void rfSyntaxGenWriteDescFont(RFSyntaxGenContext& run, const RFDescFont& font, bool isBold) {
    // The texts go out as the description has them, with no conversion to pixels. Only the weight
    // is replaced when `isBold` is set.
    run.write(
        uR"(font.face="{}" font.height="{}" font.weight="{}" font.charset="{}" font.pitch="{}" font.family="{}" )",
        font.face, font.height, isBold ? u"700" : font.weight, font.charset, font.pitch, font.family);
    run.write(isSet(font.underline) ? u"font.underline=\"1\"" : u"");
    run.write(isSet(font.italic) ? u"font.italic=\"1\"" : u"");
}

void rfSyntaxGenWriteDescLook(RFSyntaxGenContext& run, const RFDescLook& look) {
    // Each part is optional, and a part that is not given writes no attribute at all. Mode and
    // colour of the background come as a pair.
    if (look.background)
        run.write(uR"( background.mode="{}" background.color="{}" )", look.background->mode, look.background->color);
    if (look.color)
        run.write(u"color =\"{}\" ", *look.color);
    if (look.border)
        run.write(u"border =\"{}\" ", *look.border);
}
