// SQLite: a database in a file, without a server.
#include "platform/trace.h"
#include "runtime/database/describe/sqlite_schema.h"
#include "runtime/database/dialects/column_types.h"
#include "runtime/database/dialects/exact_values.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/drivers/drivers.h"
#include "runtime/database/transaction.h"
#include "runtime/database/waiting.h"
#include "runtime/text/text.h"
#include "runtime/text/utf8.h"
#include "runtime/value/decimal_places.h"
#include "runtime/value/number_text.h"

#include <sqlite3.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <deque>
#include <thread>

namespace {

// The Timeout parameter replaces this when the connection is opened. The value bounds the retries
// of the busy handler, not how long a statement may run.
constexpr int kDefaultTimeout = 5; // seconds that a locked database is waited for

// A unique_ptr does not call its deleter for a null pointer. sqlite3_close_v2 puts off the closing
// while a statement is not finalized yet, so the order in which the owners let go does not make it
// fail.
struct SqliteCloser {
    void operator()(sqlite3* database) const { sqlite3_close_v2(database); }
    void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
    void operator()(sqlite3_value* value) const { sqlite3_value_free(value); }
};
using SqliteDatabase = std::unique_ptr<sqlite3, SqliteCloser>;
using SqliteHandle = std::unique_ptr<sqlite3_stmt, SqliteCloser>;
using SqliteValue = std::unique_ptr<sqlite3_value, SqliteCloser>;

// The extended code is needed to tell duplicates from other broken constraints, as all of them
// share one primary code.
ShrFailureKind kindOf(int extendedCode) {
    switch (extendedCode) {
    case SQLITE_CONSTRAINT_UNIQUE:
    case SQLITE_CONSTRAINT_PRIMARYKEY:
    case SQLITE_CONSTRAINT_ROWID:
        return ShrFailureKind::duplicate;
    }
    // The low byte of an extended code is its primary code. SQLITE_CONSTRAINT_NOTNULL is 1299, and
    // 1299 & 0xFF gives 19, which is SQLITE_CONSTRAINT, so it ends as a rule.
    switch (extendedCode & 0xFF) {
    case SQLITE_CONSTRAINT:
    case SQLITE_MISMATCH:
    case SQLITE_TOOBIG:
        return ShrFailureKind::rule;
    case SQLITE_BUSY:
    case SQLITE_LOCKED:
        return ShrFailureKind::locked;
    case SQLITE_INTERRUPT:
        return ShrFailureKind::cancelled;
    case SQLITE_CANTOPEN:
        return ShrFailureKind::disconnected;
    default:
        return ShrFailureKind::other;
    }
}

// Must run right after the call that failed, because SQLite keeps the error of its latest call
// only. The result is always false, so that callers can return it or put it behind an "or".
bool failWith(ShrDbOutcome& outcome, sqlite3* database) {
    // Comes first: a wait that was given up makes SQLite report an interruption or a lock, and
    // that would hide the reason.
    if (ShrDbWaiting::isGivenUp())
        return outcome.fail(ShrDbOutcome::kGivenUp, std::u16string(ShrDbOutcome::kGivenUpText));
    // This code comes from the authorizer, and SQLite's own message would not say what is
    // forbidden.
    if (sqlite3_errcode(database) == SQLITE_AUTH)
        return outcome.fail(SQLITE_AUTH, u"Reports reach nothing but their own database. Hosts can attach others.");
    const int code = sqlite3_extended_errcode(database);
    outcome.fail(code, ShrFromUtf8(sqlite3_errmsg(database)), kindOf(code));
    // Only these four constraints have a rule of their own. Other codes, those of duplicates
    // included, give "any" and are told apart by their kind.
    outcome.rule = code == SQLITE_CONSTRAINT_TRIGGER      ? ShrDbRule::raised
                   : code == SQLITE_CONSTRAINT_NOTNULL    ? ShrDbRule::notNull
                   : code == SQLITE_CONSTRAINT_CHECK      ? ShrDbRule::check
                   : code == SQLITE_CONSTRAINT_FOREIGNKEY ? ShrDbRule::foreignKey
                                                          : ShrDbRule::any;
    return false;
}

// Whether a statement asks for more than its own file: another one, or what all connections of the process share.
bool leadsOut(int action, const char* name, const char* function) {
    constexpr const char* kOfProcess[] = {"temp_store_directory", "soft_heap_limit", "hard_heap_limit"};
    switch (action) {
    case SQLITE_ATTACH: // VACUUM works in a nameless file, and writes a copy into one that has a name
        return !name || *name;
    case SQLITE_PRAGMA:
        return std::ranges::any_of(kOfProcess, [&](const char* each) { return sqlite3_stricmp(name, each) == 0; });
    case SQLITE_FUNCTION: // its values are addresses, and what stands there is called
        return sqlite3_stricmp(function, "fts3_tokenizer") == 0;
    default:
        return false;
    }
}

// Asked when a statement is prepared.
int allowOwnFileAlone(void* connection, int action, const char* first, const char* second, const char*, const char*) {
    // isOfHost is read anew at each question, so the answer follows the connection's present state
    // and not that of its construction.
    return leadsOut(action, first, second) && !static_cast<ShrDbConnection*>(connection)->isOfHost ? SQLITE_DENY
                                                                                                   : SQLITE_OK;
}

class SqliteConnection : public ShrDbConnection {
public:
    SqliteConnection(SqliteDatabase database, const ShrDbRules& rules, std::chrono::seconds patience, bool onlyReads)
        : m_database(std::move(database)), m_writer(ShrSqlDialectOf(u"SQLite"), ShrSqlNameCase::kept, rules),
          m_patience(patience), m_onlyReads(onlyReads) {
        constexpr int kStepsBetweenLooks = 10'000;
        // SQLite calls this about every 10,000 steps of its virtual machine. A result other than
        // zero interrupts the running statement, which is how a long query ends once nobody wants
        // it. Fewer steps would react sooner but cost more calls.
        sqlite3_progress_handler(
            handle(), kStepsBetweenLooks,
            [](void* self) { return int(!ShrDbWaiting::isWanted(static_cast<SqliteConnection*>(self))); }, this);
        // SQLite keeps one busy handler for a connection. Setting sqlite3_busy_timeout later would
        // replace this one, and with it the look at whether the wait is still wanted.
        sqlite3_busy_handler(
            handle(), [](void* self, int tries) { return int(static_cast<SqliteConnection*>(self)->waits(tries)); },
            this);
        // The cast to the base comes before the pointer turns into void*, because
        // allowOwnFileAlone casts it back to exactly that type. The two must stay alike.
        sqlite3_set_authorizer(handle(), allowOwnFileAlone, static_cast<ShrDbConnection*>(this));
    }

