// Everything in a window can be reached, and nothing is passed unseen.
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/items.h"
#include "rf/output/preview/preview.h"
#include "rf/output/print/printing_state.h"
#include "tests/rf/host/seen_report.h"

#include <QString>
#include <gmock/gmock.h>

namespace {

// Opens reports of many shapes in windows, moves through them by wheel, key and message, and
// checks that no line is skipped and that a window which measures rows as they come into view
// looks like one that has measured them all. The function rows() joins bands and data into a
// definition, from which a SeenReport is made; the tests then compare its pictures or read
// positions and heights from its instance. Asking for verticalscrollmaximum makes a window measure
// the rest, so a check that some rows are still unmeasured has to come before it.
struct Shape {
    const char* name;
    std::u16string definition;
};

// Column n holds the row counted from 0, g the same number for seven rows on end, and t a note of
// row * 37 % 90 words: 0, 37, 74, 21 and so on. Neighbours thus differ in height, and the lengths
// are the same in each run.
std::u16string rows(int count, std::u16string_view bands, int height, bool hasNotes = false) {
    const auto number = [](int value) { return QString::number(value).toStdU16String(); };
    std::u16string text =
        u"release 25; rowframe(units=1 print.paper.size=11) header(height=30) detail(height=" + number(height) +
        (hasNotes ? u" height.autosize=yes)" : u")") +
        u" summary(height=25) table(column=(type=long name=n dbname=\"n\") column=(type=long name=g dbname=\"g\")"
        u" column=(type=char(2000) name=t dbname=\"t\")) " +
        std::u16string(bands) +
        u" column(name=n band=detail id=1 tabsequence=10 x=\"0\" y=\"0\" height=\"18\" width=\"60\")"
        u" column(name=t band=detail id=3 x=\"70\" y=\"0\" height=\"18\" width=\"150\"" +
        std::u16string(hasNotes ? u" height.autosize=yes" : u"") + u") data(";
    for (int row = 0; row < count; ++row) {
        std::u16string note;
        for (int word = 0; hasNotes && word < row * 37 % 90; ++word)
            note += u"words ";
        text += (row > 0 ? u"," : u"") + number(row) + u"," + number(row / 7) + u",\"" + note + u"\"";
    }
    return text + u")";
}

constexpr std::u16string_view kTotal = u"text(band=summary text=\"Total\" x=\"0\" y=\"0\" width=\"90\" height=\"20\")";
constexpr std::u16string_view kGroups =
    u"group(level=1 header.height=45 trailer.height=25 by=(\"g\"))"
    u" text(band=header.1 text=\"Group\" x=\"0\" y=\"0\" width=\"90\" height=\"20\")"
    u" text(band=trailer.1 text=\"Sum\" x=\"0\" y=\"0\" width=\"90\" height=\"20\")"
    u" text(band=summary text=\"Total\" x=\"0\" y=\"0\" width=\"90\" height=\"20\")";
// Trees and lines of two rows, one below the other without pages.
constexpr std::u16string_view kTree =
    u"rowframe(units=1 hidegrayline=yes)"
    u" group(level=1 header.height=20 trailer.height=0 by=(\"int(g / 5)\"))"
    u" group(level=2 header.height=20 trailer.height=0 by=(\"g\")) tree(type=1 indent=20 defaultexpandtolevel=3)"
    u" compute(band=header.1 expression=\"string(g) + ' of many'\" x=\"40\" y=\"0\" width=\"90\" height=\"18\")"
    u" text(band=header.2 text=\"Group\" x=\"60\" y=\"0\" width=\"90\" height=\"18\")";
// Two rows share a line: the second one's note stands at 230, right of the first one's, which ends
// at 70 + 150 = 220.
constexpr std::u16string_view kSideBySide =
    u"rowframe(units=1 rows_per_detail=2)"
    u" column(band=detail id=3 row_in_detail=2 x=\"230\" y=\"0\" height=\"18\" width=\"50\" height.autosize=yes)";

std::vector<Shape> shapes() {
    return {{"rows", rows(100, kTotal, 20)},
            {"rowsAndATotalThatJustFit", rows(9, kTotal, 21)},
            {"cards", rows(20, kTotal, 90)},
            {"cardsHigherThanTheWindow", rows(4, kTotal, 530)},
            {"notes", rows(60, kTotal, 20, true)},
            {"groups", rows(60, kGroups, 20)},
            {"groupsOfCards", rows(30, kGroups, 95)},
            {"groupsOfTallCards", rows(8, kGroups, 300)},
            {"notesInGroups", rows(60, kGroups, 20, true)},
            {"notesInATree", rows(60, kTree, 20, true)},
            {"notesSideBySide", rows(60, kSideBySide, 20, true)}};
}

// Looks at what a window shows, time and again.
class Eyes {
public:
    explicit Eyes(const SeenReport& report) : m_report(report) { look(); }

