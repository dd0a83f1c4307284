/*
 * Saves a window's changes on another thread while people go on typing. rfSaveBehind packs the
 * changed rows into bytes and hands them to a SavingCopy, a second instance compiled from the
 * report's own text, which updates the database with its own login. The bytes that come back are
 * merged by takeAnswer on the window's thread, either from a posted hearLater or from
 * rfFinishSaving, whichever is first. WindowSaves holds the copy, the futures and the callbacks,
 * and a valid `running` means that an answer has not been taken yet. A request that arrives
 * meanwhile waits in `next` and starts once the answer is in.
 */
#include "rf/data/window_saves.h"

#include "include/rowframe.h"
#include "platform/desktop/timer.h"
#include "platform/process/library_call.h"
#include "rf/data/database/connection.h"
#include "rf/data/database/update/plain_reason.h"
#include "rf/data/database/update/statement_runner.h"
#include "rf/data/database/update/stored_columns.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/attributes/contexts.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/changes/received_rows.h"
#include "rf/engine/rows/current/user_changes.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <mutex>
#include <ranges>
#include <unordered_set>
#include <utility>

namespace {

using Bytes = std::vector<std::byte>;

// The callback sees only the base part; the bytes and the counts are for takeAnswer and the host's
// events.
struct Answer : RFWindowSaved {
    Bytes changes; // for the window to take
    RFUpdateCounts counts;
};

// The written definition serves as a key: copyFor compares it to find out whether a copy still
// fits.
std::u16string tableOf(const RFRowframe& report) {
    RFSyntaxWriter writer(report.instance);
    report.table->WriteSyntax(writer);
    return std::move(writer.result);
}

// The copy that saves. Its threads take turns.
class SavingCopy {
public:
    // Everything that is read from the report is read here, on the caller's thread, so that
    // prepare and save need not touch it. The extensions are kept by reference and must outlive
    // the copy.
    explicit SavingCopy(const RFRowframe& report)
        : table(tableOf(report)), login(report.table->connection.login), m_extensions(report.instance.extensions),
          m_syntax(rfSyntaxOf(report)) {}

    const std::u16string table;
    const ShrDbLogin login;

    // Does the slow work ahead of the first save. An error is dropped here, because open leaves
    // m_copy empty when it fails and save will try again and report it.
    void prepare() {
        const std::lock_guard lock(m_mutex);
        const CVLibraryCall call;
        const ShrReasonScope reasons;
        std::u16string error;
        RFInstance* const copy = open(error);
        if (!copy)
            return;
        const RFDataWork work(*copy, RFDataWork::Kind::leavesSource); // the window ends it when it closes
        if (const RFDbContext context = m_isUnwanted ? RFDbContext() : RFDbContext::open(*copy->report)) {
            RFStoredColumns stored(*copy->report, *context);
            // The answers are not used; what counts is that the questions are asked before a save
            // has to wait for them.
            stored.hasTriggers(), stored[1];
        }
        closeFile();
    }

    // Applies the bytes to the copy, updates, and returns the copy's own change bytes, whether or
    // not the update succeeded. The lock is held throughout, so a save waits for prepare to end.
    Answer save(const Bytes& changes) {
        const std::lock_guard lock(m_mutex);
        const CVLibraryCall call;
        const ShrReasonScope reasons;
        Answer answer;
        RFInstance* const copy = open(answer.failure);
        if (!copy)
            return answer;
        RFSavesForWindow& told = copy->states.of<RFSavesForWindow>();
        // An earlier request to stop must not end this save, and the refused rows and counts of
        // the last one must not be told twice, since the copy lives on between saves. A request
        // that comes just before this line is lost, so those who wait repeat giveUp.
        m_isUnwanted = false;
        told.refused.clear();
        told.counts = {};
        copy->report->SetChangeBlob(changes);
        const bool isDone = copy->report->Update(false, false) >= 0;
        answer.counts = told.counts;
        answer.saved = told.counts.all();
        // Rows have other ids in the copy. The ledger knows the number a row had in the window,
        // and a row without such an origin is left out, as the window could not find it.
        for (RFRefusedRow& row : told.refused)
            if (const auto& origin = copy->columns->rows().ledger.account(row.id).origin) {
                row.id = origin->label.number;
                answer.refused.push_back(std::move(row));
            }
        // A general failure is told only when no row can be named. A lost connection gets a text
        // of its own, as the changes themselves are not at fault.
        if (!isDone && answer.refused.empty())
            answer.failure = ShrKindOfServersWords() == ShrFailureKind::disconnected
                                 ? u"The database cannot be reached. Save again later."
                                 : reasons.reason(u"The changes could not be saved.");
        int rows = 0;
        answer.changes = copy->report->GetChangeBlob(rows);
        closeFile();
        return answer;
    }

