#include "rf/data/database/update/statement_builder.h"

#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/rows/store/given_item.h"

#include <algorithm>

// Reserves memory for the whole statement, because one is built for every row.
RFRowStatement RFStatementBuilder::begin(std::u16string_view verb) const {
    constexpr size_t kUsualLength = 400;
    RFRowStatement statement;
    statement.sql.reserve(kUsualLength);
    statement.sql.append(verb).append(m_stored.table);
    statement.values.reserve(2 * size_t(m_columns.count()));
    statement.written.reserve(size_t(m_columns.count()));
    return statement;
}

RFRowStatement RFStatementBuilder::change(ShrDbStatementKind kind, const RFUpdatedRow& row, Match match) const {
    return kind == ShrDbStatementKind::insert   ? insert(row)
           : kind == ShrDbStatementKind::remove ? remove(row, match)
                                                : update(row, match);
}

RFRowStatement RFStatementBuilder::remove(const RFUpdatedRow& row, Match match) const {
    RFRowStatement statement = begin(u"DELETE FROM ");
    appendWhere(statement, row, match);
    return statement;
}

RFRowStatement RFStatementBuilder::update(const RFUpdatedRow& row, Match match) const {
    RFRowStatement statement = begin(u"UPDATE ");
    statement.sql += u" SET ";
    for (int column = 1; column < m_columns.count(); ++column) {
        const RFColumnDef& definition = m_columns.columns[column];
        if (!rfIsWritable(definition) || !definition.flags.has(RFColumnFlag::updatable) || !isChanged(row, column))
            continue;
        statement.sql.append(statement.written.empty() ? u"" : u", ").append(m_stored.name(column)).append(u" = ");
        appendNow(statement, row, column);
    }
    if (statement.written.empty())
        return {};
    appendWhere(statement, row, match);
    return statement;
}

RFRowStatement RFStatementBuilder::insert(const RFUpdatedRow& row) const {
    const auto isNull = [&](int column) { return row.now(column).isNull(); };
    std::vector<int> columns;
    columns.reserve(size_t(m_columns.count()));
    for (int column = 1; column < m_columns.count(); ++column)
        if (isInserted(row, column) && !isLeftOut(row, column))
            columns.push_back(column);
    // Literals leave nulls out where the database puts nothing in their place, unless the row has nothing else.
    if (!m_rules.bindsValues && !std::ranges::all_of(columns, isNull))
        std::erase_if(columns, [&](int column) {
            return isNull(column) && m_stored.fillingOf(column) == RFStoredColumns::Filling::never;
        });

    RFRowStatement statement = begin(u"INSERT INTO ");
    if (columns.empty()) {
        checkEmptyInsert(statement, row);
    } else {
        if (m_insertedFields.empty() || columns != m_insertedColumns) {
            m_insertedFields = u" ( " + fields(columns) + u" ) VALUES ( ";
            m_insertedColumns = columns;
        }
        statement.sql.append(m_insertedFields);
        for (const int column : columns) {
            if (column != columns.front())
                statement.sql += u", ";
            appendNow(statement, row, column);
        }
        statement.sql += u" )";
    }
    statement.made = madeByDatabase(row, columns);
    return statement;
}

// Whether a null item is left out of the INSERT, so that the database fills it in: a key that it can make, or a default
// for a column that cannot be null.
bool RFStatementBuilder::isLeftOut(const RFUpdatedRow& row, int column) const {
    if (!row.row().item(column).isNull() || meansEmptyText(row, column))
        return false;
    if (rfIsNull(row.row().item(column), RFNullKind::notGiven))
        return true;
    using Filling = RFStoredColumns::Filling;
    const Filling filling = m_stored.fillingOf(column);
    return filling == Filling::whenLeftOut ? rfIsKey(m_columns.columns[column]) : filling != Filling::never;
}

// Whether null stands for an empty text, because the column can hold nothing else: in a blank item of an imported file,
// which does not tell the two apart, and where people have emptied a text or left it empty. What the database puts
// there by itself comes first: a blank key, or the default of a text that nobody has touched.
bool RFStatementBuilder::meansEmptyText(const RFUpdatedRow& row, int column) const {
    const RFColumnDef& definition = m_columns.columns[column];
    const RFItem& item = row.row().item(column);
    if (definition.type != RFValueType::string || !item.isNull() || !m_stored[column].isNeverNull)
        return false;
    if (!rfIsNull(item, RFNullKind::blank) && !rfFormHabits(m_columns.instance).emptiedTextsAreNull())
        return false;
    const bool isForDatabase = rfIsKey(definition) || rfIsNull(item, RFNullKind::notGiven);
    return !isForDatabase || m_stored.fillingOf(column) == RFStoredColumns::Filling::never;
}

