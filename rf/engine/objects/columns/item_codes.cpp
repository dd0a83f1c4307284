/*
 * Translates between the codes that items hold and the words that people see, both ways, and tells
 * which code a column offers for a value. The words come from the column's drop-down report where
 * it has one, or else from its code table. A code is looked up as written first and then by its
 * value, a word from the exact entry to looser readings, as far as the column allows them. When
 * several entries show the same word, the item's present entry decides. Indexes by value and the
 * tables of hidden columns are kept in the instance's states until the text of the codes changes.
 */
#include "rf/engine/objects/columns/item_codes.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/folding.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"
#include "runtime/value/null_code.h"

#include <algorithm>
#include <map>

namespace {

// Entries alone do not make a column use its code table. The option codeTable counts for plain
// text only; other controls need to be a list, have buttons or belong to an implied list.
bool usesCodeTable(const RFInstance& instance, const RFColumnGob& column) {
    return column.edit.control().isList || column.edit.control().hasButtons || rfHasImpliedList(instance, column) ||
           (column.edit.control().isPlainText && column.edit.has(RFEditOption::codeTable));
}

// The codes of number and date columns by their values.
struct CodeValues {
    struct Table {
        std::u16string codes;
        std::unordered_map<std::u16string, int> entries;
    };
    std::map<int, Table> byColumn;
};

std::optional<RFValue> valueOfCode(const RFInstance& instance, int column, std::u16string_view code) {
    const RFColumnDef& definition = instance.columns->columns[size_t(column)];
    const std::optional<RFValue> value = rfParseForColumn(definition, code, instance.formats.region());
    return value ? value : RFValue::parse(code, definition.type);
}

int findCode(RFInstance& instance, int column, const RFCodeTable& table, std::u16string_view code) {
    // A text column stops here, while numbers and dates can be written in several ways. Say the
    // table has "01" and a whole-number column holds 1: the search for "1" fails, but both read as
    // the same value and meet in the map.
    const int asWritten = table.findValue(code);
    if (asWritten >= 0 || table.entries.empty() || rfIsText(instance.columns->columns[size_t(column)].type))
        return asWritten;
    CodeValues::Table& values = instance.states.of<CodeValues>().byColumn[column];
    if (values.codes != table.text) {
        values = {table.text, {}};
        for (int index = 0; const RFCodeTableEntry& entry : table.entries) {
            // A code that cannot be read as a value of the column is left out. Of two codes with
            // the same value the first keeps its place, since emplace changes nothing for a known
            // key.
            if (const auto value = valueOfCode(instance, column, entry.value))
                values.entries.emplace(value->view().asText(), index);
            ++index;
        }
    }
    const auto value = valueOfCode(instance, column, code);
    const auto found = value ? values.entries.find(value->view().asText()) : values.entries.end();
    return found == values.entries.end() ? -1 : found->second;
}

// Of the columns that no object shows.
struct HiddenCodeTables {
    std::map<int, std::unique_ptr<const RFCodeTable>> byColumn;
};

const RFCodeTable& codeTableOf(RFInstance& instance, const RFColumnDef& definition, int column) {
    if (definition.object)
        return definition.object->codeTable(instance);
    auto& table = instance.states.of<HiddenCodeTables>().byColumn[column];
    if (!table || table->text != definition.values)
        table = std::make_unique<const RFCodeTable>(definition.values);
    return *table;
}

// The entry for the item of a row, in the column's drop-down report or code table. -1 for none.
int entryOfItem(RFInstance& instance, const RFColumnGob& column, int row) {
    const RFDataBuffer& rows = instance.columns->primary;
    if (!rows.isRow(row))
        return -1;
    const RFValueView item = rows.item(row, column.column);
    // A report answers alone, even with -1. So the index counts in the report's entries if there
    // is a report, and else in the code table's.
    if (RFDropDownReport* report = RFDropDownReport::of(instance, column))
        return report->findData(item);
    return rfFindCode(instance, column,
                      item.isNull() ? std::u16string(kNullCode) : rfInstanceValueDataText(instance, item));
}

std::optional<std::u16string> codeInReport(RFInstance& instance, const RFColumnGob& column, int row,
                                           std::u16string_view word) {
    RFDropDownReport* const report = RFDropDownReport::of(instance, column);
    const int named = report ? report->findDisplay(word) : -1;
    const int found = named < 0 && report && report->showsData() ? report->findData(word) : named;
    if (!report || !report->isChoice(found))
        return std::nullopt;
    const auto& entries = report->entries();
    // Say codes 4 and 9 both show "Springfield" and the item holds 9. Even if findDisplay gives
    // the entry of 4, the item's own entry shows the same word, so 9 is kept and typing the word
    // again changes nothing.
    const int own = entryOfItem(instance, column, row);
    const bool isOwn = own >= 0 && named >= 0 && entries[size_t(own)].display == entries[size_t(named)].display;
    return entries[size_t(isOwn ? own : found)].code();
}

std::optional<std::u16string> codeInTable(RFInstance& instance, const RFColumnGob& column, int row,
                                          std::u16string_view word) {
    const RFCodeTable& table = column.codeTable(instance);
    if (const int named = table.findDisplay(word); named >= 0) {
        const int own = entryOfItem(instance, column, row);
        const bool isOwn = own >= 0 && table.entries[size_t(own)].display == table.entries[size_t(named)].display;
        return table.entries[size_t(isOwn ? own : named)].value;
    }
    if (rfIsText(instance.columns->columns[size_t(column.column)].type))
        return std::nullopt;
    // The column holds numbers or dates. So "no" can only mean the word "No", and "1.0" is the entry that shows 1.
    const auto entry = std::ranges::find_if(
        table.entries, [&](const RFCodeTableEntry& known) { return shrIsSameText(known.display, word); });
    if (entry != table.entries.end())
        return entry->value;
    const int coded = rfFindCode(instance, column, word);
    // A code is taken as a word only if its entry shows that very code. With 1 shown as "1", a
    // typed "1.0" gives 1; with 1 shown as "Open", a typed "1" fails this test, as "Open" is no
    // code.
    if (coded >= 0 && rfFindCode(instance, column, table.entries[size_t(coded)].display) == coded)
        return table.entries[size_t(coded)].value;
    return std::optional<std::u16string>(rfCodeOfAnswer(table, word));
}

// True where a text outside the list is no value for the column. rfCodeForWord may then match
// loosely without changing a text that was meant as it stands.
bool takesNoOtherWords(const RFColumnGob& column) {
    const RFEditControl& control = column.edit.control();
    return control.isChoice || (control.isList && !column.edit.has(RFEditOption::allowEdit)) ||
           rfValidatesList(column) || column.edit.has(RFEditOption::validateCode);
}

} // namespace

