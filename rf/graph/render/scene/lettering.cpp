/*
 * Measures, wraps, shortens, turns and draws blocks of text in one look. The font is kept upright,
 * so widths are measured along the lines, and the angle comes in afterwards: through turned() for
 * points and extents, or by turning the device in draw(). Measuring, cutting and drawing split
 * text with the same forEachLine, so they agree on what a line is. Text must have its tilde
 * escapes expanded beforehand if they are to count, as the lettering itself does not look for
 * them.
 */
#include "rf/graph/render/scene/lettering.h"

#include "platform/draw/device.h"
#include "rf/engine/render/direction.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>

namespace {

// Escapements are in tenths of a degree.
constexpr int kFullTurn = 3600;

// Takes digits from the front of the text, and gives the low byte of their number.
char16_t takeCode(std::u16string_view& text, size_t base, int mostDigits) {
    // Only capital letters count as hexadecimal digits.
    const std::u16string_view digits = std::u16string_view(u"0123456789ABCDEF").substr(0, base);
    size_t code = 0;
    for (; mostDigits > 0 && !text.empty() && digits.find(text[0]) != digits.npos; mostDigits--) {
        code = code * base + digits.find(text[0]);
        text.remove_prefix(1);
    }
    // Three decimal digits may exceed a byte: 300 becomes 44.
    return char16_t(code & 0xFF);
}

// The text must not be empty. A decimal digit is already part of its code and stays for takeCode,
// while a letter is only a sign and is removed first. The letters and their codes are paired by
// position, so the two strings must keep equal lengths. Any other character stands for itself, so
// two tildes give one.
char16_t takeEscape(std::u16string_view& text) {
    constexpr std::u16string_view kLetters = u"bBnNrRtTvVfF", kCodes = u"\b\b\n\n\r\r\t\t\v\v\v\v";
    const char16_t first = text[0];
    if (first >= u'0' && first <= u'9')
        return takeCode(text, 10, 3);
    text.remove_prefix(1);
    if (first == u'h' || first == u'H')
        return takeCode(text, 16, 2);
    if (first == u'o' || first == u'O')
        return takeCode(text, 8, 3);
    return kLetters.find(first) == kLetters.npos ? first : kCodes[kLetters.find(first)];
}

// Visits at least one line, even of an empty text, and an empty last one after a final line feed.
// Callers that add a character per line rely on this when they take the last one off again. What
// follows a carriage return within a line is dropped.
template <typename Visit>
void forEachLine(std::u16string_view text, Visit visit) {
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find(u'\n', start), text.size());
        const std::u16string_view line = text.substr(start, end - start);
        visit(line.substr(0, line.find(u'\r')));
        start = end + 1;
    }
}

CVFont uprightFont(CVFontSpec spec) {
    spec.escapement = 0;
    return CVFont(spec);
}

// The offset from the anchor to the left edge of the line.
int leftOfLine(int width, BGRAlignment alignment) {
    return alignment == BGRAlignment::centre ? -width / 2 : alignment == BGRAlignment::right ? -width : 0;
}

// Hebrew, Arabic and their neighbours.
bool isRightToLeft(char16_t letter) {
    return (letter >= 0x0590 && letter <= 0x08FF) || (letter >= 0xFB1D && letter <= 0xFDFF) ||
           (letter >= 0xFE70 && letter <= 0xFEFC);
}

// Of the line through a point of a box, from edge to edge.
int zivChordLength(double cos, double sin, CVPoint at, const CVRect& box) {
    // How far one can go along the line before it meets an edge: with a slope of 0.5, an edge 100
    // pixels away is reached after 200. A line nearly parallel to the edge would divide by almost
    // 0, so the distance itself is taken.
    auto reach = [](int distance, double slope) {
        return std::abs(std::abs(slope) > 0.00001 ? int(distance / slope) : distance);
    };
    return std::min(reach(at.x - box.left, cos), reach(box.bottom - at.y, sin)) +
           std::min(reach(box.right - at.x, cos), reach(at.y - box.top, sin));
}

} // namespace

