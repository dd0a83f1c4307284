// Items of columns, each in the way its edit style shows it while nobody edits it.
#include "platform/draw/text/text.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/alignment.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/marks.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/settings.h"

#include <algorithm>
#include <utility>

// What the settings of an edit style mean for an item that is only shown.
struct RFPaintService::ItemStyle {
    bool isDropDown = false; // has a box, and an arrow unless the list is always open
    bool isAlwaysDropDown = false, isEditable = false;
    bool hasArrow = false, hasSpin = false;
    bool scrollsAcross = false; // lines are not wrapped
    bool useEllipsis = false;
};

namespace {

// Right-to-left columns are aligned right, unless a setting of the user switches this off.
bool alignsRightToLeft() {
    // The setting is read at the first call and kept in the static, so a change made while the
    // program runs has no effect.
    static const bool isOn = !ShrProfileIsOn(u"Row Frame", u"RTL_NoAlignment");
    return isOn;
}

// The alignment value that puts a text at the right: 1, or 0 in a mirrored report, which swaps left and right.
int rightOf(const RFInstance& instance) {
    return rfIsMirrored(instance) ? 0 : 1;
}

// Right-to-left columns wrap even where their edit style scrolls across, so scrollsAcross alone
// does not tell whether lines are wrapped.
bool wrapsLines(const RFColumnGob& column, bool scrollsAcross) {
    return !scrollsAcross || column.flags.has(RFObjectFlag::rightToLeft);
}

// Whatever makes a look is a number, but for the name of the font.
bool hasConstantLook(const RFColumnGob& column) {
    bool isConstant = true;
    // The cast is needed because forEachProperty wants a column that can be changed; the lambda
    // only reads. One property of the look that varies by row is enough to make the answer false.
    column.attributes().forEachProperty(
        const_cast<RFColumnGob&>(column), [&](const RFProperty& property, const RFAttribute&) {
            // An unset property cannot vary and is passed over. Visible and protect do not count,
            // so a column whose visibility depends on the row can still have a constant look.
            const bool isLook = property && &property != &column.visible && &property != &column.protect &&
                                (property->expected == RFExprKind::longInteger || &property == &column.font.face);
            isConstant &= !isLook || property->isConstant();
        });
    return isConstant;
}

bool isProtected(RFInstance& instance, const RFColumnGob& column, int row) {
    // A column outside the tab order is protected whatever its expression says, so the expression
    // is then not evaluated.
    return column.tabSequence == kNotInTabOrder || rfInstanceEvalInteger(instance, row, column.protect) != 0;
}

} // namespace

// Whether an editable item gets a frame, so that users see where they can type. Grids and other tables need none,
// because their rows have lines.
bool RFPaintService::isOpenField(const RFColumnGob& column, int row) const {
    // The tests that hold for the whole report come first. The protect expression, which has to be
    // evaluated for the row, comes last.
    return rfFormHabits(m_instance).openFieldsHaveFrames() && !isOnPaper() && !rfIsGrid(m_instance.presentation) &&
           RFGridLines(m_instance.report->settings.grid.lines) != RFGridLines::none &&
           !m_instance.report->settings.isReadOnly && !isProtected(m_instance, column, row);
}

