/*
 * Reads, describes and writes the table statement of a report. Each word of the statement is tied
 * to functions that parse, describe and write it, and the parse functions also serve changes to a
 * live report. rfSyntaxReadTable fills a new RFTable, binds the select's arguments and builds the
 * column table from the gathered columns; rfSyntaxParseTable hands both to the instance only after
 * all of that has succeeded. Sort and filter are kept as plain text meanwhile, and
 * rfTableApplyRowSettings compiles them once the table and its columns are in place.
 */
#include "rf/engine/definition/table/table.h"

#include "rf/engine/definition/table/table_codecs.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr int kHighestCrosstabSlot = 32766;

using namespace rftable;

// Columns

bool parseColumn(RFCompileContext& context, const RFAttribute&, void* owner) {
    // Columns gather in `newColumns` because their column table does not exist until the whole
    // statement has been read; makeColumnTable moves them there.
    auto& columns = ownerAs<RFTable>(owner)->newColumns;
    auto column = rfSyntaxParseTableColumn(context);
    if (!column || columns.size() == kMostColumns)
        return false;
    columns.push_back(std::move(*column));
    return true;
}

void describeColumns(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    RFInstance& instance = ownerAs<RFTable>(owner)->instance;
    std::u16string names;
    for (RFColumnDef& column : instance.columns->columns) {
        if (&column == &instance.columns->columns.front() || column.isDeleted())
            continue;
        // An unnamed column is given its name here, for good, so that the list has a usable name
        // for each column. Asking the question can therefore change the column table.
        if (column.name.empty())
            column.name = instance.report->makeUniqueName();
        if (!names.empty())
            names += u'\t';
        names += column.name;
    }
    context.answerText(names);
}

// Columns by their number in the table, computed fields by theirs.
void describeGridColumns(RFDescribeContext& context, const RFAttribute&, const void*) {
    const auto grid = context.instance.layout->shownGridColumns();
    if (!grid)
        return answerDirectly(context, u"?");
    std::u16string numbers;
    for (const RFDataGob* object : *grid) {
        if (!numbers.empty())
            numbers += u'\t';
        const bool isColumn = object->kind == RFObjectKind::column;
        // The cast relies on the grid holding only columns and computed fields; an object of
        // another kind would be read as a computed field.
        numbers += ShrIntegerText(isColumn ? static_cast<const RFColumnGob*>(object)->column
                                           : static_cast<const RFComputeGob*>(object)->number);
    }
    answerDirectly(context, numbers);
}

// Rows

constexpr RFKeyword kStorageWords[] = {{u"memory", 0}, {u"disk", 1}};

bool parseStorage(RFCompileContext& context, const RFAttribute&, void* owner) {
    auto word = context.readWord();
    for (const RFKeyword& keyword : kStorageWords) {
        if (word == keyword.word) {
            ownerAs<RFTable>(owner)->isStoredOnDisk = keyword.value != 0;
            // On a live report the rows already have a store, so it must be switched along with
            // the setting.
            if (context.isModifying())
                context.instance.columns->rows().setOnDisk(keyword.value != 0);
            return true;
        }
    }
    return false;
}

void describeStorage(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    context.answerText(ownerAs<RFTable>(owner)->isStoredOnDisk ? u"disk" : u"memory");
}

void writeStorage(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
    // Memory is the default of RFTable, so only disk needs a word in the statement.
    if (ownerAs<RFTable>(owner)->isStoredOnDisk)
        writer.result.append(u" ").append(name).append(u"=disk\r\n ");
}

bool parseCrosstabData(RFCompileContext& context, const RFAttribute&, void* owner) {
    if (rfDesignCopyOf(context.instance)) // the keys follow the data
        return false;
    auto& slots = ownerAs<RFTable>(owner)->crosstabData;
    int slot = context.index;
    // The range is checked before the text is read, because the slot decides how far the list
    // below grows.
    auto text = slot >= 0 && slot <= kHighestCrosstabSlot ? context.readText() : std::nullopt;
    if (!text)
        return false;
    if (size_t(slot) >= slots.size())
        slots.resize(slot + 1);
    slots[slot] = std::move(*text);
    return true;
}

void describeCrosstabData(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const auto& slots = ownerAs<RFTable>(owner)->crosstabData;
    // The cast turns a negative index into a huge number, so the one comparison answers "?" for
    // indexes on both sides of the list.
    context.answerText(size_t(context.index) < slots.size() ? std::u16string_view(slots[context.index]) : u"?");
}

