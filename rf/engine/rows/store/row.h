// One row: its values, the values it was retrieved with, and its status.
#pragma once

#include "runtime/flags.h"
#include "runtime/value/value.h"

#include <bit>
#include <cstring>
#include <memory>

class RFRowMemory;

enum class RFRowFlag : uint16_t {
    written = 0x0800,    // by the last update, and not changed since; an update that fails takes the mark back
    keyChanged = 0x1000, // an item of a key column, in a row that is not new
    excluded = 0x2000,   // deleted: does not count in totals
    modified = 0x4000,
    isNew = 0x8000,
};

enum class RFRowStatus : int { notModified = 0, dataModified = 1, isNew = 2, newModified = 3 };

// One value of a row in 16 bytes. Only texts lie elsewhere, in the memory of the rows.
struct RFItem {
    static constexpr uint32_t kNull = 0xFFFFFFFF;
    static constexpr uint32_t kNotKept = 0xFFFFFFFE; // among original values: the item was never changed

    alignas(8) std::byte data[12] = {};
    uint32_t size = kNull; // of texts: characters. A decimal takes all 16 bytes; it never looks like one of the marks.

    static RFItem notKept() { return {{}, kNotKept}; }
    // The text stays where it is.
    static RFItem ofText(std::u16string_view text) {
        RFItem item;
        const char16_t* characters = text.data();
        std::memcpy(item.data, &characters, sizeof(characters));
        item.size = uint32_t(text.size());
        return item;
    }
    const char16_t* textAddress() const {
        const char16_t* address;
        std::memcpy(&address, data, sizeof(address));
        return address;
    }
    bool isNull() const { return size == kNull; }
    bool isKept() const { return size != kNotKept; }
    // Valid until the item changes.
    RFValueView view(RFValueType type) const;
};
static_assert(sizeof(RFItem) == sizeof(RFDecimal));

// Copies a value into an item; a text lies in the given memory until it is released. Values that rows do not hold
// become null.
RFItem rfMakeItem(RFRowMemory& memory, const RFValueView& value);

struct RFRow {
    static constexpr int32_t kNever = -1; // in place of a count of changes

    // The items follow the row in memory. Columns count from 1.
    RFItem& item(int column) { return static_cast<RFItem*>(static_cast<void*>(this + 1))[column - 1]; }
    const RFItem& item(int column) const { return const_cast<RFRow*>(this)->item(column); }

    bool isNew() const { return flags.has(RFRowFlag::isNew); }
    bool isModified() const { return flags.has(RFRowFlag::modified); }
    // Somebody changed or deleted it since it was saved: `written` alone is no change.
    bool isUnsaved() const { return (flags.word() & ~uint16_t(RFRowFlag::written)) != 0; }
    RFRowStatus status() const { return RFRowStatus((isNew() ? 2 : 0) + (isModified() ? 1 : 0)); }
    bool hasOriginal(int column) const { return originals && originals[column - 1].isKept(); }
    const RFItem& original(int column) const { return hasOriginal(column) ? originals[column - 1] : item(column); }

    RFItem* originals = nullptr; // one for each column, once an item was changed
    int32_t place = 0;           // from 0, unique in the store: the index under which layouts are kept
    int32_t id = 0;              // from 1; stays with the row as long as it lives
    int32_t changes = 0;         // how often it changed, which names its versions
    RFFlags<RFRowFlag> flags;
};

inline RFValueView RFItem::view(RFValueType type) const {
    RFValueView view(type);
    if (isNull())
        return view;
    view.null = false;
    switch (type) {
    case RFValueType::number:
        std::memcpy(&view.number, data, sizeof(view.number));
        break;
    case RFValueType::datetime:
    case RFValueType::date:
    case RFValueType::time:
        std::memcpy(&view.dateTime, data, sizeof(view.dateTime));
        break;
    case RFValueType::decimal:
        view.decimal = std::bit_cast<RFDecimal>(*this);
        break;
    case RFValueType::real:
    case RFValueType::longInteger:
    case RFValueType::unsignedLong:
        std::memcpy(&view.longInteger, data, sizeof(view.longInteger));
        break;
    default:
        view.text = {textAddress(), size};
    }
    return view;
}
