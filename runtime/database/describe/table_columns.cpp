/*
 * Asks the database about one table, view, function or select, with queries that mostly come from
 * the dialect of the connection. A question is filled in with the table's name, sent, and its rows
 * are fetched in the types that the reader names beforehand; the texts are copied out, as a row
 * lasts only until the next fetch. A dialect without a query gives the same empty answer as a
 * failed one, but only a failure leaves an error in the transaction. Some functions build on
 * others here: the searches through values first need to know what kind of values a column holds.
 */
#include "runtime/database/describe/table_columns.h"

#include "runtime/database/describe/describe.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/value/clocks.h"

#include <map>
#include <ranges>

namespace {

// Keeps a null apart from 0. The value must have been fetched as a long integer.
std::optional<int> numberOf(const RFValueView& value) {
    return value.isNull() ? std::nullopt : std::optional(int(value.longInteger));
}

// A leading "_" marks a list: "_json" is looked up as "json". The lack of equality passes from the
// elements to the list, as lists are compared by their elements; other oddities do not.
ShrDbOddity oddityOf(std::u16string_view product, std::u16string_view type) {
    const bool isList = type.starts_with(u'_');
    const ShrDbColumnType* known = ShrDbFindColumnType(product, type.substr(isList));
    const ShrDbOddity oddity = known ? known->oddity : ShrDbOddity::none;
    return !isList || oddity == ShrDbOddity::withoutEquality ? oddity : ShrDbOddity::none;
}

// Nothing when the database has no such query, or does not answer: then the transaction says why.
std::unique_ptr<ShrDbStatement> ask(CVTransaction& transaction, std::u16string_view query, std::u16string_view table,
                                    std::span<const ShrDbBind> values = {}, std::u16string_view column = {}) {
    // Clearing first makes sure that an error found afterwards belongs to this question.
    transaction.clear();
    if (query.empty())
        return nullptr;
    const std::u16string text = transaction.connection->writer().fill(query, table, column);
    // Without values the text can be sent as it is. With values it is prepared, and a null
    // statement from there is handed on.
    if (values.empty())
        return ShrDbAsk(transaction, text);
    auto statement = ShrDbPrepare(transaction, text);
    if (!statement || statement->execute(values))
        return statement;
    // The statement ends with this function, so its error is moved to the transaction before that.
    transaction.fail(*statement);
    return nullptr;
}

// Gives the first field of each row. An empty list may mean no rows, no query or a failure.
std::vector<std::u16string> namesFrom(CVTransaction& transaction, std::u16string_view query,
                                      std::u16string_view table) {
    const auto statement = ask(transaction, query, table);
    std::vector<std::u16string> names;
    if (!statement)
        return names;
    const ShrDbWanted wanted[] = {{RFValueType::string}};
    statement->fetchAs(wanted);
    while (statement->fetch())
        names.emplace_back(statement->row()[0].text);
    return names;
}

// The words of the queries in dialects/databases/.
constexpr std::pair<std::u16string_view, ShrDbFilling> kFillings[] = {
    {u"when left out", ShrDbFilling::whenLeftOut},
    {u"when null", ShrDbFilling::whenNull},
    {u"always", ShrDbFilling::always},
    {u"keys too", ShrDbFilling::evenKeys},
    {u"respelled", ShrDbFilling::respelled},
};
// Words for the second field of the dialect's held query. ShrDbHeldColumns takes a word that is
// not here as unknown.
constexpr std::pair<std::u16string_view, ShrDbHeld> kHeld[] = {
    {u"numbers", ShrDbHeld::numbers}, {u"whole", ShrDbHeld::wholeNumbers}, {u"dates", ShrDbHeld::dates},
    {u"moments", ShrDbHeld::moments}, {u"texts", ShrDbHeld::texts},        {u"times", ShrDbHeld::times},
    {u"flags", ShrDbHeld::flags},
};
// Words for the second field of the taken query. Whatever else stands there means a single value.
constexpr std::pair<std::u16string_view, ShrDbShape> kShapes[] = {{u"list", ShrDbShape::list},
                                                                  {u"range", ShrDbShape::range}};

// The first word that matches wins; a null matches none. What an unknown word means is left to the
// caller: ShrDbFilledColumns gives up its whole answer, the others fall back to a default.
template <typename Meaning, size_t Count>
std::optional<Meaning> meaningOf(const RFValueView& word,
                                 const std::pair<std::u16string_view, Meaning> (&words)[Count]) {
    for (const auto& [known, meaning] : words)
        if (!word.isNull() && word.text == known)
            return meaning;
    return std::nullopt;
}

} // namespace

