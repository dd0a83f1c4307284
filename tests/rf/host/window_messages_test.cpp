// A host drives a window by messages and properties, and hears what comes of it.
#include "include/rowframe/editing.h"
#include "include/rowframe/files.h"
#include "rf/output/preview/preview.h"
#include "runtime/settings.h"
#include "runtime/text/text.h"
#include "tests/rf/host/seen_report.h"
#include "tests/support/picture_difference.h"
#include "tests/support/test_database.h"

#include <filesystem>
#include <fstream>

#include <QCoreApplication>

#include <algorithm>
#include <bit>
#include <chrono>
#include <functional>
#include <utility>
#include <vector>

namespace {

// Sends window messages and property requests to a report in a small window and checks the outcome
// by answers and properties, by the pixels of the window's picture and by the events that reach
// the host. Most definitions come from list, with one column of numbers, or from wide, with three
// columns that do not fit the width. Host and Canvas stand for what an application supplies: its
// event function and its own pixels. A Host hears events from its construction on, so tests create
// it after the report whose events they want.
constexpr int kRowsInView = (250 - kHeaderHeight) / kRowHeight;
constexpr CVColor kGround = cvRgb(230, 230, 230);

// Three columns of 200 pixels; the second one is protected in row 3.
std::u16string wide(const std::u16string& more = {}, int rows = 40, int processing = 0) {
    // The extra text goes between the columns and the data, so it can add groups or objects.
    // Column a holds the tens of a row counted from 0, which makes four groups of ten out of 40
    // rows; from 100 rows on it would no longer be a digit. processing has to be a single digit
    // too.
    std::u16string text = u"release 25; rowframe(units=1 color=15132390 processing=" +
                          std::u16string(1, char16_t(u'0' + processing)) +
                          uR"x() header(height=30) detail(height=20) footer(height=0) summary(height=0)
        table(column=(type=long name=a dbname="a") column=(type=long name=b dbname="b")
              column=(type=long name=c dbname="c"))
        column(name=a band=detail id=1 tabsequence=10 x="2" y="0" height="18" width="196")
        column(name=b band=detail id=2 tabsequence=20 x="202" y="0" height="18" width="196" protect="0~tif(getrow()=3,1,0)")
        column(name=c band=detail id=3 tabsequence=30 x="402" y="0" height="18" width="198") )x" +
                          more + u" data(";
    for (int row = 0; row < rows; ++row)
        text += (row > 0 ? u"," : u"") + std::u16string(1, char16_t(u'0' + row / 10)) + u",2,3";
    return text + u")";
}

using Event = std::vector<int64_t>; // its number, then its first arguments

// Takes the events of one report.
struct Host {
    explicit Host(RFInstance* instance) {
        // The notify function captures nothing and reaches the host through self, so the Host
        // constructed last receives the events.
        self = this;
        DS_SetNotifyFunc(instance,
                         [](RFWindow, uint32_t, uint32_t event, RFWindow, void*, RFInstance* from) -> int64_t {
                             const int64_t* arguments = rfGetNotifyArgs(0, from);
                             // The number of the event is in the upper 16 bits. It is noted before
                             // answer runs, so answer finds the present event among those heard.
                             self->heard.push_back({event >> 16, arguments[0], arguments[1]});
                             if (self->answer)
                                 rfSetRC(0, self->answer(event >> 16), from);
                             return 0;
                         });
    }
    std::vector<Event> take() { return std::exchange(heard, {}); }

    static inline Host* self;
    std::vector<Event> heard;
    std::function<int(uint32_t event)> answer;
};

struct Canvas {
    explicit Canvas(uint32_t color = 0xFF0000FF) : pixels(300 * 250, color) {}
    // Drops the top byte, so the default fill reads as 0xFF.
    uint32_t at(int x, int y) const { return pixels[size_t(y * 300 + x)] & 0xFFFFFF; }

    std::vector<uint32_t> pixels;
    // Points into pixels, which must stay declared first so that it exists by now.
    RFCanvas record{pixels.data(), 300, 250, 300 * 4};
};

