/*
 * Keeps fixed tables of column types for each database and finds the row for a type's name. Small
 * constexpr builders fill in the fields that rows of one kind share; rows that fit no builder are
 * spelled out. For servers, the product picks the table and the name must match exactly. SQLite
 * goes another way: its declarations are free words, so the first row whose word occurs in them is
 * taken. Results refer to rows in these tables, which live as long as the program.
 */
#include "runtime/database/dialects/column_types.h"

#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Row = ShrDbColumnType;
using Oddity = ShrDbOddity;

// The wider types override declaredAs: int8 reaches 9223372036854775807 and oid 4294967295, both
// past the 2147483647 of a signed 32-bit integer.
constexpr Row whole(std::u16string_view name, CVColumnType declaredAs = CVColumnType::integer) {
    return {name, ShrDbType::number, declaredAs, ShrDbDigits::upToScale, ShrDbForm::integer};
}
// The form stays at its default, text, so that 0.10 need not pass through a binary fraction.
constexpr Row decimal(std::u16string_view name) {
    return {name, ShrDbType::number, CVColumnType::decimal, ShrDbDigits::upToScale};
}
// Single precision has to be known as such: 0.1 kept in 32 bits and widened to 64 reads
// 0.10000000149011612.
constexpr Row single(std::u16string_view name) {
    return {name, ShrDbType::number, CVColumnType::real, ShrDbDigits::single, ShrDbForm::single};
}
constexpr Row twofold(std::u16string_view name, ShrDbForm form = ShrDbForm::number, Oddity oddity = Oddity::none) {
    return {name, ShrDbType::number, CVColumnType::number, ShrDbDigits::twofold, form, oddity};
}
constexpr Row flag(std::u16string_view name, ShrDbForm form = ShrDbForm::text) {
    return {name, ShrDbType::flag, CVColumnType::integer, ShrDbDigits::all, form, Oddity::flag};
}
constexpr Row text(std::u16string_view name, Oddity oddity = Oddity::none) {
    return {.name = name, .oddity = oddity};
}
// 32 hexadecimal digits and 4 hyphens make 36, the same for every column.
constexpr Row uuid(std::u16string_view name) {
    constexpr uint32_t kLength = 36;
    return {.name = name, .form = ShrDbForm::capitals, .length = kLength};
}
constexpr Row longText(std::u16string_view name) {
    return {name, ShrDbType::longText, CVColumnType::longText};
}
constexpr Row bytes(std::u16string_view name, Oddity oddity = Oddity::none) {
    return {name, ShrDbType::binary, CVColumnType::binary, ShrDbDigits::all, ShrDbForm::bytes, oddity};
}
constexpr Row date(std::u16string_view name) {
    return {name, ShrDbType::date, CVColumnType::date, ShrDbDigits::upToScale, ShrDbForm::date};
}
// Unlike dates and moments, a time keeps the default form, text: MariaDB's times can go past a
// day, like 25:00:00.
constexpr Row time(std::u16string_view name) {
    return {name, ShrDbType::time, CVColumnType::time};
}
// Types marked with followsClocks are shown in the session's time zone, so the same stored value
// reads differently under another zone.
constexpr Row moment(std::u16string_view name, Oddity oddity = Oddity::none) {
    return {name, ShrDbType::datetime, CVColumnType::datetime, ShrDbDigits::upToScale, ShrDbForm::moment, oddity};
}

// Lists, ranges, enumerations and types of the database's own come as texts: it reads them again as it writes them.
constexpr Row kPostgres[] = {
    whole(u"int2"),
    whole(u"int4"),
    whole(u"int8", CVColumnType::decimal),
    whole(u"oid", CVColumnType::unsignedInteger),
    decimal(u"numeric"),
    single(u"float4"),
    twofold(u"float8"),
    twofold(u"money", ShrDbForm::money, Oddity::money),
    flag(u"bool"),
    text(u"char", Oddity::padded),
    text(u"bpchar", Oddity::padded),
    text(u"varchar"),
    text(u"text"),
    text(u"name"),
    text(u"bit"),
    text(u"varbit"),
    uuid(u"uuid"),
    text(u"inet"),
    text(u"cidr"),
    text(u"macaddr"),
    text(u"interval"),
    text(u"timetz"),
    text(u"jsonb"),
    text(u"json", Oddity::withoutEquality),
    text(u"jsonpath", Oddity::withoutEquality),
    text(u"xml", Oddity::withoutEquality),
    text(u"citext", Oddity::withoutEquality), // capitals are the same to it
    text(u"point", Oddity::withoutEquality),
    text(u"polygon", Oddity::withoutEquality),
    text(u"path", Oddity::withoutEquality), // this and the next two are equal when their sizes are
    text(u"box", Oddity::withoutEquality),
    text(u"circle", Oddity::withoutEquality),
    text(u"record", Oddity::withoutEquality),
    text(u"unknown"), // so its driver calls most of these
    bytes(u"bytea"),
    date(u"date"),
    time(u"time"),
    moment(u"timestamp"),
    moment(u"timestamp without time zone"),
    moment(u"timestamptz", Oddity::followsClocks),
};

