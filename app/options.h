// What the user asked for on the command line.
#pragma once

#include <string>
#include <vector>

struct Options {
    std::string report;
    std::string database;
    std::vector<std::string> arguments;
    std::string filter, sort;
    std::vector<std::string> changes, questions, outputs;
    bool updates = false;
    bool shows = false;
    bool wantsHelp = false;
};

// Throws a std::runtime_error that says which option is wrong.
Options readOptions(int count, char** words);
void printHelp();
