// Handles keys and the wheel. The host gets each key first. If it does not use the key, the current item or the view
// moves.
#include "platform/windows/accessible.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/actions.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/page_view_3d.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/control/tree_input.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/engine/rows/tree/branch_keys.h"
#include "rf/output/preview/preview.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cstdlib>

namespace {

using KeyMove = RFRowframeCtrl::KeyMove;
constexpr int kAll = 1 << 30;
constexpr KeyMove kKeyMoves[] = {
    {CVKey::up, RFNavigation::priorRow, RFNavigation::priorRow, CVScrollStep::lineBack, -1},
    {CVKey::down, RFNavigation::nextRow, RFNavigation::nextRow, CVScrollStep::lineForward, 1},
    {CVKey::pageUp, RFNavigation::priorPage, RFNavigation::stay, CVScrollStep::pageBack, -kAll},
    {CVKey::pageDown, RFNavigation::nextPage, RFNavigation::stay, CVScrollStep::pageForward, 0},
    {CVKey::home, RFNavigation::firstColumn, RFNavigation::firstItem, CVScrollStep::start, -kAll},
    {CVKey::end, RFNavigation::lastColumn, RFNavigation::lastItem, CVScrollStep::end, kAll},
};

bool isArrow(CVKey key) {
    return key >= CVKey::left && key <= CVKey::down;
}

bool worksAtPlace(const CVKeyStroke& stroke) {
    constexpr CVKey kOnlyLooking[] = {CVKey::none, CVKey::escape, CVKey::pageUp, CVKey::pageDown};
    constexpr CVKey kOfText[] = {CVKey('A'), CVKey('V'), CVKey('X')};
    if (stroke.held.alt)
        return false;
    return stroke.held.control ? std::ranges::find(kOfText, stroke.key) != std::end(kOfText)
                               : std::ranges::find(kOnlyLooking, stroke.key) == std::end(kOnlyLooking);
}

// The direction in which an arrow key moves the choice among radio buttons. Up and Down move between rows unless there
// is only one. Nothing for other keys and items.
std::optional<int> stepOfRadioButtons(RFInstance& instance, CVKey key) {
    const RFColumnGob* column = isArrow(key) ? rfEditableObject(instance) : nullptr;
    const bool isSideways = key == CVKey::left || key == CVKey::right;
    if (!column || !column->edit.control().hasButtons || (!isSideways && instance.report->RowCount() != 1))
        return std::nullopt;
    return key == CVKey::left || key == CVKey::up ? -1 : 1;
}

// The Esc key: ends a drag, clears the cell selection and reverts the item. False when there was nothing to undo.
bool giveUp(RFRowframeCtrl& control) {
    const bool isDragging = control.mouse().isDragging();
    control.mouse().cancel();
    const bool hasSelection = !control.marks().cells.empty();
    rfClearCellSelection(control.instance());
    return control.editor().revert() || hasSelection || isDragging;
}

// Scrolls to the row that the selection has reached.
bool stretchCells(RFRowframeCtrl& control, CVKey key, CVHeldKeys held) {
    const std::optional<int> row = rfStretchCells(control, key, held);
    const RFView& view = control.instance().view;
    if (row && (*row < view.firstRow || *row > view.lastRow))
        control.scrolling().VScroll(*row < view.firstRow ? CVScrollStep::lineBack : CVScrollStep::lineForward);
    return row.has_value();
}

} // namespace

bool RFRowframeCtrl::offerKeyToHost(CVKey key, CVHeldKeys held) {
    m_wheelAngle = 0;
    m_mouse->hideTooltip();
    if (std::exchange(m_sparesHostNextKey, false))
        return false;
    const int heldKeys = (held.shift ? 1 : 0) + (held.control ? 2 : 0);
    return m_instance.report->FireEvent(RFEventCode::keyPressed, {int(key), heldKeys}) != 0;
}

