// How an update finds the row that it read.
#include "rf/data/database/retrieve.h"
#include "rf/data/database/update.h"
#include "runtime/database/sql_writer.h"

#include <algorithm>

namespace {

bool isKey(const RFColumnDef& column) {
    return column.flags.has(RFColumnFlag::key);
}

} // namespace

// Not when the row came from another copy of the report: timestamps do not travel.
bool RFUpdateDbi::knowsTimestamp(const Row& row) const {
    return m_timestamp != 0 && !row.buffer.item(row.index, m_timestamp, true).isNull();
}

bool RFUpdateDbi::isInWhere(const Row& row, int number) const {
    const RFColumnDef& column = m_columns.columns[number];
    if (!isWritten(number))
        return false;
    if (isKey(column))
        return true;
    if (knowsTimestamp(row) || column.flags.has(RFColumnFlag::notInWhere))
        return false;
    switch (m_timestamp != 0 ? 1 : m_table.updateWhere) { // the values say as much as the timestamp would
    case 1:
        return column.flags.has(RFColumnFlag::updatable);
    case 2:
        return row.row().hasOriginal(number);
    default:
        return false;
    }
}

// Besides: a null may have been an empty text among numbers, U+FFFD any broken bytes, and "7" a number.
bool RFUpdateDbi::mayBeStoredOtherwise(const Row& row, int column) {
    const RFValueType type = m_columns.columns[column].type;
    const RFValueView value = row.buffer.item(row.index, column, true);
    if (RFStoredColumns::isApproximate(type) || (type == RFValueType::string && m_rules.reading.trimsTexts))
        return true;
    if (value.isNull())
        return !rfIsText(type);
    return (rfIsText(type) && value.text.find(u'\uFFFD') != value.text.npos) ||
           storedAs(column).type == ShrDbType::anything;
}

// When clocks are put back an hour comes twice. A time that was read in it may be sent back as that of the other hour.
bool RFUpdateDbi::checkTime(const Row& row, int column) {
    const RFValueView value = row.buffer.item(row.index, column, true);
    const std::u16string_view query = m_stored->repeatedTimeQuery(column, value);
    if (query.empty())
        return true;
    blame(row);
    const ShrDbBind bind[] = {{value}};
    ShrDbStatement* const statement = statementFor(std::u16string(query));
    if (!statement || !statement->execute(bind))
        return statement && fail(*statement);
    const ShrDbWanted wanted[] = {{RFValueType::longInteger}};
    statement->fetchAs(wanted);
    const bool isRepeated = statement->fetch();
    statement->closeCursor();
    return !isRepeated || fail({-1, u"The clocks showed the time in column " + m_names[column] +
                                        u" twice: nobody can tell which of the two is meant."});
}

// When clocks are put forward, which is done at night, an hour is missing. Its halves are asked for once.
bool RFUpdateDbi::isSkippedTime(int column, const RFValueView& value) {
    constexpr int kEndOfNight = 5;
    const std::u16string_view query = m_context->connection->writer().dialect().skippedTimeQuery;
    if (query.empty() || value.type != RFValueType::datetime || value.isNull() || value.dateTime.hour >= kEndOfNight ||
        storedAs(column).oddity != ShrDbOddity::followsClocks)
        return false;
    RFDateTime half = value.dateTime;
    half.minute = half.minute < 30 ? 0 : 30;
    half.second = 0;
    half.microseconds = 0;
    const RFValueView begin = RFValueView::ofDateTime(half, RFValueType::datetime);
    const auto [known, isNew] = m_skippedTimes.try_emplace(ShrDateTimeToText(begin), false);
    ShrDbStatement* const statement = isNew ? statementFor(std::u16string(query)) : nullptr;
    const ShrDbBind bind[] = {{RFValueView::ofText(known->first)}};
    if (statement && statement->execute(bind)) {
        constexpr ShrDbWanted kWanted[] = {{RFValueType::longInteger}};
        statement->fetchAs(kWanted);
        known->second = statement->fetch();
        statement->closeCursor();
    }
    return known->second;
}

