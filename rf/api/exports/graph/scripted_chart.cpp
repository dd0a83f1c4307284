/*
 * Ties a script call to one chart, which either stands in a report, found by name, or belongs to a
 * chart control, and repaints, hit-tests and saves it. redrawn and redrawnOnceShown turn the
 * number of an earlier change into a verdict and repaint through redraw, which serves both kinds
 * of chart. objectAtPointer calls showGroupOf before it asks what was hit, so that the chart holds
 * the row under the pointer. The rest looks up file formats and colour functions, and reads and
 * sets transparency and labelling.
 */
#include "rf/api/exports/graph/scripted_chart.h"

#include "rf/engine/render/hit_test.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/graph/report/graph_object.h"
#include "rf/output/preview/preview.h"
#include "runtime/host_function.h"

ScriptedChart::ScriptedChart(RFRowframe* report, const char16_t* name) : m_name(rfHostText(name)) {
    try {
        // Set before the lookup, which may throw; the handler then takes the instance back, so a
        // failed lookup leaves no report behind.
        m_instance = report ? &report->instance : nullptr;
        m_graph = report ? hostHandleOf(rfGetGraphByName(*report, m_name)) : nullptr;
    } catch (const RFInvalidObjectException&) {
        m_instance = nullptr;
    }
}

void ScriptedChart::redraw() const {
    withGraph(m_graph, [](BGRGRAPH& chart) { return chart.ReleaseDirectXSession(), 0; });
    if (m_control && m_control->redraw)
        ShrHostFunction(m_control->redraw)(m_control->user);
    rfWithReport(m_instance, 0, [](RFRowframe& report) {
        RFRenderingEngine& renderer = rfRendererOf(report.instance);
        // Marks everything for painting. During a pass the mark remains, and only the immediate
        // Update is left out.
        renderer.invalidateAll(false);
        if (!report.instance.columns->rows().isInPass()) // not in the middle of painting
            renderer.Update();
        return 0;
    });
}

int32_t ScriptedChart::redrawn(int32_t result) const {
    if (result >= 0)
        redraw();
    return verdict(result);
}

int32_t ScriptedChart::redrawnOnceShown(int32_t result) const {
    return withGraph(m_graph, [](BGRGRAPH& chart) { return chart.plotSize; }) > 0 ? redrawn(result) : -1;
}

std::optional<int32_t> ScriptedChart::objectAtPointer(int32_t* series, int32_t* point) const {
    int32_t place[2] = {};
    if (m_control) {
        // A control keeps the pointer's place itself; the conversion below is only for reports.
        std::ranges::copy(m_control->pointer, place);
    } else {
        const RFWindow window = rfLiveReport(m_instance) ? rfControlOf(*m_instance) : 0;
        RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window);
        if (!control || !control->window())
            return std::nullopt;
        const CVPoint pointer = control->window()->pointerPosition();
        place[0] = pointer.x;
        place[1] = pointer.y;
        // The chart of a group or of the summary stands with the last of its rows.
        const int row = rfInstanceRowAtPoint(*m_instance, RFViewPoint(*m_instance, pointer).point());
        // Turns place into the chart's coordinates. Rows are counted from 1 there and from 0 here,
        // so row 0 is passed as 1.
        if (rfClientToObject(window, m_name.c_str(), place, row + 1) < 0)
            return std::nullopt;
        showGroupOf(row);
    }
    int32_t kind = 0;
    ZIV_GetClickedObject(m_graph, place, &kind, series, point);
    return kind;
}

// All groups use one chart object, which may hold another group since the last painting.
void ScriptedChart::showGroupOf(int row) const {
    RFGraphGob* const object = rfFindGraphObject(*m_instance->report, m_name);
    const std::shared_ptr<BGRGRAPH> chart = zivFindGraph(handleOf(m_graph));
    // isDirty is read last, because BuildGraph may just have put another group into the chart, and
    // the hit test needs that group drawn.
    if (object && chart && object->range == 1 &&
        object->BuildGraph(*m_instance, row, chart->size) == handleOf(m_graph) && chart->isDirty)
        chart->RenderToCache();
}

