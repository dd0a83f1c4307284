/*
 * Checks how a sheet of labels is built from one set of detail objects, and how tab stops and
 * cells are found. The label tests compile a report on the same small sheet, let the engine put a
 * copy of each object into the detail band for each label, and read the copies by index. Copies
 * stand object by object and, within an object, label by label, so with six labels copies[6 + 2]
 * is the second object in the third label.
 */
#include "tests/rf/definition/compiled_report.h"

#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/render/layout/label_layout.h"

namespace {

// Report units are pixels here.
constexpr const char* kSheet = "rowframe(units=1 processing=2 label.width=100 label.height=50 label.rows=2 "
                               "label.columns=3 label.columns.spacing=10 label.rows.spacing=4) header(height=9) ";

// The pointers are borrowed from the detail band, so the list must be taken afresh once a request
// or a new layout has rebuilt the copies.
std::vector<RFGob*> copiesOf(CompiledReport& report) {
    std::vector<RFGob*> copies;
    for (const auto& object : report.report().detail->objects)
        if (object->flags.has(RFObjectFlag::labelCopy))
            copies.push_back(object.get());
    return copies;
}

} // namespace

TEST(Labels, CellsRunAcrossOrDown) {
    RFLabelSettings settings{
        .width = 100, .height = 50, .rows = 2, .rowsSpacing = 4, .columns = 3, .columnsSpacing = 10};
    // Label 4, counted from 0, has row 4 / 3 = 1 and column 4 % 3 = 1. It begins at 1 * (100 + 10)
    // = 110 and 1 * (50 + 4) = 54. Right and bottom lie one past its size: 110 + 100 + 1 = 211 and
    // 54 + 50 + 1 = 105.
    RFLabelCell across = rfLabelCell(settings, 4);
    EXPECT_EQ(std::tuple(across.row, across.column, across.left, across.top, across.right, across.bottom),
              std::tuple(1, 1, 110, 54, 211, 105));
    settings.isTopDown = true;
    // Now a column is filled before the next one begins: row 4 % 2 = 0, column 4 / 2 = 2.
    RFLabelCell down = rfLabelCell(settings, 4);
    EXPECT_EQ(std::pair(down.row, down.column), std::pair(0, 2));
    // Counts of 0 must not end in a division by zero; the first label still reaches to 0 + 100 +
    // 1.
    settings.rows = settings.columns = 0;
    EXPECT_EQ(rfLabelCell(settings, 0).right, 101);
}

TEST(Labels, EveryLabelGetsItsCopiesOfTheObjects) {
    CompiledReport report(kSheet, "column(name=name band=detail id=1 x=\"5\" y=\"6\" width=\"200\" height=\"10\") "
                                  "text(name=beyond band=detail text=\"x\" x=\"101\" y=\"0\" width=\"5\" height=\"5\") "
                                  "line(band=detail x1=\"-3\" y1=\"0\" x2=\"400\" y2=\"0\") "
                                  "data(\"a\" 1 \"b\" 2 \"c\" 3 \"d\" 4)");
    ASSERT_TRUE(report) << report.error;
    rfPrepareLabelLayout(report.report());
    auto copies = copiesOf(report);
    ASSERT_EQ(copies.size(), 18u);
    EXPECT_EQ(report.instance->rowsPerDetail, 6);
    // Two rows of labels with their spacing take 2 * (50 + 4) = 108, and the header's 9 is taken
    // back to 0.
    EXPECT_EQ(report.report().detail->height, 108);
    EXPECT_EQ(report.describe("header.height"), "0");

    RFInstance& instance = *report.instance;
    auto& column = static_cast<RFColumnGob&>(*copies[4]); // of the fifth label
    EXPECT_EQ(column.rowInDetail, 4);
    // The fifth label begins at 110 and 54, which puts the column at 110 + 5 and 54 + 6. Its width
    // of 200 is cut at the label's right edge: 211 - 115 = 96.
    EXPECT_EQ(std::tuple(column.GetX(instance, 0), column.GetY(instance, 0), column.GetWidth(instance, 0)),
              std::tuple(115, 60, 96));
    RFGob& beyond = *copies[6 + 1];
    // The text starts at 101, where the label already ends, so its copy is hidden instead of
    // reaching into the neighbour.
    EXPECT_EQ(rfInstanceEvalInteger(instance, 0, beyond.visible), 0);
    RFGob& line = *copies[12 + 1];
    EXPECT_EQ(std::pair(line.GetX(instance, 0), line.GetWidth(instance, 0)), std::pair(110, 102));
    // Four rows fill four labels.
    EXPECT_EQ(rfInstanceEvalInteger(instance, 0, copies[12 + 3]->visible), 1);
    EXPECT_EQ(rfInstanceEvalInteger(instance, 0, copies[12 + 4]->visible), 0);

    rfPrepareLabelLayout(report.report());
    EXPECT_EQ(copiesOf(report).size(), 18u) << "copies take the place of former ones";
    rfRemoveLabelCopies(report.report());
    EXPECT_EQ(report.report().detail->objects.size(), 3u);
}

