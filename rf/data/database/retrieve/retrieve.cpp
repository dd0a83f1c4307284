#include "rf/data/database/retrieve/retrieve.h"

#include "platform/desktop/application.h"
#include "platform/files.h"
#include "rf/data/database/repeated_times.h"
#include "rf/data/database/retrieve/open_columns.h"
#include "rf/data/database/retrieve/result_columns.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/query/result_table.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/above/passing_rows.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/arriving_rows.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/rounding.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/procedure.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/value/decimal_places.h"

#include <algorithm>
#include <set>

namespace {

constexpr std::chrono::milliseconds kMessagePause(50); // between two calls that process the window's messages

// The source of a crosstab has a column for each one of the result.
std::optional<RFColumnMatch> matchSource(const RFColumnTable& source) {
    RFColumnMatch match;
    for (int number = 1; number < source.count(); ++number)
        match.targets.push_back(source.columns[number].isFetched() ? number : 0);
    return match;
}

// Marks the transaction as busy while rows are fetched, if its rules ask for that. The host may end the transaction
// meanwhile.
class RowsPending {
public:
    explicit RowsPending(CVTransaction* transaction)
        : m_transaction(transaction && transaction->rules.isBusyWhileFetching ? transaction : nullptr) {
        mark(true);
    }
    ~RowsPending() { mark(false); }

private:
    void mark(bool isOn) const {
        if (m_transaction && ShrLive<CVTransaction>::find(m_transaction))
            m_transaction->hasRowsPending = isOn;
    }

    CVTransaction* const m_transaction;
};

// Asks the user for criteria: by the host's function if it has one, else by our own dialog.
bool askForCriteria(RFInstance& instance, CVTransaction& transaction, std::u16string& select) {
    const RFHostSettings* host = instance.states.find<RFHostSettings>();
    if (!host || !host->askCriteria) {
        const std::optional<std::u16string> merged = instance.extensions.ask.criteria(instance, select, transaction);
        select = merged.value_or(u"");
        return merged.has_value();
    }
    const char16_t* merged = nullptr;
    const bool isAnswered = host->askCriteria(&instance, select.c_str(), &merged) > 0 && merged;
    instance.stopIfEnded();
    select = isAnswered ? merged : u"";
    return isAnswered;
}

int mostRowsFor(const RFInstance& instance) {
    const RFFewRows* const few = instance.states.find<RFFewRows>();
    return few ? few->most : RFRetrieveBase::kAllRows;
}

// They are passed on by this retrieve alone.
RFPassingRows takePassing(const RFInstance& instance) {
    RFPassingRows* const passing = instance.states.find<RFPassingRows>();
    return passing ? std::exchange(*passing, {}) : RFPassingRows();
}

} // namespace

RFRetrieveDbi::RFRetrieveDbi(RFRowframe& report, bool tellsEveryRow)
    : m_report(report), m_table(report.table.get()), m_ownColumns(report.instance.columns.get()),
      m_columns(report.instance.columns.get()), m_tellsEveryRow(tellsEveryRow), m_most(mostRowsFor(report.instance)),
      m_passing(takePassing(report.instance)) {}

RFRetrieveDbi::~RFRetrieveDbi() {
    if (!m_statement)
        return;
    const ShrDbTurn turn(m_turns);
    leave();
}

void RFRetrieveDbi::leave() {
    const ShrDbParting parting;
    m_blobs.reset();
    m_statement = nullptr;
    m_context = {};
}

void RFRetrieveDbi::close() {
    const ShrDbTurn turn(m_turns, ShrDbTurn::Wait::asLongAsWanted);
    if (turn) // else another thread is at work with the transaction
        leave();
}

bool RFRetrieveDbi::hasOtherTable() const {
    return m_report.table.get() != m_table || m_report.instance.columns.get() != m_ownColumns;
}

bool RFRetrieveDbi::isOver() const {
    return isCancelled() || hasOtherTable();
}

bool RFRetrieveDbi::blocksUpdates() const {
    return m_statement && m_context->connection && m_context->connection->writer().dialect().readersBlockWriters;
}

bool RFRetrieveDbi::fail(RFMessage message, const ShrDbOutcome& outcome) {
    RFPatience::requireReport();
    const RFDbError error = {.code = outcome.status,
                             .message = rfLoadMessage(message, outcome.errorText),
                             .sql = m_sql,
                             .kind = outcome.kind};
    m_statement = nullptr;
    rfReportDbError(m_report, m_context.get(), error);
    return false;
}

