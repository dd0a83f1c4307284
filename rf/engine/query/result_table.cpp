/*
 * Turns the description of a query's result into a column table, with a type, scale, length and
 * unique name for each result column. Column types that the database leaves open can first be
 * settled by rfDescribeByValues, which peeks at the rows; its result has the form that
 * rfInstanceCreateTableFromResultSet takes. A column that is still open when it gets there becomes
 * a string, through the default case of typeOf.
 */
#include "rf/engine/query/result_table.h"

#include "rf/engine/definition/generated_names.h"
#include "runtime/text/text.h"
#include "runtime/value/decimal_places.h"

#include <algorithm>
#include <limits>
#include <unordered_set>

namespace {

// With more digits than a number keeps: two keys must not become one.
bool isLongInteger(const ShrDbColumn& column) {
    constexpr uint32_t kDigitsOfNumber = 15;
    return column.length > kDigitsOfNumber &&
           (column.digits == ShrDbDigits::upToScale || column.digits == ShrDbDigits::twofoldOrWhole);
}

RFValueType typeOf(const ShrDbColumn& column) {
    switch (column.type) {
    case ShrDbType::number:
        // A whole number of length 16 becomes a decimal if its digits are of the two kinds above,
        // one of length 15 stays a number.
        return column.scale > 0 || column.isUnlimited || isLongInteger(column) ? RFValueType::decimal
                                                                               : RFValueType::number;
    case ShrDbType::date:
        return RFValueType::date;
    case ShrDbType::time:
        return RFValueType::time;
    case ShrDbType::datetime:
        return RFValueType::datetime;
    case ShrDbType::binary:
    case ShrDbType::other:
        return RFValueType::blob;
    default:
        return RFValueType::string;
    }
}

int scaleOf(const ShrDbColumn& column) {
    const bool isLoose = column.scale > 0 && column.digits == ShrDbDigits::twofoldOrWhole; // SQLite keeps more
    return column.isUnlimited || isLoose ? kMostDecimalPlaces : column.scale;
}

} // namespace

std::unique_ptr<RFColumnTable>
rfInstanceCreateTableFromResultSet(RFInstance& instance, std::span<const ShrDbColumn> columns, int tableCount) {
    auto table = std::make_unique<RFColumnTable>(instance);
    std::unordered_set<std::u16string> names;
    int repeated = 0;
    for (const ShrDbColumn& result : columns) {
        RFColumnDef& column = table->columns.emplace_back();
        column.databasePosition = table->count() - 1;
        column.databaseName = result.name;
        column.type = typeOf(result);
        column.scale = scaleOf(result);
        column.length = rfIsText(column.type) ? result.length + 1 : 0;

        const std::u16string name = rfGenTableName({.name = result.name,
                                                    .table = result.table,
                                                    .number = column.databasePosition,
                                                    .isQualified = tableCount > 1});
        column.name = name;
        // `repeated` counts on across all names: id, id, id, x, x become id, id_1, id_2, x, x_3.
        // The loop goes on while the numbered name is taken, too, as when the select itself has an
        // "id_1".
        while (!names.insert(column.name).second)
            column.name = name + u"_" + ShrIntegerText(++repeated);
    }
    table->columnsChanged();
    return table;
}

std::vector<ShrDbColumn> rfDescribeByValues(ShrDbStatement& statement, std::span<const ShrDbBind> values) {
    constexpr int kFirstRows = 1000, kAllRows = std::numeric_limits<int>::max();
    std::vector<ShrDbColumn> columns = statement.describe();
    const auto isOpen = [](const ShrDbColumn& column) { return column.type == ShrDbType::anything; };
    if (!statement.succeeded() || std::ranges::none_of(columns, isOpen))
        return columns;
    const bool isRunning = statement.keepsFirstRows;
    // A statement that keeps its first rows is not executed a second time here.
    if (!isRunning && statement.parameterCount() > 0) { // the values stay bound
        if (!statement.execute(values))
            return columns;
        statement.closeCursor();
    }
    // `see` overwrites the types in `columns`, so it asks this copy which ones were open.
    // Otherwise a column with the values 1 and "a" would be closed as a number before its text is
    // seen. Nulls decide nothing, and a text is final.
    const std::vector<ShrDbColumn> declared = columns;
    const auto see = [&](size_t column, const RFValueView& value, bool) {
        if (isOpen(declared[column]) && !value.isNull() && columns[column].type != ShrDbType::text)
            columns[column].type = rfIsNumeric(value.type) ? ShrDbType::number : ShrDbType::text;
    };
    // The second pass is for columns that had only nulls in a full first thousand.
    if (statement.peek(kFirstRows, see) == kFirstRows && std::ranges::any_of(columns, isOpen))
        statement.peek(kAllRows, see);
    // No value was found at all: a number.
    for (ShrDbColumn& column : columns)
        column.type = isOpen(column) ? ShrDbType::number : column.type;
    return columns;
}
