/*
 * Tells how the columns of the table to be updated are stored, and shapes the values and the SQL
 * for them accordingly. Two sets of facts are fetched when first needed and then kept: the
 * targets, through operator[], and the columns that the database fills by itself along with its
 * triggers, through findFillings(). The casts, binds and literals build on the targets. Both sets
 * are indexed by the report's column number, with entry 0 left unused.
 */
#include "rf/data/database/stored_columns.h"

#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "runtime/database/sql_writer.h"

RFStoredColumns::RFStoredColumns(const RFRowframe& rowframe, CVTransaction& transaction)
    : m_columns(*rowframe.instance.columns), m_table(rowframe.table->updateTable), m_transaction(transaction) {}

const ShrDbTarget& RFStoredColumns::operator[](int column) {
    // All columns are described at the first call, in one go. The vector is not resized after
    // that, so the returned reference stays good as long as this object.
    if (!m_targets.empty())
        return m_targets[size_t(column)];
    std::vector<int> numbers;
    std::vector<std::u16string_view> names;
    for (int number = 1; number < m_columns.count(); ++number) {
        const RFColumnDef& definition = m_columns.columns[number];
        if (!definition.isFetched() || !definition.flags.hasAny({RFColumnFlag::updatable, RFColumnFlag::key}))
            continue;
        numbers.push_back(number);
        names.push_back(definition.databaseName);
    }
    const std::vector<ShrDbTarget> targets = ShrDbDescribeTargets(m_transaction, m_table, names);
    m_targets.resize(size_t(m_columns.count()));
    // The answers come in the order of the names. If columns 2 and 5 were asked for, targets[0]
    // goes to 2 and targets[1] to 5; the others keep a default target.
    for (size_t i = 0; i < numbers.size(); ++i)
        m_targets[size_t(numbers[i])] = targets[i];
    return m_targets[size_t(column)];
}

// A database that does not tell may do anything.
void RFStoredColumns::findFillings() {
    if (!m_fillings.empty())
        return;
    // Resized before the query runs, as a filled vector marks the work as done. A query that fails
    // is thus not tried again.
    m_fillings.resize(size_t(m_columns.count()));
    const ShrSqlWriter& writer = m_transaction.connection->writer();
    const std::u16string_view query = writer.dialect().filledColumnsQuery;
    const auto statement = query.empty() ? nullptr : ShrDbPrepare(m_transaction, writer.fill(query, m_table));
    m_hasTriggers = !statement || !statement->execute({});
    if (m_hasTriggers)
        return;
    constexpr ShrDbWanted kWanted[] = {{RFValueType::string}, {RFValueType::longInteger}};
    statement->fetchAs(kWanted);
    while (statement->fetch()) {
        const std::span<const RFValueView> row = statement->row();
        // A row without a column name stands for a trigger, and its number tells whether keys may
        // change too.
        if (row[0].isNull()) {
            m_hasTriggers = true;
            m_mayChangeKeys |= row[1].longInteger == kKeysToo;
            continue;
        }
        const auto filling = Filling(row[1].longInteger);
        // Noted under the database's own spelling, even when the report has no such column.
        if (filling == Filling::always)
            m_refreshed.emplace_back(row[0].text);
        // Goes through all columns without stopping, since several may name the same stored
        // column.
        for (int number = 1; number < m_columns.count(); ++number)
            if (m_columns.columns[number].isFetched() &&
                writer.isNameOf(m_columns.columns[number].databaseName, row[0].text))
                m_fillings[size_t(number)] = filling;
    }
}

RFStoredColumns::Filling RFStoredColumns::fillingOf(int column) {
    findFillings();
    return m_fillings[size_t(column)];
}

// Compares exactly, so the name must be spelled as the database gave it.
bool RFStoredColumns::isRefreshed(const std::u16string& storedName) {
    findFillings();
    return std::ranges::count(m_refreshed, storedName) > 0;
}