int32_t ScriptedChart::saveAs(const char16_t* file, int32_t format, bool withHeadings, int32_t encoding) const {
    if (format == kPdfFormat)
        return rfGraphSaveAsPdf(m_instance, m_name.c_str(), file);
    // Headings travel as a bit within the format number.
    return verdict(ZIV_SaveAs(m_graph, file, format, withHeadings ? format | ZIV_WITH_HEADINGS : format, encoding));
}

int32_t graphFormatOf(std::span<const HostFormat> formats, int32_t host) {
    constexpr int32_t kText = 2;
    const auto found = std::ranges::find(formats, host, &HostFormat::host);
    return found == formats.end() ? kText : found->format;
}

const ColorFunctions& colorFunctions(int32_t kind) {
    static constexpr ColorFunctions kByKind[] = {
        {ZIV_GetSeriesColor, ZIV_SetSeriesColor, ZIV_GetItemColor, ZIV_SetItemColor},
        {ZIV_GetSeriesBkColor, ZIV_SetSeriesBkColor, ZIV_GetItemBkColor, ZIV_SetItemBkColor},
        {ZIV_GetSeriesShadeColor, ZIV_SetSeriesShadeColor, ZIV_GetItemShadeColor, ZIV_SetItemShadeColor},
        {ZIV_GetSeriesLineColor, ZIV_SetSeriesLineColor, ZIV_GetItemLineColor, ZIV_SetItemLineColor},
    };
    // Rows are indexed by kind, so kLineColor must stay the index of the last one. The unsigned
    // cast sends negative kinds there too: -1 becomes 4294967295 and is cut to kLineColor.
    return kByKind[std::min(uint32_t(kind), uint32_t(kLineColor))];
}

int32_t zivGetSeriesTransparency(RFGraph graph, int32_t number, int32_t* percent) {
    return withSeries(graph, number, [&](BGRGRAPH&, BGRSERIES& series) { return give(percent, series.transparency); });
}

int32_t zivSetSeriesTransparency(RFGraph graph, int32_t number, int32_t percent) {
    // The percentage itself is the result, so redrawn repaints when it is 0 or more.
    return withSeries(graph, number,
                      [&](BGRGRAPH&, BGRSERIES& series) { return series.SetTransparency(percent), percent; });
}

int32_t zivGetSeriesLabelling(RFGraph graph, int32_t number, int32_t* isOn) {
    return withSeries(graph, number, [&](BGRGRAPH&, BGRSERIES& series) { return give(isOn, series.labelling); });
}

int32_t zivSetSeriesLabelling(RFGraph graph, int32_t number, int32_t isOn) {
    return withSeries(graph, number, [&](BGRGRAPH&, BGRSERIES& series) { return series.setLabelling(isOn), isOn; });
}

int32_t zivGetItemLabelling(RFGraph graph, int32_t number, int32_t position, int32_t* isOn) {
    // Asks the series for the point's labelling instead of reading the point's own field, which
    // can hold -1.
    return withPoint(graph, number, position, [&](BGRGRAPH&, BGRSERIES& series, BGRITEM& point) {
        return give(isOn, series.labellingOf(point));
    });
}

int32_t zivSetItemLabelling(RFGraph graph, int32_t number, int32_t position, std::optional<int32_t> isOn) {
    return withPoint(graph, number, position, [&](BGRGRAPH& chart, BGRSERIES&, BGRITEM& point) {
        // Three states are stored: null gives -1, 0 stays 0, and other numbers become 1, so 5 is
        // stored as 1.
        return store(chart, point.lookToChange().labelling, isOn ? int(*isOn != 0) : -1);
    });
}
