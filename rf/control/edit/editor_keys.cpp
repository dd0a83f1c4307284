// Which keys belong to the text of an editor, which to its list, and which to the report.
#include "platform/desktop/clipboard.h"
#include "platform/dialogs/user.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/accessible/element.h"
#include "rf/control/actions.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/mouse/tooltip.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/data/window_saves.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/typed_text.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

namespace {

constexpr size_t kLongestNote = 60; // of a pasted text

// Whether the last character is a surrogate pair, which Backspace must remove as a whole.
bool endsInPair(std::u16string_view text) {
    return !text.empty() && (text.back() & 0xFC00) == 0xDC00;
}

// The keys of older hosts, whose cursor is in the text at once. Up and Down leave the item from the first and last
// line.
RFKeyMeaning meaningToOlderHosts(const CVKeyStroke& stroke, const CVEditor& field, bool takesLines) {
    using enum RFKeyMeaning;
    const int line = field.lineOf(field.selection().caret);
    switch (stroke.key) {
    case CVKey::tab:
    case CVKey::escape:
    case CVKey::pageUp:
    case CVKey::pageDown:
        return leadsOn;
    case CVKey::home:
    case CVKey::end:
        return stroke.held.control ? leadsOn : ofText;
    case CVKey::enter:
        return takesLines ? ofText : leadsOn;
    case CVKey::up:
        return line > 0 ? ofText : leadsOn;
    case CVKey::down:
        return line + 1 < field.lineCount() ? ofText : leadsOn;
    default:
        return ofText;
    }
}

} // namespace

bool RFInPlaceEditor::forward(const CVKeyStroke& stroke) {
    const Item item = m_item;
    finishComposing();
    if (!staysAt(item))
        return true;
    return m_control.OnKeyDown(stroke.key, stroke.held) != RFKeyResult::unused || stroke.key != CVKey::escape;
}

RFTextAtHand RFInPlaceEditor::textAtHand() const {
    using enum RFTextAtHand::Room;
    const CVEditorLook& look = m_plan.look;
    const bool takesLines = look.kind == CVEditorLook::Kind::lines || look.kind == CVEditorLook::Kind::rich;
    return {.room = look.kind == CVEditorLook::Kind::choice ? none
                    : !m_plan.takesEnter                    ? line
                    : m_plan.growsToLines                   ? growing
                                                            : lines,
            .text = m_field.plainText(),
            .selected = m_field.selection(),
            .showsLines = takesLines && (m_field.lineCount() > 1 || m_rect.height() > 2 * look.font.metrics().height),
            .isReadOnly = look.isReadOnly,
            .isRightToLeft = look.isRightToLeft,
            .isPending = m_instance.columns->typed.has_value(),
            .isMeantOnArrival = rfFormHabits(m_instance).arrivalSelectsText()};
}

RFKeyMeaning RFInPlaceEditor::meaningOf(const CVKeyStroke& stroke) const {
    return rfFormHabits(m_instance).arrivalSelectsText()
               ? m_visit.meaningOf(stroke, textAtHand())
               : meaningToOlderHosts(stroke, m_field, m_plan.takesEnter && !m_plan.look.isReadOnly);
}

bool RFInPlaceEditor::takeKey(const CVKeyStroke& stroke) {
    const Item item = m_item;
    m_typing = Typing::none;
    if (stroke.text.empty() && stroke.key != CVKey::back) // any other key ends the search in the list
        m_search.clear();
    if (!staysAt(item))
        return true;
    rfPrepareToSave(*m_instance.report);
    if (stroke.held.alt && !stroke.text.empty())
        return m_control.OnSysChar(stroke.text.front(), stroke.key) != RFKeyResult::unused;
    if (changeValue(stroke))
        return true;
    const RFKeyMeaning meaning = meaningOf(stroke);
    if (meaning == RFKeyMeaning::leadsOn)
        return leadOn(stroke);
    if (stroke.key == CVKey::enter && m_instance.report->FireEvent(RFEventCode::enterPressed) != 0)
        return true;
    if (stroke.key != CVKey::none && (m_control.offerKeyToHost(stroke.key, stroke.held) || !staysAt(item)))
        return true;
    if (meaning == RFKeyMeaning::leftOut)
        return keepWaiting(stroke);
    if (meaning == RFKeyMeaning::nextItem)
        return m_control.steer(CVKey::tab, {}), true;
    if (meaning == RFKeyMeaning::lineBehind)
        enterText();
    if (rfActByKey(m_control, stroke.key, stroke.held))
        return true;
    const bool isTaken = pressInText(stroke);
    if (meaning == RFKeyMeaning::endOfText)
        return rfGoToEndOfText(m_field, stroke.key), true;
    return isTaken;
}

