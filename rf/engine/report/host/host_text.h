// Texts on their way from and to a host.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A host's text; a null pointer reads as an empty one.
inline std::u16string_view rfHostText(const char16_t* text) {
    return text ? std::u16string_view(text) : std::u16string_view();
}

inline constexpr std::u16string_view kNoPlace = u"There is no place for the answer.";
// As much of the text as fits before a zero; the rest of the buffer becomes zero, too.
void rfCopyToHost(std::u16string_view text, char16_t* buffer, int64_t capacity);
// The same with the host's answer: 0, or RF_UNKNOWN when there is no buffer.
int rfGiveText(std::u16string_view text, char16_t* buffer, int64_t capacity);
// The same without touching the rest. The buffer has room for one character at least.
void rfCopyEndedToHost(std::u16string_view text, char16_t* buffer, size_t capacity);
// A text of its own for the host, who gives it back with rfStgFree.
char16_t* rfNewHostText(std::u16string_view text);
// Bytes, given back the same way; without any they are zeros.
void* rfNewHostBlock(size_t size);
void* rfNewHostBlock(std::span<const std::byte> bytes);
// An RFTextList with its texts, all in one such block. A null pointer stays one.
void* rfNewHostList(std::span<const char16_t* const> texts);
void* rfNewHostList(const std::vector<std::u16string>& texts);