std::optional<RFValue> rfValueOfCode(const RFInstance& instance, const RFColumnGob& column, std::u16string_view code) {
    return valueOfCode(instance, column.column, code);
}

// Goes by the column's number, so that it works for columns that no object shows. Unlike
// entryOfItem it turns to the code table when the report has no entry for the value.
std::optional<std::u16string> rfWordForValue(RFInstance& instance, int column, const RFValueView& value) {
    const RFColumnDef& definition = instance.columns->columns[size_t(column)];
    if (RFDropDownReport* report = definition.object ? RFDropDownReport::of(instance, *definition.object) : nullptr)
        if (const int entry = report->findData(value); entry >= 0)
            return report->entries()[size_t(entry)].display;
    const RFCodeTable& table = codeTableOf(instance, definition, column);
    const int entry = value.isNull() ? table.findValue(kNullCode)
                                     : findCode(instance, column, table, rfInstanceValueDataText(instance, value));
    return entry < 0 ? std::nullopt : std::optional(table.entries[size_t(entry)].display);
}

// A null holds kNullCode alone. Numbers and dates are compared by value, so "01" matches 1, and a
// code that cannot be read matches nothing.
bool rfItemHolds(const RFInstance& instance, const RFColumnGob& column, int row, std::u16string_view code) {
    const RFValueView item = instance.columns->primary.item(row, column.column);
    if (item.isNull())
        return code == kNullCode;
    if (rfIsText(item.type))
        return rfIsSameCode(item.text, code);
    const std::optional<RFValue> meant = rfValueOfCode(instance, column, code);
    return meant && !meant->isNull() && rfCompareValues(*meant, item) == 0;
}

