/*
 * Writes names and values into SQL text the way a given dialect reads them. Names are split into
 * parts at their dots, and each part is then written plain or in quotes, in the case in which the
 * database stored it. Values go through appendLiteral, which hands them to the writer for their
 * type; false means that the dialect has no literal for the value, and then nothing has been added
 * to the text. The free functions below turn moments, lists and bytes into text, partly for these
 * writers.
 */
#include "runtime/database/dialects/sql_writer.h"

#include "runtime/database/dialects/exact_values.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

// Words that cannot be names without quotes in one database or another.
constexpr std::u16string_view kReservedWords =
    u" add all alter analyse analyze and any array as asc begin between both by case cast check collate "
    u"column commit constraint create cross current_date current_time current_timestamp current_user "
    u"cursor database default deferrable delete desc distinct do drop else end except exec execute exists "
    u"false fetch for foreign from full function grant group groups having in index initially inner insert "
    u"intersect into is join key leading left like limit localtime localtimestamp natural not null offset "
    u"on option or order outer overlaps placing primary procedure rank references right rollback row rows "
    u"schema select session_user set some symmetric table then to trailing transaction trigger true union "
    u"unique update user using values view when where window with ";

// Everything beyond ASCII counts as a letter here, including both halves of surrogate pairs.
bool beginsName(char16_t c) {
    return ShrIsLetter(c) || c == u'_' || c >= 0x80;
}

bool isPlainName(std::u16string_view name) {
    if (name.empty() || !beginsName(name.front()))
        return false;
    return std::all_of(name.begin(), name.end(),
                       [](char16_t c) { return beginsName(c) || ShrIsDigit(c) || c == u'$'; });
}

bool isReserved(std::u16string_view name, const ShrSqlDialect& dialect) {
    // The spaces make whole words match, so "inne" is not found in "inner". That is why the lists
    // need a space at both ends too.
    const std::u16string word = u" " + ShrLower(name) + u" ";
    return kReservedWords.find(word) != kReservedWords.npos ||
           dialect.reservedWords.find(word) != dialect.reservedWords.npos;
}

// Zero means that the character opens no quoted name.
char16_t closingQuote(char16_t c) {
    switch (c) {
    case u'"':
    case u'`':
        return c;
    case u'[':
        return u']';
    default:
        return 0;
    }
}

void appendQuoted(std::u16string& sql, std::u16string_view text, char16_t open, char16_t close) {
    sql += open;
    for (char16_t c : text) {
        sql += c;
        // Doubling the closing quote keeps the name from ending early: a]b becomes [a]]b]. An
        // opening bracket inside needs no doubling.
        if (c == close)
            sql += c;
    }
    sql += close;
}

void appendAscii(std::u16string& sql, std::string_view text) {
    sql.append(text.begin(), text.end());
}

// Numbers beyond 32 bits carry an exponent, which makes them approximate numbers in every database.
void appendNumber(std::u16string& sql, double number) {
    char text[kNumberTextSize];
    if (std::fabs(number) <= 2147483647) {
        appendAscii(sql, {text, rfWriteNumber(text, number)});
        return;
    }
    // 3000000000 is written as "3e+09" and leaves here as "3.0e+9". The exponent is positive for
    // numbers of this size, so the two characters skipped behind the mantissa are "e+", followed
    // by any leading zeros.
    const auto written = std::to_chars(text, text + sizeof text, number, std::chars_format::scientific);
    const std::string_view whole(text, written.ptr - text);
    const size_t exponent = whole.find('e');
    const std::string_view mantissa = whole.substr(0, exponent);
    appendAscii(sql, mantissa);
    if (mantissa.find('.') == std::string_view::npos)
        appendAscii(sql, ".0");
    appendAscii(sql, "e+");
    appendAscii(sql, whole.substr(whole.find_first_not_of('0', exponent + 2)));
}

char hexDigit(int value) {
    return "0123456789ABCDEF"[value];
}

int hexValue(char16_t c) {
    if (ShrIsDigit(c))
        return c - u'0';
    if (c >= u'a' && c <= u'f')
        return c - u'a' + 10;
    if (c >= u'A' && c <= u'F')
        return c - u'A' + 10;
    return -1;
}

} // namespace

