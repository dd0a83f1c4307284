// Exported functions: what concerns a chart as a whole.
#include "rf/api/exports/graph/graph_entry.h"
#include "rf/graph/model/anchor.h"
#include "rf/graph/model/host_records.h"

namespace {

// std::invoke takes a pointer to a field as well as one to a method, so the same template reads
// graphType and calls GetOverlap.
template <auto Member>
int32_t get(RFGraph graph) {
    return withGraph(graph, [](BGRGRAPH& chart) { return std::invoke(Member, chart); });
}

// For settings that are plain fields of the chart and need no check. Settings whose change must
// run code of the chart go through call instead.
template <auto Member>
int32_t set(RFGraph graph, int32_t value, int32_t answer = kGraphDone) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        // The new value is stored first, and exchange hands back the old one for the comparison.
        // With the answer kGraphDone the chart is marked as changed even if the value is the same.
        // With another answer, setting 30 over 30 leaves the mark alone.
        if (std::exchange(chart.*Member, value) != value || answer == kGraphDone)
            chart.markChanged();
        return answer;
    });
}

// The setter's own result becomes the answer, so checking the range and marking the chart are left
// to the method of the chart.
template <auto Setter>
int32_t call(RFGraph graph, int32_t value) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return (chart.*Setter)(value); });
}

// Sample series take their background from the chart, so they are made again.
template <auto Member>
int32_t setColor(RFGraph graph, uint32_t color, bool refreshesAlways) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        const int result = change(chart, chart.colors.*Member, zivResolveSysColor(color));
        // Only the instance for the background contains this line. ZIV_GetBkColor answers 0 while
        // isOnPaper is set, so the flag has to fall even when the new colour equals the stored
        // one.
        if constexpr (Member == &QMCPPDRAWCONTEXT::background)
            chart.isOnPaper = false;
        // Runs after the colour and the flag are written, since the samples are built from them.
        // The functions for all colours pass true, and so rebuild the samples even when change
        // answers something other than kGraphDone.
        if (result == kGraphDone || refreshesAlways)
            chart.RefreshSampleData();
        return result;
    });
}

// Serves the three axes. The refusal names the more basic fault first: an unknown type is reported
// as such even when the types are fixed as well. Only a known type on a chart that allows changes
// reaches SetDataType.
int32_t setDataType(RFGraph graph, BGRAxisKind axis, int32_t type) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        const bool isKnown = type >= 0 && type <= ZIV_TIMES;
        return chart.allowDataTypeChange && isKnown ? chart.SetDataType(axis, RFValueType(type))
                                                    : zivRefuse(isKnown ? u"The types of this chart's data are fixed."
                                                                        : u"There is no such type of data.");
    });
}

int32_t getDataType(RFGraph graph, BGRAxisKind axis, int32_t* type) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return give(type, chart.GetAxis(axis)->dataType()); });
}

// Finds the settings of one text by number and passes them by reference, so operations need no
// null test. A number without a text is refused before the operation starts.
template <typename Operation>
int32_t withText(RFGraph graph, int32_t text, Operation operation) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        QMCPPDISPLAYDEF* look = chart.GetDisplayDef(BGRText(text));
        return look ? operation(chart, *look) : zivRefuse(u"The chart has no such text.");
    });
}

} // namespace

int32_t ZIV_SetGraphType(RFGraph graph, int32_t type) {
    // The number is cast as it comes, so SetGraphType has to deal with values outside the
    // enumeration, and its result is the answer.
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.SetGraphType(BGRGraphType(type)); });
}

int32_t ZIV_GetGraphType(RFGraph graph) {
    return get<&BGRGRAPH::graphType>(graph);
}

int32_t ZIV_Set3D(RFGraph graph, int32_t on) {
    // Goes through the chart's method, while ZIV_Get3D reads the field directly.
    return call<&BGRGRAPH::Set3D>(graph, on);
}

int32_t ZIV_Get3D(RFGraph graph) {
    return get<&BGRGRAPH::is3D>(graph);
}

int32_t ZIV_Set3DObjects(RFGraph graph, int32_t on) {
    return set<&BGRGRAPH::objects3D>(graph, on);
}

int32_t ZIV_Get3DObjects(RFGraph graph) {
    return get<&BGRGRAPH::objects3D>(graph);
}

int32_t ZIV_SetStacked(RFGraph graph, int32_t on) {
    return set<&BGRGRAPH::stacked>(graph, on);
}

int32_t ZIV_GetStacked(RFGraph graph) {
    return get<&BGRGRAPH::stacked>(graph);
}

int32_t ZIV_SetBorder(RFGraph graph, int32_t on) {
    return set<&BGRGRAPH::border>(graph, on);
}

int32_t ZIV_GetBorder(RFGraph graph) {
    return get<&BGRGRAPH::border>(graph);
}

int32_t ZIV_SetXisString(RFGraph graph, int32_t on) {
    return set<&BGRGRAPH::xIsString>(graph, on);
}

int32_t ZIV_GetXisString(RFGraph graph) {
    return get<&BGRGRAPH::xIsString>(graph);
}

