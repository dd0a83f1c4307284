/*
 * Switches a report between its data and its rows of criteria. Both use the same column table and
 * instance: one set of rows is live, and the other waits with its totals, pages, scroll position
 * and current item in Parked. Toggle, ToggleSortRow and Clear ask isFree first, then change the
 * rows and call showRows for the window and the host. exchangeRows alone tells nobody, so
 * takeCriteriaFrom and RFDataRows can use it in pairs to borrow the other rows for a while. The
 * attributes at the end lead requests from scripts to the same methods.
 */
#include "rf/engine/query/query_mode.h"

#include "rf/engine/definition/attributes/attributes.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/above/row_digest.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/shown_changes.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/database/select/painted_select.h"
#include "runtime/database/select/select.h"
#include "runtime/text/text.h"

// All that goes with the rows that are not shown, so that a million of them come back without being laid out again.
struct RFQueryMode::Parked {
    std::unique_ptr<RFTotals> totals;
    RFPages pages;
    RFStaleLayout isLayoutStale = true;
    uint32_t metricsGeneration = 0;
    RFView view;
    int currentRow = -1, currentColumn = 0;
    std::optional<RFTypedText> typed;
    RFAnnouncedItem announced;
    uint32_t rowChanges = 0;
    RFUserChanges userChanges;
};

RFQueryMode::RFQueryMode(RFInstance& instance) : m_instance(instance), m_parked(std::make_unique<Parked>()) {
    m_parked->totals = std::make_unique<RFTotals>(instance);
}

// Stands here because Parked is complete only here, and unique_ptr needs the whole type to delete
// it.
RFQueryMode::~RFQueryMode() = default;

// The report must own its rows, and its select must be one that can be searched: a painted one
// without " union ", or SQL that reads as a single select with columns.
bool RFQueryMode::takesCriteria(const RFInstance& instance) {
    using enum RFPresentation;
    const RFTable& table = *instance.report->table;
    const RFPresentation style = instance.presentation;
    if (!instance.columns->ownsRows() || table.kind != RFTableKind::select || style == crosstab || style == composite ||
        style == ole || style == richText)
        return false;
    if (ShrIsPaintedSelect(table.source))
        return ShrLower(table.source).find(u" union ") == table.source.npos;
    const ShrSqlTree read = ShrSqlRead(table.source);
    return read.selects.size() == 1 && !read.selects[0].columns.empty();
}

// The host may be asking from the middle of work on the rows.
bool RFQueryMode::isFree() const {
    // While an RFDataRows lives the data is only borrowed. A switch in between would make its
    // destructor exchange the rows the wrong way round.
    return m_suspensions == 0 && !m_instance.isRetrieving && !m_instance.textBeingChecked && !m_instance.printJob &&
           !m_instance.columns->rows().isInPass() && !m_instance.events.isRunning(RFEventCode::sqlPreview) &&
           !m_instance.events.isRunning(RFEventCode::updateStart) &&
           !m_instance.events.isRunning(RFEventCode::databaseError);
}

// A nested report gets its criteria before it joins its parent.
bool RFQueryMode::CanChange(const RFInstance& instance) {
    return !instance.isRetrieving && !rfNestedParent(instance) && takesCriteria(instance);
}

bool RFQueryMode::Toggle() {
    const bool wasOn = m_instance.isQueryMode;
    const bool showsNoRows =
        m_instance.presentation == RFPresentation::label || m_instance.presentation == RFPresentation::graph;
    // What could be entered can always be left, whatever has become of the select.
    if (!isFree() || (!wasOn && (!CanChange(m_instance) || showsNoRows)))
        return false;
    // Done while the rows to which the text belongs are still in place.
    if (m_instance.columns->typed)
        rfAcceptText(*m_instance.report);
    m_instance.stopIfEnded();
    if (!wasOn)
        rfDropDownAutoRetrieve(m_instance);
    // The steps above may have switched the mode already; another exchange would then undo that.
    if (m_instance.isQueryMode == wasOn) {
        // A text that is still not accepted is dropped, or it would be parked and come back with
        // these rows.
        m_instance.columns->typed.reset();
        exchangeRows();
        showRows();
    }
    return true;
}

