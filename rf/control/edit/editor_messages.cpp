// The editor as hosts drive it by the messages of an edit control.
#include "include/rowframe/editing.h"
#include "include/rowframe/rich_text.h"
#include "rf/control/actions.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/message_table.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/column_table.h"

namespace {

// What a handler needs for one message. WindowProc() builds it on the stack after it has made sure
// that there is an item, so handlers use the field without asking again.
struct Edit {
    RFRowframeCtrl& control;
    RFInPlaceEditor& editor;
    CVEditor& field;
    RFInstance& instance;

    bool hasLines() const {
        return field.look().kind == CVEditorLook::Kind::lines || field.look().kind == CVEditorLook::Kind::rich;
    }
    // -1 stands for the start of the selection.
    int lineAt(RFParameter position) const {
        return field.lineOf(position.number() < 0 ? field.selection().start() : size_t(position.number()));
    }
};
using Answer = int64_t;

template <RFAction Action>
Answer act(Edit& edit, RFParameter, RFParameter) {
    rfAct(edit.control, Action);
    return 1;
}

Answer setText(Edit& edit, RFParameter, RFParameter text) {
    // The text goes to the report as typed text and not into the field. follow() then fetches it
    // from there through load(), which keeps the two alike.
    rfTypeText(*edit.instance.report, text.text());
    edit.editor.follow();
    return 1;
}

template <auto Text>
Answer giveLength(Edit& edit, RFParameter, RFParameter) {
    return Answer((edit.field.*Text)().size());
}

template <auto Text>
Answer giveText(Edit& edit, RFParameter capacity, RFParameter buffer) {
    if (!buffer || capacity.number() <= 0)
        return 0;
    // The capacity counts the terminating zero, so one place is kept for it: capacity 5 cuts
    // "abcdefg" to "abcd" and answers 4. A capacity of 1 gives an empty text, and 0 was turned
    // away above because 0 - 1 would wrap to a huge size.
    const std::u16string text = (edit.field.*Text)().substr(0, size_t(capacity.number()) - 1);
    rfCopyEndedToHost(text, buffer.address<char16_t>(), text.size() + 1);
    return Answer(text.size());
}

// The key goes to the editor first, and to the field just when the editor leaves it. The quiet
// form raises the control's mark around takeKey() and takes it back before the field gets the key.
template <bool TellsHost>
Answer pressKey(Edit& edit, RFParameter key, RFParameter) {
    const CVKeyStroke stroke{CVKey(key.value), CVWindow::heldKeys()};
    edit.control.spareHostNextKey(!TellsHost);
    const bool isTaken = edit.editor.takeKey(stroke);
    // A key can run host code, so the instance is asked here before the control and the field are
    // touched again.
    edit.instance.stopIfEnded();
    edit.control.spareHostNextKey(false);
    if (!isTaken)
        edit.field.press(stroke.key, stroke.held);
    edit.instance.stopIfEnded();
    return isTaken;
}

Answer typeCharacter(Edit& edit, RFParameter character, RFParameter) {
    // Control characters are dropped: Backspace arrives as 8 and Enter as 13, both below the space
    // at 32, and their work is done by the key message.
    if (const char16_t typed = char16_t(character.value); typed >= u' ')
        edit.editor.type({&typed, 1});
    return 0;
}

Answer giveSelection(Edit& edit, RFParameter start, RFParameter end) {
    const CVSelection selection = edit.field.selection();
    if (start)
        *start.address<uint32_t>() = uint32_t(selection.start());
    if (end)
        *end.address<uint32_t>() = uint32_t(selection.end());
    // Both ends share one answer, the end in the upper half: 3 to 7 gives 7 * 65536 + 3 = 458755.
    // An end above 65535 does not fit and gives -1, but the addresses that were passed have been
    // filled before.
    return selection.end() > UINT16_MAX ? -1 : Answer(selection.end() << 16 | selection.start());
}

Answer select(Edit& edit, RFParameter anchor, RFParameter caret) {
    const size_t now = edit.field.selection().caret;
    // A negative anchor drops the selection and leaves the caret where it is. A caret of -1 turns
    // into the largest size_t, which select-all passes with anchor 0 to reach the end of the text.
    edit.field.select(anchor.number() < 0 ? CVSelection{now, now}
                                          : CVSelection{size_t(anchor.number()), size_t(caret.number())});
    return 1;
}

Answer scrollLines(Edit& edit, RFParameter, RFParameter count) {
    edit.field.scrollLines(count.number());
    return edit.hasLines();
}

Answer setModified(Edit& edit, RFParameter isModified, RFParameter) {
    RFRowframe& report = *edit.instance.report;
    // Clearing the mark throws the typed text away. Setting it makes the present text count as
    // typed, and is skipped when there is typed text already, which would otherwise be replaced.
    if (!isModified)
        rfForgetTypedText(report);
    else if (!edit.instance.columns->typed)
        rfTypeText(report, rfEditorText(report), rfCurrentText(report));
    return 0;
}

Answer lineStart(Edit& edit, RFParameter line, RFParameter) {
    const int index = line.number() < 0 ? edit.lineAt(line) : line.number();
    return index < edit.field.lineCount() ? Answer(edit.field.line(index).start()) : -1;
}

Answer lineLength(Edit& edit, RFParameter position, RFParameter) {
    const CVSelection line = edit.field.line(edit.lineAt(position));
    return Answer(line.end() - line.start());
}

// The first character of the buffer holds its capacity. No terminating zero is written.
Answer giveLine(Edit& edit, RFParameter index, RFParameter buffer) {
    if (!buffer)
        return 0;
    const CVSelection line = edit.field.line(index.number());
    char16_t* target = buffer.address<char16_t>();
    // The capacity is read from the buffer before the copy overwrites it. With 10 in the first
    // character and a line of 25 letters, 10 are copied.
    return Answer(
        edit.field.plainText().copy(target, std::min<size_t>(line.end() - line.start(), *target), line.start()));
}

Answer turnWheel(Edit& edit, RFParameter angle, RFParameter) {
    if (!edit.editor.turnListWheel(angle.high()))
        rfSendToWindow(edit.control.handle(), RF_WM_MOUSEWHEEL, angle.value, 0);
    return 1;
}

constexpr RFMessageRow<Edit> kMessages[] = {
    {RF_WM_SETTEXT, setText},
    {RF_WM_GETTEXT, giveText<&CVEditor::text>},
    {RF_WM_GETTEXTLENGTH, giveLength<&CVEditor::text>},
    {RF_WM_GETDLGCODE, [](Edit&, RFParameter, RFParameter) -> Answer { return 7; }},
    {RF_WM_KEYDOWN, pressKey<true>},
    {RF_WM_CHAR, typeCharacter},
    {RF_WM_SYSCHAR,
     [](Edit& edit, RFParameter character, RFParameter) -> Answer {
         return edit.control.OnSysChar(char16_t(character.value)) == RFKeyResult::used;
     }},
    {RF_WM_MOUSEWHEEL, turnWheel},
    {RF_WM_CUT, act<RFAction::cut>},
    {RF_WM_COPY, act<RFAction::copy>},
    {RF_WM_PASTE, act<RFAction::paste>},
    {RF_WM_CLEAR, act<RFAction::clear>},
    {RF_WM_UNDO, act<RFAction::undo>},
    {RF_EM_GETSEL, giveSelection},
    {RF_EM_SETSEL, select},
    {RF_EM_LINESCROLL, scrollLines},
    {RF_EM_SCROLLCARET,
     [](Edit& edit, RFParameter, RFParameter) -> Answer { return edit.field.select(edit.field.selection()), 1; }},
    {RF_EM_GETMODIFY,
     [](Edit& edit, RFParameter, RFParameter) -> Answer { return edit.instance.columns->typed.has_value(); }},
    {RF_EM_SETMODIFY, setModified},
    {RF_EM_GETLINECOUNT, [](Edit& edit, RFParameter, RFParameter) -> Answer { return edit.field.lineCount(); }},
    {RF_EM_LINEINDEX, lineStart},
    {RF_EM_LINELENGTH, lineLength},
    {RF_EM_REPLACESEL,
     [](Edit& edit, RFParameter, RFParameter text) -> Answer { return edit.editor.replaceSelection(text.text()), 0; }},
    {RF_EM_GETLINE, giveLine},
    {RF_EM_CANUNDO,
     [](Edit& edit, RFParameter, RFParameter) -> Answer {
         return edit.editor.canUndo() ||
                (rfFormHabits(edit.instance).changesAreTakenBack() && !edit.control.changes().areNone());
     }},
    {RF_EM_UNDO, act<RFAction::undo>},
    {RF_EM_LINEFROMCHAR, [](Edit& edit, RFParameter position, RFParameter) -> Answer { return edit.lineAt(position); }},
    {RF_EM_GETFIRSTVISIBLELINE,
     [](Edit& edit, RFParameter, RFParameter) -> Answer { return edit.field.firstShownLine(); }},
    {RF_EM_QUIETKEY, pressKey<false>},
    {RF_EM_ISMULTILINE, [](Edit& edit, RFParameter, RFParameter) -> Answer { return edit.hasLines(); }},
    {RF_EM_GETLIST, [](Edit& edit, RFParameter, RFParameter) -> Answer { return edit.editor.listHandle(); }},
    {RF_RT_SELECTNOTHING, [](Edit& edit, RFParameter, RFParameter) { return select(edit, {-1}, {0}); }},
    {RF_RT_SELECTALL, [](Edit& edit, RFParameter, RFParameter) { return select(edit, {0}, {-1}); }},
    {RF_RT_UNDO, act<RFAction::undo>},
    {RF_RT_GETTEXT,
     [](Edit& edit, RFParameter, RFParameter buffer) { return giveText<&CVEditor::text>(edit, {INT32_MAX}, buffer); }},
    {RF_RT_GETTEXTLENGTH, giveLength<&CVEditor::text>},
    {RF_RT_LOADTEXT, setText},
    {RF_RT_GETPLAINLENGTH, giveLength<&CVEditor::plainText>},
    {RF_RT_GETPLAINTEXT, giveText<&CVEditor::plainText>},
};

} // namespace

int64_t RFInPlaceEditor::WindowProc(uint32_t message, int64_t first, int64_t second) {
    if (!m_control.hasReport())
        return 0;
    followIfDue();
    // follow() gives up while the control is busy or a row pass runs, and then the mark stays. The
    // field may show an old item in that case, so the message is answered with 0.
    if (!hasItem() || m_isDue)
        return 0;
    if (auto event = rfMouseEventOf(message, {first}, {second})) {
        // The point counts from the item's corner and the report expects the control's: (5, 3) in
        // an item at left 100, top 40 becomes (105, 43).
        event->point = {event->point.x + m_rect.left, event->point.y + m_rect.top};
        return mouseUsed(*event);
    }
    Edit edit{m_control, *this, m_field, m_instance};
    return rfDispatch<Edit>(kMessages, edit, message, first, second);
}
