// What one value of a file leaves open, and its rows tell together: whether days or months come first, which sign
// parts the fraction, and whether NULL is a word.
#pragma once

#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/named/select_answer.h"
#include "runtime/text/readings.h"
#include "runtime/value/value.h"

#include <map>
#include <set>

// What a field is read for.
struct RFFileField {
    RFValueType type = RFValueType::none; // none: debit or credit
    int digitsKept = 0;                   // behind the point; below 0 where that is not known
    int column = 0;                       // that it goes to
    std::u16string name = {};             // of the column
    RFSelectAnswer answer = {};           // of the select, which may leave lines out
    bool isBeside = false;                // it only says more of what another field has
};
using RFFileFields = std::map<size_t, RFFileField>;

// A column of whole numbers takes no fractions, which may leave one reading.
ShrNumberReadings rfReadNumberOfFile(std::u16string_view text, bool isWhole, const ShrRegion& region);

// "n/a" among numbers or days. Among texts, it is one.
bool rfMeansNothing(std::u16string_view text, RFValueType type);

class RFFileEvidence {
public:
    RFFileEvidence(RFNamedRows& rows, const RFFileFields& fields, const ShrDateOrders& orders, const ShrRegion& region);

    struct Field {
        std::array<bool, 3> orders = {true, true, true}; // in which all of its dates can be read
        // All of its numbers can be read with this sign before their fractions. Where both are possible, other fields
        // may tell.
        bool hasPoint = true, hasComma = true;
        bool hasLargeNumbers = false;            // above 1 without a sign for per cents
        bool hasTaken = false, hasGiven = false; // where it tells debit or credit
        // Something in it is no number, or begins with a zero as codes do; or no date; or neither debit nor credit.
        bool hasWords = false;
        bool hasShortDays = false;    // "Jan 5", so "Jan 26" beside it is a day, too, and no month of 2026
        bool hasMilliseconds = false; // its moments are no seconds: they would be thousands of years away
    };
    const Field& of(size_t field) { return m_fields[field]; }
    // The word stands in fields of numbers or dates, where it can only mean no value. Then it means the same in texts.
    bool isNoValue(std::u16string_view word) const { return m_wordsForNothing.contains(word); }

private:
    void look(Field& seen, const RFNamedValue& value, const RFFileField& target, const ShrDateOrders& orders,
              const ShrRegion& region);

    std::map<size_t, Field> m_fields;
    std::set<std::u16string, std::less<>> m_wordsForNothing;
};
