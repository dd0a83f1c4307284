// Texts of rows in a temporary file, for reports that ask to be kept on disk. The file is mapped: reading a text is the
// same as in memory, and what is not looked at leaves memory when it gets scarce. Nobody else can open the file, and it
// is gone when the report is.
#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <string_view>

class RFItemFile {
public:
    // Nothing when no file can be made.
    static std::unique_ptr<RFItemFile> open();
    ~RFItemFile();
    RFItemFile(const RFItemFile&) = delete;

    // The text as it stands in the file, or nothing when the disk is full. Texts are never rewritten.
    std::u16string_view append(std::u16string_view text);
    bool contains(const void* address) const { return address >= m_start && address < m_start + m_size; }
    // Forgets all texts.
    void truncate();

    std::span<const std::byte> content() const { return {m_start, m_size}; }

private:
    RFItemFile(int file, std::byte* start);
    bool makeRoom(size_t size);

    int m_file;
    std::byte* m_start; // of addresses reserved for the largest file
    size_t m_size = 0;
    size_t m_mapped = 0;
};
