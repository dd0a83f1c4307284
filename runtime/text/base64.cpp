/*
 * Turns bytes into base64 and back, three bytes to four digits, through a number in which the
 * earlier byte or digit stands higher.
 */
#include "runtime/text/base64.h"

#include <algorithm>
#include <cstdint>

namespace {

constexpr std::u16string_view kDigits = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr size_t kBytes = 3, kLetters = 4; // go together, and so does what is left in the end

} // namespace

std::u16string ShrToBase64(std::span<const std::byte> bytes) {
    std::u16string text;
    text.reserve((bytes.size() + kBytes - 1) / kBytes * kLetters);
    for (size_t at = 0; at < bytes.size(); at += kBytes) {
        const size_t count = std::min(bytes.size() - at, kBytes);
        uint32_t bits = 0;
        for (size_t i = 0; i < count; ++i)
            bits |= uint32_t(bytes[at + i]) << (16 - 8 * i);
        // count bytes fill count + 1 digits: the byte 0x4D alone gives 19 and 16, so "TQ==".
        for (size_t i = 0; i < kLetters; ++i)
            text += i <= count ? kDigits[bits >> (18 - 6 * i) & 63] : u'=';
    }
    return text;
}

std::optional<std::vector<std::byte>> ShrFromBase64(std::u16string_view text) {
    if (text.size() % kLetters != 0)
        return std::nullopt;
    // A third "=" stays and is refused below as no digit.
    for (int filling = 0; filling < 2 && text.ends_with(u'='); ++filling)
        text.remove_suffix(1);
    std::vector<std::byte> bytes;
    bytes.reserve(text.size() * kBytes / kLetters);
    uint32_t bits = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        const size_t digit = kDigits.find(text[at]);
        if (digit == kDigits.npos)
            return std::nullopt;
        bits = bits << 6 | uint32_t(digit);
        // The first digit of four completes no byte, the others one each. "TQ" gives 19 * 64 + 16
        // = 1232, and 1232 >> 4 is 0x4D again.
        if (const size_t letter = at % kLetters; letter > 0)
            bytes.push_back(std::byte(bits >> (6 - 2 * letter)));
    }
    return bytes;
}
