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

static constexpr std::u16string_view kInFile = u". Write the amounts with their signs into one field of the file";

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

void RFRowQuestions::askForSigns(RFImportDoubts& doubts) const {
    size_t amount = 0; // the first one: others are its tax, or a balance
    while (amount < m_fields.amounts && (!isMoney(amount) || rfNamesBalance(m_fields.numbers[amount].name) ||
                                         m_amounts.isBalance(amount, m_fields.amounts)))
        ++amount;
    if (amount == m_fields.amounts || m_fields.numbers[amount].isRight() || m_amounts.rows() == 0)
        return;
    RFFileAmounts::Course course;
    for (size_t i = 0; i < m_leftOut.size() && course.isEmpty(); ++i) {
        course = m_amounts.followBalance(m_fields.numbers.size() + i, amount, amount, isNewestFirst());
        if (course.with.empty() || course.against.empty()) // what one owes, or has left, goes the other way
            continue;
        std::u16string ways;
        for (size_t side = 0; side < m_leftOut.size(); ++side)
            ways += selectSides(amount, side, course);
        return doubts.add(placeOf(course.against[0]) + u" has an amount whose sign does not go with \"" +
                          m_fields.leftOut[i].name + u'"' + (ways.empty() ? std::u16string(kInFile) : ways) +
                          ifRight(m_fields.numbers[amount]));
    }
    for (size_t side = 0; side < m_leftOut.size() && !m_fields.numbers[amount].hasSides(); ++side)
        if (tellsSides(amount, side, course)) {
            askForSide(doubts, amount, side);
            if (std::ranges::all_of(m_leftOut[side].words, isKnownSide))
                return;
        }
}

// By a field whose words stand beside amounts that go with the balance, or beside the others, and never beside both.
std::u16string RFRowQuestions::selectSides(size_t amount, size_t side, const RFFileAmounts::Course& course) const {
    const auto& [words, byRow, isRead, hasNumbers] = m_leftOut[side];
    std::set<size_t> out, in;
    for (const size_t row : course.against)
        out.insert(isRead ? byRow[row] : 0);
    for (const size_t row : course.with)
        in.insert(isRead ? byRow[row] : 0);
    std::set<size_t> both;
    std::ranges::set_intersection(out, in, std::inserter(both, both.end()));
    return out.contains(0) || !both.empty() ? u"" : selectSides(amount, side, out);
}

// Words that are known for it, such as OUT, or two others beside amounts without a sign: only the user knows these.
// Where nothing has a day, only debit and credit are.
bool RFRowQuestions::tellsSides(size_t amount, size_t side, const RFFileAmounts::Course& course) const {
    const auto& [words, byRow, isRead, hasNumbers] = m_leftOut[side];
    const std::u16string& heading = m_fields.leftOut[side].name;
    const auto isOfBook = [](const std::u16string& word) { return rfIsTaken(word) && word.size() > 1; }; // no country
    const bool isBook = rfNamesSides(heading) || std::ranges::all_of(words, isOfBook);
    if (!isRead || hasNumbers || words.empty() || !(isBook || !m_days.empty()))
        return false;
    const bool areNamed = rfNamesWords(heading, words), areKnown = std::ranges::all_of(words, isKnownSide),
               isSide = areNamed || rfNamesSides(heading) || !course.isEmpty() || (areKnown && words.size() > 1);
    const auto goesOut = [&](const std::u16string& word) { // "D" may be a country, and DB a railway
        return rfMayGoOut(word) == true && (isSide || (word.size() > 1 && word != u"DB"));
    };
    int wrong = 0; // there may be a refund among them
    bool haveWords = true;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (const int64_t units = m_amounts.amountAt(row, amount); units != 0) {
            haveWords &= byRow[row] != 0;
            if (byRow[row] != 0 && goesOut(words[byRow[row] - 1]))
                wrong += units > 0 ? 1 : -1;
        }
    if (wrong > 0 || areKnown || hasSigns(amount) || !haveWords)
        return wrong > 0;
    const auto isPlain = [&](const std::u16string& word) {      // no note, name or currency, and no yes
        const auto isOfName = [](char16_t one, char16_t next) { // "Ann Lee", and not "Phiếu chi"
            return one == u' ' && ShrLower(std::u16string_view(&next, 1))[0] != next;
        };
        const auto isLetter = [](char16_t c) { return ShrIsAlphabetic(c) || c == u' '; };
        return (word.size() > 1 || areNamed) && std::ranges::all_of(word, isLetter) && !shrReadYesOrNo(word) &&
               shrReadNumberInAnyWay(word, *ShrUserRegion()).currency.empty() &&
               std::ranges::adjacent_find(word, isOfName) == word.end();
    };
    if (!std::ranges::all_of(words, isPlain))
        return false;
    // Two words that come again are kinds, and no names or notes.
    const bool areKinds = words.size() == 2 && (m_amounts.rows() > 2 || !course.isEmpty());
    return areNamed || (m_first && isDay(*m_first) && (areKinds || (words.size() == 1 && !course.against.empty())));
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
        ways += selectSides(amount, side, std::set<size_t>());
    doubts.add((heading.empty() ? u"A column without a heading" : heading) +
               u" may tell what went out, and is left out: the amounts have no sign" +
               (ways.empty() ? std::u16string(kInFile) : ways) + ifRight(m_fields.numbers[amount]));
}

// Two fields of which each row fills one, for a column that has none of them, or one alone. The other is blank or 0.00.
bool RFRowQuestions::askForPair(RFImportDoubts& doubts) const {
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
            return ask(column, one, *std::ranges::min_element(others, {}, distance)), true;
    }
    return false;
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
