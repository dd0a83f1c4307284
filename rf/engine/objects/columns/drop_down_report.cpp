/*
 * Keeps, for each column that takes its words from another report, a child report, and turns its
 * rows into pairs of code and word. RFDropDownReport::of is the way in: it loads or replaces the
 * child as the column's settings change. Lookups then go through entries(), which reads the
 * child's rows again only when they have changed. Retrieval runs apart from this: fill decides
 * whether a child needs reading, and a counter kept with the owner of the nested reports tells it
 * when a list has become old. Each child remembers its parent, which serves to detect circles and
 * to pass changes upwards.
 */
#include "rf/engine/objects/columns/drop_down_report.h"

#include "include/rowframe.h"
#include "platform/process/library_call.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_requests.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/items.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <map>

namespace {

// Objects that show the same column share one.
struct Children {
    // A map keeps its elements in place, so a pointer that of() gave stays good when another
    // column adds its list.
    std::map<int, RFDropDownReport> byColumn;
    void reportEnded() {
        for (auto& [column, report] : byColumn)
            report.end();
    }
};

// Kept in the states of the child. The parent is not owned and may end first, so rfDropDownOwner
// checks that it is alive.
struct Origin {
    RFInstance* parent = nullptr;
    std::u16string name;
};

RFValue withoutPadding(const RFValueView& value) {
    return value.isNull() || !rfIsText(value.type) ? value
                                                   : RFValueView::ofText(ShrWithoutPadding(value.text), value.type);
}

// The column may be the number of a computed field, which is evaluated for the row in the buffer
// it stands in; other numbers are read as items.
RFValue valueOf(RFInstance& child, const RFDataBuffer& rows, int row, int column) {
    const RFComputeGob* field = rfReportComputedField(*child.report, column);
    if (!field || !field->expression)
        return withoutPadding(rows.item(row, column));
    return withoutPadding(rfExprEvaluate(*field->expression, {child, *child.columns, row, rows.GetKind()}).view());
}

// The column names another report now. That one takes over the transaction, rows and filter that the host gave the old
// one, as far as its columns allow.
void handOver(RFRowframe& old, RFRowframe& next) {
    next.SetTransaction(old.table->connection.transaction);
    RFColumnTable& table = *old.instance.columns;
    // Rows that belong to another report cannot be moved out of it: the new child joins their
    // owner instead.
    if (!table.ownsRows()) {
        old.rowOwner().ShareData(next.instance);
        return;
    }
    // A filter still waiting is applied first, so that each row is in its proper buffer before the
    // buffers are moved one by one.
    old.ApplyPendingFilter();
    if (!table.hasSameColumns(*next.instance.columns))
        return;
    // Rows that the new report already has are kept, and the old ones are then not moved.
    if (next.RowCount() + next.FilteredCount() == 0) {
        for (RFDataBuffer* rows : table.buffers())
            if (const int kind = int(rows->GetKind()); rows->rowCount() > 0)
                old.MoveRows(1, rows->rowCount(), kind, next.instance, 1, kind);
        next.ResetUpdate();
    }
    if (next.table->filter.empty() && table.filtered.condition && next.SetFilter(old.table->filter) == 0)
        next.ApplyFilter();
    // Reports that shared the old child's rows go over to the new one, last first. The loop relies
    // on each successful ShareData taking that report off the old list, and stops when one is left
    // or a call fails.
    while (table.rows().reports().size() > 1 && next.ShareData(table.rows().reports().back()->instance) == 0) {
    }
}

// Puts a transaction into a connection for the length of a scope. The destructor puts the former
// one back on every way out; a copy would do so twice, so there is none.
class LentTransaction {
public:
    LentTransaction(RFTableConnection& to, CVTransaction* transaction)
        : m_to(to), m_before(std::exchange(to.transaction, transaction)) {}
    ~LentTransaction() { m_to.transaction = m_before; }
    LentTransaction(const LentTransaction&) = delete;

private:
    RFTableConnection& m_to;
    CVTransaction* const m_before;
};

// How often the owner of a family has retrieved.
struct Retrieves {
    uint64_t count = 0;
};

} // namespace

// Loads the child on first use, and so can be slow. Null means that the column lists no report or
// that its report could not be loaded; callers then show the plain codes.
RFDropDownReport* RFDropDownReport::of(RFInstance& parent, const RFColumnGob& column) {
    if (!column.edit.control().listsReport)
        return nullptr;
    RFDropDownReport& report = parent.states.of<Children>().byColumn[column.column];
    report.follow(parent, column.edit);
    return report.hasChild() ? &report : nullptr;
}

