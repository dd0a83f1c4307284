// Finds the element with the keyboard focus, and carries out actions of assistive tools. They can do no more than a
// user.
#include "rf/control/accessible/element_order.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/page_view_3d.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/control/tree_input.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/paint/items/choice_item.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/tree/tree_nodes.h"

namespace {

// The row number that elements of a band have while `row` is current.
int rowOfBand(const RFInstance& instance, const RFBand& band, int row) {
    // With three rows to a line and row 4 current, the line starts at row 3. A header then gets 3,
    // a trailer 3 + 3 - 1 = 5, the detail band 4, and other bands -1.
    const RFStrip strip(instance);
    const int line = strip.lineOf(row);
    if (band.kind == RFBandKind::groupTrailer)
        return line + strip.rowsInLine(line) - 1;
    return band.kind == RFBandKind::groupHeader ? line : band.kind == RFBandKind::detail ? row : -1;
}

// Makes an element current. With `clicks` the host first gets a click event, which it may refuse, for actions that
// users could only do with the mouse.
bool goTo(RFRowframeCtrl& control, const RFElement& element, bool clicks) {
    RFInstance& instance = control.instance();
    if (!rfElementTakesFocus(control, element))
        return false;
    // The host's code may run during the steps below and may delete the object or change the rows.
    // The watched pointer and the count of row changes reveal both, so isThere() has to be asked
    // before element.object is used again.
    const RFObjectInRow target{control.marks().watch(element.object), element.row};
    const uint32_t rowChanges = instance.columns->rowChanges;
    const auto isThere = [&] { return target.object && rowChanges == instance.columns->rowChanges; };
    // Taken before any event, since the click needs the middle of the element, and the pane is
    // still needed after the move.
    const RFElementPlace place = rfElementPlace(control, element);
    const CVPoint middle{place.rect.left + place.rect.width() / 2, place.rect.top + place.rect.height() / 2};
    if (clicks && !control.mouse().announceClick(target, middle))
        return false;
    if (!(control.style() & (RF_DROP_DOWN | RF_PASSIVE)))
        control.takeFocus();

    RFScrollService& scrolling = control.scrolling();
    // An element that is already current keeps its typed text as it is. For others the order of
    // the tests matters: accepting the text may fail or run events, then the element must still
    // exist, and only then may it be asked whether it takes the focus. Elements outside the rows
    // are reached with the current row.
    if (isThere() && !rfElementIsCurrent(control, element)) {
        // Accepting the typed text may change which items are protected.
        if (!scrolling.acceptText() || !isThere() || !rfElementTakesFocus(control, element) ||
            !scrolling.goToObject(*element.object, element.row >= 0 ? element.row : instance.columns->currentRow))
            return false;
        scrolling.enterPane(place.isSecondPane);
    }
    scrolling.Navigate(RFNavigation::stay);
    control.editor().follow();
    // Success is judged by where the focus has ended up, as events on the way may have led
    // elsewhere.
    return isThere() && rfElementIsCurrent(control, element);
}

// Presses without moving the focus. The cast holds because rfActOnElement comes here for the kind
// `button` alone. A button outside the rows, with row -1, acts for the current row.
void press(RFRowframeCtrl& control, const RFElement& element) {
    const RFInstance& instance = control.instance();
    if (rfElementPlace(control, element).isVisible &&
        (!instance.units.isPreview || instance.report->settings.print.previewHasButtons))
        control.PerformButtonAction(static_cast<const RFButtonGob&>(*element.object),
                                    element.row >= 0 ? element.row : instance.columns->currentRow);
}

// An open list belongs to the current element, so closing needs no move. Opening does, and is done
// just for an element in view, after the host has accepted the click.
void toggleList(RFRowframeCtrl& control, const RFElement& element) {
    RFInPlaceEditor& editor = control.editor();
    if (rfElementIsCurrent(control, element) && editor.isListOpen())
        editor.closeList();
    else if (rfElementPlace(control, element).isInView && goTo(control, element, true))
        editor.openList();
}

// The entry is looked up before the move, whose events could change the list. The move goes to the
// item that has the list, with a click event if that item is not current yet.
void pickEntry(RFRowframeCtrl& control, const RFElement& element) {
    const std::optional<RFCodeTableEntry> entry = rfElementEntry(control.instance(), element);
    if (entry && goTo(control, element.cell(), !rfElementIsCurrent(control, element)))
        control.editor().pickCode(entry->value);
}

} // namespace

// The choice and the entry are not compared, so all radio buttons of the current item count as
// current. A column must match the row exactly. Other objects serve their whole line: with rows 3
// to 5 in a line, a button of row 3 is current while row 4 is. A row below 0 fits any current row.
bool rfElementIsCurrent(RFRowframeCtrl& control, const RFElement& element) {
    const RFInstance& instance = control.instance();
    const int row = instance.columns->currentRow;
    if (element.column()) // of several rows side by side each has an object of its own
        return element.row == row && element.object->band->kind == RFBandKind::detail &&
               control.scrolling().currentObject() == element.object;
    return control.scrolling().currentObject() == element.object &&
           (element.row < 0 || RFStrip(instance).lineOf(element.row) == RFStrip(instance).lineOf(row));
}

