// What a page says once about all of its elements, where the report leaves that open. Colours and lines are those of a
// window.
#pragma once

#include "platform/draw/geometry.h"

#include <span>
#include <string>
#include <string_view>

class RFMarkup;

// Browsers show what cannot be changed in grey, as if it were closed. On a page to read, boxes look as on paper.
void rfWriteBoxesToRead(RFMarkup&, std::u16string_view boxes);

// Fields, buttons and boxes of the element `owner`: what a definition sets holds over this. `air` is the room around
// the text of a field, in pixels.
void rfWriteLookOfControls(RFMarkup&, std::u16string_view owner, CVSize air);

// On a telephone that is narrower than the page, or on which people type, all of a band stands one below the other, and
// each value of a table beside its heading. Headings by which people sort stay.
inline constexpr int kWidestPhone = 600;
struct RFPhonePage {
    std::u16string_view owner;                     // of the bands
    int width = 0;                                 // of the page, in pixels
    std::span<const std::u16string> headings = {}; // of a table, by column
    bool hasFields = false;                        // for typing
    bool isDrawing = false;                        // a chart alone
    bool hasPairs = false;                         // each label is followed by its value
    bool isFromRight = false;
    bool isOfLabels = false; // several of them share a band
};
void rfWriteLookOnPhones(RFMarkup&, const RFPhonePage&);
