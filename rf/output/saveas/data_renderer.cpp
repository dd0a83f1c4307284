/*
 * Saves the rows of a report as plain data, without its bands or layout. rfSaveRowsAs() finds the
 * format in kDataTypes, takes over texts that are still being typed, and hands the rows to
 * ShrExport through PrimaryRows, which picks the columns. rfExporterFormat() reads the same table,
 * so a caller can learn first whether a format is one of these.
 */
#include "rf/output/saveas/data_renderer.h"

#include "include/rowframe.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/database/sql_writer.h"
#include "runtime/region.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

struct DataType {
    RFSaveAsFormat type;
    ShrExportFormat format;
    bool needsAcceptedText = false; // the others save the rows as they were before a text that is refused
    // When false, a successful save returns 1 instead of the number of rows.
    bool countsRows = true;
};

using Type = RFSaveAsFormat;
using Format = ShrExportFormat;
constexpr DataType kDataTypes[] = {
    {Type::biff2, Format::biff2, true},
    {Type::text, Format::text, true},
    {Type::csv, Format::csv},
    {Type::sylk, Format::sylk},
    {Type::wks, Format::wks},
    {Type::wk1, Format::wk1},
    {Type::dif, Format::dif},
    {Type::dbase2, Format::dbase2},
    {Type::dbase3, Format::dbase3},
    {Type::sql, Format::sql},
    {Type::clipboard, Format::clipboard},
    {Type::biff5, Format::biff5},
    {Type::biff8, Format::biff8},
    {Type::xlsx, Format::xlsx, true, false},
    {Type::xlsb, Format::xlsb, true, false},
};

const DataType* dataTypeOf(RFSaveAsFormat format) {
    // Formats numbered above xlsb are saved as text; one below that is missing from the table
    // gives null.
    const auto found = std::ranges::find(kDataTypes, format > Type::xlsb ? Type::text : format, &DataType::type);
    return found == std::end(kDataTypes) ? nullptr : found;
}

bool isSaved(const RFColumnDef& column) {
    return !column.isDeleted() && !column.flags.has(RFColumnFlag::notFetched) && !column.isBlob() &&
           column.type != RFValueType::timestamp;
}

std::u16string headingOf(const RFColumnDef& column, int number) {
    const std::u16string& name = column.databaseName.empty() ? column.name : column.databaseName;
    // The database name goes before the column's name, and of either only the last part is used. A
    // column without both becomes col_3 if its number is 3, counted with the columns that are not
    // saved.
    return name.empty() ? u"col_" + ShrIntegerText(number) : ShrSqlSplitName(name).back().text;
}

class PrimaryRows final : public ShrExportSource {
public:
    explicit PrimaryRows(const RFColumnTable& table) : m_rows(table.primary) {
        for (int number = 1; number < table.count(); ++number) {
            const RFColumnDef& column = table.columns[size_t(number)];
            if (!isSaved(column))
                continue;
            // Maps places in the file to column numbers, in step with `columns`: when 1, 2 and 4
            // are saved, value 2 in readRow() comes from column 4.
            m_numbers.push_back(number);
            columns.push_back(
                {headingOf(column, number), column.type, std::max(int(column.length) - 1, 0), column.scale});
        }
    }

    int rowCount() const override { return m_rows.rowCount(); }
    void readRow(int row, std::span<RFValueView> values) const override {
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = m_rows.item(row, m_numbers[i]);
    }

private:
    // A reference, so the column table has to outlive this source.
    const RFDataBuffer& m_rows;
    std::vector<int> m_numbers;
};

char16_t decimalPointOf(const RFInstance& instance) {
    // The host's output locale goes before the region of the report's own formats.
    const auto* host = instance.states.find<RFHostSettings>();
    return host && host->outputLocale ? ShrRegion::named(*host->outputLocale)->decimalPoint
                                      : instance.formats.region().decimalPoint;
}

} // namespace

std::optional<ShrExportFormat> rfExporterFormat(RFSaveAsFormat format) {
    const DataType* type = dataTypeOf(format);
    return type ? std::optional(type->format) : std::nullopt;
}

int rfSaveRowsAs(RFRowframe& report, const RFSaveAsInfo& info) {
    RFInstance& instance = report.instance;
    // Needs a format for which rfExporterFormat() gives a value.
    const DataType& type = *dataTypeOf(info.format);
    const RFDataRows dataRows(instance);
    // The call stands first so that typed texts are taken over for every format; a refusal stops
    // only those that need them accepted.
    if (!rfAcceptTypedTexts(instance) && type.needsAcceptedText)
        return RF_FAILED;
    // Counted after the typed texts are taken over and before the export.
    const int rows = report.RowCount();
    const ShrExportOptions options{info.file, info.hasHeadings, info.encoding, decimalPointOf(instance)};
    if (!ShrExport(type.format, PrimaryRows(*instance.columns), options))
        return RF_FAILED;
    return type.countsRows ? rows : 1;
}
