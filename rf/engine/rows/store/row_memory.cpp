/*
 * Hands out memory from growing chunks and takes small pieces back into one free list for each
 * size. Pieces over 1024 bytes get heap blocks of their own, linked in a list so that a reset
 * finds them. A reset frees everything at once, without running destructors of what lay there.
 */
#include "rf/engine/rows/store/row_memory.h"

#include <algorithm>

#include <sys/mman.h>

namespace {
constexpr size_t kFirstChunk = size_t(2) << 10;
constexpr size_t kLargePage = size_t(2) << 20;
constexpr size_t kLargestChunk = 2 * kLargePage;
} // namespace

// Chunks double from 2 KB up to 4 MB, which the twelfth reaches. What is left of the chunk before
// is not handed out any more.
void RFRowMemory::addChunk() {
    // Small reports stay small, large ones get few large chunks.
    m_left = std::min(kFirstChunk << std::min<size_t>(m_chunks.size(), 16), kLargestChunk);
    // Passes over many rows wait for the processor to find their pages: large ones are found faster.
    bool isLarge = m_left >= kLargePage;
    m_next = static_cast<std::byte*>(std::aligned_alloc(isLarge ? kLargePage : kStep, m_left));
    if (!m_next)
        throw std::bad_alloc();
    if (isLarge)
        madvise(m_next, m_left, MADV_HUGEPAGE);
    m_chunks.emplace_back(m_next);
}

std::byte* RFRowMemory::allocateLarge(size_t size) {
    auto* block = static_cast<std::byte*>(::operator new(sizeof(LargePiece) + size));
    m_firstLarge = new (block) LargePiece{nullptr, m_firstLarge};
    if (m_firstLarge->next)
        m_firstLarge->next->previous = m_firstLarge;
    m_used += size;
    return block + sizeof(LargePiece);
}

void RFRowMemory::release(std::byte* piece, size_t size) {
    size = rounded(size);
    m_used -= size;
    if (size <= kLargestSmall) {
        // The link lies in the released piece itself. A piece of 20 bytes counts as 24 and goes to
        // list 3.
        m_free[size / kStep] = new (piece) FreePiece{m_free[size / kStep]};
        return;
    }
    auto* large = std::launder(reinterpret_cast<LargePiece*>(piece - sizeof(LargePiece)));
    (large->previous ? large->previous->next : m_firstLarge) = large->next;
    if (large->next)
        large->next->previous = large->previous;
    ::operator delete(large);
}

void RFRowMemory::reset() {
    while (m_firstLarge) {
        LargePiece* next = m_firstLarge->next;
        ::operator delete(m_firstLarge);
        m_firstLarge = next;
    }
    m_chunks.clear();
    // The free lists point into the chunks, so they must be emptied with them.
    m_free.fill(nullptr);
    m_next = nullptr;
    m_left = 0;
    m_used = 0;
}
