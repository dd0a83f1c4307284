/*
 * Gathers what the rows of an import show about themselves, so that questions about the file can
 * be asked from facts alone. The constructor sorts the fields; addRow() then takes in each row
 * that was read and addLeftOut() each line that was not, and finish() draws the conclusions that
 * need all rows. Rows are known by their index in m_amounts, which itemAt() turns into a row of
 * the table. Which fields a row fills is kept as a bit mask, and most tests on rows compare such
 * masks. Tests that rest on m_ofRecords, m_haveOneSide, m_isWrittenOnce or m_strangers mean
 * something only after finish().
 */
#include "rf/output/import/named/row_facts.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/import/named/book_sides.h"
#include "rf/output/import/named/name_mapping.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/text/characters.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/folding.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <bit>
#include <ranges>

namespace {

constexpr int64_t kNone = RFFileAmounts::kNone;

// "Summe:", "Grand Total"; banks begin and end with balances. Neither Bob Summers nor TotalEnergies is one.
enum class SumName { none, has, ends, whole }; // "Balance to follow" is none
// Digits and signs become blanks first, so "Total 2024:" is compared as "total" and is whole.
// "Zwischensumme" ends with "summe" and gives ends, while "Balance to follow" has a known word
// only in front and gives has.
SumName sumNameOf(std::u16string_view text) {
    constexpr std::u16string_view kWords[] = {
        u"sum",          u"summe",  u"summa", u"suma",         u"soma",  u"somme",   u"total",    u"totals",  u"totale",
        u"totaal",       u"gesamt", u"saldo", u"saldovortrag", u"solde", u"balance", u"razem",    u"celkem",  u"toplam",
        u"gesamtbetrag", u"итого",  u"всего", u"合計",         u"合计",  u"합계",    u"összesen", u"yhteensä"};
    std::u16string words = ShrLower(text);
    std::ranges::replace_if(
        words, [](char16_t c) { return !ShrIsAlphabetic(c); }, u' ');
    // For a single word rfind gives npos, and npos + 1 is 0, so the last word is then the whole
    // line.
    const std::u16string_view line = ShrTrim(words), last = line.substr(line.rfind(u' ') + 1);
    // With a blank at both ends, a word at the beginning or end is found in the same way as one in
    // the middle.
    const std::u16string within = u' ' + words + u' ';
    const auto isKnown = [&](const auto& part) {
        return std::ranges::count(kWords, std::u16string_view(part.begin(), part.end())) > 0;
    };
    if (!line.empty() && std::ranges::all_of(std::views::split(line, u' '), isKnown)) // "Total balance"
        return SumName::whole;
    SumName name = SumName::none;
    for (const std::u16string_view word : kWords) {
        constexpr char16_t kFirstIdeograph = 0x2E80;
        constexpr size_t kShortest = 5; // "Zwischensumme", and not "Gypsum"
        // Scripts written without blanks between words have sum words of two characters, so the
        // least length does not hold for them. Without that exception a longer name that ends with
        // 合计 would be missed.
        const bool isEnd = last == word ||
                           ((word.size() >= kShortest || word[0] >= kFirstIdeograph) && last.ends_with(word)),
                   isWithin = within.find(u' ' + std::u16string(word) + u' ') != within.npos;
        // The order of the enum is the strength of the match, and max keeps the strongest one over
        // all words. A new value must be put in at its rank, as nameOf() compares by it too.
        name = std::max(name, isEnd ? SumName::ends : isWithin ? SumName::has : SumName::none);
    }
    return name;
}

// "1.250" may be more or less than two. It is only compared.
int64_t unitsOf(std::u16string_view text) {
    // Where a text can be read both ways, the reading with a comma is taken each time, so equal
    // texts give equal units.
    const ShrNumberReadings readings = shrReadNumberInAnyWay(text, *ShrUserRegion()); // "Rp 85.000"
    const std::optional<std::u16string>& number = readings.withComma ? readings.withComma : readings.withPoint;
    return number ? RFFileAmounts::unitsOf(RFDecimal::fromText(*number)) : kNone;
}

} // namespace

// The weakest match is enough here: "Balance to follow" counts, though nameOf() calls such a row
// only maybe a sum.
bool rfNamesSum(std::u16string_view text) {
    return sumNameOf(text) != SumName::none;
}

