// The hosts of the manual work on a server whose connections break.
#include "tests/support/postgres_server.h"
#include "tests/support/test_database.h"

#include <gmock/gmock.h>

#include <chrono>
#include <cstdio>
#include <fstream>
#include <sstream>
#include <thread>
#include <unistd.h>

using testing::HasSubstr;

namespace {

// Commands go to its input, and what it prints into a file.
class Host {
public:
    // m_output is declared before m_input, so the name is ready when the command is built. Waiting
    // for the first prompt keeps the greeting out of the first answer that say returns.
    explicit Host(const std::string& command) : m_input(popen((command + " >" + m_output + " 2>&1").c_str(), "w")) {
        answer();
    }
    // pclose ends the host's input and waits for the host to exit, so the file is removed only
    // after that.
    ~Host() {
        pclose(m_input);
        std::filesystem::remove(m_output);
    }
    Host(const Host&) = delete;

    std::string say(const std::string& command) {
        std::fputs((command + "\n").c_str(), m_input);
        // Without the flush the command could stay in the buffer, and answer would wait in vain.
        std::fflush(m_input);
        return answer();
    }

private:
    // Until it asks for the next command.
    std::string answer() {
        // 3000 pauses of 10 ms give a host at least 30 seconds.
        for (int pauses = 0; pauses < 3000; ++pauses) {
            std::stringstream printed;
            printed << std::ifstream(m_output).rdbuf();
            // The whole file is read on each round, and m_heard skips what earlier answers took.
            // With min, a file shorter than that gives an empty string, where substr would throw.
            const std::string fresh = printed.str().substr(std::min(m_heard, printed.str().size()));
            // The prompt counts only at the start of a line, so a "> " within a line of output
            // does not end the answer.
            if (fresh == "> " || fresh.ends_with("\n> ")) {
                m_heard = printed.str().size();
                return fresh.substr(0, fresh.size() - 2);
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return "no answer";
    }

    // The name is the same for every Host of a process, so only one may live at a time.
    const std::string m_output = testing::TempDir() + "rowframe-shop-" + std::to_string(getpid());
    FILE* const m_input;
    size_t m_heard = 0;
};

} // namespace

TEST(Shop, OutlivesLostConnections) {
    const std::filesystem::path sources = std::getenv("ROWFRAME_SOURCES"),
                                programs = std::filesystem::path(ROWFRAME_PROGRAM).parent_path();
    std::vector<std::string> hosts = {programs / "example-shop"};
#ifndef __SANITIZE_ADDRESS__ // which wants to be loaded before Python is
    hosts.push_back("python3 " + (sources / "examples/shop/shop.py").string() + " " +
                    (programs / "librowframe.so").string() + " " + (sources / "include").string());
#endif
    for (const std::string& host : hosts) {
        SCOPED_TRACE(host);
        // It is declared before the shop, so the host has exited before the database is destroyed.
        TestDatabase database{TestDatabaseKind::postgres};
        database.run(u"create table customers (id integer primary key, name varchar(40), region varchar(20));"
                     u"create table orders (id serial primary key, customer integer, product varchar(40), quantity "
                     u"integer);"
                     u"insert into customers values (1, 'Aurora', 'North'), (2, 'O''Brien ~', 'West');"
                     u"insert into orders (customer, product, quantity) values (2, 'Lamp', 4)");
        Host shop(host + " " + (sources / "examples/shop").string() +
                  " 'Driver={PostgreSQL "
                  "Unicode};Server=127.0.0.1;Database=postgres;UID=tester;PWD={very;secret}}+%41};Port=" +
                  std::to_string(PostgresServer::instance().port()) + "'");
        const auto cut = [] { PostgresServer::instance().cutConnections(); };
        EXPECT_EQ(shop.say("find o'brien ~"), "O'Brien ~\n  4 x Lamp\n");
        cut();
        EXPECT_EQ(shop.say("reload"), "O'Brien ~\n  4 x Lamp\n");
        EXPECT_EQ(shop.say("pieces 7"), "  7 x Lamp\n");
        EXPECT_EQ(shop.say("add Chair"), "  1 x Chair\n");
        cut();
        // A failed save has to keep the changes: find is refused while they are unsaved, the next
        // save gets through, and the last reload shows a single Chair, so nothing was stored
        // twice.
        EXPECT_THAT(shop.say("save"), HasSubstr("connection"));
        EXPECT_EQ(shop.say("find aurora"), "These orders are not saved yet.\n");
        EXPECT_EQ(shop.say("save"), "Saved.\n");
        EXPECT_EQ(shop.say("reload"), "O'Brien ~\n  7 x Lamp\n  1 x Chair\n");
    }
}