// Calling it twice brings the same rows back. What is added to Parked has to be swapped here as
// well, or it stays behind with the wrong rows.
void RFQueryMode::exchangeRows() {
    RFColumnTable& table = *m_instance.columns;
    RFView& view = m_instance.view;
    Parked& parked = *m_parked;
    const bool isNew = !table.hasCriteriaRows();
    // Compared before the swaps: afterwards the parked view has the size of the live one, and a
    // difference would be lost.
    const bool fitsNoMore = parked.metricsGeneration != m_instance.metricsGeneration || m_instance.units.isPreview ||
                            parked.view.width != view.width || parked.view.height != view.height ||
                            parked.pages.pageHeight != m_instance.pages.pageHeight ||
                            m_instance.report->detail->heightAutosize; // some heights may be guessed
    m_instance.isQueryMode = !m_instance.isQueryMode;
    table.exchangeCriteriaRows();
    std::swap(table.currentRow, parked.currentRow);
    std::swap(table.currentColumn, parked.currentColumn);
    std::swap(table.typed, parked.typed);
    std::swap(table.announced, parked.announced);
    std::swap(table.rowChanges, parked.rowChanges);
    std::swap(m_instance.states.of<RFUserChanges>(), parked.userChanges);
    std::swap(m_instance.totals, parked.totals);
    std::swap(m_instance.pages, parked.pages);
    std::swap(m_instance.isLayoutStale, parked.isLayoutStale);
    // Only the scroll position and the range of rows return from the parked view. If the width was
    // 800 at parking and is 600 now, fitsNoMore is true, 600 stays in use, and 600 is parked for
    // the next comparison.
    const RFView before = std::exchange(parked.view, view);
    view.scrollY = before.scrollY;
    view.firstRow = before.firstRow;
    view.lastRow = before.lastRow;
    // The swap brought the page height from the time of parking. The present one is now on the
    // parked side and is taken back from there.
    m_instance.pages.pageHeight = parked.pages.pageHeight;
    m_instance.isLayoutStale |= fitsNoMore;
    parked.metricsGeneration = m_instance.metricsGeneration;
    if (isNew)
        makeRows();
}

void RFQueryMode::forgetParkedLayout() {
    // The next exchange swaps this flag in with the rows, and showRows then has them laid out
    // anew.
    m_parked->isLayoutStale = true;
    m_parked->totals->rowsChanged({RFRowsChange::replaced});
}

// In query mode
void RFQueryMode::makeRows() {
    RFColumnTable& table = *m_instance.columns;
    table.rows().reset();
    table.leaveCurrentItem();
    // 24 rows, or 25 with the sort row, which is row 0 and gets the text for "not sorted" in its
    // columns. Columns count from 1.
    for (int row = 0; row < kCriteriaRows + firstCriteriaRow(); ++row)
        table.primary.NewRow().flags.set(RFRowFlag::isNew);
    for (int column = 1; m_hasSortRow && column < table.count(); ++column)
        store(rfLoadMessage(RFMessage::notSorted), column, 0);
    m_instance.totals->rowsChanged({RFRowsChange::replaced});
    m_instance.isLayoutStale = true;
}

