/*
 * Ties keys and commands to what the control does. The table `kActions` holds the keys of an
 * action, its function, and the command that a text field has for it. A key runs only the
 * function, while `rfAct` passes the command on to a text field when the function has not done the
 * work. The functions therefore return true when the action is dealt with, and false to leave it
 * to the field or to whoever gets the key next.
 */
#include "rf/control/actions.h"

#include "platform/desktop/clipboard.h"
#include "platform/rows_by.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/mouse/drag.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/control/rows/find_text.h"
#include "rf/control/tree_input.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/report/form_habits.h"

#include <algorithm>
#include <array>

namespace {

using Control = RFRowframeCtrl&;

bool copy(Control control) {
    return rfCopyCells(control).has_value();
}

bool cut(Control control) {
    // Without this habit `rfAct` goes on to the field, which cuts its own text.
    if (!rfFormHabits(control.instance()).markedCellsAreErased())
        return false;
    // There are three outcomes. No value means that the action was not dealt with. False means
    // that it was, but nothing may be erased, as it was not copied. Only true lets the erasing
    // begin.
    const std::optional<bool> isCopied = rfCopyCells(control);
    if (!isCopied.value_or(false))
        return isCopied.has_value();
    if (!control.marks().cells.empty())
        return rfEraseCells(control);
    // A password is not copied, so cutting it would lose it.
    return control.editor().field().look().isPassword || control.editor().erase();
}

bool erase(Control control) {
    return rfEraseCells(control) || control.eraseChoice();
}

bool paste(Control control) {
    return control.editor().pasteCells(cvClipboardText().value_or(u""));
}

// While a text is typed, the editor undoes it. Otherwise the last change of the rows is undone.
bool undo(Control control) {
    // A hosted editor comes before the control's own field, here as in `redo` and `rfAct`.
    const CVEditor* hosted = control.hosted().editor();
    const bool isTyping = hosted ? hosted->canUndo() : control.editor().field().isShown() && control.editor().canUndo();
    return !isTyping && control.takeBackChange();
}

// The keys differ from desktop to desktop.
bool redo(Control control) {
    CVEditor* const hosted = control.hosted().editor();
    CVEditor& field = hosted ? *hosted : control.editor().field();
    if (!rfFormHabits(control.instance()).changesAreTakenBack())
        return false;
    // The table has no field command for this action, so the field is run from here. It has its
    // turn before the changes of the rows.
    if (field.isShown() && field.canRedo())
        return field.run(CVEditCommand::redo), true;
    return control.makeChangeAgain();
}

bool enterText(Control control) {
    return control.hosted().enterText() || control.editor().enterText();
}

bool save(Control control) {
    return control.pressButtonFor(RFButtonAction::update);
}

// Without the habits of forms, these keys belong to the host.
template <bool (*Find)(Control)>
bool search(Control control) {
    // Once the habits allow it, the key counts as used, whatever the search finds.
    return rfFormHabits(control.instance()).keysFindTexts() && (Find(control), true);
}

bool toggleList(Control control) {
    return control.editor().toggleDropDown();
}

bool zoom(Control control, int percent) {
    return control.zoomBy(percent), true;
}

// Gives a function without an amount the signature that `Row::act` needs. As the function is a
// template argument, the result is a plain function pointer, which a constexpr table can hold.
template <bool (*Act)(Control)>
bool once(Control control, int) {
    return Act(control);
}

struct Shortcut {
    CVKey key = CVKey::none;
    CVHeldKeys held = {};

