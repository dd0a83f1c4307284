#include "rf/output/import/named/row_questions.h"

#include "rf/data/database/told_columns.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/named/book_sides.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>

namespace {

constexpr int64_t kNone = RFFileAmounts::kNone;
constexpr size_t kFewestRows = 3;

// "Summe:", "Grand Total"; banks begin and end with balances. Neither Bob Summers nor TotalEnergies is one.
bool callsItselfSum(std::u16string_view text) {
    constexpr std::u16string_view kWords[] = {
        u"sum",          u"summe",  u"summa", u"suma",         u"soma",  u"somme",   u"total",    u"totals",  u"totale",
        u"totaal",       u"gesamt", u"saldo", u"saldovortrag", u"solde", u"balance", u"razem",    u"celkem",  u"toplam",
        u"gesamtbetrag", u"итого",  u"всего", u"合計",         u"合计",  u"합계",    u"összesen", u"yhteensä"};
    std::u16string words = ShrLower(text);
    std::ranges::replace_if(
        words, [](char16_t c) { return !ShrIsAlphabetic(c); }, u' ');
    const std::u16string_view line = ShrTrim(words);
    const std::u16string_view first = line.substr(0, line.find(u' ')), last = line.substr(line.rfind(u' ') + 1);
    return std::ranges::any_of(kWords, [&](std::u16string_view word) {
        constexpr size_t kShortest = 5; // "Zwischensumme", and not "Gypsum"
        return first == word || last == word || (word.size() >= kShortest && last.ends_with(word));
    });
}

// "1.250" may be more or less than two. It is only compared.
int64_t unitsOf(std::u16string_view text) {
    constexpr size_t kOfThousands = 4; // ".250"
    const size_t point = std::min(text.find(u'.'), text.size());
    const bool isPlain = std::ranges::count(text, u'.') <= 1 && text.find_first_not_of(u"0123456789.") == text.npos;
    if (isPlain && !text.empty() && text.size() - point != kOfThousands) // as most are
        return RFFileAmounts::unitsOf(RFDecimal::fromText(text));
    const ShrNumberReadings readings = shrReadNumberInAnyWay(text, *ShrUserRegion()); // "Rp 85.000"
    const auto isWhole = [](const std::optional<std::u16string>& number) {
        return number && number->find(u'.') == number->npos;
    };
    const std::optional<std::u16string>& number =
        isWhole(readings.withComma) || !readings.withPoint ? readings.withComma : readings.withPoint;
    return number ? RFFileAmounts::unitsOf(RFDecimal::fromText(*number)) : kNone;
}

// "2026-01-31", "09:15", "INV-7"; and neither "Paper A4" nor "Total 1 June".
bool isNumbered(std::u16string_view text) {
    return std::ranges::any_of(text, ShrIsDigit) && (ShrIsDigit(text[0]) || text.find(u' ') == text.npos);
}

bool isKnownSide(const std::u16string& word) {
    return rfMayGoOut(word).has_value();
}

// The select tells what went out: "amount -" only says that lines without an amount are no rows.
bool hasSides(const RFRowQuestions::Field& field) {
    const std::optional<RFSelectAnswer> answer = rfReadAnswer(field.name);
    return answer && (answer->isRight || !answer->parts[0].text.empty());
}

// The select says so already, by a plus.
bool isRight(const RFRowQuestions::Field& field) {
    const std::optional<RFSelectAnswer> answer = rfReadAnswer(field.name);
    return answer && answer->isRight;
}

} // namespace

RFRowQuestions::RFRowQuestions(RFRowframe& report, Fields fields)
    : m_report(report), m_table(*report.instance.columns), m_fields(std::move(fields)),
      m_leftOut(m_fields.leftOut.size()), m_amounts(m_fields.numbers.size() + m_fields.leftOut.size()) {
    if (!m_fields.texts.empty())
        m_first = &*std::ranges::min_element(m_fields.texts, {}, &Field::number);
    for (const Field& field : m_fields.texts) {
        if (const RFValueType type = m_table.columns[size_t(field.column)].type;
            type == RFValueType::date || type == RFValueType::datetime)
            m_days.insert(field.column);
        if (const std::optional<RFSelectAnswer> answer = rfReadAnswer(field.name))
            for (const auto& [text, isTaken] : answer->parts)
                if (!isTaken)
                    m_right.emplace_back(&field, text);
    }
}

