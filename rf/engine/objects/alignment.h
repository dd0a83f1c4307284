// Where a text stands between the sides of its object. The numbers are used in definitions.
#pragma once

#include "platform/draw/text/text.h"

struct RFAlignment {
    static constexpr int left = 0, right = 1, center = 2, justified = 3;
};

constexpr CVTextFlags rfAlignmentFlags(int alignment) {
    switch (alignment) {
    case RFAlignment::right:
        return CVTextBit::right;
    case RFAlignment::center:
        return CVTextBit::center;
    case RFAlignment::justified:
        return CVTextBit::justify;
    default:
        return {};
    }
}
