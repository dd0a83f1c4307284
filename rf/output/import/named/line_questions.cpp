// Lines that are no records, such as sums, headings and balances, and records that go on below merged cells.
#include "rf/output/import/named/questions.h"

#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/named/book_sides.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>
#include <bit>

static std::u16string leaveOut(const std::u16string& each, const std::u16string& select) {
    return u". If it is no row, take it out of the file" +
           (select.empty() ? u"" : u", or let a select leave out each " + each + u": " + select);
}

std::u16string RFFileQuestions::leaveOutWithout(const Field& field) const {
    return leaveOut(u"without " + rfStoredName(m_table.columns[size_t(field.column)]), select(field, {{u"", true}}));
}

// What these lines are called, and others as well.
RFFileQuestions::Names RFFileQuestions::sharedNamesOf(const std::set<size_t>& lines) const {
    Names names, shared;
    for (const Field& field : m_fields.texts) {
        for (const size_t line : lines)
            names[&field].insert(rfNameOfLines(textAt(line, field)));
        for (size_t row = 0; row < m_amounts.rows(); ++row)
            if (!lines.contains(row) && isShared(names, field, rfNameOfLines(textAt(row, field))))
                shared[&field].insert(rfNameOfLines(textAt(row, field)));
    }
    return shared;
}

// The names of columns that leave lines out by theirs, and say that others are rows. Empty where a record has one of
// them.
std::map<int, std::u16string> RFFileQuestions::nameColumns(const std::set<size_t>& lines,
                                                           const std::set<size_t>& rows) const {
    std::set<size_t> all = lines;
    all.insert(rows.begin(), rows.end());
    const Names shared = sharedNamesOf(all);
    std::map<const Field*, std::map<std::u16string, bool>> names; // whether they are left out
    for (const size_t line : all) {
        const Field* const named = nameFieldOf(line, shared);
        const std::u16string name = named ? rfNameOfLines(textAt(line, *named)) : u"";
        const bool isTaken = lines.contains(line);
        if (!named || (isTaken && isShared(shared, *named, name)) ||
            names[named].emplace(name, isTaken).first->second != isTaken)
            return {};
    }
    std::map<int, std::u16string> columns;
    for (const auto& [named, ofField] : names) {
        std::vector<RFSelectAnswer::Part> parts;
        for (const auto& [name, isTaken] : ofField)
            parts.push_back({name, isTaken});
        if ((columns[named->column] = nameWith(*named, parts)).empty()) // more than a few names are not read
            return {};
    }
    return columns;
}

std::u16string RFFileQuestions::selectNamed(const std::set<size_t>& lines, const std::set<size_t>& rows) const {
    const std::map<int, std::u16string> columns = nameColumns(lines, rows);
    return columns.empty() ? u"" : rfSelectAs(m_report, columns);
}

// The parts of a payment have other names next month, and never an amount.
bool RFFileQuestions::areParts(const std::set<size_t>& lines) const {
    return m_fields.amounts > 0 && std::ranges::all_of(lines, [this](size_t line) {
               return lacksDay(line) && !isFilled(m_amounts.filled(line), m_fields.numbers[0]) && !isCalledSum(line);
           });
}

// Of these lines alone where they have names: others are asked about all the same.
std::u16string RFFileQuestions::ifLinesAreRight(const std::set<size_t>& lines) const {
    std::u16string way;
    for (const auto& [column, name] : areParts(lines) ? std::map<int, std::u16string>() : nameColumns({}, lines))
        way += (way.empty() ? u". If it is right as it stands: " : u", ") + rfColumnAs(m_report, column, name);
    const auto text = std::ranges::find_if(m_fields.texts, [this](const Field& field) { return !isDay(field); });
    return way.empty() ? ifRight(text == m_fields.texts.end() ? m_fields.numbers[0] : *text) : way;
}

static std::u16string listOf(const std::set<std::u16string>& names) {
    std::u16string list;
    for (const std::u16string& name : names)
        list += (list.empty() ? u"\"" : u" and \"") + name + u'"';
    return list;
}

std::set<std::u16string> RFFileQuestions::namesOf(const std::set<size_t>& lines, const Names& shared) const {
    std::set<std::u16string> names;
    for (const size_t line : lines)
        if (const Field* const named = nameFieldOf(line, shared))
            names.insert(rfNameOfLines(textAt(line, *named)));
    return names;
}

