/*
 * Finds or opens the transaction that a report's database work runs on, and carries errors and
 * statements to those who want to hear of them. Opening prefers the host's transaction, whose turn
 * it takes first, and otherwise logs in with the table's own login, reusing a kept connection
 * where one may be shared. Failures on the way go through the same error report that other
 * database work uses: it records the error, asks the host's event, and lets the answer decide
 * about message box and notice. Because events run host code that may end the report, stopIfEnded
 * follows them at several points.
 */
#include "rf/data/database/connection.h"

#include "rf/data/patience.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/nested/kept_connection.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <utility>

namespace {

// What a host answers to an error: who else is told of it.
constexpr int32_t kUserAndTransaction = 0, kTransaction = 1, kUser = 2, kNobody = 3;

// A host may have cleared the login texts and named an ODBC data source instead.
ShrDbLogin loginOf(const RFRowframe& report) {
    // The data source replaces the login only when the DBMS text is missing or blank; a login that
    // names a DBMS wins. The other texts are set to empty rather than left without a value.
    const RFHostSettings* const host = report.instance.states.find<RFHostSettings>();
    const ShrDbLogin& login = report.table->connection.login;
    if (!host || host->dataSource.empty() || !ShrTrim(login.dbms.value_or(u"")).empty())
        return login;
    return {.dbms = u"ODBC",
            .logId = u"",
            .logPassword = u"",
            .server = host->dataSource,
            .database = u"",
            .userId = u"",
            .databasePassword = u""};
}

} // namespace

bool rfUsesNewDriver(RFRowframe& report) {
    const RFTableConnection& connection = rfConnectedReport(report.rowOwner()).table->connection;
    return (connection.transaction ? connection.transaction->login : connection.login).namesDriverModule();
}

// Each failure leaves through refuse, which reports it and gives an empty context, so callers need
// only test the result.
RFDbContext RFDbContext::open(RFRowframe& report) {
    RFDbContext context;
    RFRowframe& connected = rfConnectedReport(report);
    const RFTableConnection& connection = connected.table->connection;
    // A host may set the transaction in this event, when it is needed.
    if (!connection.hasDatabase())
        connected.FireEvent(RFEventCode::transactionMissing);
    report.instance.stopIfEnded();
    const auto refuse = [&](int32_t code, std::u16string message, ShrFailureKind kind) {
        rfReportDbError(
            report, nullptr,
            {.code = code, .message = std::move(message), .isOfDriverLogin = rfUsesNewDriver(report), .kind = kind});
        return RFDbContext();
    };
    CVTransaction* const hosts = context.m_transaction = connection.transaction;
    RFDataWork::shareTurns(report.instance, hosts ? hosts->turns : nullptr);
    if (hosts) {
        // The turn comes before the look at the connection, since another thread may be opening,
        // using or closing it until then. The context keeps the turn, so it lasts as long as the
        // work unless takeTurn moves it out.
        context.m_turn = ShrDbTurn(hosts->turns, ShrDbTurn::Wait::asLongAsWanted);
        if (!context.m_turn)
            return refuse(ShrDbOutcome::kGivenUp, std::u16string(context.m_turn.refusal()),
                          context.m_turn.kindOfRefusal());
        // A transaction that already has a connection is taken as it is; its state is checked only
        // when there is none.
        if (hosts->connection || ShrDbCheckState(*hosts))
            return context;
        // The text of a lost connection is shown as it stands. Other failures are put into the
        // message that connecting was not possible.
        const bool isLost = hosts->kind == ShrFailureKind::lost;
        return refuse(hosts->status,
                      isLost ? hosts->errorText : rfLoadMessage(RFMessage::cannotConnect, hosts->errorText),
                      hosts->kind);
    }
    if (!connection.login.isComplete())
        return refuse(-1, rfLoadMessage(RFMessage::noTransaction), ShrFailureKind::disconnected);

    // Only retrieves share a connection. An update needs its own, because it commits or rolls back everything on it.
    const bool isShared = report.instance.isRetrieving && !connected.instance.isNestedChild;
    RFSavesForWindow* const saves = report.instance.states.find<RFSavesForWindow>();
    // A retrieve that may share looks for a kept connection first, even in a report that saves for
    // a window. Otherwise such a report uses the connection from its last save, and the rest get a
    // new one that closes with the context.
    std::shared_ptr<CVTransaction>* const kept = isShared ? RFKeptConnection::find(report.instance)
                                                 : saves  ? &saves->connection
                                                          : nullptr;
    // A kept transaction may have lost its connection since; then a new one is made instead of
    // reviving the old object.
    const bool isOpen = kept && *kept && (*kept)->connection;
    auto own = isOpen ? *kept : std::make_shared<CVTransaction>(loginOf(connected));
    own->isForSaves = saves != nullptr;
    if (!isOpen && !ShrDbConnect(*own)) {
        const bool isGivenUp = own->status == ShrDbOutcome::kGivenUp;
        return refuse(own->status, isGivenUp ? own->errorText : rfLoadMessage(RFMessage::cannotConnect, own->errorText),
                      own->kind);
    }
    // Stored only after connecting succeeded, so a failed login never replaces what was kept.
    if (kept)
        *kept = own;
    context.m_own = std::move(own);
    context.m_transaction = context.m_own.get();
    return context;
}

