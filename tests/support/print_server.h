// A print spooler of its own on the loopback, with queues that keep what reaches them. It ends with the test program.
#pragma once

#include "tests/support/server_home.h"

#include <map>
#include <string>
#include <vector>

// What came out of a queue
struct PrintedJob {
    std::filesystem::path pdf;
    std::string options; // "copies=1 ...", as the queue's driver hears them
};

class PrintServer {
public:
    static PrintServer& instance();
    ~PrintServer();

    // "Desk", the usual one, prints on one side; "Hall" on both unless asked otherwise, and it has trays and colours.
    // "Lobby" is a driverless printer.
    PrintedJob nextJob(const std::string& queue); // waits for it
    // Beside those, for as long as a test needs it. The first paper is the usual one; a size of a job's own may be as
    // wide as the last number says, in points; with 0 it has those papers alone.
    struct Paper {
        std::string name, label;
        int width, height;
    };
    void addPrinter(const std::string& name, const std::vector<Paper>& papers, int widest);
    void removePrinter(const std::string& name);
    bool isIdle(const std::string& queue) const; // nothing has come that was not asked for
    void run(const std::string& command) const;  // of the spooler; throws when it fails

private:
    PrintServer();
    void startSpooler();
    void startDriverless();
    void addQueue(const std::string& name, const std::string& description) const;

    const ServerHome m_home;
    const int m_port = freePort(), m_driverlessPort = freePort();
    std::vector<pid_t> m_processes;
    std::map<std::string, int> m_jobs; // that have been asked for
};