RFDropDownReport::~RFDropDownReport() {
    end();
}

// Runs both when the parent ends and from the destructor, so it asks for a living child first.
void RFDropDownReport::end() {
    if (hasChild())
        m_child->extensions.endReport(*m_child);
}

void RFDropDownReport::follow(RFInstance& parent, const RFColumnEdit& edit) {
    const RFDropDownSettings& settings = *edit.as<RFDropDownSettings>();
    const bool offersHiddenRows = edit.has(RFEditOption::suggest);
    // These settings decide what entries() builds, so a change makes it read again; the child
    // itself can stay.
    if (m_displayColumn != settings.displayColumn || m_dataColumn != settings.dataColumn ||
        m_offersHiddenRows != offersHiddenRows) {
        m_displayColumn = settings.displayColumn;
        m_dataColumn = settings.dataColumn;
        m_offersHiddenRows = offersHiddenRows;
        m_readAt.reset();
    }
    // A report that was not found is searched for again only when the libraries of the parent
    // change, not at each call of of().
    if (m_name != settings.name || (!m_child && m_searchedLibraries != parent.libraries))
        load(parent, settings.name);
}

void RFDropDownReport::load(RFInstance& parent, std::u16string name) {
    RFInstance* const old = hasChild() ? m_child : nullptr;
    m_name = name;
    m_searchedLibraries = parent.libraries;
    m_readAt.reset();
    m_known = {};
    // A report that lists itself, directly or through others, would load children without end.
    const bool isCircle = rfDropDownMatchName(parent, name);
    m_child = name.empty() || isCircle ? nullptr : parent.extensions.loadReport(parent, name).release();
    if (m_child) {
        m_known = RFInstanceRef(*m_child);
        m_child->states.of<Origin>() = {&parent, name};
        m_child->isDropDownChild = true;
        parent.workplace->join(*m_child->workplace);
        m_child->isDataStore = parent.isDataStore;
        m_child->isQuiet = parent.isQuiet;
        m_child->report->InitRuntime();
        // The old child must still be there at this point to give up its rows, which is why it is
        // ended last.
        if (old)
            handOver(*old->report, *m_child->report);
        for (const std::u16string& column : {m_dataColumn, m_displayColumn})
            if (!column.empty() && rfReportColumnNumber(*m_child->report, column) == 0)
                ShrLog(ShrLogSeverity::warning, u"The drop-down report " + name + u": " +
                                                    rfUnknownObject(*m_child, column) + u" Its column shows codes.");
    } else if (!name.empty() && !isCircle && !parent.libraries.empty()) {
        ShrLog(ShrLogSeverity::warning,
               u"The drop-down report " + name + u" cannot be loaded: its column shows codes.");
    }
    // Asked again because loading and handing over ran in between. The old child goes even when
    // the new one could not be loaded.
    if (old && rfInstanceIsAlive(old))
        old->extensions.endReport(*old);
}

const std::vector<RFDropDownReport::Entry>& RFDropDownReport::entries() {
    RFInstance& child = *m_child;
    RFColumnTable& table = *child.columns;
    // Taken before the rows are read: if evaluating a field changes the child, the next call finds
    // another count and reads again.
    const std::pair now(child.changeCount, table.filtered.rowCount());
    if (m_readAt == now)
        return m_entries;
    const RFRowPass pass(table);
    const int data = rfReportColumnNumber(*child.report, m_dataColumn);
    const int display = rfReportColumnNumber(*child.report, m_displayColumn);
    std::vector<Entry> entries;
    const auto read = [&](const RFDataBuffer& rows) {
        for (int row = 0; data != 0 && row < rows.rowCount(); ++row) {
            const RFValue code = valueOf(child, rows, row, data);
            const RFValue shown = display != 0 ? valueOf(child, rows, row, display) : code;
            entries.push_back(
                {rfInstanceValueDataText(child, code), rfInstanceValueDataText(child, shown), shown, code.isNull()});
        }
    };
    read(table.primary);
    const size_t shownCount = entries.size();
    // Filtered rows come after the shown ones, so the choices are always the front part of the
    // list. With 3 shown and 2 filtered rows there are 3 choices, or 5 if hidden rows are offered.
    read(table.filtered);

    m_readAt = now;
    m_dataType = table.isColumn(data) ? table.columns[size_t(data)].type : RFValueType::none;
    m_byData.clear();
    m_byDisplay.clear();
    m_entries = std::move(entries);
    m_choiceCount = m_offersHiddenRows ? m_entries.size() : shownCount;
    for (size_t i = 0; i < m_entries.size(); ++i) {
        // Codes are found among all rows, so an item keeps its word when the filter hides the row;
        // words are found only among the choices.
        m_byData.add(m_entries[i].data, int(i));
        if (i < m_choiceCount)
            m_byDisplay.add(m_entries[i].display, int(i));
    }
    return m_entries;
}

