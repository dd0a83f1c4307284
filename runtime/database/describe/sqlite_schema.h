// What SQLite knows of its tables.
#pragma once

#include "runtime/database/statement.h"

struct sqlite3;
struct sqlite3_stmt;

std::u16string ShrSqliteText(const char* utf8); // null is an empty text

// The column of a table whose values a column of a statement shows. Nothing when the select works them out. Of a
// recursive select, SQLite names a table that is in no database.
struct ShrSqliteOrigin {
    const char* owner = nullptr;
    const char* table = nullptr;
    const char* column = nullptr;
};
std::optional<ShrSqliteOrigin> ShrSqliteOriginOf(sqlite3_stmt* statement, int column);

// Adds to the columns of a statement what their declarations say.
void ShrSqliteCompleteColumns(sqlite3_stmt* statement, std::vector<ShrDbColumn>& columns);
int ShrSqlitePeek(sqlite3_stmt* statement, int rows, const ShrDbValueVisitor& visit);
void ShrSqliteShowRow(sqlite3_stmt* statement, const ShrDbValueVisitor& visit); // the current one
std::vector<std::u16string> ShrSqlitePrimaryKey(sqlite3* database, std::u16string_view owner,
                                                std::u16string_view table);
std::vector<std::u16string> ShrSqliteUniqueColumns(sqlite3* database, std::u16string_view owner,
                                                   std::u16string_view table);
bool ShrSqliteHasTable(sqlite3* database, std::u16string_view table);