// The columns of the database's table that stay empty when an INSERT leaves them out.
static std::vector<std::u16string> columnsThatStayEmpty(CVTransaction& transaction, std::u16string_view table) {
    const auto filled = ShrDbFilledColumns(transaction, table);
    std::vector<std::u16string> empty;
    for (const ShrDbTableColumn& column : ShrDbTableColumns(transaction, table)) {
        const auto fills = [&](const ShrDbFilledColumn& known) {
            // A filling without a name counts for each column of the table. One that only respells
            // a value does not count, since it has nothing to work on when the value is left out.
            return known.filling != ShrDbFilling::respelled && (known.name.empty() || known.name == column.name);
        };
        // If it is not known what the database fills, no column is listed, rather than claiming
        // that all stay empty.
        if (filled && std::ranges::none_of(*filled, fills))
            empty.push_back(column.name);
    }
    return empty;
}

// m_first and m_right point into m_fields.texts, so that vector must not change once this has run.
// m_amounts gets one place for each number and then one for each left out field, the order in
// which addRow() fills m_units.
RFRowFacts::RFRowFacts(RFRowframe& report, const RFNamedRows& rows, Fields fields)
    : m_report(report), m_table(*report.instance.columns), m_rows(rows), m_fields(std::move(fields)),
      m_emptyColumns(columnsThatStayEmpty), m_leftOut(m_fields.leftOut.size()),
      m_amounts(m_fields.numbers.size() + m_fields.leftOut.size()) {
    if (!m_fields.texts.empty())
        m_first = &*std::ranges::min_element(m_fields.texts, {}, &Field::number);
    // Numbers in front of the first text are taken as keys. With texts in fields 2 and 3 and a
    // number in field 0, the bit of field 0 is added, and lacksBeginning() then accepts any row
    // that has it.
    for (const Field& field : m_fields.numbers)
        if (m_first && field.number < m_first->number)
            m_fields.keys |= RFFileAmounts::bitOf(field.number);
    for (const Field& field : m_fields.texts) {
        if (const RFValueType type = m_table.columns[size_t(field.column)].type;
            type == RFValueType::date || type == RFValueType::datetime)
            m_days.insert(field.column);
        // Only the parts that the answer does not take are kept. isRightLine() looks for rows that
        // are named by one of them.
        if (field.answer)
            for (const auto& [text, isTaken] : field.answer->parts)
                if (!isTaken)
                    m_right.emplace_back(&field, text);
    }
}

// "10:20:30" or "b7f3a9d2-0c41": nobody writes that by hand, line for line.
static bool isStamp(std::u16string_view text) {
    constexpr size_t kShortestCode = 12;
    // Two colons make a time with seconds, so "10:20" is no stamp. A code needs 12 characters, a
    // digit and a letter and no blank, so "INV-7" is none either.
    return std::ranges::count(text, u':') > 1 ||
           (text.size() >= kShortestCode && text.find(u' ') == text.npos && std::ranges::any_of(text, ShrIsDigit) &&
            std::ranges::any_of(text, ShrIsAlphabetic));
}

// Fields from kBits on share the bits of the first ones, so in very wide files a set bit says only
// that one of the fields sharing it is filled. The text decides, so 0.00 counts as filled.
uint64_t RFRowFacts::filledOf(const RFNamedRows& rows) {
    uint64_t filled = 0;
    for (size_t field = 0; field < rows.values.size(); ++field)
        filled |= uint64_t(!rows.trimmed(field).empty()) << field % RFFileAmounts::kBits;
    return filled;
}

// "2026-01-31", "09:15", "INV-7"; and neither "Paper A4" nor "Total 1 June".
bool RFRowFacts::isNumbered(std::u16string_view text) {
    // The search for a digit comes first and fails for an empty text, which keeps text[0] valid.
    return std::ranges::any_of(text, ShrIsDigit) && (ShrIsDigit(text[0]) || text.find(u' ') == text.npos);
}

std::vector<std::u16string> RFRowFacts::emptyColumns() const {
    std::vector<std::u16string> names;
    // Columns are named only if the file has strangers, which finish() sets, and if no left out
    // field has a name like that of the column.
    for (const int column : m_fields.empty)
        if (staysEmpty(column) && !m_strangers.empty() && fieldsLike(column).empty())
            names.push_back(storedName(column));
    return names;
}

bool RFRowFacts::staysEmpty(int column) const {
    // Keys and columns listed as foreign are left out here, whatever the database says of them.
    return !isKey(column) && !m_rows.foreign.contains(column) && m_emptyColumns.has(m_report, column);
}

