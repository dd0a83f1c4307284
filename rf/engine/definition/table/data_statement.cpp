// Rows that are stored with a definition: `data("a", 1, null "b", 2, 2024-01-31)`.
#include "rf/engine/definition/table/data_statement.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/rounding.h"
#include "runtime/text/text.h"

#include <cstdio>

namespace {

// Calculated columns and blobs have no stored values.
std::vector<int> storedColumns(const RFColumnTable& table) {
    // Numbering starts at 1 because entry 0 of the table is not a real column. The reader and both
    // writers take their columns from here, so a value's place in the text means the same column
    // on the way out and back in.
    std::vector<int> numbers;
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[number];
        if (!column.isDeleted() && !column.compute && !column.isBlob())
            numbers.push_back(number);
    }
    return numbers;
}

// `end` leaves the token that stopped the reading in the scanner for the caller, while `failed`
// makes rfSyntaxParseData refuse the statement.
enum class Reading { value, end, failed };

// A value of another kind than the column's is an error, not the end of the rows.
Reading readValue(ShrTokenizer& scanner, RFValueType type, RFValue& value) {
    // The sign is consumed before the kind of token is known. A minus followed by anything but a
    // number, such as `-null` or `-"a"`, must therefore fail and cannot count as the end.
    bool isNegative = scanner.accept(u'-');
    ShrTokenClass next = scanner.peek();
    if (next == ShrTokenClass::word && !isNegative && scanner.acceptWord(u"null")) {
        value = RFValueView(type);
        return Reading::value;
    }
    bool isText = next == ShrTokenClass::quoted;
    bool isNumber = next == ShrTokenClass::integer || next == ShrTokenClass::real || next == ShrTokenClass::decimal;
    bool isDateTime = next == ShrTokenClass::date || next == ShrTokenClass::time || next == ShrTokenClass::datetime;
    if (!isText && !isNumber && !isDateTime)
        return isNegative ? Reading::failed : Reading::end;
    // This compares kinds only: an integer token passes for any numeric type. Whether the text
    // really makes a value of the column's type is left to the parse below.
    bool fits = isText ? rfIsText(type) : isNumber ? rfIsNumeric(type) : rfIsDateTime(type);
    if (!fits || (isNegative && !isNumber))
        return Reading::failed;

    std::u16string_view token = *scanner.next(next);
    if (next == ShrTokenClass::decimal)
        token.remove_suffix(1); // the mark of a decimal number
    // The sign goes back in front of the digits, so `-` and `5` are parsed together as "-5".
    auto parsed = isNegative ? RFValue::parse(u"-" + std::u16string(token), type) : RFValue::parse(token, type);
    // This second parse replaces the result of the first: 10:30:00 in a datetime column is read as
    // "1900-01-01 10:30:00".
    if (next == ShrTokenClass::time && type == RFValueType::datetime) // a time alone, without its day
        parsed = RFValue::parse(u"1900-01-01 " + std::u16string(token), type);
    if (!parsed)
        return Reading::failed;
    value = std::move(*parsed);
    return Reading::value;
}

std::u16string dateTimeText(const RFDateTime& value, RFValueType type) {
    char date[16], time[24];
    // Months are stored from 0, so year 2024, month 0, day 31 gives 2024-01-31.
    std::snprintf(date, sizeof date, "%04d-%02d-%02d", value.year(), value.month + 1, value.day);
    std::snprintf(time, sizeof time, "%02d:%02d:%02d:%06d", value.hour, value.minute, value.second,
                  int(value.microseconds));
    std::string text = type == RFValueType::date   ? std::string(date)
                       : type == RFValueType::time ? std::string(time)
                                                   : std::string(date) + " " + time;
    return ShrFromUtf8(text);
}