// The wanted types must follow the order of the fields in the dialect's columns query, as the
// fields are read by position below.
std::vector<ShrDbTableColumn> ShrDbTableColumns(CVTransaction& transaction, std::u16string_view table) {
    const ShrSqlDialect& dialect = transaction.connection->writer().dialect();
    const std::u16string_view product = dialect.product;
    const auto statement = ask(transaction, dialect.columnsQuery, table);
    std::vector<ShrDbTableColumn> columns;
    if (!statement)
        return columns;
    // One field carries two facts. With 1 the column refuses nulls and may have an empty text,
    // with 2 it takes nulls but has no empty text, and with any other number it takes both.
    constexpr int kNeverNull = 1, kNoEmptyText = 2; // in the sixth field
    constexpr ShrDbWanted kText = {RFValueType::string}, kNumber = {RFValueType::longInteger};
    const ShrDbWanted wanted[] = {kText, kText, kNumber, kNumber, kNumber, kNumber, kNumber};
    statement->fetchAs(wanted);
    while (statement->fetch()) {
        const std::span<const RFValueView> row = statement->row();
        // A type that the product's list does not know gives no description, but the column is
        // still listed.
        columns.push_back({std::u16string(row[0].text), ShrDbFindColumnType(product, row[1].text), numberOf(row[2]),
                           numberOf(row[3]), row[4].longInteger == 1, oddityOf(product, row[1].text),
                           row[1].text == u"bool", row[5].longInteger == kNeverNull, row[5].longInteger != kNoEmptyText,
                           row[6].longInteger == 1});
    }
    return columns;
}

// The choice depends on whether the dialect has a query, not on its answer: a query without rows
// gives no columns, and the primary key is not tried after it.
std::vector<std::u16string> ShrDbNamingColumns(CVTransaction& transaction, std::u16string_view table) {
    const std::u16string_view query = transaction.connection->writer().dialect().keysQuery;
    return query.empty() ? ShrDbGetKeyColumns(transaction, table) : namesFrom(transaction, query, table);
}

// Each row names a key and one of its columns. The columns keep the order of the rows, while the
// keys come out sorted by their names.
std::vector<std::vector<std::u16string>> ShrDbUniqueKeys(CVTransaction& transaction, std::u16string_view table) {
    const auto statement = ask(transaction, transaction.connection->writer().dialect().uniqueKeysQuery, table);
    std::map<std::u16string, std::vector<std::u16string>> keys; // by their names
    if (!statement)
        return {};
    constexpr ShrDbWanted kWanted[] = {{RFValueType::string}, {RFValueType::string}};
    statement->fetchAs(kWanted);
    while (statement->fetch())
        keys[std::u16string(statement->row()[0].text)].emplace_back(statement->row()[1].text);
    const auto columns = std::views::values(keys);
    return {columns.begin(), columns.end()};
}

std::vector<std::u16string> ShrDbJsonColumns(CVTransaction& transaction, std::u16string_view table) {
    const std::u16string_view query = transaction.connection->writer().dialect().jsonColumnsQuery;
    return namesFrom(transaction, query, table);
}

// Both fields are copied as texts, in the order of the rows.
std::vector<ShrDbListedColumn> ShrDbListedColumns(CVTransaction& transaction, std::u16string_view table) {
    const auto statement = ask(transaction, transaction.connection->writer().dialect().listsQuery, table);
    std::vector<ShrDbListedColumn> columns;
    if (!statement)
        return columns;
    constexpr ShrDbWanted kWanted[] = {{RFValueType::string}, {RFValueType::string}};
    statement->fetchAs(kWanted);
    while (statement->fetch())
        columns.push_back({std::u16string(statement->row()[0].text), std::u16string(statement->row()[1].text)});
    return columns;
}

std::vector<std::u16string> ShrDbUntypedColumns(CVTransaction& transaction, std::u16string_view table) {
    const std::u16string_view query = transaction.connection->writer().dialect().untypedColumnsQuery;
    return namesFrom(transaction, query, table);
}

// Nothing means that it is not known, which differs from an empty list: there the database has
// said that it fills no column.
std::optional<std::vector<ShrDbFilledColumn>> ShrDbFilledColumns(CVTransaction& transaction,
                                                                 std::u16string_view table) {
    const auto statement = ask(transaction, transaction.connection->writer().dialect().filledColumnsQuery, table);
    if (!statement)
        return std::nullopt;
    constexpr ShrDbWanted kWanted[] = {{RFValueType::string}, {RFValueType::string}};
    statement->fetchAs(kWanted);
    std::vector<ShrDbFilledColumn> columns;
    while (statement->fetch()) {
        const std::span<const RFValueView> row = statement->row();
        const std::optional<ShrDbFilling> filling = meaningOf(row[1], kFillings);
        // One unknown word makes the whole answer unknown, as a list without that column would
        // pass for complete.
        if (!filling)
            return std::nullopt;
        // A row without a column's name is kept, under an empty name.
        columns.push_back({row[0].isNull() ? std::u16string() : std::u16string(row[0].text), *filling});
    }
    return columns;
}