TEST(WindowMessages, ScrollCommandsMoveTheViewAndTellTheHost) {
    SeenReport list(::list(5000));
    Host host(list.instance);
    // With 11 rows in view this is (5000 - 11) * 20 = 99780.
    const int end = (5000 - kRowsInView) * kRowHeight;
    // From 20 a page of 11 rows leads to 240, and 70007 goes back to the row's edge at 70000.
    // Dragging the thumb changes nothing before its release, nor does code 8. A release at 5000
    // leads to 50000; at 10000 it would be 100000, which is held at the end, as -5 is held at 0.
    const struct {
        int code, position, expected;
    } steps[] = {
        {RF_SCROLL_LINE_BACK, 0, 0},
        {RF_SCROLL_LINE_FORWARD, 0, kRowHeight},
        {RF_SCROLL_PAGE_FORWARD, 0, (1 + kRowsInView) * kRowHeight},
        {RF_SCROLL_TO_PIXEL, 70007, 70000},
        {RF_SCROLL_THUMB_DRAGGED, 100, 70000},
        {8, 0, 70000},
        {RF_SCROLL_THUMB_RELEASED, 5000, 50000},
        {RF_SCROLL_THUMB_RELEASED, 10000, end},
        {RF_SCROLL_TO_PIXEL, -5, 0},
        {RF_SCROLL_BOTTOM, 0, end},
        {RF_SCROLL_TOP, 0, 0},
    };
    int before = 0;
    for (const auto& step : steps) {
        list.send(RF_WM_VSCROLL, RF_PAIR(step.code, step.position));
        EXPECT_EQ(list.ask(u"verticalscrollposition"), step.expected) << step.code;
        // The count constructor makes a list of one event or of none: a step that ends where it
        // began must not be told to the host.
        const bool hasMoved = std::exchange(before, step.expected) != step.expected;
        EXPECT_EQ(host.take(), std::vector<Event>(hasMoved, {RF_SCROLLED_DOWN, step.expected, 0})) << step.code;
    }
    EXPECT_EQ(list.ask(u"verticalscrollmaximum"), end);

    rfStyleChange(list.window, kBars | RF_LIVE_SCROLLING);
    list.send(RF_WM_VSCROLL, RF_PAIR(RF_SCROLL_THUMB_DRAGGED, 5000));
    EXPECT_EQ(list.ask(u"verticalscrollposition"), 50000);
    // 205 becomes 200, ten rows of 20, so row 11 is first. With scrollbypage a line command goes
    // on by the 11 rows in view, to row 22.
    list.modify(u"rowframe.verticalscrollposition=205 rowframe.scrollbypage=yes");
    list.send(RF_WM_VSCROLL, RF_SCROLL_LINE_FORWARD);
    EXPECT_EQ(list.ask(u"firstrowonpage"), 11 + kRowsInView);
}

TEST(WindowMessages, NavigationMovesTheCurrentRowAndTheViewFollows) {
    SeenReport list(::list(100));
    // The last number is the answer of the message, the first row in view. Going from row 11 to 12
    // shifts the view by one row, while row 50 is far off and comes to the top. Row 1000 is held
    // to 100, and the last 11 rows begin at 90.
    const struct {
        uint32_t message;
        int row, current, first;
    } steps[] = {
        {RFM_SCROLLPRIORROW, 0, 1, 1},
        {RFM_SCROLLTOROW, kRowsInView, kRowsInView, 1},
        {RFM_SCROLLNEXTROW, 0, kRowsInView + 1, 2},
        {RFM_SCROLLTOROW, 50, 50, 50},
        {RFM_SCROLLPRIORROW, 0, 49, 49},
        {RFM_SCROLLNEXTPAGE, 0, 49 + kRowsInView, 49 + kRowsInView},
        {RFM_SCROLLPRIORPAGE, 0, 49, 49},
        {RFM_SCROLLTOROW, 1000, 100, 101 - kRowsInView},
        {RFM_SCROLLNEXTROW, 0, 100, 101 - kRowsInView},
        {RFM_SCROLLTOROW, 0, 1, 1},
        {RFM_NAVIGATE3, 0, 100, 101 - kRowsInView},
        {RFM_NAVIGATE1, 0, 1, 1},
    };
    for (const auto& step : steps) {
        EXPECT_EQ(list.send(step.message, 0, step.row), step.first) << step.message << " " << step.row;
        EXPECT_EQ(list.send(RFM_GETROW), step.current) << step.message << " " << step.row;
    }

    Host host(list.instance);
    // Answering 1 to this event keeps the old row, and the view stays at row 1 with it.
    host.answer = [](uint32_t event) { return event == RF_ROW_FOCUS_CHANGING; };
    EXPECT_EQ(list.send(RFM_SCROLLTOROW, 0, 50), 1) << "the host keeps the row";
}

TEST(WindowMessages, TheCurrentColumnComesIntoView) {
    SeenReport list(wide());
    list.send(RFM_NAVIGATE4);
    EXPECT_EQ(list.send(RFM_GETCOLUMN), 3);
    EXPECT_EQ(list.ask(u"horizontalscrollposition"), list.ask(u"horizontalscrollmaximum"));
    list.send(RFM_NAVIGATE, 2);
    // Column b starts at x = 202 and comes into view with its left edge.
    EXPECT_EQ(list.ask(u"horizontalscrollposition"), 202);
    // There is no column 9, so b stays current, and the item of b in row 3 is the protected one.
    list.send(RFM_NAVIGATE, 9);
    list.send(RFM_SCROLLNEXTROW);
    list.send(RFM_SCROLLNEXTROW);
    EXPECT_EQ(list.send(RFM_GETROW), 4) << "passes the protected item";
    EXPECT_EQ(list.send(RFM_GETCOLUMN), 2);

    rfStyleChange(list.window, kBars | RF_STAYS_ACROSS);
    list.send(RFM_NAVIGATE2);
    EXPECT_EQ(list.send(RFM_GETCOLUMN), 1);
    EXPECT_EQ(list.ask(u"horizontalscrollposition"), 202);
}

