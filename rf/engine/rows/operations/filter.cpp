// Filtering hides rows: they wait in the filter buffer until the condition changes.
#include "include/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/wait_cursor.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/read_ahead.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <utility>

namespace {

// " \s" at the end of a condition: texts compare by their code units.
constexpr std::u16string_view kBinaryMark = u" \\s";

// A text of nothing but blanks becomes empty: `find_last_not_of` gives npos there, and npos + 1 is
// 0.
std::u16string_view withoutTrailingBlanks(std::u16string_view text) {
    return text.substr(0, text.find_last_not_of(u' ') + 1);
}

// A compiled filter text that no table uses yet. `compile` leaves the table alone, so a text that
// is refused does not disturb the condition in force; `use` then hands the result over.
struct Condition {
    // Nothing when the text does not compile. An empty text keeps all rows.
    static std::optional<Condition> compile(RFInstance& instance, std::u16string_view text, std::u16string& message) {
        // Blanks after the mark do not hide it: "a = 'x' \s  " is binary and compiles as "a =
        // 'x'". Without the mark, the text is compiled just as it came, with its blanks.
        std::u16string_view condition = withoutTrailingBlanks(text);
        bool isBinary = condition.size() >= kBinaryMark.size() && condition.ends_with(kBinaryMark);
        condition = isBinary ? condition.substr(0, condition.size() - kBinaryMark.size()) : text;
        if (text.empty())
            return Condition{};
        RFProperty compiled =
            rfExprCompile(*instance.names, condition, RFExprKind::boolean, RFExprForm::whole, message);
        return compiled ? std::optional<Condition>({std::move(compiled), isBinary}) : std::nullopt;
    }

    // Moves the expression out, so a `Condition` serves one table once. `isChanged` is set even
    // when the text is the same as before, and the next filtering then looks at the hidden rows
    // again.
    void use(RFColumnTable& table) {
        table.filtered.condition = std::move(compiled);
        table.filtered.isChanged = true;
        table.comparesTextBinary = isBinary;
    }

