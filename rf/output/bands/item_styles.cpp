// The look and the place of each kind of object.
#include "rf/output/bands/item_preparer.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/line.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/objects/kinds/shapes.h"
#include "rf/engine/objects/whole_numbers.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/picture_files.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/bands/render_driver.h"

#include <algorithm>

namespace {

using Border = RFBorderStyle;
using Dialect = RFItemRules::Dialect;

constexpr int kCaptionIndent = 9; // of group boxes, in pixels

// In pixels, by border. Internet Explorer counts a border into an element's size, and moves it less.
struct BorderRoom {
    // The first two are pixels added to width and height, the next two are pixels taken off x and
    // y. Which of the moves counts depends on the browser, see shrinkForBorder.
    int growsAcross, growsDown, movesInMsie, moves;
    // kUnset leaves the width of the border in the style as it is.
    int lineWidth;
};
// The number of a border is the index, so the entries must stay in the order of RFBorderStyle.
constexpr BorderRoom kBorderRooms[] = {
    {0, 0, 0, 0, kUnset}, {6, 6, 2, 2, kUnset}, {3, 3, 1, 2, 1}, {6, 6, 2, 2, kUnset}, {0, 1, 0, 0, 1}, {4, 4, 2, 2, 2},
    {3, 3, 1, 2, 2},      {3, 3, 1, 2, 2},      {3, 3, 1, 2, 2}, {3, 3, 1, 2, 2},      {3, 3, 1, 2, 2},
};

// A negative border, cast to size_t, is larger than any index. So it gets entry 0, as does a
// number behind the end of the table: no room, no move and no line width.
const BorderRoom& roomOf(const RFWebStyle& style) {
    return kBorderRooms[size_t(style.border) < std::size(kBorderRooms) ? style.border : 0];
}

} // namespace

// The property is evaluated for the row that rowOf gives for the object, so the same object can
// look different from row to row.
int32_t RFItemPreparer::number(const RFGob& object, const RFProperty& property, int32_t otherwise) const {
    return rfInstanceEvalInteger(m_instance, rowOf(object), property, otherwise);
}

// Reads style.border through roomOf, so the border must be set before. For a width of 2, Internet
// Explorer only gets the mark hasThinBorder, and borderWidth keeps its value.
void RFItemPreparer::setBorderLines(RFWebStyle& style) const {
    const int width = roomOf(style).lineWidth;
    if (width == 2 && m_rules.isMsie)
        style.hasThinBorder = true;
    else if (width != kUnset)
        style.borderWidth = int16_t(width);
}

// Moves the corner up and to the left by the room of the border. A coordinate that is unset stays
// so, and none goes below 0: with 2 pixels to move, an object at 1 pixel moves by 1 only.
// groupBoxStyles has to reckon with that when it undoes the move.
void RFItemPreparer::shrinkForBorder(RFWebStyle& style, bool across, bool down) const {
    const int32_t by = fromPixels(m_rules.isMsie ? roomOf(style).movesInMsie : roomOf(style).moves);
    if (m_rules.placesObjects && across && style.x != kUnset)
        style.x = std::max(style.x - by, 0);
    if (m_rules.placesObjects && down && style.y != kUnset)
        style.y = std::max(style.y - by, 0);
}

// Only Internet Explorer outside its standard compliant mode counts the border into the size, so
// the size grows there alone. With entry 1 of the table, a width of 100 pixels becomes 106. An
// unset size stays unset.
void RFItemPreparer::growForBorder(RFWebStyle& style, bool across, bool down) const {
    if (!m_rules.placesObjects || !m_rules.isMsie || m_rules.isStandardCompliant)
        return;
    if (across && style.width != kUnset)
        style.width += fromPixels(roomOf(style).growsAcross);
    if (down && style.height != kUnset)
        style.height += fromPixels(roomOf(style).growsDown);
}

