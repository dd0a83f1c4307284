// Cells on their way between this window and others: a rectangle with a size, also where its cells are blank or hold
// several lines. On the clipboard it is a table, as spreadsheets have it, beside its text.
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
    bool isOneLine() const; // such as a field takes, too
    const ShrHtmlCell& corner() const { return m_lines.front().front(); }
    // The block goes on and on, to the right and down. Null where a line of a plain text ends before the others: what
    // it does not name stays as it is.
    const ShrHtmlCell* at(size_t line, size_t column) const;

private:
    explicit RFCellBlock(ShrHtmlTable lines);

    ShrHtmlTable m_lines;
    size_t m_width;
};