TEST(WindowMessages, EveryRowOfAGroupedReportCanBeReached) {
    SeenReport list(wide(uR"(group(level=1 header.height=35 trailer.height=45 by=("a")))"));
    // Headers of 35 and trailers of 45 pixels stand between the rows, so pages differ in their
    // number of rows. The checks therefore ask whether the current row is within the view and name
    // no positions.
    for (int row = 2; row <= 40; ++row) {
        list.send(RFM_SCROLLNEXTROW);
        EXPECT_LE(list.ask(u"firstrowonpage"), row);
        EXPECT_GE(list.ask(u"lastrowonpage"), row);
    }
    for (int page = 0; page < 10; ++page)
        list.send(RFM_SCROLLPRIORPAGE);
    EXPECT_EQ(list.send(RFM_GETROW), 1);
    for (int page = 0; page < 10; ++page)
        list.send(RFM_SCROLLNEXTPAGE);
    EXPECT_EQ(list.ask(u"lastrowonpage"), 40);

    const int row = int(list.send(RFM_SCROLLTOROW, 0, 25));
    list.send(RF_WM_SIZE, 0, RF_PAIR(300, 180));
    EXPECT_EQ(list.ask(u"firstrowonpage"), row);
}

TEST(WindowMessages, RowsThatComeAsNeededAreFetchedForTheView) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"create table t as with recursive c(n) as (select 1 union all select n + 1 from c where n < 900) "
                 u"select n from c");
    const auto transaction = database.connect();
    SeenReport list(uR"x(release 25; rowframe(units=1) header(height=30) detail(height=20) footer(height=0)
        table(column=(type=long name=n dbname="n") retrieve="select n from t where n <= :most"
              arguments=(("most", number)) retrieve.asneeded=yes)
        column(name=n band=detail id=1 x="0" y="0" height="18" width="90"))x");
    rfSetTrans(list.window, transaction.get());
    const char16_t* most = u"500";
    const RFRetrieveArgs arguments{&most, 1};
    // The address travels as a number, so most and arguments must live until the call returns.
    // Twelve rows come, one more than the 11 in view.
    EXPECT_EQ(list.send(RFM_RETRIEVE, 0, std::bit_cast<int64_t>(&arguments)), kRowsInView + 1);

    for (int line = 0; line < 30; ++line)
        list.send(RF_WM_VSCROLL, RF_SCROLL_LINE_FORWARD);
    EXPECT_EQ(list.ask(u"firstrowonpage"), 31);
    EXPECT_EQ(list.send(RFM_SCROLLNEXTPAGE), 31 + kRowsInView);
    list.send(RFM_SCROLLTOROW, 0, 100);
    EXPECT_EQ(list.send(RFM_GETROW), 100);
    // 1030 less the header of 30 leaves room for 50 rows, so last minus first is 49. The rows for
    // this are there, yet not the full 500, which come with the command to the end.
    list.send(RF_WM_SIZE, 0, RF_PAIR(300, 1030));
    EXPECT_EQ(list.ask(u"lastrowonpage") - list.ask(u"firstrowonpage"), 49);
    EXPECT_LT(list.send(RFM_ROWCOUNT), 500);
    list.send(RF_WM_VSCROLL, RF_SCROLL_BOTTOM);
    EXPECT_EQ(list.ask(u"lastrowonpage"), 500);
}

TEST(WindowMessages, ALineOfRowsSideBySideIsOneStep) {
    std::u16string definition = ::list(100);
    definition.insert(definition.find(u"units=1"), u"rows_per_detail=3 ");
    SeenReport list(definition);
    list.send(RF_WM_VSCROLL, RF_SCROLL_LINE_FORWARD);
    EXPECT_EQ(list.ask(u"firstrowonpage"), 4);
    // Three rows make a line, so 53 stands in the one from 52 to 54. The line before it starts at
    // 49, and the current row keeps its middle place, at 50.
    EXPECT_EQ(list.send(RFM_SCROLLTOROW, 0, 53), 52);
    EXPECT_EQ(list.send(RFM_SCROLLPRIORROW), 49);
    EXPECT_EQ(list.send(RFM_GETROW), 50);
}

TEST(WindowMessages, AskingForTheViewLaysOutButNotInsideAnExpression) {
    for (const uint32_t style : {kBars, uint32_t(RF_DATA_STORE)}) {
        SeenReport list(::list(100), style);
        EXPECT_EQ(list.ask(u"lastrowonpage"), kRowsInView);
        list.send(RFM_INSERTROW);
        // The filter asks for the last row in view while rows are being filtered. It has to get
        // the 11 of the last layout, as a new one would work on rows not yet filtered to the end.
        // With 11 the rows 1 to 5 pass; the inserted one has no number.
        rfSetFilter(list.window, u"n <= 5 and long(describe('rowframe.lastrowonpage')) = 11");
        EXPECT_EQ(list.ask(u"lastrowonpage"), 5);
    }
}