    // False when nothing has changed since.
    bool look() {
        // The picture comes first, since drawing may measure rows and so move what the next lines
        // read.
        m_report.seen();
        const int top = m_report.instance->view.scrollY;
        const std::pair now{top, top + rfBandPlaces(*m_report.instance).rows.height()};
        // Compared with the last view alone: a step that moves nothing ends the walk.
        if (!m_seen.empty() && m_seen.back() == now)
            return false;
        m_seen.push_back(now);
        return true;
    }
    // Lines of pixels, of rows and what stands between them, that were never seen.
    int missed() const {
        // One flag for each line of pixels, true while unseen. A view may reach beyond the end of
        // the report, so its bottom is cut off at the last line.
        std::vector<bool> lines(size_t(m_report.instance->pages.totalHeight), true);
        for (const auto& [top, bottom] : m_seen)
            std::fill(lines.begin() + top, lines.begin() + std::min(bottom, int(lines.size())), false);
        int count = 0;
        rfForEachStripBand(*m_report.instance, 0, int(lines.size()), [&](const RFStripBand& band) {
            count += int(std::count(lines.begin() + band.top, lines.begin() + band.bottom, true));
        });
        return count;
    }

private:
    const SeenReport& m_report;
    std::vector<std::pair<int, int>> m_seen;
};

class Reaching : public testing::TestWithParam<Shape> {};

} // namespace

TEST_P(Reaching, TheWheelAndPagesPassNothingUnseen) {
    SeenReport report(GetParam().definition);
    report.send(RF_WM_SETFOCUS);
    const auto wheel = [](int angle) { return std::pair(RF_WM_MOUSEWHEEL, RF_PAIR(0, angle)); };
    const auto key = [](CVKey key) { return std::pair(RF_WM_KEYDOWN, int64_t(key)); };
    // Each walk begins where the one before has ended: the wheel goes down and up again, then the
    // keys do the same. With Eyes of its own, each has to show the whole report.
    for (const auto& [message, first] : {wheel(-120), wheel(120), key(CVKey::pageDown), key(CVKey::pageUp)}) {
        Eyes eyes(report);
        // The first step is sent unasked, further ones as long as the last has changed the view. A
        // report that fits into the window takes one step.
        for (int steps = 0; steps == 0 || eyes.look(); ++steps) {
            ASSERT_LT(steps, 1000);
            report.send(message, first);
        }
        EXPECT_EQ(eyes.missed(), 0) << message << " " << first;
    }
}

TEST_P(Reaching, TheWheelShowsEveryLineOfAPreview) {
    SeenReport report(GetParam().definition);
    report.modify(u"rowframe.print.preview=yes");
    report.seen();
    const RFPreview& preview = *rfPreviewOf(*report.instance);
    const int height = preview.canvas().size.height, sheets = preview.sheetCount();
    int bottom = 0;
    for (int turns = 0, before = -1; before != bottom; ++turns) {
        ASSERT_LT(turns, 1000);
        before = bottom;
        const int top = preview.position().y;
        // The view must not begin below the place where it ended before, or a strip between the
        // two would be passed unseen.
        EXPECT_LE(top, before);
        // Below the sheet in view the window shows no more of the paper, so the edge ends with
        // that sheet. With three sheets of 300 it has to reach 900 at last.
        bottom = std::min(top + preview.windowSize().height, preview.sheetTop() + height);
        report.send(RF_WM_MOUSEWHEEL, RF_PAIR(0, -120));
    }
    EXPECT_EQ(bottom, height * sheets);
}