// The place and the size must be in the style already, as they are changed here. XSL-FO takes over
// nothing but the number of the border.
void RFItemPreparer::setBorder(RFWebStyle& style, int border) const {
    style.border = int16_t(std::clamp(border, kUnset, Border::groove));
    if (m_rules.dialect == Dialect::xslfo)
        return;
    // These three look up style.border, so they have to follow its assignment.
    setBorderLines(style);
    shrinkForBorder(style, true, true);
    growForBorder(style, true, true);
}

// The place is the defined one, or for an object that slides the one that the layout gave it.
void RFItemPreparer::setCorner(RFWebStyle& style, const RFGob& object, int32_t x, int32_t y) const {
    using enum RFObjectFlag;
    // Either of the two flags is enough to take the y of the layout. The x depends on slideLeft
    // alone, so an object may slide in one direction and keep its defined place in the other.
    const bool slidesUp = object.flags.hasAny({slideUpAllAbove, slideUpDirectlyAbove});
    style.x = std::max(object.flags.has(slideLeft) ? fromLayout(rfObjectRowX(m_instance, object, m_row)) : x, 0);
    style.y = std::max(slidesUp ? fromLayout(rfObjectRowY(m_instance, object, m_row)) : y, 0);
}

// Fills place and size from the definition, without any room for a border. The methods that add a
// border call this first and then correct the result.
void RFItemPreparer::setBox(RFWebStyle& style, const RFBoxGob& box) const {
    setCorner(style, box, fromUnitsX(number(box, box.x)), fromUnitsY(number(box, box.y)));
    // A gridWidth, where there is one, goes before the width property, which is not evaluated
    // then.
    style.width = std::max(fromUnitsX(box.gridWidth ? *box.gridWidth : number(box, box.width)), 0);
    style.height = std::max(fromUnitsY(number(box, box.height)), 0);
    if (!box.flags.has(RFObjectFlag::heightAutosize))
        return;
    // The defined height is the least one: the layout can make the object higher, but not lower.
    style.height = std::max(style.height, fromLayout(rfObjectRowHeight(m_instance, box, m_row)));
    // The width must not be less than the layout measured: the last word would begin a new line, which has no room.
    style.width = std::max(style.width, fromLayout(box.GetWidth(m_instance, m_row)) + !isInPixels());
}

// Fills the font, its measures in pixels and the colours. Others rely on the results: setTextual
// compares the height with fontHeight, groupBoxStyles places the frame by it, and setSeenText
// mixes the text colour with backgroundColor.
void RFItemPreparer::setLettering(RFWebStyle& style, const RFLetteredGob& object) {
    constexpr int kPointsPerInch = 72, kUsualPoints = 9, kMostPoints = 4000;
    const RFFont& defined = object.font;
    // A negative height is a size in points, a positive one is a height in the units of the
    // report, and 0 means the usual 9 points.
    const int64_t height = number(object, defined.height);
    // Only the kind of unit is taken over from m_units, not its zoom. The zoom is applied to the
    // points below and would count twice otherwise. At 96 pixels per inch, 16 pixels give 16 * 72
    // / 96 = 12 points.
    const RFUnits unzoomed{.kind = m_units.kind};
    int64_t points =
        height < 0 ? -height : int64_t(unzoomed.toPixelsY(int32_t(height))) * kPointsPerInch / unzoomed.screenY;
    // A zoom of 0 or less counts as 100 percent. With 150 percent, a height of -10 gives 15
    // points. The limit is applied in 64 bits, before the value is narrowed to int.
    points = std::min<int64_t>((height ? points : kUsualPoints) * (m_units.zoom > 0 ? m_units.zoom : 100) / 100,
                               kMostPoints);
    style.font = font({.face = std::u16string(rfInstanceEvalStringProperty(m_instance, rowOf(object), defined.face)),
                       .points = int(points),
                       .family = number(object, defined.family),
                       .pitch = number(object, defined.pitch),
                       .weight = number(object, defined.weight),
                       .isItalic = number(object, defined.italic) != 0,
                       .isUnderlined = number(object, defined.underline) != 0,
                       .isStruckOut = number(object, defined.strikethrough) != 0});
    // Back from the zoomed points to pixels, and at least 1: 12 points at 96 pixels per inch are
    // 16.
    style.fontHeight = std::max(int(points) * m_units.screenY / kPointsPerInch, 1);
    // An estimate, not a measurement: a font 16 pixels high counts as 9 pixels wide on average,
    // and as 14 in Netscape.
    style.averageCharWidth = std::max(style.fontHeight * (m_rules.isNetscape ? 90 : 60) / 100, 1);

    style.textColor = rfResolveColor(uint32_t(number(object, object.color)));
    // Without a colour of its own, the object gets kNoColor, which makes it transparent in the
    // next step.
    auto background = uint32_t(number(object, object.background.color, int32_t(kNoColor)));
    style.isTransparent = number(object, object.background.mode) == kSeeThrough || (background & kNoColor);
    // A transparent object still needs the colour that is seen behind it: that of the band, or
    // that of the report if the band has none.
    if (style.isTransparent)
        background = m_bandColor & kNoColor ? uint32_t(m_instance.report->settings.background.color) : m_bandColor;
    style.backgroundColor = rfResolveColor(background);
}

