/*
 * Writes the rows of a report as text, either in aligned columns or with tabs between the values.
 * columnsOf first settles which columns there are, with their headings, types and decimal places;
 * lineOf then asks itemText for each value, which reads it in the way its type needs. Aligned
 * columns need all lines in memory before the first is written, while the form with tabs needs no
 * widths and so also serves for single portions of rows.
 */
#include "app/rows/rows_text.h"

#include "app/report.h"
#include "app/text.h"

#include <rowframe/interfaces.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <sstream>

namespace {

constexpr size_t kMostPlaces = 4; // of amounts; an average may have 16, and zeros say nothing there

// What rfGetColumnType gives. isNumeric relies on the order: 2 is a number, and so is all from 10
// on.
enum ValueType { kNumber = 2, kDateTime = 3, kDate = 4, kTime = 5, kDecimal = 10, kReal = 11 };

struct Column {
    std::string name, heading;
    int16_t number = 0;
    int type = 0;
    size_t places = 0; // that a decimal has at least behind its point

    bool isNumeric() const { return type == kNumber || type >= kDecimal; }
};

using Line = std::vector<std::string>;

bool isCrosstab(RFWindow report) {
    return answerTo(report, "rowframe.crosstab.rows") != "!";
}

// A dynamic crosstab lists its templates; the columns that were made of them answer when they are asked.
std::vector<std::string> columnNames(RFWindow report) {
    std::vector<std::string> names = split(answerTo(report, "rowframe.table.columns"), '\t');
    // Asks on from the number behind the last name: after three listed names comes "#4.name",
    // until the answer is "!".
    for (std::string name;
         isCrosstab(report) && (name = answerTo(report, "#" + std::to_string(names.size() + 1) + ".name")) != "!";)
        names.push_back(name);
    return names;
}

// The keys over each value column of a crosstab, as files of rows have them: "2026 Q1".
Line crosstabKeys(RFWindow report) {
    // Level 0 gives one key for each column, and the levels above it put their texts in front.
    // "Q1", "Q2", "Q1" below "2026 2" and "2027 1" become "2026 Q1", "2026 Q2" and "2027 Q1".
    Line keys;
    std::string stored;
    for (int level = 0;
         (stored = answerTo(report, "rowframe.table.crosstabdata(" + std::to_string(level) + ")")) != "?";
         ++level) { // from the innermost
        size_t next = 0;
        // The added tab keeps an empty last piece, which getline would otherwise drop, and the
        // keys would no longer match the columns.
        std::istringstream pieces(stored + '\t');
        for (std::string piece; std::getline(pieces, piece, '\t');) {
            if (level == 0) {
                keys.push_back(printable(toUtf16(piece)));
                continue;
            }
            // The last blank counts, since the text may have some of its own. A piece without one
            // spans no column.
            const size_t blank = std::min(piece.rfind(' '), piece.size()); // before the number of columns
            for (size_t span = std::strtoul(piece.c_str() + blank, nullptr, 10); span > 0 && next < keys.size(); --span)
                keys[next++].insert(0, printable(toUtf16(piece.substr(0, blank))) + " ");
        }
    }
    for (std::string& key : keys)
        if (key.find_first_not_of(' ') == key.npos)
            key = "–"; // rows without a key
    return keys;
}

// Values of a crosstab that only serve its totals have no object.
std::vector<bool> shownValues(RFWindow report, size_t firstValue, size_t count) {
    std::vector<bool> isShown;
    for (size_t value = 1; value <= count; ++value)
        isShown.push_back(answerTo(report, "#" + std::to_string(firstValue + value) + ".x") != "?");
    // If no value has an object, all count as shown, so that the columns do not vanish.
    return std::ranges::count(isShown, true) > 0 ? isShown : std::vector<bool>(count, true);
}

std::vector<Column> columnsOf(RFWindow report) {
    std::vector<Column> columns;
    std::vector<std::string> names = columnNames(report);
    std::erase_if(names, [](const std::string& name) { return name.starts_with("rowframe_column"); }); // for new rows
    const Line keys = isCrosstab(report) ? crosstabKeys(report) : Line();
    // Columns of the same key stand side by side, so the length of the first run of equal keys is
    // the number of values. Without keys it is 0, but then firstValue is the number of names and
    // nothing below divides by it.
    const auto valueCount =
        size_t(std::ranges::find_if(keys, [&](auto& key) { return key != keys[0]; }) - keys.begin());
    const size_t firstValue = names.size() - std::min(keys.size(), names.size());
    const std::vector<bool> isShown = shownValues(report, firstValue, valueCount);
    const bool namesValues = std::ranges::count(isShown, true) > 1;
    for (size_t i = 0; i < names.size(); ++i) {
        const std::string& name = names[i];
        Column column{name, name, rfGetColumnNumber(report, toUtf16(name).c_str())};
        size_t declaredAs = i + 1; // copies of a crosstab's value are like the first
        if (i >= firstValue) {
            // Take region, sales, n, sales_1 and n_1 with the keys Q1, Q1, Q2, Q2: firstValue is 1
            // and valueCount 2. For n_1, i is 4, value is 1, declaredAs is 3 and the heading
            // becomes "Q2 n".
            const size_t value = (i - firstValue) % valueCount;
            if (!isShown[value])
                continue;
            declaredAs = firstValue + value + 1;
            column.heading = keys[i - firstValue] + (namesValues ? " " + names[firstValue + value] : "");
        }
        column.type = rfGetColumnType(report, column.number);
        if (column.type == kDecimal) {
            const std::string declared = answerTo(report, "#" + std::to_string(declaredAs) + ".coltype");
            // "decimal(2)" gives 2. Without a bracket, find gives npos, which plus one is 0, and
            // reading the word from its start gives 0.
            column.places = std::strtoul(declared.c_str() + (declared.find('(') + 1), nullptr, 10);
            if (column.places > kMostPlaces)
                column.places = 0;
        }
        columns.push_back(std::move(column));
    }
    return columns;
}

// A number that is longer already stays whole; min keeps the subtraction from wrapping around.
std::string padded(int number, size_t digits) {
    const std::string text = std::to_string(number);
    return std::string(digits - std::min(digits, text.size()), '0') + text;
}

std::string dateTimeText(const RFDateTimeValue& value, int type) {
    // Years count from 1900 and months from 0: 126, 0 and 5 give 2026-01-05.
    const std::string date =
        padded(value.year_since_1900 + 1900, 4) + '-' + padded(value.month + 1, 2) + '-' + padded(value.day, 2);
    if (type == kDate)
        return date;
    std::string time = padded(value.hour, 2) + ':' + padded(value.minute, 2) + ':' + padded(value.second, 2);
    // The zeros in front matter: 500 microseconds are ".000500", while ".500" would be half a
    // second.
    if (value.microseconds != 0)
        time += '.' + padded(value.microseconds, 6);
    return type == kTime ? time : date + ' ' + time;
}

// The fewest digits that read back as the same number.
std::string numberText(double value, int type) {
    // Fixed notation writes out all zeros, over 300 characters for the largest and smallest
    // doubles. A real goes back to float first, or 0.1 would come out as 0.10000000149011612.
    std::array<char, 400> digits;
    const auto written = type == kReal
                             ? std::to_chars(digits.begin(), digits.end(), float(value), std::chars_format::fixed)
                             : std::to_chars(digits.begin(), digits.end(), value, std::chars_format::fixed);
    return {digits.begin(), written.ptr};
}

// The point is the region's, which may be a letter of its own.
std::string decimalText(std::string text, size_t places) {
    if (const size_t point = text.find_first_not_of("-0123456789"); point != text.npos)
        text.replace(point, text.find_first_of("0123456789", point) - point, ".");
    // An empty text must stay empty, not turn into ".00".
    if (text.empty() || places == 0)
        return text;
    if (text.find('.') == text.npos)
        text += '.';
    // Adds zeros but cuts nothing: with two places "12,5" becomes "12.50", and "1.2345" stays.
    text.resize(std::max(text.size(), text.find('.') + 1 + places), '0');
    return text;
}

std::string storedText(RFWindow window, int row, const Column& column) {
    const int32_t length =
        column.type == kDecimal ? RF_DECIMAL_LENGTH : rfGetItemLengthLong(window, row, column.number, RF_PRIMARY, 0);
    if (length <= 0)
        return {};
    // One more than the length, for the zero at the end.
    std::u16string text(size_t(length) + 1, u'\0');
    rfGetItemStringLong(window, row, column.number, text.data(), length + 1, RF_PRIMARY, 0);
    text.resize(text.find_last_not_of(u'\0') + 1); // of a decimal only the longest is known
    return printable(text);
}

// Empty for null.
std::string itemText(RFWindow window, int row, const Column& column) {
    if (column.type == kDateTime || column.type == kDate || column.type == kTime) {
        RFDateTimeValue value{};
        const bool isNull = rfGetItemDateTime(window, row, column.number, &value, RF_PRIMARY, 0) < 0;
        return isNull ? "" : dateTimeText(value, column.type);
    }
    // Must come before isNumeric, which holds for decimals too and would send them through a
    // double.
    if (column.type == kDecimal)
        return decimalText(storedText(window, row, column), column.places);
    if (column.isNumeric()) {
        double value = 0;
        const bool isNull = rfGetItemDouble(window, row, column.number, &value, RF_PRIMARY, 0) < 0;
        return isNull ? "" : numberText(value, column.type);
    }
    return storedText(window, row, column);
}

// Line 0 holds the headings.
Line lineOf(RFWindow report, const std::vector<Column>& columns, int row) {
    Line line;
    for (const Column& column : columns)
        line.push_back(row == 0 ? column.heading : itemText(report, row, column));
    return line;
}

} // namespace

