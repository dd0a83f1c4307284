/*
 * Turns the objects of a band into boxes of an XSL-FO document. writeBand leads: it starts the
 * preparer on the band, then takes each object through prepare, which converts the layout's style
 * to thousandths of an inch, through isWritten and wrapHeight, and on to write, which picks a
 * method by kind. The preparer holds the state of one band at a time, so beginBand has to come
 * before its other calls. The farthest right edge gathers in contentWidth from band to band, and
 * m_memories keeps the tags of text boxes from row to row.
 */
#include "rf/output/xslfo/objects.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/page_marks.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/line.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Text = std::u16string_view;

constexpr int kPerInch = 1000, kPixelsPerInch = 96, kPointsPerInch = 72;
// Far enough below the limit of int32_t that a left and a width, both clamped to this, can still
// be added.
constexpr int32_t kLongest = 1 << 27;
constexpr int32_t kMarkGap = 100; // between a box or button and its label

// A guess: all characters count as equally wide.
int countLines(Text text, size_t perLine) {
    // With 5 to a line, "aaa bbb ccc" is cut at its blanks into "aaa", " bbb" and " ccc", which
    // makes 3.
    int lines = 1;
    for (text = ShrTrim(text); text.size() > perLine; ++lines) {
        // The search includes the position just behind a full line, so a word that fits exactly
        // stays on it.
        size_t blank = text.rfind(u' ', perLine);
        // The blank of the last cut still leads the rest. Cutting there again would remove nothing
        // and the loop would not end, so a word too long for its line runs to the next blank
        // instead.
        if (blank == text.npos || blank == 0)
            blank = text.find(u' ', 1);
        // A last word that is too long counts as one further line, however long it is.
        if (blank == text.npos)
            return lines + 1;
        text.remove_prefix(blank);
    }
    return lines;
}

// In thousandths of an inch, rounded down: 10 points give 10000 / 72 = 138.
int32_t fontHeightOf(const RFXSLFOStyle& style) {
    return style.points * kPerInch / kPointsPerInch;
}

// A mark that follows the font is as large as the fixed one at 10 points, and twice that at 20.
int32_t sizeOfMark(RFXSLFOMark mark, const RFXSLFOStyle& style) {
    return mark.followsFont() ? 10 * style.points : 100;
}

// The style of the second part: the label behind its box or button, or the box behind its label.
RFXSLFOStyle movedOn(RFXSLFOStyle style, int32_t markSize, bool isLabelFirst) {
    // With a width of 1000 and a mark of 100, a box behind its label moves by 800 to the right
    // end, and a label behind its box moves by 200.
    style.left += isLabelFirst ? style.width - markSize - kMarkGap : markSize + kMarkGap;
    return style;
}

// The font depends on the letters of each label, so this can't be settled once for the object.
RFXSLFOStyle forLabel(RFXSLFOStyle style, Text label) {
    style.needsUnicode = rfTextNeedsUnicode(label);
    return style;
}

Text pictureOf(RFButtonAction action) {
    using enum RFButtonAction;
    // An action that isn't listed gives an empty text, on which writeButton turns to the button's
    // own file name.
    constexpr std::pair<RFButtonAction, Text> kPictures[] = {
        {retrieveYielding, u"Retrieve.gif"}, {retrieve, u"Retrieve.gif"},  {nextPage, u"PageNext.gif"},
        {priorPage, u"PagePrior.gif"},       {firstRow, u"PageFirst.gif"}, {lastRow, u"PageLast.gif"}};
    const auto found = std::ranges::find(kPictures, action, &std::pair<RFButtonAction, Text>::first);
    return found == std::end(kPictures) ? Text() : found->second;
}

} // namespace

// Both references are kept, so the instance and the writer must outlive this object.
RFXSLFOObjects::RFXSLFOObjects(RFInstance& instance, RFXSLFO& writer)
    : m_instance(instance), m_writer(writer),
      m_preparer(instance, {.dialect = RFItemRules::Dialect::xslfo, .measuresInInches = true}) {}

int32_t RFXSLFOObjects::inInches(int32_t length) const {
    // 48 pixels become 500; lengths in other units are taken as thousandths already. The product
    // is formed in 64 bits, as a large pixel count times 1000 would overflow 32.
    const int64_t inches = m_preparer.isInPixels() ? int64_t(length) * kPerInch / kPixelsPerInch : length;
    // Negative lengths and positions end at 0, so nothing begins left of the page.
    return int32_t(std::clamp<int64_t>(inches, 0, kLongest));
}

