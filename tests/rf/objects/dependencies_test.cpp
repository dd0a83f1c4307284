/*
 * Checks which objects of a report depend on a column, on the rows, on the time or on the current
 * row, and which parts of a window are painted again when such a thing changes. The first test
 * asks the dependencies by column number or kind and compares names, then modifies the report and
 * asks again, since the answers must follow the new expressions. The second attaches a recording
 * view to a small laid-out report and compares the rectangles it receives. Its records pile up, so
 * they are cleared between the steps.
 */
#include "rf/engine/objects/dependencies.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/row_geometry.h"
#include "tests/rf/objects/object_test.h"

#include <algorithm>
#include <set>

namespace {

// name is column 1 and amount column 2 of the table that ObjectTest adds. twice reaches amount by
// way of share, and chicken by way of egg, which is declared after it, so the order of declaration
// must not matter.
constexpr std::u16string_view kObjects = uR"--(
text(band=detail name=red text="a" color="0~tif(amount>1,255,0)" x="1" y="1" width="1" height="1")
text(band=detail name=plain text="a" x="1" y="1" width="1" height="1")
text(band=header name=title text="~tname" x="1" y="1" width="1" height="1")
text(band=background name=back text="a" x="1" y="1" width="1" height="1")
text(band=detail name=next text="~tname[1]" x="1" y="1" width="1" height="1")
column(name=amount id=2 x="1" y="1" width="1" height="1")
compute(band=detail name=share expression="amount / sum(amount for all)" x="1" y="1" width="1" height="1")
compute(band=detail name=twice expression="2 * share" x="1" y="1" width="1" height="1")
compute(band=footer name=page expression="page()" x="1" y="1" width="1" height="1")
compute(band=footer name=clock expression="now()" x="1" y="1" width="1" height="1")
rectangle(band=detail name=cursor visible="0~tif(currentrow()=getrow(),1,0)" x="1" y="1" width="1" height="1")
compute(band=detail name=chicken expression="egg + 1" x="1" y="1" width="1" height="1")
compute(band=detail name=egg expression="amount" x="1" y="1" width="1" height="1"))--";

// By name; a star for objects that read other rows than their own.
std::string namesOf(const RFDependentObjects& objects) {
    // The set sorts the names and drops repeats, so the order in which objects are listed does not
    // matter to the tests.
    std::set<std::string> names;
    for (const RFDependentObject& dependent : objects)
        names.insert(ShrToUtf8(dependent.object->name) + (dependent.readsOtherRows ? "*" : ""));
    std::string text;
    for (const std::string& name : names)
        text += (text.empty() ? "" : " ") + name;
    return text;
}

TEST(Dependencies, FollowTheExpressions) {
    ObjectTest report(kObjects);
    ASSERT_TRUE(report) << ShrToUtf8(report.error);
    RFDependencies& dependencies = report.instance->report->dependencies;
    auto column = [&](int number) { return namesOf(dependencies.ofColumn(number)); };
    auto other = [&](RFDependency what) { return namesOf(dependencies.of(what)); };
    // next reads the name of the row after its own, hence the star. share below has none, although
    // its sum takes in all rows.
    EXPECT_EQ(column(1), "next* title");
    EXPECT_EQ(column(2), "amount chicken egg red share twice");
    EXPECT_EQ(column(3), "");
    EXPECT_EQ(other(RFDependency::rows), "cursor page share twice");
    // back and plain have the same fixed text; back is listed for its band, the background, and
    // plain in the detail is not.
    EXPECT_EQ(other(RFDependency::shownRows), "back cursor page title");
    EXPECT_EQ(other(RFDependency::time), "clock");
    EXPECT_EQ(other(RFDependency::currentRow), "cursor");
    // egg now reads chicken and chicken reads egg. The search has to end all the same and find the
    // same objects.
    EXPECT_EQ(report.modify(u"egg.expression='chicken + amount'"), ""); // in a circle now
    EXPECT_EQ(column(2), "amount chicken egg red share twice");

    // Changed expressions lead elsewhere; what is gone is forgotten.
    report.modify(u"red.color='0~tlen(name)' clock.expression='name' destroy next");
    // red has moved here from amount and clock from the time, and next no longer exists.
    EXPECT_EQ(column(1), "clock red title");
    EXPECT_EQ(other(RFDependency::time), "");
    report.modify(u"create text(band=detail name=new text='~tname' x='1' y='1' width='1' height='1')");
    EXPECT_EQ(column(1), "clock new red title");
    report.modify(u"create tablecolumn(type=long name=more dbname='t.more') clock.expression='more'");
    // The table had three columns, so the new one is number 4, and clock leaves column 1 for it.
    EXPECT_EQ(column(4), "clock");
    EXPECT_EQ(column(1), "new red title");
}

