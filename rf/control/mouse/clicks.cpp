/*
 * Handles mouse events of the report window, from the press through drags to the release. A press
 * is resolved into a Target: the object and row under the point, the item that can be edited
 * there, and the count of row changes at that time. The host is told first and may refuse; then
 * focus, current item, hosted items and drags follow in that order. Events can run host code that
 * inserts, deletes or sorts rows, so steps compare the count through isStale before they use a
 * target again. The held button, the choice, the heading and the drag are kept in members from the
 * press until the release completes or drops them.
 */
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/mouse/drag.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/mouse/tooltip.h"
#include "rf/control/page_view_3d.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/control/rows/heading_sort.h"
#include "rf/control/tree_input.h"
#include "rf/data/window_saves.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/hit_test.h"
#include "rf/engine/render/paint/items/choice_item.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/output/bands/reading.h"
#include "rf/output/preview/preview.h"

namespace {

// Null goes in and comes out as null, as does an object of another kind, so callers can pass a hit
// without testing it first. asColumn works the same way.
const RFButtonGob* asButton(const RFGob* object) {
    return object && object->kind == RFObjectKind::button ? static_cast<const RFButtonGob*>(object) : nullptr;
}

const RFColumnGob* asColumn(const RFGob* object) {
    return object && object->kind == RFObjectKind::column ? static_cast<const RFColumnGob*>(object) : nullptr;
}

// Whether a click gives the focus to an object that is not a column. Columns become the current item instead.
bool takesClickFocus(RFInstance& instance, const RFObjectInRow& target) {
    const RFGob* object = target.object.get();
    // Objects outside the rows are hit with row -1; they are asked about as if they stood in row
    // 0.
    const int row = std::max(0, target.row);
    return object && !asColumn(object) && rfIsTabStop(*object) && rfObjectTakesFocus(instance, *object, row);
}

// Whether the object shows a value that cannot be edited, among others that can. A click makes it current, so that keys
// typed afterwards do not change the former item.
bool isClosedItem(RFInstance& instance, const RFObjectInRow& target) {
    const RFGob* object = target.object.get();
    const bool isValue = object && (object->isField() || object->kind == RFObjectKind::inkPicture);
    // The row needs at least one column open for editing. Where there is none, the click stays a
    // plain click on the row. rfOpenColumns counts rows from 1, hence the added one.
    return isValue && object->band->kind == RFBandKind::detail && target.row >= 0 &&
           rfFormHabits(instance).closedItemsTakeClicks() && !rfOpenColumns(*instance.report, target.row + 1).empty();
}

// Whether a click there removes the focus from the current item.
bool isEmptyPlace(const RFInstance& instance, const RFGob* object) {
    using enum RFObjectKind;
    constexpr RFObjectKind kOnlySeen[] = {text, line, rectangle, roundRectangle, ellipse, groupBox};
    if (!rfFormHabits(instance).emptyPlacesTakeClicks())
        return false;
    // Bare background and mere decoration count as empty. A heading by which rows are sorted does
    // not, so sorting leaves the current item alone.
    return !object || (std::ranges::find(kOnlySeen, object->kind) != std::end(kOnlySeen) &&
                       !rfIsSortedBy(*instance.report, *object));
}

// The column of a label, if a click on the label can lead to it.
const RFColumnGob* labelledColumn(RFInstance& instance, const RFHit& hit) {
    const bool isLabel = hit.object && hit.object->kind == RFObjectKind::text && hit.row >= 0 &&
                         !rfIsTabStop(*hit.object) && rfFormHabits(instance).labelsLeadToFields();
    const auto* column = isLabel ? asColumn(rfLabelledField(static_cast<const RFTextGob&>(*hit.object))) : nullptr;
    // The field must accept the focus in the very row of the label, since the same column can be
    // open in one row and closed in another.
    return column && rfIsTabStop(*column) && rfObjectTakesFocus(instance, *column, hit.row) ? column : nullptr;
}

} // namespace

RFMouse::RFMouse(RFRowframeCtrl& control) : m_control(control), m_instance(control.instance()) {}
RFMouse::~RFMouse() = default;

