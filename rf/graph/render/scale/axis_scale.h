// What an axis of numbers, dates or times makes of its data: a range, the values that get a label, and the pixel of a
// value.
#pragma once

#include "rf/graph/model/axis.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

class BGRGRAPH;

// The pixels of the minimum and of the maximum, in either order.
struct BGRAxisEnds {
    int start = 0, end = 0;

    int at(double share) const { return start + int(share * (end - start) + (end < start ? -0.5 : 0.5)); }
};

struct BGRTickValue {
    RFValue value;
    double share = 0; // of the axis
    int steps = 0;    // from the value that the labels start at; below 0 under it
};

// As it stands, that of an axis without a range: it has no labels, and everything lies at its start.
class BGRAxisScale {
public:
    virtual ~BGRAxisScale() = default;

    std::vector<BGRTickValue> ticks; // from the lowest on
    int divisions = 0;

    // How far along the axis a value lies: from 0 to 1, and below or beyond that outside of its range. Nothing for one
    // that has no place at all, such as 0 on a logarithmic axis.
    virtual std::optional<double> placeOf(const RFValueView&) const { return 0; }
    virtual std::optional<double> originShare() const { return std::nullopt; } // of 0, or of 1 on a logarithmic axis
    virtual bool isBelowOrigin() const { return false; }                       // the whole range
    virtual bool isLogarithmic() const { return false; }

    // For hosts, and for what ends at the frame: values beyond an end lie on it.
    int DataValueToPixel(BGRAxisEnds ends, const RFValueView& value) const {
        return ends.at(std::clamp(placeOf(value).value_or(originShare().value_or(0)), 0., 1.));
    }
    int NumberToPixel(BGRAxisEnds ends, double number) const {
        return DataValueToPixel(ends, RFValueView::ofNumber(number));
    }
    // What bars grow from: the origin, or the end that is nearest to it.
    int baseLine(BGRAxisEnds ends) const { return ends.at(originShare().value_or(isBelowOrigin() ? 1 : 0)); }
};

constexpr bool zivIsSeen(double place) {
    return place >= 0 && place <= 1;
}

// What the ends of an axis leave of a straight line between two places, in shares of the line. Nothing when all of it
// lies outside.
struct BGRSeenPart {
    double from = 0, to = 1;
};
std::optional<BGRSeenPart> zivSeenPart(double start, double end);

struct BGRNumberAxis {
    bool hasOrigin = true; // else it may be left out when the data are far from it
    int mostSteps = 5;
    bool areWhole = false; // things that are counted have no halves
};

// The data may be null. An automatic range is written into the axis.
std::unique_ptr<BGRAxisScale> zivScaleNumbers(BGRAXIS&, const RFValue* lowest, const RFValue* highest,
                                              const BGRNumberAxis& = {});
std::unique_ptr<BGRAxisScale> zivScaleDateTimes(BGRAXIS&, const RFValue* lowest, const RFValue* highest);

// The value axis has a scale, and the category axis of a scatter graph.
bool zivHasScale(const BGRGRAPH&, BGRAxisKind);
std::unique_ptr<BGRAxisScale> zivScaleAxis(BGRGRAPH&, BGRAxisKind);
// Whether there are data outside the range that somebody gave the axis.
bool zivCutsData(const BGRGRAPH&, BGRAxisKind, const BGRAxisScale&);
