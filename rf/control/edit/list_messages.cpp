// A list box as hosts and dialogs drive it by numbered messages.
#include "include/rowframe/editing.h"
#include "rf/control/edit/list_box.h"
#include "rf/control/message_table.h"

namespace {

using List = RFListBoxCtrl;
using Answer = int64_t;

// The search begins at the start entry itself, so a start of 3 compares entry 3 first, and it does
// not go round to the top. Texts must match exactly, letter case included. A start of -2 hands the
// search to findAmongAll instead; any other negative start means entry 0.
Answer findExact(List& list, RFParameter start, RFParameter text) {
    constexpr int kAmongAll = -2;
    if (text.text().empty())
        return -1;
    if (start.number() == kAmongAll)
        return list.findAmongAll(text.text());
    for (int index = std::max(0, start.number()); index < list.count(); ++index)
        if (list.text(index) == text.text())
            return index;
    return -1;
}

// An index outside the list, such as -1 or count(), stands for the current entry. The host passes
// no size, so its buffer must have room for RF_LIST_TEXT_LENGTH characters: the text is cut to one
// less, which leaves a place for the end mark. Without a current entry the answer is -1, and an
// empty text is copied.
Answer giveText(List& list, RFParameter which, RFParameter buffer) {
    if (!buffer)
        return -1;
    const int index = which.number() >= 0 && which.number() < list.count() ? which.number() : list.current();
    const std::u16string text = index < 0 ? u"" : list.text(index).substr(0, RF_LIST_TEXT_LENGTH - 1);
    rfCopyEndedToHost(text, buffer.address<char16_t>(), text.size() + 1);
    return index < 0 ? -1 : Answer(text.size());
}

// Only a single letter is looked for from the top again.
Answer findNext(List& list, std::u16string_view prefix) {
    // With no current entry, current() is -1 and the search begins at entry 0.
    const int found = list.findPrefix(prefix, list.current() + 1);
    return found < 0 && prefix.size() == 1 ? list.findPrefix(prefix, 0, list.current()) : found;
}

// The answer and the selection differ on purpose: a text "Ber" that finds "Berlin" gives the index
// of that entry but takes the selection away, because the entry is selected only when its whole
// text is equal.
Answer selectPrefix(List& list, RFParameter start, RFParameter text) {
    if (text.text().empty())
        return -1;
    const int found = list.findPrefix(text.text(), start.number());
    list.select(found >= 0 && list.text(found) == text.text() ? found : -1);
    return found;
}

Answer select(List& list, RFParameter index, RFParameter) {
    if (index.number() >= list.count())
        return -1;
    list.select(index.number());
    return 0;
}

Answer reveal(List& list, RFParameter index, RFParameter) {
    if (index.number() >= list.count())
        return -1;
    // A negative index passes the check above and removes the selection instead of scrolling.
    index.number() < 0 ? list.select(-1) : list.reveal(index.number());
    return 0;
}

Answer scroll(List& list, RFParameter step, RFParameter) {
    using enum CVScrollStep;
    // The code in the low half of the number is the index into this table, so the order of the
    // steps must stay. The cast makes a negative code a large one, and codes from 8 on scroll
    // nothing.
    constexpr CVScrollStep kSteps[] = {lineBack, lineForward, pageBack, pageForward, position, position, start, end};
    if (const size_t code = uint16_t(step.low()); code < std::size(kSteps))
        list.scrolled(CVBar::vertical, kSteps[code], step.high());
    return 0;
}

constexpr RFMessageRow<List> kMessages[] = {
    {RFLBM_ADDSTRING,
     [](List& list, RFParameter, RFParameter text) -> Answer {
         // The one text becomes both display and value, so text() and code() give the same for
         // such an entry.
         return list.add({std::u16string(text.text()), std::u16string(text.text())});
     }},
    {RFLBM_FINDSTRINGEXACT, findExact},
    {RFLBM_GETCOUNT, [](List& list, RFParameter, RFParameter) -> Answer { return list.count(); }},
    {RFLBM_GETCURSEL, [](List& list, RFParameter, RFParameter) -> Answer { return list.current(); }},
    {RFLBM_GETTEXT, giveText},
    {RFLBM_RESETCONTENT, [](List& list, RFParameter, RFParameter) -> Answer { return list.clear(), 0; }},
    {RFLBM_SETCURSEL, select},
    {RFLBM_SORT, [](List& list, RFParameter, RFParameter) -> Answer { return list.sort(), 0; }},
    {RFLBM_FINDCHAR, [](List& list, RFParameter letter,
                        RFParameter) { return findNext(list, std::u16string(1, char16_t(letter.value))); }},
    {RFLBM_SELECTPREFIX, selectPrefix},
    {RFLBM_SHOWINDEX, reveal},
    {RFLBM_FINDPREFIX, [](List& list, RFParameter, RFParameter text) { return findNext(list, text.text()); }},
    {RFLBM_SETFILTER,
     [](List& list, RFParameter text, RFParameter) -> Answer { return list.setFilter(text.text()), 0; }},
    {RF_WM_VSCROLL, scroll},
    {RF_WM_MOUSEWHEEL,
     [](List& list, RFParameter angle, RFParameter) -> Answer { return list.turnWheel(angle.high()), 0; }},
    {RF_WM_MOUSEACTIVATE, [](List&, RFParameter, RFParameter) -> Answer { return 3; }},
};

} // namespace

// Mouse events are taken out before the table is asked and answer 0 whatever mouseUsed returns. No
// member may be read after that call.
int64_t RFListBoxCtrl::WindowProc(uint32_t message, int64_t first, int64_t second) {
    // A click may end the list.
    if (const auto event = rfMouseEventOf(message, {first}, {second}))
        return mouseUsed(*event), 0;
    return rfDispatch<List>(kMessages, *this, message, first, second);
}