TEST(Labels, FollowTheirDefinition) {
    CompiledReport report(kSheet, "text(name=t band=detail text=\"x\" x=\"0\" y=\"0\" width=\"50\" height=\"10\") "
                                  "data(\"a\" 1 \"b\" 2 \"c\" 3 \"d\" 4)");
    ASSERT_TRUE(report) << report.error;
    rfPrepareLabelLayout(report.report());
    ASSERT_EQ(copiesOf(report).size(), 6u);

    // One column leaves 2 * 1 labels. The copies follow the request by themselves, with no further
    // call for the layout.
    EXPECT_EQ(rfInstanceModify(*report.instance, u"rowframe.label.columns=1"), std::nullopt);
    EXPECT_EQ(copiesOf(report).size(), 2u);
    EXPECT_EQ(rfInstanceModify(*report.instance, u"t.text=\"new\" t.width=20"), std::nullopt);
    ASSERT_EQ(copiesOf(report).size(), 2u);
    EXPECT_EQ(copiesOf(report)[1]->GetWidth(*report.instance, 0), 20);
    // This asks for 900 million labels. The request succeeds all the same, and only the number of
    // copies is capped.
    EXPECT_EQ(rfInstanceModify(*report.instance, u"rowframe.label.columns=30000 rowframe.label.rows=30000"),
              std::nullopt);
    EXPECT_EQ(copiesOf(report).size(), 1024u) << "no sheet has more";
    EXPECT_EQ(rfInstanceModify(*report.instance, u"destroy t"), std::nullopt);
    EXPECT_EQ(copiesOf(report).size(), 0u);
}

TEST(Labels, ReadTheirOwnRowsAfterColumnsCameAndWent) {
    CompiledReport report(kSheet, "column(name=name band=detail id=1 x=\"5\" y=\"0\" width=\"9\" height=\"9\") "
                                  "compute(band=detail expression=\"city\" x=\"0\" y=\"0\" width=\"9\" height=\"9\") "
                                  "data(\"a\" 1 \"b\" 2 \"c\" 3)");
    ASSERT_TRUE(report) << report.error;
    rfPrepareLabelLayout(report.report());
    RFInstance& instance = *report.instance;
    // Both requests change the table's columns beneath the copies. The third label of the compute
    // must go on reading city from the third row, which is 3.
    for (const char16_t* request : {u"create tablecolumn(type=long name=new dbname='n')", u"destroy column new"}) {
        EXPECT_EQ(rfInstanceModify(instance, request), std::nullopt);
        RFShownText shown;
        const auto& third = static_cast<const RFDataGob&>(*copiesOf(report).at(6 + 2));
        EXPECT_EQ(ShrToUtf8(third.GetText(instance, 0, shown)), "3");
    }
    // name.x and #1.x lead to the same field, also when the table is replaced in the very request
    // that uses #1. The two answers are joined by a line break.
    EXPECT_EQ(rfInstanceModify(instance, u"table(column=(type=char(9) name=name dbname='n')) #1.x=7"), std::nullopt);
    EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(instance, u"name.x #1.x")), "7\n7");
}

// Whatever way leads from a field to its values: other fields, rows before it, conditions, colours.
TEST(Labels, HaveTheValuesOfTheirOwnRow) {
    const std::string place = "x=\"0\" y=\"0\" width=\"9\" height=\"9\"";
    CompiledReport report(
        kSheet, "compute(name=who band=detail expression=\"name + city\" " + place +
                    ") compute(band=detail expression=\"upper(who)\" color=\"0~tif(who = 'b2', 255, 0)\" " + place +
                    ") compute(band=detail expression=\"name[-1]\" visible=\"1~tif(city = 3, 0, 1)\" " + place +
                    ") compute(band=detail expression=\"name\" visible=\"0\" " + place +
                    ") data(\"a\" 1 \"b\" 2 \"c\" 3 \"d\" 4)");
    ASSERT_TRUE(report) << report.error;
    rfOpenLabels(report.report());
    RFInstance& instance = *report.instance;
    std::string shown, colors;
    const std::vector<RFGob*> copies = copiesOf(report);
    for (size_t i = 0; i < copies.size(); ++i) {
        const auto& field = static_cast<const RFDataGob&>(*copies[i]);
        RFShownText text;
        // Four rows fill the first four of each object's six labels, so the last two are not asked
        // for their text.
        const bool isSeen = i % 6 < 4 && rfIsVisible(instance, field, 0);
        shown += (i % 6 == 0 && i > 0 ? "/" : "") + (isSeen ? ShrToUtf8(field.GetText(instance, 0, text)) + "," : "");
        colors += i / 6 == 1 ? std::to_string(rfInstanceEvalInteger(instance, 0, field.color)) + "," : "";
    }
    // The third field shows the name of the row before: nothing in the first label, a in the
    // second, hidden in the third because city is 3, and c in the fourth. The fourth field stays
    // hidden by its plain 0.
    EXPECT_EQ(shown, "a1,b2,c3,d4,/A1,B2,C3,D4,/,a,c,/");
    EXPECT_EQ(colors, "0,255,0,0,0,0,");
    // Making copies must leave the field's own expression as it was, or a saved report would
    // change.
    const std::string syntax = ShrToUtf8(rfSyntaxOf(report.report()));
    EXPECT_NE(syntax.find("visible=\"1\tif(city = 3, 0, 1)\""), syntax.npos) << syntax;
}

