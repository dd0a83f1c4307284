// A rectangle of cells that is copied or pasted. The clipboard has it as a text and as a table, which tells the size
// also when cells are blank or have several lines.
#pragma once

#include "runtime/xml/html_table.h"

struct RFPastedCell {
    std::u16string_view text;
    std::optional<double> value = {}; // see ShrHtmlCell
};

class RFCellBlock {
public:
    // A pasted text, with what the clipboard has beside it. Nothing when there is neither.
    static std::optional<RFCellBlock> pasted(std::u16string_view text);
    static RFCellBlock blank() { return RFCellBlock(ShrHtmlTable(1, {ShrHtmlCell()})); }

    size_t width() const { return m_width; }
    size_t height() const { return m_lines.size(); }
    bool isOneCell() const { return m_width == 1 && m_lines.size() == 1; }
    bool isOneLine() const; // an edit field can take it as text
    RFPastedCell corner() const { return cell(0); }
    // The cell for a place beyond the block, too: the block repeats to the right and down. Nothing where a line of a
    // pasted text is shorter than others: the item there stays as it is.
    std::optional<RFPastedCell> at(size_t line, size_t column) const;

private:
    explicit RFCellBlock(const ShrHtmlTable& table);
    explicit RFCellBlock(std::u16string_view text);
    void takeCell(std::u16string_view& rest);
    void dropStrayTabs();
    RFPastedCell cell(size_t index) const;

    // There may be millions of cells: their texts lie one behind the other.
    std::u16string m_texts;
    std::vector<size_t> m_ends;                  // of each cell's text
    std::vector<std::optional<double>> m_values; // of the cells of a table
    struct Line {
        size_t first, width;
    };
    std::vector<Line> m_lines;
    size_t m_width = 0;
};