// The first match decides: query mode, then a focused column with an implied list, then the form
// of the edit control. Ground, buttons and text are later painted from this answer alone, without
// a look at the edit options for the box or the arrow.
RFPaintService::ItemStyle RFPaintService::styleOf(const RFColumnGob& column) const {
    using enum RFEditOption;
    const int row = rowOf(column);
    const auto dropDown = [&](RFFlags<RFEditOption> options) {
        // With useAsBorder the box is there in all rows. Without it the box appears only in the
        // item that has the focus, and not if that item is protected.
        const bool isShown = options.has(useAsBorder) || (hasFocus(column) && !isProtected(m_instance, column, row));
        // A list that is always open takes away the arrow but not the box: useAsBorder together
        // with showList gives isDropDown true and hasArrow false.
        return ItemStyle{.isDropDown = isShown,
                         .isAlwaysDropDown = options.has(useAsBorder),
                         .isEditable = options.has(allowEdit),
                         .hasArrow = isShown && !options.has(showList),
                         .scrollsAcross = isShown || options.has(autoHScroll)};
    };
    // In plain query rows the column's own edit style does not count. The sort row passes no
    // options, so its box shows only with the focus.
    if (rfInstanceUsesQueryPlainEdit(m_instance, column, row))
        return rfIsQuerySortRow(m_instance, row) ? dropDown({}) : ItemStyle();
    if (hasFocus(column) && rfHasImpliedList(m_instance, column))
        return dropDown(allowEdit);
    const RFColumnEdit& edit = column.edit;
    const bool isOnSheet = isOnPaper() && column.band->kind == RFBandKind::detail;
    switch (edit.control().form) {
    case RFEditForm::field:
        return {.scrollsAcross = edit.has(autoHScroll), .useEllipsis = edit.has(useEllipsis)};
    case RFEditForm::mask:
        // Spin buttons win over the calendar arrow, so a mask never has both. On paper the arrow
        // is left out in the detail band only.
        return {.hasArrow = edit.has(calendar) && !edit.has(spin) && !isOnSheet,
                .hasSpin = edit.has(spin),
                .useEllipsis = edit.has(useEllipsis)};
    case RFEditForm::list:
    case RFEditForm::reportList:
        return dropDown(edit.options);
    case RFEditForm::checkBox:
    case RFEditForm::radioButtons:
    case RFEditForm::richText:
        break;
    }
    return {};
}

// The look is found once for a column, at the first row that asks, and then serves the later rows.
// An empty answer is kept as well, so a column that does not qualify is not examined again. The
// key is the address of the column.
const std::optional<RFPaintService::PlainColumn>& RFPaintService::plainColumn(const RFColumnGob& column) {
    const auto known = m_plainColumns.find(&column);
    return known != m_plainColumns.end() ? known->second
                                         : m_plainColumns.emplace(&column, findPlainLook(column)).first->second;
}

// Whatever is returned here is used for other rows too. So a column qualifies only if its font,
// colors and position cannot differ between rows, and if it has nothing to paint but its text.
std::optional<RFPaintService::PlainColumn> RFPaintService::findPlainLook(const RFColumnGob& column) {
    using enum RFObjectFlag;
    const int row = rowOf(column);
    const bool isText = column.edit.control().form == RFEditForm::field && !rfIsChoiceItem(m_instance, column, row) &&
                        !rfShowsRichText(m_instance, column) && !column.options.has(RFDataOption::isPicture);
    const RFRowframe& report = *m_instance.report;
    const bool isLabel = m_instance.presentation == RFPresentation::label; // labels show selected rows on paper, too
    // The rectangle is stored once, relative to the origin of the row. Trees, nested reports,
    // labels and sliding objects are left out, since their items need not be at the same spot in
    // each row.
    const bool staysInPlace = !report.tree && report.nestedReports.empty() && !isLabel &&
                              !column.flags.hasAny({slideLeft, slideUpAllAbove, slideUpDirectlyAbove, sizeToDisplay});
    // These tests come before the first property is evaluated. Once hasConstantLook has passed,
    // evaluating ground, font and colors for the current row is enough.
    if (!isOnPaper() || column.band->kind != RFBandKind::detail || !isText || !staysInPlace || m_instance.isQueryMode ||
        report.settings.showsDefinition || report.settings.replacesTabWithSpace || !hasConstantLook(column))
        return std::nullopt;
    const CVBackground ground = rfReadBackground(m_instance, row, column.background);
    const bool hasGround =
        ShrBackgroundNeedsPaint(ground) ||
        (!ground.hasNoColor && rfInstanceEvalInteger(m_instance, row, column.background.mode) != kSeeThrough);
    const CVFont& font = column.fontAt(m_instance, row);
    // Ground, turned letters and borders are things that paintPlainItem does not draw, so one of
    // them is enough to send the column to paintItem.
    if (hasGround || font.spec().escapement != 0 ||
        borderOf(column, column.GetBorderStyle(m_instance, row)).border != 0)
        return std::nullopt;
    const ItemStyle style = styleOf(column);
    const Lettering lettering = letteringOf(column, style);
    const int32_t lineHeight = column.withLeastHeight(m_instance, row, column.lineHeight(m_instance, row));
    // The flags kept here leave out those that depend on the rectangle; paintPlainItem adds them
    // for each item.
    return PlainColumn{.items = RFShownItems(m_instance, column),
                       .isFixed = !column.flags.has(heightAutosize),
                       .place = rfObjectRowRect(m_instance, column, m_place.row),
                       .lineHeight = lineHeight,
                       .font = font,
                       .flags = flagsOf(lettering),
                       .wraps = wrapsLines(column, style.scrollsAcross),
                       .color = textColor(column),
                       .transparency = rfInstanceEvalInteger(m_instance, row, column.effects.transparency)};
}

