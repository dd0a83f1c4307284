/*
 * Reads a table of account rows as a whole to tell which rows are payments and what sign their
 * amounts have. The constructor first marks rows that only carry on the text above them, then
 * looks for sums, because the sum search takes those marks. Both kinds of row gather in one set,
 * which keeps them out of the later searches for pairs, signs and words. Joining a pair or finding
 * signs rewrites amounts in the table itself, and new signs lead to another search for sums.
 */
#include "rf/output/import/named/file_proofs.h"

#include "rf/output/import/named/book_sides.h"

#include <algorithm>

RFFileProofs::RFFileProofs(RFFileTable table, std::vector<size_t> numbers, const std::vector<size_t>& amounts)
    : m_table(std::move(table)), m_numbers(std::move(numbers)) {
    findRestsOfTexts(amounts);
    findSums();
}

// "18/04,DEBIT PURCHASE,18.40" is followed by ",BAKERY SMITH,": it has neither a day nor an amount of its own.
void RFFileProofs::findRestsOfTexts(const std::vector<size_t>& amounts) {
    const auto isWhole = [&](size_t row) {
        return m_table->cell(row, 0) != RFFileTable::Cell::blank &&
               std::ranges::any_of(amounts, [&](size_t amount) { return m_table->isNumber(row, amount); });
    };
    for (const auto& [row, texts] : m_table->looseTexts()) {
        const auto filled = std::ranges::count_if(texts, [](const std::u16string& text) { return !text.empty(); });
        // A rest may follow another rest: with row 5 whole, row 6 counts because of row 5 and row
        // 7 because of row 6, so rows have to come in ascending order. Row 0 has nothing above it,
        // and row - 1 would wrap around.
        if (row > 0 && filled == 1 && texts.size() > 2 && (m_goingOn.contains(row - 1) || isWhole(row - 1)))
            m_goingOn.insert(row);
    }
    m_others = m_goingOn;
}

std::u16string RFFileProofs::restOfText(size_t row, size_t field) const {
    std::u16string rest;
    // Starts below the given row and stops at the first row that is no rest. Marked rows were keys
    // of looseTexts(), so at() finds them.
    while (m_goingOn.contains(++row))
        if (const std::u16string& text = m_table->looseTexts().at(row)[field]; !text.empty())
            rest += u' ' + text;
    return rest;
}

std::vector<std::u16string> RFFileProofs::restsOfTexts() const {
    std::vector<std::u16string> places;
    for (const size_t row : m_goingOn)
        places.push_back(m_table->place(row));
    return places;
}

// Signs that turn up later show more of them.
void RFFileProofs::findSums() {
    RFFileSums found = rfFindSums(*m_table, m_numbers, m_goingOn);
    // Proven sums add up over repeated calls and are not withdrawn, while likely ones are replaced
    // each time and lose those proven by now.
    m_sums.proven.merge(found.proven);
    m_others.insert(m_sums.proven.begin(), m_sums.proven.end());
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
    return m_table ? rfFindPair(*m_table, fields, m_others) : std::nullopt;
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
    // Rows that are no payments stay in the list as 0, so that indexes still match the table's
    // rows.
    for (size_t row = 0; row < amounts.size(); ++row)
        if (isRecord(row))
            amounts[row] = m_table->number(row, amount);
    const bool isUnsigned = this->isUnsigned(amount);
    std::optional<RFFileSigns> signs = rfSignsByBalance(*m_table, amounts, {amount});
    // Beside a balance, a row without an amount is no payment: it opens or closes the account.
    for (size_t row = 0; signs && row < amounts.size(); ++row)
        if (m_table->cell(row, amount) == RFFileTable::Cell::blank && m_table->isNumber(row, signs->balance)) {
            m_sums.proven.insert(row);
            m_others.insert(row);
        }
    // A field with signs of its own keeps them; the balance has then only served to find opening
    // and closing rows.
    if (!isUnsigned)
        return;
    if (!signs && m_table->hasGivenAlone(amount)) {
        signs = {std::vector<int8_t>(amounts.size()), amount};
        for (size_t row = 0; row < amounts.size(); ++row)
            signs->byRow[row] = m_table->isMarked(row, amount) ? 1 : -1;
    }
    if (!signs)
        return takeKnownSides(amount);
    // With -1, 1840 becomes -1840; 1 and 0 leave the number alone. Storing the signs afterwards
    // makes isUnsigned() false, so a second call can't turn them back.
    for (size_t row = 0; row < amounts.size(); ++row)
        if (signs->byRow[row] < 0)
            m_table->setNumber(row, amount, -m_table->number(row, amount));
    m_signs[amount] = std::move(signs->byRow);
    findSums();
}

// "D" and "C" beside the amounts are read row by row, but sums are only right with them.
void RFFileProofs::takeKnownSides(size_t amount) {
    std::set<size_t> blank;
    for (size_t field = 0; field < m_table->fields(); ++field) {
        blank = m_others;
        for (size_t row = 0; row < m_table->rows(); ++row)
            if (m_table->cell(row, field) == RFFileTable::Cell::blank)
                blank.insert(row);
        const auto* const words = m_table->wordsOf(field, blank);
        const std::optional<bool> isFirstOut = words ? rfIsTaken((*words)[0]) : std::nullopt;
        // Both words must be known and opposite: if the first means taken, the second has to give
        // false. An unknown second word is an empty optional, which differs from either bool, so
        // the field is passed over.
        if (!isFirstOut || rfIsTaken((*words)[1]) != !*isFirstOut)
            continue;
        for (size_t row = 0; row < m_table->rows(); ++row) {
            const bool isFirst = m_table->cell(row, field) == RFFileTable::Cell::firstWord;
            // If the second word is the one for taken, isFirstOut is false and the rows without
            // the first word are negated. Blank cells, rests and proven sums keep their numbers.
            if (!blank.contains(row) && isFirst == *isFirstOut)
                m_table->setNumber(row, amount, -m_table->number(row, amount));
            m_table->clear(row, field);
        }
        return findSums();
    }
}

std::optional<int> RFFileProofs::signOf(size_t row, size_t amount) const {
    const auto signs = m_signs.find(amount);
    // A zero amount has no sign to tell, even where one was stored for its row.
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
    // A field with nothing but zeros doesn't count as unsigned, nor does one whose stored signs
    // all turned out positive.
    return hasAmounts && !m_signs.contains(amount);
}
