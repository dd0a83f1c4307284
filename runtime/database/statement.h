// Statements and their rows, the same for every database. Each kind of database implements these two classes.
#pragma once

#include "runtime/database/drivers/fetched_row.h"
#include "runtime/reason.h"
#include "runtime/value/value.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class ShrSqlWriter;

// Which rule was broken when a failure is of that kind.
enum class ShrDbRule : uint8_t {
    any,
    foreignKey,
    notNull,
    check,
    raised, // by a trigger or procedure, whose author has written the text for people
};

// How the last operation went. Status 0 is success, 1 says that there are no (more) rows, any other value is the
// database's error code. After a success the text may hold a warning.
struct ShrDbOutcome {
    static constexpr int32_t kNoRow = 1;
    // The connection broke in the middle of a commit: what was to be saved may be saved.
    static constexpr int32_t kUncertain = -6;
    // Whoever waited for the statement gave up.
    static constexpr int32_t kGivenUp = -7;
    // A procedure was only to read, and does more behind its first rows: to be run again, once the work has begun.
    static constexpr int32_t kIsWork = -8;
    static constexpr std::u16string_view kOnlyReadsText =
        u"This would change the database, or is no single select, and the connection only reads.";
    static constexpr std::u16string_view kGivenUpText = u"The work was cancelled.";
    static constexpr std::u16string_view kLostText =
        u"What was saved since the last commit is lost. Roll back, and save it again.";

    int32_t status = 0;
    std::u16string errorText;
    ShrFailureKind kind = ShrFailureKind::other; // the same on every database
    ShrDbRule rule = ShrDbRule::any;

    bool succeeded() const { return status == 0; }
    // The database was kept from answering: nobody knows what it would have said.
    bool isInterrupted() const { return !succeeded() && kind >= ShrFailureKind::locked; }
    void clear();
    bool fail(int32_t code, std::u16string text, ShrFailureKind kind = ShrFailureKind::other); // always false
    bool fail(const ShrDbOutcome& why) {
        fail(why.status, why.errorText, why.kind);
        return rule = why.rule, false;
    }
    bool failForLostWork() { return fail(-1, std::u16string(kLostText), ShrFailureKind::lost); }
};

// What the database says about a column of a result.
enum class ShrDbType : uint8_t {
    text,
    looseText, // may hold dates as well, because the database has no type for them
    longText,  // too long to be compared in a WHERE clause
    number,    // any numeric type
    flag,      // true or false, which come as 1 and 0
    date,
    time,
    datetime,
    binary,
    anything, // the database keeps whatever comes; each value has to fit by itself
    other,    // nothing that a column of a report could show
};

// The same, as exact as a column of a report must be declared.
enum class CVColumnType : uint8_t {
    text,
    longText,
    binary,
    number,
    decimal,
    integer,
    unsignedInteger,
    real,
    date,
    time,
    datetime,
    rowVersion,
    other
};

// How a column keeps the numbers that are put into it.
enum class ShrDbDigits : uint8_t {
    all,           // or nobody knows
    upToScale,     // integers too
    single,        // floating point of 32 bits
    twofold,       // of 64 bits
    twofoldOrWhole // an integer of 64 bits where the value is one, otherwise floating point
};

// What has to be minded when values are written into a column and found there again.
enum class ShrDbOddity : uint8_t {
    none,
    padded,          // texts are filled up with blanks, which then count for nothing
    withoutEquality, // only their texts can be compared
    flag,            // reads 1 and 0 as texts only
    bit,             // reads them as bytes
    bitField,        // several bits that come as bytes, but are compared as a number
    money,           // reads texts in the server's language: a number must not come as one
    followsClocks    // holds moments, and reads and shows them by the clocks of a place
};

struct ShrDbColumn {
    std::u16string name;
    std::u16string table; // that the column comes from; empty when unknown or computed
    std::u16string owner; // of that table: its schema, or its database where there are no schemas
    ShrDbType type = ShrDbType::anything;
    uint32_t length = 0;      // characters of a text, 0 when unlimited
    int scale = 0;            // digits behind the point, also of seconds
    bool isUnlimited = false; // declares no size: a number may have any digits
    bool isLoose = false;     // its collation takes texts for the same that differ in capitals, accents or blanks
    ShrDbOddity oddity = ShrDbOddity::none;

    // Only when described fully
    std::optional<CVColumnType> exactType; // nothing: the database does not commit itself
    std::u16string baseName;               // in its table
    bool isIdentity = false;
    bool allowsNulls = true;
    bool isUnsigned = false; // of an integer
    ShrDbDigits digits = ShrDbDigits::all;
};

using ShrDbValueVisitor = std::function<void(size_t column, const RFValueView& value, bool isInteger)>;

// A value for a "?" of the statement. The view must live until the statement has run.
struct ShrDbBind {
    RFValueView value;
    bool isHexadecimal = false; // a text that spells the bytes of a binary value
    bool isOutput = false;      // of a procedure that puts its answer there
    bool isText = false;        // a number that is to be stored as its digits
    bool hasZone = false;       // a time that means one moment, and says by whose clocks
};

class ShrDbStatement : public ShrDbOutcome {
public:
    virtual ~ShrDbStatement() = default;

