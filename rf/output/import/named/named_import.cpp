/*
 * Imports a file into the rows of a report, matching its fields with columns by name or by order.
 * rfImportByName clears the doubts of the last import and calls importRows, which picks a reader
 * by the ending of the file and hands it to a NamedImport. Its run settles first which field fills
 * which column, then takes the records one by one, and gathers doubts, sums and warnings at the
 * end. A refusal is thrown as RFUnreadableFile and ends as a result code with a noted reason.
 * Doubts and sums stay in the state of the report, where the attributes of rfImportAnswers read
 * them.
 */
#include "rf/output/import/named/named_import.h"

#include "rf/data/database/retrieve/result_columns.h"
#include "rf/data/database/told_columns.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/requests/report_answers.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/import/import.h"
#include "rf/output/import/import_data.h"
#include "rf/output/import/import_doubts.h"
#include "rf/output/import/item_import.h"
#include "rf/output/import/named/book_sides.h"
#include "rf/output/import/named/column_names.h"
#include "rf/output/import/named/field_values.h"
#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/named/other_lines.h"
#include "rf/output/import/named/questions.h"
#include "rf/output/import/named/saved_before.h"
#include "rf/output/saveas/stored_data.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/format/number_format.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/number_input.h"
#include "runtime/text/region_words.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>

namespace {

using Kind = RFNamedValue::Kind;

// Ties an ending to the reader that opens such files. Several endings may share a reader, and the
// RFFileFormat decides later which rules for lines and headings hold.
struct Format {
    std::u16string_view ending;
    RFFileFormat format;
    std::unique_ptr<RFNamedRows> (*open)(const RFNamedRequest&);
};
constexpr Format kFormats[] = {
    {u".csv", RFFileFormat::text, rfOpenCsvRows},    {u".txt", RFFileFormat::text, rfOpenTabbedRows},
    {u".tsv", RFFileFormat::text, rfOpenTabbedRows}, {u".dbf", RFFileFormat::dbase, rfOpenDbaseRows},
    {u".xml", RFFileFormat::xml, rfOpenXmlRows},     {u".json", RFFileFormat::json, rfOpenJsonRows},
    {u".jsonl", RFFileFormat::json, rfOpenJsonRows}, {u".geojson", RFFileFormat::json, rfOpenJsonRows},
};

// An empty list logs nothing, so callers need no test of their own.
void warnOf(std::span<const std::u16string> names, std::u16string_view why) {
    if (!names.empty())
        ShrLog(ShrLogSeverity::warning, std::u16string(why) + rfListOfNames(names));
}

// Documents have points before their fractions, whoever reads them.
ShrRegion regionOf(const RFNamedRows& rows, ShrRegion region) {
    if (rows.hasPlainNumbers) {
        region.decimalPoint = u'.';
        region.thousandsSeparator = u',';
    }
    return region;
}

// Where two ways are in use, files come from banks and shops.
ShrRegion asInFiles(ShrRegion region) {
    if (shrWordsOf(region).hasBritishWays) {
        region.shortDate = u"dd/MM/yyyy";
        region.decimalPoint = u'.';
        region.thousandsSeparator = u',';
    }
    return region;
}

// One import of one file, used for a single run. It holds references to the report, the request
// and the rows, and its lambdas hold this, so it must not outlive them or be copied. What is known
// of the columns is built up in steps: m_targets and m_others first, then m_facts and the sources
// of each target, then m_questions, and the sides of debit and credit while the records are read.
class NamedImport {
public:
    NamedImport(RFRowframe& report, const Format& format, const RFNamedRequest& request, RFNamedRows& rows)
        : m_report(report), m_file(request.file), m_rows(rows), m_region(regionOf(rows, request.region)),
          m_format(format.format), m_facts(m_region,
                                           [this, &format, &request] {
                                               // Opens the file afresh for a second reading, while
                                               // m_rows stands at its own record. The names must be
                                               // found again, as the new reader knows nothing of
                                               // the first. findNames uses m_items and
                                               // m_isOfNumbers, which are made after m_facts, so
                                               // this may run only when the constructor is done.
                                               std::unique_ptr<RFNamedRows> again = format.open(request);
                                               if (again->hasNames)
                                                   findNames(*again);
                                               return again;
                                           }),
          m_items(report, m_region, RFItemImport::Misfit::refused, [&rows] { return rows.place(); }),
          m_values(report, rows, m_region, request.region.decimalPoint == u',', m_columns, m_facts, m_items) {}

