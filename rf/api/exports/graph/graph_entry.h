// Helpers of all exported chart functions: they find the chart, keep it alive during the call, and let no exception
// out.
#pragma once

#include "include/rowframe/graph.h"
#include "rf/api/entry.h"
#include "rf/graph/model/graph.h"
#include "rf/graph/model/graph_handles.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <utility>

// Turns the handle that a host passes into a chart, series or point and runs an operation on it.
// withPoint goes through withSeries, and withSeries through withGraph, so a single place looks up
// the chart and catches exceptions. Operations answer through give, which fills the host's place,
// or through store and change, which mark the chart as changed.
inline BGRHandle handleOf(RFGraph graph) {
    return std::bit_cast<BGRHandle>(graph);
}

inline RFGraph hostHandleOf(BGRHandle handle) {
    return std::bit_cast<RFGraph>(handle);
}

// Falls back on the control of the report when the chart has no window of its own; without a
// report the answer stays 0.
inline RFWindow windowOf(const BGRGRAPH& chart) {
    return chart.home.window == 0 && chart.home.instance ? rfControlOf(*chart.home.instance) : chart.home.window;
}

RFWindow windowOf(BGRAnchor&); // made when a host first asks for it

// The answer when the chart is missing or an exception ends the call: the zero value of the type,
// but kGraphRefused for int32_t.
template <typename Result>
inline constexpr Result kUnknownGraph = {};
template <>
inline constexpr int32_t kUnknownGraph<int32_t> = kGraphRefused;

inline constexpr std::u16string_view kNoGraph = u"There is no such chart, or no longer.",
                                     kNoName = u"There is no name.", kNoSettings = u"There are no settings.";

template <typename Result = int32_t, typename Operation>
Result withGraph(RFGraph graph, Operation operation) noexcept {
    try {
        const RFExportedCall call;
        const std::shared_ptr<BGRGRAPH> chart = zivFindGraph(handleOf(graph));
        if (!chart)
            return rfRefuse(kUnknownGraph<Result>, kNoGraph);
        const auto result = static_cast<Result>(operation(*chart));
        if constexpr (std::is_same_v<Result, int32_t>)
            if (result < 0 && !call.reason({}).empty()) // a negative result alone is no failure: it may be an angle
                call.fail({});
        return result;
    } catch (...) {
        rfNoteException();
        return kUnknownGraph<Result>;
    }
}

template <typename Operation>
int32_t withSeries(RFGraph graph, int32_t number, Operation operation, int32_t noSeries = kGraphRefused) {
    return withGraph(graph, [&](BGRGRAPH& chart) -> int32_t {
        BGRSERIES* series = chart.GetSeries(number);
        return series ? operation(chart, *series) : rfRefuse(noSeries, u"The chart has no such series.");
    });
}

template <typename Operation>
int32_t withPoint(RFGraph graph, int32_t number, int32_t position, Operation operation,
                  int32_t noSeries = kGraphRefused) {
    auto inSeries = [&](BGRGRAPH& chart, BGRSERIES& series) -> int32_t {
        BGRITEM* point = series.GetItem(position);
        return point ? operation(chart, series, *point) : rfRefuse(kGraphRefused, u"The series has no such point.");
    };
    return withSeries(graph, number, inSeries, noSeries);
}

// Some getters tell a missing series from a missing place for their answer.
inline int32_t unknownSeries(const void* answer) {
    return answer ? -2 : kGraphRefused;
}

// Succeeds only if there is a place to write to; a null place is refused.
template <typename Answer, typename Value>
int32_t give(Answer* answer, const Value& value) {
    if (answer)
        *answer = static_cast<Answer>(value);
    return answer ? kGraphDone : zivRefuse(kNoPlace);
}

template <typename Setting, typename Value>
int32_t store(BGRGRAPH& chart, Setting& setting, const Value& value) {
    setting = static_cast<Setting>(value);
    chart.markChanged();
    return kGraphDone;
}

// The same for the setters that tell when there was nothing to change.
template <typename Setting>
int32_t change(BGRGRAPH& chart, Setting& setting, Setting value) {
    // An equal value returns early, so the chart is not marked as changed.
    return setting == value ? kGraphUnchanged : store(chart, setting, value);
}

// Packs the width above the low byte: style 2 with width 3 gives 2 | 768 = 770. The three special
// codes pass through whole, so that later comparisons with them still hold.
inline int32_t lineTypeOf(int32_t style, int32_t width) {
    const bool hasNoWidth = style == ZIV_NO_LINE || style == kAsSeries || style == kUnknownCode;
    return hasNoWidth ? style : style | int16_t(width) * 256;
}

// Takes 770 apart into width 3 and style 2. Only the style decides the result, so a caller may
// pass null for the width.
inline int32_t giveLineType(int32_t type, int32_t* style, int16_t* width) {
    give(width, type >> 8);
    return give(style, type & 0xFF);
}