// In an open list, the chosen entry counts as focused, so that readers announce it.
std::optional<RFElement> rfFocusedElement(RFRowframeCtrl& control) {
    RFInstance& instance = control.instance();
    const int row = instance.columns->currentRow;
    if (!instance.view.hasFocus || !instance.columns->primary.isRow(row))
        return std::nullopt;
    // This has to come before the current object is used, which may be null for a whole line.
    if (rfIsWholeLineCurrent(control))
        return rfFirstOfCurrentLine(control);
    const RFGob* current = control.scrolling().currentObject();
    std::vector<RFElement> elements = rfElementsOfBand(instance, current->band);
    for (RFElement& element : elements)
        element.row = rowOfBand(instance, *current->band, row);
    // The object on the report may be one whose labelOriginal is the current object. It counts if
    // the element order contains it; other elements must be the current object itself.
    const auto first = std::ranges::find_if(elements, [&](const RFElement& element) {
        return element.object->labelOriginal == current ? RFElementOrder(instance).contains(element)
                                                        : element.object == current;
    });
    if (first == elements.end())
        return std::nullopt;
    RFElement found = *first;
    if (const RFColumnGob* column = found.column(); found.choice >= 0) // the chosen one, else the first
        found.choice = std::max(0, column->codeTable(instance).findValue(rfChoiceItemText(instance, *column, row)));
    RFInPlaceEditor& editor = control.editor();
    // While the user types, the field keeps the focus although its list is open. A chosen code
    // that is not in the list gives entry -1, which is the field again.
    const bool isAmongEntries = editor.hasPicked() || (editor.isListOpen() && !instance.columns->typed);
    if (const auto chosen = isAmongEntries ? editor.chosenCode() : std::nullopt)
        found.entry = rfElementEntryWith(instance, found, *chosen);
    return found;
}

bool rfElementTakesFocus(RFRowframeCtrl& control, const RFElement& element) {
    RFInstance& instance = control.instance();
    if (instance.units.isPreview || instance.report->RowCount() == 0 ||
        !std::ranges::count(rfTabStops(*instance.report), element.object))
        return false;
    const RFRowPass pass(*instance.columns);
    const int row = rfElementRow(instance, element);
    // The row must not be hidden in a closed branch. This is asked of the detail band alone, as
    // headers remain when their rows are hidden.
    return rfObjectTakesFocus(instance, *element.object, row) &&
           (element.object->band->kind != RFBandKind::detail || rfTreeIsRowShown(instance, element.row));
}

bool rfElementMayBeChanged(RFRowframeCtrl& control, const RFElement& element) {
    const RFInstance& instance = control.instance();
    // In a 3D view nothing but choice items can be changed, and nothing at all in a read-only
    // report or in the rows of a drop-down.
    return element.column() && !instance.report->settings.isReadOnly && !instance.isDropDownChild &&
           (!rfShows3DView(instance) || rfIsChoiceItem(instance, *element.column(), element.row)) &&
           rfElementTakesFocus(control, element);
}

bool rfGoToElement(RFRowframeCtrl& control, const RFElement& element) {
    const std::optional<RFTreeNode> branch = rfElementBranch(control.instance(), element);
    // TreeSelectNode counts rows and levels from 1, nodes count from 0: row 0 at level 0 is passed
    // as 1 and 1.
    if (branch && rfFormHabits(control.instance()).branchesKeepKeys())
        return control.instance().report->TreeSelectNode(branch->row + 1, branch->level + 1, true) > 0;
    return goTo(control, element, false);
}

// The order decides what an element does. A button is pressed even where it is the first object of
// a group header, and a branch opens or closes before the test for changes, so this also works in
// read-only reports. A check box has choice -1, which becomes 0.
void rfActOnElement(RFRowframeCtrl& control, const RFElement& element) {
    using enum RFElementKind;
    const RFElementKind kind = rfElementKind(control.instance(), element);
    if (kind == button)
        return press(control, element);
    if (const std::optional<RFTreeNode> branch = rfElementBranch(control.instance(), element))
        return void(rfToggleTreeNode(*control.instance().report, *branch));
    if (!rfElementMayBeChanged(control, element))
        return;
    if (kind == list || kind == reportList)
        toggleList(control, element);
    else if (kind == entry)
        pickEntry(control, element);
    else if ((kind == checkBox || kind == radioButton) && goTo(control, element, false))
        control.choose(std::max(0, element.choice));
}

void rfTypeIntoElement(RFRowframeCtrl& control, const RFElement& element, CVSelection replaced,
                       std::u16string_view text) {
    // Tested before goTo, so that the host gets no click event for an item that cannot be changed.
    // After the move the editor may still have no item, hence the second test.
    if (!rfElementMayBeChanged(control, element))
        return;
    if (goTo(control, element, !rfElementIsCurrent(control, element)) && control.editor().hasItem())
        control.editor().replace(replaced, text);
}
