// Functions of the host that run while a report is painted, or while somebody waits for it.
#include "platform/process/library_call.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "tests/rf/layout/painted_report.h"
#include "vm/context.h"

#include <QCursor>
#include <QGuiApplication>

#include <functional>

namespace {

constexpr CVColor kRed = cvRgb(255, 0, 0);

// A field that calls the host, which does what the test wants and answers an empty text.
class HostFunctions : public testing::Test {
protected:
    // Registers the work as a host function and builds a report whose field calls it, once the
    // field is painted. The empty answer keeps text out of the pixels that tests compare. The work
    // may hold references to a test's locals, so it must not run after that test's body has ended.
    PaintedReport& open(std::function<void()> work) {
        m_host.add(u"work", VmType::text, {}, [work](std::span<const VmValue>) {
            work();
            return VmValue(VmType::text, RFValueView::ofText(u""));
        });
        return m_report.emplace(R"x(header(height=0) detail(height=40) footer(height=0) summary(height=0)
            compute(band=detail name=field expression="paint(work())" x="10" y="10" width="30" height="20" border="2"
                    background.mode="2" background.color="65535"))x",
                                std::vector<Sale>{{"a"}, {"b"}}, "units=1", kSalesTable, &m_host);
    }

    VmFunctionTable m_host;
    NotingView m_view;
    // Declared last so that it is destroyed first: the report was given the address of the
    // function table, and a test may attach the view to it.
    std::optional<PaintedReport> m_report;
};

// The field covers x 10 to 40 and y 10 to 30. The host fills its left half, x 10 to 25, but asks
// for a height of 99, so the white pixel at {20,35} shows that drawing is cut off at the field's
// lower edge.
TEST_F(HostFunctions, DrawWithinTheirField) {
    const CVPicture picture = open([&] {
                                  const RFDrawingState& field = m_report->instance->drawing;
                                  const CVRect half = CVRect::at(field.paintX, field.paintY, field.paintWidth / 2, 99);
                                  rfPaintDevice(field.paintDevice)->device.fillRect(half, kRed);
                              }).paint(50, 40);
    expectPixels(picture,
                 {{{9, 20}, kBlack}, {{10, 10}, kRed}, {{24, 29}, kRed}, {{25, 20}, kWhite}, {{20, 35}, kWhite}});
    // The handle is good only while painting; afterwards it leads to no device.
    EXPECT_FALSE(rfPaintDevice(1));
}

// The format expression of the current column drops all rows while gettext() is being worked out.
// The name that the same expression reads next then belongs to a row that is gone, and the result
// must be empty instead of a stale read.
TEST_F(HostFunctions, TakeTheRowsAwayWhileTheCurrentTextIsMade) {
    m_host.add(u"clear", VmType::text, {}, [&](std::span<const VmValue>) {
        m_report->report().resetRows();
        return VmValue(VmType::text, RFValueView::ofText(u"0"));
    });
    PaintedReport& report = m_report.emplace(
        R"x(header(height=0) detail(height=40) footer(height=0) summary(height=0)
            column(band=detail id=3 tabsequence=10 edit.format="0~tclear()" x="10" y="10" width="30" height="20"))x",
        std::vector<Sale>{{"a", "", 1}}, "units=1", kSalesTable, &m_host);
    rfSetCurrentItem(report.report(), 1, 3);
    EXPECT_EQ(rfInstanceDescribe(*report.instance, u"evaluate('gettext() + name', 1)"), u"");
}

TEST_F(HostFunctions, CannotTakeAwayTheColumnWhoseTextIsRead) {
    int refusals = 0;
    m_host.add(u"order", VmType::text, {}, [&](std::span<const VmValue>) {
        // A value returned by the modify call is its error text, so this counts the times the
        // column could not be destroyed.
        refusals += rfInstanceModify(*m_report->instance, u"destroy due").has_value();
        return VmValue(VmType::text, RFValueView::ofText(u"dd/mm/yyyy"));
    });
    PaintedReport& report = m_report.emplace(
        R"x(header(height=0) detail(height=40) footer(height=0) summary(height=0)
            column(band=detail id=4 name=due tabsequence=10 edit.format="~torder()" x="10" y="10" width="30" height="20"))x",
        std::vector<Sale>{{"a"}}, "units=1", kSalesTable, &m_host);
    rfSetCurrentItem(report.report(), 1, 4);
    // Starts the count afresh, so that only refusals during typing and accepting are tested.
    refusals = 0;
    rfTypeText(report.report(), u"05/04/2027");
    EXPECT_TRUE(rfAcceptText(report.report()));
    EXPECT_GT(refusals, 0);
    // Day 5 proves that the format from the host was applied: read month first, the same text
    // would give day 4. Row 0 here is the row that was made current as row 1.
    EXPECT_EQ(report.instance->columns->primary.item(0, 4).dateTime.day, 5);
}

