// Lines that are no records, such as sums, headings and balances, and records that go on below merged cells.
#include "rf/output/import/named/row_questions.h"

#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <bit>

static std::u16string leaveOut(const std::u16string& each, const std::u16string& select) {
    return u". If it is no row, take it out of the file" +
           (select.empty() ? u"" : u", or let a select leave out each " + each + u": " + select);
}

std::u16string RFRowQuestions::leaveOutWithout(const Field& field) const {
    return leaveOut(u"without " + rfStoredName(m_table.columns[size_t(field.column)]), select(field, {{u"", true}}));
}

// By their names, where no record has one of these. Those of rows are named as such.
std::u16string RFRowQuestions::selectNamed(const std::set<size_t>& lines, const std::set<size_t>& rows) const {
    std::set<size_t> all = lines;
    all.insert(rows.begin(), rows.end());
    std::map<const Field*, std::map<std::u16string, bool>> names; // whether they are left out
    for (const size_t line : all) {
        const Field* const named = nameFieldOf(line, all);
        if (!named)
            return {};
        names[named][rfNameOfLines(textAt(line, *named))] |= lines.contains(line);
    }
    std::map<int, std::u16string> columns;
    for (const auto& [named, ofField] : names) {
        std::vector<RFSelectAnswer::Part> parts;
        for (const auto& [name, isTaken] : ofField) {
            if (hasRecord(*named, name, isTaken ? lines : all))
                return {};
            parts.push_back({name, isTaken});
        }
        if ((columns[named->column] = nameWith(*named, parts)).empty()) // more than a few names are not read
            return {};
    }
    return rfSelectAs(m_report, columns);
}

std::u16string RFRowQuestions::namesOf(const std::set<size_t>& lines, const std::set<size_t>& others) const {
    std::set<std::u16string> names;
    for (const size_t line : lines)
        names.insert(rfNameOfLines(textAt(line, *nameFieldOf(line, others))));
    std::u16string list;
    for (const std::u16string& name : names)
        list += (list.empty() ? u"\"" : u" and \"") + name + u'"';
    return list;
}

// Some of them may be rows: only the user knows.
std::u16string RFRowQuestions::leaveOutNamed(const std::set<size_t>& lines, const std::set<size_t>& unsure) const {
    const std::u16string way = selectNamed(lines);
    if (way.empty()) {
        uint64_t ofLines = 0, ofOthers = kAll;
        for (size_t row = 0; row < m_amounts.rows(); ++row)
            if (lines.contains(row))
                ofLines |= m_amounts.filled(row);
            else
                ofOthers &= m_amounts.filled(row);
        const Field* const lacking = unsure.empty() ? lackingOf(ofLines, ofOthers) : nullptr;
        return lacking ? leaveOutWithout(*lacking) : leaveOut({}, {});
    }
    std::set<size_t> sums;
    std::ranges::set_difference(lines, unsure, std::inserter(sums, sums.end()));
    const std::u16string other = unsure.empty() || sums.empty() ? u"" : selectNamed(sums, unsure);
    if (other.empty())
        return leaveOut(namesOf(lines, lines), way);
    return leaveOut({}, {}) + u", or let a select leave it out. Where " + namesOf(unsure, lines) +
           (unsure.size() > 1 ? u" are rows: " : u" is a row: ") + other +
           (unsure.size() > 1 ? u". Where they are none: " : u". Where it is none: ") + way;
}

void RFRowQuestions::askForRows(RFImportDoubts& doubts, bool isWrittenByHand) const {
    const auto name = std::ranges::find_if(m_fields.texts, [this](const Field& field) { return !isDay(field); });
    if (m_amounts.rows() == 0 || (name == m_fields.texts.end() && m_fields.numbers.empty()) ||
        (name == m_fields.texts.end() ? m_fields.numbers[0] : *name).isRight())
        return;
    const std::set<size_t> lines = askForLines(doubts, isWrittenByHand);
    if (isWrittenByHand) {
        askForBalances(doubts, lines);
        askForMerged(doubts, lines);
    }
}

// A number that all others have: an article may have no price yet, but it has a name; and a bill has no day of payment.
const RFRowQuestions::Field* RFRowQuestions::lackingOf(uint64_t filled, uint64_t ofOthers) const {
    const auto isIt = [&](const Field& field) {
        return field.number < RFFileAmounts::kBits && ((ofOthers & ~filled) >> field.number & 1) != 0;
    };
    for (const std::vector<Field>* const fields : {&m_fields.numbers, &m_fields.texts})
        if (const auto field = std::ranges::find_if(*fields, isIt); field != fields->end())
            return &*field;
    return nullptr;
}

// Where records begin with a day or a number, and this line does not.
bool RFRowQuestions::lacksBeginning(size_t row) const {
    const uint64_t filled = m_amounts.filled(row);
    const bool isBlank = m_ofRecords != kAll && textAt(row, *m_first).empty(); // else it may be a code without a digit
    return m_ofRecords != kAll && (filled & m_fields.keys) == 0 && !m_first->isRight() && !m_first->goesOn() &&
           !isRecord(row) && (isBlank || (m_ofRecords & ~filled) != 0);
}