int32_t RFXSLFOObjects::number(const RFProperty& property, int row) const {
    return rfInstanceEvalInteger(m_instance, row, property);
}

// Leaves the preparer on this band with no row limit. writeBand begins the band anew, so measuring
// first does it no harm.
int32_t RFXSLFOObjects::heightOf(const RFBand& band, int row) {
    m_preparer.beginBand(band, row, INT_MAX);
    return inInches(m_preparer.bandHeight());
}

// The result starts as the band's laid-out height and rises to that of a taller wrapped object, so
// the caller should advance by it and not by heightOf.
int32_t RFXSLFOObjects::writeBand(const RFBand& band, int row, int rowLimit, int64_t top) {
    m_preparer.beginBand(band, row, rowLimit);
    int32_t height = inInches(m_preparer.bandHeight());
    const uint32_t color = m_preparer.bandColor(), reportColor = uint32_t(m_instance.report->settings.background.color);
    // A band in the report's own colour needs no box. Both colours are resolved first, so that
    // different codes for the same colour compare equal. The box goes out ahead of the objects,
    // which then follow it in the document.
    if (!(color & kNoColor) && rfResolveColor(color) != rfResolveColor(reportColor) && height > 0)
        m_writer.writeBandColor(rfResolveColor(color), top, height);
    for (size_t i = 0; i < band.objects.size(); ++i) {
        const RFGob& object = *band.objects[i];
        if (!m_preparer.hasRow(object) || (object.kind == RFObjectKind::button && band.kind == RFBandKind::footer))
            continue;
        // A negative row is prepared as row 0, while beginBand and isWritten get it unchanged.
        Item item = prepare(object, std::max(row, 0), top);
        // Counted before the test for visibility, so a hidden object widens the content too.
        contentWidth = std::max<int64_t>(contentWidth, item.style.left + item.style.width);
        m_writer.WriteRaw(u"     ");
        if (isWritten(object, row)) {
            // Has to run before write, because it raises the height in the item that write then
            // spells out.
            height = std::max(height, wrapHeight(object, item));
            write(object, item);
        }
        m_writer.WriteRaw(u"\r\n");
    }
    return height;
}

// The text of a rich item is a view into m_plainText, which the next rich object overwrites. An
// item must therefore be written before another is prepared.
RFXSLFOObjects::Item RFXSLFOObjects::prepare(const RFGob& object, int row, int64_t bandTop) {
    // A background of 0 means none in RFXSLFOStyle, so an opaque black one is passed on as 1, a
    // barely different colour.
    constexpr uint32_t kOpaqueBlack = 1;
    const RFWebItem item = m_preparer.prepare(object);
    const RFWebStyle& look = item.style;
    const bool isRich =
        !item.text.empty() && rfShowsRichText(m_instance, object) && !m_instance.report->settings.showsDefinition;
    if (isRich)
        m_plainText = rfRichTextOf(m_instance, object, row).plainText();
    // The zoom is taken out of the font size again, rounding up: 16 points at a zoom of 150 give
    // (1600 + 149) / 150 = 11. A zoom of 0 or less counts as 100, which also keeps the division
    // valid.
    const int zoom = m_instance.units.zoom > 0 ? m_instance.units.zoom : 100;
    return {{.left = inInches(look.x),
             .width = inInches(look.width),
             .height = inInches(look.height),
             .border = look.border,
             .textColor = look.textColor,
             .background = look.backgroundColor == 0 && !look.isTransparent ? kOpaqueBlack : look.backgroundColor,
             .isTransparent = look.isTransparent,
             .alignment = look.alignment,
             .font = look.font,
             .points = look.font ? (look.font->points * 100 + zoom - 1) / zoom : 0,
             .isStretched = !look.keepsShape},
            bandTop + inInches(look.y),
            item.seen ? *item.seen
            : isRich  ? m_plainText
                      : item.text,
            item.row};
}

