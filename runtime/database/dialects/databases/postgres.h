// PostgreSQL: its types, its dialect, and the habits of its driver.
#pragma once

#include "runtime/database/dialects/databases/types.h"

namespace ShrDatabases {

// Lists, ranges, enumerations and types of the database's own come as texts: it reads them again as it writes them.
constexpr Row kPostgresTypes[] = {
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

// The blanks at both ends belong to the list: a word searched for with a blank on each side is
// found whole, so " null " does not match inside "notnull". The blank at the end of the first line
// matters as well, since the compiler joins the two literals and "current_schema" and "freeze"
// would become one word. New words go in lower case, like the others.
constexpr std::u16string_view kReservedByPostgres =
    u" asymmetric authorization binary collation concurrently current_catalog current_role current_schema "
    u"freeze ilike isnull lateral notnull only returning similar tablesample variadic verbose ";

// Where a query finds its table by to_regclass, an unknown name becomes null and matches nothing,
// without an error. cancelQuery returns a statement and cancels nothing itself: for backend 4711
// it gives "select pg_cancel_backend(4711)", for another connection to send. identityQuery uses
// currval, which knows its own session's numbers alone, so it must follow the INSERT on the same
// connection. countOnQuery raises a sequence and never lowers it: with 120 as the highest value
// and 100 as the last number it sets 120; with 150 as the last number it changes nothing and gives
// null.
constexpr Dialect kPostgres = {
    .product = u"PostgreSQL",
    .types = kPostgresTypes,
    .lock = u"FOR UPDATE",
    .firstRows = u"limit ",
    .longestName = 63,
    .backslash = Dialect::Backslash::escapeString,
    .bytes = Dialect::Bytes::quotedText,
    .comparesLongTexts = true,
    .hasSavepoints = true,
    .calls = Dialect::Calls::selectOrCall,
    .returning = Dialect::Returning::always,
    .rowsOfInsert = 5000,
    .hasWordDefault = true,
    .flags = Dialect::Flags::texts,
    .lacksEquality = true,
    .guessesTypes = true,
    .refusesTypeless = true,
    .refusesStrangeTexts = true,
    .takesBatches = true,
    .batchesNewPlans = true,
    .keepsWholeResults = true,
    .driverCancels = true,
    .takesSeveral = true,
    .beginsWork = u"reset default_transaction_read_only", // to what the server wants
    .endsWork = u"set default_transaction_read_only = on",
    .letsFunctionsWrite = true,
    .emptyStatement = u";",
    .detailsMark = u"DETAIL:",
    .cancelQuery = u"select 'select pg_cancel_backend(' || pg_backend_pid() || ')'",
    .sessionQuery = u"select 1 from pg_stat_activity where pid = {}",
    .lockTimeout = u"set lock_timeout = '{}s'",
    .usualLockTimeout = u"select set_config('lock_timeout', '50s', false) where current_setting('lock_timeout') = '0'",
    .timeZone = u"select set_config('timezone', '{}', false) from pg_settings where name = 'TimeZone' and "
                u"source in ('default', 'configuration file', 'command line')",
    .otherClocksQuery =
        u"select attname, case when source in ('default', 'configuration file', 'command line') then 0 else 1 end "
        u"from pg_attribute, pg_settings where name = 'TimeZone' and attrelid = to_regclass({'table name'}) and "
        u"atttypid = 'timestamptz'::regtype and (cast(to_timestamp(1767225600) as timestamp) <> cast(? as timestamp) "
        u"or cast(to_timestamp(1782864000) as timestamp) <> cast(? as timestamp))",
    .reservedWords = kReservedByPostgres,
    .exactly = u" collate \"C\"",
    .exactlyPadded = u" collate \"C\"",
    .asMoney = {u"cast(cast(", u" as numeric) as money)"},
    .asZoned = {u"cast(cast(", u" as text) as timestamptz)"},
    .momentsQuery = u"select {keys}extract(epoch from {column}) from {table} where {column} between "
                    u"to_timestamp({from}) and to_timestamp({to})",
    .importLock = u"select pg_advisory_xact_lock(hashtext('import into ' || {'table name'}))",
    // A sequence that no column owns stands in the default alone.
    .identityQuery =
        u"select currval(coalesce(pg_get_serial_sequence({'table name'}, {'column'}), (select "
        u"replace(substring(pg_get_expr(adbin, adrelid) from 'nextval[(]''(.*)''::regclass'), '''''', '''') from "
        u"pg_attrdef join pg_attribute on attrelid = adrelid and attnum = adnum where "
        u"adrelid = to_regclass({'table name'}) and attname = {'column'})))",
    .countOnQuery =
        u"select case when not has_sequence_privilege(owned, 'usage') or not has_sequence_privilege(owned, 'update') "
        u"then 0 when highest > coalesce(pg_sequence_last_value(owned), 0) then setval(owned, highest) end from "
        u"(select cast(pg_get_serial_sequence({'table name'}, {'column'}) as regclass) as owned, "
        u"cast(max({column}) as bigint) as highest from {table}) as told where owned is not null",
    .dependantsQuery = u"select 1 from pg_constraint where confrelid = to_regclass({'table name'}) and confdeltype in "
                       u"('c', 'n', 'd')",
    .filledColumnsQuery =
        u"select attname, case when to_jsonb(a)->>'attgenerated' <> '' then 'always' when attnotnull or typnotnull "
        u"then 'when null' else 'when left out' end from pg_attribute a join pg_type t on t.oid = atttypid where "
        u"attrelid = to_regclass({'table name'}) and attnum > 0 and (atthasdef or to_jsonb(a)->>'attidentity' <> '' "
        u"or typdefault is not null) union all select attname, 'respelled' from pg_attribute join pg_type t on t.oid "
        u"= atttypid where attrelid = to_regclass({'table name'}) and attnum > 0 and typcategory not in ('S', 'N', "
        u"'D', 'B', 'E') and typname <> 'bytea' union all select null, case when triggers then 'keys too' else "
        u"'always' end from (select relkind <> 'r' or relhasrules as others, exists (select 1 from pg_trigger where "
        u"tgrelid = c.oid and not tgisinternal) as triggers from pg_class c where oid = to_regclass({'table name'})) "
        u"told where others or triggers",
    // As JSON: servers before 12 have no such field.
    .columnsQuery =
        u"select attname, case b.typtype when 'c' then 'record' else b.typname end, "
        u"information_schema._pg_char_max_length(base, modifier), case b.typname "
        u"when 'money' then scale(0::money::numeric) "
        u"when 'numeric' then information_schema._pg_numeric_scale(base, modifier) "
        u"else information_schema._pg_datetime_precision(base, modifier) end, "
        u"case when to_jsonb(a)->>'attgenerated' <> '' then 1 else 0 end, "
        u"case when b.typcategory = 'S' then cast(attnotnull or t.typnotnull as integer) when b.typcategory in ('A', "
        u"'B', 'C', 'D', 'E', 'G', 'I', 'N', 'R', 'T') or b.typname in ('bit', 'uuid', 'json', 'jsonb', 'jsonpath', "
        u"'macaddr', 'macaddr8', 'pg_lsn') then 2 else 0 end, "
        u"case when (select to_jsonb(c)->>'collisdeterministic' from pg_collation c where c.oid = attcollation) = "
        u"'false' then 1 else 0 end "
        u"from pg_attribute a join pg_type t on t.oid = atttypid, information_schema._pg_truetypid(a, t) base, "
        u"information_schema._pg_truetypmod(a, t) modifier, pg_type b where attrelid = to_regclass({'table name'}) "
        u"and attnum > 0 and not attisdropped and b.oid = base",
    .keysQuery = u"select attname from pg_constraint join pg_attribute on attrelid = conrelid and attnum = any(conkey) "
                 u"where conrelid = to_regclass({'table name'}) and contype in ('p', 'u', 'f')",
    .listsQuery =
        u"select attname, 'cast(? as ' || quote_ident(nspname) || '.' || quote_ident(list.typname) || ')' from "
        u"pg_attribute join pg_type one on one.oid = atttypid join pg_type list on list.oid = one.typarray join "
        u"pg_namespace space on space.oid = list.typnamespace where attrelid = to_regclass({'table name'}) and "
        u"attnum > 0",
    .jsonColumnsQuery =
        u"select attname from pg_attribute where attrelid = to_regclass({'table name'}) and atttypid in "
        u"('json'::regtype, 'jsonb'::regtype)",
    .repeatedTimeQuery = u"select 1 from (select ?::timestamptz as moment) told, "
                         u"(values (interval '1 hour'), (interval '30 minutes')) shift(size) where "
                         u"moment::timestamp in ((moment - size)::timestamp, (moment + size)::timestamp)",
    .skippedTimeQuery = u"select 1 from (select cast(? as text) as told) given "
                        u"where told::timestamptz::timestamp <> told::timestamp",
    .moneyQuery = u"select cast(cast(number as money) as text) from (select cast(? as numeric) as number) told "
                  u"where cast(cast(number as money) as numeric) = number",
    .procedureQuery =
        u"select 1 from pg_proc p join pg_namespace n on n.oid = p.pronamespace where p.prokind = 'p' and "
        u"p.proname = {'table'} and (n.nspname = {'schema'} or pg_function_is_visible(p.oid))",
    .heldQuery =
        u"select attname, case when typname in ('int2', 'int4', 'int8') then 'whole' when typcategory = 'N' then "
        u"'numbers' when typname = 'date' then 'dates' when typname in ('timestamp', 'timestamptz') then 'moments' "
        u"when typcategory = 'S' then 'texts' when typname = 'time' then 'times' when typname = 'bool' then 'flags' "
        u"end from pg_attribute join pg_type t on t.oid = atttypid where attrelid = to_regclass({'table name'}) and "
        u"attnum > 0 and not attisdropped order by attnum",
    .takenQuery =
        u"select one.typname, case when own.typcategory = 'A' then 'list' when rngsubtype is not null then 'range' "
        u"end from pg_prepared_statements s, unnest(parameter_types) with ordinality as given (type, place) join "
        u"pg_type own on own.oid = type left join pg_range on rngtypid = type join pg_type one on one.oid = case when "
        u"own.typcategory = 'A' then own.typelem else coalesce(rngsubtype, type) end where s.name = "
        u"'rowframe_select' order by place",
    .uniqueKeysQuery =
        u"select cast(indexrelid as text), attname from pg_index join pg_attribute on attrelid = indrelid "
        u"and attnum = any(indkey) where indrelid = to_regclass({'table name'}) and indisunique and "
        u"indpred is null and indexprs is null order by 1",
    .setFunctionQuery = u"select proname from pg_proc where proname = {'table'} and proretset limit 1",
    .viewQuery = u"select pg_get_viewdef(oid) from pg_class where oid = to_regclass({'table name'}) and relkind in "
                 u"('v', 'm')"};

} // namespace ShrDatabases