// "Bakery", with its articles below it, and then another one.
bool RFRowQuestions::hasHeadings() const {
    const auto isHeading = [this](size_t row) { return std::popcount(m_amounts.filled(row)) == 1 && !hasAmount(row); };
    size_t headings = 0;
    for (size_t row = 0; row < m_amounts.rows() && (headings > 0 || isHeading(0)); ++row)
        if (isHeading(row)) {
            if (row + 1 == m_amounts.rows() || isHeading(row + 1))
                return false;
            ++headings;
        }
    return headings > 1 && m_amounts.rows() > 2 * headings;
}

// What no arithmetic proves. Records may lack anything but what they begin with.
bool RFRowQuestions::isOdd(size_t row, bool hasSums) const {
    const uint64_t filled = m_amounts.filled(row),
                   usual = m_ofRecords != kAll ? m_ofRecords : m_amounts.filled(m_amounts.rows() / 2);
    const bool isAlone = std::popcount(filled) == 1;
    if (lacksBeginning(row)) {
        return isAlone || (m_fields.amounts > 0 && !hasAmount(row)) || isCalledSum(row);
    }
    return (isAlone && hasSums && m_fields.amounts > 0 && !hasAmount(row)) ||
           ((usual & ~filled) != 0 && isCalledSum(row));
}

// Each person has a sum called the same, also of one record alone.
void RFRowQuestions::addNamesakes(std::set<size_t>& lines, const std::vector<bool>& counted) const {
    const std::set<size_t> known = lines;
    std::set<size_t> others; // no records for certain
    for (size_t row = 0; row < counted.size(); ++row)
        if (!counted[row])
            others.insert(others.end(), row);
    for (const size_t line : known)
        if (const Field* const named = nameFieldOf(line, others); named && others.size() < counted.size())
            for (const size_t row : others)
                if (textAt(row, *named) == textAt(line, *named))
                    lines.insert(row);
}

std::set<size_t> RFRowQuestions::askForLines(RFImportDoubts& doubts, bool isWrittenByHand) const {
    const RFFileSums::Texts texts = {
        .nameOf =
            [&](size_t row) {
                const Named kind = nameOf(row);
                return isWrittenByHand || kind <= Named::maybe ? kind : std::max(kind, Named::other);
            },
        .areNamesakes =
            [&](size_t row, size_t other, size_t record) {
                return std::ranges::any_of(m_fields.texts, [&](const Field& field) {
                    const std::u16string_view text = textAt(row, field);
                    return !isDay(field) && !text.empty() && text == textAt(other, field) &&
                           text != textAt(record, field);
                });
            },
    };
    std::vector<size_t> columns; // also such as the sums of lines, which are left out
    for (size_t i = 0; i < m_fields.numbers.size() + m_leftOut.size(); ++i)
        if (i < m_fields.amounts ||
            (i >= m_fields.numbers.size() && hasFractions(i) && !m_amounts.isBalance(i, m_fields.amounts)))
            columns.push_back(i);
    RFFileSums sums{.counted = std::vector<bool>(m_amounts.rows())};
    if (!columns.empty())
        sums = rfFindSums(m_amounts, columns, texts, isNewestFirst().value_or(false));
    if (!sums.lines.empty() && isNamedByOthers(sums.sum))
        return {};
    std::set<size_t> lines = sums.lines;
    lines.insert(sums.unsure.begin(), sums.unsure.end());
    const bool hasSums = !lines.empty() || m_hasLeftOut || hasHeadings();
    size_t amounts = 0;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        amounts += hasAmount(row);
    const bool isDayOff = amounts == 0 && m_fields.amounts > 0 && m_first && m_first->number == 0 && isDay(*m_first);
    for (size_t row = 0; row < m_amounts.rows() && isWrittenByHand; ++row)
        if (!sums.counted[row] && (isDayOff || isOdd(row, hasSums)))
            lines.insert(row);
    addNamesakes(lines, sums.counted);
    const auto isRight = [this](size_t line) { return isRightLine(line); };
    std::erase_if(lines, isRight);
    std::erase_if(sums.unsure, isRight);
    if (lines.empty())
        return {};
    std::u16string way = leaveOutNamed(lines, sums.unsure);
    if (std::set<size_t> others = lines;
        sums.mayBeginWithBalance && others.erase(sums.first) > 0) // only the user knows
        if (const std::u16string ofOthers = selectNamed(others); !ofOthers.empty())
            way += u". If " + m_unit + u' ' + numberOf(sums.first) + u" is a payment: " + ofOthers;
    const bool isProven = lines.contains(sums.sum) && (sums.first != sums.sum || sums.last != sums.sum);
    const size_t told = isProven ? sums.sum : *lines.begin();
    uint64_t ofOthers = kAll;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        ofOthers &= lines.contains(row) ? kAll : m_amounts.filled(row);
    const bool hasBeginning = !lacksBeginning(told) || !textAt(told, *m_first).empty();
    const Field* const lacking = hasBeginning ? lackingOf(m_amounts.filled(told), ofOthers) : m_first;
    const auto [first, last] = std::minmax(sums.first, sums.last);
    doubts.add(placeOf(told, lines) +
               (isProven && first == last ? u" has the number of " + m_unit + u' ' + numberOf(first)
                : isProven                ? u" adds up " + m_unit + u"s " + numberOf(first) + u" to " + numberOf(last)
                : lacking                 ? u" has no " + rfStoredName(m_table.columns[size_t(lacking->column)])
                                          : u" may be a sum") +
               way + ifLinesAreRight(lines));
    return lines;
}