// The names become parts of test names, so they have to be unique and made of letters and digits.
INSTANTIATE_TEST_SUITE_P(Reports, Reaching, testing::ValuesIn(shapes()),
                         [](const auto& shape) { return std::string(shape.param.name); });

TEST(ManyNotes, StayInViewWhileTheReportIsPrinted) {
    const SeenReport report(rows(8000, kTotal, 20, true));
    report.send(RFM_SCROLLTOROW, 0, 4000);
    const CVPicture before = report.seen();
    // Takes the report over for a printer and gives it back at once, with no sheet printed. The
    // view has to come back to the very pixel and row.
    RFPrintingState(*report.instance, cvPrinterMetrics({})).restore();
    EXPECT_EQ(cvPictureDifference(before, report.seen(), 0), 0);
    EXPECT_EQ(report.ask(u"firstrowonpage"), 4000);
}

TEST(ManyNotes, StayInViewWhenOthersBelowMoveOn) {
    const SeenReport report(rows(8000, kSideBySide, 20, true));
    report.send(RFM_SCROLLTOROW, 0, 4001);
    for (int notch = 0; notch < 20; ++notch)
        report.send(RF_WM_MOUSEWHEEL, RF_PAIR(0, 120));
    const CVPicture before = report.seen();
    // Rows in the view count from 0, so this one lies below the last that is seen. Those behind it
    // move up a place and change partners in their lines.
    report.instance->report->DeleteRow(report.instance->view.lastRow + 2);
    EXPECT_EQ(cvPictureDifference(before, report.seen(), 0), 0);
}

TEST(ManyNotes, AreMeasuredBelowTheEndOfALongOne) {
    // This row has 4067 * 37 % 90 = 89 words, as long as a note can get here.
    constexpr int kLong = 4067;
    SeenReport report(rows(8000, kTotal, 20, true));
    report.send(RFM_SCROLLTOROW, 0, kLong + 1);
    const RFDataBuffer& rows = report.instance->columns->primary;
    const int32_t end = rows.layout(kLong).height;
    ASSERT_GT(end, 2 * report.instance->pages.pageHeight);
    // Leaves the last 50 pixels of the long note in view, with the following row right below it.
    report.view->scrolling().scrollBy(end - 50);
    // The next row is kLong + 2 when counted from 1 and kLong + 1 in the buffer. Its 36 words
    // become one, so it has to shrink to the 20 of the detail.
    rfTableSetItemTyped(*report.instance->columns, {0, kLong + 2, 3}, RFValueView::ofText(u"one word"));
    report.seen();
    EXPECT_EQ(rows.layout(kLong + 1).height, 20);
}

// What was measured while nobody did anything moves the other rows later.
TEST(ManyNotes, AreSeenAsTheyAreWhileTheOthersAreMeasured) {
    constexpr int kPortions = 20; // of a few rows each
    for (const std::u16string_view shape : {kTotal, kTree, kSideBySide, kGroups}) {
        const SeenReport report(rows(8000, shape, 20, true));
        report.send(RFM_SCROLLTOROW, 0, 6001);
        const CVPicture before = report.seen();
        const int firstRow = report.instance->view.firstRow;
        // A limit of 0 milliseconds still lets each call measure a portion, and 8000 rows are far
        // too many for twenty of them, so each has to answer true.
        for (int portion = 0; portion < kPortions; ++portion)
            ASSERT_TRUE(rfLayoutOf(*report.instance).measureFurtherRows(std::chrono::milliseconds(0)));
        report.instance->report->DeleteRow(7500);
        const CVPicture after = report.seen();
        EXPECT_EQ(report.instance->view.firstRow, firstRow);
        if (shape != kGroups) { // whose pages end elsewhere now
            EXPECT_EQ(cvPictureDifference(before, after, 0), 0);
        }

        for (int portion = 0; portion < kPortions; ++portion)
            ASSERT_TRUE(rfLayoutOf(*report.instance).measureFurtherRows(std::chrono::milliseconds(0)));
        report.send(RFM_SCROLLTOROW, 0, 2001);
        report.seen();
        for (int row = report.instance->view.firstRow; row <= report.instance->view.lastRow; ++row) {
            const RFRowLayout& layout = report.instance->columns->primary.layout(row);
            if (layout.placeInLine == 0) {
                EXPECT_EQ(layout.height, layout.measuredHeight) << row;
            }
        }
    }
}

