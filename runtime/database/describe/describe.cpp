/*
 * Works out the type, the room and the look of each column that a select gives. ShrDbDescribe asks
 * the driver for the columns, looks at the first rows and reads the items of the select; Catalogue
 * adds what the tables' own catalogues tell and keeps it for the length of the call. Type comes
 * first, then decimals, then giveLook, as each step uses the one before. The transaction's columns
 * are replaced once all are done. The last three functions stand apart from this.
 */
#include "runtime/database/describe/describe.h"

#include "runtime/database/describe/table_columns.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/drivers/driver_module.h"
#include "runtime/database/select/select.h"
#include "runtime/format/display_format.h"
#include "runtime/log.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/decimal_places.h"

#include <algorithm>
#include <cmath>
#include <ctime>

namespace {

constexpr int kRowsLookedAt = 1000;
constexpr size_t kWidestDeclared = 30, kWidestSeen = 60; // characters that a column gets room for
constexpr int kUsualDecimals = 2, kMostDecimals = 6;     // that are shown

// What the first rows hold in one column.
struct Seen {
    void add(const RFValueView& value, bool isInteger) {
        // Nulls change nothing, so a column of nulls keeps its flags at true. Those about dates
        // therefore mean something only together with hasTexts.
        if (value.isNull())
            return;
        if (value.type == RFValueType::blob)
            hasBytes = true;
        else if (!rfIsText(value.type))
            addNumber(value.asNumber(), isInteger);
        else if (!ShrTrim(value.text).empty()) // among numbers and dates it counts as null
            addText(value.text);
    }

    // The three flags can only be cleared here. A text that is no moment clears all of them, and a
    // time without a date clears haveDates.
    void addMoment(std::u16string_view text) {
        if (text.starts_with(u"0000-00-00")) // no day: the item is blank, and the database keeps what it has
            return;
        const std::optional<RFDateTime> moment = rfReadDateTime(text);
        haveDates = haveDates && moment && moment->hasDate();
        haveTimes = haveTimes && moment && moment->hasTime();
        areMidnights = areMidnights && moment && ShrDbIsMidnight(*moment);
    }

    void addText(std::u16string_view text) {
        constexpr size_t kKept = 4; // the one with most letters need not be the widest
        const auto isA = [&](RFValueType type) { return RFValue::parse(text, type).has_value(); };
        areDates = areDates && text.size() == 10 && text[4] == u'-' && isA(RFValueType::date);
        if (haveDates || haveTimes)
            addMoment(text);
        hasTexts = true;
        text = text.substr(0, std::min(text.find_first_of(u"\r\n"), kWidestSeen));
        // Keeps the four longest different texts. With lengths 3, 5, 7 and 9 kept, a new text of 6
        // replaces that of 3, while another of 3 is dropped. While the list is empty, shortest is
        // its end and must not be read; isFull sees to that.
        const auto shortest = std::ranges::min_element(longest, {}, &std::u16string::size);
        const bool isFull = longest.size() == kKept;
        if ((isFull && text.size() <= shortest->size()) || std::ranges::find(longest, text) != longest.end())
            return;
        if (isFull)
            *shortest = text;
        else
            longest.emplace_back(text);
    }

    void addNumber(double number, bool isInteger) {
        (isInteger ? hasIntegers : hasFractions) = true;
        total += std::abs(number);
        areFlags = areFlags && (number == 0 || number == 1);
        const auto isWhole = [](double scaled) { return std::abs(scaled - std::round(scaled)) < 1e-6; };
        // Counts the decimals needed so far, starting from what earlier values needed. For 1.25
        // the scale goes from 1 to 10 to 100, where 125 is whole, so decimals becomes 2. The
        // tolerance is needed because most decimal fractions are inexact as doubles.
        for (; decimals < kMostDecimals && !isWhole(number * scale); scale *= 10)
            ++decimals;
    }

    bool hasNumbers() const { return hasIntegers || hasFractions; }