// What a window is asked to paint again.
struct View : RFReportView {
    void Invalidate(const CVRect& area, bool) override { areas.push_back(area); }
    void invalidateAll(bool) override { isWhole = true; }
    void Update() override {}

    std::vector<CVRect> areas;
    bool isWhole = false;
};

struct RefreshTest : ObjectTest {
    // Rows are 20 pixels high; nothing stands above them.
    RefreshTest()
        : ObjectTest(uR"--( header(height=0) footer(height=0) summary(height=0) detail(height=20)
text(band=detail name=label text="~tname" x="10" y="2" width="30" height="10")
line(band=detail name=rule x1="50" y1="5" x2="40" y2="5" pen.width="2" visible="~tamount")
compute(band=detail name=total expression="sum(amount for all)" x="60" y="2" width="30" height="10" border="2")
text(band=summary name=end text="~tname" x="10" y="2" width="30" height="10")
text(band=detail name=turned text="~tday" font.escapement="900" x="10" y="2" width="30" height="10")
data("a", 1, null, "b", 2, null, "c", 3, null))--",
                     u"units=1") {
        // After a failed compile there is nothing to lay out; the test then reports the error
        // through its ASSERT_TRUE.
        if (!instance)
            return;
        // The size is needed before the layout, and the layout before the visible rows. The view
        // comes last, so it records nothing of this preparation.
        instance->view.width = instance->view.height = 200;
        instance->report->Relayout(true);
        rfInstanceComputeVisibleRows(*instance);
        rfRendererOf(*instance).attachView(&view);
    }

    View view;
};

TEST(Refresh, PaintsExactlyWhatChanged) {
    RefreshTest report;
    ASSERT_TRUE(report) << ShrToUtf8(report.error);
    RFInstance& instance = *report.instance;
    View& view = report.view;

    rfInstanceRefreshObject(instance, *instance.report->FindObjectByName(u"label"), 1);
    // Rows count from 0 here, so row 1 begins at 20 and the label, 2 below that, at 22.
    EXPECT_EQ(view.areas, (std::vector{CVRect::at(10, 22, 30, 10)}));
    view.areas.clear();

    // The line with its pen, and the total in every row with its border.
    rfInstanceRefreshDependentObjects(instance, 2, 2);
    // One area for the line in row 2 alone and three for the total, whose sum changes in all rows.
    ASSERT_EQ(view.areas.size(), 4u);
    // The line runs from x = 50 back to 40 at y = 40 + 5. Its area is put in order and grown by 3
    // to the left and top and by 4 to the right and bottom.
    EXPECT_TRUE(std::ranges::count(view.areas, CVRect{37, 42, 54, 49}));
    for (int row = 0; row < 3; ++row)
        EXPECT_TRUE(std::ranges::count(view.areas, CVRect::at(60, 2 + 20 * row, 30, 10).grown(1, 1))) << row;
    view.areas.clear();
    EXPECT_FALSE(view.isWhole);

    // The summary stands wherever the rows end, and turned text anywhere.
    for (std::u16string_view name : {u"end", u"turned"}) {
        rfInstanceRefreshObject(instance, *instance.report->FindObjectByName(name), 0);
        // The exchange also resets the flag, so the second name cannot pass on the first one's
        // account.
        EXPECT_TRUE(std::exchange(view.isWhole, false));
        EXPECT_TRUE(view.areas.empty());
    }

    // A moved object leaves its old place and takes the new one.
    report.modify(u"label.x=100");
    // Three rows, each with the old place and the new one.
    EXPECT_EQ(view.areas.size(), 6u);
    view.areas.clear();

    // While redrawing is off, a change must reach the view neither as areas nor as a whole.
    instance.isRedrawOff = true;
    rfInstanceRefreshDependentObjects(instance, 1);
    EXPECT_TRUE(view.areas.empty() && !view.isWhole);
}

} // namespace
