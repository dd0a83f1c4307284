// Offices in four countries send each other a table, each with its own language and clocks, and it comes back as it
// was.
#include "runtime/text/text.h"
#include "tests/support/postgres_server.h"
#include "tests/support/test_database.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <unistd.h>

namespace {

struct Office {
    std::string table, language, zone;
    std::u16string_view heading; // of the same column
};
const Office kOffices[] = {
    {"warszawa", "pl_PL.UTF-8", "Europe/Warsaw", u"Yük Adı"},
    {"istanbul", "tr_TR.UTF-8", "Europe/Istanbul", u"YÜK ADI"},
    {"athina", "el_GR.UTF-8", "Europe/Athens", u"yük adı"},
    {"haifa", "he_IL.UTF-8", "Asia/Jerusalem", u"Yük Adı"},
};

class Offices : public testing::Test {
protected:
    Offices() {
        std::filesystem::create_directories(folder);
        for (const Office& office : kOffices)
            database.run(u"create table " + ShrFromUtf8(office.table) + u" (id integer primary key, \"" +
                         std::u16string(office.heading) +
                         u"\" varchar(40), price numeric(9,2), sold date, arrives timestamp, sent timestamptz)");
    }
    ~Offices() override { std::filesystem::remove_all(folder); }

    // sent is turned into text in UTC, so the rows of all offices can be compared whatever zone
    // the session has.
    std::string rowsOf(const Office& office) {
        return database.query(u"select id, \"" + std::u16string(office.heading) +
                              u"\", price, sold, arrives, cast(sent at time zone 'UTC' as text) from " +
                              ShrFromUtf8(office.table) + u" order by id");
    }

    std::string run(const Office& office, const std::string& arguments) const {
        const ShrDbLogin login = database.login();
        const std::string target =
            ShrToUtf8(login.parameters.value_or(u"") + u";Server=" + login.server.value_or(u"") + u";Database=" +
                      login.database.value_or(u"") + u";UID=" + login.logId.value_or(u""));
        // Language and zone are set for this one command, so that each run works under the
        // settings of its office.
        const std::string command = "cd " + folder.string() + " && LC_ALL=" + office.language + " TZ=" + office.zone +
                                    " ROWFRAME_PASSWORD='" + std::string(PostgresServer::kPassword) +
                                    "' " ROWFRAME_PROGRAM " --db '" + target + "' " + arguments + " </dev/null 2>&1";
        FILE* pipe = popen(command.c_str(), "r");
        std::string printed;
        for (int c; (c = std::fgetc(pipe)) != EOF;)
            printed += char(c);
        pclose(pipe);
        return printed;
    }

    // Gives what the program said.
    std::string send(const Office& from, const Office& to, const std::string& ending) {
        const std::string select = "--select 'select * from " + from.table + " order by id' -o sent." + ending;
        std::string said = run(from, select);
        if (ending == "sql") {
            std::ifstream file(folder / "sent.sql");
            std::string script(std::istreambuf_iterator<char>(file), {});
            // Each word has to be in the script, as erase throws when find gives npos.
            for (const std::string word : {"BEGIN;", "COMMIT;"})
                script.erase(script.find(word), word.size());
            // The script makes a table named sent. Its rows are copied by position, so the
            // different headings do not matter here, and it is dropped so that the next office can
            // make it again.
            database.run(ShrFromUtf8(script) + u"insert into " + ShrFromUtf8(to.table) +
                         u" select * from sent; drop table sent");
            return said;
        }
        // The receiver first opens the file and saves it as CSV, so that CSV is written and read
        // under the same settings.
        if (ending == "kvr")
            said += run(to, "sent.kvr -o opened.csv");
        return said + run(to, "--select 'select * from " + to.table + "' --update --import " +
                                  (ending == "kvr" ? "opened.csv" : "sent." + ending));
    }

    TestDatabase database{TestDatabaseKind::postgres};
    const std::filesystem::path folder = testing::TempDir() + "rowframe-offices-" + std::to_string(getpid());
};

// Clocks go back in Warsaw and Athens at 01:00 UTC, and in Jerusalem at 23:00.
TEST_F(Offices, SendEachOtherATableInEveryFormat) {
    // Rows 2 and 3 were sent at 00:30Z and 01:30Z, both 02:30 on Warsaw's clocks that night, and
    // rows 4 and 5 both at 01:30 in Jerusalem, so a local time alone would not tell them apart.
    // arrives in row 3 falls into the hour that Warsaw skips in spring; having no zone, it must
    // come back unmoved.
    database.run(u"insert into warszawa values "
                 u"(1, 'Łódź, \"ul. Żabia\"', 1234.5, '2026-07-01', '2026-07-01 10:00', '2026-07-01 08:00Z'),"
                 u"(2, 'İzmir ılık', -0.25, '2026-02-03', '2026-10-25 02:30', '2026-10-25 00:30Z'),"
                 u"(3, 'βόλος', 7, '1926-12-11', '2026-03-29 02:30', '2026-10-25 01:30:00.25Z'),"
                 u"(4, 'שלום בע\"מ', 1000000, null, null, '2026-10-24 22:30Z'),"
                 u"(5, null, null, '2026-01-02', '1900-01-01 00:00', '2026-10-24 23:30Z'),"
                 u"(6, '5 pallets', 0, '0999-01-02', '2026-01-02 03:04:05', '1900-01-01 10:00Z')");
    const std::string before = rowsOf(kOffices[0]);
    for (const std::string ending : {"csv", "txt", "json", "xml", "sql", "kvr"})
        for (size_t i = 0; i < std::size(kOffices); ++i) {
            // Each format goes once around, and the last step empties and refills warszawa itself,
            // so before has to be read ahead of the loop. ASSERT stops at the first difference,
            // since later steps would pass on the changed rows.
            const Office &from = kOffices[i], &to = kOffices[(i + 1) % std::size(kOffices)];
            database.run(u"delete from " + ShrFromUtf8(to.table));
            const std::string said = send(from, to, ending);
            ASSERT_EQ(rowsOf(to), before) << ending << " from " << from.table << " to " << to.table << ": " << said;
        }
}

} // namespace
