// Items of columns, each in the way its edit style shows it while nobody edits it.
#include "platform/draw/text.h"
#include "rf/engine/common/colors.h"
#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/column.h"
#include "rf/engine/render/evaluation_row.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/paint/parts.h"
#include "rf/engine/render/paint/service.h"
#include "runtime/settings.h"

#include <utility>

namespace {

// What the settings of an edit style mean for an item that is only shown.
struct ItemStyle {
    bool hasArrow = false, isEditable = false; // of a drop-down
    bool hasSpin = false, hasCalendar = false;
    bool scrollsAcross = false; // lines are not wrapped
    bool useEllipsis = false;
};

// The settings of an edit style are tried one type after another, and what a style does not
// mention stays off. Lines of an edit mask therefore wrap, and a drop-down has an arrow only with
// its useAsBorder option.
ItemStyle styleOf(const RFColumnGob& column) {
    using Edit = RFEditOption;
    using List = RFDropDownListOption;
    using DropDown = RFDropDownOption;
    using Mask = RFEditMaskOption;
    if (const auto* edit = column.editAs<RFEditSettings>())
        return {.scrollsAcross = edit->options.has(Edit::autoHScroll),
                .useEllipsis = edit->options.has(Edit::useEllipsis)};
    if (const auto* list = column.editAs<RFDropDownListSettings>())
        return {.hasArrow = list->options.has(List::useAsBorder),
                .isEditable = list->options.has(List::allowEdit),
                .scrollsAcross = list->options.has(List::autoHScroll)};
    if (const auto* dropDown = column.editAs<RFDropDownSettings>())
        return {.hasArrow = dropDown->options.has(DropDown::useAsBorder),
                .isEditable = dropDown->options.has(DropDown::allowEdit),
                .scrollsAcross = dropDown->options.has(DropDown::autoHScroll)};
    if (const auto* mask = column.editAs<RFEditMaskSettings>())
        return {.hasSpin = mask->options.has(Mask::spin),
                .hasCalendar = mask->options.has(Mask::calendar),
                .useEllipsis = mask->options.has(Mask::useEllipsis)};
    if (const auto* ink = column.editAs<RFInkEditSettings>())
        return {.scrollsAcross = ink->options.has(RFInkEditOption::autoHScroll)};
    return {};
}

// Right-to-left columns stand at the right unless the user's settings say otherwise.
bool alignsRightToLeft() {
    // Read once, at the first call, and kept while the program runs, so a later change of the
    // setting has no effect.
    static const bool isOn = ShrProfileGetInt(u"Row Frame", u"RTL_NoAlignment") == 0;
    return isOn;
}

} // namespace

// Paints one item of the current line of rows. The result is 1 whether or not something was
// painted.
int RFPaintService::VisitColumn(RFColumnGob& column) {
    const int row = m_place.row + column.rowInDetail;
    // With several rows in a line, the column belongs to the row at its own offset. The last line
    // may have fewer rows than places, and those places stay empty.
    if (column.rowInDetail >= m_place.rowsInLine || !m_instance.columns->primary.isRow(row))
        return 1;
    const ItemStyle style = styleOf(column);
    const bool isChoice = rfIsChoiceItem(column);
    // Check boxes and radio buttons get no border. An arrow that is always shown brings a box,
    // whatever border the column itself has.
    const int border = isChoice ? 0 : style.hasArrow ? int(RFBorderStyle::box) : column.GetBorderStyle(m_instance);
    const bool isTurned = column.GetFont(m_instance).spec().escapement != 0;
    const std::optional<CVRect> place = findPlace(column, border, isTurned);
    if (!place)
        return 1;

    // This object and the cut below are named so that they live until the method returns. As
    // temporaries they would end before anything is painted.
    const RFEvaluationRow evaluation(m_instance, row);
    const Cut cut(*this, InflateByBorder(m_instance, *place, border), isTurned);
    // Of rows side by side each is marked by its own items.
    const bool isMarked = m_place.rowsInLine > 1 && !isOnPaper() && m_instance.columns->primary.layout(row).isSelected;
    // A highlight of the whole line is kept, and a marked row adds its own. The old value must be
    // put back before returning, or the next items would be painted as highlighted too.
    const bool wasHighlighted = std::exchange(m_place.isHighlighted, m_place.isHighlighted || isMarked);
    if (isMarked)
        m_device.fillRect(*place, GetSysColor(CVSystemColor::highlight));
    DrawBorder(m_device, m_instance, *place, {.border = border});

    if (isChoice)
        paintChoices(column, *place);
    else
        paintItem(column, *place);
    m_place.isHighlighted = wasHighlighted;
    return 1;
}

