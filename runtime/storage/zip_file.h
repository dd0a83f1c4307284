// Zip archives, as packages of documents use them.
#pragma once

#include "runtime/storage/packed_content.h"

#include <span>
#include <string>
#include <string_view>

struct ShrZipEntry {
    std::string path; // with "/" behind each folder
    std::string bytes;
    ShrPackedContent* rest = nullptr; // comes behind the bytes
};

// False leaves an older file as it was; also when something is larger than such an archive can tell.
bool ShrWriteZip(std::u16string_view file, std::span<const ShrZipEntry> entries);