    // The columns of the result; of a procedure they are known once it has run.
    virtual std::vector<ShrDbColumn> describe() = 0;
    virtual std::vector<ShrDbColumn> describeFully() = 0; // may cost further questions to the database
    // Shows the first rows as they are stored, if the database can promise that running the statement changes nothing.
    // Gives how many there were, and as many as were asked for when there may be more.
    virtual int peek(int /*rows*/, const ShrDbValueVisitor&) { return 0; }
    // To be set before the statement runs, when its rows must tell what its columns are: peek then shows the first rows
    // of that run, and fetch begins with them again.
    bool keepsFirstRows = false;
    // To be set before the statement runs, when somebody waits for each row and none is fetched again. Whatever has
    // come should be handed on before a fetch that may wait for others.
    bool isAwaited = false;
    virtual bool mayWait() const { return false; }
    virtual bool isSoonRunAgain() const { return true; } // with other values: nothing of it has to be made anew

    virtual size_t parameterCount() const = 0; // how many "?" it has
    virtual bool execute(std::span<const ShrDbBind> values) = 0;
    // For a statement whose rows nobody reads. A procedure may still have work to do behind the first of them, and
    // fail.
    bool executeFully(std::span<const ShrDbBind> values) { return execute(values) && finish(); }
    bool ranInVain = false; // in the database, but it counts as failed: somebody has given the work up meanwhile
    // Rows that the last execute changed; nothing when the database does not say.
    std::optional<int64_t> affectedRows;

    // Like execute, but the database may see several sets of values in one go. Whatever is still waiting runs with
    // executeBatch. Each set has to write one row. After a failure nobody knows which of them have run.
    virtual bool addToBatch(std::span<const ShrDbBind> values) { return executeFully(values) && requireRow(); }
    virtual bool executeBatch() { return true; }
    // Fails when the database says that the last execute wrote nothing.
    bool requireRow() { return affectedRows != 0 || fail(-1, u"The database did not store the row."); }
    // What the procedure put into a "?" that is an output, counted from 0; nothing for null. Known when it has
    // finished.
    virtual std::optional<std::u16string> output(size_t) { return std::nullopt; }
    // Goes on to the next result of a procedure that gives several.
    virtual bool nextResult() { return fail(-1, u"There is no further result."); }

    // Says what is wanted of each column of the result. To be called before fetch.
    void fetchAs(std::span<const ShrDbWanted> columns) { m_row.setWanted(columns); }
    void readAs(ShrDbReading reading) { m_row.reading = reading; }
    // Takes the next row. False when there is none (status 1), when it could not be read, or when the statement failed
    // behind its last row.
    virtual bool fetch() = 0;
    // The row fetched last, valid until the next one.
    std::span<const RFValueView> row() const { return m_row.values(); }

    // Gives up the rest of the rows. The statement can be executed again.
    virtual void closeCursor() = 0;

protected:
    // Goes through all that is still to come.
    virtual bool finish() { return true; }
    // The value does not fit what is wanted. Rows count from 1.
    bool failValue(std::u16string_view value, std::u16string_view column);
    bool checkValues(std::span<const ShrDbBind> values); // as many as there are places, and no broken text

    ShrDbFetchedRow m_row;
    int64_t m_rowsFetched = 0;
};

class ShrDbConnection : public ShrDbOutcome, public std::enable_shared_from_this<ShrDbConnection> {
public:
    virtual ~ShrDbConnection() = default;

    // Work that nobody committed is undone when the connection closes. It begins by itself with the first statement
    // that changes or locks something. What is only read leaves nothing open: a transaction would show the same rows
    // for ever after, or keep others from changing the tables.
    virtual bool begin() = 0;
    virtual bool isWorking() const = 0;
    virtual bool commit() = 0;
    virtual bool rollback() = 0;
    virtual bool isAlive() = 0;
    // Whether a failure has taken back all of the work, until that is rolled back.
    virtual bool hasLostWork() const = 0;
    virtual bool command(std::u16string_view sql) = 0; // of our own, without values or rows
    // The server's number for this connection, and whether it still works for one that was cut. It may commit there
    // what was sent last.
    virtual std::u16string session() const { return {}; }
    virtual bool hasSession(std::u16string_view) { return false; }

    // Nothing when the database refuses the statement. The statement keeps the connection open.
    virtual std::unique_ptr<ShrDbStatement> prepare(std::u16string_view sql) = 0;
    // The answer to a question of our own, whose rows are to be fetched as texts or whole numbers. On a long line it
    // comes in a quarter of the time.
    virtual std::unique_ptr<ShrDbStatement> ask(std::u16string_view sql);

    // Names as the database stores them. Without an owner, the table that a statement would find.
    virtual std::vector<std::u16string> primaryKey(std::u16string_view owner, std::u16string_view table) = 0;
    virtual std::vector<std::u16string> uniqueColumns(std::u16string_view owner, std::u16string_view table) = 0;
    virtual bool hasTable(std::u16string_view table) = 0;

    // How this database wants names and values written.
    virtual const ShrSqlWriter& writer() const = 0;

    std::optional<bool> hasOurClocks;                         // nothing until somebody has asked
    bool keepsReceipts = false;                               // of what others have sent
    std::chrono::steady_clock::time_point looksForReceipts{}; // not before
    bool isBusy = false;                                      // with a statement that somebody waits for
    bool isOfHost = false; // the statement that runs is the host's own, and may open other files
};

// The statements of its time are the host's own. All others come with reports, from whoever wrote them.
class ShrDbHostStatement {
public:
    explicit ShrDbHostStatement(ShrDbConnection* connection) : m_connection(connection) { mark(true); }
    ~ShrDbHostStatement() { mark(false); }
    ShrDbHostStatement(const ShrDbHostStatement&) = delete;

private:
    void mark(bool isOfHost) {
        if (m_connection)
            m_connection->isOfHost = isOfHost;
    }
    ShrDbConnection* const m_connection;
};
