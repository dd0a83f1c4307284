// Bytes as a text of letters, digits, "+" and "/", for documents that hold nothing but text.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <vector>

std::u16string ShrToBase64(std::span<const std::byte> bytes);
// Nothing when the text is not whole.
std::optional<std::vector<std::byte>> ShrFromBase64(std::u16string_view text);
