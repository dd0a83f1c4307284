// Whether somebody has gone into a text, or has only come to it, and what the keys mean there. Every editor tells it
// what happens and asks it about each key. It needs no window: the answer rests on the text and on what was done in it,
// never on other rows. docs/editing.md has the same as a table.
#pragma once

#include "platform/windows/editor.h"

#include <chrono>

// What a key finds.
struct RFTextAtHand {
    enum class Room : uint8_t {
        none,    // for typing: a word that was chosen from a list
        line,    // for one
        growing, // for one at first: a name may stand there as well as a remark
        lines,   // for several
    };
    Room room = Room::line;
    std::u16string text = {};
    CVSelection selected = {};
    bool showsLines = false; // several, or room for them
    bool isReadOnly = false, isRightToLeft = false;
    bool isPending = false;        // typed, and not in its row yet
    bool isMeantOnArrival = false; // all of it. Older hosts put the cursor into the text

    bool isAllSelected() const { return selected.start() == 0 && selected.end() == text.size(); }
    bool isCaretAtEnd() const { return selected == CVSelection{text.size(), text.size()}; }
    bool hasBreak() const { return text.find_first_of(u"\r\n") != text.npos; }
};

enum class RFKeyMeaning : uint8_t {
    ofText,     // the field does what it does everywhere
    lineBehind, // a line begins behind the text, for all of that was meant
    endOfText,  // to the beginning or the end of all of it
    leadsOn,    // to another item, row or page
    nextItem,   // behind a new value, where no letter follows
    leftOut,    // meant for an item that was not there
};

void rfGoToEndOfText(CVEditor& field, CVKey key); // Home or End

class RFTextVisit {
public:
    void arrive();                                                  // by a key, a click or a button
    void goIn();                                                    // to a place in the text
    void hear(const CVKeyStroke& stroke, const RFTextAtHand& text); // a key that the text gets
    void findNothing(); // where a key was to lead: letters wait until somebody goes to an item, or into this one
    void leaveOut() { m_hasLeftOut = true; } // letters, and then what ends or corrects them
    bool hasLeftOut() const { return m_hasLeftOut; }

    // False for a press that goes into the text. Who clicks on an item that a key has led to comes to it, too, and so
    // does who clicks there twice or three times. A part of a number or a date is never a word to be corrected.
    bool hearPress(const CVMouseEvent& press, const RFTextAtHand& text, bool isOneValue);
    void comeByClick() { m_clicks = Clicks::coming; }
    void forgetClicks() { m_clicks = Clicks::none; } // somebody was elsewhere meanwhile

    RFKeyMeaning meaningOf(const CVKeyStroke& stroke, const RFTextAtHand& text) const;
    bool isAtWork() const { return m_stage != Stage::arrived; }
    bool isWaiting() const { return m_stage == Stage::waiting; }
    bool isWhole(const RFTextAtHand& text) const;   // all of it is meant: nobody has gone into it
    bool isInLines(const RFTextAtHand& text) const; // somebody has, and there is more than one

private:
    enum class Stage : uint8_t {
        arrived,
        replaced, // something was typed in the place of the text
        entered,  // the text is as it was
        corrected,
        waiting,
    };
    enum class Clicks : uint8_t { none, coming, correcting };

    RFKeyMeaning meaningOfEnter(CVHeldKeys held, const RFTextAtHand& text) const;

    Stage m_stage = Stage::arrived;
    bool m_hasLeftOut = false;
    Clicks m_clicks = Clicks::none;
    std::chrono::steady_clock::time_point m_doubleClickedAt; // to come to the item
};
