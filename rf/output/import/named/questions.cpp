#include "rf/output/import/named/questions.h"

#include "rf/data/database/told_columns.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/named/name_mapping.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <ranges>

struct RFFileQuestions::Question {
    enum Of : uint8_t { allFiles, lists } of; // what a program wrote is believed, but where it says itself what is odd
    enum About : uint8_t { fields, lines, amounts } about;
    void (RFFileQuestions::*ask)(Asked& asked) const;
};

const RFFileQuestions::Question RFFileQuestions::kQuestions[] = {
    // Letters of several code pages, or an end that may be cut off
    {Question::allFiles, Question::fields, &RFFileQuestions::askForFile},
    // Nothing but the key has a field: the file may be a list of something else
    {Question::allFiles, Question::fields, &RFFileQuestions::askForList},
    // A field is called like an empty column, and may belong to something else: city as "billing city"
    {Question::allFiles, Question::fields, &RFFileQuestions::askForForeign},
    // One is called almost like an empty column:              date as "Order date"
    {Question::allFiles, Question::fields, &RFFileQuestions::askForLike},
    // A column of days stays empty, and others have days:     day as "Paid on"
    {Question::allFiles, Question::fields, &RFFileQuestions::askForDays},
    // Moments have their time in another field:               at as "Date +Time"
    {Question::allFiles, Question::fields, &RFFileQuestions::askForTimes},
    // The key of the table stays empty:                       nr as "Artikel-Nr."
    {Question::allFiles, Question::fields, &RFFileQuestions::askForKeys},
    // Records stand in lists that are called by a value
    {Question::allFiles, Question::fields, &RFFileQuestions::askForPart},
    // A record has nothing but a key:                         total as "total -"
    {Question::allFiles, Question::lines, &RFFileQuestions::askForOtherKind},
    // Another table of texts may begin below a blank line:    item as "Item +"
    {Question::lists, Question::lines, &RFFileQuestions::askForTable},
    // Below a last blank line, rows lack what all others have: day as "Day -"
    {Question::allFiles, Question::lines, &RFFileQuestions::askForEnd},
    // A line adds up others, or lacks what all records have:  item as "Item -Total", price as "Price -"
    {Question::allFiles, Question::lines, &RFFileQuestions::askForLines},
    // It has a balance, and no amount or the same one:        item as "Item -Balance"
    {Question::lists, Question::lines, &RFFileQuestions::askForBalances},
    // Without headings, the first line is the account itself: text as "text -12 1090 1234"
    {Question::allFiles, Question::lines, &RFFileQuestions::askForAccount},
    // A payment has none, and the balance goes on without it: day as "Completed -"
    {Question::allFiles, Question::lines, &RFFileQuestions::askForNotCounted},
    // It begins blank, as below merged cells:                 day as "Day +..."
    {Question::allFiles, Question::lines, &RFFileQuestions::askForMerged},
    // It has no key, and none is made for it:                 code as "code -"
    {Question::allFiles, Question::lines, &RFFileQuestions::askForKeyless},
    // The select leaves out lines that have another amount:   amount as "Paid in -Paid out -"
    {Question::allFiles, Question::amounts, &RFFileQuestions::askForLeftOut},
    // The amounts stand in two fields:                        amount as "Paid in -Paid out"
    {Question::allFiles, Question::amounts, &RFFileQuestions::askForPair},
    // No field is called like the only column of amounts:     amount as "Net"
    {Question::allFiles, Question::amounts, &RFFileQuestions::askForEmpty},
    // A balance goes another way than some of them:           amount as "Amount +Kind=IN -Kind=OUT"
    {Question::allFiles, Question::amounts, &RFFileQuestions::askForCourse},
    // They have no sign, and words beside them may tell it:   the same
    {Question::allFiles, Question::amounts, &RFFileQuestions::askForWords},
};