// After Enter in a growing text, the user may want to type a second line of it. The same item of the next row must not
// be replaced by that, so the typed letters wait there.
bool RFInPlaceEditor::leadOn(const CVKeyStroke& stroke) {
    const Item item = m_item;
    const bool mayContinue = stroke.key == CVKey::enter && mayBeContinued();
    const bool isTaken = forward(stroke);
    if (mayContinue && !staysAt(item) && m_item.object.get() == item.object.get())
        letLettersWait();
    return isTaken;
}

bool RFInPlaceEditor::lettersWait() const {
    return hasItem() && m_visit.isWaiting() && rfFormHabits(m_instance).arrivalSelectsText();
}

// Whether the user may have wanted a second line: the item had a text before, and letters were added to it. Numbers and
// items that were empty have no second line.
bool RFInPlaceEditor::mayBeContinued() const {
    const RFTextAtHand text = textAtHand();
    if (text.room != RFTextAtHand::Room::growing || !text.isMeantOnArrival || m_visit.isWhole(text))
        return false;
    const std::u16string before = rfInstanceGetEditText(m_instance, m_instance.columns->currentRow, column());
    return !before.empty() && m_text.starts_with(before) && std::ranges::any_of(m_text, ShrIsAlphabetic);
}

// Letters that were typed for a next item that does not exist. They are collected, and not put into this item.
bool RFInPlaceEditor::keepWaiting(const CVKeyStroke& stroke) {
    cvBeep();
    m_visit.leaveOut();
    if (stroke.key == CVKey::back)
        m_waiting.resize(m_waiting.size() - std::min<size_t>(m_waiting.size(), endsInPair(m_waiting) ? 2 : 1));
    else if (stroke.key == CVKey::decimal)
        m_waiting += m_instance.formats.region().decimalPoint;
    else
        m_waiting +=
            rfActionOfKey(stroke.key, stroke.held) == RFAction::paste ? cvClipboardText().value_or(u"") : stroke.text;
    tellWaitingLetters();
    return true;
}

// The waiting letters for a message. Those of a password are shown as asterisks.
std::u16string RFInPlaceEditor::lettersInNote() const {
    const std::u16string letters = m_waiting.substr(0, kLongestNote);
    return m_plan.look.isPassword ? std::u16string(letters.size(), u'*') : letters;
}

void RFInPlaceEditor::tellWaitingLetters() {
    explain(rfFormatMessage(u"\"%s\" waits. F2 adds it to this text, Esc drops it.", {lettersInNote()}));
}

void RFInPlaceEditor::tellLostLetters() {
    if (m_waiting.empty() || m_visit.hasLeftOut())
        return;
    explain(rfFormatMessage(u"\"%s\" was left out.", {lettersInNote()}));
    m_waiting.clear();
}

// Shows a note beside the item until the next key, and lets a screen reader say it. The next key interrupts the reader,
// so the same note is said again.
void RFInPlaceEditor::explain(std::u16string_view text) {
    if (!rfFormHabits(m_instance).refusalsExplain() || !m_control.window())
        return;
    if (m_hint && m_hint->look().text == text)
        return m_control.accessible().say(text);
    CVPoint place{m_rect.left, m_rect.top};
    if (hasItem() && growsWithText())
        place.y += m_field.lineCount() * m_plan.look.font.metrics().height;
    if (const std::optional<RFElement> heading = hasItem() ? std::nullopt : rfFocusedElement(m_control)) {
        const CVRect rect = rfElementPlace(m_control, *heading).rect;
        place = {rect.left, rect.top};
    }
    dropNote();
    m_noteRow = m_instance.columns->currentRow;
    m_control.accessible().say(text);
    m_hint = std::make_unique<RFTooltipWindow>(
        *m_control.window(),
        RFTooltipLook{.text = std::u16string(text), .isGlass = true, .duration = std::chrono::seconds(9)}, place);
}

