#include "rf/data/retrieving.h"

#include "include/rowframe.h"
#include "rf/data/database/connection.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/data/database/retrieve/open_columns.h"
#include "rf/data/nested_retrieve.h"
#include "rf/data/patience.h"
#include "rf/data/window_saves.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/columns/unfound_codes.h"
#include "rf/engine/objects/nested/kept_connection.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/report/above/row_digest.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/raised_flag.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/changes/receipts.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/totals/missing_totals.h"
#include "rf/engine/rows/totals/scattered_groups.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/reason.h"

namespace {

// Result codes of retrieves, besides the general ones.
constexpr int kBusy = -2;
constexpr int kNoStatement = -3;
constexpr int kCancelFailed = -7;

// What the host may answer when a retrieve starts.
enum StartAnswer { kReplaceRows = 0, kDoNotRetrieve = 1 };

void tellEnd(RFRowframe& report) {
    const RFColumnTable& columns = *report.instance.columns;
    report.FireEvent(RFEventCode::retrieveEnd, {columns.primary.rowCount() + columns.filtered.rowCount()});
}

// A composite report has one row without values, which its nested reports hang from.
int retrieveUnbound(RFRowframe& report) {
    if (report.instance.presentation != RFPresentation::composite)
        return 0;
    RFDataBuffer& rows = report.instance.columns->primary;
    if (rows.rowCount() == 0)
        rows.NewRow();
    return 1;
}

std::shared_ptr<RFRetrieveBase> makeRetrieve(RFRowframe& report, bool tellsEveryRow) {
    for (const RFDataSource& source : report.instance.extensions.dataSources)
        if (auto retrieve = source.makeRetrieve(report, tellsEveryRow))
            return retrieve;
    return nullptr;
}

// Keeps the retrieve in the table's connection while it runs, and afterwards if it can fetch more rows on demand.
// Otherwise it is destroyed, so that it holds no locks.
class Running {
public:
    Running(RFRowframe& report, std::shared_ptr<RFRetrieveBase> retrieve)
        : m_report(report), m_retrieve(std::move(retrieve)) {
        m_report.table->connection.retrieve = m_retrieve;
    }
    ~Running() {
        std::shared_ptr<RFRetrieveBase>& shown = m_report.table->connection.retrieve;
        if (!m_leavesRows && shown == m_retrieve)
            shown = nullptr;
    }
    Running(const Running&) = delete;
    void leaveRows() { m_leavesRows = m_retrieve->hasMoreRows(); }

private:
    RFRowframe& m_report;
    const std::shared_ptr<RFRetrieveBase> m_retrieve;
    bool m_leavesRows = false;
};

// How many rows fill the view. All rows if their order, totals or the like depend on them.
int rowsToFillView(const RFInstance& instance) {
    const RFRowframe& report = *instance.report;
    const RFTable& table = *report.table;
    const RFAggregateLists& totals = instance.columns->aggregates;
    RFRowDigests* digests = instance.states.find<RFRowDigests>();
    const bool needsAllRows = (digests && !digests->isEmpty()) || !table.retrievesAsNeeded || !totals.report.empty() ||
                              !totals.page.empty() || !totals.groups.empty() || !rfRowsStayAsTheyCome(instance);
    const int viewHeight = instance.pages.pageHeight > 0 ? instance.pages.pageHeight
                                                         : instance.units.toPixelsY(report.settings.viewHeight);
    const bool isLetter = instance.presentation == RFPresentation::richText; // each fills a view
    const int rowHeight = isLetter ? viewHeight : instance.units.toPixelsY(report.detail->height);
    if (needsAllRows || rowHeight <= 0 || viewHeight <= 0)
        return RFRetrieveBase::kAllRows;
    return viewHeight / rowHeight * std::max(instance.rowsPerDetail, 1) + 1;
}

// Who is to blame when rows are missing.
enum class Missing { nothing, byHost, byOthers };

Missing missingAfter(const RFRetrieveBase& retrieve, bool isSound) {
    if (RFPatience::isEndedByUser())
        return Missing::byOthers;
    return retrieve.isCancelled() ? Missing::byHost : isSound ? Missing::nothing : Missing::byOthers;
}

// The host that has ended the retrieve knows it, and wants what came.
void noteMissing(RFInstance& instance, Missing missing) {
    const bool areElsewhere = instance.states.find<RFOpenColumns>() != nullptr;
    if (missing != Missing::nothing && (areElsewhere || !instance.columns->rows().isEmpty()))
        rfFlawsOfRows(instance) = {.isPart = true, .areWanted = missing == Missing::byHost};
}

struct Fetched {
    int result = 0;
    bool hasOldRows = false; // the old rows are still there, because no new ones came
    Missing missing = Missing::nothing;
};

Fetched fetchFirstRows(RFRowframe& report, bool tellsEveryRow, bool replacesRows) {
    const auto retrieve = makeRetrieve(report, tellsEveryRow);
    if (!retrieve)
        return {0, replacesRows};
    if (replacesRows)
        retrieve->discardOldRows = [&report] { report.resetRows(true); };
    const RFPatience patience(report.instance, u"Retrieving");
    Running running(report, retrieve);
    const int result = retrieve->Run(rowsToFillView(report.instance));
    if (result <= 0 && retrieve->isCancelled())
        ShrNoteReason(ShrDbOutcome::kGivenUpText, ShrFailureKind::cancelled);
    if (result > 0)
        running.leaveRows();
    return {result, retrieve->discardOldRows != nullptr, missingAfter(*retrieve, result > 0)};
}

// False when the user cancels or gives arguments that do not fit.
bool askForArguments(RFRowframe& report) {
    RFInstance& instance = report.instance;
    if (const std::optional<RFRetrieveArgList> asked = instance.extensions.ask.arguments(instance))
        return rfInstanceSetArguments(instance, *asked);
    tellEnd(report);
    ShrNoteReason(u"The select needs arguments.");
    return false;
}

// The report has its new rows: they are put in order and shown. False when those of a nested report are missing.
bool showNewRows(RFRowframe& report, const RFDataWork& work, int result) {
    RFInstance& instance = report.instance;
    rfArrangeNewRows(report, work);
    rfInstanceRowsChanged(instance, {RFRowsChange::replaced});
    if (result <= 0)
        return false;
    rfScatteredGroupsMayCome(instance);
    rfTellUnfoundCodes(instance);
    rfTellMissingTotals(instance);
    // The owner's retrieve goes down through all levels by itself.
    const auto* nested = instance.states.find<RFNestedInfo>();
    if (nested && nested->entry)
        nested->entry->failure.clear();
    return (nested && nested->uses > 0) || rfRetrieveNestedReports(instance);
}

// One retrieve, from its arguments to the rows that are shown. The host may do anything in its events.
class Retrieve {
public:
    Retrieve(RFRowframe& report, const RFDataWork& work, bool tellsEveryRow)
        : m_report(report), m_work(work), m_instance(report.instance), m_kind(report.table->kind),
          m_tellsEveryRow(tellsEveryRow), m_columns(m_instance.columns.get()), m_oldArguments(m_columns->arguments) {}

