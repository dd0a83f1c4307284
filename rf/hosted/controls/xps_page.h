// The output of the program rowframe-xps: this record and then the pixels of the page, 0xAARRGGBB each, line by line
// from the top.
#pragma once

#include <cstdint>

struct RFXpsPage {
    int32_t pageCount = 0;
    int32_t pictureWidth = 0, pictureHeight = 0; // in pixels
    double width = 0, height = 0;                // of the page
};
