// Exported functions: the axes of a chart.
#include "rf/api/exports/graph/graph_entry.h"
#include "rf/graph/model/host_records.h"

#include <cmath>

namespace {

// Leads from a handle and an axis number to the axis. A missing axis returns the same value as an
// unknown graph, so only the noted reason tells them apart. The operation's result is converted to
// Result, which lets enumerations and flags leave as plain integers.
template <typename Result = int32_t, typename Operation>
Result withAxis(RFGraph graph, int32_t kind, Operation operation) {
    return withGraph<Result>(graph, [&](BGRGRAPH& chart) {
        BGRAXIS* axis = chart.GetAxis(BGRAxisKind(kind));
        return axis ? Result(operation(chart, *axis)) : rfRefuse(kUnknownGraph<Result>, u"The chart has no such axis.");
    });
}

// For setters that are methods of the axis. The axis itself has no access to its chart here, so
// the chart is marked beforehand, and it stays marked even if the setter then refuses the value.
template <typename Operation>
int32_t changeAxis(RFGraph graph, int32_t kind, Operation operation) {
    return withAxis(graph, kind, [&](BGRGRAPH& chart, BGRAXIS& axis) {
        chart.markChanged();
        return operation(axis);
    });
}

// The member is a template argument, so each getter is a single line. Result must be named for
// fractional fields: with the default int32_t a minimum of 0.5 would come back as 0.
template <auto Member, typename Result = int32_t>
Result get(RFGraph graph, int32_t kind) {
    return withAxis<Result>(graph, kind, [](BGRGRAPH&, const BGRAXIS& axis) { return axis.*Member; });
}

// The counterpart of get for fields that need no method of the axis. The value goes through store,
// which also receives the chart.
template <auto Member, typename Value>
int32_t set(RFGraph graph, int32_t kind, Value value) {
    return withAxis(graph, kind, [&](BGRGRAPH& chart, BGRAXIS& axis) { return store(chart, axis.*Member, value); });
}

// Limit is a method that may answer with no text at all, unlike the plain fields that get reads.
template <auto Limit>
char16_t* limitText(RFGraph graph, int32_t kind, char16_t* buffer, int16_t capacity) {
    return withAxis<char16_t*>(graph, kind, [&](BGRGRAPH&, const BGRAXIS& axis) -> char16_t* {
        // Even an empty text needs room for its closing zero, so a capacity below 1 can't be
        // served.
        if (!buffer || capacity < 1)
            return nullptr;
        const std::optional<std::u16string> text = (axis.*Limit)();
        // Without a limit the buffer is still emptied, so no old text remains in it, and null
        // tells the host that the limit is missing.
        rfCopyEndedToHost(text.value_or(u""), buffer, size_t(capacity));
        return text ? buffer : nullptr;
    });
}

template <auto Limit>
int32_t limitDateTime(RFGraph graph, int32_t kind, RFDateTimeValue* value) {
    return withAxis(graph, kind, [&](BGRGRAPH&, const BGRAXIS& axis) {
        const RFValue& limit = axis.*Limit;
        // A null limit is refused without touching the host's value. The cast copies the bits as
        // they are, so both date types must keep the same size and layout; different sizes would
        // no longer compile.
        return limit.isNull() ? zivRefuse(u"The axis has no such limit.")
                              : give(value, std::bit_cast<RFDateTimeValue>(limit.view().dateTime));
    });
}

// A null pointer becomes a default RFDateTime, which leaves the decision about a missing limit to
// the axis.
RFDateTime dateTimeOf(const RFDateTimeValue* value) {
    return value ? std::bit_cast<RFDateTime>(*value) : RFDateTime();
}

// NAN stands for a number that was not given. A 0 could not do this, since it is itself a possible
// limit.
double numberOf(const double* value) {
    return value ? *value : NAN;
}

} // namespace

int32_t ZIV_GetAxisValues(RFGraph graph, int32_t axis, RFGraphAxisSettings* record) {
    return withAxis(graph, axis, [&](BGRGRAPH&, BGRAXIS& found) { return give(record, zivSaveSettings(found)); });
}

// The axis is looked up before the record is checked, so with both missing the host hears about
// the axis. Applying the settings needs the chart as well as the axis.
int32_t ZIV_SetAxisValues(RFGraph graph, int32_t axis, const RFGraphAxisSettings* record) {
    return withAxis(graph, axis, [&](BGRGRAPH& chart, BGRAXIS& found) {
        if (record)
            zivApplySettings(chart, found, *record);
        return record ? kGraphDone : zivRefuse(kNoSettings);
    });
}

// The pointer leads into the axis's own title. It is good only until the title changes or the
// chart ends, so a host that needs it longer must copy it.
const char16_t* ZIV_GetAxisLabel(RFGraph graph, int32_t axis) {
    return withAxis<const char16_t*>(graph, axis, [&](BGRGRAPH&, BGRAXIS& found) { return found.title.c_str(); });
}

