// The pages that a report has made lately. When an older one is posted, from another tab or after going back, its
// changes are not made again: the report has them, or has saved or dropped them since.
#pragma once

#include "rf/engine/rows/changes/receipts.h"
#include "rf/output/web/posts/posted_rows.h"

class RFKnownPages {
public:
    static RFKnownPages& of(RFInstance&);
    explicit RFKnownPages(RFInstance& instance) : m_instance(instance) {}

    // A page of the rows as they are now.
    void add(int32_t generation);
    // Where new rows stood on that page, by their numbers there, as they have no keys yet. Nothing for the page of
    // another report.
    using NewRows = std::map<int, RFPostedRows::Seen>;
    std::optional<NewRows> newRowsOf(int32_t generation);

    // After a host's own retrieve the pages are forgotten, so that they bring their changes back. After a retrieve that
    // a browser has asked for they stay known, and the changes are dropped.
    bool areOfTheseRows() const;
    void followRetrieve();

private:
    struct Page {
        uint64_t life = 0; // of the rows that it shows
        NewRows newRows = {};
    };
    static constexpr size_t kMost = 100;
    RFInstance& m_instance;
    RFNewest<int32_t, Page, kMost> m_pages;
    uint64_t m_life = 0;
};