// Busy controls drop the event. The layout is brought up to date before the point is looked up,
// else the search would meet old places. Moves leave early and keep the tooltip; other events hide
// it. Hosted items are asked before the report unless the pointer is over the editor, which has
// its own claim to the event.
int64_t RFMouse::take(const CVMouseEvent& event, bool isOverEditor) {
    if (m_control.isBusy())
        return 0;
    m_control.bringUpToDate();
    if (RF3DPageView* pages = m_control.pageView())
        pages->takeMouse(event);
    if (!isOverEditor && m_control.hosted().takeMouse(event))
        return 0;
    if (event.action == CVMouseAction::moved)
        return OnMouseMove(event, isOverEditor);
    hideTooltip();
    if (event.button != CVButton::left)
        return event.button == CVButton::right ? onRButton(event) : 0;
    const int64_t answer = event.action == CVMouseAction::pressed    ? OnLButtonDown(event, isOverEditor)
                           : event.action == CVMouseAction::released ? OnLButtonUp(event.point)
                                                                     : OnLButtonDblClk(event, isOverEditor);
    m_control.editor().followIfDue();
    return answer;
}

void RFMouse::lookAt(CVPoint point, const std::function<void(CVPoint)>& look) const {
    if (RF3DPageView* pages = m_control.pageView())
        pages->lookAt(point, look);
    else
        look(point);
}

// The target keeps the window's point, while the search gets the point as seen on a page of the 3D
// view. The count of row changes is taken here, for isStale to compare later.
RFMouse::Target RFMouse::locate(CVPoint point) const {
    Target target{.point = point, .rowChanges = m_instance.columns->rowChanges};
    lookAt(point, [&](CVPoint seen) { findUnder(seen, target); });
    return target;
}

void RFMouse::findUnder(CVPoint point, Target& target) const {
    RFMarks& marks = m_control.marks();
    const RFViewPoint seen(m_instance, point);
    const RFItemHit item = rfInstanceFindObjectAtPoint(m_instance, seen.point());
    const RFHit hit = rfInstanceHitTest(m_instance, seen.point());
    // A button drawn over a column wins: the target becomes the button, and the item to edit stays
    // empty. Otherwise the column comes before whatever else was hit.
    const bool isCovered = item.column && hit.object && hit.object->kind == RFObjectKind::button;
    target.row = item.row;
    target.object = item.column && !isCovered ? RFObjectInRow{marks.watch(item.column), item.row}
                                              : RFObjectInRow{marks.watch(hit.object), hit.row};
    if (m_instance.units.isPreview || isCovered)
        return;
    // The item may differ from the object under the point: it is the editable column found for
    // that place, or else the field that a label belongs to. isLabel records the second case,
    // because moveTo then goes to the field without acting in it.
    if (const auto editable = rfInstanceFindEditableColumnAtPoint(m_instance, point, hit.object))
        target.item = {marks.watch(editable->column), editable->row};
    else if (const RFColumnGob* labelled = labelledColumn(m_instance, hit); (target.isLabel = labelled != nullptr))
        target.item = {marks.watch(labelled), hit.row};
    const int right = rfInstanceReportToClientX(m_instance, m_instance.units.toPixelsX(m_instance.contentWidth),
                                                rfIsInSecondPane(m_instance, point));
    // True for the free area right of the last column, level with a row. OnLButtonDown ends such a
    // press early.
    target.isBesideGrid = rfIsGrid(m_instance.presentation) && item.row >= 0 && !hit.object && !hit.isAtRowEnd &&
                          point.x > right && !m_instance.isDropDownChild;
}

