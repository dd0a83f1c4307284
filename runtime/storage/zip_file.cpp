/*
 * Writes an archive whose entries are packed with deflate, with the directory behind them that
 * tells where they begin. ShrWriteZip hands the entries to add() in their order; begin() writes an
 * entry's head, notes the same facts in m_directory and moves m_size on, and add() lets the packed
 * bytes follow. commit() has to come last, as it writes the gathered directory at offset m_size.
 * The first step that fails ends the work before commit().
 */
#include "runtime/storage/zip_file.h"

#include "platform/files.h"
#include "runtime/storage/bytes.h"

#include <libdeflate.h>
#include <memory>

namespace {

constexpr int kCompression = 1; // higher levels take twice the time for a few percent

// What is in blocks that are not packed can stand before others.
std::string unpackedBlocks(std::string_view bytes) {
    // Five bytes stand before each block: a zero that says "neither last nor packed", the length
    // and its complement. The length has 16 bits, so 70000 bytes become blocks of 65535 and 4465.
    // No bytes give no block.
    constexpr size_t kLongest = 65535;
    std::string blocks;
    for (; !bytes.empty(); bytes.remove_prefix(std::min(bytes.size(), kLongest))) {
        const std::string_view block = bytes.substr(0, kLongest);
        ShrAppendAll(blocks, '\0', uint16_t(block.size()), uint16_t(~block.size()), block);
    }
    return blocks;
}

class Archive {
public:
    explicit Archive(std::u16string_view file) : m_file(file) {
        if (!m_compressor)
            throw std::bad_alloc();
    }

    bool add(const ShrZipEntry& entry) {
        const uint32_t sum = libdeflate_crc32(0, entry.bytes.data(), entry.bytes.size());
        if (!entry.rest) {
            const std::string packed = pack(entry.bytes);
            return begin(entry.path, sum, entry.bytes.size(), packed.size()) && m_file.write(packed);
        }
        const std::string start = unpackedBlocks(entry.bytes);
        // finish() goes first, since the head already holds the sum and the sizes of the whole
        // content.
        return entry.rest->finish() &&
               begin(entry.path, entry.rest->sumBehind(sum), entry.bytes.size() + entry.rest->size(),
                     start.size() + entry.rest->packedSize()) &&
               m_file.write(start) && entry.rest->moveTo(m_file);
    }

    bool commit() {
        constexpr uint32_t kEnd = 0x06054b50;
        std::string end;
        ShrAppendAll(end, m_directory, kEnd, uint32_t(0), m_count, m_count, uint32_t(m_directory.size()),
                     uint32_t(m_size), uint16_t(0));
        // begin() tests m_size before it adds an entry, so the last one may still have passed the
        // limit.
        return m_size <= UINT32_MAX && m_file.write(end) && m_file.commit();
    }

private:
    std::string pack(std::string_view bytes) {
        std::string packed(libdeflate_deflate_compress_bound(m_compressor.get(), bytes.size()), '\0');
        packed.resize(
            libdeflate_deflate_compress(m_compressor.get(), bytes.data(), bytes.size(), packed.data(), packed.size()));
        return packed;
    }

    bool begin(const std::string& path, uint32_t sum, uint64_t size, uint64_t packedSize) {
        constexpr uint32_t kEntry = 0x04034b50, kDirectoryEntry = 0x02014b50;
        constexpr uint16_t kVersion = 20, kDeflated = 8, kFirstOfJanuary1980 = 0x21;
        // Even no bytes pack to some, so 0 from pack() means that libdeflate failed.
        if (packedSize == 0 || std::max({size, packedSize, m_size}) > UINT32_MAX)
            return false;
        std::string facts, head;
        ShrAppendAll(facts, kVersion, uint16_t(0), kDeflated, uint16_t(0), kFirstOfJanuary1980, sum,
                     uint32_t(packedSize), uint32_t(size), uint16_t(path.size()), uint16_t(0));
        ShrAppendAll(head, kEntry, facts, path);
        // m_size is still the offset of this entry's head, which the directory needs, so it grows
        // only afterwards.
        ShrAppendAll(m_directory, kDirectoryEntry, kVersion, facts, std::string(10, '\0'), uint32_t(m_size), path);
        ++m_count;
        m_size += head.size() + packedSize;
        return m_file.write(head);
    }

    CVOutputFile m_file;
    const std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor*)> m_compressor{
        libdeflate_alloc_compressor(kCompression), libdeflate_free_compressor};
    std::string m_directory;
    uint16_t m_count = 0;
    uint64_t m_size = 0;
};

} // namespace

bool ShrWriteZip(std::u16string_view file, std::span<const ShrZipEntry> entries) {
    Archive archive(file);
    return std::ranges::all_of(entries, [&](const ShrZipEntry& entry) { return archive.add(entry); }) &&
           archive.commit();
}