// The order matters: setBorder corrects the place that setBox has set, and the turn at the end
// needs the fontHeight from setLettering.
void RFItemPreparer::setTextual(RFWebStyle& style, const RFTextualGob& object) {
    setBox(style, object);
    // Without a height, the element can become as high as its text. The height is unset before
    // setBorder, where growForBorder then leaves it alone.
    if (object.kind == RFObjectKind::compute && !m_rules.clipsText)
        style.height = kUnset;
    setBorder(style, number(object, object.border));
    setLettering(style, object);
    const int32_t alignment = number(object, object.alignment);
    // A number outside of 0 to 3 counts as 0.
    style.alignment = RFWebAlignment(alignment >= 0 && alignment <= 3 ? alignment : 0);
    // A mirrored report exchanges left and right in HTML; the alignments 2 and 3 stay as they are.
    if (m_rules.dialect == Dialect::html && alignment < 2 && rfIsMirrored(m_instance))
        style.alignment = style.alignment == RFWebAlignment::left ? RFWebAlignment::right : RFWebAlignment::left;
    style.isRightToLeft = object.flags.has(RFObjectFlag::rightToLeft);
    // Comes after the exchange for mirrored reports and overrides it: such an object is aligned to
    // the right whatever its alignment property says.
    if (style.isRightToLeft)
        style.alignment = RFWebAlignment::right;
    if (m_rules.placesObjects && object.kind != RFObjectKind::column) { // columns stay level, as people type into them
        constexpr int kFullTurn = 3600;
        // The angle is in tenths of a degree. The remainder keeps the sign in C++, so a negative
        // one is moved up by a full turn: -900 becomes 2700.
        const int32_t turn = number(object, object.font.escapement) % kFullTurn;
        style.turn = int16_t(turn < 0 ? turn + kFullTurn : turn);
        style.isLowAsLine = style.turn != 0 && style.height < 7 * int64_t(style.fontHeight) / 4; // one and a half lines
    }
    if (style.border >= Border::box && style.border <= Border::underline)
        style.borderColor = 0;
}

