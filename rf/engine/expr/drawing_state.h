// What expressions can ask about the drawing that is going on. Painting fills it in; 0 otherwise.
#pragma once

#include <cstdint>

struct RFDrawingState {
    // The object whose PAINT expression is being evaluated, in pixels
    int32_t paintDevice = 0;
    int32_t paintX = 0, paintY = 0;
    int32_t paintWidth = 0, paintHeight = 0;

    // The three-dimensional view of pages
    uint32_t viewPage = 0, viewCurrentPage = 0, viewPageAtPointer = 0;
};
