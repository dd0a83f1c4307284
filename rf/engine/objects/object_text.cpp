// What objects show as text, in which font, and how much room that takes.
#include "platform/draw/text/text.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/web_paging.h"
#include "rf/engine/objects/alignment.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_text.h"
#include "rf/engine/objects/columns/long_text.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/objects/object_font.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/objects/whole_numbers.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/carried_sums.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

// Bounds sizes of either sign, so extreme settings and zooms cannot ask for a huge font.
constexpr int kLargestFont = 16000; // pixels, high or wide
constexpr int kUsualLineHeight = 16, kUsualPixelsPerInch = 96;

// The zoom is applied here to sizes in points and to the default size. Heights in report units get it when they are
// converted.
int fontHeight(const RFUnits& units, int32_t height) {
    // The sign of the height chooses its meaning: above 0 it is in report units, below 0 in
    // points, and 0 takes the default. At 96 pixels per inch the default is 16; on a printer with
    // 600 it is 16 * 600 / 96 = 100.
    if (height > 0)
        return std::min(units.toPixelsY(height), kLargestFont);
    const int perInch = units.isOnPaper() ? units.printerY : units.screenY;
    // The height is limited before its sign is turned, because the smallest 32-bit number has no
    // positive counterpart.
    double pixels = height == 0 ? double(kUsualLineHeight) * perInch / kUsualPixelsPerInch
                                : cvFontHeightFromPoints(-std::max(height, -kLargestFont), perInch);
    // Without a zoom the size stays. A zoom of 150 makes 24 out of 16.
    if (units.zoom > 0)
        pixels *= units.zoom / 100.;
    return int(std::clamp<double>(pixels, -kLargestFont, kLargestFont));
}

// Paper has no pixels that a size in points would have to be rounded to, and browsers do not round it.
double exactFontSize(const RFInstance& instance, int32_t height, int pixels) {
    // Returns 0 when the size in whole pixels will do. For -10 points at 96 pixels per inch the
    // exact size is 10 * 96 / 72 = 13.33, which differs from 13 and is returned; -12 points give
    // 16, which needs no exact size.
    const RFUnits& units = instance.units;
    if (height >= 0 || pixels >= 0 || !(units.isOnPaper() || RFWebPaging::of(instance)))
        return 0;
    const int perInch = units.isOnPaper() ? units.printerY : units.screenY;
    const double exact = -double(height) * perInch / 72 * (units.zoom > 0 ? units.zoom / 100. : 1);
    return exact != -pixels && exact < kLargestFont ? exact : 0;
}

// An attribute that is not set counts as constant. The cast is there because member takes a font
// that is not const; nothing is changed through it.
bool isConstant(const RFFont& font) {
    return std::ranges::all_of(rfFontAttributes(), [&](const RFAttribute& attribute) {
        const auto& property = rfattribute::at<RFProperty>(attribute.member(const_cast<RFFont*>(&font)));
        return !property || property->isConstant();
    });
}

// The kind is tested first, since only a column may be cast to RFColumnGob.
bool usesExternalLeading(const RFTextualGob& object) {
    return object.kind == RFObjectKind::column &&
           static_cast<const RFColumnGob&>(object).options.has(RFDataOption::useInternalLeading);
}

CVTextFlags wrappedFlags(RFInstance& instance, int row, const RFTextualGob& object) {
    // The text must be measured with the same flags as it is drawn with, or the height would not
    // fit the lines. Here "&" is an ordinary character.
    CVTextFlags flags = {CVTextBit::wordBreak, CVTextBit::noClip, CVTextBit::noPrefix};
    if (usesExternalLeading(object))
        flags.set(CVTextBit::externalLeading);
    return flags | rfAlignmentFlags(rfInstanceEvalInteger(instance, row, object.alignment));
}

// Only spaces count as blank, so a tab is text. An empty string is blank.
bool isBlank(std::u16string_view text) {
    return text.find_first_not_of(u' ') == text.npos;
}

constexpr int kCheckBoxSize = 13; // of the system's own boxes, in pixels

// Box and gap of a check box or radio button: half as much as the box is wide lies between the two.
int32_t boxWidth(RFInstance& instance, int row, const RFColumnGob& column, bool isScaled) {
    const CVTextMetrics& metrics = column.fontAt(instance, row).metrics();
    int box = isScaled || instance.units.isOnPaper() ? metrics.height + metrics.externalLeading : kCheckBoxSize;
    // Whole numbers are used: the fixed box of 13 gives 39 / 2 = 19 pixels. On paper or when
    // scaled, the box follows the height of the font.
    return box * 3 / 2;
}