void RFFileQuestions::ask(RFImportDoubts& doubts, bool haveAllRows) const {
    const auto name = std::ranges::find_if(m_fields.texts, [this](const Field& field) { return !isDay(field); });
    const bool hasName = name != m_fields.texts.end();
    const bool areLinesRight = m_amounts.rows() == 0 || (!hasName && m_fields.numbers.empty()) ||
                               (hasName ? *name : m_fields.numbers[0]).isRight();
    Asked asked{doubts};
    for (const Question& question : kQuestions)
        if ((question.of == Question::allFiles || isWrittenByHand()) &&
            (question.about == Question::fields || haveAllRows) &&
            !(question.about == Question::lines && areLinesRight))
            (this->*question.ask)(asked);
}

std::u16string RFFileQuestions::selectSaved(int day, bool isLeftOut, std::optional<bool> areChangedLeftOut) const {
    const auto ofDay = std::ranges::find(m_fields.texts, day, &Field::column);
    const Field* const field = ofDay != m_fields.texts.end() ? &*ofDay
                               : m_first                     ? m_first
                               : m_fields.numbers.empty()    ? nullptr
                                                             : m_fields.numbers.data();
    if (!field)
        return {};
    RFSelectAnswer answer = answerOf(*field);
    answer.leavesOutSaved = isLeftOut;
    answer.leavesOutChanged = areChangedLeftOut;
    const std::u16string name = spell(answer);
    return name.empty() ? u"" : rfSelectAs(m_report, {{field->column, name}});
}

void RFFileQuestions::askForFile(Asked& asked) const {
    for (const std::u16string* const doubt : {&m_rows.doubt, &m_rows.doubtAtEnd})
        if (!doubt->empty())
            asked.doubts.add(*doubt);
}

// Customers have an id, as orders do.
void RFFileQuestions::askForList(Asked& asked) const {
    const auto isOfKey = [this](const Field& field) { return isKey(field.column); };
    const auto empty = std::ranges::find_if(m_fields.empty, [this](int column) { return staysEmpty(column); });
    if (m_strangers.empty() || empty == m_fields.empty.end() || !m_fields.numbers.empty() ||
        !std::ranges::all_of(m_fields.texts, isOfKey))
        return;
    asked.doubts.add(u"Only the key has a field in the file, which may be a list of something else. If it is the right "
                     u"one, a select names the field of each column, or the key alone");
    asked.columns.insert(m_fields.empty.begin(), m_fields.empty.end());
}

void RFFileQuestions::askForForeign(Asked& asked) const {
    for (const auto& [column, foreign] : m_rows.foreign)
        asked.doubts.add(
            storedName(column) + u" stays empty, and may be one of these, which may belong to something else: " +
            rfListOfNames(foreign.fields) +
            (foreign.isOnce ? u". A select decides, as in: " + rfSelectAs(m_report, {{column, foreign.fields[0]}})
                            : u". No name tells which: a select without this column takes the rest"));
}

void RFFileQuestions::askForLike(Asked& asked) const {
    for (const int column : m_fields.empty)
        if (const std::vector<std::u16string> like = fieldsLike(column); !like.empty() && staysEmpty(column))
            askWhich(asked, column, like);
}

void RFFileQuestions::askForDays(Asked& asked) const {
    std::vector<std::u16string> names = m_rows.daysLeftOut;
    for (size_t i = 0; i < m_leftOut.size(); ++i)
        if (m_leftOut[i].areDays && !m_leftOut[i].isEmpty && !m_fields.leftOut[i].name.empty())
            names.push_back(m_fields.leftOut[i].name);
    for (const int column : m_fields.empty)
        if (const RFValueType type = columnOf(column).type;
            !names.empty() && (type == RFValueType::date || type == RFValueType::datetime) && staysEmpty(column) &&
            !asked.columns.contains(column))
            askWhich(asked, column, names);
}