    // Writers take their lock at once: two that read first and write later would wait for each other.
    bool begin() override {
        if (m_onlyReads)
            return refuseWork();
        // SQLite refuses a begin inside of a transaction, so one that is open already is taken
        // over. m_hasBegun stays false if the lock cannot be had.
        return m_hasBegun = isWorking() || run("begin immediate");
    }
    // SQLite itself is asked, not a flag: autocommit is off exactly while a transaction is open,
    // however it was begun or ended.
    bool isWorking() const override { return !sqlite3_get_autocommit(handle()); }
    bool commit() override { return end("commit"); }
    bool rollback() override { return end("rollback"); }
    bool isAlive() override { return true; }
    // Some errors make SQLite roll back by itself. Then autocommit is on again while m_hasBegun
    // still says that there was work. Ask before commit or rollback, since both clear the flag.
    bool hasLostWork() const override { return m_hasBegun && !isWorking(); } // after a full disk, for one
    bool command(std::u16string_view sql) override { return run(ShrToUtf8(sql).c_str()); }

    std::unique_ptr<ShrDbStatement> prepare(std::u16string_view sql) override;
    std::vector<std::u16string> primaryKey(std::u16string_view owner, std::u16string_view table) override {
        return ShrSqlitePrimaryKey(handle(), owner, table);
    }
    std::vector<std::u16string> uniqueColumns(std::u16string_view owner, std::u16string_view table) override {
        return ShrSqliteUniqueColumns(handle(), owner, table);
    }
    bool hasTable(std::u16string_view table) override { return ShrSqliteHasTable(handle(), table); }
    const ShrSqlWriter& writer() const override { return m_writer; }