int rfFindCode(RFInstance& instance, const RFColumnGob& column, std::u16string_view code) {
    return findCode(instance, column.column, column.codeTable(instance), code);
}

bool rfHasImpliedList(const RFInstance& instance, const RFColumnGob& column) {
    return !column.namesEditStyle && !column.codeTable(instance).entries.empty();
}

bool rfValidatesList(const RFColumnGob& column) {
    return column.edit.has(RFEditOption::validation);
}

bool rfMustBeListed(const RFColumnGob& column) {
    return rfValidatesList(column) && column.edit.has(RFEditOption::allowEdit);
}

std::optional<std::u16string> rfOfferedCode(RFInstance& instance, const RFColumnGob& column, const RFValueView& value) {
    const RFEditControl& control = column.edit.control();
    const bool isClosed = control.isChoice || (control.isList && !column.edit.has(RFEditOption::allowEdit));
    const bool hasCodesAlone =
        column.edit.has(RFEditOption::validateCode) || (control.hasMask && column.edit.has(RFEditOption::codeTable));
    const std::u16string text = value.isNull() ? std::u16string(kNullCode) : rfInstanceValueDataText(instance, value);
    // Closed means that the value can only be picked. An open column still has to offer a listed
    // code if hasCodesAlone or its validation asks for one; otherwise its value passes as it
    // stands. A null passes in any open column.
    if (!isClosed && (value.isNull() || !(hasCodesAlone || rfValidatesList(column))))
        return text;
    RFDropDownReport* const report = RFDropDownReport::of(instance, column);
    if (const int entry = report ? report->findData(value) : -1; entry >= 0 && (!isClosed || report->isChoice(entry)))
        return report->entries()[size_t(entry)].code();
    const std::vector<RFCodeTableEntry>& codes = column.codeTable(instance).entries;
    int entry = rfFindCode(instance, column, text);
    // A null without an entry for kNullCode may still be offered as the entry with an empty code.
    if (entry < 0 && value.isNull())
        entry = rfFindCode(instance, column, u"");
    if (entry >= 0)
        return codes[size_t(entry)].value;
    // A list without any entries takes every value, as a field does.
    const bool isField = codes.empty() && !report && !control.isChoice && !(isClosed && control.listsReport);
    return isField ? std::optional(text) : std::nullopt;
}

std::optional<std::u16string> rfWordForCode(RFInstance& instance, const RFColumnGob& column, int row,
                                            std::u16string_view code) {
    if (rfInstanceUsesQueryPlainEdit(instance, column, row))
        return std::nullopt;
    if (RFDropDownReport* report = RFDropDownReport::of(instance, column))
        if (const int entry = report->findData(code); entry >= 0)
            return report->entries()[size_t(entry)].display;
    const int entry = usesCodeTable(instance, column) ? rfFindCode(instance, column, code) : -1;
    return entry < 0 ? std::nullopt : std::optional(column.codeTable(instance).entries[size_t(entry)].display);
}

// A word is ambiguous if several entries show it and the item's own is not among them. If it is,
// rfCodeForWord keeps the item's code and there is nothing to ask.
bool rfIsSharedWord(RFInstance& instance, const RFColumnGob& column, int row, std::u16string_view word) {
    const int own = entryOfItem(instance, column, row);
    if (RFDropDownReport* report = RFDropDownReport::of(instance, column))
        return report->hasNamesakes(word) && (own < 0 || report->entries()[size_t(own)].display != word);
    const RFCodeTable& table = column.codeTable(instance);
    return usesCodeTable(instance, column) && table.hasNamesakes(word) &&
           (own < 0 || table.entries[size_t(own)].display != word);
}

