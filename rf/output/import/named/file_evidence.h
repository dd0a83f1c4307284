// What one value of a file leaves open, and its rows tell together: whether days or months come first, which sign
// parts the fraction, and whether NULL is a word.
#pragma once

#include "rf/output/import/named/date_orders.h"
#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/named/number_signs.h"
#include "runtime/value/value.h"

#include <map>
#include <set>

struct RFFileField {
    RFValueType type;
    bool isWhole;          // takes no fractions
    std::u16string column; // that it goes to
};
using RFFileFields = std::map<size_t, RFFileField>;

class RFFileEvidence {
public:
    RFFileEvidence(RFNamedRows& rows, const RFFileFields& fields, const RFDateOrders& orders,
                   const RFNumberSigns& signs);

    // All dates of the field can be read in this order.
    bool allows(size_t field, RFDateOrder order) const;
    // All numbers of the field can be read with the signs of the user's region, or with those of others. Where both are
    // possible, other fields may tell.
    struct Signs {
        bool own = true, foreign = true;
    };
    Signs signsOf(size_t field) const;
    // Its moments are no seconds: they would be thousands of years away.
    bool hasMilliseconds(size_t field) const { return m_withMilliseconds.contains(field); }
    // It stands where no text can: it is no value there, and so it is elsewhere.
    bool isNoValue(std::u16string_view word) const { return m_wordsForNothing.contains(word); }

private:
    std::map<size_t, std::array<bool, 3>> m_isAllowed;
    std::map<size_t, Signs> m_signs;
    std::set<size_t> m_withMilliseconds;
    std::set<std::u16string, std::less<>> m_wordsForNothing;
};
