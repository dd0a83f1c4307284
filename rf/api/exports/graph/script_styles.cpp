// Script functions: the looks of series and points.
#include "rf/api/exports/graph/script_call.h"

using namespace graphscript;

namespace {

// Found must be the type that Getter writes through its last pointer; fetch then converts it to
// the script's type. On failure the script's variable keeps its old value and the result is -1.
template <typename Found, auto Getter>
int32_t readOfPoint(RFCall* call, uint16_t type) {
    return run(call, [type](Script& script, Integer series, Integer point, Reference into) {
        return script.fetch<Found>(into, type, Getter, series, point);
    });
}

// The same for a series, which the script gives by name and the getters take by number.
template <typename Found, auto Getter>
int32_t readOfSeries(RFCall* call, uint16_t type) {
    return run(call, [type](Script& script, Text name, Reference into) {
        return script.fetch<Found>(into, type, Getter, script.series(name));
    });
}

// Serves getters with two outputs, which fetch cannot hold. The numbers are a series, or a series
// and a point.
template <typename Getter, typename... Numbers>
int32_t readLine(Script& script, Reference style, std::optional<Reference> width, Getter getter, Numbers... numbers) {
    int32_t foundStyle = 0;
    int16_t foundWidth = 0;
    // Results go to locals first, so a failed getter leaves both of the script's variables as they
    // were.
    if (getter(script, numbers..., &foundStyle, &foundWidth) < 0)
        return -1;
    *style = script.number(RF_TYPE_LINE_STYLE, foundStyle);
    if (width)
        **width = script.number(RF_TYPE_INTEGER, foundWidth);
    return 1;
}

// The extra is a colour, or the width of a line.
int32_t setPointStyle(RFGraph graph, int series, int point, Typed style, std::optional<Long> extra) {
    // Keeps only the low 16 bits: 65537 becomes 1.
    const auto value = Integer(style.number);
    // The type of the script's argument, kept by Typed, says which property is meant, so one
    // script function can set all of them.
    switch (style.type) {
    case RF_TYPE_FILL_PATTERN:
        return ZIV_SetItemFill(graph, series, point, value);
    case RF_TYPE_COLOR_TYPE:
        // For a colour the style's number picks the set of functions, and extra is the colour
        // itself, 0 when left out.
        return colorFunctions(value).setOfPoint(graph, series, point, uint32_t(extra.value_or(0)));
    case RF_TYPE_SYMBOL_TYPE:
        return ZIV_SetItemBitmapEnum(graph, series, point, value);
    default:
        // Other types, a plain integer too, are taken as a line type. Only a line style brings a
        // width; otherwise extra is dropped and the width is 0.
        return ZIV_SetItemLineTypeEx(graph, series, point, value,
                                     style.type == RF_TYPE_LINE_STYLE ? extra.value_or(0) : 0);
    }
}

int32_t setSeriesStyle(RFGraph graph, int series, Typed style, std::optional<Long> extra) {
    const auto value = Integer(style.number);
    switch (style.type) {
    // Points have no such case: a boolean sets the overlay of a series, whereas setPointStyle
    // would take it as a line type.
    case RF_TYPE_BOOLEAN:
        return ZIV_SetSeriesOverlay(graph, series, value);
    case RF_TYPE_FILL_PATTERN:
        return ZIV_SetSeriesFill(graph, series, value);
    case RF_TYPE_COLOR_TYPE:
        return colorFunctions(value).setOfSeries(graph, series, uint32_t(extra.value_or(0)));
    case RF_TYPE_SYMBOL_TYPE:
        return ZIV_SetSeriesBitmapEnum(graph, series, value);
    default:
        return ZIV_SetSeriesLineTypeEx(graph, series, value, style.type == RF_TYPE_LINE_STYLE ? extra.value_or(0) : 0);
    }
}

} // namespace

int32_t fngrDataStyleColor(RFCall* call) {
    return run(call, [](Script& script, Integer series, Integer point, Long kind, Reference color) {
        // The colour is read as 32 unsigned bits and stored as a signed long, so 0xFF000000
        // reaches the script as -16777216.
        return script.fetch<uint32_t>(color, RF_TYPE_LONG, colorFunctions(kind).getOfPoint, series, point);
    });
}

int32_t fngrDataStyleFillPat(RFCall* call) {
    // Found is int16_t here, not int32_t as for the symbol, because it has to match what the
    // getter writes.
    return readOfPoint<int16_t, ZIV_GetItemFill>(call, RF_TYPE_FILL_PATTERN);
}

int32_t fngrDataStyleSymType(RFCall* call) {
    return readOfPoint<int32_t, ZIV_GetItemBitmapEnum>(call, RF_TYPE_SYMBOL_TYPE);
}