    // From any thread.
    void giveUp() {
        m_isUnwanted = true;
        if (const RFInstance* const copy = m_working)
            RFDataWork::endElsewhere(copy);
    }

private:
    // Compiles the copy on first use and returns the same one afterwards. After a failure m_copy
    // stays null, `error` tells why, and the next call compiles again.
    RFInstance* open(std::u16string& error) {
        if (m_copy)
            return m_reference.get();
        m_copy = rfCompileOwn(m_extensions, m_syntax, error);
        if (!m_copy)
            return nullptr;
        m_copy->isDataStore = m_copy->isQuiet = true;
        m_copy->states.of<RFFormHabits>().turnOn(true);
        // The update in the copy looks at the flag through this pointer, so the flag has to live
        // as long as the copy does.
        m_copy->states.of<RFSavesForWindow>().isUnwanted = &m_isUnwanted;
        m_copy->report->table->connection.login = login;
        m_copy->report->InitRuntime();
        m_reference = RFInstanceRef(*m_copy);
        // Set last: from here on giveUp may reach the instance from another thread, and it should
        // find it complete.
        m_working = m_copy.get();
        return m_copy.get();
    }
    // Somebody may put another one in its place.
    void closeFile() {
        // Only an SQLite connection is closed after each piece of work; for other databases the
        // next save can go on with the one that is open.
        if (m_copy && ShrEqualsIgnoringCase(login.dbms.value_or(u""), u"SQLite"))
            m_copy->states.of<RFSavesForWindow>().close();
    }

    const RFExtensions& m_extensions;
    const std::u16string m_syntax;
    std::mutex m_mutex;
    std::unique_ptr<RFInstance> m_copy;
    RFInstanceRef m_reference;
    std::atomic<const RFInstance*> m_working = nullptr;
    std::atomic<bool> m_isUnwanted = false;
};

struct WindowSaves { // among the states of the window's report
    // Each thread has its own share, so a copy that is replaced here lives until its thread is
    // done.
    std::shared_ptr<SavingCopy> copy;
    std::future<void> preparing;
    std::future<Answer> running;
    RFHearSaved hear;
    RFHearSaved next; // who wants to save again once the answer is there
    std::optional<CVTimer> later;

    // Gives a running save up to ten seconds to finish, then asks it to stop again and again,
    // because a single request can be lost when save clears the flag. The futures come from
    // std::async, so without this their destructors would wait with no limit.
    ~WindowSaves() {
        constexpr std::chrono::seconds kLongest(10);
        if (running.valid())
            running.wait_for(kLongest);
        while (isAtWork(preparing) || isAtWork(running)) // one may wait for the other
            copy->giveUp();
    }
    // The short wait is also the pause between two requests to stop. A future that was never set,
    // or has been taken, counts as not at work.
    static bool isAtWork(const auto& work) {
        constexpr std::chrono::milliseconds kPause(20);
        return work.valid() && work.wait_for(kPause) != std::future_status::ready;
    }
};

// Made anew when the definition says something else of the table, or the host has another login.
SavingCopy& copyFor(RFRowframe& report, WindowSaves& saves) {
    if (saves.copy && saves.copy->login == report.table->connection.login && saves.copy->table == tableOf(report))
        return *saves.copy;
    // rfSaveBehind gets here only when no answer is outstanding, so this can cut short a
    // preparation but not a save.
    if (saves.copy)
        saves.copy->giveUp();
    saves.copy = std::make_shared<SavingCopy>(report);
    return *saves.copy;
}

// A refused row goes before the general failure, and only the first is reported. updateEnd is
// fired in both cases, with the counts of what was written.
void tellHost(RFRowframe& report, const Answer& answer) {
    RFTableConnection& connection = report.table->connection;
    const std::u16string reason = answer.refused.empty() ? answer.failure : answer.refused.front().reason;
    connection.errorCode = reason.empty() ? 0 : RF_FAILED;
    connection.errorText = reason;
    if (!reason.empty()) {
        ShrNoteFailure(reason);
        const RFRefusedRow* const row = answer.refused.empty() ? nullptr : &answer.refused.front();
        // Hosts count rows from 1: a row found at index 2 gives 3, and one that has left the
        // buffer gives -1 + 1 = 0.
        const int place = row ? report.instance.columns->buffer(row->buffer).FindRowById(row->id) + 1 : 0;
        report.FireEvent(RFEventCode::databaseError, {RF_FAILED, std::u16string_view(reason), std::u16string_view(),
                                                      row ? int(row->buffer) : 0, place});
    }
    report.FireEvent(RFEventCode::updateEnd, {answer.counts.inserted, answer.counts.updated, answer.counts.deleted});
}

// A new row that was left again before anybody filled it was sent as well, but no database has it.
void forgetEmptyRows(RFRowframe& report) {
    const RFDataBuffer& deleted = report.instance.columns->deleted;
    // Counts down, since discarding row 2 of 3 moves row 3 into its place. DiscardRows counts from
    // 1, the buffer from 0.
    for (int row = deleted.rowCount(); row > 0; --row)
        if (deleted.row(row - 1).isNew() && !deleted.row(row - 1).isModified())
            report.DiscardRows(row, row, int(RFBufferKind::deleted));
}

// Where somebody else was faster, a row is not even tried again until its user has corrected it.
void addConflicts(RFRowframe& report, std::vector<RFRefusedRow>& refused) {
    RFColumnTable& table = *report.instance.columns;
    for (const RFDataBuffer* rows : table.buffers())
        for (int index = 0; index < rows->rowCount(); ++index) {
            const RFRow& row = rows->row(index);
            if (row.isUnsaved() && table.rows().ledger.isRefused(row) &&
                std::ranges::find(refused, row.id, &RFRefusedRow::id) == refused.end())
                refused.push_back({.buffer = rows->GetKind(),
                                   .id = row.id,
                                   .reason = rfPlainReason(report.instance,
                                                           RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate)),
                                   .kind = ShrFailureKind::conflict,
                                   .wasTold = true});
        }
}

