// Which keys belong to the text of an editor, which to its list, and which to the report.
#include "platform/dialogs/user.h"
#include "rf/control/actions.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/mouse/tooltip.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/report/form_habits.h"

namespace {

bool leavesText(const CVKeyStroke& stroke, bool isInsideText) {
    switch (stroke.key) {
    case CVKey::tab:
    case CVKey::escape:
        return true;
    case CVKey::pageUp:
    case CVKey::pageDown:
        return !isInsideText;
    case CVKey::home:
    case CVKey::end:
        return stroke.held.control && !isInsideText;
    default:
        return false;
    }
}

bool isTyping(const CVKeyStroke& stroke) {
    return !stroke.text.empty() || rfActionOfKey(stroke.key, stroke.held) == RFAction::paste;
}

} // namespace

bool RFInPlaceEditor::forward(const CVKeyStroke& stroke) {
    const Item item = m_item;
    finishComposing();
    if (!staysAt(item))
        return true;
    return m_control.OnKeyDown(stroke.key, stroke.held) != RFKeyResult::unused || stroke.key != CVKey::escape;
}

bool RFInPlaceEditor::takeKey(const CVKeyStroke& stroke) {
    const Item item = m_item;
    m_typing = Typing::none;
    if (stroke.text.empty()) // the word ends that was looked for in a list
        m_search.clear();
    if (!staysAt(item))
        return true;
    if (stroke.held.alt && !stroke.text.empty())
        return m_control.OnSysChar(stroke.text.front(), stroke.key) != RFKeyResult::unused;
    if (leavesText(stroke, m_control.isInsideText()))
        return forward(stroke);
    if (stroke.key == CVKey::enter)
        return isBehindLastItem(stroke) || pressEnter(stroke.held);
    if (stroke.key == CVKey::up || stroke.key == CVKey::down)
        return pressUpOrDown(stroke);
    if (stroke.key != CVKey::none && (m_control.isKeyTakenByHost(stroke.key, stroke.held) || !staysAt(item)))
        return true;
    return isBehindLastItem(stroke) || rfActByKey(m_control, stroke.key, stroke.held) || pressInText(stroke);
}

// What was meant for the next item must not end up in this one, nor what follows it in a further one.
bool RFInPlaceEditor::isBehindLastItem(const CVKeyStroke& stroke) {
    const bool isRefused = m_use == Use::done && (isTyping(stroke) || (m_hint && stroke.key == CVKey::enter));
    if (!isRefused)
        return false;
    cvBeep();
    if (!m_hint)
        explain(u"That was left out. F2 adds to this text, Esc selects it.");
    return true;
}

// Beside the item, until the next key.
void RFInPlaceEditor::explain(std::u16string text) {
    if (rfFormHabits(m_instance).refusalsExplain() && m_control.window())
        m_hint = std::make_unique<RFTooltipWindow>(
            *m_control.window(), RFTooltipLook{.text = std::move(text), .duration = std::chrono::seconds(9)},
            CVPoint{m_rect.left, m_rect.top});
}

void RFInPlaceEditor::findNoNextItem() {
    follow();
    const bool isTyped = m_use != Use::arrived && m_plan.look.kind != CVEditorLook::Kind::choice;
    if (!isTyped || !rfFormHabits(m_instance).arrivalSelectsText())
        return;
    refuseLetters();
}

void RFInPlaceEditor::refuseLetters() {
    const size_t end = m_field.plainText().size();
    m_field.select({end, end});
    m_use = Use::done;
    m_hint.reset();
}

void RFInPlaceEditor::beginAnew() {
    m_use = Use::arrived;
    m_field.select({0, m_field.text().size()});
}

// False when the field is to get it.
bool RFInPlaceEditor::pressInText(const CVKeyStroke& stroke) {
    if (stroke.key == CVKey::decimal)
        return type(std::u16string(1, m_instance.formats.region().decimalPoint)), true;
    if (isDoneWithTyping(stroke))
        return m_control.steer(CVKey::tab, {}), true;
    noteUse(stroke);
    if (m_mask)
        return pressInMask(stroke);
    const bool isErasing = stroke.key == CVKey::back || stroke.key == CVKey::erase;
    if (m_plan.look.kind == CVEditorLook::Kind::choice && !stroke.text.empty())
        return type(stroke.text), true;
    if (m_plan.look.kind == CVEditorLook::Kind::choice && isErasing && mayBeEmptied())
        return pick(-1), true;
    if (goToEndOfWhole(stroke))
        return true;
    if (!stroke.text.empty())
        m_typing = stroke.text == u"." ? Typing::erasing : Typing::adding; // a full stop completes nothing
    else if (isErasing)
        m_typing = Typing::erasing;
    return false;
}

// A criterion may always go.
bool RFInPlaceEditor::mayBeEmptied() const {
    const std::u16string& values = m_instance.columns->columns[size_t(column().column)].values;
    return m_instance.isQueryMode || (rfFormHabits(m_instance).choicesAreErased() && !rfRefusesNull(column(), values));
}