TEST(WindowMessages, AWindowLowerThanARowScrollsInsideIt) {
    SeenReport form(::list(3, 150, 1000));
    const int page = 250 - kHeaderHeight;
    // The bar covers a single row of 1000 pixels: 1000 - 220 = 780. A line is a fifth of the page,
    // 44. At the bottom, a page forward by the bar stays in row 2; the message for the next page
    // is what changes the row.
    EXPECT_EQ(form.ask(u"verticalscrollmaximum"), 1000 - page);
    form.send(RF_WM_VSCROLL, RF_SCROLL_LINE_FORWARD);
    EXPECT_EQ(form.ask(u"verticalscrollposition"), page / 5);
    EXPECT_EQ(form.send(RFM_SCROLLNEXTPAGE), 2);
    form.send(RF_WM_VSCROLL, RF_SCROLL_BOTTOM);
    form.send(RF_WM_VSCROLL, RF_SCROLL_PAGE_FORWARD);
    EXPECT_EQ(form.ask(u"verticalscrollposition"), 1000 - page);
    EXPECT_EQ(form.ask(u"firstrowonpage"), 2);
    EXPECT_EQ(form.send(RFM_SCROLLPRIORPAGE), 1);

    SeenReport read(::list(3, 150, 1000));
    // Four keys lead to 220, 440, 660 and 780, the fifth to the top of row 2. Counting from 1 this
    // makes 6; the limit of 10 ends the loop if the row does not change.
    int pages = 1;
    for (; read.send(RFM_GETROW) == 1 && pages < 10; ++pages)
        read.send(RF_WM_KEYDOWN, int(CVKey::pageDown));
    EXPECT_EQ(pages, 2 + 1000 / page) << "the keys show all of the row";
    EXPECT_EQ(read.ask(u"verticalscrollposition"), 0);
}

TEST(WindowMessages, GridsScrollFromColumnToColumn) {
    SeenReport grid(wide({}, 3, 1));
    grid.send(RF_WM_SIZE, 0, RF_PAIR(500, 250));
    grid.modify(u"a.width=60");
    grid.send(RF_WM_HSCROLL, RF_SCROLL_LINE_FORWARD);
    EXPECT_EQ(grid.ask(u"horizontalscrollposition"), 0) << "all of it is seen";
    grid.send(RF_WM_SIZE, 0, RF_PAIR(300, 250));
    grid.send(RF_WM_HSCROLL, RF_SCROLL_LINE_FORWARD);
    // In a grid the columns follow each other, so b now starts at 2 + 60 = 62, and one line
    // forward leads there.
    EXPECT_EQ(grid.ask(u"horizontalscrollposition"), 62);
}

TEST(WindowMessages, TwoPanesScrollEachOnItsOwn) {
    SeenReport list(wide(), RF_SPLIT_PANES | RF_VERTICAL_BAR);
    const CVPicture whole = list.seen();
    const int width = whole.size().width;
    list.modify(u"rowframe.horizontalscrollsplit=101");
    EXPECT_EQ(list.ask(u"horizontalscrollsplit"), 100);
    // The first pane is 100 wide and can move by 600 - 100; the second reckons with 110 pixels
    // taken from the width.
    EXPECT_EQ(list.ask(u"horizontalscrollmaximum"), 500);
    EXPECT_EQ(list.ask(u"horizontalscrollmaximum2"), 600 - (width - 110));
    // The second pane carries on where the first one ends, so the picture differs just in the
    // divider, the nine pixels from 100 to 108.
    const CVPicture split = list.seen();
    for (int x = 0; x < width; ++x)
        for (int y = kHeaderHeight; y < kHeaderHeight + kRowHeight; ++y)
            ASSERT_EQ(split.pixel({x, y}),
                      x >= 100 && x < 109 ? GetSysColor(CVSystemColor::buttonShadow) : whole.pixel({x, y}));

    Host host(list.instance);
    list.send(RF_WM_HSCROLL, RF_SCROLL_PAGE_FORWARD);
    list.send(RF_WM_HSCROLL, RF_PAIR(RF_SCROLL_TO_PIXEL, 300), 2);
    list.send(RF_WM_HSCROLL, RF_SCROLL_BOTTOM);
    // The arguments are the new position and the number of the pane. A page in the first pane is
    // its width of 100; the last command moves neither pane and is not told.
    EXPECT_EQ(host.take(), (std::vector<Event>{{RF_SCROLLED_ACROSS, 100, 1}, {RF_SCROLLED_ACROSS, 300, 2}}));
    EXPECT_EQ(list.view->window()->scrollRange(CVBar::secondHorizontal).position, 300);

    rfStyleChange(list.window, kBars);
    list.modify(u"rowframe.horizontalscrollsplit=101 rowframe.horizontalscrollposition2=50");
    EXPECT_EQ(list.ask(u"horizontalscrollsplit"), 0);
    EXPECT_EQ(list.ask(u"horizontalscrollposition2"), 0);
}

