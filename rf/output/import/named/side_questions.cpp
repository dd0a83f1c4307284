// Amounts without their signs: a balance, or a word beside them, tells what went out, or they stand in two fields.
#include "rf/output/import/named/questions.h"

#include "rf/data/database/told_columns.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/named/book_sides.h"
#include "rf/output/import/named/name_mapping.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/text/characters.h"
#include "runtime/text/readings.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>

static constexpr size_t kFewestRows = 3; // in two of them, words or blanks may take turns by chance

static constexpr const char16_t* kInFile = u". Write the amounts with their signs into one field of the file";

static bool isDebitOrCredit(const std::u16string& word) {
    return rfIsTaken(word) && word.size() > 1; // "D" may be a country
}

// A line without an amount is left out. Balances stand beside all payments; what stands beside none may be one.
void RFFileQuestions::askForLeftOut(Asked& asked) const {
    if (m_fields.numbers.empty() || m_fields.numbers[0].isRight())
        return;
    for (const auto& [i, places] : m_placesLeftOut) {
        const auto place = std::ranges::find_if(places, [](const std::u16string& known) { return !known.empty(); });
        if (place == places.end() || !hasNone(m_fields.numbers.size() + i))
            continue;
        const std::u16string &name = m_fields.leftOut[i].name, way = select(m_fields.numbers[0], {{name, true}});
        asked.doubts.add(u"The select leaves out " + *place + u", which has a number in " + name +
                         (way.empty() ? kInFile : u". Where " + name + u" went out: " + way) +
                         ifRight(m_fields.numbers[0]));
    }
}

// ". Where OUT went out: select ...", with the numbers of such words, from 1, and 0 for none.
std::u16string RFFileQuestions::selectSides(size_t amount, size_t side, const std::set<size_t>& out) const {
    const std::u16string& heading = m_fields.leftOut[side].name;
    const std::vector<std::u16string>& words = m_leftOut[side].words;
    std::vector<RFSelectAnswer::Part> parts;
    for (size_t word = 0; word < words.size(); ++word)
        parts.push_back({heading + u'=' + words[word], out.contains(word + 1)});
    if (out.contains(0))
        parts.push_back({heading + u'=', true});
    const std::u16string answer = heading.empty() ? u"" : select(m_fields.numbers[amount], parts);
    return answer.empty() ? u"" : u". Where " + words[0] + (out.contains(1) ? u" went out: " : u" came in: ") + answer;
}

// The first one of these, as others are its tax. None where the signs are known, or asked about already.
std::vector<size_t> RFFileQuestions::amountsWithoutSides(const Asked& asked) const {
    std::vector<size_t> amounts;
    for (size_t amount = 0; amount < m_fields.amounts && m_amounts.rows() > 0 && !asked.isAboutSigns; ++amount)
        if ((isMoney(amount) || rfNamesPieces(m_fields.numbers[amount].name)) &&
            !m_amounts.isBalance(amount, m_fields.amounts))
            amounts.push_back(amount);
    if (!amounts.empty() && (m_fields.numbers[amounts[0]].isRight() ||
                             rfSideNamed(m_fields.numbers[amounts[0]].name))) // "Debit" has its own column
        amounts.clear();
    return amounts;
}

// Of a balance that is left out.
std::pair<size_t, RFFileAmounts::Course> RFFileQuestions::courseBeside(size_t amount) const {
    RFFileAmounts::Course course;
    size_t balance = 0;
    while (balance < m_leftOut.size() &&
           (course = m_amounts.followBalance(m_fields.numbers.size() + balance, amount, amount)).isEmpty())
        ++balance;
    return {balance, course};
}

