// The editor of a report's window. It is placed over the current item while that is in view, shows its text as its edit
// style says, and passes on typed text. The valid text is that of the model (typed_text.h). Functions that fire events
// throw RFInvalidObjectException when the host has destroyed the report.
#pragma once

#include "rf/control/edit/choice_list.h"
#include "rf/control/edit/editor_plan.h"
#include "rf/control/edit/keyboard_layouts.h"
#include "rf/control/edit/text_visit.h"
#include "rf/control/handles.h"
#include "rf/control/letter_pace.h"
#include "rf/engine/render/marks.h"
#include "rf/engine/rows/current/typed_text.h"

class CVCalendar;
class RFCodeTable;
class RFRowframeCtrl;
class RFTooltipWindow;

class RFInPlaceEditor final : public RFMessageTarget, private CVEditorOwner {
public:
    explicit RFInPlaceEditor(RFRowframeCtrl& control);
    ~RFInPlaceEditor() override;
    void end(); // removes the editor and its list from the table of handles

    // Called for every change of the report. The editor is brought up to date once, before it is shown or used.
    void noticeChange();
    void followIfDue();
    void follow();
    bool hasItem() const { return bool(m_item.object); } // one that is edited with a text
    CVEditor& field() { return m_field; }
    void finishComposing();                        // before users leave the item
    bool revert();                                 // to the item's value. False when there was nothing to take back
    void announceRichLeaving(bool atOnce = false); // if the item is one of rich text (editor_rich_text.cpp)

    // Keys (editor_keys.cpp)
    bool takeKey(const CVKeyStroke& stroke); // true when the field is not to get it
    void type(std::u16string_view text);
    void replaceSelection(std::u16string_view text); // the same without any search
    // In a list without typing, chooses the entry with the whole text.
    void replace(CVSelection range, std::u16string_view text);
    void run(CVEditCommand command);
    bool canUndo() const;
    bool isInsideText() const;      // see RFRowframeCtrl::isInsideText
    bool isAtWork() const;          // the user has typed here, or put the cursor into the text
    bool lettersWait() const;       // typed letters wait until the user goes to an item, or into this text
    void findNoNextItem(CVKey key); // the key should have led to another item, but there is none
    void forgetClicks() { m_visit.forgetClicks(); }
    void explain(std::u16string_view text); // shows a note beside the item and lets a screen reader say it
    void beginAnew();                       // selects the text as on arrival
    // After a click on a button or a heading, who types on means another number or date, but goes on with a text.
    void noteClickElsewhere();
    bool enterText();                          // behind its end
    bool isAtCell() const;                     // a cell of a grid is selected as a whole
    bool pasteCells(std::u16string_view text); // false for a text that the item takes by itself
    bool erase();                              // the selected text, or the chosen entry
    int64_t WindowProc(uint32_t message, int64_t first, int64_t second) override; // editor_messages.cpp

    // Lists (editor_list.cpp)
    void click(CVPoint point, bool hasArrived); // on the current item
    void releaseList();                         // the button of the mouse, which had been pressed on it
    bool isListOpen() const { return m_list && m_list->isOpen(); }
    bool toggleDropDown(); // a list or a calendar; false when there is none
    void openList();
    void closeList();
    void endSearch(); // the list shows all its entries again
    bool turnListWheel(int angle);
    uint32_t listHandle() const; // of a plain list; 0 for none
    void pickCurrentEntry();
    void pickCode(std::u16string_view code);    // and closes the list
    std::optional<std::u16string> chosenCode(); // of the entry that the list has marked
    bool hasPicked() const;                     // an entry, and not confirmed it yet

private:
    struct Item {
        RFObjectRef object;
        int32_t rowId = 0;
        bool operator==(const Item& other) const { return object.get() == other.object.get() && rowId == other.rowId; }
    };
    // The last key, for the search that follows it
    enum class Typing { none, erasing, adding };

    void prepareForInput() override;
    bool keyPressed(const CVKeyStroke& stroke) override;
    bool mouseUsed(const CVMouseEvent& event) override;
    void edited() override;
    void caretMoved() override;
    void scrolled() override;
    void commanded(CVEditCommand command) override;

