// The program: a host like any other. It uses the exported functions and adds nothing to them.
#include "options.h"
#include "report.h"
#include "rows_text.h"

#include <clocale>
#include <cstdio>
#include <exception>
#include <iostream>
#include <stdexcept>
#include <unistd.h>

namespace {

// A line on the terminal while something long runs.
class Progress {
public:
    explicit Progress(const char* text) {
        if (m_isSeen)
            std::cerr << text << std::flush;
    }
    ~Progress() {
        if (m_isSeen)
            std::cerr << "\r\033[K" << std::flush;
    }

private:
    const bool m_isSeen = isatty(STDERR_FILENO) != 0;
};

void run(const Options& options) {
    Report report(options.report, options.shows);
    if (!options.database.empty()) {
        report.connect(options.database);
        const Progress progress("Retrieving rows ...");
        report.retrieve(options.arguments);
    }
    for (const std::string& change : options.changes)
        report.modify(change);
    if (!options.filter.empty())
        report.filter(options.filter);
    if (!options.sort.empty())
        report.sort(options.sort);
    if (options.updates)
        report.update();

    for (const std::string& question : options.questions)
        std::cout << report.describe(question) << '\n';
    for (const std::string& file : options.outputs) {
        std::string written;
        {
            const Progress progress("Writing pages ...");
            written = report.save(file);
        }
        std::cerr << "Wrote " << written << '\n';
    }
    if (options.shows)
        report.show();
    else if (options.questions.empty() && options.outputs.empty())
        std::cout << (isatty(STDOUT_FILENO) ? rowsInColumns(report) : rowsWithTabs(report));
}

} // namespace

int main(int count, char** words) {
    std::setlocale(LC_CTYPE, "C.UTF-8");
    try {
        const Options options = readOptions(count, words);
        if (options.wantsHelp)
            printHelp();
        else
            run(options);
        std::cout.flush();
        return std::cout ? 0 : 1;
    } catch (const std::exception& error) {
        std::cerr << "rowframe: " << error.what() << '\n';
        return 1;
    }
}