// While painting, destroying the field is refused, and clearing the rows must not cut the picture
// short: the second row's field still has its left border at {9,60}. Once painting is over, the
// same destroy succeeds.
TEST_F(HostFunctions, CannotTakeAwayWhatIsBeingPainted) {
    PaintedReport& report = open([&] {
        EXPECT_TRUE(rfInstanceModify(*m_report->instance, u"destroy field"));
        m_report->report().resetRows();
    });
    expectPixels(report.paint(50, 80), {{{9, 60}, kBlack}});
    EXPECT_FALSE(rfInstanceModify(*report.instance, u"destroy field"));
}

// During a layout, deleting a row has no effect, creating an object is refused, and setting
// properties is accepted but has to show by the next layout. Both the grid and the label style are
// tried, as every field sizes itself by calling the host.
TEST_F(HostFunctions, ChangeTheReportUnderItsLayoutOnlyForTheNextTime) {
    for (const char* style :
         {"processing=1", "processing=2 label.rows=2 label.columns=2 label.width=90 label.height=40"}) {
        // Switched on only around the one layout under test, so that calls made while building the
        // report or in the later layout change nothing.
        bool meddles = false;
        VmFunctionTable host;
        host.add(u"work", VmType::text, {}, [&](std::span<const VmValue>) {
            if (meddles) {
                m_report->report().DeleteRow(1);
                EXPECT_FALSE(rfInstanceModify(*m_report->instance, u"field.width=50 field.visible=1"));
                EXPECT_TRUE(
                    rfInstanceModify(*m_report->instance, u"create line(band=detail x1='0' y1='0' x2='9' y2='0')"));
            }
            return VmValue(VmType::text, RFValueView::ofText(u"text"));
        });
        PaintedReport& report =
            m_report.emplace(R"x(header(height=0 height.autosize=yes) detail(height=40 height.autosize=yes)
            compute(band=header name=title expression="work()" x="0" y="0" width="30" height="20" height.autosize=yes)
            compute(band=detail name=field expression="work()" x="0" y="0" width="30" height="20" height.autosize=yes))x",
                             std::vector<Sale>{{"a"}, {"b"}}, std::string("units=1 ") + style, kSalesTable, &host);
        rfInstanceModify(*report.instance, u"field.y=1");
        meddles = true;
        report.report().Relayout(true);
        meddles = false;
        EXPECT_EQ(report.report().RowCount(), 2) << style;
        report.report().Relayout(true);
        EXPECT_EQ(rfDesignedValue(static_cast<RFBoxGob&>(*report.report().detail->objects.back()).width), 50) << style;
        // The function table lives only for this round of the loop, so the report that points to
        // it has to go first.
        m_report.reset();
    }
}

// The host releases the instance in the middle of painting. The paint call must notice this on
// return and end in the exception instead of going on with a report that is gone.
TEST_F(HostFunctions, MayDestroyTheReport) {
    const CVLibraryCall call; // as every host comes in
    PaintedReport& report = open([&] { m_report->instance = nullptr; });
    EXPECT_THROW(report.paint(50, 80), RFInvalidObjectException);
}

// The cursor is read inside the host function, because it is already restored by the time Sort
// returns. Sorting by work() is what makes Sort call the host.
TEST_F(HostFunctions, RunUnderTheWaitCursorWhenThereIsAWindow) {
    const CVLibraryCall call; // as every host comes in
    bool isWaiting = false, ends = false;
    PaintedReport& report = open([&] {
        isWaiting = QGuiApplication::overrideCursor() && QGuiApplication::overrideCursor()->shape() == Qt::WaitCursor;
        if (ends)
            m_report->instance = nullptr;
    });
    report.report().SetSort(u"work() a");
    report.report().Sort();
    EXPECT_FALSE(isWaiting);

    // Without an attached view the sort before left the cursor alone; from here on the wait cursor
    // is expected.
    rfRendererOf(*report.instance).attachView(&m_view);
    report.report().Sort();
    EXPECT_TRUE(isWaiting);
    EXPECT_FALSE(QGuiApplication::overrideCursor());

    // Now the host destroys the report during the sort, and the wait cursor has to be taken back
    // even though Sort leaves by an exception.
    ends = true;
    EXPECT_THROW(report.report().Sort(), RFInvalidObjectException);
    EXPECT_FALSE(QGuiApplication::overrideCursor());
}

} // namespace
