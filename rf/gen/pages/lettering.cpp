#include "rf/gen/pages/lettering.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int kMeasured = 500; // pixels: large enough for exact widths

// Calls back with each word and whether it begins a line of its own.
template <typename Take>
void forEachWord(std::u16string_view text, Take take) {
    bool beginsLine = false;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(u" \r\n"), text.size());
        if (end > 0)
            take(text.substr(0, end), std::exchange(beginsLine, false));
        beginsLine |= end < text.size() && text[end] == u'\n';
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

} // namespace

RFLettering::RFLettering(std::u16string_view face, double points, bool isBold)
    : m_points(points), m_font({.face = std::u16string(face), .height = -kMeasured, .weight = isBold ? 700 : 400}) {}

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
    forEachWord(text, [&](std::u16string_view word, bool) { widest = std::max(widest, widthOf(word)); });
    return widest;
}

RFLettering::Lines RFLettering::broken(std::u16string_view text, double width) const {
    Lines lines;
    double used = 0;
    const double blank = widthOf(u" ");
    forEachWord(text, [&](std::u16string_view word, bool beginsLine) {
        const double room = widthOf(word);
        const bool breaks = beginsLine || (used > 0 && used + blank + room > width);
        lines.count += breaks;
        used = breaks || used == 0 ? room : used + blank + room;
        lines.widest = std::max(lines.widest, used);
    });
    return lines;
}