// Scrolls back to the current item when the wheel has moved it out of view, because keys work there.
bool RFRowframeCtrl::bringPlaceBack(const CVKeyStroke& stroke) {
    const bool isTyped = !stroke.text.empty() && !stroke.held.alt;
    // The selection grows at its other end, which is in view.
    if (stroke.held.shift && isArrow(stroke.key) && !marks().cells.empty())
        return false;
    if ((!isTyped && !worksAtPlace(stroke)) || !m_scrolling.currentObject() || m_instance.units.isPreview ||
        !m_scrolling.bringPlaceBack())
        return false;
    m_editor->followIfDue();
    return true;
}

RFKeyResult RFRowframeCtrl::OnKeyDown(CVKey key, CVHeldKeys held) {
    if (offerKeyToHost(key, held))
        return RFKeyResult::stopped;
    const RFKeyResult result = steer(key, held);
    rfFollowCurrentRowInTree(m_instance);
    m_editor->followIfDue();
    return result;
}

RFKeyResult RFRowframeCtrl::steer(CVKey key, CVHeldKeys held) {
    if (key == CVKey::escape)
        return giveUp(*this) ? RFKeyResult::used : RFKeyResult::unused;
    if (rfActByKey(*this, key, held) || stretchCells(*this, key, held))
        return RFKeyResult::used;
    if (const std::optional<RFKeyResult> result = closeListByKey(key))
        return *result;
    if (const std::optional<int> step = stepOfRadioButtons(m_instance, key))
        return stepRadioButtons(*step) ? RFKeyResult::stopped : RFKeyResult::used;
    return NavigateByKey(key, held);
}

// Tab and Enter close an open list. Nothing when the key still has to move on.
std::optional<RFKeyResult> RFRowframeCtrl::closeListByKey(CVKey key) {
    if (key != CVKey::tab && key != CVKey::enter)
        return std::nullopt;
    const bool takesEntry = m_editor->isListOpen() && rfFormHabits(m_instance).enterTakesListEntry();
    m_editor->closeList();
    m_editor->endSearch();
    changes().settle();
    if (key == CVKey::tab)
        return std::nullopt;
    if (m_instance.report->FireEvent(RFEventCode::enterPressed) != 0)
        return RFKeyResult::stopped;
    return takesEntry || pushFocusedButton() ? std::optional(RFKeyResult::used) : std::nullopt;
}

bool RFRowframeCtrl::isInsideText() const {
    return m_hosted->isInsideText() || m_editor->isInsideText();
}

bool RFRowframeCtrl::takeBackChange() {
    if (!rfFormHabits(m_instance).changesAreTakenBack() || m_instance.isQueryMode || m_instance.units.isPreview)
        return false;
    const bool isTyped = m_instance.columns->typed.has_value();
    if (!rfAcceptTypedTexts(m_instance))
        return true;
    if (isTyped) // the undo of the editor has reverted this change already
        changes().forgetLastIfSame();
    const RFPatience patience(m_instance, u"Taking back");
    const bool isTakenBack = changes().takeBackLast(m_instance, RFPatience::goesOn);
    if (isTakenBack)
        m_accessible->say(u"Taken back"); // it may change nothing of this item
    else
        m_editor->explain(u"Nothing to take back");
    return true;
}

bool RFRowframeCtrl::makeChangeAgain() {
    if (m_instance.isQueryMode || m_instance.units.isPreview || !rfAcceptTypedTexts(m_instance))
        return false;
    const RFPatience patience(m_instance, u"Doing again");
    const bool isDone = changes().makeAgain(m_instance, RFPatience::goesOn);
    isDone ? m_accessible->say(u"Done again") : m_editor->explain(u"Nothing to do again");
    return true;
}