std::shared_ptr<RFRetrieveBase> RFRetrieveDbi::make(RFRowframe& report, bool tellsEveryRow) {
    const RFTableKind kind = report.table->kind;
    if (kind != RFTableKind::select && kind != RFTableKind::procedure)
        return nullptr;
    return std::make_shared<RFRetrieveDbi>(report, tellsEveryRow);
}

int RFRetrieveDbi::Run(int rows) {
    m_context = RFDbContext::open(m_report);
    if (!m_context || isOver())
        return 0;
    m_turns = m_context->turns;
    const ShrDbTurn turn = m_context.takeTurn(); // more rows may come later, on demand
    if (m_context->hasOldView) {
        m_context->fail(-1,
                        u"The transaction goes on showing what was there when it began. Commit it or roll it back, and "
                        u"read again.",
                        ShrFailureKind::lost);
        return fail(RFMessage::selectError, *m_context);
    }
    const RFOpenColumns* const undeclared = m_report.instance.states.find<RFOpenColumns>();
    if (undeclared && !undeclared->readArguments(*m_context))
        return fail(RFMessage::selectError, *m_context);
    const RFWrittenArguments* const written = m_report.instance.states.find<RFWrittenArguments>();
    if (written && written->read && !written->read(*m_context))
        return fail(RFMessage::selectError, *m_context);
    std::optional<RFRetrieveSql> sql = rfRetrieveBuildSql(m_report.instance, *m_context);
    if (!sql)
        return fail(RFMessage::selectArgumentsNotValid, {});
    // The select may want a day without a time where the report has a moment.
    for (RFRetrievalArgument& argument : m_report.instance.columns->arguments)
        for (RFValue& value : argument.values)
            if (written && value.type() == RFValueType::date && argument.type == RFValueType::datetime)
                value = value.convertedTo(argument.type).value_or(RFValueView(argument.type));
    if (rfPromptsForCriteria(m_report.instance) && !askForCriteria(m_report.instance, *m_context, sql->text))
        return ShrNoteReason(u"No criteria were given, so nothing was retrieved."), 0;
    if (isOver())
        return 0;
    m_sql = sql->text;
    if (m_most != kAllRows && m_table->kind == RFTableKind::select && m_context->connection)
        m_sql = ShrSqlWithLimit(m_sql, m_context->connection->writer().dialect().firstRows, m_most);
    if (const int32_t answer = rfPreviewSql(m_report, RFSqlRequest::retrieve, ShrDbStatementKind::select, m_sql))
        return answer;
    rfNotifyStatement(m_report, *m_context, ShrDbStatementKind::select, m_sql);
    if (isOver())
        return 0;
    if (!rfDropDownAutoRetrieve(m_report.instance, m_context.get()) || isOver() || !open(*sql))
        return 0;
    const bool blocksOthers = m_isRunning && m_context->connection->writer().dialect().callsBlockOthers;
    if (!m_source)
        return FetchRows(blocksOthers ? kAllRows : rows);
    if (!FetchRows(kAllRows))
        return 0;
    rfDerivationOf(m_report.instance)->RebuildDerivedData(m_source);
    return 1;
}

// A select can be described before it runs. The columns of a procedure are only known while it runs.
bool RFRetrieveDbi::open(RFRetrieveSql& sql) {
    const bool isProcedure = m_table->kind == RFTableKind::procedure;
    if (isProcedure && m_context->rules.checksCalls && !m_table->references.empty() &&
        !ShrDbCheckCall(*m_context, m_sql))
        return fail(RFMessage::selectError, *m_context);
    m_statement = isProcedure ? ShrDbDeclareProcedure(*m_context, m_sql) : m_context->takeIdle(m_sql);
    if (!m_statement && !isProcedure)
        m_statement = ShrDbPrepare(*m_context, m_sql);
    if (!m_statement)
        return fail(RFMessage::selectError, *m_context);
    m_statement->isAwaited = m_passing.take && !m_passing.keepsLook;
    // The host may have replaced the statement by one that contains the values.
    if (m_statement->parameterCount() == 0)
        sql.values.clear();
    m_isRunning = isProcedure;
    if (!describe(sql))
        return false;
    if (!m_isRunning && !m_statement->execute(sql.values))
        return fail(RFMessage::selectError, *m_statement);
    RFPatience::requireReport();
    if (!m_statement->errorText.empty()) {
        rfShowMessage(m_report.instance, m_statement->errorText);
        m_report.instance.stopIfEnded();
    }
    return !isOver();
}

