#include "rf/data/database/update/waiting_rows.h"

#include "rf/data/database/update/update_work.h"
#include "rf/data/patience.h"
#include "runtime/database/describe/describe.h"

#include <algorithm>

namespace {

constexpr size_t kFewestRows = 20; // for fewer rows, the checks and the savepoint take longer than they save
constexpr size_t kMostRows = 500;  // that are changed or deleted
constexpr size_t kMostCharacters = 1'000'000;
constexpr size_t kMostValues = 7000; // of one INSERT: with 10,000, the client of PostgreSQL loses its connection
constexpr std::u16string_view kValues = u" VALUES ";

std::u16string_view valuesOf(const RFRowStatement& insert) {
    return std::u16string_view(insert.sql).substr(insert.sql.rfind(kValues) + kValues.size());
}

// Whether each value is simply written as "?".
bool hasPlainPlaces(const RFRowStatement& insert) {
    std::u16string places;
    for (size_t i = 0; i < insert.written.size(); ++i)
        places.append(places.empty() ? u"?" : u", ?");
    return valuesOf(insert) == u"( " + places + u" )";
}

// The columns that any of the rows has there.
std::vector<int> columnsOf(std::span<const RFWaitingRow* const> rows, std::vector<int> RFRowStatement::*its) {
    std::vector<int> all = rows.front()->statement.*its;
    for (const RFWaitingRow* const row : rows)
        if (row->statement.*its != all)
            std::ranges::copy_if(row->statement.*its, std::back_inserter(all),
                                 [&](int column) { return std::ranges::count(all, column) == 0; });
    return all;
}

} // namespace

// Whether a row may wait and be written with others. Not if the database makes values of the row and one INSERT cannot
// tell those of many rows, and not if the row has a new key, which another row may still have.
bool RFWaitingRows::takes(const RFUpdatedRow& row, ShrDbStatementKind kind, const RFRowStatement& statement) const {
    const ShrSqlDialect& dialect = m_work.stored.writer.dialect();
    const bool isInsert = kind == ShrDbStatementKind::insert;
    return m_work.transaction.rules.batchesRows && (isInsert ? dialect.rowsOfInsert > 0 : dialect.takesBatches) &&
           !statement.values.empty() && m_work.builder.identity.version == 0 &&
           (statement.made.empty() || m_work.stored.returning() != ShrSqlDialect::Returning::none) &&
           (isInsert || !m_work.builder.hasOtherKey(row));
}

// Rows with the same statement are written together, which changes the order of rows. That must not happen to new rows,
// since the database may number them, nor where triggers could notice it. Where new rows leave other columns to the
// database, one statement can say so.
bool RFWaitingRows::mayStandBeside(const RFWaitingRow& last, const RFWaitingRow& row) const {
    return (RFStatementRunner::isSame(row.statement.sql, last.statement.sql) &&
            row.statement.made == last.statement.made) ||
           (row.kind == last.kind && row.kind != ShrDbStatementKind::insert && !m_work.stored.hasTriggers()) ||
           (row.kind == last.kind && row.kind == ShrDbStatementKind::insert &&
            m_work.stored.writer.dialect().hasWordDefault && hasPlainPlaces(last.statement) &&
            hasPlainPlaces(row.statement));
}

RFUpdateFailure RFWaitingRows::add(RFWaitingRow row) {
    if (!m_rows.empty() && !mayStandBeside(m_rows.back(), row))
        if (RFUpdateFailure failure = writeAll())
            return failure;
    for (const ShrDbBind& bind : row.statement.values)
        m_characters += rfIsText(bind.value.type) && !bind.value.isNull() ? bind.value.text.size() : 0;
    const size_t most =
        row.kind == ShrDbStatementKind::insert ? m_work.stored.writer.dialect().rowsOfInsert : kMostRows;
    m_rows.push_back(std::move(row));
    return m_rows.size() < most && m_characters < kMostCharacters ? std::nullopt : writeAll();
}

