#include "rf/output/import/named/file_proofs.h"

#include <algorithm>

RFFileProofs::RFFileProofs(RFFileTable table, const Fields& fields) : m_table(std::move(table)) {
    for (const size_t amount : fields.amounts)
        if (isUnsigned(amount))
            if (RFFileSigns signs = rfSignsByBalance(*m_table, amount, amount); !signs.empty()) {
                for (size_t row = 0; row < signs.size(); ++row)
                    if (signs[row] < 0)
                        m_table->negate(row, amount);
                m_signs[amount] = std::move(signs);
            }
    m_sums = rfFindSums(*m_table, fields.numbers);
}

std::vector<std::u16string> RFFileProofs::sums() const {
    std::vector<std::u16string> places;
    for (const size_t row : m_sums.proven)
        places.push_back(m_table->place(row));
    return places;
}

std::optional<int> RFFileProofs::signOf(size_t row, size_t amount) const {
    const auto signs = m_signs.find(amount);
    return signs == m_signs.end() || row >= signs->second.size() ? std::nullopt : std::optional(signs->second[row]);
}

bool RFFileProofs::isUnsigned(size_t amount) const {
    bool hasAmounts = false;
    for (size_t row = 0; m_table && row < m_table->rows(); ++row) {
        if (m_table->number(row, amount) < 0)
            return false;
        hasAmounts |= m_table->number(row, amount) > 0;
    }
    return hasAmounts && !m_signs.contains(amount);
}
