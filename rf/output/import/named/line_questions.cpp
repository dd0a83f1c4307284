// Lines that are no records, such as sums, headings and balances, and records that go on below merged cells.
#include "rf/output/import/named/questions.h"

#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/named/book_sides.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>
#include <bit>
#include <ranges>

// With an end of 0 there is nothing in it, so all_of is true and any_of is false.
static auto upTo(size_t end) {
    return std::views::iota(size_t(0), end);
}

// Without a select this is the advice about the file alone, to which leaveOutNamed adds its own
// words.
static std::u16string leaveOut(const std::u16string& each, const std::u16string& select) {
    return u". If it is no row, take it out of the file" +
           (select.empty() ? u"" : u", or let a select leave out each " + each + u": " + select);
}

std::u16string RFFileQuestions::leaveOutWithout(const Field& field) const {
    // Such lines have nothing in this field, so the select leaves out the empty name.
    return leaveOut(u"without " + storedName(field.column), select(field, {{u"", true}}));
}

// How a select calls these lines, behind a minus, and others that are rows. It has no columns where a record has one of
// the names.
RFFileQuestions::LineNames RFFileQuestions::nameLines(const std::set<size_t>& lines,
                                                      const std::set<size_t>& rows) const {
    // Works in two steps. The first gathers the names of the given lines for each field that names
    // them; the second looks through the whole table for others with the same names, and only then
    // writes the columns.
    std::map<const Field*, std::map<std::u16string, bool>> names; // whether they are left out
    LineNames found;
    bool isClear = true;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (const bool isTaken = lines.contains(row); isTaken || rows.contains(row)) {
            const Field* const named = nameFieldOf(row);
            const std::u16string name = named ? rfNameOfLines(textAt(row, *named)) : u"";
            // emplace keeps what is there already, so a name that is both in "lines" and in "rows"
            // compares unequal the second time and no select is clear. A line that no field names
            // has the same effect.
            isClear &= named && names[named].emplace(name, isTaken).first->second == isTaken;
            // With rows to tell apart, the names listed are those of the rows; without, those of
            // the lines left out.
            if (named && (rows.empty() || !isTaken))
                found.names.insert(u'"' + name + u'"');
        }
    for (const auto& [named, ofField] : names) {
        // A select goes by the name alone. If "Total" is to be left out and also stands in a line
        // outside "lines", that record would be lost with it. A name that stays may stand
        // anywhere.
        for (size_t row = 0; row < m_amounts.rows() && isClear; ++row)
            if (const auto known = ofField.find(rfNameOfLines(textAt(row, *named))); known != ofField.end())
                isClear = !known->second || lines.contains(row);
        std::vector<RFSelectAnswer::Part> parts;
        for (const auto& [name, isTaken] : ofField)
            parts.push_back({name, isTaken});
        isClear &= !(found.columns[named->column] = nameWith(*named, parts)).empty(); // it reads a few names alone
    }
    // The names are kept for the sentence. Callers see from the empty columns that no select will
    // do.
    if (!isClear)
        found.columns.clear();
    return found;
}

// The parts of a payment have other names next month, and never an amount.
bool RFFileQuestions::areParts(const std::set<size_t>& lines) const {
    // One line with a day, a first number or the name of a sum is enough to decide against it. An
    // empty set passes.
    return m_fields.amounts > 0 && std::ranges::all_of(lines, [this](size_t line) {
               return lacksDay(line) && !isFilled(m_amounts.filled(line), m_fields.numbers[0]) && !isCalledSum(line);
           });
}

// Of these lines alone where they have names: others are asked about all the same.
std::u16string RFFileQuestions::ifLinesAreRight(const std::set<size_t>& lines) const {
    std::u16string way;
    // The lines are given as rows here, so that their names are told without being left out. Parts
    // get no names and come to the more general ifRight below.
    const LineNames names = areParts(lines) ? LineNames() : nameLines({}, lines);
    for (const auto& [column, name] : names.columns)
        way += (way.empty() ? u". If it is right as it stands: " : u", ") + rfColumnAs(m_report, column, name);
    // The field for ifRight is a text that is no day, or else the first number, so one of them has
    // to be there.
    const auto text = std::ranges::find_if(m_fields.texts, [this](const Field& field) { return !isDay(field); });
    return way.empty() ? ifRight(text == m_fields.texts.end() ? m_fields.numbers[0] : *text) : way;
}