    bool hasTexts = false, hasBytes = false, hasIntegers = false, hasFractions = false;
    bool areDates = true, haveDates = true, haveTimes = true, areMidnights = true; // of all texts
    bool areFlags = true;                                                          // all numbers
    std::vector<std::u16string> longest;
    double total = 0, scale = 1;
    int decimals = 0; // that say something; the scale is 10 to their power
};

struct Sample {
    std::vector<Seen> columns;
    bool isAll = false; // there are no other rows
};

Sample lookAtRows(ShrDbStatement& statement, size_t columnCount) {
    Sample sample{std::vector<Seen>(columnCount)};
    const int rows = statement.peek(kRowsLookedAt, [&](size_t column, const RFValueView& value, bool isInteger) {
        sample.columns[column].add(value, isInteger);
    });
    // A result of exactly 1000 rows counts as cut off, since nothing tells that it ended there.
    sample.isAll = rows < kRowsLookedAt;
    return sample;
}

// What the select has for each column, with the name that it gives. Empty when it has not one for each.
std::vector<std::u16string_view> selectItems(std::u16string_view sql, size_t columnCount) {
    const ShrSqlTree tree = ShrSqlRead(sql);
    std::vector<std::u16string_view> items;
    for (const ShrSqlColumn& column : tree.selects[size_t(tree.top)].columns) {
        const std::u16string_view last = column.name.empty() ? column.text : column.name;
        // One view from the start of the expression to the end of its name, such as price * 2 as
        // total. It points into the sql, which must outlive it.
        items.emplace_back(column.text.data(), last.data() + last.size());
    }
    return items.size() == columnCount ? items : std::vector<std::u16string_view>();
}

// Databases call a column without a name by its expression, by its function, or by a mark of their own.
bool isNamedBy(std::u16string_view item, std::u16string_view name) {
    if (item.empty())
        return name.find_first_of(u"(?") == name.npos;
    const size_t place = ShrLower(item).rfind(ShrLower(name));
    const std::u16string_view rest = place == item.npos ? item : item.substr(place + name.size());
    const bool isLast = place != item.npos && (rest.empty() || rest == u"\"" || rest == u"]" || rest == u"`");
    // The name must end the item, give or take a closing quote. For the item count(*), the name
    // count is refused because more follows it, and the name count(*) because it is the whole item
    // but no plain word. For the item price, the name price passes.
    return isLast &&
           (place > 0 || std::ranges::all_of(name, [](char16_t c) { return ShrIsAlphabetic(c) || c == u'_'; }));
}

// "boss" of boss.name.
std::u16string_view qualifierOf(std::u16string_view item) {
    const std::u16string_view name = item.substr(0, item.find(u'.'));
    const bool isWord =
        std::ranges::all_of(name, [](char16_t c) { return ShrIsAlphabetic(c) || ShrIsDigit(c) || c == u'_'; });
    return isWord && name.size() < item.size() ? name : std::u16string_view();
}

bool callsAnyOf(std::u16string_view item, std::initializer_list<std::u16string_view> functions) {
    // Compares what stands before the first bracket, so sum(x) / 2 counts as sum, and 1 + sum(x)
    // does not.
    const std::u16string_view called = ShrTrim(item.substr(0, item.find(u'(')));
    return std::ranges::any_of(functions, [&](auto function) { return ShrEqualsIgnoringCase(called, function); });
}

// Guesses the type of a column from its first values, where the database does not tell it.
CVColumnType guessType(const ShrDbColumn& column, const Seen& seen, bool isAll, std::u16string_view item) {
    // The type that holds more wins: bytes over texts, texts over numbers. Texts are taken for
    // dates when every one seen was a date, no numbers were among them, and either no rows are
    // left or the item calls date.
    if (seen.hasBytes)
        return CVColumnType::binary;
    if (seen.hasTexts)
        return seen.areDates && (isAll || callsAnyOf(item, {u"date"})) && !seen.hasNumbers() ? CVColumnType::date
                                                                                             : CVColumnType::text;
    // Whole numbers so far say nothing of the next row, and a fraction must not be rounded away.
    if (callsAnyOf(item, {u"count"}) || (seen.hasIntegers && !seen.hasFractions && seen.total > 0x1p53))
        return CVColumnType::decimal;
    // A column in which only nulls were seen is a number if the driver or the function says so.
    // Otherwise it becomes text, and ShrDbDescribe marks it as unknown.
    const bool isNumber = seen.hasNumbers() || column.type == ShrDbType::number ||
                          callsAnyOf(item, {u"sum", u"total", u"avg", u"round", u"abs"});
    return isNumber ? CVColumnType::number : CVColumnType::text;
}

// Whether each value has as many decimals as it needs.
bool hasOpenDecimals(const ShrDbColumn& column, CVColumnType type, std::u16string_view item) {
    if (type != CVColumnType::decimal)
        return type == CVColumnType::number || type == CVColumnType::real;
    return column.isUnlimited || (!column.exactType && !callsAnyOf(item, {u"count"}));
}

// A database that keeps whatever comes may hold what its own declaration has no room for.
CVColumnType typeThatHolds(const ShrDbColumn& column, const Seen& seen) {
    using enum CVColumnType;
    // Needs an exactType. The comparisons depend on the order of the enumeration: up to binary
    // nothing is checked, up to real a text or bytes seen change the type, and what follows is
    // treated as dates and times.
    const CVColumnType declared = *column.exactType;
    if (declared <= binary)
        return declared;
    if (seen.hasBytes)
        return binary;
    if (declared <= real)
        return seen.hasTexts ? text : declared;
    if (seen.hasNumbers() || !(declared == time ? seen.haveTimes : seen.haveDates))
        return text;
    return declared == date && !seen.areMidnights ? datetime : declared;
}

// Decimals that are declared are all shown; of others as many as there are.
std::u16string numberFormat(const CVColumnDesc& column, const Seen& seen) {
    if (column.hasOpenDecimals && seen.hasIntegers && !seen.hasFractions)
        return {};
    // Open decimals give #,##0.00####, with 2 places always shown and up to 6 when needed. A
    // stored column declared with 2 gives #,##0.00, and a computed one with 4 gives #,##0.00##.
    const int most = column.hasOpenDecimals ? kMostDecimals : column.decimals;
    const int least = column.hasOpenDecimals || column.isComputed ? std::min(most, kUsualDecimals) : most;
    return most == 0 ? u""
                     : u"#,##0." + std::u16string(size_t(least), u'0') + std::u16string(size_t(most - least), u'#');
}

// A number that is as wide as the total of the column may become.
std::u16string widestNumber(const CVColumnDesc& column, const Seen& seen, bool isAll) {
    constexpr double kUnseenRows = 1000, kUnknownTotal = 1e8, kLargest = 1e20;
    // If rows are left, the total is taken as a thousand times what was seen. A total of 12345.5
    // becomes 12345500, which has 8 digits. Adding 1 keeps the logarithm defined for a total of 0,
    // which gets one digit.
    const double total = !seen.hasNumbers() ? kUnknownTotal : isAll ? seen.total : seen.total * kUnseenRows;
    const size_t digits = size_t(std::log10(total < kLargest ? total + 1 : kLargest)) + 1;
    const size_t point = column.format.find(u'.');
    if (point == column.format.npos)
        return u"-" + std::u16string(digits, u'0');
    const size_t most = column.format.size() - point - 1;
    const size_t decimals = column.hasOpenDecimals && seen.hasNumbers()
                                ? std::min(most, size_t(std::max(seen.decimals, kUsualDecimals)))
                                : most;
    // The commas include one that stands in for the point: 8 digits get 3, for the two separators
    // and the point of 12,345,500.00.
    return u"-" + std::u16string(digits + decimals, u'0') + std::u16string((digits + 2) / 3, u',');
}

std::u16string widestMoment(RFValueType type) {
    // Month, day, hour, minute and second all have two digits here, so that no part comes out
    // short. The text must stay one that parses, since the result is used unchecked.
    const RFValue moment = *RFValue::parse(u"2000-12-28 22:58:58", RFValueType::datetime)->convertedTo(type);
    std::u16string text;
    ShrDisplayFormat::prepare(u"[general]", type)->format(moment, text);
    return text;
}

std::vector<std::u16string> widestTexts(const CVColumnDesc& column, const Seen& seen, bool isAll) {
    switch (column.type) {
    case CVColumnType::date:
        return {widestMoment(RFValueType::date)};
    case CVColumnType::time:
        return {widestMoment(RFValueType::time)};
    case CVColumnType::datetime:
        // giveLook gives a format to a datetime column when all its moments are midnights, and
        // then a date is all that shows.
        return {widestMoment(column.format.empty() ? RFValueType::datetime : RFValueType::date)};
    default:
        break;
    }
    if (column.isNumeric())
        return {widestNumber(column, seen, isAll)};
    // The length includes a closing zero, so 21 means 20 characters, and 1 means that no length is
    // known.
    const size_t declared = column.length > 1 ? column.length - 1 : kWidestSeen;
    if (seen.longest.empty())
        return {std::u16string(std::min(declared, kWidestDeclared), u'n')};
    std::vector<std::u16string> texts = seen.longest;
    if (seen.hasNumbers())
        texts.push_back(widestNumber(column, seen, isAll));
    // If rows remain unseen, texts grow by a quarter and one more, up to the declared length: 8
    // characters become 11.
    for (std::u16string& text : texts)
        if (!isAll && text.size() < declared)
            text.resize(std::min(declared, text.size() * 5 / 4 + 1), u'n');
    return texts;
}

void giveLook(CVColumnDesc& column, const Seen& seen, bool isAll) {
    column.justification = column.isNumeric() ? CVJustification::right : CVJustification::left;
    column.headingJustification = column.justification;
    if (column.isNumeric())
        column.format = numberFormat(column, seen);
    else if (column.type == CVColumnType::datetime && isAll && seen.hasTexts && seen.areMidnights)
        column.format = u"[general]"; // without a time at midnight
    column.widestTexts = widestTexts(column, seen, isAll);
}

// What its driver tells of a column, corrected by the catalogue of its table.
struct Told : ShrDbColumn {
    // Reads the table copied into the base, which is set before the members. Without an entry in
    // the catalogue, having a table is all that makes a column count as stored.
    bool isComputed = table.empty(); // or written by the database alone
    bool isComparable = !isComputed;
    bool isFlag = false;
    bool hasEmptyText = true;