// Shows the exchanged rows, from the first one on.
void RFQueryMode::showRows() {
    RFColumnTable& table = *m_instance.columns;
    // The count was swapped along with the rows. The higher one is kept so that it does not fall:
    // with 3 here and 7 parked it becomes 7.
    table.rowChanges = std::max(table.rowChanges, m_parked->rowChanges);
    const RFRowsEvent event{RFRowsChange::replaced};
    m_instance.view.scrollX = 0;
    m_instance.states.of<RFShownChanges>().isProviderStale = true;
    table.leaveCurrentItem();
    table.announced = {};
    rfFollowRows(*m_instance.report, event);
    // Data rows whose layout still holds are only painted again, which keeps the way back short
    // however many there are. Criteria are marked for a new layout each time, and data with a
    // stale layout takes the full way through the report.
    if (m_instance.isQueryMode || !m_instance.isLayoutStale) {
        m_instance.isLayoutStale |= m_instance.isQueryMode;
        if (RFRowDigests* digests = m_instance.states.find<RFRowDigests>())
            digests->rowsChanged(event);
        m_instance.display->editorChanged();
        m_instance.display->invalidateAll();
    } else {
        m_instance.report->rowsChanged(event);
    }
    // Stands last because the host may destroy the report when it hears of the item.
    rfAnnounceCurrentItem(*m_instance.report);
}

bool RFQueryMode::ToggleSortRow() {
    if (!isFree() || (!m_instance.isQueryMode && !Toggle()))
        return false;
    if (m_instance.columns->typed)
        rfAcceptText(*m_instance.report);
    // Accepting the text may have ended query mode, and row 0 would then be a row of data.
    if (!m_instance.isQueryMode)
        return false;
    RFColumnTable& table = *m_instance.columns;
    m_hasSortRow = !m_hasSortRow;
    if (m_hasSortRow) {
        table.primary.NewRow().flags.set(RFRowFlag::isNew);
        // The new row is at the end and moves to the front. The criteria go down by one, which
        // firstCriteriaRow() follows through m_hasSortRow.
        table.primary.InsertRowAt(0, table.primary.RemoveRowAt(table.primary.rowCount() - 1));
        for (int column = 1; column < table.count(); ++column)
            store(rfLoadMessage(RFMessage::notSorted), column, 0);
    } else if (table.primary.isRow(0)) {
        table.primary.DestroyRow(0);
    }
    m_instance.totals->rowsChanged({RFRowsChange::replaced});
    showRows();
    return true;
}

bool RFQueryMode::Clear() {
    if (!isFree())
        return false;
    // Must come before makeRows, which counts the rows by it.
    m_hasSortRow = false;
    if (m_instance.isQueryMode) {
        makeRows();
        showRows();
    } else {
        // The next exchangeRows finds no criteria rows and makes empty ones.
        m_instance.columns->dropCriteriaRows();
    }
    return true;
}

// The instance must already have its new table. The first exchange puts the criteria rows of that
// table in place, made anew if there are none, and the second one brings the data back. A sort row
// is copied like the others, as row 0.
void RFQueryMode::takeCriteriaFrom(RFColumnTable& old) {
    RFRowStore* cells = old.criteriaRows();
    if (!cells)
        return;
    exchangeRows();
    const RFColumnTable& table = *m_instance.columns;
    for (int row = 0; const RFRow* cellsOfRow : cells->rows(RFBufferKind::primary)) {
        for (int column = 1; column < int(cells->columns().size()) && row < rowCount(); ++column) {
            const RFValueView cell = cellsOfRow->item(column).view(cells->columns()[size_t(column)]);
            // 0 means an empty cell or a name that the new table does not have, and both are left
            // out. If a column moved from 3 to 5, its text goes to column 5 of the same row.
            if (const int now = cell.isNull() ? 0 : table.numberOf(old.columns[size_t(column)].name))
                store(cell.text, now, row);
        }
        ++row;
    }
    exchangeRows();
}

RFDataRows::RFDataRows(const RFInstance& instance) {
    // A report may show the rows of another one, so the exchange is made at the owner.
    RFInstance& owner = instance.columns->owner().instance;
    // This also ends an RFDataRows inside another one: the outer one has turned the mode off, so
    // the inner one exchanges nothing and restores nothing.
    if (!owner.isQueryMode)
        return;
    m_suspended = &owner;
    m_changeCount = owner.changeCount;
    RFQueryMode& query = RFQueryMode::of(owner);
    ++query.m_suspensions;
    query.exchangeRows();
}