    // The held keys have to match exactly: Ctrl+Z is undo, but Ctrl+Shift+Z is redo.
    bool operator==(const Shortcut&) const = default;
};

constexpr CVHeldKeys kShift{.shift = true}, kControl{.control = true}, kAlt{.alt = true},
    kControlShift{.shift = true, .control = true}, kAltShift{.shift = true, .alt = true};
constexpr int kZoomStep = 10; // percent

struct Row {
    RFAction action;
    // Places that are not used keep `CVKey::none`.
    std::array<Shortcut, 2> keys;
    bool (*act)(Control, int amount); // null: only a field does it
    int amount = 0;
    // What `rfAct` runs in a text field when `act` is null or returns false.
    std::optional<CVEditCommand> ofField = {};
};

// An action may have several rows with different amounts, such as -1 for Alt+Left and 1 for
// Alt+Right. A key finds its own row, while a search by action finds the first. Each key with its
// held keys should stand here once, as `rowOf` also takes the first match.
constexpr Row kActions[] = {
    {RFAction::cut, {{{CVKey('X'), kControl}, {CVKey::erase, kShift}}}, once<cut>, 0, CVEditCommand::cut},
    {RFAction::copy, {{{CVKey('C'), kControl}, {CVKey::insert, kControl}}}, once<copy>, 0, CVEditCommand::copy},
    {RFAction::paste, {{{CVKey('V'), kControl}, {CVKey::insert, kShift}}}, once<paste>, 0, CVEditCommand::paste},
    {RFAction::clear, {}, nullptr, 0, CVEditCommand::clear},
    {RFAction::eraseCells, {{{CVKey::erase}}}, once<erase>},
    {RFAction::undo, {{{CVKey('Z'), kControl}}}, once<undo>, 0, CVEditCommand::undo},
    {RFAction::redo, {{{CVKey('Y'), kControl}, {CVKey('Z'), kControlShift}}}, once<redo>},
    {RFAction::enterText, {{{CVKey::f2}}}, once<enterText>},
    {RFAction::save, {{{CVKey('S'), kControl}}}, once<save>},
    {RFAction::find, {{{CVKey('F'), kControl}}}, once<search<rfAskForText>>},
    {RFAction::findNext, {{{CVKey::f3}}}, once<search<rfGoToTextAgain>>},
    {RFAction::toggleList, {{{CVKey::f4}}}, once<toggleList>},
    {RFAction::larger, {{{CVKey::add, kControl}, {CVKey::add, kControlShift}}}, zoom, kZoomStep},
    {RFAction::smaller, {{{CVKey::subtract, kControl}, {CVKey::subtract, kControlShift}}}, zoom, -kZoomStep},
    {RFAction::sizeColumn, {{{CVKey::left, kAlt}}}, rfSizeCurrentColumn, -1},
    {RFAction::sizeColumn, {{{CVKey::right, kAlt}}}, rfSizeCurrentColumn, 1},
    {RFAction::moveColumn, {{{CVKey::left, kAltShift}}}, rfMoveCurrentColumn, -1},
    {RFAction::moveColumn, {{{CVKey::right, kAltShift}}}, rfMoveCurrentColumn, 1},
};
constexpr bool hasRow(RFAction action) {
    return std::ranges::find(kActions, action, &Row::action) != std::end(kActions);
}
// A new action without a row does not compile. `rfAct` relies on this, as it uses the result of
// its search without a check.
static_assert([] {
    for (size_t action = 0; action < cvValueCount<RFAction>(); ++action)
        if (!hasRow(RFAction(action)))
            return false;
    return true;
}());

const Row* rowOf(Shortcut pressed) {
    const auto found = std::ranges::find_if(
        kActions, [&](const Row& row) { return std::ranges::find(row.keys, pressed) != row.keys.end(); });
    // Without the test for `none`, a stroke with no key and nothing held would match the unused
    // places of the table, those of `clear` first.
    return pressed.key == CVKey::none || found == std::end(kActions) ? nullptr : found;
}

bool needsItem(RFAction action) {
    constexpr RFAction kOfItems[] = {RFAction::cut, RFAction::copy, RFAction::paste, RFAction::eraseCells,
                                     RFAction::enterText};
    return std::ranges::find(kOfItems, action) != std::end(kOfItems);
}

// When an action on items has done nothing, `rfRefuseAtBranch` is asked. If it returns true, the
// action counts as done, and `rfAct` does not pass it on to a field.
bool act(Control control, const Row& row) {
    return row.act && (row.act(control, row.amount) || (needsItem(row.action) && rfRefuseAtBranch(control)));
}

} // namespace

std::optional<RFAction> rfActionOfKey(CVKey key, CVHeldKeys held) {
    const Row* row = rowOf({key, held});
    return row ? std::optional(row->action) : std::nullopt;
}

bool rfActByKey(RFRowframeCtrl& control, CVKey key, CVHeldKeys held) {
    const Row* row = rowOf({key, held});
    return row && act(control, *row);
}

bool rfActByKeyOfEditor(RFRowframeCtrl& control, const CVKeyStroke& stroke) {
    // Stays true if the action throws, as the assignment is skipped then. The key counts as used,
    // and the editor does not act on it after an action that broke off.
    bool isDone = true;
    rfWithoutExceptions([&] { isDone = rfActByKey(control, stroke.key, stroke.held); });
    return isDone;
}

void rfAct(RFRowframeCtrl& control, RFAction action) {
    const Row& row = *std::ranges::find(kActions, action, &Row::action);
    if (act(control, row) || !row.ofField)
        return;
    // Only one editor gets the command: the hosted one if there is one, otherwise the control's
    // own, provided that it has an item.
    if (CVEditor* hosted = control.hosted().editor())
        return hosted->run(*row.ofField);
    if (control.editor().hasItem())
        control.editor().run(*row.ofField);
}
