// A chart together with the report or control that shows it, for script functions and the chart interface.
#pragma once

#include "include/rowframe/graph_script.h"
#include "rf/api/exports/graph/graph_entry.h"

#include <optional>
#include <span>

// Converts the result of an exported function: 1 for success, -1 for a failure.
inline int32_t verdict(int32_t result) {
    return result < 0 ? -1 : 1;
}

class ScriptedChart {
public:
    ScriptedChart() = default;
    ScriptedChart(RFRowframe*, const char16_t* name); // may build the chart, which raises an event
    explicit ScriptedChart(const RFGraphControl& control) : m_graph(control.graph), m_control(control) {}

    bool exists() const { return zivFindGraph(handleOf(m_graph)) != nullptr; }
    operator RFGraph() const { return m_graph; }
    int32_t series(const char16_t* name) const { return ZIV_GetSeriesByName(m_graph, name); }
    bool takesXFirst() const { return m_control && m_control->takes_x_first; }

    void redraw() const;
    // Repaints after a successful change. Returns 1, or -1 for a failure.
    int32_t redrawn(int32_t result) const;
    int32_t redrawnOnceShown(int32_t result) const; // -1 for a chart that was never laid out

    // The kind of what lies under the mouse. Nothing when it cannot be told where that is.
    std::optional<int32_t> objectAtPointer(int32_t* series, int32_t* point) const;
    int32_t saveAs(const char16_t* file, int32_t format, bool withHeadings, int32_t encoding) const;

private:
    void showGroupOf(int row) const; // counted from 0

    RFGraph m_graph = nullptr;
    std::optional<RFGraphControl> m_control;
    RFInstance* m_instance = nullptr; // host code may end it
    std::u16string m_name;
};

// A kind of file by the number of a host, and by that of ZIV_SaveAs. Any other is text.
struct HostFormat {
    int32_t host, format;
};
inline constexpr int32_t kPdfFormat = 14;
int32_t graphFormatOf(std::span<const HostFormat>, int32_t host);

struct ColorFunctions {
    int32_t (*getOfSeries)(RFGraph, int32_t, uint32_t*);
    int32_t (*setOfSeries)(RFGraph, int32_t, uint32_t);
    int32_t (*getOfPoint)(RFGraph, int32_t, int32_t, uint32_t*);
    int32_t (*setOfPoint)(RFGraph, int32_t, int32_t, uint32_t);
};
inline constexpr int32_t kLineColor = 3; // like all kinds but 0 to 2
const ColorFunctions& colorFunctions(int32_t kind);

// Functions without an export of their own. The setters for a series return the value.
int32_t zivGetSeriesTransparency(RFGraph, int32_t series, int32_t* percent);
int32_t zivSetSeriesTransparency(RFGraph, int32_t series, int32_t percent);
int32_t zivGetSeriesLabelling(RFGraph, int32_t series, int32_t* isOn);
int32_t zivSetSeriesLabelling(RFGraph, int32_t series, int32_t isOn);
int32_t zivGetItemLabelling(RFGraph, int32_t series, int32_t point, int32_t* isOn);
int32_t zivSetItemLabelling(RFGraph, int32_t series, int32_t point,
                            std::optional<int32_t> isOn); // nothing: as the series
