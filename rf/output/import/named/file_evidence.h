// What one value of a file leaves open, and its rows tell together: whether days or months come first, and whether NULL
// is a word.
#pragma once

#include "rf/output/import/named/date_orders.h"
#include "rf/output/import/named/named_rows.h"
#include "runtime/value/value.h"

#include <map>
#include <set>

class RFFileEvidence {
public:
    // The types of the columns that the fields go to.
    RFFileEvidence(RFNamedRows& rows, const std::map<size_t, RFValueType>& fields, const RFDateOrders& orders);

    // All dates of the field can be read in this order.
    bool allows(size_t field, RFDateOrder order) const;
    // Its moments are no seconds: they would be thousands of years away.
    bool hasMilliseconds(size_t field) const { return m_withMilliseconds.contains(field); }
    // It stands where no text can: it is no value there, and so it is elsewhere.
    bool isNoValue(std::u16string_view word) const { return m_wordsForNothing.contains(word); }

private:
    std::map<size_t, std::array<bool, 3>> m_isAllowed;
    std::set<size_t> m_withMilliseconds;
    std::set<std::u16string, std::less<>> m_wordsForNothing;
};