RFDataRows::~RFDataRows() {
    if (!m_suspended || m_suspended->hasEnded())
        return;
    RFQueryMode& query = RFQueryMode::of(*m_suspended);
    // Counted down before the return below, or isFree() would refuse each later switch.
    --query.m_suspensions;
    // A report that has come to show the rows of another one has no criteria.
    if (!m_suspended->columns->ownsRows())
        return;
    query.exchangeRows();
    if (m_suspended->changeCount != m_changeCount) {
        m_suspended->display->editorChanged();
        m_suspended->display->invalidateAll();
    }
}

namespace {

bool takesRequests(const RFInstance& instance) {
    if (!instance.report->nestedReports.empty())
        return false;
    return instance.rowsPerDetail <= 1 && instance.report->table->kind == RFTableKind::select;
}

constexpr RFAttributeCodec kMode = {[](RFCompileContext& context, const RFAttribute&, void*) {
                                        const std::optional<bool> isOn = context.readBoolean();
                                        RFInstance& instance = context.instance;
                                        // Leaving the mode needs no takesRequests, and asking for
                                        // the state that is already there succeeds without a
                                        // switch.
                                        return isOn && (takesRequests(instance) || instance.isQueryMode) &&
                                               (*isOn == instance.isQueryMode || RFQueryMode::of(instance).Toggle());
                                    },
                                    [](RFDescribeContext& context, const RFAttribute&, const void*) {
                                        context.answerYesNo(context.instance.isQueryMode);
                                    },
                                    nullptr};

constexpr RFAttributeCodec kSort = {
    [](RFCompileContext& context, const RFAttribute&, void*) {
        const size_t start = context.scanner.position();
        std::optional<std::u16string_view> word = context.scanner.next(ShrTokenClass::word);
        // The name may be a bare word or quoted. Anything else is read again from the start as a
        // yes or no.
        const bool isByName =
            ShrEqualsIgnoringCase(word ? *word : context.scanner.next(ShrTokenClass::quoted).value_or(u""), u"name");
        if (!isByName)
            context.scanner.moveTo(start);
        const std::optional<bool> isOn = isByName ? true : context.readBoolean();
        if (!isOn || !takesRequests(context.instance))
            return false;
        RFQueryMode& query = RFQueryMode::of(context.instance);
        // Set even if the sort row stays as it is: "yes" after "name" changes nothing else.
        query.sortsByName = isByName;
        if (*isOn != query.hasSortRow())
            return query.ToggleSortRow();
        // The sort row outlasts the mode. When it is there but the mode is off, "yes" only has to
        // switch the mode on; "no" without a sort row has nothing to do.
        return !*isOn || context.instance.isQueryMode || query.Toggle();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void*) {
        // Uses find() and copes with null, so that a mere question needs no query mode to exist.
        const RFQueryMode* query = RFQueryMode::find(context.instance);
        context.answerText(!query || !query->hasSortRow() ? u"no" : query->sortsByName ? u"name" : u"yes");
    },
    nullptr};

constexpr RFAttributeCodec kClear = {[](RFCompileContext& context, const RFAttribute&, void*) {
                                         // A "no" fails just like a value that is no boolean.
                                         return context.readBoolean().value_or(false) &&
                                                takesRequests(context.instance) &&
                                                RFQueryMode::of(context.instance).Clear();
                                     },
                                     nullptr, nullptr};

constexpr RFAttribute kAttributes[] = {
    custom(u"querymode", kMode).notInStatement().unwritten(),
    custom(u"querysort", kSort).notInStatement().unwritten(),
    custom(u"queryclear", kClear).notInStatement().unwritten().notDescribable().unlisted(),
};

} // namespace

std::span<const RFAttribute> rfQueryAttributes() {
    return kAttributes;
}
