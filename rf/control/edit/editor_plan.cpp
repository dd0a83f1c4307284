/*
 * Works out how the current item is edited, without touching the field itself. The editor first
 * asks rfEditableObject() whether there is an object to edit, then has rfEditorPlan() fill one
 * plan for it. That plan passes through small steps which read and overwrite what earlier ones
 * left: general look, limit and colours come first, then the form of the edit style, then mask,
 * calendar and rich text, and last the answers that depend on the final kind of field. The order
 * of these steps is therefore part of the result.
 */
#include "rf/control/edit/editor_plan.h"

#include "rf/control/page_view_3d.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/alignment.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/paint/items/choice_item.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/render/theme/lookup.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/tree/tree_nodes.h"
#include "rf/hosted/controls/open_control.h"
#include "runtime/text/text.h"

namespace {

using enum RFEditOption;
using Options = RFFlags<RFEditOption>;

// The same conversion as upper() and lower() in expressions.
auto caseOf(Options options) -> decltype(CVEditorLook::letterCase) {
    // When both options are set, upper case wins.
    if (options.has(upperCase))
        return ShrUpperLocale;
    if (options.has(lowerCase))
        return ShrLowerLocale;
    return nullptr;
}

void planField(RFEditorPlan& plan, Options options) {
    plan.selectsAll = options.has(autoSelect);
    plan.look.letterCase = caseOf(options);
    plan.look.isReadOnly = options.has(displayOnly);
    plan.look.hasHorizontalBar = options.has(hScrollBar);
    plan.look.hasVerticalBar = options.has(vScrollBar);
    plan.look.wraps = !options.hasAny({autoHScroll, hScrollBar});
    plan.look.isPassword = options.has(password);
    // A password is kept to one line. This must come before the kind is chosen below, which
    // depends on takesEnter.
    if (plan.look.isPassword) {
        plan.takesEnter = false;
        plan.look.alignment = RFAlignment::left;
    }
    plan.look.kind = plan.takesEnter ? CVEditorLook::Kind::lines : CVEditorLook::Kind::line;
}

void planList(RFEditorPlan& plan, Options options) {
    const bool isTyped = options.has(allowEdit);
    plan.look.kind = isTyped ? CVEditorLook::Kind::line : CVEditorLook::Kind::choice;
    plan.look.letterCase = caseOf(options);
    plan.look.alignment = plan.startsAtRight ? RFAlignment::right : RFAlignment::left;
    if (!isTyped)
        plan.look.limit = 0;
    plan.selectsAll = isTyped;
    plan.takesEnter = false;
    plan.hasButton = !options.has(showList);
    plan.isButtonAtLeft = plan.startsAtRight;
    plan.list = {.filters = isTyped && options.has(suggest),
                 .completes = isTyped && options.has(append),
                 .isAlwaysOpen = options.has(showList),
                 .isSorted = options.has(sorted),
                 .hasVerticalBar = options.has(vScrollBar),
                 .hasHorizontalBar = options.hasAny({hSplitScroll, hScrollBar}),
                 .splits = options.has(hSplitScroll)};
}

void planReportList(RFEditorPlan& plan, const RFColumnEdit& edit) {
    // planList() assigns a new list, so it has to run before the fields of a report list are set.
    planList(plan, edit.options);
    plan.list->isReport = true;
    plan.list->percentWidth = edit.as<RFDropDownSettings>()->percentWidth;
    plan.list->lines = edit.as<RFDropDownSettings>()->lines;
}

void planMaskedField(RFEditorPlan& plan, Options options) {
    plan.look.limit = 0; // the column's number is the step of spinning
    plan.look.isReadOnly = options.has(displayOnly);
    plan.takesEnter = false;
    plan.hasButton = options.hasAny({spin, calendar});
    // A calendar button moves to the left in an item that starts at the right. Spin arrows do not,
    // and they decide when both options are set.
    plan.isButtonAtLeft = plan.startsAtRight && !options.has(spin);
}

void planForm(RFEditorPlan& plan, const RFColumnEdit& edit) {
    switch (edit.control().form) {
    case RFEditForm::field:
    case RFEditForm::richText:
        return planField(plan, edit.options);
    case RFEditForm::mask:
        return planMaskedField(plan, edit.options);
    case RFEditForm::list:
        return planList(plan, edit.options);
    case RFEditForm::reportList:
        return planReportList(plan, edit);
    case RFEditForm::checkBox:
    case RFEditForm::radioButtons:
        return;
    }
}

// A mask that fits no values of the column leaves a plain editor.
void planMask(RFEditorPlan& plan, RFInstance& instance, const RFColumnGob& column, int row,
              const RFEditMaskSettings& edit) {
    const RFValueType type = instance.columns->columns[size_t(column.column)].type;
    const bool spins = column.edit.has(spin);
    // The read-only state comes from planning the form, which therefore runs first.
    RFMaskPlan mask{{std::u16string(rfInstanceEvalStringProperty(instance, row, edit.mask)), type, plan.look.isReadOnly,
                     edit.spinIncrement, edit.spinRange},
                    column.edit.has(autoSkip),
                    spins};
    if (column.edit.has(codeTable))
        for (const RFCodeTableEntry& entry : column.codeTable(instance).entries)
            mask.settings.choices.push_back({entry.display, entry.value});
    // Built here just to see whether the mask fits; the editor builds its own in load(). On
    // failure plan.mask stays empty and the kind of field chosen by the form remains.
    if (!ShrEditMask::create(mask.settings, instance.formats.region()))
        return;
    plan.mask = std::move(mask);
    plan.look.kind = CVEditorLook::Kind::guided;
}

bool hasCalendar(RFInstance& instance, const RFColumnGob& column, const RFEditorPlan& plan) {
    const RFValueType type = instance.columns->columns[size_t(column.column)].type;
    if (!rfIsDateTime(type) || type == RFValueType::time || plan.look.isReadOnly || instance.isQueryMode)
        return false;
    // A mask that spins gets no calendar, even if the option for it is set. Without a mask, a list
    // rules the calendar out, and otherwise the form habits decide.
    return plan.mask ? !plan.mask->spins && column.edit.has(calendar)
                     : !plan.list && rfFormHabits(instance).datesHaveCalendars();
}

void planColors(CVEditorLook& look, RFInstance& instance, const RFColumnGob& column, int row) {
    const CVBackground own = rfReadBackground(instance, row, column.background);
    // Behind a see-through item the band of the row is visible, so the field is painted in that
    // colour, and a theme's ground must not replace it below.
    const bool isSeeThrough =
        own.hasNoColor || rfInstanceEvalInteger(instance, row, column.background.mode) == kSeeThrough;
    look.text = rfResolveColor(uint32_t(rfInstanceEvalInteger(instance, row, column.color, kWindowTextColor)));
    look.ground = isSeeThrough ? rfDetailBandColor(instance, row) : own.color;
    const std::optional<RFObjectStyle> themed = rfThemeGetReportStyle(instance).column;
    if (themed)
        look.text = rfThemeColorFor(column.color, themed->text).value_or(look.text);
    if (themed && !isSeeThrough)
        look.ground = rfThemeColorFor(column.background.color, themed->background).value_or(look.ground);
}

bool hasRoomForLines(RFInstance& instance, const RFColumnGob& column, int row) {
    // More than two lines must fit: with lines of 16, a height of 32 is not enough and 33 is.
    return 2 * column.lineHeight(instance, row) < column.GetHeight(instance, row);
}

bool holdsSeveralLines(RFInstance& instance, const RFColumnGob& column, int row) {
    // Values of other types do not count, however high the item is.
    return instance.columns->columns[size_t(column.column)].type == RFValueType::string &&
           (column.flags.has(RFObjectFlag::heightAutosize) || hasRoomForLines(instance, column, row));
}

// Whether the item is a text of several lines outside of a grid, such as a remark. A click puts the cursor into it, and
// does not select everything.
bool isNote(RFInstance& instance, const RFColumnGob& column, const RFEditorPlan& plan, int row) {
    if (!plan.takesEnter || rfIsGrid(instance.presentation) || !rfFormHabits(instance).clicksEnterNotes())
        return false;
    const std::optional<CVRect> shown = rfInstanceGetColumnRect(instance, row, column);
    // Here exactly two lines are enough, so 32 passes with lines of 16, unlike in
    // hasRoomForLines(). The height on screen counts, and the column's own height stands in when
    // the item has no rectangle.
    return 2 * column.lineHeight(instance, row) <= (shown ? shown->height() : column.GetHeight(instance, row));
}

void planRichText(RFEditorPlan& plan, RFInstance& instance) {
    // Overrides what the form has planned, so it runs after it. Enter makes a new line here
    // whatever the height of the item.
    plan.look.kind = CVEditorLook::Kind::rich;
    plan.look.pixelsPerInch = rfRichLook(instance).pixelsPerInch;
    plan.look.limit = 0; // the column's limit counts the RTF, not the visible letters
    plan.look.alignment = RFAlignment::left;
    plan.takesEnter = true;
}

// In the letter's own font.
void planInputField(RFEditorPlan& plan, RFInstance& instance, const RFColumnGob& column, const RFFieldPlace& place) {
    const RFRichTextSettings& settings = instance.report->settings.richText;
    plan.look.font = place.font;
    plan.look.text = kBlack;
    plan.look.ground = rfResolveColor(uint32_t(settings.inputFieldBackColor));
    plan.look.hasMenu = settings.hasPopMenu;
    plan.takesEnter = column.options.has(RFDataOption::multiline);
}

} // namespace