    void correct(const ShrDbTableColumn& stored) {
        oddity = stored.oddity;
        isFlag = stored.isFlag;
        hasEmptyText = stored.hasEmptyText;
        isUnlimited = isUnlimited && !stored.digits;
        if (exactType == CVColumnType::text)
            length = stored.type && stored.type->length ? stored.type->length : uint32_t(stored.length.value_or(0));
        isComputed = stored.isGenerated;
        isComparable = !isComputed && oddity != ShrDbOddity::withoutEquality && oddity != ShrDbOddity::bitField;
    }
};

// The columns of each table are asked for once.
class Catalogue {
public:
    explicit Catalogue(CVTransaction& transaction) : m_transaction(transaction) {}

    Told told(const ShrDbColumn& column) {
        Told told{column};
        const std::vector<ShrDbTableColumn>* const stored = told.isComputed ? nullptr : &tableOf(column).columns;
        if (stored)
            if (const auto found = std::ranges::find(*stored, column.baseName, &ShrDbTableColumn::name);
                found != stored->end())
                told.correct(*found);
        // A duration such as 30:00:00 is no time of day, so the column becomes text of unknown
        // length.
        if (told.exactType == CVColumnType::time && mayHaveLongTimes(column)) {
            told.exactType = CVColumnType::text;
            told.length = 0;
        }
        if (told.exactType == CVColumnType::datetime && hasOtherClocks(column))
            ShrLog(ShrLogSeverity::warning, u"\"" + column.name +
                                                u"\" has the time of the server's clocks, not of yours: "
                                                u"the server does not know your time zone.");
        return told;
    }

