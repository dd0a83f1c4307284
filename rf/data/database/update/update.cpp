#include "rf/data/database/update/update.h"

#include "rf/data/database/update/cascades.h"
#include "rf/data/database/update/conflicts.h"
#include "rf/data/database/update/lost_answers.h"
#include "rf/data/database/update/plain_reason.h"
#include "rf/data/database/update/save_check.h"
#include "rf/data/database/update/unheard_commit.h"
#include "rf/data/nested_retrieve.h"
#include "rf/data/patience.h"
#include "rf/data/refused_row.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_text.h"
#include "rf/engine/objects/columns/record_name.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/required_item.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <chrono>
#include <ranges>
#include <utility>

namespace {

constexpr size_t kMostLeftOut = 20; // with more refused rows, the cause is hardly in the rows

// Identifies what an update writes to: login, table, and which columns are keys or updatable. A host may save a join in
// several updates, one for each table.
RFWrittenRows::Target targetOf(const RFRowframe& report, const RFDbContext& context) {
    const ShrDbLogin& login = context->login;
    std::u16string table = report.table->updateTable;
    for (const auto* text : {&login.server, &login.database})
        table += u'\n' + (context.isOwn() ? text->value_or(u"") : std::u16string());
    for (const RFColumnDef& column : report.instance.columns->columns)
        table += rfIsKey(column) ? u'k' : column.flags.has(RFColumnFlag::updatable) ? u'u' : u'-';
    return {context.isOwn() ? nullptr : context->turns, std::move(table)};
}

} // namespace

bool RFUpdateDbi::Prepare() {
    m_context = RFDbContext::open(m_report);
    if (!m_context) {
        if (RFDataWork::isGivenUp()) // the user may also cancel during the login
            ShrNoteReason(std::u16string(ShrDbOutcome::kGivenUpText) + u" Nothing was saved.",
                          ShrFailureKind::cancelled);
        return false;
    }
    m_pass.reset();
    m_target = targetOf(m_report, m_context);
    rfFollowRollback(m_report.instance);
    rfSettleCommitted(m_report.instance, &m_target);
    m_pass.emplace(*m_report.instance.columns);
    if (begin())
        return true;
    RFUpdateError error = RFUpdateError::of(*m_context);
    const std::optional<RFRefusedRow> refused = takeBack(error);
    if (beginAgain(error))
        return true;
    tell(error, refused);
    return false;
}

// A server may end a connection that was kept since the last save. Nothing was done on it yet.
bool RFUpdateDbi::beginAgain(const RFUpdateError& error) {
    const bool isKept = m_context.isOwn() && m_report.instance.states.find<RFSavesForWindow>();
    return isKept && error.kind == ShrFailureKind::disconnected && !std::exchange(m_hasNewConnection, true) &&
           (m_context->connection || ShrDbConnect(*m_context)) && begin();
}

bool RFUpdateDbi::begin() {
    if (!m_context->connection) // the server has ended since the last attempt
        return false;
    m_attempt.emplace(*this);
    for (const auto& [id, account] : m_report.instance.columns->rows().ledger.accounts())
        if (account.isLeftOut)
            m_attempt->work.leftOut.insert(id);
    // In a host's transaction, a savepoint is set, so that a failure undoes only this update.
    return m_context.isOwn() ? ShrDbBegin(*m_context) : ShrDbSetSavepoint(*m_context);
}

