/*
 * Checks that a value has the same colour in the graphs of several nested reports, also when these
 * are built out of order. Each row of the parent passes its n on, and the nested graph shows n and
 * n + 1, once as series and once as categories.
 */
#include "rf/graph/model/graph.h"
#include "rf/graph/report/document_colors.h"
#include "rf/graph/report/graph_object.h"
#include "tests/rf/nested/family.h"

namespace {

using NestedCharts = Family;

TEST_F(NestedCharts, WhatTheyShowHasOneColourInTheWholeDocument) {
    for (const std::string things :
         {R"(graphtype="7" series="n" category="'all'")", R"(graphtype="13" category="n")"}) {
        define("c", numbers("n BETWEEN :p AND :p + 1", true) + "summary(height=200) graph(band=summary name=g " +
                        things + R"( values="n" x="0" y="0" width="300" height="200"))");
        open(numbers("n <= 3") + "detail(height=200) " + child("detail", "c", R"(nest_arguments=(("n")))"));
        ASSERT_EQ(retrieve(), 3);
        // Row 1 shows 1 and 2, row 3 shows 3 and 4, and row 2 shares one value with each of them.
        for (const int row : {1, 3, 2}) {
            RFInstance* nested = nullptr;
            acquire(u"c", row, &nested);
            RFGraphGob& object = *rfFindGraphObject(*nested->report, u"g");
            const auto chart = zivFindGraph(object.BuildGraph(*nested, kFirstRow, {300, 200}));
            // The second row is asked for last, when its numbers are known from the others.
            const std::vector<uint32_t> expected = {chart->palette.zivDefaultSeriesColor(row),
                                                    chart->palette.zivDefaultSeriesColor(row + 1)};
            EXPECT_EQ(RFDocumentColors::shownBy(*chart), expected) << things << " in row " << row;
        }
    }
}

} // namespace
