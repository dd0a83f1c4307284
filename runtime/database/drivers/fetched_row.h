// The row that a statement fetched last. Drivers put in what the database gives; it comes out in the types that the
// columns of the report have. Whatever does not fit is refused, never cut or guessed.
#pragma once

#include "runtime/database/rules.h"
#include "runtime/value/value.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct ShrDbWanted {
    RFValueType type = RFValueType::none; // none: the column is not needed
    int scale = 0;                        // digits behind the point of a decimal
    bool isKey = false;                   // not even rounded: the rounded value may be the key of another row
};

// Null when the text is no number, or one with more digits than a decimal has room for.
RFDecimal ShrDbExactDecimal(std::u16string_view text);
// A number type holds whole numbers up to 2^53, and beyond that only a few. Fractions are always as near as can be.
bool ShrDbIsExactAsNumber(const RFDecimal& value);
bool ShrDbIsMidnight(const RFDateTime& value); // or without a time

class ShrDbFetchedRow {
public:
    void setWanted(std::span<const ShrDbWanted> columns);
    ShrDbReading reading;

    size_t count() const { return m_values.size(); }
    const ShrDbWanted& wanted(size_t column) const { return m_wanted[column]; }
    // Texts are valid until the next row is put in.
    std::span<const RFValueView> values() const { return m_values; }

    // Each is false when the column's type cannot hold the value. Columns count from 0 here.
    bool putNull(size_t column) {
        m_values[column].null = true;
        return true;
    }
    bool putInteger(size_t column, int64_t value);
    bool putNumber(size_t column, double value);
    // Into a decimal, with more digits than are wanted: a fraction that stands among whole numbers stays one.
    bool putFraction(size_t column, double value);
    bool putText(size_t column, std::string_view utf8);
    bool putText(size_t column, std::u16string_view text);
    bool putDateTime(size_t column, const RFDateTime& value);
    bool putBytes(size_t column, std::string_view bytes);

private:
    bool putDecimal(size_t column, const RFDecimal& value);
    bool putReadable(size_t column, std::u16string_view text);
    std::u16string_view kept(RFValueType type, std::u16string_view text) const;

    std::vector<ShrDbWanted> m_wanted;
    std::vector<RFValueView> m_values;
    std::vector<std::u16string> m_texts; // by column; they only grow
    bool m_hasToldOfInfinity = false;
};