std::u16string zivExpandTildeEscapes(std::u16string_view text) {
    std::u16string expanded;
    for (size_t tilde; (tilde = text.find(u'~')) != text.npos;) {
        expanded += text.substr(0, tilde);
        text.remove_prefix(tilde + 1);
        // A tilde at the end, or a code of 0, ends the text there. Otherwise the code takes the
        // place of its escape: "a~65b" becomes "aAb".
        const char16_t character = text.empty() ? 0 : takeEscape(text);
        if (character == 0)
            return expanded;
        expanded += character;
    }
    return expanded += text;
}

std::u16string zivOnOneLine(std::u16string_view text) {
    std::u16string joined;
    forEachLine(text, [&](std::u16string_view line) { (joined += line) += u' '; });
    joined.pop_back();
    return joined;
}

// The two remainders bring any angle into 0 to 3599, so -900 becomes 2700 and comparisons with 0
// hold for full turns as well.
BGRLettering::BGRLettering(const QMCPPDISPLAYDEF& look)
    : m_font(uprightFont(look.font)), m_escapement((look.font.escapement % kFullTurn + kFullTurn) % kFullTurn),
      m_cos(std::cos(m_escapement * 3.141592 / 1800)), m_sin(std::sin(m_escapement * 3.141592 / 1800)),
      m_alignment(look.alignment), m_colors(look.colors) {}

CVSize BGRLettering::MeasureTextBlock(std::u16string_view text) const {
    CVSize size;
    if (!text.empty())
        forEachLine(text, [&](std::u16string_view line) {
            size = {std::max(size.width, m_font.textExtent(line).width), size.height + lineHeight()};
        });
    return size;
}

CVSize BGRLettering::RotatedTextExtent(std::u16string_view text) const {
    const auto [width, height] = MeasureTextBlock(text);
    if (!isSlanted())
        return isUpright() ? CVSize{height, width} : CVSize{width, height};
    // The sides of the upright box around the turned one. At 30 degrees, a block of 100 by 20
    // needs 87 + 10 = 97 across and 50 + 17 = 67 down.
    auto part = [](double slope, int length) { return int(std::abs(slope * length) + 0.5); };
    return {part(m_cos, width) + part(m_sin, height), part(m_sin, width) + part(m_cos, height)};
}

// Along runs with the letters, across runs down from line to line. Since y grows downwards, the
// sine is subtracted: at 90 degrees, 10 along is 10 up the screen.
CVPoint BGRLettering::turned(double along, double across) const {
    return {int(std::lround(along * m_cos + across * m_sin)), int(std::lround(across * m_cos - along * m_sin))};
}

// Measured across the lines only, so two points on the same line of text are 0 apart.
int BGRLettering::distance(CVPoint from, CVPoint to) const {
    return int(std::abs((to.x - from.x) * m_sin + (to.y - from.y) * m_cos));
}

CVPoint BGRLettering::AlignTextPosition(std::u16string_view text, const CVRect& box) const {
    const CVSize size = MeasureTextBlock(text);
    const int y = box.top + box.height() / 2 + 1, side = m_alignment == BGRAlignment::left    ? -1
                                                         : m_alignment == BGRAlignment::right ? 1
                                                                                              : 0;
    // A turned text is aligned along its lines only: it stays in the middle of the strip that it has.
    const int x = side == 0 || m_escapement != 0 ? box.left + box.width() / 2 : side < 0 ? box.left + 1 : box.right - 1;
    // The block moves up by half its height to sit around the middle. Text that is not turned
    // needs no shift along, as x is already at its edge or middle.
    const CVPoint shift = turned(m_escapement == 0 ? 0 : side * (size.width / 2), -(size.height / 2));
    return {x + shift.x, y + shift.y};
}

int BGRLettering::AvailableLineLength(CVPoint start, const CVRect& box) const {
    if (box.isEmpty())
        return 0;
    if (!isSlanted())
        return isUpright() ? box.height() : box.width();
    // A slanted line has two long edges, and the box may cut the lower one sooner. The shorter way
    // keeps the letters inside.
    const CVPoint below = turned(0, lineHeight());
    return std::min(zivChordLength(m_cos, m_sin, start, box),
                    zivChordLength(m_cos, m_sin, {start.x + below.x, start.y + below.y}, box));
}

