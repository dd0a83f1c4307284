/*
 * Answers the numbered messages by which a host or the window drives a report. rfHandleMessage
 * searches kMessages, which is sorted by number, and calls the handler found there with a Call;
 * numbers that the table lacks go on to rfHandleLetterMessage. Small templates turn operations of
 * the report into handlers, and the remaining handlers unpack the two parameters themselves. A
 * data store has no window and gets only the messages that reachesDataStores lets through.
 * Handlers of the other messages may therefore use the window unchecked, while those of RFM
 * numbers must do without it or be wrapped in inWindow.
 */
#include "rf/control/host_messages.h"

#include "include/rowframe/editing.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/actions.h"
#include "rf/control/control_window.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/control/dialogs/profile_request.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/edit/report_list.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/hosted/letter_messages.h"
#include "rf/control/message_table.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/page_view_3d.h"
#include "rf/control/rows/quick_filter.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_requests.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/host/host_text.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/items.h"
#include "rf/graph/report/graph_object.h"
#include "rf/hosted/controls/open_control.h"
#include "rf/output/import/import.h"
#include "rf/output/print/print_request.h"
#include "runtime/reason.h"
#include "runtime/settings.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <bit>
#include <functional>

namespace {

// What a handler has to work with. The parameters stay raw numbers, which each handler reads as a
// number, a text, an address or two halves, as its message demands. The references do not keep the
// report alive, so nothing may be read through them once it is destroyed.
struct Call {
    RFRowframeCtrl& control;
    RFRowframe& report;
    RFParameter first, second;
};
using In = const Call&;
using Answer = int64_t;

// For messages whose answer is fixed, whatever the parameters are.
template <Answer Always>
Answer answers(In) {
    return Always;
}

// Operation may be a member function of RFRowframe or a free function that takes the report,
// because std::invoke accepts both: RFRowframe::Sort and rfCurrentRow stand in the table in the
// same way.
template <auto Operation>
Answer calls(In in) {
    return std::invoke(Operation, in.report);
}

// Passes on the second parameter as the host counts rows, without a check or a shift, so Operation
// itself has to deal with a row that does not exist.
template <auto Operation>
Answer callsWithRow(In in) {
    return std::invoke(Operation, in.report, in.second.number());
}

template <auto Operation>
Answer callsWithText(In in) {
    return std::invoke(Operation, in.report, in.second.text());
}

// Lets the host decide by its answer to an event. An answer of 0 is replaced by Otherwise: for
// RF_WM_NCHITTEST the sender then gets 1, for the presses on the frame it stays 0.
template <RFEventCode Event, Answer Otherwise = 0>
Answer asksHost(In in) {
    const Answer answer = in.report.FireEvent(Event);
    return answer != 0 ? answer : Otherwise;
}

// Windows

Answer destroy(In in) {
    // The report and its control may be gone after this call, so only a constant is returned.
    rfDestroyReport(in.report.instance);
    return 0;
}

Answer move(In in) {
    // The low half of the second parameter is x and the high half is y: 0x0014000A moves the
    // window to 10, 20. OnMove is called afterwards, when the window is already at its new place.
    in.control.window()->move({in.second.low(), in.second.high()});
    in.control.OnMove();
    return 0;
}

// Also reaches data stores, so unlike move it must not use the window here.
Answer resize(In in) {
    in.control.OnSize({in.second.low(), in.second.high()}, in.first.number());
    return 0;
}

Answer show(In in) {
    if (!in.first) {
        // The offered row is withdrawn while the window is still open.
        in.control.offeredRow().withdraw();
        return in.control.window()->close(), 0;
    }
    // Showing the window also turns redrawing on again, even if the host had turned it off by
    // RF_WM_SETREDRAW.
    in.control.OnSetRedraw(true);
    in.control.window()->show();
    return 0;
}

// Returns 0 when nothing stands against activation. Drop-down and passive reports refuse it, and
// both activateByMouse and activateWindow ask here first and pass a refusal on unchanged.
Answer activate(In in) {
    constexpr Answer kStaysInactive = 3;
    return in.control.style() & (RF_DROP_DOWN | RF_PASSIVE) ? kStaysInactive : 0;
}

Answer activateByMouse(In in) {
    if (const Answer refusal = activate(in))
        return refusal;
    // The window that has the focus must be looked up before takeFocus moves the focus here;
    // afterwards it would be this one.
    in.control.onMouseActivate(CVParent::withFocus());
    in.control.takeFocus();
    return 1;
}

// The state is 0 for a window that is no longer active; beside it stands whether the window is minimised.
Answer activateWindow(In in) {
    // The shared pointer keeps the container alive during the call and the event below, even if
    // the hosted control is closed meanwhile.
    const std::shared_ptr<RFControlContainer> open = RFOpenControl::of(in.report.instance);
    // The remaining steps concern only a report with an open hosted control. Without one the
    // answer is that of activate.
    if (const Answer answer = activate(in); answer != 0 || !open)
        return answer;
    // Both halves count: 0x00000001 is an active window, but 0x00010001 is one that is minimised,
    // which is treated as inactive.
    const bool isActive = (in.first.value & 0xFFFF) != 0 && (in.first.value >> 16 & 0xFFFF) == 0;
    open->call(&RFHostedControl::activate, RF_CONTROL_FRAME_ACTIVE, int32_t(isActive));
    in.report.FireEvent(RFEventCode(isActive ? RF_EVENT_OLE_FRAME_ACTIVE : RF_EVENT_OLE_FRAME_INACTIVE));
    return 0;
}

// The two messages that use this read their answers in opposite senses. During a print job
// RF_WM_CLOSE gets 1 and RF_WM_QUERYENDSESSION gets 0; with neither a print job nor an open
// control it is the other way round.
template <Answer WhilePrinting>
Answer askToClose(In in) {
    if (in.report.instance.printJob)
        return WhilePrinting;
    return RFOpenControl::of(in.report.instance) ? !rfDeactivateControl(in.control, false, in.control.handle())
                                                 : !WhilePrinting;
}

// Fetches the data from the open control. When none is open, there is nothing to fetch and the
// answer is 0 as well.
Answer takeBlob(In in) {
    if (const std::shared_ptr<RFControlContainer> open = RFOpenControl::of(in.report.instance))
        rfTakeControlData(*open);
    return 0;
}

// The second parameter is the handle of a window that waits to be closed, or 0 for none. It is
// told to close only if the deactivation succeeded, and by a posted message, so that this one can
// end first.
Answer deactivateAgain(In in) {
    if (rfDeactivateControl(in.control, true, 0) && in.second.value != 0)
        rfPostMessage(uint32_t(in.second.value), RF_WM_CLOSE);
    return 0;
}

// Operation runs only if there is a 3D view, but the report is repainted in either case.
template <auto Operation>
Answer repaintPages(In in) {
    if (RF3DPageView* pages = in.control.pageView())
        std::invoke(Operation, *pages);
    rfRendererOf(in.report.instance).invalidateAll();
    return 0;
}

Answer tellSizeLimits(In in) {
    // The address is that of the platform's MINMAXINFO, five points in a row: index 3 is the
    // smallest size for dragging and index 4 the largest. The other points keep what the sender
    // put there.
    if (CVPoint* points = in.second.address<CVPoint>()) {
        points[3] = {0, 0};
        points[4] = {INT16_MAX, INT16_MAX};
    }
    return 0;
}

Answer tick(In in) {
    constexpr int kClockTimer = 1;
    // Ticks of any other timer are ignored.
    if (in.first.value == kClockTimer)
        in.control.OnTimer();
    return 0;
}

Answer turnWheel(In in) {
    constexpr int kControlHeld = 8;
    // The high half of the first parameter is the turn of the wheel, with its sign. The low half
    // is a set of bits for held keys and buttons, of which only the one for Ctrl is read.
    in.control.onWheel(in.first.high(), {.control = (in.first.low() & kControlHeld) != 0});
    return 0;
}

Answer scroll(In in, CVBar bar) {
    using enum CVScrollStep;
    // Indexed by the scroll code, so the order must not change: 0 is lineBack, 3 is pageForward,
    // and 4 and 5 both go to the position of the thumb. Codes beyond the table do nothing, except
    // RF_SCROLL_TO_PIXEL.
    constexpr CVScrollStep kSteps[] = {lineBack, lineForward, pageBack, pageForward, position, position, start, end};
    const size_t code = uint16_t(in.first.low());
    // Without live scrolling, the messages during a drag are dropped, and the rows move only when
    // the other position code arrives. A preview follows the thumb in any case.
    const bool followsThumb = (in.control.style() & RF_LIVE_SCROLLING) || in.report.instance.units.isPreview;
    RFScrollService& scrolling = in.control.scrolling();
    // Tested before the table is used. It takes its position from wideHigh, as a pixel position
    // can exceed what the usual half of the parameter holds.
    if (code == RF_SCROLL_TO_PIXEL) {
        scrolling.scrollToPixel(bar, in.first.wideHigh());
    } else if (code < std::size(kSteps) && (code != RF_SCROLL_THUMB_DRAGGED || followsThumb)) {
        // Pending work is done first, so that the step and the position of the thumb are worked
        // out on the current layout.
        in.control.bringUpToDate();
        // Any code other than a drag also tells the service that the thumb is no longer held.
        scrolling.thumbHeld(bar, code == RF_SCROLL_THUMB_DRAGGED);
        scrolling.scroll(bar, kSteps[code], scrolling.positionOfThumb(bar, in.first.high()));
    }
    return 0;
}

Answer scrollAcross(In in) {
    // A second parameter of 2 means the second horizontal bar; every other value means the first.
    return scroll(in, in.second.value == 2 ? CVBar::secondHorizontal : CVBar::horizontal);
}

// Only events inside the window, not on its frame.
Answer showPointer(In in) {
    constexpr int kInside = 1;
    // The answer 0 says that the pointer was not set here, which is also so while the control is
    // busy.
    if (in.second.low() != kInside || in.control.isBusy())
        return 0;
    in.control.mouse().showPointer();
    return 1;
}

// The number is a template argument because Call does not carry it. The result of rfMouseEventOf
// is dereferenced unchecked, so only numbers that it knows may be entered in the table with this
// handler.
template <uint32_t Message>
Answer useMouse(In in) {
    return in.control.mouse().take(*rfMouseEventOf(Message, in.first, in.second));
}

Answer takeFocus(In in) {
    in.control.takeFocus();
    in.control.onFocus(true);
    // Comes last, when the control already knows that it has the focus.
    in.control.editor().followIfDue();
    return 0;
}

Answer pressKey(In in) {
    const CVKeyStroke stroke{CVKey(in.first.value), CVWindow::heldKeys()};
    // The hosted items are asked first, and OnKeyDown sees only what they leave. The answer is 1
    // if they took the key or OnKeyDown stopped it; a busy control ignores the key and answers 0.
    return !in.control.isBusy() && (in.control.hosted().takeKey(stroke) ||
                                    in.control.OnKeyDown(stroke.key, stroke.held) == RFKeyResult::stopped);
}

Answer typeCharacter(In in) {
    const char16_t character = char16_t(in.first.value);
    // Control characters, such as 9 for the tab and 13 for Enter, are dropped here, since these
    // keys are handled as key strokes by pressKey. Others go first to the hosted items, then to
    // OnChar, one UTF-16 unit at a time.
    return character >= u' ' && !in.control.isBusy() &&
           (in.control.hosted().takeKey({CVKey::none, {}, {character}}) || in.control.OnChar({&character, 1}));
}

// Events of a drop-down report.
Answer hearChild(In in) {
    const auto event = RFEventCode(in.first.high());
    // Picks the entry and then still answers 0, because only moving out of the list is answered by
    // 1.
    if (event == RFEventCode::selectionMoved)
        in.control.editor().pickCurrentEntry();
    if (event != RFEventCode::movedUpOut && event != RFEventCode::movedDownOut)
        return 0;
    // Leaving the list upwards goes to the prior column, downwards to the next. If there is no
    // column to go to, the host gets no tabbedOut event.
    if (!in.control.scrolling().Navigate(event == RFEventCode::movedUpOut ? RFNavigation::priorColumn
                                                                          : RFNavigation::nextColumn))
        return 0;
    in.report.FireEvent(RFEventCode::tabbedOut);
    return 1;
}

// Reports

// Data stores have no window, so the message does nothing there.
template <Answer (*Handle)(In)>
Answer inWindow(In in) {
    return in.control.window() ? Handle(in) : 0;
}

// Part points to a member of RFMouse::Clicked, so that one handler serves the column, the row and
// the flag. A data store, which has no mouse clicks, answers 0.
template <auto Part>
Answer clicked(In in) {
    return in.control.window() ? in.control.mouse().clicked().*Part : 0;
}

Answer hideDropDown(In in) {
    in.control.editor().closeList();
    return 0;
}

Answer activateMnemonic(In in) {
    const bool isFound = in.control.ActivateMnemonic(char16_t(in.first.value));
    // The focus moves only for a mnemonic that was found, so an unknown one does not take it from
    // another window.
    if (isFound)
        in.control.takeFocus();
    return isFound;
}

Answer giveEditor(In in) {
    RFInPlaceEditor& editor = in.control.editor();
    // The editor goes to the current item first; otherwise the host could get a handle that still
    // belongs to the item before.
    editor.follow();
    return editor.hasItem() ? editor.handle() : 0;
}

Answer giveChild(In in) {
    // The name is put into lower case, so the host may spell it in any case. A nested report gives
    // the window of its child, a column that of its drop-down report, and any other kind of object
    // 0.
    const RFGob* object = in.report.FindObjectByName(ShrLower(in.second.text()));
    if (RFReportGob* nested = rfAsNestedReport(object))
        return rfNestedWindow(rfCompositeChild(*nested));
    const bool isColumn = object && object->kind == RFObjectKind::column;
    return isColumn ? rfDropDownWindow(in.control, static_cast<const RFColumnGob&>(*object)) : 0;
}

Answer givePressedButton(In in) {
    const RFObjectInRow& pressed = in.control.marks().pressed;
    // The name is copied only if a button is pressed and the host gave both a buffer and a
    // positive size. The row is answered even without them.
    if (pressed.object && in.first.number() > 0 && in.second)
        rfCopyEndedToHost(pressed.object.get()->name, in.second.address<char16_t>(), size_t(in.first.number()));
    // Rows are counted from 0 here but from 1 by the host, so row 4 is told as 5.
    return pressed.row + 1;
}

template <RFAction Action>
Answer act(In in) {
    // The answer is 1 whether or not the action had anything to do.
    rfAct(in.control, Action);
    return 1;
}

template <RFNavigation Move>
Answer navigate(In in) {
    // RFNavigation::column is the one move that has its number in the first parameter.
    in.control.scrolling().Navigate(Move, (Move == RFNavigation::column ? in.first : in.second).number());
    // The host learns the first row in view, not the result of the move. The limit matters for an
    // empty report: firstRow 0 would give 1, but with a RowCount of 0 the answer is 0.
    return std::min(in.report.instance.view.firstRow + 1, in.report.RowCount());
}

// A job in a file or at a distant printer shows nothing, so a screen reader says it. Failures have had a message box.
bool printAndSay(In in, const RFPrintRequest& request) {
    const bool isPrinted = in.report.Print(request);
    if (isPrinted && in.control.window())
        in.control.accessible().say(u"Printed");
    return isPrinted;
}

Answer print(In in) {
    // Bits of the first parameter, which can be combined: 0x11 shows the progress and also asks
    // the user.
    constexpr int kShowsProgress = 1, kAsksUser = 0x10;
    const RFPrintRequest request{.showsProgress = (in.first.value & kShowsProgress) != 0,
                                 .asksUser = (in.first.value & kAsksUser) != 0,
                                 .hostPrinter = in.second.address<RFHostPrinter>()};
    return printAndSay(in, request) ? 0 : RF_FAILED;
}

Answer saveAs(In in) {
    // Used when the host gives no request: then the first parameter is the type. With a request,
    // the first parameter is ignored and SaveAs works on the host's own structure.
    RFSaveAsRequest unnamed = {.type = in.first.number(), .encoding = RF_UTF16LE};
    return in.report.SaveAs(in.second ? *in.second.address<RFSaveAsRequest>() : unnamed);
}

// Only for letters and nested reports does the result tell whether they were printed.
Answer printAsUserSays(In in) {
    const ShrReasonScope call;
    // The user is asked whatever the parameters are; the first one only decides whether progress
    // is shown.
    const bool isPrinted = printAndSay(in, {bool(in.first), true, in.second.address<RFHostPrinter>()});
    if (!isPrinted)
        call.fail(u"The report was not printed.");
    const bool tells = in.report.instance.isNestedChild || in.report.instance.presentation == RFPresentation::richText;
    return tells && !isPrinted ? RF_FAILED : 0;
}

Answer loadTypedRows(In in) {
    return in.second ? rfLoadTypedRows(in.report, *in.second.address<const RFTypedRows>()) : RF_FAILED;
}

Answer layOutAnew(In in) {
    // The mark must be set before bringUpToDate, which then does the layout at once instead of
    // leaving it for later.
    in.report.instance.isLayoutStale = true;
    in.control.bringUpToDate();
    return 0;
}

Answer retrieve(In in) {
    const auto* arguments = in.second.address<const RFRetrieveArgs>();
    // A null address means a retrieval with default arguments.
    return rfRetrieveForHost(in.report, bool(in.first), arguments ? *arguments : RFRetrieveArgs());
}

Answer shownColumnCount(In in) {
    return std::ranges::count_if(in.report.instance.columns->columns,
                                 [](const RFColumnDef& column) { return column.object != nullptr; });
}

// Counts all rows of a nested report. It numbers only those for one row of its parent.
Answer nestedRowCount(In in) {
    Answer count = 0;
    for (RFReportGob* object : in.report.nestedReports)
        for (int row = 0; row < in.report.RowCount(); ++row) {
            // Rows of the parent without an entry for this nested report are passed over before a
            // nested report is made for them.
            if (!rfNestedFindRowEntry(*object, row))
                continue;
            // The last id stands for the number of rows: with two rows of the parent whose nested
            // reports end at the ids 3 and 4, the sum is 7.
            if (const RFNestedReport nested(*object, row, RFNestedReport::Rows::asTheyAre); nested)
                count += nested.child().columns->rows().lastId();
        }
    return count;
}

template <bool IsLinked>
Answer retrieveDataTable(In in) {
    return in.report.instance.extensions.retrieveDataTable(in.report, in.second.number(), IsLinked);
}

Answer giveSelect(In in) {
    // The address of the host's own pointer, which receives a newly made text. Without a SELECT it
    // is set to null and the call fails; if the address itself is null, nothing is written.
    char16_t** text = in.second.address<char16_t*>();
    if (!text)
        return RF_FAILED;
    const std::optional<std::u16string> select = in.report.GetSQLText();
    *text = select ? rfNewHostText(*select) : nullptr;
    return select ? 0 : RF_FAILED;
}

Answer setRowIndicator(In in) {
    using Kind = RFRowIndicator::Kind;
    // The first parameter is either a Kind or the address of a canvas. Small numbers such as 2 can
    // only be a kind, so the canvas is looked up just for values above 65535 and below 2 to the
    // power of 56.
    const bool canBeAddress = in.first.value > UINT16_MAX && in.first.value < int64_t(1) << 56;
    const CVPicture picture = canBeAddress ? rfPictureOf(in.first.address<RFCanvas>()) : CVPicture();
    // An address that yields no picture ends up in this check too. The check relies on none being
    // the first and hand the last of the kinds a host may name.
    if (!picture && (in.first.value < int(Kind::none) || in.first.value > int(Kind::hand)))
        return RF_FAILED;
    // The value -1 stands for no offset. Read as two halves it would shift the indicator by -1
    // both ways.
    const RFParameter offset = in.second.value == -1 ? RFParameter{0} : in.second;
    in.report.instance.view.rowIndicator = {.kind = picture ? Kind::picture : Kind(in.first.value),
                                            .picture = picture ? std::make_shared<CVPicture>(picture) : nullptr,
                                            .x = offset.low(),
                                            .y = offset.high()};
    rfRendererOf(in.report.instance).invalidateAll();
    return 1;
}

// The host may pass a row of the drop-down report, because several rows can have the typed text.
Answer acceptText(In in) {
    RFInstance& instance = in.report.instance;
    // The drop-down report matters only while a typed text waits to be accepted, so without one
    // the host's row is ignored.
    const RFColumnGob* column = instance.columns->typed ? rfCurrentObject(in.report) : nullptr;
    RFDropDownReport* list = column && in.second.number() > 0 ? RFDropDownReport::of(instance, *column) : nullptr;
    // The row counts from 1, so 3 takes entries()[2], and a row beyond the end is ignored. The
    // typed text is tested again in case it was given up while the list was being found.
    if (list && size_t(in.second.number()) <= list->entries().size() && instance.columns->typed)
        instance.columns->typed->code = list->entries()[size_t(in.second.number() - 1)].code();
    return rfAcceptText(in.report) ? 1 : RF_FAILED;
}

Answer cancelPrint(In in) {
    if (in.report.PrintCancel())
        return 1;
    // Tells the host why the call failed, as the code alone does not.
    ShrNoteReason(u"The report is not being printed.");
    return RF_FAILED;
}

// The host is about to end a transaction, which the report must not use any more.
Answer forgetTransaction(In in) {
    // The report lets go only of the transaction that is ending and keeps any other. Nested
    // reports are told in either case, since they can use it even when this report does not.
    if (in.report.table->connection.transaction == in.second.address<CVTransaction>())
        in.report.SetTransaction(nullptr);
    rfResetNestedTransactions(in.report.instance, in.second.address<CVTransaction>());
    return 0;
}

// One entry of the table. The handler is a plain function pointer, so a lambda in the table cannot
// capture anything and must get what it needs from the Call.
struct Message {
    uint32_t number;
    Answer (*handle)(In);
};

// In the order of their numbers.
constexpr Message kMessages[] = {
    {RF_WM_DESTROY, destroy},
    {RF_WM_MOVE, move},
    {RF_WM_SIZE, resize},
    {RF_WM_ACTIVATE, activateWindow},
    {RF_WM_SETFOCUS, takeFocus},
    {RF_WM_KILLFOCUS, [](In in) -> Answer { return in.control.onFocus(false), 0; }},
    {RF_WM_ENABLE, [](In in) -> Answer { return in.control.window()->setEnabled(bool(in.first)), 0; }},
    {RF_WM_SETREDRAW, [](In in) -> Answer { return in.control.OnSetRedraw(bool(in.first)), 0; }},
    {RF_WM_PAINT, [](In in) -> Answer { return in.control.Update(), 0; }},
    {RF_WM_CLOSE, askToClose<1>},
    {RF_WM_QUERYENDSESSION, askToClose<0>},
    {RF_WM_ERASEBKGND, answers<1>},
    {RF_WM_SHOWWINDOW, show},
    {RF_WM_WININICHANGE, [](In) -> Answer { return ShrWinIniChanged(), 0; }},
    {RF_WM_CANCELMODE, [](In in) -> Answer { return in.control.mouse().cancel(), 0; }},
    {RF_WM_SETCURSOR, showPointer},
    {RF_WM_MOUSEACTIVATE, activateByMouse},
    {RF_WM_GETMINMAXINFO, tellSizeLimits},
    {RF_WM_WINDOWPOSCHANGING,
     [](In in) -> Answer { return in.control.tellParent(RFM_CHILDNOTIFY, in.control.handle()), 0; }},
    {RF_WM_NCHITTEST, asksHost<RFEventCode::frameHitTest, 1>},
    {RF_WM_GETDLGCODE, answers<7>},
    {RF_WM_NCLBUTTONDOWN, asksHost<RFEventCode::framePressed>},
    {RF_WM_NCLBUTTONDBLCLK, asksHost<RFEventCode::frameDoubleClicked>},
    {RF_WM_NCRBUTTONDOWN, asksHost<RFEventCode::frameRightPressed>},
    {RF_WM_KEYDOWN, pressKey},
    {RF_WM_CHAR, typeCharacter},
    {RF_WM_SYSCHAR,
     [](In in) -> Answer { return in.control.OnSysChar(char16_t(in.first.value)) == RFKeyResult::used; }},
    {RF_WM_COMMAND, hearChild},
    {RF_WM_TIMER, tick},
    {RF_WM_HSCROLL, scrollAcross},
    {RF_WM_VSCROLL, [](In in) { return scroll(in, CVBar::vertical); }},
    {RF_WM_MOUSEMOVE, useMouse<RF_WM_MOUSEMOVE>},
    {RF_WM_LBUTTONDOWN, useMouse<RF_WM_LBUTTONDOWN>},
    {RF_WM_LBUTTONUP, useMouse<RF_WM_LBUTTONUP>},
    {RF_WM_LBUTTONDBLCLK, useMouse<RF_WM_LBUTTONDBLCLK>},
    {RF_WM_RBUTTONDOWN, useMouse<RF_WM_RBUTTONDOWN>},
    {RF_WM_RBUTTONUP, useMouse<RF_WM_RBUTTONUP>},
    {RF_WM_RBUTTONDBLCLK, useMouse<RF_WM_RBUTTONDBLCLK>},
    {RF_WM_MOUSEWHEEL, turnWheel},
    {RF_WM_MOUSELEAVE, [](In in) -> Answer { return in.control.mouse().onMouseLeave(), 0; }},
    {RF_WM_CUT, act<RFAction::cut>},
    {RF_WM_COPY, act<RFAction::copy>},
    {RF_WM_PASTE, act<RFAction::paste>},
    {RF_WM_CLEAR, act<RFAction::clear>},
    {RF_WM_UNDO, act<RFAction::undo>},
    {RF_WM_PRINTCLIENT, [](In in) -> Answer { return in.control.paintForHost(in.first.address<RFCanvas>()), 0; }},
    {RF_WM_THEMECHANGED, [](In in) -> Answer { return rfRendererOf(in.report.instance).reopenTheme(), 0; }},

    {RFM_REINITIALIZE, layOutAnew},
    {RFM_RESETEDITTEXT, [](In in) -> Answer { return rfForgetTypedText(in.report), 0; }},
    {RFM_PRINT, print},
    {RFM_UPDATE, [](In in) -> Answer { return in.report.Update(!in.second, !in.first); }},
    {RFM_SAVEAS, saveAs},
    {RFM_RETRIEVE, retrieve},
    {RFM_DELETEROW, [](In in) -> Answer { return in.report.DeleteRow(in.second.number()); }},
    {RFM_SORT, calls<&RFRowframe::Sort>},
    {RFM_SETSORT, [](In in) -> Answer { return rfSetSortOrAsk(in.report, in.second.address<const char16_t>()); }},
    {RFM_FILTER, calls<&RFRowframe::ApplyFilter>},
    {RFM_SETFILTER, [](In in) -> Answer { return rfSetFilterOrAsk(in.report, in.second.address<const char16_t>()); }},
    {RFM_INSERTROW, [](In in) -> Answer { return in.report.InsertRow(in.second.number()); }},
    {RFM_GETROW, calls<rfCurrentRow>},
    {RFM_GETCOLUMN, [](In in) { return rfCurrentColumnForHost(in.report, in.first.low() != 0); }},
    {RFM_SCROLLTOROW, navigate<RFNavigation::row>},
    {RFM_SCROLLNEXTROW, navigate<RFNavigation::nextRow>},
    {RFM_SCROLLPRIORROW, navigate<RFNavigation::priorRow>},
    {RFM_SCROLLNEXTPAGE, navigate<RFNavigation::nextPage>},
    {RFM_SCROLLPRIORPAGE, navigate<RFNavigation::priorPage>},
    {RFM_ROWCOUNT, calls<&RFRowframe::RowCount>},
    {RFM_DELETEDCOUNT, calls<&RFRowframe::DeletedCount>},
    {RFM_FILTEREDCOUNT, calls<&RFRowframe::FilteredCount>},
    {RFM_MODIFIEDCOUNT, [](In in) -> Answer { return rfUnsavedRowCount(in.report); }},
    {RFM_NAVIGATE1, navigate<RFNavigation::firstItem>},
    {RFM_NAVIGATE2, navigate<RFNavigation::firstColumn>},
    {RFM_NAVIGATE3, navigate<RFNavigation::lastItem>},
    {RFM_NAVIGATE4, navigate<RFNavigation::lastColumn>},
    {RFM_IMPORTFILE, [](In in) -> Answer { return in.report.Import(in.second.address<RFImportRequest>()); }},
    {RFM_RESET, [](In in) -> Answer { return in.report.resetRows(), 1; }},
    {RFM_SETTABORDER, [](In in) -> Answer { return rfSetTabOrder(in.report, in.first.low(), in.second.low()); }},
    {RFM_SELECTROW, [](In in) -> Answer { return rfSelectRow(in.report, in.second.number(), bool(in.first)); }},
    {RFM_GETSELECTEDROW, callsWithRow<rfNextSelectedRow>},
    {RFM_GETCLICKEDCOLUMN, clicked<&RFMouse::Clicked::column>},
    {RFM_GETCLICKEDROW, clicked<&RFMouse::Clicked::row>},
    {RFM_ISSELECTED, callsWithRow<rfIsRowSelected>},
    {RFM_ACCEPTTEXT, acceptText},
    {RFM_GETSQLSELECT, giveSelect},
    {RFM_STORENESTEDROWS, answers<RF_FAILED>}, // the host gets this code although the rows are always stored
    {RFM_SETSQLSELECT, callsWithText<&RFRowframe::SetSQLSelect>},
    {RFM_RESELECTROW, callsWithRow<&RFRowframe::ReselectRow>},
    {RFM_GETBORDERSTYLE, [](In in) -> Answer { return rfGetBorderStyle(in.report, in.first.low()); }},
    {RFM_SETBORDERSTYLE, [](In in) -> Answer { return rfSetBorderStyle(in.report, in.first.low(), in.second.low()); }},
    {RFM_SETROWFOCUSINDICATOR, setRowIndicator},
    {RFM_HIDEDROPDOWN, inWindow<hideDropDown>},
    {RFM_GETSYSKEY, [](In in) -> Answer { return int16_t(in.control.systemKey()); }},
    {RFM_NAVIGATE, navigate<RFNavigation::column>},
    {RFM_MNEMONIC, inWindow<activateMnemonic>},
    {RFM_TRANSACTIONGONE, forgetTransaction},
    {RFM_PRINTCANCEL, cancelPrint},
    {RFM_HOSTEDOBJECTCHANGED, takeBlob},
    {RFM_GETEDITORWINDOW, inWindow<giveEditor>},
    {RFM_GETGRAPH, [](In in) { return Answer(rfGetGraphByName(in.report, in.second.text())); }},
    {RFM_GETCHILDHWND, giveChild},
    {RFM_MATCHDROPDOWN, [](In in) -> Answer { return rfDropDownMatchName(in.report.instance, in.second.text()); }},
    {RFM_GETCOLUMNCOUNT, shownColumnCount},
    {RFM_GETTABLEVALUE, nestedRowCount},
    {RFM_LOADTYPEDROWS, loadTypedRows},
    {RFM_OLEDEACTIVATE, deactivateAgain},
    {RFM_SETFONTMETRICS, answers<0>}, // nothing is measured by the host's font
    {RFM_SAVEROWSAS, [](In in) -> Answer { return rfServeProfileRequest(in.report, in.first.number()); }},
    {RFM_GETLASTTEXT, givePressedButton},
    {RFM_ISDROPDOWNSTYLE, [](In in) -> Answer { return (in.control.style() & RF_DROP_DOWN) != 0; }},
    {RFM_PRINTDIALOG, printAsUserSays},
    {RFM_ISCLICKEDCOLUMNFLAGGED, clicked<&RFMouse::Clicked::isCriteriaRequired>},
    {RFM_3DVIEWREFRESH, repaintPages<&RF3DPageView::showBlankPages>},
    {RFM_DATATABLERETRIEVELINKED, retrieveDataTable<true>},
    {RFM_DATATABLERETRIEVE, retrieveDataTable<false>},
    {RFM_QUICKFILTER,
     [](In in) -> Answer {
         // The filter takes a list of columns, here a list of one that points to this string,
         // which must therefore live until the call returns.
         const std::u16string column(in.first.text());
         return rfQuickFilter(in.report, {&column, 1}, in.second.text()), 0;
     }},
    {RFM_PARENTBACKGROUNDCHANGED, repaintPages<&RF3DPageView::ReleaseBackBuffer>},
};
// The binary search depends on this order, so an entry in the wrong place stops the build. Equal
// numbers would pass, but only the first of them would ever be found.
static_assert(std::ranges::is_sorted(kMessages, {}, &Message::number));

// The report's own numbers begin at RFM_REINITIALIZE, and the window messages in the table come
// before it. Of these only three are let through, whose handlers do not touch the window.
bool reachesDataStores(uint32_t message) {
    return message >= RFM_REINITIALIZE || message == RF_WM_DESTROY || message == RF_WM_SIZE ||
           message == RF_WM_GETMINMAXINFO;
}

} // namespace

int64_t rfHandleMessage(RFRowframeCtrl& control, uint32_t message, int64_t first, int64_t second) {
    const auto found = std::ranges::lower_bound(kMessages, message, {}, &Message::number);
    // The search gives the first entry that is not less than the message, so for a number in a gap
    // it finds the next higher one, which must not be used.
    if (found == std::end(kMessages) || found->number != message)
        return rfHandleLetterMessage(control, message, first, second);
    // Letter messages have already been passed on by now, so this test does not keep them from a
    // data store.
    if (!control.window() && !reachesDataStores(message))
        return 0;
    // Nothing may use the control after this call, because the handler may have destroyed it.
    return found->handle({control, *control.instance().report, {first}, {second}});
}
