/*
 * Keeps one report's layouts beside a store of rows that reports can share, and is registered with
 * that store from construction to destruction. Layouts are made for all places of the store at
 * once, in blocks that findLayout reaches by a row's place.
 */
#include "rf/engine/rows/store/shown_rows.h"

#include "platform/process/large_pages.h"

RFShownRows::RFShownRows(std::shared_ptr<RFRowStore> rows) : store(std::move(rows)) {
    store->addShown(*this);
}

RFShownRows::~RFShownRows() {
    store->removeShown(*this);
}

void RFShownRows::forget(const RFRow& row) {
    if (RFRowLayout* layout = findLayout(row))
        *layout = {};
}

size_t RFShownRows::bytesUsed() const {
    size_t count = 0;
    for (const std::vector<RFRowLayout>& block : m_blocks)
        count += block.size();
    return store->bytesUsed() + count * sizeof(RFRowLayout);
}

// Makes the layouts of all rows at once, for rows are laid out together.
void RFShownRows::makeLayouts() {
    size_t missing = size_t(store->placeCount());
    for (size_t number = 0; missing > 0; ++number) {
        const size_t most = kFirstBlock << number;
        if (number == m_blocks.size()) {
            std::vector<RFRowLayout>& made = m_blocks.emplace_back();
            // Room for the whole block is reserved first, so the resize below does not move
            // layouts that are referred to. 30 places fill 8, 16 and 6 entries.
            made.reserve(most);
            cvPreferLargePages(made.data(), most * sizeof(RFRowLayout));
        }
        const size_t count = std::min(missing, most);
        if (count > m_blocks[number].size())
            m_blocks[number].resize(count);
        missing -= count;
    }
}