// Fills lines greedily. At each blank, line feed or end it measures from the start of the line,
// and if that is too wide it breaks at the blank before, which the line feed replaces. A single
// word that is too wide has no such blank and stays whole; wrappedAnywhere deals with it.
std::u16string BGRLettering::wrapped(std::u16string_view text, int width) const {
    std::u16string lines;
    size_t start = 0, lastBlank = text.npos;
    for (size_t at = 0; at <= text.size(); at++) {
        const bool isEnd = at == text.size();
        if (!isEnd && text[at] != u' ' && text[at] != u'\n')
            continue;
        if (lastBlank != text.npos && m_font.textExtent(text.substr(start, at - start)).width > width) {
            lines.append(text.substr(start, lastBlank - start)) += u'\n';
            start = lastBlank + 1;
        }
        lastBlank = at;
        if (isEnd || text[at] == u'\n') {
            // Appends one line feed or none: the end of the text gets none.
            lines.append(text.substr(start, at - start)).append(!isEnd, u'\n');
            start = at + 1;
            lastBlank = text.npos;
        }
    }
    return lines;
}

// The parts of a word are about equally long.
std::u16string BGRLettering::wrappedAnywhere(std::u16string_view text, int width) const {
    std::u16string lines;
    forEachLine(wrapped(text, width), [&](std::u16string_view line) {
        const int length = m_font.textExtent(line).width, parts = (length + width - 1) / std::max(width, 1);
        // A line of 250 at a width of 100 needs 3 parts of about 83. Cuts fall short of the length
        // they are given, so half a line height is added; with 20 that makes 93, and never more
        // than the width.
        const int share = std::min(width, length / std::max(parts, 1) + lineHeight() / 2);
        for (std::u16string part; !line.empty(); line.remove_prefix(part.size())) {
            part = cut(line, share);
            // When not even one letter fits, the rest is taken whole. An empty part would remove
            // nothing, and the loop would not end.
            part = part.empty() ? std::u16string(line) : part;
            (lines += part) += u'\n';
        }
    });
    return lines.substr(0, lines.empty() ? 0 : lines.size() - 1);
}

std::u16string BGRLettering::cut(std::u16string_view text, int length) const {
    std::u16string kept;
    forEachLine(text, [&](std::u16string_view line) {
        auto fits = [&](size_t count) { return m_font.textExtent(line.substr(0, count)).width <= length; };
        size_t count = line.size();
        if (!fits(count)) {
            // Halves the gap between a count that fits and one that does not, until they are
            // neighbours. This takes widths to grow with the number of letters.
            size_t tooMany = count;
            for (count = 0; tooMany - count > 1;) {
                const size_t middle = (count + tooMany) / 2;
                (fits(middle) ? count : tooMany) = middle;
            }
            count -= count > 0 && (line[count - 1] & 0xFC00) == 0xD800; // not half a character
        }
        kept.append(line.substr(0, count)) += u'\n';
    });
    kept.pop_back();
    return kept;
}

std::u16string BGRLettering::shortened(std::u16string_view text, int length) const {
    constexpr std::u16string_view kDots = u"\u2026", kRightToLeftMark = u"\u200F";
    std::u16string kept;
    forEachLine(text, [&](std::u16string_view line) {
        if (m_font.textExtent(line).width <= length) {
            kept += line;
        } else if (std::u16string start = cut(line, length - m_font.textExtent(kDots).width); start.empty()) {
            kept += cut(line, length); // a letter says more than the dots
        } else {
            // Blanks before the dots go. A start of nothing but blanks becomes empty, hence the
            // check before its last letter is read.
            start.erase(start.find_last_not_of(u' ') + 1);
            kept.append(start) += kDots;
            if (!start.empty() && isRightToLeft(start.back())) // or the dots would stand before the text
                kept += kRightToLeftMark;
        }
        kept += u'\n';
    });
    kept.pop_back();
    return kept;
}