RFKeyResult RFRowframeCtrl::NavigateByKey(CVKey key, CVHeldKeys held) {
    const bool isBack = held == CVHeldKeys{.shift = true};
    if (key == CVKey::tab)
        return tabOn(isBack);
    if (isArrow(key) && held.alt)
        return m_scrolling.Navigate(RFNavigation::stay), RFKeyResult::used;
    const CVKey steering = key != CVKey::enter ? key : isBack ? CVKey::up : CVKey::down;
    if (isArrow(rfBranchHasKeys(m_instance) ? steering : key) && rfSteerTree(*this, steering)) {
        if (selectsRows() && (steering == CVKey::up || steering == CVKey::down))
            m_instance.report->FireEvent(RFEventCode::selectionMoved);
        return RFKeyResult::used;
    }
    if (key == CVKey::left || key == CVKey::right) {
        if (m_accessible->readCellBeside(key == CVKey::left ? -1 : 1))
            return RFKeyResult::used;
        m_scrolling.HScroll(m_scrolling.isInSecondPane(),
                            key == CVKey::left ? CVScrollStep::lineBack : CVScrollStep::lineForward);
        return RFKeyResult::used;
    }
    const auto move = std::ranges::find(kKeyMoves, steering, &KeyMove::key);
    if (move == std::end(kKeyMoves))
        return RFKeyResult::unused;
    if ((key == CVKey::up || key == CVKey::down) && m_accessible->readCellBelow(move->rowsRead))
        return RFKeyResult::used;
    if (!scrollByKey(*move, key, held))
        goByKey(*move, key, held);
    return RFKeyResult::used;
}

// The Tab key. Behind the last tab stop comes the offered new row, if there is one, and then the next control of the
// host's window. On a card, that control comes before the next record.
RFKeyResult RFRowframeCtrl::tabOn(bool isBack) {
    const bool staysOnCard = m_window && m_scrolling.isCard() && m_window->hasNeighbours();
    if (!m_scrolling.Navigate(isBack ? RFNavigation::priorColumn : RFNavigation::nextColumn, staysOnCard))
        return RFKeyResult::used;
    if (!isBack && m_offeredRow.goTo())
        return RFKeyResult::stopped;
    m_instance.report->FireEvent(isBack ? RFEventCode::tabbedBackOut : RFEventCode::tabbedOut);
    if (m_instance.view.hasFocus) // unless the host has moved the focus itself
        m_window->passFocus(!isBack);
    m_instance.stopIfEnded();
    if (m_instance.view.hasFocus)
        m_editor->findNoNextItem(isBack ? CVKey::none : CVKey::tab);
    else
        m_offeredRow.withdraw();
    return RFKeyResult::stopped;
}

// False for a key that leads to another item or row.
bool RFRowframeCtrl::scrollByKey(const KeyMove& move, CVKey key, CVHeldKeys held) {
    const RFRowframe& report = *m_instance.report;
    const bool isAcrossRows = move.key == CVKey::up || move.key == CVKey::down;
    if (isAcrossRows && !held.control && m_scrolling.isCard() && rfCurrentObject(report))
        return goThroughCard(key, move.key == CVKey::down ? 1 : -1), true;
    const bool turnsPage = move.key == CVKey::pageUp || move.key == CVKey::pageDown;
    if (RF3DPageView* pages = turnsPage ? pageView() : nullptr)
        return pages->turnBy(move.key == CVKey::pageUp ? -1 : 1), true;
    // In a preview, keys scroll by lines, or turn pages for older hosts.
    const bool isRead = m_instance.units.isPreview && rfFormHabits(m_instance).previewsAreRead();
    const bool isMarked =
        !isRead && (selectsRows() || m_instance.view.rowIndicator.kind != RFRowIndicator::Kind::none ||
                    (m_scrolling.currentObject() && !report.settings.isReadOnly) || rfBranchHasKeys(m_instance));
    if (!isMarked && !m_scrolling.isInsideRow() && key != CVKey::enter) {
        if (isRead && isAcrossRows && m_accessible->readLineInPreview(move.rowsRead))
            return true;
        const RFPreview* const preview = rfPreviewOf(m_instance);
        const CVPoint before = preview ? preview->position() : CVPoint();
        m_scrolling.VScroll(move.step);
        if (preview && move.key == CVKey::down && preview->position() == before)
            m_accessible->sayWhatIs(RFBeyondRows::below);
        if (CVAccessible::isAnybodyListening())
            readRow(move.rowsRead);
        return true;
    }
    const bool isInRow = turnsPage && !held.control && m_scrolling.hasMoreOfRow(move.key == CVKey::pageUp);
    if (isInRow)
        m_scrolling.VScroll(move.step);
    return isInRow;
}