bool RFUpdateDbi::Run() {
    m_report.instance.columns->rows().ledger.saves = true;
    if (rfFormHabits(m_report.instance).refusedRowsSpareOthers())
        leaveOutIncompleteRows();
    if (!m_leftOut.empty() && !savesOthers()) {
        auto [refused, error] = std::exchange(m_leftOut, {}).front();
        takeBack(error);
        tell(error, refused);
        return false;
    }
    for (;;) {
        RFUpdateFailure failure = writeRows();
        if (!failure && m_isInVain) {
            takeBack(m_leftOut.front().second);
            letOthersImport();
            tellAll();
            return false;
        }
        if (!failure)
            failure = commit();
        if (!failure)
            break;
        constexpr int kMostMeetings = 5;
        const bool hasMetOthers = m_attempt->work.receipts && m_attempt->work.receipts->hasMetOthers;
        std::optional<RFRefusedRow> refused = takeBack(*failure);
        letOthersImport();
        if (beginAgain(*failure) || (hasMetOthers && ++m_meetings < kMostMeetings && begin()))
            continue;
        // For rows from other copies of the report, a conflict may be none: the database may have the same value
        // already. So the update is tried once more, and asks the database about all rows.
        const bool isOfOthers = !m_report.instance.columns->rows().ledger.accounts().empty();
        const bool asksAgain = isOfOthers && failure->kind == ShrFailureKind::conflict && !failure->tellsEverything &&
                               !std::exchange(m_asksAll, true);
        if (asksAgain && begin())
            continue;
        if (!refused || failure->tellsEverything) {
            noteConflicts(*failure);
            m_leftOut.clear();
            tell(*failure, refused);
            return false;
        }
        const bool isSpared = (savesOthers() && !m_report.instance.isNestedChild) || comesBack(*failure);
        leaveOut(*refused, *failure, isSpared);
        const bool looksOn = looksForOthers() && failure->kind != ShrFailureKind::locked; // which took its time
        const bool goesOn = (isSpared || looksOn) && m_leftOut.size() <= kMostLeftOut;
        if (!goesOn || !begin()) {
            if (isSpared) // all of them would hardly help
                m_leftOut.erase(m_leftOut.begin(), m_leftOut.end() - 1);
            tellAll();
            return false;
        }
    }
    letOthersImport();
    m_report.instance.columns->rows().ledger.isSaveRefused = false;
    if (!m_leftOut.empty())
        tellLeftOut();
    return true;
}

// Whether the good rows are saved when others are refused. Never in a host's transaction: the host must decide about an
// incomplete update.
bool RFUpdateDbi::savesOthers() const {
    return m_context.isOwn() && rfFormHabits(m_report.instance).refusedRowsSpareOthers();
}

// The database does not let the row be deleted, whoever asks how often.
static bool isRefusedDeletion(const RFUpdateError& error) {
    return error.buffer == int(RFBufferKind::deleted) && error.row > 0 &&
           (error.kind == ShrFailureKind::rule || error.kind == ShrFailureKind::other);
}

// Where nobody sees the rows, nobody could take such a deletion back, and it would hold up all else for good.
bool RFUpdateDbi::comesBack(const RFUpdateError& error) const {
    return isRefusedDeletion(error) && m_context.isOwn() &&
           rfFormHabits(rfNestedOwner(m_report.instance)).keptRowsComeBack();
}

// The next attempt goes without the row. What others have changed counts as known from then on, so all such rows are
// told.
void RFUpdateDbi::leaveOut(RFRefusedRow refused, const RFUpdateError& error, bool isSpared) {
    std::vector<RFRefusedRow> conflicts;
    RFColumnTable& table = *m_report.instance.columns;
    // Others have a row with its key. Who gives this one up then means no other.
    if (error.kind == ShrFailureKind::duplicate && table.rows().ledger.hasAccount(refused.id))
        for (const int key : RFRowIdentity(table).keys)
            table.rows().ledger.openAccount(refused.id).contested.insert(key);
    if (!isSpared || error.kind == ShrFailureKind::conflict)
        conflicts = noteConflicts(error);
    refused.reason = contestedIn(refused);
    refused.isGone = isGone(refused);
    m_leftOut.emplace_back(refused, error);
    m_isInVain |= !isSpared;
    for (RFRefusedRow& other : conflicts) {
        if (isSpared || other.id == refused.id)
            continue;
        other.reason = rfPlainReason(m_report.instance, RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate));
        other.reason = contestedIn(other);
        other.isGone = isGone(other);
        m_leftOut.emplace_back(other, error);
    }
}