// Sets drop repeats, so texts that were equal before do no harm. If "North-East" and "North-West"
// both shrink to the same start, there are two whole texts but one cut, and the length is too
// short.
bool BGRLettering::tellsApart(std::span<const BGRShownText> texts, int length) const {
    std::set<std::u16string> whole, cut;
    for (const BGRShownText& shown : texts) {
        whole.insert(shown.text);
        cut.insert(shortened(shown.text, length));
    }
    return cut.size() == whole.size();
}

// From the anchor to the top of the block. For the baseline it is that of the first line.
int BGRLettering::topOfBlock(int height, BGRVerticalAlignment alignment) const {
    return alignment == BGRVerticalAlignment::bottom     ? -height
           : alignment == BGRVerticalAlignment::baseline ? -m_font.metrics().ascent
                                                         : 0;
}

std::array<CVPoint, 4> BGRLettering::cornersOf(std::u16string_view text, CVPoint at, BGRTextAlignment alignment) const {
    const auto [width, height] = MeasureTextBlock(text);
    const int left = leftOfLine(width, alignment.horizontal), top = topOfBlock(height, alignment.vertical);
    // Clockwise from the top left, as the reader of the text sees it. They are turned around the
    // anchor before it is added.
    std::array corners = {turned(left, top), turned(left + width, top), turned(left + width, top + height),
                          turned(left, top + height)};
    for (CVPoint& corner : corners)
        corner = {at.x + corner.x, at.y + corner.y};
    return corners;
}

void BGRLettering::draw(CVDevice& device, const BGRShownText& shown, CVPoint at, BGRTextAlignment alignment) const {
    // Declared outside of the condition so that it lasts until the lines are drawn.
    std::optional<CVSavedState> saved;
    if (m_escapement != 0) {
        saved.emplace(device);
        // The device turns the other way from the escapement, hence the minus. From here on,
        // positions are those of unturned text around the anchor.
        device.rotate(-m_escapement / 10., at);
    }
    // A format colour without any bits under kWhite, black included, leaves the choice to the
    // look. On a device without colours, anything but white is drawn black.
    const CVColor wanted =
        (shown.formatColor & kWhite ? shown.formatColor : zivResolveSysColor(m_colors.color)) & kWhite;
    CVLineStyle style = {device.metrics().isColor || wanted == kWhite ? wanted : kBlack};
    const bool hasGround = !(m_colors.background & kTransparentColor);
    int top = at.y + topOfBlock(int(std::ranges::count(shown.text, u'\n') + 1) * lineHeight(), alignment.vertical);
    forEachLine(shown.text, [&](std::u16string_view line) {
        const int width = m_font.textExtent(line).width, left = at.x + leftOfLine(width, alignment.horizontal);
        if (hasGround)
            device.fillRect(CVRect::at(left, top, width, m_font.metrics().height),
                            zivResolveSysColor(m_colors.background) & kWhite);
        style.isRightToLeft = rfReadsFromRight(line);
        device.drawTextLine(line, left, top + m_font.metrics().ascent, m_font, style);
        top += lineHeight();
    });
}

// Scales the height of the font so that the text fills the box. The negative results leave the
// look as it was: it is not sized automatically, the box is empty, or the text has no extent to
// divide by.
int FitFontToBox(QMCPPDISPLAYDEF& look, std::u16string_view text, CVSize box) {
    if (!look.isAutoSized)
        return -1;
    if (box.width <= 0 || box.height <= 0)
        return -2;
    const CVSize size = BGRLettering(look).RotatedTextExtent(text);
    if (size.width == 0 || size.height == 0)
        return -3;
    // The tighter side decides: text of 60 by 20 in a box of 120 by 30 grows by 1.5, not 2.
    const double factor = std::min(double(box.width) / size.width, double(box.height) / size.height);
    const auto lines = factor < 0.5 ? double(std::ranges::count(text, u'\n') + 1) : 1;
    look.font.height = int(std::clamp<double>(look.font.height * factor * lines, INT16_MIN, INT16_MAX));
    return kGraphDone;
}
