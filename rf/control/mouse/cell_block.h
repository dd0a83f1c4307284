// A rectangle of cells that is copied or pasted. The clipboard has it as a text and as a table, which tells the size
// also when cells are blank or have several lines.
#pragma once

#include "runtime/xml/html_table.h"

class RFCellBlock {
public:
    // A pasted text, with what the clipboard has beside it. Nothing when there is neither.
    static std::optional<RFCellBlock> pasted(std::u16string_view text);
    static RFCellBlock blank() { return RFCellBlock(ShrHtmlTable(1, {ShrHtmlCell()})); }

    size_t width() const { return m_width; }
    size_t height() const { return m_lines.size(); }
    bool isOneCell() const { return m_width == 1 && m_lines.size() == 1; }
    bool isOneLine() const; // an edit field can take it as text
    const ShrHtmlCell& corner() const { return m_lines.front().front(); }
    // The cell for a place beyond the block, too: the block repeats to the right and down. Null where a line of a
    // pasted text is shorter than others: the item there stays as it is.
    const ShrHtmlCell* at(size_t line, size_t column) const;

private:
    explicit RFCellBlock(ShrHtmlTable lines);

    ShrHtmlTable m_lines;
    size_t m_width;
};
