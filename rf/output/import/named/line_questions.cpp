// Sums, headings and balances among the rows of a file.
#include "rf/output/import/named/row_questions.h"

#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>

static constexpr int64_t kNone = RFFileAmounts::kNone;

static std::u16string leaveOut(const std::u16string& each, const std::u16string& select) {
    return u". If it is no row, take it out of the file" +
           (select.empty() ? u"" : u", or let a select leave out each " + each + u": " + select);
}

std::u16string RFRowQuestions::leaveOutWithout(const Field& field) const {
    return leaveOut(u"without " + rfStoredName(m_table.columns[size_t(field.column)]), select(field, {{u"", true}}));
}

// What all others have.
const RFRowQuestions::Field* RFRowQuestions::lackingOf(const std::set<size_t>& lines) const {
    uint64_t ofLines = 0, ofOthers = kAll;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (lines.contains(row))
            ofLines |= m_amounts.filled(row);
        else
            ofOthers &= m_amounts.filled(row);
    return lackingOf(ofLines, ofOthers, true);
}

std::u16string RFRowQuestions::leaveOutLacking(const std::set<size_t>& lines) const {
    const Field* const lacking = lackingOf(lines);
    return lacking ? leaveOutWithout(*lacking) : leaveOut({}, {});
}

// By their names, where no record has one of these. Those of rows are named as such.
std::u16string RFRowQuestions::selectNamed(const std::set<size_t>& lines, const std::set<size_t>& rows) const {
    const Field* const named = nameFieldOf(*lines.begin());
    std::set<size_t> all = lines;
    all.insert(rows.begin(), rows.end());
    std::map<std::u16string, bool> names; // whether they are left out
    for (const size_t line : all) {
        if (!named || nameFieldOf(line) != named)
            return {};
        names[rfNameOfLines(textAt(line, *named))] |= lines.contains(line);
    }
    std::vector<RFSelectAnswer::Part> parts;
    for (const auto& [name, isTaken] : names) {
        if (hasRecord(*named, name, isTaken ? lines : all))
            return {};
        parts.push_back({name, isTaken});
    }
    return select(*named, parts); // of a few names: more are not read
}

std::u16string RFRowQuestions::namesOf(const std::set<size_t>& lines) const {
    std::set<std::u16string> names;
    for (const size_t line : lines)
        names.insert(rfNameOfLines(textAt(line, *nameFieldOf(line))));
    std::u16string list;
    for (const std::u16string& name : names)
        list += (list.empty() ? u"\"" : u" and \"") + name + u'"';
    return list;
}

// Some of them may be rows: only the user knows.
std::u16string RFRowQuestions::leaveOutNamed(const std::set<size_t>& lines, const std::set<size_t>& unsure) const {
    const std::u16string way = selectNamed(lines);
    if (way.empty())
        return unsure.empty() ? leaveOutLacking(lines) : leaveOut({}, {});
    std::set<size_t> sums;
    std::ranges::set_difference(lines, unsure, std::inserter(sums, sums.end()));
    const std::u16string other = unsure.empty() || sums.empty() ? u"" : selectNamed(sums, unsure);
    if (other.empty())
        return leaveOut(namesOf(lines), way);
    return leaveOut({}, {}) + u", or let a select leave it out. Where " + namesOf(unsure) +
           (unsure.size() > 1 ? u" are rows: " : u" is a row: ") + other +
           (unsure.size() > 1 ? u". Where they are none: " : u". Where it is none: ") + way;
}

// "Subtotal, Shipping, Total": what a sum counts together with the sum above it. It may be a row, or tax.
std::set<size_t> RFRowQuestions::findBetweenSums(const std::set<size_t>& lines) const {
    std::set<size_t> found;
    for (size_t amount = 0; amount < m_fields.amounts; ++amount) {
        int64_t records = 0, counted = 0; // since the last sum
        std::set<size_t> below;
        for (size_t row = 0; row < m_amounts.rows(); ++row) {
            const int64_t here = m_amounts.amountAt(row, amount);
            if (here == 0)
                continue;
            if (!lines.contains(row)) {
                records = RFFileAmounts::plus(counted == 0 ? records : 0, here);
                counted = 0;
            } else if (counted == 0) {
                counted = here == records ? here : 0;
                below.clear();
            } else if (here == counted && !below.empty()) {
                found.merge(below);
                records = counted = 0;
            } else {
                counted = RFFileAmounts::plus(counted, here);
                below.insert(row);
            }
        }
    }
    return found;
}

