// The order of the rows.
#include "include/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/wait_cursor.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <numeric>

namespace {

// What most sort texts look like: "name A, 3D". A column number is followed by its direction at once. Everything else
// is for the expression compiler.
class SimpleSortText {
public:
    SimpleSortText(RFInstance& instance, std::u16string_view text) : m_instance(instance), m_text(text) {}

    // Reads column and direction in turn until the text is used up; a blank text gives an empty
    // list. Anything unexpected gives nullopt for the whole text, not for one key. In "name Asc"
    // the A is taken as the direction, "sc" then lacks one, and so the compiler gets the text.
    std::optional<std::vector<RFSortKey>> read() {
        std::vector<RFSortKey> keys;
        for (;;) {
            skip(u" ,");
            if (m_text.empty())
                return keys;
            int column = readColumn();
            std::optional<bool> isDescending = readDirection();
            const RFColumnTable& table = *m_instance.columns;
            if (!isDescending || !table.isColumn(column) || table.columns[column].isBlob())
                return std::nullopt;
            keys.push_back({rfExprMakeColumnReference(*m_instance.names, column), *isDescending, false});
        }
    }

private:
    static bool isNameCharacter(char16_t c) { return ShrIsDigit(c) || c == u'_' || c == u'$' || ShrIsAlphabetic(c); }

    void skip(std::u16string_view characters) {
        // When nothing else follows, find_first_not_of gives npos, and min turns that into the
        // whole length.
        m_text.remove_prefix(std::min(m_text.find_first_not_of(characters), m_text.size()));
    }

    // Needs a text that is not empty. Five digits at most keep the number within an int; a sixth
    // stays in the text, where readDirection refuses it. A text that starts with neither digit nor
    // name, such as "(a + b) A", gives 0 and fails at the direction as well.
    int readColumn() {
        constexpr size_t kMaxDigits = 5;
        size_t size = 0;
        if (ShrIsDigit(m_text[0])) {
            int number = 0;
            while (size < m_text.size() && size < kMaxDigits && ShrIsDigit(m_text[size]))
                number = number * 10 + (m_text[size++] - u'0');
            m_text.remove_prefix(size);
            return number;
        }
        while (size < m_text.size() && isNameCharacter(m_text[size]))
            size++;
        if (size == 0)
            return 0;
        int number = m_instance.columns->numberOf(m_text.substr(0, size));
        m_text.remove_prefix(size);
        // Blanks are skipped after a name only, so "3 D" is no simple text. A name needs the
        // blank, since "nameA" would be read as one name.
        skip(u" ");
        return number;
    }

    std::optional<bool> readDirection() {
        char16_t direction = m_text.empty() ? u'\0' : ShrLower(m_text[0]);
        if (direction != u'a' && direction != u'd')
            return std::nullopt;
        m_text.remove_prefix(1);
        return direction == u'd';
    }

    RFInstance& m_instance;
    std::u16string_view m_text;
};

} // namespace

std::vector<RFSortKey> rfReadSortKeys(RFInstance& instance, std::u16string_view text, bool keepsGoodKeys,
                                      std::u16string& message) {
    // The quick reader leaves message alone and knows nothing of keepsGoodKeys; both matter only
    // to the compiler.
    if (auto keys = SimpleSortText(instance, text).read())
        return std::move(*keys);
    return rfExprParseSortList(*instance.names, text, keepsGoodKeys, message);
}

int RFRowframe::SetSort(std::u16string_view text) {
    RFRowframe& owner = rowOwner();
    std::u16string message;
    std::vector<RFSortKey> keys = rfReadSortKeys(owner.instance, text, false, message);
    // No keys from a text that is not blank means that it was refused, and the former order stays
    // in force. A blank text is valid and removes the order. The rows themselves do not move until
    // they are sorted.
    if (keys.empty() && !ShrTrim(text).empty()) {
        rfExprRefuse(instance, owner.instance, text, message);
        return RF_FAILED;
    }
    owner.instance.columns->sortKeys = std::move(keys);
    if (owner.table)
        owner.table->sort = text;
    return 1;
}

bool rfSortRows(RFInstance& instance, const RFDataWork* work) {
    RFColumnTable& table = *instance.columns;
    if (table.sortKeys.empty() || table.primary.rowCount() == 0 || table.rows().isInPass())
        return false;
    // Starts as 0, 1, 2 and so on. After the sort, each place holds the old index of the row that
    // belongs there: names C, A, B give 1, 2, 0.
    std::vector<int> order(table.primary.rowCount());
    std::iota(order.begin(), order.end(), 0);
    const std::vector<RFSortKey> keys = table.sortKeys; // host functions may set others meanwhile
    rfSortRowNumbers(instance, keys, order, work);
    table.primary.reorder(order);
    return true;
}