// Some of them may be rows: only the user knows.
std::u16string RFFileQuestions::leaveOutNamed(const std::set<size_t>& lines, const std::set<size_t>& unsure) const {
    if (areParts(lines))
        return leaveOutWithout(m_fields.numbers[0]);
    std::set<size_t> sums;
    // set_difference needs both sides in order, which std::set gives.
    std::ranges::set_difference(lines, unsure, std::inserter(sums, sums.end()));
    const auto listOf = [](const std::set<std::u16string>& names) {
        std::u16string list;
        for (const std::u16string& name : names)
            list += (list.empty() ? u"" : u" and ") + name;
        return list;
    };
    // "all" leaves out the sure and the unsure lines alike; "some" leaves out the sure ones and
    // names the unsure ones as rows.
    const LineNames all = nameLines(lines), some = nameLines(sums, unsure);
    // One unsure line with the name of a record can spoil the select for the others, so it is
    // tried without the unsure ones. The second call has none, and so does not come here again.
    if (all.columns.empty() && !unsure.empty())
        return leaveOutNamed(sums);
    if (all.columns.empty()) {
        // Where names do not help, an empty field that the lines share may. If there is none
        // either, only the file can be changed.
        const Field* const lacking = lackingOf(lines);
        return lacking ? leaveOutWithout(*lacking) : leaveOut({}, {});
    }
    // Two selects are offered only where there are both kinds of lines and names can tell them
    // apart.
    if (sums.empty() || unsure.empty() || some.columns.empty())
        return leaveOut(listOf(all.names), rfSelectAs(m_report, all.columns));
    // With the sum "Total" and the unsure line "Ann", the first select leaves out "Total" and
    // keeps "Ann", and the second leaves out both. "some" lists the names of the rows here, so
    // their count decides between "is" and "are".
    const bool isOne = some.names.size() == 1;
    return leaveOut({}, {}) + u", or let a select leave it out. Where " + listOf(some.names) +
           (isOne ? u" is a row: " : u" are rows: ") + rfSelectAs(m_report, some.columns) +
           (isOne ? u". Where it is none: " : u". Where they are none: ") + rfSelectAs(m_report, all.columns);
}

void RFFileQuestions::askWhetherRows(Asked& asked, const std::set<size_t>& lines, const std::u16string& why) const {
    // The message points to the first line, so the set must not be empty. All of them are noted in
    // "asked", which other questions hand to isOpen before they take a line.
    asked.doubts.add(placeOf(*lines.begin()) + why + leaveOutNamed(lines) + ifLinesAreRight(lines));
    asked.lines.insert(lines.begin(), lines.end());
}

// Among numbers or days, its headings would be refused.
void RFFileQuestions::askForTable(Asked& asked) const {
    if (m_belowBlank && m_fields.numbers.empty() && m_fields.keys == 0 && m_days.empty())
        asked.doubts.add(placeOf(*m_belowBlank) +
                         u" stands below a blank line, and may begin another table. If it does, take that out of the "
                         u"file" +
                         ifRight(*m_first));
}

// "30,record(s) downloaded", as shops write it below their sales, with a number in the place of the key
void RFFileQuestions::askForEnd(Asked& asked) const {
    std::set<size_t> lines;
    // An m_end of 0 stands for no such end, as the loop then does not begin.
    for (size_t row = m_end; row > 0 && row < m_amounts.rows(); ++row)
        if (isOpen(asked, row))
            lines.insert(row);
    // Without a field that these lines lack, nothing sets them apart from records. A line that is
    // called a sum is not asked about here.
    const Field* const lacking = lines.empty() ? nullptr : lackingOf(lines);
    if (!lacking || isCalledSum(*lines.begin()))
        return;
    asked.doubts.add(placeOf(*lines.begin()) + u" stands below a blank line, and has no " +
                     storedName(lacking->column) + leaveOutWithout(*lacking) + ifLinesAreRight(lines));
    // merge takes the lines out of this set, so the texts above have to be made first.
    asked.lines.merge(lines);
}

