/*
 * Looks up the ending of a file's name in two tables, one for output and one for import, and takes
 * from the row found how the file is to be written or read. An unknown ending makes rowFor throw
 * with a list of the known ones, whereas outputBeyondDialog gives nothing. isOfWholeReport and
 * usualEncoding search the output table by saveAsType instead, as they have no file name. A new
 * kind of output starts with a row in kOutputs, but showsFields also names some types itself.
 */
#include "app/file_types.h"

#include <rowframe/files.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>
#include <strings.h>

namespace {

struct OutputEnding {
    const char* ending;
    // 0 in the rows that name a kind other than saved. outputBeyondDialog tells them by it, so a
    // row with a type of the library must not have 0 here.
    int saveAsType = 0;
    Output::Kind kind = Output::Kind::saved;
    bool isOfWholeReport = false, isInCodePage = false;
    bool isPlain = false; // it holds the rows, and nothing of their page
};

constexpr OutputEnding kOutputs[] = {
    {.ending = ".pdf", .saveAsType = RF_SAVE_PDF, .isOfWholeReport = true},
    {".png", 0, Output::Kind::pictures},
    {".html", 0, Output::Kind::webPage},
    {.ending = ".txt", .saveAsType = RF_SAVE_TEXT, .isPlain = true},
    {.ending = ".csv", .saveAsType = RF_SAVE_CSV, .isPlain = true},
    {.ending = ".xlsx", .saveAsType = RF_SAVE_XLSX, .isPlain = true},
    {.ending = ".xlsb", .saveAsType = RF_SAVE_XLSB, .isPlain = true},
    {".xls", RF_SAVE_BIFF8},
    {.ending = ".slk", .saveAsType = RF_SAVE_SYLK, .isInCodePage = true},
    {".wks", RF_SAVE_WKS},
    {".wk1", RF_SAVE_WK1},
    {.ending = ".dif", .saveAsType = RF_SAVE_DIF, .isInCodePage = true},
    {.ending = ".dbf", .saveAsType = RF_SAVE_DBASE3, .isInCodePage = true},
    {.ending = ".xml", .saveAsType = RF_SAVE_XML, .isOfWholeReport = true},
    {.ending = ".fo", .saveAsType = RF_SAVE_XSLFO, .isOfWholeReport = true},
    {".sql", RF_SAVE_SQL},
    {.ending = ".json", .kind = Output::Kind::json, .isPlain = true},
    {.ending = ".wmf", .saveAsType = RF_SAVE_WMF, .isOfWholeReport = true},
    {.ending = ".emf", .saveAsType = RF_SAVE_EMF, .isOfWholeReport = true},
    {.ending = ".kvr", .saveAsType = RF_SAVE_REPORT, .isOfWholeReport = true},
    {".srf", 0, Output::Kind::definition},
};

struct ImportEnding {
    const char* ending;
    ImportType type = ImportType::rows;
};

constexpr ImportEnding kImports[] = {
    {".txt"}, {".tsv"}, {".csv"}, {".dbf"}, {".xml"}, {".json", ImportType::json}, {".jsonl"}, {".geojson"},
};

// The extension starts at the last dot, so "rows.old.CSV" counts as ".csv". A name that is nothing
// but ".csv" has no extension, and fits no row.
bool hasEnding(const std::string& file, const char* ending) {
    return strcasecmp(std::filesystem::path(file).extension().c_str(), ending) == 0;
}

template <typename Row, size_t Count>
const Row& rowFor(const std::string& file, const Row (&rows)[Count]) {
    // Built along the way for the message, with a comma between endings and " or " before the
    // last: ".a, .b or .c". The row that is returned lives in the table, so the reference stays
    // valid.
    std::string known;
    for (const Row& row : rows) {
        if (hasEnding(file, row.ending))
            return row;
        known += (&row == rows ? "" : &row == rows + Count - 1 ? " or " : ", ") + std::string(row.ending);
    }
    throw std::runtime_error(file + ": the name must end in " + known);
}

} // namespace

Output outputTo(const std::string& file) {
    const OutputEnding& row = rowFor(file, kOutputs);
    return {file, row.kind, row.saveAsType};
}

std::optional<Output> outputBeyondDialog(const std::string& file) {
    // Finds pictures, JSON and definitions. A web page has no type either, but is left out here,
    // so the caller gets nothing for ".html".
    for (const OutputEnding& row : kOutputs)
        if (row.saveAsType == 0 && row.kind != Output::Kind::webPage && hasEnding(file, row.ending))
            return Output{file, row.kind};
    return std::nullopt;
}

bool holdsPlainRows(const Output& output) {
    return rowFor(output.file, kOutputs).isPlain;
}

bool showsFields(const Output& output) {
    // Of the saved types, these two workbooks and the whole reports other than RF_SAVE_REPORT show
    // fields: ".xlsx" and ".pdf" do, ".xls", ".csv" and ".kvr" don't.
    const bool isWorkbook = output.saveAsType == RF_SAVE_XLSX || output.saveAsType == RF_SAVE_XLSB;
    const bool isOfPages = isOfWholeReport(output.saveAsType) && output.saveAsType != RF_SAVE_REPORT;
    return output.kind == Output::Kind::pictures || output.kind == Output::Kind::webPage ||
           (output.kind == Output::Kind::saved && (isWorkbook || isOfPages));
}

bool isOfWholeReport(int saveAsType) {
    // Several rows share the type 0, and the search stops at the first of them, ".png", which has
    // no flag set. So 0 is no whole report, and in usualEncoding it gives UTF-8, as an unknown
    // type does.
    const OutputEnding* row = std::ranges::find(kOutputs, saveAsType, &OutputEnding::saveAsType);
    return row != std::end(kOutputs) && row->isOfWholeReport;
}

int usualEncoding(int saveAsType) {
    const OutputEnding* row = std::ranges::find(kOutputs, saveAsType, &OutputEnding::saveAsType);
    return row != std::end(kOutputs) && row->isInCodePage ? RF_CODE_PAGE : RF_UTF8;
}

ImportType importTypeOf(const std::string& file) {
    // Asked before the table, so that somebody with a workbook reads what to do instead of a list
    // of endings.
    for (const char* sheet : {".xlsx", ".xlsb", ".xls", ".ods"})
        if (strcasecmp(std::filesystem::path(file).extension().c_str(), sheet) == 0)
            throw std::runtime_error(file + ": workbooks cannot be imported. Save the sheet as CSV");
    return rowFor(file, kImports).type;
}