// Scrolls a row that is only partly visible into view, and moves the point with it.
RFMouse::Target RFMouse::bringIntoView(CVPoint point) {
    if (rfShows3DView(m_instance)) // whole pages
        return locate(point);
    const int row = locate(point).row;
    const std::optional<CVRect> before = rfInstanceGetRowRect(m_instance, row);
    if (!before || row <= m_instance.view.lastRow || m_instance.units.isPreview)
        return locate(point);
    // The other pane is scrolled later, through a posted message, and the click uses the target
    // where it is now.
    if (rfIsInSecondPane(m_instance, point) != m_control.scrolling().isInSecondPane()) {
        rfPostMessage(m_control.handle(), RFM_SCROLLTOROW, 0, row + 1);
        return locate(point);
    }
    const uint32_t rowChanges = m_instance.columns->rowChanges;
    m_control.scrolling().Navigate(RFNavigation::clickedRow, row + 1);
    m_control.bringUpToDate();
    const std::optional<CVRect> after = rfInstanceGetRowRect(m_instance, row);
    // If the top of the row goes from 380 to 340, a press at 390 is looked up at 350, and so still
    // means the same spot in the row.
    Target target = locate({point.x, point.y + (after ? after->top - before->top : 0)});
    // If the row could not become current, the target counts as outdated, so that the click does not try it again.
    if (rowChanges != target.rowChanges || rfCurrentRow(*m_instance.report) != row + 1)
        target.rowChanges = ~target.rowChanges;
    return target;
}

// The target of a press. The second and third of quick clicks mean the same item as the first, even if that has
// scrolled the row.
RFMouse::Target RFMouse::findPressed(const CVMouseEvent& event, bool isOverEditor) {
    // A first press at 390 that scrolled by -40 makes a second one at 390 look at 350. This needs
    // a double click or a pause under 400 ms, and a pointer that has hardly moved. Over the editor
    // no shift is applied.
    constexpr std::chrono::milliseconds kNextOfSeveral{400};
    const auto now = std::chrono::steady_clock::now();
    const bool isQuick = event.action == CVMouseAction::doubleClicked || now - m_press.at < kNextOfSeveral;
    const int scrolled = isQuick && !isOverEditor && isWherePressed(event.point) ? m_press.scrolled : 0;
    Target target = bringIntoView({event.point.x, event.point.y + scrolled});
    // Measured before the host hears of the press, because followItem compares this top with the
    // later one.
    target.itemTop = topOf(target.item);
    // The raw point is stored with the whole shift, including one taken over from the press
    // before, so a third click finds the item too.
    m_press = {event.point, now, target.point.y - event.point.y};
    return target;
}

bool RFMouse::isWherePressed(CVPoint point) const {
    constexpr int kUnsteadyHand = 4; // pixels
    return std::abs(point.x - m_press.point.x) < kUnsteadyHand && std::abs(point.y - m_press.point.y) < kUnsteadyHand;
}

// Whether rows were inserted, deleted or sorted since the target was found.
bool RFMouse::isStale(const Target& target) const {
    return target.rowChanges != m_instance.columns->rowChanges;
}

int32_t RFMouse::FireMouseEvent(RFEventCode code, const Target& target) {
    const RFColumnGob* column = asColumn(target.object.object.get());
    const RFHostObject object(target.object.object.get());
    const bool isTree =
        m_instance.presentation == RFPresentation::tree || m_instance.presentation == RFPresentation::treeGrid;
    const bool isMirrored = isTree && (m_control.style() & RF_RIGHT_TO_LEFT);
    constexpr int kFrame = 2; // counted whether the window has one or not
    // In a mirrored tree the distance is counted from the other side: a window 300 wide and a
    // point at 20 give 278.
    const int x = isMirrored ? std::abs(m_control.window()->size().width - kFrame) - target.point.x : target.point.x;
    // m_clicked describes the click while the host's code runs. The former value is put back
    // afterwards, so an event fired from within another does not leave its own row and column
    // behind. The row counts from 1 and is 0 outside the rows; 0 also stands for no column.
    const Clicked outer = std::exchange(m_clicked, {target.row + 1, column ? column->column : 0,
                                                    column && column->options.has(RFDataOption::criteriaRequired)});
    const int32_t answer = m_instance.report->FireEvent(code, {x, target.point.y, target.row + 1, object.asArgument()});
    m_clicked = outer;
    m_control.bringUpToDate();
    return answer;
}

// Plays a press and a release for the host without running the steps of a real click. Once the
// first event has changed the rows, the second is left out. True means that the host agreed, the
// rows are unchanged and the object still exists.
bool RFMouse::announceClick(const RFObjectInRow& object, CVPoint point) {
    const Target target{
        .point = point, .row = object.row, .object = object, .rowChanges = m_instance.columns->rowChanges};
    const bool isRefused = FireMouseEvent(RFEventCode::clicked, target) != 0;
    if (!isStale(target))
        FireMouseEvent(RFEventCode::mouseReleased, target);
    return !isRefused && !isStale(target) && object.object;
}