// "Closed today", with a day and no number, maybe between two balances; or sums of 0 without a day.
bool RFFileQuestions::isDayOff() const {
    // This is about the table as a whole: one row with an amount, or one record with any number,
    // is enough to make it false.
    const auto isOff = [this](size_t row) {
        const auto isNumber = [&](size_t number) { return m_amounts.at(row, number) != RFFileAmounts::kNone; };
        return !hasAmount(row) && !(isRecord(row) && std::ranges::any_of(upTo(m_fields.numbers.size()), isNumber));
    };
    return !m_fields.areWhole && m_first && isDay(*m_first) && std::ranges::all_of(upTo(m_amounts.rows()), isOff);
}

// Sums with their parts, headings of groups, and what lacks the beginning of a record. The unsure ones may be records.
RFFileSums RFFileQuestions::findOtherLines() const {
    const auto kindOf = [this](size_t row) { // programs write no sums, but for those that are called so
        // In a file from a program, a line that has its day and no name of a sum counts as a
        // record, so that numbers which happen to add up do not make it a sum. Lines written by
        // hand keep the kind that their name gives.
        const Named kind = nameOf(row);
        return isWrittenByHand() || kind >= Named::maybe || lacksDay(row) ? kind : Named::record;
    };
    const auto hasText = [this](size_t row) {
        const auto isThere = [&](const Field& field) { return isFilled(m_amounts.filled(row), field); };
        return m_fields.texts.empty() || std::ranges::any_of(m_fields.texts, isThere);
    };
    // Pieces and years may add up by chance. Where no text stands beside them, they are a sum.
    const bool haveAllTexts = std::ranges::all_of(upTo(m_amounts.rows()), hasText);
    // Where every row has some text, only the amounts are tried for sums. Otherwise the other
    // numbers are tried, too.
    RFFileSums found = rfFindSums(m_amounts, haveAllTexts ? m_fields.amounts : m_fields.numbers.size(), kindOf);
    // If the one line found is named by other rows, it is a record, and nothing else is looked
    // for.
    if (found.lines.size() == 1 && isNamedByOthers(found.sum))
        return {};
    const bool isOff = isDayOff(), areGroups = !found.lines.empty() || !m_leftOutByName.empty() || hasHeadings();
    // Parts of a sum are passed over first. Then come lines with a day in a program's file, and
    // those whose beginning stands above, which are a matter for askForMerged. What is left is a
    // line to ask about if it is odd, or an unsure one if it stands alone in a table with groups.
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (found.counted[row] || (!isWrittenByHand() && !lacksDay(row)) || isBeginningAbove(row))
            continue;
        else if (isOff || isOdd(row) || isLikeLeftOut(row))
            found.lines.insert(row);
        else if (areGroups && m_fields.amounts > 0 && isAlone(row))
            found.unsure.insert(row); // a heading, or somebody who has not paid
    // The unsure ones are among the lines as well, and leaveOutNamed takes them out again where it
    // needs the sure ones. In a table with headings they count as sure.
    found.lines.insert(found.unsure.begin(), found.unsure.end());
    if (hasHeadings())
        found.unsure.clear();
    std::erase_if(found.lines, [this](size_t line) { return isRightLine(line); });
    return found;
}

void RFFileQuestions::askForLines(Asked& asked) const {
    const RFFileSums found = findOtherLines();
    const std::set<size_t>& lines = found.lines;
    if (lines.empty())
        return;
    // With a sum found, the message can prove its point by naming the rows that were added up, so
    // it tells of that line instead of the first.
    const bool isProven = lines.contains(found.sum) && found.last != found.sum;
    const size_t told = isProven ? found.sum : *lines.begin();
    const bool isBlank = lacksBeginning(told) && !isFilled(m_amounts.filled(told), *m_first);
    const Field* const lacking = isBlank ? m_first : lackingOf(m_amounts.filled(told), filledBy(lines)[2]);
    // The parts may have been found in either direction, and the sentence needs the smaller row
    // first. One part gives "has the number of", several give "adds up ... to".
    const auto [first, last] = std::minmax(found.first, found.last);
    asked.doubts.add(placeOf(told) +
                     (isProven && first == last ? u" has the number of " + m_unit + u' ' + numberOf(first)
                      : isProven ? u" adds up " + m_unit + u"s " + numberOf(first) + u" to " + numberOf(last)
                      : lacking  ? u" has no " + storedName(lacking->column)
                                 : u" may be a sum") +
                     leaveOutNamed(lines, found.unsure) + ifLinesAreRight(lines));
    // This replaces the lines noted so far, where other questions add to them. What an earlier
    // question had noted would be lost, so this one belongs before them.
    asked.lines = lines;
}

