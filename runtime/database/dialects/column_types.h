// The types that the columns of each database have: which values a report finds there, how it declares them, how
// exactly they are kept, and what has to be minded when they are written and found again.
#pragma once

#include "runtime/database/statement.h"

// How a driver hands out the values.
enum class ShrDbForm : uint8_t {
    text,
    capitals, // a text that the database itself writes in small letters
    integer,
    single,
    number,
    money,
    date,
    moment,
    bytes
};

struct ShrDbColumnType {
    std::u16string_view name; // as driver and catalogue call it; of SQLite, a word in the declaration
    ShrDbType type = ShrDbType::text;
    std::optional<CVColumnType> declaredAs = CVColumnType::text; // nothing: its values must tell
    ShrDbDigits digits = ShrDbDigits::all;
    ShrDbForm form = ShrDbForm::text;
    ShrDbOddity oddity = ShrDbOddity::none;
    uint32_t length = 0; // of every text; 0: each column has its own
};

// Null for a name that the database's table does not have. Names of other products are those of standard SQL.
const ShrDbColumnType* ShrDbFindColumnType(std::u16string_view product, std::u16string_view name);
// Of a column as SQLite's users declare it, in words of their own.
const ShrDbColumnType& ShrSqliteColumnType(std::u16string_view declaration);
