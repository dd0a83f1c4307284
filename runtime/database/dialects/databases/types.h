// The words in which each database lists the types of its columns.
#pragma once

#include "runtime/database/dialects/dialect.h"

namespace ShrDatabases {

using Dialect = ShrSqlDialect;
using Row = ShrDbColumnType;
using Oddity = ShrDbOddity;

// Builds a row at compile time from the driver's word for a type, as the functions below do, so
// that the tables spell out just what differs. The values are given by position and depend on the
// order of the fields in ShrDbColumnType. Types that outgrow a signed 32-bit integer need another
// declaredAs: bigint passes decimal, and oid, which reaches 4294967295, unsignedInteger.
constexpr Row whole(std::u16string_view name, CVColumnType declaredAs = CVColumnType::integer) {
    return {name, ShrDbType::number, declaredAs, ShrDbDigits::upToScale, ShrDbForm::integer};
}
// Names no form, unlike whole(): the integer form would not suit a value with a fraction such as
// 12.50.
constexpr Row decimal(std::u16string_view name) {
    return {name, ShrDbType::number, CVColumnType::decimal, ShrDbDigits::upToScale};
}
// Kept apart from twofold() in digits and form, because 0.1 in four bytes is another number than
// 0.1 in eight.
constexpr Row single(std::u16string_view name) {
    return {name, ShrDbType::number, CVColumnType::real, ShrDbDigits::single, ShrDbForm::single};
}
// Money goes through here as well, with a form of its own; PostgreSQL's adds an oddity, the
// standard one does not.
constexpr Row twofold(std::u16string_view name, ShrDbForm form = ShrDbForm::number, Oddity oddity = Oddity::none) {
    return {name, ShrDbType::number, CVColumnType::number, ShrDbDigits::twofold, form, oddity};
}
// Sets Oddity::flag itself, so a caller can choose the form but no other oddity.
constexpr Row flag(std::u16string_view name, ShrDbForm form = ShrDbForm::text) {
    return {name, ShrDbType::flag, CVColumnType::integer, ShrDbDigits::all, form, Oddity::flag};
}
// Type, declaredAs, digits and form stay at the defaults of Row, so a change of those defaults
// changes each row made here.
constexpr Row text(std::u16string_view name, Oddity oddity = Oddity::none) {
    return {.name = name, .oddity = oddity};
}
// 36 characters are 32 hexadecimal digits and 4 hyphens. Type and declaredAs come from the
// defaults of Row, as in text().
constexpr Row uuid(std::u16string_view name) {
    constexpr uint32_t kLength = 36;
    return {.name = name, .form = ShrDbForm::capitals, .length = kLength};
}
// A type of its own, so that texts without a length can be told from those of text().
constexpr Row longText(std::u16string_view name) {
    return {name, ShrDbType::longText, CVColumnType::longText};
}
// Values by position allow no gap: the digits are named to reach the form and the oddity behind
// them.
constexpr Row bytes(std::u16string_view name, Oddity oddity = Oddity::none) {
    return {name, ShrDbType::binary, CVColumnType::binary, ShrDbDigits::all, ShrDbForm::bytes, oddity};
}
// Takes no oddity, and sets its form explicitly, which time() does not.
constexpr Row date(std::u16string_view name) {
    return {name, ShrDbType::date, CVColumnType::date, ShrDbDigits::upToScale, ShrDbForm::date};
}
// Digits and form stay at the defaults of Row. PostgreSQL's timetz does not come here but is
// listed as a text, which keeps its offset.
constexpr Row time(std::u16string_view name) {
    return {name, ShrDbType::time, CVColumnType::time};
}
// The oddity is there for types like timestamptz, whose values PostgreSQL shows by the time zone
// of the session: the same moment reads 12:00 in one and 14:00 in another.
constexpr Row moment(std::u16string_view name, Oddity oddity = Oddity::none) {
    return {name, ShrDbType::datetime, CVColumnType::datetime, ShrDbDigits::upToScale, ShrDbForm::moment, oddity};
}

// What the standard calls them.
constexpr Row kStandardTypes[] = {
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

} // namespace ShrDatabases
