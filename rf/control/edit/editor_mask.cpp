// An editor with a mask: the mask has the text and decides about every key, the field only shows it.
#include "platform/desktop/clipboard.h"
#include "platform/dialogs/user.h"
#include "platform/draw/desktop_colors.h"
#include "platform/windows/calendar.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/render/paint/parts.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/value/null_code.h"

// Keeps the text of a masked item in m_mask and mirrors it in the field. Typing, erasing, undoing,
// pasting, spinning and picking a day run through changeMask(), which hands the field's selection
// to the mask, changes the mask, shows it again, and stores the result if the mask agreed.
// loadMask() fills the mask beforehand from the row or from text that is still pending. The
// calendar also serves fields without a mask, where the day is formatted and replaces the whole
// text.
void RFInPlaceEditor::loadMask() {
    const RFColumnTable& table = *m_instance.columns;
    const RFValueType type = m_plan.mask->settings.type;
    std::optional<RFValue> value = table.primary.item(table.currentRow, column().column);
    // Pending text goes before the value in the row. If it cannot be parsed, value becomes empty,
    // and the mask is first cleared with a null and then given the text as typed.
    if (table.typed)
        value = rfParseForColumn(table.columns[size_t(column().column)],
                                 rfCurrentText(*m_instance.report).value_or(u""), m_instance.formats.region());
    const std::u16string before = m_mask->text();
    m_mask->setValue(value.value_or(RFValueView(type)));
    if (!value) // a refused text stays, to be corrected
        m_mask->type(table.typed->text);
    // What is typed takes the place of a number, date or time. The first part of a date is the one that spins.
    if (isAtWork() && m_mask->text() == before) // it was accepted, and somebody goes on with it
        m_mask->select(m_field.selection().anchor, m_field.selection().caret);
    else if (m_plan.selectsAll || (!rfIsText(type) && m_plan.mask->settings.choices.empty()))
        m_mask->select(m_mask->text().size(), isAtWork() ? m_mask->text().size() : 0);
    showMask();
}

// A mask with choices does not count, even if its values are numbers, because the user types words
// there.
bool RFInPlaceEditor::isNumberMasked() const {
    return m_mask && rfIsNumeric(m_plan.mask->settings.type) && m_plan.mask->settings.choices.empty();
}

void RFInPlaceEditor::showMask() {
    m_field.setText(m_mask->text());
    m_field.select({m_mask->anchor(), m_mask->caret()});
}

void RFInPlaceEditor::changeMask(const std::function<bool(ShrEditMask&)>& change) {
    // The cursor may have been moved in the field, by keys or the mouse, without the mask hearing
    // of it. Without this line, the change would happen at the old place.
    m_mask->select(m_field.selection().anchor, m_field.selection().caret);
    const bool isChanged = change(*m_mask);
    // Also done after a refusal, so that field and mask agree again about text and selection.
    showMask();
    if (!isChanged)
        return cvBeep();
    const std::optional<RFValue> value = m_mask->value();
    // The choice for null is stored as the code for null, which keeps it apart from a value with
    // an empty text.
    const bool isNullChoice = value && value->isNull() && !m_plan.mask->settings.choices.empty();
    store(m_mask->text(), isNullChoice ? std::u16string(kNullCode) : m_mask->valueText());
    announceEdit();
}

void RFInPlaceEditor::typeIntoMask(std::u16string_view text) {
    const Item item = m_item;
    bool isLost = false, skips = false;
    // Letters typed into choices build a word. When a new one begins, the mask must end the old
    // one before it gets the letter.
    if (!m_plan.mask->settings.choices.empty() && m_letterPace.beginsWord())
        m_mask->endWord();
    changeMask([&](ShrEditMask& mask) {
        const bool isChanged = mask.type(text);
        // A refusal is explained only if the text has a character that the mask says it must take.
        // For others, the beep of changeMask() is enough.
        isLost = !isChanged && std::ranges::any_of(text, [&](char16_t c) { return mask.mustTake(c); });
        skips = isChanged && mask.isFilled() && m_plan.mask->skipsWhenFilled;
        return isChanged;
    });
    // Storing the change may have led to another item, and Tab would then skip one that the user
    // has not seen.
    if (skips && staysAt(item))
        m_control.steer(CVKey::tab, {});
    if (isLost && staysAt(item))
        explain(rfFormatMessage(u"\"%s\" has no place there.", {text}));
    followIfDue();
}

// False for the keys that only move the caret or copy.
bool RFInPlaceEditor::pressInMask(const CVKeyStroke& stroke) {
    if (!stroke.text.empty())
        typeIntoMask(stroke.text);
    else if (stroke.key == CVKey::back)
        changeMask(&ShrEditMask::eraseBack);
    else if (stroke.key == CVKey::erase && !stroke.held.shift)
        changeMask(&ShrEditMask::eraseForward);
    else
        return false;
    return true;
}

