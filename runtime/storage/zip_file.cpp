#include "runtime/storage/zip_file.h"

#include "platform/files.h"
#include "runtime/storage/bytes.h"

#include <fcntl.h>
#include <libdeflate.h>
#include <memory>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr int kCompression = 1; // higher levels take twice the time for a few percent

class MappedFile {
public:
    explicit MappedFile(const std::string& path) {
        const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
        struct stat status {};
        if (file < 0 || fstat(file, &status) != 0)
            return;
        m_size = size_t(status.st_size);
        m_bytes = m_size > 0 ? mmap(nullptr, m_size, PROT_READ, MAP_PRIVATE, file, 0) : nullptr;
        close(file);
    }
    ~MappedFile() {
        if (isOpen() && m_bytes)
            munmap(m_bytes, m_size);
    }
    MappedFile(const MappedFile&) = delete;

    bool isOpen() const { return m_bytes != MAP_FAILED; }
    std::string_view content() const { return {m_bytes ? static_cast<const char*>(m_bytes) : "", m_size}; }

private:
    void* m_bytes = MAP_FAILED;
    size_t m_size = 0;
};

// What is in blocks that are not packed can stand before others.
std::string unpackedBlocks(std::string_view bytes) {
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
        if (entry.rest.empty())
            return add(entry.path, {}, entry.bytes);
        const MappedFile rest(entry.rest);
        return rest.isOpen() && add(entry.path, entry.bytes, rest.content());
    }

    bool commit() {
        constexpr uint32_t kEnd = 0x06054b50;
        std::string end;
        ShrAppendAll(end, m_directory, kEnd, uint32_t(0), m_count, m_count, uint32_t(m_directory.size()),
                     uint32_t(m_size), uint16_t(0));
        return m_size <= UINT32_MAX && m_file.write(end) && m_file.commit();
    }

private:
    bool add(const std::string& path, std::string_view start, std::string_view rest) {
        constexpr uint32_t kEntry = 0x04034b50, kDirectoryEntry = 0x02014b50;
        constexpr uint16_t kVersion = 20, kDeflated = 8, kFirstOfJanuary1980 = 0x21;
        const std::string unpacked = unpackedBlocks(start);
        const size_t room = libdeflate_deflate_compress_bound(m_compressor.get(), rest.size());
        const auto packed = std::make_unique_for_overwrite<char[]>(room); // most of it is never touched
        const size_t packedSize =
            libdeflate_deflate_compress(m_compressor.get(), rest.data(), rest.size(), packed.get(), room);
        const uint64_t size = start.size() + rest.size(), sizeInFile = unpacked.size() + packedSize;
        if (packedSize == 0 || std::max({size, sizeInFile, m_size}) > UINT32_MAX)
            return false;

        const uint32_t sum =
            libdeflate_crc32(libdeflate_crc32(0, start.data(), start.size()), rest.data(), rest.size());
        std::string facts, head;
        ShrAppendAll(facts, kVersion, uint16_t(0), kDeflated, uint16_t(0), kFirstOfJanuary1980, sum,
                     uint32_t(sizeInFile), uint32_t(size), uint16_t(path.size()), uint16_t(0));
        ShrAppendAll(head, kEntry, facts, path);
        ShrAppendAll(m_directory, kDirectoryEntry, kVersion, facts, std::string(10, '\0'), uint32_t(m_size), path);
        ++m_count;
        m_size += head.size() + sizeInFile;
        return m_file.write(head) && m_file.write(unpacked) && m_file.write({packed.get(), packedSize});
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