TEST(WindowMessages, StylesDecideAboutBarsAndWhereTheViewBegins) {
    SeenReport list(wide(), kBars | RF_RIGHT_TO_LEFT);
    const int most = list.ask(u"horizontalscrollmaximum");
    EXPECT_GT(most, 0);
    // From right to left the view begins at the right edge, so the position starts at its maximum.
    EXPECT_EQ(list.ask(u"horizontalscrollposition"), most);
    EXPECT_EQ(list.view->window()->picture().pixel({299, 2}), kGround) << "the bar is at the left";
    list.send(RF_WM_HSCROLL, RF_SCROLL_LINE_BACK);
    list.seen();
    EXPECT_LT(list.ask(u"horizontalscrollposition"), most);

    EXPECT_EQ(rfStyleChange(list.window, 0), 0);
    EXPECT_EQ(list.seen().size(), (CVSize{300, 250}));
    EXPECT_EQ(list.send(RFM_SCROLLTOROW, 0, 20), 20) << "scrolls without bars";
    EXPECT_EQ(rfStyleChange(4000000000u, 0), RF_UNKNOWN);

    SeenReport passive(wide(), kBars | RF_PASSIVE);
    EXPECT_EQ(passive.send(RFM_SCROLLTOROW, 0, 20), 1);
    EXPECT_EQ(passive.send(RF_WM_MOUSEACTIVATE), 3);

    SeenReport choice(wide(), kBars | RF_DROP_DOWN);
    EXPECT_EQ(choice.send(RFM_ISDROPDOWNSTYLE), 1);
    choice.send(RF_WM_KEYDOWN, int(CVKey::end));
    EXPECT_EQ(choice.send(RFM_GETSELECTEDROW), 40);
}

TEST(WindowMessages, TheWheelScrollsAndZooms) {
    SeenReport list(::list(100));
    // Parts of a notch add up: -60, 30 and -60 make -90, which moves nothing yet, and a further
    // -30 completes the 120 of a notch.
    for (const int angle : {-60, 30, -60})
        list.send(RF_WM_MOUSEWHEEL, RF_PAIR(0, angle));
    EXPECT_EQ(list.ask(u"firstrowonpage"), 1);
    list.send(RF_WM_MOUSEWHEEL, RF_PAIR(0, -30));
    const int first = 1 + CVWindow::linesPerWheelNotch();
    EXPECT_EQ(list.ask(u"firstrowonpage"), first);

    // The 8 turns scrolling into zooming. Ten times 60 are five notches, which lead to 200 percent
    // with the same row on top; 30 notches back end at the lower limit of 10.
    for (int turn = 0; turn < 10; ++turn)
        list.send(RF_WM_MOUSEWHEEL, RF_PAIR(8, 60));
    EXPECT_EQ(list.ask(u"zoom"), 200);
    EXPECT_EQ(list.ask(u"firstrowonpage"), first);
    EXPECT_EQ(list.difference(), 0);
    for (int turn = 0; turn < 30; ++turn)
        list.send(RF_WM_MOUSEWHEEL, RF_PAIR(8, -120));
    EXPECT_EQ(list.ask(u"zoom"), 10);
}

TEST(WindowMessages, TheWheelShowsTheEndOfAPreviewedSheetBeforeTheNext) {
    SeenReport list(::list(100));
    list.modify(u"rowframe.print.preview=yes");
    const RFPreview& preview = *rfPreviewOf(*list.instance);
    bool wasAtEdge = false;
    for (int turn = 0; turn < 100 && preview.sheet() == 0; ++turn) {
        // Read before the turn, so after the loop it tells of the moment before the sheet changed.
        // The limit of 100 turns ends the loop if the preview stays on its first sheet.
        wasAtEdge = preview.isAtEdge(true);
        list.send(RF_WM_MOUSEWHEEL, RF_PAIR(0, -120));
    }
    EXPECT_EQ(preview.sheet(), 1);
    EXPECT_TRUE(wasAtEdge);
}

TEST(WindowMessages, TheMarkOfTheCurrentRowFollowsIt) {
    SeenReport list(::list(100));
    list.modify(u"n.tabsequence=0"); // no editor
    const CVPicture plain = list.seen();
    // Kind 1 comes last because the check after the loop is about the frame.
    for (const int kind : {2, 1}) {
        EXPECT_EQ(list.send(RFM_SETROWFOCUSINDICATOR, kind, RF_PAIR(160, 4)), 1);
        list.send(RF_WM_SETFOCUS);
        const CVPicture first = list.seen();
        EXPECT_GT(cvPictureDifference(plain, first, 0), 0);
        list.send(RF_WM_KEYDOWN, int(CVKey::down));
        EXPECT_GT(cvPictureDifference(first, list.seen(), 0), 0);
        EXPECT_EQ(list.difference(), 0);
    }
    list.send(RF_WM_KILLFOCUS);
    EXPECT_EQ(cvPictureDifference(plain, list.seen(), 0), 0) << "a frame is seen only with the focus";
}

