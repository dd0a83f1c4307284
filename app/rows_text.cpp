/*
 * Writes the rows of a Report into one string, the column names first. Columns need two passes:
 * all values are collected and measured before the first line can be padded. The form with tabs
 * measures nothing and appends each value as it comes. Both take tabs and line breaks out of the
 * values, so that a row stays on one line.
 */
#include "rows_text.h"

#include "report.h"

#include <algorithm>

namespace {

// Characters as the terminal counts them, near enough: the first bytes of UTF-8 sequences.
size_t widthOf(const std::string& text) {
    return size_t(std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

std::string onOneLine(std::string text) {
    std::replace_if(
        text.begin(), text.end(), [](char c) { return c == '\t' || c == '\n' || c == '\r'; }, ' ');
    return text;
}

} // namespace

std::string rowsInColumns(const Report& report) {
    const std::vector<std::string> names = report.columnNames();
    std::vector<std::vector<std::string>> lines{names};
    for (int row = 1; row <= report.rowCount(); ++row) {
        std::vector<std::string>& line = lines.emplace_back();
        for (size_t column = 1; column <= names.size(); ++column)
            line.push_back(onOneLine(report.item(row, int(column))));
    }
    std::vector<size_t> widths(names.size());
    for (const auto& line : lines)
        for (size_t i = 0; i < line.size(); ++i)
            widths[i] = std::max(widths[i], widthOf(line[i]));

    std::string result;
    auto addLine = [&](const std::vector<std::string>& line) {
        std::string text;
        for (size_t i = 0; i < line.size(); ++i) {
            // The width is the largest of these same lines, so the subtraction never goes below
            // zero. In a column 5 wide, the number 42 gets three blanks before it, the text ab
            // three behind it.
            const std::string blanks(widths[i] - widthOf(line[i]), ' ');
            text += (i ? "  " : "") + (report.isNumber(int(i) + 1) ? blanks + line[i] : line[i] + blanks);
        }
        // Where a line is all blanks, npos + 1 wraps to 0 and the whole line is emptied.
        text.erase(text.find_last_not_of(' ') + 1);
        result += text + '\n';
    };
    addLine(lines[0]);
    std::string rule;
    for (size_t i = 0; i < widths.size(); ++i)
        rule += (i ? "  " : "") + std::string(widths[i], '-');
    result += rule + '\n';
    std::for_each(lines.begin() + 1, lines.end(), addLine);
    return result;
}

std::string rowsWithTabs(const Report& report) {
    std::string result;
    const std::vector<std::string> names = report.columnNames();
    for (size_t i = 0; i < names.size(); ++i)
        result += (i ? "\t" : "") + names[i];
    result += '\n';
    for (int row = 1; row <= report.rowCount(); ++row) {
        for (size_t column = 1; column <= names.size(); ++column)
            result += (column > 1 ? "\t" : "") + onOneLine(report.item(row, int(column)));
        result += '\n';
    }
    return result;
}