std::vector<std::u16string> RFRowFacts::fieldsLike(int column) const {
    const std::u16string name = storedName(column);
    std::vector<std::u16string> like;
    for (const Field& field : m_fields.leftOut)
        if (field.number != Field::kUnread && (rfEndsWithWord(field.name, name) || rfBeginsWithWord(field.name, name)))
            like.push_back(field.name);
    return like;
}

// Rows must come one after another as they stand in the table: only the first number is kept, and
// itemAt() adds the index to it.
void RFRowFacts::addRow(int row) {
    const RFNamedRows& rows = m_rows;
    if (m_firstRow < 0)
        m_firstRow = row;
    m_unit = rows.at().unit;
    // A field stays marked only while each row has a stamp in it; a single other or empty text
    // clears its bit for good. The bound on field also keeps the shift below the width of the
    // mask.
    for (size_t field = 0; field < RFFileAmounts::kBits && m_stamps >> field != 0; ++field)
        if (!isStamp(rows.trimmed(field)))
            m_stamps &= ~RFFileAmounts::bitOf(field);
    m_units.clear();
    for (size_t i = 0; i < m_fields.numbers.size(); ++i) {
        const RFValueView item = m_table.primary.item(row, m_fields.numbers[i].column);
        const RFDecimal number = item.isNull() ? RFDecimal::null() : item.asDecimal();
        if (i < m_sums.size() && !item.isNull())
            m_sums[i] = m_sums[i] + number;
        m_units.push_back(RFFileAmounts::unitsOf(number));
    }
    // Each left out field is read once for each row, even when blank, so that its byRow stays in
    // step with the row index.
    for (size_t i = 0; i < m_leftOut.size(); ++i)
        m_units.push_back(m_leftOut[i].read(rows.trimmed(m_fields.leftOut[i].number)));
    m_amounts.add(m_units, filledOf(rows));
    const auto hasDigit = [](const RFNamedValue& value) { return std::ranges::any_of(value.text, ShrIsDigit); };
    // m_end moves on to the latest row below a blank line, while m_belowBlank stays at the first
    // one that has no digit in any value. Both need the row to be added already, as they take the
    // last index.
    if (rows.isBelowBlank)
        m_end = m_amounts.rows() - 1;
    if (rows.isBelowBlank && !m_belowBlank && std::ranges::none_of(rows.values, hasDigit))
        m_belowBlank = m_amounts.rows() - 1;
    const auto isKnown = [&](const Field& field) {
        return !isKey(field.column) && field.number < rows.values.size() &&
               rows.values[field.number].kind != RFNamedValue::Kind::missing;
    };
    // One value of a known kind in any column but a key is enough for the whole file. Until then
    // the place of the first row without one is remembered.
    if (std::ranges::any_of(m_fields.numbers, isKnown) || std::ranges::any_of(m_fields.texts, isKnown))
        m_hasKnownKind = true;
    else if (m_otherKind.empty())
        m_otherKind = rows.place();
}

// Reads the current line but adds nothing to m_amounts, so the indexes of the rows that were read
// do not shift.
void RFRowFacts::addLeftOut(bool isNamed) {
    const RFNamedRows& rows = m_rows;
    if (isNamed)
        m_leftOutByName.insert(filledOf(rows));
    const auto isAmount = [&](size_t i) { return !rows.trimmed(m_fields.numbers[i].number).empty(); };
    // The amounts are the first m_fields.amounts of the numbers. A line with one of them filled
    // tells nothing about an amount that might stand in a left out field.
    if (std::ranges::any_of(std::views::iota(size_t(0), m_fields.amounts), isAmount))
        return;
    std::vector<size_t> numbers;
    for (size_t i = 0; i < m_leftOut.size() && !isNamed; ++i)
        if (const int64_t units = unitsOf(rows.trimmed(m_fields.leftOut[i].number)); units != kNone && units != 0)
            numbers.push_back(i);
    // Each field gets one entry for each such line. With 50 and 1200 in two left out fields both
    // get the place of the line; with 50 alone its field gets an empty text.
    for (const size_t i : numbers) // a payment has its balance beside it
        m_placesLeftOut[i].push_back(numbers.size() > 1 ? rows.place() : u"");
}