void RFInPlaceEditor::dropNote() {
    if (const auto note = std::exchange(m_hint, nullptr))
        m_control.accessible().forget(note->look().text);
}

// Only warns that a text is too long. It is not cut: a text that is still too long is refused later and can be
// corrected.
void RFInPlaceEditor::tellLackOfRoom() {
    if (!rfFormHabits(m_instance).textsAreNotCut() || m_instance.isQueryMode || m_list || m_mask ||
        m_plan.look.kind == CVEditorLook::Kind::rich)
        return;
    if (const std::optional<int> room = rfRoomWhenTooLong(*m_instance.report, m_text))
        cvBeep(), explain(rfFormatMessage(u"There is room for %d letters.", {*room}));
    else
        dropNote();
}

// A key should have led to another item, but there is none. After typing, Enter begins a new line in a field for
// several. Otherwise the next typed letters must not replace this text, so they wait until the user decides.
void RFInPlaceEditor::findNoNextItem(CVKey key) {
    m_control.changes().settle();
    dropNote();
    follow();
    if (key == CVKey::tab)
        m_control.accessible().say(u"Nothing follows");
    if (!hasItem() || m_plan.look.kind == CVEditorLook::Kind::choice ||
        !rfFormHabits(m_instance).arrivalSelectsText() || !(isAtWork() || (key == CVKey::tab && !m_text.empty())))
        return;
    const bool isForLines = m_plan.takesEnter && !m_plan.growsToLines && !m_plan.look.isReadOnly;
    if (key == CVKey::enter && !m_visit.isWaiting() && isForLines && rfFormHabits(m_instance).enterBeginsLines() &&
        enterText())
        return type(u"\n");
    letLettersWait();
    m_control.accessible().say(u"Nothing follows");
    if (m_waiting.empty())
        return;
    m_visit.leaveOut(); // letters wait since before, and there is still no other item
    tellWaitingLetters();
}

void RFInPlaceEditor::letLettersWait() {
    rfGoToEndOfText(m_field, CVKey::end);
    m_visit.findNothing();
}

void RFInPlaceEditor::beginAnew() {
    m_visit.arrive();
    m_field.select({0, m_field.text().size()});
}

void RFInPlaceEditor::noteClickElsewhere() {
    if (hasItem() && isAtWork() && !m_list && !rfIsText(m_instance.columns->columns[size_t(column().column)].type))
        beginAnew();
}

// False when the field is to get it.
bool RFInPlaceEditor::pressInText(const CVKeyStroke& stroke) {
    if (stroke.text.empty()) // for typed letters, edited() decides about the note
        dropNote();
    m_visit.hear(stroke, textAtHand());
    tellLostLetters();
    if (stroke.key == CVKey::decimal)
        return type(std::u16string(1, m_instance.formats.region().decimalPoint)), true;
    if (m_mask)
        return pressInMask(stroke);
    const bool isErasing = stroke.key == CVKey::back || stroke.key == CVKey::erase;
    if (m_plan.look.kind == CVEditorLook::Kind::choice && !stroke.text.empty())
        return type(stroke.text), true;
    if (m_plan.look.kind == CVEditorLook::Kind::choice && stroke.key == CVKey::back && shortenUnknownWord())
        return true;
    if (m_plan.look.kind == CVEditorLook::Kind::choice && isErasing && eraseChoice())
        return true;
    if (!stroke.text.empty())
        m_typing = stroke.text == u"." ? Typing::erasing : Typing::adding; // no entry is completed after a full stop
    else if (isErasing)
        m_typing = Typing::erasing;
    return false;
}

// Whether a choice can be deleted. A criterion always can.
bool RFInPlaceEditor::mayBeEmptied() const {
    const std::u16string& values = m_instance.columns->columns[size_t(column().column)].values;
    return m_instance.isQueryMode || (rfFormHabits(m_instance).choicesAreErased() && !rfRefusesNull(column(), values));
}

bool RFInPlaceEditor::isInsideText() const {
    return hasItem() && rfFormHabits(m_instance).arrivalSelectsText() && m_visit.isInLines(textAtHand());
}

