/*
 * Gives each row of a parent report its own copy of what a nested child shows, and swaps that copy
 * in and out of the one child. An RFNestedReport finds or makes the entry of a row, counts itself
 * as a user, has show exchange the child's state with the entry and has fill bring the rows. When
 * the last use ends, the child returns to the row that is kept for the host, if there is one. The
 * entries hang on the row layouts of the parent, while the child's RFNestedInfo says which entry
 * is shown and who uses it.
 */
#include "rf/engine/objects/nested/nested_report.h"

#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/operations/initial_values.h"
#include "rf/engine/rows/totals/totals.h"

#include <utility>

namespace {

// What one row of a parent keeps for all its nested objects.
struct RowEntries : RFRowAttachment {
    struct Slot {
        const RFReportGob* object;
        uint64_t childNumber = 0;
        std::shared_ptr<RFNestedRowEntry> entry = {};
    };
    std::vector<Slot> slots;
};

// Null for a row that has no children.
RFDataBuffer* bufferWith(const RFReportGob& object, int row, RFBufferKind kind) {
    // A parent in query mode counts as having no rows here, so its nested objects get no entries.
    RFInstance& parent = object.band->instance;
    RFDataBuffer& rows = parent.columns->buffer(kind);
    return rows.isRow(row) && !parent.isQueryMode ? &rows : nullptr;
}

// The result refers into the slots, so it holds only until another object adds a slot to the same
// row. The cast relies on row.nested holding nothing but RowEntries.
std::shared_ptr<RFNestedRowEntry>& entryIn(RFRowLayout& row, const RFReportGob& object) {
    if (!row.nested)
        row.nested = std::make_unique<RowEntries>();
    auto& slots = static_cast<RowEntries&>(*row.nested).slots;
    auto slot = std::ranges::find(slots, &object, &RowEntries::Slot::object);
    if (slot == slots.end())
        slot = slots.insert(slot, {&object});
    // A child that was loaded anew has another number, and the rows of its predecessor must not be
    // shown in it. With 3 in the slot and 7 at the object, the entry is dropped and 7 is stored.
    if (std::exchange(slot->childNumber, object.childNumber()) != object.childNumber())
        slot->entry = nullptr;
    return slot->entry;
}

// The exchange is its own inverse. While an entry is shown it holds what the child had before, and
// a second call with the same entry puts both back. Calls must therefore come in pairs, as show
// makes them.
void exchangeState(RFInstance& child, RFNestedRowEntry& entry) {
    RFColumnTable& table = *child.columns;
    std::swap(child.totals, entry.totals);
    std::swap(child.states.of<RFTreeNodes>(), entry.tree);
    std::swap(child.states.of<RFKnownRows>(), entry.known);
    std::swap(table.currentRow, entry.currentRow);
    std::swap(table.announced, entry.announced);
    // An entry that was never shown has no arguments yet; it needs as many as the table before the
    // values can change places.
    entry.arguments.resize(table.arguments.size());
    for (size_t i = 0; i < table.arguments.size(); ++i)
        std::swap(table.arguments[i].values, entry.arguments[i]);
}

// A child that a host gave the rows of another report shows those in every row of its parent.
void show(RFInstance& child, const std::shared_ptr<RFNestedRowEntry>& entry, int row) {
    RFNestedInfo& info = child.states.of<RFNestedInfo>();
    RFColumnTable& table = *child.columns;
    const uint64_t generation = rfNestedOwner(child).states.of<RFNesting>().generation;
    info.parentRow = row;
    const std::shared_ptr<RFNestedRowEntry> before = std::exchange(info.entry, entry);
    // The row number is updated even when the entry stays the same, but the costly exchange is
    // skipped.
    if (before == entry)
        return;
    RFDerivation* const derivation = rfDerivationOf(child);
    // The old entry takes its state back before the new one is shown, or the two rows would mix
    // their totals and folds.
    if (before) {
        exchangeState(child, *before);
        before->derived = derivation ? derivation->park() : nullptr;
        if (table.ownsRows())
            before->rows = table.shownRows();
    }
    // Without this the exchange would leave the child with no totals at the first showing, and
    // they are used below.
    if (!entry->totals)
        entry->totals = std::make_unique<RFTotals>(child);
    if (table.ownsRows())
        table.showRows(entry->rows);
    exchangeState(child, *entry);
    // When the derivation reports a change on resuming, the layout found earlier no longer fits
    // the rows.
    if (derivation && derivation->resume(std::move(entry->derived)))
        entry->place.isOutdated = true;
    ++table.rowChanges;
    child.layout->rowsChanged({RFRowsChange::replaced});
    // The definition may have changed while the rows were waiting.
    if (std::exchange(entry->groupedIn, generation) != generation || !table.ownsRows()) {
        // A new entry has groupedIn 0 and the owner starts at generation 1, so the first showing
        // always comes through here.
        if (table.ownsRows())
            table.columnsChanged();
        child.totals->rowsChanged({RFRowsChange::moved});
        child.states.of<RFTreeNodes>().markStale();
    }
}

// Needs a child that has an RFNestedInfo. A busy child must not be switched to another entry,
// since somebody is still walking over its present rows.
bool isBusy(const RFInstance& child) {
    return child.states.find<RFNestedInfo>()->uses > 0 || child.isRetrieving || child.columns->rows().isInPass();
}

void catchUp(RFInstance& child) {
    if (RFDerivation* derivation = rfDerivationOf(child))
        derivation->catchUp();
}

void fill(RFInstance& child, RFNestedRowEntry& entry, RFNestedReport::Rows rows) {
    const RFNestedInfo& info = child.states.of<RFNestedInfo>();
    catchUp(child);
    // An entry with a failure is not done, so the next use tries it again.
    const bool isDone = entry.isFilled && entry.failure.empty();
    if (isDone || (rows == RFNestedReport::Rows::asTheyAre && !info.storedRows))
        return;
    // Set before the rows arrive, so that another use of this row during the retrieve does not
    // start a second one, as long as no failure is noted.
    entry.isFilled = true;
    if (!child.columns->ownsRows())
        return;
    if (info.storedRows)
        rfNestedCopyRows(child, *info.storedRows);
    else
        child.extensions.data.retrieveChild(child);
}

} // namespace