// Where all rows are saved or none, whoever mends one would hear of the next only then. A host that hears each
// statement, or saves many rows, hears of the first one.
bool RFUpdateDbi::looksForOthers() const {
    constexpr int kMostRows = 1000;
    const RFInstance& instance = m_report.instance;
    const bool isForOthers =
        rfFormHabits(rfNestedOwner(instance)).keptRowsComeBack() || !instance.columns->rows().ledger.accounts().empty();
    return isForOthers && !rfHostHearsStatements(instance) &&
           rfUnsavedRowCount(m_report) + m_report.DeletedCount() <= kMostRows;
}

void RFUpdateDbi::leaveOutIncompleteRows() {
    for (const RFDataBuffer* rows : m_report.instance.columns->buffers()) {
        const int kind = int(rows->GetKind());
        int row = 1;
        while (const auto missing = rfFindMissingItem(m_report, kind, row, 1)) {
            row = missing->row + 1;
            RFUpdateError error = RFUpdateError::refused(
                rfLoadMessage(RFMessage::valueRequired) +
                rfRequiredItemHint(m_report.instance, m_report.instance.columns->columns[size_t(missing->column)]));
            error.buffer = kind;
            error.row = missing->row;
            m_leftOut.push_back(
                {{rows->GetKind(), rows->row(missing->row - 1).id, error.text, missing->column}, error});
        }
    }
}

// Of a nested report in a row that is to be deleted only deletions are saved. The rest goes with that row.
std::vector<const RFRow*> RFUpdateDbi::rowsThatWait() const {
    RFRowStore& store = m_report.instance.columns->rows();
    std::vector<const RFRow*> waiting;
    if (rfBelongsToDeletedRow(m_report.instance))
        for (const RFBufferKind kind : {RFBufferKind::primary, RFBufferKind::filtered})
            for (const RFRow* row : store.rows(kind))
                waiting.push_back(row);
    return waiting;
}

void RFUpdateDbi::resetSavedRows() {
    if (!savesInParts())
        return;
    const std::vector<const RFRow*> waiting = rowsThatWait();
    std::unordered_set<const RFRow*> unsaved(waiting.begin(), waiting.end());
    for (const auto& [refused, error] : m_leftOut) {
        const RFDataBuffer& rows = m_report.instance.columns->buffer(refused.buffer);
        if (const int index = rows.FindRowById(refused.id); index >= 0)
            unsaved.insert(&rows.row(index));
    }
    m_report.ResetUpdate(unsaved);
    for (const auto& [refused, error] : m_leftOut)
        if (comesBack(error))
            rfTakeBackDeletion(m_report, refused.id);
}

void RFUpdateDbi::keepSavedRows() {
    const RFUpdateWork& work = m_attempt->work;
    RFRowStore& rows = m_report.instance.columns->rows();
    work.journal.noteIn(rows.written.saveFor(m_target, work.piece));
    for (const RFRow* row : work.journal.written())
        rows.ledger.keepReceipt(*row, work.piece);
}

// A window saves a few rows at a time, and whoever sits there has seen them.
RFUpdateFailure RFUpdateDbi::checkRows() {
    const RFSaveCheck* const check = m_report.instance.states.find<RFSaveCheck>();
    if (!check || !check->refuse || m_report.instance.states.find<RFSavesForWindow>())
        return std::nullopt;
    m_isAlone = true;
    if (const RFUpdateFailure failure = runOnTable(m_context->connection->writer().dialect().importLock))
        return failure;
    const std::u16string why = check->refuse(m_report, *m_context);
    if (why.empty())
        return std::nullopt;
    return RFUpdateError{.code = -1, .text = why, .tellsEverything = true, .kind = ShrFailureKind::rule};
}

