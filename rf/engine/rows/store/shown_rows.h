// Rows as one report shows them: the store that they lie in, which other reports may show as well, and the report's own
// layout of each.
#pragma once

#include "rf/engine/rows/store/row_layout.h"
#include "rf/engine/rows/store/row_store.h"

class RFShownRows {
public:
    explicit RFShownRows(std::shared_ptr<RFRowStore> store = std::make_shared<RFRowStore>());
    ~RFShownRows();
    RFShownRows(const RFShownRows&) = delete;

    const std::shared_ptr<RFRowStore> store;

    RFRowLayout& layout(const RFRow& row) {
        if (size_t(row.place) >= m_layouts.size())
            makeLayouts();
        return m_layouts[size_t(row.place)];
    }
    // Nothing for a row that nobody has laid out yet.
    RFRowLayout* findLayout(const RFRow& row) {
        return size_t(row.place) < m_layouts.size() ? &m_layouts[size_t(row.place)] : nullptr;
    }
    bool isSelected(const RFRow& row) {
        const RFRowLayout* layout = findLayout(row);
        return layout && layout->isSelected;
    }
    void forget(const RFRow& row); // it goes
    void forgetAll() { m_layouts = std::vector<RFRowLayout>(); }

    size_t bytesUsed() const { return store->bytesUsed() + m_layouts.size() * sizeof(RFRowLayout); }

private:
    void makeLayouts();

    std::vector<RFRowLayout> m_layouts; // by place of the row
};
