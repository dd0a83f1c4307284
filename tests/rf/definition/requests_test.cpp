/*
 * Sends text requests to a compiled report and checks the answers, the changes and the definition
 * written afterwards. The fixture compiles the same small report anew for each of its tests, and
 * its describe, modify and syntax turn requests into UTF-8 strings that can be compared. Changes
 * stay in the instance, so statements and table rows inside one test build on each other. Several
 * tests compile the written text again and put the new instance in place of the old one, which
 * shows that a change also holds in the text.
 */
#include "rf/engine/definition/requests/requests.h"

#include "rf/api/assembly.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/objects/columns/column_requests.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

namespace {

// The report has three columns and two rows: 1, north, 2.5 and 2, south, 4. The name region
// belongs to both a column and the object that shows it, id and price have no object of their own,
// and twice depends on price. The tests below rely on these differences.
class Requests : public testing::Test {
protected:
    void SetUp() override {
        std::u16string error;
        instance = rfCompile(uR"(release 25;
rowframe(color=255) summary(height=10)
table(column=(type=long name=id dbname="t.id") column=(type=char(9) name=region dbname="t.region")
      column=(type=decimal(2) name=price dbname="t.price"))
text(band=header text="Region" x="1" y="2" width="30" height="10" name=title)
text(band=header text="Price" x="40" y="2" width="30" height="10" name=price_t color="7")
column(band=detail id=2 x="1" y="2" width="30" height="10" name=region)
compute(band=summary expression="price * 2" x="1" y="2" width="30" height="10" name=twice)
data(1, "north", 2.5, 2, "south", 4))",
                             error);
        // A fatal failure in SetUp keeps the test body from running, so the tests may use the
        // instance without checking it.
        ASSERT_TRUE(instance) << ShrToUtf8(error);
    }

    std::string describe(std::u16string_view request) { return ShrToUtf8(rfInstanceDescribe(*instance, request)); }
    // "" when all statements were applied.
    std::string modify(std::u16string_view request) {
        return ShrToUtf8(rfInstanceModify(*instance, request).value_or(u""));
    }
    // Serves as a fingerprint of the report, to prove that a refused statement changed nothing.
    std::string syntax() { return ShrToUtf8(rfSyntaxOf(*instance->report)); }

    std::unique_ptr<RFInstance> instance;
};

