// MariaDB and MySQL: their types, their dialects, and the habits of their drivers.
#pragma once

#include "runtime/database/dialects/databases/types.h"

namespace ShrDatabases {

// The names are those that columnsQuery gives in its second column, so a change in one needs the
// same change in the other. Two of them are made there: bit(8) has a numeric_precision above 1 and
// becomes "bit field", which comes as bytes, while bit(1) stays "bit", a number; tinyint(1)
// becomes "bool", here a whole number like any tinyint. The others are the server's own data_type.
// As this is a constexpr array in a header, each source file that includes it has its own copy:
// compare rows by their names, not by their addresses.
constexpr Row kMariaDbTypes[] = {
    whole(u"tinyint"),
    whole(u"bool"),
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

// Small letters, with a space before and behind each word, the first and the last included: a
// search for " int " then finds int itself, not int1 or interval. Adjacent literals are joined
// with nothing between them, so each line has to end in a space; otherwise condition and continue
// would become one word. This is not all that the servers reserve: select, from and table are not
// in it. Both dialects share the list, so a word that only one server reserves, like MariaDB's
// delete_domain_id, counts for the other as well.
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

// Both dialects get the same names, as either server can be reached through a driver made for the
// other. The ODBC drivers need entries of their own, since maodbc does not contain mariadb, nor
// myodbc mysql. All are in small letters and string views compare letter by letter, so a driver's
// name must be in small letters, too, before it is held against these.
constexpr std::u16string_view kMariaDbDrivers[] = {u"mariadb", u"maodbc", u"mysql", u"myodbc"};

// Only the exact text MariaDB takes that server's side of each choice; any other product gets
// MySQL's side. Outside of work a session commits each statement and may only read; beginsWork
// turns both around and endsWork turns them back. Switching autocommit on commits whatever is
// still open, so work that is to be dropped must be rolled back before endsWork. beginsShortWork
// keeps the usual limit in @usual_time for endsShortWork: run twice in a row, it would keep its
// own 1 and lose the usual one. importLock and importUnlock must build the same text, or the lock
// stays held.
constexpr Dialect likeMariaDb(std::u16string_view product) {
    // C++ wants these initializers in the order in which Dialect declares its members. In
    // filledColumnsQuery a column can give two rows: an enum that is not null and has a default
    // gives "when null" and "respelled". The row with a null name and "keys too" stands for the
    // whole table: it comes for a view, for a table with triggers, and also when the user lacks
    // the right to see triggers, since none being listed proves nothing then. The grantee is
    // compared in its quoted form, so me@% has to become 'me'@'%' first.
    return {
        .product = product,
        .types = kMariaDbTypes,
        .quotes = u"``",
        .lock = u"FOR UPDATE",
        .firstRows = u"limit ",
        .backslash = Dialect::Backslash::hexadecimal,
        .comparesLongTexts = true,
        .hasSavepoints = true,
        .calls = Dialect::Calls::callByPlace,
        .returning = product == u"MariaDB" ? Dialect::Returning::withValues : Dialect::Returning::none,
        .returningSince = 1005,
        .rowsOfInsert = 5000,
        .hasWordDefault = true,
        .jsonIsText = product == u"MariaDB",
        .callsBlockOthers = true,
        .keepsView = true,
        .flags = Dialect::Flags::bytes,
        .bindsTexts = true,
        .driverNames = kMariaDbDrivers,
        .foundRowsOption = 2,
        .countsChangesOnly = true,
        .needsUtf8 = true,
        .readsTooFar = true,
        .hidesNoDay = true,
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
        .sessionQuery = u"select 1 from information_schema.processlist where id = {}",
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
        .importLock = u"select get_lock(md5(concat(database(), ' ', {'schema'}, ' ', {'table'})), 3600)",
        .importUnlock = u"select release_lock(md5(concat(database(), ' ', {'schema'}, ' ', {'table'})))",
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
            u"select column_name, if(data_type = 'bit' and numeric_precision > 1, 'bit field', "
            u"if(column_type = 'tinyint(1)', 'bool', data_type)), "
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

// The collation in exactly counts blanks at the end, as the nopad one of MariaDB does: 'a' and 'a
// ' differ, while utf8mb4_bin in exactlyPadded takes them as equal. The session keeps the
// isolation that it had. Under REPEATABLE-READ a transaction goes on seeing what its first read
// saw, and keptViewQuery gives a row just then. The variables are called transaction_isolation and
// transaction_read_only on this side and have tx_ names on the other, so a change to one of these
// statements has to be made in both spellings.
constexpr Dialect kMySql = likeMariaDb(u"MySQL");
// MariaDB stores json as a longtext with a check, so jsonColumnsQuery looks for that check: its
// clause must be json_valid of the column and nothing more, and a check that joins this with
// another condition does not count. timeZone changes the zone only while the session still has the
// global one, so a zone chosen at login stays; convert_tz gives null for a zone that the server
// does not know, which also leaves things as they are. otherClocksQuery compares two moments 181
// days apart, so that zones which agree in winter but not in summer are told apart.
constexpr Dialect kMariaDb = likeMariaDb(u"MariaDB");

} // namespace ShrDatabases
