/*
 * Gathers what the rows and the skipped lines of a file look like, and answers from that whether a
 * row is named like a sum, how to point to it, and which select would leave it out. The
 * constructor sorts the fields; then addRow and addLeftOut take the lines in the order of the
 * file, and the other methods rely on what these have counted. Rows are numbered from 0, and
 * m_firstRow leads from there to the table, so the imported rows must stand there one behind the
 * other. Columns of m_amounts are the numbers first, and behind them the fields left out.
 */
#include "rf/output/import/named/row_questions.h"

#include "rf/data/database/told_columns.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <bit>

namespace {

constexpr int64_t kNone = RFFileAmounts::kNone;

// "Summe:", "Grand Total"; banks begin and end with balances. Neither Bob Summers nor TotalEnergies is one.
enum class SumName { none, has, ends, whole }; // "Balance to follow" is none
// Gives the strongest match of all words: "Total: 1.250" is whole, "Grand Total" ends with one,
// "Total energy" has one, and "Bob Summers" has none.
SumName sumNameOf(std::u16string_view text) {
    constexpr std::u16string_view kWords[] = {
        u"sum",          u"summe",  u"summa", u"suma",         u"soma",  u"somme",   u"total",    u"totals",  u"totale",
        u"totaal",       u"gesamt", u"saldo", u"saldovortrag", u"solde", u"balance", u"razem",    u"celkem",  u"toplam",
        u"gesamtbetrag", u"итого",  u"всего", u"合計",         u"合计",  u"합계",    u"összesen", u"yhteensä"};
    std::u16string words = ShrLower(text);
    // Digits and signs become blanks, so that "Summe 2026:" is as good as "Summe".
    std::ranges::replace_if(
        words, [](char16_t c) { return !ShrIsAlphabetic(c); }, u' ');
    // For a single word rfind gives npos, and npos + 1 is 0, so the last word is then the whole
    // line.
    const std::u16string_view line = ShrTrim(words), last = line.substr(line.rfind(u' ') + 1);
    // The blanks around it let a word match at the beginning and the end, too.
    const std::u16string within = u' ' + words + u' ';
    SumName name = SumName::none;
    for (const std::u16string_view word : kWords) {
        constexpr char16_t kFirstIdeograph = 0x2E80;
        constexpr size_t kShortest = 5; // "Zwischensumme", and not "Gypsum"
        // A short word must stand alone, and a longer one may end a compound. Words from the first
        // ideograph on may do so at any length, since such scripts need no blanks between words.
        const bool isEnd = last == word ||
                           ((word.size() >= kShortest || word[0] >= kFirstIdeograph) && last.ends_with(word)),
                   isWithin = within.find(u' ' + std::u16string(word) + u' ') != within.npos;
        // This needs the order of the enum, from the weakest match to the strongest.
        name = std::max(name, line == word ? SumName::whole
                              : isEnd      ? SumName::ends
                              : isWithin   ? SumName::has
                                           : SumName::none);
    }
    return name;
}

// "1.250" may be more or less than two. It is only compared.
int64_t unitsOf(std::u16string_view text) {
    const ShrNumberReadings readings = shrReadNumberInAnyWay(text, *ShrUserRegion()); // "Rp 85.000"
    const auto isWhole = [](const std::optional<std::u16string>& number) {
        return number && number->find(u'.') == number->npos;
    };
    // The reading with a comma wins where it is whole or the only one, else the one with a point.
    // If there is neither, the result is kNone, which is not the same as 0.
    const std::optional<std::u16string>& number =
        isWhole(readings.withComma) || !readings.withPoint ? readings.withComma : readings.withPoint;
    return number ? RFFileAmounts::unitsOf(RFDecimal::fromText(*number)) : kNone;
}

// "2026-01-31", "09:15", "INV-7"; and neither "Paper A4" nor "Total 1 June".
bool isNumbered(std::u16string_view text) {
    // The search for a digit has to come first: it fails for an empty text, which has no text[0].
    return std::ranges::any_of(text, ShrIsDigit) && (ShrIsDigit(text[0]) || text.find(u' ') == text.npos);
}

} // namespace