// What the database has refused can be taken back. When nothing could be saved, that is all that waits.
void bringChangesBack(RFRowframe& report, const Answer& answer) {
    std::unordered_set<int32_t> unsaved;
    for (const RFRefusedRow& row : answer.refused)
        unsaved.insert(row.id);
    if (!answer.failure.empty())
        for (const RFDataBuffer* rows : report.instance.columns->buffers())
            for (int index = 0; index < rows->rowCount(); ++index)
                if (rows->row(index).isUnsaved())
                    unsaved.insert(rows->row(index).id);
    for (const RFColumnTable* shown : report.instance.columns->rows().reports())
        shown->instance.states.of<RFUserChanges>().bringBack(unsaved);
}

void takeAnswer(RFRowframe& report) {
    WindowSaves& saves = report.instance.states.of<WindowSaves>();
    // get() empties the future, so from here on the save counts as over, and callbacks and events
    // may start another one.
    Answer answer = saves.running.get();
    // Taken out before anything is called, so that a new save started from an event can store its
    // own callback without this one being lost or called twice.
    const RFHearSaved hear = std::exchange(saves.hear, nullptr);
    if (!answer.changes.empty())
        rfTakeAnswer(report, answer.changes);
    addConflicts(report, answer.refused);
    forgetEmptyRows(report);
    bringChangesBack(report, answer);
    tellHost(report, answer);
    if (hear)
        hear(answer);
    // `saves` belongs to the states of the report, which the host may have ended in an event or
    // the callback, so this is checked before it is used again.
    report.instance.stopIfEnded();
    if (const RFHearSaved next = std::exchange(saves.next, nullptr))
        rfSaveBehind(report, next);
}

// Runs on the window's thread after the post. The window may be gone by now, or rfFinishSaving may
// have taken the answer already; then there is nothing to do.
void hearLater(const RFInstanceRef& window) {
    RFInstance* const instance = window.get();
    WindowSaves* const saves = instance ? instance->states.find<WindowSaves>() : nullptr;
    if (!saves || !saves->running.valid()) // somebody has waited for it
        return;
    constexpr std::chrono::milliseconds kPause(50);
    // The merge changes rows, so it must not come in the middle of a retrieve or a pass over them.
    // It tries again every 50 ms until they are free.
    if (instance->isRetrieving || instance->columns->rows().isInPass())
        return saves->later.emplace([window] { hearLater(window); }).startOnce(kPause);
    try {
        takeAnswer(*instance->report);
    } catch (const RFInvalidObjectException&) {
    }
}

} // namespace

