/*
 * Keeps track of how far the user has gone into a text, and derives from it what the next key
 * means. Arrivals, keys, edits and clicks move m_stage and a few flags, while meaningOf and
 * isWhole only read them. An editor therefore has to ask for the meaning of a key before it
 * reports that key with hear, or the answer would rest on the stage after it. The click state is
 * kept apart from the stage, because a click may select the whole text again in the midst of a
 * correction.
 */
#include "rf/control/edit/text_visit.h"

#include "rf/control/actions.h"

#include <algorithm>
#include <utility>

namespace {

using enum RFKeyMeaning;

// Pasting and the decimal key count as typing even when the stroke carries no text.
bool isTyping(const CVKeyStroke& stroke) {
    return !stroke.text.empty() || stroke.key == CVKey::decimal ||
           rfActionOfKey(stroke.key, stroke.held) == RFAction::paste;
}

} // namespace

// The time of the last double click is left alone, so a third click soon after it is still
// recognized.
void RFTextVisit::arrive() {
    m_stage = Stage::arrived;
    m_hasLeftOut = m_isOpened = m_hasTyped = m_isAccepted = false;
    m_clicks = Clicks::none;
}

// Does nothing unless something was typed since the last call or arrival. Otherwise the next press
// counts as new in hearPress, even if the text is not selected as a whole.
void RFTextVisit::noteAccepted() {
    if (!std::exchange(m_hasTyped, false))
        return;
    m_isAccepted = true;
    m_clicks = Clicks::none;
}

void RFTextVisit::noteEdited() {
    m_hasTyped = true;
    // Text in the stage replaced stays there while typing goes on: it is still a new value, not a
    // correction.
    if (m_stage == Stage::entered)
        m_stage = Stage::corrected;
}

void RFTextVisit::goIn() {
    // Enter depends on this difference: at the end of a growing text that was merely entered it
    // begins a line, but after a correction it leaves the item.
    const bool isAtWorkInside = m_stage == Stage::replaced || m_stage == Stage::corrected;
    m_stage = isAtWorkInside ? Stage::corrected : Stage::entered;
    m_hasLeftOut = false;
}

void RFTextVisit::hear(const CVKeyStroke& stroke, const RFTextAtHand& text) {
    constexpr CVKey kCaretKeys[] = {CVKey::left, CVKey::right, CVKey::home, CVKey::end};
    const bool movesCaret = std::ranges::find(kCaretKeys, stroke.key) != std::end(kCaretKeys);
    // In an empty text that is not waiting, an arrow sets this flag but leaves the stage, so the
    // text can still count as a whole.
    m_isOpened |= movesCaret;
    m_isAccepted = false;
    m_hasTyped |= isTyping(stroke);
    // isWhole looks at the old stage and at the text before the key takes effect, so it must be
    // asked before m_stage changes.
    if (isTyping(stroke))
        m_stage = isWhole(text) ? Stage::replaced : Stage::corrected;
    else if (m_stage == Stage::waiting || (movesCaret && !text.text.empty()))
        goIn();
    m_hasLeftOut = false;
}

void RFTextVisit::findNothing() {
    m_stage = Stage::waiting;
    m_hasLeftOut = false;
}

bool RFTextVisit::hearPress(const CVMouseEvent& press, const RFTextAtHand& text, bool isOneValue) {
    constexpr std::chrono::milliseconds kNextOfSeveral{400};
    const auto now = std::chrono::steady_clock::now();
    const bool isSecond = press.action == CVMouseAction::doubleClicked;
    // The third click of a triple click comes as a plain press. The exchange clears the time, so
    // that one double click accounts for one third click at most.
    const bool isThird = !isSecond && now - std::exchange(m_doubleClickedAt, {}) < kNextOfSeveral;
    // The exchange stands first so that the flag is used up even when the whole text is selected.
    const bool isNew = std::exchange(m_isAccepted, false) || text.isAllSelected();
    const bool isFirst = m_clicks == Clicks::none && isNew && !text.isPending;
    // On a fresh item the first click selects everything, and a later single click puts the cursor
    // in. A double click selects everything after such a first click, but in a text being
    // corrected only if it is one value.
    const bool isComing = isSecond ? isOneValue || m_clicks == Clicks::coming : isFirst || isThird;
    m_clicks = isComing ? Clicks::coming : Clicks::correcting;
    if (isComing && isSecond)
        m_doubleClickedAt = now;
    // This must run before the stage is set below, since it would turn arrived into entered.
    goIn();
    m_isOpened = isSecond || isThird;
    if (isComing)
        m_stage = Stage::arrived;
    return isComing;
}

