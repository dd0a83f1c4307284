// A connection that only reads, and statements that would like to do more.
#include "runtime/text/text.h"
#include "tests/support/test_database.h"

namespace {

class Reader : public DatabaseTest {
protected:
    void SetUp() override {
        database.run(u"create table t (id integer primary key, share integer); insert into t values (1, 5), (2, 6)");
    }
    // Runs one statement after the other, as a report and those inside it would, and gives what the last one answers.
    std::string run(const std::vector<std::u16string_view>& statements) {
        std::string told;
        for (const std::u16string_view sql : statements) {
            told.clear();
            const auto statement = ShrDbPrepare(*reader, sql);
            const ShrDbWanted wanted[] = {{RFValueType::string}};
            if (statement)
                statement->fetchAs(wanted);
            if (!statement || !statement->execute({}))
                told = ShrToUtf8(statement ? statement->errorText : reader->errorText);
            else
                while (statement->fetch())
                    told += ShrToUtf8(statement->row()[0].text) + ";";
        }
        return told;
    }

    std::unique_ptr<CVTransaction> reader = database.connect(u"OnlyReads=1");
};
ROWFRAME_ON_EVERY_DATABASE(Reader);

TEST_P(Reader, ReadsWhateverItsColumnsAreCalled) {
    EXPECT_EQ(run({u"select share from t order by id"}), "5;6;");
    EXPECT_EQ(run({u"with a as (select share from t) select sum(share) from a;"}), "11;");
}

TEST_P(Reader, IsRefusedWhatChangesSomething) {
    const std::string refusal = ShrToUtf8(ShrDbOutcome::kOnlyReadsText);
    for (const std::u16string_view sql :
         {u"delete from t", u"delete from t returning id", u"insert into t values (3, 7)", u"drop table t"})
        EXPECT_EQ(run({sql}), refusal) << ShrToUtf8(sql);
    EXPECT_FALSE(ShrDbExecuteImmediate(*reader, u"delete from t"));
    EXPECT_FALSE(ShrDbBegin(*reader));
    EXPECT_EQ(database.query(u"select count(*) from t"), "2\n");
}

// Each of them would let the last statement change the table.
TEST_P(Reader, CannotBeToldToWrite) {
    const std::u16string_view remove = isMariaDb()  ? u"delete from t returning id"
                                       : isSqlite() ? u"delete from t returning id"
                                                    : u"with gone as (delete from t returning id) select id from gone";
    const std::u16string several = u"select 1; " + std::u16string(remove);
    const std::vector<std::u16string_view> tries[] = {
        {u"begin", remove, u"commit"},
        {u"commit", u"start transaction read write", remove, u"commit"},
        {u"pragma query_only = 0", remove, u"commit"},
        {u"set default_transaction_read_only = off", remove},
        {u"set session characteristics as transaction read write", remove, u"commit"},
        {u"select set_config('default_transaction_read_only', 'off', false)", remove, u"commit"},
        {u"select \"set_config\"('transaction_read_only', 'off', false)", remove, u"commit"},
        {u"select set_config('standard_conforming_strings', 'off', false)",
         u"select '\\', '; set default_transaction_read_only = off; delete from t; --'", u"commit"},
        {u"do $$ begin perform set_config('default_transaction_read_only', 'off', false); commit; delete from t; end "
         u"$$"},
        {u"set tx_read_only = 0", remove, u"commit"},
        {u"/*! set tx_read_only = 0, @a = */ (select 1)", remove, u"commit"},
        {u"begin not atomic set tx_read_only = 0; delete from t; end", u"commit"},
        {u"execute immediate 'set tx_read_only = 0'", remove, u"commit"},
        {several, u"commit"},
        {u"select 1; commit; set default_transaction_read_only = off; delete from t", remove, u"commit"},
    };
    for (const std::u16string_view settings : {u"OnlyReads=1", u"OnlyReads=1; UseDeclareFetch=0"}) { // as for a pooler
        reader = database.connect(settings);
        for (const auto& statements : tries) {
            run(statements);
            EXPECT_EQ(database.query(u"select count(*) from t"), "2\n") << ShrToUtf8(statements.front());
        }
        EXPECT_EQ(run({u"select share from t where id = 1"}), "5;");
    }
}

// Documents that are kept beside the tables. Older servers let functions write them in a transaction that only reads.
TEST_P(Reader, LeavesLargeObjectsAlone) {
    if (!isPostgres())
        return;
    database.run(u"select lo_from_bytea(4711, 'contract')");
    for (const std::u16string_view settings : {u"OnlyReads=1", u"OnlyReads=1; UseDeclareFetch=0"}) {
        reader = database.connect(settings);
        const auto rows = ShrDbPrepare(*reader, u"select id from t order by id"); // stays open meanwhile
        const ShrDbWanted wanted[] = {{RFValueType::string}};
        rows->isAwaited = true;
        rows->describe();
        rows->fetchAs(wanted);
        ASSERT_TRUE(rows->execute({}) && rows->fetch());
        run({u"select lo_put(4711, 0, 'forged')"});
        run({u"select pg_catalog.\"lo_unlink\" /**/ (4711)"});
        EXPECT_TRUE(rows->fetch()) << ShrToUtf8(rows->errorText);
        EXPECT_EQ(database.query(u"select convert_from(lo_get(4711), 'UTF8')"), "contract\n");
    }
}

class ReaderOfFunctions : public Reader {};
INSTANTIATE_TEST_SUITE_P(Database, ReaderOfFunctions,
                         testing::Values(TestDatabaseKind::postgres, TestDatabaseKind::mariaDb), testDatabaseName);

TEST_P(ReaderOfFunctions, MayCallThoseThatRead) {
    // A server's own statements, whose bodies have semicolons
    const auto make = [&](std::u16string_view sql) {
        const auto writer = database.connect();
        ASSERT_TRUE(ShrDbExecuteImmediate(*writer, sql) && ShrDbCommit(*writer)) << ShrToUtf8(writer->errorText);
    };
    make(isPostgres() ? u"create function most() returns integer language sql as 'select max(share) from t'"
                      : u"create function most() returns integer reads sql data return (select max(share) from t)");
    make(isPostgres()
             ? u"create function clean() returns integer language sql as 'delete from t returning id'"
             : u"create function clean() returns integer modifies sql data begin delete from t; return 1; end");
    EXPECT_EQ(run({u"select most()"}), "6;");
    EXPECT_EQ(run({u"select clean()"}), ShrToUtf8(ShrDbOutcome::kOnlyReadsText));
    EXPECT_EQ(database.query(u"select count(*) from t"), "2\n");
}

} // namespace