void RFFileQuestions::askForTimes(Asked& asked) const {
    const auto isTime = [](const LeftOut& beside) { return beside.areTimes && !beside.isEmpty; };
    const auto times = std::ranges::find_if(m_leftOut, isTime);
    for (const Field& field : m_fields.texts) {
        const auto isMidnight = [&](size_t row) {
            const RFValueView moment = itemAt(row, field);
            return moment.isNull() || !moment.dateTime.hasTime() ||
                   RFDateTime::compareTimes(moment.dateTime, RFDateTime::time(0, 0, 0)) == 0;
        };
        if (times == m_leftOut.end() || columnOf(field.column).type != RFValueType::datetime || field.isRight() ||
            !std::ranges::all_of(std::views::iota(size_t(0), m_amounts.rows()), isMidnight))
            continue;
        const std::u16string& name = m_fields.leftOut[size_t(times - m_leftOut.begin())].name;
        return asked.doubts.add(storedName(field.column) + u" has no time of day, and " + name +
                                u" may be it. If it is: " + select(field, {{name, false}}) + ifRight(field));
    }
}

void RFFileQuestions::askWhich(Asked& asked, int column, const std::vector<std::u16string>& names) const {
    asked.doubts.add(storedName(column) + u" stays empty, and may be " +
                     (names.size() == 1 ? names[0] + u". If it is: "
                                        : u"one of these: " + rfListOfNames(names) + u". A select decides, as in: ") +
                     rfSelectAs(m_report, {{column, names[0]}}) + u". One without this column takes the rest");
    asked.columns.insert(column);
}

// Whether each row has its own one.
bool RFFileQuestions::tellsRows(const Field& field) const {
    std::set<std::u16string_view> codes;
    for (size_t row = 0; row < m_amounts.rows(); ++row)
        if (const std::u16string_view code = textAt(row, field); isNumbered(code))
            codes.insert(code);
    return !isDay(field) && !codes.empty() && codes.size() == m_amounts.rows();
}

// "Customer No", or "Nr." at the beginning of a list, with a number of its own in each line: others may know the row by
// it, unless it keeps another one.
const RFFileQuestions::Field* RFFileQuestions::numbersOfRows() const {
    const std::vector<std::u16string> rows = rfSingularsOf(ShrSqlSplitName(m_report.table->updateTable).back().text);
    if (std::ranges::any_of(m_fields.texts, [this](const Field& field) { return tellsRows(field); }))
        return nullptr;
    for (size_t i = 0; i < m_leftOut.size(); ++i) {
        const std::u16string name = rfPlainName(m_fields.leftOut[i].name);
        const auto isCalledSo = [&](const std::u16string& row) {
            return !row.empty() && name.starts_with(rfPlainName(row));
        };
        // "No" may only count the lines from 1, seconds are a moment, and a "Customer ID" is that of somebody else.
        constexpr int64_t kLongest = 1'000'000'000 * RFFileAmounts::kOne;
        const int64_t first = m_amounts.rows() == 0 ? 0 : m_amounts.at(0, m_fields.numbers.size() + i);
        const bool mayBeKnown = first > RFFileAmounts::kOne && first < kLongest &&
                                m_fields.leftOut[i].name.find_first_of(u" _") == std::u16string::npos;
        const auto beginsSo = [&](const std::u16string& row) { // "Customer No", and no "Visitors" of a visit
            return !row.empty() && rfBeginsWithWord(m_fields.leftOut[i].name, row);
        };
        const bool isFirst = m_fields.leftOut[i].number == 0;
        if (!m_leftOut[i].isNumber() || !(isFirst ? mayBeKnown || std::ranges::any_of(rows, isCalledSo)
                                                  : first > RFFileAmounts::kOne && std::ranges::any_of(rows, beginsSo)))
            continue;
        std::set<int64_t> numbers;
        for (size_t row = 0; row < m_amounts.rows(); ++row)
            if (const int64_t units = m_amounts.at(row, m_fields.numbers.size() + i);
                units > 0 && units % RFFileAmounts::kOne == 0)
                numbers.insert(units);
        if (numbers.size() == m_amounts.rows())
            return &m_fields.leftOut[i];
    }
    return nullptr;
}