// In an empty text, the selection does not tell whether the cursor was put into it, so the keys decide. A text that was
// typed to replace the old one counts as a whole, unless it has a line break.
bool RFTextVisit::isWhole(const RFTextAtHand& text) const {
    if (!text.isMeantOnArrival)
        return false;
    const bool hasGoneIn = m_stage == Stage::entered || m_stage == Stage::corrected;
    // An empty text is trivially all selected, so that test does not count once the cursor went
    // in. If "abc" is selected completely during a correction, it is a whole again.
    return text.room == RFTextAtHand::Room::none || m_stage == Stage::waiting ||
           (text.isAllSelected() && (!hasGoneIn || !text.text.empty())) ||
           (m_stage == Stage::replaced && !text.hasBreak());
}

bool RFTextVisit::isInLines(const RFTextAtHand& text) const {
    return text.showsLines && !isWhole(text);
}

void rfGoToEndOfText(CVEditor& field, CVKey key) {
    const size_t end = key == CVKey::end ? field.plainText().size() : 0;
    field.select({end, end});
}

RFKeyMeaning RFTextVisit::meaningOf(const CVKeyStroke& stroke, const RFTextAtHand& text) const {
    switch (stroke.key) {
    case CVKey::tab:
    case CVKey::escape:
        return leadsOn;
    case CVKey::pageUp:
    case CVKey::pageDown:
    case CVKey::up:
    case CVKey::down:
        return isInLines(text) ? ofText : leadsOn;
    case CVKey::home:
    case CVKey::end:
        if (stroke.held.control)
            return isWhole(text) ? leadsOn : stroke.held.shift ? ofText : endOfText;
        // In a text of several lines that is selected as a whole, Home and End go to the ends of
        // the entire text, not of one line.
        return text.showsLines && isWhole(text) && text.isAllSelected() && !stroke.held.shift ? endOfText : ofText;
    case CVKey::enter:
        return meaningOfEnter(stroke.held, text);
    default:
        break;
    }
    // Backspace is left out only if letters were left out before it; otherwise it works on the
    // text.
    if (m_stage == Stage::waiting && (isTyping(stroke) || (m_hasLeftOut && stroke.key == CVKey::back)))
        return leftOut;
    // After typing "12" over an old value, the right arrow at its end goes to the next item. In a
    // right-to-left text the left arrow does so.
    const bool isBehind = m_stage == Stage::replaced && text.isPending && text.isCaretAtEnd() && isWhole(text);
    const bool isOnward = stroke.key == (text.isRightToLeft ? CVKey::left : CVKey::right) && stroke.held.areNone();
    return isBehind && isOnward ? nextItem : ofText;
}

// Enter in a growing text leaves the item after a correction, because names are corrected more often than they get a
// second line. It begins a line when the cursor was only put at the end of the text, or the text has lines already.
RFKeyMeaning RFTextVisit::meaningOfEnter(CVHeldKeys held, const RFTextAtHand& text) const {
    using enum RFTextAtHand::Room;
    if (m_hasLeftOut)
        return leftOut;
    if (text.room == none || text.room == line || text.isReadOnly)
        return leadsOn;
    // Only texts that can have several lines get here, as the others have returned above.
    if (held.alt || held.control)
        return isWhole(text) ? lineBehind : ofText;
    const bool hasNewValue = m_stage == Stage::replaced && !text.isAllSelected();
    if (isWhole(text) && !hasNewValue)
        return leadsOn;
    const bool writesOn = m_stage == Stage::entered && text.isCaretAtEnd();
    // In a growing text without breaks, Enter leaves after "Ann" was typed over the old value, but
    // writes on if the cursor was only put behind "Ann". With room for several lines both begin a
    // new line.
    return text.room == lines || writesOn || text.hasBreak() ? ofText : leadsOn;
}
