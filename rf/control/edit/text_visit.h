// Decides what the keys do in a text. When users come to an item, its text is selected as a whole, and typing replaces
// it. After F2, an arrow key or a second click, the cursor is in the text and corrects it. Every editor reports keys
// and clicks here and asks for the meaning of each key. It needs no window. docs/editing.md lists the keys.
#pragma once

#include "platform/windows/editor.h"

#include <chrono>

// The text and its selection when a key is pressed.
struct RFTextAtHand {
    enum class Room : uint8_t {
        none,    // nothing is typed: the text is chosen from a list
        line,    // for one
        growing, // one line at first, more when the text needs them
        lines,   // for several
    };
    Room room = Room::line;
    std::u16string text = {};
    CVSelection selected = {};
    bool showsLines = false; // several lines are shown, or have room
    bool isReadOnly = false, isRightToLeft = false;
    bool isPending = false;        // typed, but not accepted into the row yet
    bool isMeantOnArrival = false; // the whole text is selected on arrival. Older hosts put the cursor into it

    bool isAllSelected() const { return selected.start() == 0 && selected.end() == text.size(); }
    bool isCaretAtEnd() const { return selected == CVSelection{text.size(), text.size()}; }
    bool hasBreak() const { return text.find_first_of(u"\r\n") != text.npos; }
};

enum class RFKeyMeaning : uint8_t {
    ofText,     // the field does what it does everywhere
    lineBehind, // begins a new line behind the text, which was selected as a whole
    endOfText,  // to the beginning or the end of all of it
    leadsOn,    // to another item, row or page
    nextItem,   // the arrow key behind a newly typed value goes on to the next item
    leftOut,    // was meant for a next item that does not exist
};

void rfGoToEndOfText(CVEditor& field, CVKey key); // Home or End

class RFTextVisit {
public:
    void arrive();                                                  // by a key, a click or a button
    void goIn();                                                    // to a place in the text
    void hear(const CVKeyStroke& stroke, const RFTextAtHand& text); // a key that the text gets
    void noteEdited();                                              // the text has changed, by whatever key or menu
    // A key should have led to another item, but there is none: typed letters wait until the user goes to an item, or
    // into this text.
    void findNothing();
    void leaveOut() { m_hasLeftOut = true; } // a key was left out: waiting letters, or a key that corrects them
    bool hasLeftOut() const { return m_hasLeftOut; }

    // A press of the mouse. True when it selects the whole text, as the first click on the item does, and a double or
    // triple click. False when it puts the cursor into the text. `isOneValue`: a double click selects a number or date
    // as a whole, and not a part of it.
    bool hearPress(const CVMouseEvent& press, const RFTextAtHand& text, bool isOneValue);
    void comeByClick() { m_clicks = Clicks::coming; }
    void forgetClicks() { m_clicks = Clicks::none; } // the user was at another item meanwhile
    // What was typed is the item's value now: the next click comes to that, as to any other.
    void noteAccepted();
    bool isAccepted() const { return m_isAccepted; }

    RFKeyMeaning meaningOf(const CVKeyStroke& stroke, const RFTextAtHand& text) const;
    bool isAtWork() const { return m_stage != Stage::arrived; }
    bool isOpened() const { return m_isOpened || isAtWork(); } // for a text: by F2, an arrow key or a double click
    bool isWaiting() const { return m_stage == Stage::waiting; }
    // The text counts as selected as a whole: the cursor was not put into it.
    bool isWhole(const RFTextAtHand& text) const;
    bool isInLines(const RFTextAtHand& text) const; // the cursor was put into a text of several lines

private:
    enum class Stage : uint8_t {
        arrived,
        replaced, // something was typed in the place of the text
        entered,  // the cursor was put into the text, which has not changed
        corrected,
        waiting,
    };
    enum class Clicks : uint8_t { none, coming, correcting };

    RFKeyMeaning meaningOfEnter(CVHeldKeys held, const RFTextAtHand& text) const;

    Stage m_stage = Stage::arrived;
    bool m_hasLeftOut = false;
    bool m_hasTyped = false, m_isAccepted = false;
    bool m_isOpened = false; // also by a double click, which selects the whole text, or an arrow in an empty one
    Clicks m_clicks = Clicks::none;
    std::chrono::steady_clock::time_point m_doubleClickedAt; // a double click that selected the whole text
};
