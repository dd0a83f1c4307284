// What sets the databases apart: the types of their columns, their SQL, and the habits of their drivers. Each has a
// file in databases/ that says all of it.
#pragma once

#include "runtime/database/dialects/column_types.h"

#include <cstdint>
#include <span>
#include <string_view>
#include <utility>

struct ShrSqlDialect {
    // What a backslash means inside a text literal.
    enum class Backslash : uint8_t {
        plain,        // a character like any other
        escapeString, // E'a\\b' is safe whatever the session's settings are
        hexadecimal,  // depends on the session's settings: texts with one are written as bytes
        unknown,      // nobody knows: no such literal can be written
    };
    enum class Bytes : uint8_t { quotedX, prefix0x, quotedText, hexToRaw };
    enum class Calls : uint8_t {
        none,         // there are no procedures
        escape,       // {call name(a, b)}
        execute,      // execute name a, @b = 1
        selectOrCall, // functions are selected from, procedures called; both give their outputs as a row
        callByPlace,  // call name(a, b): arguments have no names there
    };
    // How a column that knows only true and false wants 1 and 0.
    enum class Flags : uint8_t {
        numbers,
        bytes, // the text "1" does not fit into a column of one bit, the byte does
        texts, // a literal without quotes is a number, and refused
    };
    enum class Returning : uint8_t {
        none,
        always,     // an INSERT can give back columns of the new row: " RETURNING id"
        withValues, // only one that has values for "?"
        early,      // as they were before the triggers of the table ran
    };

    std::u16string_view product; // how the database's own name begins
    std::span<const ShrDbColumnType> types;

    // Its SQL
    std::u16string_view quotes = u"\"\"";
    std::u16string_view lock = {};      // ends a select whose rows nobody else may change now
    std::u16string_view firstRows = {}; // ends a select before the number of rows that it gives
    size_t longestName = 200;           // of a column in a select, in bytes: what is longer would be cut
    Backslash backslash = Backslash::unknown;
    Bytes bytes = Bytes::quotedX;
    bool comparesLongTexts = false; // texts without a length can stand in a WHERE clause
    bool hasPlainDates = false;     // dates are texts; other databases get {ts '...'} and the like
    bool marksUnicode = false;      // N'...' for texts beyond ASCII
    bool hasSavepoints = false;
    bool releasesSavepoints = true;
    Calls calls = Calls::escape;
    Returning returning = Returning::none;
    int32_t returningSince = 0;       // the version that learnt it: 1005 for 10.5
    size_t rowsOfInsert = 0;          // that one INSERT takes best; 0 where each wants its own
    bool hasWordDefault = false;      // for what the database puts into a row itself: "VALUES (7, DEFAULT)"
    bool columnsTakeAll = false;      // their types promise nothing about their values
    bool jsonIsText = false;          // a long one, with a check that no empty text passes
    bool readersBlockWriters = false; // an open cursor keeps other connections from writing
    bool callsBlockOthers = false;    // nothing else runs on the connection before a call's cursor is closed
    bool keepsView = false;           // once work has begun, selects may show what was there then, unless they lock it
    Flags flags = Flags::numbers;
    bool lacksEquality = false;       // for some types of columns
    bool bindsTexts = false;          // the value of a "?" is a text to its functions: '1' is not 1.00
    bool guessesTypes = false;        // of a "?" in a calculation, from what stands beside it: "? * 2" is whole
    bool refusesTypeless = false;     // a "?" whose place tells no type, as in "? is null"
    bool refusesStrangeTexts = false; // also in a comparison: 'x' must be a value of the enumeration there

