#include "app/rows/passing.h"

#include "app/file_types.h"
#include "app/rows/rows_text.h"

#include <iostream>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

static bool isPipe(int descriptor) {
    struct stat status = {};
    return fstat(descriptor, &status) == 0 && S_ISFIFO(status.st_mode);
}

// A file behind ">" gets the rows when all are there, so that it never holds a part of them.
bool wantsRowsAlone(const Options& options) {
    const bool asksMore = options.shows || options.updates || !options.questions.empty() || !options.imports.empty() ||
                          !(options.filter + options.sort).empty();
    const bool asksForPage =
        !options.select.empty() &&
        !(options.changes.empty() && (options.style + options.groupBy + options.title + options.totals).empty());
    const bool goesOn = options.outputs.size() == 1 ? holdsPlainRows(options.outputs[0])
                                                    : options.printsRows() && isPipe(STDOUT_FILENO);
    return !asksMore && !asksForPage && goesOn;
}

bool passRows(Report& report, const Options& options) {
    if (!options.outputs.empty())
        return report.passRowsTo(options.outputs[0], !options.omitsHeadings);
    return report.passRowsOn([isFirst = true](RFWindow portion) mutable {
        std::cout << rowsWithTabs(portion, std::exchange(isFirst, false)) << std::flush;
        return bool(std::cout);
    });
}