// "Brought forward by Ann", but where all words must say so, only "Balance brought forward".
static bool namesOpening(std::u16string_view text, bool areAll = false) {
    // Looked for anywhere in the text in small letters, so the beginning of a word is enough:
    // "inizial" is found in "Iniziale".
    constexpr std::u16string_view kWords[] = {
        u"forward",   u"opening",  u"previous", u"übertrag", u"vortrag", u"anfangs", u"report",  u"riporto",
        u"anterior",  u"přenos",   u"перенос",  u"остаток",  u"devir",   u"繰越",    u"期初",    u"이월",
        u"brought",   u"initial",  u"inicial",  u"inizial",  u"preced",  u"nouveau", u"počáteč", u"zůstat",
        u"początkow", u"υπόλοιπο", u"μεταφορ",  u"входящ",   u"начальн", u"nyitó",   u"egyenleg"};
    const std::u16string line = ShrLower(text);
    const auto isKnown = [&](std::u16string_view part) {
        return rfNamesBalance(part) ||
               std::ranges::any_of(kWords, [&](std::u16string_view word) { return part.find(word) != part.npos; });
    };
    // Short words and those with a digit say nothing more. In "Brought forward by Ann", "by" is
    // short enough to pass, but "ann" has three letters and is not known, so the line is no
    // opening where all words must say so.
    const auto saysMore = [&](const auto& range) {
        constexpr size_t kLongestBetween = 2; // "of", "à"
        const std::u16string_view part(range.begin(), range.end());
        return part.size() > kLongestBetween && std::ranges::none_of(part, ShrIsDigit) && !isKnown(part);
    };
    return isKnown(line) && !(areAll && std::ranges::any_of(std::views::split(line, u' '), saysMore));
}

// Accounts begin and end with a balance: no amount, and a number where all payments have what is left; or that number
// as an amount, too.
void RFFileQuestions::askForBalances(Asked& asked) const {
    const size_t begin = m_fields.numbers.size();
    // Numbers from "begin" on are those of fields left out, which follow the fields in use. It
    // starts at 1, so the first number is not taken for a balance.
    for (size_t balance = 1; balance < begin + m_leftOut.size(); ++balance) {
        if (!m_amounts.isBalance(balance, m_fields.amounts))
            continue;
        std::set<size_t> without, first;
        for (size_t row = 0; row < m_amounts.rows(); ++row) {
            // Looks for an amount beside the balance itself. If it gets to m_fields.amounts, there
            // is none.
            size_t amount = 0;
            while (amount < m_fields.amounts &&
                   (amount == balance || m_amounts.at(row, amount) == RFFileAmounts::kNone))
                ++amount;
            // With a balance of 500 and no amount, a line goes to "without". With 500 in both, it
            // goes to "first", as the balance may have been written as an amount.
            if (m_amounts.at(row, balance) != RFFileAmounts::kNone && isOpen(asked, row) &&
                (amount == m_fields.amounts || m_amounts.at(row, 0) == m_amounts.at(row, balance)))
                (amount == m_fields.amounts ? without : first).insert(row);
        }
        // With one field for amounts, its being empty is enough to tell these lines. With several,
        // one of them may be empty in a payment, so the lines are told by name.
        if (!without.empty())
            asked.doubts.add(placeOf(*without.begin()) + u" has no amount" +
                             (m_fields.amounts > 1 ? leaveOutNamed(without) : leaveOutWithout(m_fields.numbers[0])) +
                             ifLinesAreRight(without));
        asked.lines.merge(without);
        // In a table with balances, an account may begin with a payment.
        const auto isOpening = [&](const Field& field) { return namesOpening(textAt(*first.begin(), field)); };
        const auto isOther = [&](size_t row) { return !first.contains(row); };
        // A single line is not enough: the balance must go on in other rows, too. If the balance
        // is a field in use, the line must also be named as an opening. The size is tested first
        // because isOpening reads the first of the set.
        if (first.size() == 1 && std::ranges::any_of(m_amounts.followBalance(balance, 0, 0).with, isOther) &&
            (balance >= begin || std::ranges::any_of(m_fields.texts, isOpening)))
            askWhetherRows(asked, first, u" may be a balance: it has the same number in " + fieldOf(balance).name);
    }
    // Without a field for balances, its name alone tells. The newest line may stand first.
    for (const size_t row : {size_t(0), m_amounts.rows() - 1}) {
        // No second number backs this up, so every word has to speak of a balance.
        const auto isOpening = [&](const Field& field) { return namesOpening(textAt(row, field), true); };
        if (m_fields.amounts > 0 && hasAmount(row) && isOpen(asked, row) &&
            std::ranges::any_of(m_fields.texts, isOpening))
            askWhetherRows(asked, {row}, u" may be a balance");
    }
}

