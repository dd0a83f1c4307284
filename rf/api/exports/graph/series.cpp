// Exported functions: the series and the categories of a chart.
#include "rf/api/exports/graph/graph_entry.h"
#include "rf/graph/model/host_records.h"

namespace {

// Member picks one field of the series' drawing context at compile time, so the colour,
// background, shade and fill setters share this body. Value is deduced from the argument, so
// callers convert before the call: colours pass through zivResolveSysColor, and a fill is cut to
// int16_t.
template <auto Member, typename Value>
int32_t setColors(RFGraph graph, int32_t number, Value value) {
    return withSeries(graph, number,
                      [&](BGRGRAPH& chart, BGRSERIES& series) { return change(chart, series.colors.*Member, value); });
}

// Reads the field that setColors writes. Value follows the host's pointer: uint32_t for the three
// colours, int16_t for the fill. No unknownSeries argument is passed here, unlike in the getters
// for the symbol, the line and the overlay, so a missing series gets the default treatment of
// withSeries.
template <auto Member, typename Value>
int32_t getColors(RFGraph graph, int32_t number, Value* value) {
    return withSeries(graph, number,
                      [&](BGRGRAPH&, const BGRSERIES& series) { return give(value, series.colors.*Member); });
}

// Turns the host's record into a value before the operation runs, so the operation can rely on a
// value that exists and is not null. A null pointer, a record that cannot be converted and a null
// value all end in the same refusal, with the code -2.
template <typename Operation>
int32_t withCategory(RFGraph graph, const RFGraphValue* record, Operation operation) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        const std::optional<RFValue> value = record ? zivValueFromVmValue(*record) : std::nullopt;
        return value && !value->isNull() ? operation(chart, *value)
                                         : rfRefuse(-2, u"There is no category in this value.");
    });
}

constexpr std::u16string_view kNoCategory = u"There is no such category.";

// Passes a search result on unless it is negative. Zero is a valid number: 0 stays 0, while -1
// becomes a refusal with the given words. Lambdas below that name a parameter "found" hide this
// function inside their bodies.
int found(int number, std::u16string_view otherwise) {
    return number < 0 ? zivRefuse(otherwise) : number;
}

// Makes a label a text value, so that the functions for labels can use the same category methods
// as the ObData functions, which bring typed values.
RFValue textOf(const char16_t* label) {
    return RFValueView::ofText(rfHostText(label));
}

} // namespace

// A null name is refused before the chart is touched. The position goes on unchecked, and the
// result of AddSeries is the answer.
int32_t ZIV_CreateSeries(RFGraph graph, const char16_t* name, int32_t position) {
    return withGraph(graph,
                     [&](BGRGRAPH& chart) { return name ? chart.AddSeries(name, position) : zivRefuse(kNoName); });
}

int32_t ZIV_DestroySeries(RFGraph graph, int32_t series) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.DeleteSeries(series); });
}

int32_t ZIV_GetSeriesCount(RFGraph graph) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.GetSeriesCount(); });
}

// A null name and an unknown name are both refused, with different words. ScriptedChart::series
// hands this result on as it is.
int32_t ZIV_GetSeriesByName(RFGraph graph, const char16_t* name) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        return name ? found(chart.FindSeries(name), u"The chart has no such series.") : zivRefuse(kNoName);
    });
}

// The result type is spelled out because the answer is a pointer and not a number. It can be null:
// ZIV_GetSeriesName tests the same lookup for that.
const void* ZIV_GetSeriesBySequence(RFGraph graph, int32_t series) {
    return withGraph<const void*>(graph, [&](BGRGRAPH& chart) { return chart.GetSeries(series); });
}

int32_t ZIV_SetSeriesName(RFGraph graph, int32_t series, const char16_t* name) {
    return withSeries(graph, series, [&](BGRGRAPH& chart, BGRSERIES& found) {
        // The chart does the renaming, not the series, and only when there is a name. Writing the
        // name into the series directly would bypass whatever the chart does in renameSeries.
        if (name)
            chart.renameSeries(found, name);
        return name ? kGraphDone : zivRefuse(kNoName);
    });
}

