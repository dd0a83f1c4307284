// How one element of a written report looks and where it stands. The item preparer fills it, tag writers read it.
#pragma once

#include "rf/output/bands/narrow_lines.h"

#include <compare>
#include <cstdint>
#include <string>

inline constexpr int32_t kUnset = -1;               // of lengths, borders and tab indexes
inline constexpr uint32_t kNoWebColor = 0xFFFFFFFF; // other colours are stored ones, see rfResolveColor

// Equal fonts are one object, which lives as long as the preparer that made it.
struct RFWebFont {
    std::u16string face; // without what could end a style sheet's declaration
    int points = 0;      // at the report's zoom
    int family = 0, pitch = 0;
    int weight = 0;
    bool isItalic = false, isUnderlined = false, isStruckOut = false;
    bool isPlaceholder = false; // of an element that holds no line of text

    // 10pt "Arial", sans-serif
    std::u16string shorthand() const;
    std::u16string_view decoration() const; // underline, line-through
    int lineHeight() const;                 // in pixels, as painted
    auto operator<=>(const RFWebFont&) const = default;
};

enum class RFWebAlignment : uint8_t { left = 0, right = 1, center = 2, justify = 3 };
std::u16string_view rfCssAlignment(RFWebAlignment);
enum class RFWebOverflow : uint8_t { unset, scroll, hidden, automatic, scrollAcross, scrollDown };

// What elements share that look alike: one class of a style sheet.
struct RFWebLook {
    const RFWebFont* font = nullptr;
    uint32_t textColor = 0;
    uint32_t backgroundColor = kNoWebColor; // of a transparent element: what shows through
    uint32_t borderColor = kNoWebColor;
    int16_t border = kUnset;      // a code of RFBorderStyle
    int16_t borderWidth = kUnset; // in pixels
    RFWebAlignment alignment = RFWebAlignment::left;
    RFWebOverflow overflow = RFWebOverflow::unset;
    int16_t turn = 0;         // of the text, in tenths of a degree against the clock, below 3600
    bool isLowAsLine = false; // the element is too low for slanted text, which reaches out of it
    bool keepsShape = false;  // of a picture that fills its element only as far as it can
    int8_t transparency = 0;  // of a picture, in percent; that of letters is in their colour
    bool isTransparent = false;
    bool hasThinBorder = false; // the border is thin when it has no width
    bool breaksAnywhere = false;
    // Sets the height of a line. Browsers make lines higher where letters come from another font, and the end of a long
    // text would be cut off.
    bool hasLineHeight = false;
    bool isHidden = false;
    bool hasPointer = false;
    bool hasNoMargin = false;     // of elements to which browsers give one
    bool isColorOnly = false;     // the text colour counts without a font
    bool isRightToLeft = false;   // it stands at the right, whatever direction its text has
    bool hasOwnDirection = false; // browsers go by the first letter of the text, also of one that is typed

    bool operator==(const RFWebLook&) const = default;
};

// How a picture fills its element and shows through; empty for one that covers all of it.
std::u16string rfCssPicture(const RFWebLook&);
// How a text is turned in its element: as on paper. Empty for a level one.
std::u16string rfCssTurn(const RFWebLook&);
// As style sheets name the border's code; empty for one that is not set.
std::u16string_view rfCssBorder(int16_t border);

// Browsers draw bevels as they did in the last century. Today's window has a pale frame in their place, with as much
// room between it and the text as the bevel took.
struct RFPlainFrame {
    RFWebLook look;
    int padding = 0; // in pixels
};
RFPlainFrame rfWithPlainFrame(RFWebLook);

struct RFWebStyle : RFWebLook {
    // In the preparer's output unit; an object left of or above its band stands at its edge.
    int32_t x = kUnset, y = kUnset, width = kUnset, height = kUnset;
    int32_t fontHeight = 1, averageCharWidth = 1; // never 0
    int32_t lineHeight = kUnset;                  // as high as the element: its one line stands in the middle

    int16_t tabIndex = kUnset; // kNotInTabOrder for a column that is no tab stop
    int16_t lineCount = 1;     // that a column has room for
    bool isMultiLine = false;
    bool isReadOnly = false;
    bool isEnabled = true;

    bool isPlaced = true; // false: it stands where the flow of the page puts it
    bool isAbsolute = true;
    bool isWidthInPercent = false; // of bands alone
    bool collapsesBorders = false;
    bool isAtTop = false;        // of its cell
    bool hasNarrowLines = false; // of bands alone
    RFNarrowPlace narrow;
};
