// Files that appear whole or not at all.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>

// Writes beside the target and renames when everything is on the disk. On failure an older file stays as it was.
bool cvReplaceFile(std::u16string_view file, std::span<const std::byte> content);
