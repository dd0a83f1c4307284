// Why the database has refused a row, for people, who know fields and no constraints.
#pragma once

#include <string>

class CVTransaction;
struct RFInstance;
struct RFUpdateError;

// With a transaction, SQLite is asked what its message does not tell.
std::u16string rfPlainReason(const RFInstance&, const RFUpdateError&, CVTransaction* = nullptr);
// Without the names that the database has for its rules; nothing when little else is known.
std::u16string rfReasonForStrangers(const RFInstance&, const RFUpdateError&);