void RFRowQuestions::askForRows(RFImportDoubts& doubts, bool isWrittenByHand) const {
    const auto name = std::ranges::find_if(m_fields.texts, [this](const Field& field) { return !isDay(field); });
    if (name == m_fields.texts.end() && m_fields.numbers.empty())
        return;
    const Field& named = name == m_fields.texts.end() ? m_fields.numbers[0] : *name;
    if (named.isRight())
        return;
    if (isWrittenByHand &&
        (askForStrangers(doubts, named) || askForHeadings(doubts, named) || askForThoseLikeLeftOut(doubts, named)))
        return;
    if (isWrittenByHand)
        askForBalances(doubts, named);
    if (!m_fields.numbers.empty())
        askForSums(doubts, named, isWrittenByHand);
}

// What each record has, and none of the others. Not what records begin with, which is forgotten, or stands above merged
// cells. An article may have no price yet, but it has a name; what is delivered may have no unit, but it has a price;
// and a bill has no day of payment yet.
const RFRowQuestions::Field* RFRowQuestions::lackingOf(uint64_t filled, uint64_t ofRecords, bool areSums) const {
    const Field *text = nullptr, *day = nullptr, *number = nullptr;
    for (const std::vector<Field>* const fields : {&m_fields.texts, &m_fields.numbers})
        for (const Field& field : *fields)
            if (const Field*& first = fields == &m_fields.numbers ? number
                                      : isDay(field)              ? day
                                                                  : text;
                !first && field.number < RFFileAmounts::kBits && (&field != m_first || field.number > 0) &&
                ((ofRecords & ~filled) >> field.number & 1) != 0)
                first = &field;
    const std::array inTurn = areSums ? std::array{number, text, day} : std::array{text, day, number};
    const auto found = std::ranges::find_if(inTurn, [](const Field* field) { return field != nullptr; });
    return found == inTurn.end() ? nullptr : *found;
}

// The lines that begin otherwise, where records begin with a number.
RFRowQuestions::Strangers RFRowQuestions::findStrangers() const {
    const size_t begin = m_fields.numbers.size();
    std::vector<size_t> amounts; // also those that are left out
    for (size_t i = 0; i < begin + m_leftOut.size(); ++i)
        if (i < m_fields.amounts || (i >= begin && (hasFractions(i) || m_leftOut[i - begin].isNumber())))
            amounts.push_back(i);
    Strangers found;
    std::vector<int64_t> sums(amounts.size()); // of the records
    size_t last = 0;                           // record
    for (size_t row = 0; row < m_amounts.rows(); ++row) {
        const bool isOne = isRecord(row);
        if (!isOne && isRightLine(row))
            continue;
        if (isOne)
            last = row;
        else
            found.lines.insert(row);
        const uint64_t filled = m_amounts.filled(row);
        const bool isNamed = !m_days.empty() || beginsWith(filled); // else it may be a pupil who was absent
        if (!isOne && std::popcount(filled) == 1 && std::popcount(m_ofRecords) > (isNamed ? 2 : 3) &&
            row + 1 < m_amounts.rows())
            found.headings.insert(row);
        for (size_t i = 0; i < amounts.size() && isOne; ++i)
            sums[i] = RFFileAmounts::plus(sums[i], m_amounts.amountAt(row, amounts[i]));
    }
    constexpr int64_t kLarge = 100 * RFFileAmounts::kOne;
    for (const size_t row : found.lines) {
        bool isSum = false;
        for (size_t i = 0; i < amounts.size() && row > last; ++i)
            if (const int64_t size = std::llabs(m_amounts.amountAt(row, amounts[i]));
                size != 0 && size == std::llabs(sums[i]) &&
                (amounts[i] < begin || hasFractions(amounts[i]) ||
                 (size >= kLarge && last > 0))) { // line 3 is no 1 + 2
                isSum = true;
                found.areClear |= size >= kLarge || size % RFFileAmounts::kOne != 0;
            }
        found.sums += isSum;
    }
    return found;
}

// They are no records where they add these up; where they have one value alone, as headings have; where a statement
// ends with one; and where there are no records, and 0 is written.
bool RFRowQuestions::askForStrangers(RFImportDoubts& doubts, const Field& named) const {
    auto [lines, headings, sums, areClear] = findStrangers();
    const size_t records = m_amounts.rows() - lines.size(), others = lines.size() - headings.size();
    const bool isBalance =
                   others == 1 && *lines.rbegin() == records && records > 1 && m_fields.amounts > 0 && hasSigns(0),
               areHeadings = records > 0 && sums == 0 && !isBalance;
    if (records == 0 ? !isDayWithoutRecords() : areHeadings)
        lines = records > 0 && m_fields.amounts > 0 && others < records ? headings : std::set<size_t>();
    bool isTotal = false; // "2026 total", above or below articles
    for (size_t row = 0; row < m_amounts.rows() && records <= lines.size(); ++row)
        isTotal |= isRecord(row) && nameOf(row) == Named::sum;
    if (!m_first || lines.empty() || isTotal)
        return false;
    uint64_t filled = 0;
    for (const size_t row : lines)
        filled |= m_amounts.filled(row);
    const Field* const lacking = lackingOf(filled, m_ofRecords, !areHeadings);
    // Below merged cells, a price may be that of one record, or the sum of small ones.
    const bool isSure = sums == 0 || (sums > 1 && sums == lines.size()) || (records > 1 && (lacking || areClear)) ||
                        std::ranges::any_of(lines, [this](size_t row) { return nameOf(row) == Named::sum; });
    const Field& told = (areHeadings || m_isNumberedInFile == true) && lacking ? *lacking : *m_first;
    doubts.add(placeOf(*lines.begin()) + u" has no " + rfStoredName(m_table.columns[size_t(told.column)]) +
               (areHeadings && lacking ? leaveOutWithout(*lacking)
                : isSure               ? leaveOutNamed(lines, findBetweenSums(lines))
                                       : leaveOut({}, {})) +
               ifLinesAreRight(named, lines));
    return true;
}