// Measuring them takes much longer than sorting them.
TEST(ManyNotes, KeepTheirHeightsInEveryOrder) {
    SeenReport report(rows(8000, kTotal, 20, true));
    rfLayoutOf(*report.instance).measureAllRows();
    for (const char16_t* order : {u"n d", u"n a"}) {
        report.send(RFM_SETSORT, 0, int64_t(order));
        ASSERT_EQ(report.instance->report->Sort(), 1);
        report.seen();
        const RFDataBuffer& rows = report.instance->columns->primary;
        int32_t top = 0;
        // Each row has to begin where the heights above it end: heights of 20 and 60 put the third
        // row at 80. The height is added before the row moves on.
        for (int row = 0; row < rows.rowCount(); top += rows.layout(row).measuredHeight, ++row) {
            // A negative height would mark a row as not measured. The picture needs just the rows
            // in view, so the heights further down must have come through the sort.
            ASSERT_GT(rows.layout(row).measuredHeight, 0) << row;
            ASSERT_EQ(rows.layout(row).top, top) << row;
        }
    }
}

TEST(ManyNotes, AreMeasuredAnewWhenAFilterBringsThemBack) {
    SeenReport report(rows(8000, kTotal, 20, true));
    const auto totalHeight = [&] {
        report.seen();
        rfLayoutOf(*report.instance).measureAllRows();
        return report.instance->pages.totalHeight;
    };
    // Measures the rows at the old width, so that the filter puts some aside with heights that the
    // new width makes wrong.
    totalHeight();
    const auto filter = [&](const char16_t* condition) {
        report.send(RFM_SETFILTER, 0, int64_t(condition));
        return report.send(RFM_FILTER);
    };
    EXPECT_EQ(filter(u"n < 6000"), 2000);
    report.modify(u"t.width=400");
    totalHeight();
    filter(u"");
    const int32_t height = totalHeight();
    SeenReport other(rows(8000, kTotal, 20, true));
    other.modify(u"t.width=400");
    other.seen();
    rfLayoutOf(*other.instance).measureAllRows();
    EXPECT_EQ(height, other.instance->pages.totalHeight);
}

TEST(Trees, StayInsideALongNoteWhenTheWindowGrows) {
    SeenReport report(rows(60, kTree, 20, true));
    report.send(RFM_SCROLLTOROW, 0, 13);
    // Fifty pixels into the note of row 13, which has 12 * 37 % 90 = 84 words.
    report.view->scrolling().scrollBy(50);
    const int before = report.instance->view.scrollY;
    report.send(RF_WM_SIZE, 0, RF_PAIR(300, 280));
    report.seen();
    EXPECT_EQ(report.instance->view.scrollY, before);
}

TEST(Trees, EndWithAWholeLineAtTheTop) {
    SeenReport report(rows(60, kTree, 20, true));
    const int end = report.scroll(CVScrollStep::end);
    // The row found at the top edge has to begin just there; a line cut in half would begin above
    // it.
    EXPECT_EQ(end, rfInstanceRowPosition(*report.instance, rfInstanceRowAtY(*report.instance, end)));
}

