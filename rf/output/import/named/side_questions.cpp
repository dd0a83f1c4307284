// Amounts without their signs: a balance, or a word beside them, tells what went out, or they stand in two fields.
#include "rf/output/import/named/row_questions.h"

#include "rf/data/database/told_columns.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/named/book_sides.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/readings.h"

#include <algorithm>
#include <cstdlib>

static constexpr size_t kFewestRows = 3;

static bool isKnownSide(const std::u16string& word) {
    return rfMayGoOut(word).has_value();
}

// A line without an amount is left out. Balances stand beside all payments; what stands beside none may be one.
void RFRowQuestions::askForLeftOut(RFImportDoubts& doubts) const {
    if (m_fields.numbers.empty() || m_fields.numbers[0].isRight())
        return;
    size_t balances = 0; // of a file without records
    for (const auto& [i, places] : m_placesLeftOut)
        balances = m_amounts.rows() > 0 ? 0 : std::max(balances, places.size());
    for (const auto& [i, places] : m_placesLeftOut) {
        size_t row = 0;
        while (row < m_amounts.rows() && !m_amounts.isAmount(row, m_fields.numbers.size() + i))
            ++row;
        const auto place = std::ranges::find_if(places, [](const std::u16string& known) { return !known.empty(); });
        if (row < m_amounts.rows() || places.size() == balances || place == places.end())
            continue;
        const std::u16string &name = m_fields.leftOut[i].name, way = select(m_fields.numbers[0], {{name, true}});
        doubts.add(u"The select leaves out " + *place + u", which has a number in " + name +
                   (way.empty() ? u". Put the amounts into one field of the file"
                                : u". Where " + name + u" went out: " + way) +
                   ifRight(m_fields.numbers[0]));
    }
}

// ". Where OUT went out: select ...", with the numbers of such words, from 1.
std::u16string RFRowQuestions::selectSides(size_t amount, size_t side, const std::set<size_t>& out) const {
    const std::u16string& heading = m_fields.leftOut[side].name;
    const std::vector<std::u16string>& words = m_leftOut[side].words;
    std::vector<RFSelectAnswer::Part> parts;
    for (size_t word = 0; word < words.size(); ++word)
        parts.push_back({heading + u'=' + words[word], out.contains(word + 1)});
    const std::u16string answer = heading.empty() ? u"" : select(m_fields.numbers[amount], parts);
    return answer.empty() ? u""
           : out.empty()  ? u". Where " + words[0] + u" came in: " + answer
                          : u". Where " + words[*out.begin() - 1] + u" went out: " + answer;
}

// By a field whose words stand beside amounts that go with the balance, or beside the others, and never beside both.
std::u16string RFRowQuestions::selectSides(size_t amount, const RFFileAmounts::Course& course) const {
    const auto isWord = [](const std::u16string& text) {
        return isKnownSide(text) || std::ranges::any_of(text, ShrIsAlphabetic);
    };
    const auto isName = [](char16_t c) { return ShrIsAlphabetic(c) && !(c >= u'A' && c <= u'Z'); }; // no "EUR"
    const bool isOpen = course.with.empty(); // what one owes, or has left, goes so, too
    if (course.against.empty() || (isOpen && (m_fields.numbers[amount].hasSides() || hasSigns(amount))))
        return {};
    for (size_t i = 0; i < m_leftOut.size(); ++i) {
        const auto& [words, byRow, isRead, hasNumbers] = m_leftOut[i];
        if (!isRead || words.empty() || (words.size() > 2 && words.size() >= m_amounts.rows()) ||
            !std::ranges::all_of(words, isWord) || (isOpen && std::ranges::all_of(words, isKnownSide)))
            continue;
        std::set<size_t> out, in;
        for (const size_t row : course.against)
            out.insert(byRow[row]);
        for (const size_t row : course.with)
            in.insert(byRow[row]);
        const bool isOnly = words.size() == 1 && isOpen && std::ranges::any_of(words[0], isName);
        if (!out.contains(0) && (out.size() < words.size() || isOnly) &&
            std::ranges::none_of(in, [&](size_t word) { return out.contains(word); })) {
            const std::u16string way = selectSides(amount, i, out);
            if (!isOpen || out.size() == words.size())
                return way;
            std::set<size_t> all, rest; // the first line has no balance above it, which may be a debt
            for (size_t word = 1; word <= words.size(); ++word) {
                all.insert(word);
                if (!out.contains(word))
                    rest.insert(word);
            }
            return way + selectSides(amount, i, rest) + selectSides(amount, i, all);
        }
    }
    return {};
}

