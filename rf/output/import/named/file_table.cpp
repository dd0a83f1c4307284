/*
 * Reads the rows once into one flat list of cells, with numbers in units of 1/10000 and other
 * texts marked as the first or second word of their field, or as neither. The constructor calls
 * read for the cells; pointOf and unitsOf settle common numbers fast, and rfReadNumberOfFile gets
 * the harder ones. A number with two different readings is stored as if it had a point, and its
 * other reading waits in m_unclear. After the last row, the signs seen in clear numbers help to
 * decide which of the two stays.
 */
#include "rf/output/import/named/file_table.h"

#include "rf/data/patience.h"
#include "rf/output/import/named/book_sides.h"
#include "rf/output/import/named/file_evidence.h"
#include "runtime/text/characters.h"

#include <algorithm>

namespace {

using Kind = RFNamedValue::Kind;

// Of a plain number with a point. Nothing when it has more digits than amounts have.
std::optional<int64_t> unitsOf(std::u16string_view text) {
    constexpr size_t kMostDigits = 18;
    const bool isNegative = text.starts_with(u'-');
    text.remove_prefix(isNegative || text.starts_with(u'+'));
    // The scale is 0 up to the point, then 10000, and a tenth of that with each decimal: "12.5"
    // ends as 125 with a scale of 1000, which makes 125000.
    int64_t units = 0, scale = 0;
    if (text.empty() || text.size() > kMostDigits)
        return std::nullopt;
    for (const char16_t c : text) {
        if (c == u'.' && scale == 0) {
            scale = RFFileTable::kUnits;
            continue;
        }
        // Tested before the digit is added, so units stay below 10^11 and the last factor of 10000
        // cannot overflow. Behind the fourth decimal just zeros may follow: "1.50000" passes,
        // "1.00001" does not.
        if (!ShrIsDigit(c) || units > INT64_MAX / 1000000000 || (scale == 1 && c != u'0'))
            return std::nullopt;
        if (scale == 1)
            continue;
        units = units * 10 + (c - u'0');
        scale /= 10;
    }
    units *= scale == 0 ? RFFileTable::kUnits : scale;
    return isNegative ? -units : units;
}

// "12,50": most amounts can be read in one way alone, and fast. Gives the sign before the fraction, or 0.
char16_t pointOf(std::u16string_view text) {
    const size_t point = text.find_first_of(u".,");
    // Three digits behind the sign, as in "1.250", may be thousands, so these go to the slower
    // reading. So does "1.234,50", whose second sign fails in the loop below.
    if (point == text.npos || point == 0 || text.size() - point == 4 || point + 1 == text.size())
        return 0;
    const bool isNegative = text[0] == u'-';
    for (size_t at = isNegative; at < text.size(); ++at)
        if (at != point && !ShrIsDigit(text[at]))
            return 0;
    return point > size_t(isNegative) ? text[point] : u'\0';
}

// Days and names have digits, too.
bool mayBeNumber(std::u16string_view text) {
    constexpr size_t kLongestAmount = 30;
    constexpr int kMostLetters = 5; // of a currency, and of a side of the books
    // "007" is out, "0.50" is not. The limit on the length also keeps the text within the array of
    // 32 that read copies it to.
    if (text.size() > kLongestAmount || (text.size() > 1 && text[0] == u'0' && ShrIsDigit(text[1])))
        return false;
    int letters = 0, digits = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        const char16_t c = text[at];
        // "2026-01-05" has its sign between digits and drops out, while "-12" and "12-" may be
        // numbers.
        const bool isInside = digits > 0 && at + 1 < text.size() && ShrIsDigit(text[at + 1]);
        if (c == u'%' || c == u':' || (isInside && (c == u'-' || c == u'/')))
            return false;
        digits += ShrIsDigit(c);
        letters += ShrIsAlphabetic(c);
    }
    return digits > 0 && letters <= kMostLetters;
}

} // namespace