// Its sums are 0, and no line has what records begin with.
bool RFRowQuestions::isDayWithoutRecords() const {
    bool hasSum = false;
    for (size_t row = 0; row < m_amounts.rows(); ++row) {
        if (!m_first || m_first->number >= RFFileAmounts::kBits || beginsWith(m_amounts.filled(row)))
            return false;
        for (size_t amount = 0; amount < m_fields.amounts; ++amount) {
            if (m_amounts.isAmount(row, amount))
                return false;
            hasSum |= m_amounts.at(row, amount) == 0;
        }
    }
    return hasSum;
}

// Above a sum that is left out already, a line with one value alone is the heading of a group.
bool RFRowQuestions::askForHeadings(RFImportDoubts& doubts, const Field& named) const {
    if (!m_amounts.hasBreaks() || m_fields.amounts == 0)
        return false;
    std::set<size_t> headings;
    for (size_t row = 0; row < m_amounts.rows(); ++row) {
        size_t amount = 0;
        while (amount < m_fields.amounts && m_amounts.at(row, amount) == kNone)
            ++amount;
        if (amount == m_fields.amounts && std::popcount(m_amounts.filled(row)) > 1)
            return false; // records may lack their amounts
        if (amount == m_fields.amounts && !isRightLine(row))
            headings.insert(row);
    }
    if (headings.empty() || headings.size() == m_amounts.rows())
        return false;
    const Field& lacking = m_fields.numbers[0];
    doubts.add(placeOf(*headings.begin()) + u" has no " + rfStoredName(m_table.columns[size_t(lacking.column)]) +
               leaveOutWithout(lacking) + ifLinesAreRight(named, headings));
    return true;
}

// Lines that have no more than one that the select leaves out by its name: yesterday nobody paid by voucher. They stand
// below such a line, or add up the records above them, and no sum counts them.
std::set<size_t> RFRowQuestions::findThoseLikeLeftOut() const {
    using Amounts = std::vector<int64_t>;
    if (m_shapesLeftOut.empty())
        return {};
    int most = 0; // values in a line
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        most = std::max(most, std::popcount(m_amounts.filled(row)));
    std::set<size_t> found;
    Amounts all(m_fields.amounts), records = all, above = all; // since the last line that is left out, which has these
    const auto plus = [](Amounts sums, const Amounts& others) {
        for (size_t amount = 0; amount < sums.size(); ++amount)
            sums[amount] = RFFileAmounts::plus(sums[amount], others[amount]);
        return sums;
    };
    size_t first = 0, count = 0; // records
    bool isBelow = false;
    for (size_t row = 0; row <= m_amounts.rows(); ++row) {
        if (const auto sums = m_sumsLeftOut.find(row); sums != m_sumsLeftOut.end()) {
            bool isOfAll = false, isOfRecords = false;
            for (const Amounts& sum : sums->second) { // maybe with the one above them, as in a bill with shipping
                isOfAll |= sum == all || sum == plus(above, all);
                isOfRecords |= sum == records;
            }
            if (isOfAll)
                found.erase(found.lower_bound(first), found.end());
            isBelow = row > 0 && (isOfAll || isOfRecords); // else it stands above its records, or is no sum
            above = sums->second.back();
            records = all = Amounts(m_fields.amounts);
            count = 0;
            first = row;
        }
        if (row == m_amounts.rows())
            break;
        const uint64_t filled = m_amounts.filled(row);
        const auto isLike = [&](uint64_t known) { return (filled & ~known) == 0 && std::popcount(filled) < most; };
        Amounts here;
        for (size_t amount = 0; amount < all.size(); ++amount)
            here.push_back(m_amounts.amountAt(row, amount));
        std::set<int64_t> equal; // another one may have the same price, but not the same quantity, too
        bool isSum = true;
        for (size_t amount = 0; amount < all.size(); ++amount)
            if (here[amount] != 0 && (isSum &= here[amount] == records[amount]))
                equal.insert(here[amount]);
        isSum &= count > 1 || equal.size() > 1;
        all = plus(all, here);
        if (hasAmount(row) && (isSum || isBelow) && !isRecord(row) && !isRightLine(row) &&
            std::ranges::any_of(m_shapesLeftOut, isLike)) {
            found.insert(row);
            records = Amounts(m_fields.amounts);
            count = 0;
        } else {
            isBelow = false;
            records = plus(records, here);
            ++count;
        }
    }
    return found;
}