// In a report whose rows grow, values get room for the lines that the formatter will make of them. Gives that room, 0
// for objects that keep their height or were measured by the layout.
int32_t RFXSLFOObjects::wrapHeight(const RFGob& object, Item& item) const {
    if (!m_instance.report->detail->heightAutosize || object.flags.has(RFObjectFlag::heightAutosize))
        return 0;
    // A character is taken to be 60 percent as wide as the font is high. At 10 points that is 82,
    // so a width of 1000 holds 12 characters.
    const int32_t fontHeight = fontHeightOf(item.style), characterWidth = fontHeight * 60 / 100;
    // A column with room for two lines or more keeps its height; a computed field grows whatever
    // its height.
    const bool isOneLine = object.kind == RFObjectKind::column && item.style.height < 2 * fontHeight;
    // An item without a font has 0 points and so a character width of 0, which must not reach the
    // division below.
    if (characterWidth == 0 || (!isOneLine && object.kind != RFObjectKind::compute))
        return 0;
    const int64_t lines = countLines(item.text, size_t(item.style.width / characterWidth));
    // The whole height is multiplied: 180 with three lines becomes 540. The 64-bit product is
    // capped before it is narrowed.
    return item.style.height = int32_t(std::min<int64_t>(item.style.height * lines, kLongest));
}

// Buttons that edit or open dialogs mean nothing on paper.
bool RFXSLFOObjects::isWritten(const RFGob& object, int row) const {
    using enum RFButtonAction;
    if (object.kind == RFObjectKind::button) {
        // The action is a property that is evaluated for the row, so the same button may be
        // written in one row and left out in another.
        const auto action = RFButtonAction(number(static_cast<const RFButtonGob&>(object).action, row));
        // The range relies on the order of RFButtonAction: a value inserted between sort and
        // queryClear is dropped as well.
        if (action == cancel || (action >= sort && action <= queryClear))
            return false;
    }
    return m_preparer.isVisible(object);
}

void RFXSLFOObjects::write(const RFGob& object, Item& item) {
    // There is no default, so that a compiler which warns of unhandled enumerators points here
    // when a kind is added.
    switch (object.kind) {
    case RFObjectKind::text:
        return writeText(object, item, rfPrintedCaption(m_instance, item.text));
    case RFObjectKind::column:
        return writeColumn(static_cast<const RFColumnGob&>(object), item);
    case RFObjectKind::compute:
        return writeCompute(static_cast<const RFComputeGob&>(object), item);
    case RFObjectKind::bitmap:
        return writePicture(item, item.text, false);
    case RFObjectKind::button:
        return writeButton(static_cast<const RFButtonGob&>(object), item);
    case RFObjectKind::line: {
        const auto& line = static_cast<const RFLineGob&>(object);
        // A line rises if x and y run in opposite directions, whichever end comes first: from (0,
        // 100) to (200, 0) it rises, from (0, 0) to (200, 100) it falls. A line without width
        // never counts as rising.
        const bool rises = (number(line.x1, item.row) < number(line.x2, item.row)) !=
                           (number(line.y1, item.row) < number(line.y2, item.row));
        item.style.isTransparent = true;
        return m_writer.writeDrawing(item.style, item.top,
                                     rfXslfoLine(item.style.width, item.style.height, rises && item.style.width > 0));
    }
    case RFObjectKind::ellipse:
    case RFObjectKind::rectangle:
    case RFObjectKind::roundRectangle:
    case RFObjectKind::tableBlob:
    case RFObjectKind::graph:
    case RFObjectKind::crosstab:
    case RFObjectKind::report:
    case RFObjectKind::ole:
    case RFObjectKind::groupBox:
    case RFObjectKind::inkPicture:
    case RFObjectKind::custom:
        return; // such documents leave them out
    }
}

void RFXSLFOObjects::writeText(const RFGob& object, Item& item, Text text) {
    item.style.needsUnicode = rfTextNeedsUnicode(text);
    // Line ends are kept where at least two lines fit, at 10 points from a height of 276. The
    // height is the one that wrapHeight may have raised.
    item.style.keepsLines = text.find(u'\n') != text.npos && item.style.height >= 2 * fontHeightOf(item.style);
    // Each object has one memory per font, so rows that alternate between the two fonts don't push
    // out each other's tags.
    m_writer.writeTextBox(item.style, item.top, text, m_memories[&object][item.style.needsUnicode]);
}

void RFXSLFOObjects::writeCompute(const RFComputeGob& field, Item& item) {
    const RFPropertyExpr& expression = *field.expression;
    // Without a tree there is no expression to look into, and the definition view shows the
    // prepared text as it is.
    if (m_instance.report->settings.showsDefinition || !expression.tree)
        return writeText(field, item, item.text);
    if (expression.kind == RFExprKind::bitmap)
        return writePicture(item, item.text, false);
    // A page mark takes the place of the evaluated value.
    const Text mark = rfPageMarkFor(m_instance, *expression.tree);
    writeText(field, item, mark.empty() ? item.text : mark);
}