RFNestedRowEntry::RFNestedRowEntry() : rows(std::make_shared<RFShownRows>()) {}
RFNestedRowEntry::~RFNestedRowEntry() = default;

// The members are destroyed in reverse order: first the use, which may switch the child back, then
// the entry, and last the pass that holds the parent's rows.
RFNestedReport::RFNestedReport(RFReportGob& object, int row, Rows rows, RFBufferKind kind)
    : m_pass(*object.band->instance.columns) {
    // The first look avoids loading a child for a row that does not exist. The second is needed
    // because the host may act on the parent while the child loads.
    RFInstance* const child = bufferWith(object, row, kind) ? object.child() : nullptr;
    const RFDataBuffer* const buffer = bufferWith(object, row, kind);
    if (!child || !buffer)
        return;
    std::shared_ptr<RFNestedRowEntry>& entry = entryIn(buffer->layout(row), object);
    if (!entry) {
        entry = std::make_shared<RFNestedRowEntry>();
        entry->rows->store->ledger.goOnFrom(child->states.of<RFNestedInfo>().goneCopies);
    }
    m_entry = entry;
    // Asked before m_use is set, or this use would count as somebody else's. Uses of the same
    // entry may be nested; for another entry the object stays false.
    if (isBusy(*child) && child->states.of<RFNestedInfo>().entry != m_entry)
        return;
    m_use.emplace(*child);
    const RFInstance& parent = object.band->instance; // the host may take the object out of it
    try {
        show(*child, m_entry, row);
        fill(*child, *m_entry, rows);
    } catch (const RFInvalidObjectException&) {
        // The parent goes on without a child that the host ended.
    }
    parent.stopIfEnded();
}

// Needs a nested report that tested true. Marking the entry as filled keeps a later use from
// retrieving over what the host does with the rows.
void RFNestedReport::keepForHost() const {
    RFNestedInfo& info = child().states.of<RFNestedInfo>();
    m_entry->isFilled = true;
    info.hostEntry = m_entry;
    info.hostRow = info.parentRow;
    info.isReleased = false;
}

RFNestedReport::Use::Use(RFInstance& child) : child(child) {
    ++child.states.of<RFNestedInfo>().uses;
}

