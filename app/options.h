// What the user asked for on the command line.
#pragma once

#include <string>
#include <vector>

struct Output {
    enum class Kind { saved, pictures, definition, json, webPage };
    std::string file;
    Kind kind = Kind::saved; // by the ending of the name
    int saveAsType = 0;
};

struct Options {
    std::string report;
    std::string select, style, groupBy, title, totals; // in the place of a report
    std::string database;
    std::vector<std::string> services; // on the web, that reports may call
    std::vector<std::string> settings; // files that they may read
    std::vector<std::string> arguments;
    std::string filter, sort;
    std::string kept; // where somebody else was faster: "mine" or "theirs"
    std::vector<std::string> changes, questions;
    std::vector<Output> outputs;
    std::vector<std::string> imports;
    bool omitsHeadings = false;
    bool updates = false;
    bool shows = false;
    bool wantsHelp = false, wantsVersion = false;

    bool printsRows() const { return questions.empty() && outputs.empty() && !shows && (!updates || imports.empty()); }
    // New rows go into the table, and nobody looks at the others.
    bool importsAlone() const { return updates && !imports.empty() && !shows && questions.empty() && outputs.empty(); }
    bool needsRows() const; // the definition alone will not do
};

// Throws a std::runtime_error that says which option is wrong.
Options readOptions(int count, char** words);
void printHelp();
