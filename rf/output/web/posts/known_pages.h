// The pages that a report has made lately. It has the changes that they tell of, or has saved them or given them up
// since: whoever goes back to one of them, or has it in another tab, brings nothing of that once more.
#pragma once

#include "rf/engine/rows/changes/receipts.h"
#include "rf/output/web/posts/posted_rows.h"

class RFKnownPages {
public:
    static RFKnownPages& of(RFInstance&);
    explicit RFKnownPages(RFInstance& instance) : m_instance(instance) {}

    // A page of the rows as they are now.
    void add(int32_t generation);
    // Where new rows stood on it, which no key tells, by their numbers there. Nothing for the page of another report.
    using NewRows = std::map<int, RFPostedRows::Seen>;
    std::optional<NewRows> newRowsOf(int32_t generation);

    // When a host reads the rows anew, the changes are gone, and pages shall bring them back. Not so when a browser has
    // asked for that.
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
