// The keywords of the `graph(` statement: read, described, changed, written, and arriving in the chart.
#include "include/rowframe/graph.h"
#include "platform/draw/painter_device.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/graph/render/category_places.h"
#include "rf/storage/image/image.h"
#include "tests/rf/graph/charted_report.h"
#include "tests/support/fallbacks.h"
#include "tests/support/picture_difference.h"

#include <gmock/gmock.h>

#include <sstream>

namespace {

using testing::HasSubstr;
using testing::Not;

// Tests append further settings to this text, some without a space of their own, so it must end
// where another setting can begin.
const std::string kTotals = ChartedReport::kTotals;

// The name travels as an address in the integer parameter of the message, and the answer is the
// handle as an integer. The literal lives as long as the program, so the address stays valid.
RFGraph graphOf(const ChartedReport& report) {
    return std::bit_cast<RFGraph>(report.send(RFM_GETGRAPH, 0, std::bit_cast<int64_t>(&u"chart"[0])));
}

// The converted name is a temporary that lasts until the call is over, which is long enough for
// its c_str.
std::string describe(const HostedReport& report, const std::string& name) {
    return report.describe(ShrFromUtf8("chart." + name).c_str());
}

// The value is put in as it stands, so the caller adds the quotes: color with '255' becomes
// chart.color='255'. An empty answer means that the change was accepted.
std::string modify(const HostedReport& report, const std::string& name, const std::string& value) {
    return report.modify(ShrFromUtf8("chart." + name + "=" + value).c_str());
}

// The names come from the report itself. Each is given a value, and all of them are then read back
// from two copies, one made from the written syntax and one from a saved image.
TEST(GraphStatement, EveryListedNameIsChangedDescribedAndWritten) {
    const ChartedReport report;
    // These are written without quotes and need values of their own instead of a running number.
    const std::map<std::string, std::string> bare = {
        {"focusrectangle", "yes"}, {"slideleft", "yes"},   {"slideup", "allabove"}, {"moveable", "1"},
        {"resizeable", "1"},       {"sizetodisplay", "1"}, {"range", "-1"},         {"tabsequence", "30"}};
    std::map<std::string, std::string> given;
    std::istringstream names(describe(report, "attributes"));
    size_t count = 0;
    // The count goes up in the head of the loop, so names that are skipped by continue are counted
    // as well.
    for (std::string name; std::getline(names, name, '\t'); count++) {
        // These five can only be read, so a change has to answer with an error text.
        if (name == "accessiblerole" || name == "attributes" || name == "band" || name == "name" || name == "type") {
            EXPECT_NE(modify(report, name, "1"), "") << name;
            continue;
        }
        // A running number differs from name to name, so a value that lands in the wrong setting
        // is noticed. The first name has count 0 and would get 2, the eleventh 12. Dates and the
        // switches for 3D cannot take such a number and are sorted out before it.
        const std::string value = bare.contains(name)                                 ? bare.at(name)
                                  : name.ends_with("valdatetime")                     ? "2024-01-02 03:04:05"
                                  : name.ends_with("3d") || name.starts_with("new3d") ? "1"
                                                                                      : std::to_string(count + 2);
        EXPECT_EQ(modify(report, name, bare.contains(name) ? value : "'" + value + "'"), "") << name;
        // Only accepted names are kept, so the comparisons below leave out the five that cannot be
        // changed.
        given[name] = value;
    }
    // That makes 288 names, the five unchangeable ones included. A new name for the graph has to
    // be added to this sum.
    EXPECT_EQ(count, 113 + 9 * 18 + 13u);
    const HostedReport copy(ShrFromUtf8(report.describe(u"rowframe.syntax")));
    for (const auto& [name, value] : given)
        EXPECT_EQ(describe(copy, name), value) << name;
    // The second way goes through the image and needs no window, so the values are asked from the
    // loaded instance directly.
    const auto loaded = rfImageLoadReport(rfExtensions(), rfImageSaveReport(*report.instance).value(), nullptr);
    ASSERT_TRUE(loaded);
    for (const auto& [name, value] : given)
        EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*loaded, ShrFromUtf8("chart." + name))), value) << name;
    // The settings come back with the image, but the table of the loaded chart is expected to be
    // empty.
    EXPECT_EQ(tableOf(*zivFindGraph(rfGetGraphByName(*loaded->report, u"chart"))), "");
    // Names that begin with new3d were given a value above, yet the syntax of the copy must not
    // mention this one.
    EXPECT_THAT(copy.describe(u"rowframe.syntax"), Not(HasSubstr("new3drendering")));
}

