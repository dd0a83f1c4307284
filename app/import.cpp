/*
 * Adds the rows of a file to a report, through the library's import message or, for JSON, through
 * importJson. While the message runs, noteRefusedItem stores a refused value in the shared
 * refusal; importRows takes it out afterwards and words an error with its place and, from wanted,
 * an example of what the column accepts.
 */
#include "import.h"

#include "file_types.h"
#include "files.h"
#include "finishing/columns.h"
#include "json.h"
#include "progress.h"
#include "report.h"
#include "text.h"

#include <rowframe/files.h>

#include <optional>
#include <stdexcept>
#include <utility>

namespace {

struct Refusal {
    int64_t row = 0; // of the report
    std::string column, text;
};
// Holding an empty Refusal means that an import runs and nothing has been refused yet.
std::optional<Refusal> refusal; // while an import runs

// What the column takes instead, as it is written in the user's region.
std::string wanted(const Report& report, const std::string& column) {
    const std::string type = report.answerTo(column + ".coltype");
    // The report's own string function formats the sample, so the example follows the same region
    // as the report.
    const auto written = [&](const std::string& expression) {
        return report.answerTo("evaluate(" + inQuotes("string(" + expression + ")") + ", 0)");
    };
    const std::string here = " here (LC_ALL chooses the region)";
    std::string words;
    // Entries are split at '/', and what stands before the tab is shown: "Open\to/Closed\tc" gives
    // ": it takes Open, Closed". Entries without a tab are passed over.
    for (const std::string& entry : split(report.answerTo(column + ".values"), '/'))
        if (const size_t end = entry.find('\t'); end != entry.npos)
            words += (words.empty() ? ": it takes " : ", ") + entry.substr(0, end);
    if (!words.empty())
        return words;
    if (type.starts_with("date"))
        return ": dates are written like " + written("date(2026, 12, 31), '[shortdate]'") + " or 2026-12-31" + here;
    if (isWhole(type))
        return ": whole numbers are written like " + written("1234, '#,##0'") + " here";
    if (type.starts_with("decimal") || type == "number" || type == "real")
        return ": numbers are written like " + written("1234.5, '#,##0.0'") + here;
    return "";
}

} // namespace

// False tells the caller that no import is running and the refusal is still its own to handle.
bool noteRefusedItem(const int64_t* arguments) {
    if (!refusal)
        return false;
    const auto* object = reinterpret_cast<const RFObjectInfo*>(arguments[1]);
    refusal = {arguments[0], object && object->name ? toUtf8(object->name) : "",
               toUtf8(reinterpret_cast<const char16_t*>(arguments[2]))};
    return true;
}

void importRows(Report& report, const std::string& file, bool hasHeadings) {
    const Progress progress("Importing " + file);
    const ImportType type = importTypeOf(file);
    if (type.isJson)
        return importJson(report, file, hasHeadings);
    std::u16string name = toUtf16(file);
    RFImportRequest request = {.text = name.data(),
                               .flags = int16_t(type.flag | RF_IMPORT_FILE),
                               .start_row = hasHeadings && type.mayHaveHeadings ? 2 : 1};
    // The library counts rows of the report, the user those of the file. With 10 rows before and a
    // heading, refused row 13 is the third new one and stands in row 13 - 10 + 2 - 1 = 4 of the
    // file.
    const int rowsBefore = report.rowCount();
    refusal.emplace();
    const int64_t result = rfSendMessage(report.window(), RFM_IMPORTFILE, 0, reinterpret_cast<int64_t>(&request));
    // Taken out before anything is thrown, so that later refusals are no longer credited to this
    // import.
    const Refusal refused = *std::exchange(refusal, std::nullopt);
    if (result >= 0 || result == RF_IMPORT_NO_ROWS)
        return;
    if (result == RF_IMPORT_REJECTED)
        throw std::runtime_error(file + ", row " + std::to_string(refused.row - rowsBefore + request.start_row - 1) +
                                 ": \"" + refused.text + "\" is not valid for " +
                                 (refused.column.empty() ? "its column" : refused.column) +
                                 wanted(report, refused.column));
    if (result == RF_IMPORT_CROSSTAB || result == RF_IMPORT_BAD_REQUEST)
        throw std::runtime_error("this report has no columns that an import could fill");
    // Reading it tells why a file cannot be read.
    throw std::runtime_error(file +
                             (readFile(file).empty() ? " is empty" : " is damaged, or not what its ending says"));
}
