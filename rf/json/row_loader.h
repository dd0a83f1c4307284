// JSON rows into the buffers of one report. A value that its column cannot take is told and left out; a row without any
// value is not added. No host code runs meanwhile, and nobody hears of the new rows yet.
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
    const JsonNode* before = nullptr; // of one that was changed
};

class RFJsonRowLoader {
public:
    // A drop-down report has the name of its column.
    RFJsonRowLoader(RFInstance&, RFJsonPlacing, RFJsonErrorList&, std::optional<std::u16string_view> childName = {});

    // These give the number of rows that were added, or RF_JSON_BEYOND_ROWS. No rows at all are an empty array.
    int LoadRows(const JsonNode* rows, RFBufferKind, const RFJsonRowRange& = {});
    int loadStatusRows(const JsonNode* rows, RFBufferKind, const RFJsonRowRange&);
    // Deleted rows go to their buffer; naming one leaves out the rows that do not belong there.
    int LoadModelRows(const JsonNode& rows, int buffer, const RFJsonRowRange&);

    // The values of a flat object that are not null, with their columns.
    std::vector<std::pair<int, RFValue>> valuesOf(const JsonNode& row, RFBufferKind);
    // The cells of a row, and what their columns make of a value. Nothing, and that is told, when they cannot take it.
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

// Anything but the statuses 1 to 3 makes a row that is as the database has it.
void rfJsonApplyStatus(RFFlags<RFRowFlag>&, RFBufferKind, int status);
