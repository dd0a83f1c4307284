// One chart: its type and looks, three axes, categories, and series of points. Reports build charts from their rows
// (../report), hosts fill and style them through handles, people in the property sheet (../dialogs), and ../render
// draws them. Plain settings are members: whoever changes one calls MarkDirty or markChanged.
#pragma once

#include "platform/draw/geometry.h"
#include "rf/graph/model/axis.h"
#include "rf/graph/model/categories.h"
#include "rf/graph/model/series.h"
#include "vm/host.h"

#include <array>
#include <map>
#include <memory>
#include <unordered_map>

class BGRAnchor;
class CVDevice;
class QMCPPDRAWROOT;
struct RFExtensions;
struct RFInstance;

// Where a chart lives.
struct BGRHome {
    const RFExtensions* extensions = nullptr; // for the report in which its labels are evaluated
    VmHost host = {};                         // the functions that they may call; none: those of the window's report
    uint32_t window = 0;
    RFInstance* (*reportOfWindow)(uint32_t) = nullptr;
    RFInstance* instance = nullptr; // that built it, and lives longer
};

struct BGRLEGEND {
    BGRLegendPlace position = BGRLegendPlace::bottom;
    QMCPPDISPLAYDEF text;
};

struct BGRClickedObject {
    int status = 0; // below 0: the test could not be made
    BGRObjectKind kind = BGRObjectKind::graph;
    int series = 0, point = 0;
    BGRObjectKind part = BGRObjectKind::graph; // what a designer would select there
};

// Null where there is no such value.
struct BGRExtremes {
    const RFValue *largest = nullptr, *smallest = nullptr, *smallestPositive = nullptr;
};

// All that a copy of a chart takes over as it stands.
struct BGRGraphLooks {
    BGRGraphLooks(CVSize size, const QMCPPDRAWCONTEXT& colors);

    CVSize size; // in pixels
    QMCPPDRAWCONTEXT colors;
    bool isOnPaper = false; // its ground is left out: transparent, and 0 for hosts
    BGRPalette palette;
    int32_t border = 1;
    int32_t is3D = 0, objects3D = 0, stacked = 0; // follow the type
    double overlap = 0, gap = 1, depth = 1;       // as fractions
    int16_t elevation = 0, rotation = 0, perspective = 0;
    bool standsUpright = false; // columns do not lean when the chart is turned
    bool readsDown = false;     // bars that lie begin at the top, and so do the series in each category
    int32_t allowDataTypeChange = 1;

    std::u16string title;
    QMCPPDISPLAYDEF defaultText, titleText, pieText;
    BGRLEGEND legend;
    BGRAXIS seriesAxis, categoryAxis, valueAxis;
};

class BGRGRAPH : public BGRGraphLooks {
public:
    // Of the type area, but without what that type brings: ApplyDefaults or a host's settings come next.
    BGRGRAPH(const BGRHome&, CVSize size, const QMCPPDRAWCONTEXT& colors = {});
    BGRGRAPH(const BGRGRAPH& source);
    ~BGRGRAPH();
    void ApplyDefaults();

    BGRHome home;
    int32_t xIsString = 0, nullDataPlotOption = 0, transparency = 0, new3DRendering = 0; // no copy has them

    // Changes
    void MarkDirty();                                            // a window that shows it paints it anew
    void markChanged() { MarkDirty(), ReleaseDirectXSession(); } // also what the 3-D module was given
    uint64_t version() const { return m_version; }
    bool isDirty = true;       // the picture must be made again
    bool isTitleDirty = false; // at least its title

    // Type and view (graph.cpp). Percentages and angles outside their range are brought into it.
    BGRGraphType graphType() const { return m_type; }
    BGRBaseType baseType() const { return m_baseType; }
    bool IsAreaBarOrColumnType() const { return m_baseType <= BGRBaseType::column; }
    // In the usual view no bar of a 3-D chart hides another one.
    bool hasBarsBesideEachOther() const {
        return is3D && standsUpright && IsAreaBarOrColumnType() && m_baseType != BGRBaseType::area && !new3DRendering &&
               elevation >= 0 && rotation <= 0;
    }
    int SetGraphType(BGRGraphType, bool withTestData = false);
    int SetLegendByName(std::u16string_view);
    int Set3D(int isOn);
    int SetOverlap(int percent);
    int SetGap(int percent);
    int SetDepth(int percent);
    int SetElevation(int degrees);
    int SetRotation(int degrees);
    int SetPerspective(int distance);
    int GetOverlap() const;
    int GetGap() const;
    int GetDepth() const;