// Some of them may be rows: only the user knows.
std::u16string RFFileQuestions::leaveOutNamed(const std::set<size_t>& lines, const std::set<size_t>& unsure) const {
    if (areParts(lines))
        return leaveOutWithout(m_fields.numbers[0]);
    std::set<size_t> sums;
    std::ranges::set_difference(lines, unsure, std::inserter(sums, sums.end()));
    const std::u16string all = selectNamed(lines),
                         some = sums.empty() || unsure.empty() ? u"" : selectNamed(sums, unsure);
    const Names shared = sharedNamesOf(lines);
    if (all.empty() && !unsure.empty())
        return leaveOutNamed(sums, {});
    if (all.empty()) {
        const auto [ofEach, ofAny, ofOthers] = filledBy(lines);
        const Field* const lacking = lackingOf(ofAny, ofOthers);
        return lacking ? leaveOutWithout(*lacking) : leaveOut({}, {});
    }
    if (some.empty())
        return leaveOut(listOf(namesOf(lines, shared)), all);
    const std::set<std::u16string> names = namesOf(unsure, shared);
    return leaveOut({}, {}) + u", or let a select leave it out. Where " + listOf(names) +
           (names.size() > 1 ? u" are rows: " : u" is a row: ") + some +
           (names.size() > 1 ? u". Where they are none: " : u". Where it is none: ") + all;
}

// Among numbers or days, its headings would be refused.
void RFFileQuestions::askForTable(Asked& asked) const {
    if (m_belowBlank && m_fields.numbers.empty() && m_fields.keys == 0 && m_days.empty())
        asked.doubts.add(placeOf(*m_belowBlank) +
                         u" stands below a blank line, and may begin another table. If it does, take that out of the "
                         u"file" +
                         ifRight(*m_first));
}

void RFFileQuestions::askForLines(Asked& asked) const {
    const auto kindOf =
        [this](size_t row) { // programs write no sums among their records, but for those that are called so
            const Named kind = nameOf(row);
            return isWrittenByHand() || kind <= Named::maybe || lacksDay(row) ? kind : Named::other;
        };
    RFFileSums sums = rfFindSums(m_amounts, m_fields.amounts, kindOf);
    if (sums.lines.size() == 1 && isNamedByOthers(sums.sum))
        return;
    std::set<size_t> lines = sums.lines;
    const bool areGroups = !lines.empty() || m_hasLeftOut || hasHeadings();
    // "Closed today", with a day and no number, maybe between two balances; or sums of 0 without a day.
    bool isDayOff = !m_fields.areWhole && m_first && isDay(*m_first);
    for (size_t row = 0; row < m_amounts.rows() && isDayOff; ++row) {
        bool hasNumber = false;
        for (size_t i = 0; i < m_fields.numbers.size(); ++i)
            hasNumber |= m_amounts.at(row, i) != RFFileAmounts::kNone;
        isDayOff = !hasAmount(row) && !(hasNumber && isRecord(row));
    }
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if ((!isWrittenByHand() && !lacksDay(row)) || isBeginningAbove(row))
            continue;
        else if (!sums.counted[row] && (isDayOff || isOdd(row)))
            lines.insert(row);
        else if (!sums.counted[row] && areGroups && m_fields.amounts > 0 && isAlone(row))
            sums.unsure.insert(row); // a heading, or somebody who has not paid
    lines.insert(sums.unsure.begin(), sums.unsure.end());
    if (hasHeadings())
        sums.unsure.clear();
    std::erase_if(lines, [this](size_t line) { return isRightLine(line); });
    if (lines.empty())
        return;
    const bool isProven = lines.contains(sums.sum) && sums.last != sums.sum;
    const size_t told = isProven ? sums.sum : *lines.begin();
    const bool isBlank = lacksBeginning(told) && !isFilled(m_amounts.filled(told), *m_first);
    const Field* const lacking = isBlank ? m_first : lackingOf(m_amounts.filled(told), filledBy(lines)[2]);
    const auto [first, last] = std::minmax(sums.first, sums.last);
    asked.doubts.add(placeOf(told, sharedNamesOf(lines)) +
                     (isProven && first == last ? u" has the number of " + m_unit + u' ' + numberOf(first)
                      : isProven ? u" adds up " + m_unit + u"s " + numberOf(first) + u" to " + numberOf(last)
                      : lacking  ? u" has no " + rfStoredName(m_table.columns[size_t(lacking->column)])
                                 : u" may be a sum") +
                     leaveOutNamed(lines, sums.unsure) + ifLinesAreRight(lines));
    asked.lines = lines;
}

