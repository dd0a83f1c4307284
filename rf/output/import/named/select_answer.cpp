/*
 * Turns a column name with signs, such as "Item -Total +Kind=IN", into an RFSelectAnswer and back,
 * and writes selects whose columns bear such names. rfReadAnswer peels the answers off from the
 * right until the plain field is left, and name() puts them together in an order that rfReadAnswer
 * can read again. leavesOut compares the text of a line with the parts behind a minus, through
 * rfIsLineNamed and rfIsAsSaid. rfSelectAs joins what rfColumnAs writes for the single columns.
 */
#include "rf/output/import/named/select_answer.h"

#include "rf/data/database/told_columns.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <algorithm>

// What stands behind a sign, and is no text of the file.
static constexpr std::pair<std::u16string_view, std::optional<bool> RFSelectAnswer::*> kWords[] = {
    {u"saved", &RFSelectAnswer::leavesOutSaved},
    {u"changed", &RFSelectAnswer::leavesOutChanged},
    {u"future", &RFSelectAnswer::isPast},
    {u"UTC", &RFSelectAnswer::isOwnTime}};

std::optional<RFSelectAnswer> rfReadAnswer(std::u16string_view name) {
    constexpr std::u16string_view kRight = u" +";
    RFSelectAnswer answer{.isRight = name.ends_with(kRight)};
    // Taken off first, as the loop accepts a bare sign at the end only if it is a minus: "Item
    // -Total +" is right and has the part Total.
    name.remove_suffix(answer.isRight ? kRight.size() : 0);
    // From the last sign on that has a blank before it and none behind: "Order - Date" is an ordinary name.
    for (size_t at = name.size(); at-- > 1;)
        if (name[at - 1] == u' ' && (name[at] == u'-' || name[at] == u'+') &&
            (at + 1 == name.size() ? name[at] == u'-' : name[at + 1] != u' ')) {
            const std::u16string_view text = ShrTrim(name.substr(at + 1));
            const bool isTaken = name[at] == u'-';
            // The case of letters counts here, so "-Saved" becomes a part. As the name is read
            // backwards, the leftmost of two equal words wins: "Day -saved +saved" leaves the rows
            // out.
            if (const auto word = std::ranges::find(kWords, text, [](const auto& known) { return known.first; });
                word != std::end(kWords))
                answer.*word->second = isTaken;
            else
                answer.parts.insert(answer.parts.begin(), {std::u16string(text), isTaken});
            // Drops the blank before the sign too and starts again at the new end. "Item -A +B"
            // gives B and then A; putting each part in front keeps the order of the name.
            name = name.substr(0, at - 1);
            at = name.size();
        }
    answer.field = ShrTrim(name);
    const bool isAnswer =
        answer.isRight || !answer.parts.empty() ||
        std::ranges::any_of(kWords, [&](const auto& known) { return (answer.*known.second).has_value(); });
    // Signs with no field before them, as in " -Total", are no answer.
    return isAnswer && !answer.field.empty() ? std::optional(answer) : std::nullopt;
}

std::u16string RFSelectAnswer::name() const {
    std::u16string name = field;
    for (const auto& [text, isTaken] : parts)
        name += (isTaken ? u" -" : u" +") + text;
    for (const auto& [word, said] : kWords)
        if (this->*said)
            name.append(*(this->*said) ? u" -" : u" +").append(word);
    // Must come last, since rfReadAnswer looks for this sign only at the very end.
    return name + (isRight ? u" +" : u"");
}

bool RFSelectAnswer::leavesOut(std::u16string_view text) const {
    return std::ranges::any_of(parts, [&](const Part& part) { return part.isTaken && rfIsLineNamed(text, part.text); });
}

static constexpr std::u16string_view kAnything = u"...";

// "Total 1 June" becomes "Total ...". "A4 paper" stays as it is, having no blank before its digit,
// and so does "12 June", with no letter before it.
std::u16string rfNameOfLines(std::u16string_view text) {
    const std::u16string_view name = text.substr(0, text.find_first_of(u"0123456789"));
    const bool changes =
        name.size() < text.size() && name.ends_with(u' ') && std::ranges::any_of(name, ShrIsAlphabetic);
    return std::u16string(changes ? name : text) + std::u16string(changes ? kAnything : u"");
}

bool rfIsAsSaid(std::u16string_view text, std::u16string_view said) {
    constexpr char16_t kPrinted = u'\u2019';
    if (said.find(kPrinted) == said.npos)
        return shrIsSameText(text, said);
    std::u16string printed(text);
    std::ranges::replace(printed, u'\'', kPrinted);
    return shrIsSameText(printed, said);
}

bool rfIsLineNamed(std::u16string_view text, std::u16string_view name) {
    if (!name.ends_with(kAnything))
        return rfIsAsSaid(text, name);
    name.remove_suffix(kAnything.size());
    // The size is tested first, as the next test reads the character behind the name: for "Total
    // ..." that is text[6], the 1 of "Total 1 June".
    return text.size() > name.size() && ShrIsDigit(text[name.size()]) && // no "Total Energies"
           rfIsAsSaid(text.substr(0, name.size()), name);
}

std::u16string rfStoredName(const RFColumnDef& column) {
    return column.databaseName.empty() ? column.name : ShrSqlSplitName(column.databaseName).back().text;
}

std::u16string rfColumnAs(RFRowframe& report, int column, std::u16string_view name) {
    std::u16string text = rfNamesInSelect(report).columns[size_t(column)];
    if (name.empty() || name == rfStoredName(report.instance.columns->columns[size_t(column)]))
        return text;
    text += u" as \"";
    // A double quote would end the name, so it is written twice: 5" pipe becomes "5"" pipe".
    for (const char16_t c : name)
        text.append(c == u'"' ? 2 : 1, c == u'\'' ? u'\u2019' : c);
    return text + u'"';
}

std::u16string rfSelectAs(RFRowframe& report, const std::map<int, std::u16string>& names) {
    constexpr size_t kMostColumns = 30;
    const std::vector<RFColumnDef>& columns = report.instance.columns->columns;
    const std::u16string &table = report.rowOwner().table->updateTable, ownName = ShrSqlSplitName(table).back().text;
    std::u16string list, renamed;
    // Entry 0 is never listed, so 31 entries make 30 columns.
    bool isWhole = !table.empty() && columns.size() <= kMostColumns + 1;
    for (size_t number = 1; number < columns.size(); ++number) {
        const RFColumnDef& def = columns[number];
        const auto name = names.find(int(number));
        const std::vector<ShrSqlNamePart> parts = ShrSqlSplitName(def.databaseName);
        // A column of another table ends the whole select: where the rows belong to orders,
        // orders.item passes and customers.city does not.
        isWhole &= parts.size() == 1 || ShrEqualsIgnoringCase(parts[parts.size() - 2].text, ownName);
        // Columns that get no new name keep the alias they have.
        const std::u16string column =
            rfColumnAs(report, int(number), name == names.end() ? def.databaseAlias : name->second);
        list += (list.empty() ? u"" : u", ") + column;
        if (name != names.end())
            renamed += (renamed.empty() ? u"" : u", ") + column;
    }
    return u"select " + (isWhole ? list + u" from " + rfNamesInSelect(report).table : renamed);
}
