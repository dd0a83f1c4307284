/*
 * Keeps a list of item changes as blocks placed in a row memory that other lists share. pack
 * builds a block and operator[] makes a plain change of it again. The list owns its blocks, and
 * release gives back their texts along with them. Order lies in the pointers alone, so reversing
 * or partitioning moves no values.
 */
#include "rf/engine/rows/current/item_changes.h"

#include "rf/engine/rows/store/row_memory.h"

#include <algorithm>
#include <utility>

// The first value before stays: 5 to 7 and then 7 to 9 becomes 5 to 9. Items set along are joined
// likewise, by row id and column.
void RFItemChange::goOn(RFItemChange later) {
    after = std::move(later.after);
    for (RFItemChange& each : later.along) {
        const auto known =
            std::ranges::find_if(along, [&](const auto& item) { return item.isOf(each.rowId, each.column); });
        if (known == along.end())
            along.push_back(std::move(each));
        else
            known->after = std::move(each.after);
    }
}

struct RFItemChanges::Packed {
    // What few changes have.
    struct Rest {
        std::optional<RFKeptBytes> blobBefore;
        RFKeptBytes blobAfter;
        std::vector<RFItemChange> along;
    };

    int32_t rowId;
    int column;
    RFItem before, after;
    RFValueType typeBefore, typeAfter;
    bool wasChanged, wasRowChanged;
    std::unique_ptr<Rest> rest;
};

namespace {

void releaseText(RFRowMemory& memory, const RFItem& item, RFValueType type) {
    // Null and empty texts have nothing to give back.
    if (!rfIsText(type) || item.isNull() || item.size == 0)
        return;
    auto* const text = const_cast<char16_t*>(item.textAddress());
    memory.release(static_cast<std::byte*>(static_cast<void*>(text)), item.size * sizeof(char16_t));
}

} // namespace

RFItemChanges::RFItemChanges(std::shared_ptr<RFRowMemory> memory) : m_memory(std::move(memory)) {}

RFItemChanges::Packed* RFItemChanges::pack(const RFItemChange& item) {
    // Placement new: the block must end in release, not in delete. The types stand beside the
    // items because view and release need them.
    auto* const packed = new (m_memory->allocate(sizeof(Packed))) Packed{.rowId = item.rowId,
                                                                         .column = item.column,
                                                                         .before = rfMakeItem(*m_memory, item.before),
                                                                         .after = rfMakeItem(*m_memory, item.after),
                                                                         .typeBefore = item.before.type(),
                                                                         .typeAfter = item.after.type(),
                                                                         .wasChanged = item.wasChanged,
                                                                         .wasRowChanged = item.wasRowChanged};
    if (item.blobBefore || !item.along.empty())
        packed->rest = std::make_unique<Packed::Rest>(item.blobBefore, item.blobAfter, item.along);
    return packed;
}

void RFItemChanges::release(Packed* packed) {
    // The texts go first, while the block can still be read. destroy_at then frees rest, which
    // lies outside the shared memory, and the block's own bytes go last.
    releaseText(*m_memory, packed->before, packed->typeBefore);
    releaseText(*m_memory, packed->after, packed->typeAfter);
    std::destroy_at(packed);
    m_memory->release(static_cast<std::byte*>(static_cast<void*>(packed)), sizeof(Packed));
}

RFItemChange RFItemChanges::operator[](size_t at) const {
    const Packed& packed = *m_items[at];
    RFItemChange item = {.rowId = packed.rowId,
                         .column = packed.column,
                         .before = packed.before.view(packed.typeBefore),
                         .after = packed.after.view(packed.typeAfter),
                         .wasChanged = packed.wasChanged,
                         .wasRowChanged = packed.wasRowChanged};
    if (packed.rest) {
        item.blobBefore = packed.rest->blobBefore;
        item.blobAfter = packed.rest->blobAfter;
        item.along = packed.rest->along;
    }
    return item;
}

RFItemChanges::Place RFItemChanges::placeOfLast() const {
    // The list must not be empty.
    return {m_items.back()->rowId, m_items.back()->column};
}

bool RFItemChanges::hasRow(int32_t rowId) const {
    // Looks at the changed items alone, not at those set along with them.
    return std::ranges::find(m_items, rowId, &Packed::rowId) != m_items.end();
}

bool RFItemChanges::hasBlob() const {
    return std::ranges::any_of(m_items, [](const Packed* item) { return item->rest && item->rest->blobBefore; });
}

void RFItemChanges::push_back(const RFItemChange& item) {
    m_items.push_back(pack(item));
}

void RFItemChanges::goOn(size_t at, RFItemChange later) {
    const Packed& known = *m_items[at];
    // Nothing new, so the entry need not be packed again. Items set along are still taken in when
    // the value is the same.
    if (later.along.empty() && rfIsSameValue(known.after.view(known.typeAfter), later.after))
        return;
    RFItemChange item = (*this)[at];
    item.goOn(std::move(later));
    // pack runs before release, so the old texts still exist while the new block is made.
    release(std::exchange(m_items[at], pack(item)));
}

void RFItemChanges::reverse() {
    std::ranges::reverse(m_items);
}

void RFItemChanges::erase(size_t first, size_t end) {
    // A list that was moved from has no memory any more. Its destructor comes here with nothing to
    // erase and must not reach m_memory below.
    if (first == end)
        return;
    for (size_t at = first; at < end; ++at)
        release(m_items[at]);
    m_items.erase(m_items.begin() + ptrdiff_t(first), m_items.begin() + ptrdiff_t(end));
    // Lists that share the memory may still have blocks in it, so it is reset only when nothing is
    // left.
    if (m_memory->bytesUsed() == 0)
        m_memory->reset();
}

void RFItemChanges::eraseRows(const std::function<bool(int32_t rowId)>& isGone) {
    // With row 3 gone, 3, 8, 3, 9 becomes 8, 9, 3, 3, and erase(2, 4) takes the tail. What stays
    // keeps its order.
    const auto gone = std::ranges::stable_partition(m_items, [&](const Packed* item) { return !isGone(item->rowId); });
    erase(size_t(gone.begin() - m_items.begin()), size());
    for (const Packed* item : m_items)
        if (item->rest)
            std::erase_if(item->rest->along, [&](const RFItemChange& each) { return isGone(each.rowId); });
}

void RFItemChanges::renameRows(const std::function<int32_t(int32_t rowId)>& newId) {
    for (Packed* const item : m_items) {
        item->rowId = newId(item->rowId);
        if (item->rest)
            for (RFItemChange& each : item->rest->along)
                each.rowId = newId(each.rowId);
    }
}

RFItemChanges RFItemChanges::copyOfFirst(size_t count) const {
    RFItemChanges copy(m_memory);
    // Packed anew, so that each list releases blocks of its own. count must not exceed size().
    for (size_t at = 0; at < count; ++at)
        copy.push_back((*this)[at]);
    return copy;
}