// Paints an item of a plain column quickly. False when the item in this row must be painted by `paintItem`.
bool RFPaintService::paintPlainItem(const RFColumnGob& column, const PlainColumn& plain) {
    const int row = m_place.row;
    const std::u16string_view text = plain.items.text(row, m_text);
    // A plain column has neither ground nor border, so without text there is nothing to paint and
    // the item counts as done.
    if (text.empty())
        return true;
    CVRect place = plain.place.moved(m_place.origin.x, m_place.origin.y);
    const auto isOneLine = [&] { // words for a missing value may be longer than the values
        return text.front() != u' ' && rfLayoutOf(m_instance).sliding.isLowItem(column, row) &&
               !column.isEmpty(m_instance, row);
    };
    const bool isLow = plain.isFixed || isOneLine();
    // Only columns that grow with their text need a new lower edge. With the top at 100 and a line
    // height of 16, a one-line item ends at 116; for others the height of the object in this row
    // is looked up.
    if (!plain.isFixed)
        place.bottom = place.top + (isLow ? plain.lineHeight : rfObjectRowHeight(m_instance, column, row));
    const CVRect& clip = m_place.clip;
    // An item that sticks out of the clip area needs the Cut that VisitColumn sets up, so it is
    // left to the long way.
    if (place.left < clip.left || place.top < clip.top || place.right > clip.right || place.bottom > clip.bottom)
        return false;
    if (!needsPaint(place))
        return true;
    // A format color of 0 means that the format sets none, and the color of the column is used.
    const TextLook look{plain.font, plain.flags | lineFlags(plain.font, place, plain.wraps),
                        m_text.formatColor != 0 ? m_text.formatColor : plain.color, plain.transparency};
    // The quick call is tried for items of one line only. If it reports that it did not draw,
    // drawText paints the same text with the same look.
    if (!isLow || !cvDrawPlainLine(m_device, text, place, look.font, look.flags, look.color, look.transparency))
        drawText(column, text, place, look);
    return true;
}