void RFRowframeCtrl::goByKey(const KeyMove& move, CVKey key, CVHeldKeys held) {
    RFRowframe& report = *m_instance.report;
    const bool isControlAlone = held == CVHeldKeys{.control = true};
    const bool isToEnd = key == CVKey::home || key == CVKey::end;
    const bool wasTyping = m_instance.columns->typed.has_value();
    const RFCurrentItem before = rfCurrentItem(report);
    if (m_scrolling.Navigate(isControlAlone || (selectsRows() && isToEnd) ? move.withControl : move.alone) &&
        isArrow(move.key))
        report.FireEvent(move.key == CVKey::up ? RFEventCode::movedUpOut : RFEventCode::movedDownOut);
    if (selectsRows() && (isArrow(key) || (isToEnd && !isControlAlone && rfCurrentRow(report) != before.row)))
        report.FireEvent(RFEventCode::selectionMoved);
    if (rfCurrentItem(report) != before || m_instance.columns->typed)
        return;
    const bool goesOn = move.key == CVKey::down && (wasTyping || key == CVKey::enter);
    if (goesOn && m_offeredRow.goTo()) {
        m_scrolling.Navigate(RFNavigation::column, before.column);
        return;
    }
    m_editor->findNoNextItem(move.key == CVKey::up ? CVKey::up : key);
    if (isArrow(move.key))
        m_accessible->sayWhatIs(move.key == CVKey::up ? RFBeyondRows::above : RFBeyondRows::below);
}

// Down and Up on a card go from item to item. They stop at the last one, since the next record would be a surprise.
void RFRowframeCtrl::goThroughCard(CVKey key, int direction) {
    const RFRowframe& report = *m_instance.report;
    const std::vector<const RFColumnGob*> items = rfOpenColumns(*m_instance.report, rfCurrentRow(report));
    const auto current = std::ranges::find(items, rfCurrentColumn(report), &RFColumnGob::column) - items.begin();
    const ptrdiff_t next = current + direction;
    if (next >= 0 && next < std::ssize(items)) {
        m_scrolling.Navigate(RFNavigation::column, items[size_t(next)]->column);
        return;
    }
    m_scrolling.Navigate(next < 0 ? RFNavigation::firstColumn : RFNavigation::lastColumn);
    if (!m_instance.columns->typed)
        m_editor->findNoNextItem(next < 0 ? CVKey::up : key);
}

// For screen readers, which read the current row although no mark shows it. The row moves with the scrolled view.
void RFRowframeCtrl::readRow(int distance) {
    const RFView& view = m_instance.view;
    if (m_instance.units.isPreview || view.firstRow > view.lastRow)
        return;
    const int row = 1 + std::clamp(m_instance.columns->currentRow + distance, view.firstRow, view.lastRow);
    if (std::abs(distance) == 1 && row == m_instance.columns->currentRow + 1 &&
        row == (distance > 0 ? m_instance.report->RowCount() : 1))
        return m_accessible->sayWhatIs(distance > 0 ? RFBeyondRows::below : RFBeyondRows::above);
    if (m_instance.presentation == RFPresentation::crosstab) // Navigate does not go to rows of a crosstab
        rfGoToItem(*m_instance.report, {row});
    else
        m_scrolling.Navigate(RFNavigation::row, row);
}

bool RFRowframeCtrl::pushFocusedButton() {
    const RFGob* object = m_instance.units.isPreview ? nullptr : m_scrolling.currentObject();
    if (!object || object->kind != RFObjectKind::button)
        return false;
    PerformButtonAction(static_cast<const RFButtonGob&>(*object), m_instance.columns->currentRow);
    return true;
}

void RFRowframeCtrl::pressSpace() {
    RFRowframe& report = *m_instance.report;
    if (pushFocusedButton())
        return;
    if (const RFColumnGob* column = rfCurrentObject(report)) {
        if (column->edit.control().isChoice) // pressing it again removes a criterion
            choose(column->edit.control().hasButtons ? std::max(0, chosenRadioButton()) : 0);
        return;
    }
    const RFHostObject none(nullptr);
    report.FireEvent(RFEventCode::clicked, {0, 0, rfCurrentRow(report), none.asArgument()});
}

