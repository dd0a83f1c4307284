// The rows and values that a posted context means.
#pragma once

#include "rf/engine/rows/store/column_table.h"
#include "rf/output/web/page_context.h"

#include <list>
#include <map>
#include <unordered_map>

// Reads a value as the context writes it, or else as people of the report's region do. Nothing when there is no such
// column, or the text is no value of it.
std::optional<RFValue> rfPostedValue(const RFColumnTable&, const RFActionChange::Item&);

// Takes one more value into a digest.
uint64_t rfMixedDigest(uint64_t digest, const RFValueView&);

// Finds the rows that the entries of a context mean: in one pass over the rows for all of them. Rows come and go
// meanwhile.
class RFPostedRows {
public:
    static constexpr int kNone = -1, kBadKeys = -5;

    RFPostedRows(const RFInstance& instance, const RFActionContext& context);

    // From 0. Of rows with equal keys the one with the posted number, else the first. No keys find no row.
    int FindRow(const RFActionChange&, RFBufferKind = RFBufferKind::primary);
    // Of the shown rows. -1 for one that has gone, or that came after the first question.
    int findById(int32_t id);

    // Where a row was seen.
    struct Seen {
        int32_t id = 0;
        int index = 0;
    };
    static int findAgain(const RFDataBuffer& rows, Seen seen) { return rows.FindRowById(seen.id, seen.index); }

private:
    struct Key {
        std::vector<RFValue> values;
        uint64_t hash = 0;
    };
    using Index = std::unordered_map<uint64_t, std::list<Seen>>;
    std::optional<Key> keyOf(const RFActionChange&) const;
    Index& indexOf(const RFDataBuffer&);
    int findNear(const RFDataBuffer&, Seen);

    const RFInstance& m_instance;
    const RFActionContext& m_context;
    std::vector<int> m_keys; // the columns that each page names
    std::map<RFBufferKind, Index> m_indexes;
    std::optional<std::unordered_map<int32_t, int>> m_places; // by id
    int m_moved = 0; // how far the last row stood from where it was seen: the next one has moved as far
};
