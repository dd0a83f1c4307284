// What the database had of the rows when a page was made, as digests. The page brings them back, so that a report that
// is loaded anew for its changes does not overwrite what somebody else has saved meanwhile.
#pragma once

#include "rf/output/web/page_context.h"

#include <unordered_map>

// "(Seen '...')", with the changes that are not saved yet and the rows of the page; nothing when the update does not
// look at values.
void rfAppendSeenRows(RFMarkup&, RFInstance&);

class RFSeenRows {
public:
    RFSeenRows(const RFInstance&, std::u16string_view text);
    // Also true for a row that the page did not tell of. Of an edit only columns count that the update will compare.
    bool isAsSeen(const RFRow&, const RFActionChange&) const;

    // See RFRowIdentity.
    std::vector<int> keys;
    std::vector<std::vector<int>> compared;

private:
    const RFInstance& m_instance;
    std::unordered_map<std::u16string_view, std::u16string_view> m_rows; // digests by that of the key
};

// How the rows that wait to be saved stood in the database when they were read. What was allowed in them then still is,
// unless somebody has changed them since.
class RFRowsAsRead {
public:
    explicit RFRowsAsRead(const RFInstance&);
    bool isSame(const RFRow&) const; // of those that were read since

private:
    uint64_t digestOf(const RFRow&, bool ofKey) const;

    const RFInstance& m_instance;
    std::unordered_map<uint64_t, uint64_t> m_rows; // digests by that of the key
};
