// A field of a file that no column takes. It may tell which amounts went out: as a running balance, or by a word for
// each side.
#pragma once

#include "runtime/region.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class RFLooseField {
public:
    RFLooseField(size_t field, std::u16string name) : field(field), name(std::move(name)) {}

    const size_t field;
    const std::u16string name;
    void add(std::u16string_view text, const ShrRegion& region); // of the next row

    // All its numbers, RFFileAmounts::kNone for each blank. "1.250" may be read in two ways, and is mostly meant in
    // one.
    using Numbers = std::vector<int64_t>;
    std::vector<const Numbers*> readings() const;
    bool isBlank() const { return m_kind == Kind::blank; }
    bool hasFractions() const { return m_hasFractions; }

    // One word or two, and nothing else, as "Sent" and "Received". A currency is none.
    const std::vector<std::u16string>& words() const { return m_words; }
    // 0 for a blank, or else the number of its word.
    int wordAt(size_t row) const { return m_wordOfRow[row]; }

private:
    enum class Kind : uint8_t { blank, numbers, words, others } m_kind = Kind::blank;
    void addNumber(std::u16string_view text, const ShrRegion& region);
    void addWord(std::u16string_view text);

    size_t m_rows = 0;
    std::array<std::optional<Numbers>, 2> m_numbers = {Numbers(), Numbers()}; // with points, and with commas
    bool m_hasFractions = false;
    std::vector<std::u16string> m_words;
    std::vector<uint8_t> m_wordOfRow;
};