// A column whose word is not known stays in the list as unknown, so it is not taken for one of the
// searched kinds.
std::vector<ShrDbHeldColumn> ShrDbHeldColumns(CVTransaction& transaction, std::u16string_view table) {
    const auto statement = ask(transaction, transaction.connection->writer().dialect().heldQuery, table);
    std::vector<ShrDbHeldColumn> columns;
    if (!statement)
        return columns;
    constexpr ShrDbWanted kWanted[] = {{RFValueType::string}, {RFValueType::string}};
    statement->fetchAs(kWanted);
    while (statement->fetch()) {
        const std::span<const RFValueView> row = statement->row();
        columns.push_back({std::u16string(row[0].text), meaningOf(row[1], kHeld).value_or(ShrDbHeld::unknown)});
    }
    return columns;
}

// All of it is one message to the server: a pooler may give the next one to another connection.
std::vector<ShrDbTaken> ShrDbTakenValues(CVTransaction& transaction, std::u16string_view select) {
    const ShrSqlDialect& dialect = transaction.connection->writer().dialect();
    std::vector<ShrDbTaken> taken;
    // Only a single statement can stand behind "prepare ... as".
    if (dialect.takenQuery.empty() || ShrSqlHasSeveral(select))
        return taken;
    transaction.clear();
    // The exception lasts just for the preparing and is given back before the statement is
    // executed.
    std::optional<ShrDbHostStatement> own(transaction.connection.get()); // who only reads may send one statement else
    // The select is only prepared under a name, not run. The question then reads what the server
    // has worked out for that name, and the last part frees it for the next call.
    const auto statement =
        ShrDbPrepare(transaction, u"prepare rowframe_select as " + ShrSqlOpenEnded(select) + u"; " +
                                      std::u16string(dialect.takenQuery) + u"; deallocate rowframe_select");
    own.reset();
    // The first result belongs to the "prepare"; the rows of the question come with the next one.
    if (!statement || !statement->execute({}) || !statement->nextResult()) {
        // A name left behind would make the next "prepare" on this connection fail. If there was
        // none to free, that error is cleared as well, so the caller sees just an empty list.
        transaction.connection->command(u"deallocate rowframe_select"); // in case that only the question has failed
        transaction.clear();
        return taken;
    }
    constexpr ShrDbWanted kWanted[] = {{RFValueType::string}, {RFValueType::string}};
    statement->fetchAs(kWanted);
    while (statement->fetch())
        taken.push_back({ShrDbFindColumnType(dialect.product, statement->row()[0].text),
                         meaningOf(statement->row()[1], kShapes).value_or(ShrDbShape::one)});
    return taken;
}

// There are three answers: yes, no, and nothing when the query is missing, fails, gives no row or
// gives a null.
std::optional<bool> ShrDbHasPlainDays(CVTransaction& transaction, std::u16string_view table,
                                      std::u16string_view column) {
    const auto statement =
        ask(transaction, transaction.connection->writer().dialect().plainDaysQuery, table, {}, column);
    if (!statement)
        return std::nullopt;
    constexpr ShrDbWanted kWanted[] = {{RFValueType::longInteger}};
    statement->fetchAs(kWanted);
    const bool isTold = statement->fetch() && !statement->row()[0].isNull();
    return isTold ? std::optional(statement->row()[0].longInteger != 0) : std::nullopt;
}

// Those for which the query, which looks at their values, says 1.
static std::vector<std::u16string> columnsWhere(CVTransaction& transaction, std::u16string_view table, ShrDbHeld kind,
                                                std::u16string_view query) {
    std::vector<std::u16string> names;
    // The list is complete before the loop begins, so its statement has ended when the next
    // questions are sent. Each column of the wanted kind costs one query.
    for (const auto& [name, held] : ShrDbHeldColumns(transaction, table)) {
        // The quotes keep a name with blanks or capitals as it is.
        const auto statement = held == kind ? ask(transaction, query, table, {}, u'"' + name + u'"') : nullptr;
        if (!statement)
            continue;
        constexpr ShrDbWanted kWanted[] = {{RFValueType::longInteger}};
        statement->fetchAs(kWanted);
        // A null or a missing row counts as no, and a query that fails leaves out just its own
        // column.
        if (statement->fetch() && statement->row()[0].longInteger == 1)
            names.push_back(name);
    }
    return names;
}

