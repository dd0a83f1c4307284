#include "rf/output/import/named/file_proofs.h"

#include <algorithm>

RFFileProofs::RFFileProofs(RFFileTable table, std::vector<size_t> numbers)
    : m_table(std::move(table)), m_numbers(std::move(numbers)) {
    findSums();
}

// Signs that turn up later show more of them.
void RFFileProofs::findSums() {
    RFFileSums found = rfFindSums(*m_table, m_numbers);
    m_sums.proven.merge(found.proven);
    m_sums.likely = std::move(found.likely);
    std::erase_if(m_sums.likely, [this](size_t row) { return m_sums.proven.contains(row); });
}

std::vector<std::u16string> RFFileProofs::sums() const {
    std::vector<std::u16string> places;
    for (const size_t row : m_sums.proven)
        places.push_back(m_table->place(row));
    return places;
}

std::optional<RFFilePair> RFFileProofs::findPair(const std::vector<size_t>& fields) const {
    return m_table ? rfFindPair(*m_table, fields, m_sums.proven) : std::nullopt;
}

bool RFFileProofs::wentOut(size_t row, const RFFilePair& pair) const {
    return m_table && row < m_table->rows() && m_table->number(row, pair.out) != 0;
}

void RFFileProofs::join(const RFFilePair& pair) {
    for (size_t row = 0; row < m_table->rows(); ++row)
        if (wentOut(row, pair) && isRecord(row))
            m_table->setNumber(row, pair.in, -std::abs(m_table->number(row, pair.out)));
}

void RFFileProofs::findSigns(size_t amount) {
    std::vector<int64_t> amounts(m_table->rows());
    for (size_t row = 0; row < amounts.size(); ++row)
        if (isRecord(row))
            amounts[row] = m_table->number(row, amount);
    const bool isUnsigned = this->isUnsigned(amount);
    std::optional<RFFileSigns> signs = rfSignsByBalance(*m_table, amounts);
    // Beside a balance, a row without an amount is no payment: it opens or closes the account.
    for (size_t row = 0; signs && row < amounts.size(); ++row)
        if (m_table->cell(row, amount) == RFFileTable::Cell::blank && m_table->isNumber(row, signs->balance))
            m_sums.proven.insert(row);
    if (!isUnsigned)
        return;
    if (!signs && m_table->hasGivenAlone(amount)) {
        signs = {std::vector<int8_t>(amounts.size()), amount};
        for (size_t row = 0; row < amounts.size(); ++row)
            signs->byRow[row] = m_table->isMarked(row, amount) ? 1 : -1;
    }
    if (!signs)
        return;
    for (size_t row = 0; row < amounts.size(); ++row)
        if (signs->byRow[row] < 0)
            m_table->setNumber(row, amount, -m_table->number(row, amount));
    m_signs[amount] = std::move(signs->byRow);
    findSums();
}

std::optional<int> RFFileProofs::signOf(size_t row, size_t amount) const {
    const auto signs = m_signs.find(amount);
    if (signs == m_signs.end() || row >= signs->second.size() || m_table->number(row, amount) == 0)
        return std::nullopt;
    return signs->second[row];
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
