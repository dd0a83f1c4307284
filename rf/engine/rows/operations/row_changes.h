// What happens to the rows of a report, and who hears of it.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"

#include <functional>

enum class RFRowsChange {
    replaced, // all of them: retrieved, reset, shared, merged
    ordered,  // sorted or filtered: see rfGoToTop
    moved,    // by a user or the host: groups are not sorted again
    inserted,
    deleted,
    itemChanged,
};

struct RFRowsEvent {
    RFRowsChange change = RFRowsChange::replaced;
    int row = -1;   // from 0; -1 when several rows changed
    int column = 0; // of a changed item
    int heir = -1;  // becomes the current row when its record has gone; -1: the one that stands there now
};

// To be called after the rows of a report changed. Every report that shows them gets its totals and groups right again,
// stays with its current record, is painted again, and tells its host when another one has become the current one.
// Throws when a host destroyed this report.
void rfInstanceRowsChanged(RFInstance& instance, const RFRowsEvent& event);

// The same in two steps, for an operation that changes the rows of several reports.
class RFRowsNews {
public:
    explicit RFRowsNews(const RFInstance& origin) : m_origin(origin) {}
    void add(RFInstance& instance, const RFRowsEvent& event);
    void tellHosts() const;

private:
    const RFInstance& m_origin;
    std::vector<RFInstance*> m_shown; // reports that may have another current item than their hosts know of
};

// Visits each report that shows the rows, except those in query mode. When a host ends one of them meanwhile, the
// others are still visited.
void rfForEachReport(const std::shared_ptr<RFRowStore>& rows, const std::function<void(RFRowframe&)>& visit);

// To be called after deleted or filtered rows came or went. Only objects that count such rows are painted again.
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
