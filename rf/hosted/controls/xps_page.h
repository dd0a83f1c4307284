// What rowframe-xps writes: this, and behind it the page's pixels, 0xAARRGGBB each, line after line from the top.
#pragma once

#include <cstdint>

struct RFXpsPage {
    int32_t pageCount = 0;
    int32_t pictureWidth = 0, pictureHeight = 0; // in pixels
    double width = 0, height = 0;                // of the page
};