// Goes through the chart and not through withAxis, so here it is SetAxisLabel that has to deal
// with an axis number the chart doesn't have.
int32_t ZIV_SetAxisLabel(RFGraph graph, int32_t axis, const char16_t* title) {
    return withGraph(graph, [&](BGRGRAPH& chart) { return chart.SetAxisLabel(BGRAxisKind(axis), rfHostText(title)); });
}

int32_t ZIV_GetAxisAutoScale(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::autoScale>(graph, axis);
}

int32_t ZIV_SetAxisAutoScale(RFGraph graph, int32_t axis, int32_t on) {
    return set<&BGRAXIS::autoScale>(graph, axis, on);
}

double ZIV_GetAxisMinVal(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::minimum, double>(graph, axis);
}

// The limit comes by pointer so that the host can also pass none, which reaches the axis as NAN.
int32_t ZIV_SetAxisMinVal(RFGraph graph, int32_t axis, const double* minimum) {
    return changeAxis(graph, axis, [&](BGRAXIS& found) { return found.SetMinValue(numberOf(minimum)); });
}

char16_t* ZIV_GetAxisMinValString(RFGraph graph, int32_t axis, char16_t* buffer, int32_t capacity) {
    return limitText<&BGRAXIS::GetMinValueText>(graph, axis, buffer, int16_t(capacity));
}

int32_t ZIV_GetAxisMinValDateTime(RFGraph graph, int32_t axis, RFDateTimeValue* minimum) {
    return limitDateTime<&BGRAXIS::minimumDateTime>(graph, axis, minimum);
}

// Takes null as well, which arrives at the axis as a default date.
int32_t ZIV_SetAxisMinValDateTime(RFGraph graph, int32_t axis, const RFDateTimeValue* minimum) {
    return changeAxis(graph, axis, [&](BGRAXIS& found) { return found.SetMinDateTime(dateTimeOf(minimum)); });
}

double ZIV_GetAxisMaxVal(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::maximum, double>(graph, axis);
}

int32_t ZIV_SetAxisMaxVal(RFGraph graph, int32_t axis, const double* maximum) {
    return changeAxis(graph, axis, [&](BGRAXIS& found) { return found.SetMaxValue(numberOf(maximum)); });
}

char16_t* ZIV_GetAxisMaxValString(RFGraph graph, int32_t axis, char16_t* buffer, int32_t capacity) {
    return limitText<&BGRAXIS::GetMaxValueText>(graph, axis, buffer, int16_t(capacity));
}

int32_t ZIV_GetAxisMaxValDateTime(RFGraph graph, int32_t axis, RFDateTimeValue* maximum) {
    return limitDateTime<&BGRAXIS::maximumDateTime>(graph, axis, maximum);
}

int32_t ZIV_SetAxisMaxValDateTime(RFGraph graph, int32_t axis, const RFDateTimeValue* maximum) {
    return changeAxis(graph, axis, [&](BGRAXIS& found) { return found.SetMaxDateTime(dateTimeOf(maximum)); });
}

// Both limits reach the axis in one call. Moving from 0 to 10 over to 20 to 30 with the single
// setters would pass through a range from 20 to 10.
int32_t ZIV_SetAxisMinMaxVal(RFGraph graph, int32_t axis, const double* minimum, const double* maximum) {
    return changeAxis(graph, axis,
                      [&](BGRAXIS& found) { return found.SetMinMaxValue(numberOf(minimum), numberOf(maximum)); });
}

// The texts are handed on unread; turning them into limits is left to the axis.
int32_t ZIV_SetAxisMinMaxValString(RFGraph graph, int32_t axis, const char16_t* minimum, const char16_t* maximum) {
    return changeAxis(graph, axis,
                      [&](BGRAXIS& found) { return found.SetMinMaxText(rfHostText(minimum), rfHostText(maximum)); });
}

int32_t ZIV_SetAxisMinMaxValDateTime(RFGraph graph, int32_t axis, const RFDateTimeValue* minimum,
                                     const RFDateTimeValue* maximum) {
    return changeAxis(
        graph, axis, [&](BGRAXIS& found) { return found.SetMinMaxDateTime(dateTimeOf(minimum), dateTimeOf(maximum)); });
}

double ZIV_GetAxisRoundTo(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::roundTo, double>(graph, axis);
}

// An infinite amount or one that is no number is refused before the graph is looked up, so this
// answer comes even for an unknown graph.
int32_t ZIV_SetAxisRoundTo(RFGraph graph, int32_t axis, double amount) {
    return std::isfinite(amount) ? set<&BGRAXIS::roundTo>(graph, axis, amount)
                                 : rfRefuse(kGraphRefused, u"This is no number.");
}

// The unit is computed by a method of the axis, so get can't read it, and the result goes through
// a pointer while the return value tells success.
int32_t ZIV_GetAxisRoundToUnit(RFGraph graph, int32_t axis, int32_t* unit) {
    return withAxis(graph, axis, [&](BGRGRAPH&, BGRAXIS& found) { return give(unit, found.roundToUnit()); });
}

int32_t ZIV_SetAxisRoundToUnit(RFGraph graph, int32_t axis, int32_t unit) {
    return changeAxis(graph, axis, [&](BGRAXIS& found) { return found.SetRoundToUnit(BGRUnit(unit)); });
}