int RFDropDownReport::findData(const RFValueView& value) {
    entries();
    // Codes are compared as text, and a date with a time is written differently from a date alone.
    // The value is therefore converted to the type of the data column, or used as it is if that
    // fails. entries() has to run first because it sets m_dataType.
    const bool isOtherDate = rfIsDateTime(value.type) && rfIsDateTime(m_dataType) && value.type != m_dataType;
    const std::optional<RFValue> converted = isOtherDate ? RFValue(value).convertedTo(m_dataType) : std::nullopt;
    return findData(rfInstanceValueDataText(*m_child, converted ? converted->view() : value));
}

int RFDropDownReport::findData(std::u16string_view text) {
    entries();
    return m_byData.find(text);
}

int RFDropDownReport::findDisplay(std::u16string_view text) {
    entries();
    return m_byDisplay.find(text);
}

// True when one word stands for different codes: "Smith" for 3 and 7 counts, "Smith" twice for 3
// does not. The search begins after the entry found first.
bool RFDropDownReport::hasNamesakes(std::u16string_view display) {
    const int first = findDisplay(display);
    return first >= 0 && std::ranges::any_of(choices().subspan(size_t(first) + 1), [&](const Entry& other) {
               return other.display == display && other.code() != m_entries[size_t(first)].code();
           });
}

bool RFDropDownReport::showsData() const {
    const int data = rfReportColumnNumber(*m_child->report, m_dataColumn);
    const RFColumnGob* shown =
        m_child->columns->isColumn(data) ? m_child->columns->columns[size_t(data)].object : nullptr;
    return shown && shown->band->kind == RFBandKind::detail && !rfIsHiddenByDesign(*shown) &&
           shown->GetUnitWidth(*m_child) > 0;
}

// False only when a needed read failed. A list is read if it is empty, or if it is old, unchanged
// since the last read and without arguments. So rows that a host put in or changed stay, and a
// list with no rows is tried each time.
bool RFDropDownReport::fill(const RFTableConnection& parent, CVTransaction* open, uint64_t retrieve) {
    RFRowframe& child = *m_child->report;
    const RFColumnTable& table = *m_child->columns;
    const bool isEmpty = child.RowCount() + child.FilteredCount() == 0;
    const bool isAsItCame = m_life == table.rows().life() && rfTableModifiedCount(table) == 0;
    const bool isOld = m_retrieve != retrieve && isAsItCame && table.arguments.empty();
    if (!table.ownsRows() || child.table->kind == RFTableKind::none || !(isEmpty || isOld))
        return true;
    RFTableConnection& own = child.table->connection;
    // The parent's transaction comes first, then the child's own, then the open one that the
    // caller passed.
    const LentTransaction lent(own, parent.transaction ? parent.transaction : own.transaction ? own.transaction : open);
    if (!own.transaction)
        own.login = parent.login;
    const bool isRead = child.Retrieve() != RF_FAILED || !table.arguments.empty(); // a host may give those later
    if (!child.instance.hasEnded())
        child.RetrieveMore(true); // every row may be needed to show a value
    m_retrieve = retrieve;
    // Noted after the read, so that it describes the rows just read and a later difference means
    // that someone else replaced them.
    m_life = table.rows().life();
    m_isMissed = !isRead;
    if (!isRead && !own.errorText.empty())
        ShrNoteReason(u"The list " + m_name + u" cannot be read: " + own.errorText);
    return isRead;
}