bool RFStoredColumns::mayChangeKeys() {
    findFillings();
    return m_mayChangeKeys;
}

bool RFStoredColumns::hasTriggers() {
    findFillings();
    return m_hasTriggers;
}

// Dates and times count as well, not just fractions: the same moment may be stored in more than
// one form.
bool RFStoredColumns::isApproximate(RFValueType type) {
    return !rfIsText(type) && type != RFValueType::longInteger && type != RFValueType::unsignedLong;
}

// Gives the text to put before and after an operand, both empty when no cast is needed. The first
// two casts depend on the column alone and apply even when isByMeaning is false.
RFStoredColumns::Cast RFStoredColumns::castFor(int column, const RFValueView& value, bool isByMeaning) {
    if (m_columns.columns[column].flags.has(RFColumnFlag::binaryHex) && (*this)[column].oddity == ShrDbOddity::bitField)
        return {u"cast(", u" as binary)"};
    if (value.type == RFValueType::string && m_transaction.connection->writer().dialect().lacksEquality &&
        (*this)[column].oddity == ShrDbOddity::withoutEquality)
        return {u"cast(", u" as text)"};
    if (!isByMeaning || !isApproximate(value.type))
        return {};
    const ShrSqlDialect& dialect = m_transaction.connection->writer().dialect();
    // As day numbers, '2024-01-01' and '2024-01-01 00:00:00' are equal, which they are not as
    // texts.
    if (dialect.hasPlainDates && rfIsDateTime(value.type))
        return {u"julianday(", u")"};
    const ShrDbTarget& stored = (*this)[column];
    // 0.1 in single precision is not the 0.1 of a double, and a number kept as text compares as
    // text.
    if (stored.type == ShrDbType::looseText || stored.digits == ShrDbDigits::single)
        return {u"cast(", dialect.asReal};
    return {};
}

std::u16string_view RFStoredColumns::repeatedTimeQuery(int column, const RFValueView& value) {
    const std::u16string_view query = m_transaction.connection->writer().dialect().repeatedTimeQuery;
    const bool isMoment = !query.empty() && value.type == RFValueType::datetime && !value.isNull();
    return isMoment && (*this)[column].oddity == ShrDbOddity::followsClocks ? query : std::u16string_view();
}

// A timestamp that starts with "0x" is bound as bytes, like a column flagged binaryHex. The
// column's target is looked up just for values that may be rounded.
ShrDbBind RFStoredColumns::bindFor(int column, const RFValueView& value) {
    const RFColumnDef& definition = m_columns.columns[column];
    // The version of a row may be made of bytes.
    const bool isVersion =
        definition.type == RFValueType::timestamp && !value.isNull() && value.text.starts_with(u"0x");
    ShrDbBind bind = {value, definition.flags.has(RFColumnFlag::binaryHex) || isVersion};
    bind.isText = ShrDbMayBeRounded(value) && ShrDbTakesAsText((*this)[column], value);
    return bind;
}

bool RFStoredColumns::append(std::u16string& sql, int column, const ShrDbBind& bind,
                             std::vector<ShrDbBind>* values) const {
    // This method is const and cannot load the targets. It relies on an earlier look at a column,
    // which bindFor() makes for the same values that are tested here.
    const bool isMoney =
        !m_targets.empty() && m_targets[size_t(column)].oddity == ShrDbOddity::money && ShrDbMayBeRounded(bind.value);
    sql += isMoney ? u"cast(cast(" : u"";
    bool isWritten = true;
    // With a list the value is bound, without one it is written out. A literal that fails leaves a
    // broken text behind, so the caller must drop the SQL when this returns false.
    if (values) {
        sql += u'?';
        values->push_back(bind);
    } else {
        isWritten = m_transaction.connection->writer().appendLiteral(sql, bind);
    }
    sql += isMoney ? u" as numeric) as money)" : u"";
    return isWritten;
}
