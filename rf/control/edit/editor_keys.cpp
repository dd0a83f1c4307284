// Which keys belong to the text of an editor, which to its list, and which to the report.
#include "include/rowframe/editing.h"
#include "platform/clipboard.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/mouse/drag.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/definition/rowframe.h"

namespace {

bool leavesText(const CVKeyStroke& stroke, bool isInsideNote) {
    switch (stroke.key) {
    case CVKey::tab:
    case CVKey::escape:
        return true;
    case CVKey::pageUp:
    case CVKey::pageDown:
        return !isInsideNote;
    case CVKey::home:
    case CVKey::end:
        return stroke.held.control && !isInsideNote;
    case CVKey::add:
    case CVKey::subtract:
        return stroke.held.control;
    default:
        return false;
    }
}

bool isHeldAlone(const CVKeyStroke& stroke, CVKey key) {
    return stroke.key == key && !stroke.held.shift && !stroke.held.control && !stroke.held.alt;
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
    if (!staysAt(item))
        return true;
    if (stroke.held.alt && !stroke.text.empty())
        return m_control.OnSysChar(stroke.text.front()) != RFKeyResult::unused;
    if (leavesText(stroke, isInsideNote()))
        return forward(stroke);
    if (stroke.key == CVKey::enter)
        return pressEnter(stroke.held);
    if (stroke.key == CVKey::up || stroke.key == CVKey::down)
        return pressUpOrDown(stroke);

    if (stroke.key != CVKey::none && (m_control.isKeyTakenByHost(stroke.key, stroke.held) || !staysAt(item)))
        return true;
    if (rfCopyCells(m_instance, stroke.key, stroke.held) ||
        (rfIsPasteKey(stroke.key, stroke.held) && pasteCells(cvClipboardText().value_or(u""))) ||
        (!canUndo() && m_control.takeBackChange(stroke.key, stroke.held)) ||
        rfArrangeColumnByKey(m_control, stroke.key, stroke.held) ||
        (stroke.key == CVKey::f2 && m_control.hosted().openLetter()))
        return true;
    if (stroke.key == CVKey::f4 && m_list && !stroke.held.alt)
        return toggleList(), true;
    if (stroke.key == CVKey::decimal)
        return type(std::u16string(1, m_instance.formats.region().decimalPoint)), true;
    if (hasFormHabits() && stroke.key == CVKey::f2 && m_plan.look.kind != CVEditorLook::Kind::choice)
        return enterText(), true;
    if (isDoneWithTyping(stroke)) {
        m_control.steer(CVKey::tab, {});
        return true;
    }
    constexpr CVKey kCaretKeys[] = {CVKey::left, CVKey::right, CVKey::home, CVKey::end};
    if ((!stroke.text.empty() || rfIsPasteKey(stroke.key, stroke.held)) && isAllSelected())
        m_isTypedAnew = true;
    else if (std::ranges::find(kCaretKeys, stroke.key) != std::end(kCaretKeys))
        m_isTypedAnew = false;
    if (m_mask)
        return pressInMask(stroke);
    const bool isErasing = stroke.key == CVKey::back || stroke.key == CVKey::erase;
    if (m_plan.look.kind == CVEditorLook::Kind::choice && !stroke.text.empty())
        return type(stroke.text), true;
    if (m_plan.look.kind == CVEditorLook::Kind::choice && isErasing && m_instance.isQueryMode)
        return pick(-1), true; // a criterion may go
    // Of a text that is selected as a whole they mean the ends, not those of one of its lines.
    const bool goesToEnd = stroke.key == CVKey::end;
    if ((goesToEnd || stroke.key == CVKey::home) && !stroke.held.shift && m_field.lineCount() > 1 && isAllSelected() &&
        hasFormHabits()) {
        const size_t end = goesToEnd ? m_field.plainText().size() : 0;
        m_field.select({end, end});
        return true;
    }
    if (!stroke.text.empty())
        m_typing = stroke.text == u"." ? Typing::erasing : Typing::adding; // a full stop completes nothing
    else if (isErasing)
        m_typing = Typing::erasing;
    return false;
}

bool RFInPlaceEditor::pressEnter(CVHeldKeys held) {
    const Item item = m_item;
    const bool goesOn = hasFormHabits() && isAllSelected(); // a line break would take the place of the whole note
    if (!m_plan.takesEnter || m_plan.look.isReadOnly || goesOn)
        return forward({CVKey::enter, held});
    return m_instance.rowframe->FireEvent(RFEventCode::enterPressed) != 0 ||
           m_control.isKeyTakenByHost(CVKey::enter, held) || !staysAt(item);
}

bool RFInPlaceEditor::isAllSelected() const {
    const CVSelection selected = m_field.selection();
    return selected.start() == 0 && selected.end() == m_field.plainText().size();
}

// Who has come by keys and typed a word or nothing has not gone into the text, on however many lines it is shown.
bool RFInPlaceEditor::isUsedAsWhole() const {
    return hasFormHabits() && (isAllSelected() || (m_isTypedAnew && m_text.find(u'\n') == m_text.npos));
}

// Who has gone into a note leaves it by Tab, or by a click: the next key might replace another one.
bool RFInPlaceEditor::isInsideNote() const {
    const bool hasLines = m_field.lineCount() > 1 || m_rect.height() > 2 * m_plan.look.font.metrics().height;
    return hasFormHabits() && m_plan.look.kind == CVEditorLook::Kind::lines && hasLines && !isUsedAsWhole();
}

// To correct the text at its end.
void RFInPlaceEditor::enterText() {
    const size_t end = m_field.plainText().size();
    m_isTypedAnew = false;
    m_field.select({end, end});
}

// Behind a value that was typed in the place of the old one there is nothing to go to but the next item.
bool RFInPlaceEditor::isDoneWithTyping(const CVKeyStroke& stroke) const {
    const size_t end = m_field.plainText().size();
    return hasFormHabits() && m_isTypedAnew && m_instance.columns->typed && !isInsideNote() &&
           isHeldAlone(stroke, m_plan.look.isRightToLeft ? CVKey::left : CVKey::right) &&
           m_field.selection() == CVSelection{end, end};
}

// They leave a text of several lines only from its first or last one.
bool RFInPlaceEditor::pressUpOrDown(const CVKeyStroke& stroke) {
    const Item item = m_item;
    const int direction = stroke.key == CVKey::up ? -1 : 1;
    const bool selectsCells = stroke.held.shift && !stroke.held.alt && m_instance.rowframe->selectsByMouse();
    if ((m_list || m_mask) && selectsCells)
        return forward(stroke);
    // In forms they belong to the rows, unless a list is open or Alt is held.
    const bool isChosen = m_list && m_list->count() == 1 && m_list->text(0) == m_text;
    const bool offersChoice = isListOpen() && ((m_list->count() > 0 && !isChosen) || !hasFormHabits());
    const bool changesValue = stroke.held.alt || offersChoice || !hasFormHabits();
    if (m_list && changesValue) {
        stroke.held.alt ? toggleList() : stepList(direction);
        return true;
    }
    if (m_mask && m_plan.mask->spins && changesValue)
        return spin(-direction), true;
    if (m_mask && m_plan.mask->hasCalendar && stroke.held.alt)
        return openCalendar(), true;
    const int line = m_field.lineOf(m_field.selection().caret) + direction;
    if (isUsedAsWhole() || (!isInsideNote() && (line < 0 || line >= m_field.lineCount())))
        return forward(stroke);
    return m_control.isKeyTakenByHost(stroke.key, stroke.held) || !staysAt(item);
}

bool RFInPlaceEditor::pasteCells(std::u16string_view text) {
    // As in spreadsheets, lines are cells for who has only come to the cell, and a text for who has gone into it.
    const bool isCell = rfIsGrid(m_instance.presentation) && isAllSelected() && !m_instance.columns->typed;
    return rfPasteCells(m_instance, text, m_plan.takesEnter && !isCell ? RFPasteTarget::lines : RFPasteTarget::line);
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