    // Null for an empty text; `select` hides no row then.
    RFProperty compiled;
    bool isBinary = false;
};

// Which rows the condition does not keep. Unknown is not true.
struct Selection {
    // By row number in the primary buffer at the time of the pass, not by row id.
    std::vector<bool> isHidden;
    // These tell of changes alone: `anyHidden` of a row that was shown until now, `anyBack` of one
    // that was hidden. A row that was hidden and stays so sets neither.
    bool anyHidden = false, anyBack = false;
};

// The answer for a row depends on others, or on its place among them.
bool looksAround(const RFExprNode& condition) {
    const RFExprReferences found = rfExprCollectReferences(condition);
    return found.hasAggregate || found.readsOtherRows || !found.computedFields.empty() ||
           !found.userFunctions.empty() || std::ranges::count(found.functions, u"GETROW") > 0;
}

// `hidden` has a bit for the id of each row that was hidden until now; it is empty when there were none.
Selection select(RFInstance& instance, const RFExprNode* condition, const std::vector<bool>& hidden,
                 const RFDataWork* work) {
    RFColumnTable& table = *instance.columns;
    RFRowPass pass(table);
    RFReadAhead readAhead(table.primary);
    if (condition)
        readAhead.add(*condition);
    RFExprEvaluator evaluator({instance, table});
    Selection selection{std::vector<bool>(table.primary.rowCount())};
    RFWorkSteps steps(work);
    for (int row = 0; row < table.primary.rowCount(); row++) {
        steps.next();
        readAhead.at(row);
        evaluator.moveTo(row);
        // The evaluator answers 1 for true. Comparing with 1 hides a row whose answer is false or
        // unknown, while a missing condition hides none.
        bool isHidden = condition && evaluator.boolean(*condition) != 1;
        bool wasHidden = !hidden.empty() && hidden[size_t(table.primary.row(row).id)];
        selection.isHidden[row] = isHidden;
        if (isHidden == wasHidden)
            continue;
        (isHidden ? selection.anyHidden : selection.anyBack) = true;
    }
    return selection;
}

// The places of all rows. Hidden ones stand behind the row that they stood behind when they were seen last.
std::vector<int32_t> orderOfAllRows(const RFColumnTable& table) {
    // With the order A B C D before, B and D hidden and the shown rows now sorted as C A, the
    // result is C D A B: D still follows C, and B still follows A.
    const std::vector<int32_t>& before = table.rows().wholeOrder;
    std::vector<bool> isShown(size_t(table.rows().placeCount()));
    for (int row = 0; row < table.primary.rowCount(); row++)
        isShown[size_t(table.primary.row(row).place)] = true;
    // A row that is not in the former order keeps the value `before.size()`, so no hidden rows are
    // added behind it.
    std::vector<size_t> next(isShown.size(), before.size()); // what stood behind a shown row
    for (size_t i = 0; i < before.size(); i++)
        next[size_t(before[i])] = i + 1;

    std::vector<int32_t> order;
    const auto addHiddenFrom = [&](size_t i) {
        for (; i < before.size() && !isShown[size_t(before[i])]; i++)
            order.push_back(before[i]);
    };
    // Hidden rows that stood in front of every shown one have no row to follow and stay at the
    // front.
    addHiddenFrom(0);
    for (int row = 0; row < table.primary.rowCount(); row++) {
        order.push_back(table.primary.row(row).place);
        addHiddenFrom(next[size_t(order.back())]);
    }
    return order;
}

void showHiddenRows(RFColumnTable& table) {
    // This has to come before the rows move. Afterwards they would all be in the primary buffer
    // and count as shown, and their former places would be lost.
    const std::vector<int32_t> places = orderOfAllRows(table);
    table.primary.insertRows(table.primary.rowCount(), table.filtered.removeRows(0, table.filtered.rowCount()));
    // Turns places into the row numbers that `reorder` takes. A place whose row is gone stays -1
    // and is passed over. Taking a number puts -1 back, so no row is listed twice and the last
    // loop finds just those that are left.
    std::vector<int> rowAt(size_t(table.rows().placeCount()), -1), order;
    for (int row = 0; row < table.primary.rowCount(); row++)
        rowAt[size_t(table.primary.row(row).place)] = row;
    for (const int32_t place : places)
        if (const int row = std::exchange(rowAt[size_t(place)], -1); row >= 0)
            order.push_back(row);
    for (int row = 0; row < table.primary.rowCount(); row++) // hidden rows that this report has never shown
        if (rowAt[size_t(table.primary.row(row).place)] >= 0)
            order.push_back(row);
    table.primary.reorder(order);
}

// Moves rows between the primary and the filter buffer and tells whether the shown rows or their
// order differ from before. With an unchanged condition it looks at the shown rows only, and those
// already hidden stay where they are.
bool showMatchingRows(RFInstance& instance, const RFDataWork* work) {
    RFColumnTable& table = *instance.columns;
    if (table.rows().isInPass())
        return false;
    const RFProperty held = table.filtered.condition; // host code may put another one in its place
    const RFExprNode* const condition = held ? held->tree.get() : nullptr;
    std::vector<bool> hidden;
    if (table.filtered.isChanged && table.filtered.rowCount() > 0) {
        // Row ids serve as indexes here, so the list has to reach up to the last id given.
        hidden.resize(size_t(table.rows().lastId()) + 1);
        for (int row = 0; row < table.filtered.rowCount(); row++)
            hidden[size_t(table.filtered.row(row).id)] = true;
        showHiddenRows(table);
        instance.totals->rowsChanged({RFRowsChange::inserted});
        // A condition that reads other rows or its own row number needs the final order before it
        // is evaluated. For other conditions the sort can wait until fewer rows are left.
        if (condition && looksAround(*condition) && rfSortRows(instance, work))
            instance.totals->rowsChanged({RFRowsChange::ordered});
    }
    Selection selection = select(instance, condition, hidden, work);
    const bool hidesRows = table.filtered.rowCount() > 0 || std::ranges::count(selection.isHidden, true) > 0;
    // Taken while the rows to be hidden are still in the primary buffer, so that their present
    // places are kept. With nothing hidden no order is needed, and the list is emptied.
    table.rows().wholeOrder = hidesRows ? orderOfAllRows(table) : std::vector<int32_t>();
    for (int row = table.primary.rowCount() - 1; row >= 0; row--) {
        if (selection.isHidden[row])
            table.filtered.AppendRow(&table.primary.row(row)); // the last comes first
    }
    // Done in one go after the loop: taking rows out one by one would shift the numbers by which
    // `isHidden` is read.
    table.primary.forgetRows(selection.isHidden);
    table.filtered.isChanged = false;
    const bool wereHidden = !hidden.empty();
    if (wereHidden) // totals that were computed meanwhile count the hidden rows
        instance.totals->rowsChanged({RFRowsChange::inserted});
    // When no row had come back, the remaining ones keep their order, and sorting is skipped.
    const bool isSorted = wereHidden && rfSortRows(instance, work);
    const bool isChanged = selection.anyHidden || selection.anyBack || isSorted;
    // The rows went back and forth with the same outcome. The caller gets false and announces
    // nothing, so the layout has to be marked here.
    if (wereHidden && !isChanged)
        instance.isLayoutStale = true;
    return isChanged;
}

} // namespace