RFUpdateFailure RFWaitingRows::writeAll() {
    const std::vector<RFWaitingRow> rows = std::exchange(m_rows, {});
    m_rows.reserve(rows.size()); // as many may follow
    m_characters = 0;
    if (rows.size() >= kFewestRows && m_goesSmoothly && mayGoTogether(rows.front().kind)) {
        m_made.clear();
        const bool goesOn = ShrDbTry(m_work.transaction, [&] { return m_goesSmoothly = writeTogether(rows); });
        RFPatience::requireReport();
        if (goesOn && m_goesSmoothly) {
            for (const Made& made : m_made)
                takeMade(made.row, made.column, made.value.view());
            return std::nullopt;
        }
        // After a cancel or a lost connection, no other statement would run.
        if (!goesOn || m_failure.kind == ShrFailureKind::cancelled) {
            RFUpdateError error = RFUpdateError::of(m_goesSmoothly ? m_work.transaction : m_failure);
            error.sql = rows.front().statement.sql;
            error.isOfManyRows = true;
            return error;
        }
    }
    for (const RFWaitingRow& row : rows) {
        if (RFUpdateFailure failure = writeAlone(row)) {
            failure->sql = failure->sql.empty() ? row.statement.sql : failure->sql;
            return failure->at(row.row);
        }
    }
    return std::nullopt;
}

// Whether rows may be written by one call. The table must have transactions, so that a failure can be undone. A driver
// may return only the total of changed rows, so the key must be unique: otherwise one statement that changes two rows
// could hide that another found none.
bool RFWaitingRows::mayGoTogether(ShrDbStatementKind kind) {
    const bool isInsert = kind == ShrDbStatementKind::insert;
    if (!m_keepsAllChanges)
        m_keepsAllChanges = rfKeepsAllChanges(m_work.transaction, m_work.table.updateTable);
    if (!m_hasUniqueKey && !isInsert)
        m_hasUniqueKey = hasUniqueKey();
    return !*m_keepsAllChanges && (isInsert || *m_hasUniqueKey);
}

bool RFWaitingRows::hasUniqueKey() const {
    const std::vector<std::u16string> unique = ShrDbGetKeyColumns(m_work.transaction, m_work.table.updateTable);
    return !unique.empty() && std::ranges::all_of(unique, [&](const std::u16string& name) {
        return std::ranges::any_of(m_work.builder.identity.keys, [&](int key) {
            return m_work.stored.writer.isNameOf(m_work.columns.columns[size_t(key)].databaseName, name);
        });
    });
}

bool RFWaitingRows::writeTogether(const std::vector<RFWaitingRow>& rows) {
    std::vector<const RFWaitingRow*> sorted;
    for (const RFWaitingRow& row : rows)
        sorted.push_back(&row);
    if (rows.front().kind == ShrDbStatementKind::insert)
        return insert(sorted);
    const auto sqlOf = [](const RFWaitingRow* row) -> const std::u16string& { return row->statement.sql; };
    std::ranges::stable_sort(sorted, {}, sqlOf);
    for (auto begin = sorted.begin(), end = begin; begin != sorted.end(); begin = end) {
        end = std::ranges::upper_bound(begin, sorted.end(), sqlOf(*begin), {}, sqlOf);
        if (!change({begin, end}))
            return false;
    }
    return true;
}

// One statement with many rows is faster than many sets of values. A statement with one list for each column is faster
// still.
bool RFWaitingRows::insert(Group rows) {
    const std::vector<int> columns = columnsOf(rows, &RFRowStatement::written);
    const bool areAlike =
        std::ranges::all_of(rows, [&](const RFWaitingRow* row) { return row->statement.written == columns; });
    if (const std::u16string sql = areAlike ? insertOfLists(*rows.front()) : std::u16string(); !sql.empty()) {
        std::vector<std::u16string> lists(rows.front()->statement.written.size());
        for (const RFWaitingRow* const waiting : rows)
            for (size_t i = 0; i < lists.size(); ++i)
                ShrDbAppendToList(lists[i], waiting->statement.values[i]);
        std::vector<ShrDbBind> values;
        for (std::u16string& list : lists)
            values.push_back({RFValueView::ofText(list += u'}')});
        return insertTogether(sql, values, rows);
    }
    const size_t most = std::max<size_t>(kMostValues / columns.size(), 1);
    while (!rows.empty()) {
        const Group group = rows.first(std::min(rows.size(), most));
        rows = rows.subspan(group.size());
        std::u16string sql = u"INSERT INTO " + m_work.stored.table + u" ( " + m_work.builder.fields(columns) + u" )";
        std::vector<ShrDbBind> values;
        for (const RFWaitingRow* const waiting : group) {
            sql += waiting == group.front() ? kValues : u", ";
            appendRow(sql, values, waiting->statement, columns);
        }
        if (!insertTogether(std::move(sql), values, group))
            return false;
    }
    return true;
}

