#include "runtime/database/describe/sqlite_schema.h"

#include "runtime/database/dialects/column_types.h"
#include "runtime/text/text.h"

#include <sqlite3.h>

#include <algorithm>
#include <cstdio>

namespace {

// The first column of a query about a table, which is ?1 there; its owner is ?2.
std::vector<std::u16string> ask(sqlite3* database, const char* query, const std::string& table,
                                const std::string& owner) {
    // A query that cannot be prepared leaves this null, and the answer is empty.
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(database, query, -1, &statement, nullptr);
    const std::unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)> held(statement, sqlite3_finalize);
    std::vector<std::u16string> answers;
    if (!statement)
        return answers;
    // SQLite does not copy static texts. Both strings belong to the caller and outlive the
    // statement, which ends with this function.
    sqlite3_bind_text(statement, 1, table.c_str(), -1, SQLITE_STATIC);
    // A null owner leaves open which of the attached databases is meant.
    sqlite3_bind_text(statement, 2, owner.empty() ? nullptr : owner.c_str(), -1, SQLITE_STATIC);
    while (sqlite3_step(statement) == SQLITE_ROW)
        answers.push_back(ShrSqliteText(reinterpret_cast<const char*>(sqlite3_column_text(statement, 0))));
    return answers;
}

// A key that needs no index is the row's own number, which the database gives.
bool isRowNumber(sqlite3* database, const char* owner, const char* table) {
    // "id integer primary key" makes no index, so the list is empty; "code text primary key" makes
    // one. Both names must not be null, as they become strings here.
    return ask(database, "select name from pragma_index_list(?1, ?2) where origin = 'pk'", table, owner).empty();
}

// Numbers that declare no size may have any decimals: their values must tell.
void readDeclaration(const char* declaration, ShrDbColumn& column) {
    // Skips to the first bracket and reads at most nine digits, which fit an unsigned:
    // "decimal(10,2)" gives 10. Without a bracket nothing is read and the size stays 0.
    unsigned size = 0;
    const bool hasSize = std::sscanf(declaration, "%*[^(](%9u", &size) > 0;
    column.exactType = ShrSqliteColumnType(ShrFromUtf8(declaration)).declaredAs;
    if (!column.exactType && column.type == ShrDbType::number && hasSize)
        column.exactType = CVColumnType::decimal;
    if (column.type == ShrDbType::looseText)
        column.length = size;
}

// Of a blob it gives only the type. The value's text is kept in `text`.
RFValueView valueAt(sqlite3_stmt* statement, int column, int type, std::u16string& text) {
    // Texts share one buffer, so a value must be used before the next one is read. Whole numbers
    // come as doubles too; ShrSqliteShowRow tells the visitor which were whole.
    switch (type) {
    case SQLITE_NULL:
        return {};
    case SQLITE_TEXT:
        text = ShrSqliteText(reinterpret_cast<const char*>(sqlite3_column_text(statement, column)));
        return RFValueView::ofText(text);
    case SQLITE_BLOB:
        return RFValueView::ofText({}, RFValueType::blob);
    default:
        return RFValueView::ofNumber(sqlite3_column_double(statement, column));
    }
}

} // namespace

std::u16string ShrSqliteText(const char* utf8) {
    return utf8 ? ShrFromUtf8(utf8) : std::u16string();
}

// SQLite gives null names for an expression. The names belong to the statement and must not be
// used after it is finalized.
std::optional<ShrSqliteOrigin> ShrSqliteOriginOf(sqlite3_stmt* statement, int column) {
    const ShrSqliteOrigin origin = {sqlite3_column_database_name(statement, column),
                                    sqlite3_column_table_name(statement, column),
                                    sqlite3_column_origin_name(statement, column)};
    return origin.owner && origin.table && origin.column ? std::optional(origin) : std::nullopt;
}

void ShrSqliteCompleteColumns(sqlite3_stmt* statement, std::vector<ShrDbColumn>& columns) {
    sqlite3* const database = sqlite3_db_handle(statement);
    for (int i = 0; i < int(columns.size()); ++i) {
        ShrDbColumn& column = columns[size_t(i)];
        if (const char* declaration = sqlite3_column_decltype(statement, i))
            readDeclaration(declaration, column);
        const std::optional<ShrSqliteOrigin> origin = ShrSqliteOriginOf(statement, i);
        if (!origin)
            continue;
        const auto [owner, table, name] = *origin;
        // Both stay 0 if SQLite does not find the table, as with a recursive select: the column
        // then allows nulls and is no identity.
        int refusesNulls = 0, isKey = 0;
        sqlite3_table_column_metadata(database, owner, table, name, nullptr, nullptr, &refusesNulls, &isKey, nullptr);
        column.baseName = ShrFromUtf8(name);
        column.owner = ShrFromUtf8(owner);
        // Only a column of the key is worth the query. A key of several columns has an index, so
        // none of them is an identity.
        column.isIdentity = isKey && isRowNumber(database, owner, table);
        // An "integer primary key" need not declare "not null", yet it holds no nulls.
        column.allowsNulls = !refusesNulls && !column.isIdentity;
    }
}

void ShrSqliteShowRow(sqlite3_stmt* statement, const ShrDbValueVisitor& visit) {
    std::u16string text;
    for (int i = 0; i < sqlite3_column_count(statement); ++i) {
        const int type = sqlite3_column_type(statement, i);
        visit(size_t(i), valueAt(statement, i, type, text), type == SQLITE_INTEGER);
    }
}

// A statement that could write is not stepped at all. The reset lets the real run begin at the
// first row, also after an error.
int ShrSqlitePeek(sqlite3_stmt* statement, int rows, const ShrDbValueVisitor& visit) {
    int seen = 0;
    for (; sqlite3_stmt_readonly(statement) && seen < rows && sqlite3_step(statement) == SQLITE_ROW; ++seen)
        ShrSqliteShowRow(statement, visit);
    sqlite3_reset(statement);
    return seen;
}

std::vector<std::u16string> ShrSqlitePrimaryKey(sqlite3* database, std::u16string_view owner,
                                                std::u16string_view table) {
    // The field pk is the place in the key from 1 on, and 0 outside it: "primary key (b, a)" gives
    // b, then a.
    return ask(database, "select name from pragma_table_info(?1, ?2) where pk order by pk", ShrToUtf8(table),
               ShrToUtf8(owner));
}

// An index over some of the rows, or over an expression, is no key.
std::vector<std::u16string> ShrSqliteUniqueColumns(sqlite3* database, std::u16string_view owner,
                                                   std::u16string_view table) {
    // An expression has no name in an index, which is how such indexes are found. The columns of
    // all the indexes left come in one list, index by index.
    return ask(database,
               "select c.name from pragma_index_list(?1, ?2) i, pragma_index_info(i.name, ?2) c "
               "where i.[unique] and not i.partial "
               "and not exists (select 1 from pragma_index_info(i.name, ?2) where name is null) "
               "order by i.seq desc, c.seqno",
               ShrToUtf8(table), ShrToUtf8(owner));
}

// Without a column SQLite only looks whether the table exists, and without an owner it looks in
// all attached databases. A view is not found.
bool ShrSqliteHasTable(sqlite3* database, std::u16string_view table) {
    const std::string name = ShrToUtf8(table);
    return sqlite3_table_column_metadata(database, nullptr, name.c_str(), nullptr, nullptr, nullptr, nullptr, nullptr,
                                         nullptr) == SQLITE_OK;
}
