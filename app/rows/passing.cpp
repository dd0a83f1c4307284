#include "app/rows/passing.h"

#include "app/file_types.h"
#include "app/rows/rows_text.h"
#include "app/signals.h"

#include <array>
#include <iostream>
#include <stdexcept>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

bool wantsRowsAlone(const Options& options) {
    const bool asksMore = options.shows || options.updates || !options.questions.empty() || !options.imports.empty() ||
                          !(options.filter + options.sort).empty();
    const bool asksForPage =
        !options.select.empty() &&
        !(options.changes.empty() && (options.style + options.groupBy + options.title + options.totals).empty());
    const bool goesOn = options.outputs.size() == 1 ? holdsPlainRows(options.outputs[0])
                                                    : options.printsRows() && !isatty(STDOUT_FILENO);
    return !asksMore && !asksForPage && goesOn;
}

bool PassedRows::areTakenFrom(Report& report, const Options& options) {
    if (!options.outputs.empty())
        return report.passRowsTo(options.outputs[0], !options.omitsHeadings);
    struct stat output = {};
    fstat(STDOUT_FILENO, &output);
    if (S_ISFIFO(output.st_mode))
        endWorkWithReader();
    if (S_ISREG(output.st_mode)) {
        m_waiting.reset(std::tmpfile());
        if (!m_waiting)
            return false;
    }
    return report.passRowsOn([this, isFirst = true](RFWindow portion) mutable {
        const std::string lines = rowsWithTabs(portion, std::exchange(isFirst, false));
        if (!m_waiting)
            std::cout << lines << std::flush;
        else if (std::fwrite(lines.data(), 1, lines.size(), m_waiting.get()) != lines.size())
            std::cout.setstate(std::ios::badbit);
        return bool(std::cout);
    });
}

void PassedRows::finish() {
    if (!m_waiting)
        return;
    std::rewind(m_waiting.get());
    std::array<char, 64 << 10> portion;
    while (const size_t length = std::fread(portion.data(), 1, portion.size(), m_waiting.get()))
        std::cout.write(portion.data(), std::streamsize(length));
    if (std::ferror(m_waiting.get()))
        throw std::runtime_error("could not read the rows that had come");
}
