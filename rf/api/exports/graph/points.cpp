// Exported functions: the points of a chart.
#include "rf/api/exports/graph/graph_entry.h"
#include "rf/graph/model/host_records.h"

namespace {

// Reads and changes single points of a chart, found by series number and position. Values arrive
// as plain numbers or as host records, which storeRecords converts before it calls the inserting
// or the setting method. Colors and other looks are kept per point as optional overrides: setters
// fill them through lookToChange, and getters ask the series, which knows what applies to the
// point. Getters write into the caller's place or lend memory that the chart keeps.
constexpr std::u16string_view kNoValues = u"There are no values.",
                              kWrongCount = u"A point does not have so many values.";

// Setting a point returns success, not the point's number.
int withoutNumber(int result) {
    // A number above kGraphDone is cut down to it, while a failure code below it passes unchanged.
    return std::min(result, kGraphDone);
}

// Checks and converts one or two host records and passes them to the method given as Store.
// Nothing is stored unless all the records convert, because the call comes after the loop.
template <auto Store>
int storeRecords(BGRSERIES& series, int position, const RFGraphValue* records, int count) {
    if (position < 0 || !records)
        return zivRefuse(records ? u"The series has no such point." : kNoValues);
    if (count != 1 && count != 2)
        return rfRefuse(-2, kWrongCount);
    // With a single value both operands are the same record, so no second one is read. One record
    // marked as null is enough to make the whole point null.
    if ((records[0].flags | records[count - 1].flags) & 1)
        return series.SetItemNull(position);
    std::array<RFValue, 2> values;
    for (int i = 0; i < count; i++) {
        std::optional<RFValue> value = zivValueFromVmValue(records[i]);
        // The code tells which value was wrong: -3 for the first, -4 for the second.
        if (!value)
            return rfRefuse(-3 - i, u"Charts take no values of this type.");
        values[size_t(i)] = std::move(*value);
    }
    // Only the values given are passed on; with a count of 1 the second element stays out of the
    // span.
    return (series.*Store)(position, std::span(values).first(size_t(count)));
}

// Null when there is none.
const RFValue* valueOf(const BGRGRAPH& chart, int series, int position, int what) {
    // A missing series, a missing point, an unknown kind and a null value all end as a null
    // pointer, so callers need just one check.
    const BGRITEM* point = chart.GetSeries(series) ? chart.GetSeries(series)->GetItem(position) : nullptr;
    const RFValue* value = !point                    ? nullptr
                           : what == ZIV_OF_VALUE    ? &point->y
                           : what == ZIV_OF_CATEGORY ? chart.xValue(*point, position)
                                                     : nullptr;
    return value && !value->isNull() ? value : nullptr;
}

// Changes one member of the colors of a point and leaves the others as they were.
template <auto Member, typename Value>
int32_t setColors(RFGraph graph, int32_t number, int32_t position, Value value) {
    return withPoint(graph, number, position, [&](BGRGRAPH& chart, BGRSERIES& series, BGRITEM& point) {
        std::optional<QMCPPDRAWCONTEXT>& colors = point.lookToChange().colors;
        // Fills the override with the colors now in force before one is changed. Without this the
        // dereference below could meet an empty optional, and the other colors would be lost.
        colors = series.colorsOf(point);
        return change(chart, *colors.*Member, value);
    });
}

// Asks for the colors shown, which takes the position as well, and not for the stored override.
template <auto Member, typename Value>
int32_t getColors(RFGraph graph, int32_t number, int32_t position, Value* value) {
    return withPoint(graph, number, position, [&](BGRGRAPH&, BGRSERIES& series, BGRITEM& point) {
        return give(value, series.shownColorsOf(point, position).*Member);
    });
}

} // namespace

// Passes on the result of the insertion as it is, while ZIV_SetItem reduces its result to success.
int32_t ZIV_InsertItem(RFGraph graph, int32_t series, int32_t position, double value, const char16_t* category) {
    return withSeries(graph, series, [&](BGRGRAPH&, BGRSERIES& found) {
        return found.InsertItem(position, rfHostText(category), value);
    });
}

int32_t ZIV_SetItem(RFGraph graph, int32_t series, int32_t point, double value, const char16_t* category) {
    return withSeries(graph, series, [&](BGRGRAPH&, BGRSERIES& found) {
        return withoutNumber(found.SetItem(point, rfHostText(category), value));
    });
}

