// What the catalogue of a database says of the columns of a table. Drivers tell less: they describe time(0) like a time
// of any precision, and numeric(28,6) like a numeric without limits.
#pragma once

#include "runtime/database/dialects/column_types.h"
#include "runtime/database/transaction.h"

struct ShrDbTableColumn {
    std::u16string name;                    // as the database stores it
    const ShrDbColumnType* type = nullptr;  // null: one of the database's own making, which comes as a text
    std::optional<int> length;              // of a text that has a limit
    std::optional<int> digits;              // that a number has behind its point, or a time behind its seconds
    bool isGenerated = false;               // the database writes it, nobody else can
    ShrDbOddity oddity = ShrDbOddity::none; // a list has that of its elements
    bool isFlag = false;                    // declared as true or false
    bool isNeverNull = false;               // has an empty text where there is nothing to say
    bool hasEmptyText = true;               // unlike a uuid, or a list
    bool isLoose = false;                   // as in ShrDbColumn
};

// The table's name is one of a statement. Empty when the database says nothing.
std::vector<ShrDbTableColumn> ShrDbTableColumns(CVTransaction&, std::u16string_view table);

// The columns of keys: their values name a row of this table or of another. Names are as the database stores them.
std::vector<std::u16string> ShrDbNamingColumns(CVTransaction&, std::u16string_view table);
// The columns of each unique key: where all of them have a value, no other row has the same ones.
std::vector<std::vector<std::u16string>> ShrDbUniqueKeys(CVTransaction&, std::u16string_view table);
// The columns that hold JSON.
std::vector<std::u16string> ShrDbJsonColumns(CVTransaction&, std::u16string_view table);
// The columns for which an INSERT can take many values at once, as the text of a list: {1,"two",NULL}.
struct ShrDbListedColumn {
    std::u16string name;   // as the database stores it
    std::u16string reader; // the SQL that reads the list, which stands there as "?"
};
std::vector<ShrDbListedColumn> ShrDbListedColumns(CVTransaction&, std::u16string_view table);
// The columns without a type, which keep an amount as the text that came.
std::vector<std::u16string> ShrDbUntypedColumns(CVTransaction&, std::u16string_view table);

// What the database puts into a column by itself.
enum class ShrDbFilling : uint8_t {
    never,
    whenLeftOut, // by an INSERT
    whenNull,    // the same, also because the column can hold no null
    always,      // with every change of the row
    evenKeys,    // the same, and keys that an INSERT wrote
    respelled,   // the value that it was given, in its own way, like a set in its own order
};
struct ShrDbFilledColumn {
    std::u16string name; // as the database stores it; empty: any column
    ShrDbFilling filling;
};
// A column may be told twice, when it is respelled as well. Nothing when the database does not tell.
std::optional<std::vector<ShrDbFilledColumn>> ShrDbFilledColumns(CVTransaction&, std::u16string_view table);

// What the values of a column are. Moments are days with a time.
enum class ShrDbHeld : uint8_t {
    unknown,
    numbers,
    wholeNumbers,
    dates,
    texts,
    times,
    moments,
    flags, // true and false, which come as 1 and 0
};
constexpr bool ShrDbAreNumbers(ShrDbHeld held) {
    return held == ShrDbHeld::numbers || held == ShrDbHeld::wholeNumbers;
}
constexpr bool ShrDbAreDays(ShrDbHeld held) {
    return held == ShrDbHeld::dates || held == ShrDbHeld::moments;
}
struct ShrDbHeldColumn {
    std::u16string name; // as the database stores it
    ShrDbHeld held;
};
// In their order, also those of a view. Empty when the database does not tell.
std::vector<ShrDbHeldColumn> ShrDbHeldColumns(CVTransaction&, std::u16string_view table);
// What a place in a select takes: one value, or a text with several, as PostgreSQL has them: "{1,2}" and "[1,2)".
enum class ShrDbShape : uint8_t { one, list, range };
struct ShrDbTaken {
    const ShrDbColumnType* type = nullptr; // null: one of the database's own making, which it reads from a text
    ShrDbShape shape = ShrDbShape::one;
};
// What the database says of "$1", "$2" and so on. Empty when it does not tell, or refuses the select.
std::vector<ShrDbTaken> ShrDbTakenValues(CVTransaction&, std::u16string_view select);
// What stands behind a view: a select, or the statement that created it; empty when it may not be read. Nothing for a
// table.
std::optional<std::u16string> ShrDbViewText(CVTransaction&, std::u16string_view name);

// The columns with fractions of which many values are below 0, as money that was spent. A shop has a refund now and
// then.
std::vector<std::u16string> ShrDbSpendingColumns(CVTransaction&, std::u16string_view table);
// The columns of texts that may be days, where the database has no type for these: they hold nothing else.
std::vector<std::u16string> ShrDbDayTextColumns(CVTransaction&, std::u16string_view table);
std::vector<std::u16string> ShrDbDatedTextColumns(CVTransaction&, std::u16string_view table); // which hold some already
// Whether the days of a column are stored without a time. Nothing where the column's type decides, or no day is there.
std::optional<bool> ShrDbHasPlainDays(CVTransaction&, std::u16string_view table, std::u16string_view column);
// Whether a function gives a line for each of several values when it stands among the columns of a select.
bool ShrDbGivesSets(CVTransaction&, std::u16string_view function);

// The columns with moments that the connection shows by other clocks than those of this machine.
struct ShrDbOtherClocks {
    std::vector<std::u16string> columns;
    bool areChosen = false; // by the login, or by the user's role
};
ShrDbOtherClocks ShrDbFindOtherClocks(CVTransaction&, std::u16string_view table);
// Whether the connection shows moments by our clocks. Any table with such a column can tell.
bool ShrDbHasOurClocks(CVTransaction&, std::u16string_view table);
