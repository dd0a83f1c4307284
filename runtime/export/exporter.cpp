/*
 * Picks the writer for a format from a table, checks the source against the limits of that format
 * and runs the writer on a job. Losses are logged only after it succeeded.
 */
#include "runtime/export/exporter.h"
#include "platform/rows_by.h"

#include "runtime/export/writers.h"
#include "runtime/text/text.h"

#include <climits>

namespace {

struct Format {
    ShrExportKind kind;
    bool (*write)(ShrExportJob&);
    int mostLines, mostColumns;
};

constexpr int kNoLimit = INT_MAX;
constexpr CVRowsBy<ShrExportFormat, Format> kFormats({
#define SHR_EXPORT_FORMAT(name, kind, ...) {ShrExportKind::kind, __VA_ARGS__},
#include "runtime/export/formats.inc"
});

std::u16string holdsAtMost(int count, std::u16string_view things) {
    return u"a file of this type holds at most " + ShrIntegerText(count) + u" " + std::u16string(things);
}

} // namespace

void ShrValueTable::readRow(int row, std::span<RFValueView> values) const {
    const std::vector<RFValue>& held = rows[size_t(row)];
    // A null of the column's type stands in for each value that a short row lacks.
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = i < held.size() ? held[i].view() : RFValueView(columns[i].type);
}

ShrExportKind ShrExportKindOf(ShrExportFormat format) {
    return kFormats[format].kind;
}

bool ShrExport(ShrExportFormat wanted, const ShrExportSource& source, const ShrExportOptions& options) {
    const Format& format = kFormats[wanted];
    // Headings take one of the lines, except in records, which keep names apart: 100 lines leave
    // 99 rows.
    const int mostRows = format.mostLines - (format.kind != ShrExportKind::records && options.hasHeadings);
    ShrExportJob job(source, options, mostRows);
    if (source.columns.empty())
        return job.refuse(u"there is no column to save");
    // This sees just the first batch of rows. Later ones, from next(), are counted during the
    // walk.
    if (source.rowCount() > mostRows)
        return job.refuse(holdsAtMost(mostRows, u"rows"));
    if (job.columnCount() > format.mostColumns)
        return job.refuse(holdsAtMost(format.mostColumns, u"columns"));
    // A false from the writer has two causes. If the walk ran out of room, the reason is logged
    // here.
    if (!format.write(job))
        return job.hasAllRows() ? false : job.refuse(holdsAtMost(mostRows, u"rows"));
    job.tellLosses();
    return true;
}