// Tries the quick way for plain columns first. Otherwise it settles style, border and place,
// paints the content within a Cut and the border last. The result is 1 whether or not something
// was painted.
int RFPaintService::VisitColumn(RFColumnGob& column) {
    const int row = rowOf(column);
    const bool isInDetail = column.band->kind == RFBandKind::detail;
    // Columns that belong to a later row of the line are skipped when the line has fewer rows:
    // with rowsInLine 2, those with rowInDetail 0 and 1 are painted and one with 2 is not.
    if ((isInDetail && column.rowInDetail >= m_place.rowsInLine) || !m_instance.columns->primary.isRow(row))
        return 1;
    // The kept color was found without a highlight, so highlighted items go the long way. No mark
    // is lost on the quick way: on paper only labels are marked, and labels have no plain look.
    if (!m_place.isHighlighted)
        if (const std::optional<PlainColumn>& plain = plainColumn(column); plain && paintPlainItem(column, *plain))
            return 1;
    const ItemStyle style = styleOf(column);
    const bool isChoice = rfIsChoiceItem(m_instance, column, row);
    int defined = isChoice && !m_style.column ? 0 : column.GetBorderStyle(m_instance, row);
    const bool isOpen = defined == 0 && !isChoice && isOpenField(column, row);
    // A drop-down that is always shown replaces the border of the definition. One that appears
    // with the focus only fills in where no border is defined.
    if (style.isAlwaysDropDown || (style.isDropDown && defined == 0))
        defined = m_style.controls ? RFBorderStyle::lowered : RFBorderStyle::box;
    // isOpen was settled before the drop-down could add its border, so an open field that already
    // got one here keeps the extra air around it.
    if (defined == 0 && isOpen)
        defined = RFBorderStyle::lowered;
    const RFBorderLook border = borderOf(column, defined);
    const bool isTurned = column.fontAt(m_instance, row).spec().escapement != 0;
    const std::optional<CVRect> place = findPlace(column, border.border, isTurned);
    if (!place)
        return 1;

    const CVSize air = isOpen ? rfAirOfField(m_instance) : CVSize();
    // Ground and text keep to the place itself; only the border is drawn around the enlarged
    // rectangle. The Cut therefore starts from the enlarged one, or the border would be cut off.
    const CVRect framed = place->grown(air.width, air.height);
    const Cut cut(*this, InflateByBorder(m_instance, framed, border.border), isTurned);
    // Where several rows stand side by side, a selected one is marked item by item. Labels show the mark on paper, too.
    const bool isMarked = isInDetail && !m_place.isHighlighted &&
                          (!isOnPaper() || m_instance.presentation == RFPresentation::label) &&
                          m_instance.columns->primary.layout(row).isSelected;
    // The highlight is state shared with the painting methods called below. The old value is kept,
    // because the mark is meant for this item and not for the next object in the band.
    const bool wasHighlighted = std::exchange(m_place.isHighlighted, m_place.isHighlighted || isMarked);
    if (isMarked)
        m_device.fillRect(*place, selectionColor());
    if (isChoice)
        paintChoices(column, *place);
    else
        paintItem(column, style, *place);
    // The border is drawn after the background. PDF viewers round the edge of a filled area, which would hide a thin
    // line beside it.
    if (border.border != 0)
        paintFieldBorder(framed, border,
                         isProtected(m_instance, column, row) ? RFControlState::disabled
                         : hasFocus(column)                   ? RFControlState::selected
                         : isHot(column)                      ? RFControlState::hot
                                                              : RFControlState::normal);
    m_place.isHighlighted = wasHighlighted;
    return 1;
}

// Everything about the lettering except the text, its rectangle, and the flags that depend on the rectangle.
RFPaintService::Lettering RFPaintService::letteringOf(const RFColumnGob& column, const ItemStyle& style) const {
    Lettering lettering{.flags = CVTextBit::noPrefix};
    // Right-to-left comes before the alignment of the definition, which is then not evaluated. A
    // drop-down that is not right-to-left keeps the default alignment, as does a report that shows
    // its definition.
    if (column.flags.has(RFObjectFlag::rightToLeft) && (style.isDropDown || alignsRightToLeft()))
        lettering.alignment = rightOf(m_instance);
    else if (!style.isDropDown && !m_instance.report->settings.showsDefinition)
        lettering.alignment = rfInstanceEvalInteger(m_instance, rowOf(column), column.alignment);
    if (style.useEllipsis)
        lettering.flags.set(CVTextBit::endEllipsis);
    if (column.options.has(RFDataOption::useInternalLeading))
        lettering.flags.set(CVTextBit::externalLeading);
    return lettering;
}