// Splits at dots outside quotes: my."a.b" gives the parts my and a.b, the second one marked as
// quoted. There is at least one part, even for an empty name, so callers may use back() without a
// test.
std::vector<ShrSqlNamePart> ShrSqlSplitName(std::u16string_view name) {
    std::vector<ShrSqlNamePart> parts(1);
    for (size_t i = 0; i < name.size(); ++i) {
        ShrSqlNamePart& part = parts.back();
        // A quote opens a quoted part just at its start; later in the word it is an ordinary
        // character.
        const char16_t close = part.text.empty() ? closingQuote(name[i]) : 0;
        if (close) {
            part.isQuoted = true;
            // A doubled closing quote stands for one: the first is added and the increment steps
            // over the second. A single one ends the quotes, and without one the rest of the name
            // belongs to the part.
            for (++i; i < name.size(); ++i) {
                if (name[i] != close)
                    part.text += name[i];
                else if (i + 1 < name.size() && name[i + 1] == close)
                    part.text += name[i++];
                else
                    break;
            }
        } else if (name[i] == u'.') {
            parts.emplace_back();
        } else {
            part.text += name[i];
        }
    }
    return parts;
}

std::u16string ShrSqlWriter::name(std::u16string_view name) const {
    std::u16string sql;
    for (const ShrSqlNamePart& part : ShrSqlSplitName(name)) {
        if (!sql.empty())
            sql += u'.';
        appendPart(sql, part);
    }
    return sql;
}

std::u16string ShrSqlWriter::lastName(std::u16string_view name) const {
    std::u16string sql;
    appendPart(sql, ShrSqlSplitName(name).back());
    return sql;
}

// A word that nobody quoted names what the database stored in a case of its own.
std::u16string ShrSqlWriter::storedName(const ShrSqlNamePart& part) const {
    // Quoted names, and names that the writer always quotes, reach the database with their case
    // unchanged. The same goes for words that could not stand without quotes.
    if (!part.isQuoted && !m_quotesEveryName && isPlainName(part.text)) {
        if (m_nameCase == ShrSqlNameCase::lower)
            return ShrLower(part.text);
        if (m_nameCase == ShrSqlNameCase::upper)
            return ShrUpper(part.text);
    }
    return part.text;
}

// The way back from storedName: gives a name that can be passed to this writer again and still
// means the stored one. With upper case storage, ORDERS stays plain, but Orders gets quotes, since
// it would turn into ORDERS without them. Reserved words need no care here, because appendPart
// quotes them when it writes.
std::u16string ShrSqlWriter::spelled(std::u16string_view stored) const {
    const std::u16string name(stored);
    if (isPlainName(name) && storedName({name}) == name)
        return name;
    std::u16string quoted;
    appendQuoted(quoted, name, u'"', u'"');
    return quoted;
}

// Quotes stop the database from changing the case, so an unquoted word that needs them, such as a
// reserved one, is first put into its stored case. Otherwise Order would name something else than
// the user meant. A quote set in m_quote goes before those of the dialect.
void ShrSqlWriter::appendPart(std::u16string& sql, const ShrSqlNamePart& part) const {
    if (isPlainName(part.text) && !part.isQuoted && !m_quotesEveryName && !isReserved(part.text, m_dialect))
        sql += part.text;
    else if (m_quote)
        appendQuoted(sql, storedName(part), m_quote, m_quote == u'[' ? u']' : m_quote);
    else
        appendQuoted(sql, storedName(part), m_dialect.quotes[0], m_dialect.quotes[1]);
}

// Compares the last part alone; a schema in front is ignored.
bool ShrSqlWriter::isNameOf(std::u16string_view name, std::u16string_view stored) const {
    const std::u16string ours = storedName(ShrSqlSplitName(name).back());
    // A plain word of mixed case shows whether this writer changes case at all. If it comes back
    // unchanged, the case of a name says nothing certain about the stored one, and the comparison
    // ignores it.
    const bool ignoresCase = storedName({u"aB"}) == u"aB";
    return ignoresCase ? ShrEqualsIgnoringCase(ours, stored) : ours == stored;
}

// Places with an apostrophe become text literals and hold stored names, as needed to search a
// catalog; the others become names in SQL. For the table my.orders, {table} gives the name with
// its schema and {'table'} the literal 'orders'. {'schema'} is an empty literal when the table
// names none.
std::u16string ShrSqlWriter::fill(std::u16string_view query, std::u16string_view table,
                                  std::u16string_view column) const {
    const std::vector<ShrSqlNamePart> parts = ShrSqlSplitName(table);
    const std::pair<std::u16string_view, std::u16string> places[] = {
        {u"{table}", name(table)},
        {u"{column}", lastName(column)},
        {u"{'table name'}", name(table)},
        {u"{'table'}", storedName(parts.back())},
        {u"{'schema'}", parts.size() > 1 ? storedName(parts[parts.size() - 2]) : std::u16string()},
        {u"{'column'}", storedName(ShrSqlSplitName(column).back())},
    };
    std::u16string sql;
    // What was filled in is not searched again, because just the query is consumed. A name that
    // contains "{column}" therefore stays as it is.
    while (!query.empty()) {
        const auto place = std::find_if(std::begin(places), std::end(places),
                                        [&](const auto& entry) { return query.starts_with(entry.first); });
        if (place == std::end(places)) {
            sql += query.front();
            query.remove_prefix(1);
            continue;
        }
        if (place->first[1] != u'\'')
            sql += place->second;
        else
            appendText(sql, place->second);
        query.remove_prefix(place->first.size());
    }
    return sql;
}

