// How lengths, colours and looks are spelled in XSL-FO. Lengths are thousandths of an inch.
#pragma once

#include "rf/output/bands/web_style.h"

#include <string_view>

// What an object's elements say of it, but for its top.
struct RFXSLFOStyle {
    int32_t left = 0, width = 0, height = 0;
    int border = kUnset;
    uint32_t textColor = 0, background = 0; // a background of 0 is none
    bool isTransparent = false;
    RFWebAlignment alignment = RFWebAlignment::left;
    const RFWebFont* font = nullptr;
    int points = 0;
    bool needsUnicode = false;
    bool keepsLines = false; // a field of one line shows a line end as a blank
    bool isStretched = true; // of a picture: it fills its place, whatever its shape

    bool operator==(const RFXSLFOStyle&) const = default;
};

// Code page 1252, and with it the standard fonts of a formatter, lacks a letter of the text.
bool rfTextNeedsUnicode(std::u16string_view text);

std::u16string rfXslfoFormatLength(int64_t length);
std::u16string rfXslfoLengthAttribute(std::u16string_view name, int64_t length);
std::u16string rfXslfoColor(uint32_t color);

// The start tag of a container, before and behind the value of its top. A transparent one without a border gets one in
// the colour that shows through.
struct RFXSLFOBoxTag {
    std::u16string beforeTop, behindTop;
};
RFXSLFOBoxTag rfXslfoBoxTag(const RFXSLFOStyle&, uint32_t reportColor);
RFXSLFOBoxTag rfXslfoButtonTag(RFXSLFOStyle);
std::u16string rfXslfoTextAttributes(const RFXSLFOStyle&);

// Up to the start tag of the first page sequence.
std::u16string rfXslfoDocumentHead(int64_t contentWidth, bool hasHeader, int32_t footerExtent, uint32_t reportColor);

// Drawings, each a whole block
struct RFXSLFOMark {
    bool isChecked, isThreeD, isScaled;
    bool followsFont() const { return isScaled && !isThreeD; }
};
std::u16string rfXslfoCheckBox(RFXSLFOMark, int points);
std::u16string rfXslfoRadioButton(RFXSLFOMark, int points);
std::u16string rfXslfoLine(int32_t width, int32_t height, bool rises);