void writeCrosstabData(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void*) {
    const auto& slots = writer.instance.report->table->crosstabData; // they go with the columns
    for (size_t slot = 0; slot < slots.size(); ++slot) {
        std::u16string indexed(name);
        // Slot 0 is written without an index. That reads back correctly because rfSyntaxReadTable
        // sets the index to 0 before it parses.
        if (slot > 0)
            indexed += u"(" + ShrIntegerText(int64_t(slot)) + u")";
        writer.quoted(indexed, slots[slot]);
    }
}

// A column by its name, or by its number when expressions cannot spell the name.
std::u16string sortSource(const RFColumnTable& columns, const std::u16string& source) {
    int column = columns.numberOf(source);
    // A key that is no bare column, such as a calculation, keeps its source text.
    if (column == 0)
        return source;
    const std::u16string& name = columns.columns[column].name;
    // If column 4 has a name that is not plain, the key becomes "#4".
    return rfIsPlainName(name) ? name : u"#" + ShrIntegerText(column);
}

// "price D,region A"; a text that did not compile stays as it was given.
std::u16string sortText(const RFTable& table, std::span<const RFSortKey> keys, std::u16string_view separator,
                        auto write) {
    // `write` gets the last word on each key's source: describeSort passes it through unchanged,
    // while writeSort renumbers it for the writer.
    const RFColumnTable& columns = *table.instance.columns;
    std::u16string text;
    for (const RFSortKey& key : keys) {
        if (!text.empty())
            text += separator;
        std::u16string_view direction =
            key.isBinary ? (key.isDescending ? u" DS" : u" S") : (key.isDescending ? u" D" : u" A");
        text.append(write(sortSource(columns, key.key->source))).append(direction);
    }
    // Without usable keys the text of the definition is returned, so a sort that did not compile
    // is not lost when the report is written. That text may lack a direction, which writeSort
    // looks after.
    return text.empty() ? table.sort : text;
}

bool parseSort(RFCompileContext& context, const RFAttribute&, void* owner) {
    auto text = context.readText();
    // On a live report the text goes through SetSort and takes effect there. While a statement is
    // read the columns do not exist yet, so the text is only stored for rfTableApplyRowSettings.
    if (text && context.isModifying())
        return context.instance.report->SetSort(*text) == 1;
    if (text)
        ownerAs<RFTable>(owner)->sort = std::move(*text);
    return text.has_value();
}

void describeSort(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
    std::u16string text =
        sortText(table, table.instance.columns->sortKeys, u",", [](const std::u16string& source) { return source; });
    context.answerText(text.empty() ? u"?" : text);
}

bool endsInDirection(std::u16string_view text) {
    constexpr std::u16string_view kWords[] = {u"a",   u"d",    u"s",         u"as",        u"ds",
                                              u"asc", u"desc", u"ascending", u"descending"};
    text = ShrTrim(text);
    const size_t blank = text.find_last_of(u" \t\r\n");
    // A direction needs a blank before it: "price D" ends in one, but "d" alone is taken as a
    // column of that name.
    return blank != text.npos && std::ranges::find(kWords, ShrLower(text.substr(blank + 1))) != std::end(kWords);
}

void writeSort(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
    std::u16string text = sortText(table, rfSoundSortKeys(table.instance.columns->sortKeys), u", ",
                                   [&](const std::u16string& source) { return writer.renumbered(source); });
    // The stored text "price D, region" ends in no direction and is written as "price D, region
    // A". Text built from sort keys has one already.
    if (!ShrTrim(text).empty())
        writeLine(writer, name, endsInDirection(text) ? text : text + u" A");
}

bool parseFilter(RFCompileContext& context, const RFAttribute&, void* owner) {
    auto text = context.readText();
    // As with the sort, a live report takes the filter through its own method, and a statement
    // only stores the text.
    if (text && context.isModifying())
        return context.instance.report->SetFilter(*text) == 0;
    if (text)
        ownerAs<RFTable>(owner)->filter = std::move(*text);
    return text || context.isModifying();
}

void writeFilter(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
    const std::u16string& filter = ownerAs<RFTable>(owner)->filter;
    if (!filter.empty())
        writeLine(writer, name, writer.renumbered(filter));
}

bool parseIgnoredText(RFCompileContext& context, const RFAttribute&, void*) {
    // The text must still be consumed, or the parser would go on in the middle of it; its content
    // is dropped.
    return context.readText().has_value();
}