int32_t ZIV_GetAxisMajorDivs(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::majorDivisions>(graph, axis);
}

// The count is stored without a check of its range in this function.
int32_t ZIV_SetAxisMajorDivs(RFGraph graph, int32_t axis, int32_t count) {
    return set<&BGRAXIS::majorDivisions>(graph, axis, count);
}

int32_t ZIV_GetAxisMinorDivs(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::minorDivisions>(graph, axis);
}

int32_t ZIV_SetAxisMinorDivs(RFGraph graph, int32_t axis, int32_t count) {
    return set<&BGRAXIS::minorDivisions>(graph, axis, count);
}

// The count leaves through a 16-bit pointer, although the setter takes 32 bits. The return value
// is only the status.
int32_t ZIV_GetAxisLabelEveryN(RFGraph graph, int32_t axis, int16_t* count) {
    return withAxis(graph, axis, [&](BGRGRAPH&, BGRAXIS& found) { return give(count, found.labelEveryN); });
}

int32_t ZIV_SetAxisLabelEveryN(RFGraph graph, int32_t axis, int32_t count) {
    return set<&BGRAXIS::labelEveryN>(graph, axis, count);
}

// The field's own type is converted to int32_t on the way out, so the host sees just its number.
int32_t ZIV_GetAxisValueType(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::valueKind>(graph, axis);
}

int32_t ZIV_SetAxisValueType(RFGraph graph, int32_t axis, int32_t type) {
    return set<&BGRAXIS::valueKind>(graph, axis, type);
}

int32_t ZIV_GetAxisScaleType(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::scale>(graph, axis);
}

int32_t ZIV_SetAxisScaleType(RFGraph graph, int32_t axis, int32_t type) {
    return set<&BGRAXIS::scale>(graph, axis, type);
}

// From here on each pair reads and stores one field of the axis through get and set. A further
// setting of this kind needs only its member pointer in both functions.
int32_t ZIV_GetAxisFrame(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::frame>(graph, axis);
}

int32_t ZIV_SetAxisFrame(RFGraph graph, int32_t axis, int32_t style) {
    return set<&BGRAXIS::frame>(graph, axis, style);
}

int32_t ZIV_GetAxisPrimaryLine(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::primaryLine>(graph, axis);
}

int32_t ZIV_SetAxisPrimaryLine(RFGraph graph, int32_t axis, int32_t style) {
    return set<&BGRAXIS::primaryLine>(graph, axis, style);
}

int32_t ZIV_GetAxisSecondaryLine(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::secondaryLine>(graph, axis);
}

int32_t ZIV_SetAxisSecondaryLine(RFGraph graph, int32_t axis, int32_t style) {
    return set<&BGRAXIS::secondaryLine>(graph, axis, style);
}

int32_t ZIV_GetAxisMajorGridLine(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::majorGridLine>(graph, axis);
}

// The style is passed on as a bare number, as with the other lines of the axis.
int32_t ZIV_SetAxisMajorGridLine(RFGraph graph, int32_t axis, int32_t style) {
    return set<&BGRAXIS::majorGridLine>(graph, axis, style);
}

int32_t ZIV_GetAxisMinorGridLine(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::minorGridLine>(graph, axis);
}

int32_t ZIV_SetAxisMinorGridLine(RFGraph graph, int32_t axis, int32_t style) {
    return set<&BGRAXIS::minorGridLine>(graph, axis, style);
}

int32_t ZIV_GetAxisOriginLine(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::originLine>(graph, axis);
}

int32_t ZIV_SetAxisOriginLine(RFGraph graph, int32_t axis, int32_t style) {
    return set<&BGRAXIS::originLine>(graph, axis, style);
}

int32_t ZIV_GetAxisDropLines(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::dropLines>(graph, axis);
}

int32_t ZIV_SetAxisDropLines(RFGraph graph, int32_t axis, int32_t style) {
    return set<&BGRAXIS::dropLines>(graph, axis, style);
}

int32_t ZIV_GetAxisMajorTic(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::majorTick>(graph, axis);
}

int32_t ZIV_SetAxisMajorTic(RFGraph graph, int32_t axis, int32_t tick) {
    return set<&BGRAXIS::majorTick>(graph, axis, tick);
}

int32_t ZIV_GetAxisMinorTic(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::minorTick>(graph, axis);
}

int32_t ZIV_SetAxisMinorTic(RFGraph graph, int32_t axis, int32_t tick) {
    return set<&BGRAXIS::minorTick>(graph, axis, tick);
}

int32_t ZIV_GetAxisShadeBackEdge(RFGraph graph, int32_t axis) {
    return get<&BGRAXIS::shadeBackEdge>(graph, axis);
}

// The host's integer is handed on unchanged and takes the type of the field only when it is
// stored.
int32_t ZIV_SetAxisShadeBackEdge(RFGraph graph, int32_t axis, int32_t on) {
    return set<&BGRAXIS::shadeBackEdge>(graph, axis, on);
}