    const RFColumnGob& column() const;
    void followTo(const RFColumnGob&, const RFEditorPlan&);
    bool staysAt(const Item& item); // after an event
    void leave();
    void load(bool isArriving);
    void forgetAcceptedTyping();
    void place();
    bool growsWithText() const;
    void showAllLines();
    void applyLook();
    std::optional<CVRect> itemRect();
    void store(std::u16string text, std::optional<std::u16string> code);
    bool announceEdit();
    void announceRichEdit(size_t sizeBefore);

    bool takePastedCells(std::u16string_view text);
    RFTextAtHand textAtHand() const;
    RFKeyMeaning meaningOf(const CVKeyStroke& stroke) const;
    bool isAllSelected() const { return textAtHand().isAllSelected(); }
    bool leadOn(const CVKeyStroke& stroke);
    bool keepWaiting(const CVKeyStroke& stroke);
    std::u16string lettersInNote() const;
    void tellWaitingLetters();
    void addWaitingLetters();
    void tellLostLetters(); // the user has moved on, and the waiting letters are dropped
    void dropNote();        // that explain() has shown
    void tellLackOfRoom();
    void letLettersWait();
    bool pressInText(const CVKeyStroke& stroke);
    bool mayBeEmptied() const;
    bool eraseChoice();
    bool mayBeContinued() const;
    bool changeValue(const CVKeyStroke& stroke);
    bool changeValueByArrow(int direction, CVHeldKeys held);
    bool forward(const CVKeyStroke& stroke);

    const RFCodeTable& listedCodes() const;
    void makeList();
    void placeList();
    void hideList(); // nobody has confirmed the choice
    void toggleList();
    void pressList();
    int entryOfText() const; // the entry that equals the text; -1 for none
    void showEntryOfText();
    void stepList(int direction);
    void searchList(std::u16string_view typed);
    void lookFor(std::u16string word);
    void refuseWord();
    bool hasUnknownWord() const; // that was typed
    bool shortenUnknownWord();
    void suggest(Typing typing);
    void clickText(CVPoint point, bool hasArrived);
    void pick(int index, RFAcceptance purpose = RFAcceptance::choosing);
    void choose(std::u16string text, std::u16string code, RFAcceptance purpose);

    // Masks (editor_mask.cpp)
    void loadMask();
    bool isNumberMasked() const;
    void showMask();
    void changeMask(const std::function<bool(ShrEditMask&)>& change);
    void typeIntoMask(std::u16string_view text);
    bool pressInMask(const CVKeyStroke& stroke);
    void runInMask(CVEditCommand command);
    void pasteIntoMask(const std::u16string& text);
    void spin(int steps);
    std::optional<RFValue> valueAtHand() const;
    void takeDay(const RFDateTime& day);
    void openCalendar();

    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    CVEditor m_field;
    RFColumnLayouts m_layouts;
    bool m_isDue = false, m_isPosted = false, m_isFollowing = false;

    Item m_item;
    uint32_t m_arrivals = 0; // as of the scroll service, when the text was selected
    RFEditorPlan m_plan;
    std::u16string m_text;       // of the model, that the field stands for
    CVSelection m_selected;      // in that text
    CVRect m_rect;               // of the item, as last placed: what is in view of it
    std::optional<int> m_hidden; // pixels of it above the view; nothing when the field is not scrolled so yet
    Typing m_typing = Typing::none;
    RFTextVisit m_visit;
    std::u16string m_waiting;                // letters that were typed behind the last item
    std::unique_ptr<RFTooltipWindow> m_hint; // the note that explain() shows
    int m_noteRow = -1;                      // where it was shown

    std::unique_ptr<RFChoiceList> m_list;
    bool m_opensAtRelease = false;
    std::u16string m_listed; // the code table that a plain list was filled from
    std::u16string m_search;
    RFLetterPace m_letterPace;

    std::unique_ptr<ShrEditMask> m_mask;
    std::unique_ptr<CVCalendar> m_calendar;
};