bool RFRowQuestions::askForThoseLikeLeftOut(RFImportDoubts& doubts, const Field& named) const {
    const std::set<size_t> lines = findThoseLikeLeftOut();
    const bool isAll = lines.size() == m_amounts.rows();
    const Field* const lacking = lines.empty() || isAll ? nullptr : lackingOf(lines);
    if (lacking)
        doubts.add(placeOf(*lines.begin()) + u" has no " + rfStoredName(m_table.columns[size_t(lacking->column)]) +
                   leaveOutNamed(lines) + ifLinesAreRight(named, lines));
    return lacking != nullptr;
}

// Accounts begin and end with a balance: no amount, and a number where payments have what is left. Where the select
// names both fields of the amounts, any other number is one.
void RFRowQuestions::askForBalances(RFImportDoubts& doubts, const Field& named) const {
    if (m_fields.amounts == 0 || m_days.empty())
        return;
    const std::optional<RFSelectAnswer> answer = rfReadAnswer(m_fields.numbers[0].name);
    const bool hasBoth = answer && !answer->parts.empty() && !answer->parts[0].text.empty();
    const size_t begin = m_fields.numbers.size();
    for (size_t balance = begin; balance < begin + m_leftOut.size(); ++balance) {
        if (!m_leftOut[balance - begin].isNumber() || !(hasBoth || m_amounts.isBalance(balance, m_fields.amounts)))
            continue;
        std::set<size_t> lines;
        for (size_t row = 0; row < m_amounts.rows(); ++row) {
            size_t amount = 0;
            while (amount < m_fields.amounts && m_amounts.at(row, amount) == kNone)
                ++amount;
            if (amount == m_fields.amounts && m_amounts.at(row, balance) != kNone && nameFieldOf(row) &&
                !isRightLine(row)) // a meter has no name
                lines.insert(row);
        }
        if (!lines.empty() && (hasBoth || lines.size() < m_amounts.rows()))
            return doubts.add(placeOf(*lines.begin()) + u" has no amount" + leaveOutWithout(m_fields.numbers[0]) +
                              ifLinesAreRight(named, lines));
    }
}

// "Company" is a record where the departments say that they are part of it.
bool RFRowQuestions::isNamedByOthers(size_t line) const {
    const Field* const named = nameFieldOf(line);
    return std::ranges::any_of(m_fields.texts, [&](const Field& field) {
        return named && &field != named && hasRecord(field, textAt(line, *named), {line});
    });
}

void RFRowQuestions::askForSums(RFImportDoubts& doubts, const Field& named, bool isWrittenByHand) const {
    const auto nameOfSum = [&](size_t row) {
        const Named kind = nameOf(row);
        return isWrittenByHand || kind == Named::sum ? kind : std::max(kind, Named::other);
    };
    auto [lines, uncounted, sum, first, last, mayBeginWithBalance] =
        m_amounts.findSums(m_fields.amounts, nameOfSum, isNewestFirst().value_or(false));
    std::erase_if(lines, [this](size_t line) { return isRightLine(line); });
    if (lines.empty())
        return;
    if (isNamedByOthers(sum))
        return;
    std::set<size_t> unsure = findBetweenSums(lines);
    for (const size_t line : uncounted)
        if (lines.insert(line).second)
            unsure.insert(line);
    std::u16string way = leaveOutNamed(lines, unsure);
    if (std::set<size_t> others = lines; mayBeginWithBalance && others.erase(first) > 0) // only the user knows
        if (const std::u16string ofOthers = selectNamed(others); !ofOthers.empty())
            way += u". If " + m_unit + u' ' + numberOf(first) + u" is a payment: " + ofOthers;
    const bool isProven = first != sum || last != sum;
    const size_t told = isProven ? sum : *lines.begin();
    doubts.add(placeOf(told) +
               (!isProven       ? u" stands below a sum"
                : first == last ? u" has the number of " + m_unit + u' ' + numberOf(first)
                                : u" adds up " + m_unit + u"s " + numberOf(std::min(first, last)) + u" to " +
                                      numberOf(std::max(first, last))) +
               way + ifLinesAreRight(named, {told}));
}