// Paints the ground first, then the buttons on it, and then the text or picture. The buttons
// reduce the rectangle of the text, while the ground and a picture get the whole place.
void RFPaintService::paintItem(const RFColumnGob& column, const ItemStyle& style, const CVRect& place) {
    const RFReportSettings& settings = m_instance.report->settings;
    Lettering lettering = letteringOf(column, style);
    lettering.rect = place;
    const int row = rowOf(column);
    // The flags are found from the whole rectangle, before the buttons take their part of it.
    lettering.flags =
        lettering.flags | lineFlags(column.fontAt(m_instance, row), place, wrapsLines(column, style.scrollsAcross));
    paintGround(column, place, lettering);
    lettering.rect = paintItemButtons(style, place, rfStartsAtRight(m_instance, column),
                                      isHot(column) && !isProtected(m_instance, column, row));

    if (settings.showsDefinition) {
        // The name given to the object comes first, and the name in the column table stands in
        // when that is empty. The values of the row are not read in this mode.
        showDefinition(lettering,
                       column.name.empty() ? m_instance.columns->columns[size_t(column.column)].name : column.name);
        paintText(column, lettering);
        return;
    }
    lettering.text = column.GetText(m_instance, m_place.row, m_text);
    // This must follow GetText, which gets m_text to fill for the current row; read earlier, the
    // color could be that of another item.
    lettering.formatColor = m_text.formatColor;
    // The replaced text is a new string. Storing it in m_text.text gives it an owner that lasts
    // beyond this statement.
    if (settings.replacesTabWithSpace)
        lettering.text = m_text.text = rfWithBlanksForTabs(lettering.text);
    // The text of a picture column names a file. In query mode it is shown as text instead.
    if (!column.options.has(RFDataOption::isPicture) || m_instance.isQueryMode)
        paintText(column, lettering);
    else
        paintPicture(column, lettering.text, place, {});
}

// Draws the buttons of the style and returns what is left for the text. Spin and arrow do not
// meet, because styleOf never sets both.
CVRect RFPaintService::paintItemButtons(const ItemStyle& style, const CVRect& place, bool isRightToLeft, bool isHot) {
    CVRect text = place;
    if (style.hasSpin) {
        const RFDropDownItem parts = rfLayOutDropDown(m_instance, place, false, false);
        const int middle = (parts.button.top + parts.button.bottom) / 2;
        for (const bool isUp : {true, false}) {
            // The button is split at its middle: from 10 to 30, the upper half is 10 to 20 and the
            // lower one 20 to 30.
            CVRect half = parts.button;
            (isUp ? half.bottom : half.top) = middle;
            if (m_style.controls)
                m_style.controls->DrawDropDownButton(m_device, half, isUp, isHot);
            else
                rfDrawArrowButton(m_device, m_instance, half, isUp);
        }
        // Spin buttons are laid out without regard to right-to-left, so only the right edge of the
        // text moves.
        text.right = parts.text.right - (m_style.controls ? 0 : rfZoomedMetric(m_instance, {2, 2}).width);
    }
    if (style.hasArrow) {
        const RFDropDownItem parts = rfLayOutDropDown(m_instance, place, style.isEditable, isRightToLeft);
        // A picture of the style comes before the style's controls, and the arrow drawn by the
        // engine itself is the last resort.
        if (m_style.arrow) {
            if (m_style.arrowBackground)
                m_device.fillRect(parts.button, *m_style.arrowBackground);
            rfDrawPartPicture(m_device, parts.button.grown(-2, -2), m_style.arrow);
        } else if (m_style.controls) {
            m_style.controls->DrawDropDownButton(m_device, parts.button, false, isHot);
        } else {
            rfDrawArrowButton(m_device, m_instance, parts.button, false);
        }
        text = parts.text;
    }
    // The text starts 2 units from the edge, before zoom, if there is an arrow and no typing is
    // allowed; otherwise 1.
    if (style.isDropDown)
        text.left += rfZoomedMetric(m_instance, {style.isEditable || !style.hasArrow ? 1 : 2, 1}).width;
    return text;
}