// "Brought forward"
static bool namesOpening(std::u16string_view text) {
    constexpr std::u16string_view kWords[] = {u"forward", u"opening",  u"previous", u"übertrag", u"vortrag",
                                              u"anfangs", u"saldo",    u"balance",  u"solde",    u"report",
                                              u"riporto", u"anterior", u"přenos",   u"перенос",  u"остаток",
                                              u"devir",   u"繰越",     u"期初",     u"이월"};
    const std::u16string line = ShrLower(text);
    return std::ranges::any_of(kWords, [&](std::u16string_view word) { return line.find(word) != line.npos; });
}

// Accounts begin and end with a balance: no amount, and a number where all payments have what is left; or that number
// as an amount, too.
void RFFileQuestions::askForBalances(Asked& asked) const {
    if (m_fields.amounts == 0)
        return;
    const size_t begin = m_fields.numbers.size();
    for (size_t balance = 1; balance < begin + m_leftOut.size(); ++balance) {
        if (!m_amounts.isBalance(balance, m_fields.amounts))
            continue;
        std::set<size_t> without, first;
        for (size_t row = 0; row < m_amounts.rows(); ++row) {
            size_t amount = 0;
            while (amount < m_fields.amounts &&
                   (amount == balance || m_amounts.at(row, amount) == RFFileAmounts::kNone))
                ++amount;
            if (m_amounts.at(row, balance) == RFFileAmounts::kNone || isRightLine(row) || asked.lines.contains(row))
                continue;
            if (amount == m_fields.amounts)
                without.insert(row);
            else if (m_amounts.at(row, 0) == m_amounts.at(row, balance))
                first.insert(row);
        }
        if (!without.empty())
            asked.doubts.add(placeOf(*without.begin()) + u" has no amount" +
                             (m_fields.amounts > 1 ? leaveOutNamed(without) : leaveOutWithout(m_fields.numbers[0])) +
                             ifLinesAreRight(without));
        const RFFileAmounts::Course course = m_amounts.followBalance(balance, 0, 0);
        // In a table with balances, an account may begin with a payment.
        const auto isOpening = [&](const Field& field) { return namesOpening(textAt(*first.begin(), field)); };
        const auto isOther = [&](size_t row) { return !first.contains(row); };
        if (first.size() == 1 && std::ranges::any_of(course.with, isOther) &&
            (balance >= begin || std::ranges::any_of(m_fields.texts, isOpening)))
            asked.doubts.add(placeOf(*first.begin()) + u" may be a balance: it has the same number in " +
                             fieldOf(balance).name + leaveOutNamed(first) + ifLinesAreRight(first));
    }
}

// What a field left out says of these lines alone: "State=REVERTED".
std::vector<std::u16string> RFFileQuestions::statesOf(const std::set<size_t>& lines) const {
    for (size_t i = 0; i < m_leftOut.size(); ++i) {
        const auto& [words, byRow, isRead, hasNumbers] = m_leftOut[i];
        std::set<uint8_t> ofLines, ofOthers = {0};
        for (size_t row = 0; row < byRow.size(); ++row)
            (lines.contains(row) ? ofLines : ofOthers).insert(byRow[row]);
        std::vector<std::u16string> states;
        for (const uint8_t word : ofLines)
            if (isRead && !ofOthers.contains(word) &&
                (rfNamesState(m_fields.leftOut[i].name) || rfNamesFailure(words[word - 1])))
                states.push_back(m_fields.leftOut[i].name + u'=' + words[word - 1]);
        if (states.size() == ofLines.size() && !states.empty())
            return states;
    }
    return {};
}