    // Gives the number of rows taken, or a code of failure. What goes wrong in findTargets leaves
    // as an exception for importRows. A failure among the records is kept instead, because the
    // questions, the items and a row half filled must still be brought to an end.
    int run() {
        findTargets();
        if (!m_rows.remark.empty())
            ShrLog(ShrLogSeverity::warning, m_rows.remark);
        // Only now, as the fields of the questions are made from m_targets, m_others and m_empty.
        m_questions.emplace(m_report, m_rows, fieldsOfQuestions());
        const bool isList = m_format == RFFileFormat::text && m_targets.size() > 1;
        int count = 0;
        std::optional<RFUnreadableFile> failure;
        try {
            m_rows.read([&] {
                // Both must see each record, also one that is left out below: a side is judged by
                // the first value of its field, and a merged cell may have its text in a line that
                // is no row.
                findSides();
                goOn();
                // Headings are looked for only until the first row is taken, and remarks only in
                // text files with more than one column. Elsewhere such a record goes to importRow
                // and is taken or refused.
                if (isLeftOut() || (count == 0 && m_otherLines.isHeading()) || (isList && m_otherLines.isRemark())) {
                    noteLeftOut();
                    return RFPatience::goesOn(count);
                }
                // Only before the first row, as it may take a target away: later rows would then
                // have fewer columns than those above them.
                if (count == 0)
                    leaveOutCodes();
                importRow();
                return RFPatience::goesOn(++count);
            });
        } catch (const RFUnreadableFile& error) {
            // Kept, not passed on: the rows before the bad record stay, and the messages about
            // them are still made.
            failure = error;
        }
        // A line was passed over because a value did not fit, and no row came after it. So that
        // value is the reason to give, and not that the file has no rows.
        if (!failure && count == 0 && !m_otherLines.misfit().empty())
            failure = RFUnreadableFile(RF_IMPORT_REJECTED,
                                       m_otherLines.misfit() + u", and no line has a value that fits there");
        m_questions->finish(m_format == RFFileFormat::text, m_strangers);
        m_questions->ask(m_doubts, !failure);
        // The shop was closed. Headings alone are a whole list, and another document may be an answer.
        const bool isEmpty = !failure && count == 0 && m_leftOut.empty() &&
                             (m_format == RFFileFormat::text || m_format == RFFileFormat::dbase || m_rows.isEmptyList);
        if (isEmpty)
            ShrLog(ShrLogSeverity::warning, u"it has no rows");
        else if (!failure && count == 0 && !m_isLeftOutAsSaid)
            failure = RFUnreadableFile(RF_IMPORT_NO_ROWS,
                                       m_leftOut.empty() ? u"it has no rows" : u"none of its lines is taken for a row");
        m_items.finish();
        // An update would save the rest of a row whose value was refused.
        if (const int row = m_items.table().primary.FindRowById(m_unfinishedRow); row >= 0)
            m_report.DiscardRows(row + 1, row + 1);
        warnOf(m_questions->emptyColumns(), u"No field fits these columns, which stay empty: ");
        warnOf(m_leftOut, u"These lines are left out: ");
        if (!failure) {
            tellSums();
            RFSavedBefore known(m_report, m_rows, m_targets, *m_questions);
            // The result counts what remains: 100 rows taken, with 3 repeated and 20 saved
            // earlier, give 77. The sums were told before, for the file as it was read.
            count -= known.leaveOutRepeated() + known.leaveOutEarlier();
        }
        if (!isEmpty)
            tellStrangers();
        if (!failure)
            return count;
        ShrNoteReason(failure->reason); // again, as showing the rows may have noted another one
        return failure->result;
    }

private:
    using Target = RFImportTarget;

    // Parts the fields into those with a column and the others, which findSides watches until they
    // have a value. Columns count from 1 here, so 0 from columnsInTurn and the negative numbers
    // from columnsByName both mean none.
    void findTargets() {
        const std::vector<int> columns = m_rows.hasNames ? columnsByName() : columnsInTurn();
        for (size_t field = 0; field < columns.size(); ++field)
            if (const int column = columns[field]; column > 0)
                m_targets.push_back({field, column, rfAnswerOf(columnOf(column), column, m_rows.names)});
            else
                m_others.push_back(field);
        // Only names can tell that a column was left without a field. Without them, the columns
        // are filled in turn.
        for (int column = 1; column < m_items.columnCount() && m_rows.hasNames && !m_targets.empty(); ++column)
            if (m_items.isFilled(column) && std::ranges::count(m_targets, column, &Target::column) == 0)
                m_empty.push_back(column);
        requireColumns();
        findSources();
    }

    // What fills no column of the table would be lost.
    void requireColumns() {
        const std::u16string& table = m_report.rowOwner().table->updateTable;
        const auto isUnsaved = [this](int column) {
            return !columnOf(column).flags.hasAny({RFColumnFlag::updatable, RFColumnFlag::key, RFColumnFlag::identity});
        };
        const auto isFilled = [this](int column) { return std::ranges::count(m_targets, column, &Target::column) > 0; };
        // Without a table to update, nothing can be lost by saving. If each column that is filled
        // can be saved, the select need not be searched either.
        if (table.empty() || std::ranges::none_of(m_targets, isUnsaved, &Target::column))
            return;
        for (const auto& [column, written, name] : rfTextsInSelect(m_report))
            if (isUnsaved(column) && isFilled(column))
                throw RFUnreadableFile(RF_IMPORT_REJECTED,
                                       u"in the select, " + written + u" is a text, and no column of " + table +
                                           (name.empty() ? u"" : u". This database writes the column as " + name));
    }

