// The byte stream in which changes travel to another copy of a report. Numbers stand with their highest byte first.
#pragma once

#include "runtime/value/value.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

class RF_MI_DATA_BLOB {
public:
    void writeByte(uint8_t value) { m_bytes.push_back(std::byte(value)); }
    void WriteInt16(int16_t value);
    void WriteInt32(int32_t value);
    void writeInt64(uint64_t value);
    void writeReal(float value);
    void WriteDouble(double value);
    void writeDecimal(const RFDecimal& value);
    void writeDateTime(const RFDateTime& value); // its zone is kept apart, see takeWithZones
    // With its length before it and a zero behind it, which the length includes.
    void WriteText(std::u16string_view value);
    void WriteBytes(std::span<const std::byte> bytes) { m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end()); }

    void append(RF_MI_DATA_BLOB&& other);

    std::vector<std::byte> takeBytes() { return std::move(m_bytes); }
    // With the zones of all times behind the bytes, where older releases do not look. When no time has a zone, nothing
    // is added.
    std::vector<std::byte> takeWithZones();

private:
    void write(uint64_t value, int bytes);

    std::vector<std::byte> m_bytes, m_zones; // one for each time
};

// Reads such a stream. After the first value that is cut off or makes no sense everything reads as 0 or empty; whoever
// reads a record asks isGood before believing any of it.
class RF_MI_DATA_BLOB_ITER {
public:
    explicit RF_MI_DATA_BLOB_ITER(std::span<const std::byte> bytes);

    uint8_t ReadByte() { return uint8_t(read(1)); }
    int16_t ReadInt16() { return int16_t(read(2)); }
    int32_t ReadInt32() { return int32_t(read(4)); }
    uint64_t readInt64() { return read(8); }
    float readReal();
    double ReadDouble();
    RFDecimal ReadDecimal();
    RFDateTime ReadDateTime();
    std::optional<std::u16string> ReadText(); // nothing for a null text
    std::u16string readWholeText();           // with what stands behind a zero, where older releases do not look

    bool isGood() const { return m_isGood; }
    bool isAtEnd() const { return m_rest.empty(); }
    void fail();

private:
    RF_MI_DATA_BLOB_ITER() = default;
    uint64_t read(int bytes);
    std::optional<std::u16string> readCharacters();

    std::span<const std::byte> m_rest, m_zones;
    bool m_isGood = true;
};