// Accounts begin and end with a balance: no amount, and a number where all payments have what is left; or that number
// as an amount, too.
void RFRowQuestions::askForBalances(RFImportDoubts& doubts, const std::set<size_t>& known) const {
    if (m_fields.amounts == 0 || m_days.empty())
        return;
    const size_t begin = m_fields.numbers.size();
    const bool hasBoth = m_fields.numbers[0].hasSides(); // then any other number is one
    for (size_t balance = 1; balance < begin + m_leftOut.size(); ++balance) {
        const bool isBalance = m_amounts.isBalance(balance, m_fields.amounts);
        const size_t last = m_amounts.rows() - 1; // which may say the same once more
        const bool isRepeated = last > 0 && !hasAmount(last) && m_amounts.isAmount(last, balance) &&
                                m_amounts.at(last, balance) == m_amounts.at(last - 1, balance);
        if (balance < begin ? !isBalance
                            : !m_leftOut[balance - begin].isNumber() || !(hasBoth || isBalance || isRepeated))
            continue;
        std::set<size_t> without, first;
        int beside = 0;
        for (size_t row = 0; row < m_amounts.rows(); ++row) {
            size_t amount = 0;
            while (amount < m_fields.amounts &&
                   (amount == balance || m_amounts.at(row, amount) == RFFileAmounts::kNone))
                ++amount;
            const bool hasBalance = m_amounts.at(row, balance) != RFFileAmounts::kNone,
                       isEnd = row == 0 || row + 1 == m_amounts.rows();
            if (hasAmount(row))
                beside += hasBalance ? 1 : -1;
            if (!hasBalance || !nameFieldOf(row) || isRightLine(row) || known.contains(row)) // a meter has no name
                continue;
            if (amount == m_fields.amounts)
                without.insert(row);
            else if (isEnd && m_amounts.at(row, 0) == m_amounts.at(row, balance))
                first.insert(row);
        }
        if (!without.empty() && beside >= 0 && (hasBoth || without.size() < m_amounts.rows()))
            doubts.add(placeOf(*without.begin()) + u" has no amount" + leaveOutWithout(m_fields.numbers[0]) +
                       ifLinesAreRight(without));
        const RFFileAmounts::Course course = m_amounts.followBalance(balance, 0, 0, isNewestFirst());
        if (first.size() == 1 && balance >= begin && !course.with.empty() && course.against.empty())
            doubts.add(placeOf(*first.begin()) + u" may be a balance: it has the same number in " +
                       fieldOf(balance).name + leaveOutNamed(first) + ifLinesAreRight(first));
    }
}

// The day, or the number of an order, is written once.
void RFRowQuestions::askForMerged(RFImportDoubts& doubts, const std::set<size_t>& known) const {
    if (m_isNumberedInFile == true || (m_fields.areWhole && !isMoney(0)))
        return;
    std::set<size_t> lines;
    for (size_t row = 1; row < m_amounts.rows(); ++row)
        if (lacksBeginning(row) && !known.contains(row) && !isRightLine(row))
            lines.insert(row);
    if (lines.empty())
        return;
    uint64_t ofLines = 0, ofOthers = kAll;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (lines.contains(row))
            ofLines |= m_amounts.filled(row);
        else
            ofOthers &= m_amounts.filled(row);
    std::map<int, std::u16string> names; // of all that is written once
    for (const Field& field : m_fields.texts)
        if (&field == m_first ||
            (field.number < RFFileAmounts::kBits && ((ofOthers & ~ofLines) >> field.number & 1) != 0))
            names[field.column] = nameWith(field, {{u"...", false}});
    const std::u16string above = rfSelectAs(m_report, names), none = selectNamed(lines);
    const std::u16string ifAbove = u". If it has that of the line above: " + above,
                         ifNone = none.empty() ? u"" : u". If it is no row: " + none;
    const bool isLast =
        lines.size() == 1 && *lines.begin() + 1 == m_amounts.rows() && lines.size() + 1 < m_amounts.rows();
    doubts.add(placeOf(*lines.begin()) + u" has no " + rfStoredName(m_table.columns[size_t(m_first->column)]) +
               (isLast ? ifNone + ifAbove : ifAbove + ifNone) + ifRight(*m_first));
}

// "Company" is a record where the departments say that they are part of it.
bool RFRowQuestions::isNamedByOthers(size_t line) const {
    const Field* const named = nameFieldOf(line);
    return std::ranges::any_of(m_fields.texts, [&](const Field& field) {
        return named && &field != named && hasRecord(field, textAt(line, *named), {line});
    });
}
