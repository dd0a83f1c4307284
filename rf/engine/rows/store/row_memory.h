// The memory that rows and their texts lie in. It is handed out in small pieces and can be freed as a whole.
#pragma once

#include <array>
#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>
#include <vector>

class RFRowMemory {
public:
    RFRowMemory() = default;
    RFRowMemory(const RFRowMemory&) = delete;
    ~RFRowMemory() { reset(); }

    // Aligned for any value of a row.
    std::byte* allocate(size_t size) {
        size = rounded(size);
        if (size > kLargestSmall)
            return allocateLarge(size);
        m_used += size;
        if (FreePiece*& first = m_free[size / kStep]) {
            FreePiece* piece = first;
            first = piece->next;
            return new (piece) std::byte[size];
        }
        if (size > m_left)
            addChunk();
        std::byte* piece = m_next;
        m_next += size;
        m_left -= size;
        return piece;
    }
    // The size is the one that was asked for. Small pieces are reused for others of their size.
    void release(std::byte* piece, size_t size);
    // Forgets everything that was handed out.
    void reset();

    size_t bytesUsed() const { return m_used; }

private:
    static constexpr size_t kStep = 8;
    static constexpr size_t kLargestSmall = 1024;
    static constexpr size_t rounded(size_t size) { return size ? (size + kStep - 1) / kStep * kStep : kStep; }
    std::byte* allocateLarge(size_t size);
    void addChunk();

    struct FreePiece {
        FreePiece* next;
    };
    // Stands before a piece that has a block of its own.
    struct LargePiece {
        LargePiece* previous;
        LargePiece* next;
    };

    std::byte* m_next = nullptr;
    size_t m_left = 0;
    size_t m_used = 0;
    std::array<FreePiece*, kLargestSmall / kStep + 1> m_free = {}; // by size
    struct FreeChunk {
        void operator()(std::byte* chunk) const { std::free(chunk); }
    };
    std::vector<std::unique_ptr<std::byte, FreeChunk>> m_chunks;
    LargePiece* m_firstLarge = nullptr;
};