void RFRowQuestions::askForSigns(RFImportDoubts& doubts) const {
    const auto isBalance = [this](size_t column) {
        return rfNamesBalance(m_fields.numbers[column].name) || m_amounts.isBalance(column, m_fields.amounts);
    };
    std::vector<size_t> amounts; // more than one are in and out, or an amount and its tax
    for (size_t other = 0; other < m_fields.amounts; ++other)
        if (!isBalance(other))
            amounts.push_back(other);
    if (const auto money = std::ranges::stable_partition(amounts, [this](size_t other) { return isMoney(other); });
        money.begin() != amounts.begin()) // else all are pieces, of which some may go out, too
        amounts.erase(money.begin(), money.end());
    if (amounts.empty() || m_fields.numbers[amounts[0]].isRight() || m_amounts.rows() == 0)
        return;
    const size_t amount = amounts[0];
    const Field& field = m_fields.numbers[amount];
    const bool hasPayments = amounts.size() == 1 && !m_days.empty();
    for (size_t i = 0; i < m_leftOut.size() && hasPayments; ++i) {
        const auto course = m_amounts.followBalance(m_fields.numbers.size() + i, amount, amount, isNewestFirst());
        const std::u16string out = selectSides(amount, course);
        if (out.empty() && (course.against.empty() || course.with.empty()))
            continue;
        return doubts.add(placeOf(course.against[0]) + u" has an amount whose sign does not go with \"" +
                          m_fields.leftOut[i].name + u'"' +
                          (out.empty() ? u". Give the amounts their signs in the file" : out) + ifRight(field));
    }
    for (size_t i = 0; i < m_leftOut.size() && !field.hasSides(); ++i)
        if (tellsSides(amount, i, hasPayments)) {
            askForSide(doubts, amount, i);
            if (std::ranges::all_of(m_leftOut[i].words, isKnownSide))
                return;
        }
}

// Words that are known for it, such as OUT, or two others beside amounts without a sign: only the user knows these.
// Where nothing has a day, or there are several amounts, only debit and credit are.
bool RFRowQuestions::tellsSides(size_t amount, size_t side, bool hasPayments) const {
    const auto& [words, byRow, isRead, hasNumbers] = m_leftOut[side];
    const auto isTaken = [](const std::u16string& word) { return rfIsTaken(word) == true; };
    const auto isGiven = [](const std::u16string& word) { return rfIsTaken(word) == false; };
    const auto isDebit = [&](const std::u16string& word) { return isTaken(word) && word.size() > 1; }; // no country
    const bool areNamed = rfNamesWords(m_fields.leftOut[side].name, words);
    const auto isPlain = [&](const std::u16string& word) {      // no note, day or name, and no yes
        const auto isOfName = [](char16_t one, char16_t next) { // "Ann Lee", and not "Phiếu chi"
            return one == u' ' && ShrLower(std::u16string_view(&next, 1))[0] != next;
        };
        const auto isLetter = [](char16_t c) { return ShrIsAlphabetic(c) || c == u' '; };
        return (word.size() > 1 || areNamed) && std::ranges::all_of(word, isLetter) && !shrReadYesOrNo(word) &&
               std::ranges::adjacent_find(word, isOfName) == word.end();
    };
    const bool isBlank = words.size() == 1 && !areNamed &&
                         (words[0].size() == 1 || words[0] == u"DB") && // "-", or a railway
                         !hasBalance(amount),
               hasBoth = std::ranges::any_of(words, isTaken) && std::ranges::any_of(words, isGiven),
               isOfBook = rfNamesSides(m_fields.leftOut[side].name) || std::ranges::all_of(words, isDebit) ||
                          (hasBoth && (!m_days.empty() || m_fields.leftOut[side].name.empty()));
    if (!isRead || hasNumbers || words.empty() || isBlank || !(hasPayments || isOfBook) || !isMoney(amount))
        return false;
    std::vector<int> above(words.size() + 1); // by word: there may be a refund among them
    bool hasSigns = false;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (m_amounts.isAmount(row, amount) && (isRecord(row) || !isRecord(0))) { // no total
            above[byRow[row]] += m_amounts.at(row, amount) > 0 ? 1 : -1;
            hasSigns |= m_amounts.at(row, amount) < 0;
        }
    if (hasSigns && hasBoth) // of cards, or of ladies and gentlemen
        return false;
    const bool areKnown = std::ranges::all_of(words, isKnownSide);
    int wrong = 0;
    for (size_t word = 0; word < words.size(); ++word)
        if (rfMayGoOut(words[word]) == true && (areKnown || isOfBook || words[word].size() > 1))
            wrong += above[word + 1];
    // Two words that come again are kinds, and no names or notes. On a short day, the table may tell.
    const auto mayGoOut = [&] {
        return above[1] + above[2] > 2 || areNamed ||
               RFToldColumns(ShrDbSpendingColumns).has(m_report, m_fields.numbers[amount].column);
    };
    if (wrong > 0 || areKnown || hasSigns || above[0] > 0 || !std::ranges::all_of(words, isPlain))
        return wrong > 0;
    return words.size() == 1 ? areNamed && above[1] > 0
                             : words.size() == 2 && above[1] > 0 && above[2] > 0 &&
                                   (isOfBook || (m_first && isDay(*m_first) && mayGoOut()));
}