RFFileTable::RFFileTable(RFNamedRows& rows, const ShrRegion& region, bool usesCommas)
    : m_fields(rows.names.size()), m_words(m_fields), m_marks(m_fields), m_hasPlainNumbers(rows.hasPlainNumbers) {
    m_lastTexts.resize(m_fields);
    try {
        int count = 0;
        rows.read([&] {
            for (size_t field = 0; field < m_fields; ++field) {
                int64_t number = 0;
                // read notes an unclear number under m_numbers.size(), so the number must be added
                // after the call. Short rows are filled up with blanks, or row * m_fields + field
                // would miss its cell.
                m_cells.push_back(field < rows.values.size() ? read(rows.values[field], field, region, number)
                                                             : Cell::blank);
                m_numbers.push_back(number);
                // Cells come in rising order, which keeps m_marked sorted for the binary search in
                // isMarked.
                if (number > 0 && rfHasSideOfBook(rows.values[field].text))
                    m_marked.push_back(m_numbers.size() - 1);
                // This row is not in m_places yet, so the size of that is its index.
                if (number != 0)
                    m_marks[field] |= number < 0 ? kTaken : isMarked(m_places.size(), field) ? kGiven : kUnmarked;
            }
            m_unit = rows.at().unit;
            m_places.push_back(rows.at().number);
            for (size_t field = 0; field < m_fields; ++field)
                m_lastTexts[field] = field < rows.values.size() ? rows.values[field].text : std::u16string_view();
            if (count == 0)
                m_firstTexts = m_lastTexts;
            // The cells of this row alone. A row that is blank throughout is kept, too.
            const std::span cells = std::span(m_cells).last(m_fields);
            if (m_fields > 0 && cells[0] == Cell::blank && std::ranges::count(cells, Cell::number) == 0)
                m_looseTexts[m_places.size() - 1] = m_lastTexts;
            return RFPatience::goesOn(++count);
        });
    } catch (const RFUnreadableFile&) { // the import reports it when it gets there
    }
    // This waits for the end, as a late number may be the proof. If clear numbers show one sign
    // alone, it wins; otherwise usesCommas counts, unless the rows have commas themselves. With
    // commas, "1.250" turns from 12500 units into 12500000.
    if (m_hasCommas != m_hasPoints ? m_hasCommas : usesCommas && !rows.hasCommas)
        for (const Unclear& unclear : m_unclear)
            m_numbers[unclear.cell] = unclear.other;
}

RFFileTable::Cell RFFileTable::read(const RFNamedValue& value, size_t field, const ShrRegion& region, int64_t& number) {
    const std::u16string_view text = ShrTrim(value.text);
    if (text.empty() || value.kind == Kind::null)
        return Cell::blank;
    const bool isNumber = mayBeNumber(text);
    const char16_t point = isNumber && !m_hasPlainNumbers ? pointOf(text) : u'\0';
    if (point != 0) {
        std::array<char16_t, 32> plain;
        std::ranges::replace_copy(text, plain.begin(), u',', u'.');
        if (const std::optional<int64_t> units = unitsOf({plain.data(), text.size()})) {
            (point == u',' ? m_hasCommas : m_hasPoints) = true;
            number = *units;
            return Cell::number;
        }
    }
    // Digits alone prove neither sign. Where unitsOf refuses the text, it goes on as a word.
    if (isNumber && (m_hasPlainNumbers || std::ranges::all_of(text, ShrIsDigit))) {
        if (const std::optional<int64_t> units = unitsOf(text)) {
            number = *units;
            return Cell::number;
        }
    } else if (isNumber) {
        const ShrNumberReadings readings = rfReadNumberOfFile(text, false, region);
        const std::optional<int64_t> withPoint = readings.withPoint ? unitsOf(*readings.withPoint) : std::nullopt,
                                     withComma = readings.withComma ? unitsOf(*readings.withComma) : std::nullopt;
        if (withPoint || withComma) {
            number = withPoint ? *withPoint : *withComma;
            m_hasPoints |= !withComma;
            m_hasCommas |= !withPoint;
            if (withPoint && withComma && withPoint != withComma)
                m_unclear.push_back({m_numbers.size(), *withComma});
            return Cell::number;
        }
    }
    // The text is not empty here, so an empty word means that none was seen yet.
    auto& [first, second] = m_words[field];
    if (first.empty())
        first = text;
    if (text == first)
        return Cell::firstWord;
    if (second.empty())
        second = text;
    return text == second ? Cell::secondWord : Cell::text;
}

const std::array<std::u16string, 2>* RFFileTable::wordsOf(size_t field, const std::set<size_t>& others) const {
    // One blank or number in a row outside the others is enough to refuse the field.
    for (size_t row = 0; row < rows(); ++row)
        if (!others.contains(row) && cell(row, field) != Cell::firstWord && cell(row, field) != Cell::secondWord)
            return nullptr;
    return m_words[field][1].empty() ? nullptr : &m_words[field];
}
