// The message for a row that the database has refused.
#include "platform/desktop/kept_input.h"
#include "platform/dialogs/user.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/engine/objects/columns/record_name.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// "id 7, line 2"
std::u16string keyOf(const RFColumnTable& table, const RFDataBuffer& rows, int index) {
    // Column numbers start at 1. A table without key columns gives an empty text, and the caller
    // then leaves out the brackets.
    std::u16string text;
    for (int column = 1; column < table.count(); ++column)
        if (rfIsKey(table.columns[size_t(column)]))
            text += (text.empty() ? u"" : u", ") + table.columns[size_t(column)].name + u" " +
                    rows.item(index, column, true).asText();
    return text;
}

std::u16string countedRows(int count) {
    return count == 1 ? u"1 other row" : rfFormatMessage(u"%d other rows", {count});
}

void goTo(RFInstance& instance, int index, int column) {
    if (CVKeptInput::isWaiting()) // who types on stays where they are
        return;
    // The index counts from 0, the current row from 1. Moving there can end the report, so this is
    // checked before the display is used, and again before the caller goes on.
    rfSetCurrentItem(*instance.report, index + 1, column);
    instance.stopIfEnded();
    instance.display->scrollToCurrentItem();
    instance.stopIfEnded();
}

std::u16string titleOf(const RFInstance& instance) {
    return instance.messageTitle.empty() ? rfLoadMessage(RFMessage::errorTitle) : instance.messageTitle;
}

// With 1 saved and 2 refused this gives "1 other row is saved. 2 other rows are refused, too."
// With neither it is empty, and the caller trims what is left.
std::u16string whatBecameOfOthers(int saved, int refused) {
    const std::u16string text = saved > 0 ? countedRows(saved) + (saved == 1 ? u" is saved." : u" are saved.") : u"";
    if (refused == 0)
        return text;
    return text + (text.empty() ? u"" : u" ") + countedRows(refused) +
           (refused == 1 ? u" is refused, too." : u" are refused, too.");
}

} // namespace

// Gives the first half of a message, without the reason. The text is empty when the row is gone,
// which rfRefusedRowDialog takes as its sign to show the bare reason. For the primary row at index
// 2 with the key id 7 and no record name, it is "Row 3 (id 7) cannot be saved".
std::u16string rfWhatIsRefused(RFInstance& instance, const RFRefusedRow& refused) {
    const RFColumnTable& table = *instance.columns;
    const RFDataBuffer& rows = *table.buffer(int(refused.buffer));
    const int index = rows.FindRowById(refused.id);
    if (!rows.isRow(index)) // a host may have removed it
        return {};
    const bool isShown = refused.buffer == RFBufferKind::primary, isDeleted = refused.buffer == RFBufferKind::deleted;
    const std::u16string name = rfRecordName(instance, rows, index);
    // The key is only a substitute for a name, and it is left out for new rows.
    const std::u16string key = rows.row(index).isNew() || !name.empty() ? u"" : keyOf(table, rows, index);
    // The closing quote depends on the buffer: a shown or deleted row gives "Smith" in quotes, a
    // row of another buffer adds ", which is hidden," after the quote.
    const std::u16string text = !name.empty() ? u'"' + name + (isShown || isDeleted ? u"\"" : u"\", which is hidden,")
                                : isShown     ? rfFormatMessage(u"Row %ld", {index + 1})
                                : isDeleted   ? std::u16string(u"A row")
                                              : std::u16string(u"A hidden row");
    return text + (key.empty() ? u"" : u" (" + key + u")") + (isDeleted ? u" cannot be deleted" : u" cannot be saved");
}

// True only when the user gives up the row or its change. It does not alter the row itself: the
// caller has to act on the answer.
bool rfRefusedRowDialog(RFInstance& instance, const RFRefusedRow& refused) {
    std::u16string text = rfWhatIsRefused(instance, refused);
    // Without a row there is nothing to give up, so the answer is false.
    if (text.empty())
        return rfShowMessage(instance, refused.reason), false;
    const RFDataBuffer& rows = *instance.columns->buffer(int(refused.buffer));
    const int index = rows.FindRowById(refused.id);
    const bool isShown = refused.buffer == RFBufferKind::primary, isDeleted = refused.buffer == RFBufferKind::deleted;
    const bool isNew = rows.row(index).isNew();
    text += u":\n\n" + refused.reason + u"\n\n";
    const std::u16string_view button = isNew ? u"&Remove the Row" : isDeleted ? u"&Keep the Row" : u"&Undo Its Changes";
    // othersSaved has a value only when the fate of the other rows is known, and 0 is such a
    // value. If there were no others, trimming removes the blank line that follows the reason.
    if (refused.othersSaved)
        text = ShrTrim(text + whatBecameOfOthers(*refused.othersSaved, refused.othersRefused));
    else
        text += isNew       ? u"Nothing was saved yet. Without this row the others can be saved."
                : isDeleted ? u"Nothing was saved yet. If it is kept, the others can be saved."
                            : u"Nothing was saved yet. If this row is read anew without its changes, the others can be "
                              u"saved.";
    // The index belongs to the refused row's own buffer. Only in the primary buffer does it also
    // name a row that can be made current.
    if (isShown)
        goTo(instance, index, refused.column);
    const bool givesUp = cvShowMessageBoxWith(button, titleOf(instance), text);
    // The report can end while the box is open, so nothing of the instance is used before this
    // check.
    instance.stopIfEnded();
    // Adds 1 when the user gives up, else 0.
    instance.states.of<RFGivenUpRows>().count += givesUp;
    return givesUp;
}

RFConflictAnswer rfConflictDialog(RFInstance& instance, const RFRefusedRow& refused, int others) {
    std::u16string text = rfWhatIsRefused(instance, refused) + u":\n\n" + refused.reason;
    std::u16string buttons = u"&Keep Mine\n&Take Theirs";
    // These two buttons come last, so the numbers of the first two are the same with and without
    // them.
    if (others > 0) {
        text += u"\n\nSomebody else has changed " + countedRows(others) + u", too.";
        buttons += u"\nKeep &All of Mine\nTake A&ll of Theirs";
    }
    goTo(instance, instance.columns->buffer(refused.buffer).FindRowById(refused.id), refused.column);
    const int answer = cvOfferButtons(buttons, titleOf(instance), text);
    instance.stopIfEnded();
    // The number of the chosen button is the answer, so the order of the buttons must match the
    // values of RFConflictAnswer.
    return RFConflictAnswer(answer);
}