RFUpdateFailure RFUpdateDbi::runOnTable(std::u16string_view query) {
    if (query.empty())
        return std::nullopt;
    const ShrSqlWriter& writer = m_context->connection->writer();
    const auto statement = ShrDbPrepare(*m_context, writer.fill(query, m_report.table->updateTable));
    if (statement && statement->execute({}))
        return std::nullopt;
    return RFUpdateError::of(statement ? static_cast<const ShrDbOutcome&>(*statement) : *m_context);
}

// Behind the commit, or when all is taken back.
void RFUpdateDbi::letOthersImport() {
    if (std::exchange(m_isAlone, false) && m_context->connection)
        runOnTable(m_context->connection->writer().dialect().importUnlock);
}

RFUpdateFailure RFUpdateDbi::writeRows() {
    if (RFUpdateFailure failure = checkRows())
        return failure;
    for (const auto& [refused, error] : m_leftOut)
        m_attempt->work.leftOut.insert(refused.id);
    for (const RFRow* row : rowsThatWait())
        m_attempt->work.leftOut.insert(row->id);
    if (m_report.instance.isNestedChild)
        rfFollowCascade(m_attempt->work);
    if (RFUpdateFailure failure = rfLearnWhatIsSaved(m_attempt->work, m_asksAll))
        return failure;
    RFRowWriter writer(m_attempt->work);
    RFUpdateFailure failure = writer.writeAll();
    m_attempt->counts = writer.counts();
    if (failure || !m_attempt->work.receipts)
        return failure;
    for (const RFRow* row : m_attempt->work.journal.written())
        m_report.instance.columns->rows().ledger.writeReceipts(*row, *m_attempt->work.receipts);
    return m_attempt->work.receipts->write();
}

// A deferred constraint is checked only by the commit. The error then names no row.
RFUpdateFailure RFUpdateDbi::commit() {
    // A cancel can come until the commit begins, or until the host has the work in its own transaction.
    const RFUpdateError givenUp = {.code = ShrDbOutcome::kGivenUp,
                                   .text = std::u16string(ShrDbOutcome::kGivenUpText),
                                   .kind = ShrFailureKind::cancelled};
    if (m_context.isOwn() && !RFDataWork::settle(m_report.instance))
        return givenUp;
    const auto begin = std::chrono::steady_clock::now();
    // An update that has written nothing must not leave a transaction open.
    const bool hasReceipts = m_attempt->work.receipts && m_attempt->work.receipts->hasWritten;
    const bool isEmpty = m_context->beganWithSavepoint && counts().all() == 0 && !hasReceipts;
    if (m_context.isOwn() ? ShrDbCommit(*m_context)
        : isEmpty         ? ShrDbRollbackToSavepoint(*m_context)
                          : ShrDbReleaseSavepoint(*m_context)) {
        // If the transaction had work before this update, the update can no longer be undone alone, and a cancel comes
        // too late.
        const bool staysThere = m_context.isOwn() || !m_context->beganWithSavepoint;
        return staysThere || RFDataWork::settle(m_report.instance) ? std::nullopt : RFUpdateFailure(givenUp);
    }
    RFUpdateError error = RFUpdateError::of(*m_context);
    if (error.code != ShrDbOutcome::kUncertain || !m_context.isOwn()) {
        error.tellsEverything = error.code == ShrDbOutcome::kUncertain;
        return error;
    }
    const std::shared_ptr<ShrDbPieceOfWork> piece = m_context->leavePiece();
    // A window goes on meanwhile, so its save may wait for the server as long as somebody wants it.
    const RFSavesForWindow* const saves = m_report.instance.states.find<RFSavesForWindow>();
    const std::optional<bool> isDone = rfHasCommitted(m_attempt->work, m_target, [&] {
        constexpr std::chrono::seconds kLongest(10);
        const bool isWanted =
            saves && saves->isUnwanted ? !*saves->isUnwanted : std::chrono::steady_clock::now() - begin < kLongest;
        return isWanted && RFPatience::goesOn(counts().all());
    });
    if (isDone)
        piece->end = *isDone ? ShrDbPieceOfWork::End::committed : ShrDbPieceOfWork::End::takenBack;
    if (isDone == true)
        return std::nullopt;
    if (isDone == false)
        return RFUpdateError{
            .code = -1, .text = u"The connection to the database was lost.", .kind = ShrFailureKind::disconnected};
    error.tellsEverything = true;
    return error;
}