// It was taken back or refused, or has yet to be paid: the balance goes on without it, or a word beside it says so.
void RFFileQuestions::askForNotCounted(Asked& asked) const {
    std::set<size_t> lines;
    std::u16string why;
    const auto isAsked = [&](size_t row) { return !isRightLine(row) && !asked.lines.contains(row); };
    const auto hasAllAmounts = [this](size_t row) {
        size_t amount = 0;
        while (amount < m_fields.amounts && m_amounts.isAmount(row, amount))
            ++amount;
        return amount > 0 && amount == m_fields.amounts;
    };
    size_t balance = 0;
    while (m_fields.amounts > 0 && lines.empty() && ++balance < m_fields.numbers.size() + m_leftOut.size()) {
        std::ranges::copy_if(m_amounts.notCounted(balance, RFFileAmounts::bitOf(fieldOf(balance).number), 0),
                             std::inserter(lines, lines.end()), isAsked);
        why = fieldOf(balance).name + u" goes on without it";
    }
    for (size_t i = 0; i < m_leftOut.size() && lines.empty(); ++i)
        for (size_t row = 0; row < m_amounts.rows() && m_leftOut[i].isRead; ++row)
            if (const size_t word = m_leftOut[i].byRow[row];
                word > 0 && rfNamesFailure(m_leftOut[i].words[word - 1]) && hasAllAmounts(row) && isAsked(row)) {
                lines.insert(row);
                why = m_fields.leftOut[i].name + u" has \"" + m_leftOut[i].words[word - 1] + u'"';
            }
    if (lines.empty())
        return;
    std::vector<RFSelectAnswer::Part> none, right;
    for (const std::u16string& state : statesOf(lines)) {
        none.push_back({state, true});
        right.push_back({state, false});
    }
    const std::u16string line = placeOf(*lines.begin()) + u" may not have been paid: " + why;
    if (none.empty() || !m_first) {
        const auto [ofEach, ofAny, ofOthers] = filledBy(lines);
        const Field* const lacking = lackingOf(ofAny, ofOthers);
        return asked.doubts.add(line + (lacking ? leaveOutWithout(*lacking) : leaveOut({}, {})) +
                                ifLinesAreRight(lines));
    }
    asked.doubts.add(line + u". To leave out such lines: " + select(*m_first, none) + u". If they are right: " +
                     rfColumnAs(m_report, m_first->column, nameWith(*m_first, right)));
}

// The day, or the number of an order, is written once, with what stands beside it.
void RFFileQuestions::askForMerged(Asked& asked) const {
    std::set<size_t> lines;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (lacksBeginning(row) && !isFilled(m_amounts.filled(row), *m_first) && !asked.lines.contains(row) &&
            !isRightLine(row))
            lines.insert(row);
    if (lines.size() == 1 && *lines.begin() == 0 && m_amounts.rows() > 1 && hasAmount(0))
        return asked.doubts.add(placeOf(0) + u" has no " + rfStoredName(m_table.columns[size_t(m_first->column)]) +
                                u", and may be a balance" + leaveOutNamed(lines) + ifLinesAreRight(lines));
    const bool mayBeYears = m_fields.amounts > 0 && m_fields.areWhole;
    if (lines.size() <= mayBeYears || *lines.begin() == 0)
        return;
    uint64_t ofEach = filledBy(lines)[0];
    for (const Field& field : m_fields.leftOut)
        ofEach &= ~RFFileAmounts::bitOf(field.number);
    std::map<int, std::u16string> names;
    for (const std::vector<Field>* const fields : {&m_fields.texts, &m_fields.numbers})
        for (const Field& field : *fields)
            if (field.number < size_t(std::countr_zero(ofEach)))
                names[field.column] = nameWith(field, {{u"...", false}});
    const std::u16string none = selectNamed(lines), ifNone = none.empty() ? u"" : u". If it is no row: " + none,
                         ifAbove = u". If it has that of the line above: " + rfSelectAs(m_report, names);
    const bool isLast = *lines.begin() + 1 == m_amounts.rows() && m_amounts.rows() > 2;
    asked.doubts.add(placeOf(*lines.begin()) + u" has no " + rfStoredName(m_table.columns[size_t(m_first->column)]) +
                     (isLast ? ifNone + ifAbove : ifAbove + ifNone) + ifRight(*m_first));
}

// "Company" is a record where the departments say that they are part of it.
bool RFFileQuestions::isNamedByOthers(size_t line) const {
    const Field* const named = nameFieldOf(line);
    const auto isPart = [&](const Field& field) {
        for (size_t row = 0; row < m_amounts.rows(); ++row)
            if (textAt(row, field) == textAt(line, *named))
                return true;
        return false;
    };
    return std::ranges::any_of(m_fields.texts,
                               [&](const Field& field) { return named && &field != named && isPart(field); });
}