bool rfMaySaveBehind(RFRowframe& report) {
    RFInstance& instance = report.rowOwner().instance;
    const RFTable& table = *instance.report->table;
    const RFTableConnection& connection = table.connection;
    // Column 0 is the header and is skipped. With column 2 of 3 deleted, the copy would know
    // column 3 as 2, and changes would land in the wrong column.
    const bool lacksColumns = std::ranges::any_of(instance.columns->columns | std::views::drop(1),
                                                  &RFColumnDef::isDeleted); // the copy would number them anew
    const bool hasMethod = table.insertMethod.isDefined || table.deleteMethod.isDefined || table.updateMethod.isDefined;
    return rfFormHabits(report.instance).savesBehind() && !connection.transaction && connection.login.isComplete() &&
           !hasMethod && !lacksColumns && !table.updateTable.empty() && !instance.isNestedChild && !instance.host &&
           !rfHostHearsStatements(instance) && !rfHostHearsStatements(report.instance);
}

// Works once for each report: as soon as there is a copy, later calls return at once.
void rfPrepareToSave(RFRowframe& report) {
    RFRowframe& owner = report.rowOwner();
    const WindowSaves* const known = owner.instance.states.find<WindowSaves>();
    if ((known && known->copy) || owner.instance.isQueryMode || !rfMaySaveBehind(report))
        return;
    WindowSaves& saves = owner.instance.states.of<WindowSaves>();
    copyFor(owner, saves);
    saves.preparing = std::async(std::launch::async, [copy = saves.copy] { copy->prepare(); });
}

void rfSaveBehind(RFRowframe& report, RFHearSaved hear) {
    RFRowframe& owner = report.rowOwner();
    WindowSaves& saves = owner.instance.states.of<WindowSaves>();
    const auto setChangesAside = [&] {
        for (const RFColumnTable* shown : owner.instance.columns->rows().reports())
            shown->instance.states.of<RFUserChanges>().setAside();
    };
    // No second thread is started. The changes up to now are set aside, and takeAnswer starts the
    // next save, which sends whatever is unsaved by then.
    if (saves.running.valid()) {
        setChangesAside();
        saves.next = std::move(hear);
        return;
    }
    if (owner.FireEvent(RFEventCode::updateStart) != 0)
        return;
    if (const auto& pending = owner.table->connection.retrieve; pending && pending->blocksUpdates())
        owner.instance.extensions.data.retrieveMore(owner, true);
    // Chosen after the event and the retrieve, so that a login or table changed by the host there
    // is already respected.
    copyFor(owner, saves);
    int rows = 0;
    // The bytes are a snapshot: what is typed from here on belongs to the next save. Without
    // changed rows the caller hears an empty answer at once, and no thread starts.
    Bytes changes = owner.GetChangeBlob(rows);
    if (rows == 0)
        return hear({});
    setChangesAside();
    saves.hear = std::move(hear);
    saves.running = std::async(
        std::launch::async, [copy = saves.copy, changes = std::move(changes), window = RFInstanceRef(owner.instance)] {
            Answer answer = copy->save(changes);
            // Posted before the answer is returned, so get() in takeAnswer may still wait for a
            // moment until the future is ready.
            cvPost([window] { hearLater(window); });
            return answer;
        });
}

bool rfIsSavingBehind(const RFRowframe& report) {
    const WindowSaves* const saves = report.rowOwner().instance.states.find<WindowSaves>();
    return saves && saves->running.valid();
}

// Returns without waiting while a pass over the rows is under way, as the answer could not be
// merged then.
void rfFinishSaving(RFRowframe& report) {
    constexpr std::chrono::milliseconds kPause(20);
    RFRowframe& owner = report.rowOwner();
    WindowSaves* const saves = owner.instance.states.find<WindowSaves>();
    if (!saves || !saves->running.valid() || owner.instance.columns->rows().isInPass())
        return;
    const RFPatience patience(report.instance, u"Saving changes");
    const RFDataWork work(owner.instance, RFDataWork::Kind::leavesSource); // another thread may end it
    // Goes round again because takeAnswer may start the save that was waiting in `next`.
    while (saves->running.valid()) {
        // goesOn may let the answer be taken elsewhere, so valid() is asked before every wait; an
        // empty future must not be waited for. After giveUp the loop still waits, for even a
        // stopped save has an answer.
        while (saves->running.valid() && saves->running.wait_for(kPause) != std::future_status::ready)
            if (!RFPatience::goesOn(0))
                saves->copy->giveUp();
        if (saves->running.valid())
            takeAnswer(owner);
    }
}