// Undoes a failed attempt in the rows and in the database, so that the next one starts from the same state.
std::optional<RFRefusedRow> RFUpdateDbi::takeBack(RFUpdateError& error) {
    RFPatience::requireReport();
    const bool isAboutRow = error.kind == ShrFailureKind::rule || error.kind == ShrFailureKind::duplicate ||
                            error.kind == ShrFailureKind::conflict;
    if (!isAboutRow)
        m_attempt->work.stored.doubt();
    m_attempt->undo();
    m_attempt.reset();
    RFSavesForWindow* const saves = m_report.instance.states.find<RFSavesForWindow>();
    if (saves && error.kind != ShrFailureKind::conflict) // which is no error of the database
        saves->statements = {};
    // A driver may run statements of its own that end the transaction, without reporting it. If no earlier work of a
    // host was lost, the failure counts as a lock: the update can be tried again.
    if (error.kind == ShrFailureKind::lost &&
        (m_context.isOwn() || (m_context->beganWithSavepoint && !m_context->hasLostWork))) {
        error.kind = ShrFailureKind::locked;
        error.text = u"The database broke the work off.";
    }
    std::optional<RFRefusedRow> refused = refusedRow(error);
    if (m_context.isOwn()) {
        // Otherwise the connection is broken, and a rollback would wait for a new login.
        if (error.code != ShrDbOutcome::kUncertain)
            ShrDbRollback(*m_context);
    } else if (ShrDbRollbackToSavepoint(*m_context)) {
        m_context->hasOldView =
            error.kind == ShrFailureKind::conflict && !m_context->beganWithSavepoint && rfKeepsOldView(*m_context);
    } else if (error.kind != ShrFailureKind::lost) {
        constexpr std::u16string_view kGone =
            u"\r\nThe whole transaction was taken back, with all that was done in it before.";
        error.text += kGone;
        if (refused)
            refused->reason += kGone;
        error.code = -1; // the host's work is lost, so the message is shown even if the user has cancelled
    }
    if (rfKeepsAllChanges(*m_context, m_report.table->updateTable)) {
        error.text += u"\r\nThe table knows no transactions: what was written before the error stays. Retrieve before "
                      u"you save again.";
        error.tellsEverything = true;
    }
    if (ShrDbWaiting::isGivenUp()) // also when the user cancelled during the rollback
        error.kind = ShrFailureKind::cancelled;
    return refused;
}

// Reads what the database has of rows in conflict, and of one that it does not let anybody delete, for the copies of
// the report that have sent them. The update is already rolled back.
std::vector<RFRefusedRow> RFUpdateDbi::noteConflicts(const RFUpdateError& error) {
    RFRowLedger& ledger = m_report.instance.columns->rows().ledger;
    ledger.isSaveRefused = true;
    const bool hasOthersRows = !ledger.accounts().empty();
    const bool isForSender = error.kind == ShrFailureKind::conflict || isRefusedDeletion(error);
    if (!isForSender || error.tellsEverything || !hasOthersRows || !begin())
        return {};
    std::vector<RFRefusedRow> conflicts;
    rfLearnWhatIsSaved(m_attempt->work, m_asksAll); // which is no conflict
    for (const RFUpdatedRow& row : rfNoteConflicts(m_attempt->work, error))
        conflicts.push_back({row.buffer.GetKind(), row.row().id});
    m_attempt->undo();
    m_attempt.reset();
    m_context.isOwn() ? ShrDbRollback(*m_context) : ShrDbRollbackToSavepoint(*m_context);
    return conflicts;
}