// "Artikel-Nr." is not known to be the key "nr".
void RFFileQuestions::askForKeys(Asked& asked) const {
    for (const int column : m_fields.empty) {
        const std::u16string key = storedName(column);
        const bool isNumbered = columnOf(column).flags.has(RFColumnFlag::identity);
        const auto isLike = [&](const std::u16string& stranger) { return rfEndsWithWord(stranger, key); };
        const auto like = std::ranges::find_if(m_strangers, isLike);
        if (!isKey(column))
            continue;
        if (like != m_strangers.end() && !(isNumbered && rfPlainName(key) == u"id"))
            asked.doubts.add(*like + u" may be the key " + key + u", and is left out. If it is: " +
                             rfSelectAs(m_report, {{column, *like}}));
        else if (const Field* const numbers = isNumbered ? numbersOfRows() : nullptr;
                 numbers && columnOf(column).databaseAlias != kRFNewNumbers)
            asked.doubts.add(numbers->name +
                             u" is left out, and may be the numbers by which others know these rows. To "
                             u"keep them: " +
                             rfSelectAs(m_report, {{column, numbers->name}}) + u". To give them new ones: " +
                             rfSelectAs(m_report, {{column, std::u16string(kRFNewNumbers)}}));
        else if (!isNumbered && m_emptyColumns.has(m_report, column))
            asked.doubts.add(u"No field fits the key " + key + u", which stays empty. A select can name one, as in: " +
                             rfSelectAs(m_report, {{column, u"Number"}}));
    }
}

void RFFileQuestions::askForKeyless(Asked& asked) const {
    for (const std::vector<Field>* const fields : {&m_fields.texts, &m_fields.keyNumbers})
        for (const Field& field : *fields) {
            std::set<size_t> lines;
            for (size_t row = 0; row < m_amounts.rows() && isKey(field.column); ++row)
                if (itemAt(row, field).isNull() && !asked.lines.contains(row))
                    lines.insert(row);
            if (lines.empty() || columnOf(field.column).flags.has(RFColumnFlag::identity) ||
                !m_emptyColumns.has(m_report, field.column))
                continue;
            asked.doubts.add(placeOf(*lines.begin()) + u" has no " + storedName(field.column) +
                             u", and no row is without its key" + leaveOutWithout(field));
            asked.lines.merge(lines);
        }
}

void RFFileQuestions::askForPart(Asked& asked) const {
    const auto empty = std::ranges::find_if(m_fields.empty, [this](int column) { return !isKey(column); });
    if (!m_rows.part.empty() && empty != m_fields.empty.end())
        asked.doubts.add(storedName(*empty) + u" stays empty, and may be what the file calls its lists, such as \"" +
                         m_rows.part + u"\". If it is: " + rfSelectAs(m_report, {{*empty, std::u16string(kRFNoName)}}));
}

// {"type": "customer", "id": 5, "name": "Ann"} among orders
void RFFileQuestions::askForOtherKind(Asked& asked) const {
    for (const std::vector<Field>* const fields : {&m_fields.numbers, &m_fields.texts})
        for (const Field& field : *fields)
            if (m_hasKnownKind && !m_otherKind.empty() && !isKey(field.column))
                return asked.doubts.add(
                    ShrUpper(m_otherKind.substr(0, 1)) + m_otherKind.substr(1) +
                    u" has nothing for these columns, and may be a record of another kind. If it is none of these: " +
                    select(field, {{u"", true}}));
}

// In the file: "7" of "new.csv: line 7".
std::u16string RFFileQuestions::numberOf(size_t row) const {
    const std::u16string place = m_table.rows().imported.placeOf(m_table.primary.row(m_firstRow + int(row)).id);
    return place.substr(place.rfind(u' ') + 1);
}

const RFFileQuestions::Field* RFFileQuestions::nameFieldOf(size_t row) const {
    const Field* first = nullptr;
    for (const Field& field : m_fields.texts)
        if (const std::u16string_view text = textAt(row, field); !isDay(field) && !text.empty())
            if (first = first ? first : &field; !isNumbered(text)) // the next ones have other numbers
                return &field;
    return first;
}

