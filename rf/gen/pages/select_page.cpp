#include "rf/gen/pages/select_page.h"

#include "rf/data/database/retrieve/arguments.h"
#include "rf/data/database/retrieve/open_columns.h"
#include "rf/data/database/retrieve/result_columns.h"
#include "rf/data/retrieving.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/generated_names.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/initial_values.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/gen/fields.h"
#include "rf/gen/pages/argument_types.h"
#include "rf/gen/pages/layouts.h"
#include "rf/gen/pages/values/select_values.h"
#include "rf/gen/select_source.h"
#include "runtime/database/describe/describe.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/scanner.h"
#include "runtime/database/select/select.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/log.h"
#include "runtime/text/scanner.h"
#include "runtime/text/text.h"

#include <unicode/uloc.h>

#include <algorithm>
#include <set>

namespace {

// Ties a style word to its presentation and to the function that writes its page. Other code
// compares `write` to tell the kinds of pages apart, so a new word that shares rfWriteTablePage
// also gets the hidden columns and the warnings about totals of table pages.
struct Style {
    std::u16string_view word;
    RFPresentation presentation;
    void (*write)(RFPageWriter&, const RFPageMaterial&);
};
constexpr Style kStyles[] = {
    {u"tabular", RFPresentation::simple, rfWriteTablePage},
    {u"group", RFPresentation::simple, rfWriteTablePage},
    {u"grid", RFPresentation::grid, rfWriteTablePage},
    {u"tree", RFPresentation::tree, rfWriteTablePage},
    {u"gridtree", RFPresentation::treeGrid, rfWriteTablePage},
    {u"form", RFPresentation::simple, rfWriteFormPage},
    {u"label", RFPresentation::label, rfWriteLabels},
    {u"graph", RFPresentation::graph, rfWriteChartPage},
    {u"crosstab", RFPresentation::crosstab, rfWriteCrosstabPage},
};

// Null for a word that is not in the table, such as "richtext". All callers take null to mean that
// the generator writes the whole definition instead of a page writer.
const Style* styleNamed(std::u16string_view word) {
    const auto* const found =
        std::ranges::find_if(kStyles, [&](const Style& known) { return ShrEqualsIgnoringCase(known.word, word); });
    return found == std::end(kStyles) ? nullptr : found;
}

// For rich text the generator writes the whole definition. Only margins and colours are given.
constexpr std::u16string_view kLetter =
    u"style(type=richtext) rowframe(units=3 print.margin.left=1500 print.margin.right=1500 print.margin.top=1500 "
    u"print.margin.bottom=1500 richtext.backcolor=16777215 richtext.inputfieldbackcolor=16777215)";

// Splits at commas and drops blanks and empty parts: "town, ,street" gives "town" and "street".
// The order is kept, and findGroups relies on that for the levels.
std::vector<std::u16string> namesIn(std::u16string_view list) {
    std::vector<std::u16string> names;
    for (size_t start = 0, end; start < list.size(); start = end + 1) {
        end = std::min(list.find(u',', start), list.size());
        if (const std::u16string_view name = ShrTrim(list.substr(start, end - start)); !name.empty())
            names.emplace_back(name);
    }
    return names;
}

// Whether the page is mirrored: when most headings are written from right to left, or when the user's language is and
// some texts are.
bool isFromRight(std::span<const RFPageColumn> columns) {
    // More than half is needed: with four columns, three such headings mirror the page and two do
    // not, since 2 * 2 is not above 4. Without columns nothing is mirrored.
    const auto headings = std::ranges::count_if(columns, rfHasLettersFromRight, &RFPageColumn::heading);
    return size_t(headings) * 2 > columns.size() ||
           (uloc_isRightToLeft(uloc_getDefault()) &&
            (headings > 0 || std::ranges::any_of(columns, &RFPageColumn::isFromRight)));
}

// The select of one page, from its text to its rows.
class Select {
public:
    Select(std::u16string sql, std::vector<RFRetrieveArgument> arguments, RFPageWishes wishes)
        : sql(std::move(sql)), arguments(std::move(arguments)), wishes(std::move(wishes)) {}

    std::u16string sql;
    std::vector<RFRetrieveArgument> arguments;
    // Constant, because the column roles, the groups and the page are all derived from these
    // wishes at different times and must agree.
    const RFPageWishes wishes;

    bool readColumnsNotShown(CVTransaction& transaction);
    RFColumnTable* learn(const RFExtensions& extensions, CVTransaction& transaction, ShrDbStatement& statement);
    std::u16string page(std::u16string_view changes) const;
    // Adds the rows now held to what was measured before, so that look() can judge all rows that
    // went by and not only the last ones. It needs `rows`.
    void seeRows() { m_seen.add(m_columns, *rows->columns); }
    RFPassedLook look() const;

    // Null until learn() has compiled a definition, and again after rfGiveSelectedRows has taken
    // the rows.
    std::shared_ptr<RFInstance> rows;
    bool isPassedOn = false; // the rows go into a file that needs no formats

private:
    const Style* style() const { return styleNamed(wishes.style); }
    bool findGroups(RFSyntaxGenContext& run);
    bool generate(RFSyntaxGenContext& run);
    bool writeTable(RFSyntaxGenContext& run, RFSelectFacts& facts);
    void askForValues(RFSyntaxGenContext& run, const std::u16string& table);
    bool markGroupsAndTotals(RFSyntaxGenContext& run);
    void findOrder(RFPageMaterial&) const;