// Whether what follows is meant for the old text or has taken its place.
void RFInPlaceEditor::noteUse(const CVKeyStroke& stroke) {
    m_hint.reset();
    constexpr CVKey kCaretKeys[] = {CVKey::left, CVKey::right, CVKey::home, CVKey::end};
    if (isTyping(stroke) && isUsedAsWhole())
        m_use = Use::typedAnew;
    else if (m_use == Use::done ||
             (std::ranges::find(kCaretKeys, stroke.key) != std::end(kCaretKeys) && !m_field.plainText().empty()))
        m_use = Use::corrected;
}

// Of a text that is selected as a whole Home and End mean the ends, not those of one of its lines.
bool RFInPlaceEditor::goToEndOfWhole(const CVKeyStroke& stroke) {
    const bool goesToEnd = stroke.key == CVKey::end;
    if ((!goesToEnd && stroke.key != CVKey::home) || stroke.held.shift || m_field.lineCount() < 2 || !isAllSelected() ||
        !rfFormHabits(m_instance).arrivalSelectsText())
        return false;
    const size_t end = goesToEnd ? m_field.plainText().size() : 0;
    m_field.select({end, end});
    return true;
}

bool RFInPlaceEditor::pressEnter(CVHeldKeys held) {
    const Item item = m_item;
    if (!beginsLine(held)) {
        const bool mayWriteOn = mayAddToText();
        const bool isTaken = forward({CVKey::enter, held});
        if (mayWriteOn && !staysAt(item) && m_item.object.get() == item.object.get())
            refuseLetters();
        return isTaken;
    }
    if (m_instance.rowframe->FireEvent(RFEventCode::enterPressed) != 0 ||
        m_control.isKeyTakenByHost(CVKey::enter, held) || !staysAt(item))
        return true;
    if (isUsedAsWhole()) // the line comes behind the text, not in its place
        enterText();
    return false;
}

// Who has not gone into a text goes on with Enter. Alt and Ctrl always begin a line.
bool RFInPlaceEditor::beginsLine(CVHeldKeys held) const {
    if (!m_plan.takesEnter || m_plan.look.isReadOnly)
        return false;
    const RFFormHabits& habits = rfFormHabits(m_instance);
    if (!habits.enterLeavesWholeText() || held.alt || held.control)
        return true;
    return !(habits.enterLeavesTypedText() ? isUsedAsWhole() : isSelectedAsWhole()) && isOfSeveralLines();
}

// Names and remarks may stand in a field that grows. Who has gone behind a text and corrected nothing is there to write
// on. Else the column tells: names are corrected without a second line, and remarks have some.
bool RFInPlaceEditor::isOfSeveralLines() const {
    constexpr std::u16string_view kBreaks = u"\r\n";
    const std::u16string text = m_field.plainText();
    const bool writesOn = !m_instance.columns->typed && m_field.selection() == CVSelection{text.size(), text.size()};
    if (!m_plan.growsToLines || writesOn || text.find_first_of(kBreaks) != std::u16string::npos)
        return true;
    const RFDataBuffer& rows = m_instance.columns->primary;
    return std::ranges::any_of(std::views::iota(0, rows.rowCount()), [&](int row) {
        const RFValueView item = rows.item(row, column().column);
        if (item.isNull())
            return false;
        const size_t end = item.text.find_last_not_of(kBreaks) + 1; // an empty line is none
        return item.text.substr(0, end).find_first_of(kBreaks) != std::u16string_view::npos;
    });
}

// What comes next may be a further line of it, and must not take the place of the same text in the next row. Empty
// items are filled one after the other.
bool RFInPlaceEditor::mayAddToText() const {
    if (!m_plan.growsToLines || isUsedAsWhole())
        return false;
    const std::u16string before = rfInstanceGetEditText(m_instance, m_instance.columns->currentRow, column());
    return !before.empty() && m_text.starts_with(before);
}

bool RFInPlaceEditor::isAllSelected() const {
    const CVSelection selected = m_field.selection();
    return selected.start() == 0 && selected.end() == m_field.plainText().size();
}

// Of an empty text only the keys tell whether somebody has gone into it. Who is done with a text is out of it again.
bool RFInPlaceEditor::isSelectedAsWhole() const {
    return m_use == Use::done || (isAllSelected() && (m_use != Use::corrected || !m_field.plainText().empty()));
}

// Who has come by keys and typed a word or nothing has not gone into the text, on however many lines it is shown.
bool RFInPlaceEditor::isUsedAsWhole() const {
    const bool isOneLine = m_use == Use::typedAnew && m_field.plainText().find(u'\n') == std::u16string::npos;
    return rfFormHabits(m_instance).arrivalSelectsText() && (isSelectedAsWhole() || isOneLine);
}