const char16_t* ZIV_GetSeriesName(RFGraph graph, int32_t series) {
    return withGraph<const char16_t*>(graph, [&](BGRGRAPH& chart) {
        // Null stands for a number without a series, so a host must test the result before it
        // reads the characters.
        return chart.GetSeries(series) ? chart.GetSeries(series)->name().c_str() : nullptr;
    });
}

// Unlike a name, a label is not tested for null here; the pointer goes straight through rfHostText
// and the result is stored.
int32_t ZIV_SetSeriesLabel(RFGraph graph, int32_t series, const char16_t* label) {
    return withSeries(graph, series,
                      [&](BGRGRAPH& chart, BGRSERIES& found) { return store(chart, found.label, rfHostText(label)); });
}

// The colour is resolved when it is set, so the series holds the resolved colour.
// ZIV_GetSeriesColor can therefore return another number than the one passed in.
int32_t ZIV_SetSeriesColor(RFGraph graph, int32_t series, uint32_t color) {
    return setColors<&QMCPPDRAWCONTEXT::color>(graph, series, zivResolveSysColor(color));
}

int32_t ZIV_GetSeriesColor(RFGraph graph, int32_t series, uint32_t* color) {
    return getColors<&QMCPPDRAWCONTEXT::color>(graph, series, color);
}

int32_t ZIV_SetSeriesBkColor(RFGraph graph, int32_t series, uint32_t color) {
    return setColors<&QMCPPDRAWCONTEXT::background>(graph, series, zivResolveSysColor(color));
}

int32_t ZIV_GetSeriesBkColor(RFGraph graph, int32_t series, uint32_t* color) {
    return getColors<&QMCPPDRAWCONTEXT::background>(graph, series, color);
}

int32_t ZIV_SetSeriesShadeColor(RFGraph graph, int32_t series, uint32_t color) {
    return setColors<&QMCPPDRAWCONTEXT::shade>(graph, series, zivResolveSysColor(color));
}

int32_t ZIV_GetSeriesShadeColor(RFGraph graph, int32_t series, uint32_t* color) {
    return getColors<&QMCPPDRAWCONTEXT::shade>(graph, series, color);
}

// Only the low 16 bits of the fill are kept: 65537 arrives as 1.
int32_t ZIV_SetSeriesFill(RFGraph graph, int32_t series, int32_t fill) {
    return setColors<&QMCPPDRAWCONTEXT::fill>(graph, series, int16_t(fill));
}

int32_t ZIV_GetSeriesFill(RFGraph graph, int32_t series, int16_t* fill) {
    return getColors<&QMCPPDRAWCONTEXT::fill>(graph, series, fill);
}

int32_t ZIV_SetSeriesBitmapEnum(RFGraph graph, int32_t series, int32_t symbol) {
    return withSeries(graph, series, [&](BGRGRAPH&, BGRSERIES& found) { return found.SetBitmapEnum(symbol); });
}

// The last argument of withSeries covers a missing series and is given the host's own destination.
// The getters for line type, line colour and overlay do the same.
int32_t ZIV_GetSeriesBitmapEnum(RFGraph graph, int32_t series, int32_t* symbol) {
    return withSeries(
        graph, series, [&](BGRGRAPH&, BGRSERIES& found) { return give(symbol, found.symbol); }, unknownSeries(symbol));
}

int32_t ZIV_SetSeriesLineType(RFGraph graph, int32_t series, int32_t type) {
    return withSeries(graph, series,
                      [&](BGRGRAPH& chart, BGRSERIES& found) { return store(chart, found.lineType, type); });
}

// Style and width share one number, which lineTypeOf packs and giveLineType takes apart again.
// ZIV_SetSeriesLineType stores its number as it comes, so packing has to happen before that call.
int32_t ZIV_SetSeriesLineTypeEx(RFGraph graph, int32_t series, int32_t style, int32_t width) {
    return ZIV_SetSeriesLineType(graph, series, lineTypeOf(style, width));
}

int32_t ZIV_GetSeriesLineType(RFGraph graph, int32_t series, int32_t* style) {
    // The null width asks for the style alone, so giveLineType has to keep accepting a null width.
    return ZIV_GetSeriesLineTypeEx(graph, series, style, nullptr);
}