    // Set by readColumnsNotShown, which also numbers the added columns with it. writeTable cuts as
    // many from the end of m_columns, so added columns must stay the last ones of the select.
    size_t m_hiddenCount = 0;         // of the select's last columns
    std::u16string m_table, m_source; // statements; without a page layout, `m_table` is the whole definition
    std::u16string m_face;
    std::vector<RFPageColumn> m_columns;
    RFMeasuredRows m_seen; // of rows that went into a file
};

// Columns of yes and no show these words, which can also be typed.
void giveAnswersTheirWords(RFSyntaxGenContext& run) {
    constexpr std::u16string_view kName = u"yes or no";
    const ShrPageWords& words = shrPageWords();
    // Each entry is the word, a tab, the stored value and a slash. With the words "Yes" and "No"
    // the table is "Yes", tab, "1/No", tab, "0/".
    const std::u16string answers = std::u16string(words.yes).append(u"\t1/").append(words.no).append(u"\t0/");
    // An edit with a code table that is validated, and whose text is selected when it gets the focus.
    constexpr uint32_t kEditWithCodeTable = 1 | 1u << 22 | 1u << 23 | 1u << 29;
    // Catalogs that are already there are kept, and only this one style is added or replaced in
    // them.
    std::optional<CVCatalogs>& catalogs = run.transaction->description.catalogs;
    if (!catalogs)
        catalogs.emplace();
    catalogs->editStyles[std::u16string(kName)] = {kEditWithCodeTable, {{u"values", answers}}};
    // A column that has an edit style of its own keeps it.
    for (CVColumnDesc& column : run.columns)
        if (column.isFlag && column.editStyleName.empty())
            column.editStyleName = kName;
}

// What all rows of a select have in common: "customer = :customer", "paid = 'N'".
struct Condition {
    // A view into the text of the select. That text must outlive the condition and must not be
    // changed meanwhile.
    std::u16string_view name; // of the column, as it is written
    std::u16string column, initial;
};

// Collects the equalities in the "where" of the top select that compare a column with a number, a
// truth value, a plain text or an argument that is no list. Other comparisons are left out,
// because they do not give one value that a new row could begin with.
std::vector<Condition> conditionsOf(std::u16string_view sql, const ShrSqlTree& tree,
                                    std::span<const RFRetrieveArgument> arguments) {
    using Kind = ShrSqlNode::Kind;
    std::vector<Condition> conditions;
    // Gives the value as an initial value is written, or an empty string if there is none to use;
    // the loop below drops those.
    const auto initialFor = [&](const ShrSqlNode& value) -> std::u16string {
        if (value.kind == Kind::number)
            return std::u16string(value.name);
        if (value.isIn(u" true false "))
            return value.isIn(u" true ") ? u"1" : u"0";
        // What follows a word at once, or holds one of these signs, means something else in some databases.
        const bool hasSign = value.name.data() > sql.data() && ShrIsInSqlName(value.name.data()[-1]);
        // The first quote or backslash behind the opening quote has to be the closing quote. 'N'
        // has it at index 2 of 3 characters and passes; 'it''s' has it at index 3 of 7 and is left
        // out.
        if (value.kind == Kind::text && !hasSign && value.name.find_first_of(u"'\\", 1) == value.name.size() - 1)
            return rfInitialText(value.name.substr(1, value.name.size() - 2));
        // The name is returned as the argument spells it, even if the select writes it with other
        // capitals.
        for (const RFRetrieveArgument& known : arguments)
            if (!known.isList && ShrEqualsIgnoringCase(u':' + known.name, value.name))
                return u':' + known.name;
        return {};
    };
    // Each equality is tried both ways round, so that "7 = customer" counts like "customer = 7".
    // Two columns compared with each other give nothing either way, as a column is no initial
    // value.
    for (const auto& [left, right] : ShrSqlEquals(tree, tree.selects[size_t(tree.top)].where))
        for (const auto& [column, value] : {std::pair(left, right), std::pair(right, left)})
            if (const ShrSqlNode& named = tree.nodes[size_t(column)]; named.kind == Kind::column)
                if (std::u16string initial = initialFor(tree.nodes[size_t(value)]); !initial.empty())
                    conditions.push_back({named.name, ShrSqlSplitName(named.name).back().text, std::move(initial)});
    return conditions;
}

// Whether the column can begin with this value. An argument such as ":order" passes without a
// test, because its value is not known here; everything else must parse as the type of the column.
bool takes(const CVColumnDesc& column, std::u16string_view initial) {
    using enum CVColumnType;
    const RFValueType type = column.isNumeric()        ? RFValueType::decimal
                             : column.type == date     ? RFValueType::date
                             : column.type == datetime ? RFValueType::datetime
                             : column.type == time     ? RFValueType::time
                                                       : RFValueType::string;
    // A column without decimals would turn 2.5 into another number, and the new row would no
    // longer meet the condition it came from. Columns with open decimals are not concerned.
    const bool isRounded = type == RFValueType::decimal && column.decimals == 0 && !column.hasOpenDecimals &&
                           initial.find(u'.') != initial.npos;
    return initial.starts_with(u':') || (!isRounded && RFValue::parse(initial, type).has_value());
}

// New rows belong to those that the select reads: with "where purchase = :order" a new row has that purchase.
void beginRowsWithConditions(RFSyntaxGenContext& run, std::u16string_view sql,
                             std::span<const RFRetrieveArgument> arguments) {
    // An initial value that is already set is left alone. So of two conditions on one column the
    // first that fits wins, and a default that the description brought along stays.
    for (const Condition& condition : conditionsOf(sql, ShrSqlRead(sql), arguments))
        for (CVColumnDesc& described : run.columns)
            if (!described.isComputed && !described.isIdentity && described.initialValue.empty() &&
                takes(described, condition.initial) && ShrEqualsIgnoringCase(rfBaseName(described), condition.column))
                described.initialValue = condition.initial;
}

// They need these columns of the conditions, too, which the select does not show. None where no rows can be saved.
std::vector<std::u16string_view> columnsNotShown(CVTransaction& transaction, std::u16string_view sql,
                                                 std::span<const RFRetrieveArgument> arguments,
                                                 const RFPageWishes& wishes) {
    const Style* const style = styleNamed(wishes.style);
    // Only table and form pages that take rows get additional columns. With groups, writeTable
    // clears the table to update, so the columns would serve nothing.
    if (!wishes.takesRows || !wishes.groupBy.empty() || !style ||
        (style->write != rfWriteTablePage && style->write != rfWriteFormPage))
        return {};
    const ShrSqlTree tree = ShrSqlRead(sql);
    const ShrSqlSelect& select = tree.selects[size_t(tree.top)];
    // The select must read one real table, without a union, grouping or "distinct". Elsewhere one
    // more column would change the result or make it invalid: "distinct" would tell more rows
    // apart, and the parts of a union need equally many columns.
    if (!select.isUnderstood || select.tables.size() != 1 || select.tables[0].query >= 0 || select.next >= 0 ||
        select.isGrouped || select.isDistinct)
        return {};
    std::vector<std::u16string> shown;
    for (const ShrSqlColumn& column : select.columns) {
        const ShrSqlNode& value = tree.nodes[size_t(column.value)];
        // A star shows the columns of the conditions already.
        if (value.kind == ShrSqlNode::Kind::everyone)
            return {};
        if (value.kind == ShrSqlNode::Kind::column)
            shown.push_back(ShrSqlSplitName(value.name).back().text);
    }
    if (shown.empty()) // such as one sum of all rows
        return {};
    for (const ShrSqlColumn& column : select.columns) // some databases take these names in conditions, too
        shown.push_back(ShrSqlWithoutQuotes(column.name));
    std::vector<std::u16string_view> missing;
    for (const Condition& condition : conditionsOf(sql, tree, arguments)) {
        const auto isIt = [&](const std::u16string& name) { return ShrEqualsIgnoringCase(name, condition.column); };
        if (std::ranges::any_of(shown, isIt))
            continue;
        // Noted as shown at once, so that a second condition on the same column does not add it
        // twice, and so that it counts for the key below.
        shown.push_back(condition.column);
        missing.push_back(condition.name);
    }
    if (missing.empty())
        return {};
    const std::vector<std::u16string> keys = ShrDbGetKeyColumns(transaction, select.tables[0].name);
    // Rows can be saved only if the whole key is read. If the key is purchase and line, and the
    // select shows only line, then "where purchase = :order" supplies the other half, and the
    // column is added.
    const bool isSaved = !keys.empty() && std::ranges::all_of(keys, [&](const std::u16string& key) {
        return std::ranges::any_of(shown, [&](const std::u16string& name) { return ShrEqualsIgnoringCase(name, key); });
    });
    return isSaved ? missing : std::vector<std::u16string_view>();
}

// What has no name is called by its calculation: "count(*)". PostgreSQL says only "count" of that, and "?column?" of
// "price * 2".
void nameCalculations(RFSyntaxGenContext& run, std::u16string_view sql) {
    const ShrSqlTree tree = ShrSqlRead(sql);
    const std::vector<ShrSqlColumn>& written = tree.selects[size_t(tree.top)].columns;
    for (CVColumnDesc& column : run.columns) {
        if (!column.isComputed || column.isNamed)
            continue;
        // Described and written columns are matched by position, which works only if there are
        // equally many. In "select *, price * 2" the star stands for several columns, so the name
        // from the database stays.
        if (column.name.starts_with(u'?') && written.size() == run.columns.size())
            column.name = ShrSqlJoinLines(written[size_t(&column - run.columns.data())].text);
        column.isNamed = !column.name.empty();
    }
}

// "amount, amount as net": two values cannot both be saved there.
void computeRepeatedColumns(RFSyntaxGenContext& run) {
    std::set<std::pair<std::u16string, std::u16string>> seen;
    // The first appearance can still be saved; each later one with the same table and column
    // counts as computed. In the example, "amount" takes changes and "net" does not.
    for (CVColumnDesc& column : run.columns)
        if (!column.isComputed && !seen.emplace(column.tableName, rfBaseName(column)).second)
            column.isComputed = column.isNamed = true;
}

// The order of the names becomes the order of the group levels, and a name given twice counts
// once. A name that fits no column ends the work here, and learn() reports the error.
bool Select::findGroups(RFSyntaxGenContext& run) {
    for (const std::u16string& name : namesIn(wishes.groupBy)) {
        const int number = rfFindPageColumn(run, name, u"--group-by");
        if (number == 0)
            return false;
        if (std::ranges::count(run.style.groupColumns, number) == 0)
            run.style.groupColumns.push_back(number);
    }
    return true;
}

// For a style string: the generator writes the whole definition, without describing the columns again.
bool Select::generate(RFSyntaxGenContext& run) {
    std::u16string style(run.request.style);
    // For the columns 2 and 3 this adds " group(2 3 )" to the style string.
    if (!wishes.groupBy.empty()) {
        style += u" group(";
        for (const int number : run.style.groupColumns)
            style += ShrIntegerText(number) + u" ";
        style += u")";
    }
    std::vector<CVColumnDesc>& columns = run.transaction->description.columns;
    // Bytes get a format that refers to their column by its generated name. Column numbers begin
    // at 1, therefore i + 1. It has to happen before the generator runs, as it reads the formats
    // from this description.
    for (size_t i = 0; i < columns.size() && run.hasShortNames; ++i)
        if (columns[i].type == CVColumnType::binary)
            columns[i].format = rfByteFormat(rfSyntaxGenNameOf(run, int(i) + 1, false, -1));
    // Set for this one call and taken back right after it, before the error is looked at, so that
    // a failure does not leave it set on the transaction.
    run.transaction->description.isGiven = true;
    RFGenerated generated =
        rfSyntaxFromSQL(*run.transaction, {sql, arguments, style, run.request.running, run.hasShortNames});
    run.transaction->description.isGiven = false;
    m_table = generated.syntax.value_or(u"");
    return generated.error.empty() || run.fail(generated.error);
}

bool Select::writeTable(RFSyntaxGenContext& run, RFSelectFacts& facts) {
    // The last column is the value, and rows and columns need at least one each. Select::page
    // relies on this when it looks at the last column but one.
    if (style()->presentation == RFPresentation::crosstab && run.columns.size() < 3)
        return run.fail(u"A crosstab wants a select of rows, columns and a value, in that order.");
    giveAnswersTheirWords(run);
    // Clearing the table also switches off what follows from it: no initial values from the
    // conditions, and no columns that must be filled in.
    if (!run.style.groupColumns.empty())
        facts.updateTable.clear(); // a changed row might belong to another group
    if (!facts.updateTable.empty())
        beginRowsWithConditions(run, sql, arguments);
    rfFindUnknownTypes(run);
    computeRepeatedColumns(run);
    if (!rfSyntaxGenWriteTable(run, facts))
        return false;
    // Empties run.text as well, so that rfSyntaxGenWriteSource starts afresh and m_source does not
    // repeat the table.
    m_table = std::exchange(run.text, {});
    // m_columns, m_source and m_face remain empty in this case, and page() gives no page.
    if (isPassedOn)
        return true;
    m_columns = rfPageColumns(run);
    // The added columns are the last ones. They vanish from the page here, but stay in m_table, so
    // their values are still read and saved with the rows.
    m_columns.resize(m_columns.size() - m_hiddenCount);
    if (wishes.takesRows && !facts.updateTable.empty() &&
        (style()->presentation == RFPresentation::grid || style()->write == rfWriteFormPage))
        askForValues(run, facts.updateTable);
    rfSyntaxGenWriteSource(run);
    m_source = run.text;
    // The first column speaks for the whole table here: the font of its table is used if one is
    // known, otherwise Arial.
    const std::shared_ptr<CVTableAttributes>& table = run.columns[0].attributes;
    m_face = table && table->dataFont ? table->dataFont->face : u"Arial";
    return markGroupsAndTotals(run);
}

// Before they save, people are asked for what must not be null and has no default.
void Select::askForValues(RFSyntaxGenContext& run, const std::u16string& table) {
    // Columns of yes and no, and others with an edit style, are not asked for. Numbers of columns
    // begin at 1, hence the - 1.
    const auto isOpen = [&](const RFPageColumn& column) {
        const CVColumnDesc& described = run.columns[size_t(column.number) - 1];
        return column.isEdited && !described.allowsNulls && !described.isFlag && described.editStyleName.empty();
    };
    if (std::ranges::none_of(m_columns, isOpen))
        return;
    const auto filled = ShrDbFilledColumns(*run.transaction, table);
    // Without an answer, or with an entry that names no column, nobody can tell which columns the
    // database fills by itself. Then no column is required, since people might otherwise be asked
    // for values they need not give.
    if (!filled || std::ranges::any_of(*filled, [](const auto& known) { return known.name.empty(); }))
        return; // a trigger may do so
    // A column is required when it is open and the database does not fill it. An entry of the kind
    // `respelled` does not count as filling, so its column is still asked for.
    for (RFPageColumn& column : m_columns)
        column.isRequired = isOpen(column) && std::ranges::none_of(*filled, [&](const ShrDbFilledColumn& known) {
                                return known.filling != ShrDbFilling::respelled &&
                                       known.name == rfBaseName(run.columns[size_t(column.number) - 1]);
                            });
}

bool Select::markGroupsAndTotals(RFSyntaxGenContext& run) {
    // With "--group-by town,street" town gets level 1 and street level 2; level 0 means that the
    // column makes no group.
    for (size_t i = 0; i < run.style.groupColumns.size(); ++i)
        m_columns[size_t(run.style.groupColumns[i]) - 1].groupLevel = int(i) + 1;
    if (wishes.totals.empty())
        return true;
    // This must come before the named columns are marked: it takes the role `amount` from every
    // column, and the loop below gives it back to the named ones. With "none" it stays with no
    // column.
    for (RFPageColumn& column : m_columns) // with `--total`, all others have an average at most
        column.role = column.role == RFColumnRole::amount ? RFColumnRole::measure : column.role;
    if (ShrEqualsIgnoringCase(wishes.totals, u"none"))
        return true;
    for (const std::u16string& name : namesIn(wishes.totals)) {
        const int number = rfFindPageColumn(run, name, u"--total");
        if (number == 0)
            return false;
        RFPageColumn& column = m_columns[size_t(number) - 1];
        // A wrong name or a column of texts stops the whole page with an error, instead of leaving
        // out a total that was asked for.
        if (!run.columns[size_t(number) - 1].isNumeric())
            return run.fail(u"--total " + name + u": this column holds no numbers");
        column.role = RFColumnRole::amount;
    }
    return true;
}

// Whether the select has some that it lacked.
bool Select::readColumnsNotShown(CVTransaction& transaction) {
    // The names in the conditions are views into the text they were read from. The copy keeps them
    // valid while `sql` grows, and shows at the end whether anything was added.
    const std::u16string written = sql;
    // Each column goes right before "from", behind those added earlier, and the place is looked up
    // again because the text has moved. "select line from items" becomes "select line , purchase
    // as ... from items", with kUnseenColumn and 0 as the name.
    for (const std::u16string_view column : columnsNotShown(transaction, written, arguments, wishes))
        sql.insert(ShrSqlFindClause(sql, u"from"), u", " + std::u16string(column) + u" as " +
                                                       std::u16string(kUnseenColumn) +
                                                       ShrIntegerText(int64_t(m_hiddenCount++)) + u' ');
    return sql != written;
}

// Runs once the statement can tell its columns, and returns the table that takes the rows, or null
// after reporting the error to the transaction. The steps are describe, name, group, write and
// compile; each runs only if those before it succeeded.
RFColumnTable* Select::learn(const RFExtensions& extensions, CVTransaction& transaction, ShrDbStatement& statement) {
    const bool isLetter = ShrEqualsIgnoringCase(wishes.style, u"richtext");
    // For all pages with a writer the rows are read into a plain table, even for a crosstab or a
    // chart. The wished presentation comes in only when page() writes the definition.
    const std::u16string_view ours = isLetter ? kLetter : u"style(type=tabular) rowframe(units=3)";
    const RFSyntaxRequest request{sql, arguments, style() || isLetter ? ours : wishes.style, &statement,
                                  style() || isLetter};
    RFSyntaxGenContext run(request);
    run.transaction = &transaction;
    rfSyntaxGenReadStyleString(run.style, request.style, nullptr);
    std::optional<RFSelectFacts> facts = rfSyntaxGenDescribe(run);
    // Names must be settled before findGroups and the totals look for columns by name.
    if (facts && style())
        nameCalculations(run, sql);
    // A table written here has no release line yet and gets one. What generate() leaves in m_table
    // is a whole definition and is compiled as it is.
    if (facts && findGroups(run) && (style() ? writeTable(run, *facts) : generate(run)))
        rows = rfCompile(extensions, (style() ? u"release 25;" : u"") + m_table, run.error);
    if (!rows)
        transaction.fail(-1, run.error);
    return rows ? rows->columns.get() : nullptr;
}

// Warns about columns of numbers without a total, and tells why.
void tellOfMissingTotals(std::span<const RFPageColumn> columns) {
    std::vector<std::pair<std::u16string, std::u16string>> doubts; // each reason with the names of its columns
    for (const RFPageColumn& column : columns) {
        // Columns with a total or a group level need no warning, nor do those for which no reason
        // was noted.
        if (!column.isNumber() || column.doubt.empty() || column.hasTotal() || column.groupLevel > 0)
            continue;
        // Columns with the same reason share one warning, which lists their names: "No total of
        // price, rate: ...". The warnings follow the order in which the reasons first appear.
        const auto known = std::ranges::find(doubts, column.doubt, &decltype(doubts)::value_type::first);
        if (known == doubts.end())
            doubts.emplace_back(column.doubt, column.name);
        else
            known->second += u", " + column.name;
    }
    for (const auto& [doubt, names] : doubts)
        ShrLog(ShrLogSeverity::warning,
               u"No total of " + names + u": " + doubt + u". --total adds up the columns that it names.");
    rfTellOfUnsure(columns);
}

// Finds "amount.format='#,##0 EUR'" among the changes that a page will get. Empty when it is not there.
std::u16string wishedValue(std::u16string_view changes, std::u16string_view setting) {
    std::u16string value;
    ShrTokenizer scanner(changes);
    // The loop runs to the end of the changes, so if a setting appears twice, the last value wins.
    // Each round consumes at least one token.
    while (scanner.peek() != ShrTokenClass::end)
        if (ShrEqualsIgnoringCase(scanner.next(scanner.peek()).value_or(u""), setting) && scanner.accept(u'='))
            value = scanner.next(scanner.peek()).value_or(u"");
    return value;
}

int wishedNumber(std::u16string_view changes, std::u16string_view setting) {
    // A setting that is not there, or holds no number, gives 0.
    return std::atoi(ShrToUtf8(wishedValue(changes, setting)).c_str());
}

RFWishedPaper wishedPaper(std::u16string_view changes) {
    const auto number = [&](std::u16string_view setting) { return wishedNumber(changes, setting); };
    const std::u16string orientation = wishedValue(changes, u"rowframe.print.orientation");
    // Without a wish the number of print columns is 0 and is raised to 1.
    RFWishedPaper paper{number(u"rowframe.print.paper.size"), std::max(number(u"rowframe.print.columns"), 1)};
    // Any other value, also none, leaves isLandscape as it was.
    if (orientation == u"1" || orientation == u"2")
        paper.isLandscape = orientation == u"1";
    // No wish and a wish for 0 differ: "print.margin.left=0" gives a margin of 0 points, while an
    // absent setting leaves the margin open.
    const auto points = [&](std::u16string_view setting) {
        return wishedValue(changes, setting).empty() ? std::nullopt
                                                     : std::optional(RFPageWriter::points(number(setting)));
    };
    paper.left = points(u"rowframe.print.margin.left");
    paper.right = points(u"rowframe.print.margin.right");
    // The custom width counts only with this paper code; with any other it is ignored.
    if (constexpr int kInReportUnits = 255; paper.code == kInReportUnits)
        paper.width = points(u"rowframe.print.custompage.width");
    return paper;
}

// "town" is "c.town", too, but "s.town" is another one.
bool isSameColumn(std::u16string_view a, std::u16string_view b) {
    const bool areBothOfTables = a.find(u'.') != a.npos && b.find(u'.') != b.npos;
    return areBothOfTables ? ShrEqualsIgnoringCase(a, b) : ShrEqualsIgnoringCase(rfStoredName(a), rfStoredName(b));
}

// Finds out what the order of the rows rests on, which columns the select groups by, and which
// column each key of "order by" belongs to.
void Select::findOrder(RFPageMaterial& request) const {
    const ShrSqlTree tree = ShrSqlRead(sql);
    const ShrSqlSelect& select = tree.selects[size_t(tree.top)];
    const auto hasOrder = [](const ShrSqlSelect& each) { return !each.orders.empty(); };
    // An "order by" anywhere counts, even in an inner select. Without one, grouped rows have no
    // order of their own, and others come as they are stored.
    request.order = std::ranges::any_of(tree.selects, hasOrder) ? RFRowOrder::asked
                    : select.isGrouped                          ? RFRowOrder::none
                                                                : RFRowOrder::stored;
    // Whether a key of "group by" or "order by" means a column, by its number or name.
    const auto isColumn = [&](int node, size_t i) {
        // A number means a position: in "order by 2" the key belongs to the column with index 1.
        // With a star there may be more columns than written ones, and beyond those only numbers
        // can match.
        const ShrSqlNode& key = tree.nodes[size_t(node)];
        if (key.kind != ShrSqlNode::Kind::column || i >= select.columns.size())
            return key.kind == ShrSqlNode::Kind::number && key.name == ShrIntegerText(int64_t(i) + 1);
        const ShrSqlColumn& column = select.columns[i];
        return ShrEqualsIgnoringCase(key.name, column.name) ||
               isSameColumn(key.name, tree.nodes[size_t(column.value)].name);
    };
    for (size_t i = 0; i < std::min(request.columns.size(), select.columns.size()); ++i)
        // What a "union" puts below the groups stays there, such as all others together.
        request.columns[i].isGroupedBy =
            select.next < 0 && std::ranges::any_of(select.groups, [&](int group) { return isColumn(group, i); });
    const bool hasAll = select.columns.size() != request.columns.size(); // "select *"
    const auto isText = [&](std::u16string_view text, size_t i) {
        return hasAll ? ShrEqualsIgnoringCase(rfStoredName(text), request.columns[i].name)
                      : ShrEqualsIgnoringCase(select.columns[i].text, text); // "sum(amount)"
    };
    for (const ShrSqlOrder& order : select.orders) {
        // Column 0 means that the key belongs to no column shown. The entry is kept all the same,
        // so that the keys stay in their order.
        RFAskedKey& asked = request.asked.emplace_back(RFAskedKey{0, order.isDescending});
        for (size_t i = 0; i < request.columns.size() && asked.column == 0; ++i)
            if (isText(order.text, i) || isColumn(order.value, i))
                asked.column = request.columns[i].number;
        // Second attempt, for a key that only contains a column: "order by lower(town)" is no
        // column itself, but the name town lies within its text. Names and keys are views into the
        // same select, so comparing their addresses tells. The third member marks such a key.
        const char16_t *const begin = order.text.data(), *const end = begin + order.text.size();
        for (size_t node = 0; node < tree.nodes.size() && asked.column == 0; ++node) {
            const std::u16string_view name = tree.nodes[node].name;
            const bool isWithin =
                tree.nodes[node].kind == ShrSqlNode::Kind::column && name.data() >= begin && name.data() < end;
            for (size_t i = 0; i < request.columns.size() && isWithin; ++i)
                if (isText(name, i) || isColumn(int(node), i))
                    asked = {request.columns[i].number, order.isDescending, true};
        }
    }
}

std::u16string Select::page(std::u16string_view changes) const {
    if (isPassedOn)
        return {};
    // The generator's definition is given back as it is; the changes are not looked at here.
    if (!style())
        return m_table;
    // The material has its own copy of the columns. What is marked below holds for this page only,
    // and page() can be called again with other changes.
    RFPageMaterial request{
        wishes,   style()->presentation, m_columns,          *rows->columns,
        m_source, RFRowOrder::asked,     !arguments.empty(), wishedValue(changes, u"gr_1.graphtype") == u"14"};
    findOrder(request);
    for (RFPageColumn& column : request.columns) {
        column.wishedFormat = wishedValue(changes, column.name + u".format");
        column.wishedWidth = RFPageWriter::points(wishedNumber(changes, column.name + u".width"));
        column.isHidden = wishedValue(changes, column.name + u".visible") == u"0";
    }
    const bool isCrosstab = request.presentation == RFPresentation::crosstab;
    // Numbers among the other columns become keys in the copy, so they are not measured as values
    // to add up.
    if (isCrosstab) // in a crosstab only the last column is a value
        for (RFPageColumn& column : std::span(request.columns).first(request.columns.size() - 1))
            column.role = column.isNumber() ? RFColumnRole::key : column.role;
    // The two are joined only to ask whether either was given; "--total none" counts as well.
    const bool showsTotals = !(wishes.groupBy + wishes.totals).empty();
    // The wished formats and widths are set above, before the rows are measured, so that the
    // description can take them into account.
    RFMeasuredRows seen;
    seen.add(request.columns, request.rows);
    seen.describe(request.columns, request.rows, showsTotals || isCrosstab);
    // Whoever named the totals, or wrote "none", has decided already and is not warned.
    if (showsTotals && wishes.totals.empty() && style()->write == rfWriteTablePage)
        tellOfMissingTotals(request.columns);
    else if (isCrosstab && wishes.totals.empty())
        rfTellOfUnsure(request.columns, u"The crosstab shows averages of ");
    // This asks m_columns and not the copy, where numbers have just become keys. The last but one
    // exists, because writeTable refuses a crosstab with fewer than three columns.
    if (isCrosstab && m_columns.end()[-2].role == RFColumnRole::amount)
        ShrLog(ShrLogSeverity::warning, u"A crosstab shows one value, " + m_columns.back().name + u". Each number in " +
                                            m_columns.end()[-2].name + u" makes a column, though they add up.");
    // The last column is the one whose values a crosstab or a chart shows. A chart of a single
    // column is left out.
    if (const RFPageColumn& last = request.columns.back();
        last.holdsNumbers && (isCrosstab || (style()->write == rfWriteChartPage && request.columns.size() > 1)))
        ShrLog(ShrLogSeverity::warning, last.name + u" holds texts, although they are numbers: cast(" + last.name +
                                            u" as decimal(15, 2)) makes numbers of them in the select.");
    RFPageWriter writer(m_face, isFromRight(request.columns), m_table, wishedPaper(changes));
    // The sort attribute has to stand inside the table, hence before its last closing bracket. A
    // chart gets none.
    if (const std::u16string order = rfOrderByGroups(request);
        !order.empty() && request.presentation != RFPresentation::graph)
        writer.table.insert(writer.table.rfind(u')'), rfQuotedAttribute(u"sort", order));
    style()->write(writer, request);
    return writer.page(request.presentation, wishes.title);
}

RFPassedLook Select::look() const {
    std::vector<RFPageColumn> columns = m_columns;
    // The formats come from all rows collected by seeRows(), not only from those held at this
    // moment.
    m_seen.describe(columns, *rows->columns, false);
    // The lists are indexed by the number of the column, which begins at 1. Entry 0 and those of
    // columns not shown stay empty.
    const std::vector<std::u16string> none(size_t(rows->columns->count()));
    RFPassedLook look{none, none, std::vector<bool>(none.size()), isFromRight(columns)};
    for (const RFPageColumn& column : columns) {
        look.formats[size_t(column.number)] = column.todaysFormat();
        look.headings[size_t(column.number)] = rfPrintedCaption(*rows, column.heading);
        look.mayHoldDays[size_t(column.number)] = column.isComputed && rfIsText(column.type);
    }
    return look;
}

} // namespace

