#include "runtime/export/exporter.h"

#include "runtime/export/writers.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <climits>

namespace {

struct Format {
    ShrExportFormat format;
    bool (*write)(ShrExportJob&);
    int mostLines = INT_MAX; // with that of the headings
    int mostColumns = INT_MAX;
    bool hasHeadingLine = true;
};

using enum ShrExportFormat;
constexpr Format kFormats[] = {
    {text, ShrWriteTabbedText},
    {csv, ShrWriteCsv},
    {clipboard, ShrWriteClipboard},
    {dif, ShrWriteDif},
    {sql, ShrWriteSql, INT_MAX, INT_MAX, false},
    {sylk, ShrWriteSylk},
    {wks, ShrWriteWks, 2048, 256},
    {wk1, ShrWriteWk1, 8192, 256},
    {dbase2, ShrWriteDbase2, 65535, 32, false},
    {dbase3, ShrWriteDbase3, INT_MAX, 255, false},
    {biff2, ShrWriteBiff2, 65535, 256},
    {biff5, ShrWriteBiff5, 16384, 256},
    {biff8, ShrWriteBiff8, 65536, 256},
    {xlsx, ShrWriteXlsx, 1048576, 16384},
    {xlsb, ShrWriteXlsb, 1048576, 16384},
    {xml, ShrWriteXmlTable, INT_MAX, INT_MAX, false},
};

std::u16string holdsAtMost(int count, std::u16string_view things) {
    return u"a file of this type holds at most " + ShrIntegerText(count) + u" " + std::u16string(things);
}

} // namespace

void ShrValueTable::readRow(int row, std::span<RFValueView> values) const {
    const std::vector<RFValue>& held = rows[size_t(row)];
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = i < held.size() ? held[i].view() : RFValueView(columns[i].type);
}

bool ShrExport(ShrExportFormat wanted, const ShrExportSource& source, const ShrExportOptions& options) {
    const Format& format = *std::ranges::find(kFormats, wanted, &Format::format);
    ShrExportJob job(source, options);
    const int mostRows = format.mostLines - (format.hasHeadingLine && options.hasHeadings);
    if (source.columns.empty())
        return job.refuse(u"there is no column to save");
    if (source.rowCount() > mostRows)
        return job.refuse(holdsAtMost(mostRows, u"rows"));
    if (job.columnCount() > format.mostColumns)
        return job.refuse(holdsAtMost(format.mostColumns, u"columns"));
    if (!format.write(job))
        return false;
    job.tellLosses();
    return true;
}
