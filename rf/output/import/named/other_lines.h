// Lines that are no records for certain: headings in another language, remarks below a list, and balances or totals
// with a word where records have a day or a number. A warning names them.
#pragma once

#include "rf/output/import/item_import.h"
#include "rf/output/import/named/unclear_values.h"

class RFOtherLines {
public:
    RFOtherLines(const RFNamedRows& rows, const RFItemImport& items, const RFUnclearValues& unclear)
        : m_rows(rows), m_items(items), m_unclear(unclear) {}

    // A second line of headings: words stand where all records have numbers and days.
    bool isHeading() const;
    // Below the list, and where a word stands in the place of a day: "Closing balance;;900.00". A total calls itself
    // one.
    bool isRemark();
    // The first word in the place of a value, where no line may have one.
    const std::u16string& misfit() const { return m_misfit; }

private:
    bool isMisfit(size_t number, const RFFileField& field) const;
    bool isLikeRecord(const RFNamedRows& rows) const;
    int64_t findRemarks() const;

    const RFNamedRows& m_rows;
    const RFItemImport& m_items;
    const RFUnclearValues& m_unclear;
    std::u16string m_misfit;
    std::optional<int64_t> m_remarksFrom; // a line, once it is known
};