bool RFUpdateDbi::checkKeyTimes(const Row& row) {
    for (int number = 1; number < m_columns.count(); ++number)
        if (isKey(m_columns.columns[number]) && isWritten(number) && !checkTime(row, number))
            return false;
    return true;
}

void RFUpdateDbi::appendComparison(Draft& draft, const Row& row, int column, Match match) {
    const RFValueView value = row.buffer.item(row.index, column, true);
    if (value.isNull()) {
        draft.sql.append(m_names[column]).append(u" IS NULL ");
        return;
    }
    const auto [open, close] = m_stored->castFor(column, value, match == Match::byKey);
    draft.sql.append(open).append(m_names[column]).append(close).append(u" = ").append(open);
    appendValue(draft, row, column, true);
    draft.sql.append(close).append(u" ");
}

void RFUpdateDbi::appendWhere(Draft& draft, const Row& row, Match match) {
    draft.whereBegin = draft.sql.size();
    draft.valuesBeforeWhere = draft.values.size();
    draft.sql += u" WHERE ";
    const size_t begin = draft.sql.size();
    const auto append = [&](int column) {
        if (draft.sql.size() != begin)
            draft.sql += u"AND ";
        appendComparison(draft, row, column, match);
    };
    for (int number = 1; number < m_columns.count(); ++number) {
        const RFColumnDef& column = m_columns.columns[number];
        if (isInWhere(row, number) && (match == Match::exact || isKey(column) || !mayBeStoredOtherwise(row, number)))
            append(number);
    }
    if (knowsTimestamp(row)) {
        draft.sql += draft.sql.size() == begin ? u"" : u" ";
        append(m_timestamp);
    }
    // Without a condition the statement would not stop at one row.
    if (draft.sql.size() == begin)
        draft.obstacle = u"The row has no key by which it could be found.";
}

// Reads the row again as a retrieve would, and locks it. True when there is just one, and it shows what it showed then.
bool RFUpdateDbi::isUntouched(const Row& row) {
    std::vector<int> columns;
    std::vector<ShrDbWanted> wanted;
    Draft draft;
    for (int column = 1; column < m_columns.count(); ++column) {
        if (!isInWhere(row, column))
            continue;
        draft.sql.append(columns.empty() ? u"SELECT " : u", ").append(m_names[column]);
        columns.push_back(column);
        wanted.push_back(rfWantedFor(m_columns.columns[column]));
    }
    draft.sql.append(u" FROM ").append(m_tableName);
    appendWhere(draft, row, Match::byKey);
    if (m_context->connection->writer().dialect().locksRows)
        draft.sql += u"FOR UPDATE";
    ShrDbStatement* const statement = draft.obstacle.empty() ? statementFor(draft.sql) : nullptr;
    if (!statement)
        return false;
    statement->fetchAs(wanted);
    bool isEqual = statement->execute(draft.values) && statement->fetch();
    for (size_t i = 0; isEqual && i < columns.size(); ++i)
        isEqual = isSame(columns[i], statement->row()[i], row.buffer.item(row.index, columns[i], true));
    const bool isAlone = isEqual && !statement->fetch() && statement->status == ShrDbOutcome::kNoRow;
    statement->closeCursor();
    return isAlone;
}

// The statement found no row. That need not be somebody's change: the report holds 1.01 where the database has 1.005,
// and spells a date in its own way.
bool RFUpdateDbi::executeByKey(Draft& draft, const Row& row, ShrDbStatementKind kind) {
    if (!isUntouched(row))
        return failRow(kMessageRowChanged);
    draft.sql.resize(draft.whereBegin);
    draft.values.resize(draft.valuesBeforeWhere);
    appendWhere(draft, row, Match::byKey);
    blame(row, draft.sql);
    rfNotifyStatement(m_rowframe, *m_context, kind, draft.sql);
    ShrDbStatement* const statement = statementFor(draft.sql);
    if (!statement || !statement->executeFully(draft.values))
        return statement && fail(*statement);
    const bool holdsValuesAlready = kind == ShrDbStatementKind::update && statement->affectedRows == 0 &&
                                    m_context->connection->writer().dialect().countsChangesOnly;
    return holdsValuesAlready || checkAffected(statement->affectedRows);
}