// The error is noted on the table before the event, so host code can ask for it there. One report
// can cause several calls: a nested report or drop-down list without a handler passes the error to
// its owner, which may pass it on again.
void rfReportDbError(RFRowframe& report, CVTransaction* transaction, const RFDbError& error) {
    RFInstance& instance = report.instance;
    RFTableConnection& connection = report.table->connection;
    connection.errorCode = error.code;
    connection.errorText = error.message;
    ShrNoteFailure(error.message, error.kind);
    if (error.quotesServer)
        ShrNoteServersWords();
    // Hosts handle events of the report that they opened: errors of a nested report or drop-down list go to its owner.
    const RFInstance* const parent = rfNestedParent(instance);
    const RFInstance* const owner = parent ? parent : rfDropDownOwner(instance);
    if (owner && !instance.events.handler) {
        rfReportDbError(*owner->report, transaction, error);
        return instance.stopIfEnded();
    }
    // Host code may cause another database error inside the event. The outer statement is kept
    // here and put back at the end, so that each event sees its own.
    const std::u16string outerStatement = std::exchange(instance.events.statement, error.sql);

    const int32_t answer =
        report.FireEvent(RFEventCode::databaseError, {error.code, std::u16string_view(error.message),
                                                      std::u16string_view(error.sql), error.buffer, error.row});
    // The two kinds of login differ in answers outside 0 to 3: with answer 5 the driver login
    // shows no message box, the other one does. Answers 1 and 3 suppress it for both.
    if (error.isOfDriverLogin ? answer == kUserAndTransaction || answer == kUser
                              : answer != kTransaction && answer != kNobody) {
        RFPatience::rest();
        const bool hasOwnTitle = error.title == RFMessage::none || !instance.messageTitle.empty();
        if (error.askUser && rfMayAskUser(instance))
            error.askUser();
        else if (error.code != ShrDbOutcome::kGivenUp) // the user who cancelled the work needs no message
            rfShowMessage(instance, error.message, hasOwnTitle ? u"" : rfLoadMessage(error.title));
        instance.stopIfEnded();
    }
    // Unlike the message box, the notice treats unknown answers the same for both logins: only 2
    // and 3 hold it back. It also needs a transaction, which is null when opening failed.
    if (answer != kUser && answer != kNobody && transaction && transaction->notify &&
        error.code != CVTransaction::kSilentError) {
        transaction->notify(*transaction, {ShrDbNotice::Kind::error, error.code, error.message, error.sql});
        instance.stopIfEnded();
    }
    instance.events.statement = outerStatement;
}

// The text is published in events.statement during the event, where the host may change it.
// Whatever stands there afterwards becomes sql, and the outer statement returns to its place, so
// callers have to go on with the changed text.
int32_t rfPreviewSql(RFRowframe& report, RFSqlRequest request, ShrDbStatementKind kind, std::u16string& sql, int buffer,
                     int row) {
    if (!rfInstanceWantsEvent(report.instance, RFEventCode::sqlPreview))
        return 0;
    std::u16string& published = report.instance.events.statement;
    const std::u16string outerStatement = std::exchange(published, sql);
    const int32_t answer =
        report.FireEvent(RFEventCode::sqlPreview, {int(request), int(kind), std::u16string_view(sql), buffer, row});
    sql = std::exchange(published, outerStatement);
    return answer;
}

bool rfHostHearsStatements(const RFInstance& instance) {
    return (instance.events.handler || instance.events.parent) &&
           rfInstanceWantsEvent(instance, RFEventCode::sqlPreview);
}

void rfNotifyStatement(const RFRowframe& report, CVTransaction& transaction, ShrDbStatementKind kind,
                       std::u16string_view sql) {
    if (!transaction.notify)
        return;
    transaction.notify(transaction, {ShrDbNotice::Kind::statement, int32_t(kind), {}, sql});
    report.instance.stopIfEnded();
}

// The query is chosen by a pointer to a member of the dialect, so one function serves both
// questions below. An empty query, a failed state check and a failed question all give false, just
// like an answer without rows; false therefore also covers "not known".
static bool findsRow(CVTransaction& transaction, std::u16string_view ShrSqlDialect::*query,
                     std::u16string_view table = {}) {
    if (!ShrDbCheckState(transaction))
        return false;
    const ShrSqlWriter& writer = transaction.connection->writer();
    const std::u16string_view text = writer.dialect().*query;
    const auto answer = text.empty() ? nullptr : ShrDbAsk(transaction, writer.fill(text, table));
    return answer && answer->fetch();
}

bool rfKeepsAllChanges(CVTransaction& transaction, std::u16string_view table) {
    return findsRow(transaction, &ShrSqlDialect::lastingQuery, table);
}

bool rfKeepsOldView(CVTransaction& transaction) {
    return findsRow(transaction, &ShrSqlDialect::keptViewQuery);
}