static bool fillLists(RFInstance& parent, CVTransaction* open) {
    const uint64_t retrieve = rfNestedOwner(parent).states.of<Retrieves>().count;
    for (int number = 1; number < parent.columns->count() && !parent.isQueryMode; ++number) {
        const RFColumnGob* column = parent.columns->columns[size_t(number)].object;
        if (!column || !column->edit.has(RFEditOption::autoRetrieve))
            continue;
        const RFTableConnection& connection = rfConnectedReport(parent.report->rowOwner()).table->connection;
        // With no database there is nothing to read from, which does not count as a failure.
        if (!connection.hasDatabase())
            return true;
        RFDropDownReport* report = RFDropDownReport::of(parent, *column);
        // When the parent only shares its rows, lists that take arguments are left alone.
        const bool isWanted = report && (parent.columns->ownsRows() || report->child().columns->arguments.empty());
        const bool isRead = !isWanted || report->fill(connection, open, retrieve);
        // Retrieving can end the parent, whose columns must then not be touched again.
        if (!isRead || parent.hasEnded())
            return isRead;
    }
    return true;
}

bool rfDropDownAutoRetrieve(RFInstance& parent, CVTransaction* open) {
    // References are collected beforehand because a retrieve can end reports or change the list of
    // those sharing the rows; ended ones are passed over. The first failure stops the rest.
    std::vector<RFInstanceRef> reports;
    for (const RFColumnTable* shown : parent.columns->rows().reports())
        reports.emplace_back(shown->instance);
    const bool areRead = std::ranges::all_of(
        reports, [&](const RFInstanceRef& instance) { return !instance.get() || fillLists(*instance.get(), open); });
    parent.stopIfEnded();
    return areRead;
}

bool rfDropDownsAreRead(RFInstance& parent) {
    const auto* children = parent.states.find<Children>();
    const auto isMissed = [](const auto& child) { return child.second.isMissed(); };
    // Reads again only if an earlier read failed; a parent that has no lists yet counts as read.
    return !children || std::ranges::none_of(children->byColumn, isMissed) || rfDropDownAutoRetrieve(parent);
}

void rfDropDownsGetOld(RFInstance& parent) {
    // Reports with the same owner raise its count more than once. That does no harm, as fill only
    // asks whether the count differs.
    for (const RFColumnTable* shown : parent.columns->rows().reports())
        ++rfNestedOwner(shown->instance).states.of<Retrieves>().count;
}

static bool hasUnknownCode(RFInstance& parent, int row) {
    return std::ranges::any_of(parent.columns->columns, [&](const RFColumnDef& column) {
        RFDropDownReport* const list = column.object ? RFDropDownReport::of(parent, *column.object) : nullptr;
        // Without a list the item stays null, which ends the test before list is used.
        const RFValueView item = list ? parent.columns->primary.item(row, column.object->column) : RFValueView();
        return !item.isNull() && list->findData(item) < 0;
    });
}

void rfDropDownsFollowRow(RFInstance& parent, int row) {
    const auto reports = parent.columns->rows().reports();
    if (std::ranges::any_of(reports, [&](const auto* shown) { return hasUnknownCode(shown->instance, row); })) {
        // The lists must be made old first, or fill would leave those that have rows as they are.
        // This way a code added to the database since the last read can get its word.
        rfDropDownsGetOld(parent);
        rfDropDownAutoRetrieve(parent);
    }
}

// Climbs through nested and drop-down parents until a report has neither.
RFInstance& rfReportOfHost(RFInstance& instance) {
    RFInstance* const nestedIn = rfNestedParent(instance);
    RFInstance* const parent = nestedIn ? nestedIn : rfDropDownOwner(instance);
    return parent ? rfReportOfHost(*parent) : instance;
}

RFInstance* rfDropDownOwner(const RFInstance& child) {
    const Origin* origin = child.states.find<Origin>();
    return origin && rfInstanceIsAlive(origin->parent) ? origin->parent : nullptr;
}

bool rfDropDownMatchName(const RFInstance& instance, std::u16string_view name) {
    const Origin* origin = instance.states.find<Origin>();
    // Compares the names under which this report and those above it were loaded as lists. If "a"
    // lists "b" and "b" lists "a", the second "a" is found one step up. The topmost report has no
    // origin and ends the search.
    return origin && (ShrEqualsIgnoringCase(origin->name, name) || rfDropDownMatchName(*origin->parent, name));
}

void rfDropDownChanged(const RFInstance& child) {
    if (RFInstance* owner = rfDropDownOwner(child)) {
        owner->layout->objectsChanged(); // other words may need more lines
        owner->display->invalidateAll();
        owner->display->editorChanged();
    }
}
