#include "rf/engine/rows/changes/sent_rows.h"

#include "rf/engine/rows/changes/row_record.h"
#include "rf/engine/rows/store/given_item.h"

#include <algorithm>

namespace {

// The saving copy was asked to save another value in this column.
bool isToldOtherwise(const RFRowAccount& account, int column, const RFValueView& value) {
    return std::ranges::any_of(account.unanswered, [&](const auto& version) {
        return version.second.exists() && !rfIsSameValue(version.second.values[size_t(column)], value);
    });
}

// A saved row is named by its version. All others are told with their items, and so are saved ones that the database
// may have numbered.
RFRowRecord recordOf(RFRowStore& rows, const RFRow& row, const std::vector<bool>& blobs, bool hasNumbers) {
    const RFRowAccount& account = rows.ledger.account(row.id);
    const bool awaitsAnswer = account.awaitsAnswer(), isKnown = rows.ledger.isKnownAsItIs(row);
    // While the other copy may be saving an older version, too, it must hear of this one whole.
    const bool isSaved = row.flags.has(RFRowFlag::written) && (isKnown || !awaitsAnswer);
    RFRowRecord record{row.flags, row.id, isSaved && !isKnown ? rows.ledger.taken(row) : row.changes};
    if (isSaved && (!hasNumbers || record.isDeleted() || record.changes == RFRow::kNever))
        return record;
    record.flags.set(RFRowFlag::written, false);
    if (isSaved)
        record.flags = {};
    else if (record.flags.word() == 0)
        record.flags.set(RFRowFlag::modified);
    record.items.resize(blobs.size());
    for (int column = 1; column < int(blobs.size()); column++) {
        RFItemRecord& item = record.items[size_t(column)];
        const RFValueType type = rows.columns()[size_t(column)];
        if (const RFBlobCell* cell = blobs[size_t(column)] ? rfBlobCell(row.item(column)) : nullptr;
            cell && (cell->isChanged || !cell->content.isEmpty()))
            item.blob = cell->content.read();
        if (!rfTravels(type))
            continue;
        item.value = row.item(column).view(type);
        if (row.hasOriginal(column) || rfIsEmptied(row, column) ||
            (awaitsAnswer && isToldOtherwise(account, column, item.value)))
            item.original = row.original(column).view(type);
    }
    return record;
}

} // namespace

int rfTableWriteChangeRows(RFColumnTable& table, RFBufferKind kind, RF_MI_DATA_BLOB& stream) {
    RFRowStore& rows = table.rows();
    const std::vector<bool> blobs = rfShownBlobs(table);
    const bool hasNumbers = std::ranges::any_of(
        table.owner().columns, [](const RFColumnDef& column) { return column.flags.has(RFColumnFlag::identity); });
    RF_MI_DATA_BLOB records;
    int count = 0;
    for (const RFRow* row : rows.rows(kind)) {
        if (row->flags.word() == 0 && !rows.ledger.account(row->id).awaitsAnswer())
            continue;
        const RFRowRecord record = recordOf(rows, *row, blobs, hasNumbers);
        rfWriteRecord(records, record, blobs);
        ++count;
        rows.ledger.note(*row, RFRowStanding::named);
        if (!record.isSaved())
            rows.ledger.noteRequested(*row);
    }
    if (kind == RFBufferKind::deleted) {
        for (const auto& [id, changes] : rows.ledger.deletionsToTell()) {
            rfWriteRecord(records, {{RFRowFlag::excluded, RFRowFlag::written}, id, changes}, blobs);
            ++count;
        }
    }
    stream.WriteInt32(count);
    stream.WriteBytes(records.takeBytes());
    return count;
}
