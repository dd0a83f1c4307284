// The loop of an import by position: the fields of each row go to the columns in their order.
#include "rf/data/patience.h"
#include "rf/engine/definition/generated_names.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/import/import.h"
#include "rf/output/import/import_data.h"
#include "rf/output/import/item_import.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// A copy is changed, because others may share the reader's region. A format with plain numbers
// writes 1234.5 even where the user's region has a comma.
ShrRegion regionOf(const RFImportData& reader) {
    ShrRegion region = *reader.settings.region;
    if (reader.hasPlainNumbers()) {
        region.decimalPoint = u'.';
        region.thousandsSeparator = u',';
    }
    return region;
}

class Import {
public:
    Import(RFRowframe& report, RFImportData& reader)
        : m_report(report), m_reader(reader), m_items(report, regionOf(reader), RFItemImport::Misfit::adapted,
                                                      [this] { return u"row " + ShrIntegerText(m_sourceRow); }) {}

    int run() {
        RFImportSettings& range = m_reader.settings;
        int room = 0;
        for (int column = range.firstTarget; column < m_items.columnCount(); ++column)
            room += m_items.isFilled(column);
        // The range ends with the last column that can be filled: start column 2 and three such
        // columns give 4. Without any it ends before it starts, and Open refuses it, so this must
        // come first.
        range.endColumn = std::min(range.endColumn, range.startColumn + room - 1);
        if (const int result = m_reader.Open(); result != 0)
            return result;

        int count = 0, result = 0;
        // Criteria are bounded by the rows that the report has: with 3 rows and start row 1, at
        // most two rows are taken.
        while (result == 0 && (!m_takesCriteria || count < m_report.RowCount() - range.startRow)) {
            result = importRow(count);
            // Rows 2 to 4 differ by 2, so the third row makes the count 3 and ends the loop before
            // another row is fetched. Lost patience ends it in the same way, with the count so
            // far.
            if (result == 0 && (++count > range.endRow - range.startRow || !RFPatience::goesOn(count)))
                break;
            if (result == 0)
                result = m_reader.NextRow();
        }
        // Done after a failure too, because the rows before it stay in the report.
        m_items.finish();
        return result == 0 || result == RFImportData::kEndOfData ? count : result;
    }

private:
    // 0 when the row has no room for another field.
    int nextTarget(int column) {
        // Columns that cannot be filled use up no field: if column 2 is computed, the second field
        // goes to column 3. kNextRowBegins is below 1 and ends the search.
        do
            column = m_reader.NextColumn(column);
        while (column >= 1 && column < m_items.columnCount() && !m_items.isFilled(column));
        return column >= 1 && column < m_items.columnCount() ? column : 0;
    }

    // Criteria go into the rows that are there, each one below its number in the source: the first may be the sort row.
    int importRow(int count) {
        // Set before an item is put, because the place named in a refusal is made from it.
        m_sourceRow = m_reader.settings.startRow + count;
        if (m_takesCriteria)
            m_items.beginCriteria(m_sourceRow);
        else
            m_items.beginRow();
        if (const int result = m_reader.SkipLeadingColumns(); result != 0)
            return result;
        const RFImportSettings& range = m_reader.settings;
        for (int source = range.startColumn, column = 0; source <= range.endColumn; ++source) {
            if ((column = nextTarget(column)) == 0)
                break;
            const RFImportField field = m_reader.ReadField();
            // A short row is complete as it is: its other columns keep what they have, as they do
            // for an empty text.
            if (field.result != 0)
                return field.result == RFImportField::kEndOfRow ? 0 : field.result;
            if (!field.text.empty() && !m_items.put(column, field.text))
                return RF_IMPORT_REJECTED;
        }
        return 0;
    }

    RFRowframe& m_report;
    RFImportData& m_reader;
    const bool m_takesCriteria = m_report.instance.isQueryMode;
    int m_sourceRow = 0;
    RFItemImport m_items;
};

} // namespace

bool rfIsImportable(const RFColumnDef& column) {
    return !column.isDeleted() && !column.compute && column.type != RFValueType::blob &&
           !column.flags.has(RFColumnFlag::notFetched) && !column.name.starts_with(kUnseenColumn);
}

int rfImportRun(RFRowframe& report, RFImportData& reader) {
    // New rows would change the table under the pass that is walking through it.
    if (report.instance.columns->rows().isInPass())
        return RF_IMPORT_BAD_REQUEST;
    // A report in query mode takes criteria; one that shows its rows takes rows for it.
    std::optional<RFDataRows> dataRows;
    // Comes before Import, which looks up the table and its columns when it is made, and lasts
    // until the run is over.
    if (!report.instance.isQueryMode)
        dataRows.emplace(report.instance);
    return Import(report, reader).run();
}
