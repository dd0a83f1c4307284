/*
 * Sends rows on while they are being retrieved. wantsRowsAlone decides whether a call allows it,
 * then areTakenFrom must come before the retrieve and finish after it. An output file is left to
 * the report; a pipe gets each portion at once, and a regular file on standard output gets them
 * all in finish.
 */
#include "app/rows/passing.h"

#include "app/file_types.h"
#include "app/rows/rows_text.h"
#include "app/signals.h"

#include <array>
#include <fcntl.h>
#include <filesystem>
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
    // Without exactly one output, the rows must go to standard output, and that must not be a
    // terminal.
    const bool goesOn = options.outputs.size() == 1 ? holdsPlainRows(options.outputs[0])
                                                    : options.printsRows() && !isatty(STDOUT_FILENO);
    return !asksMore && !asksForPage && goesOn;
}

PassedRows::~PassedRows() {
    if (m_file >= 0)
        close(m_file);
}

bool PassedRows::areTakenFrom(Report& report, const Options& options) {
    if (!options.outputs.empty())
        return report.passRowsTo(options.outputs[0], !options.omitsHeadings);
    struct stat output = {};
    fstat(STDOUT_FILENO, &output);
    if (S_ISFIFO(output.st_mode))
        endWorkWithoutReader();
    m_areKept = S_ISREG(output.st_mode);
    if (m_areKept) {
        std::error_code error;
        std::string name = std::filesystem::temp_directory_path(error) / "rowframe-XXXXXX";
        m_file = mkostemp(name.data(), O_CLOEXEC);
        // The name goes at once, but the file lives until its descriptor is closed. If none could
        // be made, m_file is -1 and the rows collect in m_others.
        unlink(name.c_str());
    }
    // The function holds this object, which must therefore last through the retrieve. Only the
    // first portion gets headings.
    return report.passRowsOn([this, needsHeadings = !options.omitsHeadings](RFWindow portion) mutable {
        const std::string lines = rowsWithTabs(portion, std::exchange(needsHeadings, false));
        if (m_areKept)
            return keep(lines), true;
        noteReaderHasRows();
        std::cout << lines << std::flush;
        return bool(std::cout);
    });
}

void PassedRows::keep(std::string_view lines) {
    // Once something is in m_others, later lines must follow it there, or finish would print them
    // out of order. If 40 of 100 bytes fit, the other 60 start m_others.
    while (!lines.empty() && m_others.empty()) {
        const ssize_t written = write(m_file, lines.data(), lines.size());
        if (written <= 0)
            break;
        lines.remove_prefix(size_t(written));
    }
    m_others += lines;
}

void PassedRows::finish() {
    std::array<char, 64 << 10> portion;
    ssize_t length = 0;
    for (off_t at = 0; (length = pread(m_file, portion.data(), portion.size(), at)) > 0; at += length)
        std::cout.write(portion.data(), length);
    // Without a temporary file pread fails too, which is no error here.
    if (length < 0 && m_file >= 0)
        throw std::runtime_error("could not read the rows that had come");
    std::cout << m_others;
}