// They were typed as a word of their own.
void RFInPlaceEditor::addWaitingLetters() {
    constexpr std::u16string_view kEndsWord = u" \n,;.:!?)";
    const bool hasWords =
        rfIsText(m_instance.columns->columns[size_t(column().column)].type) && !m_mask && !m_plan.look.isPassword;
    const bool isWord = hasWords && !m_text.empty() && !ShrIsBlank(m_text.back()) &&
                        kEndsWord.find(m_waiting.front()) == kEndsWord.npos;
    type((isWord ? u" " : u"") + std::exchange(m_waiting, {}));
}

// Puts the cursor at the end of the text, to correct it.
bool RFInPlaceEditor::enterText() {
    if (!hasItem() || m_plan.look.kind == CVEditorLook::Kind::choice || !rfFormHabits(m_instance).f2EntersText())
        return false;
    m_visit.goIn();
    dropNote();
    rfGoToEndOfText(m_field, CVKey::end);
    if (!m_waiting.empty())
        addWaitingLetters();
    return true;
}

// Up and Down of a list, a calendar or a value that spins.
bool RFInPlaceEditor::changeValue(const CVKeyStroke& stroke) {
    const bool selectsCells = stroke.held.shift && !stroke.held.alt && m_instance.report->selectsByMouse();
    if ((stroke.key != CVKey::up && stroke.key != CVKey::down) || selectsCells)
        return false;
    return changeValueByArrow(stroke.key == CVKey::up ? -1 : 1, stroke.held);
}

// In forms, the arrow keys change the row, unless a list is open or Alt is held.
bool RFInPlaceEditor::changeValueByArrow(int direction, CVHeldKeys held) {
    const bool isChosen = m_list && m_list->count() == 1 && m_list->text(0) == m_text;
    const bool leavesItem = rfFormHabits(m_instance).arrowsLeaveText();
    const bool offersChoice = isListOpen() && ((m_list->count() > 0 && !isChosen) || !leavesItem);
    const bool changesValue = held.alt || offersChoice || !leavesItem;
    if (m_list && changesValue)
        held.alt ? toggleList() : stepList(direction);
    else if (m_mask && m_plan.mask->spins && changesValue)
        spin(-direction);
    else if (m_plan.hasCalendar && held.alt)
        openCalendar();
    else
        return false;
    return true;
}

bool RFInPlaceEditor::isAtCell() const {
    if (!rfIsGrid(m_instance.presentation) || !rfCellAtHand(m_control))
        return false;
    const bool isWhole = m_plan.look.kind == CVEditorLook::Kind::choice || (isAllSelected() && !m_visit.isOpened());
    return !hasItem() || (isWhole && !m_instance.columns->typed);
}

bool RFInPlaceEditor::pasteCells(std::u16string_view text) {
    const std::optional<RFCellBlock> block = RFCellBlock::pasted(text);
    if (!block)
        return false;
    // Cells are marked, or nothing can be typed here.
    const bool isText = m_field.isShown() && m_plan.look.kind != CVEditorLook::Kind::choice;
    if (!isText || (isAtCell() && !block->isOneLine()))
        return rfPasteCells(m_control, *block, RFPasteTarget::cell);
    // As in spreadsheets: pasted lines are cells while the whole cell is selected, and text once the cursor is in it.
    const bool isInText = m_visit.isOpened() || (m_plan.takesEnter && !isAtCell());
    if (rfPasteCells(m_control, *block, isInText ? RFPasteTarget::text : RFPasteTarget::line))
        return true;
    std::u16string cell(block->corner().text);
    const bool isPlain = cell == text && cell.find(u'\n') == cell.npos; // the field can paste it
    if (!block->isOneCell() || isPlain || !rfFormHabits(m_instance).cellsArePasted())
        return false;
    if (!m_plan.takesEnter)
        std::ranges::replace(cell, u'\n', u' ');
    // A spreadsheet's text also has quotes around lines, and the cells that are hidden beside this one.
    m_mask ? pasteIntoMask(cell) : replaceSelection(cell);
    return true;
}

bool RFInPlaceEditor::erase() {
    if (!hasItem())
        return false;
    if (m_plan.look.kind != CVEditorLook::Kind::choice)
        return replaceSelection({}), true;
    return eraseChoice();
}

bool RFInPlaceEditor::eraseChoice() {
    if (!mayBeEmptied())
        return false;
    pick(-1);
    m_control.accessible().say(u"Erased");
    return true;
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