// A sum word in the middle is not enough: "Total energy" is no sum here.
bool rfNamesSum(std::u16string_view text) {
    return sumNameOf(text) >= SumName::ends;
}

// The later members take their sizes from m_fields, because the parameter has been moved away by
// then. So m_fields has to be declared before them.
RFRowQuestions::RFRowQuestions(RFRowframe& report, Fields fields)
    : m_report(report), m_table(*report.instance.columns), m_fields(std::move(fields)),
      m_leftOut(m_fields.leftOut.size()), m_amounts(m_fields.numbers.size() + m_fields.leftOut.size()) {
    // The leftmost text of the file, whatever the order of the fields. It points into
    // m_fields.texts, as m_right does, so that list must not change any more.
    if (!m_fields.texts.empty())
        m_first = &*std::ranges::min_element(m_fields.texts, {}, &Field::number);
    // A number to the left of the first text counts as a key: with a number in field 0 and the
    // name in field 1, bit 0 is set.
    for (const Field& field : m_fields.numbers)
        if (m_first && field.number < m_first->number)
            m_fields.keys |= RFFileAmounts::bitOf(field.number);
    for (const Field& field : m_fields.texts) {
        if (const RFValueType type = m_table.columns[size_t(field.column)].type;
            type == RFValueType::date || type == RFValueType::datetime)
            m_days.insert(field.column);
        // What the select names without taking it off is kept for isRightLine.
        if (field.answer && !field.goesOn())
            for (const auto& [text, isTaken] : field.answer->parts)
                if (!isTaken)
                    m_right.emplace_back(&field, text);
    }
}

// "10:20:30" or "b7f3a9d2-0c41": nobody writes that by hand, line for line.
static bool isStamp(std::u16string_view text) {
    constexpr size_t kShortestCode = 12;
    const size_t colon = text.find(u':');
    // In "10:20:30" the first colon is at 2 and the next one at 5. "09:15" is too short for a
    // second one and is no stamp.
    const bool isTime = colon != text.npos && colon > 0 && ShrIsDigit(text[colon - 1]) && text.size() > colon + 3 &&
                        text[colon + 3] == u':';
    return isTime || (text.size() >= kShortestCode && text.find(u' ') == text.npos &&
                      std::ranges::any_of(text, ShrIsDigit) && std::ranges::any_of(text, ShrIsAlphabetic));
}

// The modulo keeps the shift within the width of the mask. A field beyond the last bit shares one
// with a field from the front.
static uint64_t filledOf(const RFNamedRows& rows) {
    uint64_t filled = 0;
    for (size_t field = 0; field < rows.values.size(); ++field)
        filled |= uint64_t(!rows.values[field].text.empty()) << field % RFFileAmounts::kBits;
    return filled;
}

void RFRowQuestions::addRow(int row, const RFNamedRows& rows) {
    // m_firstRow must be set before textAt is called, which counts from it. A text column is taken
    // for days if its first row can be read as a date.
    if (m_firstRow < 0) {
        m_firstRow = row;
        for (const Field& field : m_fields.texts) // SQLite keeps days as texts
            if (RFValue::parse(textAt(0, field), RFValueType::date))
                m_days.insert(field.column);
    }
    m_unit = rows.at().unit;
    m_hasManyFields = rows.names.size() >= kManyFields;
    // All bits are set at first, and a field loses its own with the first row that shows no stamp.
    // The loop ends as soon as no higher bit is left.
    for (size_t field = 0; field < RFFileAmounts::kBits && m_stamps >> field != 0; ++field)
        if ((m_stamps >> field & 1) != 0 && !isStamp(rows.trimmed(field)))
            m_stamps &= ~RFFileAmounts::bitOf(field);
    m_units.clear();
    // m_sums has room for the amounts alone, and these come first, so the other numbers are not
    // added up. The units take in all of them, in the order of the columns of m_amounts.
    for (size_t i = 0; i < m_fields.numbers.size(); ++i) {
        const RFValueView item = m_table.primary.item(row, m_fields.numbers[i].column);
        const RFDecimal number = item.isNull() ? RFDecimal::null() : item.asDecimal();
        if (i < m_sums.size() && !item.isNull())
            m_sums[i] = m_sums[i] + number;
        m_units.push_back(RFFileAmounts::unitsOf(number));
    }
    // Called for blank fields, too, so that byRow keeps one entry for each row.
    for (size_t i = 0; i < m_leftOut.size(); ++i)
        m_units.push_back(m_leftOut[i].read(rows.trimmed(m_fields.leftOut[i].number)));
    const auto isBlank = [&](const Field& field) { return rows.trimmed(field.number).empty(); };
    m_nameless += std::ranges::all_of(m_fields.texts, isBlank);
    m_amounts.add(m_units, filledOf(rows));
    m_records.push_back(m_first && isNumbered(rows.trimmed(m_first->number)));
    m_numberedRows += m_records.back();
    m_namedRows += m_first && !rows.trimmed(m_first->number).empty();
    const size_t last = m_amounts.rows() - 1;
    // What remains is what all numbered records fill: 0111 and 0101 leave 0101. Without any such
    // record it stays kAll, and selectWithout asks for that.
    if (m_records.back())
        m_ofRecords &= m_amounts.filled(last);
    // The row must be in m_amounts by now. The slot is the number of sides that are filled, and
    // the last slot takes all higher counts.
    if (hasAmount(last))
        ++m_bySides[std::min<size_t>(std::popcount(m_amounts.filled(last) & m_fields.sides), m_bySides.size() - 1)];
}