RFNestedReport::Use::~Use() {
    if (child.hasEnded())
        return;
    RFNestedInfo& info = child.states.of<RFNestedInfo>();
    // Lowered before isBusy is asked, so that the last use can switch back: from 2 to 1 the child
    // stays where it is, from 1 to 0 it returns to the host's row.
    --info.uses;
    try {
        if (const auto entry = info.hostEntry.lock(); entry && !isBusy(child))
            show(child, entry, info.hostRow);
    } catch (const RFInvalidObjectException&) {
        // The host ended a crosstab whose expressions were compiled for other columns.
    }
}

// A report in the header without arguments and criteria gives 0 for row 40, so all pages share one
// entry. In the detail band the result is 40.
int rfNestedRowFor(const RFReportGob& object, int row) {
    using enum RFBandKind;
    const RFBandKind band = object.band->kind;
    const bool isOfPage = band == header || band == footer || band == background || band == foreground;
    return isOfPage && object.arguments.empty() && object.criteria.empty() ? 0 : row;
}

// Neither loads the child nor makes an entry, but it may add an empty slot and drops the entry of
// an earlier child.
RFNestedRowEntry* rfNestedFindRowEntry(const RFReportGob& object, int row, RFBufferKind kind) {
    const RFDataBuffer* rows = bufferWith(object, row, kind);
    return rows && object.loadedChild() ? entryIn(rows->layout(row), object).get() : nullptr;
}

void rfNestedCopyRows(RFInstance& child, RFRowStore& stored) {
    const std::vector<RFValueType>& types = stored.columns();
    // The shorter of the two column lists decides. With 5 stored types and 4 columns in the child,
    // columns 1 to 3 are copied; column 0 is left out.
    const int count = std::min(int(types.size()), child.columns->count());
    for (RFDataBuffer* rows : child.columns->buffers()) {
        for (const RFRow* row : stored.rows(rows->GetKind())) {
            rows->NewRow().flags = row->flags;
            for (int column = 1; column < count; ++column)
                rows->SetItem(rows->rowCount() - 1, column, row->item(column).view(types[size_t(column)]));
        }
    }
    // Told once after all buffers are filled, not for each row.
    rfInstanceRowsChanged(child, {RFRowsChange::replaced});
}

void rfNestedReleaseInstance(RFInstance& child) {
    // Only the way back is forgotten; the child keeps showing its present entry until the next
    // use.
    if (RFNestedInfo* info = child.states.find<RFNestedInfo>()) {
        info->hostEntry.reset();
        info->isReleased = true;
    }
}

// The weak pointer does not keep the entry alive, so showAgain can tell when the row is gone.
RFNestedHostRow::RFNestedHostRow(const RFInstance& instance) {
    if (const RFNestedInfo* info = instance.states.find<RFNestedInfo>();
        info && rfNestedParent(instance)->presentation != RFPresentation::composite && !info->hostEntry.expired()) {
        m_entry = info->hostEntry;
        m_row = info->hostRow;
    }
}

bool RFNestedHostRow::showAgain(RFInstance& instance) const {
    RFNestedInfo* info = instance.states.find<RFNestedInfo>();
    if (!info || !m_entry)
        return true;
    const std::shared_ptr<RFNestedRowEntry> entry = m_entry->lock();
    // Also refused when somebody uses the child for another row; its rows would change under them.
    if (!entry || (entry != info->entry && isBusy(instance)))
        return false;
    info->hostEntry = entry;
    show(instance, entry, info->hostRow = m_row);
    catchUp(instance);
    return true;
}

RFInstance* rfCompositeChild(RFReportGob& object) {
    RFInstance& parent = object.band->instance;
    if (parent.presentation != RFPresentation::composite)
        return nullptr;
    // A composite parent needs one row to hang the child's entry on. It is not added during a pass
    // or a retrieve, when the rows are in use.
    if (parent.report->RowCount() == 0 && !parent.columns->rows().isInPass() && !parent.isRetrieving) {
        rfTableAppendInitialRow(*parent.columns, RFBufferKind::primary);
        parent.columns->currentRow = 0;
        rfInstanceRowsChanged(parent, {RFRowsChange::replaced});
    }
    const RFNestedReport nested(object, 0, RFNestedReport::Rows::asTheyAre);
    // Keeping the entry lets the child stay on this row after the local object is gone, so the
    // returned pointer is of use to the host.
    if (nested)
        nested.keepForHost();
    return nested ? &nested.child() : nullptr;
}
