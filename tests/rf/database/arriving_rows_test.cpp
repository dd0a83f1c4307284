// What the window shows of a retrieve that takes its time.
#include "tests/rf/editing/form.h"
#include "tests/support/test_database.h"

#include <thread>

// Looks at a form while its rows arrive from the database, when it is closed before the last one,
// and when a row is read anew under typed text. Each test lends the fixture's transaction to a
// form over three ids, and follows the retrieve by the events that the form passes to during and
// collects in heard.
class ArrivingRows : public DatabaseTest {
protected:
    void SetUp() override {
        database.run(u"create table t (id integer); insert into t values (1), (2), (3)");
        transaction = database.connect();
    }
    static std::u16string definition(std::u16string_view more = {}) {
        std::u16string text = formOf({{"id", "long"}}, "");
        // The place is before the closing parenthesis, so the additions still belong to the table.
        return text.insert(text.find(u") column(band"),
                           u" retrieve=\"select id from t order by id\" " + std::u16string(more));
    }

    std::unique_ptr<CVTransaction> transaction;
};
INSTANTIATE_TEST_SUITE_P(Database, ArrivingRows, testing::Values(TestDatabaseKind::sqlite), testDatabaseName);

TEST_P(ArrivingRows, AreFollowedByTheView) {
    Form form(definition());
    form.instance->report->SetTransaction(transaction.get());

    // Row n is searched from y = 20n + 1 to 20n + 18, which is 21 to 38 for row 1, so lines on its
    // edges do not count.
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
        // The picture is read before the pause, so each entry tells what was painted when the row
        // was announced.
        seen += inkIn(1) > 0 ? inkIn(2) > 0 ? "2 " : "1 " : "0 ";
        std::this_thread::sleep_for(std::chrono::milliseconds(60));
    };
    EXPECT_EQ(form.instance->report->Retrieve(true), 3);
    EXPECT_EQ(seen, "1 2 2 ");
}

TEST_P(ArrivingRows, ThatNobodyWaitsForAnyLongerEndTheRetrieve) {
    Form form(definition(u"retrieve.asneeded=yes"));
    form.instance->report->SetTransaction(transaction.get());
    // Two rows of this height are enough for the view, so the retrieve stops before the third and
    // is still open when the window goes.
    form.modify(u"rowframe.detail.height=150");
    EXPECT_EQ(form.instance->report->Retrieve(), 2);
    form.heard.clear();
    // The host may be as quick to destroy it.
    form.during = [&](int event, const int64_t*) {
        // This destroys the window again from inside its own destruction, and the end may still be
        // heard once only.
        if (event == RF_RETRIEVE_END)
            rfDestroyWindow(form.window);
    };
    rfDestroyWindow(form.window);
    EXPECT_EQ(std::ranges::count(form.heard, int(RF_RETRIEVE_END)), 1);
}

TEST_P(ArrivingRows, OfAReselectTakeThePlaceOfTypedText) {
    std::u16string text = definition(u"update=\"t\"");
    const std::u16string_view name = u"name=id dbname=\"id\" ";
    Form form(text.insert(text.find(name) + name.size(), u"key=yes "));
    form.instance->report->SetTransaction(transaction.get());
    EXPECT_EQ(form.instance->report->Retrieve(), 3);
    form.click(cell(1, 1));
    form.type(u"77");
    EXPECT_NE(form.edited(), "1");
    // The typed 77 is still in the editor, so it has to be dropped there, or accepting the text
    // would write it over the row.
    EXPECT_EQ(form.instance->report->ReselectRow(1), 1);
    EXPECT_EQ(form.edited(), "1");
    EXPECT_EQ(form.send(RFM_ACCEPTTEXT), 1);
    EXPECT_EQ(form.item(1, 1), "1");
}