static uint64_t filledOf(const RFNamedRows& rows) {
    uint64_t filled = 0;
    for (size_t field = 0; field < rows.values.size(); ++field)
        filled |= uint64_t(!rows.values[field].text.empty()) << field % RFFileAmounts::kBits;
    return filled;
}

void RFRowQuestions::addRow(int row, const RFNamedRows& rows) {
    if (m_firstRow < 0) {
        m_firstRow = row;
        for (const Field& field : m_fields.texts) // SQLite keeps days as texts
            if (RFValue::parse(textAt(0, field), RFValueType::date))
                m_days.insert(field.column);
    }
    m_unit = rows.at().unit;
    m_units.clear();
    for (size_t i = 0; i < m_fields.numbers.size(); ++i) {
        const RFValueView item = m_table.primary.item(row, m_fields.numbers[i].column);
        const RFDecimal number = item.isNull() ? RFDecimal::null() : item.asDecimal();
        if (i < m_sums.size() && !item.isNull())
            m_sums[i] = m_sums[i] + number;
        m_units.push_back(RFFileAmounts::unitsOf(number));
    }
    for (size_t i = 0; i < m_leftOut.size(); ++i)
        m_units.push_back(m_leftOut[i].read(rows.trimmed(m_fields.leftOut[i].number)));
    m_amounts.add(m_units, filledOf(rows));
    m_numbered.push_back(isNumbered(rows.trimmed(0)));
    if (const bool isFirst = m_first && isNumbered(rows.trimmed(m_first->number));
        !m_isNumberedInFile && (isFirst || m_numbered.back()))
        m_isNumberedInFile = !isFirst && std::ranges::count(m_fields.leftOut, size_t(0), &Field::number) > 0;
    if (const size_t last = m_amounts.rows() - 1; isRecord(last))
        m_ofRecords &= m_amounts.filled(last);
}

void RFRowQuestions::addLeftOut(const RFNamedRows& rows, bool isNamed) {
    if (constexpr size_t kMostShapes = 16; isNamed && m_shapesLeftOut.size() < kMostShapes)
        m_shapesLeftOut.insert(filledOf(rows));
    const auto isBlank = [&](const Field& field) { return rows.trimmed(field.number).empty(); };
    if (!std::all_of(m_fields.numbers.begin(), m_fields.numbers.begin() + std::ptrdiff_t(m_fields.amounts), isBlank)) {
        std::vector<int64_t>& sums = m_sumsLeftOut[m_amounts.rows()].emplace_back(m_fields.amounts);
        for (size_t amount = 0; amount < m_fields.amounts; ++amount)
            if (const int64_t units = unitsOf(rows.trimmed(m_fields.numbers[amount].number)); units != kNone)
                sums[amount] = units;
        return m_amounts.addBreak();
    }
    std::vector<size_t> numbers;
    for (size_t i = 0; i < m_leftOut.size() && !isNamed; ++i)
        if (const int64_t units = unitsOf(rows.trimmed(m_fields.leftOut[i].number)); units != kNone && units != 0)
            numbers.push_back(i);
    for (const size_t i : numbers) // a payment has its balance beside it
        m_placesLeftOut[i].push_back(numbers.size() > 1 ? rows.place() : u"");
}

