// Lines that are no records for certain: headings in another language, remarks below a list, and balances or totals
// with a word where records have a day or a number. A warning names them.
#pragma once

#include "rf/output/import/named/field_values.h"

class RFOtherLines {
public:
    RFOtherLines(const RFNamedRows& rows, const RFItemImport& items, const RFFieldFacts& facts,
                 const RFFieldValues& values)
        : m_rows(rows), m_items(items), m_facts(facts), m_values(values) {}

    // A second line of headings: words stand where all records have numbers and days. Or a ruler: "--,----"
    bool isHeading() const;
    // "# made on Monday", in one field where records have several. Below the list, and where a word stands in the place
    // of a day: "Closing balance;;900.00". A total calls itself one.
    bool isRemark();
    // The first word in the place of a value, where no line may have one.
    const std::u16string& misfit() const { return m_misfit; }

private:
    bool isForTexts(size_t field) const;
    bool isForValues(size_t field) const; // numbers and days
    bool isMisfit(size_t field) const;
    bool isLikeRecord(const RFNamedRows& rows) const;
    int64_t findRemarks() const;

    const RFNamedRows& m_rows;
    const RFItemImport& m_items;
    const RFFieldFacts& m_facts;
    const RFFieldValues& m_values;
    std::u16string m_misfit;
    std::optional<int64_t> m_remarksFrom; // a line, once it is known
};