// Needs no preparer, only the style and the instance. A field is read-only if its kind of edit
// only displays, if its protect property is not 0 for the row, or if it is no tab stop and there
// is no document model to say so in another way.
void rfSetProtection(RFWebStyle& style, RFInstance& instance, const RFColumnGob& column, int firstRow,
                     bool hasDocumentModel) {
    const bool isStop = rfIsTabStop(column);
    // Plain edits for a query lift this reason for being read-only, but not the protect property
    // below.
    const bool isDisplayOnly = rfIsDisplayOnly(column) && !rfInstanceUsesQueryPlainEdit(instance, column, firstRow);
    style.isReadOnly = isDisplayOnly ||
                       rfInstanceEvalInteger(instance, rfRowMeantBy(column, firstRow), column.protect) != 0 ||
                       (!isStop && !hasDocumentModel);
    // With a document model, a field that is no tab stop can still be edited; it is just left out
    // of the tab order.
    if (!isStop && hasDocumentModel)
        style.tabIndex = kNotInTabOrder;
}

// Runs after setTextual, as the number of lines is derived from the height that is set there.
void RFItemPreparer::setColumn(RFWebStyle& style, const RFColumnGob& column) const {
    // The direction also holds for text that is typed into the field.
    style.hasOwnDirection =
        rfIsText(m_instance.columns->columns[size_t(column.column)].type) && rfRunsFromRight(m_instance);
    rfSetProtection(style, m_instance, column, m_row, m_rules.hasDocumentModel);

    // At least 1, because the height is divided by it below.
    const int32_t lineHeight = std::max(fromLayout(column.fontAt(m_instance, rowOf(column)).metrics().height), 1);
    // Two full lines are needed for a field of several lines. With lines of 16, a height of 50
    // gives 50 / 16 = 3 lines, or 2 if the edit scrolls sideways by itself; a height of 31 stays a
    // single line.
    style.isMultiLine = style.height >= 2 * lineHeight;
    if (style.isMultiLine)
        style.lineCount = int16_t(std::min(style.height / lineHeight, int32_t(INT16_MAX)) -
                                  (column.editAs<RFEditSettings>() && column.edit.has(RFEditOption::autoHScroll)));
}

// Shows the text as it is painted: transparent text in its mixed colour, and ### for a number that does not fit.
void RFItemPreparer::setSeenText(RFWebItem& item, const RFTextualGob& object) {
    // A percentage. The background colour in the style must be final by now, since the text colour
    // is mixed with it.
    const int32_t transparency = std::clamp(number(object, object.effects.transparency), 0, 100);
    if (transparency > 0)
        item.style.textColor = cvSeenOn(item.style.backgroundColor, item.style.textColor, transparency);
    // Nothing is seen of fully transparent text, but item.text keeps the value.
    if (transparency == 100)
        item.seen = u"";
    // A template has no final values to measure, and without fixed places there is no width that a
    // number could exceed.
    if (m_rules.isTemplate || !m_rules.placesObjects || item.text.empty())
        return;
    const CVFont& letters = object.fontAt(m_instance, rowOf(object));
    const CVRect place = {0, 0, object.GetWidth(m_instance, m_row), rfObjectRowHeight(m_instance, object, m_row)};
    // From one and a half times the height of a line on, the text may wrap: with letters of 16,
    // from a height of 24. Below that it must fit into a single line.
    const bool hasLines = 2 * place.height() >= 3 * letters.metrics().height;
    const std::optional<RFWholeNumber> number = rfFitNumber(m_instance, object, letters, item.text, place,
                                                            hasLines ? CVTextBit::wordBreak : CVTextBit::singleLine);
    // No result means that there is nothing to change about the number.
    if (!number)
        return;
    // Warns in both cases, when the number is replaced and when it just gets smaller letters.
    rfWarnOfNarrowField(m_instance, object, item.text, number->isReadable());
    if (!number->isReadable()) {
        item.seen = number->text;
        return;
    }
    // A copy is changed and handed to font() for a style of its own, so the font that was prepared
    // before stays as it is. 12 points at 80 percent give 9, and at least 1 point is left.
    RFWebFont smaller = *item.style.font;
    smaller.points = std::max(smaller.points * number->percent / 100, 1);
    item.style.font = font(std::move(smaller));
}

