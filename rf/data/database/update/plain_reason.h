// Why the database has refused a row, for people, who know fields and no constraints.
#pragma once

#include <string>

class CVTransaction;
struct RFInstance;
struct RFUpdateError;

// With a transaction, SQLite is asked what its message does not tell.
std::u16string rfPlainReason(const RFInstance&, const RFUpdateError&, CVTransaction* = nullptr);