void RFFileQuestions::askForCourse(Asked& asked) const {
    for (const size_t amount : amountsWithoutSides(asked)) {
        const auto [balance, course] = courseBeside(amount);
        if (course.with.empty() || course.against.empty()) // what one owes, or has left, goes the other way
            return;
        std::u16string ways;
        for (size_t side = 0; side < m_leftOut.size(); ++side)
            ways += selectSides(amount, side, course);
        asked.isAboutSigns = true;
        return asked.doubts.add(placeOf(course.against[0]) + u" has an amount whose sign does not go with \"" +
                                m_fields.leftOut[balance].name + u'"' + (ways.empty() ? kInFile : ways) +
                                ifRight(m_fields.numbers[amount]));
    }
}

void RFFileQuestions::askForWords(Asked& asked) const {
    const std::vector<size_t> amounts = amountsWithoutSides(asked);
    if (amounts.empty() || m_fields.numbers[amounts[0]].hasSides())
        return;
    const RFFileAmounts::Course course = courseBeside(amounts[0]).second;
    const bool arePayments = amounts.size() == 1 && !m_days.empty(); // else only debit and credit are sides
    for (size_t side = 0; side < m_leftOut.size(); ++side) {
        const std::u16string& heading = m_fields.leftOut[side].name;
        const LeftOut& beside = m_leftOut[side];
        const bool isOfBook = rfNamesWords(heading, beside.words) || // "D/C"
                              std::ranges::all_of(beside.words, isDebitOrCredit) ||
                              (heading.empty() && beside.areSides());
        const bool hasRefunds = std::ranges::any_of(beside.words, rfNamesRefund); // also in a list without days
        if ((arePayments || isOfBook || hasRefunds) && tellsSides(amounts[0], side, course))
            return askForSide(asked.doubts, amounts[0], side);
    }
}

// By a field whose words stand beside amounts that go with the balance, or beside the others, and never beside both.
std::u16string RFFileQuestions::selectSides(size_t amount, size_t side, const RFFileAmounts::Course& course) const {
    const LeftOut& beside = m_leftOut[side];
    const std::vector<uint8_t>& byRow = beside.byRow;
    if (!beside.isRead)
        return {};
    std::set<size_t> out;
    for (const size_t row : course.against)
        out.insert(byRow[row]);
    const bool isBoth = std::ranges::any_of(course.with, [&](size_t row) { return out.contains(byRow[row]); });
    return isBoth || out.contains(0) ? u"" : selectSides(amount, side, out);
}

// By words that are known for it, such as OUT, or by others beside amounts without a sign: only the user knows these.
bool RFFileQuestions::tellsSides(size_t amount, size_t side, const RFFileAmounts::Course& course) const {
    const LeftOut& beside = m_leftOut[side];
    const std::vector<std::u16string>& words = beside.words;
    const std::vector<uint8_t>& byRow = beside.byRow;
    const std::u16string& heading = m_fields.leftOut[side].name;
    if (!beside.isRead || beside.hasNumbers || words.empty() || rfNamesCard(heading)) // which may be one of debit
        return false;
    const bool areNamed = rfNamesWords(heading, words), areKnown = beside.areSides(),
               mayBeKinds = rfNamesKind(heading) && rfNamesPayment(m_fields.numbers[amount].name);
    const auto goesOut = [&](const std::u16string& word) {    // "D" may be a country, and DB a railway
        const bool isKnown = isWrittenByHand() || mayBeKinds; // "Expense", as programs call accounts
        return (isKnown ? rfMayGoOut(word) : rfIsTaken(word)) == true &&
               (areNamed || (areKnown && words.size() > 1) || (word.size() > 1 && word != u"DB"));
    };
    int wrong = 0; // there may be a refund among them
    bool haveWords = true;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (const int64_t units = m_amounts.amountAt(row, amount); units != 0) {
            haveWords &= byRow[row] != 0;
            if (byRow[row] != 0 && goesOut(words[byRow[row] - 1]))
                wrong += units > 0 ? 1 : -1;
        }
    const auto isRefund = [&](const std::u16string& word) { // "CR" where bought things have nothing
        return (areNamed || word.size() > 1) && (rfNamesRefund(word) || rfMayGoOut(word) == false);
    };
    if (wrong == 0 && !haveWords && !hasSigns(amount))
        return std::ranges::all_of(words, isRefund);
    if (wrong > 0 || areKnown || hasSigns(amount))
        return wrong > 0;
    if (words.size() == 1)
        return areNamed || (!course.against.empty() && m_first && isDay(*m_first));
    const bool comeAgain = words.size() < m_amounts.rows() || (isWrittenByHand() && words.size() == 2),
               areKinds = mayBeKinds && comeAgain && !std::ranges::all_of(words, rfNamesMeans);
    // Two words may be anything, such as Food and House, unless much in the table was spent.
    const auto isPlain = [](const std::u16string& word) { // and no yes, currency or code
        return word.size() > 1 && std::ranges::all_of(word, ShrIsAlphabetic) && !shrReadYesOrNo(word) &&
               shrReadNumberInAnyWay(u"1 " + word, *ShrUserRegion()).currency.empty();
    };
    const auto isSpending = [&] {
        return isWrittenByHand() && words.size() == 2 && std::ranges::all_of(words, isPlain) && m_first &&
               isDay(*m_first) && RFToldColumns(ShrDbSpendingColumns).has(m_report, m_fields.numbers[amount].column);
    };
    return areNamed || areKinds || (isWrittenByHand() && std::ranges::any_of(words, rfNamesRefund)) || isSpending();
}

