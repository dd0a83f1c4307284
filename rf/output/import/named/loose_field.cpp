/*
 * Sorts the texts of one field, row by row, into numbers, words or neither, and keeps a compact
 * value for each row. The kind starts as blank, is settled by the first text, and falls to others
 * for good once a later text does not suit it. Rows must come in order and without gaps, blank
 * ones too, since the place of a value in its vector is the number of its row.
 */
#include "rf/output/import/named/loose_field.h"

#include "rf/output/import/named/file_amounts.h"
#include "rf/output/import/named/file_evidence.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr int64_t kNone = RFFileAmounts::kNone;

// "80.00" or "80,00": most can be read in one way alone, and fast. kNone for all others.
int64_t readPlain(std::u16string_view text) {
    constexpr size_t kMostDigits = 12;
    // One cent is 10000 units: "80.00" gives 8000 cents and so 80000000 units. With 12 characters
    // at most, the product stays far inside int64_t.
    constexpr int64_t kCents = 10000;
    const bool isNegative = text.starts_with(u'-');
    text.remove_prefix(isNegative);
    int64_t cents = 0;
    if (text.size() < 4 || text.size() > kMostDigits ||
        (text[text.size() - 3] != u'.' && text[text.size() - 3] != u','))
        return kNone;
    for (size_t at = 0; at < text.size(); ++at)
        if (ShrIsDigit(text[at]))
            cents = 10 * cents + (text[at] - u'0');
        else if (at + 3 != text.size())
            return kNone;
    return (isNegative ? -cents : cents) * kCents;
}

int64_t unitsOf(const std::optional<std::u16string>& number) {
    const std::optional<RFValue> value = number ? RFValue::parse(*number, RFValueType::decimal) : std::nullopt;
    return value ? RFFileAmounts::unitsOf(*value) : kNone;
}

} // namespace

void RFLooseField::add(std::u16string_view whole, const ShrRegion& region) {
    ++m_rows;
    if (m_kind == Kind::others)
        return;
    const std::u16string_view text = ShrTrim(whole);
    const bool mayBeNumber = !text.empty() && std::ranges::any_of(text, ShrIsDigit);
    if (m_kind == Kind::blank && !text.empty())
        m_kind = mayBeNumber ? Kind::numbers : Kind::words;
    // "n/a" among numbers, or "12" among words, ends both uses of the field. A blank settles
    // nothing.
    if (!text.empty() && mayBeNumber != (m_kind == Kind::numbers))
        m_kind = Kind::others;
    if (m_kind == Kind::numbers)
        addNumber(text, region);
    else if (m_kind == Kind::words)
        addWord(text);
    if (m_kind != Kind::others)
        return;
    m_numbers = {};
    m_words.clear();
    m_wordOfRow.clear();
}

void RFLooseField::addNumber(std::u16string_view text, const ShrRegion& region) {
    std::array<int64_t, 2> units = {kNone, kNone};
    if (const int64_t plain = text.empty() ? kNone : readPlain(text); plain != kNone) {
        // The comparison serves as the index: 0 for a point, 1 for a comma. The other reading
        // stays kNone and is dropped below, so one "80,00" rules out points for the whole field.
        units[text[text.size() - 3] == u','] = plain;
        m_hasFractions = true;
    } else if (!text.empty()) {
        const ShrNumberReadings readings = rfReadNumberOfFile(text, false, region);
        units = {unitsOf(readings.withPoint), unitsOf(readings.withComma)};
    }
    for (size_t i = 0; i < units.size(); ++i)
        if (!text.empty() && units[i] == kNone)
            m_numbers[i].reset();
        else if (m_numbers[i]) {
            // Fills in the blanks above the first number, which add has passed over.
            m_numbers[i]->resize(m_rows - 1, kNone);
            m_numbers[i]->push_back(units[i]);
        }
    if (!m_numbers[0] && !m_numbers[1])
        m_kind = Kind::others;
}

void RFLooseField::addWord(std::u16string_view text) {
    constexpr size_t kLongest = 20, kMostWords = 2, kLettersOfCurrency = 3;
    const auto isCapital = [](char16_t c) { return c >= u'A' && c <= u'Z'; };
    const bool isCurrency = text.size() == kLettersOfCurrency && std::ranges::all_of(text, isCapital);
    auto word = std::ranges::find(m_words, text);
    if (word == m_words.end() && !text.empty())
        word = m_words.insert(word, std::u16string(text));
    // Blank rows above the first word get 0 here: three of them if it stands in the fourth row.
    m_wordOfRow.resize(m_rows - 1);
    m_wordOfRow.push_back(text.empty() ? uint8_t(0) : uint8_t(word - m_words.begin() + 1));
    // A third word is stored first and then ends the field; add clears the lists after it.
    if (m_words.size() > kMostWords || text.size() > kLongest || isCurrency)
        m_kind = Kind::others;
}

std::vector<const RFLooseField::Numbers*> RFLooseField::readings() const {
    std::vector<const Numbers*> all;
    for (const std::optional<Numbers>& numbers : m_numbers)
        if (m_kind == Kind::numbers && numbers)
            all.push_back(&*numbers);
    return all;
}
