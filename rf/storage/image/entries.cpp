/*
 * Packs numbered entries of bytes into one image and takes them out again. An image is a header
 * with version, byte order mark and entry count, followed by entries that each begin with their
 * length. The writer collects entries and joins them in container; the reader splits the image
 * once in its constructor and then hands entries out by number through open, which limits how they
 * may be used.
 */
#include "rf/storage/image/entries.h"

#include "runtime/storage/bytes.h"

#include <charconv>

namespace {

constexpr size_t kByteOrderMark = 7;
// An image of 1000 bytes lets its reader open 16000 bytes in total, since one entry may be opened
// many times.
constexpr size_t kRoomPerByte = 16;

// False when the image ends before its last entry.
bool forEachEntry(std::string_view image, auto visit) {
    // A count that is too high ends the loop once the bytes run out. The visitor may still be
    // called for the read that failed, so callers must heed the result.
    ShrByteReader bytes(image);
    bytes.take(kByteOrderMark);
    const bool isSwapped = bytes.read<uint8_t>() != 0;
    for (auto count = bytes.read<uint32_t>(isSwapped); count > 0 && bytes.isSound(); --count)
        visit(bytes.take(bytes.read<uint32_t>(isSwapped)));
    return bytes.isSound();
}

} // namespace

bool rfImageIsWhole(std::string_view image) {
    return forEachEntry(image, [](std::string_view) {});
}

int rfImageVersion(std::string_view image) {
    int version = 0;
    // The version stays 0 if the image is too short or has no digits there.
    if (image.size() >= kImageHeaderSize)
        std::from_chars(&image[3], &image[7], version);
    return version;
}

// The version must have four digits: only then does the zero after it land at offset 7, where
// readers look for the byte order mark.
std::string rfImageHeader(int version, uint32_t entryCount) {
    std::string header = "ZRF" + std::to_string(version) + '\0';
    ShrAppend(header, entryCount);
    return header;
}

// Numbers start at 1, so 0 never names an entry.
uint32_t RFImageWriter::add(size_t size) {
    m_entries.emplace_back(size, '\0');
    return uint32_t(m_entries.size());
}

uint32_t RFImageWriter::addBytes(std::string_view bytes) {
    m_entries.emplace_back(bytes);
    return uint32_t(m_entries.size());
}

uint32_t RFImageWriter::addText(std::u16string_view text) {
    // The extra character stays zero and ends the text: "ab" takes 6 bytes.
    const uint32_t entry = add((text.size() + 1) * sizeof(char16_t));
    put(entry, 0, ShrBytesOf(text));
    return entry;
}

void RFImageWriter::put(uint32_t entry, size_t offset, std::string_view bytes) {
    std::string& record = m_entries[entry - 1];
    // Writing past the end grows the entry and fills any gap with zeros; it never shrinks.
    record.resize(std::max(record.size(), offset + bytes.size()));
    bytes.copy(record.data() + offset, bytes.size());
}

std::optional<std::string> RFImageWriter::container(int version) const {
    if (!isSound)
        return std::nullopt;
    std::string image = rfImageHeader(version, uint32_t(m_entries.size()));
    for (const std::string& entry : m_entries) {
        ShrAppend(image, uint32_t(entry.size()));
        image += entry;
    }
    return image;
}

RFImageReader::RFImageReader(RFInstance& instance, std::string_view image)
    : context(instance, u""), m_room(image.size() * kRoomPerByte) {
    isSound = forEachEntry(image, [&](std::string_view bytes) { m_entries.push_back({bytes}); });
    // Soundness is tested first, as a short image may have no byte at this offset.
    isSwapped = isSound && image[kByteOrderMark] != '\0';
}

std::string_view RFImageReader::open(uint32_t number, Use use) {
    if (!has(number))
        return {};
    Entry& entry = m_entries[number - 1];
    // The first opening fixes an entry's use. Texts and expressions may be opened again for the
    // same use, a record only once.
    const bool isFree = entry.use == Use::none || (entry.use == use && use != Use::record);
    isSound = isFree && entry.bytes.size() < m_room;
    if (!isSound)
        return {};
    entry.use = use;
    m_room -= entry.bytes.size();
    return entry.bytes;
}

// The last character is taken for the terminating zero and not checked.
std::u16string RFImageReader::text(uint32_t entry) {
    const std::string_view bytes = open(entry, Use::text);
    // The maximum keeps the subtraction from wrapping around for entries shorter than one
    // character.
    return ShrTextOf(bytes.substr(0, std::max(bytes.size(), sizeof(char16_t)) - sizeof(char16_t)));
}

std::u16string RFImageReader::source(uint32_t entry) {
    if (!has(entry))
        return {};
    ShrByteReader root(open(entry, Use::expression));
    // Read only to advance, so its byte order does not matter.
    root.read<uint32_t>(); // token and flags
    const auto source = root.read<uint32_t>(isSwapped);
    isSound &= root.isSound();
    return text(source);
}

RFProperty RFImageReader::expression(uint32_t entry, RFExprKind kind, RFAxis axis) {
    if (!has(entry))
        return nullptr;
    RFProperty& compiled = m_entries[entry - 1].compiled;
    // An entry keeps just its latest compilation, so a call with another kind or axis compiles
    // again and uses up more room.
    if (!compiled || compiled->expected != kind || compiled->axis != axis)
        compiled = context.compileProperty(source(entry), kind, axis).value_or(nullptr);
    return compiled;
}