// A window measures only the rows that are seen.
class ChangedNotes : public testing::TestWithParam<void (*)(const SeenReport&)> {};

// Each change is a function without captures, so that a test can apply it to two windows alike.
// The first changes nothing, which gives the plain case.
INSTANTIATE_TEST_SUITE_P(
    Changes, ChangedNotes,
    testing::Values(
        [](const SeenReport&) {}, [](const SeenReport& report) { report.modify(u"t.width=90"); },
        [](const SeenReport& report) { report.modify(u"rowframe.zoom=130"); },
        [](const SeenReport& report) { report.instance->report->InsertRow(4001, 0); },
        [](const SeenReport& report) { report.instance->report->DeleteRow(3990, 0); },
        [](const SeenReport& report) {
            rfTableSetItemTyped(*report.instance->columns, {0, 4003, 3}, RFValueView::ofText(std::u16string(80, u'w')));
        },
        [](const SeenReport& report) { report.send(RF_WM_SIZE, 0, RF_PAIR(280, 333)); },
        [](const SeenReport& report) {
            report.modify(u"rowframe.print.preview=yes");
            report.seen();
            report.modify(u"rowframe.print.preview=no");
        }));

// The second window has measured all rows.
void expectToBeSeenAlike(const SeenReport& window, const SeenReport& measured) {
    for (const int row : {4000, 1, 8000, 6000, 4001}) {
        // Asking for the scroll maximum makes the second window measure what it has not measured
        // yet; the check for exactness below depends on it.
        EXPECT_GT(measured.ask(u"verticalscrollmaximum"), 10000);
        for (const SeenReport* report : {&window, &measured})
            report->send(RFM_SCROLLTOROW, 0, row);
        EXPECT_TRUE(measured.instance->layout->isExact());
        // After the jump itself, two notches down and three up, which ends one above the start and
        // so uncovers rows on both sides.
        for (const int angle : {0, -120, -120, 120, 120, 120}) {
            for (const SeenReport* report : {&window, &measured})
                report->send(RF_WM_MOUSEWHEEL, RF_PAIR(0, angle));
            ASSERT_EQ(cvPictureDifference(window.seen(), measured.seen(), 0), 0) << row << " " << angle;
        }
    }
}

TEST_P(ChangedNotes, AreSeenAsIfAllWereMeasured) {
    const std::u16string definition = rows(8000, kTotal, 20, true);
    const SeenReport window(definition), measured(definition);
    GetParam()(window);
    GetParam()(measured);
    expectToBeSeenAlike(window, measured);
    // Checked before the last line, as asking for the scroll maximum would measure the rest. An
    // exact window here would mean that two measured ones had been compared.
    EXPECT_FALSE(window.instance->layout->isExact());
    EXPECT_EQ(window.ask(u"verticalscrollmaximum"), measured.ask(u"verticalscrollmaximum"));
}

int measuredRows(const SeenReport& report) {
    const RFDataBuffer& rows = report.instance->columns->primary;
    int count = 0;
    for (int row = 0; row < rows.rowCount(); ++row)
        count += rows.layout(row).measuredHeight >= 0;
    return count;
}

TEST(ManyNotes, InTreesAndSideBySideAreSeenAsIfAllWereMeasured) {
    using Changes = std::vector<void (*)(const SeenReport&)>;
    const auto nothing = [](const SeenReport&) {};
    const auto insert = [](const SeenReport& report) { report.instance->report->InsertRow(4001, 0); };
    const Changes ofTrees = {nothing, [](const SeenReport& report) { report.instance->report->TreeCollapse(4000, 1); },
                             [](const SeenReport& report) { report.instance->report->TreeCollapseLevel(2); },
                             [](const SeenReport& report) { report.instance->report->TreeExpandAll(); }};
    for (const auto& [shape, changes] : {std::pair(kTree, ofTrees), std::pair(kSideBySide, Changes{nothing, insert})}) {
        const std::u16string definition = rows(8000, shape, 20, true);
        const SeenReport window(definition), measured(definition);
        // The changes add up on the same two windows: what one round collapses is still collapsed
        // when the next begins.
        for (const auto& change : changes) {
            change(window);
            change(measured);
            window.seen();
            // Fewer than half of the rows. In the second round this shows more: the scroll maximum
            // asked for below has had the heights measured, so the change must have dropped more
            // than half of them.
            EXPECT_LT(measuredRows(window), 4000);
            expectToBeSeenAlike(window, measured);
            EXPECT_EQ(window.ask(u"verticalscrollmaximum"), measured.ask(u"verticalscrollmaximum"));
        }
    }
}

