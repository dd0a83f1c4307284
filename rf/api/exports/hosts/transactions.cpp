// Exported functions: transactions that hosts make, share among reports and commit.
#include "rf/api/transactions.h"

#include "include/rowframe/transaction.h"
#include "platform/process/own_address.h"
#include "rf/api/entry.h"
#include "rf/data/database/connection.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/data_work.h"
#include "runtime/log.h"

#include <mutex>

namespace {

// The host may free a transaction in an event during a retrieve. So reports keep a share of it until they end.
struct HostTransaction : CVTransaction, CVOwnAddress {
    using CVTransaction::CVTransaction;

    ShrLive<HostTransaction> live{this};
    std::shared_ptr<HostTransaction> self; // the host's share
    std::mutex mutex;                      // of the users: reports of several threads share it
    std::vector<RFInstanceRef> users;
};

struct KeptTransactions {
    std::vector<std::shared_ptr<HostTransaction>> all;
};

std::u16string textOf(const char16_t* text) {
    return std::u16string(rfHostText(text));
}

template <typename Result>
Result refuseUnknown(Result result) {
    return rfRefuse(result, u"There is no such transaction, or no longer.");
}

// Whether another thread can cancel the operation at any time, or only before it begins.
enum class Ends { always, before };

void leaveAsItIs(CVTransaction&) {}

void logFailure(const CVTransaction& transaction, std::u16string_view what) {
    if (transaction.status == ShrDbOutcome::kGivenUp) // a cancelled operation needs no log entry
        return;
    const std::u16string reason = transaction.errorText;
    ShrLog(ShrLogSeverity::error, transaction.login.place() + u": " + std::u16string(what) + u" failed: " + reason);
    ShrNoteReason(reason, transaction.kind); // for the host, who knows what it called
}

// Runs an operation of a host's transaction. If another thread cancels it, it must fail, because that thread was told
// so. If it had already finished, it is undone.
template <typename Operation, typename Undo = void (*)(CVTransaction&)>
int32_t withTransaction(RFTransaction* handle, std::u16string_view what, Ends ends, Operation operation,
                        Undo undo = leaveAsItIs) {
    CVTransaction* transaction = rfLiveTransaction(handle);
    const auto step = [&]() -> int32_t {
        ShrDbWork work(transaction->turns);
        const ShrDbTurn turn(transaction->turns, ShrDbTurn::Wait::asLongAsWanted);
        if (!turn) {
            ShrNoteReason(turn.refusal(), turn.kindOfRefusal());
            return RF_FAILED;
        }
        const auto isWanted = [&] {
            return work.settle() ||
                   transaction->fail(ShrDbOutcome::kGivenUp, std::u16string(ShrDbOutcome::kGivenUpText));
        };
        const bool isDone = (ends == Ends::always || isWanted()) && operation(*transaction);
        if (isDone && !work.settle())
            undo(*transaction);
        if (isWanted() && isDone)
            return 0;
        logFailure(*transaction, what);
        return RF_FAILED;
    };
    return transaction ? rfCaught<int32_t>(step) : refuseUnknown(RF_UNKNOWN);
}

void keepFor(RFInstance& instance, HostTransaction& transaction) {
    auto& kept = instance.states.of<KeptTransactions>().all;
    if (std::ranges::find(kept, transaction.self) != kept.end())
        return;
    if (instance.events.running.empty() && !instance.report->table->connection.retrieve)
        std::erase_if(kept, [](const auto& earlier) { return !earlier->self; });
    kept.push_back(transaction.self);
    const std::lock_guard lock(transaction.mutex);
    std::erase_if(transaction.users, &RFInstanceRef::hasEnded);
    transaction.users.emplace_back(instance);
}

} // namespace

CVTransaction* rfLiveTransaction(const void* address) {
    const HostTransaction* hosts = ShrLive<HostTransaction>::find(address);
    return hosts && !hosts->self ? nullptr : ShrLive<CVTransaction>::find(address);
}