std::u16string textOf(const RFValueView& value) {
    // Null is tested before the type, because a null value still carries its column's type. It is
    // written without quotes, which keeps it apart from the text "null".
    if (value.isNull())
        return u"null";
    if (rfIsText(value.type))
        return u'"' + rfSyntaxEscapeText(value.text) + u'"';
    return rfIsDateTime(value.type) ? dateTimeText(value.dateTime, value.type) : value.asText();
}

} // namespace

bool rfSyntaxParseData(RFCompileContext& context) {
    if (!context.instance.columns)
        return context.refuse(u"The table statement must stand before its rows.");
    RFColumnTable& table = *context.instance.columns;
    table.rows().reset();
    table.rows().setOfDefinition();
    std::vector<int> columns = storedColumns(table);
    // Without this return the loop below would divide by zero in `% columns.size()` and index an
    // empty list.
    if (columns.empty())
        return true;

    RFValue value;
    // `i` walks the stored columns and wraps at the end of a row: with two columns the fourth
    // value has `i` = 1 and lands in the second row.
    for (size_t i = 0;; i = (i + 1) % columns.size()) {
        switch (readValue(context.scanner, table.columns[columns[i]].type, value)) {
        case Reading::end:
            return true;
        case Reading::failed:
            return context.refuse(u"This value does not fit the column \"" + table.columns[columns[i]].name + u"\".");
        case Reading::value:
            break;
        }
        // The row is added only once its first value has been read, so `data()` adds none and no
        // empty row follows the last one.
        if (i == 0)
            table.primary.NewRow();
        const RFColumnDef& column = table.columns[columns[i]];
        if (column.type == RFValueType::decimal && !value.isNull())
            value = RFValueView::ofDecimal(rfRoundedForColumn(context.instance, column, value.view().decimal));
        table.primary.SetItem(table.primary.rowCount() - 1, columns[i], value);
        // The comma is optional, since rfSyntaxWriteData puts a blank instead of a comma after a
        // null.
        context.scanner.accept(u',');
    }
}

void rfSyntaxWriteData(RFSyntaxWriter& writer) {
    const RFColumnTable& table = *writer.instance.columns;
    std::vector<int> columns = storedColumns(table);
    writer.raw(u"data(");
    for (int row = 0; row < table.primary.rowCount(); ++row)
        for (int column : columns) {
            const RFValueView value = table.primary.item(row, column);
            const bool isNumber = !value.isNull() && !rfIsText(value.type) && !rfIsDateTime(value.type);
            // The values "a", 1 and null come out as `"a", 1,null `: a number has a blank before
            // it, and null has one behind it in place of the comma.
            writer.raw((isNumber ? u" " : u"") + textOf(value) + (value.isNull() ? u" " : u","));
        }
    writer.raw(u") ");
}

std::u16string rfSyntaxDataInLines(const RFColumnTable& table) {
    std::u16string text = u"data(";
    for (int row = 0; row < table.primary.rowCount(); ++row) {
        // Two rows of two columns become `data(`, then `  "a", 1,` and `  "b", 2)` on lines of
        // their own. Unlike in rfSyntaxWriteData, a comma follows null here too; the reader takes
        // both.
        text += row == 0 ? u"\n " : u",\n ";
        std::u16string_view between = u" ";
        for (const int column : storedColumns(table)) {
            text.append(between).append(textOf(table.primary.item(row, column)));
            between = u", ";
        }
    }
    return text + u")\n";
}

bool rfSyntaxParseSparse(RFCompileContext& context) {
    std::optional<std::u16string> names;
    while (auto name = context.scanner.next(ShrTokenClass::word)) {
        bool isKnown = ShrEqualsIgnoringCase(*name, u"names") && context.scanner.accept(u'=');
        // Any word other than `names` clears what was read and ends in false, so the report's
        // setting changes only when the whole clause was understood. If `names` is repeated, the
        // last one counts.
        names = isKnown ? context.readText() : std::nullopt;
        if (!names)
            return false;
    }
    if (names)
        context.instance.report->settings.sparse = std::move(*names);
    return names.has_value();
}
