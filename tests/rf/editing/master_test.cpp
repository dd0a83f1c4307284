// A list of customers, and the orders of the current one, as docs/hosts.md has them.
#include "tests/rf/editing/form.h"
#include "tests/support/test_database.h"

namespace {

TEST(MasterAndDetail, NoUserTakesACustomerAwayWhoseOrdersAreNotSaved) {
    const struct {
        const char *before, *keys;
        int rows; // there are three, and a fourth one in the table
    } cases[] = {
        {"", "Alt+D", 2}, {"Shift+Down", "Alt+D", 1}, {"Alt+A", "Ctrl+Z", 3},
        {"", "Alt+L", 4}, {"", "Alt+A", 4},           {"", "Alt+Q", 24},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.keys);
        TestDatabase database(TestDatabaseKind::sqlite);
        database.run(u"CREATE TABLE t (id INTEGER PRIMARY KEY); INSERT INTO t VALUES (1), (2), (3)");
        const auto transaction = database.connect();
        std::u16string definition = formOf({{"id", "long", "", "key=yes"}, {"name"}},
                                           button("load", 2, "header", 0) + button("drop", 10, "header", 60) +
                                               button("add", 11, "header", 120) + button("query", 18, "header", 180),
                                           "processing=1");
        // The text searched for must occur in what formOf writes, or insert throws
        // std::out_of_range.
        definition.insert(definition.find(u") column(band"), uR"(retrieve="SELECT id, 'x' FROM t" update="t")");
        HostedReport orders(formOf({{"product"}}, ""));
        Form customers(definition, 0, RF_EX_FORM_HABITS);
        int dropped = 0;
        // The orders guard the customers: a nonzero return code refuses the change of row while an
        // order is modified. Orders still modified once a change has happened are counted as lost,
        // so dropped must stay 0.
        customers.during = [&](int event, const int64_t*) {
            if (event == RF_ROW_FOCUS_CHANGING)
                rfSetRC(customers.window, orders.send(RFM_MODIFIEDCOUNT) > 0, nullptr);
            if (event == RF_ROW_FOCUS_CHANGED)
                dropped += int(orders.send(RFM_MODIFIEDCOUNT));
        };
        rfSetTrans(customers.window, transaction.get());
        rfRetrieve(customers.window, nullptr, 0);
        // Comes after the retrieval, so the list has three rows until Alt+L fetches the fourth.
        database.run(u"INSERT INTO t VALUES (4)");
        customers.press(each.before);
        // Counted after the first keys, which run while there are no orders yet. Where Alt+A has
        // made four rows, Ctrl+Z must at first leave four, and give three once the orders are
        // reset.
        const int rows = rfRowCount(customers.window, RF_PRIMARY);

        rfInsertRow(orders.window, 0);
        rfSetItemText(orders.window, 1, 1, u"pen");
        const auto press = [&] {
            // Of the cases, just Shift+Down starts with S. It selects two rows, and dropping them
            // asks first, so the answer is set up before the key; 3 - 2 leaves 1.
            if (*each.before == 'S')
                customers.inNextMessageBox([&] { customers.press("Alt+D"); });
            customers.press(each.keys);
        };
        press();
        EXPECT_EQ(rfRowCount(customers.window, RF_PRIMARY), rows);
        EXPECT_EQ(dropped, 0);
        orders.send(RFM_RESET);
        press();
        EXPECT_EQ(rfRowCount(customers.window, RF_PRIMARY), each.rows);
    }
}

} // namespace
