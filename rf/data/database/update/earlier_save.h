// A host may save the same rows twice in one transaction. During the second update, the rows count as retrieved with
// the values that the first one has written.
#pragma once

#include "rf/engine/rows/store/blob_cell.h"
#include "rf/engine/rows/store/column_table.h"

class RFEarlierSave {
public:
    RFEarlierSave(RFColumnTable& columns, const RFWrittenRows::Target& target, const ShrDbKeptPiece& piece);
    ~RFEarlierSave(); // the rows are marked as modified again, until the host commits
    RFEarlierSave(const RFEarlierSave&) = delete;

    // Whether the earlier save has written the row as it is now.
    bool has(const RFRow& row) const { return m_isWritten.contains(row.id); }

private:
    struct Kept {
        RFRow& row;
        RFFlags<RFRowFlag> flags;
        RFItem* originals;
        std::vector<std::pair<int, RFBlobCell>> blobs;
        std::unordered_set<int> changedSince; // columns that differ from what was written
    };
    void countAsRetrieved(RFDataBuffer& buffer, int index, const RFRowVersion& version);
    void putBack(const Kept& kept);

    RFColumnTable& m_columns;
    std::unordered_set<int32_t> m_isWritten; // by ids
    std::vector<Kept> m_kept;
};
