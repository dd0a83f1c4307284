// What all rows of a file prove together, for an import that takes one after the other.
#pragma once

#include "rf/output/import/named/file_signs.h"
#include "rf/output/import/named/file_sums.h"

#include <map>

class RFFileProofs {
public:
    RFFileProofs() = default;
    // Numbers can be added up: keys are none of them. A payment has one of the amounts.
    RFFileProofs(RFFileTable table, std::vector<size_t> numbers, const std::vector<size_t>& amounts);

    bool isRecord(size_t row) const { return !m_others.contains(row); }
    bool mayBeSum(size_t row) const { return m_sums.likely.contains(row); }
    std::vector<std::u16string> sums() const; // "line 7"
    // What the rows below it add to a text, as banks write long ones.
    std::u16string restOfText(size_t row, size_t field) const;
    std::vector<std::u16string> restsOfTexts() const; // "line 8"

    std::optional<RFFilePair> findPair(const std::vector<size_t>& fields) const;
    // From here on, the one field has the amounts of both.
    void join(const RFFilePair& pair);
    bool wentOut(size_t row, const RFFilePair& pair) const; // as its second field says

    // By a balance, or by marks that the others lack. Call this for each field that may have amounts below 0.
    void findSigns(size_t amount);
    // Nothing where the field tells its signs itself, and 0 where a balance leaves the row open.
    std::optional<int> signOf(size_t row, size_t amount) const;
    bool hasSigns(size_t amount) const { return m_signs.contains(amount); }
    // All amounts are written without a sign, and nothing tells it.
    bool isUnsigned(size_t amount) const;
    const std::array<std::u16string, 2>* wordsOf(size_t field) const {
        return m_table ? m_table->wordsOf(field, m_others) : nullptr;
    }

private:
    void findRestsOfTexts(const std::vector<size_t>& amounts);
    void takeKnownSides(size_t amount);
    void findSums();

    std::optional<RFFileTable> m_table;
    std::vector<size_t> m_numbers;
    RFFileSums m_sums;
    std::set<size_t> m_goingOn, m_others;          // rows with rests of texts; these and the proven sums
    std::map<size_t, std::vector<int8_t>> m_signs; // by amount
    std::map<size_t, size_t> m_outs;               // the field that has what went out, by that with the rest
};