int32_t ZIV_GetSeriesLineTypeEx(RFGraph graph, int32_t series, int32_t* style, int16_t* width) {
    return withSeries(
        graph, series, [&](BGRGRAPH&, BGRSERIES& found) { return giveLineType(found.lineType, style, width); },
        unknownSeries(style));
}

int32_t ZIV_SetSeriesLineColor(RFGraph graph, int32_t series, uint32_t color) {
    return withSeries(graph, series, [&](BGRGRAPH& chart, BGRSERIES& found) {
        // A series without a line colour of its own uses its main colour. That colour is filled in
        // first so that change has an old value to work on. With a main colour of 255 and no line
        // colour, lineColor becomes 255 and is then set to the new colour. From then on the line
        // no longer follows ZIV_SetSeriesColor.
        found.lineColor = found.lineColor.value_or(found.colors.color);
        return change(chart, *found.lineColor, zivResolveSysColor(color));
    });
}

// Falls back on the main colour without storing it, so reading does not cut the line loose from
// the series as ZIV_SetSeriesLineColor does.
int32_t ZIV_GetSeriesLineColor(RFGraph graph, int32_t series, uint32_t* color) {
    return withSeries(
        graph, series,
        [&](BGRGRAPH&, BGRSERIES& found) { return give(color, found.lineColor.value_or(found.colors.color)); },
        unknownSeries(color));
}

int32_t ZIV_SetSeriesOverlay(RFGraph graph, int32_t series, int32_t on) {
    // Any number but 0 turns the overlay on. The series gets its own number along with the switch.
    return withSeries(graph, series, [&](BGRGRAPH&, BGRSERIES& found) { return found.SetOverlay(on != 0, series); });
}

int32_t ZIV_GetSeriesOverlay(RFGraph graph, int32_t series, int32_t* on) {
    return withSeries(
        graph, series, [&](BGRGRAPH&, BGRSERIES& found) { return give(on, found.isOverlay); }, unknownSeries(on));
}

int32_t ZIV_InsertCategory(RFGraph graph, int32_t position, const char16_t* label) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.categories.Insert(textOf(label), position); });
}

int32_t ZIV_InsertCategoryObData(RFGraph graph, int32_t position, const RFGraphValue* value) {
    return withCategory(graph, value, [&](BGRGRAPH& chart, const RFValue& category) {
        // The display format of the category axis goes along with the typed value.
        // ZIV_InsertCategory passes none, as its value is text already.
        return chart.categories.Insert(category, position, chart.categoryAxis.labelText.displayFormat());
    });
}

int32_t ZIV_DeleteCategory(RFGraph graph, const char16_t* label) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.categories.Delete(textOf(label)); });
}

int32_t ZIV_DeleteCategoryObData(RFGraph graph, const RFGraphValue* value) {
    return withCategory(graph, value,
                        [&](BGRGRAPH& chart, const RFValue& category) { return chart.categories.Delete(category); });
}

int32_t ZIV_FindCategory(RFGraph graph, const char16_t* label) {
    // A missing category is refused through found, so an answer that is not negative is the
    // category's number.
    return withGraph(graph, [&](BGRGRAPH& chart) { return found(chart.categories.Find(textOf(label)), kNoCategory); });
}

int32_t ZIV_FindCategoryObData(RFGraph graph, const RFGraphValue* value) {
    return withCategory(graph, value, [&](BGRGRAPH& chart, const RFValue& category) {
        return found(chart.categories.Find(category), kNoCategory);
    });
}

int32_t ZIV_GetCategoryCount(RFGraph graph) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.categories.GetCount(); });
}

int32_t ZIV_SetCategoryLabel(RFGraph graph, int32_t category, const char16_t* label) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.categories.SetAt(category, textOf(label)); });
}

const char16_t* ZIV_GetCategoryLabel(RFGraph graph, int32_t category) {
    return withGraph<const char16_t*>(graph, [&](BGRGRAPH& chart) {
        // The characters belong to the string that the categories hold, not to the host. They must
        // be copied before the categories change. Null means there is no label under this number.
        const std::u16string* label = chart.categories.label(category);
        return label ? label->c_str() : nullptr;
    });
}