void RFRowQuestions::askForSide(RFImportDoubts& doubts, size_t amount, size_t side) const {
    const std::u16string& heading = m_fields.leftOut[side].name;
    const std::vector<std::u16string>& words = m_leftOut[side].words;
    std::set<size_t> out;
    for (size_t word = 0; word < words.size(); ++word)
        if (rfMayGoOut(words[word]) == true)
            out.insert(word + 1);
    const bool areKnown = std::ranges::all_of(words, isKnownSide);
    std::u16string ways = areKnown ? selectSides(amount, side, out) : u"";
    for (size_t word = 0; word < words.size() && !areKnown; ++word)
        ways += selectSides(amount, side, {word + 1});
    if (words.size() == 1 && !areKnown)
        ways += selectSides(amount, side, {});
    const std::u16string right = ifRight(m_fields.numbers[amount]);
    if (ways.empty())
        ways = u". Call it \"D/C\" if it says nothing else, or give the amounts their signs";
    doubts.add((heading.empty() ? u"A column without a heading" : heading) +
               u" may tell what went out, and is left out: the amounts have no sign" +
               (areKnown || rfNamesWords(heading, words) ? ways + right : right + ways));
}

// Two fields of which each row fills one, for a column that has none of them, or one alone. The other is blank or 0.00.
void RFRowQuestions::askForPair(RFImportDoubts& doubts) const {
    const size_t begin = m_fields.numbers.size();
    const auto ask = [&](int column, size_t first, size_t second) {
        const Field &one = fieldOf(first), &other = fieldOf(second);
        const bool isHalf = first < begin;
        const RFFileAmounts::Course course = followPair(first, second); // of what one owes, it goes the other way
        const auto oneOut = std::pair(&other, &one), otherOut = std::pair(&one, &other);
        const bool isOneIn = course.with.size() > course.against.size();
        std::u16string ways;
        const auto selectOf = [&](Field in, const Field& out, bool isTaken) {
            in.column = column;
            return other.number == Field::kUnread ? u"" : select(in, {{out.name, isTaken}});
        };
        for (const auto& [in, out] : {isOneIn ? otherOut : oneOut, isOneIn ? oneOut : otherOut})
            if (rfSideNamed(in->name) != true && rfSideNamed(out->name) != false)
                if (const std::u16string way = selectOf(*in, *out, true); !way.empty())
                    ways += u". Where " + out->name + u" went out: " + way;
        if (const std::u16string way = selectOf(one, other, false); !way.empty() && !rfArePair(one.name, other.name))
            ways += u". Where both came in: " + way;
        doubts.add(rfStoredName(m_table.columns[size_t(column)]) + u" stays empty" +
                   (isHalf ? u" in some " + m_unit + u's' : u"") + u", and the amounts may be in " + one.name +
                   u" and " + other.name + (ways.empty() ? u". Put them into one field of the file" : ways) +
                   (isHalf ? ifRight(one) : u""));
    };
    for (size_t one = 0; one < begin + m_leftOut.size(); ++one) {
        const int column = one < begin ? m_fields.numbers[one].column : m_fields.emptyAmount;
        const bool isAsked = column != 0 && (one >= begin || (one < m_fields.amounts && !fieldOf(one).isRight()));
        std::vector<size_t> others;
        for (size_t other = std::max(one + 1, begin); other < begin + m_leftOut.size() && isAsked; ++other)
            if (isPair(one, other))
                others.push_back(other);
        const auto distance = [&](size_t other) { // the nearest one, but for one that is called so
            return std::pair(!rfArePair(fieldOf(one).name, fieldOf(other).name),
                             std::llabs(int64_t(fieldOf(other).number - fieldOf(one).number)));
        };
        if (!others.empty())
            return ask(column, one, *std::ranges::min_element(others, {}, distance));
    }
}