void RFFileQuestions::askForAccount(Asked& asked) const {
    // With 100 before and 130 after in the first line, and payments of 20 and 10 below, the
    // amounts add up to 130. If the balance could be followed from row to row, it would be an
    // ordinary column of balances.
    const auto isAccount = [this](size_t amount, size_t balance) { // before the payments, and behind them
        return amount != balance && m_amounts.isAmount(0, amount) &&
               m_amounts.at(0, balance) == RFFileAmounts::unitsOf(sum(amount)) &&
               m_amounts.followBalance(balance, amount, amount).isEmpty();
    };
    for (size_t amount = 0; amount < m_fields.amounts && !m_rows.hasNames && m_amounts.rows() > 1; ++amount)
        for (size_t balance = 0; balance < m_fields.numbers.size() + m_leftOut.size(); ++balance)
            if (isOpen(asked, 0) && isAccount(amount, balance))
                askWhetherRows(asked, {0}, u" may be the account, with its balance before and after the others");
}

// What a field left out says of these lines alone: "State=REVERTED".
std::vector<RFSelectAnswer::Part> RFFileQuestions::statesOf(const std::set<size_t>& lines) const {
    for (size_t i = 0; i < m_leftOut.size(); ++i) {
        const LeftOut& beside = m_leftOut[i];
        // The empty word counts as one that others have, so an empty field is no state.
        std::set<std::u16string_view> ofLines, ofOthers = {u""};
        for (size_t row = 0; row < m_amounts.rows() && beside.isRead; ++row)
            (lines.contains(row) ? ofLines : ofOthers).insert(beside.wordAt(row));
        const auto isState = [&](std::u16string_view word) {
            return !ofOthers.contains(word) && (rfNamesState(m_fields.leftOut[i].name) || rfNamesFailure(word));
        };
        std::vector<RFSelectAnswer::Part> states;
        // All words of these lines have to be states that no other line has. With REVERTED here
        // and COMPLETED elsewhere, a field "State" gives "State=REVERTED"; if COMPLETED stood in
        // one of these lines, too, the next field would be tried.
        for (const std::u16string_view word : ofLines)
            states.push_back({m_fields.leftOut[i].name + u'=' + std::u16string(word), true});
        if (!states.empty() && std::ranges::all_of(ofLines, isState))
            return states;
    }
    return {};
}

