// WKS and WK1 worksheets. The second has more rows, and knows times of day.
#include "platform/files.h"
#include "runtime/export/records.h"
#include "runtime/export/sheet_cell.h"
#include "runtime/export/writers.h"

namespace {

enum Record : uint16_t { kBegin = 0, kEnd = 1, kRange = 6, kColumnWidth = 8, kNumber = 14, kLabel = 15 };
enum Version : uint16_t { kWks = 0x0404, kWk1 = 0x0406 };
enum Format : uint8_t { kDate = 0xF2, kTime = 0xFB, kDefault = 0xFF };

constexpr size_t kLongestLabel = 239;
// 1 January 2100 in days from 30 December 1899. The last day written as a date is 31 December
// 2099, day 73050; later ones become labels.
constexpr double kYear2100 = 73051;
constexpr char kAlignLeft = '\'';

// Nothing for a moment that no format shows whole.
std::optional<Format> formatOf(const ShrCellNumber& number, Version version) {
    if (number.format == ShrCellFormat::general)
        return kDefault;
    if (number.format == ShrCellFormat::date && number.value < kYear2100)
        return kDate;
    // A time in WKS, a date with a time and a time with a fraction of a second find no format
    // here, so write() makes labels of them.
    if (number.format == ShrCellFormat::time && version == kWk1)
        return kTime;
    return std::nullopt;
}

// Labels know no control characters.
std::u16string oneLine(std::u16string text) {
    // Each control character becomes one blank, line breaks and tabs too, so the text keeps its
    // length.
    std::ranges::replace_if(
        text, [](char16_t c) { return c < u' '; }, u' ');
    return text;
}

bool write(ShrExportJob& job, Version version) {
    const int codePage = version == kWks ? 850 : 437; // the files cannot name one: these are what readers expect
    // The whole sheet is built in memory, and the file is replaced in one step at the end.
    std::string bytes;
    ShrAppendRecord(bytes, kBegin, version);
    // The first and the last cell, counted from 0. Without lines, std::max() keeps the last line
    // at 0, where -1 would become 65535.
    ShrAppendRecord(bytes, kRange, uint32_t(0), uint16_t(job.columnCount() - 1),
                    uint16_t(std::max(job.lineCount() - 1, 0)));
    for (int column = 0; column < job.columnCount(); ++column) {
        // Both limits fit the single byte of the field: a column of 300 characters gets 240 in
        // WK1.
        const int widest = version == kWks ? 72 : 240;
        ShrAppendRecord(bytes, kColumnWidth, uint16_t(column), uint8_t(std::min(job.columnWidth(column) + 1, widest)));
    }
    job.forEachCell([&](int line, int column, const RFValueView& value) {
        // A null leaves no record, so its cell stays empty.
        if (value.isNull())
            return;
        job.noteNumber(value);
        // A value becomes a label for one of two reasons: it is no number to a spreadsheet, or
        // this version has no format for it.
        const std::optional<ShrCellNumber> number = ShrCellNumberOf(value);
        if (const std::optional<Format> format = number ? formatOf(*number, version) : std::nullopt)
            return ShrAppendRecord(bytes, kNumber, *format, uint16_t(column), uint16_t(line), number->value);
        const std::string label = job.encoded(oneLine(ShrValueText(value)), codePage, kLongestLabel);
        ShrAppendRecord(bytes, kLabel, kDefault, uint16_t(column), uint16_t(line), kAlignLeft, label, '\0');
    });
    ShrAppendRecord(bytes, kEnd);
    return cvReplaceFile(job.options.file, std::as_bytes(std::span(bytes)));
}

} // namespace

bool ShrWriteWks(ShrExportJob& job) {
    return write(job, kWks);
}

bool ShrWriteWk1(ShrExportJob& job) {
    return write(job, kWk1);
}
