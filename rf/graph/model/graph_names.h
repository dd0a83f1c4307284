// The names by which people know the codes of graph_codes.h.
#pragma once

#include "rf/engine/report/messages.h"
#include "rf/graph/model/graph_codes.h"

#include <string>
#include <string_view>

// Codes that follow each other, and the message with the name of the first.
struct BGREnumeration {
    RFMessage names;
    int first, last;

    int check(int code) const { return code >= first && code <= last ? code : kUnknownCode; }
    std::u16string nameOf(int code) const;      // empty for a code that is not one of these
    int codeOf(std::u16string_view name) const; // the first with just this name, or kUnknownCode
};

inline constexpr BGREnumeration kTickNames = {RFMessage::tickNames, 0, 3}, kScaleNames = {RFMessage::scaleNames, 0, 2},
                                kLegendPlaceNames = {RFMessage::legendPlaceNames, 0, 4},
                                kSortNames = {RFMessage::chartSortNames, 0, 2},
                                kDataTypeNames = {RFMessage::chartDataTypeNames, 1, 5},
                                kUnitNames = {RFMessage::unitNames, 0, 9},
                                kFontStyleNames = {RFMessage::fontStyleNames, 0, 3},
                                kTextNames = {RFMessage::chartTextNames, 1, 9},
                                kAlignmentNames = {RFMessage::alignmentNames, 0, 2},
                                kRotationNames = {RFMessage::rotationNames, 0, 4},
                                kLineStyleNames = {RFMessage::lineStyleNames, 0, 5};