    int run(const RFRetrieveArgList* arguments) {
        if (m_kind == RFTableKind::none)
            return ShrNoteReason(u"The table has neither a select nor unbound=\"yes\"."), RF_FAILED;
        if (arguments && !rfInstanceSetArguments(m_instance, *arguments))
            return RF_FAILED;
        const int32_t start = m_instance.isNestedChild ? kReplaceRows : m_report.FireEvent(RFEventCode::retrieveStart);
        if (start == kDoNotRetrieve)
            return keepOldArguments(), ShrNoteReason(u"The host refused the retrieve.", ShrFailureKind::cancelled),
                   RF_REFUSED;
        if (!arguments && !m_instance.columns->arguments.empty() && !askForArguments(m_report))
            return RF_FAILED;

        const bool endsAnother = std::exchange(m_report.table->connection.retrieve, nullptr) != nullptr;
        const RFKeptConnection kept(m_instance);
        if (!prepareLists())
            return keepOldArguments(), RF_FAILED;
        // The old rows of a child belong to another row of its parent. Others stay until new ones come.
        const bool replacesLate = start == kReplaceRows && m_kind != RFTableKind::unbound && !m_instance.isNestedChild;
        const auto* const nested = m_instance.states.find<RFNestedInfo>();
        if (start == kReplaceRows && !replacesLate && !(nested && nested->keepsNewRows))
            m_report.resetRows(true);
        if (endsAnother)
            tellEndOfOther(replacesLate);
        const Fetched fetched = m_kind == RFTableKind::unbound
                                    ? Fetched{retrieveUnbound(m_report)}
                                    : fetchFirstRows(m_report, m_tellsEveryRow, replacesLate);
        return tellFailure(fetched) ? RF_FAILED : finish(fetched);
    }

private:
    // When the old rows stay, their arguments must stay, too: headers may show them, and new rows take them as initial
    // values.
    void keepOldArguments() {
        if (m_instance.columns.get() == m_columns)
            m_columns->arguments = m_oldArguments;
    }

    // False when a list cannot be read. Selects and procedures get theirs once their statement is about to run.
    bool prepareLists() {
        rfForgetNestedFailures(m_instance);
        if (!m_instance.isNestedChild)
            rfDropDownsGetOld(m_instance);
        return m_kind == RFTableKind::select || m_kind == RFTableKind::procedure || rfDropDownAutoRetrieve(m_instance);
    }

    void tellEndOfOther(bool isReplaced) {
        if (isReplaced)
            m_report.FireEvent(RFEventCode::retrieveEnd, {0}); // its rows do not count any more
        else
            tellEnd(m_report);
    }

    // Handles a failure. False when the retrieve has not failed.
    bool tellFailure(const Fetched& fetched) {
        const bool keepsOldRows = fetched.hasOldRows && fetched.result <= 0;
        if (keepsOldRows)
            keepOldArguments();
        if (fetched.result == RFRetrieveBase::kServiceFailed) {
            rfInstanceRowsChanged(m_instance, {RFRowsChange::replaced}); // there may be no new rows
            return true;
        }
        if (keepsOldRows)
            tellEnd(m_report);
        return keepsOldRows;
    }