// Groups make pages, which end elsewhere as long as some rows above are not measured.
TEST_P(ChangedNotes, InGroupsStayInViewWhileTheOthersAreMeasured) {
    const std::u16string definition = rows(8000, kGroups, 20, true);
    const SeenReport window(definition), measured(definition);
    GetParam()(window);
    GetParam()(measured);
    EXPECT_GT(measured.ask(u"verticalscrollmaximum"), 100000);
    for (const int row : {4000, 1, 7999, 6000, 4001}) {
        window.send(RFM_SCROLLTOROW, 0, row);
        window.seen();
        const RFView& view = window.instance->view;
        // Rows count from 1 in messages and from 0 in the view. Pictures are not compared here,
        // since the pages of the two windows may end in different places.
        EXPECT_THAT(row - 1, testing::AllOf(testing::Ge(view.firstRow), testing::Le(view.lastRow)));
        for (int seen = view.firstRow; seen <= view.lastRow; ++seen)
            EXPECT_EQ(window.instance->columns->primary.layout(seen).height,
                      measured.instance->columns->primary.layout(seen).height);
    }
    EXPECT_FALSE(window.instance->layout->isExact());
    const int first = window.instance->view.firstRow;
    // Asking measures the rest in the first window as well and may move what lies above, yet the
    // view must keep its first row.
    EXPECT_EQ(window.ask(u"verticalscrollmaximum"), measured.ask(u"verticalscrollmaximum"));
    EXPECT_EQ(window.instance->view.firstRow, first);
    for (const SeenReport* report : {&window, &measured})
        report->send(RFM_SCROLLTOROW, 0, 1);
    EXPECT_EQ(cvPictureDifference(window.seen(), measured.seen(), 0), 0);
}

// A preview lays out only the sheets that are asked for. They are those of one that has laid out all.
TEST(ManyNotes, HaveTheSheetsOfAWholePreview) {
    constexpr uint32_t kNextPage = RFM_SCROLLNEXTPAGE, kLastSheet = RFM_NAVIGATE3;
    constexpr int kRows = 40000; // too many for the moments between the pictures, in which the preview goes on
    const std::u16string definition = rows(kRows, kGroups, 20, true);
    const SeenReport preview(definition), whole(definition);
    for (const SeenReport* report : {&preview, &whole})
        report->modify(u"rowframe.print.preview=yes");
    EXPECT_GT(whole.ask(u"verticalscrollmaximum"), 100000);
    EXPECT_TRUE(whole.instance->layout->isExact());
    EXPECT_EQ(cvPictureDifference(preview.seen(), whole.seen(), 0), 0);
    EXPECT_FALSE(preview.instance->layout->isExact());
    // A step of one sheet, jumps both ways and at last the final sheet, for which those before it
    // have to be laid out; hence the check for exactness at the end.
    for (const auto& [message, row] : std::vector<std::pair<uint32_t, int>>{
             {kNextPage, 0}, {RFM_SCROLLTOROW, 7000}, {kNextPage, 0}, {RFM_SCROLLTOROW, 20}, {kLastSheet, 0}}) {
        for (const SeenReport* report : {&preview, &whole})
            report->send(message, 0, row);
        EXPECT_EQ(cvPictureDifference(preview.seen(), whole.seen(), 0), 0) << message << " " << row;
    }
    EXPECT_TRUE(preview.instance->layout->isExact());
}
