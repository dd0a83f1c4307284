#include "rf/engine/rows/store/shown_rows.h"

#include "platform/large_pages.h"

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

// For all rows at once: whoever lays out one does so with the others.
void RFShownRows::makeLayouts() {
    const size_t count = size_t(store->placeCount());
    if (count > m_layouts.capacity()) {
        m_layouts.reserve(std::max(count, m_layouts.capacity() * 3 / 2));
        cvPreferLargePages(m_layouts.data(), m_layouts.capacity() * sizeof(RFRowLayout));
    }
    m_layouts.resize(count);
}
