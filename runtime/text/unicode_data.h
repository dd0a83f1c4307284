// What text.cpp and collation.cpp know about letters: compact lists that they unfold into tables at first use.
#pragma once

#include <cstdint>
#include <span>

// Every step-th character from first to last has its counterpart delta further on.
struct ShrCharacterRun {
    uint16_t first, last, step;
    int32_t delta;
};

// A letter with an accent and the letter below the accent.
struct ShrBaseLetter {
    char16_t letter, base;
};

std::span<const ShrCharacterRun> shrLowerRuns();
std::span<const ShrCharacterRun> shrUpperRuns();
std::span<const ShrBaseLetter> shrBaseLetters();