    sqlite3* handle() const { return m_database.get(); }

private:
    bool refuseWork() { return fail(SQLITE_READONLY, std::u16string(kOnlyReadsText)); }

    // Without an open transaction there is nothing to run, and SQLite would report an error for
    // it. If the statement fails, as a commit can on a locked file, m_hasBegun stays set and the
    // transaction can be tried again or rolled back.
    bool end(const char* how) {
        if (isWorking() && !run(how))
            return false;
        m_hasBegun = false;
        return true;
    }

    // For statements without values and without rows to read: sqlite3_exec gets no callback, so
    // rows are dropped. The error of an earlier call is cleared first.
    bool run(const char* sql) {
        clear();
        cvTrace(CVTraced::statements, [&] { return ShrFromUtf8(sql); });
        return sqlite3_exec(handle(), sql, nullptr, nullptr, nullptr) == SQLITE_OK || failWith(*this, handle());
    }

    // Somebody else has locked the file.
    bool waits(int tries) {
        constexpr std::chrono::milliseconds kFirst(1), kLongest(50);
        const auto now = std::chrono::steady_clock::now();
        // A count of zero means a new lock, so the clock starts anew and each lock gets the full
        // patience. With a patience of zero the first call gives up already.
        if (tries == 0)
            m_lockedSince = now;
        if (now - m_lockedSince >= m_patience || !ShrDbWaiting::isWanted(this))
            return false;
        // The pauses grow by a millisecond: 1, 2, 3 and so on, up to 50 from the fiftieth try on.
        // Short locks cost little time, long ones few wakeups.
        std::this_thread::sleep_for(std::min(kFirst * (tries + 1), kLongest));
        return true;
    }

    SqliteDatabase m_database;
    ShrSqlWriter m_writer;
    const std::chrono::seconds m_patience;
    const bool m_onlyReads;
    std::chrono::steady_clock::time_point m_lockedSince;
    bool m_hasBegun = false;
};

// Runs one prepared statement. execute binds the values and steps to the first row, peek may copy
// rows in advance, and fetch hands out the copies before it moves the cursor on. The connection is
// shared, so it lives at least as long as its statements.
class SqliteStatement : public ShrDbStatement {
public:
    SqliteStatement(std::shared_ptr<SqliteConnection> connection, SqliteHandle handle, bool needsTransaction)
        : m_connection(std::move(connection)), m_handle(std::move(handle)), m_needsTransaction(needsTransaction) {}

    std::vector<ShrDbColumn> describe() override;
    std::vector<ShrDbColumn> describeFully() override {
        std::vector<ShrDbColumn> columns = describe();
        ShrSqliteCompleteColumns(m_handle.get(), columns);
        return columns;
    }
    int peek(int rows, const ShrDbValueVisitor& visit) override {
        return keepsFirstRows ? keepFirst(rows, visit) : ShrSqlitePeek(m_handle.get(), rows, visit);
    }
    size_t parameterCount() const override { return size_t(sqlite3_bind_parameter_count(m_handle.get())); }
    bool execute(std::span<const ShrDbBind> values) override;
    bool fetch() override;
    void closeCursor() override;

private:
    bool step();
    void reset();
    int keepFirst(int rows, const ShrDbValueVisitor& visit);
    int bind(int parameter, const ShrDbBind& bind);
    int bindText(int parameter, std::u16string_view text);
    void learnOrigins();
    bool read(int column, sqlite3_value* value);