    // Axes and texts; null for a kind that does not exist
    BGRAXIS* GetAxis(BGRAxisKind);
    const BGRAXIS* GetAxis(BGRAxisKind kind) const { return const_cast<BGRGRAPH*>(this)->GetAxis(kind); }
    BGRAXIS& GetHorizontalAxis() { return m_baseType == BGRBaseType::bar ? valueAxis : categoryAxis; }
    BGRAXIS& GetVerticalAxis() { return m_baseType == BGRBaseType::bar ? categoryAxis : valueAxis; }
    int SetTitle(std::u16string_view);
    int SetAxisLabel(BGRAxisKind, std::u16string_view);
    QMCPPDISPLAYDEF* GetDisplayDef(BGRText);
    void EnsureDefaultExpressions(); // for the texts that have none
    BGRAnchor& anchor();             // evaluates them

    // Data types. A new one clears the data that it concerns; the type none is the usual one of the axis.
    int SetDataType(BGRAxisKind, RFValueType);
    bool acceptsDataType(BGRAxisKind, RFValueType) const;
    bool ValidItemDataType(BGRAxisKind, RFValueType);                 // takes it, when it can
    bool CheckItemDataTypes(RFValueType category, RFValueType value); // takes both or none

    // Data (graph_series.cpp). Series count from 1.
    BGRCATEGORY categories;
    const std::vector<std::unique_ptr<BGRSERIES>>& allSeries() const { return m_series; }
    int GetSeriesCount() const { return int(m_series.size()); }
    BGRSERIES* GetSeries(int number) const;
    int FindSeries(std::u16string_view name) const;            // -1: none
    int AddSeries(std::u16string_view name, int position = 0); // gives its number, or that of its namesake
    int appendSeries(std::u16string_view name);                // likewise, whatever the order says
    int DeleteSeries(int number);
    void renameSeries(BGRSERIES&, std::u16string_view name);
    uint32_t colorOfSlice(int position) const { // without one of its own
        return palette.zivDefaultSeriesColor(categories.colorTurnOf(position));
    }
    int CountLeadingOverlaySeries() const;
    BGRSort seriesSort() const { return m_seriesSort; }
    int SetSeriesSort(BGRSort);
    int Reset(BGRReset);

    // Statistics (graph_statistics.cpp)
    int GetPointCount() const;
    BGRExtremes extremeValues() const;
    bool hasWholeValues() const;                               // numbers, none of them with a fraction
    BGRExtremes extremeX() const;                              // of the points of a scatter graph
    const RFValue* xValue(const BGRITEM&, int position) const; // its own, or else its category

    // Made-up data (sample_data.cpp), which follow the settings until the chart is reset
    void createSampleData(BGRSampleData);
    bool RefreshSampleData(); // false when the data are real

    // Drawing (../render/drawing.cpp). Points are counted from the corner of the chart.
    int Draw(CVDevice&, const CVRect& place);       // by way of the cached picture
    int DrawDirect(CVDevice&, const CVRect& place); // as shapes and text
    int RenderToCache();
    int CopyToClipboard();
    BGRClickedObject GetClickedObject(CVPoint);
    // What InvertPainterObject inverts, from the last drawing; empty when the chart has no such part.
    std::vector<CVPoint> painterOutline(BGRObjectKind);
    std::shared_ptr<QMCPPDRAWROOT> drawRoot; // what drawing keeps from one call to the next
    double dotsPerPixel = 1;                 // of the device that it is drawn on; a screen has one
    int plotSize = 0;                        // as laid out last; 0 before the first time

    // The chart as the outside 3-D module holds it.
    std::shared_ptr<void> directXSession;
    void ReleaseDirectXSession() { directXSession = nullptr; }

    // Hosts get the address of a date, which values do not have.
    std::map<const RFValue*, RFDateTime> lentDateTimes;

private:
    int setClamped(int16_t& setting, int value, int lowest, int highest);
    int setPercent(double& setting, int percent, int lowest, int highest);
    void takeDataType(BGRAXIS&, RFValueType);
    void adaptCategoryAxis(BGRGraphType next);
    void takeUsualView();
    int sortedPlaceOfSeries(std::u16string_view name) const;
    int insertSeries(std::u16string_view name, int position);
    void colorSeries(int number, uint32_t background);
    void RecolorSeries();
    void indexSeries();

    uint64_t m_version = 0;
    BGRGraphType m_type = BGRGraphType::area;
    BGRBaseType m_baseType = BGRBaseType::area;
    BGRSampleData m_sampleData = BGRSampleData::none;
    BGRSort m_seriesSort = BGRSort::unsorted;
    std::vector<std::unique_ptr<BGRSERIES>> m_series;
    std::unordered_map<std::u16string_view, int> m_seriesByName;
    std::unique_ptr<BGRAnchor> m_anchor;
};

std::u16string zivNoTitle();        // what hosts read of a title that nobody has set
std::u16string zivUsualPieLabels(); // the expression that names slices where nobody has said how

// The highest and the lowest sum of the values that are stacked at one point. The first is never below 0, the second
// never above.
double zivStackedPositiveMax(const BGRGRAPH&);
double zivStackedNegativeMin(const BGRGRAPH&);