void RFWaitingRows::appendRow(std::u16string& sql, std::vector<ShrDbBind>& values, const RFRowStatement& row,
                              const std::vector<int>& columns) const {
    if (row.written == columns) {
        sql += valuesOf(row);
        values.insert(values.end(), row.values.begin(), row.values.end());
        return;
    }
    for (const int column : columns) {
        const auto place = std::ranges::find(row.written, column);
        sql += column == columns.front() ? u"( " : u", ";
        sql += place == row.written.end() ? u"DEFAULT" : u"?";
        if (place != row.written.end())
            values.push_back(row.values[size_t(place - row.written.begin())]);
    }
    sql += u" )";
}

// Databases tell what they made of the rows in the order in which they were given.
bool RFWaitingRows::insertTogether(std::u16string sql, std::span<const ShrDbBind> values, Group rows) {
    const std::vector<int> made = columnsOf(rows, &RFRowStatement::made);
    if (!made.empty())
        sql += u" RETURNING " + m_work.builder.fields(made);
    ShrDbStatement* const statement = m_work.runner.prepare(sql);
    if (!statement)
        return note(m_work.transaction);
    if (made.empty())
        return (statement->executeFully(values) && statement->affectedRows == int64_t(rows.size())) || note(*statement);
    statement->fetchAs(rfWantedFor(m_work.columns, made));
    if (!statement->execute(values))
        return note(*statement);
    size_t told = 0;
    for (; statement->fetch(); ++told)
        for (size_t i = 0; i < made.size() && told < rows.size(); ++i)
            m_made.push_back({rows[told]->row, made[i], RFValue(statement->row()[i])});
    const bool areAll = statement->status == ShrDbOutcome::kNoRow && told == rows.size();
    statement->closeCursor();
    return areAll || note(*statement);
}

// The INSERT that takes one list of values for each column. Empty when the database cannot read such lists, or when a
// value is not simply written as "?".
std::u16string RFWaitingRows::insertOfLists(const RFWaitingRow& row) {
    if (m_work.stored.writer.dialect().listsQuery.empty() ||
        std::ranges::any_of(row.statement.values, [](const ShrDbBind& bind) { return bind.isHexadecimal; }))
        return {};
    if (!m_listed)
        m_listed = ShrDbListedColumns(m_work.transaction, m_work.table.updateTable);
    std::u16string lists;
    for (const int column : row.statement.written) {
        const auto listed = std::ranges::find_if(*m_listed, [&](const ShrDbListedColumn& listed) {
            return m_work.stored.writer.isNameOf(m_work.columns.columns[size_t(column)].databaseName, listed.name);
        });
        if (listed == m_listed->end())
            return {};
        lists.append(lists.empty() ? u"" : u", ").append(listed->reader);
    }
    return hasPlainPlaces(row.statement) ? row.statement.sql.substr(0, row.statement.sql.rfind(kValues)) +
                                               u" SELECT * FROM unnest(" + lists + u")"
                                         : std::u16string();
}

bool RFWaitingRows::change(Group rows) {
    ShrDbStatement* const statement = m_work.runner.prepare(rows.front()->statement.sql);
    if (!statement)
        return note(m_work.transaction);
    const bool isDone =
        std::ranges::all_of(rows,
                            [&](const RFWaitingRow* row) { return statement->addToBatch(row->statement.values); }) &&
        statement->executeBatch();
    return isDone || note(*statement);
}

// Stores the failure and returns false.
bool RFWaitingRows::note(const ShrDbOutcome& outcome) {
    m_failure = outcome;
    return false;
}
