/*
 * Lets a host drive a report through window messages and through report messages with numbers of
 * their own. rfHandleMessage finds the number in a sorted table, bundles control, report and both
 * parameters in a Call and runs the handler, which reads the parameters in the form its message
 * gives them and passes the work on to the control, its scrolling or the report. A control without
 * a window gets just the messages that reachesDataStores lets through, so handlers of the others
 * may use the window unchecked. An unknown message answers 0.
 */
#include "rf/control/messages.h"

#include "rf/control/control_window.h"
#include "rf/data/classic/arguments.h"
#include "rf/engine/common/current/current_item.h"
#include "rf/engine/common/current/typed_text.h"
#include "rf/engine/common/extensions.h"
#include "rf/engine/common/host/host_text.h"
#include "rf/engine/common/store/items.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_requests.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/graph/report/graph_object.h"
#include "rf/output/import/import.h"
#include "rf/output/print/print_request.h"
#include "runtime/settings.h"

#include <algorithm>
#include <bit>
#include <functional>

namespace {

// A parameter of a message is a number, a pair of numbers, or an address.
struct Parameter {
    int64_t value;

    explicit operator bool() const { return value != 0; }
    // Clamped, so that callsWithRow cannot hand on a wrapped row number: 4294967297 arrives as
    // 2147483647 and not as row 1.
    int number() const { return int(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }
    int low() const { return int16_t(value); }
    int high() const { return int16_t(value >> 16); }
    // For values that may outgrow 16 bits, such as the pixel position in scroll.
    int wideHigh() const { return Parameter{value >> 16}.number(); }
    template <typename Record>
    Record* address() const {
        return std::bit_cast<Record*>(value);
    }
    std::u16string_view text() const { return rfHostText(address<const char16_t>()); }
};

// Built in rfHandleMessage for one message. Handlers get it by reference and must not keep it, as
// it is gone once they return.
struct Call {
    RFRowframeCtrl& control;
    RFRowframe& report;
    Parameter first, second;
};
using In = const Call&;
using Answer = int64_t;

template <Answer Always>
Answer answers(In) {
    return Always;
}

template <auto Operation>
Answer calls(In in) {
    // std::invoke takes member functions and free functions alike, so &RFRowframe::Sort and
    // rfCurrentRow both fit the table.
    return std::invoke(Operation, in.report);
}

template <auto Operation>
Answer callsWithRow(In in) {
    return std::invoke(Operation, in.report, in.second.number());
}

template <auto Operation>
Answer callsWithText(In in) {
    return std::invoke(Operation, in.report, in.second.text());
}

// Otherwise steps in when the event returns 0: RF_WM_NCHITTEST then answers 1, while the presses
// on the frame answer 0.
template <RFEventCode Event, Answer Otherwise = 0>
Answer asksHost(In in) {
    const Answer answer = in.report.FireEvent(Event);
    return answer != 0 ? answer : Otherwise;
}

// Windows

Answer destroy(In in) {
    rfDestroyReport(in.report.instance);
    return 0;
}

Answer move(In in) {
    // The window needs no null check, as RF_WM_MOVE does not get here without one. Both halves are
    // signed: 0xFFF6 moves to -10.
    in.control.window()->move({in.second.low(), in.second.high()});
    in.report.FireEvent(RFEventCode::moved);
    return 0;
}

Answer resize(In in) {
    // Goes through the control and not its window, because RF_WM_SIZE also reaches controls that
    // have none.
    in.control.OnSize({in.second.low(), in.second.high()}, in.first.number());
    return 0;
}

Answer show(In in) {
    if (!in.first)
        return in.control.window()->close(), 0;
    // Redraw comes back on before the window shows, even if the host had switched it off with
    // RF_WM_SETREDRAW.
    in.control.OnSetRedraw(true);
    in.control.window()->show();
    return 0;
}

template <Answer Otherwise>
Answer activate(In in) {
    constexpr Answer kStaysInactive = 3;
    // Drop-down and passive reports refuse the activation; for others the answer is 0 or 1, as the
    // table sets it for the message.
    return in.control.style() & (RF_DROP_DOWN | RF_PASSIVE) ? kStaysInactive : Otherwise;
}

Answer tellSizeLimits(In in) {
    // The address is that of a MINMAXINFO, read as five points. The last two are the smallest and
    // largest size for dragging the frame, so the usual limits of the system do not apply.
    if (CVPoint* points = in.second.address<CVPoint>()) {
        points[3] = {0, 0};
        points[4] = {INT16_MAX, INT16_MAX};
    }
    return 0;
}

Answer tick(In in) {
    constexpr int kClockTimer = 1;
    // Ticks of other timers do nothing.
    if (in.first.value == kClockTimer)
        in.control.OnTimer();
    return 0;
}

Answer turnWheel(In in) {
    constexpr int kControlHeld = 8;
    // The upper half is signed, so the two directions of the wheel differ in sign; the lower half
    // has the held keys as bits.
    in.control.OnWheel(in.first.high(), {.control = (in.first.low() & kControlHeld) != 0});
    return 0;
}

Answer scroll(In in, CVBar bar) {
    using enum CVScrollStep;
    // Indexed by the scroll code. Position stands there twice, since a dragged thumb and one that
    // was let go both name a place.
    constexpr CVScrollStep kSteps[] = {lineBack, lineForward, pageBack, pageForward, position, position, start, end};
    // Taken as unsigned, so that a negative code such as 0xFFFF becomes 65535 and fails the size
    // check below instead of indexing before the table.
    const size_t code = uint16_t(in.first.low());
    // Otherwise messages about a dragged thumb are passed over, and the view stays until another
    // scroll code comes.
    const bool followsThumb = (in.control.style() & RF_LIVE_SCROLLING) || in.report.instance.units.isPreview;
    RFScrollService& scrolling = in.control.scrolling();
    if (code == RF_SCROLL_TO_PIXEL) {
        // Reads everything above the low 16 bits, since a pixel position in a long report can
        // exceed 32767.
        scrolling.ScrollToPixel(bar, in.first.wideHigh());
    } else if (code < std::size(kSteps) && (code != RF_SCROLL_THUMB_DRAGGED || followsThumb)) {
        // The layout must be current before positionOfThumb turns the place of the thumb into a
        // scroll position.
        in.control.BringUpToDate();
        // Set before scrolling; each code from the table other than dragging also ends the hold.
        scrolling.ThumbHeld(bar, code == RF_SCROLL_THUMB_DRAGGED);
        scrolling.Scroll(bar, kSteps[code], scrolling.positionOfThumb(bar, in.first.high()));
    }
    return 0;
}

Answer scrollAcross(In in) {
    return scroll(in, in.second.value == 2 ? CVBar::secondHorizontal : CVBar::horizontal);
}

// Reports

template <RFNavigation Move>
Answer navigate(In in) {
    // Going to a column takes its number from the first parameter, the other moves use the second.
    in.control.scrolling().Navigate(Move, (Move == RFNavigation::column ? in.first : in.second).number());
    // firstRow counts from 0 and the answer from 1. In an empty report the smaller of 1 and 0
    // gives 0, so the host sees that there is no row.
    return std::min(in.report.instance.view.firstRow + 1, in.report.RowCount());
}

Answer print(In in) {
    constexpr int kShowsProgress = 1, kAsksUser = 0x10;
    // Asking the user takes a window. RFM_PRINT also reaches controls without one, and there the
    // request for a dialog is dropped.
    const RFPrintRequest request{.showsProgress = (in.first.value & kShowsProgress) != 0,
                                 .asksUser = (in.first.value & kAsksUser) != 0 && in.control.window(),
                                 .hostPrinter = in.second.address<RFHostPrinter>()};
    return in.report.Print(request) ? 0 : RF_FAILED;
}

Answer saveAs(In in) {
    // Serves when the host gives no record: the type then comes from the message itself.
    RFSaveAsRequest unnamed = {.type = in.first.number(), .encoding = RF_UTF16LE};
    return in.report.SaveAs(in.second ? *in.second.address<RFSaveAsRequest>() : unnamed);
}

Answer loadTypedRows(In in) {
    return in.second ? rfLoadTypedRows(in.report, *in.second.address<const RFTypedRows>()) : RF_FAILED;
}

Answer layOutAnew(In in) {
    // Marked stale first, so that BringUpToDate has a reason to lay out again even if nothing else
    // has changed.
    in.report.instance.isLayoutStale = true;
    in.control.BringUpToDate();
    return 0;
}

Answer retrieve(In in) {
    const auto* arguments = in.second.address<const RFRetrieveArgs>();
    return rfRetrieveForHost(in.report, bool(in.first), arguments ? *arguments : RFRetrieveArgs());
}

Answer shownColumnCount(In in) {
    // Columns of the table that no object displays are left out, so this can be less than the
    // number of columns retrieved.
    return std::ranges::count_if(in.report.instance.columns->columns,
                                 [](const RFColumnDef& column) { return column.object != nullptr; });
}

template <bool IsLinked>
Answer retrieveDataTable(In in) {
    return in.report.instance.extensions.retrieveDataTable(in.report, in.second.number(), IsLinked);
}

Answer giveSelect(In in) {
    // The second parameter is the address of the host's own pointer, which receives a newly made
    // text; nothing here keeps hold of that text. If there is no select, the pointer becomes null
    // and the answer is RF_FAILED.
    char16_t** text = in.second.address<char16_t*>();
    if (!text)
        return RF_FAILED;
    const std::optional<std::u16string> select = in.report.GetSQLText();
    *text = select ? rfNewHostText(*select) : nullptr;
    return select ? 0 : RF_FAILED;
}

Answer setRowIndicator(In in) {
    using Kind = RFRowIndicator::Kind;
    // Checked before the cast to Kind, so that a number outside none to hand leaves the present
    // indicator as it is.
    if (in.first.value < int(Kind::none) || in.first.value > int(Kind::hand))
        return RF_FAILED;
    // -1 means no offset. Without this step it would be read as two halves of -1 and shift the
    // indicator by one to the left and up.
    const Parameter offset = in.second.value == -1 ? Parameter{0} : in.second;
    in.report.instance.view.rowIndicator = {.kind = Kind(in.first.value), .x = offset.low(), .y = offset.high()};
    rfRendererOf(in.report.instance).InvalidateAll();
    return 1;
}

// A transaction is about to end that the report may use.
Answer forgetTransaction(In in) {
    // Compares addresses and lets go of the connection just when it is this transaction; a report
    // that uses another one stays connected.
    if (in.report.table->connection.transaction == in.second.address<CVTransaction>())
        in.report.SetTransaction(nullptr);
    return 0;
}

// Each handler answers in the terms of its own message. While a print job runs, for example,
// RF_WM_CLOSE answers 1 but RF_WM_QUERYENDSESSION answers 0.
struct Message {
    uint32_t number;
    Answer (*handle)(In);
};

// In the order of their numbers. Messages that ask for what was clicked, for editors, hosted objects or
// drop-down reports need no line: there are none, and 0 says so.
constexpr Message kMessages[] = {
    {RF_WM_DESTROY, destroy},
    {RF_WM_MOVE, move},
    {RF_WM_SIZE, resize},
    {RF_WM_ACTIVATE, activate<0>},
    {RF_WM_SETFOCUS, [](In in) -> Answer { return in.control.OnFocus(true), 0; }},
    {RF_WM_KILLFOCUS, [](In in) -> Answer { return in.control.OnFocus(false), 0; }},
    {RF_WM_SETREDRAW, [](In in) -> Answer { return in.control.OnSetRedraw(bool(in.first)), 0; }},
    {RF_WM_PAINT, [](In in) -> Answer { return in.control.Update(), 0; }},
    {RF_WM_CLOSE, [](In in) -> Answer { return in.report.instance.printJob != nullptr; }},
    {RF_WM_QUERYENDSESSION, [](In in) -> Answer { return in.report.instance.printJob == nullptr; }},
    {RF_WM_ERASEBKGND, answers<1>},
    {RF_WM_SHOWWINDOW, show},
    {RF_WM_WININICHANGE, [](In) -> Answer { return ShrWinIniChanged(), 0; }},
    {RF_WM_MOUSEACTIVATE, activate<1>},
    {RF_WM_GETMINMAXINFO, tellSizeLimits},
    {RF_WM_NCHITTEST, asksHost<RFEventCode::frameHitTest, 1>},
    {RF_WM_GETDLGCODE, answers<7>},
    {RF_WM_NCLBUTTONDOWN, asksHost<RFEventCode::framePressed>},
    {RF_WM_NCLBUTTONDBLCLK, asksHost<RFEventCode::frameDoubleClicked>},
    {RF_WM_NCRBUTTONDOWN, asksHost<RFEventCode::frameRightPressed>},
    {RF_WM_KEYDOWN, [](In in) -> Answer { return in.control.OnKeyDown(CVKey(in.first.value), CVWindow::heldKeys()); }},
    {RF_WM_SYSCHAR, [](In in) -> Answer { return in.control.OnSysChar(char16_t(in.first.value)), 0; }},
    {RF_WM_TIMER, tick},
    {RF_WM_HSCROLL, scrollAcross},
    {RF_WM_VSCROLL, [](In in) { return scroll(in, CVBar::vertical); }},
    {RF_WM_MOUSEWHEEL, turnWheel},
    {RF_WM_PRINTCLIENT, [](In in) -> Answer { return in.control.PaintForHost(in.first.address<RFCanvas>()), 0; }},
    {RF_WM_THEMECHANGED, [](In in) -> Answer { return rfRendererOf(in.report.instance).ReopenTheme(), 0; }},

    {RFM_REINITIALIZE, layOutAnew},
    {RFM_RESETEDITTEXT, [](In in) -> Answer { return in.report.instance.columns->typed.reset(), 0; }},
    {RFM_PRINT, print},
    {RFM_UPDATE, [](In in) -> Answer { return in.report.Update(!in.second, !in.first); }},
    {RFM_SAVEAS, saveAs},
    {RFM_RETRIEVE, retrieve},
    {RFM_DELETEROW, [](In in) -> Answer { return in.report.DeleteRow(in.second.number()); }},
    {RFM_SORT, calls<&RFRowframe::Sort>},
    {RFM_SETSORT, callsWithText<&RFRowframe::SetSort>},
    {RFM_FILTER, calls<&RFRowframe::ApplyFilter>},
    {RFM_SETFILTER, callsWithText<&RFRowframe::SetFilter>},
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
    {RFM_MODIFIEDCOUNT, [](In in) -> Answer { return rfTableModifiedCount(*in.report.instance.columns); }},
    {RFM_NAVIGATE1, navigate<RFNavigation::firstItem>},
    {RFM_NAVIGATE2, navigate<RFNavigation::firstColumn>},
    {RFM_NAVIGATE3, navigate<RFNavigation::lastItem>},
    {RFM_NAVIGATE4, navigate<RFNavigation::lastColumn>},
    {RFM_IMPORTFILE, [](In in) -> Answer { return in.report.Import(in.second.address<RFImportRequest>()); }},
    {RFM_RESET, [](In in) -> Answer { return in.report.ResetRows(), 1; }},
    {RFM_SETTABORDER, [](In in) -> Answer { return rfSetTabOrder(in.report, in.first.low(), in.second.low()); }},
    {RFM_SELECTROW, [](In in) -> Answer { return rfSelectRow(in.report, in.second.number(), bool(in.first)); }},
    {RFM_GETSELECTEDROW, callsWithRow<rfNextSelectedRow>},
    {RFM_ISSELECTED, callsWithRow<rfIsRowSelected>},
    {RFM_ACCEPTTEXT, [](In in) -> Answer { return rfAcceptText(in.report) ? 1 : RF_FAILED; }},
    {RFM_GETSQLSELECT, giveSelect},
    {RFM_STORENESTEDROWS, answers<RF_FAILED>},
    {RFM_SETSQLSELECT, callsWithText<&RFRowframe::SetSQLSelect>},
    {RFM_RESELECTROW, callsWithRow<&RFRowframe::ReselectRow>},
    {RFM_GETBORDERSTYLE, [](In in) -> Answer { return rfGetBorderStyle(in.report, in.first.low()); }},
    {RFM_SETBORDERSTYLE, [](In in) -> Answer { return rfSetBorderStyle(in.report, in.first.low(), in.second.low()); }},
    {RFM_SETROWFOCUSINDICATOR, setRowIndicator},
    {RFM_GETSYSKEY, [](In in) -> Answer { return int16_t(in.control.systemKey()); }},
    {RFM_NAVIGATE, navigate<RFNavigation::column>},
    {RFM_TRANSACTIONGONE, forgetTransaction},
    {RFM_PRINTCANCEL, [](In in) -> Answer { return in.report.PrintCancel() ? 1 : RF_FAILED; }},
    {RFM_GETGRAPH, [](In in) { return Answer(rfGetGraphByName(in.report, in.second.text())); }},
    {RFM_GETCOLUMNCOUNT, shownColumnCount},
    {RFM_LOADTYPEDROWS, loadTypedRows},
    {RFM_SAVEROWSAS, answers<RF_FAILED>},
    {RFM_ISDROPDOWNSTYLE, [](In in) -> Answer { return (in.control.style() & RF_DROP_DOWN) != 0; }},
    {RFM_PRINTDIALOG,
     [](In in) -> Answer {
         // The second value is fixed, so this message asks for the dialog whatever its parameters
         // say, unlike print. The answer is 0 whatever Print returns.
         return in.report.Print({bool(in.first), true, in.second.address<RFHostPrinter>()}), 0;
     }},
    {RFM_DATATABLERETRIEVELINKED, retrieveDataTable<true>},
    {RFM_DATATABLERETRIEVE, retrieveDataTable<false>},
    {RFM_PARENTBACKGROUNDCHANGED, [](In in) -> Answer { return rfRendererOf(in.report.instance).InvalidateAll(), 0; }},
};
// The binary search in rfHandleMessage relies on this order. A row in the wrong place stops the
// build instead of making messages unreachable.
static_assert(std::ranges::is_sorted(kMessages, {}, &Message::number));

// Relies on RFM_REINITIALIZE having the lowest number of the report messages. A new window message
// that must work without a window has to be named here, and its handler must then do without
// control.window().
bool reachesDataStores(uint32_t message) {
    return message >= RFM_REINITIALIZE || message == RF_WM_DESTROY || message == RF_WM_SIZE ||
           message == RF_WM_GETMINMAXINFO;
}

} // namespace

int64_t rfHandleMessage(RFRowframeCtrl& control, uint32_t message, int64_t first, int64_t second) {
    const auto found = std::ranges::lower_bound(kMessages, message, {}, &Message::number);
    // lower_bound gives the first row that is not below the number, which may be the end or a
    // higher message, so both are ruled out before the row is used.
    if (found == std::end(kMessages) || found->number != message || (!control.window() && !reachesDataStores(message)))
        return 0;
    return found->handle({control, *control.instance().rowframe, {first}, {second}});
}