// A band cuts off what reaches out of it, except a picture that keeps its shape and is higher than its place.
RFWebOverflow RFItemPreparer::bandOverflow(const RFBand& band) {
    const int32_t height = bandHeight();
    // Looks for a visible picture whose place ends inside the band while its shown height does
    // not. In a band of 100, a picture at 20 with a place of 60 ends at 80; if setPicture made it
    // 90 high, it reaches 110 and the band must not cut it off.
    const auto leaves = [&](const std::unique_ptr<RFGob>& object) {
        if (object->kind != RFObjectKind::bitmap || !hasRow(*object) || !isVisible(*object))
            return false;
        const RFWebStyle style = prepare(*object).style;
        const int32_t place = fromLayout(static_cast<const RFBitmapGob&>(*object).GetHeight(m_instance, m_row));
        return style.y + place <= height && style.y + style.height > height;
    };
    // A layer band never cuts off, whatever its objects are.
    return rfIsLayerBand(band) || std::ranges::any_of(band.objects, leaves) ? RFWebOverflow::unset
                                                                            : RFWebOverflow::hidden;
}

// The size in the style can exceed the defined place here, and bandOverflow relies on that to find
// pictures that reach out of the band.
void RFItemPreparer::setPicture(RFWebStyle& style, const RFBitmapGob& picture) const {
    setBox(style, picture);
    style.transparency = int8_t(std::clamp(number(picture, picture.effects.transparency), 0, 100));
    const auto mode = CVPictureMode(number(picture, picture.stretch));
    style.keepsShape =
        mode == CVPictureMode::fitWidth || mode == CVPictureMode::fitHeight || mode == CVPictureMode::fitBoth;
    const std::u16string_view file = rfInstanceEvalStringProperty(m_instance, m_row, picture.fileName);
    // Only a picture that is fitted to one side can outgrow its place on the other, so the file is
    // not looked up for the other modes. If it is not found, the defined size stays.
    const CVPicture own = style.keepsShape && mode != CVPictureMode::fitBoth
                              ? rfRendererOf(m_instance).pictures.find({rfPictureFile(m_instance, file)})
                              : CVPicture();
    if (own) { // it may reach beyond its place
        const CVRect place =
            CVRect::at(0, 0, picture.GetWidth(m_instance, m_row), picture.GetHeight(m_instance, m_row));
        // The larger size wins on each side, so the element never gets smaller than its place.
        const CVRect shown = rfPicturePlace(own.size(), place, mode);
        style.width = std::max(style.width, fromLayout(shown.width()));
        style.height = std::max(style.height, fromLayout(shown.height()));
    }
    const int border = std::clamp(number(picture, picture.border), kUnset, Border::groove);
    // A shadow box becomes a plain box here, and a resize border a raised one.
    style.border = int16_t(border == Border::shadowBox ? Border::box
                           : border == Border::resize  ? Border::raised
                                                       : border);
    style.borderWidth = style.border >= Border::lowered ? 2 : 1;
    // The size does not grow here as it does in setBorder; only the corner moves, and only for the
    // borders that are 2 wide.
    if (style.border >= Border::lowered && m_rules.dialect != Dialect::xslfo)
        shrinkForBorder(style, true, true);
}

// Does not use setBorder, because the frame gets other borders and widths than the table gives.
// Its text measures are needed by groupBoxStyles.
void RFItemPreparer::setGroupBox(RFWebStyle& style, const RFLetteredGob& box) {
    setBox(style, box);
    setLettering(style, box);
    style.border = int16_t(std::clamp(number(box, box.border), kUnset, Border::groove));
    style.borderWidth = 1;
    // A plain box, and any border outside of HTML, keeps the width of 1 and is not moved.
    if (m_rules.dialect != Dialect::html || style.border == Border::box)
        return;
    // The frame of a group box is a line, not a raised or lowered area, so the two become groove
    // and ridge. This must come before the two calls below, which look up the room of the final
    // border.
    style.border = int16_t(style.border == Border::lowered  ? Border::groove
                           : style.border == Border::raised ? Border::ridge
                                                            : style.border);
    style.borderWidth = 2;
    shrinkForBorder(style, true, true);
    growForBorder(style, true, true);
}