int32_t ZIV_SetNew3DRendering(RFGraph graph, int32_t on) {
    // The answer 1 is handed to set explicitly, as in the two setters that follow, which ties the
    // changed mark to the comparison described there.
    return set<&BGRGRAPH::new3DRendering>(graph, on, 1);
}

int32_t ZIV_SetNullDataPlotOption(RFGraph graph, int32_t option) {
    return set<&BGRGRAPH::nullDataPlotOption>(graph, option, 1);
}

int32_t ZIV_SetTransparency(RFGraph graph, int32_t percent) {
    return set<&BGRGRAPH::transparency>(graph, percent, 1);
}

int32_t ZIV_GetNew3DRendering(RFGraph graph) {
    return get<&BGRGRAPH::new3DRendering>(graph);
}

int32_t ZIV_GetNullDataPlotOption(RFGraph graph) {
    // Only the low 16 bits are returned, unsigned: a stored -1 reads as 65535, so the answer is
    // never negative for an existing chart.
    return withGraph(graph, [&](BGRGRAPH& chart) { return uint16_t(chart.nullDataPlotOption); });
}

int32_t ZIV_SetLegend(RFGraph graph, int32_t place) {
    // The position lies inside the legend, which the set template cannot reach, as it takes direct
    // members of the chart. ZIV_GetLegend needs its own lambda for the same reason.
    return withGraph(graph, [&](BGRGRAPH& chart) { return store(chart, chart.legend.position, place); });
}

int32_t ZIV_GetLegend(RFGraph graph) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.legend.position; });
}

int32_t ZIV_SetTitle(RFGraph graph, const char16_t* title) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.SetTitle(rfHostText(title)); });
}

const char16_t* ZIV_GetTitle(RFGraph graph) {
    // Hands out the chart's own string without a copy. The pointer holds only until the title
    // changes or the chart ends, so a host that keeps the title must copy it.
    return withGraph<const char16_t*>(graph, [&](BGRGRAPH& chart) { return chart.title.c_str(); });
}

int32_t ZIV_SetOverlap(RFGraph graph, int32_t percent) {
    // Cut to 16 bits before the chart sees it: 65546 arrives as 10, and 32768 as -32768. The gap
    // is cut in the same way, the depth is not.
    return call<&BGRGRAPH::SetOverlap>(graph, int16_t(percent));
}

int32_t ZIV_GetOverlap(RFGraph graph) {
    return get<&BGRGRAPH::GetOverlap>(graph);
}

int32_t ZIV_SetGap(RFGraph graph, int32_t percent) {
    return call<&BGRGRAPH::SetGap>(graph, int16_t(percent));
}

int32_t ZIV_GetGap(RFGraph graph) {
    return get<&BGRGRAPH::GetGap>(graph);
}

int32_t ZIV_SetDepth(RFGraph graph, int32_t percent) {
    return call<&BGRGRAPH::SetDepth>(graph, percent);
}

int32_t ZIV_GetDepth(RFGraph graph) {
    return get<&BGRGRAPH::GetDepth>(graph);
}

int32_t ZIV_SetElevation(RFGraph graph, int32_t degrees) {
    return call<&BGRGRAPH::SetElevation>(graph, degrees);
}

int32_t ZIV_GetElevation(RFGraph graph) {
    return get<&BGRGRAPH::elevation>(graph);
}

int32_t ZIV_SetRotation(RFGraph graph, int32_t degrees) {
    return call<&BGRGRAPH::SetRotation>(graph, degrees);
}

int32_t ZIV_GetRotation(RFGraph graph) {
    return get<&BGRGRAPH::rotation>(graph);
}

int32_t ZIV_SetPerspective(RFGraph graph, int32_t distance) {
    return call<&BGRGRAPH::SetPerspective>(graph, distance);
}

int32_t ZIV_GetPerspective(RFGraph graph) {
    return get<&BGRGRAPH::perspective>(graph);
}

int32_t ZIV_SetColor(RFGraph graph, uint32_t color) {
    return setColor<&QMCPPDRAWCONTEXT::color>(graph, color, false);
}

int32_t ZIV_SetAllColors(RFGraph graph, uint32_t color) {
    // Differs from ZIV_SetColor only in the last argument, which has the sample series rebuilt
    // whatever change answers.
    return setColor<&QMCPPDRAWCONTEXT::color>(graph, color, true);
}

int32_t ZIV_SetBkColor(RFGraph graph, uint32_t color) {
    return setColor<&QMCPPDRAWCONTEXT::background>(graph, color, false);
}

int32_t ZIV_SetAllBkColors(RFGraph graph, uint32_t color) {
    return setColor<&QMCPPDRAWCONTEXT::background>(graph, color, true);
}

// Does not use setColor, so the sample series are not rebuilt after a new shade colour. The same
// holds for the fill.
int32_t ZIV_SetShadeColor(RFGraph graph, uint32_t color) {
    return withGraph(graph,
                     [&](BGRGRAPH& chart) { return change(chart, chart.colors.shade, zivResolveSysColor(color)); });
}

