// Every text of a chart comes from an expression. The anchor evaluates them: a hidden report whose one row describes
// what is being labelled, and whose nine computed fields hold the expressions.
//
//     anchor.LoadAnchorGraph();          // once for each drawing
//     anchor.LoadAnchorDataPoint(2, 5);
//     anchor.Text(BGRText::pieLabels);
//
// Expressions may call functions of the host, and those may change or destroy the chart and its report: hold the chart
// by its shared pointer, and look series and points up again when BGRGRAPH::version moved.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/graph/model/display_definition.h"

#include <array>
#include <optional>

class BGRGRAPH;

enum class BGRAnchorColumn {
    title = 1,
    seriesAxisLabel,
    categoryAxisLabel,
    valuesAxisLabel,
    series,
    category,
    value,
    sumForGraph,
    sumForSeries,
    sumForCategory,
    percentOfGraph,
    percentOfSeries,
    percentOfCategory,
    seriesPercentOfGraph,
    categoryPercentOfGraph,
    seriesCount,
    categoryCount,
    graphType,
    seriesNumber,
    categoryNumber,
};

class BGRAnchor {
public:
    static constexpr BGRText kAllColumns = BGRText(0);

    explicit BGRAnchor(BGRGRAPH& graph) : m_graph(graph) {}
    BGRAnchor(const BGRAnchor&) = delete;
    ~BGRAnchor();

    // With the columns that mean something for one text, and an empty row. The report stays the same while the
    // expressions, formats and data types do. False when it cannot be made.
    bool BuildExpressionAnchor(BGRText columnsFor = kAllColumns);
    RFInstance* GetExpressionAnchor(BGRText columnsFor = kAllColumns); // built when there is none
    int DestroyExpressionAnchor();                                     // 1, and it stays, while a host has it

    bool isOwned = true;                          // false while a host has it
    void (*destroyReport)(RFInstance&) = nullptr; // set by whoever gives the report a window

    // Filling the row. Below 0: no anchor (-1), or no such series.
    int LoadAnchorGraph();
    int LoadAnchorSeries(int series);
    int LoadAnchorCategory(int category); // 1 when the chart has none
    int LoadAnchorDataPoint(int series, int point);
    void WriteAnchorValue(BGRAnchorColumn, const RFValueView&); // a tick of an axis is no point
    void refreshTitles();                                       // of an anchor that exists

    RFValue evaluate(BGRText);                           // null for a title that nobody has set
    BGRShownText Text(BGRText);                          // in the display format of that text
    int GetExpressionComputeColumnNumber(BGRText) const; // 0 without an anchor
    RFValueType GetExpressionComputeColumnType(BGRText);

    // In the report alone. 0, or 1 for a text that is no expression and stands for itself; -1 without an anchor.
    int SetDisplayExpression(BGRText, std::u16string_view expression);

private:
    RFInstance* instance() const { return m_instance.get(); }
    void discard();
    std::u16string definition(BGRText columnsFor) const;
    void write(BGRAnchorColumn, double number);
    void writeShare(BGRAnchorColumn, double part, double whole, bool isKnown);
    void addUp();
    double categorySum(int category) const;

    BGRGRAPH& m_graph;
    RFInstanceRef m_instance; // a host may free it
    std::u16string m_madeFrom;
    std::array<int, 21> m_columns = {}; // by BGRAnchorColumn; 0: it has none such

    std::optional<uint64_t> m_totalsVersion;
    double m_total = 0;
    std::vector<double> m_seriesTotals, m_categorySums; // from 1
    std::vector<double> m_wholes; // by series: the sum that its points are shares of; 0 for that of the chart
};