// Takes exactly two numbers: a count of 3 returns -3, any other wrong count -2. The count is
// checked before the pointer.
int32_t ZIV_InsertItemDouble(RFGraph graph, int32_t series, int32_t position, const double* numbers, int32_t count) {
    return withSeries(graph, series, [&](BGRGRAPH&, BGRSERIES& found) {
        if (count != 2)
            return rfRefuse(count == 3 ? -3 : -2, kWrongCount);
        return numbers ? found.InsertItemDouble(position, numbers[0], numbers[1]) : zivRefuse(kNoValues);
    });
}

// Accepts a count of 3 too, but only the first two numbers are read.
int32_t ZIV_SetItemDouble(RFGraph graph, int32_t series, int32_t point, const double* numbers, int32_t count) {
    return withSeries(graph, series, [&](BGRGRAPH&, BGRSERIES& found) {
        if (count != 2 && count != 3)
            return rfRefuse(-2, kWrongCount);
        return numbers ? withoutNumber(found.SetItemDouble(point, numbers[0], numbers[1])) : zivRefuse(kNoValues);
    });
}

int32_t ZIV_InsertItemObData(RFGraph graph, int32_t series, int32_t position, const RFGraphValue* values,
                             int32_t count) {
    return withSeries(graph, series, [&](BGRGRAPH&, BGRSERIES& found) {
        // Raises the finer codes of storeRecords, such as -3 for a bad first value, to
        // kGraphRefused. ZIV_SetItemObData lets them through.
        return std::max(storeRecords<&BGRSERIES::InsertItemObData>(found, position, values, count), kGraphRefused);
    });
}

int32_t ZIV_SetItemObData(RFGraph graph, int32_t series, int32_t point, const RFGraphValue* values, int32_t count) {
    return withSeries(graph, series, [&](BGRGRAPH&, BGRSERIES& found) {
        return withoutNumber(storeRecords<&BGRSERIES::SetItemObData>(found, point, values, count));
    });
}

int32_t ZIV_SetItemNull(RFGraph graph, int32_t series, int32_t point) {
    return withSeries(graph, series, [&](BGRGRAPH&, BGRSERIES& found) { return found.SetItemNull(point); });
}

int32_t ZIV_DeleteItem(RFGraph graph, int32_t series, int32_t point) {
    return withSeries(graph, series, [&](BGRGRAPH&, BGRSERIES& found) { return found.DeleteItem(point); });
}

int32_t ZIV_GetItemCount(RFGraph graph, int32_t series) {
    return withSeries(graph, series, [&](BGRGRAPH&, BGRSERIES& found) { return found.GetItemCount(); });
}

// A missing chart, series or point also answers 1, because valueOf gives null for the last two and
// the refusal code of the first is not 0.
int32_t ZIV_ItemIsNull(RFGraph graph, int32_t series, int32_t point) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return !valueOf(chart, series, point, ZIV_OF_VALUE); }) != 0;
}

double ZIV_GetItemNumber(RFGraph graph, int32_t series, int32_t point, int32_t what) {
    return withGraph<double>(graph, [&](BGRGRAPH& chart) {
        // Answers with the series number itself, or 0 if there is no such series, so series 0 and
        // a missing one look alike.
        if (what == ZIV_OF_SERIES)
            return chart.GetSeries(series) ? series : 0.;
        const RFValue* value = valueOf(chart, series, point, what);
        // A value that is not a number is replaced by the position: a text category at point 3
        // gives 3.0. A missing value gives 0.
        return !value ? 0. : value->type() == RFValueType::number ? value->view().number : point;
    });
}

int32_t ZIV_GetItemDateTime(RFGraph graph, int32_t series, int32_t point, int32_t what, const RFDateTimeValue** value) {
    return withGraph(graph, [&](BGRGRAPH& chart) {
        // This way out returns the series number and leaves the caller's place untouched.
        if (what == ZIV_OF_SERIES && chart.GetSeries(series))
            return series;
        const RFValue* found = valueOf(chart, series, point, what);
        // Cleared first, so that a refusal below leaves null there and no stale pointer.
        give(value, nullptr);
        if (!found || !rfIsDateTime(found->type()))
            return zivRefuse(u"The point has no date or time there.");
        // The host gets a pointer that must outlast this call, so the chart keeps the copy. The
        // entry is keyed by the address of the value, so asking again overwrites the same entry.
        const RFDateTime& lent = chart.lentDateTimes[found] = found->view().dateTime;
        // Goes through a void pointer, because give converts with static_cast, which does not
        // convert between unrelated pointer types.
        return give(value, static_cast<const void*>(&lent));
    });
}

