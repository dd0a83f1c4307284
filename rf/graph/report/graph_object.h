// The `graph(` statement: an object that shows the rows of its report as a chart. It holds expressions only; the chart
// is built when somebody looks or asks, and kept until something changes that it is made of.
#pragma once

#include "rf/engine/objects/focusable.h"
#include "rf/engine/render/paint/items/added_object.h"
#include "rf/graph/model/graph_handles.h"

class BGRGRAPH;
class RFRowframe;
struct RFRowRange;

struct RFGraphAxis {
    RFProperty autoScale, displayEveryNLabels, dropLines, frame, label, majorDivisions, majorGridLine, majorTic;
    RFProperty maximumValue, minimumValue, maximumDateTime, minimumDateTime;
    RFProperty minorDivisions, minorGridLine, minorTic, originLine, primaryLine, roundTo, roundToUnit;
    RFProperty scaleType, scaleValue, secondaryLine, shadeBackEdge;
    RFGraphDisp labelsText, titleText; // "dispattr." and "labeldispattr."
};

class RFGraphGob : public RFAddedGob, public RFFocusable {
public:
    RFGraphGob();
    ~RFGraphGob() override;
    void reportEnded() override;

    const RFAttributeTable& attributes() const override;
    void WriteSyntax(RFSyntaxWriter&) const override;
    void Bind(RFCompileContext&) override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;
    void Paint(RFInstance&, int row, CVDevice&, const CVRect& place) override;
    bool suitsAnyDesktop(uint32_t below) const override;
    std::optional<ShrValueTable> shownTable(RFInstance&) override; // unless it is one of several charts
    std::u16string valuesInWords(RFInstance&, int row) override;
    int16_t& placeInTabOrder() override { return tabSequence; }
    const RFProperty& enabledProperty() const override { return enabled; }

    // The chart of the rows that the range means for a row counted from 0. The host hears of a new one (event 2328) and
    // may destroy it there: the handle finds nothing then.
    BGRHandle BuildGraph(RFInstance&, int row, CVSize);
    BGRHandle ensureGraph(RFInstance&); // the one that it has, of whatever rows; else a new one
    bool hasGraph() const;
    void destroyGraphs();

    RFProperty graphType, title, color, backColor, shadeColor, legend;
    RFProperty perspective, rotation, elevation, depth, spacing, overlapPercent, plotNullData, render3D;
    RFProperty series, category, values; // lists, with an expression for each group of series
    RFProperty seriesSort, categorySort;
    RFGraphAxis seriesAxis, categoryAxis, valueAxis;
    RFGraphDisp titleText, legendText, pieText;
    // 0 all rows, below 0 those of the page, else those of the group of that level.
    static constexpr int16_t kOfBand = INT16_MIN; // until the band is known: those of its group, or all
    int16_t range = kOfBand;
    RFAccessibility accessibility;
    RFProperty enabled;
    int16_t tabSequence = 0;

private:
    struct Chart;
    void build(RFInstance&, int row, CVSize, bool reuses);
    void fill(RFInstance&, int row, BGRGRAPH&, RFRowRange) const;
    void giveColors(RFInstance&, int row, BGRGRAPH&) const;
    std::u16string thingsIn(const BGRGRAPH&) const;

    std::shared_ptr<Chart> m_chart; // from Bind on
};

// Any case. Null when the report has no graph of that name.
RFGraphGob* rfFindGraphObject(const RFRowframe&, std::u16string_view name);
// The chart of a select adds rows up. Who sorts these by an amount of which it shows the totals means the totals.
void rfSortChartAsRows(RFRowframe&);
// Builds the charts that the report lacks, if this is one of them. None for a report inside another one.
BGRHandle rfGetGraphByName(RFRowframe&, std::u16string_view name);
void rfDestroyAllGraphs(RFRowframe&);
// While a report is being designed its graphs show made-up data.
void rfSetGraphSampleData(RFRowframe&, bool isOn);