bool rfIsChosenByWord(RFInstance& instance, const RFColumnGob& column, int row) {
    if (rfInstanceUsesQueryPlainEdit(instance, column, row))
        return false;
    // A plain field with a code table shows words but takes other texts too, unless validateCode
    // forbids them or the list is implied.
    const bool mayHoldAnything = column.edit.control().isPlainText && !column.edit.has(RFEditOption::validateCode) &&
                                 !rfHasImpliedList(instance, column);
    return RFDropDownReport::of(instance, column) ||
           (usesCodeTable(instance, column) && !column.codeTable(instance).entries.empty() && !mayHoldAnything);
}

std::optional<std::u16string> rfCodeForWord(RFInstance& instance, const RFColumnGob& column, int row,
                                            std::u16string_view word) {
    if (rfInstanceUsesQueryPlainEdit(instance, column, row))
        return std::nullopt;
    if (const std::optional<std::u16string> code = codeInReport(instance, column, row, word))
        return code;
    const std::optional<std::u16string> code =
        usesCodeTable(instance, column) ? codeInTable(instance, column, row, word) : std::nullopt;
    // Other letters are tried only where the word cannot be a value of its own. In a text column
    // whose list has allowEdit and no validation, "open" may be meant as typed and must not become
    // the code of "Open".
    const bool isClear = rfFormHabits(instance).wordsHaveAnyLetters() && takesNoOtherWords(column);
    if (code || !isClear)
        return code;
    const std::optional<std::u16string> inOtherLetters = rfCodeInOtherLetters(instance, column, word);
    const bool isTicked = column.editAs<RFCheckBoxSettings>(); // spreadsheets copy a tick as "TRUE"
    return inOtherLetters || !isTicked
               ? inOtherLetters
               : std::optional<std::u16string>(rfCodeOfAnswer(column.codeTable(instance), word));
}

std::optional<std::u16string> rfCodeInOtherLetters(RFInstance& instance, const RFColumnGob& column,
                                                   std::u16string_view word) {
    std::vector<std::u16string> codes;
    const std::u16string_view wanted = ShrTrim(word);
    if (RFDropDownReport* const report = RFDropDownReport::of(instance, column)) {
        for (const RFDropDownReport::Entry& entry : report->choices())
            if (shrIsSameText(entry.display, wanted))
                codes.push_back(entry.code());
    } else {
        for (const RFCodeTableEntry& entry : column.codeTable(instance).entries)
            if (shrIsSameText(entry.display, wanted))
                codes.push_back(entry.value);
    }
    // Exactly one entry must match. With "Open" and "OPEN" in the list, "open" could be either and
    // gives nothing; two entries with the same code count as two as well.
    return codes.size() == 1 ? std::optional(codes.front()) : std::nullopt;
}

std::optional<std::u16string_view> rfCodeOfAnswer(const RFCodeTable& codes, std::u16string_view word) {
    const int yes = codes.findValue(u"1");
    // Only a table of just two codes, 1 and 0, is taken as a question of yes or no; a third entry
    // rules it out.
    if (codes.entries.size() != 2 || yes < 0 || codes.findValue(u"0") < 0)
        return std::nullopt;
    const bool asksSo = shrReadYesOrNo(codes.entries[size_t(yes)].display) == true; // not "Male" or "Female"
    constexpr std::u16string_view kTicks = u"1xX\u2713\u2714";                      // as people tick a list
    // The test for one character matters: find gives 0 for an empty word, which would then count
    // as a tick. A typed "x" gives 1 where the entry of 1 shows a word such as "Yes".
    if (asksSo && word.size() == 1 && (word == u"0" || kTicks.find(word) != kTicks.npos))
        return word == u"0" ? u"0" : u"1";
    // Words for yes and no count whatever the two entries show. The views returned point to
    // literals, so they outlive the table and the word.
    const std::optional<bool> answer = shrReadYesOrNo(word);
    return answer ? std::optional(*answer ? u"1" : u"0") : std::nullopt;
}