void RFInPlaceEditor::runInMask(CVEditCommand command) {
    const bool hasSelection = m_field.selection().anchor != m_field.selection().caret;
    // The field shows the same text and selection, so it does the copying for both commands.
    // Cutting then erases the selection in the mask below.
    if (command == CVEditCommand::copy || command == CVEditCommand::cut)
        m_field.run(CVEditCommand::copy);
    if (command == CVEditCommand::undo)
        changeMask(&ShrEditMask::undo);
    else if (command == CVEditCommand::paste)
        pasteIntoMask(cvClipboardText().value_or(u""));
    else if (command != CVEditCommand::copy && hasSelection)
        changeMask(&ShrEditMask::eraseForward);
}

// Several lines are refused, because their values would run together in the mask.
void RFInPlaceEditor::pasteIntoMask(const std::u16string& text) {
    // Line breaks at the end do not count. For "12\r\n" the first break is at 2 and the text ends
    // at 2, so it is one line. For "12\n13" it is 2 against 5, so there are several. In a text of
    // breaks alone, npos + 1 wraps to 0, and 0 < 0 is false.
    const bool hasLines = text.find_first_of(u"\r\n") < text.find_last_not_of(u"\r\n") + 1;
    bool fits = hasLines || text.empty();
    if (!fits)
        changeMask([&](ShrEditMask& mask) { return fits = mask.paste(text); });
    if (!fits && rfFormHabits(m_instance).refusalsExplain())
        rfShowMessage(m_instance, rfLoadMessage(RFMessage::itemNotValid, text));
}

// Changes the value by the arrows. In a date, the part with the cursor stays selected. A number is selected as a whole,
// so that typing replaces it.
void RFInPlaceEditor::spin(int steps) {
    const Item item = m_item;
    changeMask([steps](ShrEditMask& mask) { return mask.spin(steps); });
    // The item is checked first, because changeMask() stores the value and the editor may be
    // elsewhere afterwards.
    if (rfFormHabits(m_instance).arrivalSelectsText() && staysAt(item) && isNumberMasked())
        m_field.select({m_text.size(), 0});
}

// What stands in the field; nothing while that is no day.
std::optional<RFValue> RFInPlaceEditor::valueAtHand() const {
    return m_mask ? m_mask->value()
                  : rfReadTypedText(m_instance, m_instance.columns->currentRow, column(), m_field.text());
}

void RFInPlaceEditor::takeDay(const RFDateTime& day) {
    if (m_mask)
        return changeMask([&](ShrEditMask& mask) { return mask.pickDate(day); });
    const RFValueType type = m_instance.columns->columns[size_t(column().column)].type;
    const std::optional<RFValue> before = valueAtHand();
    // The calendar knows only days, so the time of the old value is kept: 14:30 on one day stays
    // 14:30 on the picked one. Without a readable old value, only the date is taken.
    const RFDateTime picked = before && !before->isNull() ? day.withTimeOf(before->view().dateTime) : day.dateOnly();
    replace({0, m_field.text().size()},
            rfInstanceFormatItem(m_instance, m_instance.columns->currentRow,
                                 RFValueView::ofDateTime(picked.withMidnight(), type), column()));
}

void RFInPlaceEditor::openCalendar() {
    if (m_rect.isEmpty())
        return;
    static const RFEditMaskSettings kUsual;
    const auto* const own = column().editAs<RFEditMaskSettings>();
    const RFEditMaskSettings& settings = own ? *own : kUsual;
    const auto color = [](int32_t stored) { return rfResolveColor(uint32_t(stored)); };
    const RFCalendarColors& colors = settings.calendar;
    const int32_t all[] = {colors.text, colors.background, colors.titleText, colors.titleBackground,
                           colors.trailingText};
    // Fixed colours would not match a dark desktop.
    const CVDesktopColors onDesktop(std::ranges::all_of(all, rfIsSystemColor));
    // Called when a day is picked, long after this method has returned. The handle is therefore
    // looked up before anything of the editor is touched, and the order of the conditions matters.
    const auto picked = [window = m_control.handle(), item = m_item, this](CVDay day) {
        rfWithoutExceptions([&] {
            if (rfFindWindow(window) && staysAt(item) && m_plan.hasCalendar)
                takeDay(RFDateTime::date(day.year, day.month, day.day));
        });
    };
    m_calendar = std::make_unique<CVCalendar>(*m_control.window(),
                                              CVCalendarColors{color(colors.text), color(colors.background),
                                                               color(colors.titleText), color(colors.titleBackground),
                                                               color(colors.trailingText)},
                                              picked);
    std::optional<CVDay> shown;
    // An empty or unreadable item leaves shown without a day, so the calendar opens with none
    // given.
    if (const std::optional<RFValue> value = valueAtHand(); value && !value->isNull()) {
        const RFDateTime date = value->view().dateTime;
        shown = CVDay{date.year(), date.month + 1, date.day};
    }
    const CVRect place = rfPlaceDropDown(*m_control.window(), m_rect.grown(1, 1), m_calendar->size(),
                                         settings.isCalendarRight || m_plan.startsAtRight);
    const CVRect button = rfLayOutDropDown(m_instance, m_rect, false, m_plan.isButtonAtLeft).button;
    const CVPoint corner = m_control.window()->toScreen({button.left, button.top});
    m_calendar->open({place.left, place.top}, shown, CVRect::at(corner.x, corner.y, button.width(), button.height()));
}
