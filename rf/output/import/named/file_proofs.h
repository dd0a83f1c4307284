// What all rows of a file prove together, for an import that takes one after the other.
#pragma once

#include "rf/output/import/named/file_signs.h"
#include "rf/output/import/named/file_sums.h"

#include <map>

class RFFileProofs {
public:
    // Amounts may be below 0. Numbers are all that can be added up, also in fields without a column.
    struct Fields {
        std::vector<size_t> amounts, numbers;
    };
    RFFileProofs() = default;
    RFFileProofs(RFFileTable table, const Fields& fields);

    const RFFileTable* table() const { return m_table ? &*m_table : nullptr; }
    bool isRecord(size_t row) const { return !m_sums.proven.contains(row); }
    bool mayBeSum(size_t row) const { return m_sums.likely.contains(row); }
    std::vector<std::u16string> sums() const; // "line 7"

    // Told by a balance. Nothing where it tells nothing of the field, and 0 where it leaves the row open.
    std::optional<int> signOf(size_t row, size_t amount) const;
    bool hasSigns(size_t amount) const { return m_signs.contains(amount); }
    // All amounts are written without a sign, and nothing tells it.
    bool isUnsigned(size_t amount) const;

private:
    std::optional<RFFileTable> m_table;
    RFFileSums m_sums;
    std::map<size_t, RFFileSigns> m_signs; // by amount
};
