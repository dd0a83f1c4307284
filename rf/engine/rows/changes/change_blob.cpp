// The changes of a report as one block of bytes: what columns it has, then the marked rows of each buffer. Behind them
// stands what older releases pass over.
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/received_rows.h"
#include "rf/engine/rows/changes/sent_rows.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "runtime/reason.h"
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
constexpr std::u16string_view kNotes = u"NOTES";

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

// What an update has written counts as saved from now on, unless the host's transaction has it and may still be taken
// back. All other rows with changes keep them.
void settleWritten(RFRowframe& report) {
    rfFollowRollback(report.instance);
    rfSettleCommitted(report.instance);
    const RFRowStore& rows = report.instance.columns->rows();
    std::unordered_set<const RFRow*> unsaved;
    bool isAnyWritten = false;
    for (const RFDataBuffer* buffer : report.instance.columns->buffers()) {
        for (int index = 0; index < buffer->rowCount(); index++) {
            const RFRow& row = buffer->row(index);
            const bool isWritten = row.flags.has(RFRowFlag::written) && !rows.written.has(row.id);
            isAnyWritten |= isWritten && row.isUnsaved();
            if (row.flags.word() != 0 && !isWritten)
                unsaved.insert(&row);
        }
    }
    if (isAnyWritten)
        report.ResetUpdate(unsaved);
}

// Reads the changes, up to the first that is damaged.
RFChangeMessage readMessage(const std::vector<RFValueType>& types, const std::vector<bool>& blobs,
                            RF_MI_DATA_BLOB_ITER& stream) {
    RFChangeMessage message;
    for (const Section& section : kSections) {
        if (stream.ReadText() != section.label)
            return message;
        for (int count = stream.ReadInt32(); count > 0; count--) {
            RFRowRecord record = rfReadRecord(stream, types, blobs);
            if (!stream.isGood())
                return message;
            message.changes.push_back({section.kind, std::move(record)});
        }
    }
    message.isSound = stream.isGood();
    if (!message.isSound || stream.isAtEnd())
        return message;
    message.isSound = stream.ReadText() == kNotes;
    message.sender = rfReadSender(stream);
    for (RFChangeMessage::Change& change : message.changes)
        change.record.notes = rfReadNotes(stream, types);
    message.isSound = message.isSound && stream.isGood() && message.sender.name != 0;
    if (!message.isSound)
        message.changes.clear(); // without the notes they would mean other rows
    return message;
}

// All other rows are as high as they were: to measure millions of them again takes seconds.
void tellOfAnswered(RFInstance& instance, const std::vector<int>& answered) {
    constexpr RFRowsEvent kOneItem{RFRowsChange::itemChanged, 0, 1};
    constexpr size_t kFewRows = 100; // to look at each of more takes longer than to place all
    std::vector<std::pair<RFInstance*, RFStaleLayout>> steady;
    for (const RFColumnTable* shown : instance.columns->rows().reports())
        if (shown->instance.layout->keepsOtherHeights(kOneItem))
            steady.emplace_back(&shown->instance, shown->instance.isLayoutStale);
    rfInstanceRowsChanged(instance, {RFRowsChange::itemChanged}); // which no host hears
    for (const auto& [shown, before] : steady) {
        shown->isLayoutStale = before;
        if (answered.size() > kFewRows)
            shown->isLayoutStale.addRowsAlone();
        for (const int row : answered)
            if (shown->isLayoutStale)
                shown->layout->rowsChanged({RFRowsChange::itemChanged, row, 1});
            else
                shown->report->rowsChanged({RFRowsChange::itemChanged, row, 1}); // it may be as high as before, too
    }
}

} // namespace

bool rfTakeChanges(RFRowframe& report, RFChangeMessage message) {
    if (!rfRetrieveRemainingRows(report.instance)) // it must be known which rows are here
        return false;
    settleWritten(report);
    const bool isTaken = rfTableTakeChanges(*report.instance.columns, message);
    if (!message.changes.empty()) { // the rows before a damaged one stay: they must be seen in order as well
        rfArrangeRows(report);
        rfInstanceRowsChanged(report.instance, {RFRowsChange::replaced});
    }
    return isTaken && message.isSound;
}