void RFRowQuestions::addLeftOut(const RFNamedRows& rows, bool isNamed) {
    m_hasLeftOut |= isNamed;
    m_isBegunAbove |= m_amounts.rows() == 0 && m_first && isNumbered(rows.trimmed(m_first->number));
    const auto isBlank = [&](const Field& field) { return rows.trimmed(field.number).empty(); };
    // One amount that is not blank is enough to keep the line as a possible sum. What cannot be
    // read as a number counts as 0 there.
    if (!std::all_of(m_fields.numbers.begin(), m_fields.numbers.begin() + std::ptrdiff_t(m_fields.amounts), isBlank)) {
        std::vector<int64_t> sums(m_fields.numbers.size() + m_leftOut.size());
        for (size_t i = 0; i < sums.size(); ++i)
            if (const int64_t units = unitsOf(rows.trimmed(fieldOf(i).number)); units != kNone)
                sums[i] = units;
        return m_amounts.addLeftOut(std::move(sums));
    }
    // The amounts are all blank here, so only the fields left out can have numbers. Lines that the
    // select names are passed over, and so are zeros.
    std::vector<size_t> numbers;
    for (size_t i = 0; i < m_leftOut.size() && !isNamed; ++i)
        if (const int64_t units = unitsOf(rows.trimmed(m_fields.leftOut[i].number)); units != kNone && units != 0)
            numbers.push_back(i);
    for (const size_t i : numbers) // a payment has its balance beside it
        m_placesLeftOut[i].push_back(numbers.size() > 1 ? rows.place() : u"");
}

// Numbers, or a few words.
int64_t RFRowQuestions::LeftOut::read(std::u16string_view text) {
    constexpr size_t kMostWords = 8;
    if (!isRead)
        return kNone;
    // The entry is made before anything is known, as 0 stands for a blank and for a number alike.
    byRow.push_back(0);
    if (text.empty())
        return kNone;
    // Numbers are tried only until the first word turns up. After that "12" is a word like others.
    if (const int64_t units = words.empty() ? unitsOf(text) : kNone; units != kNone) {
        hasNumbers = true;
        return units;
    }
    auto word = std::ranges::find(words, text);
    // New words go to the end, so the numbers already in byRow stay right. The third word gets 3,
    // and wordAt finds it at index 2.
    if (word == words.end())
        word = words.insert(word, std::u16string(text));
    byRow.back() = uint8_t(word - words.begin() + 1);
    // The ninth word ends the reading for good, so the number always fits into a byte.
    isRead = words.size() <= kMostWords;
    return kNone;
}

RFValueView RFRowQuestions::itemAt(size_t row, const Field& field) const {
    return m_table.primary.item(m_firstRow + int(row), field.column);
}

