// Adds JSON rows to the buffers of one report. A value that does not fit its column is reported as an error and left
// out. A row without any value is not added. No host code runs meanwhile, and the caller must notify everything that
// shows the rows.
#pragma once

#include "rf/engine/query/query_mode.h"
#include "rf/json/error_list.h"
#include "rf/json/placing.h"

// Counted from 1; below that they are not given.
struct RFJsonRowRange {
    int first = -1, last = -1;
};

// A row with a status, as documents with a header have them.
struct RFJsonStatusRow {
    static constexpr int kDeleted = 4;
    static std::optional<RFJsonStatusRow> of(const JsonNode& row);

    int status;
    const JsonNode& columns;
};
// Each of its items is [value] or [value, 1, original].
struct RFJsonStatusItem {
    explicit RFJsonStatusItem(const JsonNode& parts);
    const JsonNode* now;
    const JsonNode* before = nullptr; // the original value of a changed item
};

class RFJsonRowLoader {
public:
    // A drop-down report has the name of its column.
    RFJsonRowLoader(RFInstance&, RFJsonPlacing, RFJsonErrorList&, std::optional<std::u16string_view> childName = {});

    // These give the number of rows that were added, or RF_JSON_BEYOND_ROWS. No rows at all are an empty array.
    int LoadRows(const JsonNode* rows, RFBufferKind, const RFJsonRowRange& = {});
    int loadStatusRows(const JsonNode* rows, RFBufferKind, const RFJsonRowRange&);
    // Deleted rows go to the buffer of deleted rows. If `buffer` is given, rows of other buffers are left out.
    int LoadModelRows(const JsonNode& rows, int buffer, const RFJsonRowRange&);

    // The values of a flat object that are not null, with their columns.
    std::vector<std::pair<int, RFValue>> valuesOf(const JsonNode& row, RFBufferKind);
    // The cells of a row, and the conversion of a value to the type of its column. A value that does not fit is
    // reported as an error.
    std::span<const RFJsonPlacing::Cell> cellsOf(const JsonNode& row) { return m_placing.cellsOf(row); }
    std::optional<RFValueView> ConvertValue(const JsonNode& value, const RFJsonPlacing::Cell&, int number, RFBufferKind,
                                            bool isOriginal = false);

private:
    bool loadPlainRow(const JsonNode& row, int number, RFDataBuffer&);
    bool loadStatusRow(const RFJsonStatusRow& row, int number, std::u16string_view arrayName, RFDataBuffer&);

    const RFDataRows m_dataRows;
    RFColumnTable& m_table; // of the report that owns the rows
    const ShrRegion& m_region;
    RFJsonPlacing m_placing;
    RFJsonErrorList& m_errors;
    const std::optional<std::u16string_view> m_childName;
};

// Any status but 1 to 3 means an unchanged row of the database.
void rfJsonApplyStatus(RFFlags<RFRowFlag>&, RFBufferKind, int status);