    // What its ODBC driver does
    std::span<const std::u16string_view> driverNames = {}; // words in the name of such a driver
    // The option by which a row counts as changed when it holds the new values already. Without it nobody notices,
    // where a key means several rows, that another one was changed. 0: there is none.
    int foundRowsOption = 0;
    bool countsChangesOnly = false; // without that option
    bool needsUtf8 = false;         // it miscounts UTF-16 texts that hold letters like U+00D8
    bool readsTooFar = false;       // by a character behind a statement
    bool hidesNoDay = false;        // the date of no day is null to it, which is another key
    bool takesBatches = false;      // it sends many rows at a time, and tells how many were changed
    bool batchesNewPlans = false;   // but one by one where it was asked about the statement
    bool keepsWholeResults = false; // unless a cursor gives it a portion at a time
    bool endsWithCount = false;     // nothing comes behind the number of changed rows
    bool warnsOfErrors = false;     // it calls some errors warnings, and never tells of a real warning
    bool driverCancels = false;     // but for what it asks the server while it prepares a statement

    // What a connection is told and asked
    bool takesSeveral = false; // statements in one message, of which the first one's rows are read
    std::u16string_view firstStatement = {};
    // While no work is open, statements run read-only, each for itself: the server refuses what is more than reading,
    // and that begins the work. These commands lead from the one to the other and back. Empty: a statement's own words
    // must tell.
    std::u16string_view beginsWork = {}, endsWork = {};
    bool letsFunctionsWrite = false; // also where the transaction only reads: large objects, settings of the session
    bool beginsByCommand = false;    // the first one lets a transaction begin, and not the driver
    // 1 while a transaction is open. Where a failure may take back all of it, or a statement commit it, unasked.
    std::u16string_view workQuery = {};
    // Does nothing, also in a transaction that has failed. For drivers that do not notice when the server has gone.
    std::u16string_view emptyStatement = {};
    // What it had to say of the last statement: level, code and text. For one that reads "7x" as the number 7.
    std::u16string_view warningsQuery = {};
    std::u16string_view misreadWarning = {}; // how its text begins then, with what was misread at its end
    std::u16string_view detailsMark = {};    // in an error: behind it stands the whole row, also what no report shows
    // With a statement as text behind it: the server says what is wrong with that, and runs nothing. For a driver that
    // asks it about selects alone.
    std::u16string_view checkingStatement = {};
    // Gives the statement with which another connection ends what runs on this one. For a driver whose own cancel must
    // not come while it prepares a statement.
    std::u16string_view cancelQuery = {};
    // 1 while the server works for the connection with the number that the answer above has: {}
    std::u16string_view sessionQuery = {};
    // How long its statements wait for locks, with a place for the seconds: {}
    std::u16string_view lockTimeout = {};
    // Ends such waits where nobody has said how long they may last, and the server has no end of its own.
    std::u16string_view usualLockTimeout = {};
    // Lets its clocks show our time, with a place for the zone: {}. Nothing happens where somebody has chosen another.
    std::u16string_view timeZone = {};
    bool takesOffsets = false; // for a zone: "+09:00" is east of Greenwich, and known to servers without names of zones
    // The columns with moments that the session shows by other clocks than ours, and 1 where somebody has chosen those.
    // With places for what our clocks show at 1767225600 and at 1782864000, a winter and a summer.
    std::u16string_view otherClocksQuery = {};
    std::u16string_view reservedWords = {};             // besides those of all databases, between blanks
    std::u16string_view defaultRow = u"DEFAULT VALUES"; // in an INSERT without columns
    std::u16string_view asReal = u" as real)";          // the end of a cast
    // Behind a text that is compared with a column whose collation takes others for the same. The second one is for
    // columns of a fixed width, where blanks at the end mean nothing.
    std::u16string_view exactly = {}, exactlyPadded = {};
    // What stands around values: of money, and of moments that may be spelled in several ways.
    std::pair<std::u16string_view, std::u16string_view> asMoney = {}, asMoment = {};
    std::pair<std::u16string_view, std::u16string_view> asZoned = {}; // of a time that comes with its zone
    // Of a column with moments the seconds since 1970, behind {keys}, for those from {from} to {to}.
    std::u16string_view momentsQuery = {};
    // Queries with places for names, see ShrSqlWriter::fill. Empty when the database has no such thing.
    // Waits until no other import into the table is open. Empty: whoever has begun to write is alone.
    std::u16string_view importLock = {};
    std::u16string_view importUnlock = {};  // where the end of the transaction does not let others go on
    std::u16string_view identityQuery = {}; // what the last INSERT put into the identity column. With {column}:
                                            // into any column
    // Lets the column's numbers go on behind the highest of the table. Gives 0 where the user may not do that. Empty:
    // they do so by themselves.
    std::u16string_view countOnQuery = {};
    std::u16string_view dependantsQuery = {}; // a row when rows of other tables would go, or change, with a deleted one
    std::u16string_view lastingQuery = {};    // a row when the table takes no change back
    std::u16string_view keptViewQuery = {};   // a row when selects show what was there when the work began
    // Columns that the database fills in, each with a word for ShrDbFilling (table_columns.cpp). Without a name: any
    // column.
    std::u16string_view filledColumnsQuery = {};
    // By column: its name, its type, the length of its texts and its digits behind the point (null: without a limit),
    // 1 where nobody but the database can write, 1 where any text but no null can stand, 2 where no empty text can, and
    // 1 where the collation takes texts for the same that are not.
    std::u16string_view columnsQuery = {};
    // The columns of its primary, unique and foreign keys. Empty: the driver knows the primary one.
    std::u16string_view keysQuery = {};
    // The columns for which an INSERT can take many values at once, each with the SQL that reads the text of such a
    // list.
    std::u16string_view listsQuery = {};
    // The columns that are declared to hold JSON.
    std::u16string_view jsonColumnsQuery = {};
    std::u16string_view untypedColumnsQuery = {};
    // Commands between which no statement takes longer than a second, where the driver does not see to that.
    std::u16string_view beginsShortWork = {}, endsShortWork = {};
    // With {column}: a row when the column holds a time that no clock shows. Empty: there are none.
    std::u16string_view longTimeQuery = {};
    // With {column}: 1 when it holds most days without a time, 0 when with midnight, null when there are none. Empty:
    // the type of the column decides.
    std::u16string_view plainDaysQuery = {};
    // With a place for a time, not for names: a row when the clocks showed that time twice.
    std::u16string_view repeatedTimeQuery = {};
    // The same for a time that the clocks never showed. The database would take a later one. Empty: it refuses them.
    std::u16string_view skippedTimeQuery = {};
    // With a place for a number: the text that the server itself writes for that much money, the only one that it reads
    // right whatever its language is. No row when money has no room for the digits. Empty: there is no such type.
    std::u16string_view moneyQuery = {};
    std::u16string_view procedureQuery = {};  // a row when the name is that of a procedure, not of a function; empty:
                                              // only procedures can be called
    std::u16string_view parametersQuery = {}; // the names of a procedure's parameters, in order
    // The columns of a table or view, in their order, each with a word for ShrDbHeld; null where nobody knows it.
    std::u16string_view heldQuery = {};
    // The types of the values that the prepared "rowframe_select" takes, each with a word for ShrDbShape.
    std::u16string_view takenQuery = {};
    // The names of its unique keys, each with one of its columns.
    std::u16string_view uniqueKeysQuery = {};
    std::u16string_view setFunctionQuery = {}; // a row when the function may give several lines among the columns
    // The select behind a view, empty where it may not be read. No row for a table.
    std::u16string_view viewQuery = {};
};

// The dialect of a database product; for one that is not known, without a product and with the types, quotes and
// capabilities of standard SQL.
const ShrSqlDialect& ShrSqlDialectOf(std::u16string_view product);
// The same by the name of an ODBC driver, as far as that tells it.
const ShrSqlDialect& ShrSqlDialectOfDriver(std::u16string_view driver);
