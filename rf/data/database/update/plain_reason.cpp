/*
 * Turns a refusal by the database into a sentence for people. The kind of the error is looked at
 * first, then its rule. `quoted`, `keyIn`, `foreignKeyIn` and `checkIn` cut the part that names
 * columns or a rule out of the database's message, and `fieldsIn` turns that into headings of the
 * report. Where the message names no column, the values of the refused row are searched for the
 * one that fits. If that finds nothing either, the answer is the message itself or a sentence
 * without field names.
 */
#include "rf/data/database/update/plain_reason.h"

#include "rf/data/database/update/statement_runner.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/record_name.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <optional>
#include <vector>

namespace {

// The opening sign, then the closing one. »a« and «a» are both in use, so the sign that comes
// first decides which one closes.
constexpr std::pair<char16_t, char16_t> kQuotes[] = {{u'"', u'"'}, {u'\'', u'\''}, {u'`', u'`'},
                                                     {u'»', u'«'}, {u'«', u'»'},   {u'„', u'“'}};

enum class Which { first, last };

// What a message has in quotes, in whatever language. SQLite has none: there it follows the colon.
std::u16string_view quoted(std::u16string_view message, Which which) {
    // Only the first line counts, because further lines may hold details with quotes of their own.
    const std::u16string_view line = message.substr(0, message.find_first_of(u"\r\n"));
    std::u16string_view found;
    // With `first`, empty quotes do not end the search. With `last`, a later pair replaces the one
    // before: in `relation "t" violates check constraint "t_price_check"`, t_price_check is what
    // stays.
    for (size_t at = 0; at < line.size() && (found.empty() || which == Which::last); ++at) {
        const auto quote = std::ranges::find(kQuotes, line[at], &std::pair<char16_t, char16_t>::first);
        const size_t end = quote == std::end(kQuotes) ? line.npos : line.find(quote->second, at + 1);
        // A sign that is never closed, such as a lone apostrophe, is ordinary text.
        if (end == line.npos)
            continue;
        found = line.substr(at + 1, end - at - 1);
        // Goes on behind the closing sign, which could otherwise open a pair of its own.
        at = end;
    }
    // "NOT NULL constraint failed: t.price" leaves "t.price". Without a colon, `rfind` gives npos,
    // and npos + 1 is 0, so the whole line is taken.
    return ShrTrim(found.empty() ? line.substr(line.rfind(u": ") + 1) : found);
}

// PostgreSQL tells the columns of a key as "(name, city)=(Anna, Rome)", others by its name.
std::u16string_view keyIn(std::u16string_view message) {
    // Searched backwards from `)=(`, so brackets within the values do not matter.
    const size_t end = message.find(u")=("), begin = message.substr(0, end).rfind(u'(');
    return end == message.npos ? quoted(message, Which::last) : message.substr(begin + 1, end - begin - 1);
}

// What a message names: columns, as "t.price", or a rule or key, whose name may have some in it, as "t_price_check".
enum class Named { columns, rule };

// Characters beyond ASCII count as part of a name, or a column could be found inside a longer word
// that has such letters.
bool isOfName(char16_t c) {
    return ShrIsLetter(c) || ShrIsDigit(c) || c == u'_' || c >= 0x80;
}

// The headings of the columns that are named there. Of "code_id", `id` is no part unless there is no such column.
std::u16string fieldsIn(const RFInstance& instance, std::u16string_view text, Named named) {
    const std::vector<RFColumnDef>& columns = instance.columns->columns;
    const auto nameOf = [&](size_t column) {
        const std::u16string_view stored = columns[column].databaseName;
        // "t.price" becomes "price". A name without a point stays whole, as npos + 1 is 0.
        return stored.substr(stored.rfind(u'.') + 1);
    };
    // Longer names take their place in the text first. In "t_price_net_check", `price_net` is
    // found and blanked out, so a column `price` does not match there as well.
    std::vector<size_t> longestFirst(columns.size());
    std::iota(longestFirst.begin(), longestFirst.end(), 0);
    std::ranges::stable_sort(longestFirst, std::ranges::greater(),
                             [&](size_t column) { return nameOf(column).size(); });
    const auto find = [&](bool (*isOfWord)(char16_t)) {
        std::u16string rest(text);
        std::vector<size_t> found;
        for (const size_t column : longestFirst) {
            const std::u16string_view name = nameOf(column);
            const size_t at = name.empty() ? rest.npos : rest.find(name), end = at + name.size();
            // A name counts only if it stands alone. The ends of the text are borders, and so is
            // the point in "t.price".
            if (at == rest.npos || (at > 0 && isOfWord(rest[at - 1])) || (end < rest.size() && isOfWord(rest[end])))
                continue;
            // As many blanks as the name had letters, so that its neighbours do not grow together
            // into a new word.
            rest.replace(at, name.size(), name.size(), u' ');
            found.push_back(column);
        }
        return found;
    };
    std::vector<size_t> found = find(isOfName);
    // To `isOfName`, "t_price_check" is a single word. With `ShrIsLetter`, underscores and digits
    // are borders, and `price` is found. Listed columns are exact names and get no second try.
    if (found.empty() && named == Named::rule)
        found = find(ShrIsLetter);
    // Back from the order by length to the order of the columns in the report.
    std::ranges::sort(found);
    std::u16string fields;
    for (const size_t column : found)
        fields += (fields.empty() ? u"" : u", ") + rfColumnTitle(instance, columns[column]);
    return fields;
}

// Of a foreign key: "Key (customer)=(K-77)", or "FOREIGN KEY (`customer`)". SQLite does not tell.
std::u16string_view foreignKeyIn(std::u16string_view message) {
    constexpr std::u16string_view kMark = u"FOREIGN KEY (";
    // The names may keep their quotes, which are borders for `fieldsIn`. An empty result tells the
    // caller that the message names no column.
    const size_t begin = message.find(kMark);
    if (begin == message.npos)
        return message.find(u")=(") == message.npos ? std::u16string_view() : keyIn(message);
    const std::u16string_view names = message.substr(begin + kMark.size());
    return names.substr(0, names.find(u')'));
}

// The fields of a row that name other records, and were set in it.
std::u16string fieldsWithRecords(const RFInstance& instance, const RFUpdateError& error, CVTransaction& transaction) {
    const RFDataBuffer* const rows = instance.columns->buffer(error.buffer);
    if (!rows || !rows->isRowNumber(error.row))
        return {};
    // Row numbers in an error begin at 1, those in the buffer at 0.
    const RFRow& row = rows->row(error.row - 1);
    const std::vector<std::u16string> naming = ShrDbNamingColumns(transaction, instance.report->table->updateTable);
    std::u16string fields;
    for (int number = 1; number < instance.columns->count(); ++number) {
        const RFColumnDef& column = instance.columns->columns[size_t(number)];
        const std::u16string_view stored = column.databaseName;
        const std::u16string_view name = stored.substr(stored.rfind(u'.') + 1);
        // In a row that is not new, an item counts only if it has an original value, so it was
        // changed here. A null names no record.
        const bool isSet = (row.isNew() || row.hasOriginal(number)) && !rows->item(error.row - 1, number).isNull();
        // It is not known which of these fields is to blame, hence the "or" between them.
        if (isSet && !rfIsKey(column) && std::ranges::count(naming, name) > 0)
            fields += (fields.empty() ? u"" : u" or ") + rfColumnTitle(instance, column);
    }
    return fields;
}

std::optional<int> numberBehind(std::u16string_view message, std::u16string_view mark) {
    const size_t at = message.find(mark);
    if (at == message.npos)
        return std::nullopt;
    // `atoi` stops at the first character that is no digit: "20)" gives 20.
    return std::atoi(ShrToUtf8(message.substr(at + mark.size())).c_str());
}

// PostgreSQL tells how large a value may be, as "10^4" or "character varying(20)", and not which one is larger.
std::u16string tooLarge(const RFInstance& instance, const RFUpdateError& error) {
    const std::optional<int> digits = numberBehind(error.text, u"10^");
    const std::optional<int> letters = numberBehind(error.text, u"character varying(");
    const RFDataBuffer* const rows = instance.columns->buffer(error.buffer);
    if (!rows || !rows->isRowNumber(error.row) || !(digits || letters))
        return {};
    std::vector<std::u16string> fields;
    for (int column = 1; column < instance.columns->count(); ++column) {
        const RFValueView value = rows->item(error.row - 1, column);
        // With "10^4", 9999 still fits and 10000 does not. With "character varying(20)", 20
        // letters fit and 21 do not.
        const bool isTooLarge = digits ? rfIsNumeric(value.type) && std::abs(value.asNumber()) >= std::pow(10, *digits)
                                       : rfIsText(value.type) && std::ssize(value.text) > *letters;
        if (!value.isNull() && isTooLarge)
            fields.push_back(rfColumnTitle(instance, instance.columns->columns[size_t(column)]));
    }
    // With two candidates, naming one would be a guess. The empty result lets the caller try
    // something else.
    if (fields.size() != 1)
        return {};
    return fields[0] +
           (digits ? u" is too large: it has room for " + ShrIntegerText(*digits) + u" digits before the point."
                   : u" is too long: it has room for " + ShrIntegerText(*letters) + u" letters.");
}

// A value that an enumeration or a type of the database does not know. PostgreSQL quotes it, MariaDB names the column.
std::u16string notTaken(const RFInstance& instance, const RFUpdateError& error) {
    const RFDataBuffer* const rows = instance.columns->buffer(error.buffer);
    if (error.kind != ShrFailureKind::rule || error.rule != ShrDbRule::any || !rows || !rows->isRowNumber(error.row))
        return {};
    const std::u16string_view first = quoted(error.text, Which::first), last = quoted(error.text, Which::last);
    std::vector<std::u16string> found;
    for (int number = 1; number < instance.columns->count(); ++number) {
        const RFColumnDef& column = instance.columns->columns[size_t(number)];
        const std::u16string value = rows->item(error.row - 1, number).asText();
        const std::u16string_view stored = column.databaseName, name = stored.substr(stored.rfind(u'.') + 1);
        // Either the value is quoted, as in `invalid input value for enum mood: "blue"`, or the
        // column is, as in "Data truncated for column 'color' at row 1".
        if (!value.empty() && (value == last || name == first || name == last))
            found.push_back(rfColumnTitle(instance, column) + u" cannot be \"" + value + u"\".");
    }
    // If two fields hold the same value, it stays open which one was refused.
    return found.size() == 1 ? found[0] : std::u16string();
}

// What a rule's name, or the rule itself, says about columns. MariaDB names the table behind it, and PostgreSQL before.
std::u16string_view checkIn(std::u16string_view message) {
    return quoted(message, message.find(u'`') != message.npos ? Which::first : Which::last);
}

} // namespace

