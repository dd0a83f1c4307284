// What people ask for on live pages: criteria, and an order. Each page carries both along, so that a report that is
// loaded anew to answer it comes to the same rows.
#pragma once

#include "rf/output/web/page_context.h"

struct RFPageRequest {
    static RFPageRequest& of(RFInstance&);

    bool hasSort = false, hasCriteria = false; // that come from a page
    std::u16string retrievedBy;                // the criteria of the rows, as entries of the context
};

// Criteria that are in force, as entries of the context; nothing when no page has posted any.
std::u16string rfPostedCriteriaText(RFInstance&);
void rfAppendPageRequest(RFMarkup&, RFInstance&);
// An entry "Query" or "QuerySort". Turns query mode on. False when it is refused.
bool rfAcceptPostedCriteria(RFInstance&, const RFActionChange&);
