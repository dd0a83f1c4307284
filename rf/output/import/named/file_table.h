// All rows of a file at once, as numbers, words and blanks: what they prove together needs no language.
#pragma once

#include "rf/output/import/named/named_rows.h"

#include <algorithm>
#include <array>
#include <set>

class RFFileTable {
public:
    enum class Cell : uint8_t { blank, number, firstWord, secondWord, text }; // the first two words of a field
    static constexpr int64_t kUnits = 10000;                                  // of a 1

    RFFileTable(RFNamedRows& rows, const ShrRegion& region, bool usesCommas);

    size_t rows() const { return m_places.size(); }
    size_t fields() const { return m_fields; }
    Cell cell(size_t row, size_t field) const { return m_cells[row * m_fields + field]; }
    bool isNumber(size_t row, size_t field) const { return cell(row, field) == Cell::number; }
    int64_t number(size_t row, size_t field) const { return m_numbers[row * m_fields + field]; } // 0 for all else
    void setNumber(size_t row, size_t field, int64_t number) {
        m_numbers[row * m_fields + field] = number;
        m_cells[row * m_fields + field] = Cell::number;
    }
    void clear(size_t row, size_t field) { m_cells[row * m_fields + field] = Cell::blank; }
    std::u16string place(size_t row) const { return m_unit + u' ' + ShrIntegerText(m_places[row]); }
    // Of a field that has two words in turn, and nothing else; but for rows that are no records.
    const std::array<std::u16string, 2>* wordsOf(size_t field, const std::set<size_t>& others) const;
    // Some amounts have "CR" behind them, and the others nothing: these went the other way.
    bool isMarked(size_t row, size_t field) const {
        return std::ranges::binary_search(m_marked, row * m_fields + field);
    }
    bool hasGivenAlone(size_t field) const { return m_marks[field] == (kGiven | kUnmarked); }
    // Of rows that have texts alone, and none in the first field.
    const std::map<size_t, std::vector<std::u16string>>& looseTexts() const { return m_looseTexts; }
    // The texts of the first and the last row, which may say what they are.
    const std::vector<std::u16string>& textsOf(size_t row) const { return row == 0 ? m_firstTexts : m_lastTexts; }

private:
    struct Unclear { // "1.250"
        size_t cell;
        int64_t other;
    };
    Cell read(const RFNamedValue& value, size_t field, const ShrRegion& region, int64_t& number);

    size_t m_fields;
    std::vector<Cell> m_cells;
    std::vector<int64_t> m_numbers, m_places;
    std::u16string m_unit;
    std::vector<std::array<std::u16string, 2>> m_words; // by field
    std::vector<std::u16string> m_firstTexts, m_lastTexts;
    std::map<size_t, std::vector<std::u16string>> m_looseTexts;
    std::vector<Unclear> m_unclear;
    static constexpr uint8_t kGiven = 1, kTaken = 2, kUnmarked = 4;
    std::vector<uint8_t> m_marks; // by field
    std::vector<size_t> m_marked; // cells with "CR"
    bool m_hasPlainNumbers, m_hasPoints = false, m_hasCommas = false;
};
