/*
 * Decides where mouse and key input goes when it concerns an ink stroke, a blob of rich text, a
 * letter or an open hosted control. takeMouse and takeKey run before the report handles an event,
 * and press runs after the host has let a click through. Whatever is open is closed before
 * something else opens, and a control that is busy stops that. Because accepting text and closing
 * controls can change the rows, a target is held as a Cell and looked up again with objectOf after
 * such calls.
 */
#include "rf/control/hosted/hosted_items.h"

#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/hosted/controls/open_control.h"
#include "rf/hosted/objects/ink_picture.h"
#include "rf/hosted/objects/ole.h"
#include "rf/hosted/objects/table_blob.h"
#include "rf/output/print/print_request.h"

namespace {

// The message for a mouse event; 0 for buttons that have none.
uint32_t messageOf(const CVMouseEvent& event) {
    if (event.action == CVMouseAction::moved)
        return RF_WM_MOUSEMOVE;
    // CVMouseAction must list pressed, released and doubleClicked in that order, because Windows
    // numbers the messages for down, up and double click consecutively. A left release gives 0x201
    // + 1 = 0x202.
    const uint32_t pressed = event.button == CVButton::left    ? RF_WM_LBUTTONDOWN
                             : event.button == CVButton::right ? RF_WM_RBUTTONDOWN
                                                               : 0;
    return pressed ? pressed + uint32_t(event.action) - uint32_t(CVMouseAction::pressed) : 0;
}

} // namespace

RFHostedItems::RFHostedItems(RFRowframeCtrl& control)
    : m_control(control), m_instance(control.instance()), m_letter(control) {}

RFHostedItems::Cell RFHostedItems::cellOf(const RFGob& object, int row) const {
    return {m_control.marks().watch(&object), row, m_instance.columns->rowChanges};
}

RFGob* RFHostedItems::objectOf(const Cell& cell) const {
    // The row number alone proves nothing after an insertion or deletion, so a cell counts as lost
    // as soon as rowChanges differs from the value it was made with.
    const bool isThere = cell.rowChanges == m_instance.columns->rowChanges && !m_instance.isQueryMode &&
                         m_instance.columns->primary.isRow(cell.row);
    return isThere ? cell.object.get() : nullptr;
}

std::optional<CVRect> RFHostedItems::rectOf(const Cell& cell) const {
    const RFGob* object = objectOf(cell);
    const RFRowPass pass(*m_instance.columns);
    return object ? rfInstanceGetObjectRect(m_instance, cell.row, *object, m_control.scrolling().isInSecondPane())
                  : std::nullopt;
}

// Shared rows are saved by the report that owns them, so its definition must have the blob, too.
bool RFHostedItems::mayEdit(const RFGob& object, int row) const {
    // The blob source is used without a check, so the object must be one that has a blob column.
    if (!rfBlobObjectOf(m_instance.report->rowOwner(), rfBlobSourceOf(object)->column))
        return false;
    const RFRowPass pass(*m_instance.columns);
    return !m_instance.report->settings.isReadOnly && !m_instance.units.isOnPaper() && !m_instance.isQueryMode &&
           !m_instance.isNestedChild && !m_instance.isDropDownChild && m_instance.columns->primary.isRow(row) &&
           !rfInstanceObjectDisabled(m_instance, object, row);
}

bool RFHostedItems::takeMouse(const CVMouseEvent& event) {
    // While a stroke is drawn, moves with the button held and the release itself add a point. A
    // move with the button up, or a new press, shows that the release went elsewhere, so the
    // stroke is kept without another point. A release or press then goes on to the code below.
    if (m_drawnOn.object) {
        const bool isDown = event.isLeftDown && !event.isLeftPress();
        if (isDown || event.isLeft(CVMouseAction::released))
            movePen(event);
        if (!isDown)
            liftPen();
        if (event.action == CVMouseAction::moved)
            return true;
    }
    // Looked up before the editors close, since closing a letter can make the layout stale.
    const std::optional<RFLetterTool> tool =
        event.isLeftPress() ? rfLetterToolAt(m_instance, event.point) : std::nullopt;
    if (event.isLeftPress() && tool != RFLetterTool::save) { // saving does not end editing
        closeEditor();
        m_letter.close();
    }
    std::shared_ptr<RFControlContainer> open = m_instance.units.isOnPaper() ? nullptr : RFOpenControl::of(m_instance);
    if (open && open->rect.contains(event.point)) {
        if (event.isLeftPress())
            m_control.takeFocus();
        // The control expects points relative to its own corner: x = 130 with the control's left
        // edge at 100 becomes 30. Events inside its rectangle count as used even if they have no
        // message.
        if (const uint32_t message = messageOf(event))
            open->call(&RFHostedControl::mouse, message, event.point.x - open->rect.left,
                       event.point.y - open->rect.top);
        return RFControlContainer::VmOleRelease(open), true;
    }
    // Gives up this function's share of the container, so that it does not keep it alive while
    // rfCloseControl runs.
    open.reset();
    if (!event.isLeftPress())
        return false;
    // A busy control cannot be closed now, so the press is swallowed rather than acting on
    // something else.
    if (rfCloseControl(m_instance) == RFControlClosing::busy)
        return true;
    if (tool)
        useLetterTool(*tool);
    return tool.has_value();
}

