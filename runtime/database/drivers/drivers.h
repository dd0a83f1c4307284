// The kinds of databases there are. A driver is added by one function here and one row in transaction.cpp.
#pragma once

#include "runtime/database/statement.h"

class CVTransaction;

// Nothing when the database cannot be opened; the transaction's status and error text say why.
std::shared_ptr<ShrDbConnection> ShrDbOpenSqlite(CVTransaction&);
std::shared_ptr<ShrDbConnection> ShrDbOpenOdbc(CVTransaction&);

using ShrDbOpener = std::shared_ptr<ShrDbConnection> (*)(CVTransaction&);
ShrDbOpener ShrDbOpenerOf(std::u16string_view dbms); // null when there is no such kind