int32_t lineWidth(std::u16string_view text, const CVFont& font) {
    return cvMeasureText(text, 0, font, CVTextBit::noPrefix).width;
}

// "@year" stands for the keys of a crosstab.
std::u16string_view withoutKeys(std::u16string_view text) {
    // "Sales @year" becomes "Sales" and "@year" becomes empty. In "a@b" no space precedes the
    // sign, so nothing is found and the whole text is returned.
    const size_t key = text.starts_with(u'@') ? 0 : text.find(u" @");
    return text.substr(0, key);
}

} // namespace

// Each property may be an expression, so the result holds for this row only.
CVFontSpec rfDescribeFont(RFInstance& instance, int row, const RFFont& font) {
    auto integer = [&](const RFProperty& property) { return rfInstanceEvalInteger(instance, row, property); };
    CVFontSpec spec;
    spec.face = rfInstanceEvalStringProperty(instance, row, font.face);
    const int32_t height = integer(font.height);
    spec.height = fontHeight(instance.units, height);
    // Needs the height in pixels from the line before, to see whether rounding changed it.
    spec.exactSize = exactFontSize(instance, height, spec.height);
    spec.width = std::min(rfInstanceEvalCoordinate(instance, row, font.width), kLargestFont);
    spec.weight = integer(font.weight);
    spec.isItalic = integer(font.italic) != 0;
    spec.isUnderlined = integer(font.underline) != 0;
    spec.isStruckOut = integer(font.strikethrough) != 0;
    spec.escapement = integer(font.escapement);
    spec.charset = integer(font.charset);
    // The limits keep the casts within the values from 0 to 5 and from 0 to 2, whatever an
    // expression yields.
    spec.family = CVFontFamily(std::clamp(integer(font.family), 0, 5));
    spec.pitch = CVFontPitch(std::clamp(integer(font.pitch), 0, 2));
    return spec;
}

std::optional<CVLineBreaks> rfLineBreaksOfWindow(RFInstance& instance, int row, const RFFont& font) {
    // Read once for the whole process; a later change of the variable has no effect.
    static const char* const value = std::getenv("CV_ForcePrintLineBreakSame");
    static const bool isAskedFor = value && std::atoi(value) != 0;
    if (!isAskedFor || !instance.units.isOnPaper())
        return {};
    RFUnits window = instance.units;
    // With both off, the copied units measure for the window, so fontHeight takes the resolution
    // of the screen.
    window.isPrinting = window.isPreview = false;
    // Window pixels for each printer pixel: 96 against 600 gives 0.16.
    const double scale = double(window.screenX) / window.printerX;
    CVFontSpec spec = rfDescribeFont(instance, row, font);
    // The height is computed anew for the window, while the width, already in printer pixels, is
    // only scaled. The exact size is cleared because the window works with whole pixels.
    spec.height = fontHeight(window, rfInstanceEvalInteger(instance, row, font.height));
    spec.exactSize = 0;
    spec.width = int(std::lround(spec.width * scale));
    return CVLineBreaks{CVFont(spec), scale};
}

// Keeps one font for each object. A reference from an earlier call must not be used once the font
// has been built again.
const CVFont& RFLetteredGob::fontAt(RFInstance& instance, int row) const {
    if (m_font && m_fontGeneration == instance.metricsGeneration)
        return *m_font;
    m_font.emplace(rfDescribeFont(instance, row, font));
    // A font that depends on the row is stored under generation 0, so the next call builds it
    // again. This relies on metricsGeneration never being 0.
    m_fontGeneration = isConstant(font) ? instance.metricsGeneration : 0;
    return *m_font;
}

std::u16string_view RFTextGob::GetText(RFInstance& instance, int row, RFShownText& buffer) const {
    // The same buffer may serve many rows, so the colour of an earlier one has to be cleared. The
    // text itself does not go through the buffer here.
    buffer.formatColor = 0;
    const std::u16string_view shown = rfInstanceEvalStringProperty(instance, row, text);
    const RFDerivation* const crosstab =
        instance.presentation == RFPresentation::crosstab ? rfDerivationOf(instance) : nullptr;
    return crosstab && crosstab->foundNoKeys() ? withoutKeys(shown) : shown;
}