std::unique_ptr<RFInstance> rfOpenSelect(const RFExtensions& extensions, std::u16string_view sql,
                                         std::span<const RFRetrieveArgument> declared, const RFPageWishes& wishes) {
    // The comparison gives 0 or 1, which is just the count of characters to remove.
    sql.remove_prefix(sql.starts_with(u'\ufeff')); // of a file: databases know no such mark
    // Without declared arguments they are derived from the select itself, and readArguments is
    // told so that it can settle them by what they are compared with.
    const bool areOpen = declared.empty();
    const std::vector<RFRetrieveArgument> arguments =
        areOpen ? rfArgumentsOfSelect(sql) : std::vector(declared.begin(), declared.end());
    const RFSyntaxRequest request{sql, arguments};
    RFSyntaxGenContext run(request);
    // The real columns are known only when the database has seen the statement. Until then one
    // column named "unknown" lets the definition compile.
    run.write(u"release 25;\r\ntable(column=(type=long name=unknown dbname=\"unknown\")");
    rfSyntaxGenWriteSource(run);
    std::u16string error;
    std::unique_ptr<RFInstance> opened = rfCompile(extensions, run.text + u")", error);
    if (!opened)
        return nullptr;
    Select& select = opened->states.of<Select>(std::u16string(sql), arguments, wishes);
    RFInstance& instance = *opened;
    RFOpenColumns& open = instance.states.of<RFOpenColumns>();
    // Runs before the select is sent. The hidden columns are added first, so that the table's
    // source and the reading of the arguments both see the final text.
    open.readArguments = [&instance, &select, areOpen](CVTransaction& transaction) {
        if (ShrSqlHasSeveral(select.sql) && !ShrSqlRead(select.sql).selects.front().columns.empty())
            return transaction.fail(-1, u"Only one select can be shown at a time.");
        if (select.readColumnsNotShown(transaction))
            instance.report->table->setSource(RFTableKind::select, select.sql);
        const std::u16string mistake =
            rfReadComparedArguments(instance, transaction, select.sql, areOpen, select.arguments);
        return mistake.empty() || transaction.fail(-1, mistake);
    };
    // Both callbacks refer to the Select in the instance's own states, and this one also to
    // `extensions`, which therefore has to outlive the opened instance.
    open.learn = [&extensions, &select](CVTransaction& transaction, ShrDbStatement& statement) {
        // Must be set before learn(), as writeTable stops early for rows that are passed on.
        select.isPassedOn = statement.isAwaited;
        return select.learn(extensions, transaction, statement);
    };
    open.rowCount = [&select] { return select.rows ? select.rows->columns->primary.rowCount() : 0; };
    return opened;
}