    int finish(const Fetched& fetched) {
        // The host has replaced the result of the database, so that the old rows must be removed.
        if (fetched.hasOldRows)
            m_report.resetRows(true);
        m_instance.states.of<RFKnownRows>().beginAnew(m_kind == RFTableKind::select || m_kind == RFTableKind::procedure,
                                                      m_lastReceipt);
        noteMissing(m_instance, fetched.missing);
        const bool hasAllRows = showNewRows(m_report, m_work, fetched.result);
        if (!m_report.table->connection.retrieve)
            tellEnd(m_report);
        return hasAllRows ? m_instance.columns->primary.rowCount() : RF_FAILED;
    }

    RFRowframe& m_report;
    const RFDataWork& m_work;
    RFInstance& m_instance;
    const RFTableKind m_kind;
    const bool m_tellsEveryRow;
    RFColumnTable* const m_columns;
    const std::vector<RFRetrievalArgument> m_oldArguments;
    const uint64_t m_lastReceipt = RFReceipts::ofProcess().lastNumber();
};

} // namespace

void rfArrangeNewRows(RFRowframe& report, const RFDataWork& work) {
    RFInstance& instance = report.instance;
    const bool onlyFilters = instance.columns->sortKeys.empty();
    const RFPatience patience(instance, onlyFilters ? u"Filtering" : u"Sorting", instance.columns->primary.rowCount());
    try {
        // The rows that had come before the retrieve was ended are put in order all the same.
        rfArrangeRows(report, RFDataWork::isGivenUp() ? nullptr : &work);
    } catch (const RFGivenUp&) {
        instance.stopIfEnded();
        RFRowStore::Flaws& flaws = rfFlawsOfRows(instance);
        flaws.isUnarranged = true;
        flaws.areWanted = false;
    }
}

int rfRetrieveRows(RFRowframe& report, bool tellsEveryRow, const RFRetrieveArgList* arguments) {
    RFRowframe& owner = report.rowOwner();
    // During an update or another pass over the rows, these must not be replaced.
    if (owner.instance.isRetrieving || owner.instance.columns->rows().isInPass())
        return ShrNoteReason(u"The rows are being retrieved or saved just now."), kBusy;
    rfFinishSaving(owner);
    const RFRaisedFlag retrieving(owner.instance.isRetrieving);
    const RFArgumentPrompts prompts;
    RFDataWork work(owner.instance);
    try {
        const int result = Retrieve(owner, work, tellsEveryRow).run(arguments);
        if (owner.table->connection.retrieve)
            work.leaveRows(owner.table->connection.retrieve);
        if (result == 0) // 0 also means that no rows were found
            work.finish();
        const RFOpenColumns* const open = owner.instance.states.find<RFOpenColumns>();
        return open && result == 0 ? open->rowCount() : result;
    } catch (const RFGivenUp&) {
        owner.table->connection.retrieve = nullptr;
        return RF_FAILED;
    } catch (const RFInvalidObjectException&) {
        return RF_FAILED;
    }
}

int rfRetrieveMoreRows(RFRowframe& report, bool all) {
    RFRowframe& owner = report.rowOwner();
    const std::shared_ptr<RFRetrieveBase> retrieve = owner.table->connection.retrieve;
    if (!retrieve || owner.instance.isRetrieving || owner.instance.columns->rows().isInPass())
        return 0;
    const RFRaisedFlag retrieving(owner.instance.isRetrieving);
    try {
        RFDataWork work(owner.instance, RFDataWork::Kind::fetchesMore);
        const RFPatience patience(owner.instance, u"Retrieving");
        const bool isDone = retrieve->FetchRows(all ? RFRetrieveBase::kAllRows : rowsToFillView(owner.instance));
        owner.instance.totals->rowsChanged({RFRowsChange::inserted}); // the filter may use totals
        owner.filterRows();
        rfInstanceRowsChanged(owner.instance, {RFRowsChange::replaced});
        noteMissing(owner.instance, missingAfter(*retrieve, isDone));
        if (!retrieve->hasMoreRows()) {
            owner.table->connection.retrieve = nullptr;
            tellEnd(owner);
        } else {
            work.leaveRows(retrieve);
        }
        return isDone ? 1 : 0;
    } catch (const RFInvalidObjectException&) {
        return 0;
    }
}

int rfCancelRetrieve(RFRowframe& report) {
    RFRowframe& owner = report.rowOwner();
    const std::shared_ptr<RFRetrieveBase> retrieve = owner.table->connection.retrieve;
    if (!retrieve)
        return kNoStatement;
    // A retrieve that is fetching checks this before its next row and then ends normally.
    retrieve->cancel();
    if (owner.instance.isRetrieving)
        return 1;
    noteMissing(owner.instance, Missing::byHost);
    owner.table->connection.retrieve = nullptr;
    try {
        tellEnd(owner);
    } catch (const RFInvalidObjectException&) {
        return kCancelFailed;
    }
    return 1;
}
