// The database a host works with. A rowframe runs its statements on the transaction that the host gave it, or opens one
// of its own from the login texts. How a login is written stands in login.h.
#pragma once

#include "runtime/database/describe/description.h"
#include "runtime/database/login.h"
#include "runtime/database/piece_of_work.h"
#include "runtime/database/statement.h"
#include "runtime/database/turn.h"
#include "runtime/live.h"

#include <functional>

namespace DBDriver {
class IDBDriver;
}

enum class ShrDbStatementKind : int32_t { select = 1, insert = 2, remove = 3, update = 4, procedure = 5 };

// What a host that watches its transaction is told.
struct ShrDbNotice {
    enum class Kind { error = 1, statement = 2 };
    Kind kind;
    int32_t code; // of an error, or the ShrDbStatementKind
    std::u16string_view message;
    std::u16string_view sql;
};

class CVTransaction : public ShrDbOutcome {
public:
    // Failures with this status are not told to the watching host.
    static constexpr int32_t kSilentError = -2;
    // The engine found a row changed or a key that is not unique.
    static constexpr int32_t kRowConflict = -3;
    // The road through the driver module refuses something before the database sees it.
    static constexpr int32_t kRefusedByDriver = 999;

    explicit CVTransaction(ShrDbLogin login)
        : login(std::move(login)), parameters(this->login.parameters.value_or(u"")) {}

    ShrDbLogin login;
    ShrDbParameters parameters;
    std::function<void(CVTransaction&, const ShrDbNotice&)> notify;

    // None before ShrDbConnect succeeded.
    std::shared_ptr<ShrDbConnection> connection;
    std::shared_ptr<DBDriver::IDBDriver> driver; // none on the classic road
    ShrDbRules rules;
    bool hasRowsPending = false; // see ShrDbRules::isBusyWhileFetching
    bool beganWithSavepoint = false;
    bool isForSaves = false; // only those of a window, which shall take a moment: set before it connects
    // Somebody else has changed a row since the work began, but this transaction still shows the old one: it is useless
    // to read the row again.
    bool hasOldView = false;
    bool hasLostWork = false; // work that was not committed; the host must know, or takes the rest for all
    CVDescription description;
    // A select whose rows have all come, for somebody who runs the same with other values, as nested reports do.
    std::unique_ptr<ShrDbStatement> takeIdle(std::u16string_view sql);
    void keepIdle(std::u16string_view sql, std::unique_ptr<ShrDbStatement> statement);
    void closeConnection() {
        m_idle.clear(); // they would keep it open
        connection = nullptr;
    }
    const std::shared_ptr<ShrDbTurns> turns = std::make_shared<ShrDbTurns>();
    ShrDbKeptPiece piece() const { return m_piece; }
    void endPiece(ShrDbPieceOfWork::End);
    // The answer to its commit was lost: whoever learns how it has ended notes that in it.
    std::shared_ptr<ShrDbPieceOfWork> leavePiece() {
        return std::exchange(m_piece, std::make_shared<ShrDbPieceOfWork>());
    }

private:
    std::vector<std::pair<std::u16string, std::unique_ptr<ShrDbStatement>>> m_idle;
    std::shared_ptr<ShrDbPieceOfWork> m_piece = std::make_shared<ShrDbPieceOfWork>();
    ShrLive<CVTransaction> m_live{this};
};

// Each of these waits for its turn (turn.h). Whoever does several things with a shared transaction takes one turn for
// all of them.
bool ShrDbConnect(CVTransaction&);
// Everything up to the next commit or rollback is one piece of work. When some of it is gone, with its connection or
// because the database took it back, everything fails until the rollback. What a commit refuses is gone.
bool ShrDbBegin(CVTransaction&);
bool ShrDbCommit(CVTransaction&);
bool ShrDbRollback(CVTransaction&);
// A rollback that the host has not asked for. If there was work before, the host must learn that it is gone.
bool ShrDbTakeBack(CVTransaction&, bool hadWork);
// Undoes what was not committed.
void ShrDbDisconnect(CVTransaction&);
// True when it has run, also for somebody who has given it up meanwhile.
bool ShrDbExecuteImmediate(CVTransaction&, std::u16string_view sql);

// Whether it can take work now. Its status says why not.
bool ShrDbCheckState(CVTransaction&);

// Nothing when the statement is refused; the transaction's status and error text say why.
std::unique_ptr<ShrDbStatement> ShrDbPrepare(CVTransaction&, std::u16string_view sql);
std::unique_ptr<ShrDbStatement> ShrDbAsk(CVTransaction&, std::u16string_view sql); // see ShrDbConnection::ask

// A place in the work of a transaction to which a failure goes back, leaving alone what the host did before. Where it
// did nothing, the transaction ends.
bool ShrDbSetSavepoint(CVTransaction&);
bool ShrDbReleaseSavepoint(CVTransaction&);
// False when the host's work is gone as well, as in a database without such places.
bool ShrDbRollbackToSavepoint(CVTransaction&);

// Work that may fail: what was done of it is taken back then, and the rest can go on. False when that was impossible;
// the transaction says why.
bool ShrDbTry(CVTransaction&, const std::function<bool()>& work);