// "31.01.2026" and "10:20". A price such as 5.12 is no day of this year.
void RFRowFacts::LeftOut::readClock(std::u16string_view text) {
    if (text.empty())
        return;
    isEmpty = false;
    const auto isSign = [](char16_t c) { return c == u'.' || c == u'/' || c == u'-'; };
    // Once a text does not fit, the flag stays off for the rest of the file. "31.01.2026" has two
    // signs and may be a day, "5.12" has one and ends it.
    areDays = areDays && ShrIsDigit(text[0]) && std::ranges::count_if(text, isSign) > 1 &&
              !shrMomentsMeant(text, ShrDateTimeKind::dateTime, *ShrUserRegion()).empty();
    areTimes = areTimes && text.find(u':') != text.npos &&
               !shrMomentsMeant(text, ShrDateTimeKind::time, *ShrUserRegion()).empty();
}

// Numbers, or a few words.
int64_t RFRowFacts::LeftOut::read(std::u16string_view text) {
    constexpr size_t kMostWords = 8;
    // This comes before the check of isRead, so that days and times are still judged when there
    // are too many different words to keep.
    readClock(text);
    if (!isRead)
        return kNone;
    // 0 stands for a row without a word; a word is stored as its position plus one.
    byRow.push_back(0);
    if (text.empty())
        return kNone;
    // Numbers are read only until the first word. After "open", a "5" in the same field is kept as
    // a word too.
    if (const int64_t units = words.empty() ? unitsOf(text) : kNone; units != kNone) {
        hasNumbers = true;
        return units;
    }
    auto word = std::ranges::find(words, text);
    if (word == words.end())
        word = words.insert(word, std::u16string(text));
    byRow.back() = uint8_t(word - words.begin() + 1);
    // The ninth different word ends the reading, and byRow no longer grows from then on. So isRead
    // must be checked before a word is looked up by row, as isBeside() does.
    isRead = words.size() <= kMostWords;
    return kNone;
}

RFValueView RFRowFacts::itemAt(size_t row, const Field& field) const {
    return m_table.primary.item(m_firstRow + int(row), field.column);
}

std::u16string_view RFRowFacts::textAt(size_t row, const Field& field) const {
    const RFValueView item = itemAt(row, field);
    // A value that is no text, such as a date, gives "?": not empty, but without a letter or digit
    // that the tests on names could take for something.
    return rfIsText(m_table.columns[size_t(field.column)].type) ? ShrTrim(item.text) : item.isNull() ? u"" : u"?";
}

bool RFRowFacts::isDay(const Field& field) const {
    return m_days.contains(field.column);
}

// The select has its name behind a plus.
bool RFRowFacts::isRightLine(size_t row) const {
    return std::ranges::any_of(m_right, [&](const auto& known) {
        const auto& [field, name] = known;
        return rfIsLineNamed(textAt(row, *field), name) || isBeside(row, name);
    });
}

// "State=REVERTED"
bool RFRowFacts::isBeside(size_t row, std::u16string_view state) const {
    for (size_t i = 0; i < m_leftOut.size(); ++i)
        if (m_leftOut[i].isRead && !m_leftOut[i].wordAt(row).empty() &&
            rfIsAsSaid(m_fields.leftOut[i].name + u'=' + std::u16string(m_leftOut[i].wordAt(row)), state))
            return true;
    return false;
}

RFFileSums::Named RFRowFacts::nameOf(size_t row) const {
    SumName sum = SumName::none;
    size_t texts = 0;
    for (const Field& field : m_fields.texts) {
        const std::u16string_view text = textAt(row, field);
        // What the file itself has in the field counts, not the value in the table.
        texts += isFilled(m_amounts.filled(row), field); // else the day may be that of the line above
        sum = std::max(sum, sumNameOf(text));
    }
    // A known word inside the name, or no text at all, leaves it open. Otherwise two filled texts
    // make a record, and a single one is alone.
    return sum >= SumName::ends                 ? Named::sum
           : sum != SumName::none || texts == 0 ? Named::maybe
           : texts > 1                          ? Named::record
                                                : Named::alone;
}

// "Total" alone, whatever its number.
bool RFRowFacts::isCalledSum(size_t row) const {
    return std::ranges::any_of(m_fields.texts,
                               [&](const Field& field) { return sumNameOf(textAt(row, field)) == SumName::whole; });
}

bool RFRowFacts::hasAmount(size_t row) const {
    size_t amount = 0;
    while (amount < m_fields.amounts && !m_amounts.isAmount(row, amount))
        ++amount;
    return amount < m_fields.amounts;
}

