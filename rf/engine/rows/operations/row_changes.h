// What happens to the rows of a report, and who hears of it.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"

#include <functional>

enum class RFRowsChange {
    replaced, // all of them: retrieved, reset, shared, merged
    ordered,  // sorted or filtered
    moved,    // by hand: groups with an order of their own do not take them back
    inserted,
    deleted,
    itemChanged,
};

struct RFRowsEvent {
    RFRowsChange change = RFRowsChange::replaced;
    int row = -1;   // from 0; -1 when several rows changed
    int column = 0; // of a changed item
};

// Where the row stands now that stood at an index before, both from 0. kBackToTop starts anew with the first item.
using RFRowFollower = std::function<int(int row)>;
inline constexpr int kBackToTop = -1;
inline int rfBackToTop(int) {
    return kBackToTop;
}

// To be called after the rows of a report changed. Every report that shows them gets its totals and groups right again,
// moves its current row as the follower says (without one it keeps its number), is painted again, and tells its host
// when it has another current item. Throws when a host destroyed this report.
void rfInstanceRowsChanged(RFInstance& instance, const RFRowsEvent& event, const RFRowFollower& follow = {});

// The same in two steps, for an operation that changes the rows of several reports.
class RFRowsNews {
public:
    explicit RFRowsNews(const RFInstance& origin) : m_origin(origin) {}
    void add(RFInstance& instance, const RFRowsEvent& event, const RFRowFollower& follow);
    void tellHosts() const;

private:
    // A report with another current item than its host knows of.
    struct Moved {
        RFInstance& instance;
        int row, column; // as they were
    };
    const RFInstance& m_origin;
    std::vector<Moved> m_moved;
};

// Deleted or filtered rows came or went: only what counts them shows it.
void rfInstanceHiddenRowsChanged(RFInstance& instance);

// The reports that show the rows, but do not own them, have none from now on. No host hears of it.
void rfDismissPeers(RFRowStore& rows);

// Held while rows are compared, filtered or added up. Host functions in expressions may do anything meanwhile: rows are
// then neither added, removed nor reordered; texts and layouts stay where they are, even if the report goes.
class RFRowPass {
public:
    explicit RFRowPass(RFColumnTable& table);
    ~RFRowPass();
    RFRowPass(const RFRowPass&) = delete;

private:
    std::shared_ptr<RFShownRows> m_rows;
};
