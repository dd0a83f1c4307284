// The changes of a report as one block of bytes: what columns it has, then the marked rows of each buffer.
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/changes/change_rows.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr std::u16string_view kBanner = u"Corvane ChangeBlob";
constexpr std::u16string_view kVersion = u"Version 25.0"; // readers take any

struct Section {
    RFBufferKind kind;
    std::u16string_view label;
};
constexpr Section kSections[] = {
    {RFBufferKind::primary, u"DATA"}, {RFBufferKind::deleted, u"DELETE"}, {RFBufferKind::filtered, u"FILTER"}};

// The row header as column 0.
constexpr int32_t kHeaderType = 17, kHeaderMark = 4;

void writeColumns(const std::vector<RFValueType>& types, RF_MI_DATA_BLOB& stream) {
    stream.WriteInt32(int32_t(types.size()));
    stream.WriteInt32(kHeaderType);
    stream.WriteInt32(kHeaderMark);
    for (size_t column = 1; column < types.size(); column++)
        stream.WriteInt32(int32_t(types[column]));
}

bool readColumns(const std::vector<RFValueType>& types, RF_MI_DATA_BLOB_ITER& stream) {
    if (stream.ReadInt32() != int32_t(types.size()) || stream.ReadInt32() != kHeaderType ||
        stream.ReadInt32() != kHeaderMark)
        return false;
    auto isDate = [](int32_t type) {
        return type == int32_t(RFValueType::datetime) || type == int32_t(RFValueType::date);
    };
    for (size_t column = 1; column < types.size(); column++) {
        int32_t theirs = stream.ReadInt32(), ours = int32_t(types[column]);
        if (theirs != ours && !(isDate(theirs) && isDate(ours)))
            return false;
    }
    return true;
}

// Not everybody names deletions after an update. Those are done that went there from here, if the sender does not still
// have them to write.
bool isSavedThere(const RFRow& row, const RFChangeMerge& merge) {
    const bool isGivenDeletion = row.flags.has(RFRowFlag::excluded) && row.sharing == RFRowSharing::given;
    return merge.saved.contains(&row) || (isGivenDeletion && !merge.unsaved.contains(&row));
}

// Rows that changed or went after the sender had saved them: the next update must know what the database has.
void noteSavedValues(RFColumnTable& table, const RFChangeMerge& merge) {
    for (RFDataBuffer* buffer : table.buffers()) {
        for (int index = 0; index < buffer->rowCount(); index++) {
            RFRow& row = buffer->row(index);
            const auto saved = merge.savedOlder.find(&row);
            if (saved == merge.savedOlder.end() || row.sharing == RFRowSharing::none)
                continue;
            if (const RFSharedRow* shared = table.rows().shared(row, saved->second)) {
                buffer->SetOriginals(index, shared->values);
            } else if (row.isNew()) {
                row.flags.set(RFRowFlag::isNew, false);
                for (int column = 1; column < table.count(); column++)
                    if (!table.columns[size_t(column)].isBlob())
                        buffer->SetColumnModified(index, column, true);
            }
        }
    }
}

// All other rows with changes keep them.
void settle(RFRowframe& report, auto isSaved) {
    std::unordered_set<const RFRow*> unsaved;
    for (const RFDataBuffer* buffer : report.instance.columns->buffers()) {
        for (int index = 0; index < buffer->rowCount(); index++)
            if (const RFRow& row = buffer->row(index); row.flags.word() != 0 && !isSaved(row))
                unsaved.insert(&row);
    }
    report.ResetUpdate(unsaved);
}

} // namespace

std::vector<std::byte> RFRowframe::GetChangeBlob(int& rowCount) {
    const RFDataRows dataRows(instance);
    RFColumnTable& table = *instance.columns;
    rowCount = 0;
    for (const Section& section : kSections)
        rowCount += rfTableCountChangeRows(table, section.kind);
    table.rows().setAwaitingAnswer(rowCount > 0);
    if (rowCount == 0)
        return {};

    RF_MI_DATA_BLOB stream;
    stream.WriteText(kBanner);
    stream.WriteText(kVersion);
    writeColumns(table.rows().columns(), stream);
    for (const Section& section : kSections) {
        stream.WriteText(section.label);
        stream.WriteInt32(rfTableCountChangeRows(table, section.kind));
        rfTableWriteChangeRows(table, section.kind, stream);
    }

    // Once their deletion was told, all rows that were saved with them are done with.
    bool isDeletionTold = false;
    for (int row = 0; row < table.deleted.rowCount(); row++)
        isDeletionTold |= table.deleted.row(row).flags.has(RFRowFlag::sent);
    if (isDeletionTold)
        settle(*this, [](const RFRow& row) { return row.flags.has(RFRowFlag::sent); });
    return stream.takeBytes();
}

int RFRowframe::SetChangeBlob(std::span<const std::byte> blob) {
    const RFDataRows dataRows(instance);
    constexpr int kOtherColumns = -3, kDamaged = -1;
    RFColumnTable& table = *instance.columns;
    RF_MI_DATA_BLOB_ITER stream(blob);
    std::optional<std::u16string> banner = stream.ReadText();
    if (!banner || !ShrEqualsIgnoringCase(*banner, kBanner) || table.rows().isInPass())
        return kDamaged;
    stream.ReadText(); // the version
    table.columnsChanged();
    if (!readColumns(table.rows().columns(), stream))
        return stream.isGood() ? kOtherColumns : kDamaged;

    RFChangeMerge merge;
    int result = 0;
    for (const Section& section : kSections) {
        if (stream.ReadText() != section.label ||
            !rfInstanceApplyChangeRows(table, section.kind, stream.ReadInt32(), stream, merge) || !stream.isGood()) {
            result = kDamaged;
            break;
        }
    }
    if (merge.rowsApplied == 0)
        return result;
    table.rows().setAwaitingAnswer(false);

    // The rows before a damaged one stay: they must be seen in order as well.
    if (merge.hasSaved && result == 0) {
        noteSavedValues(table, merge);
        settle(*this, [&](const RFRow& row) { return isSavedThere(row, merge); });
    }
    rfArrangeRows(*this);
    rfInstanceRowsChanged(instance, {RFRowsChange::replaced});
    return result;
}
