#include "rf/control/mouse/cell_block.h"

#include "platform/desktop/clipboard.h"

#include <algorithm>

namespace {

constexpr std::u16string_view kCellEnds = u"\t\n";

// Values that contain tabs or line ends stand in quotes.
std::u16string takeCell(std::u16string_view& rest) {
    std::u16string value;
    for (size_t at = 1; rest.starts_with(u'"') && at < rest.size(); ++at) {
        if (rest[at] != u'"') {
            value += rest[at];
        } else if (rest.substr(at + 1).starts_with(u'"')) {
            value += rest[++at];
        } else {
            const bool isEnd = at + 1 == rest.size() || kCellEnds.find(rest[at + 1]) != kCellEnds.npos;
            if (!isEnd || value.find_first_of(kCellEnds) == value.npos)
                break;
            rest.remove_prefix(at + 1);
            return value;
        }
    }
    value = rest.substr(0, rest.find_first_of(kCellEnds));
    rest.remove_prefix(value.size());
    return value;
}

std::u16string withoutReturns(std::u16string text) {
    std::erase(text, u'\r');
    return text;
}

// Lines of values with tabs between them. The last line may have an end, too.
ShrHtmlTable linesOf(std::u16string_view text) {
    if (text.ends_with(u'\n'))
        text.remove_suffix(1);
    ShrHtmlTable lines(1);
    for (std::u16string_view rest = text;; rest.remove_prefix(1)) {
        lines.back().push_back({takeCell(rest)});
        if (rest.empty())
            return lines;
        if (rest.front() == u'\n') {
            const size_t width = lines.back().size();
            lines.emplace_back().reserve(width);
        }
    }
}

size_t widthOf(const ShrHtmlTable& lines) {
    return std::ranges::max(lines, {}, &std::vector<ShrHtmlCell>::size).size();
}

// Removes empty last columns that only some lines have: their tabs were typed behind the text.
void dropStrayTabs(ShrHtmlTable& lines) {
    for (size_t width = widthOf(lines);
         std::ranges::any_of(lines, [&](const auto& line) { return line.size() < width; }) &&
         std::ranges::all_of(lines, [&](const auto& line) { return line.size() < width || line.back().text.empty(); });
         --width)
        for (std::vector<ShrHtmlCell>& line : lines)
            line.resize(std::min(line.size(), width - 1));
}

} // namespace

RFCellBlock::RFCellBlock(ShrHtmlTable lines) : m_lines(std::move(lines)), m_width(widthOf(m_lines)) {}

std::optional<RFCellBlock> RFCellBlock::pasted(std::u16string_view text) {
    const std::u16string plain = withoutReturns(std::u16string(text));
    const std::optional<std::u16string> copied = cvClipboardText();
    if (withoutReturns(copied.value_or(u"")) == plain)
        if (std::optional<ShrHtmlTable> table = ShrReadHtmlTable(cvClipboardHtml()))
            return RFCellBlock(std::move(*table));
    if (plain.empty())
        return std::nullopt;
    ShrHtmlTable lines = linesOf(plain);
    dropStrayTabs(lines);
    return RFCellBlock(std::move(lines));
}

bool RFCellBlock::isOneLine() const {
    return isOneCell() && !corner().text.empty() && corner().text.find(u'\n') == std::u16string::npos;
}

const ShrHtmlCell* RFCellBlock::at(size_t line, size_t column) const {
    const std::vector<ShrHtmlCell>& cells = m_lines[line % m_lines.size()];
    column %= m_width;
    return column < cells.size() ? &cells[column] : nullptr;
}