// A press of the left button. Each step may run the host's code, and says whether there is still something to go on
// with.
struct RFMouse::Press {
    Target target;
    CVMouseEvent event;     // at the point where the target is by now
    bool isRefused = false; // refused by the host; only actions that need its consent are dropped
    bool mayStartRange = false;
    RFGrip grip = {};
    bool hasMoved = false; // the current item went where the press was
};

int64_t RFMouse::OnLButtonDown(const CVMouseEvent& event, bool isOverEditor) {
    // State of an earlier press may remain if its release never arrived, so it is dropped before a
    // new press is recorded.
    cancel();
    if (!isOverEditor && pressTreeNode(event.point))
        return 0;
    // At an edge the target is only located. findPressed could scroll the row, and the edge would
    // slip from under the pointer before the drag begins.
    const bool hasGrip = !isOverEditor && rfGripAt(m_control, event.point).isEdge();
    if (hasGrip)
        m_press = {.point = event.point}; // it scrolls nothing
    Press press{.target = hasGrip ? locate(event.point) : findPressed(event, isOverEditor), .event = event};
    press.event.point = press.target.point;
    if (!prolongDoubleClick(press.target))
        pressButton(press.target);
    // Changed rows count as a refusal, because the target no longer describes what the user
    // pressed.
    press.isRefused = FireMouseEvent(RFEventCode::clicked, press.target) != 0 || isStale(press.target);
    // The editor deals with the press itself; here the row is chosen and nothing else happens.
    if (isOverEditor)
        return m_control.scrolling().chooseRow(), 0;
    if (!press.isRefused && press.target.isBesideGrid) {
        if (rfFormHabits(m_instance).emptyPlacesTakeClicks())
            m_control.scrolling().leaveItem();
        return 1;
    }
    if (!takeFocus(press))
        return 0;
    // Shift in a grid extends the cells from the current one, so moveItem must not run: it would
    // move the current cell to the pointer and lose the start. Accepting the text can change rows,
    // hence the second test.
    if (press.mayStartRange && event.held.shift && !event.held.control && press.target.row >= 0 && marksCells()) {
        if (m_control.scrolling().acceptText() && !isStale(press.target))
            beginDrag(rfCellRangeDrag(m_control, press.event.point, event.held, false), press.event.point);
    } else if (moveItem(press) && offerToHosted(press)) {
        beginDrag(press);
    }
    // Pressing a heading comes after a possible drag has begun, since the release decides which of
    // the two was meant.
    pressHeading(press);
    if (m_control.editor().hasItem())
        rfPrepareToSave(*m_instance.report);
    return 0;
}

// Nothing is sorted yet; the heading is only remembered. Held keys, preview, query mode and a
// refusal by the host each rule sorting out.
void RFMouse::pressHeading(const Press& press) {
    const RFGob* object = press.target.object.object.get();
    const CVHeldKeys held = press.event.held;
    const bool isHeading = object && object->kind == RFObjectKind::text && object->band->kind == RFBandKind::header;
    if (isHeading && !press.isRefused && !held.shift && !held.control && !held.alt && !m_instance.units.isPreview &&
        !m_instance.isQueryMode && rfFormHabits(m_instance).headingsSortRows())
        m_heading = press.target.object.object;
}

bool RFMouse::releaseHeading(CVPoint point) {
    // The heading is taken out whatever follows, so a later release cannot sort by it again.
    const RFObjectRef heading = std::exchange(m_heading, {});
    // A short heading stands where the edge of its column is dragged.
    const bool isClick = rfGripAt(m_control, m_press.point).isEdge() ? point == m_press.point : isWherePressed(point);
    if (!heading || !isClick || !rfSortByHeading(m_control, *heading.get()))
        return false;
    // Ranges hold row numbers, which mean other records after sorting.
    rfClearCellSelection(m_instance);
    m_control.bringUpToDate();
    m_control.editor().noteClickElsewhere();
    return true;
}