    const std::shared_ptr<CVTableAttributes>& attributesOf(const ShrDbColumn& column) {
        return tableOf(column).attributes;
    }

private:
    struct Table {
        std::shared_ptr<CVTableAttributes> attributes;
        std::vector<ShrDbTableColumn> columns;
        std::optional<ShrDbOtherClocks> clocks; // asked for when it matters
    };

    const ShrSqlWriter& writer() const { return m_transaction.connection->writer(); }

    std::u16string nameOf(const ShrDbColumn& column) const {
        return (column.owner.empty() ? u"" : writer().spelled(column.owner) + u".") + writer().spelled(column.table);
    }

    Table& tableOf(const ShrDbColumn& column) {
        // A new entry has no attributes, which marks it as not yet asked for. One attributes
        // object serves all result columns of the table, so fonts set through one column show on
        // the others.
        Table& table = m_tables[{column.owner, column.table}];
        if (!table.attributes)
            table = {std::make_shared<CVTableAttributes>(writer().spelled(column.table), column.owner),
                     ShrDbTableColumns(m_transaction, nameOf(column)),
                     {}};
        return table;
    }

    // Whether a column of times may hold durations: more than a day, or less than 0.
    bool mayHaveLongTimes(const ShrDbColumn& column) {
        const std::u16string_view query = writer().dialect().longTimeQuery;
        // Without a query the answer is no. With one but no table to ask about, it is yes, since
        // nothing can rule such times out.
        if (query.empty() || column.table.empty())
            return !query.empty();
        const auto statement =
            ShrDbPrepare(m_transaction, writer().fill(query, nameOf(column), writer().spelled(column.baseName)));
        return statement && statement->execute({}) && statement->fetch();
    }

