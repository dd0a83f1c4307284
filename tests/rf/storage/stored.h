// Definitions and helpers for the tests of images and report files.
#pragma once

#include "include/rowframe/storage.h"
#include "rf/api/assembly.h"
#include "runtime/storage/bytes.h"
#include "runtime/text/text.h"
#include "tests/rf/storage/definitions.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

// Throws the compiler's message, so the result is not null and a faulty definition fails the test
// at once.
inline std::unique_ptr<RFInstance> compiled(std::u16string_view definition) {
    std::u16string error;
    auto instance = rfCompile(definition, error);
    if (!instance)
        throw std::runtime_error(ShrToUtf8(error));
    return instance;
}

// Bytes made by hand, in either byte order.
struct Bytes {
    // The number's type sets the width: add(2) appends four bytes, add('x') one.
    template <typename Number>
    Bytes& add(Number number) {
        ShrAppend(all, isSwapped ? ShrSwapped(number) : number);
        return *this;
    }
    // Overwrites as many bytes as the number has, in the same byte order, so the offsets behind it
    // stay valid.
    template <typename Number>
    Bytes& put(size_t offset, Number number) {
        all.replace(offset, sizeof(number), Bytes{{}, isSwapped}.add(number).all);
        return *this;
    }
    // Fills up with zeros but does not cut: raw("abc", 8) appends eight bytes, raw("abc", 2)
    // three.
    Bytes& raw(std::string_view bytes, size_t filledTo = 0) {
        all.append(bytes).append(std::max(filledTo, bytes.size()) - bytes.size(), '\0');
        return *this;
    }
    Bytes& counted(std::string_view bytes) { return add(uint32_t(bytes.size())).raw(bytes); }

    // Stays the first field, as put() initializes both by position.
    std::string all;
    bool isSwapped = false;
};

// The ending zero counts as text, so "Temp" gives 10 bytes.
inline std::string ended(std::u16string_view text) {
    return std::string(ShrBytesOf(text)) + std::string(2, '\0');
}

class InFolder : public testing::Test {
protected:
    InFolder() { std::filesystem::create_directories(folder); }
    ~InFolder() override { std::filesystem::remove_all(folder); }
    std::u16string path(const std::string& name) const { return ShrFromUtf8((folder / name).string()); }

    // The process id keeps test programs that run side by side apart.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowframe-storage-" + std::to_string(getpid()));
};