// An INSERT without values is allowed only for a row that consists of its number.
void RFStatementBuilder::checkEmptyInsert(RFRowStatement& statement, const RFUpdatedRow& row) const {
    bool losesValues = false, hasIdentity = false;
    for (int column = 1; column < m_columns.count(); ++column) {
        const RFColumnDef& definition = m_columns.columns[column];
        const bool isIdentity = rfIsWritable(definition) && definition.flags.has(RFColumnFlag::identity);
        hasIdentity |= isIdentity || (isInsertable(column) && isLeftOut(row, column));
        losesValues |= rfIsWritable(definition) && !isIdentity && !row.now(column).isNull();
    }
    statement.sql.append(u" ").append(m_stored.writer.dialect().defaultRow);
    if (losesValues || !hasIdentity)
        statement.obstacle = u"No column of the new row is written.";
}

// The keys that must be read after an INSERT, because the database makes or changes them. With a wrong key the next
// update would change another row.
std::vector<int> RFStatementBuilder::madeByDatabase(const RFUpdatedRow& row, const std::vector<int>& written) const {
    const ShrSqlDialect& dialect = m_stored.writer.dialect();
    const auto asksFor = [&](std::u16string_view place) { return dialect.identityQuery.find(place) != place.npos; };
    std::vector<int> made;
    for (int number = 1; number < m_columns.count(); ++number) {
        const RFColumnDef& column = m_columns.columns[number];
        if (!rfIsWritable(column) || !(rfIsKey(column) || column.flags.has(RFColumnFlag::identity)))
            continue;
        const bool tellsAny = dialect.returning != ShrSqlDialect::Returning::none || asksFor(u"{column}");
        if (!tellsAny && !column.flags.has(RFColumnFlag::identity) && !asksFor(u"{'column'}"))
            continue;
        // In MariaDB, a zero in a counted column asks for the next number.
        const RFValueView value = row.now(number);
        const bool mayBeCounted = value.isNull() || (rfIsNumeric(value.type) && value.asNumber() == 0);
        const bool isGiven = !mayBeCounted && std::ranges::count(written, number) > 0;
        if (!isGiven || (tellsAny && m_stored.mayChangeKeys()))
            made.push_back(number);
    }
    return made;
}

std::u16string RFStatementBuilder::fields(const std::vector<int>& columns) const {
    std::u16string names;
    for (const int column : columns)
        names.append(names.empty() ? u"" : u", ").append(m_stored.name(column));
    return names;
}

RFRowStatement RFStatementBuilder::selectBefore(const RFUpdatedRow& row, std::u16string_view fields) const {
    RFRowStatement statement = begin(u"SELECT " + std::u16string(fields) + u" FROM ");
    appendWhere(statement, row, Match::byMeaning);
    statement.sql += m_stored.writer.dialect().lock;
    return statement;
}

RFRowStatement RFStatementBuilder::selectByKey(const RFUpdatedRow& row, RFValueVersion version,
                                               std::u16string_view fields) const {
    if (identity.keys.empty())
        return {};
    RFRowStatement statement = begin(u"SELECT " + std::u16string(fields) + u" FROM ");
    const auto valueOf = [&](int key) { return row.value(key, version); };
    statement.sql += u" WHERE ";
    m_stored.appendKey(statement.sql, identity.keys, valueOf, Match::exact, &statement.values);
    return statement;
}

void RFStatementBuilder::appendNow(RFRowStatement& statement, const RFUpdatedRow& row, int column) const {
    const RFColumnDef& definition = m_columns.columns[column];
    RFValueView value = row.now(column);
    if (ShrDbMayBeRounded(value) && !ShrDbHoldsExactly(m_stored[column], value))
        statement.obstacle = u"Column " + m_stored.name(column) + u" cannot hold " + value.asText() + u" exactly.";
    const bool isEmptyText = value.type == RFValueType::string && !value.isNull() && value.text.empty();
    const bool isNullByRule = m_rules.writesEmptyAsNull && !m_rules.bindsValues && definition.object &&
                              !definition.flags.has(RFColumnFlag::binaryHex) && rfEmptyTextIsNull(*definition.object);
    if (isEmptyText && (isNullByRule || !m_stored[column].hasEmptyText)) {
        value = RFValueView(value.type);
        statement.emptied.push_back(column);
    } else if (value.isNull() && meansEmptyText(row, column)) {
        value = RFValueView::ofText(u"");
        statement.emptied.push_back(column);
    }
    if (!m_stored.appendValue(statement.sql, column, value, m_rules.bindsValues ? &statement.values : nullptr))
        statement.obstacle = u"The value of column " + m_stored.name(column) + u" cannot be written into a statement.";
    statement.written.push_back(column);
}