bool RFMouse::marksCells() const {
    return rfFormHabits(m_instance).cellsAreMarkedAsText() && rfIsGrid(m_instance.presentation) &&
           m_instance.report->selectsByMouse() && rfCellAtHand(m_control);
}

// The button was pressed over the text of the current cell, and has come to another one.
void RFMouse::markFromEditor(const CVMouseEvent& event) {
    const RFItemHit hit = rfInstanceFindObjectAtPoint(m_instance, event.point);
    const RFColumnTable& table = *m_instance.columns;
    // A hit in the current row without a column still counts as inside the cell, so a small slip
    // beside the text does not start a range.
    const bool isInCell = hit.row == table.currentRow && (!hit.column || hit.column->column == table.currentColumn);
    // Shift is passed although the user does not hold it: the range must start at the current
    // cell, where the press was, and not at the point reached by now.
    if (!isInCell && marksCells() && m_control.scrolling().acceptText())
        beginDrag(rfCellRangeDrag(m_control, event.point, {.shift = true}, false), event.point);
}

// True ends the press, so the host gets no clicked event for opening or closing a node.
bool RFMouse::pressTreeNode(CVPoint point) {
    if (rfShows3DView(m_instance) || !rfToggleTreeNodeAtPoint(m_instance, point))
        return false;
    m_control.bringUpToDate();
    takeFocus();
    return true;
}

void RFMouse::takeFocus() {
    if (!(m_control.style() & (RF_DROP_DOWN | RF_PASSIVE)))
        m_control.takeFocus();
}

bool RFMouse::takeFocus(Press& press) {
    takeFocus();
    press.mayStartRange =
        !press.isRefused && !m_isButtonHeld && m_instance.report->selectsByMouse() && !m_instance.units.isPreview;
    const bool addsToRange = press.mayStartRange && (press.event.held.shift || press.event.held.control);
    const RFButtonGob* button = m_isButtonHeld ? asButton(press.target.object.object.get()) : nullptr;
    // The button that deletes rows may act on the marked cells when it is released. Clearing them
    // at the press would take away what it is about to erase. Shift and Ctrl keep the ranges too,
    // because they build on them.
    const bool isAboutRange = button && rfFormHabits(m_instance).markedCellsAreErased() &&
                              button == m_control.buttonFor(RFButtonAction::deleteRow);
    if (!addsToRange && !isAboutRange)
        rfClearCellSelection(m_instance);
    // Taking the focus may have changed the rows, so the target is tested once more before the
    // item moves.
    return !isStale(press.target);
}

bool RFMouse::moveItem(Press& press) {
    const bool isFlat = !rfShows3DView(m_instance); // in the 3D view there are no hosted objects and drags
    // While a button is held, its press counts for the button, and only a grip of the object
    // itself is taken up.
    if (const RFGrip grip = rfGripAt(m_control, press.target.point); !m_isButtonHeld || grip.isOfObject())
        press.grip = grip;
    // Resizing at an edge and a refused press leave the current item as it is, but the steps that
    // follow still run in the flat view.
    if (press.isRefused || press.grip.isEdge())
        return isFlat;
    press.hasMoved = moveTo(press.target);
    // moveTo may have shifted the point along with its item; hosted items and drags must start
    // from the new place.
    press.event.point = press.target.point;
    const bool wentToItem = press.hasMoved && press.target.item.object;
    if (!isStale(press.target) && (isFlat || wentToItem))
        rfSelectTreeNodeAtPoint(m_instance, press.target.point, wentToItem);
    return isFlat && !isStale(press.target);
}

// True means that nobody has taken the press and a drag may begin. Hosted items are asked when the
// item has moved or the press lies outside rows and objects, but not at a grip.
bool RFMouse::offerToHosted(const Press& press) {
    const bool isOutsideRows = // as in the header of a letter
        !press.isRefused && press.target.row < 0 && !press.target.object.object;
    const bool mayBeHosted = (press.hasMoved || isOutsideRows) && press.grip.kind == RFGrip::Kind::none;
    return !mayBeHosted || !m_control.hosted().press(press.target.object, press.event);
}