bool rfRearrange(RFInstance& instance, const RFDataWork& work, const std::function<bool()>& operation) {
    // Holding the store here keeps the references shown and hidden valid until the end, even if an
    // expression makes the report show other rows.
    const std::shared_ptr<RFRowStore> rows = instance.columns->sharedRows();
    RFRowStore::Rows &shown = rows->rows(RFBufferKind::primary), &hidden = rows->rows(RFBufferKind::filtered);
    const RFRowStore::Rows shownBefore = shown, hiddenBefore = hidden;
    const bool wasFilterNew = instance.columns->filtered.isChanged;
    const bool wasUnarranged = rfFlawsOfRows(instance).isUnarranged;
    try {
        // Rows that were never arranged are sorted and filtered in one go, which takes the place
        // of the operation and always counts as a change.
        const bool isChanged = wasUnarranged ? (rfArrangeRows(*instance.report, &work), true) : operation();
        if (isChanged)
            rfForEachReport(rows, [&](RFRowframe& shown) { shown.instance.totals->regroup(work); });
        // This stays within the try: if the work is given up as late as here, the rows are still
        // put back.
        work.finish();
        return isChanged;
    } catch (const RFGivenUp&) {
        shown = shownBefore;
        hidden = hiddenBefore;
        instance.columns->filtered.isChanged = wasFilterNew;
        rfFlawsOfRows(instance).isUnarranged = wasUnarranged;
        rfForEachReport(rows, [](RFRowframe& shown) { // expressions may have asked for others meanwhile
            shown.instance.totals->rowsChanged({RFRowsChange::inserted});
            shown.instance.isLayoutStale = true;
        });
        throw;
    }
}

int rfSort(RFRowframe& report) {
    RFInstance& instance = report.instance;
    const RFDataRows dataRows(instance);
    if (!rfAcceptTypedTexts(instance))
        return RF_FAILED;
    const RFCursor patience(instance);
    RFInstance& owner = report.rowOwner().instance;
    {
        const RFDataWork work(owner, RFDataWork::Kind::leavesSource);
        // Without sort keys there is no need to fetch the rest. With them, rows still to come
        // would be missing from the order.
        if (!owner.columns->sortKeys.empty() && !rfRetrieveRemainingRows(instance))
            return RF_FAILED;
        if (!rfRearrange(owner, work, [&] { return rfSortRows(owner, &work); }))
            return 0;
    }
    // By now the work has ended with its block; only then do the others hear of the new order and
    // the report goes to its top.
    instance.stopIfEnded();
    rfInstanceRowsChanged(instance, {RFRowsChange::ordered});
    rfGoToTop(instance);
    return 1;
}

int RFRowframe::Sort() {
    try {
        return rfSort(*this);
    } catch (const RFGivenUp&) {
        // Callers of this method get a code instead of the exception that rfSort lets through.
        return RF_FAILED;
    }
}

// Copies everything at once, so it has to be made before another order or filter is set. The owner
// is held by reference and must outlive this object.
RFArrangement::RFArrangement(RFRowframe& report)
    : m_owner(report.rowOwner()), m_sortKeys(m_owner.instance.columns->sortKeys),
      m_condition(m_owner.instance.columns->filtered.condition),
      m_isConditionNew(m_owner.instance.columns->filtered.isChanged),
      m_comparesTextBinary(m_owner.instance.columns->comparesTextBinary),
      m_sort(m_owner.table ? m_owner.table->sort : std::u16string()),
      m_filter(m_owner.table ? m_owner.table->filter : std::u16string()) {}

int RFArrangement::tryOthers(const std::function<int()>& work) {
    try {
        const int result = work();
        // Only a negative result brings the old settings back; 0, with which a sort says that it
        // had nothing to do, keeps the new ones. Rows are not moved back here.
        if (result < 0)
            restore();
        return result;
    } catch (const RFGivenUp&) {
        restore();
        throw;
    }
}

void RFArrangement::restore() {
    RFColumnTable& table = *m_owner.instance.columns;
    table.sortKeys = m_sortKeys;
    table.filtered.condition = m_condition;
    table.filtered.isChanged = m_isConditionNew;
    table.comparesTextBinary = m_comparesTextBinary;
    if (!m_owner.table)
        return;
    m_owner.table->sort = m_sort;
    m_owner.table->filter = m_filter;
}
