// What the parts of the ODBC driver share.
#pragma once

#include "runtime/database/dialects/column_types.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/drivers/drivers.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/database/waiting.h"

#include <locale.h>
#include <sqlext.h>
#include <sqlucode.h>

#include <array>
#include <chrono>
#include <cstddef>
#include <deque>
#include <optional>

// While this lives, the thread is in code of a driver, which may wait for its server. Drivers write numbers in the way
// of the process, and unixODBC finds its own words by the letters of that language: both keep to plain English here.
class OdbcLanguage {
public:
    OdbcLanguage();
    ~OdbcLanguage() { uselocale(m_before); }
    OdbcLanguage(const OdbcLanguage&) = delete;

private:
    const ShrDbServerCall m_call;
    const locale_t m_before;
};

// A handle of the driver manager.
template <SQLSMALLINT Kind>
class OdbcHandle {
public:
    explicit OdbcHandle(SQLHANDLE parent) {
        if (!SQL_SUCCEEDED(SQLAllocHandle(Kind, parent, &m_handle)))
            m_handle = SQL_NULL_HANDLE;
    }
    ~OdbcHandle() { free(); }
    void free() {
        if (m_handle == SQL_NULL_HANDLE)
            return;
        const OdbcLanguage language;
        if (Kind == SQL_HANDLE_DBC)
            SQLDisconnect(m_handle);
        else if (Kind == SQL_HANDLE_STMT) // or a driver keeps what it said of one that never ran
            SQLFreeStmt(m_handle, SQL_CLOSE);
        SQLFreeHandle(Kind, std::exchange(m_handle, nullptr));
    }
    OdbcHandle(const OdbcHandle&) = delete;
    operator SQLHANDLE() const { return m_handle; }

private:
    SQLHANDLE m_handle = SQL_NULL_HANDLE;
};

// The driver manager's characters are numbers of 16 bits, like ours.
static_assert(sizeof(SQLWCHAR) == sizeof(char16_t));
inline SQLWCHAR* odbcText(std::u16string& text) {
    return static_cast<SQLWCHAR*>(static_cast<void*>(text.data()));
}

// Takes over what the driver says about the last failure of a statement, or of the connection itself.
bool odbcFail(ShrDbOutcome& outcome, SQLHANDLE connection, SQLHANDLE statement = SQL_NULL_HANDLE,
              ShrFailureKind otherwise = ShrFailureKind::other);
// Whether the server gave an error of its own, or one with that state.
bool odbcHasServerError(SQLHANDLE statement, std::u16string_view state = {});
// What the server itself remarked on a statement that succeeded.
std::u16string odbcWarning(SQLHANDLE statement);

class OdbcStatement;

class OdbcConnection : public ShrDbConnection {
public:
    OdbcConnection();
    bool open(CVTransaction& transaction);

    bool begin() override;
    bool isWorking() const override { return m_isWorking; }
    bool commit() override { return end(SQL_COMMIT); }
    bool rollback() override { return end(SQL_ROLLBACK); }
    bool isAlive() override;
    bool hasLostWork() const override { return m_hasLostWork; }
    void noteWork() { m_hasWork |= m_isWorking; } // something was changed or locked
    // A failure may have taken back all of the work. The next statement would begin anew, as if nothing was missing.
    void lookForLoss(bool isOver);
    // Some statements commit what was done before.
    void lookForCommit();
    // While no work is open, the server refuses statements that are more than reading.
    bool refusesWork() const { return m_refusesWork; }
    bool onlyReads() const { return m_onlyReads && m_refusesWork; } // for as long as it lasts
    bool isForReaders(std::u16string_view sql);                     // or anybody may send it
    bool mustUndo(std::u16string_view sql) const; // what its functions have done, though the transaction only reads
    bool allowWork(bool isAllowed);
    // Whether a pooler may give each transaction another connection. Its users turn cursors off (docs/connecting.md).
    bool isPooled() const { return m_refusesWork && m_dialect.keepsWholeResults && !m_mayUseCursors; }
    bool command(std::u16string_view sql) override;
    std::u16string session() const override;
    bool hasSession(std::u16string_view) override;

    std::unique_ptr<ShrDbStatement> prepare(std::u16string_view sql) override;
    std::unique_ptr<ShrDbStatement> ask(std::u16string_view sql) override;
    std::vector<std::u16string> primaryKey(std::u16string_view owner, std::u16string_view table) override;
    std::vector<std::u16string> uniqueColumns(std::u16string_view owner, std::u16string_view table) override;
    bool hasTable(std::u16string_view table) override;
    const ShrSqlWriter& writer() const override { return *m_writer; }