    // Whether the connection shows the column's moments by other clocks than ours, though nobody has chosen those.
    bool hasOtherClocks(const ShrDbColumn& column) {
        if (column.table.empty())
            return false;
        std::optional<ShrDbOtherClocks>& clocks = tableOf(column).clocks;
        if (!clocks)
            clocks = ShrDbFindOtherClocks(m_transaction, nameOf(column));
        return !clocks->areChosen && std::ranges::count(clocks->columns, column.baseName) > 0;
    }

    CVTransaction& m_transaction;
    std::map<std::pair<std::u16string, std::u16string>, Table> m_tables;
};

} // namespace

bool ShrDbDescribe(CVTransaction& transaction, ShrDbStatement& statement, std::u16string_view sql) {
    const std::vector<ShrDbColumn> result = statement.describeFully();
    if (!statement.succeeded())
        return transaction.fail(statement);
    if (result.empty())
        return transaction.fail(-1, u"This statement gives no columns.");
    const Sample sample = lookAtRows(statement, result.size());
    if (!statement.succeeded())
        return transaction.fail(statement);
    const std::vector<std::u16string_view> items = selectItems(sql, result.size());

    std::vector<CVColumnDesc> columns(result.size());
    Catalogue catalogue(transaction);
    for (size_t i = 0; i < result.size(); ++i) {
        const Told told = catalogue.told(result[i]);
        const Seen& seen = sample.columns[i];
        const std::u16string_view item = items.empty() ? u"" : items[i];
        CVColumnDesc& column = columns[i];
        column.name = told.name;
        column.tableName = told.table;
        column.tableAlias = qualifierOf(item);
        column.baseName = told.baseName;
        column.type = told.exactType ? typeThatHolds(told, seen) : guessType(told, seen, sample.isAll, item);
        column.isUnknown = !told.exactType && column.type == CVColumnType::text && !seen.hasTexts;
        // Counts the closing zero, so a declared 20 gives 21. A text type that was guessed or that
        // replaced the declared one gets 1, for no known length, and other types get 0.
        column.length = !column.isText() ? 0 : told.exactType == column.type ? told.length + 1 : 1;
        // SQLite keeps more places than a column declares.
        const bool isLoose = column.type == CVColumnType::decimal && seen.decimals > told.scale;
        // A decimal(10,2) in which 1.234 was seen has 3 places for a scale of 2, so its decimals
        // are open.
        column.hasOpenDecimals = isLoose || hasOpenDecimals(told, column.type, item);
        column.decimals = column.hasOpenDecimals ? kMostDecimalPlaces : told.scale;
        column.isIdentity = told.isIdentity;
        column.allowsNulls = told.allowsNulls;
        column.hasEmptyText = column.isText() && told.hasEmptyText;
        column.isComputed = told.isComputed;
        // A computed column that has a table is one the database generates there, and its name is
        // a real one. An expression must bear its name in the select.
        column.isNamed = told.isComputed && (!told.table.empty() || isNamedBy(item, told.name));
        column.isFlag = told.isFlag && column.isNumeric() && seen.areFlags; // MariaDB keeps small numbers alike
        // Without a declared type the number 5 is not found by the text "5".
        column.isLeftOutOfWhere = !told.isComparable || (!told.exactType && column.isText() && seen.hasNumbers());
        if (!told.table.empty())
            column.attributes = catalogue.attributesOf(told);
        giveLook(column, seen, sample.isAll);
    }
    transaction.description.columns = std::move(columns);
    // Clears what the catalogue queries on the way may have left, so that they do not spoil a
    // description that is complete.
    transaction.clear();
    return true;
}

