// What people expect of a form and older hosts do not know. A window has these habits by RF_EX_FORM_HABITS; without
// them keys, texts and updates go on as hosts have always known them. Each habit is a question of its own, so whoever
// changes one finds all that goes by it.
#pragma once

#include "rf/engine/report/instance.h"

class RFFormHabits {
public:
    void turnOn(bool hasWindow) {
        m_areWanted = true;
        m_areOn = hasWindow;
    }

    // Where the keys work
    bool arrivalSelectsText() const { return m_areOn; } // and what is typed takes the place of all of it
    bool retrievesKeepPlace() const { return m_areOn; } // when they bring its record again
    bool clicksEnterNotes() const { return m_areOn; }   // of several lines: the cursor goes where the click was
    bool emptyLinesGo() const { return m_areOn; }       // from the end of a text, where its field grows
    bool endLeadsToNewRow() const { return m_areOn; }   // from the last row, where a button appends rows
    bool arrowsLeaveText() const { return m_areOn; }    // they belong to the rows, unless a list is open
    bool f2EntersText() const { return m_areOn; }
    bool enterTakesListEntry() const { return m_areOn; }       // and stays at the item
    bool sharedLettersPressNothing() const { return m_areOn; } // with Alt, when several buttons have the same one
    bool listsFindEmptyItems() const { return m_areOn; }       // in query mode: they have an entry for no value
    bool choicesAreErased() const { return m_areOn; } // by Delete, from a closed list or a box, which no click empties
    bool lettersPressNothing() const { return m_areOn; }   // where no text takes them; with Alt they do
    bool branchesKeepKeys() const { return m_areOn; }      // of a tree: a marked branch has the keys, not a row in it
    bool keysBringPlaceBack() const { return m_areOn; }    // into view, before they change anything there
    bool cardsFollowView() const { return m_areOn; }       // the record that fills the window becomes the current one
    bool cardsKeepKeys() const { return m_areOn; }         // Enter and the arrows never lead to another record
    bool tabStaysOnCard() const { return m_areOn; }        // that fills the window: the next one is another record
    bool enterBeginsLines() const { return m_areOn; }      // when no field follows and the text has room for them
    bool closedItemsTakeClicks() const { return m_areOn; } // then no other item gets what is typed next
    bool emptyPlacesTakeClicks() const { return m_areOn; } // the same where there is no item at all
    bool labelsLeadToFields() const { return m_areOn; }    // by a click
    bool choicesWaitForRelease() const { return m_areOn; } // so that a drag over check boxes turns none
    bool previewsAreRead() const { return m_areOn; }       // the arrow keys scroll, and change nothing in the report
    bool pagesOverlap() const { return m_areOn; }          // by a line of text, within a row
    bool zoomKeepsView() const { return m_areOn; }
    bool firstPaneStays() const { return m_areOn; } // of a split window: the keys scroll the second one

    // Values
    bool datesAreEditedAsShown() const { return m_areOn; }
    bool datesHaveCalendars() const { return m_areOn; }   // by a key: no arrow takes room from the text
    bool goingOnAcceptsText() const { return m_areOn; }   // also where there is nothing to go to
    bool newNumbersAreClosed() const { return m_areOn; }  // that the database gives when a row is saved
    bool missingValuesMayWait() const { return m_areOn; } // until somebody saves
    bool textsAreNotCut() const { return m_areOn; }       // while they are typed, but refused
    bool emptiedTextsAreNull() const { return m_areOn; }  // where the column may be null
    bool percentsAreTyped() const { return m_areOn; }     // where they are seen: 18 is 18%
    bool valuesAreNotRounded() const { return m_areOn; }  // but refused
    bool wordsAreNoCodes() const { return m_areOn; }      // where a list shows words, no text means a code behind them
    bool wordsHaveAnyLetters() const { return m_areOn; }  // capitals or small ones, where a list takes its words alone
    bool choicesAreJudgedLate() const { return m_areOn; } // when people leave a list, not while they go through it
    bool listsShowNamesakes() const { return m_areOn; }   // several entries of one name, each with its own value
    bool refusalsExplain() const { return m_areOn; }      // what would pass
    bool changesAreTakenBack() const { return m_areOn; }  // by Ctrl+Z, until they are saved
    bool joinedItemsFollow() const { return m_areOn; }    // what is typed, before the rows are read again
    bool hostsKeepRecords() const { return m_areOn; }     // a host may refuse that a user deletes or replaces one
    bool readOnlyRowsStay() const { return m_areOn; }     // and no button adds others to them
    bool refusedRowsSpareOthers() const { return m_areOn; } // in an update
    bool savesBehind() const { return m_areOn; }            // while people type on
    bool unsavedRowsAreMarked() const { return m_areOn; }
    bool searchesFindRows() const { return m_areOn; } // when the search form is left, without a further button
    bool newRecordsEndQuery() const { return m_areOn; }
    bool keysPressSave() const { return m_areOn; }      // the report's own button, by Ctrl+S
    bool keysFindTexts() const { return m_areOn; }      // among all that is shown
    bool headingsSortRows() const { return m_areOn; }   // by a click
    bool buttonsStayInGrids() const { return m_areOn; } // when the column above them is hidden, moved or widened

    // Sort orders and lists, which people also choose where there is no window
    bool changedStylesAreUsual() const { return m_areWanted; } // by a request, as by a definition
    bool columnsSortByWords() const { return m_areWanted; }    // not by the codes behind them
    bool groupsStayWhole() const { return m_areWanted; }       // whatever their rows are sorted by

    // Where nobody sees the rows
    bool keptRowsComeBack() const { return m_areWanted && !m_areOn; } // that a database does not let anybody delete

    // Cells
    bool cellsAreMarkedAsText() const { return m_areOn; } // in its colours, and from anywhere in a cell on
    bool markedCellsAreErased() const { return m_areOn; } // by Delete, and their rows by the button that deletes
    bool cellsArePasted() const { return m_areOn; }       // and copied, as spreadsheets do

    // What people see and hear
    bool openFieldsHaveFrames() const { return m_areOn; }   // in a window, where the definition draws none
    bool fieldsKeepTheirHeight() const { return m_areOn; }  // when they are empty, for there somebody may write
    bool emptyBoxesAreUndecided() const { return m_areOn; } // whoever is not asked has not said no
    bool branchesOpenForNewRows() const { return m_areOn; } // somebody is about to write there
    bool branchesOpenForPlace() const { return m_areOn; }   // when the current row moves into a closed branch
    bool branchesOutlastSorting() const { return m_areOn; } // as somebody has opened and closed them
    bool dialogsShowHeadings() const { return m_areOn; }    // not the names of columns
    bool readersHearLabels() const { return m_areOn; }      // not the names of objects
    bool filesAreForOthers() const { return m_areOn; }      // in the encoding that other programs open right away
    bool closedWindowsWait() const { return m_areOn; }      // until what is in them is saved or given up
    bool writersSeeTheirReach() const { return m_areOn; }   // in a letter: how many rows share its text

private:
    bool m_areWanted = false, m_areOn = false;
};

inline const RFFormHabits& rfFormHabits(const RFInstance& instance) {
    static constexpr RFFormHabits kNone;
    const RFFormHabits* habits = instance.states.find<RFFormHabits>();
    return habits ? *habits : kNone;
}
