#include "import.h"

#include "file_types.h"
#include "files.h"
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
std::optional<Refusal> refusal; // while an import runs

} // namespace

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
    const int rowsBefore = report.rowCount();
    refusal.emplace();
    const int64_t result = rfSendMessage(report.window(), RFM_IMPORTFILE, 0, reinterpret_cast<int64_t>(&request));
    const Refusal refused = *std::exchange(refusal, std::nullopt);
    if (result >= 0 || result == RF_IMPORT_NO_ROWS)
        return;
    if (result == RF_IMPORT_REJECTED)
        throw std::runtime_error(file + ", row " + std::to_string(refused.row - rowsBefore + request.start_row - 1) +
                                 ": \"" + refused.text + "\" is not valid for " +
                                 (refused.column.empty() ? "its column" : refused.column));
    if (result == RF_IMPORT_CROSSTAB || result == RF_IMPORT_BAD_REQUEST)
        throw std::runtime_error("this report has no columns that an import could fill");
    // Reading it tells why a file cannot be read.
    throw std::runtime_error(file +
                             (readFile(file).empty() ? " is empty" : " is damaged, or not what its ending says"));
}