void RFXSLFOObjects::writeColumn(const RFColumnGob& column, Item& item) {
    // The first match decides: a picture column ignores its edit style, and buttons come before
    // the single box.
    if (column.options.has(RFDataOption::isPicture))
        return writePicture(item, item.text, false);
    if (column.edit.control().hasButtons)
        return writeRadioButtons(column, item);
    if (column.edit.control().isChoice)
        return writeCheckBox(column, item);
    // One star for each character, so an empty value stays empty.
    if (column.edit.has(RFEditOption::password))
        return writeText(column, item, std::u16string(item.text.size(), u'*'));
    writeText(column, item, item.text);
}

void RFXSLFOObjects::writeCheckBox(const RFColumnGob& column, const Item& item) {
    using enum RFEditOption;
    const RFCheckBoxSettings& box = *column.editAs<RFCheckBoxSettings>();
    const bool isNull = m_instance.columns->primary.item(item.row, column.column).isNull();
    // A null value is never compared with the value for "on"; its box stays empty.
    const RFXSLFOMark mark = {!isNull && rfItemHolds(m_instance, column, item.row, box.on), column.edit.has(threeD),
                              column.edit.has(scale)};
    const bool isLabelFirst = column.edit.has(leftText);
    const RFXSLFOStyle second = movedOn(item.style, sizeOfMark(mark, item.style), isLabelFirst);
    // The first pass writes the left part in place, the second the part that was moved on. Where
    // the two flags agree it is the label's turn, so with leftText the label goes first.
    for (const bool isFirst : {true, false})
        if (const RFXSLFOStyle& style = isFirst ? item.style : second; isFirst == isLabelFirst)
            m_writer.WriteLabel(forLabel(style, box.text), item.top, rfCaptionText(box.text), false);
        else
            m_writer.writeDrawing(style, item.top, rfXslfoCheckBox(mark, style.points));
    m_writer.WriteRaw(u"\r\n");
}

// Line by line; several columns share the width.
void RFXSLFOObjects::writeRadioButtons(const RFColumnGob& column, const Item& item) {
    using enum RFEditOption;
    const auto& entries = column.codeTable(m_instance).entries;
    // A limit of 0 would divide by zero below; it means one button to a line.
    const int across = std::max<int>(column.limit, 1);
    const bool isLabelFirst = column.edit.has(leftText);
    // All left parts are written before all right parts.
    for (const bool isFirst : {true, false})
        for (int i = 0; i < int(entries.size()); ++i) {
            const Text label = entries[size_t(i)].display;
            // The choice is found by comparing the shown text, so entries with the same display
            // are checked together.
            const RFXSLFOMark mark = {label == item.text, column.edit.has(threeD), column.edit.has(scale)};
            const int32_t size = sizeOfMark(mark, item.style);
            // With 2 across and marks of 100, entry 3 stands in the second line, 200 lower, and in
            // the second column.
            const int64_t top = item.top + int64_t(i / across) * (size + kMarkGap);
            RFXSLFOStyle style = item.style;
            style.width /= across;
            style.left += i % across * style.width;
            // Comes after the width was divided, so that a button behind its label ends up at the
            // end of its own column and not of the whole field.
            if (!isFirst)
                style = movedOn(style, size, isLabelFirst);
            if (isFirst == isLabelFirst)
                m_writer.WriteLabel(forLabel(style, label), top, rfCaptionText(label), (i + 1) % across == 0);
            else
                m_writer.writeDrawing(style, top, rfXslfoRadioButton(mark, style.points));
        }
}

void RFXSLFOObjects::writeButton(const RFButtonGob& button, const Item& item) {
    const std::u16string label = rfCaptionText(item.text);
    Text picture = button.defaultPicture ? pictureOf(RFButtonAction(number(button.action, item.row))) : Text();
    // Reached by a button without a default picture and by one whose action has none. If the file
    // name is empty too, the label is written.
    if (picture.empty())
        picture = rfInstanceEvalStringProperty(m_instance, item.row, button.fileName);
    if (picture.empty())
        m_writer.WriteButton(forLabel(item.style, label), item.top, label);
    else
        writePicture(item, picture, true);
}

void RFXSLFOObjects::writePicture(const Item& item, Text file, bool isButton) {
    std::u16string source(file);
    // The name becomes the src of a graphic, which is a URI and takes forward slashes.
    std::ranges::replace(source, u'\\', u'/');
    if (!source.empty())
        m_writer.WritePicture(item.style, item.top, source, isButton);
}
