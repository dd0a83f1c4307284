// Scrolls a report in its window: down by rows, across by pixels or grid columns, in one pane or two. Keeps
// `instance.view`, the layout and the scroll bars consistent, and scrolls to the current item. Moving the view fires
// events, in which the host may destroy the report. Then RFInvalidObjectException is thrown.
#pragma once

#include "platform/desktop/timer.h"
#include "platform/draw/geometry.h"
#include "platform/windows/scrolling.h"

#include <cstdint>

class CVWindow;
class RFGob;
class RFPreview;
struct RFInstance;

enum class RFNavigation {
    priorRow,
    nextRow,
    priorColumn, // these two are the Tab key: they also go to other objects and other rows
    nextColumn,
    firstColumn,
    firstItem,
    lastColumn,
    lastItem,
    priorPage,
    nextPage,
    row,        // the argument, from 1
    rowStart,   // the same, in its first column
    clickedRow, // the same, and the view does not move sideways
    column,     // the argument
    stay,       // only brings the current item into view
};

class RFScrollService {
public:
    // A data store has no window: it has a current row to move, but nothing to scroll. The style is the control's own.
    RFScrollService(RFInstance& instance, CVWindow* window, const uint32_t& style);

    // Limits and bars (scroll_bars.cpp)
    // After any change of the rows, the definition or the size of the window. Lays the report out when that is due.
    void UpdateScrollBars();
    // Outside the view it ends the split. Does nothing when the window's style has no panes.
    void SetSplitPosition(int32_t x);
    // The pixels that belong to a thumb, on a bar that runs from 0 to 10000.
    int32_t positionOfThumb(CVBar bar, int32_t thumb) const;
    // The window is lower than one row: its bar moves inside the row, and only navigation leads to another.
    bool isInsideRow() const;
    // The view begins within a row that is higher than the window, and does not show all that is left of it.
    bool hasMoreOfRow(bool isBack);

    // Commands (scroll_commands.cpp). The position is in pixels from the start.
    void scroll(CVBar bar, CVScrollStep step, int32_t position);
    void HScroll(bool isSecondPane, CVScrollStep step, int32_t position = 0);
    void VScroll(CVScrollStep step, int32_t position = 0);
    void scrollBy(int32_t pixels); // down, not necessarily to the top of a row
    void beginViewWith(int row);   // from 0; the current row stays
    // One notch of the wheel scrolls by this number of lines, or by a page if it is negative. It never skips a part
    // that was not in view.
    void turnWheel(bool isBack, int lines);
    // As hosts count: in print preview from the top of the sheet that is shown.
    void scrollToPixel(CVBar bar, int32_t position);

    // Moves the current item and scrolls to it (navigation.cpp). True when there is nothing in this direction. The
    // argument is a row or a column; for a step by Tab, whether it stays in its row.
    bool Navigate(RFNavigation move, int argument = 0);
    // Before users leave the current item. False when its text is refused, or it may not stay empty.
    bool acceptText();
    void showCurrentItem(RFNavigation move); // after that move
    // Counts how often the user has gone to an item, also to the same one again. The editor then selects its text.
    uint32_t arrivals() const { return m_arrivals; }
    // Whether the user has gone to the current row or clicked there. Otherwise it is only the initial one.
    bool isRowChosen() const { return m_chosenRow == identityOfRow(); }
    void chooseRow() { m_chosenRow = identityOfRow(); }

    // The place (place.cpp)
    bool isPlaceSeen() const;
    // Scrolls back to the current item before a key, a button or a paste changes it. True when it was out of view or
    // behind a preview: then the action is dropped.
    bool bringPlaceBack();
    bool isCard() const; // arrow keys go through the items of a record; Tab and the page keys lead to another record
    // A record fills the window; the wheel and the scroll bar make another one current, too.
    bool showsOneRecord() const;
    void followView(); // after scrolling, makes the visible record the current one

    // The pane that shows the editor, and follows the current item.
    bool isInSecondPane() const;
    void enterPane(bool isSecond);

    // What has the focus: the column of the current item, or another object (tab_walk.cpp).
    RFGob* currentObject() const;
    void beginAtFirstStop();                       // for a new window, without events
    bool goToObject(const RFGob& object, int row); // from 0; false when the host kept the current item
    void leaveItem();                              // then no item of the row has the focus
    void findFocusObject();                        // for a report whose tab stops are no columns

    // While the thumb of the scroll bar is held in a print preview, the window shows the page number
    // (preview_paging.cpp).
    void thumbHeld(CVBar bar, bool isHeld);

private:
    bool hasStyle(uint32_t bits) const { return (m_style & bits) != 0; }
    bool scrolls() const;
    int32_t paneWidth(bool isSecondPane) const;
    int32_t contentWidth() const;
    CVScrollRange range(CVBar bar) const;
    void layOut(int32_t width, int32_t height);
    bool fitsWithoutBars() const;
    void limitAcross(bool isSecondPane, bool fits);
    void limitDown(bool fits);
    int32_t lastY() const;
    void measureWhileIdle();
    void showBars();

    static int32_t lineHeight(int32_t page);
    int32_t pageInRow(int32_t page) const;
    int32_t lineTopFrom(int32_t y) const;
    int32_t lineTopAt(int32_t y) const;
    int32_t lineTopAbove(int32_t y) const;
    int32_t lineEnd(int row) const;
    int32_t stepAcross(bool isSecondPane, CVScrollStep step, int32_t position);
    int32_t targetInsideRow(CVScrollStep step, int32_t position) const;
    int32_t targetAmongRows(CVScrollStep step, int32_t position) const;
    bool isNotchOver(CVScrollStep step, int32_t from, int sheet) const;
    void leaveRow(bool isBack);
    void ScrollView(bool isSecondPane, int32_t x, int32_t y);
    void choosePane(const CVRect& item);

    using RowIdentity = std::pair<uint64_t, int32_t>; // life of the rows, id
    RowIdentity identityOfRow() const;
    bool reachRow(int row);
    int rowInNextLine(int row, int direction) const;
    int neighbourRow(int from, int direction);
    bool tabOn(int direction, bool staysInLine); // false behind the last stop
    int targetRow(RFNavigation move, int argument);
    int32_t positionShowing(int row, RFNavigation move) const;
    int32_t positionShowing(const CVRect& item, int line, RFNavigation move, int32_t position) const;

    void updateViewBars();
    void updatePreviewBars(RFPreview& preview);
    bool reachSheet(RFPreview& preview, int sheet); // false when the user cancels it
    void scrollPreviewDown(RFPreview& preview, CVScrollStep step, int32_t position);
    void previewScrolled(RFPreview& preview, CVPoint before);
    void NavigatePreview(RFPreview& preview, RFNavigation move, int argument);

    RFInstance& m_instance;
    CVWindow* const m_window;
    const uint32_t& m_style;
    int32_t m_laidOutPage = 0; // height of the page for which the rows were placed
    int m_laidOutZoom = 0;
    CVTimer m_idle; // until all rows are measured
    bool m_isUpdating = false;
    bool m_isNavigating = false;
    bool m_isInSecondPane = false;
    uint32_t m_arrivals = 0;
    RowIdentity m_chosenRow;
};