const char16_t* ZIV_GetItemString(RFGraph graph, int32_t series, int32_t point, int32_t what) {
    // No axis of values holds texts.
    const char16_t* name = ZIV_GetSeriesName(graph, series);
    // The name doubles as the check that the series exists: without it a category gives null too.
    // The label itself depends on the point alone.
    return what == ZIV_OF_SERIES             ? name
           : name && what == ZIV_OF_CATEGORY ? ZIV_GetCategoryLabel(graph, point)
                                             : nullptr;
}

// The color is resolved before it is stored, so the point keeps the result and not the code passed
// in.
int32_t ZIV_SetItemColor(RFGraph graph, int32_t series, int32_t point, uint32_t color) {
    return setColors<&QMCPPDRAWCONTEXT::color>(graph, series, point, zivResolveSysColor(color));
}

int32_t ZIV_GetItemColor(RFGraph graph, int32_t series, int32_t point, uint32_t* color) {
    return getColors<&QMCPPDRAWCONTEXT::color>(graph, series, point, color);
}

int32_t ZIV_SetItemBkColor(RFGraph graph, int32_t series, int32_t point, uint32_t color) {
    return setColors<&QMCPPDRAWCONTEXT::background>(graph, series, point, zivResolveSysColor(color));
}

int32_t ZIV_GetItemBkColor(RFGraph graph, int32_t series, int32_t point, uint32_t* color) {
    return getColors<&QMCPPDRAWCONTEXT::background>(graph, series, point, color);
}

int32_t ZIV_SetItemShadeColor(RFGraph graph, int32_t series, int32_t point, uint32_t color) {
    return setColors<&QMCPPDRAWCONTEXT::shade>(graph, series, point, zivResolveSysColor(color));
}

int32_t ZIV_GetItemShadeColor(RFGraph graph, int32_t series, int32_t point, uint32_t* color) {
    return getColors<&QMCPPDRAWCONTEXT::shade>(graph, series, point, color);
}

int32_t ZIV_SetItemFill(RFGraph graph, int32_t series, int32_t point, int32_t fill) {
    return setColors<&QMCPPDRAWCONTEXT::fill>(graph, series, point, int16_t(fill));
}

int32_t ZIV_GetItemFill(RFGraph graph, int32_t series, int32_t point, int16_t* fill) {
    return getColors<&QMCPPDRAWCONTEXT::fill>(graph, series, point, fill);
}

// Returns the point to the colors of its series but keeps its fill.
int32_t ZIV_ResetItemColors(RFGraph graph, int32_t series, int32_t point) {
    return withPoint(graph, series, point, [&](BGRGRAPH& chart, BGRSERIES& owner, BGRITEM& item) {
        QMCPPDRAWCONTEXT colors = owner.colors;
        // Read before the override is replaced below, as the fill may come from it.
        colors.fill = owner.colorsOf(item).fill;
        item.lookToChange().lineColor.reset();
        // If the fill is also that of the series, the override is removed and the point follows
        // the series again. With fill 3 on the point and 1 on the series, an override with the
        // series colors and fill 3 remains.
        return store(chart, item.lookToChange().colors, colors == owner.colors ? std::nullopt : std::optional(colors));
    });
}

int32_t ZIV_SetItemLineColor(RFGraph graph, int32_t series, int32_t point, uint32_t color) {
    return withPoint(graph, series, point, [&](BGRGRAPH& chart, BGRSERIES& owner, BGRITEM& item) {
        std::optional<uint32_t>& lineColor = item.lookToChange().lineColor;
        // Gives the override a value before it is dereferenced. A point without a line color of
        // its own starts from its main color, so change compares the new color with that.
        lineColor = lineColor.value_or(owner.colorsOf(item).color);
        return change(chart, *lineColor, zivResolveSysColor(color));
    });
}