// Answers are joined by line breaks, and the first request that fails adds "!" and ends the
// answer: after title.nothing the color is no longer told. Columns are numbered from 1, so #0 and
// #4 fail with three columns, as does a number too large to hold. Rows outside the data are moved
// to the nearest one: row 0 gives id + 1 = 2 like row 1, and row 99 gives south. For row 2,
// sum(price for all) + id is 6.5 + 2 = 8.5.
TEST_F(Requests, AreAnsweredByWhoeverThePathNames) {
    struct {
        std::u16string_view request;
        std::string answer;
    } cases[] = {
        {u"", ""},
        {u"title.text rowframe.color", "Region\n255"},
        {u"TITLE.Text", "Region"},
        {u"region.dbname #3.dbname price.name", "t.region\nt.price\nprice"},
        {u"title.text title.nothing rowframe.color", "Region!"},
        {u"nobody.text", "!"},
        {u"#0.name", "!"},
        {u"#4.name", "!"},
        {u"#99999999999999999999.name", "!"},
        {u"title", "!"},
        {u"evaluate(\"id + 1\", 0) evaluate(\"id + 1\", 1) evaluate('region', 99)", "2\n2\nsouth"},
        {u"evaluate(\"id +\", 1)", "!"},
        {u"evaluate(\"twice\", 2)", "8"},
        {u"evaluate(\"sum(price for all) + id\", 2)", "8.5"},
        {u"rowframe.objects", "id\tprice\ttitle\tprice_t\tregion\ttwice"},
        {u"rowframe.visualobjects", "title\tprice_t\tregion\ttwice"},
        {u"rowframe.bands", "header\tdetail\tsummary\tfooter"},
        {u"rowframe.data", "1\tnorth\t2.5\r\n2\tsouth\t4"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(describe(test.request), test.answer) << ShrToUtf8(test.request);
}

// The star addresses the objects and passes over those without the attribute, so even *.nothing is
// no error and the statement behind it still runs. Statements are applied from left to right,
// which is why title.color ends as 3 after *.color=255. A column number and a name can lead to the
// same object, as #2 and region do. A value with an expression behind a tab is answered in quotes.
TEST_F(Requests, ChangeWhatThePathNames) {
    struct {
        std::u16string_view change, request;
        std::string answer;
    } cases[] = {
        {u"title.text='a~tupper(region)' title.x=-10", u"title.text title.x", "\"a\tupper(region)\"\n-10"},
        {u"title.visible=no price_t.visible=TRUE", u"title.visible price_t.visible", "0\n1"},
        {u"#2.color=\"9\" region.alignment='2'", u"region.color region.alignment", "9\n2"},
        {u"#1.initial='5' price.validation='price > 1'", u"id.initial price.validation", "5\nprice > 1"},
        {u"*.color=255 title.color=3", u"title.color region.color twice.color", "3\n255\n255"},
        {u"*.text='all' rowframe.color=1", u"title.text price_t.text rowframe.color", "all\nall\n1"},
        {u"*.nothing='x' rowframe.color=2", u"rowframe.color", "2"},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(modify(test.change), "") << ShrToUtf8(test.change);
        EXPECT_EQ(describe(test.request), test.answer);
    }
}

TEST_F(Requests, KeepAnyCharacterInAValue) {
    constexpr std::u16string_view kText = u"a~tb\\ 'single' \r\n ~x \x1 \xD83D\xDE00";
    // The text holds a tilde followed by a letter, which the reader would take for a tab if it
    // were not escaped, and also a real line break, a control character and a surrogate pair.
    EXPECT_EQ(modify(u"title.tag=\"" + rfSyntaxEscapeText(kText) + u"\""), "");
    std::u16string error;
    // The value passes through the writer and the definition reader as well as the request reader.
    // The right side is evaluated first, so the old instance is still there while its text is
    // written.
    instance = rfCompile(rfSyntaxOf(*instance->report), error);
    EXPECT_EQ(describe(u"title.tag"), "\"" + ShrToUtf8(kText) + "\"");
}

TEST_F(Requests, StopAtTheFirstWrongStatement) {
    // The second line begins with title.colour=, which has 13 characters, so column 14 is where
    // the 3 stands.
    EXPECT_EQ(modify(u"title.x=5\ntitle.colour=3 title.y=6"), "Line 2  Column 14: incorrect syntax.");
    // Nothing is rolled back: x was set before the error and stays 5, while y behind it keeps its
    // 2.
    EXPECT_EQ(describe(u"title.x title.y"), "5\n2");

    // Taken after the partly applied request above, so it already holds x = 5.
    std::string before = syntax();
    for (std::u16string_view wrong : {u"title.x='a b c'",
                                      u"title.x=-",
                                      u"title.visible=maybe",
                                      u"title.name=other",
                                      u"title.type='x'",
                                      u"rowframe.objects='x'",
                                      u"nobody.x=1",
                                      u"title.x",
                                      u"title x=1",
                                      u"#9.color=1",
                                      u"* .color=1",
                                      u"destroy nobody",
                                      u"create",
                                      u"create text",
                                      u"create table(x)",
                                      u"create text(band=detail text=\"\" x=\"1\" y=\"1\" width=\"1\")",
                                      u"create text(band=nowhere text=\"\" x=\"1\" y=\"1\" width=\"1\" height=\"1\")",
                                      u"create text(text=\"\" x=\"1\" y=\"1\" width=\"1\" height=\"1\")",
                                      u"region.protect='no column here + 1~t)'",
                                      u"region.tabsequence=70000",
                                      u"title.tabsequence=-40000",
                                      u"rowframe.font.bias=32768"}) {
        EXPECT_TRUE(modify(wrong).starts_with("Line 1  Column ")) << ShrToUtf8(wrong);
        // Each of these requests has a single statement, so a refusal must leave the written text
        // exactly as it was. This also covers create statements that fail late, for want of a
        // height or for an unknown band.
        EXPECT_EQ(syntax(), before) << ShrToUtf8(wrong);
    }
}

TEST_F(Requests, CreateAndDestroyObjects) {
    // The new object can be addressed by the next statement of the same request, and its name is
    // found whatever the case of its letters.
    EXPECT_EQ(modify(u"create text(band=detail text=\"new~tstring(twice)\" x=\"1\" y=\"2\" width=\"3\" height=\"4\" "
                     u"name=Extra) extra.text='other'"),
              "");
    EXPECT_EQ(describe(u"extra.text extra.band"), "other\ndetail");
    EXPECT_EQ(modify(u"destroy twice destroy EXTRA"), "");
    EXPECT_EQ(describe(u"rowframe.visualobjects"), "title\tprice_t\tregion");
    EXPECT_EQ(describe(u"extra.text"), "!");
    EXPECT_EQ(describe(u"region.dbname"), "t.region");
    // This removes the object and not its column: region still answers for the database name and
    // now stands among the columns without an object. Removing the column itself takes "destroy
    // column", as in tests further down.
    EXPECT_EQ(modify(u"destroy region"), "");
    EXPECT_EQ(describe(u"region.dbname rowframe.objects"), "t.region\nid\tregion\tprice\ttitle\tprice_t");
}

TEST_F(Requests, ObjectsFollowTheirColumns) {
    EXPECT_EQ(
        modify(u"table(column=(type=date name=day dbname=\"day\") column=(type=char(5) name=region dbname=\"r\"))"),
        "");
    // A new table is matched with the old one by column name. The object of region stays because
    // the new table has a region too, and dbname now comes from the new column.
    EXPECT_EQ(describe(u"region.dbname region.id rowframe.table.columns"), "r\n2\nday\tregion");
    EXPECT_EQ(describe(u"twice.expression"), "!"); // it went with the price
    // A column named price is back, but twice was removed with the earlier one and does not
    // return. The object of region goes now, and the two texts depend on no column.
    EXPECT_EQ(modify(u"table(column=(type=decimal(2) name=price dbname=\"p\"))"), "");
    EXPECT_EQ(describe(u"rowframe.visualobjects"), "title\tprice_t");
}

TEST_F(Requests, ObjectsFollowColumnsOfBlobsToo) {
    EXPECT_EQ(modify(u"table(column=(type=long name=id dbname='id') column=(type=blob name=sketch dbname='s')) "
                     u"create inkpic(band=detail id=2 name=pad table='t' keyclause='id = :id' backimage='' x='1' y='1' "
                     u"width='9' height='9') table(column=(type=blob name=sketch dbname='s'))"),
              "");
    // The object was created for column 2. The last table statement leaves sketch as the only
    // column, so the number becomes 1.
    EXPECT_EQ(describe(u"pad.id"), "1");
    EXPECT_EQ(modify(u"destroy column sketch"), "");
    EXPECT_EQ(describe(u"rowframe.visualobjects"), "title\tprice_t");
}

TEST_F(Requests, AColumnIsKnownByAnotherOfItsObjectsWhenTheFirstIsGone) {
    // Closes the bracket and ends with a blank, so that another statement can follow directly.
    const std::u16string place = u" x='5' y='2' width='9' height='9') ";
    EXPECT_EQ(modify(u"create column(band=detail id=2 name=again checkbox.text='Far' checkbox.on='north' "
                     u"checkbox.off='south'" +
                     place + u"destroy region"),
              "");
    // With region destroyed, the column number leads to the other object made for the same column.
    EXPECT_EQ(describe(u"#2.x #2.checkbox.text"), "5\nFar");
    EXPECT_EQ(modify(u"create column(band=detail id=2 name=last" + place +
                     u"table(column=(type=char(9) name=region dbname='r'))"),
              "");
    // Two objects show the column now, and the one created first answers. The objects followed the
    // column name region from number 2 to number 1. The check box is told as a list of text, tab
    // and data value, with Far standing for both values.
    EXPECT_EQ(describe(u"#1.name #1.values"), "again\nFar\tnorth/Far\tsouth/");
}

TEST_F(Requests, ATotalForgetsAFieldThatIsGone) {
    EXPECT_EQ(modify(u"create compute(band=summary name=total expression='sum(twice for all)' x='1' y='2' width='9' "
                     u"height='9')"),
              "");
    // The values of twice are 2.5 * 2 = 5 and 4 * 2 = 8, together 13.
    EXPECT_EQ(describe(u"evaluate('total', 1)"), "13");
    EXPECT_EQ(modify(u"destroy twice"), "");
    // The total itself remains and still evaluates, but with its field gone there is nothing to
    // add up.
    EXPECT_EQ(describe(u"evaluate('total', 1)"), "0");
}

TEST_F(Requests, GroupsFollowTheirColumn) {
    std::u16string error;
    instance = rfCompile(uR"(release 25;
table(column=(type=long name=id dbname="id") column=(type=char(9) name=region dbname="r"))
group(level=1 by=("region")) compute(band=detail name=total x="1" expression="sum(id for group 1) " y="2" width="9" height="9")
data(1, "north", 2, "south", 3, "south"))",
                         error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    // Row 1 is the only one in the group north, so the sum is its own id.
    EXPECT_EQ(describe(u"evaluate('total', 1)"), "1");
    EXPECT_EQ(modify(u"destroy column region"), "");
    // Without its column the group no longer divides the rows, and the sum is 1 + 2 + 3 = 6.
    EXPECT_EQ(describe(u"evaluate('total', 1)"), "6");
}

TEST_F(Requests, ASortGoesOnBehindAKeyThatLostItsColumn) {
    // The new column lies where the old one did, and has other values.
    EXPECT_EQ(modify(u"rowframe.table.filter='region > ~\"a~\"' rowframe.table.sort='id D, region, price D' "
                     u"destroy column region create tablecolumn(type=decimal(2) name=other dbname='o')"),
              "");
    EXPECT_EQ(instance->report->Sort(), 1);
    instance->report->filterRows();
    // Both rows pass although the filter named the destroyed column, and id D puts row 2 first.
    // The empty value in the middle belongs to the new column.
    EXPECT_EQ(describe(u"rowframe.data"), "2\t\t4\r\n1\t\t2.5");
    std::u16string error;
    instance = rfCompile(rfSyntaxOf(*instance->report), error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    // The lost key is left out of the written text, and the keys on both sides of it keep their
    // order and direction.
    EXPECT_EQ(describe(u"rowframe.table.sort"), "id D,price D");
}

TEST_F(Requests, NumbersOfColumnsFollowInWrittenText) {
    EXPECT_EQ(modify(u"title.text='#3~tstring(#3) + \"#3\"' destroy column id"), "");
    std::u16string error;
    instance = rfCompile(rfSyntaxOf(*instance->report), error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    // Price moves from number 3 to 2 when id goes. Only the reference inside the expression is
    // changed: the #3 before the tab is plain text and the quoted one is a string.
    EXPECT_EQ(describe(u"title.text"), "\"#3\tstring(#2) + ~\"#3~\"\"");
    EXPECT_EQ(describe(u"region.id"), "1");
}

TEST_F(Requests, GroupsAndLinksFollowTheirColumnsInWrittenText) {
    std::u16string error;
    instance = rfCompile(uR"(release 25;
table(column=(type=long name=a dbname="a") column=(type=long name=b dbname="b") column=(type=long name=c dbname="c"))
group(level=1 by=("#3" "b") sort="sum(#3 for group 1) D")
text(band=detail name=link text="x" x="1" y="2" width="9" height="9" html.linkargs="id='string(#3) + ~"!~"' | no='4'"))",
                         error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    const std::string before = describe(u"link.html.linkargs");
    EXPECT_EQ(modify(u"destroy column a"), "");
    // Removing a column does not touch the text that is answered. The numbers are adjusted when
    // the definition is written, as the next checks show.
    EXPECT_EQ(describe(u"link.html.linkargs"), before);
    const std::string written = ShrToUtf8(rfSyntaxOf(*instance->report));
    // Column c was number 3 and becomes 2, while the key given by name stays as it is.
    EXPECT_NE(written.find(R"(by=("#2" "b" ) )"), written.npos) << written;
    EXPECT_NE(written.find(R"(sort="sum(#2 for group 1) D")"), written.npos) << written;
    instance = rfCompile(ShrFromUtf8(written), error);
    ASSERT_TRUE(instance) << ShrToUtf8(error) << written;
    EXPECT_EQ(describe(u"link.html.linkargs"), R"(id="string(#2) + ~"!~""|no="4")");
    // Column c is used by the group key, the sort and the link. Once it is gone, the written text
    // must still compile.
    EXPECT_EQ(modify(u"destroy column c"), "");
    EXPECT_TRUE(rfCompile(rfSyntaxOf(*instance->report), error)) << ShrToUtf8(error);
}

// A table of calculated columns gives computed fields.
TEST(CalculatedColumns, BecomeComputedFields) {
    std::u16string error;
    // Data is given for the stored columns a and c alone, two values to a row: 1, 10 and 2, 20.
    // The calculated columns take their values from these.
    auto instance = rfCompile(uR"(release 25;
table(column=(type=long name=a dbname="a") column=(compute="a * 2" name=b) column=(type=long name=c dbname="c")
      column=(compute="b + c" name=d) column=(compute="b * 10" name=not_shown))
column(band=detail id=2 x="1" y="2" width="3" height="4" name=b color="5")
column(band=detail id=4 x="1" y="2" width="3" height="4" name=d)
column(band=detail id=3 x="1" y="2" width="3" height="4" name=c)
data(1, 10, 2, 20))",
                              error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    // Field b keeps the color of its column object but has become a compute. Two real columns are
    // left, so c moves from number 3 to 2.
    EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*instance, u"b.type b.expression b.color c.id rowframe.column.count")),
              "compute\na * 2\n5\n3\n2");
    // In row 2, b is 2 * 2 = 4 and c is 20, which gives 24.
    EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*instance, u"evaluate('d', 2)")), "24");
    // Computed fields have numbers of their own, above those of the columns: 1001 for b and 1002
    // for d.
    EXPECT_EQ(rfReportColumnNumber(*instance->report, u"b"), 1001);
    EXPECT_EQ(rfReportColumnNumber(*instance->report, u"d"), 1002);
    // No object shows this column, yet expressions can use it: 4 * 10 + 1 = 41. It must also be
    // found after the report was written and read again.
    EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*instance, u"evaluate('not_shown + 1', 2)")), "41");
    const auto again = rfCompile(rfSyntaxOf(*instance->report), error);
    ASSERT_TRUE(again) << ShrToUtf8(error);
    EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*again, u"not_shown.expression")), "b * 10");
    EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*instance, u"rowframe.syntax.data")), "data( 1, 10, 2, 20,) ");
}

} // namespace