int rfLendTransaction(RFRowframe& report, const void* address) {
    CVTransaction* transaction = rfLiveTransaction(address);
    if (address && !transaction)
        return RF_UNKNOWN;
    if (HostTransaction* hosts = ShrLive<HostTransaction>::find(address)) {
        keepFor(report.instance, *hosts);
        keepFor(report.rowOwner().instance, *hosts);
    }
    report.SetTransaction(transaction);
    return 0;
}

RFTransaction* rfCreateTransaction(const RFLogin* login) {
    return rfCaught<RFTransaction*>([&]() -> RFTransaction* {
        if (!login)
            return rfRefuse(nullptr, u"Nobody said how to log in.");
        const std::shared_ptr<HostTransaction> made(
            new HostTransaction(ShrDbLogin{textOf(login->vendor), textOf(login->log_id), textOf(login->log_password),
                                           textOf(login->server), textOf(login->database), textOf(login->user_id),
                                           textOf(login->database_password), textOf(login->parameters)}));
        made->self = made;
        return static_cast<RFTransaction*>(static_cast<void*>(made.get()));
    });
}

int32_t rfFreeTransaction(RFTransaction* handle) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    HostTransaction* found = ShrLive<HostTransaction>::find(handle);
    if (!found || !found->self)
        return refuseUnknown(0);
    const std::shared_ptr<HostTransaction> transaction = std::move(found->self);
    std::vector<RFInstanceRef> users;
    {
        const std::lock_guard lock(transaction->mutex);
        users = transaction->users;
    }
    for (const RFInstanceRef& user : users)
        if (RFInstance* instance = user.get();
            instance && instance->report->table->connection.transaction == transaction.get())
            rfResetTrans(rfHandleOf(*instance));
    return rfCaught<int32_t>([&] {
        transaction->hasRowsPending = false;
        ShrDbDisconnect(*transaction);
        return 1;
    });
}

int32_t rfTransactionConnect(RFTransaction* transaction) {
    return withTransaction(transaction, u"The login", Ends::always, [](CVTransaction& alive) {
        return (alive.connection && alive.connection->isAlive()) || ShrDbConnect(alive);
    });
}

int32_t rfTransactionExecute(RFTransaction* transaction, const char16_t* statement) {
    if (!statement)
        return rfRefuse(RF_UNKNOWN, u"There is no statement.");
    bool hadWork = false;
    const auto execute = [&](CVTransaction& alive) {
        hadWork = alive.connection && alive.connection->isWorking();
        return ShrDbExecuteImmediate(alive, statement);
    };
    const auto undo = [&](CVTransaction& alive) {
        if (alive.connection && alive.connection->isWorking())
            ShrDbTakeBack(alive, hadWork);
    };
    return withTransaction(transaction, u"A statement", Ends::always, execute, undo);
}

int32_t rfTransactionCommit(RFTransaction* transaction) {
    return withTransaction(transaction, u"The commit", Ends::before, ShrDbCommit);
}

int32_t rfTransactionRollback(RFTransaction* transaction) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    return withTransaction(transaction, u"The rollback", Ends::before, ShrDbRollback);
}

int32_t rfTransactionCancel(RFTransaction* handle) {
    CVTransaction* transaction = rfLiveTransaction(handle);
    if (!transaction)
        return refuseUnknown(RF_UNKNOWN);
    return rfCaught<int32_t>([&] {
        const bool hasEndedStatements = ShrDbWork::endAll(*transaction->turns);
        if (RFDataWork::endAllWith(*transaction->turns) || hasEndedStatements)
            return 1;
        ShrNoteReason(u"Nothing runs that could be ended.");
        return int32_t(RF_NO_CURRENT);
    });
}

const char16_t* rfTransactionError(RFTransaction* handle) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    const CVTransaction* transaction = rfLiveTransaction(handle);
    return transaction ? transaction->errorText.c_str() : refuseUnknown<const char16_t*>(nullptr);
}

int32_t rfIsNewDriver(RFInstance* instance) {
    return rfWithReport<int32_t>(instance, 0, rfUsesNewDriver);
}
