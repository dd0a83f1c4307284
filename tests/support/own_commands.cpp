/*
 * Puts a folder of executable shell scripts in front of PATH, and restores the saved PATH before
 * the folder is deleted.
 */
#include "tests/support/own_commands.h"

#include <fstream>

namespace fs = std::filesystem;

OwnCommands::OwnCommands() : folder(fs::current_path() / "commands") {
    fs::create_directory(folder);
    setenv("PATH", (folder.string() + ":" + m_path).c_str(), 1);
}

OwnCommands::~OwnCommands() {
    setenv("PATH", m_path.c_str(), 1);
    fs::remove_all(folder);
}

void OwnCommands::set(const char* name, const std::string& script) const {
    // The temporary stream closes with this statement, so the script is complete.
    std::ofstream(folder / name) << "#!/bin/sh\n" << script << "\n";
    fs::permissions(folder / name, fs::perms::owner_all);
}