// Whole numbers may be years, codes or pieces. None of them is below 0, and no balance follows them.
bool RFRowFacts::isMoney(size_t number) const {
    return !m_fields.areWhole || rfNamesPayment(m_fields.numbers[number].name) ||
           !m_amounts.findBalance(number, number).isEmpty();
}

std::vector<std::u16string> RFRowFacts::currenciesLeftOut() const {
    constexpr size_t kLengthOfCode = 3;
    const auto isCurrency = [](const std::u16string& word) {
        // A word is a currency if the number reader, given "1 EUR", hands back exactly "EUR".
        return word.size() == kLengthOfCode && shrReadNumberInAnyWay(u"1 " + word, *ShrUserRegion()).currency == word;
    };
    const auto isNamed = [this](const std::u16string& word) { // "Amount (EUR)"
        return m_fields.amounts > 0 && m_rows.names[m_fields.numbers[0].number].find(word) != word.npos;
    };
    std::vector<std::u16string> all;
    for (size_t i = 0; i < m_leftOut.size(); ++i)
        if (const std::vector<std::u16string>& words = m_leftOut[i].words;
            words.size() > 1 && std::ranges::all_of(words, isCurrency) && std::ranges::none_of(words, isNamed))
            all.push_back(m_fields.leftOut[i].name + u" has " + words[0] + u" and " + words[1]);
    return all;
}

// The fields that each of these lines has, any of them, and each other row.
std::array<uint64_t, 3> RFRowFacts::filledBy(const std::set<size_t>& lines) const {
    // The first and last masks start full because they are narrowed by AND, the middle one empty
    // because it grows by OR. Lines with 011 and 001 give 001 and 011. Without any lines the first
    // mask stays full.
    std::array<uint64_t, 3> filled = {kAll, 0, kAll};
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (lines.contains(row)) {
            filled[0] &= m_amounts.filled(row);
            filled[1] |= m_amounts.filled(row);
        } else
            filled[2] &= m_amounts.filled(row);
    return filled;
}

// What all others have. Tomorrow an article may have no price yet, or a bill no day, but each has a name.
const RFRowFacts::Field* RFRowFacts::lackingOf(uint64_t filled, uint64_t ofOthers) const {
    const Field* lacking = nullptr;
    for (const std::vector<Field>* const fields : {&m_fields.texts, &m_fields.numbers})
        for (const Field& field : *fields)
            if (isFilled(ofOthers, field) && !isFilled(filled, field) && (!lacking || isDay(*lacking)))
                lacking = &field;
    return lacking;
}

// In lists of what was done or paid. Titles, or marks of what is done, come again.
bool RFRowFacts::isNameWrittenOnce() const {
    // Needs m_first, which finish() checks. True if the first row has a name, some later one has
    // none, and no name is short or comes twice. A date as first field gives "?", which is too
    // short, so the answer is then no.
    constexpr size_t kShortest = 3;
    std::set<std::u16string_view> names;
    size_t blank = 0;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (const std::u16string_view name = textAt(row, *m_first); name.empty())
            ++blank;
        else if (name.size() < kShortest || !names.insert(name).second)
            return false;
    return blank > 0 && !textAt(0, *m_first).empty();
}

// Where records begin with a day, a number or a name, and this line does not.
bool RFRowFacts::lacksBeginning(size_t row) const {
    const uint64_t filled = m_amounts.filled(row);
    if (!m_first || (filled & m_fields.keys) != 0 || m_first->isRight() || m_first->goesOn())
        return false;
    // A full m_ofRecords means that no common fields of records are known, and then only a missing
    // first field counts, if names are written once. Otherwise any field that all records fill
    // will do: with 0111 for records, a row with 0101 lacks one.
    return m_ofRecords == kAll ? !isFilled(filled, *m_first) && m_isWrittenOnce : (m_ofRecords & ~filled) != 0;
}

// Banks write the parts of a payment below it, where the line begins blank.
bool RFRowFacts::lacksDay(size_t row) const {
    const uint64_t filled = m_amounts.filled(row);
    return m_isText && std::ranges::any_of(m_fields.texts, [&](const Field& field) {
               const uint64_t day = RFFileAmounts::bitOf(field.number);
               // day - 1 has the bits of all fields before the day. For a day in field 2 that is
               // 011, so a row with something in field 0 or 1 does not begin blank and is no part
               // of a payment.
               return isDay(field) && !field.isRight() && !field.goesOn() && isFilled(m_ofRecords, field) &&
                      (filled & day) == 0 && (filled & (day - 1)) == 0;
           });
}

