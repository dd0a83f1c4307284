// Tables of values as files that other programs open. The exporter knows nothing of reports: whoever has columns and
// rows can be saved in every format.
#pragma once

#include "runtime/export/encoding.h"
#include "runtime/value/value.h"

#include <span>
#include <string>
#include <vector>

struct ShrExportColumn {
    std::u16string name;
    RFValueType type = RFValueType::string;
    int length = 0;          // of texts: the characters that were declared; 0 when there is no limit
    int scale = 0;           // of decimals
    bool isMoment = false;   // its times have a zone
    bool isKey = false;      // finds a row in the table that it came from
    bool isNumbered = false; // by the database, when a row is new
    std::u16string format;   // of numbers, as spreadsheets spell it: "#,##0.00". Workbooks alone keep it
};

struct ShrExportTotal {
    RFValue value;
    bool isSum = false; // of its column
};

// Writers read the rows in order, some of them twice.
class ShrExportSource {
public:
    virtual ~ShrExportSource() = default;

    virtual int rowCount() const = 0;
    // One value of each column's type, valid as long as the source. Rows count from 0.
    virtual void readRow(int row, std::span<RFValueView> values) const = 0;
    // For lines and workbooks, which are written once and in order: brings other rows in the place of these, if there
    // are any. Behind the last one the formats of a workbook's columns are final, and its direction.
    virtual bool next() const { return false; }
    // What a workbook has below the last row, by column: totals, and what they are. Empty without any.
    virtual std::vector<ShrExportTotal> totals() const { return {}; }

    std::vector<ShrExportColumn> columns;
};

// A source that holds its values. Short rows end in nulls.
class ShrValueTable final : public ShrExportSource {
public:
    int rowCount() const override { return int(rows.size()); }
    void readRow(int row, std::span<RFValueView> values) const override;

    std::vector<std::vector<RFValue>> rows;
};

enum class ShrExportFormat {
#define SHR_EXPORT_FORMAT(name, ...) name,
#include "runtime/export/formats.inc"
};

// What the columns' names and the texts become in a file.
enum class ShrExportKind {
    lines,   // of text, one for each row: no value may hold a line break
    records, // whose columns have names and lengths in any case
    sheet,
    workbook, // a sheet with fonts and formats, which people read
};
ShrExportKind ShrExportKindOf(ShrExportFormat format);

struct ShrExportOptions {
    std::u16string file;
    bool hasHeadings = false; // records name their columns anyway
    ShrEncoding encoding = ShrEncoding::none;
    char16_t decimalPoint = u'.'; // where numbers and seconds are text for people and for our import
    bool isFromRight = false;     // the first column of a workbook is the one at the right
    std::u16string title;         // of its sheet, and of each page that is printed
};

// False leaves an older file as it was. The log tells of tables that are too large for the format, and of texts that it
// could not hold as they are.
bool ShrExport(ShrExportFormat format, const ShrExportSource& source, const ShrExportOptions& options);