// Behind the last row, fields show the last row's values.
std::u16string_view RFComputeGob::GetText(RFInstance& instance, int row, RFShownText& buffer) const {
    // With 5 rows, row 9 becomes 4. Without rows it becomes 0, never -1.
    row = std::min(row, std::max(instance.columns->primary.rowCount() - 1, 0));
    // A field in a band may be answered by another expression at another row, so the value comes
    // from field, while the format is still evaluated for the row asked for.
    const RFCarriedField field = band ? rfCarriedField(*band, expression, row) : RFCarriedField{expression, row};
    RFEvalContext context{instance, *instance.columns, field.row};
    std::u16string_view pattern = rfInstanceEvalStringProperty(instance, row, format);
    if (expression->kind == RFExprKind::boolean) {
        int value = rfExprEvalBoolean(*field.expression, context);
        // A negative result is neither true nor false; it goes to the format as a string value
        // without text.
        RFValueView text =
            value < 0 ? RFValueView(RFValueType::string) : RFValueView::ofText(value != 0 ? u"true" : u"false");
        buffer.formatColor = instance.formats.format(pattern, text, buffer.text);
    } else {
        buffer.formatColor = instance.formats.format(pattern, rfExprEvaluate(*field.expression, context), buffer.text);
    }
    // The view points into the buffer and lasts until that is used again.
    return buffer.text;
}

static bool showsPictures(const RFTextualGob& object) {
    return object.kind == RFObjectKind::column &&
           static_cast<const RFColumnGob&>(object).options.has(RFDataOption::isPicture);
}

// Tries the cheap ways first: rich text has its own measure and a plain number takes one line, so
// only the rest is formatted and broken into lines. Each way but that of rich text ends in
// withLeastHeight.
int32_t RFTextualGob::GetAutoHeight(RFInstance& instance, int row) const {
    if (rfShowsRichText(instance, *this))
        return rfRichTextHeight(instance, *this, row);
    // Turned text is left to the general way below, as its height is not that of a line.
    if (kind == RFObjectKind::column && fontAt(instance, row).spec().escapement == 0) {
        const auto& column = static_cast<const RFColumnGob&>(*this);
        if (rfIsNumberAlone(instance, column, row)) {
            const bool isNull = instance.columns->primary.item(row + column.rowInDetail, column.column).isNull();
            return withLeastHeight(instance, row, isNull ? 0 : lineHeight(instance, row));
        }
    }
    RFShownText buffer;
    std::u16string_view text = GetText(instance, row, buffer);
    // Stored in the buffer, since the view would otherwise point at a string that is gone after
    // this line.
    if (kind == RFObjectKind::column && instance.report->settings.replacesTabWithSpace)
        text = buffer.text = rfWithBlanksForTabs(text);
    int32_t height = 0;
    // Blank text skips both branches and keeps height 0, so an empty object can close up unless a
    // least height applies.
    if (!isBlank(text) && showsPictures(*this)) {
        height = GetHeight(instance, row); // the text is the name of its file
    } else if (!isBlank(text)) {
        const std::optional<CVLineBreaks> breaks = rfLineBreaksOfWindow(instance, row, font);
        CVTextFlags textFlags = wrappedFlags(instance, row, *this);
        textFlags.set(CVTextBit::kept, rfLiesInItem(instance, *this, row, text));
        const CVFont& letters = fontAt(instance, row);
        const int32_t width = GetWidth(instance, row);
        // The replacements "0" and "x" are each a single character, so that the measuring below
        // yields one line. Otherwise a narrow column would break its text after every letter and
        // make the row very high.
        if (rfFitNumber(instance, *this, letters, text, CVRect::at(0, 0, width, INT16_MAX), textFlags))
            text = u"0"; // a number that is too wide keeps to its line
        else if (width < letters.metrics().averageCharWidth)
            text = u"x"; // nobody can read it there, so it makes no row higher
        // Upright text runs along the height of the object, so the length of its line is the
        // height it needs.
        height = rfIsUpright(letters) ? lineWidth(text, letters)
                                      : cvTextHeight(text, width, letters, textFlags, breaks ? &*breaks : nullptr);
    }
    return withLeastHeight(instance, row, height);
}

// The height of the definition is a lower bound here, not a fixed size: 40 defined and 25 needed
// gives 40, and 60 needed gives 60.
int32_t RFTextualGob::withLeastHeight(RFInstance& instance, int row, int32_t height) const {
    const bool keepsHeight = flags.has(RFObjectFlag::keepsMinimumHeight) || rfIsWrittenInto(instance, *this);
    return keepsHeight ? std::max(height, GetHeight(instance, row)) : height;
}