std::u16string rfSelectPage(const RFInstance& instance, std::u16string_view changes) {
    const Select* const select = instance.states.find<Select>();
    // Empty as well when the instance has no Select, or when its rows were not read or have been
    // given away.
    return select && select->rows ? select->page(changes) : u"";
}

RFInstance* rfRowsOfSelect(const RFInstance& instance) {
    const Select* const select = instance.states.find<Select>();
    return select ? select->rows.get() : nullptr;
}

// For an instance from rfOpenSelect whose columns are learnt. To be called for each batch while
// the rows are still held.
void rfSeePassingRows(RFInstance& instance) {
    instance.states.find<Select>()->seeRows();
}

// Meant for the end, after rfSeePassingRows has seen the last batch; the formats rest on what was
// collected until then.
RFPassedLook rfLookOfPassedRows(const RFInstance& instance) {
    return instance.states.find<Select>()->look();
}

bool rfGiveSelectedRows(RFInstance& instance, RFInstance& page) {
    Select* const select = instance.states.find<Select>();
    // Takes the rows out of the Select, so they can be given only once: a second call finds none
    // and returns false.
    const std::shared_ptr<RFInstance> source = select ? std::exchange(select->rows, nullptr) : nullptr;
    if (!source)
        return false;
    std::vector<RFRetrievalArgument> given = instance.columns->arguments;
    // Arguments are matched by position, and their values take on the types that the page
    // declares. A value that cannot be converted is replaced by one made from the type alone.
    // Arguments beyond those of the page keep their type.
    for (size_t i = 0; i < std::min(page.columns->arguments.size(), given.size()); ++i) {
        given[i].type = page.columns->arguments[i].type;
        for (RFValue& value : given[i].values)
            value = value.convertedTo(given[i].type).value_or(RFValueView(given[i].type));
    }
    page.columns->arguments = std::move(given);
    page.states.of<RFArgumentsLeftEmpty>() = instance.states.of<RFArgumentsLeftEmpty>();
    source->columns->rows().flaws = instance.columns->rows().flaws;
    // A page that derives its rows, such as a crosstab, computes them from the source. Any other
    // page shows the very same rows, without a copy.
    if (RFDerivation* const derivation = rfDerivationOf(page)) {
        derivation->RebuildDerivedData(source);
    } else {
        const std::shared_ptr<RFRowStore> rows = source->columns->sharedRows();
        // The page keeps the rows when their first owner is destroyed.
        source->columns->showRows(std::make_shared<RFShownRows>());
        // `rows` was fetched before the source was given an empty view, so the store stays alive
        // while it changes hands.
        page.columns->showRows(std::make_shared<RFShownRows>(rows));
        page.states.of<RFColumnsOfTable>() = source->states.of<RFColumnsOfTable>();
        rfDropDownAutoRetrieve(page);
    }
    // Sorting and grouping need the rows in place. The notice of the change comes last, when
    // arguments, rows and their arrangement all fit together.
    rfArrangeNewRows(*page.report, RFDataWork(page, RFDataWork::Kind::leavesSource));
    rfInstanceRowsChanged(page, {RFRowsChange::replaced});
    return true;
}