void RFPaintService::paintChoices(const RFColumnGob& column, const CVRect& place) {
    const int row = rowOf(column);
    const bool isRightToLeft = column.flags.has(RFObjectFlag::rightToLeft);
    const bool isRadio = column.edit.control().hasButtons;
    Lettering lettering{.rect = place};
    lettering.flags = {CVTextBit::singleLine, CVTextBit::verticalCenter};
    // A centered check box keeps alignment 0 even when it is right-to-left. For radio buttons the
    // alignment is not evaluated at all.
    lettering.alignment =
        isRightToLeft && (isRadio || rfInstanceEvalInteger(m_instance, row, column.alignment) != RFAlignment::center)
            ? rightOf(m_instance)
            : 0;
    const std::optional<CVColor> ground = paintGround(column, place, lettering);
    RFPartColors colors{textColor(column), ground ? *ground : rfReportBackground(m_instance).color};
    // A highlighted check box takes the selection color as its ground. A radio button keeps its
    // ground, and its mark changes only if it would vanish, as with a white mark on white.
    if (m_place.isHighlighted && !isRadio)
        colors.ground = selectionColor();
    else if (m_place.isHighlighted && colors.mark == colors.ground)
        colors.mark = selectionColor();

    const std::vector<RFChoice> choices = rfLayOutChoices(m_instance, column, row, place);
    // -1 matches no index, so no choice is drawn as hot. The index is found below from the address
    // of the choice, which is why the loop must go by reference.
    const int hot = isHot(column) && !isProtected(m_instance, column, row) ? marks()->hotChoice : -1;
    for (const RFChoice& choice : choices) {
        lettering.text = choice.label;
        lettering.rect = choice.labelRect;
        paintText(column, lettering);
        const Cut cut(*this, choice.box);
        std::optional<CVSavedState> saved;
        // Clipping is set up only for a box that crosses the left or right edge: with the place
        // ending at 200, a box that ends at 206 is clipped. The saved state ends with this round
        // of the loop, so the next label is not clipped by it.
        if (choice.box.left < place.left || choice.box.right > place.right) {
            saved.emplace(m_device);
            m_device.clip(place);
        }
        paintChoiceBox(choice, isRadio, colors, &choice - choices.data() == hot);
    }
    // The focus goes to the chosen item, or to the first one if none is chosen. An empty list has
    // no first one, hence the test.
    if (hasFocus(column) && !choices.empty()) {
        const auto chosen = std::ranges::find(choices, RFChoiceState::chosen, &RFChoice::state);
        paintChoiceFocus(column, chosen == choices.end() ? choices.front() : *chosen);
    }
}

void RFPaintService::paintChoiceBox(const RFChoice& choice, bool isRadio, RFPartColors colors, bool isHot) {
    const RFPartPictures& pictures = isRadio ? m_style.radioButtons : m_style.checkBoxes;
    const CVPicture& picture = choice.state == RFChoiceState::chosen ? pictures.chosen
                               : choice.state == RFChoiceState::open ? pictures.open
                                                                     : pictures.other;
    // Choices with the plain look are not left to the style's controls. Only the last two branches
    // use the colors; pictures and controls bring their own.
    const bool isFlat = m_style.controls && choice.look != RFChoiceLook::plain;
    if (picture)
        rfDrawPartPicture(m_device, choice.box, picture);
    else if (isFlat && isRadio)
        m_style.controls->DrawRadioButton(m_device, choice.box, choice.state, isHot);
    else if (isFlat)
        m_style.controls->DrawCheckBox(m_device, choice.box, choice.state, isHot);
    else if (isRadio)
        rfDrawRadioButton(m_device, m_instance, choice, colors);
    else
        rfDrawCheckBox(m_device, m_instance, choice, colors);
}
