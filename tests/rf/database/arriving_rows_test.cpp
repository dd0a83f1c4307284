// What the window shows of a retrieve that takes its time.
#include "tests/rf/editing/form.h"
#include "tests/support/test_database.h"

#include <thread>

class ArrivingRows : public DatabaseTest {};
INSTANTIATE_TEST_SUITE_P(Database, ArrivingRows, testing::Values(TestDatabaseKind::sqlite), testDatabaseName);

TEST_P(ArrivingRows, AreFollowedByTheView) {
    database.run(u"create table t (id integer); insert into t values (1), (2), (3)");
    std::u16string text = formOf({{"id", "long"}}, "");
    text.insert(text.find(u") column(band"), u" retrieve=\"select id from t order by id\"");
    Form form(text);
    const auto transaction = database.connect();
    form.report->rowframe->SetTransaction(transaction.get());

    const auto inkIn = [&](int row) {
        int count = 0;
        for (int x = 2; x < 80; ++x)
            for (int y = 20 * row + 1; y < 20 * row + 19; ++y)
                count += form.control().window()->picture().pixel({x, y}) != kWhite;
        return count;
    };
    std::string seen;
    form.during = [&](int event, const int64_t*) {
        if (event != RF_RETRIEVE_ROW)
            return;
        seen += inkIn(1) > 0 ? inkIn(2) > 0 ? "2 " : "1 " : "0 ";
        std::this_thread::sleep_for(std::chrono::milliseconds(60));
    };
    EXPECT_EQ(form.report->rowframe->Retrieve(true), 3);
    EXPECT_EQ(seen, "1 2 2 ");
}
