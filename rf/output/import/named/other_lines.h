// Lines that are no records for certain: headings in another language, remarks below a list, and balances or totals
// with a word where records have a day or a number. A warning names them.
#pragma once

#include "rf/output/import/item_import.h"
#include "rf/output/import/named/unclear_values.h"

class RFOtherLines {
public:
    struct Field {
        size_t number;
        int column;
        RFValueType type; // none: its values are texts
        std::u16string name;
        bool isAnswered; // the select says which lines are left out
    };
    RFOtherLines(const RFNamedRows& rows, const RFItemImport& items, const RFUnclearValues& unclear)
        : m_rows(rows), m_items(items), m_unclear(unclear) {}
    void setFields(std::vector<Field> fields) { m_fields = std::move(fields); }

    // A second line of headings: words stand where all records have numbers and days.
    bool isHeading() const;
    // Below the list, and where a word stands in the place of a day: "Closing balance;;900.00". A total calls itself
    // one.
    bool isRemark();
    // The first word in the place of a value, where no line may have one.
    const std::u16string& misfit() const { return m_misfit; }

private:
    std::u16string_view textOf(const Field& field) const { return m_rows.trimmed(field.number); }
    bool isMisfit(const Field& field) const;
    static const RFNamedValue* valueAlone(const RFNamedRows& rows);
    int64_t findRemarks() const;

    const RFNamedRows& m_rows;
    const RFItemImport& m_items;
    const RFUnclearValues& m_unclear;
    std::vector<Field> m_fields;
    std::u16string m_misfit;
    std::optional<int64_t> m_remarksFrom; // a line, once it is known
};