const RFColumnGob* rfEditableObject(RFInstance& instance) {
    const RFColumnGob* column = rfCurrentObject(*instance.report);
    if (!column || instance.report->settings.isReadOnly || instance.isDropDownChild || instance.units.isOnPaper())
        return nullptr;
    if (rfShows3DView(instance) && !rfIsChoiceItem(instance, *column, instance.columns->currentRow))
        return nullptr; // no editor can lie on such a page
    if (RFOpenControl::of(instance) || (rfIsInputField(*column) && instance.report->settings.richText.isDisplayOnly))
        return nullptr;
    const RFRowPass pass(*instance.columns);
    const int row = instance.columns->currentRow;
    if (!rfTreeIsRowShown(instance, row))
        return nullptr;
    return rfIsTabStop(*column) && rfObjectTakesFocus(instance, *column, row) ? column : nullptr;
}

std::optional<RFEditorPlan> rfEditorPlan(RFInstance& instance, const RFColumnGob& column) {
    const int row = instance.columns->currentRow;
    if (rfIsChoiceItem(instance, column, row))
        return std::nullopt;
    RFEditorPlan plan;
    plan.look.font = column.fontAt(instance, row);
    plan.look.isRightToLeft = column.flags.has(RFObjectFlag::rightToLeft);
    plan.look.menuPressesKeys = rfFormHabits(instance).cellsArePasted();
    plan.startsAtRight = rfStartsAtRight(instance, column);
    const int alignment = rfInstanceEvalInteger(instance, row, column.alignment);
    // In a mirrored report the two sides trade places: 1 - 0 gives 1 and 1 - 1 gives 0. Values
    // from 2 up stay as they are.
    const bool changesSides = rfIsMirrored(instance) && alignment < 2;
    plan.look.alignment = plan.look.isRightToLeft ? RFAlignment::right : changesSides ? 1 - alignment : alignment;
    // The letters of the text settle its reading direction; an empty text keeps the column's flag.
    // The alignment was taken from the flag before, so it does not change with the letters.
    if (const std::u16string text = rfInstanceGetEditText(instance, row, column); !text.empty())
        plan.look.isRightToLeft = rfReadsFromRight(text);
    // A limit of 10 on a text of 14 letters becomes 14. A column without a limit leaves the look's
    // own default.
    if (column.limit > 0 && !rfFormHabits(instance).textsAreNotCut()) // a text that is longer already can be corrected
        plan.look.limit = std::max(int(column.limit), int(rfInstanceGetEditText(instance, row, column).size()));
    // Set before planField() reads it to choose between one line and several; an input field and
    // query mode may still change it below.
    plan.takesEnter = holdsSeveralLines(instance, column, row);
    planColors(plan.look, instance, column, row);
    if (const auto place = rfIsInputField(column) ? rfInputFieldPlace(instance, column, row) : std::nullopt)
        planInputField(plan, instance, column, *place);
    if (instance.isQueryMode) { // a criterion is one line, and longer than a value
        plan.look.limit = 0;
        plan.takesEnter = false;
    }
    // The first match wins: the special rows and plain fields of a query come before a list that
    // the column implies, and that list before the edit style.
    if (rfIsQuerySortRow(instance, row))
        planList(plan, {});
    else if (rfInstanceUsesQueryPlainEdit(instance, column, row))
        planField(plan, autoSelect);
    else if (rfHasImpliedList(instance, column))
        planList(plan, allowEdit);
    else
        planForm(plan, column.edit);
    if (const auto* mask = column.editAs<RFEditMaskSettings>(); mask && !instance.isQueryMode)
        planMask(plan, instance, column, row, *mask);
    // Needs the final mask and list, so it follows both.
    plan.hasCalendar = hasCalendar(instance, column, plan);
    if (rfShowsRichText(instance, column) && instance.states.of<RFHostSettings>().hasRichTextEditors)
        planRichText(plan, instance);
    // An item with room for more than two lines does not grow this way, and neither does one with
    // a vertical scroll option, whose text scrolls instead.
    plan.growsToLines = plan.look.kind == CVEditorLook::Kind::lines && column.flags.has(RFObjectFlag::heightAutosize) &&
                        !hasRoomForLines(instance, column, row) &&
                        !column.edit.options.hasAny({autoVScroll, vScrollBar});
    plan.isNote = isNote(instance, column, plan, row);
    plan.look.keepsWheel = plan.isNote && !column.flags.has(RFObjectFlag::heightAutosize);
    // This only adds to the choice of the form: a selection that the edit style asks for stays,
    // also in a note.
    plan.selectsAll |=
        rfFormHabits(instance).arrivalSelectsText() && !plan.isNote && plan.look.kind != CVEditorLook::Kind::choice;
    return plan;
}
