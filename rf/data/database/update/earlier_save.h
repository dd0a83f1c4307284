// What a host's transaction has of the rows already, when it saves them twice. For the length of an update they count
// as retrieved from there.
#pragma once

#include "rf/engine/rows/store/blob_cell.h"
#include "rf/engine/rows/store/column_table.h"

class RFEarlierSave {
public:
    RFEarlierSave(RFColumnTable& columns, const RFWrittenRows::Target& target, const ShrDbKeptPiece& piece);
    ~RFEarlierSave(); // for their host the rows are as changed as before
    RFEarlierSave(const RFEarlierSave&) = delete;

    // As it is now.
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