    std::shared_ptr<SqliteConnection> m_connection;
    SqliteHandle m_handle; // freed before the connection
    const bool m_needsTransaction;
    // SQLite gets pointers into these strings and makes no copy, so they must stay unchanged and
    // in place while the statement can still run with them.
    std::vector<std::string> m_texts; // bound texts, by parameter

    struct Origin {
        bool isStored = false;    // not worked out by the select
        std::optional<int> scale; // that it declares
    };
    std::vector<Origin> m_origins; // by column, from the first row on

    // Executing steps to the first row already, so that errors show there.
    enum class Cursor { closed, onFirstRow, open } m_cursor = Cursor::closed;
    std::deque<std::vector<SqliteValue>> m_firstRows; // that peek has read already, before the cursor
};

// Of "decimal(12, 2)" the 2, and of an integer 0. Nothing when the declaration leaves it open.
std::optional<int> scaleOfDeclaration(const char* declaration) {
    const ShrDbColumnType& type = ShrSqliteColumnType(ShrSqliteText(declaration));
    if (type.type != ShrDbType::number || type.digits != ShrDbDigits::twofoldOrWhole)
        return std::nullopt;
    unsigned size = 0;
    int scale = 0;
    // Skips all up to the bracket, then reads size and scale. "decimal(12, 2)" fills both,
    // "decimal(12)" only the size and leaves the scale at 0. The widths of nine digits keep the
    // numbers within an int, and a negative scale is clamped to 0.
    const bool hasSize = std::sscanf(declaration, "%*[^(](%9u ,%9d", &size, &scale) > 0;
    return hasSize || type.declaredAs ? std::optional(std::clamp(scale, 0, kMostDecimalPlaces)) : std::nullopt;
}

// Goes by declarations alone and needs no row, so it works before execute. A stored value can
// still have another type, which is why read asks each value for its own.
std::vector<ShrDbColumn> SqliteStatement::describe() {
    std::vector<ShrDbColumn> columns(sqlite3_column_count(m_handle.get()));
    for (int i = 0; i < int(columns.size()); ++i) {
        const char* declaration = sqlite3_column_decltype(m_handle.get(), i);
        const ShrDbColumnType& type = ShrSqliteColumnType(ShrSqliteText(declaration));
        ShrDbColumn& column = columns[size_t(i)];
        column.name = ShrSqliteText(sqlite3_column_name(m_handle.get(), i));
        column.type = type.type;
        column.digits = type.digits;
        column.length = type.length;
        column.scale = scaleOfDeclaration(declaration).value_or(0);
        // Stays null for a column that the select works out, as it has no origin to ask. Such a
        // column does not count as loose.
        const char* collation = nullptr;
        if (const std::optional<ShrSqliteOrigin> origin = ShrSqliteOriginOf(m_handle.get(), i)) {
            column.table = ShrFromUtf8(origin->table);
            sqlite3_table_column_metadata(m_connection->handle(), origin->owner, origin->table, origin->column, nullptr,
                                          &collation, nullptr, nullptr, nullptr);
        }
        // Any collation but binary, such as NOCASE, can treat different texts as equal.
        column.isLoose = collation && sqlite3_stricmp(collation, "binary") != 0;
    }
    return columns;
}

int SqliteStatement::bindText(int parameter, std::u16string_view text) {
    // Parameters count from 1, the texts from 0. execute has made room for all of them before the
    // first is bound: growing the vector here would move strings whose addresses SQLite has.
    std::string& kept = m_texts[parameter - 1];
    kept.clear();
    shrAppendUtf8(kept, text);
    // An empty std::string still has an address, so an empty text arrives as one. SQLite would
    // take a null pointer for NULL.
    return sqlite3_bind_text64(m_handle.get(), parameter, kept.data(), kept.size(), SQLITE_STATIC, SQLITE_UTF8);
}

// Returns an SQLite code, where zero means bound. The wish for text goes before the value's type,
// so a number marked isText is bound as its text.
int SqliteStatement::bind(int parameter, const ShrDbBind& bind) {
    sqlite3_stmt* statement = m_handle.get();
    const RFValueView& value = bind.value;
    if (value.isNull())
        return sqlite3_bind_null(statement, parameter);
    if (bind.isText)
        return bindText(parameter, value.asText());

    switch (value.type) {
    case RFValueType::longInteger:
        return sqlite3_bind_int64(statement, parameter, value.longInteger);
    case RFValueType::unsignedLong:
        return sqlite3_bind_int64(statement, parameter, value.unsignedLong);
    case RFValueType::number:
        return sqlite3_bind_double(statement, parameter, value.number);
    case RFValueType::real:
        return sqlite3_bind_double(statement, parameter, rfWiden(value.real));
    case RFValueType::decimal: {
        // A whole number goes in as an integer before any double is tried, as doubles skip whole
        // numbers from 2^53 on: 9007199254740993 would become 9007199254740992.
        if (const auto whole = value.decimal.scale() == 0 ? value.decimal.toInteger() : std::nullopt)
            return sqlite3_bind_int64(statement, parameter, *whole);
        // As a number if no digit is lost: a text never equals the result of a calculation.
        const double number = value.decimal.toDouble();
        const bool isExact = ShrDbFitsNumber(value.decimal);
        if (isExact && number != std::trunc(number))
            return sqlite3_bind_double(statement, parameter, number);
        // Reached by whole values with decimal places, and by those that a double cannot hold.
        // 12.00 is bound as the integer 12, a whole value beyond 64 bits as a double if that is
        // exact, and 12345678901234567.5 as text.
        const auto integer = value.decimal.truncated(0) == value.decimal ? value.decimal.toInteger() : std::nullopt;
        if (integer)
            return sqlite3_bind_int64(statement, parameter, *integer);
        return isExact ? sqlite3_bind_double(statement, parameter, number) : bindText(parameter, value.asText());
    }
    case RFValueType::datetime:
    case RFValueType::date:
    case RFValueType::time:
        return bindText(parameter, ShrDateTimeToText(value));
    case RFValueType::string:
    case RFValueType::timestamp: {
        if (!bind.isHexadecimal)
            return bindText(parameter, value.text);
        auto bytes = ShrBytesFromHex(value.text);
        // Text that is not hexadecimal cannot be bound. execute turns the code into the
        // statement's error.
        if (!bytes)
            return SQLITE_MISMATCH;
        std::string& kept = m_texts[parameter - 1];
        kept = std::move(*bytes);
        return sqlite3_bind_blob64(statement, parameter, kept.data(), kept.size(), SQLITE_STATIC);
    }
    default:
        return SQLITE_MISMATCH;
    }
}

bool SqliteStatement::execute(std::span<const ShrDbBind> values) {
    // SQLite refuses to bind values to a statement that is still in the middle of its rows, so the
    // reset has to come first. It also ends the use of the old texts before they are overwritten.
    closeCursor();
    clear();
    if (!checkValues(values))
        return false;
    m_texts.resize(values.size());
    for (int i = 0; i < int(values.size()); ++i) {
        if (const int error = bind(i + 1, values[i]))
            return fail(error, ShrSqliteText(sqlite3_errstr(error)));
    }
    // A transaction begun here stays open after success, and nothing in this class commits it. One
    // that was open before belongs to somebody else and is not rolled back below.
    const bool begins = m_needsTransaction && !m_connection->isWorking();
    if (begins && !m_connection->begin())
        return fail(*m_connection);

    // The total also counts rows that triggers change, while sqlite3_changes64 leaves them out. An
    // insert into a view with an "instead of" trigger shows 0 changes but a higher total, so the
    // count is given as unknown.
    const int64_t changesBefore = sqlite3_total_changes64(m_connection->handle());
    if (step()) {
        m_cursor = Cursor::onFirstRow;
    } else if (status != kNoRow) {
        // The rollback clears and sets errors of the connection only. The statement keeps the one
        // that step has noted.
        if (begins) // or the file stays locked for nothing
            m_connection->rollback();
        return false;
    }
    m_rowsFetched = 0;
    affectedRows = sqlite3_changes64(m_connection->handle());
    // The triggers of a view write its rows, and nobody counts these.
    const bool isUnseen = affectedRows == 0 && sqlite3_total_changes64(m_connection->handle()) != changesBefore;
    if (isUnseen || (m_needsTransaction && m_cursor == Cursor::onFirstRow)) // or it is counted behind its last row
        affectedRows = std::nullopt;
    // A statement without rows has left kNoRow here, which is no failure of execute. fetch sets it
    // again, as the cursor is closed.
    status = 0;
    return true;
}

// Shows rows and keeps copies of them, so that fetch can deliver them later without running the
// statement twice.
int SqliteStatement::keepFirst(int rows, const ShrDbValueVisitor& visit) {
    constexpr int64_t kMostBytes = 16'000'000;
    int64_t bytes = 0;
    // The size is looked at before each row, so the last one may exceed the limit.
    for (int seen = 0; seen < rows && bytes < kMostBytes; ++seen) {
        // On the first row execute has stepped already, and another step would lose that row.
        if (m_cursor == Cursor::closed || (m_cursor == Cursor::open && !step())) {
            status = status == kNoRow ? 0 : status; // fetch tells of the end, once it is there
            return seen;
        }
        m_cursor = Cursor::open;
        ShrSqliteShowRow(m_handle.get(), visit);
        std::vector<SqliteValue>& row = m_firstRows.emplace_back();
        for (int i = 0; i < sqlite3_column_count(m_handle.get()); ++i) {
            // A column's value is valid only until the next step, hence the copy. It is made
            // before sqlite3_column_bytes, which may turn a number into text to measure it.
            row.emplace_back(sqlite3_value_dup(sqlite3_column_value(m_handle.get(), i)));
            bytes += sqlite3_column_bytes(m_handle.get(), i);
        }
    }
    return rows;
}

// True when there is a row. Otherwise the cursor is closed.
bool SqliteStatement::step() {
    const int result = sqlite3_step(m_handle.get());
    if (result == SQLITE_ROW)
        return true;
    if (result == SQLITE_DONE)
        status = kNoRow;
    else
        failWith(*this, m_connection->handle());
    reset();
    return false;
}

bool SqliteStatement::fetch() {
    std::vector<SqliteValue> kept;
    // Kept rows go first, even if the cursor is closed by now, because peek may have read to the
    // end. When they run out, an open cursor stands on the last of them, so the next fetch steps
    // on.
    if (!m_firstRows.empty()) {
        kept = std::move(m_firstRows.front());
        m_firstRows.pop_front();
    } else if (m_cursor == Cursor::closed) {
        status = kNoRow;
        return false;
    } else if (m_cursor == Cursor::open && !step()) {
        return false;
    } else {
        // The cursor was on the first row, which execute has reached but nobody has read. From now
        // on each fetch steps.
        m_cursor = Cursor::open;
    }
    ++m_rowsFetched;
    if (m_origins.size() != m_row.count())
        learnOrigins();
    for (int i = 0; i < int(m_row.count()); ++i) {
        // A row has at least one column, so an empty "kept" means that the values come from the
        // cursor.
        sqlite3_value* const value = kept.empty() ? sqlite3_column_value(m_handle.get(), i) : kept[size_t(i)].get();
        if (m_row.wanted(i).type != RFValueType::none && !read(i, value))
            return failValue(ShrSqliteText(reinterpret_cast<const char*>(sqlite3_value_text(value))),
                             ShrSqliteText(sqlite3_column_name(m_handle.get(), i)));
    }
    return true;
}

// Done once and not for every row, since neither declarations nor origins change from row to row.
void SqliteStatement::learnOrigins() {
    m_origins.resize(m_row.count());
    for (int i = 0; i < int(m_origins.size()); ++i)
        m_origins[size_t(i)] = {.isStored = ShrSqliteOriginOf(m_handle.get(), i).has_value(),
                                .scale = scaleOfDeclaration(sqlite3_column_decltype(m_handle.get(), i))};
}

// What SQLite works out, such as a sum of 54201.600000000006, has fifteen digits that say something. It shows no others
// itself.
double withoutNoise(double number) {
    constexpr int kDigitsBehindFirst = 14;
    char text[32];
    // One digit before the point and fourteen behind it make fifteen: 54201.600000000006 is
    // written as 5.42016000000000e+04 and read back as 54201.6. The longest such text has 22
    // characters, so the buffer is large enough.
    const auto end = std::to_chars(text, std::end(text), number, std::chars_format::scientific, kDigitsBehindFirst).ptr;
    std::from_chars(text, end, number);
    return number;
}

// SQLite lets each value have its own type, whatever the column declares, so the value decides
// here.
bool SqliteStatement::read(int column, sqlite3_value* value) {
    switch (sqlite3_value_type(value)) {
    case SQLITE_INTEGER:
        return m_row.putInteger(column, sqlite3_value_int64(value));
    case SQLITE_FLOAT: {
        const Origin& origin = m_origins[size_t(column)];
        // A stored number keeps every digit. Only what the select has worked out is rounded.
        const double number = origin.isStored ? sqlite3_value_double(value) : withoutNoise(sqlite3_value_double(value));
        // What a column declares is no promise: one that has the same decimals in the report gets what is stored.
        const ShrDbWanted& wanted = m_row.wanted(column);
        // An empty origin.scale equals no number, so a column that declares no scale takes the
        // second way.
        return wanted.type == RFValueType::decimal && wanted.scale == origin.scale ? m_row.putFraction(column, number)
                                                                                   : m_row.putNumber(column, number);
    }
    case SQLITE_TEXT: {
        // The text is asked for before its size: in a database that stores UTF-16 the conversion
        // changes the number of bytes.
        const void* text = sqlite3_value_text(value);
        return m_row.putText(column,
                             std::string_view(static_cast<const char*>(text), size_t(sqlite3_value_bytes(value))));
    }
    case SQLITE_BLOB: {
        // For an empty blob SQLite returns a null pointer with a size of 0, which makes an empty
        // view.
        const void* bytes = sqlite3_value_blob(value);
        return m_row.putBytes(column,
                              std::string_view(static_cast<const char*>(bytes), size_t(sqlite3_value_bytes(value))));
    }
    default:
        return m_row.putNull(column);
    }
}

// Leaves the kept rows alone, because step calls it at the end of the data, when fetch may still
// have to deliver them. closeCursor drops them too.
void SqliteStatement::reset() {
    sqlite3_reset(m_handle.get());
    m_cursor = Cursor::closed;
}

void SqliteStatement::closeCursor() {
    reset();
    m_firstRows.clear();
}

// These cannot run inside of a transaction.
bool standsAlone(std::u16string_view sql) {
    const std::u16string_view text = ShrTrim(sql);
    constexpr std::u16string_view kWords[] = {u"pragma", u"vacuum", u"attach", u"detach"};
    // Only the start of the text is compared. If it is shorter than the word, substr returns what
    // there is, and the two differ.
    return std::any_of(std::begin(kWords), std::end(kWords), [&](std::u16string_view word) {
        return ShrEqualsIgnoringCase(text.substr(0, word.size()), word);
    });
}

// Compiles the text and refuses what cannot run here: several statements, none at all, or a
// writing one on a connection that only reads. Each refusal leaves its reason in the connection
// and returns null.
std::unique_ptr<ShrDbStatement> SqliteConnection::prepare(std::u16string_view sql) {
    clear();
    cvTrace(CVTraced::statements, [&] { return sql; });
    const std::string text = ShrToUtf8(sql);
    const char* rest = nullptr;
    sqlite3_stmt* statement = nullptr;
    // Only one with placeholders is likely to run again. The others may use the quick memory, which is small.
    const unsigned use = text.find('?') == text.npos ? 0 : SQLITE_PREPARE_PERSISTENT;
    // The length includes the closing zero, which spares SQLite a copy of the text. "rest" then
    // points into "text" behind the first statement, so "text" must outlive the second look.
    if (sqlite3_prepare_v3(handle(), text.c_str(), int(text.size()) + 1, use, &statement, &rest)) {
        failWith(*this, handle());
        return nullptr;
    }
    SqliteHandle owner(statement);
    // What follows would never run. Blanks and comments are no statement.
    sqlite3_stmt* second = nullptr;
    // "select 1; -- done" passes, as its rest compiles to no statement. "select 1; select 2" gives
    // a second one, which the temporary handle below frees.
    const bool isRestBroken = *rest && sqlite3_prepare_v2(handle(), rest, -1, &second, nullptr) != SQLITE_OK;
    if (!statement || isRestBroken || SqliteHandle(second)) {
        fail(SQLITE_MISUSE, statement ? u"Only one statement can run at a time." : u"There is no statement to run.");
        return nullptr;
    }
    const bool onlyReads = sqlite3_stmt_readonly(statement);
    if (m_onlyReads && !onlyReads) {
        refuseWork();
        return nullptr;
    }
    const bool needsTransaction = !onlyReads && !standsAlone(sql);
    // shared_from_this needs a connection that a shared_ptr owns, as ShrDbOpenSqlite creates it.
    return std::make_unique<SqliteStatement>(std::static_pointer_cast<SqliteConnection>(shared_from_this()),
                                             std::move(owner), needsTransaction);
}

} // namespace