    // What each field is read for, and the other fields that the select names for its column.
    void findSources() {
        // Works in two rounds. The first gives each target its type and sources and completes
        // m_facts.fields. The second may ask m_facts what the values look like, and takes back the
        // guess that a column without a type has numbers.
        m_facts.fields.resize(m_rows.names.size());
        std::set<int> incomplete; // columns for which the file has not all of these
        const auto find = [&](Target& target, bool isNumber) {
            target.isNumber = isNumber;
            target.isMoment = typeOf(target.column) == RFValueType::datetime;
            target.sources.clear();
            // Not refused at once: the second round may find that the column holds texts, and then
            // the missing fields do not matter.
            if (target.said && !target.goesOn() && !m_signs.findSources(target))
                incomplete.insert(target.column);
        };
        for (Target& target : m_targets) {
            find(target, m_isOfNumbers(target.column));
            const RFFileField field = {target.isNumber ? RFValueType::number : typeOf(target.column),
                                       m_items.digitsKept(target.column)};
            for (const Target::Source& source : target.sources)
                if (source.isAmount())
                    m_facts.fields[source.field] = field;
            // Written after the sources, so that this fuller entry stays where a source is the
            // field itself.
            m_facts.fields[target.field] = {field.type, field.digitsKept, target.column,
                                            target.said.value_or(RFSelectAnswer())};
            if (target.said)
                m_items.names[target.column] = rfStoredName(columnOf(target.column));
        }
        for (Target& target : m_targets) {
            if (target.isNumber && !rfIsNumeric(typeOf(target.column)) && m_facts.of(target.field).hasWords)
                find(target, false); // the database gives the column no type, and the file has texts for it
            // A number made of several fields would be wrong if one were missing, so the file is
            // refused before any row is taken.
            if (target.isNumber && incomplete.contains(target.column))
                throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, u"the file has not all that the select names in \"" +
                                                                rfSavedName(columnOf(target.column), target.column) +
                                                                u"\". It has: " + rfListOfNames(m_rows.names));
            // A field that helps to fill a column is no stranger, though it has no column of its
            // own.
            for (const Target::Source& source : target.sources)
                std::erase(m_strangers, m_rows.names[source.field]);
        }
    }

    // Gives the reader what it needs to find its names: functions that tell about columns, and the
    // bare name of the table. It serves m_rows and each second reading alike, so both get the same
    // fields. The functions refer to variables of this call, so the reader must not call them
    // after it.
    void findNames(RFNamedRows& rows) {
        const auto isOfKey = [](const RFColumnDef& column) { return column.flags.has(RFColumnFlag::key); };
        const bool isOne = std::ranges::count_if(m_items.table().columns, isOfKey) == 1;
        const std::u16string& table = m_report.rowOwner().table->updateTable;
        rows.findNames({
            .find =
                [&](auto names) {
                    // Only text files may match "Amount EUR" with "Amount". The nullptr makes an
                    // empty function, which switches that rule off for the other formats.
                    return rfFindColumns(names, rfNamesOfColumns(m_report, m_format, names),
                                         m_format == RFFileFormat::text ? m_isOfNumbers : nullptr);
                },
            .isKey = [&](int column) { return column > 0 && isOne && isKey(column); },
            .isNumber = [&](int column) { return column > 0 && rfIsNumeric(typeOf(column)); },
            .isAmount = [&](int column) { return column > 0 && isAmount(column); },
            .holdsJson = [&](int column) { return m_columns.json.has(m_report, column); },
            .isNamed = [&](int column) { return column > 0 && !columnOf(column).databaseAlias.empty(); },
            .selectAs = [this](int column, const std::u16string& field) { return selectAs(column, field); },
            .table = table.empty() ? u"" : ShrSqlSplitName(table).back().text,
        });
    }

