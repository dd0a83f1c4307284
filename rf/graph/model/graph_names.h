// The names by which people know the codes of graph_codes.h.
#pragma once

#include "rf/graph/model/graph_codes.h"

#include <string>
#include <string_view>

// The name of each code is the message with the number `names` plus the code.
struct BGREnumeration {
    int names, first, last;

    int check(int code) const { return code >= first && code <= last ? code : kUnknownCode; }
    std::u16string nameOf(int code) const;      // empty for a code that is not one of these
    int codeOf(std::u16string_view name) const; // the first with just this name, or kUnknownCode
};

inline constexpr BGREnumeration kTickNames = {1800, 0, 3}, kScaleNames = {1900, 0, 2}, kLegendPlaceNames = {2100, 0, 4},
                                kSortNames = {2600, 0, 2}, kDataTypeNames = {2700, 1, 5}, kUnitNames = {2800, 0, 9},
                                kFontStyleNames = {2900, 0, 3}, kTextNames = {4500, 1, 9},
                                kAlignmentNames = {5200, 0, 2}, kRotationNames = {5300, 0, 4},
                                kLineStyleNames = {5700, 0, 5};