std::string rowsInColumns(RFWindow report, bool hasHeadings) {
    const std::vector<Column> columns = columnsOf(report);
    std::vector<Line> lines;
    for (int row = hasHeadings ? 0 : 1; row <= rfRowCount(report, RF_PRIMARY); ++row)
        lines.push_back(lineOf(report, columns, row));
    std::vector<size_t> widths(columns.size());
    for (const Line& line : lines)
        for (size_t i = 0; i < columns.size(); ++i)
            widths[i] = std::max(widths[i], terminalWidth(line[i]));
    if (hasHeadings) {
        // Goes in after the widths are known, as its dashes fill them.
        Line& rule = *lines.emplace(lines.begin() + 1);
        for (size_t width : widths)
            rule.emplace_back(width, '-');
    }

    std::string result;
    for (const Line& line : lines) {
        std::string text;
        for (size_t i = 0; i < line.size(); ++i) {
            // Numbers get their blanks in front, so that they end in line; other texts get them
            // behind.
            const std::string blanks(widths[i] - terminalWidth(line[i]), ' ');
            text += (i ? "  " : "") + (columns[i].isNumeric() ? blanks + line[i] : line[i] + blanks);
        }
        // Blanks at the end of a line go. A line of nothing else becomes empty, as npos plus one
        // is 0.
        result += text.erase(text.find_last_not_of(' ') + 1) + '\n';
    }
    return result;
}

std::string rowsWithTabs(RFWindow report, bool hasHeadings) {
    const std::vector<Column> columns = columnsOf(report);
    std::string result;
    for (int row = hasHeadings ? 0 : 1; row <= rfRowCount(report, RF_PRIMARY); ++row) {
        const Line line = lineOf(report, columns, row);
        for (size_t i = 0; i < line.size(); ++i)
            result.append(i ? "\t" : "").append(line[i]);
        result += '\n';
    }
    return result;
}
