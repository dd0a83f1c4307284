/*
 * Turns the words of the command line into an Options and refuses combinations that contradict
 * each other. Three tables sort the options by how they take a value: once, repeatedly or not at
 * all. The loop over the words fills the fields, and the checks that compare several of them come
 * behind it, so an option may stand before or after those that it depends on. needsRows() later
 * tells from the same fields whether the definition is enough.
 */
#include "app/options.h"

#include "app/file_types.h"

#include <algorithm>
#include <functional>
#include <iostream>
#include <map>
#include <stdexcept>

// With --describe alone this is false, since printsRows() gives way to questions. The same goes
// for --update with --import and nothing else, where importsAlone() holds.
bool Options::needsRows() const {
    return printsRows() || shows ||
           std::ranges::any_of(outputs, [](const Output& output) { return output.kind != Output::Kind::definition; });
}

Options readOptions(int count, char** words) {
    Options options;
    const std::map<std::string, std::string Options::*> once = {
        {"--db", &Options::database},   {"--select", &Options::select},    {"--style", &Options::style},
        {"--title", &Options::title},   {"--group-by", &Options::groupBy}, {"--total", &Options::totals},
        {"--filter", &Options::filter}, {"--sort", &Options::sort},        {"--keep", &Options::kept}};
    // These may come several times, and their values keep the order of the command line. The
    // lambdas write into the local options by reference. If importTypeOf() or outputTo() throws,
    // nothing is added to the list.
    const std::map<std::string, std::function<void(std::string)>> often = {
        {"--service", [&](std::string value) { options.services.push_back(std::move(value)); }},
        {"--settings", [&](std::string value) { options.settings.push_back(std::move(value)); }},
        {"--arg", [&](std::string value) { options.arguments.push_back(std::move(value)); }},
        {"--modify", [&](std::string value) { options.changes.push_back(std::move(value)); }},
        {"--describe", [&](std::string value) { options.questions.push_back(std::move(value)); }},
        {"--import", [&](std::string value) { importTypeOf(value), options.imports.push_back(std::move(value)); }},
        {"-o", [&](std::string value) { options.outputs.push_back(outputTo(value)); }},
    };
    const std::map<std::string, bool Options::*> alone = {{"--update", &Options::updates},
                                                          {"--show", &Options::shows},
                                                          {"--no-headings", &Options::omitsHeadings},
                                                          {"--version", &Options::wantsVersion},
                                                          {"--help", &Options::wantsHelp},
                                                          {"-h", &Options::wantsHelp}};
    for (int i = 1; i < count; ++i) {
        const std::string word = words[i];
        // Only the first = parts name and value, so --filter=a=1 gives the value a=1. Words with a
        // single dash are not split: -o=x.pdf keeps its whole name and ends as an unknown option.
        const size_t equals = word.starts_with("--") ? word.find('=') : word.npos; // as in --db=sales.db
        const std::string name = word.substr(0, equals);
        // Looks for the whole word and not for the name, so --show=yes does not count as --show
        // but is refused further down.
        if (const auto option = alone.find(word); option != alone.end()) {
            options.*option->second = true;
        } else if (once.contains(name) || often.contains(name)) {
            if (equals == word.npos && i + 1 == count)
                throw std::runtime_error(word + " wants a value behind it");
            // The next word is the value even when it starts with a dash, as in --arg -5, and ++i
            // keeps the loop from reading it again. The test above makes sure that there is one.
            std::string value = equals == word.npos ? words[++i] : word.substr(equals + 1);
            // A field for a single value counts as free while it is empty, so the second of --db a
            // --db b throws.
            if (often.contains(name))
                often.at(name)(std::move(value));
            else if (std::string& wanted = options.*once.at(name); wanted.empty())
                wanted = std::move(value);
            else
                throw std::runtime_error(name + " is there twice, and only one of them can count");
        } else if (word.size() > 1 && word[0] == '-') {
            // A lone - is too short to come here and is taken as the report.
            throw std::runtime_error("unknown option " + word.substr(0, word.find('=')) + "; --help lists them");
        } else if (!options.report.empty()) {
            throw std::runtime_error("one report at a time: " + options.report + " or " + word + "?");
        } else {
            options.report = word;
        }
    }
    // Returns before the checks below, so that --help needs no report.
    if (options.wantsHelp || options.wantsVersion)
        return options;
    // Equal means that both are empty or both are filled, and exactly one of them has to be given.
    if (options.report.empty() == options.select.empty())
        throw std::runtime_error(
            "which report? Name either its definition, a .srf file, or a --select; --help shows how");
    // The four are joined only to see in one test whether one of them is filled.
    if (options.select.empty() && !(options.style + options.groupBy + options.title + options.totals).empty())
        throw std::runtime_error("--style, --group-by, --total and --title are for a --select");
    if (!options.kept.empty() && ((options.kept != "mine" && options.kept != "theirs") || !options.updates))
        throw std::runtime_error("--keep mine, or --keep theirs, is for the rows of a report file that --update saves");
    if (options.database.empty() && !options.select.empty())
        throw std::runtime_error("--select is for a database: name one with --db");
    return options;
}

void printHelp() {
    std::cout << R"(rowframe: reports and data from a definition and a database

  rowframe REPORT.srf [options]
  rowframe --select SQL [--group-by COLUMNS] [--total COLUMNS] [--title TEXT]

  --style WORD     tabular, grid, form, label, tree, graph, crosstab or richtext
  --db TARGET      a SQLite file, an ODBC connection string, or @FILE with one
  --service HOST, --settings FILE   which the report may call, and read
  --arg VALUE      an argument of the report's select, in order
  --filter EXPR    only rows for which this holds:   "amount > 100"
  --sort KEYS      in this order:                    "region a, amount d"
  --modify TEXT    change the report:                "title.text='Sales'"
  --describe TEXT  print properties:                 "rowframe.units"
  --import FILE    add the rows of a .csv, .txt (tabs), .json, .xml or .dbf file
  --update         write changed rows back to the database; else it is only read
  --keep WHOSE     "mine" or "theirs", where somebody else changed a row, too
  --show           in a window; files of -o are written when it has closed
  -o FILE          .pdf .html .xlsx .csv .json .kvr; see docs/files.md for more
  --no-headings    rows, written, printed or imported, have no line of names

Rows that no -o, --describe, --show or --update takes are printed.
Exit code: 0 done, 1 failed, 2 all rows are saved, but what came next has failed

  rowframe examples/sales.srf --db out/sales.db --filter "amount>900" -o big.pdf
)";
}
