// A report with a graph, and its chart as a text.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/graph/model/graph.h"
#include "rf/graph/report/graph_object.h"
#include "tests/rf/host/hosted_report.h"

// Turns a chart into one line of text that a test can compare, and builds the charts to compare.
// ChartedReport puts data and a graph into the source of a release, lets HostedReport build the
// report from it, then finds the graph by name; tableOf walks its categories and series, with
// textOf writing single values.
inline std::string textOf(const RFValue& value) {
    return value.isNull() ? "-" : ShrToUtf8(value.view().asText());
}

// "A B | north: 1 - | south: 3 4". A gap and a null point are both "-"; a point with an x of its own is "x/y".
inline std::string tableOf(const BGRGRAPH& graph) {
    std::string text;
    for (int i = 1; i <= graph.categories.GetCount(); i++)
        text += textOf(*graph.categories.GetAt(i)) + " ";
    for (const auto& series : graph.allSeries()) {
        text += "| " + ShrToUtf8(series->name()) + (series->isOverlay ? "*: " : ": ");
        // Positions count from 1. A series shorter than the categories is filled up with "-", as
        // no point is found there.
        for (int i = 1; i <= std::max(series->GetItemCount(), graph.categories.GetCount()); i++) {
            const BGRITEM* point = series->GetItem(i);
            text += (!point ? "-" : (!point->x ? "" : textOf(*point->x) + "/") + textOf(point->y)) + " ";
        }
    }
    // Drops the last blank. With nothing to show, size() - 1 wraps to the largest size_t and
    // substr still gives "".
    return text.substr(0, text.size() - 1);
}

inline std::shared_ptr<BGRGRAPH> emptyChart() {
    extern const RFExtensions& rfExtensions();
    auto graph = std::make_shared<BGRGRAPH>(BGRHome{&rfExtensions()}, CVSize{400, 300});
    graph->ApplyDefaults();
    return graph;
}

class ChartedReport : public HostedReport {
public:
    // Rows come unsorted, and north has pears twice, so a sum by region and product gives 2 + 10 =
    // 12 there.
    static constexpr const char* kSales = R"(table(column=(type=char(20) name=region dbname="region")
        column=(type=char(20) name=product dbname="product") column=(type=number name=amount dbname="amount")
        column=(type=date name=sold dbname="sold") column=(type=char(20) name=note dbname="note"))
        data("south", "pears", 4, 2024-03-01, "", "south", "apples", 3, 2024-01-01, "", "north", "pears", 2, 2024-02-01, "",
             "north", "apples", 1, 2024-01-01, "", "north", "pears", 10, 2024-03-01, "",))";
    static constexpr const char* kTotals = R"-(series="region" category="product" values="sum(amount for graph)" )-";

    // The graph's own properties follow the fixed ones; "before" must bring the columns they name.
    explicit ChartedReport(const std::string& graph = kTotals, const std::string& before = kSales,
                           uint32_t style = RF_DATA_STORE)
        : HostedReport(ShrFromUtf8("release 25; rowframe(units=1) detail(height=20) " + before +
                                   R"( graph(band=foreground name=chart x="10" y="20" width="300" height="160" )"
                                   R"(backcolor="16777215" graphtype="7" )" +
                                   graph + ")"),
                       style) {
        rfSetEventFlags(window, ~0u, ~0u, nullptr);
    }

    BGRHandle handle() const { return rfGetGraphByName(*instance->report, u"Chart"); }
    std::shared_ptr<BGRGRAPH> chart() const { return zivFindGraph(handle()); }
    // Follows the pointer unchecked, so the graph must exist.
    std::string table() const { return tableOf(*chart()); }
};