void RFMouse::beginDrag(const Press& press) {
    const auto& [target, event, isRefused, mayStartRange, grip, hasMoved] = press;
    // The order decides between rivals: following the row under the pointer comes first unless the
    // grip needs consent, then a grip, then a range of cells. The range also needs a row that has
    // become current, and no open list.
    if ((m_control.style() & RF_SELECTS_CURRENT_ROW) && !grip.needsConsent())
        beginDrag(rfRowTracking(m_control), event.point);
    else if (grip.kind != RFGrip::Kind::none && !(isRefused && grip.needsConsent()))
        beginDrag(rfDragOf(m_control, grip, event.point, event.held), event.point);
    else if (mayStartRange && hasMoved && target.row >= 0 && !m_control.editor().isListOpen())
        beginDrag(rfCellRangeDrag(m_control, event.point, event.held, bool(target.item.object)), event.point);
}

// Nothing for an item that stands still, or on a page of the 3D view.
std::optional<int> RFMouse::topOf(const RFObjectInRow& item) const {
    const RFGob* object = item.object.get();
    if (!object || rfShows3DView(m_instance) || !m_instance.columns->primary.isRow(item.row))
        return std::nullopt;
    const std::optional<CVRect> place = rfInstancePlaceOfObject(m_instance, item.row, *object);
    return place ? std::optional(place->top) : std::nullopt;
}

// The text of the item that was left may have made its row higher. The user means what was seen at the press, so the
// point moves with the clicked item.
void RFMouse::followItem(Target& target) {
    m_control.bringUpToDate();
    const std::optional<int> top = isStale(target) ? std::nullopt : topOf(target.item);
    if (!top || !target.itemTop)
        return;
    // An item at 200 during the press and at 230 now moves the point by 30. The stored shift grows
    // by 30 as well, so that the second click of a double click finds the same item.
    const int moved = *top - *target.itemTop;
    target.point.y += moved;
    m_press.scrolled += moved;
}

// False when the current item had to stay.
bool RFMouse::moveTo(Target& target) {
    RFRowframe& report = *m_instance.report;
    RFScrollService& scrolling = m_control.scrolling();
    if (m_instance.units.isPreview)
        return false;
    const RFObjectInRow& stop = target.item.object ? target.item : target.object;
    // Nothing here takes the focus, so the click chooses the row alone. Both tests fail for a
    // missing object; beyond this branch, stop has an object that can be dereferenced.
    if (!target.item.object && !takesClickFocus(m_instance, stop) && !isClosedItem(m_instance, stop)) {
        m_control.editor().closeList();
        if (target.row >= 0)
            scrolling.Navigate(RFNavigation::clickedRow, target.row + 1);
        if (isEmptyPlace(m_instance, target.object.object.get()))
            scrolling.leaveItem();
        return rfCurrentRow(report) == target.row + 1;
    }
    const RFBandKind band = stop.object.get()->band->kind;
    const bool hasRow =
        band == RFBandKind::detail || band == RFBandKind::groupHeader || band == RFBandKind::groupTrailer;
    // In other bands, such as a page header, the object has no row of its own and belongs to the
    // current one.
    const int row = hasRow ? stop.row : m_instance.columns->currentRow;
    const bool isCurrent = scrolling.currentObject() == stop.object.get() && rfCurrentRow(report) == row + 1;
    if (row < 0)
        return false;
    // The order matters: the former text is accepted first, which can change rows or remove the
    // object, so both are tested before the move. An item that is already current skips all this
    // and keeps its text open.
    if (!isCurrent && (!scrolling.acceptText() || isStale(target) || !stop.object ||
                       !scrolling.goToObject(*stop.object.get(), row))) {
        // The held button is let go as well, otherwise the release would still perform its action
        // although the item could not be left.
        showPressed(m_isButtonHeld = false);
        return false;
    }
    scrolling.enterPane(rfIsInSecondPane(m_instance, target.point));
    if (!isCurrent) {
        m_control.editor().closeList(); // of the item that was left
        followItem(target);
    }
    if (!target.isLabel)
        actOnItem(target, !isCurrent);
    scrolling.bringPlaceBack(); // accepting the former item's text may have moved the rows
    return true;
}