TEST(WindowMessages, ATypedTextIsUnsavedWorkBeforeItReachesItsRow) {
    SeenReport list(::list(3));
    list.send(RF_WM_SETFOCUS);
    rfSetCurrentRowCol(list.window, 2, 1);
    EXPECT_EQ(list.send(RFM_MODIFIEDCOUNT), 0);
    rfSetCurrentText(list.window, u"77");
    // Leaving the window does not drop the text: it counts as one change before it is accepted,
    // and still as one afterwards.
    list.send(RF_WM_KILLFOCUS);
    EXPECT_EQ(list.send(RFM_MODIFIEDCOUNT), 1);
    EXPECT_EQ(list.send(RFM_ACCEPTTEXT), 1);
    EXPECT_EQ(list.send(RFM_MODIFIEDCOUNT), 1);
    EXPECT_EQ(rfGetItemStatus(list.window, 2, 1, RF_PRIMARY), RF_DATA_MODIFIED);
}

TEST(WindowMessages, GridLinesTakeThePlaceOfTheFrame) {
    for (const bool hasLines : {true, false}) {
        std::u16string definition = ::list(5);
        definition.insert(definition.find(u"units="), hasLines ? u"processing=1 " : u"processing=1 grid.lines=1 ");
        SeenReport grid(definition);
        grid.send(RF_WM_SETFOCUS);
        const CVPicture plain = grid.seen();
        grid.send(RFM_SETROWFOCUSINDICATOR, 1);
        // With grid lines the request leaves the picture as it was; with grid.lines=1 the frame
        // has to be seen.
        EXPECT_EQ(cvPictureDifference(plain, grid.seen(), 0) == 0, hasLines);
    }
}

TEST(WindowMessages, TheArrowOfADropDownFollowsTheCurrentItem) {
    std::u16string definition = ::list(100);
    definition.insert(definition.find(u"tabsequence"), u"ddlb.useasborder=no ");
    SeenReport list(definition);
    list.send(RF_WM_KILLFOCUS);
    const CVPicture plain = list.seen();
    list.send(RF_WM_SETFOCUS);
    const CVPicture first = list.seen();
    EXPECT_GT(cvPictureDifference(plain, first, 0), 0);
    rfSetCurrentRowCol(list.window, 3, 1);
    EXPECT_GT(cvPictureDifference(first, list.seen(), 0), 0);
    list.send(RF_WM_KILLFOCUS);
    rfProcessMessages(); // the editor goes
    EXPECT_EQ(cvPictureDifference(plain, list.seen(), 0), 0);
}

TEST(WindowMessages, AWindowTakesUpAnotherThemeWhenItIsTold) {
    SeenReport list(::list(3));
    const std::string file = testing::TempDir() + "rowframe_window_test.theme";
    std::ofstream(file) << "[report]\nbackground=#102030";
    // The setting changes here, but the window keeps its colors until the message comes. #102030
    // is 16, 32, 48, and the pixel lies below the rows, which end at 30 + 3 * 20 = 90.
    const ShrSettingsOverride settings(ShrFromUtf8("[Theme]\nFile=" + file));
    EXPECT_EQ(list.seen().pixel({200, 200}), cvRgb(230, 230, 230));
    EXPECT_EQ(list.send(RF_WM_THEMECHANGED), 0);
    EXPECT_EQ(list.seen().pixel({200, 200}), cvRgb(16, 32, 48));
    std::filesystem::remove(file);
}

TEST(WindowMessages, ThePictureStandsStillWhileRedrawIsOff) {
    SeenReport list(::list(3));
    const CVPicture before = list.seen();
    list.send(RF_WM_SETREDRAW, 0);
    // Neither this nor the new row may show in the picture yet. Once redraw is on, rows of 100
    // pixels leave room for two in the 220 below the header.
    list.modify(u"rowframe.detail.height=100 title.text='Other'");
    list.send(RFM_INSERTROW);
    EXPECT_EQ(cvPictureDifference(before, list.seen(), 0), 0);
    list.send(RF_WM_SETREDRAW, 1);
    EXPECT_EQ(list.difference(), 0);
    EXPECT_EQ(list.ask(u"lastrowonpage"), 2);
}

