// Searching by example. In query mode a report shows rows of criteria in the place of its data, which wait unchanged
// meanwhile. The texts of those rows are all there is to know: they stay when the mode is left, and become conditions
// of every retrieve (criteria_sql.h).
#pragma once

#include "rf/engine/query/criterion.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/operations/required_item.h"
#include "rf/engine/rows/store/code_table.h"

#include <functional>
#include <span>

class RFColumnGob;
struct RFAttribute;

class RFQueryMode {
public:
    static constexpr int kCriteriaRows = 24;

    explicit RFQueryMode(RFInstance& instance);
    ~RFQueryMode();
    static RFQueryMode& of(RFInstance& instance) { return instance.states.of<RFQueryMode>(instance); }
    static const RFQueryMode* find(const RFInstance& instance) { return instance.states.find<RFQueryMode>(); }

    // Switching (query_mode.cpp). Hosts hear of the new current item, and may destroy the report.
    static bool takesCriteria(const RFInstance&); // whether its style and its select allow criteria
    static bool CanChange(const RFInstance&);
    bool Toggle(); // false when it is refused
    bool ToggleSortRow();
    bool Clear();
    bool hasSortRow() const { return m_hasSortRow; }
    bool sortsByName = false;
    bool findsParts = false; // a text that is typed alone finds all that have it, in small letters or capitals

    // The cells, also while the mode is off (criteria.cpp). Rows count from 0 and include the sort row.
    int firstCriteriaRow() const { return m_hasSortRow ? 1 : 0; }
    int rowCount() const;
    std::optional<std::u16string_view> text(int row, int column) const; // nothing: never typed in
    std::optional<RFCriterion> criterion(int row, int column) const;
    bool isShown(int column) const; // criteria of columns that are not shown do not count
    // A date or time, typed in the order in which the column shows it.
    std::optional<RFValue> momentOf(std::u16string_view text, int column) const;
    int CriteriaRowCount() const; // up to the last one in use; at least one
    // Numbers as in SQL. False when it is no criterion there.
    bool SetCriteria(std::u16string_view text, int column, int row);
    bool AcceptCriteriaText(std::u16string text, int column, int row); // see rfAcceptCriteriaText
    // A required column needs an "=", which "or" must not weaken by another comparison.
    std::optional<RFRequiredItem> FindRequired(int fromRow, int fromColumn) const; // counted from 1
    // Tabs between the cells, a row a line, numbers, days and times as in SQL; empty when nothing is typed.
    std::u16string criteriaText() const;
    void loadCriteriaText(std::u16string_view text);

    // For a new table definition: criteria follow their columns by name.
    void takeCriteriaFrom(RFColumnTable& old);
    void forgetParkedLayout(); // the data rows, or what places them, changed while they were waiting

    // What ":name" may mean in a criterion: the names that may be typed, when they are limited, and in a nested report
    // the items of its parent.
    std::optional<std::vector<std::u16string>> knownNames;
    std::function<std::optional<RFValue>(std::u16string_view name)> parentItem;

    std::u16string savedCriteria; // what the criteria dialog starts with

private:
    friend class RFDataRows;
    struct Parked;

    bool isFree() const;
    void exchangeRows();
    void makeRows();
    void showRows();
    void store(std::u16string_view text, int column, int row);
    std::u16string asTyped(std::u16string_view text, int column) const;
    std::u16string asKept(std::u16string_view typed, int column) const;
    std::u16string titleOf(int column) const;
    std::optional<RFCriterion> read(std::u16string_view typed, int column) const;
    bool mayName(std::u16string_view name, int column) const;
    bool hasSoundMoments(const RFCriterion&, int column) const;
    bool isAccepted(std::u16string_view text, int column, int row) const;
    // The row that breaks the rule of a required column. `instead` takes the place of the criterion in `row`.
    std::optional<int> CheckRequired(int column, int row = -1, const std::optional<RFCriterion>& instead = {}) const;

    RFInstance& m_instance;
    const std::unique_ptr<Parked> m_parked;
    bool m_hasSortRow = false;
    int m_suspensions = 0;
};

// While it lives a report has its data rows, also in query mode, and so has the report that owns them. What a window
// shows does not change.
class RFDataRows {
public:
    explicit RFDataRows(const RFInstance& instance);
    ~RFDataRows();
    RFDataRows(const RFDataRows&) = delete;

private:
    RFInstance* m_suspended = nullptr;
    uint32_t m_changeCount = 0;
};

// Puts a typed or imported text into its cell, with the events of an item. Rows count from 1. False when refused.
bool rfAcceptCriteriaText(RFRowframe&, std::u16string_view text, int column, int row);

// How a cell is edited, for a row from 0: the sort row by a list, some columns by plain text whatever their style.
bool rfIsQuerySortRow(const RFInstance&, int row);
bool rfInstanceUsesQueryPlainEdit(const RFInstance&, const RFColumnGob&, int row); // true for the sort row, too
const RFCodeTable& rfQuerySortChoices();

std::span<const RFAttribute> rfQueryAttributes(); // querymode, querysort, queryclear
