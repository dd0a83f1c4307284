// A file that is read piece by piece, at any place.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

class CVInputFile {
public:
    // Null for what has no places, like a pipe. When another file takes its name, this one is still read.
    static std::shared_ptr<const CVInputFile> open(std::u16string_view file);

    CVInputFile(int descriptor, uint64_t size) : size(size), m_descriptor(descriptor) {}
    ~CVInputFile();
    CVInputFile(const CVInputFile&) = delete;

    bool read(uint64_t offset, std::span<char> bytes) const; // all of them, or it fails

    const uint64_t size;

private:
    const int m_descriptor;
};