// A column that is no text gives "?" when it is filled. So it is not blank, and yet no sum word
// matches it.
std::u16string_view RFRowQuestions::textAt(size_t row, const Field& field) const {
    const RFValueView item = itemAt(row, field);
    return rfIsText(m_table.columns[size_t(field.column)].type) ? ShrTrim(item.text) : item.isNull() ? u"" : u"?";
}

bool RFRowQuestions::isDay(const Field& field) const {
    return m_days.contains(field.column);
}

// The select has its name behind a plus.
bool RFRowQuestions::isRightLine(size_t row) const {
    return std::ranges::any_of(m_right, [&](const auto& known) {
        const auto& [field, name] = known;
        return rfIsLineNamed(textAt(row, *field), name);
    });
}

RFFileSums::Named RFRowQuestions::nameOf(size_t row) const {
    SumName sum = SumName::none;
    size_t texts = 0;
    for (const Field& field : m_fields.texts) {
        const std::u16string_view text = textAt(row, field);
        texts += isFilled(m_amounts.filled(row), field); // else the day may be that of the line above
        sum = std::max(sum, sumNameOf(text));
    }
    // The order of the cases counts. A row without any text is a maybe if at most a third of the
    // rows are like that: 2 of 9 are few enough, and 4 of 9 are not. m_nameless has to be complete
    // for this.
    return sum >= SumName::ends                                                         ? Named::sum
           : sum != SumName::none || (texts == 0 && 3 * m_nameless <= m_amounts.rows()) ? Named::maybe
           : texts > 1 || isRecord(row)                                                 ? Named::other
                                                                                        : Named::alone;
}

// "Total" alone, whatever its number.
bool RFRowQuestions::isCalledSum(size_t row) const {
    return std::ranges::any_of(m_fields.texts,
                               [&](const Field& field) { return sumNameOf(textAt(row, field)) == SumName::whole; });
}

// In the file: "7" of "new.csv: line 7".
std::u16string RFRowQuestions::numberOf(size_t row) const {
    const std::u16string place = m_table.rows().imported.placeOf(m_table.primary.row(m_firstRow + int(row)).id);
    return place.substr(place.rfind(u' ') + 1);
}

// The first text, or one that others do not share: a total may stand beside the number of its order.
const RFRowQuestions::Field* RFRowQuestions::nameFieldOf(size_t row, const Names& shared) const {
    // Days and blanks are skipped. Of "INV-7" and "Total" the second is chosen, and "INV-7" only
    // where nothing better follows. Null means that the row has no such text.
    const Field* first = nullptr;
    for (const Field& field : m_fields.texts) {
        const std::u16string_view text = textAt(row, field);
        if (isDay(field) || text.empty())
            continue;
        if (!isNumbered(text) && !isShared(shared, field, rfNameOfLines(text)))
            return &field;
        first = first ? first : &field;
    }
    return first;
}

// "Line 7, "Total","
std::u16string RFRowQuestions::placeOf(size_t row, const Names& shared) const {
    // Needs a row from addRow before it, as substr(1) throws on an empty unit.
    const std::u16string place = ShrUpper(m_unit.substr(0, 1)) + m_unit.substr(1) + u' ' + numberOf(row);
    const Field* const named = nameFieldOf(row, shared);
    return named ? place + u", \"" + ShrOnOneLine(textAt(row, *named)) + u"\"," : place;
}

std::u16string RFRowQuestions::nameWith(const Field& field, const std::vector<RFSelectAnswer::Part>& parts) const {
    RFSelectAnswer answer = field.answer.value_or(RFSelectAnswer{.field = field.name});
    // No parts at all means that the column is right as it stands.
    answer.isRight |= parts.empty();
    // A new part replaces a known one of the same text, even if that one said the opposite.
    std::erase_if(answer.parts, [&](const RFSelectAnswer::Part& known) {
        return std::ranges::count(parts, known.text, &RFSelectAnswer::Part::text) > 0;
    });
    answer.parts.insert(answer.parts.end(), parts.begin(), parts.end());
    // The part without a text, which stands for blank fields, goes last; the others keep their
    // order.
    std::ranges::stable_partition(answer.parts, [](const RFSelectAnswer::Part& part) { return !part.text.empty(); });
    const std::u16string name = answer.name();
    if (m_longestName == 0)
        m_longestName = rfLongestNameOfColumn(m_report);
    // The length is counted in bytes of UTF-8, and the name must give the same answer when it is
    // read back. Otherwise the result is empty, and the callers then offer no select.
    const bool isRead =
        ShrToUtf8(name).size() <= m_longestName && rfReadAnswer(name) == answer && name.find(u'"') == name.npos;
    return isRead ? name : u"";
}

