// Helpers for tests that look at pixels.
#pragma once

#include "platform/draw/painter_device.h"

#include <string>

// The picture as text: "#" for black, "." for white, "o" for anything else, a line end behind every row.
inline std::string pixelsOf(const CVPicture& picture) {
    std::string rows;
    for (int y = 0; y < picture.size().height; ++y) {
        for (int x = 0; x < picture.size().width; ++x) {
            const CVColor color = picture.pixel({x, y});
            rows += color == kWhite ? '.' : color == kBlack ? '#' : 'o';
        }
        rows += '\n';
    }
    return rows;
}

// The smallest rectangle around everything that is not white.
inline CVRect inkOf(const CVPicture& picture) {
    CVRect ink;
    for (int y = 0; y < picture.size().height; ++y) {
        for (int x = 0; x < picture.size().width; ++x) {
            if (picture.pixel({x, y}) == kWhite)
                continue;
            const CVRect pixel = CVRect::at(x, y, 1, 1);
            ink = ink.isEmpty() ? pixel : ink.united(pixel);
        }
    }
    return ink;
}
