// Which stored rows the changes from an editing copy may name: those that this report has retrieved itself, and saved
// since. One that got its rows in another way cannot know, and takes all.
#pragma once

#include "rf/engine/rows/store/column_table.h"

#include <functional>
#include <unordered_map>
#include <unordered_set>

class RFKnownRows { // among the states of a report
public:
    using StoredValues = std::function<RFValueView(int column)>;
    static constexpr std::u16string_view kNotListed =
        u"The row is not in this list, or no longer, and nothing was saved of it";

    // With the last receipt from before the retrieve (receipts.h).
    void beginAnew(bool areRetrieved, uint64_t receipt = 0) {
        *this = {}, m_areRetrieved = areRetrieved, m_receipt = receipt;
    }
    bool areRetrieved() const { return m_areRetrieved; }
    bool areRetrievedAfter(uint64_t receipt) const { return m_areRetrieved && receipt != 0 && receipt <= m_receipt; }
    bool has(RFColumnTable&, const StoredValues&);
    // Which of these rows the database does not have. Others may have come into the select since the report has
    // retrieved, and are known then.
    std::vector<bool> findGone(RFColumnTable&, const std::vector<StoredValues>&);
    void readKeys(RFColumnTable&);
    int32_t idOf(size_t key) const; // as readKeys has found it last
    // An editing copy says that the database has this row.
    void noteClaimed(const RFRow& row) {
        if (m_areRetrieved)
            m_claimed.insert(row.id);
    }
    bool isClaimed(const RFRow& row) const { return m_claimed.contains(row.id); }
    // By which rows are told apart, as a digest: the values of the key columns; of all when there are none.
    static size_t keyOf(const RFColumnTable&, const StoredValues&);

private:
    bool m_areRetrieved = false;
    uint64_t m_receipt = 0;
    // The ids of rows by their keys, once somebody asked for another row than the one with its id. Some have had their
    // keys before, and 0 stands for those that are not here.
    std::unordered_map<size_t, int32_t> m_keys;
    std::unordered_set<int32_t> m_claimed; // by their ids
    uint32_t m_rowChanges = 0;             // of the report, when the keys were read
    uint64_t m_life = 0;                   // of the rows that there were then
    int32_t m_lastRow = 0;
};
