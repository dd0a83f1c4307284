/*
 * Turns a host's request into settings with usable ranges, and does what readers of different
 * formats share. Open checks the ranges, lets the derived reader open its source at the first row
 * and moves on to the start row; after that the caller skips the leading columns of each row
 * before it reads fields.
 */
#include "rf/output/import/import_data.h"

#include "platform/desktop/clipboard.h"
#include "platform/files.h"
#include "rf/engine/report/host/host_text.h"
#include "runtime/storage/bytes.h"
#include "runtime/text/code_page.h"

#include <climits>

RFImportSettings::RFImportSettings(const RFImportRequest& request)
    : source(request.flags & RF_IMPORT_FILE        ? Source::file
             : request.flags & RF_IMPORT_STRING    ? Source::text
             : request.flags & RF_IMPORT_CLIPBOARD ? Source::clipboard
                                                   : Source::none),
      text(rfHostText(request.text)), flags(request.flags), startRow(std::max(+request.start_row, 1)),
      endRow(request.end_row > 0 ? request.end_row : INT_MAX), startColumn(std::max(+request.start_column, 1)),
      endColumn(request.end_column > 0 ? request.end_column : INT_MAX),
      firstTarget(std::max(+request.first_target, 1)) {}

int RFImportData::Open() {
    // Import::run relies on this: without a column to fill, its end column lies before the start
    // column, which is refused here before the source is opened.
    if (settings.endColumn < settings.startColumn || settings.endRow < settings.startRow)
        return RF_IMPORT_BAD_REQUEST;
    const int result = openSource();
    return result != 0 ? result : SkipToStartRow();
}

int RFImportData::SkipToStartRow() {
    // The source is at row 1 already, so start row 3 takes two calls. If the rows run out before,
    // Open gives the end of data as its result.
    for (int row = 1; row < settings.startRow; ++row)
        if (const int result = NextRow(); result != 0)
            return result;
    return 0;
}

int RFImportData::SkipLeadingColumns() {
    // A row that ends before the start column is no failure, only a row without fields.
    for (int column = 1; column < settings.startColumn; ++column)
        if (const int result = ReadField().result; result != 0)
            return result == RFImportField::kEndOfRow ? 0 : result;
    return 0;
}

std::optional<std::u16string> rfImportReadText(const RFImportSettings& settings) {
    std::optional<std::u16string> text;
    if (settings.source == RFImportSettings::Source::file) {
        const std::optional<std::string> bytes = cvReadFile(settings.text);
        // An empty file gives nothing, while an empty text in the request stays a text.
        return bytes && !bytes->empty() ? std::optional(ShrDecodeText(*bytes)) : std::nullopt;
    }
    if (settings.source == RFImportSettings::Source::text)
        text = settings.text;
    else if (const std::optional<std::u16string> copied = cvClipboardText())
        text = ShrUpToZero(*copied);
    if (text && text->starts_with(u'\uFEFF'))
        text->erase(0, 1);
    return text;
}