std::shared_ptr<ShrDbConnection> ShrDbOpenSqlite(CVTransaction& transaction) {
    const ShrDbParameters& parameters = transaction.parameters;
    const std::string file = ShrToUtf8(transaction.login.database.value_or(u""));
    // A file that is not there is a mistake, not a wish for a new database.
    int flags = SQLITE_OPEN_NOMUTEX | (parameters.isOn(u"ReadOnly") ? SQLITE_OPEN_READONLY : SQLITE_OPEN_READWRITE);
    if (file == ":memory:")
        flags |= SQLITE_OPEN_MEMORY | SQLITE_OPEN_CREATE;

    sqlite3* handle = nullptr;
    const int error = sqlite3_open_v2(file.c_str(), &handle, flags, nullptr);
    // SQLite mostly hands out a handle even when opening fails, and it has to be closed as well.
    // So it gets its owner before the error is looked at. It is null only when memory ran out, and
    // then the message comes from the code alone.
    SqliteDatabase database(handle);
    if (error != SQLITE_OK) {
        transaction.fail(
            error, ShrFromUtf8(file) + u": " + ShrSqliteText(handle ? sqlite3_errmsg(handle) : sqlite3_errstr(error)),
            ShrFailureKind::disconnected);
        return nullptr;
    }
    // SQLite usually ignores foreign keys unless each connection turns them on.
    sqlite3_db_config(handle, SQLITE_DBCONFIG_ENABLE_FKEY, 1, nullptr);
    // Turns off features by which plain SQL could damage the file, such as writing to the schema
    // table.
    sqlite3_db_config(handle, SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr);
    // A misspelt name in double quotes is an error, not a text.
    sqlite3_db_config(handle, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
    const std::chrono::seconds patience(parameters.number(u"Timeout", kDefaultTimeout));
    return std::make_shared<SqliteConnection>(std::move(database), transaction.rules, patience,
                                              parameters.isOn(u"OnlyReads"));
}