// What others have made of an item, as the table shows it: whoever reads that can choose between theirs and the one
// here.
static std::u16string changedItem(RFInstance& instance, int column, int row, const RFValue& found) {
    constexpr size_t kLongest = 60;
    const RFColumnDef& definition = instance.columns->columns[size_t(column)];
    const RFColumnGob* const object = definition.object;
    const std::u16string title = rfColumnTitle(instance, definition);
    if (!object || definition.isBlob() || definition.flags.has(RFColumnFlag::binaryHex) ||
        object->edit.has(RFEditOption::password))
        return title;
    RFShownText buffer;
    const std::u16string_view text = ShrTrim(rfShownValue(instance, *object, row, found.view(), buffer));
    const std::u16string_view line = text.substr(0, std::min(kLongest, text.find_first_of(u"\r\n")));
    return title + (text.empty()
                        ? std::u16string(u" (now empty)")
                        : u" (now \"" + std::u16string(line) + (line.size() < text.size() ? u"…" : u"") + u"\")");
}

// Whether others have deleted a row that came from another copy.
bool RFUpdateDbi::isGone(const RFRefusedRow& refused) const {
    const RFRowLedger& ledger = m_report.instance.columns->rows().ledger;
    const std::optional<RFRowOrigin>& origin = ledger.account(refused.id).origin;
    const RFRowLedger::Refusal* const refusal = origin ? ledger.refusal(origin->label) : nullptr;
    return refusal && !refusal->found.exists() && !origin->isNew;
}

// Names the columns that others have changed, for a row that came from another copy.
std::u16string RFUpdateDbi::contestedIn(const RFRefusedRow& refused) const {
    RFColumnTable& table = *m_report.instance.columns;
    const RFRowLedger& ledger = table.rows().ledger;
    const std::optional<RFRowOrigin>& origin = ledger.account(refused.id).origin;
    const RFRowLedger::Refusal* const refusal = origin ? ledger.refusal(origin->label) : nullptr;
    const RFDataBuffer& rows = table.buffer(refused.buffer);
    const int index = rows.FindRowById(refused.id);
    const auto isContested = [&](int column) { // also when that was told before, and nobody has set the item since
        return ledger.account(refused.id).contested.contains(column) ||
               !rfIsSameValue(rows.item(index, column, true), refusal->found.values[size_t(column)]);
    };
    const auto isOtherBlob = [&](int column) {
        const RFBlobCell* const cell =
            table.columns[size_t(column)].isBlob() ? rfBlobCell(rows.row(index).item(column)) : nullptr;
        const auto found = refusal->found.blobs.find(column);
        if (!cell || !cell->isChanged || found == refusal->found.blobs.end())
            return false;
        const std::string bytes = found->second.read().value_or("");
        return cell->expected.empty() ? cell->stored && cell->stored->read() != bytes
                                      : std::ranges::count(cell->expected, rfBlobDigest(bytes)) == 0;
    };
    if (index < 0 || !refusal)
        return refused.reason;
    const RFRow& row = rows.row(index);
    if (!refusal->found.exists())
        return row.isNew() ? refused.reason : u"Somebody else has deleted it, or changed its key.";
    std::u16string items, others; // others count where a row is found by all of its columns
    for (int column = 1; column < table.count(); column++) {
        const bool isChangedHere = row.hasOriginal(column);
        const bool isRefused = (isChangedHere && isContested(column)) || isOtherBlob(column);
        if (!isRefused && (isChangedHere || !table.columns[size_t(column)].object || !isContested(column)))
            continue;
        std::u16string& names = isRefused ? items : others;
        names += (names.empty() ? u"" : u", ") + changedItem(m_report.instance, column,
                                                             refused.buffer == RFBufferKind::primary ? index : -1,
                                                             refusal->found.values[size_t(column)]);
    }
    const std::u16string& named = items.empty() ? others : items;
    return named.empty() ? refused.reason : u"Somebody else has changed " + named + u" after it was read here.";
}