// A line without an amount is left out. Balances stand beside all payments; what stands beside none may be one.
void RFRowQuestions::askForLeftOut(RFImportDoubts& doubts) const {
    if (m_fields.numbers.empty() || isRight(m_fields.numbers[0]))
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

// Numbers, or a few words.
int64_t RFRowQuestions::LeftOut::read(std::u16string_view text) {
    constexpr size_t kMostWords = 8;
    if (!isRead)
        return kNone;
    byRow.push_back(0);
    if (text.empty())
        return kNone;
    if (const int64_t units = words.empty() ? unitsOf(text) : kNone; units != kNone) {
        hasNumbers = true;
        return units;
    }
    auto word = std::ranges::find(words, text);
    if (word == words.end())
        word = words.insert(word, std::u16string(text));
    byRow.back() = uint8_t(word - words.begin() + 1);
    isRead = words.size() <= kMostWords;
    return kNone;
}

RFValueView RFRowQuestions::itemAt(size_t row, const Field& field) const {
    return m_table.primary.item(m_firstRow + int(row), field.column);
}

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

RFFileAmounts::Named RFRowQuestions::nameOf(size_t row) const {
    if (isRightLine(row))
        return Named::record;
    const auto isSum = [&](const Field& field) { return callsItselfSum(textAt(row, field)); };
    const auto countTexts = [this](size_t line) {
        return std::ranges::count_if(m_fields.texts, [&](const Field& field) { return !textAt(line, field).empty(); });
    };
    const auto texts = countTexts(row);
    if (std::ranges::any_of(m_fields.texts, isSum) || (texts == 0 && countTexts(0) > 0)) // all its texts are blank
        return Named::sum;
    return texts > 1 || isRecord(row) ? Named::other : Named::alone;
}

// In the file: "7" of "new.csv: line 7".
std::u16string RFRowQuestions::numberOf(size_t row) const {
    const std::u16string place = m_table.rows().imported.placeOf(m_table.primary.row(m_firstRow + int(row)).id);
    return place.substr(place.rfind(u' ') + 1);
}

const RFRowQuestions::Field* RFRowQuestions::nameFieldOf(size_t row) const {
    const auto hasName = [&](const Field& field) { return !isDay(field) && !textAt(row, field).empty(); };
    const auto field = std::ranges::find_if(m_fields.texts, hasName);
    return field == m_fields.texts.end() ? nullptr : &*field;
}

// "Line 7, "Total","
std::u16string RFRowQuestions::placeOf(size_t row) const {
    const std::u16string place = ShrUpper(m_unit.substr(0, 1)) + m_unit.substr(1) + u' ' + numberOf(row);
    const Field* const named = nameFieldOf(row);
    return named ? place + u", \"" + ShrOnOneLine(textAt(row, *named)) + u"\"," : place;
}

std::u16string RFRowQuestions::nameWith(const Field& field, const std::vector<RFSelectAnswer::Part>& parts) const {
    constexpr size_t kLongestName = 120; // what a database cuts off is missed, and the file refused
    RFSelectAnswer answer = rfReadAnswer(field.name).value_or(RFSelectAnswer{.field = field.name});
    answer.isRight |= parts.empty();
    std::erase_if(answer.parts, [&](const RFSelectAnswer::Part& known) {
        return std::ranges::count(parts, known.text, &RFSelectAnswer::Part::text) > 0;
    });
    answer.parts.insert(answer.parts.end(), parts.begin(), parts.end());
    std::ranges::stable_partition(answer.parts, [](const RFSelectAnswer::Part& part) { return !part.text.empty(); });
    const std::u16string name = answer.name();
    const bool isRead = name.size() <= kLongestName && rfReadAnswer(name) == answer && name.find(u'"') == name.npos;
    return isRead ? name : u"";
}

std::u16string RFRowQuestions::select(const Field& field, const std::vector<RFSelectAnswer::Part>& parts) const {
    const std::u16string name = nameWith(field, parts);
    return name.empty() ? u"" : rfSelectAs(m_report, field.column, name);
}

std::u16string RFRowQuestions::ifRight(const Field& field, const std::vector<RFSelectAnswer::Part>& parts) const {
    const std::u16string name = nameWith(field, parts);
    return name.empty() ? u"" : u". If it is right as it stands: " + rfColumnAs(m_report, field.column, name);
}

// Of these lines alone where they have names: others are asked about all the same.
std::u16string RFRowQuestions::ifRight(const Field& field, const std::set<size_t>& lines) const {
    const Field* const named = nameFieldOf(*lines.begin());
    std::set<std::u16string> names;
    for (const size_t line : lines)
        names.insert(named && nameFieldOf(line) == named ? rfNameOfLines(textAt(line, *named)) : u"");
    std::vector<RFSelectAnswer::Part> parts;
    for (const std::u16string& name : names)
        parts.push_back({name, false});
    const std::u16string way = names.contains(u"") ? u"" : ifRight(*named, parts);
    return way.empty() ? ifRight(field) : way;
}

static std::u16string leaveOut(const std::u16string& each, const std::u16string& select) {
    return u". If it is no row, take it out of the file" +
           (select.empty() ? u"" : u", or let a select leave out each " + each + u": " + select);
}

std::u16string RFRowQuestions::leaveOutWithout(const Field& field) const {
    return leaveOut(u"without " + rfStoredName(m_table.columns[size_t(field.column)]), select(field, {{u"", true}}));
}

// By what all others have.
std::u16string RFRowQuestions::leaveOutLacking(const std::set<size_t>& lines) const {
    uint64_t ofLines = 0, ofOthers = kAll;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (lines.contains(row))
            ofLines |= m_amounts.filled(row);
        else
            ofOthers &= m_amounts.filled(row);
    const Field* const lacking = lackingOf(ofLines, ofOthers, true);
    return lacking ? leaveOutWithout(*lacking) : leaveOut({}, {});
}

// By their names, where no record has one of these.
std::u16string RFRowQuestions::leaveOutNamed(const std::set<size_t>& lines, std::u16string_view where) const {
    const Field* const named = nameFieldOf(*lines.begin());
    std::set<std::u16string> names;
    for (const size_t line : lines) {
        if (!named || nameFieldOf(line) != named)
            return leaveOutLacking(lines);
        names.insert(rfNameOfLines(textAt(line, *named)));
    }
    std::vector<RFSelectAnswer::Part> parts;
    std::u16string list;
    for (const std::u16string& name : names) {
        parts.push_back({name, true});
        list += (list.empty() ? u"\"" : u" and \"") + name + u'"';
    }
    const std::u16string way = select(*named, parts); // of a few names: more are not read
    const auto isOfRecord = [&](const std::u16string& name) { return hasRecord(*named, name, lines); };
    if (way.empty() || std::ranges::any_of(names, isOfRecord))
        return where.empty() ? leaveOutLacking(lines) : u"";
    return where.empty() ? leaveOut(list, way) : std::u16string(where) + way;
}

bool RFRowQuestions::hasRecord(const Field& field, std::u16string_view name, const std::set<size_t>& others) const {
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (!others.contains(row) && rfIsLineNamed(textAt(row, field), name))
            return true;
    return false;
}

bool RFRowQuestions::beginsLikeRecord(const RFNamedRows& rows) const {
    return m_first && isNumbered(rows.trimmed(m_isNumberedInFile == true ? 0 : m_first->number));
}

std::u16string RFRowQuestions::selectWithout(const RFNamedRows& rows) const {
    const uint64_t filled = filledOf(rows);
    const auto hasName = [&](const Field& field) { return !rows.trimmed(field.number).empty(); };
    const auto name = std::ranges::find_if(m_fields.texts, hasName);
    if (beginsLikeRecord(rows))
        return {};
    const bool isHeading = std::popcount(filled) == 1, hasNone = name == m_fields.texts.end();
    if (const Field* const lacking = isHeading || hasNone ? lackingOf(filled, m_ofRecords, !isHeading) : nullptr)
        return select(*lacking, {{u"", true}});
    if (hasNone)
        return {};
    const std::u16string_view text = rows.trimmed(name->number);
    const bool isSum = callsItselfSum(text) || m_ofRecords != kAll || !beginsWith(filled);
    return isSum ? select(*name, {{rfNameOfLines(text), true}}) : u"";
}

void RFRowQuestions::askForRows(RFImportDoubts& doubts, bool isWrittenByHand) const {
    const auto name = std::ranges::find_if(m_fields.texts, [this](const Field& field) { return !isDay(field); });
    if (name == m_fields.texts.end() && m_fields.numbers.empty())
        return;
    const Field& named = name == m_fields.texts.end() ? m_fields.numbers[0] : *name;
    if (isRight(named))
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

bool RFRowQuestions::beginsWith(uint64_t filled) const {
    return m_first && m_first->number < RFFileAmounts::kBits && (filled >> m_first->number & 1) != 0;
}

bool RFRowQuestions::isRecord(size_t row) const {
    return m_first && (m_isNumberedInFile == true ? m_numbered[row] : isNumbered(itemAt(row, *m_first).asText()));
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
                : isSure               ? leaveOutNamed(lines, {})
                                       : leaveOut({}, {})) +
               ifRight(named, lines));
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
               leaveOutWithout(lacking) + ifRight(named, headings));
    return true;
}