    // The names must be found and the blank ones renamed before rfNamesOfColumns and rfMapByName
    // see them. Refuses the file for an obstacle of the mapping, or for a column that the select
    // names and no field fits.
    std::vector<int> columnsByName() {
        findNames(m_rows);
        for (int column = 1; column < m_items.columnCount(); ++column)
            if (columnOf(column).databaseAlias == kRFNoName) // as messages call it
                std::ranges::replace(m_rows.names, std::u16string(), std::u16string(kRFNoName));
        const std::vector<RFColumnNames> names = rfNamesOfColumns(m_report, m_format, m_rows.names);
        // rfMapByName would refuse an empty list, as no name fits. Here it gives an empty mapping,
        // and the check below still refuses the file if the select names a column.
        const RFNameMapping mapping =
            m_rows.names.empty() ? RFNameMapping() : rfMapByName(m_rows.names, names, m_isOfNumbers);
        if (!mapping.obstacle.empty())
            throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, mapping.obstacle + m_rows.hint +
                                                            (m_rows.doubt.empty() ? u"" : u". ") + m_rows.doubt);
        // A column that was merely guessed at may stay empty, but an alias in the select asks for
        // that field. Columns in m_rows.foreign are exempt.
        for (int column = 1; column < m_items.columnCount(); ++column)
            if (m_items.isFilled(column) && !columnOf(column).databaseAlias.empty() && !names[size_t(column)].empty() &&
                !m_rows.foreign.contains(column) && std::ranges::count(mapping.columns, column) == 0)
                throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, u"it has no \"" + rfSavedName(columnOf(column), column) +
                                                                u"\", which the select names for " +
                                                                rfStoredName(columnOf(column)) + u". The file has: " +
                                                                rfListOfNames(m_rows.names) + m_rows.hint);
        m_strangers = mapping.strangers;
        m_strangers.insert(m_strangers.end(), m_rows.leftOut.begin(), m_rows.leftOut.end());
        warnOf(mapping.guesses,
               u"These fields go to the columns that are called so without the brackets or the currency: ");
        return mapping.columns;
    }

    bool isAmount(int column) const { return rfIsNumeric(typeOf(column)) && !m_items.isWhole(column); }

    // "line 5 (Total)": who has taken a record for a sum sees it.
    void noteLeftOut() {
        const auto isWord = [](const RFNamedValue& value) { return std::ranges::any_of(value.text, ShrIsAlphabetic); };
        const auto word = std::ranges::find_if(m_rows.values, isWord);
        // The first value with a letter describes the line. A line of figures alone is told by its
        // place only.
        m_leftOut.push_back(m_rows.place() +
                            (word == m_rows.values.end() ? u"" : u" (" + std::u16string(ShrTrim(word->text)) + u')'));
    }

    // Whether the select says that the line is no row, or takes nothing of it: a sentence below an invoice, or the day
    // above its records.
    bool isLeftOut() {
        // A field that goes on from above counts as blank here, even with a text of its own: a
        // heading of a group in a merged cell makes no row.
        const auto isBlank = [this](const Target& target) { return m_signs.textOf(target).empty() || target.goesOn(); };
        if (m_format == RFFileFormat::text && m_targets.size() > 1 && std::ranges::all_of(m_targets, isBlank))
            return true;
        for (const Target& target : m_targets) {
            const std::u16string_view text = m_signs.textOf(target);
            // A word that the select leaves out is no reason to drop the line when the field has
            // an opposite to it, as then it tells a side.
            if ((target.said && target.said->leavesOut(text) && !m_signs.hasOpposite(target.field)) ||
                m_signs.isLeftOutBeside(target)) {
                m_questions->addLeftOut(!text.empty());
                m_isLeftOutAsSaid = true;
                return true;
            }
        }
        return false;
    }

    // Sorts the targets into keys, texts and numbers. Numbers with fractions come first and whole
    // ones behind them, and amounts counts those that may be money. With a price and a quantity,
    // numbers has both and amounts is 1. With quantities alone, areWhole is set and all of them
    // count.
    RFFileQuestions::Fields fieldsOfQuestions() {
        RFFileQuestions::Fields fields;
        std::vector<RFFileQuestions::Field> whole;
        for (const Target& target : m_targets) {
            const bool isNumber = rfIsNumeric(typeOf(target.column));
            if (isNumber && isKey(target.column))
                fields.keys |= RFFileAmounts::bitOf(target.field);
            (isNumber && isKey(target.column) ? fields.keyNumbers
             : !isNumber                      ? fields.texts
             : isAmount(target.column)        ? fields.numbers
                                              : whole)
                .push_back({target.field, target.column, m_rows.names[target.field], target.said});
            // A target and the fields its amount is read from are marked together, one bit for
            // each field.
            for (const Target::Source& source : target.sources)
                if (source.isAmount())
                    fields.sides |= RFFileAmounts::bitOf(target.field) | RFFileAmounts::bitOf(source.field);
        }
        fields.areWhole = fields.numbers.empty();
        fields.amounts = fields.areWhole ? whole.size() : fields.numbers.size();
        fields.numbers.insert(fields.numbers.end(), whole.begin(), whole.end());
        for (const size_t field : m_others)
            fields.leftOut.push_back({field, 0, m_rows.names[field]});
        for (const std::u16string& name : m_rows.leftOut) // {"paidOut": 12.30, "paidIn": 0}
            if (rfSideNamed(name))
                fields.leftOut.push_back({RFFileQuestions::Field::kUnread, 0, name});
        fields.empty = m_empty;
        // Looks for a column of money that stays empty. One with fractions is preferred, and is
        // certain only if no other such column was filled. A whole one is taken only if areWhole
        // is set, and gives way to one with fractions that comes later.
        for (const int column : m_empty)
            if (isAmount(column) && !isKey(column) && !fields.isEmptyForCertain) {
                fields.emptyAmount = column;
                fields.isEmptyForCertain = fields.areWhole;
            } else if (fields.areWhole && fields.emptyAmount == 0 && rfIsNumeric(typeOf(column)) && !isKey(column)) {
                fields.emptyAmount = column;
            }
        return fields;
    }

    // Pairs fields and columns by their order, past columns that are not to be filled and keys
    // left to the database. With 3 columns and 5 fields, resize adds two zeros, which findTargets
    // reads as no column. With fewer fields than columns, the last columns are cut.
    std::vector<int> columnsInTurn() const {
        std::vector<int> columns;
        for (int column = 1; column < m_items.columnCount(); ++column)
            if (m_items.isFilled(column) && columnOf(column).databaseAlias != kRFNewNumbers)
                columns.push_back(column);
        if (columns.size() < m_rows.names.size())
            ShrLog(ShrLogSeverity::warning, u"The report has " + ShrIntegerText(int64_t(columns.size())) +
                                                u" columns to fill: what stands behind them is left out.");
        columns.resize(m_rows.names.size());
        return columns;
    }

    // Some banks write each amount without a sign, and "D" or "C" in a field of its own. The first value of each field
    // that has no column tells whether it may be one.
    void findSides() {
        // A field stays in the list while it is blank and is dropped at its first value, whether
        // that was a side or not. judgeSide runs inside the loop of erase_if, so it must not
        // change m_others.
        std::erase_if(m_others, [this](size_t field) {
            const std::u16string_view word = m_rows.trimmed(field);
            if (rfIsTaken(word))
                judgeSide(field);
            return !word.empty();
        });
    }

    // Finds the one amount whose sign the field may tell. If none or several remain, nothing is
    // changed, as a wrong sign is worse than a field that is told as a stranger.
    void judgeSide(size_t field) {
        std::vector<Target*> amounts, whole; // yen have no fractions
        for (Target& target : m_targets) {
            if (target.hasSource(field))
                return;
            // An amount that has sources, or of which the select says that it is right, has its
            // sign already. Keys and balances are not to be turned.
            if (target.isNumber && target.sources.empty() && !(target.said && target.said->isRight) &&
                !isKey(target.column) && !rfNamesBalance(m_rows.names[target.field]))
                (isAmount(target.column) ? amounts : whole).push_back(&target);
        }
        // For field 0, field - 1 wraps to the largest size_t, which no target has. The left
        // neighbour is tried first; once it is chosen, one amount remains and the right one is not
        // looked at.
        for (const size_t beside : {field - 1, field + 1}) // the other may be a balance in any language
            if (const auto nearest = std::ranges::find(amounts, beside, &Target::field);
                amounts.size() > 1 && nearest != amounts.end())
                amounts = {*nearest};
        if (amounts.empty())
            amounts = whole;
        if (amounts.size() != 1 || !m_signs.tellsSides(field, amounts[0]->field))
            return;
        amounts[0]->sides.push_back(field);
        const std::u16string& name = m_rows.names[field];
        std::erase(m_strangers, name);
        // Told once for an amount, at its first side, and not for more fields that tell the same.
        if (amounts[0]->sides.size() == 1)
            ShrLog(ShrLogSeverity::warning, name + u" tells debit and credit: what was debited is below 0");
    }

    // The database numbers its rows, and the file has "b7f3-01" for them.
    void leaveOutCodes() {
        // All of this must hold: another column remains, the database numbers this one, the select
        // does not name it, and the value has letters.
        const auto isCode = [this](const Target& target) {
            const std::u16string_view code = m_rows.trimmed(target.field);
            return m_targets.size() > 1 && columnOf(target.column).flags.has(RFColumnFlag::identity) &&
                   !rfIsNamedBySelect(columnOf(target.column)) && std::ranges::any_of(code, ShrIsAlphabetic) &&
                   !m_facts.of(target.field).hasBareNumbers; // else this one is wrong
        };
        if (const auto code = std::ranges::find_if(m_targets, isCode); code != m_targets.end()) {
            constexpr size_t kLongestKnown = 12; // "C-1001", and not "b7f3a9d2-0c41"
            const std::u16string& name = m_rows.names[code->field];
            const std::u16string_view text = m_rows.trimmed(code->field);
            // A short code may be one that people know the rows by, so its loss is raised as a
            // doubt. A long one is only told among the strangers.
            if (text.size() < kLongestKnown)
                m_doubts.add(name + u" has codes such as \"" + std::u16string(text) + u"\", and the key " +
                             rfStoredName(columnOf(code->column)) +
                             u" takes numbers alone. If nobody knows the rows by them: " +
                             selectAs(code->column, std::u16string(kRFNewNumbers)));
            m_strangers.push_back(name);
            m_targets.erase(code);
        }
    }

    // For a line that is refused, maybe for a value. One with two amounts is no row for certain. Without the headings
    // of another list, its rows would come in, too.
    std::u16string wayOut(bool isNone, const Target* refused = nullptr) {
        const auto isHeading = [this](const RFNamedValue& value) {
            return !ShrTrim(value.text).empty() && std::ranges::count(m_rows.names, ShrTrim(value.text)) > 0;
        };
        const auto hasDigit = [](const RFNamedValue& value) { return std::ranges::any_of(value.text, ShrIsDigit); };
        if (std::ranges::none_of(m_rows.values, hasDigit) &&
            (m_rows.isBelowBlank || std::ranges::any_of(m_rows.values, isHeading)))
            return u". If another list begins there, take it out of the file";
        if (refused && !m_rows.hasNames && isNowhere(*refused))
            return isKey(refused->column) && columnOf(refused->column).flags.has(RFColumnFlag::identity)
                       ? u". If the file has no numbers for its rows: " +
                             selectAs(refused->column, std::u16string(kRFNewNumbers))
                       : u". Without headings, a select must have its columns in the order of the file";
        // selectWithout needs what finish works out. run calls finish again after the failure, so
        // it must bear two calls.
        m_questions->finish(m_format == RFFileFormat::text, m_strangers);
        if (const std::set<std::u16string> words = refused ? wordsAmong(*refused) : std::set<std::u16string>();
            !words.empty())
            if (const std::u16string way = m_questions->selectWithout(refused->field, words); !way.empty())
                return u". To leave out such lines: " + way;
        // A line below a blank one, with rows above it, is likely a foot of the list, even if the
        // amount itself is there.
        const bool isAtEnd = m_rows.isBelowBlank && m_questions->amounts().rows() > 0;
        std::u16string way = m_questions->selectWithout(isNone || isAtEnd);
        // Only if the amounts give no condition: leaves out the lines where this field is blank.
        if (const std::optional<size_t> field = way.empty() ? lackingAbove() : std::nullopt)
            way = m_questions->selectWithout(*field, {u""});
        return way.empty() ? u"" : u". If the line is no row, let a select leave it out: " + way;
    }

    // No line has a value that fits there: not the line is wrong, but the order of the columns.
    bool isNowhere(const Target& target) const {
        // Reads the whole file again and asks whether some value could fit the column. Blanks
        // prove nothing. For types other than numbers and dates the answer is false from the
        // start.
        const RFValueType type = typeOf(target.column);
        bool isNone = rfIsNumeric(type) || rfIsDateTime(type);
        m_facts.readAgain([&](const RFNamedRows& rows) {
            const std::u16string_view text = rows.trimmed(target.field);
            isNone = isNone && (text.empty() || !m_values.mayBe(type, text));
        });
        return isNone;
    }

    // "Undetermined" among numbers: next month, it stands beside other names. A field of many words is the wrong one.
    std::set<std::u16string> wordsAmong(const Target& target) const {
        // Gathers the words that stand where a number or date belongs. Empty if the refused value
        // is no such word, if the line names a sum, if no value of the field has a digit, or if
        // there are more than five words.
        constexpr size_t kMostWords = 5;
        const RFValueType type = target.isNumber ? RFValueType::number : typeOf(target.column);
        const auto isWord = [&](std::u16string_view text) {
            return !text.empty() && std::ranges::none_of(text, ShrIsDigit) && !m_values.mayBe(type, text);
        };
        const auto isSum = [this](const Target& other) { return rfNamesSum(m_rows.trimmed(other.field)); };
        if (!(target.isNumber || rfIsDateTime(type)) || !isWord(m_rows.trimmed(target.field)) ||
            std::ranges::any_of(m_targets, isSum))
            return {};
        std::set<std::u16string> words;
        bool hasOthers = false;
        m_facts.readAgain([&](const RFNamedRows& rows) {
            const std::u16string_view text = rows.trimmed(target.field);
            // Lets a sixth word in and then stops: that one is enough to show below that there are
            // too many.
            if (isWord(text) && words.size() <= kMostWords)
                words.emplace(text);
            hasOthers |= std::ranges::any_of(text, ShrIsDigit);
        });
        return hasOthers && words.size() <= kMostWords ? words : std::set<std::u16string>();
    }

    // The days of all tests, and their points, may stand between the headings and the pupils: a text that all records
    // have, and no line above them.
    std::optional<size_t> lackingAbove() const {
        std::vector<size_t> fields;
        for (const Target& target : m_targets)
            if (rfIsText(typeOf(target.column)) && m_rows.trimmed(target.field).empty())
                fields.push_back(target.field);
        if (m_questions->amounts().rows() > 0 || fields.empty())
            return {};
        std::set<size_t> begun; // by a line that has it
        m_facts.readAgain([&](const RFNamedRows& rows) {
            const auto isBlank = [&](size_t field) { return rows.trimmed(field).empty(); };
            std::erase_if(fields, [&](size_t field) { return isBlank(field) && begun.contains(field); });
            std::ranges::remove_copy_if(fields, std::inserter(begun, begun.end()), isBlank);
        });
        const auto found = std::ranges::find_if(fields, [&](size_t field) { return begun.contains(field); });
        // A field without a value in the whole file is not in begun and is passed over, as its
        // blank would leave out all lines.
        return found == fields.end() ? std::nullopt : std::optional(*found);
    }

    // Below merged cells, where the first of them is blank, a line has what stands above it, also in a line that the
    // select leaves out.
    void goOn() {
        // Goes from left to right, and the first field with a text ends the merged part. After
        // "North, Leeds", the line "blank, York" keeps North. In "South, blank", the second is
        // truly blank, and Leeds is not carried on.
        bool isBelow = true;
        for (Target& target : m_targets)
            if (target.goesOn()) {
                const std::u16string_view text = m_rows.trimmed(target.field);
                isBelow &= text.empty();
                // A word that the select leaves out is not handed down, or it would fill the rows
                // below it.
                if (!isBelow)
                    target.above = target.said->leavesOut(text) ? u"" : text;
            }
    }

    // Adds one row and fills its targets in turn. The source of the value is chosen by m_signs,
    // and a refusal throws with the place, the reason and a way out. The row exists before its
    // values do, so m_unfinishedRow marks it until the last one is put.
    void importRow() {
        // Catches the reasons noted while this row is filled, so that work.reason below tells of
        // this one and of no earlier record.
        const ShrReasonScope work;
        m_items.beginRow();
        const auto [unit, number] = m_rows.at();
        RFColumnTable& table = m_items.table();
        m_unfinishedRow = table.primary.row(m_items.row()).id;
        // Remembers file, unit and number for the row, so that it can be traced to its place in
        // the file.
        table.rows().imported.add(m_unfinishedRow, m_file, unit, number);
        for (Target& target : m_targets) {
            const RFAmountSigns::Amount amount = m_signs.find(target);
            if (!amount.obstacle.empty())
                throw RFUnreadableFile(
                    RF_IMPORT_REJECTED,
                    m_rows.place() + amount.obstacle +
                        (amount.answer.empty() ? wayOut(amount.isNone) : selectAs(target.column, amount.answer)));
            // A line may be shorter than the headings: a field beyond its end is blank. The text
            // from above replaces only a blank, and a date joined with its time replaces either.
            RFNamedValue value = amount.field < m_rows.values.size() ? m_rows.values[amount.field] : RFNamedValue();
            if (!target.above.empty() && m_rows.trimmed(amount.field).empty())
                value = {Kind::text, target.above};
            const std::u16string moment = m_signs.withTime(target);
            if (!moment.empty())
                value = {Kind::text, moment};
            if (!m_values.put(target, amount, value))
                throw RFUnreadableFile(RF_IMPORT_REJECTED, work.reason(u"") + wayOut(false, &target));
        }
        m_unfinishedRow = 0;
        // Only a complete row is counted in the sums and questions; one that was refused has
        // thrown before this.
        m_questions->addRow(m_items.row());
    }

    // Who names the columns that a select takes has left out the others on purpose, unless one of them stays empty.
    void tellStrangers() const {
        constexpr size_t kMostNames = 8;
        const RFTable& table = *m_report.rowOwner().table;
        if (m_strangers.empty() || (table.kind == RFTableKind::select && !rfAsksForAllColumns(table.source) &&
                                    m_questions->emptyColumns().empty()))
            return;
        // With 11 strangers, told is 8 and the message ends in "and 3 more".
        const size_t told = std::min(m_strangers.size(), kMostNames), more = m_strangers.size() - told;
        ShrLog(ShrLogSeverity::warning, u"No column takes these fields: " +
                                            rfListOfNames(std::span(m_strangers).first(told)) +
                                            (more == 0 ? u"" : u" and " + ShrIntegerText(int64_t(more)) + u" more"));
    }

    // People compare them with those of the bank or the till.
    void tellSums() {
        // Adds one sum for each amount of money to the doubts. A running balance is passed over,
        // since adding its values up means nothing.
        const size_t amounts = m_questions->amountCount();
        for (const std::u16string& currencies : m_questions->currenciesLeftOut())
            if (amounts > 0 && m_questions->isMoney(0))
                ShrLog(ShrLogSeverity::warning, currencies + u", and is left out: no amount is converted");
        for (size_t amount = 0; amount < amounts; ++amount) {
            if (m_questions->amounts().isBalance(amount, amounts) || !m_questions->isMoney(amount))
                continue;
            const int column = m_questions->amount(amount).column, digits = m_items.digitsKept(column);
            // Two digits give "0.00", none give "0", and a negative number, where no count of
            // digits is known, gives "[General]".
            std::u16string pattern = digits < 0 ? u"[General]" : u"0";
            if (digits > 0)
                pattern += u'.' + std::u16string(size_t(digits), u'0');
            std::u16string sum;
            ShrNumberFormat::prepare(pattern, m_region)->format(RFValueView::ofDecimal(m_questions->sum(amount)), sum);
            m_doubts.sums.push_back(m_items.nameOf(column) + u' ' + sum);
        }
    }

    const RFColumnDef& columnOf(int column) const { return m_items.table().columns[size_t(column)]; }
    RFValueType typeOf(int column) const { return m_items.typeOf(column); }
    bool isKey(int column) const { return columnOf(column).flags.has(RFColumnFlag::key); }

    std::u16string selectAs(int column, std::u16string_view field) const {
        return rfSelectAs(m_report, {{column, std::u16string(field)}});
    }

    RFRowframe& m_report;
    // Belongs to the state of the report and not to this object, so it can still be asked for when
    // the import is over.
    RFImportDoubts& m_doubts = m_report.instance.states.of<RFImportDoubts>();
    const std::u16string& m_file;
    RFNamedRows& m_rows;
    const ShrRegion m_region;
    const RFFileFormat m_format;
    // m_values takes references to this one and the next two, and m_facts and m_items need
    // m_region, so their order here must stay: members are made in the order of their declaration.
    RFColumnsOfDatabase m_columns;
    RFFieldFacts m_facts;
    RFItemImport m_items;
    RFFieldValues m_values;
    std::vector<Target> m_targets;
    std::vector<int> m_empty;                // columns that no field fits
    std::vector<size_t> m_others;            // fields without a column, until they have a value
    std::vector<std::u16string> m_strangers; // names of such fields, and of parts of a document
    int32_t m_unfinishedRow = 0;             // its id
    // A column without a type counts as one of numbers at first. findSources corrects that when
    // the file has words for it.
    const RFIsOfNumbers m_isOfNumbers = [this](int column) {
        return rfIsNumeric(typeOf(column)) || m_columns.untyped.has(m_report, column);
    };
    bool m_isLeftOutAsSaid = false;        // some line, by the select
    std::vector<std::u16string> m_leftOut; // places of lines that are no rows
    RFAmountSigns m_signs{m_rows, m_facts};
    RFOtherLines m_otherLines{m_rows, m_items, m_facts, m_values};
    // Empty until run has found the targets; whatever uses it may be called only after that.
    std::optional<RFFileQuestions> m_questions;
};

