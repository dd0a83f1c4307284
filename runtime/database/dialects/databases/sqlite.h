// SQLite: its types, its dialect, and how it behaves.
#pragma once

#include "runtime/database/dialects/databases/types.h"

namespace ShrDatabases {

// The first word that a declaration holds decides. Every column keeps whatever comes.
constexpr ShrDbDigits kAnyNumber = ShrDbDigits::twofoldOrWhole;
// The largest integer that SQLite stores, 9223372036854775807, has 19 digits. A declaration such
// as INTEGER names no length, so the row for INT brings this one.
constexpr uint32_t kDigitsOfInteger = 19;
// The order of the rows is part of the rule, as several words can stand in one declaration.
// DATETIME holds DATE and TIME, and TIMESTAMP holds TIME, so the longer words must come before the
// shorter ones; with TIME first, a TIMESTAMP would lose its day. INT leads as it does in SQLite's
// own rules for affinity: BIGINT is found by it, but so is "FLOATING POINT", because of the end of
// "POINT". The row of type anything takes what no word above has matched, NUM for one, and must
// stay last.
constexpr Row kSqliteTypes[] = {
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
// For a column that has no declared type at all, as an expression like count(*) in a select.
// Nothing can be concluded about its values beforehand. Unlike the last row of kSqliteTypes it
// names no digits and keeps the default of Row.
constexpr Row kSqliteUndeclared = {.name = u"", .type = ShrDbType::anything, .declaredAs = {}};

// Each word stands between two blanks, also the first and the last, so that a search for a word
// with its blanks finds it whole: "null" is not found in "isnull" or "notnull". A word added at
// either end needs its outer blank, too.
constexpr std::u16string_view kReservedBySqlite = u" autoincrement escape isnull nothing notnull raise returning ";

constexpr Dialect kSqlite = {
    .product = u"SQLite",
    .types = kStandardTypes, // by which ODBC tells them; kSqliteTypes are those of its own driver
    .firstRows = u"limit ",
    .backslash = Dialect::Backslash::plain,
    .comparesLongTexts = true,
    .hasPlainDates = true,
    .hasSavepoints = true,
    .calls = Dialect::Calls::none,
    .returning = Dialect::Returning::early,
    .returningSince = 335,
    .rowsOfInsert = 100,
    .columnsTakeAll = true,
    .readersBlockWriters = true,
    .reservedWords = kReservedBySqlite,
    .exactly = u" collate binary",
    .exactlyPadded = u" collate binary",
    .asMoment = {u"julianday(", u")"},
    .identityQuery = u"select {column} from {table} where rowid = last_insert_rowid()",
    .dependantsQuery =
        u"select 1 from pragma_foreign_keys on_, pragma_table_list m, pragma_foreign_key_list(m.name, "
        u"m.schema) f where on_.foreign_keys and m.type = 'table' and f.\"table\" = {'table'} collate nocase and "
        u"{'schema'} in ('', m.schema) and "
        u"f.on_delete not in ('NO ACTION', 'RESTRICT')",
    // Triggers are only looked for in the main file: in a table of another one, any column may be filled in.
    .filledColumnsQuery =
        u"select name, case when hidden > 1 then 'always' when \"notnull\" then 'when null' else 'when left out' end "
        u"from pragma_table_xinfo({'table'}, nullif({'schema'}, '')) where hidden > 1 or dflt_value is not null union "
        u"all select null, 'always' where not exists (select 1 from main.sqlite_master where type = 'table' and name "
        u"= {'table'} collate nocase and {'schema'} in ('', 'main')) union all select null, 'keys too' from (select "
        u"type, tbl_name from main.sqlite_master union all select type, tbl_name from sqlite_temp_master) where type "
        u"= 'trigger' and tbl_name = {'table'} collate nocase",
    .columnsQuery = u"select name, case when type like 'bool%' then 'bool' else '' end, nullif(cast(substr(type, "
                    u"instr(type, '(') + 1) as integer), 0), null, hidden "
                    u"in (2, 3), \"notnull\", 0 from pragma_table_xinfo({'table'}, "
                    u"nullif({'schema'}, ''))",
    .keysQuery =
        u"select name from pragma_table_info({'table'}, nullif({'schema'}, '')) where pk union select "
        u"\"from\" from pragma_foreign_key_list({'table'}, nullif({'schema'}, '')) union select c.name from "
        u"pragma_index_list({'table'}, nullif({'schema'}, '')) i, pragma_index_info(i.name, nullif({'schema'}, "
        u"'')) c where i.\"unique\"",
    .jsonColumnsQuery =
        u"select name from pragma_table_info({'table'}, nullif({'schema'}, '')) where type like 'json%'",
    .untypedColumnsQuery =
        u"select name from pragma_table_info({'table'}, nullif({'schema'}, '')) where type in ('', 'NUM')",
    .plainDaysQuery = u"select sum(isPlain) * 2 > count(*) from (select length({column}) = 10 as isPlain from {table} "
                      u"where {column} like '____-__-__%' limit 100)",
    .heldQuery =
        u"select name, case when type like 'bool%' then 'flags' when type like '%int%' then 'whole' when type like "
        u"'%dec%' or type like '%num%' or type like '%real%' or type like '%floa%' or type like '%doub%' then "
        u"'numbers' when type "
        u"like "
        u"'datetime%' or type like 'timestamp%' then 'moments' when type like 'date%' then 'dates' when type like "
        u"'%char%' or type like '%text%' then 'texts' when type like 'time%' then 'times' end from "
        u"pragma_table_xinfo({'table'}, nullif({'schema'}, '')) where hidden <> 1 order by cid",
    .uniqueKeysQuery = u"select i.name, c.name from pragma_index_list({'table'}, nullif({'schema'}, '')) i, "
                       u"pragma_index_info(i.name, "
                       u"nullif({'schema'}, '')) c where i.\"unique\" and not i.partial and not exists (select 1 from "
                       u"pragma_index_info(i.name, nullif({'schema'}, '')) where name is null) order by 1",
    .viewQuery =
        u"select case when schema in ('main', 'temp') then (select sql from (select type, name, sql from "
        u"sqlite_temp_master union all select type, name, sql from main.sqlite_master) m where type = 'view' and "
        u"m.name = l.name) end from pragma_table_list({'table'}) l where type = 'view' and {'schema'} in ('', "
        u"schema)"};

} // namespace ShrDatabases