bool RFRowQuestions::hasAmount(size_t row) const {
    size_t amount = 0;
    while (amount < m_fields.amounts && !m_amounts.isAmount(row, amount))
        ++amount;
    return amount < m_fields.amounts;
}

// Lines that have no more than one that the select leaves out by its name: yesterday nobody paid by voucher. They stand
// below such a line, or add up the records above them, and no sum counts them.
std::set<size_t> RFRowQuestions::findThoseLikeLeftOut() const {
    using Amounts = std::vector<int64_t>;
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
    uint64_t ofLines = 0, ofOthers = kAll;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (lines.contains(row))
            ofLines |= m_amounts.filled(row);
        else
            ofOthers &= m_amounts.filled(row);
    const bool isAll = lines.size() == m_amounts.rows();
    const Field* const lacking = lines.empty() || isAll ? nullptr : lackingOf(ofLines, ofOthers, true);
    if (lacking)
        doubts.add(placeOf(*lines.begin()) + u" has no " + rfStoredName(m_table.columns[size_t(lacking->column)]) +
                   leaveOutNamed(lines, {}) + ifRight(named, lines));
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
        size_t row = 0, count = 0, first = 0;
        for (; row < m_amounts.rows(); ++row) {
            size_t amount = 0;
            while (amount < m_fields.amounts && m_amounts.at(row, amount) == kNone)
                ++amount;
            if (amount == m_fields.amounts && m_amounts.at(row, balance) != kNone && nameFieldOf(row) &&
                !isRightLine(row) && count++ == 0)
                first = row; // a meter has no name
        }
        if (count > 0 && (hasBoth || count < m_amounts.rows()))
            return doubts.add(placeOf(first) + u" has no amount" + leaveOutWithout(m_fields.numbers[0]) +
                              ifRight(named, {first}));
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
    std::u16string way = leaveOutNamed(lines, {});
    if (std::set<size_t> others = lines; mayBeginWithBalance && others.erase(first) > 0) // only the user knows
        way += leaveOutNamed(others, u". If " + m_unit + u' ' + numberOf(first) + u" is a payment: ");
    if (std::set<size_t> all = lines; !uncounted.empty()) {
        all.insert(uncounted.begin(), uncounted.end());
        way += leaveOutNamed(all, u". If " + m_unit + u' ' + numberOf(*uncounted.begin()) + u" is none, too: ");
    }
    const bool isProven = first != sum || last != sum;
    const size_t told = isProven ? sum : *lines.begin();
    doubts.add(placeOf(told) +
               (!isProven       ? u" stands below a sum"
                : first == last ? u" has the number of " + m_unit + u' ' + numberOf(first)
                                : u" adds up " + m_unit + u"s " + numberOf(std::min(first, last)) + u" to " +
                                      numberOf(std::max(first, last))) +
               way + ifRight(named, {told}));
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
    if (course.against.empty() || (isOpen && (hasSides(m_fields.numbers[amount]) || hasSigns(amount))))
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
        const bool isOnly = words.size() == 1 && isOpen && !areSidesKnown && std::ranges::any_of(words[0], isName);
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

bool RFRowQuestions::hasFractions(size_t number) const {
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (m_amounts.isAmount(row, number) && m_amounts.at(row, number) % RFFileAmounts::kOne != 0)
            return true;
    return false;
}

bool RFRowQuestions::hasSigns(size_t number) const {
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (m_amounts.isAmount(row, number) && m_amounts.at(row, number) < 0)
            return true;
    return false;
}

bool RFRowQuestions::hasBalance(size_t amount) const {
    for (size_t i = 0; i < m_leftOut.size(); ++i)
        if (!m_amounts.followBalance(m_fields.numbers.size() + i, amount, amount, {}).isEmpty())
            return true;
    return false;
}

// Whole numbers may be years, codes or pieces. None of them is below 0, no balance follows them, and nobody adds them
// up.
bool RFRowQuestions::isMoney(size_t number) const {
    return !m_fields.areWhole || m_amounts.hasBreaks() || hasSigns(number) || hasBalance(number);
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
    if (amounts.empty() || isRight(m_fields.numbers[amounts[0]]) || m_amounts.rows() == 0)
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
    for (size_t i = 0; i < m_leftOut.size() && !hasSides(field); ++i)
        if (tellsSides(amount, i, hasPayments)) {
            askForSide(doubts, amount, i);
            if (std::ranges::all_of(m_leftOut[i].words, isKnownSide))
                return;
        }
}

// Words that are known for it, such as OUT, or two others, which are left out beside amounts without a sign. Where
// nothing has a day, or there are several amounts, only debit and credit are, and two such words below no heading.
bool RFRowQuestions::tellsSides(size_t amount, size_t side, bool hasPayments) const {
    const auto& [words, byRow, isRead, hasNumbers] = m_leftOut[side];
    const std::u16string& heading = m_fields.leftOut[side].name;
    const auto isTaken = [](const std::u16string& word) { return rfIsTaken(word) == true; };
    const auto isGiven = [](const std::u16string& word) { return rfIsTaken(word) == false; };
    const auto isDebit = [&](const std::u16string& word) { return isTaken(word) && word.size() > 1; }; // no country
    const bool isBlank = words.size() == 1 && (words[0].size() == 1 || words[0] == u"DB") && // "-", or a railway
                         !hasBalance(amount),
               hasBoth = std::ranges::any_of(words, isTaken) && std::ranges::any_of(words, isGiven),
               isOfBook = rfNamesSides(heading) || std::ranges::all_of(words, isDebit) ||
                          (hasBoth && (!m_days.empty() || heading.empty()));
    if (!isRead || hasNumbers || words.empty() || isBlank || !(hasPayments || isOfBook))
        return false;
    const bool isNamed = rfNamesWords(heading, words); // "In/Out"
    if (!(isNamed && words[0].size() > 1) && !isMoney(amount))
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
    if (std::ranges::all_of(words, isKnownSide) || (isOfBook && std::ranges::any_of(words, isKnownSide))) {
        int wrong = 0;
        for (size_t word = 0; word < words.size(); ++word)
            wrong += rfMayGoOut(words[word]) == true ? above[word + 1] : 0;
        return wrong > 0;
    }
    const auto isAnswer = [](const std::u16string& word) { return shrReadYesOrNo(word).has_value(); };
    if (hasSigns || above[0] > 0 || std::ranges::all_of(words, isAnswer))
        return false;
    return isNamed ||
           (words.size() == 2 && above[1] > 0 && above[2] > 0 &&
            (isOfBook || (!areSidesKnown && standsBeside(amount, side)) || goesBothWays(m_fields.numbers[amount])));
}

// Amounts went in and out where a text is called "Payer/Buyer", where the file is of one account, or where the table
// has both.
bool RFRowQuestions::goesBothWays(const Field& amount) const {
    const auto isOfTwo = [this](const Field& field) { return !isDay(field) && rfNamesTwoPeople(field.name); };
    const auto isAccount = [](const LeftOut& field) {
        return field.isRead && field.words.size() == 1 && rfHasAccountNumber(field.words[0]);
    };
    return m_fields.isOfAccount || std::ranges::any_of(m_fields.texts, isOfTwo) ||
           std::ranges::any_of(m_leftOut, isAccount) ||
           RFToldColumns(ShrDbSpendingColumns).has(m_report, amount.column);
}

// As in a cash book: each line begins with a day, and nothing that changes parts the field from the only amount.
bool RFRowQuestions::standsBeside(size_t amount, size_t side) const {
    const auto [first, last] = std::minmax(m_fields.leftOut[side].number, m_fields.numbers[amount].number);
    const auto isBetween = [&](const Field& field) { return field.number > first && field.number < last; };
    for (size_t i = 0; i < m_leftOut.size(); ++i)
        if (isBetween(m_fields.leftOut[i]) && (m_leftOut[i].hasNumbers || m_leftOut[i].words.size() > 1))
            return false;
    return m_first && isDay(*m_first) && m_fields.numbers.size() == 1 &&
           std::ranges::none_of(m_fields.texts, isBetween);
}

void RFRowQuestions::askForSide(RFImportDoubts& doubts, size_t amount, size_t side) const {
    const std::u16string& heading = m_fields.leftOut[side].name;
    const std::vector<std::u16string>& words = m_leftOut[side].words;
    std::set<size_t> out;
    for (size_t word = 0; word < words.size(); ++word)
        if (rfMayGoOut(words[word]) == true)
            out.insert(word + 1);
    std::u16string ways = std::ranges::all_of(words, isKnownSide) ? selectSides(amount, side, out) : u"";
    for (size_t word = 0; word < words.size() && !std::ranges::all_of(words, isKnownSide); ++word)
        ways += selectSides(amount, side, {word + 1});
    if (words.size() == 1 && !isKnownSide(words[0]))
        ways += selectSides(amount, side, {});
    doubts.add((heading.empty() ? u"A column without a heading" : heading) +
               u" may tell what went out, and is left out: the amounts have no sign" +
               (ways.empty() ? u". Call it \"D/C\" if it says nothing else, or give the amounts their signs" : ways) +
               ifRight(m_fields.numbers[amount]));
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
        for (const auto& [in, out] : {isOneIn ? otherOut : oneOut, isOneIn ? oneOut : otherOut})
            if (rfSideNamed(in->name) != true && rfSideNamed(out->name) != false && other.number != Field::kUnread)
                if (const std::u16string way = select({0, column, in->name}, {{out->name, true}}); !way.empty())
                    ways += u". Where " + out->name + u" went out: " + way;
        doubts.add(rfStoredName(m_table.columns[size_t(column)]) + u" stays empty" +
                   (isHalf ? u" in some " + m_unit + u's' : u"") + u", and the amounts may be in " + one.name +
                   u" and " + other.name + (ways.empty() ? u". Put them into one field of the file" : ways) +
                   (isHalf ? ifRight(one) : u""));
    };
    for (size_t one = 0; one < begin + m_leftOut.size(); ++one) {
        const int column = one < begin ? m_fields.numbers[one].column : m_fields.emptyAmount;
        const bool isAsked = column != 0 && (one >= begin || (one < m_fields.amounts && !hasSides(fieldOf(one))));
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
    const auto isNumber = [&](size_t number) { return number < begin || m_leftOut[number - begin].isNumber(); };
    if (!areNamed && (!isNumber(one) || !isNumber(other)))
        return false;
    size_t filled = 0, both = 0, ofOther = 0; // a sum has both, and so may a fee that came back
    for (size_t row = 0; row < m_amounts.rows() && (areNamed || both == 0); ++row) {
        const bool hasOne = m_amounts.isAmount(row, one), hasOther = m_amounts.isAmount(row, other);
        filled += hasOne || hasOther;
        ofOther += !hasOne && hasOther;
        both += hasOne && hasOther && (isRecord(row) || m_ofRecords == kAll);
    }
    if (filled == 0 || (isHalf && ofOther == 0) || (!isHalf && hasDifference(one, other)))
        return false;
    if (areNamed)
        return 2 * both <= filled;
    if (both > 0)
        return false;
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

// By the days. Nothing where they are the same.
std::optional<bool> RFRowQuestions::isNewestFirst() const {
    for (const Field& day : m_fields.texts)
        if (isDay(day)) {
            const std::u16string first = itemAt(0, day).asText(), last = itemAt(m_amounts.rows() - 1, day).asText();
            return first.empty() || last.empty() || first == last ? std::nullopt : std::optional(last < first);
        }
    return {};
}
