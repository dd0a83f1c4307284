#include "rf/engine/objects/dependencies.h"
#include "tests/rf/objects/object_test.h"

#include <algorithm>
#include <functional>
#include <set>

namespace {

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

// What is drawn again: "name row", or "name" alone for all rows.
std::string drawnAgain(RFInstance& instance, const std::function<void()>& change) {
    std::set<std::string> drawn;
    instance.rowframe->refresh = [&](const RFGob& object, int row) {
        drawn.insert(ShrToUtf8(object.name) + (row == kAllRows ? "" : " " + std::to_string(row)));
    };
    change();
    instance.rowframe->refresh = nullptr;
    std::string text;
    for (const std::string& object : drawn)
        text += (text.empty() ? "" : ", ") + object;
    return text;
}

TEST(Dependencies, DrawWhatShowsTheData) {
    ObjectTest report(kObjects);
    ASSERT_TRUE(report) << ShrToUtf8(report.error);
    RFInstance& instance = *report.instance;
    auto afterItem = [&](int column) {
        return drawnAgain(instance, [&] { rfInstanceRefreshDependentObjects(instance, column, 3); });
    };
    auto after = [&](RFDependency what) {
        return drawnAgain(instance, [&] { rfInstanceRefreshDependentObjects(instance, what); });
    };
    EXPECT_EQ(afterItem(1), "next, title 3");
    EXPECT_EQ(afterItem(2), "amount 3, chicken 3, egg 3, red 3, share, twice 3");
    EXPECT_EQ(afterItem(3), "");
    EXPECT_EQ(after(RFDependency::rows), "cursor, page, share, twice");
    EXPECT_EQ(after(RFDependency::shownRows), "back, cursor, page, title");
    EXPECT_EQ(after(RFDependency::time), "clock");
    EXPECT_EQ(after(RFDependency::currentRow), "cursor");

    EXPECT_EQ(report.modify(u"egg.expression='chicken + amount'"), ""); // in a circle now
    EXPECT_EQ(afterItem(2), "amount 3, chicken 3, egg 3, red 3, share, twice 3");

    // Changed expressions lead elsewhere; what is gone is forgotten.
    EXPECT_EQ(drawnAgain(instance, [&] { report.modify(u"red.color='0~tlen(name)' clock.expression='name'"); }),
              "clock, red");
    report.modify(u"destroy next");
    EXPECT_EQ(afterItem(1), "clock 3, red 3, title 3");
    EXPECT_EQ(after(RFDependency::time), "");
    report.modify(u"create text(band=detail name=new text='~tname' x='1' y='1' width='1' height='1')");
    EXPECT_EQ(afterItem(1), "clock 3, new 3, red 3, title 3");

    report.modify(u"create tablecolumn(type=long name=more dbname='t.more') clock.expression='more'");
    EXPECT_EQ(afterItem(4), "clock 3");
    EXPECT_EQ(afterItem(1), "new 3, red 3, title 3");

    instance.isRedrawOff = true;
    EXPECT_EQ(afterItem(1), "");
}

} // namespace