// Moving there may have run host code, so the column and row must still be the current ones before
// anything is done to them. hasArrived tells the editor whether this click brought the user to the
// item.
void RFMouse::actOnItem(const Target& target, bool hasArrived) {
    const RFColumnGob* column = asColumn(target.item.object.get());
    if (!column || isStale(target) || column != rfCurrentObject(*m_instance.report) ||
        target.item.row != m_instance.columns->currentRow)
        return;
    if (!rfIsChoiceItem(m_instance, *column, target.item.row))
        return m_control.editor().click(target.point, hasArrived);
    m_control.bringUpToDate();
    const int choice = choiceAt(target);
    // Where choices wait, the press only notes item, choice and row count, and releaseChoice
    // decides. Otherwise the value changes at once. -1 means that no choice was hit.
    if (choice >= 0 && rfFormHabits(m_instance).choicesWaitForRelease())
        m_choice = {target.item, choice, m_instance.columns->rowChanges};
    else if (choice >= 0)
        m_control.choose(choice);
}

// The item must be a column, since it is dereferenced without a test. actOnItem has checked it,
// and releaseChoice calls this only after matching the item with the one noted there.
int RFMouse::choiceAt(const Target& target) const {
    const auto& column = *asColumn(target.item.object.get());
    int choice = -1;
    lookAt(target.point, [&](CVPoint seen) {
        const int row = target.item.row;
        if (const auto rect = rfInstanceGetObjectRect(m_instance, row, column, rfIsInSecondPane(m_instance, seen)))
            choice = rfChoiceAt(rfLayOutChoices(m_instance, column, row, *rect), seen);
    });
    return choice;
}

void RFMouse::releaseChoice(CVPoint point, const Target& target) {
    const auto [item, choice, rowChanges] = std::exchange(m_choice, {});
    const bool isCurrent = item.object && item.object.get() == rfCurrentObject(*m_instance.report) &&
                           item.row == m_instance.columns->currentRow && rowChanges == m_instance.columns->rowChanges;
    // A release close to the press counts even if the layout has shifted beneath it. Farther away
    // it must be over the same choice of the same item. A pointer that has left drops the choice.
    if (isCurrent && m_control.scrolling().isPlaceSeen() &&
        (isWherePressed(point) || (item.is(target.item.object.get(), target.item.row) && choiceAt(target) == choice)))
        m_control.choose(choice);
}

// The press only shows the button as down; its action runs in OnLButtonUp. In the preview, buttons
// react only if the report's print settings have them there.
void RFMouse::pressButton(const Target& target) {
    const RFButtonGob* button = asButton(target.object.object.get());
    const int row = std::max(0, target.object.row);
    if (!button || !button->isEnabled(m_instance, row) ||
        (m_instance.units.isPreview && !m_instance.report->settings.print.previewHasButtons))
        return;
    m_control.marks().pressed = target.object;
    showPressed(m_isButtonHeld = true);
}

void RFMouse::showPressed(bool isDown) {
    RFMarks& marks = m_control.marks();
    // An unchanged state returns early and spares the window a repaint. cancel relies on this, as
    // it runs with every press.
    if (std::exchange(marks.isPressedDown, isDown) == isDown)
        return;
    if (RF3DPageView* pages = m_control.pageView())
        pages->marksChanged();
    m_control.window()->invalidateAll();
}

int64_t RFMouse::OnLButtonUp(CVPoint point) {
    // The drag is taken out before anything below can run host code. Whether it is finished or
    // abandoned is known only after the host has answered.
    std::shared_ptr<RFDrag> drag = endDrag();
    Target target = locate(point);
    const RFObjectInRow pressed = m_control.marks().pressed;
    // Releasing over another object, or the same button in another row, does nothing. The pressed
    // object was copied above, so the action works on what was pressed.
    const bool pushes =
        std::exchange(m_isButtonHeld, false) && pressed.is(target.object.object.get(), target.object.row);
    showPressed(false);
    if (pushes) {
        m_control.PerformButtonAction(*asButton(pressed.object.get()), target.object.row);
        m_control.bringUpToDate();
    }
    releaseChoice(point, target);
    if (!m_instance.columns->primary.isRow(target.row)) // the button or the host has deleted it
        target.row = -1;
    const int32_t answer = FireMouseEvent(RFEventCode::mouseReleased, target);
    // The host can veto sorting with any answer but 0. Both a veto and a completed sort abandon
    // the drag, so one gesture cannot do two things.
    const bool isSorted = answer == 0 && releaseHeading(point);
    if (drag)
        answer == 0 && !isSorted ? drag->finish(point) : drag->abandon();
    m_control.editor().releaseList();
    return answer;
}