// Labels once knew no "visible", and a definition that was saved then has it at 0 everywhere.
TEST(Labels, OfOldDefinitionsAreSeen) {
    const std::string hidden = " x=\"0\" y=\"0\" width=\"9\" height=\"9\" visible=\"0\") ";
    CompiledReport report(kSheet, "column(band=detail id=1" + hidden + "text(name=t band=detail text=\"x\"" + hidden +
                                      "data(\"a\" 1)");
    ASSERT_TRUE(report) << report.error;
    rfOpenLabels(report.report());
    for (const size_t first : {0, 6})
        EXPECT_TRUE(rfIsVisible(*report.instance, *copiesOf(report).at(first), 0));
    // A 0 that a request sets after opening is taken at its word.
    EXPECT_EQ(rfInstanceModify(*report.instance, u"t.visible=0"), std::nullopt);
    EXPECT_FALSE(rfIsVisible(*report.instance, *copiesOf(report).at(6), 0));
}

TEST(TabOrder, StopsBySequence) {
    CompiledReport report("",
                          "column(name=a band=detail id=1 tabsequence=20 x=\"0\" y=\"0\" width=\"9\" height=\"9\") "
                          "column(name=b band=detail id=2 tabsequence=10 x=\"0\" y=\"0\" width=\"9\" height=\"9\") "
                          "column(name=h band=header id=2 tabsequence=1 x=\"0\" y=\"0\" width=\"9\" height=\"9\") "
                          "text(name=t band=header text=\"x\" tabsequence=20 x=\"0\" y=\"0\" width=\"9\" height=\"9\") "
                          "text(name=u band=header text=\"x\" tabsequence=0 x=\"0\" y=\"0\" width=\"9\" height=\"9\")");
    ASSERT_TRUE(report) << report.error;
    std::u16string names;
    // b comes first with 10, then a and t with 20 each. A sequence of 0 takes u out, and h, a
    // column in the header, is left out despite its 1.
    for (RFGob* stop : rfTabStops(report.report()))
        names += stop->name;
    EXPECT_EQ(ShrToUtf8(names), "bat");
}

TEST(TabOrder, CellsOfALineWithSeveralRows) {
    auto column = [](const char* name, int id, int rowInDetail) {
        return "column(name=" + std::string(name) + " band=detail id=" + std::to_string(id) +
               " row_in_detail=" + std::to_string(rowInDetail) +
               " tabsequence=10 x=\"0\" y=\"0\" width=\"9\" height=\"9\") ";
    };
    CompiledReport report("rowframe(rows_per_detail=2)", column("a", 1, 1) + column("b", 2, 1) + column("c", 1, 2));
    ASSERT_TRUE(report) << report.error;
    struct Case {
        int row, column, firstRow;
        const char16_t* object;
    };
    // Rows count from 0 and two share a line, so rows 4 and 5 both belong to the line that begins
    // at 4. Column 1 is a in the first row of the line and c in the second.
    for (const Case& test : {Case{4, 1, 4, u"a"}, Case{4, 2, 4, u"b"}, Case{5, 1, 4, u"c"}}) {
        RFLineCell cell = rfInstanceRowColumnToObject(*report.instance, test.row, test.column);
        ASSERT_NE(cell.object, nullptr) << test.row;
        EXPECT_EQ(std::pair(cell.row, cell.object->name), std::pair(test.firstRow, std::u16string(test.object)));
    }
    EXPECT_EQ(rfInstanceRowColumnToObject(*report.instance, 5, 2).object, nullptr) << "the second row lacks it";
    report.instance->rowsPerDetail = 1;
    EXPECT_EQ(rfInstanceRowColumnToObject(*report.instance, 5, 2).row, 5);
}
