/*
 * Numbers, texts and times become bytes in one growing buffer, and the iterator takes them off
 * again from the front, so the reader has to ask for the same kinds in the same order. The zones
 * of times go into a second list, which joins the bytes only in takeWithZones. The iterator splits
 * that end off before the first read. A read that fails empties the rest, so that one check of
 * isGood covers a whole record.
 */
#include "rf/engine/rows/changes/data_blob.h"

#include <algorithm>
#include <bit>
#include <cstring>

// Stands at the end of a stream that has zones: "RFZONES."
static constexpr uint64_t kZonesMark = 0x52465A4F4E45532E;

// Counts down, so the highest byte goes first: 0x0102 in 2 bytes gives 01, then 02.
void RF_MI_DATA_BLOB::write(uint64_t value, int bytes) {
    while (bytes-- > 0)
        m_bytes.push_back(std::byte(value >> (8 * bytes)));
}

void RF_MI_DATA_BLOB::WriteInt16(int16_t value) {
    write(uint16_t(value), 2);
}

void RF_MI_DATA_BLOB::WriteInt32(int32_t value) {
    write(uint32_t(value), 4);
}

void RF_MI_DATA_BLOB::writeInt64(uint64_t value) {
    write(value, 8);
}

void RF_MI_DATA_BLOB::writeReal(float value) {
    write(std::bit_cast<uint32_t>(value), 4);
}

void RF_MI_DATA_BLOB::WriteDouble(double value) {
    write(std::bit_cast<uint64_t>(value), 8);
}

// The words keep their order in memory, and only the two bytes within each are put highest first.
// ReadDecimal must go by the same pairs.
void RF_MI_DATA_BLOB::writeDecimal(const RFDecimal& value) {
    uint16_t words[sizeof(value.bytes) / 2];
    std::memcpy(words, value.bytes, sizeof(words));
    for (uint16_t word : words)
        write(word, 2);
}

void RF_MI_DATA_BLOB::writeDateTime(const RFDateTime& value) {
    WriteInt32(value.microseconds);
    WriteInt16(value.yearSince1900);
    for (uint8_t part : {value.month, value.day, value.hour, value.minute, value.second})
        writeByte(part);
    // A time without a zone adds its 0, too, since the reader matches zones to times by their
    // order alone.
    m_zones.push_back(std::byte(value.zone));
}

void RF_MI_DATA_BLOB::append(RF_MI_DATA_BLOB&& other) {
    WriteBytes(other.m_bytes);
    m_zones.insert(m_zones.end(), other.m_zones.begin(), other.m_zones.end());
}

std::vector<std::byte> RF_MI_DATA_BLOB::takeWithZones() {
    const auto count = int32_t(m_zones.size());
    if (std::ranges::any_of(m_zones, [](std::byte zone) { return zone != std::byte(); })) {
        // Zones, count and mark must end the stream in this order, as the reader finds them from
        // the back. For two times this adds 2 + 4 + 8 = 14 bytes.
        WriteBytes(m_zones);
        WriteInt32(count);
        writeInt64(kZonesMark);
    }
    return takeBytes();
}

void RF_MI_DATA_BLOB::WriteText(std::u16string_view value) {
    // "ab" is written as length 3 and then three characters, the last of them zero.
    WriteInt32(int32_t(value.size()) + 1);
    for (char16_t c : value)
        write(c, 2);
    write(0, 2);
}

RF_MI_DATA_BLOB_ITER::RF_MI_DATA_BLOB_ITER(std::span<const std::byte> bytes) : m_rest(bytes) {
    constexpr size_t kEnd = sizeof(int32_t) + sizeof(kZonesMark);
    if (bytes.size() < kEnd)
        return;
    RF_MI_DATA_BLOB_ITER end;
    end.m_rest = bytes.last(kEnd);
    // As an unsigned number a negative count is too large for the check below, and the stream is
    // then read as one without zones. One time with its zone makes 24 bytes: 24 - 12 - 1 leaves 11
    // for the time.
    const auto count = uint32_t(end.ReadInt32());
    if (end.readInt64() != kZonesMark || count > bytes.size() - kEnd)
        return;
    m_rest = bytes.first(bytes.size() - kEnd - count);
    m_zones = bytes.subspan(m_rest.size(), count);
}

void RF_MI_DATA_BLOB_ITER::fail() {
    // With nothing left isAtEnd is true as well, so it cannot tell a failure from a proper end.
    m_isGood = false;
    m_rest = {};
}

uint64_t RF_MI_DATA_BLOB_ITER::read(int bytes) {
    if (m_rest.size() < size_t(bytes)) {
        fail();
        return 0;
    }
    uint64_t value = 0;
    for (int i = 0; i < bytes; i++)
        value = value << 8 | uint64_t(m_rest[i]);
    m_rest = m_rest.subspan(bytes);
    return value;
}

float RF_MI_DATA_BLOB_ITER::readReal() {
    return std::bit_cast<float>(uint32_t(read(4)));
}

double RF_MI_DATA_BLOB_ITER::ReadDouble() {
    return std::bit_cast<double>(read(8));
}

RFDecimal RF_MI_DATA_BLOB_ITER::ReadDecimal() {
    RFDecimal value;
    for (size_t i = 0; i < sizeof(value.bytes); i += 2) {
        uint16_t word = uint16_t(read(2));
        std::memcpy(value.bytes + i, &word, sizeof(word));
    }
    return value;
}

RFDateTime RF_MI_DATA_BLOB_ITER::ReadDateTime() {
    RFDateTime value;
    value.microseconds = ReadInt32();
    value.yearSince1900 = ReadInt16();
    for (uint8_t* part : {&value.month, &value.day, &value.hour, &value.minute, &value.second})
        *part = ReadByte();
    if (!m_zones.empty()) {
        value.zone = uint8_t(m_zones.front());
        m_zones = m_zones.subspan(1);
    }
    return value;
}

std::optional<std::u16string> RF_MI_DATA_BLOB_ITER::ReadText() {
    std::optional<std::u16string> text = readCharacters();
    if (text)
        text->resize(std::min(text->find(u'\0'), text->size()));
    return text;
}

std::u16string RF_MI_DATA_BLOB_ITER::readWholeText() {
    std::u16string text = readCharacters().value_or(u"");
    if (text.ends_with(u'\0'))
        text.pop_back();
    return text;
}

std::optional<std::u16string> RF_MI_DATA_BLOB_ITER::readCharacters() {
    constexpr int32_t kNullText = -1;
    int32_t count = ReadInt32();
    if (count == kNullText)
        return std::nullopt;
    // Checked before the text is made, so that a senseless length cannot ask for a huge amount of
    // memory.
    if (count < 0 || uint64_t(count) * sizeof(char16_t) > m_rest.size()) {
        fail();
        return std::nullopt;
    }
    std::u16string text(size_t(count), u'\0');
    for (char16_t& c : text)
        c = char16_t(read(2));
    return text;
}
