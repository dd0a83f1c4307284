// The rows of a buffer in their order. Any row is found at once, and inserting or removing one is quick even in a long
// list: the rows lie in blocks of equal length, and each block behind the place only hands one row on.
#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

struct RFRow;

class RFRowList {
    template <typename List, typename Reference>
    class Iterator {
    public:
        Iterator(List& list, size_t at) : m_list(&list), m_at(at) {}
        Reference operator*() const { return (*m_list)[m_at]; }
        Iterator& operator++() { return ++m_at, *this; }
        bool operator==(const Iterator& other) const { return m_at == other.m_at; }

    private:
        List* m_list;
        size_t m_at;
    };

public:
    size_t size() const { return m_size; }
    bool empty() const { return m_size == 0; }
    RFRow*& operator[](size_t index) { return m_blocks[index / kBlock].at(index % kBlock); }
    RFRow* operator[](size_t index) const { return m_blocks[index / kBlock].at(index % kBlock); }
    RFRow* back() const { return (*this)[m_size - 1]; }
    auto begin() { return Iterator<RFRowList, RFRow*&>(*this, 0); }
    auto end() { return Iterator<RFRowList, RFRow*&>(*this, m_size); }
    auto begin() const { return Iterator<const RFRowList, RFRow*>(*this, 0); }
    auto end() const { return Iterator<const RFRowList, RFRow*>(*this, m_size); }

    void push_back(RFRow* row) {
        if (m_size % kBlock == 0)
            m_blocks.emplace_back();
        m_blocks.back().rows.push_back(row);
        ++m_size;
    }
    void insert(size_t before, RFRow* row);
    void insert(size_t before, const std::vector<RFRow*>& rows);
    void erase(size_t index);
    void erase(size_t first, size_t end);
    void resize(size_t size); // to fewer
    void reserve(size_t size) { m_blocks.reserve((size + kBlock - 1) / kBlock); }
    void clear() { *this = {}; }

private:
    static constexpr size_t kBlock = 4096;
    // A full block is a ring, so that a row can be added at its front when the last one leaves.
    struct Block {
        std::vector<RFRow*> rows;
        size_t first = 0;

        RFRow*& at(size_t index) { return rows[(first + index) % kBlock]; }
        RFRow* at(size_t index) const { return rows[(first + index) % kBlock]; }
        bool isFull() const { return rows.size() == kBlock; }
        void straighten();
    };

    std::vector<Block> m_blocks;
    size_t m_size = 0;
};
