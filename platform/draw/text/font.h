// Fonts. A font is made once from its description and handed around by value; equal descriptions share everything that
// is expensive, so making the same font again is cheap. Sizes are in pixels of whatever the text is drawn on: measuring
// needs no device.
#pragma once

#include "platform/draw/geometry.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

enum class CVFontFamily : std::int8_t { any = 0, roman = 1, swiss = 2, modern = 3, script = 4, decorative = 5 };
enum class CVFontPitch : std::int8_t { any = 0, fixed = 1, variable = 2 };

struct CVFontSpec {
    std::u16string face; // empty or not installed: a face of the same family and pitch
    int height = 0;      // above 0: height of a line; below 0: height of the characters alone; 0: the usual text
    int width = 0;       // average character width; 0: as the face has it
    int weight = 400;    // 400 normal, 700 bold; 0: normal
    bool isItalic = false;
    bool isUnderlined = false;
    bool isStruckOut = false;
    int escapement = 0; // tenths of a degree, counter-clockwise; only ShrDrawEscapedText turns text
    int charset = 1;
    CVFontFamily family = CVFontFamily::any;
    CVFontPitch pitch = CVFontPitch::any;
    int characterExtra = 0; // added after every character
    double exactSize = 0;   // height of the characters on paper, which knows no pixels; 0: as `height` says

    bool operator==(const CVFontSpec&) const = default;
};

// What GetTextMetricsW tells about a font. A line takes height + externalLeading.
struct CVTextMetrics {
    int height = 0; // ascent + descent
    int ascent = 0;
    int descent = 0;
    int internalLeading = 0;
    int externalLeading = 0;
    int averageCharWidth = 0;
    int maxCharWidth = 0;
};

class CVFont {
public:
    CVFont(); // the usual text
    explicit CVFont(const CVFontSpec& spec);

    const CVFontSpec& spec() const;
    const CVTextMetrics& metrics() const;
    // Size of the text on one line. Tabs and line ends count as characters.
    CVSize textExtent(std::u16string_view text) const;
    // The first character of the text that is drawn as a box, since no installed font can show it.
    std::optional<char32_t> missingCharacter(std::u16string_view text) const;
    bool operator==(const CVFont& other) const = default;

    struct Face; // what equal fonts share, for the platform itself
    const Face& face() const { return *m_face; }

private:
    const Face* m_face; // kept for good: there are never many
};

// "U+0928"
std::u16string cvCharacterName(char32_t character);

// The height that a description wants for a size in points on a device: always below 0.
int cvFontHeightFromPoints(int points, int pixelsPerInch);