int32_t ZIV_SetFill(RFGraph graph, int32_t fill) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return change(chart, chart.colors.fill, int16_t(fill)); });
}

uint32_t ZIV_GetColor(RFGraph graph) {
    // The colour itself is the answer, so the result type is unsigned; with the default type, a
    // colour with its top bit set would look like a negative code.
    return withGraph<uint32_t>(graph, [&](BGRGRAPH& chart) { return chart.colors.color; });
}

uint32_t ZIV_GetBkColor(RFGraph graph) {
    // While the chart is on paper the stored background is passed over and 0 is returned. Setting
    // any background through setColor ends that state.
    return withGraph<uint32_t>(graph, [&](BGRGRAPH& chart) { return chart.isOnPaper ? 0 : chart.colors.background; });
}

uint32_t ZIV_GetShadeColor(RFGraph graph) {
    return withGraph<uint32_t>(graph, [&](BGRGRAPH& chart) { return chart.colors.shade; });
}

int32_t ZIV_GetFill(RFGraph graph) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.colors.fill; });
}

int32_t ZIV_SetSeriesSort(RFGraph graph, int32_t sort) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.SetSeriesSort(BGRSort(sort)); });
}

int32_t ZIV_GetSeriesSort(RFGraph graph, int32_t* sort) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return give(sort, chart.seriesSort()); });
}

int32_t ZIV_SetCategorySort(RFGraph graph, int32_t sort) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.categories.SetSort(BGRSort(sort)); });
}

int32_t ZIV_GetCategorySort(RFGraph graph, int32_t* sort) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return give(sort, chart.categories.GetSort()); });
}

// Opens or closes the gate that setDataType checks, so a host has to turn it on before it sets the
// type of an axis. The types already set stay as they are, and the chart is not marked as changed.
int32_t ZIV_SetAllowDataTypeChange(RFGraph graph, int32_t on) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        chart.allowDataTypeChange = on;
        return kGraphDone;
    });
}

int32_t ZIV_SetSeriesDataType(RFGraph graph, int32_t type) {
    return setDataType(graph, BGRAxisKind::series, type);
}

int32_t ZIV_GetSeriesDataType(RFGraph graph, int32_t* type) {
    return getDataType(graph, BGRAxisKind::series, type);
}

int32_t ZIV_SetCategoryDataType(RFGraph graph, int32_t type) {
    return setDataType(graph, BGRAxisKind::category, type);
}

int32_t ZIV_GetCategoryDataType(RFGraph graph, int32_t* type) {
    return getDataType(graph, BGRAxisKind::category, type);
}

int32_t ZIV_SetValueDataType(RFGraph graph, int32_t type) {
    return setDataType(graph, BGRAxisKind::value, type);
}

int32_t ZIV_GetValueDataType(RFGraph graph, int32_t* type) {
    return getDataType(graph, BGRAxisKind::value, type);
}

int32_t ZIV_ValidItemDataType(RFGraph graph, int32_t axis, int32_t type) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        // The range is tested before the cast, so the chart is asked only about types from
        // ZIV_TEXTS to ZIV_TIMES. The answer is 1 or 0: a type outside the range gives a plain 0
        // and not a refusal.
        return type >= ZIV_TEXTS && type <= ZIV_TIMES && chart.ValidItemDataType(BGRAxisKind(axis), RFValueType(type));
    });
}

int32_t ZIV_SetDisplayAttributes(RFGraph graph, int32_t text, const RFGraphText* record) {
    return withText(graph, text, [&](BGRGRAPH& chart, QMCPPDISPLAYDEF& look) {
        if (!record)
            return zivRefuse(kNoSettings);
        zivApplySettings(look, *record);
        // Comes after the settings are applied, so that the default expressions are checked
        // against the new look and not the old one.
        chart.EnsureDefaultExpressions();
        chart.markChanged();
        return kGraphDone;
    });
}

// The saved settings fill a whole new record, which then replaces the host's. The host's unused
// part is copied into it first, so it comes back as it was. That copy reads from the record, hence
// the null test before it.
int32_t ZIV_GetDisplayAttributes(RFGraph graph, int32_t text, RFGraphText* record) {
    return withText(graph, text, [&](BGRGRAPH&, const QMCPPDISPLAYDEF& look) {
        RFGraphText saved = zivSaveSettings(look);
        if (record)
            std::ranges::copy(record->unused, saved.unused);
        return give(record, saved);
    });
}

int32_t ZIV_SetFontHeight(RFGraph graph, int32_t text, int32_t height) {
    return withText(graph, text, [&](BGRGRAPH& chart, QMCPPDISPLAYDEF& look) {
        return store(chart, look.font.height, int16_t(height));
    });
}

int32_t ZIV_GetFontHeight(RFGraph graph, int32_t text) {
    // The height is stored with a sign but read without one: -12 comes back as 65524. A negative
    // height thus cannot be taken for a failure.
    return withText(graph, text,
                    [](BGRGRAPH&, const QMCPPDISPLAYDEF& look) { return int(uint16_t(look.font.height)); });
}
