/*
 * Connects a CVTransaction to its database, runs statements there and ends the work by commit,
 * rollback or savepoint. Statements and commits first pass ShrDbCheckState, which refuses them
 * after lost work or while rows are pending; a failure of the connection is then copied into the
 * transaction, where callers read it. The flag hasLostWork ties the calls together: it blocks
 * further statements and commits, and a successful ShrDbRollback lifts it. A finished commit
 * closes the current piece of work as committed, a rollback or loss as taken back. Connecting,
 * beginning and ending hold a turn, which nested calls take again.
 */
#include "runtime/database/transaction.h"

#include "platform/process/module.h"
#include "runtime/database/dialects/exact_values.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/drivers/driver_module.h"
#include "runtime/database/drivers/drivers.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

struct Driver {
    std::u16string_view dbms;
    ShrDbOpener open;
};
constexpr Driver kDrivers[] = {{u"SQLite", ShrDbOpenSqlite}, {u"ODBC", ShrDbOpenOdbc}};

constexpr std::u16string_view kBrokenText = u"A text holds half of a character (a lone surrogate).";

// Notes when the database has taken back the work. It begins anew with the next statement, which would hide that.
bool noticeLostWork(CVTransaction& transaction) {
    // The flag is tested first, so the piece is ended once per loss, however often the state is
    // checked afterwards. It stays set even when the connection itself no longer reports the loss.
    if (!transaction.hasLostWork && transaction.connection && transaction.connection->hasLostWork()) {
        transaction.hasLostWork = true;
        transaction.endPiece(ShrDbPieceOfWork::End::takenBack);
    }
    return transaction.hasLostWork;
}

// Clears the last outcome before it looks, so a failure found afterwards belongs to the present
// call. It does not ask about lost work: undo needs exactly that, because a rollback must still be
// possible then.
bool getReady(CVTransaction& transaction) {
    transaction.clear();
    if (!transaction.connection)
        return transaction.fail(-1, u"There is no connection to the database.", ShrFailureKind::disconnected);
    return (!transaction.hasRowsPending && !transaction.connection->isBusy) ||
           transaction.fail(CVTransaction::kRefusedByDriver,
                            u"Only the cancel command is allowed when the rows are pending.");
}

bool command(CVTransaction& transaction, std::u16string_view sql) {
    return ShrDbCheckState(transaction) &&
           (transaction.connection->command(sql) || transaction.fail(*transaction.connection));
}

// True means that nothing of the work is left in the database, either because the rollback went
// through or because the connection is dead. False is left for a live connection that refused, for
// example while rows are pending. The callers settle hasLostWork themselves, since ShrDbConnect
// may raise it on the way.
bool undo(CVTransaction& transaction) {
    if (getReady(transaction) && (transaction.connection->rollback() || transaction.fail(*transaction.connection))) {
        transaction.endPiece(ShrDbPieceOfWork::End::takenBack);
        return true;
    }
    if (transaction.connection && transaction.connection->isAlive())
        return false;
    // A server that is gone has undone everything itself. The next statement finds it again, or tells that it cannot;
    // nobody waits here for one that is silent.
    if (transaction.connection) {
        ShrDbWaiting login;
        login.hurry(std::chrono::seconds(2));
        // The result is ignored, because the work is gone whether or not the new login succeeds.
        // The clear below then removes the error a failed login would leave beside a return value
        // of true.
        ShrDbConnect(transaction);
    }
    transaction.clear();
    return true;
}

bool failUnknown(CVTransaction& transaction) {
    return transaction.fail(-1, u"\"" + transaction.login.dbms.value_or(u"") +
                                    u"\" is no vendor: name \"SQLite\", or \"ODBC\" for a server.");
}

bool connectClassic(CVTransaction& transaction) {
    const ShrDbParameters& settings = transaction.parameters;
    const ShrDbOpener open = ShrDbOpenerOf(transaction.login.dbms.value_or(u""));
    if (!open)
        return failUnknown(transaction);
    // Filled in before the opener runs, as that receives the whole transaction. The first two
    // settings are switches for turning something off, so they are negated; the other two are
    // taken as they are.
    transaction.rules = {.bindsValues = !settings.isOn(u"DisableBind"),
                         .bindsBesideLists = !settings.isOn(u"DisableBindWhenListInArgs"),
                         .keepsNullComparisons = settings.isOn(u"NoCheckNullBind"),
                         .quotesEveryName = settings.isOn(u"DelimitIdentifier")};
    transaction.connection = open(transaction);
    return transaction.connection != nullptr;
}

