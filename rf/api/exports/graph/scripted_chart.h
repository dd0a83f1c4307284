// What the script functions and the interface of charts share: a chart together with whatever shows it.
#pragma once

#include "include/rowframe/graph_script.h"
#include "rf/api/exports/graph/graph_entry.h"

#include <optional>
#include <span>

// 1 for what the flat functions did, -1 for what they refused.
inline int32_t verdict(int32_t result) {
    return result < 0 ? -1 : 1;
}

class ScriptedChart {
public:
    ScriptedChart() = default;
    ScriptedChart(RFRowframe*, const char16_t* name); // the host hears of a chart that is built for this
    explicit ScriptedChart(const RFGraphControl& control) : m_graph(control.graph), m_control(control) {}

    bool exists() const { return zivFindGraph(handleOf(m_graph)) != nullptr; }
    operator RFGraph() const { return m_graph; }
    int32_t series(const char16_t* name) const { return ZIV_GetSeriesByName(m_graph, name); }
    bool takesXFirst() const { return m_control && m_control->takes_x_first; }

    void redraw() const;
    // The verdict on a change, which is shown at once.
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

// What has no flat function. The setters of a series answer the value.
int32_t zivGetSeriesTransparency(RFGraph, int32_t series, int32_t* percent);
int32_t zivSetSeriesTransparency(RFGraph, int32_t series, int32_t percent);
int32_t zivGetSeriesLabelling(RFGraph, int32_t series, int32_t* isOn);
int32_t zivSetSeriesLabelling(RFGraph, int32_t series, int32_t isOn);
int32_t zivGetItemLabelling(RFGraph, int32_t series, int32_t point, int32_t* isOn);
int32_t zivSetItemLabelling(RFGraph, int32_t series, int32_t point,
                            std::optional<int32_t> isOn); // nothing: as the series
