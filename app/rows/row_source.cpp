#include "app/rows/row_source.h"

#include "app/rows/passing.h"

#include <stdexcept>

bool mustRetrieve(const Report& report, const Options& options) {
    if (!options.select.empty())
        return wantsRowsAlone(options); // others came first, for the page
    const bool hasDatabase = !options.database.empty(), hasService = report.hasService();
    const bool needsRows = options.needsRows(), speaksToSource = options.updates || !options.arguments.empty();
    if (speaksToSource && !hasDatabase && !hasService)
        throw std::runtime_error("--arg and --update are for a database: name one with --db");

    const bool isStored = isReportFile(options.report); // with its rows
    if (hasService && !isStored && (needsRows || speaksToSource))
        return true;
    // A composite report has no select: it retrieves for those that are nested in it, unless they came with it.
    const bool isComposite = report.isComposite();
    if (hasDatabase || (isComposite && needsRows))
        return report.hasSelect() || (isComposite && report.rowCount() == 0);
    if (needsRows && !isStored && options.imports.empty() && report.hasSelect() && report.rowCount() == 0)
        throw std::runtime_error(options.report + " takes its rows from a database: name one with --db");
    return false;
}