// Each type of graph is drawn twice, once with the settings left out and once with their fallbacks
// written out, and the pictures must not differ.
TEST(GraphStatement, ASettingThatIsLeftOutCountsAsItsTableSays) {
    // A colour makes the texts on slices differ from those of the legend.
    const std::string given = " x= y= width= height= graphtype= pie.dispattr.textcolor=";
    const std::string fallbacks = fallbacksBeside(given, RFGraphGob().attributes());
    // The report is a temporary and gone after the first line, while the shared pointer keeps the
    // chart for the drawing.
    const auto draw = [](const std::string& settings) {
        const std::shared_ptr<BGRGRAPH> chart = ChartedReport(settings).chart();
        CVPictureDevice device(chart->size);
        EXPECT_EQ(chart->DrawDirect(device, CVRect::at(0, 0, chart->size.width, chart->size.height)), 0);
        return device.picture();
    };
    for (const int type : {1, 2, 3, 7, 8, 12, 13, 14, 15, 16, 17}) {
        const std::string graph = kTotals + " title=\"Sales\" graphtype=\"" + std::to_string(type) + "\"";
        // The message repeats the fallbacks, as the picture alone would not tell which of them is
        // to blame.
        EXPECT_EQ(cvPictureDifference(draw(graph), draw(graph + fallbacks), 0), 0) << "type " << type << fallbacks;
    }
}

// Each statement has one thing wrong: the height is missing, a type is given, or a display
// attribute is unknown. The rest is valid, so nothing else can make the compiler refuse it.
TEST(GraphStatement, WrongOnesDoNotCompile) {
    for (const char16_t* attributes : {u"x='1' y='1' width='1'", u"x='1' y='1' width='1' height='1' type=graph",
                                       u"x='1' y='1' width='1' height='1' title.dispattr.nothing='1'"})
        EXPECT_EQ(rfCompile((u"release 25; graph(band=detail " + std::u16string(attributes) + u")").c_str(), nullptr,
                            nullptr),
                  nullptr);
}

TEST(GraphStatement, SettingsReachTheChart) {
    struct Case {
        const char *name, *value;
        // The getters return different integer types. Widening them all to 64 bits lets one table
        // hold them, and large colours stay positive.
        std::function<int64_t(RFGraph)> read;
        int64_t expected;
    };
    // Values outside a range do not arrive as given: type 18 becomes a bar chart, a rotation of
    // -100 stops at -90, legend 7 becomes 4 and border 2 becomes 0. In the elevation, ~t separates
    // the constant 0 from an expression, and the expression wins with 33.
    const Case cases[] = {
        {"graphtype", "17", ZIV_GetGraphType, ZIV_PIE_3D},
        {"graphtype", "15", ZIV_GetGraphType, ZIV_AREA_3D},
        {"graphtype", "18", ZIV_GetGraphType, ZIV_BAR},
        {"color", "255", ZIV_GetColor, 255},
        {"backcolor", "553648127", ZIV_GetBkColor, 553648127},
        {"shadecolor", "1073741824", ZIV_GetShadeColor, 0xFFFFFF},
        {"perspective", "7", ZIV_GetPerspective, 7},
        {"rotation", "-100", ZIV_GetRotation, -90},
        {"elevation", "0~tif(amount = 4, 33, 0)", ZIV_GetElevation, 33},
        {"depth", "120", ZIV_GetDepth, 120},
        {"spacing", "57", ZIV_GetGap, 57},
        {"overlappercent", "29", ZIV_GetOverlap, 29},
        {"legend", "7", ZIV_GetLegend, 4},
        {"legend", "2", ZIV_GetLegend, 2},
        {"plotnulldata", "0.5", ZIV_GetNullDataPlotOption, 1},
        {"new3drendering", "1", ZIV_GetNew3DRendering, 1},
        {"border", "2", ZIV_GetBorder, 0},
    };
    // One report serves all cases, so each setting stays in force for those after it.
    const ChartedReport report;
    for (const Case& each : cases) {
        // Even a value that is out of range is accepted here. It is limited only on its way to the
        // chart.
        EXPECT_EQ(modify(report, each.name, std::string("'") + each.value + "'"), "") << each.name;
        EXPECT_EQ(each.read(graphOf(report)), each.expected) << each.name << "=" << each.value;
    }
}

