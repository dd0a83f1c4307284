// The program logs in to a real server, with a password that needs its braces.
#include "tests/support/postgres_server.h"
#include "tests/support/test_database.h"

#include <gmock/gmock.h>

#include <cstdio>
#include <fstream>
#include <unistd.h>

using testing::HasSubstr;
using testing::Not;

namespace {

class ServerLogin : public testing::Test {
protected:
    // The members are set before this body runs, so the database and the folder's path are ready
    // here. The column is read as name but called town, which is why the program prints town as
    // its heading.
    ServerLogin() {
        database.run(u"create table towns (name varchar(20)); insert into towns values ('Ystad')");
        std::filesystem::create_directory(folder);
        std::ofstream(folder / "towns.srf")
            << R"(release 25; table(column=(type=char(20) name=town dbname="name") retrieve="select name from towns"))";
    }
    ~ServerLogin() override { std::filesystem::remove_all(folder); }

    // All that the program prints, and how it ends.
    std::string run(const std::string& environment, const std::string& target) const {
        // The target stands between single quotes, so a test can close them inside it and add more
        // options, as long as it leaves its last quote open. Input from /dev/null keeps the
        // program from waiting for someone to type.
        const std::string command = "cd " + folder.string() + " && " + environment +
                                    " " ROWFRAME_PROGRAM " towns.srf --db '" + target +
                                    "' </dev/null 2>&1; echo exit $?";
        FILE* pipe = popen(command.c_str(), "r");
        std::string printed;
        // Reading to the end before pclose lets the program finish however much it prints. An int
        // holds EOF apart from the byte 255.
        for (int c; (c = std::fgetc(pipe)) != EOF;)
            printed += char(c);
        pclose(pipe);
        return printed;
    }

    TestDatabase database{TestDatabaseKind::postgres};
    const std::filesystem::path folder = testing::TempDir() + "rowframe-login-" + std::to_string(getpid());
    const std::string connection =
        "Driver={PostgreSQL Unicode}; Server=127.0.0.1; Database=postgres; UID=tester; Port=" +
        std::to_string(PostgresServer::instance().port());
};

} // namespace

TEST_F(ServerLogin, PasswordFromTheEnvironment) {
    EXPECT_EQ(run("ROWFRAME_PASSWORD='very;secret}+%41'", connection), "town\nYstad\nexit 0\n");
}

TEST_F(ServerLogin, PasswordFromTheConnectionFile) {
    // A value with a semicolon needs braces in a connection string, and a closing brace inside
    // them is doubled. The environment variable in the test above holds the same password without
    // either.
    std::ofstream(folder / "login") << "PWD={very;secret}}+%41}\r\n" << connection << "\r\n";
    EXPECT_EQ(run("", "@login"), "town\nYstad\nexit 0\n");
}

TEST_F(ServerLogin, WrongPasswordIsNotRepeated) {
    const std::string printed = run("ROWFRAME_PASSWORD=guesswork", connection);
    EXPECT_THAT(printed, HasSubstr("password authentication failed"));
    EXPECT_THAT(printed, HasSubstr("exit 1"));
    EXPECT_THAT(printed, Not(HasSubstr("guesswork")));
}

// As in a nightly job or a container, where nobody has chosen a language.
TEST_F(ServerLogin, LettersNeedNoLocale) {
    database.run(u"insert into towns values ('Åre 東京 𝄞')");
    const std::string printed = run("env -i LANG=C ROWFRAME_PASSWORD='very;secret}+%41'",
                                    connection + "' --filter 'town like \"Å%\"' -o 'Süd.json' -o 'Süd.srf");
    EXPECT_THAT(printed, HasSubstr("exit 0"));
    std::ifstream json(folder / "Süd.json");
    EXPECT_EQ(std::string(std::istreambuf_iterator(json), {}), R"([{"town":"Åre 東京 𝄞"}])");
    // No password is given here: the rows come from the JSON file that the run above has to write
    // first.
    EXPECT_EQ(run("env -i", "' --import 'Süd.json"), "town\nÅre 東京 𝄞\nexit 0\n");
}

// The server would go on for hours.
TEST_F(ServerLogin, WhatEndsTheProgramEndsItsWorkInTheDatabase) {
    std::ofstream(folder / "towns.srf")
        << R"(release 25; table(column=(type=char(20) name=town dbname="name") )"
        << R"(retrieve="select name from towns, generate_series(1, 2000000000) n where n < 3 or n > 1999999999"))";
    // After one second timeout sends SIGTERM, and --preserve-status passes on how the program
    // ended: 128 + 15 = 143.
    const std::string printed =
        run("ROWFRAME_PASSWORD='very;secret}+%41' timeout --preserve-status 1", connection + "' -o 'towns.csv");
    EXPECT_THAT(printed, HasSubstr("exit 143"));
    EXPECT_FALSE(std::filesystem::exists(folder / "towns.csv"));
    // The text of this query contains the searched word too, so its own backend is left out of the
    // count.
    EXPECT_EQ(database.query(u"select count(*) from pg_stat_activity where query like '%generate_series%' and "
                             u"state = 'active' and pid <> pg_backend_pid()"),
              "0\n");
}
