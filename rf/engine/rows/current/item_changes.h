// Items that users have changed, with their values before and after.
#pragma once

#include "rf/engine/rows/store/blob_cell.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class RFRowMemory;

struct RFItemChange {
    int32_t rowId = 0;
    int column = 0;
    RFValue before;
    RFValue after;
    bool wasChanged = false, wasRowChanged = false;
    std::optional<RFKeptBytes> blobBefore = {}; // of a blob alone, whose item is null
    RFKeptBytes blobAfter = {};
    std::vector<RFItemChange> along = {}; // items that the host has set with this change

    bool isOf(int32_t id, int number) const { return rowId == id && column == number; }
    void goOn(RFItemChange later); // the same item has changed again
};

// The items of one change. A pasted block may have millions, so they lie packed in a memory that all changes of a
// report share.
class RFItemChanges {
public:
    explicit RFItemChanges(std::shared_ptr<RFRowMemory> memory);
    RFItemChanges(RFItemChanges&&) noexcept = default;
    RFItemChanges& operator=(RFItemChanges&& other) noexcept {
        m_memory.swap(other.m_memory);
        m_items.swap(other.m_items);
        return *this;
    }
    ~RFItemChanges() { erase(0, size()); }

    size_t size() const { return m_items.size(); }
    bool empty() const { return m_items.empty(); }
    RFItemChange operator[](size_t at) const;
    struct Place {
        int32_t rowId = 0;
        int column = 0;
        bool operator==(const Place&) const = default;
    };
    Place placeOfLast() const;
    bool hasRow(int32_t rowId) const;
    bool hasBlob() const;

    void push_back(const RFItemChange&);
    void goOn(size_t at, RFItemChange later);
    void swap(size_t one, size_t other) { std::swap(m_items[one], m_items[other]); }
    void reverse();
    void erase(size_t first, size_t end);
    // Also among the items that the host has set.
    void eraseRows(const std::function<bool(int32_t rowId)>& isGone);
    void renameRows(const std::function<int32_t(int32_t rowId)>& newId);
    RFItemChanges copyOfFirst(size_t count) const;

private:
    struct Packed;
    Packed* pack(const RFItemChange&);
    void release(Packed*);

    std::shared_ptr<RFRowMemory> m_memory;
    std::deque<Packed*> m_items; // no list should move
};
