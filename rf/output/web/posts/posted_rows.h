// The rows and values that a posted context means.
#pragma once

#include "rf/engine/rows/store/column_table.h"
#include "rf/output/web/page_context.h"

#include <map>
#include <unordered_map>

// As the context writes it, else as people of the report's region do. Nothing when there is no such column, or the
// text is no value of it.
std::optional<RFValue> rfPostedValue(const RFColumnTable&, const RFActionChange::Item&);

// Takes one more value into a digest.
uint64_t rfMixedDigest(uint64_t digest, const RFValueView&);

// Finds rows by the values that they were retrieved with: in one pass for all entries of a context.
class RFPostedRows {
public:
    static constexpr int kNone = -1, kBadKeys = -5;

    RFPostedRows(const RFInstance& instance, const RFActionContext& context)
        : m_instance(instance), m_context(context) {}

    // From 0. Of rows with equal keys the one with the posted number, else the first. No keys find no row.
    int FindRow(const RFActionChange&, RFBufferKind = RFBufferKind::primary);

    // Where a row was seen. Others may have come and gone since.
    struct Seen {
        int32_t id = 0;
        int index = 0;
    };
    static int findAgain(const RFDataBuffer& rows, Seen seen) { return rows.FindRowById(seen.id, seen.index); }

private:
    struct Key {
        std::vector<int> columns;
        std::vector<RFValue> values;
        uint64_t hash = 0;
    };
    using Index = std::unordered_map<uint64_t, std::vector<Seen>>;
    std::optional<Key> keyOf(const RFActionChange&) const;
    const Index& indexFor(const Key&, const RFDataBuffer&);

    const RFInstance& m_instance;
    const RFActionContext& m_context;
    std::map<std::pair<RFBufferKind, std::vector<int>>, Index> m_indexes;
};
