/*
 * Reads pasted cells from an HTML table or from tabbed text and gives the cell for a place,
 * repeating the block beyond its edges. The texts lie in one string; m_ends splits it into cells,
 * and m_lines tells which cells belong to a line. Thus "a\tbc\nd" is kept as "abcd" with ends 1,
 * 3, 4 and lines of 2 and 1 cells. pasted chooses the source, and cell and at read the result.
 */
#include "rf/control/mouse/cell_block.h"

#include "platform/desktop/clipboard.h"

#include <algorithm>

namespace {

constexpr std::u16string_view kCellEnds = u"\t\n";

std::u16string withoutReturns(std::u16string text) {
    std::erase(text, u'\r');
    return text;
}

} // namespace

RFCellBlock::RFCellBlock(const ShrHtmlTable& table) {
    for (const std::vector<ShrHtmlCell>& line : table) {
        m_lines.push_back({m_ends.size(), line.size()});
        m_width = std::max(m_width, line.size());
        for (const ShrHtmlCell& cell : line) {
            m_texts += cell.text;
            m_ends.push_back(m_texts.size());
            // Grows in step with m_ends, as cell() uses one index for both; a block made from text
            // leaves it empty.
            m_values.push_back(cell.value);
        }
    }
}

// Lines of values with tabs between them. The last line may have an end, too.
RFCellBlock::RFCellBlock(std::u16string_view text) {
    // Takes off one line end at most: "a\n\n" still gives two lines, the second with an empty
    // cell.
    if (text.ends_with(u'\n'))
        text.remove_suffix(1);
    m_texts.reserve(text.size());
    m_ends.reserve(size_t(std::ranges::count_if(text, [](char16_t c) { return c == u'\t' || c == u'\n'; })) + 1);
    m_lines.push_back({0, 0});
    // takeCell stops at a tab or line end, which the loop then removes. After "a\t" the rest is
    // empty but still makes a cell, so the width is 2.
    for (std::u16string_view rest = text;; rest.remove_prefix(1)) {
        takeCell(rest);
        m_width = std::max(m_width, ++m_lines.back().width);
        if (rest.empty())
            break;
        if (rest.front() == u'\n')
            m_lines.push_back({m_ends.size(), 0});
    }
    dropStrayTabs();
}

// Values that contain tabs or line ends stand in quotes.
void RFCellBlock::takeCell(std::u16string_view& rest) {
    const size_t begin = m_texts.size();
    for (size_t at = 1; rest.starts_with(u'"') && at < rest.size(); ++at) {
        if (rest[at] != u'"') {
            m_texts += rest[at];
        } else if (rest.substr(at + 1).starts_with(u'"')) {
            m_texts += rest[++at];
        } else {
            const bool isEnd = at + 1 == rest.size() || kCellEnds.find(rest[at + 1]) != kCellEnds.npos;
            // Quotes count as wrapping just when they enclose a tab or line end and a cell ends
            // behind them. A plain "hi" in quotes keeps them.
            if (!isEnd || m_texts.find_first_of(kCellEnds, begin) == m_texts.npos)
                break;
            rest.remove_prefix(at + 1);
            m_ends.push_back(m_texts.size());
            return;
        }
    }
    // Drops what the attempt at quotes has added, also when the closing quote is missing, and
    // reads the cell literally.
    m_texts.resize(begin);
    m_texts += rest.substr(0, rest.find_first_of(kCellEnds));
    rest.remove_prefix(m_texts.size() - begin);
    m_ends.push_back(m_texts.size());
}

// Removes empty last columns that only some lines have: their tabs were typed behind the text.
void RFCellBlock::dropStrayTabs() {
    const auto reachesEdge = [&](const Line& line) { return line.width == m_width; };
    const auto endsEmpty = [&](const Line& line) { return cell(line.first + line.width - 1).text.empty(); };
    // With lines of 3 and 2 cells and an empty third cell, the width falls to 2. A last column
    // that all lines share stays, even if empty.
    for (; !std::ranges::all_of(m_lines, reachesEdge) &&
           std::ranges::all_of(m_lines, [&](const Line& line) { return !reachesEdge(line) || endsEmpty(line); });
         --m_width)
        for (Line& line : m_lines)
            line.width = std::min(line.width, m_width - 1);
}

std::optional<RFCellBlock> RFCellBlock::pasted(std::u16string_view text) {
    std::u16string stripped;
    if (text.find(u'\r') != text.npos)
        text = stripped = withoutReturns(std::u16string(text));
    if (const std::u16string page = cvClipboardHtml(); !page.empty())
        if (withoutReturns(cvClipboardText().value_or(u"")) == text)
            if (const std::optional<ShrHtmlTable> table = ShrReadHtmlTable(page))
                return RFCellBlock(*table);
    return text.empty() ? std::nullopt : std::optional(RFCellBlock(text));
}

bool RFCellBlock::isOneLine() const {
    return isOneCell() && !corner().text.empty() && corner().text.find(u'\n') == std::u16string::npos;
}

RFPastedCell RFCellBlock::cell(size_t index) const {
    const size_t begin = index == 0 ? 0 : m_ends[index - 1];
    return {std::u16string_view(m_texts).substr(begin, m_ends[index] - begin),
            m_values.empty() ? std::nullopt : m_values[index]};
}

std::optional<RFPastedCell> RFCellBlock::at(size_t line, size_t column) const {
    const Line& cells = m_lines[line % m_lines.size()];
    column %= m_width;
    return column < cells.width ? std::optional(cell(cells.first + column)) : std::nullopt;
}