// "Line 7, "Total","
std::u16string RFFileQuestions::placeOf(size_t row) const {
    const std::u16string place = ShrUpper(m_unit.substr(0, 1)) + m_unit.substr(1) + u' ' + numberOf(row);
    const Field* const named = nameFieldOf(row);
    return named ? place + u", \"" + ShrOnOneLine(textAt(row, *named)) + u"\"," : place;
}

std::u16string RFFileQuestions::nameWith(const Field& field, const std::vector<RFSelectAnswer::Part>& parts) const {
    RFSelectAnswer answer = answerOf(field);
    answer.isRight |= parts.empty();
    std::erase_if(answer.parts, [&](const RFSelectAnswer::Part& known) {
        return std::ranges::count(parts, known.text, &RFSelectAnswer::Part::text) > 0;
    });
    answer.parts.insert(answer.parts.end(), parts.begin(), parts.end());
    std::ranges::stable_partition(answer.parts, [](const RFSelectAnswer::Part& part) { return !part.text.empty(); });
    return spell(answer);
}

RFSelectAnswer RFFileQuestions::answerOf(const Field& field) const {
    const std::u16string_view name = ShrTrim(field.name);
    return field.answer.value_or(
        RFSelectAnswer{.field = name.empty() ? storedName(field.column) : std::u16string(name)}); // without headings
}

std::u16string RFFileQuestions::spell(const RFSelectAnswer& answer) const {
    const std::u16string name = answer.name();
    return ShrToUtf8(name).size() <= rfNamesInSelect(m_report).longest && rfReadAnswer(name) == answer ? name : u"";
}

std::u16string RFFileQuestions::select(const Field& field, const std::vector<RFSelectAnswer::Part>& parts) const {
    const std::u16string name = nameWith(field, parts);
    return name.empty() ? u"" : rfSelectAs(m_report, {{field.column, name}});
}

std::u16string RFFileQuestions::ifRight(const Field& field) const {
    const std::u16string name = nameWith(field, {});
    return name.empty() ? u"" : u". If it is right as it stands: " + rfColumnAs(m_report, field.column, name);
}

std::u16string RFFileQuestions::selectWithout(bool isNone) const {
    const RFNamedRows& rows = m_rows;
    if (!rows.hasNames && m_amounts.rows() == 0 && m_first) // a line about the account stands above
        return select(*m_first, {{rfNameOfLines(rows.trimmed(m_first->number)), true}});
    const auto hasName = [&](const Field& field) {
        return !rows.trimmed(field.number).empty() && !(isNone && isNumbered(rows.trimmed(field.number)));
    };
    const auto name = std::ranges::find_if(m_fields.texts, hasName);
    if (!isNone && m_first && isNumbered(rows.trimmed(m_first->number))) // as records do
        return {};
    if (name == m_fields.texts.end()) {
        const Field* const lacking = lackingOf(filledOf(rows), m_ofRecords);
        return lacking ? select(*lacking, {{u"", true}}) : u"";
    }
    const std::u16string_view text = rows.trimmed(name->number);
    return rfNamesSum(text) || m_ofRecords != kAll || &*name != m_first ||
                   (isDay(*name) && std::ranges::none_of(text, ShrIsDigit))
               ? select(*name, {{rfNameOfLines(text), true}})
               : u"";
}

std::u16string RFFileQuestions::selectWithout(size_t number, const std::set<std::u16string>& words) const {
    const auto itself = std::ranges::find(m_fields.texts, number, &Field::number);
    const bool isText = itself != m_fields.texts.end(); // behind a number, a name is that of another field
    std::vector<RFSelectAnswer::Part> parts;
    for (const std::u16string& word : words)
        parts.push_back({isText ? word : m_rows.names[number] + u'=' + word, true});
    std::u16string way = isText ? select(*itself, parts) : u"";
    for (auto beside = m_fields.texts.begin(); !isText && way.empty() && beside != m_fields.texts.end(); ++beside)
        way = select(*beside, parts);
    return way;
}
