/*
 * Keeps the order of rows as pointers in blocks of 4096, all of them full except perhaps the last.
 * Inserting or erasing one row shifts rows inside the block at that place and then passes one row
 * across each later block border. Full blocks do this by turning their ring, while a block that is
 * not full has its first row at slot 0, since its vector is changed directly.
 */
#include "rf/engine/rows/store/row_list.h"

void RFRowList::Block::straighten() {
    std::rotate(rows.begin(), rows.begin() + std::ptrdiff_t(first), rows.end());
    first = 0;
}

void RFRowList::insert(size_t before, RFRow* row) {
    if (before == m_size)
        return push_back(row);
    if (m_size % kBlock == 0)
        m_blocks.emplace_back();
    ++m_size;
    const size_t changed = before / kBlock;
    // Goes from the back, so that a block's last row is copied before the block changes. With
    // 10000 rows, an insertion at 5000 moves row 8191 to the front of block 2 and then puts the
    // new row at slot 904 of block 1.
    for (size_t i = m_blocks.size() - 1; i > changed; --i) {
        Block& block = m_blocks[i];
        RFRow* const fromBefore = m_blocks[i - 1].at(kBlock - 1);
        if (block.isFull()) {
            block.first = (block.first + kBlock - 1) % kBlock;
            block.at(0) = fromBefore;
        } else {
            block.rows.insert(block.rows.begin(), fromBefore);
        }
    }
    Block& block = m_blocks[changed];
    if (!block.isFull()) {
        block.rows.insert(block.rows.begin() + std::ptrdiff_t(before % kBlock), row);
        return;
    }
    for (size_t i = kBlock - 1; i > before % kBlock; --i)
        block.at(i) = block.at(i - 1);
    block.at(before % kBlock) = row;
}

void RFRowList::erase(size_t index) {
    const size_t changed = index / kBlock;
    const auto leave = [](Block& block, size_t at) {
        if (block.first != 0)
            block.straighten();
        block.rows.erase(block.rows.begin() + std::ptrdiff_t(at));
    };
    --m_size;
    if (changed + 1 == m_blocks.size()) {
        leave(m_blocks.back(), index % kBlock);
    } else {
        Block& block = m_blocks[changed];
        for (size_t i = index % kBlock; i + 1 < kBlock; ++i)
            block.at(i) = block.at(i + 1);
        // The border row must be taken before its block turns. The last block does not turn but
        // loses slot 0 below.
        for (size_t i = changed; i + 1 < m_blocks.size(); ++i) {
            Block& next = m_blocks[i + 1];
            m_blocks[i].at(kBlock - 1) = next.at(0);
            if (i + 2 < m_blocks.size())
                next.first = (next.first + 1) % kBlock;
        }
        leave(m_blocks.back(), 0);
    }
    if (m_blocks.back().rows.empty())
        m_blocks.pop_back();
}

// Moves the rows behind the place only once, however many are inserted.
void RFRowList::insert(size_t before, const std::vector<RFRow*>& rows) {
    std::vector<RFRow*> behind;
    for (size_t i = before; i < m_size; ++i)
        behind.push_back((*this)[i]);
    resize(before);
    for (RFRow* row : rows)
        push_back(row);
    for (RFRow* row : behind)
        push_back(row);
}

void RFRowList::erase(size_t first, size_t end) {
    for (size_t i = end; i < m_size; ++i)
        (*this)[first + i - end] = (*this)[i];
    resize(m_size - (end - first));
}

void RFRowList::resize(size_t size) {
    m_size = size;
    m_blocks.resize((size + kBlock - 1) / kBlock);
    if (size % kBlock == 0)
        return;
    // Cutting the vector removes its physical end, which holds the last rows only when the ring
    // starts at 0.
    if (m_blocks.back().first != 0)
        m_blocks.back().straighten();
    m_blocks.back().rows.resize(size % kBlock);
}