    SQLHANDLE handle() const { return m_handle; }
    // A result can come in portions, from a cursor that lasts without a transaction.
    bool mayUseCursors() const { return m_mayUseCursors && !m_isWorking; }
    void useCursors(bool isOn);                // of statements that are planned or run meanwhile
    int64_t usePortions(int64_t rows);         // from now on, unless the login says how many; gives what counts
    static constexpr int64_t kPortion = 5000;  // rows, which are quickly sent, also over a slow line
    bool mayBind() const { return m_mayBind; } // columns, and still ask for their values
    std::u16string selectOfFewRows;            // of the last results, one that needed no cursor; it may come again
    std::u16string refusedWork;                // a procedure that turned out to be work: it comes again
    // A call that may wait for the server: all of them go through one of these two. Whoever waits at a window can
    // cancel it.
    template <typename Call>
    SQLRETURN wait(SQLHANDLE statement, Call call) {
        SQLRETURN result = SQL_ERROR;
        ShrDbWaiting::run(
            *this,
            [&] {
                const OdbcLanguage language;
                result = call();
            },
            [&, isAgain = false]() mutable { return cancel(statement, std::exchange(isAgain, true)); });
        // Drivers pass over a cancel while they prepare a statement: what comes then is not wanted any more.
        return ShrDbWaiting::isGivenUp() ? SQL_ERROR : result;
    }
    // One that is made even if the work is given up.
    template <typename Call>
    auto finish(Call call) {
        std::invoke_result_t<Call> result{};
        ShrDbWaiting::finish(*this, [&] {
            const OdbcLanguage language;
            result = call();
        });
        return result;
    }

private:
    std::unique_ptr<ShrDbStatement> start(std::u16string_view sql, bool (OdbcStatement::*way)(std::u16string_view));
    void limitLogin(int seconds);
    bool connect(std::u16string text);
    bool cancel(SQLHANDLE statement, bool isAgain); // from any thread; false when the server has not heard it
    bool setUpSession(int lockTimeout);             // in seconds; 0 leaves that to the server
    bool end(SQLSMALLINT how);
    bool endByCommand(SQLSMALLINT how);
    bool isWorkOpen();
    bool isToldOfWork() const { return m_refusesWork && !isPooled(); } // the server, when work begins and ends
    bool tell(std::u16string_view sql);
    std::u16string info(SQLUSMALLINT what);
    std::u16string answer(std::u16string_view query); // empty when there is none
    int version();                                    // of the server: 1005 is 10.5

    OdbcHandle<SQL_HANDLE_DBC> m_handle;
    std::u16string m_login;  // with which it was opened
    std::u16string m_cancel; // a statement for another connection
    ShrSqlDialect m_dialect;
    std::u16string m_quotes; // of a product that is not known
    bool m_isWorking = false, m_hasWork = false, m_hasLostWork = false, m_refusesWork = false;
    bool m_mayUseCursors = false, m_onlyReads = false, m_mayBind = false;
    int64_t m_rowsOfPortion = 0;  // as the login says
    bool m_endsByCommand = false; // work, and not by the driver
    std::optional<ShrSqlWriter> m_writer;
};

class OdbcStatement : public ShrDbStatement {
public:
    explicit OdbcStatement(std::shared_ptr<OdbcConnection> connection)
        : m_connection(std::move(connection)), m_handle(m_connection->handle()),
          m_dialect(m_connection->writer().dialect()) {}
    ~OdbcStatement() override {
        m_connection->finish([&] { return m_handle.free(), true; }); // the server has its plan
    }

    bool prepare(std::u16string_view sql);
    bool ask(std::u16string_view sql);

    std::vector<ShrDbColumn> describe() override;
    std::vector<ShrDbColumn> describeFully() override;
    int peek(int rows, const ShrDbValueVisitor& visit) override;
    size_t parameterCount() const override { return m_parameters.size(); }
    bool execute(std::span<const ShrDbBind> values) override;
    bool addToBatch(std::span<const ShrDbBind> values) override;
    bool executeBatch() override;
    std::optional<std::u16string> output(size_t parameter) override;
    bool nextResult() override;
    bool fetch() override;
    bool mayWait() const override { return isAwaited && needsServer() && m_firstRows.empty(); }
    bool isSoonRunAgain() const override { return !m_hasCursor; }
    void closeCursor() override;

private:
    // What one "?" of the statement takes. The values of a batch travel in slots of the same size.
    struct Parameter {
        SQLSMALLINT type = SQL_UNKNOWN_TYPE;
        bool isBinary = false;
        bool isOutput = false;
        bool isMoney = false;
        std::vector<std::string> values; // texts or bytes, by row
        std::string slots;
        std::vector<SQLLEN> lengths;
    };

