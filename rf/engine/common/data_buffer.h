// Rows and the three buffers that hold them. Reading an item is the hottest thing the engine does: it is inline and
// copies no text.
#pragma once

#include "runtime/value/value.h"

#include <cstdint>
#include <cstring>
#include <memory>
#include <vector>

class RFColumnTable;
struct RFInstance;

enum class RFBufferKind : int { primary = 0, deleted = 1, filtered = 2 };

enum class RFRowFlag : uint16_t {
    sent = 0x0800,        // the running update has written this row already
    keyChanged = 0x1000,
    excluded = 0x2000,    // does not count in totals
    modified = 0x4000,
    isNew = 0x8000,
};

// One value of a row in 16 bytes. Texts and decimals lie in the table's memory.
struct RFItem {
    static constexpr uint32_t kNull = 0xFFFFFFFF;

    alignas(8) std::byte data[12] = {};
    uint32_t size = kNull; // of texts: characters; anything but kNull for other values

    bool isNull() const { return size == kNull; }
    RFValueView view(RFValueType type) const;
};

struct RFRow;

class RFDataBuffer {
public:
    RFDataBuffer(RFColumnTable& table, RFBufferKind kind) : m_table(table), m_kind(kind) {}

    int rowCount() const { return int(m_rows.size()); }
    RFRow& row(int index) const { return *m_rows[index]; }
    // The value of a column (from 1) in a row (from 0), or the one it was retrieved with. Null outside the rows.
    RFValueView item(int row, int column, bool original = false) const;

protected:
    RFColumnTable& m_table;
    RFBufferKind m_kind;
    std::vector<RFRow*> m_rows;
};

class RFDeleteBuffer : public RFDataBuffer {
    using RFDataBuffer::RFDataBuffer;
};

class RFFilterBuffer : public RFDataBuffer {
    using RFDataBuffer::RFDataBuffer;
};
