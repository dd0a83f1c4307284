// One export, with what all writers need: the walk over the table, and texts made to fit.
#pragma once

#include "runtime/export/exporter.h"

class ShrExportJob {
public:
    using Line = std::span<const RFValueView>;

    ShrExportJob(const ShrExportSource& source, const ShrExportOptions& options, int mostRows)
        : source(source), options(options), m_mostRows(mostRows) {}

    const ShrExportSource& source;
    const ShrExportOptions& options;

    int columnCount() const { return int(source.columns.size()); }
    int lineCount() const { return source.rowCount() + options.hasHeadings; }
    // In characters: for the column's values and its name, at most 255.
    int columnWidth(int column) const;
    // The columns' names, each cut to the length and unlike all others in any case.
    static std::vector<std::u16string> madeUnique(std::vector<std::u16string> names, size_t longest);
    std::u16string tableName() const; // the file's name without folder and ending

    // Walks. A line of headings is one of texts. Lines and columns count from 0.
    void forEachRow(auto visit) const {
        std::vector<RFValueView> values(source.columns.size());
        int64_t rows = 0;
        do {
            rows += source.rowCount();
            m_hasAllRows = rows <= m_mostRows;
            for (int row = 0, count = source.rowCount(); row < count; ++row) {
                source.readRow(row, values);
                visit(Line(values));
            }
        } while (m_hasAllRows && source.next());
    }
    bool hasAllRows() const { return m_hasAllRows; } // otherwise the format has no room for them
    void forEachLine(auto visit) const {
        if (options.hasHeadings)
            visit(Line(headings()));
        forEachRow(visit);
    }
    void forEachCell(auto visit) const {
        int line = 0;
        forEachLine([&](Line values) {
            for (int column = 0; column < int(values.size()); ++column)
                visit(line, column, values[size_t(column)]);
            ++line;
        });
    }

    // Texts for formats that hold less than we do. No character is cut in two, and losses are remembered.
    std::u16string_view cut(std::u16string_view text, size_t characters);
    std::string encoded(std::u16string_view text, int codePage, size_t mostBytes = SIZE_MAX);
    // For cells that hold floating-point numbers.
    void noteNumber(const RFValueView& value);
    // For formats of bytes that do not say what these mean: UTF-8 when that was asked for, else the user's.
    int codePage() const;

    // The log
    bool refuse(std::u16string_view why) const; // gives false
    void tellLosses() const;

private:
    std::vector<RFValueView> headings() const;

    const int m_mostRows;
    mutable bool m_hasAllRows = true; // as the last walk has found
    bool m_hasCutTexts = false, m_hasLostCharacters = false, m_hasLostDigits = false;
};

inline constexpr size_t kShrValueTextSize = 64;
// A number, date or time with every digit: 1234.5, 2024-01-31 10:20:30.25. Gives the end of what it wrote.
char* ShrWriteValueText(char* out, const RFValueView& value, char point = '.');
// The same for any value; empty for null.
std::u16string ShrValueText(const RFValueView& value, char16_t point = u'.');
