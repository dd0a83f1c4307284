// Programs that are found before those of the system, as long as the object lives: shell scripts of the test.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

class OwnCommands {
public:
    OwnCommands();
    ~OwnCommands();
    OwnCommands(const OwnCommands&) = delete;

    void set(const char* name, const std::string& script) const;

    const std::filesystem::path folder;

private:
    const std::string m_path = std::getenv("PATH");
};