// Typing brings the current item back into view.
bool RFRowframeCtrl::OnChar(std::u16string_view text) {
    if (rfEditableObject(m_instance)) {
        m_scrolling.Navigate(RFNavigation::stay);
        rfClearCellSelection(m_instance);
        m_editor->follow();
    }
    m_editor->followIfDue();
    if (m_editor->hasItem())
        return m_editor->type(text), true;
    if (text != u" " && rfRefuseAtBranch(*this))
        return true;
    // In forms, letters without Alt choose radio buttons but press no push buttons.
    if (text != u" " || m_letterPace.goesOn()) {
        if (!rfFormHabits(m_instance).lettersPressNothing())
            return ActivateMnemonic(text.front());
        const bool isChosen = chooseByLetters(text);
        if (!isChosen && !marks().cells.empty())
            m_editor->explain(u"This cannot be changed here.");
        return isChosen;
    }
    pressSpace();
    return false;
}

RFKeyResult RFRowframeCtrl::OnSysChar(char16_t character, CVKey key) {
    m_wheelAngle = 0;
    // With a keyboard layout of another script, the Latin letter of the key counts, too.
    const auto latin = key >= CVKey('A') && key <= CVKey('Z') ? char16_t(key) : u'\0';
    if (ActivateMnemonic(character) || (latin != ShrUpper(character) && ActivateMnemonic(latin)))
        return m_editor->followIfDue(), RFKeyResult::used;
    m_systemKey = character;
    const int32_t answer = m_instance.report->FireEvent(RFEventCode::systemCharacter);
    m_systemKey = 0;
    return answer != 0 ? RFKeyResult::stopped : RFKeyResult::unused;
}

bool RFRowframeCtrl::pressShortcut(const CVKeyStroke& stroke) {
    bool isTaken = true;
    rfWithoutExceptions([&] { isTaken = OnSysChar(stroke.text.front(), stroke.key) != RFKeyResult::unused; });
    return isTaken;
}

// Zooms and keeps the top of the view: the first row, or in a preview the place on the sheet, since one row may fill
// several sheets.
void RFRowframeCtrl::zoomBy(int percent) {
    const RFUnits& units = m_instance.units;
    const RFPreview* const before = rfPreviewOf(m_instance);
    const int sheet = before ? before->sheet() : 0;
    const double down =
        before ? double(before->position().y - before->sheetTop()) / std::max(1, before->canvas().size.height) : 0;
    const int firstRow = m_instance.view.firstRow;
    constexpr int kSmallest = 10;
    const int zoom =
        std::max(kSmallest, (units.isPreview ? m_instance.report->settings.print.previewZoom : units.zoom) + percent);
    const std::u16string property = units.isPreview ? u"rowframe.print.preview.zoom=" : u"rowframe.zoom=";
    rfInstanceModify(m_instance, property + ShrIntegerText(zoom));
    RFPreview* const preview = rfPreviewOf(m_instance);
    if (!preview && rfFormHabits(m_instance).zoomKeepsView()) // zooming must not change the current row
        return m_scrolling.beginViewWith(firstRow);
    if (!preview) {
        m_scrolling.Navigate(RFNavigation::row, firstRow + 1);
        return;
    }
    bringUpToDate();
    preview->turnTo(sheet);
    preview->scrollDownTo(preview->sheetTop() + int32_t(down * preview->canvas().size.height));
    m_scrolling.UpdateScrollBars();
    invalidateAll(true);
}

void RFRowframeCtrl::onWheel(int angle, CVHeldKeys held) {
    if (angle == 0 || m_instance.presentation == RFPresentation::graph ||
        m_instance.presentation == RFPresentation::ole)
        return;
    m_mouse->onMouseLeave(); // other objects may now be under the pointer
    bringUpToDate();
    if (held.control)
        return rfAct(*this, angle > 0 ? RFAction::larger : RFAction::smaller);

    m_wheelAngle += angle;
    const int notches = m_wheelAngle / kWheelNotch;
    m_wheelAngle %= kWheelNotch;
    for (int notch = 0; notch < std::abs(notches); ++notch)
        m_scrolling.turnWheel(notches > 0, CVWindow::linesPerWheelNotch());
}
