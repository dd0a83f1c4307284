/*
 * Measures texts with a font that is 500 pixels high and scales the results to the wanted size in
 * points, so that the rounding to whole pixels hardly counts. Whole lines, unbreakable parts and
 * wrapped lines all go through this one font; their widths carry the factor kRoomy, the pitch does
 * not.
 */
#include "rf/gen/pages/lettering.h"

#include "platform/draw/text/lines.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <climits>

namespace {

constexpr int kMeasured = 500; // pixels: large enough for exact widths

// The end of the next part where a line may be wrapped: at a blank, or behind a hyphen before a letter.
size_t endOfPart(std::u16string_view text) {
    const size_t blank = std::min(text.find_first_of(u" \r\n"), text.size());
    // The search begins at 1, so a hyphen in front ends no part: "-5" stays whole, while "e-mail"
    // is cut behind "e-".
    for (size_t hyphen = text.find(u'-', 1); hyphen < blank; hyphen = text.find(u'-', hyphen + 1))
        if (hyphen + 1 < blank && ShrIsAlphabetic(text[hyphen + 1]))
            return hyphen + 1;
    return blank;
}

} // namespace

RFLettering::RFLettering(std::u16string_view face, double points, bool isBold)
    : m_points(points), m_font({.face = std::u16string(face), .height = -kMeasured, .weight = isBold ? 700 : 400}) {}

double RFLettering::pitch() const {
    return m_font.textExtent(u"x").height * m_points / kMeasured;
}

double RFLettering::widthOf(std::u16string_view text) const {
    int widest = 0;
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find_first_of(u"\r\n", start), text.size());
        widest = std::max(widest, m_font.textExtent(text.substr(start, end - start)).width);
        start = end + 1;
    }
    return widest * kRoomy * m_points / kMeasured;
}

double RFLettering::widestWordOf(std::u16string_view text) const {
    double widest = 0;
    while (!text.empty()) {
        // With a blank in front the part has length 0; taking at least one character keeps the
        // loop going.
        const size_t end = std::max<size_t>(endOfPart(text), 1);
        widest = std::max(widest, widthOf(text.substr(0, end)));
        text.remove_prefix(end);
    }
    return widest;
}

RFLettering::Lines RFLettering::broken(std::u16string_view text, double width) const {
    const CVLineBreaker breaker(m_font, CVTextFlags{CVTextBit::wordBreak}, nullptr);
    const double scale = kRoomy * m_points / kMeasured;
    Lines lines;
    // The breaker counts in pixels of the big font. At 10 points the scale is 1.03 * 10 / 500 =
    // 0.0206, so 103 points become 5000 pixels.
    for (const CVTextLine& line : breaker.breakLines(text, std::min<double>(width / scale, INT_MAX))) {
        ++lines.count;
        lines.widest = std::max(lines.widest, breaker.width(line.text) * scale);
    }
    return lines;
}
