// Text in a rectangle: placed, wrapped, cut and measured.
#pragma once

#include "platform/draw/color.h"
#include "platform/draw/text/font.h"
#include "platform/flags.h"

#include <optional>
#include <string_view>

class CVDevice;

// Without any: one line per line of the text, from the top left, cut at the rectangle.
enum class CVTextBit : std::uint32_t {
    center = 1 << 0,
    right = 1 << 1,
    justify = 1 << 2,        // with wordBreak: all lines but the last of a paragraph fill the width
    verticalCenter = 1 << 3, // for the whole text, also when it has several lines
    bottom = 1 << 4,
    wordBreak = 1 << 5,  // a word that is wider than the rectangle is broken, so that nothing is lost
    singleLine = 1 << 6, // line ends are drawn as blanks
    noClip = 1 << 7,
    expandTabs = 1 << 8, // without wordBreak: a tab goes on to the next eighth character; otherwise it is a blank
    noPrefix = 1 << 9,   // "&" is a letter like any other; otherwise it underlines the next one, unless that is a blank
    endEllipsis = 1 << 10, // what does not fit ends in "..."
    rightToLeft = 1 << 11, // the reading order; text is not moved to the right by it
    externalLeading = 1 << 12,
    kept = 1 << 13, // the text stays as it is where it is, until cvKeptTextGoes is called
};
using CVTextFlags = RFFlags<CVTextBit>;

// Where lines end when that shall be as on another device: the font there, and how many of its pixels one of these is.
struct CVLineBreaks {
    CVFont font;
    double scale = 1;
};

// From this length on the lines of a text are remembered. Of one that is not kept this takes a copy.
constexpr std::size_t kCVLongText = 4096;
// To be called before a long text goes that was drawn or measured as kept.
void cvKeptTextGoes();

// Gives the height of the text as wrapped to the rectangle's width, however much of it could be seen, and the width of
// the widest line that was.
CVSize ShrDrawText(CVDevice& device, std::u16string_view text, const CVRect& rect, const CVFont& font,
                   CVTextFlags flags, CVColor color, int transparency = 0, const CVLineBreaks* breaks = nullptr);

// Draws a text quickly if it is one line of plain letters that fits into the rectangle, as most texts in tables are.
// Otherwise it draws nothing and returns false. "&" is a letter here.
bool cvDrawPlainLine(CVDevice& device, std::u16string_view text, const CVRect& rect, const CVFont& font,
                     CVTextFlags flags, CVColor color, int transparency);

// The same height without drawing, and the width of the widest line. Without wordBreak the width does not matter.
CVSize cvMeasureText(std::u16string_view text, int width, const CVFont& font, CVTextFlags flags,
                     const CVLineBreaks* breaks = nullptr);

// The height alone, in half the time.
int cvTextHeight(std::u16string_view text, int width, const CVFont& font, CVTextFlags flags,
                 const CVLineBreaks* breaks = nullptr);

// The first character that is drawn as a box, since no installed font can show it.
std::optional<char32_t> cvMissingCharacter(std::u16string_view text, int width, const CVFont& font, CVTextFlags flags,
                                           const CVLineBreaks* breaks = nullptr);

// The text is laid out in the rectangle, then both are turned by the font's escapement about a point.
CVSize ShrDrawEscapedText(CVDevice& device, std::u16string_view text, const CVRect& rect, const CVFont& font,
                          CVTextFlags flags, CVColor color, CVPoint about, int transparency = 0);