// Whether the report has the amounts already, in one column.
bool RFRowQuestions::hasDifference(size_t one, size_t other) const {
    for (size_t amount = 0; amount < m_fields.amounts; ++amount) {
        size_t row = 0;
        while (row < m_amounts.rows() && m_amounts.isDifference(row, amount, one, other))
            ++row;
        if (row == m_amounts.rows())
            return true;
    }
    return false;
}

bool RFRowQuestions::isPair(size_t one, size_t other) const {
    const size_t begin = m_fields.numbers.size();
    const bool isHalf = one < begin; // the report has one of them
    const bool areNamed = rfArePair(fieldOf(one).name, fieldOf(other).name);
    if (fieldOf(other).number == Field::kUnread)
        return areNamed;
    const auto isNumber = [&](size_t number) { // or blank: nothing came in today
        return number < begin || (m_leftOut[number - begin].isRead && m_leftOut[number - begin].words.empty());
    };
    if (!areNamed && (!isNumber(one) || !isNumber(other)))
        return false;
    size_t filled = 0, both = 0, ofOther = 0, ofOne = 0; // a sum has both, and so may a fee that came back
    for (size_t row = 0; row < m_amounts.rows() && (areNamed || both == 0); ++row) {
        const bool hasOne = m_amounts.isAmount(row, one), hasOther = m_amounts.isAmount(row, other);
        filled += hasOne || hasOther;
        ofOther += !hasOne && hasOther && !(isHalf && hasAmount(row)); // which may be in another column
        ofOne += hasOne;
        both += hasOne && hasOther && (isRecord(row) || m_ofRecords == kAll);
    }
    if (filled == 0 || (isHalf && ofOther == 0) || (!isHalf && hasDifference(one, other)))
        return false;
    if (areNamed)
        return 2 * both <= filled;
    if (both > 0)
        return false;
    const bool isEmpty = !isHalf && (ofOne == 0 || ofOther == 0), // today; the other may be a balance
        isBeside = fieldOf(one).number + 1 == fieldOf(other).number && !rfNamesBalance(fieldOf(other).name);
    if (isEmpty && !isBeside)
        return !followPair(one, other).isEmpty();
    const bool isOther = ofOther == filled && m_fields.amounts == 1 && hasFractions(other), // no order's number
        isEnough = filled >= kFewestRows || isOther, // two may take turns by chance
        isCertain = isHalf ? filled == m_amounts.rows() && isEnough : m_fields.isEmptyForCertain;
    return (isCertain && !m_days.empty()) || !followPair(one, other).isEmpty();
}

// The course of a balance that goes up with one of them, and down with the other.
RFFileAmounts::Course RFRowQuestions::followPair(size_t one, size_t other) const {
    RFFileAmounts::Course course;
    for (size_t balance = 0; balance < m_fields.numbers.size() + m_leftOut.size() && course.isEmpty(); ++balance)
        if (balance != one && balance != other)
            course = m_amounts.followBalance(balance, one, other, isNewestFirst());
    return course;
}