// The order of the tests matters: null comes before any look at the type, and moments come before
// isText, so they are written as moments even when that flag is set.
bool ShrSqlWriter::appendLiteral(std::u16string& sql, const ShrDbBind& bind) const {
    const RFValueView& value = bind.value;
    if (value.isNull()) {
        sql += u"NULL";
        return true;
    }
    if (rfIsText(value.type))
        return bind.isHexadecimal ? appendBytes(sql, value.text) : appendText(sql, value.text);
    if (rfIsDateTime(value.type))
        return appendDateTime(sql, bind);
    // Some columns keep all digits of a number only when it arrives as text, so it gets quotes
    // here.
    if (bind.isText)
        return appendText(sql, value.asText());

    switch (value.type) {
    case RFValueType::number:
        appendNumber(sql, value.number);
        return true;
    case RFValueType::real:
        // Large values take the path with the exponent, as doubles do; smaller ones keep the short
        // text of a float.
        if (std::fabs(value.real) > 2147483647.0f)
            appendNumber(sql, rfWiden(value.real));
        else
            sql += value.asText();
        return true;
    case RFValueType::decimal:
    case RFValueType::longInteger:
    case RFValueType::unsignedLong:
        // Written digit by digit from the exact value, since a detour over double could lose the
        // last ones.
        sql += value.asText();
        return true;
    default:
        return false;
    }
}

bool ShrSqlWriter::appendText(std::u16string& sql, std::u16string_view text) const {
    using Backslash = ShrSqlDialect::Backslash;
    // Neither a zero character nor half a surrogate pair can be carried in a literal. This is
    // decided before anything is appended, so the caller can go on with the same text.
    if (text.find(u'\0') != text.npos || !ShrDbIsWholeText(text))
        return false;
    const bool hasBackslash = text.find(u'\\') != text.npos;
    // Dialects differ just in how they read backslashes, so a text without one is written plainly,
    // even where the rule is unknown.
    const Backslash backslash = hasBackslash ? m_dialect.backslash : Backslash::plain;
    switch (backslash) {
    case Backslash::unknown:
        return false;
    case Backslash::hexadecimal:
        // Hexadecimal digits avoid the question whether the server treats a backslash as an
        // escape.
        sql += u"_utf8mb4 x'" + ShrHexFromBytes(ShrToUtf8(text)) + u"'";
        return true;
    case Backslash::escapeString:
        sql += u'E';
        break;
    case Backslash::plain:
        if (m_dialect.marksUnicode && std::any_of(text.begin(), text.end(), [](char16_t c) { return c >= 0x80; }))
            sql += u'N';
        break;
    }
    sql += u'\'';
    for (char16_t c : text) {
        sql += c;
        // An apostrophe is doubled in either form: it's becomes 'it''s'. A backslash is doubled
        // just behind the E, so a\b becomes E'a\\b'.
        if (c == u'\'' || (c == u'\\' && backslash == Backslash::escapeString))
            sql += c;
    }
    sql += u'\'';
    return true;
}

bool ShrSqlWriter::appendBytes(std::u16string& sql, std::u16string_view hexadecimal) const {
    // Decoding and encoding again checks the digits and brings them into one form: "0xab" and "AB"
    // both give AB, without the prefix.
    const auto bytes = ShrBytesFromHex(hexadecimal);
    if (!bytes)
        return false;
    const std::u16string digits = ShrHexFromBytes(*bytes);
    switch (m_dialect.bytes) {
    case ShrSqlDialect::Bytes::quotedX:
        sql += u"x'" + digits + u"'";
        break;
    case ShrSqlDialect::Bytes::prefix0x:
        sql += u"0x" + digits;
        break;
    case ShrSqlDialect::Bytes::quotedText:
        // The backslash is itself subject to the rule of the dialect, so the text goes through
        // appendText, which may also refuse it.
        return appendText(sql, u"\\x" + digits);
    case ShrSqlDialect::Bytes::hexToRaw:
        sql += u"hextoraw('" + digits + u"')";
        break;
    }
    return true;
}