TEST(WindowMessages, HostsHaveTheirOwnPixelsPainted) {
    const std::u16string black = uR"(rectangle(name=r band=header x="100" y="0" width="50" height="25" brush.hatch="6"
        brush.color="0" pen.style="0" pen.width="1" pen.color="0"))";
    for (const uint32_t style : {kBars, uint32_t(RF_DATA_STORE)}) {
        SeenReport list(wide(black, 3), style);
        Canvas canvas;
        // Ends at x = 125, inside the black rectangle from 100 to 150: 120 becomes black, and 130
        // keeps the blue of the canvas.
        const int32_t left[] = {0, 0, 125, 250};
        EXPECT_EQ(rfPaintDC(list.window, &canvas.record, left), 0);
        EXPECT_EQ(canvas.at(5, 200), kGround);
        EXPECT_EQ(canvas.at(120, 10), kBlack);
        EXPECT_EQ(canvas.at(130, 10), 0xFFu);

        rfSetTransparency(list.window, 50);
        rfPaintDC(list.window, &canvas.record, nullptr);
        // The black is mixed half and half with the report's ground of 230, not with the 255 of
        // the canvas, hence 115.
        EXPECT_NEAR(canvas.at(130, 10) & 0xFF, 115, 2);
        // A line of 300 pixels needs 1200 bytes, so 4 must be refused.
        canvas.record.bytes_per_line = 4;
        EXPECT_EQ(rfPaintDC(list.window, &canvas.record, nullptr), RF_UNKNOWN);
    }

    SeenReport clear(wide(black, 3));
    clear.modify(u"rowframe.color=536870912");
    Canvas canvas;
    clear.send(RF_WM_PRINTCLIENT, std::bit_cast<int64_t>(&canvas.record));
    // With this color the ground is left out: the host's pixels stay, while the report's own
    // window shows white there.
    EXPECT_EQ(canvas.at(5, 200), 0xFFu);
    EXPECT_EQ(canvas.at(130, 10), kBlack);
    EXPECT_EQ(clear.seen().pixel({5, 200}), kWhite);
}

TEST(WindowMessages, WhatShowsTheTimeIsDrawnAgain) {
    EXPECT_EQ(SeenReport(wide()).ask(u"timer_interval"), 0);
    SeenReport clock(wide(uR"x(compute(name=t band=header expression="now()" x="0" y="0" width="90" height="20"))x"));
    EXPECT_EQ(clock.ask(u"timer_interval"), 60000);

    // Whatever is painted again loses the stain.
    const CVColor stain = cvRgb(255, 0, 0);
    // Stains the window's picture directly, past the report, and then looks at one pixel near the
    // corner of the stain. If the happening leads to painting, the pixel has another color.
    const auto isPaintedBy = [&](const std::function<void()>& happening) {
        clock.view->window()->draw([&](CVDevice& device) { device.fillRect({0, 0, 90, 20}, stain); });
        happening();
        return clock.seen().pixel({85, 18}) != stain;
    };
    EXPECT_FALSE(isPaintedBy([&] { clock.send(RF_WM_TIMER, 100); }));
    EXPECT_TRUE(isPaintedBy([&] { clock.send(RF_WM_TIMER, 1); }));
    clock.modify(u"rowframe.timer_interval=90000");
    // An interval of 90000 takes two ticks: the first one passes without painting.
    EXPECT_FALSE(isPaintedBy([&] { clock.send(RF_WM_TIMER, 1); }));
    EXPECT_TRUE(isPaintedBy([&] { clock.send(RF_WM_TIMER, 1); }));

    clock.modify(u"rowframe.timer_interval=1");
    // Here the window's own timer has to fire, so events are processed for 50 milliseconds, and
    // once more for a painting asked for at the end.
    EXPECT_TRUE(isPaintedBy([] {
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(50);
        do
            QCoreApplication::processEvents();
        while (std::chrono::steady_clock::now() < end);
        QCoreApplication::processEvents();
    }));
}

TEST(WindowMessages, TheHostHearsOfKeysAndSizesButNotOfThoseOfADataStore) {
    SeenReport list(::list(100));
    Host host(list.instance);
    int64_t systemKey = 0;
    // The comma notes the key while the event lasts and then answers 5. After the event the same
    // question gives 0.
    host.answer = [&](uint32_t) { return systemKey = list.send(RFM_GETSYSKEY), 5; };
    EXPECT_EQ(list.send(RF_WM_KEYDOWN, int(CVKey::pageDown)), 1);
    EXPECT_EQ(list.send(RF_WM_NCHITTEST), 5);
    list.send(RF_WM_SIZE, 2, RF_PAIR(400, 3000));
    EXPECT_EQ(list.send(RF_WM_SYSCHAR, u'x'), 0) << "1 is for mnemonics";
    EXPECT_EQ(host.take(),
              (std::vector<Event>{{RF_KEY_PRESSED, 34, 0}, {2336, 0, 0}, {RF_RESIZED, 2, 400}, {2322, 0, 0}}));
    EXPECT_EQ(systemKey, u'x');
    EXPECT_EQ(list.send(RFM_GETSYSKEY), 0);
    EXPECT_EQ(list.ask(u"lastrowonpage"), 100);

    SeenReport store(::list(100), RF_DATA_STORE);
    Host storeHost(store.instance);
    // The store gets these messages like a window, but tells its host of the size alone.
    for (uint32_t message = RF_WM_MOVE; message < 1024; ++message)
        store.send(message, 1, message == RF_WM_SIZE ? RF_PAIR(70, 80) : 0);
    EXPECT_EQ(storeHost.take(), (std::vector<Event>{{RF_RESIZED, 1, 70}}));
    store.send(RF_WM_DESTROY);
    EXPECT_EQ(rfFree(store.instance), 0);
}