bool connectByDriver(CVTransaction& transaction) {
    const CVModule module("cvDBDriver");
    const auto create = module.entry<decltype(CreateDBDriver)>("CreateDBDriver");
    if (!create)
        return transaction.fail(-1, u"The driver module cannot be loaded: " + ShrFromUtf8(module.failure()));
    const ShrDbLogin& login = transaction.login;
    transaction.driver.reset(create(login.dbms->c_str(), login.parameters.value_or(u"").c_str()));
    if (!transaction.driver)
        return failUnknown(transaction);
    transaction.driver->waitLike(ShrDbWaiting::ofThread);
    transaction.rules = transaction.driver->rules();
    transaction.connection = transaction.driver->Connect(transaction);
    return transaction.connection != nullptr;
}

} // namespace

void CVTransaction::endPiece(ShrDbPieceOfWork::End end) {
    // The new piece is in place before the old one is marked, and whoever still shares the old one
    // can read there how it ended.
    std::exchange(m_piece, std::make_shared<ShrDbPieceOfWork>())->end = end;
    hasOldView = false;
}

void ShrDbOutcome::clear() {
    status = 0;
    errorText.clear();
    kind = ShrFailureKind::other;
    rule = ShrDbRule::any;
}

// Work that somebody has ended fails in many ways, and for one reason. Only after a broken commit nobody knows.
bool ShrDbOutcome::fail(int32_t code, std::u16string text, ShrFailureKind failureKind) {
    // A given-up wait replaces code and text: fail(-1, "...", disconnected) ends as status -7 and
    // kind cancelled. An uncertain commit keeps its own code, since the caller must learn that the
    // data may have been saved.
    if (code != kUncertain && ShrDbWaiting::isGivenUp()) {
        code = kGivenUp;
        text = kGivenUpText;
    }
    // 0 and 1 have a meaning of their own.
    status = code == 0 || code == kNoRow ? -1 : code;
    errorText = std::move(text);
    // Decided by the code as it came in or was replaced above, not by the kind passed along, for
    // these two codes.
    kind = code == kGivenUp ? ShrFailureKind::cancelled : code == kUncertain ? ShrFailureKind::uncertain : failureKind;
    // Reset here because this overload knows no rule; the one that copies another outcome sets the
    // rule after this call returns.
    rule = ShrDbRule::any;
    ShrNoteReason(errorText, kind);
    ShrNoteServersWords();
    return false;
}

bool ShrDbStatement::failValue(std::u16string_view value, std::u16string_view column) {
    // Keeps the message readable when a long text does not fit; the rest of the value is left out.
    constexpr size_t kLongestQuote = 80;
    return fail(-1, u"Row " + ShrIntegerText(m_rowsFetched) + u": \"" + std::u16string(value.substr(0, kLongestQuote)) +
                        u"\" does not fit the type of the column \"" + std::u16string(column) + u"\".");
}

bool ShrDbStatement::checkValues(std::span<const ShrDbBind> values) {
    if (values.size() != parameterCount())
        return fail(-1, u"The statement does not have as many placeholders as there are values.");
    for (const ShrDbBind& bind : values) {
        // Nulls are skipped, because their text means nothing, and so are values that are no
        // texts.
        if (rfIsText(bind.value.type) && !bind.value.isNull() && !ShrDbIsWholeText(bind.value.text))
            return fail(-1, std::u16string(kBrokenText));
    }
    return true;
}

// Capitals do not matter: "sqlite" finds the first entry. An unknown name gives a null pointer,
// which connectClassic turns into a failure that names the vendor.
ShrDbOpener ShrDbOpenerOf(std::u16string_view dbms) {
    for (const Driver& driver : kDrivers)
        if (ShrEqualsIgnoringCase(driver.dbms, dbms))
            return driver.open;
    return nullptr;
}

bool ShrDbConnect(CVTransaction& transaction) {
    const ShrDbTurn turn(transaction.turns);
    transaction.clear();
    // Must be read before the connection is closed, since open work goes down with it. The flag is
    // only added to, so that reconnecting cannot hide an earlier loss.
    transaction.hasLostWork |= transaction.connection && transaction.connection->isWorking();
    transaction.closeConnection();
    transaction.endPiece(ShrDbPieceOfWork::End::takenBack);
    return transaction.login.namesDriverModule() ? connectByDriver(transaction) : connectClassic(transaction);
}