// The user is told of one refused row at a time. When that is corrected or given up, the next update tells of the next
// one.
void RFUpdateDbi::tellLeftOut() {
    m_attempt->saving.reset();
    m_pass.reset();
    if (RFSavesForWindow* const saves = m_report.instance.states.find<RFSavesForWindow>()) {
        for (const auto& [row, why] : m_leftOut)
            saves->refused.push_back(row);
        return;
    }
    auto [refused, error] = m_leftOut.front();
    refused.othersSaved = counts().all();
    refused.othersRefused = int(m_leftOut.size()) - 1;
    const auto ask = [&, &row = refused] {
        if (m_report.instance.extensions.ask.givesUpRow(m_report.instance, row))
            m_givenUp = row;
    };
    rfReportDbError(
        m_report, m_context.get(),
        {error.code, error.text, error.sql, error.buffer, error.row, false, RFMessage::none, ask, error.kind});
    noteLeftOut();
}

// Names the refused row for the user, such as "new.csv: line 3" or by what it shows. Empty when the row is gone.
static std::u16string shownRecord(RFInstance& instance, const RFRefusedRow& refused) {
    const RFDataBuffer& rows = instance.columns->buffer(refused.buffer);
    const int index = rows.FindRowById(refused.id);
    if (!rows.isRow(index))
        return {};
    const RFImportedRows& imported = instance.columns->rows().imported;
    if (const std::u16string place = rows.row(index).isNew() ? imported.placeOf(refused.id) : u""; !place.empty())
        return place;
    const std::u16string name = rfRecordName(instance, rows, index);
    const std::u16string own = !name.empty()                             ? u'"' + name + u'"'
                               : refused.buffer == RFBufferKind::primary ? u"Row " + ShrIntegerText(index + 1)
                                                                         : u"";
    // The same lamp may be in many lifts.
    const RFNestedInfo* const nested = instance.states.find<RFNestedInfo>();
    RFInstance* const parent = nested ? rfNestedParent(instance) : nullptr;
    const std::u16string outer = parent && parent->columns->primary.isRow(nested->parentRow)
                                     ? rfRecordName(*parent, parent->columns->primary, nested->parentRow)
                                     : u"";
    return own.empty() || outer.empty() ? own : own + u" of \"" + outer + u'"';
}

// A sentence without what the server has added about rows that the report may not show.
std::u16string RFUpdateDbi::withoutDetails(std::u16string_view reason) const {
    const std::u16string_view mark =
        m_context->connection ? m_context->connection->writer().dialect().detailsMark : std::u16string_view();
    const std::u16string sentence(ShrTrim(reason.substr(0, mark.empty() ? mark.npos : reason.find(mark))));
    return sentence + (sentence.ends_with(u'.') ? u"" : u"."); // databases write no full stops
}

void RFUpdateDbi::tell(const RFUpdateError& error, const std::optional<RFRefusedRow>& refused) {
    m_pass.reset(); // the host may want to retrieve now
    RFInstance& instance = m_report.instance;
    instance.states.of<RFLastRefusal>().row = refused;
    if (RFSavesForWindow* const saves = instance.states.find<RFSavesForWindow>()) {
        if (refused)
            saves->refused.push_back(*refused);
        return ShrNoteReason(error.kind == ShrFailureKind::disconnected ? rfPlainReason(instance, error) : error.text,
                             error.kind);
    }
    const std::u16string message =
        error.tellsEverything ? error.text : rfLoadMessage(RFMessage::updateFailed, error.text, error.sql);
    RFDbError told = {error.code, message, error.sql, error.buffer, error.row};
    told.kind = error.kind;
    told.quotesServer = error.quotesServer;
    const bool isInWords = error.tellsEverything || error.code == ShrDbOutcome::kGivenUp;
    if (refused && !isInWords && !instance.isNestedChild) // whose rows nobody can choose in the window
        told.askUser = [&] {
            if (instance.extensions.ask.givesUpRow(instance, *refused))
                m_givenUp = refused;
        };
    else if (!isInWords) // users do not see the SQL statement
        told.askUser = [&] { rfShowMessage(instance, error.text + u"\n\nNothing was saved."); };
    rfReportDbError(m_report, m_context.get(), told);
    if (error.tellsEverything)
        return;
    // The reason that a host can ask for afterwards has the same words as the message box.
    std::u16string row = refused ? shownRecord(instance, *refused) : u"";
    if (!row.empty())
        row += u": ";
    ShrNoteReason(row + withoutDetails(refused ? refused->reason : error.text) + u" Nothing was saved.", error.kind);
    if (error.quotesServer)
        ShrNoteServersWords();
}