    // Memory that the driver fills with each row. Whoever asks it for each value waits twice as long.
    struct Bound {
        static constexpr SQLLEN kNoneYet = -100;
        SQLSMALLINT type = SQL_UNKNOWN_TYPE;
        bool isTooShort = false;
        SQLLEN length = kNoneYet;
        alignas(std::max_align_t) std::array<char, 512> value;
    };

    class Cursors;
    class OwnTransaction;
    bool plan();
    bool planOnce();
    SQLRETURN describe(size_t index, ShrDbColumn& column);
    bool isWork() const;
    SQLRETURN execute();
    SQLRETURN moreResults();
    bool keepCursor();
    bool check(SQLRETURN result) { return SQL_SUCCEEDED(result) || failAs(m_handle); }
    bool failAs(SQLHANDLE statement);
    bool checkWork(SQLRETURN result); // of the server
    bool hasColumns();
    bool finish() override;
    bool needsServer() const { return m_hasCursor && m_leftOfPortion == 0; } // for the next row
    SQLRETURN fetchPortion();
    bool addValues(std::span<const ShrDbBind> values);
    std::optional<std::u16string> moneyText(const RFValueView& number);
    bool bindParameter(SQLUSMALLINT number, Parameter& parameter, size_t first, size_t count);
    bool run(size_t first, size_t count); // some of the waiting rows
    bool runOnce(size_t first, size_t count);
    bool runBatch();
    size_t partFrom(size_t first, size_t end) const;
    bool hasWrittenEach(size_t count);
    std::string encoded(std::u16string_view text) const;
    const ShrDbColumnType& typeOf(SQLUSMALLINT column) const; // from 1
    const ShrDbColumnType& fetchedType(size_t column);

    int showFirst(int rows, const ShrDbValueVisitor& visit);
    int showRows(int rows, const ShrDbValueVisitor& visit);
    bool read(size_t column);
    bool readKept();
    bool refuse(size_t column);
    bool readText(size_t column, const ShrDbColumnType& type);
    // Drivers give a value once. Where it does not fit, m_text has it for the message.
    bool putText(size_t column, std::string_view utf8);
    bool putText(size_t column, std::u16string_view text) { return m_row.putText(column, text); }
    template <typename Value, typename Put>
    bool readAs(size_t column, SQLSMALLINT type, Put put);
    template <typename Text>
    bool readLong(size_t column, SQLSMALLINT type, Text& text, bool& isNull);
    const Bound* bound(size_t column, SQLSMALLINT type);
    void unbind();

    std::shared_ptr<OdbcConnection> m_connection;
    OdbcHandle<SQL_HANDLE_STMT> m_handle; // freed before the connection
    const ShrSqlDialect& m_dialect;
    std::u16string m_sql;
    ShrSqlWork m_work = ShrSqlWork::unknown; // as its own words tell
    bool m_endsTransaction = false;          // by its failure, so that nothing else succeeds in it
    bool m_hasCursor = false, m_hasRun = false, m_isUndone = false;
    bool m_isQuestion = false; // it runs without a plan, and all of its answer is read as texts
    // While somebody waits for the rows, each portion has as many as come within a moment: it is sent when it is
    // complete.
    static constexpr std::chrono::milliseconds kPortionTime{200};
    int64_t m_portion = 1, m_leftOfPortion = 0;
    std::vector<Parameter> m_parameters;
    size_t m_waitingRows = 0, m_waitingBytes = 0;
    std::vector<ShrDbColumnType> m_fetchedTypes;
    std::vector<bool> m_areUnlimited;                                   // numbers, as it was before there were rows
    std::vector<std::u16string> m_names;                                // of the columns, for these:
    std::deque<std::vector<std::optional<std::u16string>>> m_firstRows; // that peek has read already
    std::vector<ShrDbColumn> m_described;
    bool m_isAtEnd = false; // behind them there are no others

    // Buffers for reading
    std::deque<Bound> m_bound; // by column; it never moves them
    std::u16string m_text;
    std::string m_bytes;
};