// It was taken back or refused, or has yet to be paid: the balance goes on without it, or a word beside it says so.
void RFFileQuestions::askForNotCounted(Asked& asked) const {
    std::set<size_t> lines;
    std::u16string why;
    for (size_t balance = 1; balance < m_fields.numbers.size() + m_leftOut.size() && m_fields.amounts > 0; ++balance)
        for (const size_t row : m_amounts.notCounted(balance, RFFileAmounts::bitOf(fieldOf(balance).number), 0))
            if (isOpen(asked, row) && (lines.empty() || why.starts_with(fieldOf(balance).name))) {
                lines.insert(row);
                why = fieldOf(balance).name + u" goes on without it";
            }
    const auto hasAllAmounts = [this](size_t row) {
        size_t amount = 0;
        while (amount < m_fields.amounts && m_amounts.isAmount(row, amount))
            ++amount;
        return amount > 0 && amount == m_fields.amounts;
    };
    // Words are looked at only where no balance has told anything. The first field with such a
    // word ends the search, but its rows are gone through to the end.
    for (size_t i = 0; i < m_leftOut.size() && lines.empty(); ++i)
        for (size_t row = 0; row < m_amounts.rows() && m_leftOut[i].isRead; ++row)
            if (const std::u16string_view word = m_leftOut[i].wordAt(row);
                rfNamesFailure(word) && hasAllAmounts(row) && isOpen(asked, row)) {
                lines.insert(row);
                if (why.empty())
                    why = m_fields.leftOut[i].name + u" has \"" + std::u16string(word) + u'"';
            }
    if (lines.empty())
        return;
    const std::u16string line = placeOf(*lines.begin()) + u" may not have been paid: " + why;
    std::vector<RFSelectAnswer::Part> states = statesOf(lines);
    // Without a word that sets these lines apart, the select can go by a field that they lack, or
    // else there is only the file to change.
    if (states.empty() || !m_first) {
        const Field* const lacking = lackingOf(lines);
        return asked.doubts.add(line + (lacking ? leaveOutWithout(*lacking) : leaveOut({}, {})) +
                                ifLinesAreRight(lines));
    }
    // The same states are used twice: first marked as left out, for a select without these lines,
    // then unmarked, for a column that takes them as right.
    const std::u16string none = select(*m_first, states);
    for (RFSelectAnswer::Part& state : states)
        state.isTaken = false;
    const std::u16string right = nameWith(*m_first, states);
    asked.doubts.add(
        line +
        (none.empty() ? u". No select can name such lines, as the database cuts long names: delete them from the file"
                      : u". To leave out such lines: " + none) +
        (right.empty() ? u"" : u". If they are right: " + rfColumnAs(m_report, m_first->column, right)));
}

// The day, or the number of an order, is written once, with what stands beside it.
void RFFileQuestions::askForMerged(Asked& asked) const {
    std::set<size_t> lines;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (lacksBeginning(row) && !isFilled(m_amounts.filled(row), *m_first) && isOpen(asked, row) &&
            (isWrittenByHand() || lacksDay(row)))
            lines.insert(row);
    // A single line without its beginning is not asked about where the amounts are whole numbers.
    const bool mayBeYears = m_fields.amounts > 0 && m_fields.areWhole;
    if (lines.empty() || (mayBeYears && lines.size() == 1))
        return;
    const std::u16string line = placeOf(*lines.begin()) + u" has no " + storedName(m_first->column);
    // The first line has nothing above it from which its beginning could come.
    if (*lines.begin() == 0)
        return asked.doubts.add(line + u", and may be a balance" + leaveOutNamed(lines) + ifLinesAreRight(lines));
    // The lowest bit left is the first field that these lines have. With 0b1100 it is 2, so fields
    // 0 and 1 get the "..." for what stands above. Fields left out are cleared first, as they are
    // no columns of the select. With no bit left, countr_zero gives 64 and all fields get it.
    uint64_t ofEach = filledBy(lines)[0];
    for (const Field& field : m_fields.leftOut)
        ofEach &= ~RFFileAmounts::bitOf(field.number);
    std::map<int, std::u16string> names;
    for (const std::vector<Field>* const fields : {&m_fields.texts, &m_fields.numbers})
        for (const Field& field : *fields)
            if (field.number < size_t(std::countr_zero(ofEach)))
                names[field.column] = nameWith(field, {{u"...", false}});
    std::map<int, std::u16string> none = nameLines(lines).columns;
    // If their names do not set the lines apart, the empty first field does.
    if (none.empty())
        none[m_first->column] = nameWith(*m_first, {{u"", true}});
    const std::u16string ifNone = u". If it is no row: " + rfSelectAs(m_report, none),
                         ifAbove = u". If it has that of the line above: " + rfSelectAs(m_report, names);
    // A single line at the end of more than two rows is more likely no record, so that answer is
    // offered first.
    const bool isLast = *lines.begin() + 1 == m_amounts.rows() && m_amounts.rows() > 2;
    asked.doubts.add(line + (isLast ? ifNone + ifAbove : ifAbove + ifNone) + ifRight(*m_first));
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
    // The field that names the line is passed over, or the line would find its own name there. The
    // test for null comes before isPart, which needs the field.
    return std::ranges::any_of(m_fields.texts,
                               [&](const Field& field) { return named && &field != named && isPart(field); });
}
