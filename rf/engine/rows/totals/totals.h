// Totals and groups of a report. A total is computed when somebody first asks for it, over all rows, a page, each group
// of a level or the rows of one object, and again only after the rows changed.
#pragma once

#include "rf/engine/expr/node.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/row_memory.h"
#include "rf/engine/rows/totals/aggregate.h"

#include <deque>
#include <optional>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

class RFDataWork;
struct RFInstance;

class RFTotals {
public:
    explicit RFTotals(RFInstance& instance);
    ~RFTotals();

    // The value of a bound total as seen from a row of the primary buffer; valid until the rows change. Null for a
    // total that depends on itself.
    RFValueView value(const RFAggregate& total, int row);

    void markStale();
    void rowsChanged(const RFRowsEvent& event);
    // Groups the rows again after all of them were sorted or filtered, before any host hears of that: another thread
    // may still end the work.
    void regroup(const RFDataWork& work);
    bool mayHaveOtherGroups() const { return m_groupsAreStale; } // since the groups were found last
    void pageChanged();                                          // other rows are on the page now
    void setPagesOnSheet(int pages);                             // see RFSheetTotals

    // For RFObjectRows
    void setObjectRows(std::span<const int> rows);
    // Whether totals of these rows that were asked for since the last call had only nulls to add up, and whether any
    // had values.
    struct ObjectAnswers {
        bool hadNothing = false, hadValues = false;
    };
    ObjectAnswers takeObjectAnswers() { return std::exchange(m_objectAnswers, {}); }

    // Finds where groups begin and end and notes it in the layout of the rows. With sorting, groups that have an order
    // of their own are put into it first, rows and all.
    enum class GroupOrder { keep, sort };
    void rebuildGroups(GroupOrder order, const RFDataWork* work = nullptr);
    // The same, but only after rows changed.
    void refreshGroups(GroupOrder order);
    int groupCount(int level) const;
    RFRowRange group(int level, int index) const;
    int groupOfRow(int level, int row) const;
    RFRowRange rowsOfPage() const; // on a screen, in a browser or on paper

private:
    enum class State : uint8_t { stale, computing, ready };
    struct Slot {
        State state = State::stale;
        std::weak_ptr<const RFAggregate> total; // another one may have taken the place since
        std::vector<RFValueView> values;        // one for each range of rows; of a running sum one for each row
        int firstRow = 0;
        bool isOfNothing = false; // all values were null; for the rows of an object
        RFRowMemory texts;
        std::unordered_map<int, RFTotalParts> parts; // of each range that is long enough to have several

        // When the total depends on nothing but columns, changed rows wait here until somebody asks for it again.
        std::optional<std::vector<int>> columns;
        std::vector<int> changedRows;

        bool isCurrent(const RFAggregate& of) const { return state == State::ready && total.lock().get() == &of; }
        void setValue(size_t index, const RFValue& value);
    };
    // The totals of one kind of range. Computing one may ask for others.
    struct Results {
        std::deque<Slot> slots;
        void markStale();
        void itemChanged(int row, int column);
    };

    Results& resultsOf(int range);
    std::vector<RFRowRange> rangesOf(int range) const;
    int rangeOfRow(int range, int row) const; // among rangesOf(range)
    void compute(const RFAggregateLists::List& known, const RFAggregate& total, Results& results);
    void takeChangedRows(const RFAggregate& total, Slot& slot);
    RFValueView runningSum(const RFAggregate& total, const Slot& slot, int row) const;
    void findGroups(const RFDataWork* work);
    bool hasOtherGroups(int row, int column);
    void sortGroups(const RFDataWork* work);

    RFInstance& m_instance;
    Results m_report, m_page, m_object;
    std::deque<Results> m_groups;
    int m_pagesOnSheet = 1;
    std::span<const int> m_objectRows;
    ObjectAnswers m_objectAnswers;
    std::vector<std::vector<int>> m_groupStarts;    // by level: the first row of each group
    std::optional<std::vector<int>> m_groupColumns; // on which alone it depends where groups begin
    bool m_groupsAreStale = true;
    bool m_isRegrouped = false; // the next event of sorted rows needs no new groups
};
