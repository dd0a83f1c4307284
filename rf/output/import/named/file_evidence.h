// What one value of a file leaves open, and its rows tell together: whether days or months come first, which sign
// parts the fraction, and whether NULL is a word.
#pragma once

#include "rf/output/import/named/named_rows.h"
#include "runtime/text/readings.h"
#include "runtime/value/value.h"

#include <map>
#include <set>

struct RFFileField {
    RFValueType type;      // none: debit or credit
    int digitsKept;        // behind the point; below 0 where that is not known
    std::u16string column; // that it goes to
};
using RFFileFields = std::map<size_t, RFFileField>;

// A column of whole numbers takes no fractions, which may leave one reading.
ShrNumberReadings rfReadNumberOfFile(std::u16string_view text, bool isWhole, const ShrRegion& region);

class RFFileEvidence {
public:
    RFFileEvidence(RFNamedRows& rows, const RFFileFields& fields, const ShrDateOrders& orders, const ShrRegion& region);

    // All dates of the field can be read in this order.
    bool allows(size_t field, ShrDateOrder order) const;
    // All numbers of the field can be read with this sign before their fractions. Where both are possible, other fields
    // may tell.
    struct Signs {
        bool point = true, comma = true;
    };
    Signs signsOf(size_t field) const;
    // Numbers above 1 without a sign for per cents.
    bool hasLargeNumbers(size_t field) const { return m_withLargeNumbers.contains(field); }
    // Of fields that tell debit or credit: each of them.
    bool hasBothSides(size_t field) const { return m_withTaken.contains(field) && m_withGiven.contains(field); }
    // Something in it is no number, or begins with a zero as codes do; or no date; or neither debit nor credit.
    bool hasWords(size_t field) const { return m_withWords.contains(field); }
    // Its moments are no seconds: they would be thousands of years away.
    bool hasMilliseconds(size_t field) const { return m_withMilliseconds.contains(field); }
    // The word stands in fields of numbers or dates, where it can only mean no value. Then it means the same in texts.
    bool isNoValue(std::u16string_view word) const { return m_wordsForNothing.contains(word); }

private:
    std::map<size_t, std::array<bool, 3>> m_isAllowed;
    std::map<size_t, Signs> m_signs;
    std::set<size_t> m_withMilliseconds, m_withLargeNumbers, m_withWords, m_withTaken, m_withGiven;
    std::set<std::u16string, std::less<>> m_wordsForNothing;
};