bool RFHostedItems::takeKey(const CVKeyStroke& stroke) {
    std::shared_ptr<RFControlContainer> open = RFOpenControl::of(m_instance);
    if (!open)
        return (stroke.key == CVKey::erase || stroke.key == CVKey::back) && stroke.held.areNone() && clearInk();
    // An open control keeps the keys from the report, even those it does not use. Escape and Tab
    // close it if it leaves them unused.
    const bool isTaken = open->call(&RFHostedControl::key, int32_t(stroke.key), stroke.text.c_str()) != 0;
    RFControlContainer::VmOleRelease(open);
    if (!isTaken && (stroke.key == CVKey::escape || stroke.key == CVKey::tab))
        rfDeactivateControl(m_control, false, 0);
    return true;
}

void RFHostedItems::useLetterTool(RFLetterTool tool) {
    if (tool == RFLetterTool::save)
        return void(m_control.OnKeyDown(CVKey('S'), {.control = true}));
    const bool isAtEnd = m_instance.columns->currentRow + 1 == m_instance.report->RowCount();
    // Going on from the last row fetches more rows first, and going to the last one does so
    // regardless of the current row.
    if (tool == RFLetterTool::last || (tool == RFLetterTool::next && isAtEnd))
        m_instance.report->RetrieveMore(tool == RFLetterTool::last);
    m_instance.stopIfEnded();
    // Counted again after fetching. In row 10 of 10, "next" reaches row 11 only because count has
    // grown by now.
    const int current = m_instance.columns->currentRow + 1, count = m_instance.report->RowCount();
    // Indexed by the tool, so the order must match RFLetterTool. In row 5 of 8 the targets are 1,
    // 4, 6 and 8. The limits keep the first and last rows from being left.
    const int rows[] = {1, std::max(current - 1, 1), std::min(current + 1, count), count};
    if (tool != RFLetterTool::print)
        m_control.scrolling().Navigate(RFNavigation::row, rows[size_t(tool)]);
    else if (rfAcceptText(*m_instance.report))
        m_instance.report->Print({.showsProgress = true, .asksUser = true});
}

bool RFHostedItems::press(const RFObjectInRow& target, const CVMouseEvent& event) {
    RFGob* object = target.object.get();
    const bool isDouble = event.action == CVMouseAction::doubleClicked;
    if (!object)
        return !isDouble && m_letter.press(event.point);
    if (m_instance.units.isOnPaper())
        return false;
    if (object->kind == RFObjectKind::inkPicture)
        return mayEdit(*object, target.row) && lowerPen(static_cast<RFInkPicGob&>(*object), target.row, event);
    if (object->kind == RFObjectKind::ole && isDouble && static_cast<RFOleGob&>(*object).activation == 1)
        return static_cast<RFOleGob&>(*object).Activate(m_instance), true;
    if (object->kind != RFObjectKind::tableBlob)
        return false;
    const auto& blob = static_cast<const RFTableBlobGob&>(*object);
    // Rich text opens at a single click, other blobs need a double click.
    if (!isDouble && blob.fileType != RFBlobFileType::rtf)
        return false;
    const bool selectsAll = blob.editOptions.has(RFBlobEditOption::autoSelect);
    ShowBlobControl(blob, target.row, 0);
    // ShowBlobControl returns nothing, so m_written tells whether the editor did open. With
    // autoSelect the caret stays put, because placing it would undo the selection.
    if (objectOf(m_written) && !selectsAll)
        m_editor->placeCaret(event.point);
    return true;
}

void RFHostedItems::ShowBlobControl(const RFTableBlobGob& blob, int row, int verb) {
    // Taken before text is accepted and editors are closed. If the rows change or the object goes
    // during these steps, objectOf(cell) is null below and nothing is opened.
    const Cell cell = cellOf(blob, row);
    if (!mayEdit(blob, row) || !rfAcceptText(*m_instance.report))
        return;
    closeEditor();
    const RFControlClosing closing = rfCloseControl(m_instance);
    m_control.bringUpToDate();
    if (closing == RFControlClosing::busy || closing == RFControlClosing::refused || !objectOf(cell))
        return;
    if (blob.fileType == RFBlobFileType::rtf)
        return openEditor(blob, row);
    if (blob.ShowControl(m_instance, row, verb, rectOf(cell).value_or(CVRect())))
        m_control.invalidateAll(true);
    m_control.editorChanged();
}

bool rfDeactivateControl(RFRowframeCtrl& control, bool isRetry, uint32_t windowToClose) {
    const RFControlClosing closing = rfCloseControl(control.instance());
    // A busy control gets a second attempt through a posted message, after the current call has
    // returned. isRetry keeps that attempt from posting again and again.
    if (closing == RFControlClosing::busy && !isRetry)
        rfPostMessage(control.handle(), RFM_OLEDEACTIVATE, control.handle(), windowToClose);
    if (closing == RFControlClosing::closed && control.window())
        control.editorChanged();
    return closing == RFControlClosing::closed || closing == RFControlClosing::refused;
}
