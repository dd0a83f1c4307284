// A table of people in a database, and a report on it.
#pragma once

#include "include/rowframe/dialogs.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/rowframe.h"
#include "tests/rf/editing/form.h"
#include "tests/support/test_database.h"

// The rows bring values that are hard to write in SQL or easy to misread: an apostrophe, a
// backslash, a name that is the word and, null dates, a null and a negative pay. Keep the ids to
// one digit, since found joins them without a separator.
inline constexpr std::u16string_view kPeople =
    uR"(create table people (id integer primary key, name varchar(30), born date, "Pay Day" numeric(8,2));
        insert into people values (1, 'Ada', '1990-01-31', 10.5), (2, 'Bo', '1985-06-01', 20), (3, 'Al', '2001-12-24', 30),
                                  (4, 'O''Neil', '1970-03-03', 40), (5, 'and', null, null), (6, 'a\b', null, -5))";

// `more` is added to the table, `asked` to the columns id and name.
inline std::u16string
peopleReport(const std::string& select = R"(select id, name as who, born, ~"Pay Day~" from people)",
             const std::string& more = {}, const std::string& asked = {}, const std::string& idObject = {}) {
    // The generated text must contain the fragment searched for below, or replace throws on npos.
    // The fragment ends the pay column, so its replacement can go on with the table's own update
    // and retrieve, and `more` lands behind these.
    std::u16string text = formOf({{"id", "long", "name=id " + idObject, "key=yes " + asked},
                                  {"name", "char(30)", "name=name", asked},
                                  {"born", "date", "name=born editmask.mask=\"dd.mm.yyyy\""},
                                  {"pay", "decimal(2)", "name=pay"}},
                                 "");
    const std::u16string pay = u"dbname=\"pay\" ) ";
    return text.replace(text.find(pay), pay.size(),
                        ShrFromUtf8("dbname=\"Pay Day\") update=\"people\" retrieve=\"" + select + "\" " + more));
}

inline const auto kDatabasesWithStandardQuotes = testing::Values(TestDatabaseKind::sqlite, TestDatabaseKind::postgres);

class PeopleTest : public DatabaseTest {
protected:
    PeopleTest() {
        database.run(kPeople);
        transaction = database.connect();
    }
    void connect(const HostedReport& host) { host.instance->report->SetTransaction(transaction.get()); }

    // The ids that a retrieve brings, in order of their values unless an order is asked for.
    static std::string found(const HostedReport& host, bool keepsOrder = false) {
        // A negative count means failure: the loop is then skipped and the result is "failed" with
        // the message, which equals no list of ids.
        const int count = rfRetrieve(host.window, nullptr, 0);
        std::string ids;
        for (int row = 1; row <= count; ++row)
            ids += host.item(row, 1);
        // This sorts characters, not numbers, so "31" becomes "13".
        if (!keepsOrder)
            std::ranges::sort(ids);
        return count < 0 ? "failed " + host.message() : ids;
    }

    // Reports get the bare pointer in connect, so this must live as long as they use it. A host
    // local to a test body is gone before the fixture is.
    std::unique_ptr<CVTransaction> transaction;
};

inline std::string selectOf(const HostedReport& host) {
    return ShrToUtf8(host.instance->report->GetSQLText().value_or(u"none"));
}