// Some drivers describe anything but a select as a statement without columns, so a typing error such as "selct" is not
// reported. The database is asked to check the text.
ShrDbOutcome RFRetrieveDbi::reasonForNoColumns() {
    const ShrSqlWriter& writer = m_context->connection->writer();
    std::u16string question(writer.dialect().checkingStatement);
    if (!question.empty() && writer.appendLiteral(question, ShrDbBind{RFValueView::ofText(m_sql)}) &&
        !ShrDbAsk(*m_context, question))
        return *m_context;
    return {-1, u"This statement gives no columns."};
}

bool RFRetrieveDbi::learnColumns(const RFOpenColumns& open, const RFRetrieveSql& sql) {
    makeRoom();
    if (!m_isRunning && m_statement->succeeded() && m_statement->describe().empty()) // it may change data instead
        return fail(RFMessage::selectError, m_statement->succeeded() ? reasonForNoColumns() : *m_statement);
    m_statement->keepsFirstRows = true;
    if (!m_isRunning && !m_statement->execute(sql.values))
        return fail(RFMessage::selectError, *m_statement);
    m_isRunning = true;
    // The questions about the columns would make the database forget its warnings.
    if (const std::u16string misread = misreadArgument(); !misread.empty())
        return fail(RFMessage::selectError, {-1, misread});
    const std::vector<ShrDbColumn> result = m_statement->describe(); // drivers forget the columns after the last row
    m_columns = open.learn(*m_context, *m_statement);
    if (!m_columns)
        return fail(RFMessage::selectError, *m_context);
    return bindColumns(result) || fail(RFMessage::columnsDiffer, {});
}

bool RFRetrieveDbi::describe(const RFRetrieveSql& sql) {
    if (const RFOpenColumns* const open = m_report.instance.states.find<RFOpenColumns>())
        return learnColumns(*open, sql);
    RFDerivation* const derivation = rfDerivationOf(m_report.instance);
    // The types may have to be found from the values.
    if (derivation && !m_isRunning && !m_statement->describe().empty()) {
        m_statement->keepsFirstRows = true;
        if (!m_statement->execute(sql.values))
            return fail(RFMessage::selectError, *m_statement);
        m_isRunning = true;
    }
    std::vector<ShrDbColumn> result =
        derivation ? rfDescribeByValues(*m_statement, sql.values) : m_statement->describe();
    // The select may be a "call". MariaDB only tells the columns of a procedure while it runs.
    if (result.empty() && !m_isRunning && m_statement->succeeded() && m_statement->execute(sql.values)) {
        m_isRunning = true;
        result = m_statement->describe();
    }
    if (!m_statement->succeeded())
        return fail(RFMessage::selectError, *m_statement);
    if (derivation) {
        makeRoom(); // otherwise the new rows would be added to the old ones
        m_source = derivation->sourceFor(result);
        m_columns = m_source->columns.get();
    }
    return bindColumns(result) || fail(RFMessage::columnsDiffer, {});
}

bool RFRetrieveDbi::bindColumns(const std::vector<ShrDbColumn>& result) {
    const ShrDbConnection& connection = *m_context->connection;
    auto match = m_source ? matchSource(*m_columns) : rfMatchChangedTable(*m_columns, result, connection, m_sql);
    if (!m_source && match && match->targets.size() < result.size()) {
        ShrLog(ShrLogSeverity::error,
               u"The select asks for all columns, and the table no longer has all that the report shows.");
        return false;
    }
    if (!match)
        match = rfMatchColumns(*m_columns, result, connection);
    if (!match)
        return false;
    m_targets = match->targets;
    if (!m_source)
        rfWarnOfOtherColumns(m_report.instance, m_columns->columns, result, *match);
    if (!m_source && !m_isRunning)
        rfWarnOfUpdatedTable(m_report.instance, result, *m_context);
    const ShrSqlWriter& writer = m_context->connection->writer();
    std::vector<int>& ofTable = m_columns->instance.states.of<RFColumnsOfTable>().numbers;
    const std::u16string& updateTable = m_columns->instance.report->table->updateTable;
    ofTable.clear();
    std::set<int>& moments = m_columns->rows().moments;
    moments.clear();
    std::vector<ShrDbWanted> wanted(result.size());
    m_isRounded.assign(result.size(), false);
    for (size_t i = 0; i < result.size(); ++i) {
        if (m_targets[i] == 0)
            continue;
        RFColumnDef& column = m_columns->columns[m_targets[i]];
        wanted[i] = rfWantedFor(column);
        // What SQLite declares is no promise: a column that has the same places gets what is stored. For others
        // storeRow rounds, and tells.
        const bool isPromise = result[i].digits != ShrDbDigits::twofoldOrWhole || result[i].table.empty();
        m_isRounded[i] =
            column.type == RFValueType::decimal && !wanted[i].isKey && (isPromise || result[i].scale != column.scale);
        if (m_isRounded[i])
            wanted[i].scale = kMostDecimalPlaces;
        if (!result[i].table.empty() && writer.isNameOf(updateTable, result[i].table) &&
            writer.isNameOf(column.databaseName, result[i].name))
            ofTable.push_back(m_targets[i]);
        if (result[i].type == ShrDbType::longText)
            column.flags.set(RFColumnFlag::notInWhere);
        if (column.type == RFValueType::datetime && result[i].oddity == ShrDbOddity::followsClocks &&
            ShrDbHasOurClocks(*m_context, result[i].table))
            moments.insert(m_targets[i]);
    }
    m_statement->fetchAs(wanted);
    if (RFBlobStatements::areNeeded(m_report))
        m_blobs.emplace(m_report, *m_context);
    return true;
}