int32_t RFTextualGob::lineHeight(RFInstance& instance, int row) const {
    const CVTextMetrics& metrics = fontAt(instance, row).metrics();
    return metrics.height + (usesExternalLeading(*this) ? metrics.externalLeading : 0);
}

bool RFColumnGob::isEmpty(const RFInstance& instance, int row) const {
    // One row of the detail band may show several rows of data, so rowInDetail is added. A number
    // is never empty, not even 0.
    const RFValueView item = instance.columns->primary.item(row + rowInDetail, column);
    return item.isNull() || (rfIsText(item.type) && isBlank(item.text));
}

// Has no value for an empty item, so the caller can tell it from an item with a height of 0.
std::optional<int32_t> RFColumnGob::heightOfOneLine(RFInstance& instance, int row) const {
    if (isEmpty(instance, row))
        return std::nullopt;
    return withLeastHeight(instance, row, lineHeight(instance, row));
}

int32_t RFTextualGob::GetRowWidth(RFInstance& instance, int row) const {
    int32_t side = rfInstanceEvalInteger(instance, row, alignment);
    // With these alignments, and for rich text, the object counts with its full width, whatever
    // the length of its text.
    if ((side >= 1 && side <= 3) || rfShowsRichText(instance, *this))
        return GetWidth(instance, row);
    RFShownText buffer;
    std::u16string_view text = GetText(instance, row, buffer);
    if (kind != RFObjectKind::text)
        return lineWidth(text, fontAt(instance, row));
    // On paper the caption is first turned into what is printed and then measured with each
    // character as it stands.
    if (instance.units.isOnPaper())
        return lineWidth(rfPrintedCaption(instance, text), fontAt(instance, row));
    return cvMeasureText(text, 0, fontAt(instance, row), {}).width; // "&" marks a letter and takes no room
}

int32_t RFColumnGob::GetRowWidth(RFInstance& instance, int row) const {
    if (edit.control().isChoice)
        return GetUnitWidth(instance);
    // With 10 rows, row 9 and rowInDetail 1 there is no item to measure, as 10 is past the last
    // index, so the defined width is used.
    bool isBehindLastRow = row + rowInDetail >= instance.columns->primary.rowCount();
    return isBehindLastRow ? GetWidth(instance, row) : RFDataGob::GetRowWidth(instance, row);
}

// Both ends of the range count, and an empty range gives 0. Objects whose width does not depend on
// their rows are measured once, for the first row; the others are measured row by row.
int32_t rfMeasureWidestText(RFInstance& instance, const RFDataGob& object, int firstRow, int lastRow) {
    if (firstRow > lastRow)
        return 0;
    const auto* column = object.kind == RFObjectKind::column ? static_cast<const RFColumnGob*>(&object) : nullptr;
    if (const auto* box = column ? column->editAs<RFCheckBoxSettings>() : nullptr)
        return lineWidth(box->text, object.fontAt(instance, firstRow)) +
               boxWidth(instance, firstRow, *column, column->edit.has(RFEditOption::scale));
    // Any of the choices may be shown, so the widest entry of the code table decides and the data
    // is not looked at.
    if (column && column->edit.control().hasButtons) {
        int32_t widest = 0;
        for (const RFCodeTableEntry& entry : column->codeTable(instance).entries)
            widest = std::max(widest, lineWidth(entry.display, object.fontAt(instance, firstRow)));
        return widest + boxWidth(instance, firstRow, *column, column->edit.has(RFEditOption::scale));
    }

    if (object.kind == RFObjectKind::compute) {
        RFExprKind value = static_cast<const RFComputeGob&>(object).expression->kind;
        // Pictures and painted expressions have no text to measure.
        if (value == RFExprKind::bitmap || value == RFExprKind::paint)
            return object.GetWidth(instance, firstRow);
    }

    if (rfShowsRichText(instance, object))
        return object.GetWidth(instance, firstRow);

    int32_t widest = 0;
    RFShownText buffer;
    for (int row = firstRow; row <= lastRow; ++row) {
        // The view has to be measured before the next round, because GetText may fill the same
        // buffer again. The font is asked for each row, since it can depend on the row too.
        std::u16string_view text = object.GetText(instance, row, buffer);
        widest = std::max(widest, lineWidth(text, object.fontAt(instance, row)));
    }
    return widest;
}
