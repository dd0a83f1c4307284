/*
 * Copies UTF-16 text and bytes to where a host can read them: into a buffer that the host brings,
 * or into a block allocated here. Each such block is an array of char16_t, whatever it holds, so
 * one way of giving back fits them all. A list is one block as well: the header, then the
 * pointers, then the characters.
 */
#include "rf/engine/report/host/host_text.h"

#include "include/rowframe/interfaces.h"
#include "runtime/reason.h"

#include <algorithm>

char16_t* rfNewHostText(std::u16string_view text) {
    char16_t* copy = new char16_t[text.size() + 1];
    std::copy(text.begin(), text.end(), copy);
    copy[text.size()] = u'\0';
    return copy;
}

void rfCopyToHost(std::u16string_view text, char16_t* buffer, int64_t capacity) {
    if (!buffer || capacity <= 0)
        return;
    // One place is kept for the zero: with a capacity of 4, "abcdef" leaves "abc" and a zero, and
    // "a" is followed by three zeros.
    const size_t length = text.copy(buffer, size_t(capacity) - 1);
    std::fill(buffer + length, buffer + capacity, u'\0');
}

int rfGiveText(std::u16string_view text, char16_t* buffer, int64_t capacity) {
    if (!buffer || capacity <= 0)
        return ShrNoteReason(kNoPlace), RF_UNKNOWN;
    rfCopyToHost(text, buffer, capacity);
    return 0;
}

void rfCopyEndedToHost(std::u16string_view text, char16_t* buffer, size_t capacity) {
    buffer[text.copy(buffer, capacity - 1)] = u'\0';
}

void* rfNewHostBlock(size_t size) {
    // Rounds up and has room to spare: 5 bytes get 3 characters, and 0 bytes still get one. The
    // empty parentheses fill the block with zeros.
    return new char16_t[size / sizeof(char16_t) + 1]();
}

void* rfNewHostBlock(std::span<const std::byte> bytes) {
    void* block = rfNewHostBlock(bytes.size());
    std::ranges::copy(bytes, static_cast<std::byte*>(block));
    return block;
}

void* rfNewHostList(std::span<const char16_t* const> texts) {
    size_t characters = 0;
    for (const char16_t* text : texts)
        characters += rfHostText(text).size() + 1;
    void* block = rfNewHostBlock(sizeof(RFTextList) + texts.size_bytes() + characters * sizeof(char16_t));
    auto* entry = static_cast<const char16_t**>(static_cast<void*>(static_cast<RFTextList*>(block) + 1));
    auto* free = static_cast<char16_t*>(static_cast<void*>(entry + texts.size()));
    new (block) RFTextList{entry, int32_t(texts.size())};
    for (const char16_t* text : texts) {
        *entry++ = text ? free : nullptr;
        // The step of 1 leaves a zero that the block already has. A null text uses up one place
        // too, just as it was counted above.
        free = std::ranges::copy(rfHostText(text), free).out + 1;
    }
    return block;
}

void* rfNewHostList(const std::vector<std::u16string>& texts) {
    std::vector<const char16_t*> addresses;
    for (const std::u16string& text : texts)
        addresses.push_back(text.c_str());
    return rfNewHostList(addresses);
}