// Dates on the category axis in the order of the rows can make a line run backwards. Either sort
// of the categories rules that out, and type 7 is not asked to have a sort at all.
TEST(GraphStatement, LinesThatLeadBackInTimeAreTold) {
    const std::string bySold = R"(category="sold" values="amount" )";
    // Every question gets a new report. The settings are joined as text, which is why each piece
    // ends with a space.
    const auto leadsBack = [&](const std::string& more) {
        const ChartedReport report(bySold + more);
        return zivLeadsBackInTime(*report.chart());
    };
    for (const std::string type : {R"(graphtype="12" )", R"(graphtype="1" )"}) {
        EXPECT_TRUE(leadsBack(type));
        EXPECT_FALSE(leadsBack(type + R"(category.sort="1")"));
        EXPECT_FALSE(leadsBack(type + R"(category.sort="2")"));
    }
    EXPECT_FALSE(leadsBack(R"(graphtype="7")")); // the largest first, for example
}

TEST(GraphStatement, AxesAndTextsReachTheChart) {
    // Each entry holds the name, the written value, the getter and what it should return. Lines,
    // tics and types arrive one lower than written, as a majorgridline of 3 becomes 2, while
    // divisions keep their number. A secondaryline of 9 is no known line and becomes 0.
    const std::tuple<const char*, int, int32_t (*)(RFGraph, int32_t), int> cases[] = {
        {"autoscale", 0, ZIV_GetAxisAutoScale, 0},         {"droplines", 2, ZIV_GetAxisDropLines, ZIV_DASH},
        {"frame", 0, ZIV_GetAxisFrame, ZIV_NO_LINE},       {"majordivisions", 6, ZIV_GetAxisMajorDivs, 6},
        {"majorgridline", 3, ZIV_GetAxisMajorGridLine, 2}, {"majortic", 4, ZIV_GetAxisMajorTic, 3},
        {"minordivisions", 3, ZIV_GetAxisMinorDivs, 3},    {"minorgridline", 4, ZIV_GetAxisMinorGridLine, 3},
        {"minortic", 2, ZIV_GetAxisMinorTic, 1},           {"originline", 5, ZIV_GetAxisOriginLine, 4},
        {"primaryline", 2, ZIV_GetAxisPrimaryLine, 1},     {"scaletype", 3, ZIV_GetAxisScaleType, 2},
        {"scalevalue", 4, ZIV_GetAxisValueType, 3},        {"secondaryline", 9, ZIV_GetAxisSecondaryLine, 0},
        {"shadebackedge", 5, ZIV_GetAxisShadeBackEdge, 5},
    };
    // The order has to match the numbers of the axes, as the index is also passed to the getters
    // and cast to BGRAxisKind.
    const std::string axes[] = {"series.", "category.", "values."};
    for (int axis = 0; axis < 3; axis++) {
        std::string given = axes[axis] + "label='Cups' " + axes[axis] + "displayeverynlabels='4' " + axes[axis] +
                            "roundto='2.5' " + axes[axis] + "dispattr.alignment='1' " + axes[axis] +
                            "labeldispattr.font.height='-9' ";
        for (const auto& [name, value, read, expected] : cases)
            given += axes[axis] + name + "='" + std::to_string(value) + "' ";
        const ChartedReport report(kTotals + given);
        for (const auto& [name, value, read, expected] : cases)
            EXPECT_EQ(read(graphOf(report), axis), expected) << axes[axis] << name;
        const BGRAXIS& found = *report.chart()->GetAxis(BGRAxisKind(axis));
        EXPECT_EQ(std::tie(found.title, found.labelEveryN, found.roundTo), std::make_tuple(u"Cups", 4, 2.5));
        // The plain dispattr belongs to the labels along the axis, and labeldispattr to its title.
        EXPECT_EQ(found.labelText.alignment, BGRAlignment::right);
        // The height was given as 9 points, which are 9 * 96 / 72 = 12 pixels at 96 to the inch.
        // The minus sign is kept.
        EXPECT_EQ(found.titleText.font.height, -12);
        const BGRHandle before = report.handle();
        report.modify(u"rowframe.zoom=200");
        // The zoom must change the chart in place. The handle stays the same, and so the reference
        // found still holds and shows the doubled height.
        EXPECT_EQ(rfFindGraphObject(*report.instance->report, u"chart")->BuildGraph(*report.instance, 0, {}), before);
        EXPECT_EQ(found.titleText.font.height, -24);
    }
}

