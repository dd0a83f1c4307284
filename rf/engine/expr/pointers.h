// Names of mouse pointers. A name that is not among them is a picture file.
#pragma once

#include <cstdint>
#include <string_view>

// The numbers are those that hosts get.
enum class RFPointer : int16_t {
    standard = 0, // nothing was named
    arrow = 1,
    cross = 2,
    beam = 3,
    sizeNorthEast = 4, // and south-west
    sizeNorth = 5,     // and south
    sizeNorthWest = 6, // and south-east
    sizeWest = 7,      // and east
    upArrow = 8,
    hourglass = 9,
    no = 10,
    appStarting = 11,
    help = 12,
    size = 13,
    hyperlink = 14,
    file = 99,
};

// In any case, with the "!" that ends the names of pointers.
RFPointer rfPointerNamed(std::u16string_view name);