// Sets the condition without moving any row; that is left to `ApplyFilter`. A text that does not
// compile leaves both the former condition and the table's text in place.
int RFRowframe::SetFilter(std::u16string_view text) {
    RFRowframe& owner = rowOwner();
    std::u16string message;
    std::optional<Condition> condition = Condition::compile(owner.instance, text, message);
    if (!condition) {
        rfExprRefuse(instance, owner.instance, text, message);
        return RF_FAILED;
    }
    condition->use(*owner.instance.columns);
    if (owner.table)
        owner.table->filter = text;
    return 0;
}

void RFRowframe::ApplyPendingFilter() {
    if (!m_isFilterPending)
        return;
    // Cleared before the work, so that a call arriving during it finds nothing pending.
    m_isFilterPending = false;
    SetFilter(std::u16string(m_ownFilter));
    ApplyFilter();
    instance.stopIfEnded();
}

const std::u16string& RFRowframe::SetFilterPending() {
    // The first call takes the text in force; further calls give the pending text back as it
    // stands, with what was changed in it.
    if (!std::exchange(m_isFilterPending, true))
        m_ownFilter = rowOwner().table->filter;
    return m_ownFilter;
}

// A host may have something to finish with its record first.
static bool mayHideCurrentRows(RFInstance& instance, RFInstance& owner) {
    const RFProperty condition = owner.columns->filtered.condition;
    // The host is asked only about a condition that has not been applied yet.
    if (!condition || !owner.columns->filtered.isChanged)
        return true;
    const auto isHidden = [&](int row) {
        const RFDataWork work(owner, RFDataWork::Kind::leavesSource);
        const RFRowPass pass(*owner.columns);
        const bool isKept = rfExprEvalBoolean(*condition, {owner, *owner.columns, row}) == 1;
        work.finish();
        return !isKept;
    };
    if (rfMayTakeCurrentRows(instance, isHidden))
        return true;
    ShrNoteReason(u"The host keeps the current row, which the filter would hide.");
    return false;
}

int rfApplyFilter(RFRowframe& report) {
    RFInstance& instance = report.instance;
    const RFDataRows dataRows(instance);
    // Typed text goes into its item first, because the condition may read that item. If it is
    // refused, nothing is filtered.
    if (instance.columns->rows().isInPass() || !rfAcceptTypedTexts(instance))
        return RF_FAILED;
    const RFCursor patience(instance);
    RFInstance& owner = report.rowOwner().instance;
    if (!mayHideCurrentRows(instance, owner))
        return RF_FAILED;
    bool isChanged = false;
    {
        const RFDataWork work(owner, RFDataWork::Kind::leavesSource);
        // A condition has to see every row, so those not yet retrieved are fetched first. Without
        // one, the hidden rows just come back.
        if (owner.columns->filtered.condition && !rfRetrieveRemainingRows(instance))
            return RF_FAILED;
        isChanged = rfRearrange(owner, work, [&] { return showMatchingRows(owner, &work); });
    }
    // The work ended with the block above; the report is told of the new rows and scrolled only
    // after that.
    instance.stopIfEnded();
    if (isChanged) {
        rfInstanceRowsChanged(instance, {RFRowsChange::ordered});
        rfGoToTop(instance);
    }
    return report.FilteredCount();
}

int RFRowframe::ApplyFilter() {
    try {
        return rfApplyFilter(*this);
    } catch (const RFGivenUp&) {
        return RF_FAILED;
    }
}

bool RFRowframe::filterRows() {
    return showMatchingRows(instance, nullptr);
}

void rfArrangeRows(RFRowframe& report, const RFDataWork* work) {
    rfSortRows(report.instance, work);
    const RFFilterBuffer& filtered = report.instance.columns->filtered;
    // A condition that was taken away leaves `isChanged` set, and the rows it had hidden still
    // have to come back.
    if (filtered.condition || filtered.isChanged) {
        report.instance.totals->rowsChanged({RFRowsChange::ordered});
        showMatchingRows(report.instance, work);
    }
    rfFlawsOfRows(report.instance).isUnarranged = false;
}

void RFRowframe::useTableOrder() {
    if (!table)
        return;
    std::u16string message;
    // A text that does not compile is passed over without a message to anyone, and the condition
    // stays as it was.
    if (std::optional<Condition> condition = Condition::compile(instance, table->filter, message))
        condition->use(*instance.columns);
    // Replaces what `use` has set: an empty filter leaves nothing to apply here.
    instance.columns->filtered.isChanged = instance.columns->filtered.condition != nullptr;
    instance.columns->sortKeys = rfReadSortKeys(instance, table->sort, true, message);
    instance.totals->rowsChanged({RFRowsChange::replaced}); // the definition may contain rows
}