std::u16string RFRowQuestions::select(const Field& field, const std::vector<RFSelectAnswer::Part>& parts) const {
    const std::u16string name = nameWith(field, parts);
    return name.empty() ? u"" : rfSelectAs(m_report, {{field.column, name}});
}

std::u16string RFRowQuestions::ifRight(const Field& field) const {
    const std::u16string name = nameWith(field, {});
    return name.empty() ? u"" : u". If it is right as it stands: " + rfColumnAs(m_report, field.column, name);
}

std::u16string RFRowQuestions::selectWithout(const RFNamedRows& rows, bool isNone) const {
    const uint64_t filled = filledOf(rows);
    const auto hasName = [&](const Field& field) {
        return !rows.trimmed(field.number).empty() && !(isNone && isNumbered(rows.trimmed(field.number)));
    };
    const auto name = std::ranges::find_if(m_fields.texts, hasName);
    // Unless isNone is set, a line that begins with a number or a date gets no select, since one
    // that leaves it out might take records with it.
    if (!isNone && m_first && isNumbered(rows.trimmed(m_first->number))) // as records do
        return {};
    if (name == m_fields.texts.end()) { // an article has a name, and may have no price yet
        // Without a name the select can go by what is missing: a text that all numbered records
        // fill, other than a day, or else what lackingOf finds.
        const auto isLacking = [&](const Field& field) { return isFilled(m_ofRecords, field) && !isDay(field); };
        const auto text = std::ranges::find_if(m_fields.texts, isLacking);
        const Field* const lacking = text == m_fields.texts.end() ? lackingOf(filled, m_ofRecords) : &*text;
        return lacking ? select(*lacking, {{u"", true}}) : u"";
    }
    const std::u16string_view text = rows.trimmed(name->number);
    // A plain name in the first text column may belong to a record. So it takes more: a sum word,
    // numbered records elsewhere, a place in another column, or a day column that shows no digit.
    return sumNameOf(text) != SumName::none || m_ofRecords != kAll || &*name != m_first ||
                   (isDay(*name) && std::ranges::none_of(text, ShrIsDigit))
               ? select(*name, {{rfNameOfLines(text), true}})
               : u"";
}

bool RFRowQuestions::hasAmount(size_t row) const {
    size_t amount = 0;
    while (amount < m_fields.amounts && !m_amounts.isAmount(row, amount))
        ++amount;
    return amount < m_fields.amounts;
}

// True if one of the fields left out runs along with this amount as its balance. Their columns in
// m_amounts begin behind the numbers.
bool RFRowQuestions::hasBalance(size_t amount) const {
    for (size_t i = 0; i < m_leftOut.size(); ++i)
        if (!m_amounts.followBalance(m_fields.numbers.size() + i, amount, amount, {}).isEmpty())
            return true;
    return false;
}

// Whole numbers may be years, codes or pieces. None of them is below 0, no balance follows them, and nobody adds them
// up.
bool RFRowQuestions::isMoney(size_t number) const {
    return !m_fields.areWhole || m_amounts.hasLeftOut() || hasSigns(number) || hasBalance(number);
}

// By the days. Nothing where they are the same.
std::optional<bool> RFRowQuestions::isNewestFirst() const {
    // The first day column decides alone, by its first and last row, which are compared as texts:
    // 2026-01-31 above 2026-01-02 is newest first. There must be at least one row.
    for (const Field& day : m_fields.texts)
        if (isDay(day)) {
            const std::u16string first = itemAt(0, day).asText(), last = itemAt(m_amounts.rows() - 1, day).asText();
            return first.empty() || last.empty() || first == last ? std::nullopt : std::optional(last < first);
        }
    return {};
}
