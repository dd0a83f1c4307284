// The temporary folder of a server that tests start, and its processes. They end with the test program at the latest.
#pragma once

#include <filesystem>
#include <string>
#include <sys/types.h>
#include <vector>

class ServerHome {
public:
    // The user counts when the tests run as root.
    ServerHome(const char* user, int endSignal);

    std::filesystem::path folder;
    std::filesystem::path log() const { return folder / "log"; }

    void giveAway() const; // what lies in the folder, to that user

    pid_t start(const std::filesystem::path& program, const std::vector<std::string>& arguments) const;
    void end(pid_t server) const; // and removes the folder

private:
    const char* m_user;
    int m_endSignal;
};

int freePort();
int waitFor(pid_t process); // gives its status