// The statement was run as read-only, and at one of its rows it tried to write. The server refused that, so the rows
// are dropped and the statement runs again as one that may write.
bool RFRetrieveDbi::runAgain() {
    if (m_hasPassedRows)
        return fail(RFMessage::selectError,
                    {-1, u"This select changes the database, but not before its first rows were passed on. "
                         u"Nothing was changed."});
    RFDataBuffer& rows = m_columns->primary;
    rows.destroyRows(rows.rowCount() - std::exchange(m_stored, 0), rows.rowCount());
    m_statement = nullptr;
    RFRetrieveSql sql = {m_sql};
    return open(sql) && fetchWhole(kAllRows);
}

void RFRetrieveDbi::storeRow() {
    RFRow& row = m_columns->primary.NewRow();
    ++m_stored;
    RFRowStore& rows = m_columns->rows();
    const std::span<const RFValueView> values = m_statement->row();
    for (size_t i = 0; i < values.size(); ++i) {
        if (m_targets[i] == 0)
            continue;
        RFValueView value = values[i];
        if (m_isRounded[i] && !value.isNull())
            value.decimal = rfRoundedForColumn(m_report.instance, m_columns->columns[m_targets[i]], value.decimal);
        row.item(m_targets[i]) = rows.makeItem(value);
    }
}

bool RFRetrieveDbi::fetchBlobs() {
    if (m_blobs->SelectBlobs(m_columns->primary, m_columns->primary.rowCount() - 1))
        return true;
    m_sql = m_blobs->failedStatement;
    return fail(RFMessage::selectError, *m_blobs);
}

void RFRetrieveDbi::showRows() {
    for (const RFColumnTable* shown : m_columns->rows().reports()) {
        if (!shown->instance.report)
            continue;
        shown->instance.totals->rowsChanged({RFRowsChange::replaced});
        shown->instance.report->rowsChanged({RFRowsChange::replaced});
    }
}

bool RFRetrieveDbi::processMessages() {
    constexpr int kShareOfView = 5; // of the time, at most one part goes into laying out and painting
    RFInstance& instance = m_report.instance;
    const auto begin = std::chrono::steady_clock::now();
    // Groups would put the rows into another order, and nested reports need the connection.
    const bool isPlain = !m_source && m_report.groups.empty() && m_report.nestedReports.empty();
    const bool isShown = isPlain && begin >= m_nextView && !instance.isQueryMode && !instance.units.isPreview &&
                         instance.display->isInWindow();
    if (isShown)
        showRows();
    const RFArrivingRows::Shown shown(isShown ? &instance : nullptr);
    const bool goesOn = cvProcessMessages();
    instance.stopIfEnded();
    const auto end = std::chrono::steady_clock::now();
    if (isShown)
        m_nextView = end + kShareOfView * (end - begin);
    m_nextMessages = end + kMessagePause;
    return goesOn && !isOver();
}

bool RFRetrieveDbi::tellRow() {
    // Rows that come as needed leave the transaction free.
    const RowsPending pending(m_context.isOwn() || m_table->retrievesAsNeeded ? nullptr : m_context.get());
    if (std::chrono::steady_clock::now() >= m_nextMessages && !processMessages())
        return false;
    return m_report.FireEvent(RFEventCode::retrieveRow, {rowCount()}) == 0;
}