int32_t fngrDataStyleLine(RFCall* call) {
    return run(call,
               [](Script& script, Integer series, Integer point, Reference style, std::optional<Reference> width) {
                   return readLine(script, style, width, ZIV_GetItemLineTypeEx, series, point);
               });
}

int32_t fngrGetDataPieExplode(RFCall* call) {
    return readOfPoint<int32_t, ZIV_GetItemPieExplodePercent>(call, RF_TYPE_INTEGER);
}

int32_t fngrGetDataTransparency(RFCall* call) {
    return readOfPoint<int32_t, ZIV_GetItemTransparency>(call, RF_TYPE_INTEGER);
}

int32_t fngrGetDataLabelling(RFCall* call) {
    return readOfPoint<int32_t, zivGetItemLabelling>(call, RF_TYPE_BOOLEAN);
}

int32_t fngrSeriesStyleColor(RFCall* call) {
    return run(call, [](Script& script, Text name, Long kind, Reference color) {
        return script.fetch<uint32_t>(color, RF_TYPE_LONG, colorFunctions(kind).getOfSeries, script.series(name));
    });
}

int32_t fngrSeriesStyleFillPat(RFCall* call) {
    return readOfSeries<int16_t, ZIV_GetSeriesFill>(call, RF_TYPE_FILL_PATTERN);
}

int32_t fngrSeriesStyleSymType(RFCall* call) {
    return readOfSeries<int32_t, ZIV_GetSeriesBitmapEnum>(call, RF_TYPE_SYMBOL_TYPE);
}

int32_t fngrSeriesStyleLine(RFCall* call) {
    return run(call, [](Script& script, Text name, Reference style, std::optional<Reference> width) {
        return readLine(script, style, width, ZIV_GetSeriesLineTypeEx, script.series(name));
    });
}

int32_t fngrSeriesStyleBool(RFCall* call) {
    return readOfSeries<int32_t, ZIV_GetSeriesOverlay>(call, RF_TYPE_BOOLEAN);
}

int32_t fngrGetSeriesTransparency(RFCall* call) {
    return readOfSeries<int32_t, zivGetSeriesTransparency>(call, RF_TYPE_INTEGER);
}

int32_t fngrGetSeriesLabelling(RFCall* call) {
    return readOfSeries<int32_t, zivGetSeriesLabelling>(call, RF_TYPE_BOOLEAN);
}

int32_t fngrSetDataStyle(RFCall* call) {
    // style is Typed so that setPointStyle can see its type; as a Long, only the number would be
    // left.
    return run(call, [](Script& script, Integer series, Integer point, Typed style, std::optional<Long> extra) {
        return script.redrawn(setPointStyle(script, series, point, style, extra));
    });
}

int32_t fngrSetSeriesStyle(RFCall* call) {
    return run(call, [](Script& script, Text name, Typed style, std::optional<Long> extra) {
        // The style is set before redrawnOnceShown looks at the chart. One without a plot size
        // keeps what was set, but is not repainted and returns -1.
        return script.redrawnOnceShown(setSeriesStyle(script, script.series(name), style, extra));
    });
}

int32_t fngrResetDataColors(RFCall* call) {
    return run(call, [](Script& script, Integer series, Integer point) {
        return script.redrawn(ZIV_ResetItemColors(script, series, point));
    });
}

int32_t fngrSetDataPieExplode(RFCall* call) {
    return run(call, [](Script& script, Integer series, Integer point, Integer percent) {
        return script.redrawn(ZIV_SetItemPieExplodePercent(script, series, point, percent));
    });
}

int32_t fngrSetDataTransparency(RFCall* call) {
    return run(call, [](Script& script, Integer series, Integer point, Nullable<Integer> percent) {
        // Null is a request here, not an error: it goes on as -1, which keeps it apart from a
        // percentage of 0.
        return script.redrawn(ZIV_SetItemTransparency(script, series, point, percent.value.value_or(-1)));
    });
}

int32_t fngrSetDataLabelling(RFCall* call) {
    return run(call, [](Script& script, Integer series, Integer point, Nullable<Long> isOn) {
        // Null travels as an empty optional, which zivSetItemLabelling stores as -1.
        return script.redrawn(zivSetItemLabelling(script, series, point, isOn.value));
    });
}

int32_t fngrSetSeriesTransparency(RFCall* call) {
    // The percentage is a plain Integer, so a null keeps the body from running, and the script
    // gets -1 marked as null.
    return run(call, [](Script& script, Text name, Integer percent) {
        return script.redrawn(zivSetSeriesTransparency(script, script.series(name), percent));
    });
}

int32_t fngrSetSeriesLabelling(RFCall* call) {
    // Not nullable either: a series takes only a number, where a point also takes null.
    return run(call, [](Script& script, Text name, Long isOn) {
        return script.redrawn(zivSetSeriesLabelling(script, script.series(name), isOn));
    });
}