// There is no writer here because RFTable::WriteSyntax writes the columns itself, ahead of the
// attributes.
constexpr RFAttributeCodec kColumn = {parseColumn, nullptr, nullptr};
constexpr RFAttributeCodec kColumns = {nullptr, describeColumns, nullptr};
constexpr RFAttributeCodec kGridColumns = {nullptr, describeGridColumns, nullptr};
constexpr RFAttributeCodec kCrosstabData = {parseCrosstabData, describeCrosstabData, writeCrosstabData};
constexpr RFAttributeCodec kIgnoredText = {parseIgnoredText, nullptr, nullptr};
constexpr RFAttributeCodec kSort = {parseSort, describeSort, writeSort};
// Only reading and writing need their own functions: reading may have to reach the live report,
// and writing renumbers the text. The answer is the stored text as it is.
constexpr RFAttributeCodec kFilter = {parseFilter, kEscapedText<&RFTable::filter>.describe, writeFilter};
constexpr RFAttributeCodec kStorage = {parseStorage, describeStorage, writeStorage};

// `updatewhere` accepts negative numbers in a statement, and rfSyntaxReadTable turns them into 0
// afterwards. A change to a live report must lie between 0 and 2.
constexpr RFAttribute kTableAttributes[] = {
    custom(u"column", kColumn).unlisted().statementOnly(),
    custom(u"columns", kColumns).answersOnly(),
    custom(u"gridcolumns", kGridColumns).answersOnly(),
    custom(u"data", kIgnoredText).unlisted().statementOnly(),
    custom(u"crosstabdata", kCrosstabData).indexed(),
    custom(u"retrieve", kRetrieve).unlisted().statementOnly(),
    custom(u"select", kSelect).notInStatement(),
    custom(u"sqlselect", kSelect).answersOnly(),
    custom(u"select.attribute", kSelectAsStored).answersOnly(),
    custom(u"procedure", kProcedure),
    custom(u"unbound", kUnbound).unlisted().statementOnly(),
    custom(u"webservice", kWebService).unlisted().notModifiable(),
    custom(u"language", kEscapedText<&RFTable::language>).unlisted(),
    custom(u"update", kUpdates).unlisted(),
    custom(u"updatetable", kUpdateTable),
    integer<&RFTable::updateWhere>(u"updatewhere")
        .between(INT32_MIN, 2)
        .modifiedBetween(0, 2)
        .ignoresBadValues()
        .unwritten(),
    yesNo<&RFTable::updatesKeyInPlace>(u"updatekeyinplace").unwritten(),
    yesNo<&RFTable::retrievesAsNeeded>(u"retrieve.asneeded").unlisted().statementOnly(),
    custom(u"data.storage", kStorage),
    custom(u"arguments", kArguments).notModifiable(),
    custom(u"sort", kSort),
    custom(u"sort.sequence", kEscapedText<&RFTable::sortSequence>).unlisted().statementOnly(),
    custom(u"filter", kFilter),
};

} // namespace

const RFAttributeTable& RFTable::attributes() const {
    // Built on the first call and shared by all tables, so nothing in it may depend on a single
    // table. The three groups reuse one list of method attributes, told apart by prefix and by the
    // member they fill.
    static const RFAttributeTable table({
        {.rows = kTableAttributes, .part = own<RFTable>({}).part, .ignoresParenthesis = true},
        group<&RFTable::deleteMethod>(methodAttributes(), u"delete.").listedAt(0),
        group<&RFTable::insertMethod>(methodAttributes(), u"insert.").listedAt(0),
        group<&RFTable::updateMethod>(methodAttributes(), u"update.").listedAt(0),
    });
    return table;
}

void RFTable::WriteSyntax(RFSyntaxWriter& writer) const {
    writer.raw(u"table(");
    const RFColumnTable& columns = *writer.instance.columns;
    for (int number = 1; number < columns.count(); ++number)
        if (!columns.columns[number].isDeleted())
            rfSyntaxWriteTableColumn(writer, columns.columns[number]);
    attributes().write(writer, *this);
    writer.raw(u")\r\n");
}