// Some databases read a text argument such as "12abc" as the number 12 and only warn of it. The select would find wrong
// rows, so that is an error here. Empty when there was no such warning.
std::u16string RFRetrieveDbi::misreadArgument() const {
    const std::vector<RFRetrievalArgument>& arguments = m_report.rowOwner().instance.columns->arguments;
    const auto isText = [](const RFRetrievalArgument& argument) { return rfIsText(argument.type); };
    const std::u16string_view query =
        m_context->connection ? m_context->connection->writer().dialect().warningsQuery : std::u16string_view();
    if (query.empty() || std::ranges::none_of(arguments, isText))
        return {};
    const auto warnings = ShrDbPrepare(*m_context, query);
    if (!warnings || !warnings->execute({}))
        return {};
    constexpr ShrDbWanted kWanted[] = {{RFValueType::string}, {RFValueType::longInteger}, {RFValueType::string}};
    warnings->fetchAs(kWanted);
    while (warnings->fetch())
        for (const RFRetrievalArgument& argument : arguments)
            for (const RFValue& value : argument.values)
                if (isText(argument) && !value.isNull() &&
                    warnings->row()[2].text.starts_with(m_context->connection->writer().dialect().misreadWarning) &&
                    warnings->row()[2].text.ends_with(u"'" + std::u16string(value.view().text) + u"'"))
                    return u"\"" + std::u16string(value.view().text) + u"\" is no number";
    return {};
}

bool RFRetrieveDbi::FetchRows(int rows) {
    const ShrDbTurn turn(m_turns, ShrDbTurn::Wait::asLongAsWanted);
    if (!turn)
        return ShrNoteReason(turn.refusal()), false;
    return m_passing.take ? passRows() : fetchWhole(rows);
}

// A statement that may write is fetched as a whole before rows are passed on: it may have to run again (see runAgain),
// and the first rows would be passed twice.
bool RFRetrieveDbi::passRows() {
    const int atOnce = ShrSqlWorkOf(m_sql) == ShrSqlWork::none ? RFPassingRows::kAtOnce : kAllRows;
    bool isSound = fetchWhole(atOnce);
    const CVFileConsent consent([&] { return isSound && RFDataWork::settle(m_report.instance); });
    const auto next = [&] {
        m_hasPassedRows = true;
        m_columns->rows().reset();
        isSound = isSound && (!m_statement || fetchWhole(atOnce));
        return isSound && m_columns->primary.rowCount() > 0;
    };
    const bool isTaken = isSound && m_passing.take(*m_columns, next);
    m_statement = nullptr;
    m_columns->rows().reset();
    return isTaken && isSound;
}

bool RFRetrieveDbi::fetchWhole(int rows) {
    const int before = discardOldRows ? 0 : m_columns->primary.rowCount();
    const bool isSound = fetch(rows);
    if (isSound && !isOver() && m_context && !m_columns->rows().moments.empty())
        rfLearnRepeatedTimes(*m_columns, *m_context, before);
    return isSound;
}

bool RFRetrieveDbi::fetch(int rows) {
    if (m_most == 0) { // the columns are known
        makeRoom();
        m_statement = nullptr;
    }
    for (int fetched = 0; fetched < rows && m_statement; ++fetched) {
        if (fetched > 0 && m_statement->mayWait())
            break; // those that have come are passed on first
        if (!m_statement->fetch()) {
            if (m_statement->status == ShrDbOutcome::kIsWork)
                return runAgain();
            // After a cancel by the user, the rows that were fetched before stay.
            const bool hasEnough = m_statement->status == ShrDbOutcome::kGivenUp && !discardOldRows;
            if (m_statement->status != ShrDbOutcome::kNoRow && !hasEnough)
                return fail(RFMessage::selectError, *m_statement);
            makeRoom();
            // The next row of the parent runs it again.
            const bool comesAgain = m_report.instance.isNestedChild && m_context.isOwn() && !m_blobs &&
                                    m_table->kind == RFTableKind::select && m_statement->isSoonRunAgain() &&
                                    m_statement->status == ShrDbOutcome::kNoRow;
            if (comesAgain)
                m_context->keepIdle(m_sql, std::move(m_statement));
            m_statement = nullptr;
            if (const std::u16string misread = misreadArgument(); !misread.empty())
                return fail(RFMessage::selectError, {-1, misread});
            break;
        }
        if (discardOldRows && isOver()) {
            m_statement = nullptr;
            return false;
        }
        makeRoom();
        if (hasOtherTable()) {
            m_statement = nullptr;
            break;
        }
        storeRow(); // also when somebody ends the work just now: the old rows have gone
        if (m_blobs && !fetchBlobs())
            return false;
        if (!RFPatience::goesOn(rowCount()) || (m_tellsEveryRow && !tellRow()) || isOver() || m_stored >= m_most) {
            m_statement = nullptr;
            break;
        }
    }
    return true;
}