void RFFileQuestions::askForSide(RFImportDoubts& doubts, size_t amount, size_t side) const {
    const std::u16string& heading = m_fields.leftOut[side].name;
    const std::vector<std::u16string>& words = m_leftOut[side].words;
    std::set<size_t> out, others;
    for (size_t word = 0; word < words.size(); ++word)
        (rfMayGoOut(words[word]) == true ? out : others).insert(word + 1);
    std::u16string ways = selectSides(amount, side, out);
    const auto isBare = [&](size_t row) {
        return m_leftOut[side].byRow[row] == 0 && m_amounts.amountAt(row, amount) != 0;
    };
    if (out.empty() && std::ranges::any_of(std::views::iota(size_t(0), m_amounts.rows()), isBare)) {
        ways = selectSides(amount, side, {0}) + selectSides(amount, side, others);
    } else if (out.empty()) { // only the user knows
        others.erase(1);
        ways = selectSides(amount, side, {1}) + selectSides(amount, side, others);
    }
    doubts.add((heading.empty() ? u"A column without a heading" : heading) +
               u" may tell what went out, and is left out: the amounts have no sign" +
               (ways.empty() ? u". Call it \"D/C\" if it says nothing else, or give the amounts their signs" : ways) +
               ifRight(m_fields.numbers[amount]));
}

