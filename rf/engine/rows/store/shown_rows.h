// Rows as one report shows them: the store that they lie in, which other reports may show as well, and the report's own
// layout of each.
#pragma once

#include "rf/engine/rows/store/row_layout.h"
#include "rf/engine/rows/store/row_store.h"

#include <bit>
#include <vector>

class RFShownRows {
public:
    explicit RFShownRows(std::shared_ptr<RFRowStore> store = std::make_shared<RFRowStore>());
    ~RFShownRows();
    RFShownRows(const RFShownRows&) = delete;

    const std::shared_ptr<RFRowStore> store;

    // The reference stays valid when other rows are added.
    RFRowLayout& layout(const RFRow& row) {
        if (RFRowLayout* known = findLayout(row))
            return *known;
        makeLayouts();
        return *findLayout(row);
    }
    // Nothing for a row that nobody has laid out yet.
    RFRowLayout* findLayout(const RFRow& row) {
        const size_t place = size_t(row.place) + kFirstBlock, block = size_t(std::bit_width(place / kFirstBlock)) - 1;
        const size_t index = place - (kFirstBlock << block);
        return block < m_blocks.size() && index < m_blocks[block].size() ? &m_blocks[block][index] : nullptr;
    }
    bool isSelected(const RFRow& row) {
        const RFRowLayout* layout = findLayout(row);
        return layout && layout->isSelected;
    }
    void forget(const RFRow& row); // to be called when the row is destroyed
    void forgetAll() { m_blocks.clear(); }

    size_t bytesUsed() const;

private:
    void makeLayouts();

    // By place of the row. Each block has room for twice as many as the one before it, and never moves.
    static constexpr size_t kFirstBlock = 8;
    std::vector<std::vector<RFRowLayout>> m_blocks;
};