// Lost work is reported before pending rows or a missing connection, so the caller is told to roll
// back first.
bool ShrDbCheckState(CVTransaction& transaction) {
    return noticeLostWork(transaction) ? transaction.failForLostWork() : getReady(transaction);
}

bool ShrDbBegin(CVTransaction& transaction) {
    const ShrDbTurn turn(transaction.turns);
    return ShrDbCheckState(transaction) &&
           (transaction.connection->begin() || transaction.fail(*transaction.connection));
}

bool ShrDbCommit(CVTransaction& transaction) {
    const ShrDbTurn turn(transaction.turns);
    if (!ShrDbCheckState(transaction))
        return false;
    // Asked before the commit, because afterwards the connection may no longer say whether there
    // was anything to lose.
    const bool hadWork = transaction.connection->isWorking();
    if (transaction.connection->commit()) {
        transaction.endPiece(ShrDbPieceOfWork::End::committed);
        return true;
    }
    // A copy, since the rollback below may overwrite the connection's own outcome.
    const ShrDbOutcome why = *transaction.connection;
    // After an uncertain commit nothing is rolled back or marked as lost: the data may be saved,
    // so neither end could be claimed for the piece.
    if (why.status != ShrDbOutcome::kUncertain) {
        transaction.connection->rollback();
        transaction.endPiece(ShrDbPieceOfWork::End::takenBack);
        transaction.hasLostWork = hadWork;
    }
    return transaction.fail(why);
}

bool ShrDbRollback(CVTransaction& transaction) {
    const ShrDbTurn turn(transaction.turns);
    const bool isDone = undo(transaction);
    // Success clears the flag, even one that undo raised by reconnecting; a failed rollback leaves
    // it as it is.
    transaction.hasLostWork &= !isDone;
    return isDone;
}

// Rolls back on behalf of code inside a larger job. With hadWork true the flag stays set although
// the rollback succeeded, so the caller's next statement fails until ShrDbRollback acknowledges
// the loss. With false it returns to what it was before.
bool ShrDbTakeBack(CVTransaction& transaction, bool hadWork) {
    const ShrDbTurn turn(transaction.turns);
    const bool hasLostWork = transaction.hasLostWork || hadWork;
    const bool isDone = undo(transaction);
    transaction.hasLostWork = hasLostWork;
    return isDone;
}

void ShrDbDisconnect(CVTransaction& transaction) {
    const ShrDbTurn turn(transaction.turns);
    const ShrDbParting parting;
    if (transaction.connection && transaction.connection->isWorking()) // statements of reports may keep it open
        transaction.connection->rollback();
    transaction.closeConnection();
    transaction.endPiece(ShrDbPieceOfWork::End::takenBack);
}

std::unique_ptr<ShrDbStatement> CVTransaction::takeIdle(std::u16string_view sql) {
    const auto isSame = [&](const auto& idle) { return idle.first == sql; };
    // The state is checked only when there is a match, because the check clears the transaction's
    // outcome. A null result therefore means either no such statement, or a refusal whose reason
    // is in the outcome.
    if (std::ranges::none_of(m_idle, isSame) || !ShrDbCheckState(*this))
        return nullptr;
    const auto found = std::ranges::find_if(m_idle, isSame); // with a new connection there is none
    if (found == m_idle.end())
        return nullptr;
    // Moved out before the entry is erased, which would otherwise destroy the statement.
    std::unique_ptr<ShrDbStatement> statement = std::move(found->second);
    m_idle.erase(found);
    statement->clear(); // of its last end
    return statement;
}

void CVTransaction::keepIdle(std::u16string_view sql, std::unique_ptr<ShrDbStatement> statement) {
    constexpr size_t kMost = 8;
    // New entries go to the end, so the front holds the one kept longest: with 8 kept, a ninth
    // pushes that one out.
    if (m_idle.size() == kMost)
        m_idle.erase(m_idle.begin());
    m_idle.emplace_back(sql, std::move(statement));
}

std::unique_ptr<ShrDbStatement> ShrDbConnection::ask(std::u16string_view sql) {
    auto statement = prepare(sql);
    if (!statement || statement->execute({}))
        return statement;
    // The statement dies on return, so its failure is moved over to the connection, where begin
    // looks for it.
    fail(*statement);
    return nullptr;
}