TEST(GraphStatement, LimitsAndTheTextsOfPies) {
    // The pair copies the two numbers before the report and its chart go away.
    auto limitsOf = [](const std::string& given) {
        const ChartedReport report(kTotals + given);
        return std::pair(report.chart()->valueAxis.minimum, report.chart()->valueAxis.maximum);
    };
    EXPECT_EQ(limitsOf("values.minimumvalue='200' values.maximumvalue='300'"), std::pair(200., 300.));
    // With only a maximum the axis starts at 0. When both are 0, as in the next line, the range
    // falls back to 0 to 100 instead of being empty.
    EXPECT_EQ(limitsOf("values.maximumvalue='50'"), std::pair(0., 50.));
    EXPECT_EQ(limitsOf("values.minimumvalue='0' values.maximumvalue='0'"), std::pair(0., 100.));
    const ChartedReport dates("category='sold' values='amount' category.minvaldatetime='2024-01-01 00:00:00' "
                              "category.maxvaldatetime='2025-01-01 00:00:00' category.roundtounit='2'");
    EXPECT_EQ(textOf(dates.chart()->categoryAxis.maximumDateTime), "2025-01-01 00:00:00");
    EXPECT_EQ(dates.chart()->categoryAxis.roundToUnit(), BGRUnit::months);

    // The legend has a colour of its own and the pie has none, so the texts on the slices follow
    // the legend, format included.
    const ChartedReport pie(kTotals +
                            "graphtype='13' legend.dispattr.textcolor='1' pie.dispattr.displayexpression='value' "
                            "legend.dispattr.format='0.0' title='Sales' title.dispattr.font.face='Serif'");
    EXPECT_EQ(pie.chart()->pieText.displayFormat(), u"0.0"); // without a colour its own block does not count
    EXPECT_NE(pie.chart()->pieText.expression, u"value");
    EXPECT_EQ(pie.chart()->titleText.font.face + pie.chart()->title, u"SerifSales");
    // Once the pie has a colour, its own block counts, and the expression that was given from the
    // start takes effect.
    modify(pie, "pie.dispattr.textcolor", "'2'");
    EXPECT_EQ(pie.chart()->pieText.expression, u"value");
    EXPECT_EQ(pie.chart()->pieText.colors.color, 2u);
}

} // namespace