// Makes two elements out of one style: the frame and the caption that interrupts its upper line.
// Expects a style that setGroupBox has filled, with its corner already moved for the border.
RFGroupBoxStyles RFItemPreparer::groupBoxStyles(const RFLetteredGob& box, const RFWebStyle& style,
                                                std::u16string_view text, bool isFieldSet) const {
    RFGroupBoxStyles styles{style, style};
    auto& [frame, caption] = styles;
    caption.border = 0;
    caption.height = kUnset;
    // As wide as the text and 2 pixels more, but at most the frame less 12 pixels: the indent of 9
    // and another 3. In a very narrow box this ends at 0.
    caption.width =
        std::min(textWidth(box, text) + fromPixels(2), std::max(frame.width - fromPixels(kCaptionIndent + 3), 0));
    caption.overflow = RFWebOverflow::hidden;
    // A field set places its caption itself, so neither of the two is moved.
    if (isFieldSet) {
        frame.hasNoMargin = true;
        caption.isPlaced = false;
        return styles;
    }
    // The lower border lies inside the object's place, as the band may end there.
    int32_t bottom = style.y + style.height;
    // shrinkForBorder has moved y up, so the lower end is moved down again by the same amount. The
    // move stopped at 0, hence the smaller of the room and the defined y, which setBox finds once
    // more.
    if (m_rules.dialect == Dialect::html && m_rules.placesObjects && style.border != Border::box) {
        RFWebStyle defined;
        setBox(defined, box);
        bottom += std::min(fromPixels(roomOf(style).moves), defined.y); // see shrinkForBorder
    }
    // The upper and the lower line together, which come on top of the height of the frame.
    const int32_t lines = style.border > 0 ? fromPixels(2 * std::max<int>(style.borderWidth, 0)) : 0;
    frame.textColor = kBlack;
    // Moves the upper line down to the middle of the caption, and the height makes up for it. In
    // pixels, with y 10, height 100, a border of 1 and letters of 16: the frame begins at 10 + 8 +
    // 1 = 19 and gets 110 - 2 - 19 = 89, so that it still ends at 110.
    frame.y += frame.fontHeight / 2 + fromPixels(1);
    frame.height = std::max(bottom - lines - frame.y, 0);
    caption.x += fromPixels(kCaptionIndent);
    // The caption has to cover the line of the frame that runs behind it.
    caption.isTransparent = false;
    return styles;
}

// An element is a box, so it can only show level and upright lines. Slanted and dashed lines get no height.
void RFItemPreparer::setLine(RFWebStyle& style, const RFLineGob& line) const {
    constexpr int kSolid = 0, kNoPen = 5;
    const int32_t x1 = fromUnitsX(number(line, line.x1)), x2 = fromUnitsX(number(line, line.x2));
    const int32_t y1 = fromUnitsY(number(line, line.y1)), y2 = fromUnitsY(number(line, line.y2));
    // The ends may be given in any order, so the corner is made of the smaller coordinates and the
    // size of the distances.
    setCorner(style, line, std::min(x1, x2), std::min(y1, y2));
    style.width = std::abs(x2 - x1);
    style.height = std::abs(y2 - y1);
    style.textColor = rfResolveColor(uint32_t(number(line, line.pen.color)));
    style.isColorOnly = true;
    // Even a pen of width 0 gives a line that can be seen.
    const int32_t pen = number(line, line.pen.style),
                  thickness = std::max(fromUnitsX(number(line, line.pen.width)), hairline());
    // XSL-FO gets the plain distances between the ends, without any thickness.
    if (m_rules.dialect == Dialect::xslfo)
        return;
    // XHTML shows level lines only: a solid one gets its thickness as height, one with another
    // visible pen an unset height. Elsewhere an upright line gets the thickness as its width and a
    // level one as its height. From (10, 20) to (110, 20), the width is 100 and the thickness
    // becomes the height.
    if (m_rules.dialect == Dialect::xhtml)
        style.height = style.height != 0 || pen == kNoPen ? 0 : pen == kSolid ? thickness : kUnset;
    else if ((style.width != 0 && style.height != 0) || pen != kSolid)
        style.height = 0;
    else
        (style.height != 0 ? style.width : style.height) = thickness;
}