bool ShrSqlWriter::appendDateTime(std::u16string& sql, const ShrDbBind& bind) const {
    const std::u16string text = ShrDateTimeToText(bind);
    // The ODBC escapes below have no place for a time zone, so a moment with one is written as
    // plain quoted text.
    if (m_dialect.hasPlainDates || bind.hasZone) {
        sql += u"'" + text + u"'";
        return true;
    }
    switch (bind.value.type) {
    case RFValueType::date:
        sql += u"{d '" + text + u"'}";
        return true;
    case RFValueType::time:
        sql += u"{t '" + text + u"'}";
        return true;
    default:
        sql += u"{ts '" + text + u"'}";
        return true;
    }
}

std::u16string ShrDateTimeToText(const RFValueView& value) {
    char text[40];
    char* end = text;
    // Writes a fixed width from right to left, with zeros in front: 7 with a count of 2 gives
    // "07". The longest text, with date, time and six digits of a second, has 26 characters and
    // fits the buffer.
    const auto digits = [&end](int number, int count) {
        for (int i = count - 1; i >= 0; --i, number /= 10)
            end[i] = char('0' + number % 10);
        end += count;
    };
    const RFDateTime& moment = value.dateTime;
    if (value.type != RFValueType::time) {
        digits(moment.year(), 4);
        *end++ = '-';
        // Months count from zero in RFDateTime.
        digits(moment.month + 1, 2);
        *end++ = '-';
        digits(moment.day, 2);
    }
    if (value.type == RFValueType::date)
        return std::u16string(text, end);
    if (value.type == RFValueType::datetime)
        *end++ = ' ';
    // A moment without a time is written as midnight when the type asks for one.
    const bool hasTime = moment.hasTime();
    digits(hasTime ? moment.hour : 0, 2);
    *end++ = ':';
    digits(hasTime ? moment.minute : 0, 2);
    *end++ = ':';
    digits(hasTime ? moment.second : 0, 2);
    if (hasTime && moment.microseconds > 0) {
        *end++ = '.';
        // Whole milliseconds get three digits, all else six: 120000 gives ".120" and 120500 gives
        // ".120500".
        if (moment.microseconds % 1000 == 0)
            digits(moment.microseconds / 1000, 3);
        else
            digits(moment.microseconds, 6);
    }
    return std::u16string(text, end);
}

std::u16string ShrDateTimeToText(const ShrDbBind& bind) {
    return ShrDateTimeToText(bind.value) + (bind.hasZone ? rfZoneText(bind.value.dateTime) : u"");
}

std::u16string ShrDbTextOf(const ShrDbBind& bind) {
    return rfIsDateTime(bind.value.type) ? ShrDateTimeToText(bind) : bind.value.asText();
}

// Adds one element to a list in braces; the first call opens the brace, and closing it is left to
// the caller. NULL stands without quotes, so the text "NULL", which gets them, remains a text.
void ShrDbAppendToList(std::u16string& list, const ShrDbBind& bind) {
    list += list.empty() ? u'{' : u',';
    if (bind.value.isNull()) {
        list += u"NULL";
        return;
    }
    list += u'"';
    for (const char16_t c : ShrDbTextOf(bind))
        list.append(c == u'"' || c == u'\\', u'\\') += c;
    list += u'"';
}

// The prefix is optional. An odd number of digits or a character that is no digit gives nullopt,
// while an empty text gives empty bytes.
std::optional<std::string> ShrBytesFromHex(std::u16string_view text) {
    if (text.starts_with(u"0x") || text.starts_with(u"0X"))
        text.remove_prefix(2);
    if (text.size() % 2 != 0)
        return std::nullopt;
    std::string bytes;
    bytes.reserve(text.size() / 2);
    for (size_t i = 0; i < text.size(); i += 2) {
        const int high = hexValue(text[i]);
        const int low = hexValue(text[i + 1]);
        if (high < 0 || low < 0)
            return std::nullopt;
        bytes += char(high * 16 + low);
    }
    return bytes;
}

std::u16string ShrHexFromBytes(std::string_view bytes) {
    std::u16string text;
    text.reserve(bytes.size() * 2);
    for (char byte : bytes) {
        // Without the cast, a signed char from 0x80 on would be negative and so would the index
        // into the digits.
        text += hexDigit(uint8_t(byte) >> 4);
        text += hexDigit(uint8_t(byte) & 15);
    }
    return text;
}

// ShrBytesFromHex reads this back, as it skips the prefix. Empty bytes become an empty text and
// not a bare "0x".
std::u16string ShrTextOfBytes(std::string_view bytes) {
    return bytes.empty() ? std::u16string() : u"0x" + ShrHexFromBytes(bytes);
}