// Only a broken check rule gives a sentence. The rule's name serves to find the fields and is not
// repeated in it.
std::u16string rfReasonForStrangers(const RFInstance& instance, const RFUpdateError& error) {
    const std::u16string fields =
        error.rule == ShrDbRule::check ? fieldsIn(instance, checkIn(error.text), Named::rule) : std::u16string();
    return fields.empty() ? fields : fields + u" breaks a rule of the database.";
}

// The kind is judged before the rule, since a conflict, a lost connection, a lock or a duplicate
// can be explained without one.
std::u16string rfPlainReason(const RFInstance& instance, const RFUpdateError& error, CVTransaction* transaction) {
    if (error.kind == ShrFailureKind::conflict)
        return u"Somebody else changed or deleted it after it was read here.";
    if (error.kind == ShrFailureKind::disconnected)
        return u"The connection to the database was lost.";
    // Without a row there is no "it" to speak of, so such a lock goes on to the cases below.
    if (error.kind == ShrFailureKind::locked && error.row > 0)
        return u"Somebody else works on it for too long. Save again in a moment.";
    if (error.kind == ShrFailureKind::duplicate) {
        // In "Duplicate entry 'Anna-Rome' for key 'name_city'", the last quotes hold the key's
        // name. Taken as a rule, it is split at the underscore and gives both columns.
        const bool isKeysName = error.text.find(u'\'') != error.text.npos; // MariaDB's
        const std::u16string fields = fieldsIn(instance, keyIn(error.text), isKeysName ? Named::rule : Named::columns);
        return fields.empty() ? error.text : u"Another record has the same " + fields + u'.';
    }
    switch (error.rule) {
    case ShrDbRule::foreignKey: {
        // For a deleted row the direction is turned round: other rows refer to it.
        if (error.buffer == int(RFBufferKind::deleted))
            return u"Other records belong to it, so it cannot be deleted.";
        const std::u16string_view key = foreignKeyIn(error.text);
        // When the message names nothing, the row itself is searched, which takes a transaction to
        // ask for the naming columns. Without one, the empty key finds no field and the sentence
        // begins with "It belongs to".
        const std::u16string fields = key.empty() && transaction ? fieldsWithRecords(instance, error, *transaction)
                                                                 : fieldsIn(instance, key, Named::columns);
        return (fields.empty() ? u"It belongs to" : fields + u" names") + u" a record that does not exist.";
    }
    case ShrDbRule::notNull: {
        // The column comes first in quotes; PostgreSQL may name the table after it.
        const std::u16string fields = fieldsIn(instance, quoted(error.text, Which::first), Named::columns);
        return fields.empty() ? error.text : fields + u" must not be empty.";
    }
    case ShrDbRule::check: {
        const std::u16string_view name = checkIn(error.text);
        const std::u16string fields = fieldsIn(instance, name, Named::rule);
        return (fields.empty() ? u"It" : fields) + u" breaks the rule \"" + std::u16string(name) +
               u"\" of the database.";
    }
    default: {
        // Both searches answer only when exactly one field fits. Otherwise the message is shown as
        // it came.
        std::u16string reason = tooLarge(instance, error);
        if (reason.empty())
            reason = notTaken(instance, error);
        return reason.empty() ? error.text : reason;
    }
    }
}