void RFItemPreparer::setRectangle(RFWebStyle& style, const RFShapeGob& shape) {
    constexpr int kNoBrush = 7, kGroundAsBrush = 8, kLastDashedPen = 4;
    setBox(style, shape);
    // A shape has no text, but its style gets a font all the same, marked as a placeholder.
    style.font = font({.isPlaceholder = true});
    style.textColor = rfResolveColor(uint32_t(number(shape, shape.pen.color)));
    // A missing hatch counts as no brush, so the shape is transparent.
    const int32_t hatch = number(shape, shape.brush.hatch, kNoBrush);
    // With kGroundAsBrush the fill is the background colour, and only then can a fill without
    // colour make the shape transparent.
    const auto fill = uint32_t(number(shape, hatch == kGroundAsBrush ? shape.background.color : shape.brush.color));
    style.backgroundColor = rfResolveColor(fill);
    style.isTransparent = hatch == kNoBrush || (hatch == kGroundAsBrush && (fill & kNoColor));
    style.isColorOnly = true;
    const int32_t pen = number(shape, shape.pen.style);
    // Pens from 0 to 4 draw a border, others none. Only the solid pen keeps its own width, from 1
    // to 1000 pixels; the others are 1 wide.
    style.border = pen >= 0 && pen <= kLastDashedPen ? Border::box : Border::none;
    style.borderWidth =
        int16_t(pen == 0 ? std::clamp(toPixels(fromUnitsX(number(shape, shape.pen.width))), 1, 1000) : 1);
}

// Begins with an empty style for each object and leaves the rest to the method for its kind. A
// column is set as text first, since setColumn reads the height.
RFWebStyle RFItemPreparer::styleOf(const RFGob& object) {
    RFWebStyle style;
    switch (object.kind) {
    case RFObjectKind::column:
        setTextual(style, static_cast<const RFTextualGob&>(object));
        setColumn(style, static_cast<const RFColumnGob&>(object));
        break;
    case RFObjectKind::compute:
    case RFObjectKind::text:
        setTextual(style, static_cast<const RFTextualGob&>(object));
        break;
    case RFObjectKind::button: {
        using enum RFWebAlignment;
        const auto& button = static_cast<const RFButtonGob&>(object);
        setBox(style, button);
        setLettering(style, button);
        const int32_t alignment = number(button, button.horizontalAlignment);
        // The numbers differ from those of text objects: 1 is left, 2 is right and everything else
        // is centred.
        style.alignment = alignment == 1 ? left : alignment == 2 ? right : center;
        break;
    }
    case RFObjectKind::groupBox:
        setGroupBox(style, static_cast<const RFLetteredGob&>(object));
        break;
    case RFObjectKind::line:
        setLine(style, static_cast<const RFLineGob&>(object));
        break;
    case RFObjectKind::rectangle:
    case RFObjectKind::roundRectangle:
    case RFObjectKind::ellipse:
        setRectangle(style, static_cast<const RFShapeGob&>(object));
        break;
    case RFObjectKind::bitmap:
        setPicture(style, static_cast<const RFBitmapGob&>(object));
        break;
    default:
        // The cast is not checked, so each kind that comes here must be an RFBoxGob.
        setBox(style, static_cast<const RFBoxGob&>(object));
        setBorder(style, number(object, static_cast<const RFBoxGob&>(object).border));
    }
    return style;
}
