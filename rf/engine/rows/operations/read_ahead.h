// Passes over many rows wait for memory more than for anything else: rows lie where they were made, not in the order in
// which they are shown. This asks for the items that an expression will read some rows before it reads them.
#pragma once

#include "rf/engine/expr/node.h"
#include "rf/engine/rows/store/data_buffer.h"

#include <span>

class RFReadAhead {
public:
    explicit RFReadAhead(const RFDataBuffer& rows) : m_rows(rows) {}
    void add(const RFExprNode& tree);

    void at(int row) const {
        if (m_rows.isRow(row + kRows))
            __builtin_prefetch(&m_rows.row(row + kRows).flags);
        for (const Item& item : m_items) {
            if (m_rows.isRow(row + kRows))
                __builtin_prefetch(&m_rows.row(row + kRows).item(item.column));
            // The item itself has arrived by now and says where its text is.
            if (item.isText && m_rows.isRow(row + kRows / 2))
                __builtin_prefetch(m_rows.row(row + kRows / 2).item(item.column).textAddress());
        }
    }
    // For rows that are read in the order of a list.
    void at(std::span<const int> rows, size_t index) const {
        constexpr size_t kAhead = 8;
        if (index + kAhead < rows.size())
            at(rows[index + kAhead] - kRows);
    }

private:
    static constexpr int kRows = 32;
    struct Item {
        int column;
        bool isText;
    };

    const RFDataBuffer& m_rows;
    std::vector<Item> m_items;
};
