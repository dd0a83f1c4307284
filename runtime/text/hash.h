// Finding short texts quickly: names, keywords, constants.
#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

inline size_t ShrHashText(std::u16string_view text) {
    constexpr uint64_t kMultiplier = 0x9E3779B97F4A7C15; // from the golden ratio
    constexpr size_t kAtOnce = sizeof(uint64_t) / sizeof(char16_t);
    uint64_t hash = text.size();
    auto mix = [&](uint64_t word) {
        hash = (hash ^ word) * kMultiplier;
        hash ^= hash >> 32;
    };
    for (; text.size() >= kAtOnce; text.remove_prefix(kAtOnce)) {
        uint64_t word;
        std::memcpy(&word, text.data(), sizeof word);
        mix(word);
    }
    uint64_t rest = 0;
    for (char16_t c : text)
        rest = rest << 16 | c;
    mix(rest);
    return size_t(hash);
}

// What == gives, but not character by character.
inline bool ShrIsSameText(std::u16string_view a, std::u16string_view b) {
    return a.size() == b.size() && std::memcmp(a.data(), b.data(), a.size() * sizeof(char16_t)) == 0;
}