std::optional<RFRefusedRow> RFUpdateDbi::refusedRow(const RFUpdateError& error) const {
    const RFDataBuffer* const rows = m_report.instance.columns->buffer(error.buffer);
    if (!rows || !rows->isRowNumber(error.row) || !m_context->connection || error.code == ShrDbOutcome::kGivenUp ||
        error.kind == ShrFailureKind::disconnected)
        return std::nullopt;
    const RFRow& row = rows->row(error.row - 1);
    const std::u16string reason = rfPlainReason(m_report.instance, error, m_context.get());
    const bool quotesServer = error.quotesServer && (reason == error.text || error.rule == ShrDbRule::check);
    return RFRefusedRow{.buffer = rows->GetKind(),
                        .id = row.id,
                        .reason = reason,
                        .column = rfColumnToMend(*m_report.instance.columns, row, error.text),
                        .kind = error.kind,
                        .quotesServer = quotesServer,
                        .forStrangers = quotesServer ? rfReasonForStrangers(m_report.instance, error) : u""};
}

// Rows that are refused for the same reason stand together, behind the first one.
void RFUpdateDbi::tellAll() {
    m_report.instance.columns->rows().ledger.isSaveRefused = true;
    const auto all = std::exchange(m_leftOut, {});
    auto [refused, error] = all.front();
    const std::u16string first = shownRecord(m_report.instance, refused),
                         reasonOfFirst = withoutDetails(refused.reason);
    const size_t sign = first.starts_with(u'"') ? first.npos : first.rfind(u": ");
    const std::u16string file = sign == first.npos ? u"" : first.substr(0, sign + 2); // "new.csv: "
    std::vector<std::pair<std::u16string, std::u16string>> others; // reasons, and the names of their rows
    for (const auto& [row, why] : all | std::views::drop(1)) {
        const std::u16string reason = withoutDetails(row.reason);
        auto known = std::ranges::find(others, reason, &decltype(others)::value_type::first);
        if (known == others.end())
            known = others.insert(known, {reason, u""});
        const std::u16string name = shownRecord(m_report.instance, row);
        known->second += (known->second.empty() ? u"" : u", ") + name.substr(name.starts_with(file) ? file.size() : 0);
    }
    if (const auto same = std::ranges::find(others, reasonOfFirst, &decltype(others)::value_type::first);
        same != others.end())
        std::rotate(others.begin(), same, same + 1);
    if (!others.empty())
        refused.reason = reasonOfFirst;
    for (const auto& [reason, names] : others)
        refused.reason +=
            reason == reasonOfFirst ? u" The same holds for " + names + u'.' : u' ' + names + u": " + reason;
    tell(error, refused);
}

// For whoever asks afterwards, and has all rows before them.
void RFUpdateDbi::noteLeftOut() const {
    std::u16string reasons;
    for (const auto& [refused, error] : m_leftOut)
        reasons += (reasons.empty() ? u"" : u" ") + shownRecord(m_report.instance, refused) + u": " +
                   contestedIn(refused) + (refused.reason.ends_with(u'.') ? u"" : u".");
    ShrNoteReason(reasons, m_leftOut.front().second.kind);
    if (std::ranges::any_of(m_leftOut, [](const auto& each) { return each.second.quotesServer; }))
        ShrNoteServersWords();
}
