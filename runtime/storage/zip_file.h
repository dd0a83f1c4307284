// Zip archives, as packages of documents use them.
#pragma once

#include <optional>
#include <span>
#include <string>

struct ShrZipEntry {
    std::string path; // with "/" behind each folder
    std::string bytes;
    std::string rest = {}; // a file, whose content comes behind the bytes
};

std::optional<std::string> ShrZipImage(std::span<const ShrZipEntry> entries);