namespace {

// The members of a new column table that follow from the statement.
std::unique_ptr<RFColumnTable> makeColumnTable(RFTable& table) {
    auto columns = std::make_unique<RFColumnTable>(table.instance);
    for (RFColumnDef& column : table.newColumns) {
        // The flag of a single column is raised on entry 0 as well, where it stands for the table
        // as a whole.
        if (column.flags.has(RFColumnFlag::criteriaDialog))
            columns->columns.front().flags.set(RFColumnFlag::criteriaDialog);
        columns->columns.push_back(std::move(column));
    }
    // The entries have been moved from and hold nothing dependable any more.
    table.newColumns.clear();
    for (const RFRetrieveArgument& argument : table.arguments)
        columns->arguments.push_back({argument.name, argument.type, argument.isList, {}});
    return columns;
}

// At its place in the select, where the statement begins at `start`.
void refuseUndeclaredArgument(RFCompileContext& context, size_t start, const RFTable& table) {
    const std::u16string unknown = rfFindUndeclaredArgument(table.source, table.arguments);
    context.refuse(u"The select names an argument that \"arguments=\" does not declare: " + unknown);
    // The scanner goes back to the start first, so that `rest()` holds the whole statement and
    // places found in it can be added to `start`. If the reference is not found, the error stays
    // there.
    context.scanner.moveTo(start);
    const std::u16string_view statement = context.scanner.rest();
    // The name is cut out between the first two quotes: from `"sinse"; did you mean "since"?` the
    // closing quote is at 6, so five characters are taken and the reference is ":sinse".
    const std::u16string reference = u':' + unknown.substr(1, unknown.find(u'"', 1) - 1);
    // The search begins at the word that introduces the source, so that the same text in an
    // earlier column definition is not marked instead.
    const size_t source = statement.find(table.kind == RFTableKind::select ? u"retrieve" : u"procedure");
    if (const size_t place = statement.find(reference, source); place != statement.npos)
        context.scanner.moveTo(start + place);
}

} // namespace

std::optional<RFTableParts> rfSyntaxReadTable(RFCompileContext& context) {
    auto table = std::make_unique<RFTable>(context.instance);
    const size_t start = context.scanner.position();
    context.index = 0;
    if (!table->attributes().parse(context, *table))
        return std::nullopt;
    if (table->updateWhere < 0)
        table->updateWhere = 0;
    bool hasText = table->kind == RFTableKind::select || table->kind == RFTableKind::procedure;
    // Binding waits until everything is parsed, since `arguments=` may stand behind the select.
    // The text is passed as a copy because setSource replaces the very string it would otherwise
    // be looking at.
    if (hasText && !table->setSource(table->kind, std::u16string(table->source))) {
        refuseUndeclaredArgument(context, start, *table);
        return std::nullopt;
    }

    auto columns = makeColumnTable(*table);
    for (RFUpdateMethod* method : {&table->deleteMethod, &table->insertMethod, &table->updateMethod}) {
        // Column numbers can be looked up only now that the column table is built. A method that
        // was not defined goes back to its defaults, so no half-read settings stay behind.
        if (method->isDefined)
            rfTableResolveMethodArgColumns(*columns, method->arguments);
        else
            *method = {};
    }
    return RFTableParts{std::move(table), std::move(columns)};
}

bool rfSyntaxParseTable(RFCompileContext& context) {
    if (context.instance.columns) // objects may refer to its columns already
        return context.refuse(u"There is a table statement already.");
    auto parts = rfSyntaxReadTable(context);
    if (!parts)
        return false;
    // Nothing can fail from here on, so the instance never has new columns without their table.
    context.instance.columns = std::move(parts->columns);
    context.instance.report->table = std::move(parts->table);
    return true;
}

void rfTableApplyRowSettings(RFInstance& instance) {
    RFRowframe& report = *instance.report;
    // The old value is put back by hand at the end; a return added in between would leave the
    // instance quiet.
    bool wasQuiet = std::exchange(instance.isQuiet, true); // what does not compile keeps its text
    const auto warn = [&](const char16_t* what, const std::u16string& text) {
        ShrLog(ShrLogSeverity::error, // an error: the report would show wrong rows, and nobody could tell
               what + (u" \"" + text) + u"\" does not compile and is not used." + rfExprRemark(instance, text));
    };
    // SetSort answers with a negative number when the text does not compile. The copy keeps the
    // text for the warning, whatever the call does to the table's own string.
    if (const std::u16string sort = report.table->sort; !sort.empty() && report.SetSort(sort) < 0)
        warn(u"The sort", sort);
    if (const std::u16string filter = report.table->filter; !filter.empty() && report.SetFilter(filter) < 0)
        warn(u"The filter", filter);
    instance.isQuiet = wasQuiet;
}