void rfTakeAnswer(RFRowframe& report, std::span<const std::byte> changes) {
    const RFDataRows dataRows(report.instance);
    RFColumnTable& table = *report.instance.columns;
    RF_MI_DATA_BLOB_ITER stream(changes);
    for (const std::u16string_view expected : {kBanner, kVersion})
        if (stream.ReadText() != expected)
            return;
    table.columnsChanged();
    if (!readColumns(table.rows().columns(), stream))
        return;
    RFChangeMessage answer = readMessage(table.rows().columns(), rfShownBlobs(table), stream);
    const int rowsBefore = table.primary.rowCount();
    rfTableTakeChanges(table, answer);
    const RFRowLedger& ledger = table.rows().ledger;
    std::vector<int> answered;
    int next = 0; // the answer names the rows in the order in which they were sent
    for (const RFChangeMessage::Change& change : answer.changes) {
        const int index =
            change.record.notes.origin ? table.primary.FindRowById(change.record.notes.origin->number, next) : -1;
        if (index < 0)
            continue;
        next = index + 1;
        answered.push_back(index);
        // Whoever has taken a change back meanwhile has what is saved.
        RFRow& row = table.primary.row(index);
        bool isChanged = row.isNew() || ledger.isRefused(row) || !ledger.account(row.id).unanswered.empty();
        for (int column = 1; column < table.count(); ++column)
            isChanged |= row.hasOriginal(column) || table.columns[size_t(column)].isBlob();
        if (!isChanged)
            row.flags.set(RFRowFlag::modified, false);
    }
    if (table.primary.rowCount() == rowsBefore)
        tellOfAnswered(report.instance, answered);
    else
        rfInstanceRowsChanged(report.instance, {RFRowsChange::replaced});
}

void rfBeginSending(RFRowframe& report) {
    rfFollowRollback(report.instance);
}

// Deletions that were sent count as saved, and so do the rows that were saved with them.
void rfFinishSending(RFRowframe& report) {
    const RFDataBuffer& deleted = report.instance.columns->deleted;
    for (int row = 0; row < deleted.rowCount(); row++)
        if (deleted.row(row).flags.has(RFRowFlag::written))
            return settleWritten(report);
}

std::vector<std::byte> RFRowframe::GetChangeBlob(int& rowCount) {
    const RFDataRows dataRows(instance);
    rfBeginSending(*this);
    RFColumnTable& table = *instance.columns;
    RF_MI_DATA_BLOB stream;
    stream.WriteText(kBanner);
    stream.WriteText(kVersion);
    writeColumns(table.rows().columns(), stream);
    rowCount = 0;
    RF_MI_DATA_BLOB notes;
    for (const Section& section : kSections) {
        stream.WriteText(section.label);
        rowCount += rfTableWriteChangeRows(table, section.kind, stream, notes);
    }
    if (rowCount == 0)
        return {};
    stream.WriteText(kNotes);
    rfWriteSender(stream, table.rows());
    stream.append(std::move(notes));
    rfFinishSending(*this);
    return stream.takeWithZones();
}

int RFRowframe::SetChangeBlob(std::span<const std::byte> blob) {
    const RFDataRows dataRows(instance);
    constexpr int kOtherColumns = -3, kDamaged = -1;
    RFColumnTable& table = *instance.columns;
    RF_MI_DATA_BLOB_ITER stream(blob);
    const ShrReasonScope call;
    const auto refuse = [&] {
        return call.explain(u"These are no changes of a report, or they are damaged."), kDamaged;
    };
    if (table.rows().isInPass())
        return kDamaged;
    std::optional<std::u16string> banner = stream.ReadText();
    if (!banner || !ShrEqualsIgnoringCase(*banner, kBanner))
        return refuse();
    stream.ReadText(); // the version
    table.columnsChanged();
    if (!readColumns(table.rows().columns(), stream))
        return stream.isGood() ? (ShrNoteReason(u"These are changes of other columns."), kOtherColumns) : refuse();
    return rfTakeChanges(*this, readMessage(table.rows().columns(), rfShownBlobs(table), stream)) ? 0 : refuse();
}