// The day, or a customer, stands alone above the records.
bool RFRowFacts::isBeginningAbove(size_t row) const {
    return m_first && isAlone(row) && row + 1 < m_amounts.rows() && isFilled(m_amounts.filled(row), *m_first) &&
           lacksBeginning(row + 1);
}

// "Bakery", with its articles below it, and then another one.
bool RFRowFacts::hasHeadings() const {
    size_t headings = 0;
    for (size_t row = 0; row + 1 < m_amounts.rows(); ++row)
        if (isAlone(row)) {
            // Two such rows in a row are no heading with its articles, and one case rules it out
            // for the whole file.
            if (isAlone(row + 1))
                return false;
            ++headings;
        }
    // At least two headings, and more than one other row for each on average: two headings need
    // five rows.
    return headings > 1 && m_amounts.rows() > 2 * headings;
}

// It has one value, and that is no amount.
bool RFRowFacts::isAlone(size_t row) const {
    return std::popcount(m_amounts.filled(row)) == 1 && !hasAmount(row);
}

bool RFRowFacts::hasAll(size_t row) const {
    // The middle row serves as the sample, as balances and sums tend to stand at the beginning or
    // end. There must be at least one row.
    return (m_amounts.filled(m_amounts.rows() / 2) & ~m_amounts.filled(row)) == 0;
}

// What no arithmetic proves. Records may lack anything but what they begin with.
bool RFRowFacts::isOdd(size_t row) const {
    // The last row is doubted even if it has all fields, provided that two rows stand above it and
    // it does not begin like a record. It must still be called a sum.
    const bool isLast = row + 1 == m_amounts.rows() && row > 1 && !isRecord(row); // its records may be rounded
    return ((!hasAll(row) || isLast) && isCalledSum(row)) ||
           (lacksBeginning(row) && m_fields.amounts > 0 && !hasAmount(row)) || (m_haveOneSide && hasBothSides(row));
}

// Records fill one of the fields for what came in and went out. A sum may have 0.00 in the other one.
bool RFRowFacts::hasBothSides(size_t row) const {
    return std::popcount(m_amounts.filled(row) & m_fields.sides) > 1 && hasAmount(row);
}

// It begins with a day, or with a number.
bool RFRowFacts::isRecord(size_t row) const {
    return m_first && isFilled(m_amounts.filled(row), *m_first) &&
           (isDay(*m_first) || isNumbered(textAt(row, *m_first)));
}

bool RFRowFacts::LeftOut::areSides() const {
    // Also true when there are no words, so it tells something only for a field that has some.
    return std::ranges::all_of(words, [](const std::u16string& word) { return rfMayGoOut(word).has_value(); });
}

// Call this once after the last addRow(), since the shares below are counted over all rows.
void RFRowFacts::finish(bool isText, std::vector<std::u16string> strangers) {
    m_isText = isText;
    m_strangers = std::move(strangers);
    if (isText) // a line has all fields
        m_otherKind.clear();
    // A person writes few fields, and neither the seconds of each line nor long codes.
    constexpr size_t kManyFields = 11; // besides the months of a year
    // With two numbers, up to 12 fields still pass as written by hand. Without rows no stamp bit
    // was ever cleared, so the marks say nothing and are passed over.
    m_isWrittenByHand = isText && m_rows.names.size() < kManyFields + m_fields.numbers.size() &&
                        (m_stamps == 0 || m_amounts.rows() == 0);
    size_t records = 0, named = 0, bothSides = 0;
    m_ofRecords = kAll;
    for (size_t row = 0; row < m_amounts.rows(); ++row) {
        named += m_first && isFilled(m_amounts.filled(row), *m_first);
        bothSides += hasBothSides(row);
        if (isRecord(row)) {
            ++records;
            // What remains are the fields that each record fills: 1011 and 0011 leave 0011.
            m_ofRecords &= m_amounts.filled(row);
        }
    }
    // Records must be more than half of the rows that fill the first field. With 5 of 10 the mask
    // is set back to full, which lacksBeginning() reads as not known; with 6 it stays.
    if (2 * records <= named) // "7up" among names
        m_ofRecords = kAll;
    // Up to half of the rows may fill both sides, and those then count as odd. If more do, filling
    // both is the habit of this file and isOdd() no longer minds it.
    m_haveOneSide = 2 * bothSides <= m_amounts.rows();
    m_isWrittenOnce = m_first && isNameWrittenOnce();
}
