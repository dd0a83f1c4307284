// What SQLite knows of its tables.
#pragma once

#include "runtime/database/statement.h"

struct sqlite3;
struct sqlite3_stmt;

// Adds to the columns of a statement what their declarations say.
void ShrSqliteCompleteColumns(sqlite3_stmt* statement, std::vector<ShrDbColumn>& columns);
int ShrSqlitePeek(sqlite3_stmt* statement, int rows, const ShrDbValueVisitor& visit);
void ShrSqliteShowRow(sqlite3_stmt* statement, const ShrDbValueVisitor& visit); // the current one
std::vector<std::u16string> ShrSqlitePrimaryKey(sqlite3* database, std::u16string_view owner,
                                                std::u16string_view table);
std::vector<std::u16string> ShrSqliteUniqueColumns(sqlite3* database, std::u16string_view owner,
                                                   std::u16string_view table);
bool ShrSqliteHasTable(sqlite3* database, std::u16string_view table);