TEST(WindowMessages, AnyEventMayEndTheReport) {
    const std::pair<uint32_t, int64_t> messages[] = {
        {RF_WM_MOVE, 0},     {RF_WM_SIZE, 0},         {RF_WM_SETFOCUS, 0},
        {RF_WM_KEYDOWN, 40}, {RF_WM_SYSCHAR, u'x'},   {RF_WM_MOUSEWHEEL, RF_PAIR(0, -240)},
        {RFM_NAVIGATE3, 0},  {RFM_SCROLLNEXTPAGE, 0}, {RF_WM_HSCROLL, RF_SCROLL_PAGE_FORWARD},
    };
    for (const auto& [message, first] : messages) {
        // Ends the report at its first event, then a new one at its second, and so on, until the
        // message brings too few events and the report lives. A count above 0 then proves that at
        // least one event came.
        for (int survived = 0;; ++survived) {
            SeenReport list(wide());
            Host host(list.instance);
            host.answer = [&](uint32_t) {
                return int(host.heard.size()) > survived ? rfDestroyWindow(list.window) : 0;
            };
            const int64_t answer = list.send(message, first, RF_PAIR(200, 200));
            if (rfGetProgram(list.window)) {
                EXPECT_GT(survived, 0) << message;
                break;
            }
            EXPECT_EQ(answer, RF_FAILED) << message;
        }
    }
}

TEST(WindowMessages, NoneNeedsItsParameters) {
    for (const int rows : {0, 5}) {
        SeenReport list(wide({}, 5), kBars | RF_SPLIT_PANES);
        if (rows == 0)
            list.send(RFM_RESET);
        for (uint32_t message = RF_WM_MOVE; message < 2100; ++message)
            if (message != RFM_PRINT && message != RFM_PRINTDIALOG)
                list.send(message);
        EXPECT_EQ(rfGetProgram(list.window), list.instance) << "closing only asks";
        EXPECT_EQ(list.send(RFM_SAVEAS), RF_NOT_CHOSEN);
    }
}

TEST(WindowCreation, ComesOnceAndMayBeSwitchedOffForDataStores) {
    SeenReport list(::list(3));
    // The instance already has its window: a second one is refused, and the first goes on working.
    EXPECT_EQ(rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, list.instance), 0u);
    list.seen();
    list.send(RFM_INSERTROW, 0, 1);
    EXPECT_EQ(list.difference(), 0) << "it is still a window that is seen";

    // The setting holds beyond one report, so it is put back right after the store is made. Both
    // calls answer with the value before.
    EXPECT_EQ(rfSetDataStoreHWndBehavior(0), 1);
    SeenReport store(::list(3), RF_DATA_STORE | RF_SPLIT_PANES);
    EXPECT_EQ(rfSetDataStoreHWndBehavior(1), 0);
    EXPECT_EQ(store.window, 0u);
    EXPECT_FALSE(store.instance->report->InitRuntime()) << "it is ready";

    RFInstance* letter = rfCompile(u"release 25; rowframe(processing=7) table(column=(type=long name=a dbname=\"a\")) "
                                   u"detail(text=\"{\\rtf1 Hello}\")",
                                   nullptr, nullptr);
    const RFWindow window =
        rfCreateRichTextWindow(0, 0, nullptr, u"Letter", 0, 0, 0, 50, 50, 0, nullptr, nullptr, letter);
    EXPECT_NE(window, 0u);
    EXPECT_EQ(rfGetProgram(window), letter);
    EXPECT_EQ(rfFree(letter), 1);

    RFInstance* instance = rfCompile(::list(3).c_str(), nullptr, nullptr);
    // A report that is not a rich text is refused here, yet stays alive for the next call.
    EXPECT_EQ(rfCreateRichTextWindow(0, 0, nullptr, nullptr, 0, 0, 0, 50, 50, 0, nullptr, nullptr, instance), 0u);
    Host host(instance);
    // Frees the report in an event that comes while its window is being created; the creation has
    // to notice this and answer 0.
    host.answer = [&](uint32_t) { return rfFree(instance); };
    EXPECT_EQ(rfCreateWindowEx(0, nullptr, nullptr, kBars, 0, 0, 50, 50, 0, nullptr, nullptr, instance), 0u);
    EXPECT_EQ(host.take().at(0).at(0), RF_RESIZED);
}

} // namespace