void RFStatementBuilder::appendWhere(RFRowStatement& statement, const RFUpdatedRow& row, Match match) const {
    statement.sql += u" WHERE ";
    const size_t begin = statement.sql.size();
    const auto append = [&](int column) {
        statement.sql += statement.sql.size() == begin ? u"" : u"AND ";
        if (!m_stored.appendCondition(statement.sql, column, row.before(column), match,
                                      m_rules.bindsValues ? &statement.values : nullptr))
            statement.obstacle =
                u"The value of column " + m_stored.name(column) + u" cannot be written into a statement.";
        statement.sql += u' ';
    };
    for (int column = 1; column < m_columns.count(); ++column)
        if (identity.isFoundBy(row.row(), column) &&
            (match == Match::exact || rfIsKey(m_columns.columns[column]) || !mayBeStoredOtherwise(row, column)))
            append(column);
    if (identity.knowsVersion(row.row())) {
        statement.sql += statement.sql.size() == begin ? u"" : u" ";
        append(identity.version);
    }
    // Without a condition the statement would change all rows.
    if (statement.sql.size() == begin)
        statement.obstacle = u"The row has no key by which it could be found.";
}

// Whether the database may hold another spelling of the value, so that it cannot be compared. A null number may be
// stored as an empty text, U+FFFD as invalid bytes, and the text "7" as a number.
bool RFStatementBuilder::mayBeStoredOtherwise(const RFUpdatedRow& row, int column) const {
    const RFValueType type = m_columns.columns[column].type;
    const RFValueView value = row.before(column);
    if (RFStoredColumns::isApproximate(type) || (type == RFValueType::string && m_rules.reading.trimsTexts))
        return true;
    if (value.isNull())
        return !rfIsText(type);
    return (rfIsText(type) && value.text.find(u'\uFFFD') != value.text.npos) ||
           m_stored[column].type == ShrDbType::anything;
}

bool RFStatementBuilder::isInsertable(int column) const {
    const RFColumnDef& definition = m_columns.columns[column];
    return rfIsWritable(definition) && definition.flags.has(RFColumnFlag::updatable) &&
           !definition.flags.has(RFColumnFlag::identity);
}

bool RFStatementBuilder::isInserted(const RFUpdatedRow& row, int column) const {
    return isInsertable(column) || (rfIsKey(m_columns.columns[column]) && row.row().isNew() &&
                                    !row.now(column).isNull() && m_columns.rows().imported.has(row.row().id));
}

bool RFStatementBuilder::isChanged(const RFUpdatedRow& row, int column) const {
    return row.row().hasOriginal(column) &&
           !(rfIsKey(m_columns.columns[column]) && m_stored.isSame(column, row.now(column), row.before(column)));
}

bool RFStatementBuilder::hasOtherKey(const RFUpdatedRow& row) const {
    return !row.row().isNew() && row.row().isModified() &&
           std::ranges::any_of(identity.keys, [&](int key) { return isChanged(row, key); });
}

bool RFStatementBuilder::isMoved(const RFUpdatedRow& row) const {
    return !m_table.updatesKeyInPlace && hasOtherKey(row);
}

// A changed key that is not written would make the next update miss the row or change another one. The identity column
// of a new row is no lost key: the database counts it.
int RFStatementBuilder::lostKey(const RFUpdatedRow& row) const {
    const bool isNew = row.row().isNew();
    if (!isNew && !hasOtherKey(row))
        return 0;
    for (const int key : identity.keys) {
        const RFFlags<RFColumnFlag> flags = m_columns.columns[key].flags;
        const bool arrives = isNew ? isInserted(row, key) || flags.has(RFColumnFlag::identity) || row.now(key).isNull()
                             : m_table.updatesKeyInPlace ? flags.has(RFColumnFlag::updatable) || !isChanged(row, key)
                                                         : isInsertable(key);
        if (!arrives)
            return key;
    }
    return 0;
}