// The texts and attributes of the template name the columns.
int importByTemplate(RFRowframe& report, std::u16string file) {
    // A copy of the path, because the import gets the buffer of file itself to work on.
    const std::u16string name = file;
    RFImportRequest request = {.text = file.data(), .flags = RF_IMPORT_FILE | RF_IMPORT_XML};
    RFRowStore& rows = report.instance.columns->rows();
    // Ids above this one belong to the new rows. If it is 40, the row with id 41 is noted as row 1
    // of the file.
    const int32_t last = rows.lastId();
    const int result = rfImportFile(report, &request);
    for (int32_t row = 1; last + row <= rows.lastId(); ++row)
        rows.imported.add(last + row, name, u"row", row);
    return result;
}

// Refuses what can be told without opening the file, then opens and reads it. A file of XML goes
// to the template if the report names one. The work, the patience and the data rows are set up
// before the reader and last until it is gone.
int importRows(RFRowframe& report, const std::u16string& file, bool hasNames) {
    RFInstance& instance = report.instance;
    const auto fail = [](int result, std::u16string_view reason) {
        ShrNoteReason(reason);
        return result;
    };
    if (instance.presentation == RFPresentation::crosstab)
        return fail(RF_IMPORT_CROSSTAB, u"a crosstab takes no rows");
    const auto* const format = std::ranges::find_if(kFormats, [&](const Format& known) {
        // The name must be longer than the ending: ".csv" alone is no file of that format.
        return file.size() > known.ending.size() &&
               ShrEqualsIgnoringCase(file.substr(file.size() - known.ending.size()), known.ending);
    });
    if (format == std::end(kFormats))
        return fail(RF_IMPORT_BAD_ENDING, u"files with this ending cannot be imported");
    const RFProperty& xmlTemplate = instance.report->output->xmlImport->useTemplate;
    if (format->format == RFFileFormat::xml && !rfInstanceEvalStringProperty(instance, kFirstRow, xmlTemplate).empty())
        return importByTemplate(report, file);

    const RFDataWork work(instance, RFDataWork::Kind::leavesSource);
    const RFPatience patience(instance, u"Importing");
    const RFDataRows dataRows(instance);
    if (instance.columns->rows().isInPass())
        return fail(RF_IMPORT_BAD_REQUEST, u"the rows are in use");
    try {
        const RFNamedRequest request{file, hasNames, asInFiles(instance.formats.region())};
        const std::unique_ptr<RFNamedRows> rows = format->open(request);
        const int result = NamedImport(report, *format, request, *rows).run();
        // Being cancelled goes before a count and before a failure, as the rows read so far are
        // not the whole file.
        return rfIsImportCancelled(instance) ? RF_IMPORT_CANCELLED : result;
    } catch (const RFUnreadableFile& error) {
        // Gets what is thrown before the records are read, by opening the file or by findTargets.
        // Failures among the records come back from run as a result.
        return fail(error.result, error.reason);
    }
}