// MySQL uses this table as well. "bit field" is no type of the server but a name for bit columns
// of more than one bit: bit(1) is a number here, bit(8) is bytes.
constexpr Row kMariaDb[] = {
    whole(u"tinyint"),
    whole(u"smallint"),
    whole(u"mediumint"),
    whole(u"int"),
    whole(u"integer"),
    whole(u"bigint", CVColumnType::decimal),
    whole(u"year"),
    decimal(u"decimal"),
    single(u"float"),
    twofold(u"double"),
    {u"bit", ShrDbType::number, CVColumnType::integer, ShrDbDigits::all, ShrDbForm::integer, Oddity::bit},
    bytes(u"bit field", Oddity::bitField), // of several bits
    text(u"char", Oddity::padded),
    text(u"varchar"),
    text(u"tinytext"),
    text(u"text"),
    text(u"mediumtext"),
    text(u"longtext"),
    text(u"enum"),
    text(u"set"),
    text(u"uuid"),
    text(u"inet4"),
    text(u"inet6"),
    bytes(u"binary"),
    bytes(u"varbinary"),
    bytes(u"tinyblob"),
    bytes(u"blob"),
    bytes(u"mediumblob"),
    bytes(u"longblob"),
    bytes(u"geometry"),
    date(u"date"),
    time(u"time"),
    moment(u"datetime"),
    moment(u"timestamp", Oddity::followsClocks),
};

// The first word that a declaration holds decides. Every column keeps whatever comes.
constexpr ShrDbDigits kAnyNumber = ShrDbDigits::twofoldOrWhole;
// The largest 64-bit integer, 9223372036854775807, has 19 digits.
constexpr uint32_t kDigitsOfInteger = 19;
// The order of the rows decides, not that of the words in a declaration. DATETIME must stand
// before DATE and TIMESTAMP before TIME, as the longer words contain the shorter ones. INT comes
// first, so FLOATING POINT is found there and not at FLOA. The last row takes whatever is left and
// has to stay last.
constexpr Row kSqlite[] = {
    {.name = u"INT",
     .type = ShrDbType::number,
     .declaredAs = CVColumnType::decimal,
     .digits = kAnyNumber,
     .length = kDigitsOfInteger},
    {u"CHAR", ShrDbType::looseText, CVColumnType::text},
    {u"CLOB", ShrDbType::looseText, CVColumnType::text},
    {u"TEXT", ShrDbType::looseText, CVColumnType::text},
    {u"BLOB", ShrDbType::binary, CVColumnType::binary},
    {u"REAL", ShrDbType::number, CVColumnType::number, ShrDbDigits::twofold},
    {u"FLOA", ShrDbType::number, CVColumnType::number, ShrDbDigits::twofold},
    {u"DOUB", ShrDbType::number, CVColumnType::number, ShrDbDigits::twofold},
    {u"DATETIME", ShrDbType::datetime, CVColumnType::datetime, kAnyNumber},
    {u"TIMESTAMP", ShrDbType::datetime, CVColumnType::datetime, kAnyNumber},
    {u"DATE", ShrDbType::date, CVColumnType::date, kAnyNumber},
    {u"TIME", ShrDbType::time, CVColumnType::time, kAnyNumber},
    {u"DEC", ShrDbType::number, {}, kAnyNumber},
    {u"NUMERIC", ShrDbType::number, {}, kAnyNumber},
    {u"NUMBER", ShrDbType::number, {}, kAnyNumber},
    {u"MONEY", ShrDbType::number, {}, kAnyNumber},
    {u"CURRENCY", ShrDbType::number, {}, kAnyNumber},
    {u"BOOL", ShrDbType::number, CVColumnType::decimal, kAnyNumber},
    {u"", ShrDbType::anything, {}, kAnyNumber}, // "create table ... as" makes NUM of dates, too
};
// SQLite converts nothing in a column without a type: the text 1.50 stays as it is, where a
// DECIMAL column makes it 1.5. So the digits keep their default, all, unlike in the last row of
// kSqlite.
constexpr Row kUndeclared = {.name = u"", .type = ShrDbType::anything, .declaredAs = {}};

// What the standard calls them.
constexpr Row kOthers[] = {
    whole(u"tinyint"),
    whole(u"smallint"),
    whole(u"integer"),
    whole(u"bigint", CVColumnType::decimal),
    {u"bit", ShrDbType::number, CVColumnType::integer, ShrDbDigits::all, ShrDbForm::integer, Oddity::bit},
    decimal(u"decimal"),
    single(u"real"),
    twofold(u"float"),
    twofold(u"money", ShrDbForm::money),
    text(u"char", Oddity::padded),
    text(u"varchar"),
    uuid(u"guid"),
    longText(u"long varchar"),
    bytes(u"binary"),
    date(u"date"),
    time(u"time"),
    moment(u"timestamp"),
};

std::span<const Row> typesOf(std::u16string_view product) {
    if (product == u"PostgreSQL")
        return kPostgres;
    // The span is named outright because two arrays of different lengths would decay to pointers
    // here and lose their lengths.
    return product == u"MariaDB" || product == u"MySQL" ? std::span<const Row>(kMariaDb) : kOthers;
}

} // namespace

// Capitals matter in both arguments. The pointer leads into a static table: nobody frees it, and
// it stays valid.
const ShrDbColumnType* ShrDbFindColumnType(std::u16string_view product, std::u16string_view name) {
    const std::span<const Row> types = typesOf(product);
    const auto found = std::ranges::find(types, name, &Row::name);
    return found == types.end() ? nullptr : &*found;
}

const ShrDbColumnType& ShrSqliteColumnType(std::u16string_view declaration) {
    // The table's words are in capitals and find minds the case: varchar(20) becomes VARCHAR(20),
    // which holds CHAR and so gives a loose text.
    const std::u16string words = ShrUpper(declaration);
    // The result of find_if is dereferenced without a test for the end, so kSqlite needs a row
    // that fits every declaration. Both branches are rows in static storage, so the reference
    // outlives this call.
    return words.empty()
               ? kUndeclared
               : *std::ranges::find_if(kSqlite, [&](const Row& type) { return words.find(type.name) != words.npos; });
}