std::vector<std::u16string> ShrDbGetKeyColumns(CVTransaction& transaction, std::u16string_view table) {
    if (!transaction.connection || table.empty())
        return {};
    const ShrSqlWriter& writer = transaction.connection->writer();
    const std::vector<ShrSqlNamePart> parts = ShrSqlSplitName(table);
    // Of db.dbo.orders the last part is the table and the one before it the owner; what stands
    // before these is ignored.
    const std::u16string owner = parts.size() > 1 ? writer.storedName(parts[parts.size() - 2]) : u"";
    if (transaction.driver)
        return transaction.driver->keyColumns(*transaction.connection, owner, writer.storedName(parts.back()));
    return transaction.connection->primaryKey(owner, writer.storedName(parts.back()));
}

std::u16string ShrDbExpandText(std::u16string_view text) {
    std::u16string shown;
    for (size_t i = 0; i < text.size(); ++i) {
        char16_t c = text[i];
        // A tilde is an escape only before r, n, t or another tilde. The place in rnt~ picks the
        // character that replaces both, and any other tilde is kept as it is, one at the end too.
        const size_t escape =
            c == u'~' && i + 1 < text.size() ? std::u16string_view(u"rnt~").find(text[i + 1]) : text.npos;
        if (escape != text.npos) {
            c = u"\r\n ~"[escape];
            ++i;
        }
        // A line feed gets a carriage return before it unless one is there already, so a~nb and
        // a~r~nb come out alike.
        if (c == u'\n' && !shown.ends_with(u'\r'))
            shown += u'\r';
        shown += c;
    }
    return shown;
}

// first_name, FIRST_NAME and firstName all become First Name. A capital after a small letter
// starts a word and one after a capital does not, so HTTPPort stays as it is. A letter after a
// digit or an apostrophe starts none either, unless it is a capital after a small letter.
std::u16string ShrNameNormalize(std::u16string_view name) {
    const bool isAllCapitals = name == ShrUpper(name);
    std::u16string heading;
    char16_t before = u' ';
    for (const char16_t c : name) {
        const bool beginsWord = !ShrIsAlphabetic(before) && !ShrIsDigit(before) && before != u'\'';
        if (ShrUpper(before) != before && ShrLower(c) != c)
            heading += u' ';
        heading += c == u'_' || c == u'\t' ? u' ' : beginsWord ? ShrUpper(c) : isAllCapitals ? ShrLower(c) : c;
        before = c;
    }
    return heading;
}