std::u16string linesOf(const std::vector<std::u16string>& texts) {
    std::u16string lines;
    for (const std::u16string& text : texts)
        lines += (lines.empty() ? u"" : u"\n") + text;
    return lines;
}

// Uses find and not of, so that asking creates no state: a report without an import gives an empty
// text.
std::u16string doubtsOf(const RFRowframe& report) {
    const RFImportDoubts* const doubts = report.instance.states.find<RFImportDoubts>();
    return doubts ? linesOf(doubts->all()) : u"";
}

std::u16string sumsOf(const RFRowframe& report) {
    const RFImportDoubts* const doubts = report.instance.states.find<RFImportDoubts>();
    return doubts ? linesOf(doubts->sums) : u"";
}

// Binds the functions above to the names under which a report is asked after an import. The table
// lasts as long as the program, so the span that rfImportAnswers returns stays valid.
constexpr RFAttribute kAnswers[] = {answer<doubtsOf>(u"import.doubts").unlisted(),
                                    answer<rfAskAboutSaved>(u"import.earlier").unlisted(),
                                    answer<sumsOf>(u"import.sums").unlisted()};

} // namespace

std::span<const RFAttribute> rfImportAnswers() {
    return kAnswers;
}

// Gives the number of rows, or a code below 0 with a reason that begins with the file. The doubts
// of an earlier import are cleared first, and firstRow is taken before any row is added: with a
// last id of 40, it is 41.
int rfImportByName(RFRowframe& report, const std::u16string& file, bool hasNames) {
    const ShrReasonScope call;
    RFImportDoubts& doubts = report.instance.states.of<RFImportDoubts>();
    doubts.forget();
    doubts.firstRow = report.instance.columns->rows().lastId() + 1;
    const int result = importRows(report, file, hasNames);
    if (result < 0)
        ShrNoteReason(file + u": " + call.reason({}));
    return result;
}