// Shared path of ShrDbPrepare and ShrDbAsk; the member pointer picks the call, and the driver's
// override still applies. With ask the statement has already run when it comes back, so its rows
// can be fetched at once.
static std::unique_ptr<ShrDbStatement>
begin(CVTransaction& transaction, std::u16string_view sql,
      std::unique_ptr<ShrDbStatement> (ShrDbConnection::*way)(std::u16string_view)) {
    if (!ShrDbCheckState(transaction))
        return nullptr;
    // Databases stop reading at a zero, and half a statement is another statement.
    if (sql.find(u'\0') != sql.npos) {
        transaction.fail(-1, u"The statement holds a character that no statement can hold.");
        return nullptr;
    }
    if (!ShrDbIsWholeText(sql)) {
        transaction.fail(-1, std::u16string(kBrokenText));
        return nullptr;
    }
    auto statement = ((*transaction.connection).*way)(sql);
    if (statement)
        statement->readAs(transaction.rules.reading);
    else
        transaction.fail(*transaction.connection);
    return statement;
}

std::unique_ptr<ShrDbStatement> ShrDbPrepare(CVTransaction& transaction, std::u16string_view sql) {
    return begin(transaction, sql, &ShrDbConnection::prepare);
}

std::unique_ptr<ShrDbStatement> ShrDbAsk(CVTransaction& transaction, std::u16string_view sql) {
    return begin(transaction, sql, &ShrDbConnection::ask);
}

bool ShrDbExecuteImmediate(CVTransaction& transaction, std::u16string_view sql) {
    using End = ShrDbPieceOfWork::End;
    const ShrDbTurn turn(transaction.turns);
    // A commit or rollback written as SQL takes the same way as the calls, otherwise the piece and
    // hasLostWork would not follow what happened in the database.
    if (const End end = ShrSqlEndOfWork(sql); end != End::none)
        return end == End::committed ? ShrDbCommit(transaction) : ShrDbRollback(transaction);
    // Held until the end, and declared before the mark below, whose destructor still writes to the
    // connection.
    const std::shared_ptr<ShrDbConnection> connection = transaction.connection;
    const ShrDbHostStatement own(connection.get());
    const bool wasWorking = connection && connection->isWorking();
    const auto statement = ShrDbPrepare(transaction, sql);
    if (!statement)
        return false;
    // A statement that ran in vain is treated like a success here: it did run in the database, so
    // the check for a hidden commit below still applies.
    if (!statement->executeFully({}) && !statement->ranInVain) {
        if (!wasWorking) // what saved nothing leaves nothing open
            connection->rollback();
        return transaction.fail(*statement);
    }
    if (wasWorking && !connection->isWorking()) // some commit what was done before, like "alter table" in MariaDB
        transaction.endPiece(End::committed);
    return true;
}

bool ShrDbSetSavepoint(CVTransaction& transaction) {
    // Has to be read before ShrDbBegin, which starts the work and would make the answer useless.
    transaction.beganWithSavepoint = transaction.connection && !transaction.connection->isWorking();
    return ShrDbBegin(transaction) &&
           (!transaction.connection->writer().dialect().hasSavepoints || command(transaction, u"savepoint rf_update"));
}

bool ShrDbReleaseSavepoint(CVTransaction& transaction) {
    if (!ShrDbCheckState(transaction))
        return false;
    const ShrSqlDialect& dialect = transaction.connection->writer().dialect();
    return !dialect.hasSavepoints || !dialect.releasesSavepoints ||
           command(transaction, u"release savepoint rf_update");
}

// True tells the caller that the work from before the savepoint still stands. Where the savepoint
// cannot be used although earlier work is open, everything is rolled back, the loss stays marked
// and the answer is false.
bool ShrDbRollbackToSavepoint(CVTransaction& transaction) {
    if (transaction.beganWithSavepoint) // nothing but our part can be lost
        return ShrDbTakeBack(transaction, false);
    if (!noticeLostWork(transaction) && transaction.connection) {
        if (!getReady(transaction)) // it did not even begin
            return true;
        if (transaction.connection->writer().dialect().hasSavepoints &&
            command(transaction, u"rollback to savepoint rf_update"))
            return ShrDbReleaseSavepoint(transaction);
    }
    ShrDbTakeBack(transaction, true);
    return false;
}

// The result tells whether the savepoint commands went through, not what the work answered: work
// that returns false is undone and still gives true. The name differs from rf_update, so a trial
// can run inside an update without replacing its savepoint.
bool ShrDbTry(CVTransaction& transaction, const std::function<bool()>& work) {
    return command(transaction, u"savepoint rf_trial") &&
           command(transaction, work() ? u"release savepoint rf_trial" : u"rollback to savepoint rf_trial");
}
