#include "rf/engine/rows/store/item_file.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/mman.h>
#include <unistd.h>

namespace {

constexpr std::array<char, 4> kMagic = {'R', 'F', 'T', 'M'};
constexpr size_t kLargestFile = size_t(1) << 38; // addresses cost nothing until they are used
constexpr size_t kStep = size_t(4) << 20;

} // namespace

std::unique_ptr<RFItemFile> RFItemFile::open() {
    std::error_code error;
    std::string path = (std::filesystem::temp_directory_path(error) / "CVRFXXXXXX").string();
    int file = mkostemp(path.data(), O_CLOEXEC);
    if (file < 0)
        return nullptr;
    unlink(path.c_str());
    void* start = mmap(nullptr, kLargestFile, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (start == MAP_FAILED) {
        close(file);
        return nullptr;
    }
    std::unique_ptr<RFItemFile> made(new RFItemFile(file, static_cast<std::byte*>(start)));
    if (!made->makeRoom(kMagic.size()))
        return nullptr;
    made->truncate();
    return made;
}

RFItemFile::RFItemFile(int file, std::byte* start) : m_file(file), m_start(start) {}

RFItemFile::~RFItemFile() {
    munmap(m_start, kLargestFile);
    close(m_file);
}

void RFItemFile::truncate() {
    // Gives the blocks behind the first step back to the disk.
    if (m_mapped > kStep) {
        mmap(m_start + kStep, m_mapped - kStep, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE | MAP_FIXED, -1,
             0);
        m_mapped = kStep;
        [[maybe_unused]] int kept = ftruncate(m_file, off_t(kStep)); // or they are used again later
    }
    std::memcpy(m_start, kMagic.data(), kMagic.size());
    m_size = kMagic.size();
}

bool RFItemFile::makeRoom(size_t size) {
    if (m_size + size <= m_mapped)
        return true;
    size_t end = (m_size + size + kStep - 1) / kStep * kStep;
    // Reserves the blocks on the disk first: writing through the map would crash when the disk is full.
    if (end > kLargestFile || posix_fallocate(m_file, off_t(m_mapped), off_t(end - m_mapped)) != 0)
        return false;
    if (mmap(m_start + m_mapped, end - m_mapped, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_FIXED, m_file,
             off_t(m_mapped)) == MAP_FAILED)
        return false;
    m_mapped = end;
    return true;
}

std::u16string_view RFItemFile::append(std::u16string_view text) {
    // The text's length in bytes, then its characters.
    uint32_t bytes = uint32_t(text.size() * sizeof(char16_t));
    if (!makeRoom(sizeof(bytes) + bytes))
        return {};
    std::memcpy(m_start + m_size, &bytes, sizeof(bytes));
    std::byte* characters = m_start + m_size + sizeof(bytes);
    std::memcpy(characters, text.data(), bytes);
    m_size += sizeof(bytes) + bytes;
    return {reinterpret_cast<const char16_t*>(characters), text.size()};
}
