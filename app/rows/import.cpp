/*
 * Brings the rows of a file into a report. A JSON export that isDocument recognises goes to
 * importDocument; other files, a plain JSON array included, go to rfImportByName.
 */
#include "app/rows/import.h"

#include "app/file_types.h"
#include "app/files.h"
#include "app/progress.h"
#include "app/report.h"
#include "app/rows/json.h"
#include "app/text.h"

#include <rowframe/files.h>

#include <stdexcept>

namespace {

bool isRunning = false;

} // namespace

bool isImporting() {
    return isRunning;
}

ImportedRows importRows(Report& report, const std::string& file, bool hasHeadings, bool asksIfKnown) {
    const Progress progress("Importing " + file);
    if (importTypeOf(file) == ImportType::json && isDocument(file))
        return importDocument(report, file, hasHeadings), ImportedRows();
    // True during this call alone, so isImporting() stays false while importDocument runs.
    isRunning = true;
    const int32_t result = rfImportByName(report.window(), toUtf16(file).c_str(), hasHeadings);
    isRunning = false;
    // A result of zero or more is a success; the notes are asked for right after the import that
    // they belong to.
    if (result >= 0)
        return {report.answerTo("rowframe.import.doubts"), report.answerTo("rowframe.import.sums"),
                asksIfKnown ? report.answerTo("rowframe.import.earlier") : ""};
    readFile(file); // tells why, when it cannot even be read
    const std::string reason = toUtf8(rfGetFailure());
    // The hint needs both the code and the words, as it helps only where names are absent.
    const std::string hint = result == RF_IMPORT_BAD_NAMES && reason.find("no name") != std::string::npos
                                 ? ". Where a file has no names, --no-headings lets its values go by position"
                                 : "";
    throw std::runtime_error(reason + hint);
}