// A missing point is no failure here: it gives color 0. A missing series returns -2, or
// kGraphRefused if there is no place for the answer either.
int32_t ZIV_GetItemLineColor(RFGraph graph, int32_t series, int32_t point, uint32_t* color) {
    return withSeries(
        graph, series,
        [&](BGRGRAPH&, BGRSERIES& found) {
            const BGRITEM* item = found.GetItem(point);
            return give(color, item ? found.lineColorOf(*item) : 0);
        },
        unknownSeries(color));
}

int32_t ZIV_SetItemBitmapEnum(RFGraph graph, int32_t series, int32_t point, int32_t symbol) {
    return withSeries(graph, series,
                      [&](BGRGRAPH&, BGRSERIES& found) { return found.SetItemBitmapEnum(point, symbol); });
}

int32_t ZIV_GetItemBitmapEnum(RFGraph graph, int32_t series, int32_t point, int32_t* symbol) {
    return withSeries(
        graph, series,
        [&](BGRGRAPH&, BGRSERIES& found) {
            const BGRITEM* item = found.GetItem(point);
            // A missing point gives kUnknownCode and still counts as success.
            return give(symbol, item ? found.symbolOf(*item) : kUnknownCode);
        },
        unknownSeries(symbol));
}

// Takes the type already packed, with the width above the low byte; ZIV_SetItemLineTypeEx packs it
// first.
int32_t ZIV_SetItemLineType(RFGraph graph, int32_t series, int32_t point, int32_t type) {
    return withPoint(graph, series, point, [&](BGRGRAPH& chart, BGRSERIES&, BGRITEM& item) {
        return store(chart, item.lookToChange().lineType, type);
    });
}

int32_t ZIV_SetItemLineTypeEx(RFGraph graph, int32_t series, int32_t point, int32_t style, int32_t width) {
    return ZIV_SetItemLineType(graph, series, point, lineTypeOf(style, width));
}

int32_t ZIV_GetItemLineType(RFGraph graph, int32_t series, int32_t point, int32_t* style) {
    // The null width is allowed, because the style alone decides the result.
    return ZIV_GetItemLineTypeEx(graph, series, point, style, nullptr);
}

int32_t ZIV_GetItemLineTypeEx(RFGraph graph, int32_t series, int32_t point, int32_t* style, int16_t* width) {
    return withSeries(
        graph, series,
        [&](BGRGRAPH&, BGRSERIES& found) {
            const BGRITEM* item = found.GetItem(point);
            return giveLineType(item ? found.lineTypeOf(*item) : kUnknownCode, style, width);
        },
        unknownSeries(style));
}

int32_t ZIV_SetItemPieExplodePercent(RFGraph graph, int32_t series, int32_t point, int32_t percent) {
    return withPoint(graph, series, point, [&](BGRGRAPH& chart, BGRSERIES&, BGRITEM& item) {
        // Both limits are allowed. The look is asked for only within them, so a refused percentage
        // leaves the point as it was.
        return percent >= 0 && percent <= 500 ? store(chart, item.lookToChange().explodePercent, percent)
                                              : zivRefuse(u"A slice is drawn out by 0 to 500 percent.");
    });
}

// A missing series returns -2 when there is a place for the answer, but a missing point returns
// kGraphRefused.
int32_t ZIV_GetItemPieExplodePercent(RFGraph graph, int32_t series, int32_t point, int32_t* percent) {
    return withPoint(
        graph, series, point,
        [&](BGRGRAPH&, BGRSERIES&, BGRITEM& item) { return give(percent, item.look().explodePercent); },
        unknownSeries(percent));
}

int32_t ZIV_SetItemTransparency(RFGraph graph, int32_t series, int32_t point, int32_t percent) {
    return withPoint(graph, series, point, [&](BGRGRAPH& chart, BGRSERIES&, BGRITEM& item) {
        // -1 is stored like any percentage and means that the point takes the transparency of its
        // series.
        return percent >= -1 && percent <= 100
                   ? store(chart, item.lookToChange().transparency, percent)
                   : zivRefuse(u"The transparency is 0 to 100 percent, or -1 for that of the series.");
    });
}

// Asks the series, not the stored number, so that the series can answer for a point without a
// transparency of its own.
int32_t ZIV_GetItemTransparency(RFGraph graph, int32_t series, int32_t point, int32_t* percent) {
    return withPoint(
        graph, series, point,
        [&](BGRGRAPH&, BGRSERIES& owner, BGRITEM& item) { return give(percent, owner.transparencyOf(item)); },
        unknownSeries(percent));
}
