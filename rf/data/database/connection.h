// How a table reaches its database: through the transaction that the host gave it, or by logging in itself.
#pragma once

#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/report/messages.h"
#include "runtime/database/transaction.h"

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

class RFRowframe;

// The transaction that one piece of work runs on. One that was opened for it closes with it, and what was not committed
// is undone.
class RFDbContext {
public:
    // Converts to false when there is no transaction. The host and the user have been told why.
    static RFDbContext open(RFRowframe& report);

    explicit operator bool() const { return m_transaction != nullptr; }
    CVTransaction& operator*() const { return *m_transaction; }
    CVTransaction* operator->() const { return m_transaction; }
    CVTransaction* get() const { return m_transaction; }
    bool isOwn() const { return m_own != nullptr; }
    // Other threads wait for the transaction as long as this context lives. A retrieve that fetches more rows on demand
    // takes the turn and releases it between fetches.
    ShrDbTurn takeTurn() { return std::move(m_turn); }

private:
    std::shared_ptr<CVTransaction> m_own;
    CVTransaction* m_transaction = nullptr;
    ShrDbTurn m_turn;
};

// Statements that were prepared, by their text. They are of use as long as the connection is the same.
struct RFKeptStatements {
    using All = std::unordered_map<std::u16string, std::unique_ptr<ShrDbStatement>>;

    const ShrDbConnection* of = nullptr; // which they keep open
    All all;
};

// Among the states of a report that saves what people change in a window (rf/data/window_saves.h). Nobody sees it, and
// nobody is asked: what happened is noted here.
struct RFSavesForWindow {
    std::shared_ptr<CVTransaction> connection; // stays open from one save to the next
    RFKeptStatements statements;
    RFUpdateCounts counts;
    std::vector<RFRefusedRow> refused;
    const std::atomic<bool>* isUnwanted = nullptr; // set by the window when nobody waits any longer

    void close() { statements = {}, connection = nullptr; }
};

// Whether the report reaches its database through the driver module.
bool rfUsesNewDriver(RFRowframe& report);

struct RFDbError {
    int32_t code = 0;
    std::u16string message;
    std::u16string sql = {};
    int buffer = 0;                     // the buffer of the row that could not be written
    int row = 0;                        // counted from 1, 0 for none
    bool isOfDriverLogin = false;       // with the driver module, only the host's answers 0 and 2 keep the message box
    RFMessage title = RFMessage::none;  // title of the message box if the report has none; none: the usual title
    std::function<void()> askUser = {}; // asks the user a question instead of showing the message box
    std::optional<ShrFailureKind> kind = {}; // nothing: that of the database's last error
    bool quotesServer = true;                // see ShrNoteServersWords
};

// Tells the host, then the user, then the transaction's `notify`. The host may answer 1 for no message box, 2 for no
// `notify`, 3 for neither.
void rfReportDbError(RFRowframe& report, CVTransaction* transaction, const RFDbError& error);

enum class RFSqlRequest { retrieve = 1, reselect = 2, update = 3 };

// Shows the host a statement that is about to run. The host may put another text into its place. Gives its answer; 0
// when the statement shall run.
int32_t rfPreviewSql(RFRowframe& report, RFSqlRequest request, ShrDbStatementKind kind, std::u16string& sql,
                     int buffer = 0, int row = 0);
// Whether there is a host that hears each statement before it runs, and may change it.
bool rfHostHearsStatements(const RFInstance& instance);
// Whether the table's storage engine has no transactions: a rollback does not undo changes there.
bool rfKeepsAllChanges(CVTransaction& transaction, std::u16string_view table);
// Whether selects see a snapshot from the beginning of the transaction, and not what others have committed since.
bool rfKeepsOldView(CVTransaction& transaction);
// Tells the transaction's `notify` which statement runs.
void rfNotifyStatement(const RFRowframe& report, CVTransaction& transaction, ShrDbStatementKind kind,
                       std::u16string_view sql);