// Sets up alignment and flags, paints the ground, then buttons, and last the picture or text.
void RFPaintService::paintItem(const RFColumnGob& column, const CVRect& place) {
    const ItemStyle style = styleOf(column);
    const bool isRightToLeft = column.flags.has(RFObjectFlag::rightToLeft);
    Lettering lettering{.rect = place, .isRightToLeft = isRightToLeft};
    lettering.alignment = rfInstanceEvalInteger(m_instance, column.alignment);
    // The user's setting lets a right-to-left column keep its own alignment; otherwise 1 replaces
    // it.
    if (isRightToLeft && alignsRightToLeft())
        lettering.alignment = 1;
    const CVFont& font = column.GetFont(m_instance);
    // Right-to-left items ignore the option to scroll across. Without a prefix character, an
    // ampersand in the data is shown as it is.
    lettering.flags = lineFlags(font, place, !style.scrollsAcross || isRightToLeft) | CVTextBit::noPrefix;
    if (style.useEllipsis)
        lettering.flags.set(CVTextBit::endEllipsis);
    if (column.options.has(RFDataOption::useInternalLeading))
        lettering.flags.set(CVTextBit::externalLeading);
    // Must come before the buttons and the text, which stand on the ground.
    paintGround(column, place, lettering);

    // On paper the spin option alone takes no space from the text, while an arrow or a calendar
    // button still does.
    if (style.hasArrow || style.hasCalendar || (style.hasSpin && !isOnPaper())) {
        const RFDropDownItem parts = rfLayOutDropDown(m_instance, place, style.isEditable, isRightToLeft);
        if (style.hasSpin)
            rfDrawSpinButtons(m_device, m_instance, parts.button);
        else
            rfDrawDropDownButton(m_device, m_instance, parts.button);
        lettering.rect = parts.text;
        (isRightToLeft ? lettering.rect.right : lettering.rect.left) += isRightToLeft ? -1 : 1;
    }

    // Has to run before the format colour is taken from m_text below.
    const std::u16string_view text = column.GetText(m_instance, m_place.row, m_text);
    // A picture gets the whole place, not the part that buttons leave for text.
    if (column.options.has(RFDataOption::isPicture)) {
        paintPicture(text, place, {});
        return;
    }
    const bool hasTabs = text.find(u'\t') != text.npos;
    std::u16string untabbed;
    // Each tab becomes four spaces, so a tab between two letters gives six characters. Without
    // tabs or without the setting nothing is copied.
    if (hasTabs && m_instance.rowframe->settings.replacesTabWithSpace)
        for (char16_t c : text)
            untabbed.append(c == u'\t' ? 4 : 1, c == u'\t' ? u' ' : c);
    // The lettering refers to the characters without owning them, so `untabbed` has to live until
    // paintText is done.
    lettering.text = untabbed.empty() ? text : untabbed;
    lettering.formatColor = m_text.formatColor;
    paintText(column, lettering);
}

// Paints the ground once and then a label and a box for each choice that the layout returns.
void RFPaintService::paintChoices(const RFColumnGob& column, const CVRect& place) {
    const bool isRightToLeft = column.flags.has(RFObjectFlag::rightToLeft);
    Lettering lettering{.rect = place, .isRightToLeft = isRightToLeft};
    lettering.flags = {CVTextBit::singleLine, CVTextBit::verticalCenter, CVTextBit::noPrefix};
    // The column's alignment counts only from right to left, where 2 keeps the labels at 0 and
    // other values give 1.
    lettering.alignment = isRightToLeft && rfInstanceEvalInteger(m_instance, column.alignment) != 2 ? 1 : 0;
    const std::optional<CVColor> ground = paintGround(column, place, lettering);
    // The boxes are drawn against what lies behind them: the highlight, else the ground just
    // painted, else the background of the report if the item has no ground of its own.
    const RFPartColors colors{textColor(column), m_place.isHighlighted
                                                     ? GetSysColor(CVSystemColor::highlight)
                                                     : ground.value_or(rfReportBackground(m_instance).color)};

    // Only whether the settings exist matters; it decides the shape of all boxes of the item.
    const bool isRadio = column.editAs<RFRadioButtonsSettings>();
    for (const RFChoice& choice : rfLayOutChoices(m_instance, column, m_place.row + column.rowInDetail, place)) {
        lettering.text = choice.label;
        lettering.rect = choice.labelRect;
        paintText(column, lettering);
        // Made after the label and gone at the end of each round, so it applies to the drawing of
        // this one box.
        const Cut cut(*this, choice.box);
        if (isRadio)
            rfDrawRadioButton(m_device, m_instance, choice.box, choice.state == RFChoiceState::chosen, choice.isPlain,
                              colors);
        else
            rfDrawCheckBox(m_device, m_instance, choice.box, choice.state, choice.isPlain, colors);
    }
}