// At least three values, and at least a fifth of those that are not null, must be below 0. With 3
// of 15 it is 3 * 5 >= 15, so yes; with 3 of 16 no; and with 2 of 5 the share would do, but 2 > 2
// fails.
std::vector<std::u16string> ShrDbSpendingColumns(CVTransaction& transaction, std::u16string_view table) {
    return columnsWhere(transaction, table, ShrDbHeld::numbers,
                        u"select case when count(case when {column} < 0 then 1 end) * 5 >= count({column}) and "
                        u"count(case when {column} < 0 then 1 end) > 2 then 1 end from {table}");
}

// Looks for a text that does not begin like a day. "2024-05-01 10:00" passes, as anything may
// follow; "1.5.2024" and an empty text do not. Only digits and hyphens are compared, so
// "2024-99-99" passes too. Nulls are passed over, so a column without values is named as well.
std::vector<std::u16string> ShrDbDayTextColumns(CVTransaction& transaction, std::u16string_view table) {
    if (transaction.connection->writer().dialect().plainDaysQuery.empty())
        return {};
    return columnsWhere(transaction, table, ShrDbHeld::texts,
                        u"select not exists (select 1 from {table} where {column} not glob "
                        u"'[0-9][0-9][0-9][0-9]-[0-9][0-9]-[0-9][0-9]*')");
}

// Takes out the columns that passed above only because they hold nothing but nulls or have no
// rows.
std::vector<std::u16string> ShrDbDatedTextColumns(CVTransaction& transaction, std::u16string_view table) {
    std::vector<std::u16string> names = ShrDbDayTextColumns(transaction, table);
    // With no candidates the second round of queries is spared.
    const std::vector<std::u16string> filled =
        names.empty() ? names
                      : columnsWhere(transaction, table, ShrDbHeld::texts,
                                     u"select exists (select 1 from {table} where {column} is not null)");
    std::erase_if(names, [&](const std::u16string& name) { return std::ranges::count(filled, name) == 0; });
    return names;
}

// Only the first row counts. Nothing means that there is no such view, no query for it, or a
// failure.
std::optional<std::u16string> ShrDbViewText(CVTransaction& transaction, std::u16string_view name) {
    const std::u16string_view query = transaction.connection->writer().dialect().viewQuery;
    const std::vector<std::u16string> texts = namesFrom(transaction, query, name);
    return texts.empty() ? std::nullopt : std::optional(texts[0]);
}

// The function's name goes where other queries have the table's. Any row means yes.
bool ShrDbGivesSets(CVTransaction& transaction, std::u16string_view function) {
    return !namesFrom(transaction, transaction.connection->writer().dialect().setFunctionQuery, function).empty();
}

bool ShrDbHasOurClocks(CVTransaction& transaction, std::u16string_view table) {
    // A reference into the connection, so the answer of the first table asked about is kept and
    // holds for the later ones.
    std::optional<bool>& known = transaction.connection->hasOurClocks;
    if (!known && !table.empty())
        known = ShrDbFindOtherClocks(transaction, table).columns.empty();
    // Without a table nothing is asked or kept, and the clocks are taken as ours.
    return known.value_or(true);
}

// Shows the database how two moments read on the local clock and lets it name the columns whose
// clock differs.
ShrDbOtherClocks ShrDbFindOtherClocks(CVTransaction& transaction, std::u16string_view table) {
    // In seconds they lie 181 days apart, so a zone with summer time shows both of its offsets.
    // They must change together with the query, or the two sides compare different moments.
    constexpr int64_t kWinter = 1767225600, kSummer = 1782864000; // those of the query
    std::vector<std::u16string> times;
    for (const int64_t moment : {kWinter, kSummer})
        times.push_back(ShrDateTimeToText(RFValueView::ofDateTime(*ShrLocalTimeOf(moment), RFValueType::datetime)));
    // These refer to the texts in the list above, which therefore must not grow or go away before
    // the query has run.
    const ShrDbBind shown[] = {{RFValueView::ofText(times[0])}, {RFValueView::ofText(times[1])}};
    const auto statement = ask(transaction, transaction.connection->writer().dialect().otherClocksQuery, table, shown);
    ShrDbOtherClocks clocks;
    // With no query or after a failure no column is named, which ShrDbHasOurClocks reads as our
    // clocks.
    if (!statement)
        return clocks;
    constexpr ShrDbWanted kWanted[] = {{RFValueType::string}, {RFValueType::longInteger}};
    statement->fetchAs(kWanted);
    while (statement->fetch()) {
        clocks.columns.emplace_back(statement->row()[0].text);
        // Each row sets this again, so the last one decides.
        clocks.areChosen = statement->row()[1].longInteger == 1;
    }
    return clocks;
}
