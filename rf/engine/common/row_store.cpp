/*
 * Keeps the rows of a report in memory taken from m_memory, each row in one block with its items
 * behind it. Items are made from value views and hold small values themselves, while texts lie in
 * blocks of their own. Whoever drops an item must therefore release it under its column type. A
 * row may also carry a second array with original values. When the column types change, every row
 * is rebuilt in a new block.
 */
#include "rf/engine/common/row_store.h"

#include <algorithm>

RFRow* RFRowStore::makeRow() {
    std::byte* memory = m_memory.allocate(rowSize());
    RFRow* row = new (memory) RFRow;
    // Entry 0 of m_columns is no column, so columns count from 1 and there is one item fewer than
    // entries.
    std::uninitialized_fill_n(&row->item(1), m_columns.size() - 1, RFItem());
    row->id = ++m_lastId;
    // One report needs no array here; with three reports the row gets two peer layouts.
    if (m_reportCount > 1)
        row->peerLayouts = std::make_unique<RFRowLayout[]>(m_reportCount - 1);
    return row;
}

void RFRowStore::destroyRow(RFRow* row) {
    // Originals and texts are reached through the row, so they go before its destructor runs and
    // its block is released.
    dropOriginals(*row);
    for (int column = 1; column < int(m_columns.size()); column++)
        releaseItem(row->item(column), m_columns[column]);
    row->~RFRow();
    m_memory.release(static_cast<std::byte*>(static_cast<void*>(row)), rowSize());
}

void RFRowStore::reset() {
    for (Rows& rows : m_rows) {
        for (RFRow* row : rows)
            row->~RFRow(); // items need no farewell: their memory goes at once
        // Swapping with an empty list gives back the capacity as well, which clear() would not do.
        Rows().swap(rows);
    }
    // Must follow the destructors above, since the rows lie in this memory. Ids start again from 1
    // afterwards.
    m_memory.reset();
    m_lastId = 0;
}

RFItem RFRowStore::makeItem(const RFValueView& value) {
    RFItem item;
    if (value.isNull())
        return item;
    // A fresh item stands for null. Size 0 makes it a value, and texts store their length here
    // further down.
    item.size = 0;
    switch (value.type) {
    case RFValueType::number:
        std::memcpy(item.data, &value.number, sizeof(value.number));
        break;
    case RFValueType::datetime:
    case RFValueType::date:
    case RFValueType::time:
        std::memcpy(item.data, &value.dateTime, sizeof(value.dateTime));
        break;
    case RFValueType::decimal:
        // A decimal takes up the whole item, size field included, so it replaces the item instead
        // of being copied into its data.
        return value.decimal.isNull() ? item = RFItem() : std::bit_cast<RFItem>(value.decimal);
    case RFValueType::real:
        std::memcpy(item.data, &value.real, sizeof(value.real));
        break;
    case RFValueType::longInteger:
    case RFValueType::unsignedLong:
        std::memcpy(item.data, &value.longInteger, sizeof(value.longInteger));
        break;
    case RFValueType::string:
    case RFValueType::timestamp: {
        std::byte* text = nullptr;
        // Empty text allocates nothing and keeps a null pointer with size 0, which releaseItem
        // leaves alone.
        if (!value.text.empty()) {
            text = m_memory.allocate(value.text.size() * sizeof(char16_t));
            std::memcpy(text, value.text.data(), value.text.size() * sizeof(char16_t));
        }
        std::memcpy(item.data, &text, sizeof(text));
        // Counted in characters: "abc" gives 3 and takes 6 bytes, so releaseItem has to multiply
        // again.
        item.size = uint32_t(value.text.size());
        break;
    }
    default:
        return RFItem();
    }
    return item;
}

// The type must be the one the item was made with: the item does not say itself whether its data
// is a pointer to text.
void RFRowStore::releaseItem(RFItem& item, RFValueType type) {
    if (rfIsText(type) && !item.isNull() && item.isKept() && item.size > 0) {
        std::byte* text;
        std::memcpy(&text, item.data, sizeof(text));
        m_memory.release(text, item.size * sizeof(char16_t));
    }
    item = RFItem();
}

void RFRowStore::makeOriginals(RFRow& row) {
    if (row.originals)
        return;
    size_t count = m_columns.size() - 1;
    std::byte* memory = m_memory.allocate(count * sizeof(RFItem));
    row.originals = static_cast<RFItem*>(static_cast<void*>(memory));
    // Not kept differs from null: null can be an original value, while this mark says that none
    // was saved for the column. Index 0 belongs to column 1.
    std::uninitialized_fill_n(row.originals, count, RFItem::notKept());
}

void RFRowStore::dropOriginals(RFRow& row) {
    if (!row.originals)
        return;
    size_t count = m_columns.size() - 1;
    for (size_t i = 0; i < count; i++)
        releaseItem(row.originals[i], m_columns[i + 1]);
    m_memory.release(static_cast<std::byte*>(static_cast<void*>(row.originals)), count * sizeof(RFItem));
    row.originals = nullptr;
}

// Rows move to new blocks, so pointers and references to rows or items from before the call are no
// longer valid. The list needs its unused entry 0, or the counts below would wrap around.
void RFRowStore::setColumns(std::vector<RFValueType> types) {
    if (types == m_columns)
        return;
    std::vector<RFValueType> oldTypes = std::exchange(m_columns, std::move(types));
    size_t oldCount = oldTypes.size() - 1, newCount = m_columns.size() - 1;
    // Reckoned by hand from the old count, because m_columns has already been replaced and
    // rowSize() goes by the new columns.
    size_t oldRowSize = sizeof(RFRow) + oldCount * sizeof(RFItem);

    // Items keep their places as far as both have the column in the same type; texts move by their pointers.
    auto carryOver = [&](RFItem* from, RFItem* to, RFItem empty) {
        // Runs to the larger count, so that dropped columns are released and added ones filled.
        // From (number, string) to (number, date, time), column 1 is carried over, the text of
        // column 2 is released, and columns 2 and 3 start empty.
        for (size_t i = 0; i < std::max(oldCount, newCount); i++) {
            bool stays = i < oldCount && i < newCount && oldTypes[i + 1] == m_columns[i + 1];
            if (i < oldCount && !stays)
                releaseItem(from[i], oldTypes[i + 1]);
            if (i < newCount)
                new (&to[i]) RFItem(stays ? from[i] : empty);
        }
    };
    for (Rows& rows : m_rows) {
        for (RFRow*& row : rows) {
            RFRow* old = row;
            row = new (m_memory.allocate(rowSize())) RFRow(std::move(*old));
            carryOver(&old->item(1), &row->item(1), RFItem());
            // The move must leave old->originals readable: the old array is still needed here, and
            // the pointer it gave to the new row is replaced at once.
            if (old->originals) {
                row->originals = static_cast<RFItem*>(static_cast<void*>(m_memory.allocate(newCount * sizeof(RFItem))));
                carryOver(old->originals, row->originals, RFItem::notKept());
                m_memory.release(static_cast<std::byte*>(static_cast<void*>(old->originals)),
                                 oldCount * sizeof(RFItem));
            }
            old->~RFRow();
            m_memory.release(static_cast<std::byte*>(static_cast<void*>(old)), oldRowSize);
        }
    }
}