bool RFInPlaceEditor::isInsideText() const {
    const bool takesLines =
        m_plan.look.kind == CVEditorLook::Kind::lines || m_plan.look.kind == CVEditorLook::Kind::rich;
    return hasItem() && takesLines && rfFormHabits(m_instance).arrivalSelectsText() && !isUsedAsWhole() &&
           (m_field.lineCount() > 1 || m_rect.height() > 2 * m_plan.look.font.metrics().height);
}

// To correct the text at its end.
bool RFInPlaceEditor::enterText() {
    if (!hasItem() || m_plan.look.kind == CVEditorLook::Kind::choice || !rfFormHabits(m_instance).f2EntersText())
        return false;
    const size_t end = m_field.plainText().size();
    m_use = Use::corrected;
    m_hint.reset();
    m_field.select({end, end});
    return true;
}

// Behind a value that was typed in the place of the old one there is nothing to go to but the next item.
bool RFInPlaceEditor::isDoneWithTyping(const CVKeyStroke& stroke) const {
    const size_t end = m_field.plainText().size();
    return m_use == Use::typedAnew && rfFormHabits(m_instance).arrowsLeaveText() && m_instance.columns->typed &&
           !isInsideText() && stroke.key == (m_plan.look.isRightToLeft ? CVKey::left : CVKey::right) &&
           stroke.held.areNone() && m_field.selection() == CVSelection{end, end};
}

// They leave a text of several lines only from its first or last one.
bool RFInPlaceEditor::pressUpOrDown(const CVKeyStroke& stroke) {
    const Item item = m_item;
    const int direction = stroke.key == CVKey::up ? -1 : 1;
    const bool selectsCells = stroke.held.shift && !stroke.held.alt && m_instance.rowframe->selectsByMouse();
    if ((m_list || m_mask) && selectsCells)
        return forward(stroke);
    if (changeValueByArrow(direction, stroke.held))
        return true;
    const int line = m_field.lineOf(m_field.selection().caret) + direction;
    if (isUsedAsWhole() || (!isInsideText() && (line < 0 || line >= m_field.lineCount())))
        return forward(stroke);
    return m_control.isKeyTakenByHost(stroke.key, stroke.held) || !staysAt(item);
}

// In forms the arrows belong to the rows, unless a list is open or Alt is held.
bool RFInPlaceEditor::changeValueByArrow(int direction, CVHeldKeys held) {
    const bool isChosen = m_list && m_list->count() == 1 && m_list->text(0) == m_text;
    const bool leavesItem = rfFormHabits(m_instance).arrowsLeaveText();
    const bool offersChoice = isListOpen() && ((m_list->count() > 0 && !isChosen) || !leavesItem);
    const bool changesValue = held.alt || offersChoice || !leavesItem;
    if (m_list && changesValue)
        held.alt ? toggleList() : stepList(direction);
    else if (m_mask && m_plan.mask->spins && changesValue)
        spin(-direction);
    else if (m_mask && m_plan.mask->hasCalendar && held.alt)
        openCalendar();
    else
        return false;
    return true;
}

bool RFInPlaceEditor::pasteCells(std::u16string_view text) {
    // Cells are marked, or nothing can be typed here.
    if (!m_field.isShown() || m_plan.look.kind == CVEditorLook::Kind::choice)
        return rfPasteCells(m_control, text, RFPasteTarget::cell);
    // As in spreadsheets, lines are cells for who has only come to the cell, and a text for who has gone into it.
    const bool isCell = rfIsGrid(m_instance.presentation) && isAllSelected() && !m_instance.columns->typed;
    return rfPasteCells(m_control, text, m_plan.takesEnter && !isCell ? RFPasteTarget::lines : RFPasteTarget::line);
}

void RFInPlaceEditor::type(std::u16string_view text) {
    if (m_plan.look.kind == CVEditorLook::Kind::choice)
        return searchList(text);
    if (m_mask)
        return typeIntoMask(text);
    m_typing = Typing::adding;
    replaceSelection(text);
}

void RFInPlaceEditor::replaceSelection(std::u16string_view text) {
    if (m_mask)
        return changeMask([&](ShrEditMask& mask) { return text.empty() ? mask.eraseForward() : mask.paste(text); });
    m_field.type(text);
    m_instance.stopIfEnded();
    m_typing = Typing::none;
}

void RFInPlaceEditor::replace(CVSelection range, std::u16string_view text) {
    if (m_plan.look.kind != CVEditorLook::Kind::choice) {
        m_field.select(range);
        replaceSelection(text);
    } else if (const int entry = m_list->findText(text); entry >= 0) {
        pick(entry);
    }
}

bool RFInPlaceEditor::canUndo() const {
    return m_mask ? m_mask->canUndo() : m_field.canUndo();
}

void RFInPlaceEditor::run(CVEditCommand command) {
    if (m_mask)
        return runInMask(command);
    m_field.run(command);
    m_instance.stopIfEnded();
}