// Two fields of which each row fills one, for a column that has none of them, or one alone. The other is blank or 0.00.
void RFFileQuestions::askForPair(Asked& asked) const {
    constexpr size_t kMostFields = 50; // all pairs of thousands would take minutes
    const size_t begin = m_fields.numbers.size(), end = begin + std::min(m_leftOut.size(), kMostFields);
    std::vector<std::pair<size_t, size_t>> pairs;
    for (size_t one = 0; one < end; ++one) {
        const bool isAsked =
            one < begin ? one < m_fields.amounts && !fieldOf(one).hasSides() : m_fields.emptyAmount != 0;
        for (size_t other = std::max(one + 1, begin); other < end && isAsked; ++other)
            if (isPair(one, other))
                pairs.emplace_back(one, other);
    }
    if (pairs.empty())
        return;
    const auto distance = [this](const std::pair<size_t, size_t>& pair) { // the nearest, but for those called so
        const Field &one = fieldOf(pair.first), &other = fieldOf(pair.second);
        return std::tuple(!rfArePair(one.name, other.name), std::llabs(int64_t(other.number - one.number)));
    };
    const auto [first, second] = *std::ranges::min_element(pairs, {}, distance);
    const Field &one = fieldOf(first), &other = fieldOf(second);
    const bool isHalf = first < begin;
    const int column = isHalf ? one.column : m_fields.emptyAmount;
    std::u16string ways;
    const Field *in = &one, *out = &other;
    const RFFileAmounts::Course course = m_amounts.findBalance(first, second);
    if (course.with.size() <= course.against.size()) // of what one owes, it goes the other way
        std::swap(in, out);
    for (const auto& [added, taken] : {std::pair(in, out), std::pair(out, in)})
        if (rfSideNamed(added->name) != true && rfSideNamed(taken->name) != false && other.number != Field::kUnread) {
            Field filled = *added;
            filled.column = column;
            const std::u16string way = select(filled, {{taken->name, true}});
            ways += way.empty() ? u"" : u". Where " + taken->name + u" went out: " + way;
        }
    asked.doubts.add(rfStoredName(m_table.columns[size_t(column)]) + u" stays empty" +
                     (isHalf ? u" in some " + m_unit + u's' : u"") + u", and the amounts may be in " + one.name +
                     u" and " + other.name + (ways.empty() ? kInFile : ways) + (isHalf ? ifRight(one) : u""));
    asked.isAboutSigns = true;
}

// All amounts would be lost, with a warning as for any field without a column.
void RFFileQuestions::askForEmpty(Asked& asked) const {
    std::vector<std::u16string> names;
    for (size_t i = 0; i < m_leftOut.size(); ++i)
        if (m_leftOut[i].isNumber() && hasFractions(m_fields.numbers.size() + i) && !m_fields.leftOut[i].name.empty())
            names.push_back(m_fields.leftOut[i].name);
    if (!asked.isAboutSigns && m_fields.isEmptyForCertain && !names.empty() &&
        !asked.columns.contains(m_fields.emptyAmount))
        askWhich(asked, m_fields.emptyAmount, names);
}

bool RFFileQuestions::isPair(size_t one, size_t other) const {
    const size_t begin = m_fields.numbers.size();
    const bool isHalf = one < begin; // the report has one of them
    const bool areNamed = rfArePair(fieldOf(one).name, fieldOf(other).name);
    if (fieldOf(other).number == Field::kUnread)
        return areNamed;
    // Libraries for tables write the number of each row in front of it.
    const auto isCounter = [this](size_t number) {
        const int64_t first = m_amounts.at(0, number);
        size_t row = 0;
        while (row < m_amounts.rows() && m_amounts.at(row, number) == first + int64_t(row) * RFFileAmounts::kOne)
            ++row;
        return row == m_amounts.rows() && row > 1;
    };
    const auto hasWords = [&](size_t number) { return number >= begin && !m_leftOut[number - begin].words.empty(); };
    if (!areNamed && (!isWrittenByHand() || hasWords(one) || hasWords(other) || isCounter(one) || isCounter(other)))
        return false;
    size_t filled = 0, both = 0, ofOther = 0; // a total has both, and a fee that came back
    for (size_t row = 0; row < m_amounts.rows() && (areNamed || both <= 1); ++row) {
        const bool hasOne = m_amounts.isAmount(row, one), hasOther = m_amounts.isAmount(row, other);
        filled += hasOne || hasOther;
        both += hasOne && hasOther;
        ofOther += hasOther && !(isHalf && hasAmount(row)); // which may be in another column
    }
    if (filled == 0 || 2 * both > filled || (both > 1 && !areNamed) || (isHalf && ofOther == 0))
        return false;
    const bool isCertain = isHalf ? filled == m_amounts.rows() && filled >= kFewestRows : m_fields.isEmptyForCertain;
    return areNamed || (isCertain && !m_days.empty()) || !m_amounts.findBalance(one, other).isEmpty();
}
