#include "runtime/database/dialects/dialect.h"

#include <algorithm>
#include <iterator>

namespace {

using Dialect = ShrSqlDialect;

// Beside the words that no database takes for names (sql_writer.cpp).
constexpr std::u16string_view kReservedBySqlite = u" autoincrement escape isnull nothing notnull raise returning ";
constexpr std::u16string_view kReservedByPostgres =
    u" asymmetric authorization binary collation concurrently current_catalog current_role current_schema "
    u"freeze ilike isnull lateral notnull only returning similar tablesample variadic verbose ";
constexpr std::u16string_view kReservedByMariaDb =
    u" abort accessible asensitive before bigint binary blob call cascade change char character condition "
    u"continue convert current_role databases day_hour day_microsecond day_minute day_second dec decimal "
    u"declare delayed delete_domain_id describe deterministic distinctrow div do_domain_ids double dual each "
    u"elseif enclosed escaped exit explain float float4 float8 force fulltext high_priority hour_microsecond "
    u"hour_minute hour_second if ignore ignore_domain_ids infile inout insensitive int int1 int2 int3 int4 "
    u"int8 integer interval iterate keys kill leave linear lines load lock long longblob longtext loop "
    u"low_priority master_demote_to_replica master_demote_to_slave master_ssl_verify_server_cert match "
    u"maxvalue mediumblob mediumint mediumtext middleint minute_microsecond minute_second mod modifies "
    u"no_write_to_binlog numeric optimize optionally out outfile over page_checksum parse_vcol_expr partition "
    u"portion precision purge range read read_write reads real recursive ref_system_id regexp release rename "
    u"repeat replace require resignal restrict return returning revoke rlike row_number schemas "
    u"second_microsecond sensitive separator show signal smallint spatial specific sql sql_big_result "
    u"sql_buffer_result sql_cache sql_calc_found_rows sql_no_cache sql_small_result sqlexception sqlstate "
    u"sqlwarning ssl starting stats_auto_recalc stats_persistent stats_sample_pages straight_join terminated "
    u"tinyblob tinyint tinytext undo unlock unsigned usage use utc_date utc_time utc_timestamp varbinary "
    u"varchar varcharacter varying while write xor year_month zerofill ";

constexpr Dialect likeMariaDb(std::u16string_view product) {
    return {
        .product = product,
        .quotes = u"``",
        .backslash = Dialect::Backslash::hexadecimal,
        .comparesLongTexts = true,
        .hasSavepoints = true,
        .calls = Dialect::Calls::callByPlace,
        .returning = product == u"MariaDB" ? Dialect::Returning::withValues : Dialect::Returning::none,
        .returningSince = 1005,
        .jsonIsText = product == u"MariaDB",
        .callsBlockOthers = true,
        .locksRows = true,
        .keepsView = true,
        .countsChangesOnly = true,
        .flags = Dialect::Flags::bytes,
        .speaksUtf8 = true,
        .bindsTexts = true,
        .hasLimit = true,
        .takesBatches = true,
        .endsWithCount = true,
        .warnsOfErrors = true,
        // A server that is not strict cuts texts and numbers to fit. What others have saved is seen in the middle of
        // work, too, as on other databases; only logs of plain statements refuse that.
        .firstStatement =
            product == u"MariaDB"
                ? u"set character_set_client = utf8mb4, character_set_connection = utf8mb4, "
                  u"character_set_results = utf8mb4, "
                  u"sql_mode = concat_ws(',', nullif(@@sql_mode, ''), 'STRICT_ALL_TABLES'), tx_isolation = "
                  u"if(@@tx_isolation = 'REPEATABLE-READ' and @@binlog_format <> 'STATEMENT', 'READ-COMMITTED', "
                  u"@@tx_isolation)"
                : u"set character_set_client = utf8mb4, character_set_connection = utf8mb4, "
                  u"character_set_results = utf8mb4, "
                  u"sql_mode = concat_ws(',', nullif(@@sql_mode, ''), 'STRICT_ALL_TABLES')",
        .beginsWork = product == u"MariaDB" ? u"set autocommit = 0, tx_read_only = 0"
                                            : u"set autocommit = 0, transaction_read_only = 0",
        .endsWork = product == u"MariaDB" ? u"set autocommit = 1, tx_read_only = 1"
                                          : u"set autocommit = 1, transaction_read_only = 1",
        .beginsByCommand = true,
        .workQuery = product == u"MariaDB" ? u"select @@in_transaction" : u"",
        .warningsQuery = u"show warnings",
        .misreadWarning = u"Truncated incorrect",
        .checkingStatement = u"prepare checked from ",
        .cancelQuery = u"select concat('kill query ', connection_id())",
        .lockTimeout = u"set innodb_lock_wait_timeout = {}, lock_wait_timeout = {}",
        .timeZone = u"set time_zone = if(@@session.time_zone = @@global.time_zone and "
                    u"convert_tz('2000-01-01', '+00:00', '{}') is not null, '{}', @@session.time_zone)",
        .takesOffsets = true,
        .otherClocksQuery =
            u"select column_name, if(@@session.time_zone = @@global.time_zone, 0, 1) from information_schema.columns "
            u"where data_type = 'timestamp' and table_name = {'table'} and table_schema = coalesce(nullif({'schema'}, "
            u"''), database()) and (from_unixtime(1767225600) <> ? or from_unixtime(1782864000) <> ?)",
        .reservedWords = kReservedByMariaDb,
        .defaultRow = u"( ) VALUES ( )",
        .asReal = u" as float)",
        .exactly = product == u"MariaDB" ? u" collate utf8mb4_nopad_bin" : u" collate utf8mb4_0900_bin",
        .exactlyPadded = u" collate utf8mb4_bin",
        .momentsQuery = u"select {keys}unix_timestamp({column}) from {table} where {column} between "
                        u"from_unixtime({from}) and from_unixtime({to})",
        .identityQuery = u"select last_insert_id() from information_schema.columns where extra = 'auto_increment' and "
                         u"column_name = {'column'} and table_name = {'table'} and table_schema = "
                         u"coalesce(nullif({'schema'}, ''), database())",
        .dependantsQuery = u"select 1 from information_schema.referential_constraints where delete_rule not in "
                           u"('RESTRICT', 'NO ACTION') and referenced_table_name = {'table'} and "
                           u"constraint_schema = coalesce(nullif({'schema'}, ''), database())",
        .lastingQuery = u"select 1 from information_schema.tables join information_schema.engines using (engine) where "
                        u"transactions <> 'YES' and table_name = {'table'} and table_schema = "
                        u"coalesce(nullif({'schema'}, ''), database())",
        .keptViewQuery = product == u"MariaDB"
                             ? u"select 1 from dual where @@tx_isolation = 'REPEATABLE-READ'"
                             : u"select 1 from dual where @@transaction_isolation = 'REPEATABLE-READ'",
        // Triggers are shown to those alone who may make them.
        .filledColumnsQuery =
            u"select column_name, if(extra like '%on update%' or extra like '%GENERATED', 'always', if(is_nullable = "
            u"'NO', 'when null', 'when left out')) from information_schema.columns where table_name = {'table'} and "
            u"table_schema = coalesce(nullif({'schema'}, ''), database()) and (extra <> '' or coalesce(column_default, "
            u"'NULL') <> 'NULL') union all select column_name, 'respelled' from information_schema.columns where "
            u"data_type in ('enum', 'set', 'year', 'uuid', 'inet4', 'inet6') and table_name = {'table'} and "
            u"table_schema = coalesce(nullif({'schema'}, ''), database()) union all select null, 'keys too' from "
            u"(select concat('''', replace(current_user(), '@', '''@'''), '''') as me) one where exists (select 1 from "
            u"information_schema.triggers where event_object_table = {'table'} and event_object_schema = "
            u"coalesce(nullif({'schema'}, ''), database())) or exists (select 1 from information_schema.views where "
            u"table_name = {'table'} and table_schema = coalesce(nullif({'schema'}, ''), database())) or "
            u"(current_user() <> '@' and not exists (select 1 from information_schema.user_privileges where "
            u"privilege_type = 'TRIGGER' and grantee = me) and not exists (select 1 from "
            u"information_schema.schema_privileges where privilege_type = 'TRIGGER' and grantee = me and "
            u"coalesce(nullif({'schema'}, ''), database()) like table_schema) and not exists (select 1 from "
            u"information_schema.table_privileges where privilege_type = 'TRIGGER' and grantee = me and table_schema = "
            u"coalesce(nullif({'schema'}, ''), database()) and table_name = {'table'}))",
        .columnsQuery =
            u"select column_name, if(data_type = 'bit' and numeric_precision > 1, 'bit field', data_type), "
            u"if(data_type like '%text', null, character_maximum_length), coalesce(numeric_scale, datetime_precision, "
            u"if(data_type = 'date', 0, null)), if(is_generated = 'ALWAYS', 1, 0), "
            u"case when data_type like '%char' or data_type like '%text' then is_nullable = 'NO' when data_type in "
            u"('set', 'binary') or data_type like '%blob' or column_type like 'enum%''''%' then 0 else 2 end, "
            u"if(collation_name like '%nopad_bin' or collation_name is null, 0, 1) from information_schema.columns "
            u"where table_name = {'table'} and table_schema = coalesce(nullif({'schema'}, ''), database())",
        .keysQuery = u"select column_name from information_schema.key_column_usage where table_name = {'table'} and "
                     u"table_schema = coalesce(nullif({'schema'}, ''), database())",
        .jsonColumnsQuery =
            u"select column_name from information_schema.columns c join information_schema.check_constraints k on "
            u"k.constraint_schema = c.table_schema and k.table_name = c.table_name where check_clause = "
            u"concat('json_valid(`', column_name, '`)') and c.table_name = {'table'} and c.table_schema = "
            u"coalesce(nullif({'schema'}, ''), database())",
        .beginsShortWork = u"set @usual_time = @@max_statement_time, max_statement_time = 1",
        .endsShortWork = u"set max_statement_time = @usual_time",
        .longTimeQuery = u"select 1 from {table} where {column} not between '00:00:00' and '23:59:59.999999' limit 1",
        .repeatedTimeQuery = u"select 1 from (select unix_timestamp(?) as moment) as told where "
                             u"from_unixtime(moment) in (from_unixtime(moment - 3600), from_unixtime(moment + 3600))",
        .parametersQuery = u"select parameter_name from information_schema.parameters where specific_name = {'table'} "
                           u"and specific_schema = coalesce(nullif({'schema'}, ''), database()) and "
                           u"ordinal_position > 0 order by ordinal_position",
        .heldQuery =
            u"select column_name, case when column_type = 'tinyint(1)' then 'flags' when data_type like '%int' then "
            u"'whole' when numeric_precision is not null then 'numbers' when data_type = 'date' then 'dates' when "
            u"data_type in ('datetime', 'timestamp') then 'moments' when "
            u"character_maximum_length is not null then 'texts' when data_type = 'time' then 'times' end from "
            u"information_schema.columns where table_name = {'table'} and table_schema = coalesce(nullif({'schema'}, "
            u"''), database()) order by ordinal_position",
        .uniqueKeysQuery =
            u"select index_name, column_name from information_schema.statistics where non_unique = 0 and "
            u"table_name = {'table'} and table_schema = coalesce(nullif({'schema'}, ''), database()) "
            u"order by 1",
        .viewQuery = u"select view_definition from information_schema.views where table_name = {'table'} and "
                     u"table_schema = coalesce(nullif({'schema'}, ''), database())"};
}

constexpr Dialect kDialects[] = {
    {.product = u"SQLite",
     .backslash = Dialect::Backslash::plain,
     .hasPlainDates = true,
     .hasSavepoints = true,
     .calls = Dialect::Calls::none,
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
         u"schema)"},
    {.product = u"PostgreSQL",
     .backslash = Dialect::Backslash::escapeString,
     .bytes = Dialect::Bytes::quotedText,
     .comparesLongTexts = true,
     .hasSavepoints = true,
     .calls = Dialect::Calls::selectOrCall,
     .returning = Dialect::Returning::always,
     .locksRows = true,
     .flags = Dialect::Flags::texts,
     .lacksEquality = true,
     .guessesTypes = true,
     .refusesTypeless = true,
     .hasLimit = true,
     .refusesStrangeTexts = true,
     .takesBatches = true,
     .batchesNewPlans = true,
     .keepsWholeResults = true,
     .beginsWork = u"reset default_transaction_read_only", // to what the server wants
     .endsWork = u"set default_transaction_read_only = on",
     .emptyStatement = u";",
     .detailsMark = u"DETAIL:",
     .cancelQuery = u"select 'select pg_cancel_backend(' || pg_backend_pid() || ')'",
     .driverCancels = true,
     .lockTimeout = u"set lock_timeout = '{}s'",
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
     .keysQuery =
         u"select attname from pg_constraint join pg_attribute on attrelid = conrelid and attnum = any(conkey) "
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
                  u"('v', 'm')"},
    likeMariaDb(u"MySQL"),
    likeMariaDb(u"MariaDB"),
    {.product = u"Microsoft SQL Server",
     .quotes = u"[]",
     .backslash = Dialect::Backslash::plain,
     .bytes = Dialect::Bytes::prefix0x,
     .marksUnicode = true,
     .calls = Dialect::Calls::execute,
     .identityQuery = u"select @@identity"},
    {.product = u"Oracle",
     .backslash = Dialect::Backslash::plain,
     .bytes = Dialect::Bytes::hexToRaw,
     .hasSavepoints = true,
     .releasesSavepoints = false,
     .locksRows = true},
    {.product = u""},
};

} // namespace

const ShrSqlDialect& ShrSqlDialectOf(std::u16string_view product) {
    return *std::find_if(std::begin(kDialects), std::end(kDialects),
                         [&](const Dialect& dialect) { return product.starts_with(dialect.product); });
}