// Whether a press is the third or fifth of quick clicks on a button. The platform reports it as a single click, but it
// must not press the button again.
bool RFMouse::prolongDoubleClick(const Target& target) {
    constexpr std::chrono::milliseconds kPause{500};
    const RFButtonGob* const button = asButton(target.object.object.get());
    const auto now = std::chrono::steady_clock::now();
    // The time is renewed below, so the chain lasts as long as each click follows within 500 ms:
    // after a double click at 300, a press at 600 is swallowed and one at 1000 as well. Buttons
    // that may repeat are left out. The stored pointer is only compared, not followed.
    if (!button || button != m_doubleClick.button || now - m_doubleClick.at > kPause || m_control.mayRepeat(*button))
        return false;
    m_doubleClick.at = now;
    return true;
}

int64_t RFMouse::OnLButtonDblClk(CVMouseEvent event, bool isOverEditor) {
    const bool isFlat = !rfShows3DView(m_instance);
    // A second click on the node's button.
    if (!isOverEditor && isFlat && rfToggleTreeNodeAtPoint(m_instance, event.point))
        return m_control.bringUpToDate(), 0;
    const Target target = findPressed(event, isOverEditor);
    event.point = target.point;
    const RFButtonGob* const button = asButton(target.object.object.get());
    m_doubleClick = {button, std::chrono::steady_clock::now()};
    // A button that may repeat is pressed again by the second click, and its release performs the
    // action once more. Others stay up, so that release does nothing.
    if (button && m_control.mayRepeat(*button))
        pressButton(target);
    if (FireMouseEvent(RFEventCode::doubleClicked, target) != 0)
        return 0;
    // Over the editor, only a list of choices still needs the click. Elsewhere a hosted item can
    // take it first. A stale target passes this test too, but actOnItem then returns without
    // effect.
    if (isOverEditor ? m_control.editor().field().look().kind == CVEditorLook::Kind::choice
                     : isStale(target) || !isFlat || !m_control.hosted().press(target.object, event))
        actOnItem(target, false);
    return 0;
}

// The right button informs the host and leaves focus, current item and selection alone.
int64_t RFMouse::onRButton(const CVMouseEvent& event) {
    const RFEventCode code = event.action == CVMouseAction::pressed    ? RFEventCode::rightPressed
                             : event.action == CVMouseAction::released ? RFEventCode::rightReleased
                                                                       : RFEventCode::rightDoubleClicked;
    return FireMouseEvent(code, locate(event.point));
}

bool RFMouse::isDragging() const {
    return m_drag && m_drag->coversEditor();
}

// Null is allowed and means that there is nothing to drag. The drag is stored before it begins, so
// isDragging already answers for it when the editor is told of the change.
void RFMouse::beginDrag(std::unique_ptr<RFDrag> drag, CVPoint point) {
    m_drag = std::move(drag);
    if (!m_drag)
        return;
    m_drag->begin(point);
    m_control.editorChanged();
}

// Dragging selects text. In a grid it selects cells instead.
void RFMouse::sweepText(CVPoint from) {
    if (!marksCells())
        beginDrag(rfTextSweep(m_control, from), from);
}

// Stopping and clearing the overlay happen here; the caller still has to call finish or abandon.
// m_drag is left empty, and without a drag the result is null.
std::shared_ptr<RFDrag> RFMouse::endDrag() {
    if (m_drag) {
        m_drag->stop();
        m_control.window()->setOverlay({});
        m_control.editorChanged();
    }
    return std::move(m_drag);
}

// The button is released without its action and the drag is abandoned, not finished.
void RFMouse::cancel() {
    m_choice = {};
    showPressed(m_isButtonHeld = false);
    if (const std::shared_ptr<RFDrag> drag = endDrag())
        drag->abandon();
}
