#include "rf/engine/rows/changes/state_notes.h"

#include "rf/engine/rows/changes/answers.h"
#include "rf/engine/rows/changes/received_rows.h"
#include "rf/engine/rows/changes/saved_row.h"
#include "rf/engine/rows/changes/sent_rows.h"

#include <algorithm>
#include <set>

namespace {

void takeBlobs(RFRow& row, const RFRowNotes& notes) {
    for (const auto& [column, isChanged] : notes.changedBlobs) {
        RFBlobCell& cell = rfMakeBlobCell(row.item(column));
        cell.isChanged = isChanged;
        const bool isCompared = isChanged || row.flags.has(RFRowFlag::excluded);
        if (const auto expected = notes.earlier.blobs.find(column); isCompared && expected != notes.earlier.blobs.end())
            cell.expected = expected->second;
    }
}

// A copy that opened a full state, and could not save all of it, may answer with a state. That tells what others have
// changed, as an answer by a change blob would.
void hearOfRefusals(RFColumnTable& table) {
    const RFRowLedger& ledger = table.rows().ledger;
    std::vector<RFRowRecord> refusals = rfRefusalsOf(table);
    std::erase_if(refusals, [&](const RFRowRecord& record) {
        const RFRowAccount& account = ledger.account(record.id);
        return !account.origin || account.isForOthers() || account.origin->label.copy != ledger.lastSender;
    });
    if (refusals.empty())
        return;
    RFMergedRows merged(table);
    RFAnswers answers(merged);
    for (const RFRowRecord& record : refusals)
        answers.hearOfRefusal({ledger.lastSender, record.id, record.changes}, record);
    merged.finish();
}

} // namespace

std::vector<std::byte> rfNotesOfState(RFColumnTable& table) {
    hearOfRefusals(table);
    const std::vector<bool> blobs = rfShownBlobs(table);
    RF_MI_DATA_BLOB stream, rows;
    int count = 0;
    RFNewestNumber newest(table);
    for (const RFDataBuffer* buffer : table.buffers()) {
        for (int index = 0; index < buffer->rowCount(); index++) {
            const RFRow& row = buffer->row(index);
            const RFRowAccount& account = table.rows().ledger.account(row.id);
            if (!row.isUnsaved() && !account.awaitsAnswer() && account.unanswered.empty())
                continue;
            RFRowNotes notes = rfRowNotesOf(table, row, blobs);
            notes.wasInState =
                table.rows().ledger.has(row, RFRowStanding::sent) || (row.isNew() && account.mayBeSaved());
            newest.tell(row, notes);
            rfWriteNotes(rows, notes);
            ++count;
        }
    }
    const std::vector<RFRowRecord> unwanted = rfUnwantedRows(table);
    for (const RFRowRecord& record : unwanted)
        rfWriteNotes(rows, record.notes);
    count += int(unwanted.size());
    rfWriteSender(stream, table.rows());
    stream.WriteInt32(table.rows().lastId());
    stream.WriteInt32(count);
    stream.append(std::move(rows));
    std::set<std::pair<int32_t, int>> contested;
    for (const auto& [id, account] : table.rows().ledger.accounts())
        for (const int column : account.contested)
            contested.emplace(id, column);
    stream.WriteInt32(int32_t(unwanted.size()));
    for (const RFRowRecord& record : unwanted)
        stream.WriteInt32(record.id);
    for (const auto& [id, column] : contested) { // older releases do not look for them
        stream.WriteInt32(id);
        stream.WriteInt16(int16_t(column));
    }
    return stream.takeWithZones();
}

void rfTakeNotesOfState(RFColumnTable& table, std::span<const std::byte> bytes) {
    RFRowLedger& ledger = table.rows().ledger;
    RF_MI_DATA_BLOB_ITER stream(bytes);
    RFChangeSender sender = rfReadSender(stream);
    const int32_t lastNumber = std::clamp(stream.ReadInt32(), 0, RFRowStore::kHighestRestoredId);
    std::unordered_map<int32_t, RFRowNotes> notes;
    for (int count = stream.ReadInt32(); count > 0 && stream.isGood(); count--) {
        RFRowNotes read = rfReadNotes(stream, table.rows().columns());
        notes[read.number] = std::move(read);
    }
    const bool isNamed = stream.isGood() && sender.name != 0;
    for (int count = stream.ReadInt32(); isNamed && count > 0 && stream.isGood(); count--) {
        const int32_t id = stream.ReadInt32();
        RFRowAccount& account = ledger.openAccount(id);
        account.isGone = true;
        account.savers = RFOtherSavers::near;
        account.origin = {.label = {sender.name, id, notes[id].version}, .way = RFRowOrigin::Way::opened};
        account.earlier = notes[id].earlier; // nothing in files of older releases
    }
    while (isNamed && stream.isGood() && !stream.isAtEnd()) {
        const int32_t id = stream.ReadInt32();
        if (const int column = stream.ReadInt16(); column > 0 && column < int(table.rows().columns().size()))
            ledger.openAccount(id).contested.insert(column);
    }
    if (!isNamed)
        notes.clear();
    if (isNamed) {
        sender.formerCopies.push_back({sender.name, lastNumber, sender.message});
        ledger.goOnFrom(sender.formerCopies);
        ledger.lastSender = sender.name;
        ledger.hearsRefusals = true;
        ledger.savedBy = sender.savedBy != 0 ? sender.savedBy : sender.process;
        RFRow last; // it may be gone, but nobody else gets its number
        table.rows().restoreId(last, lastNumber);
    }
    const auto line = std::make_shared<const std::vector<RFFormerCopy>>(sender.formerCopies);
    for (const RFDataBuffer* buffer : table.buffers()) {
        for (int index = 0; index < buffer->rowCount(); index++) {
            RFRow& row = buffer->row(index);
            const auto told = notes.find(row.id);
            if (row.flags.word() == 0 && told == notes.end())
                continue;
            if (!isNamed)
                ledger.lastSender = ledger.nameOfLife(RFRowLedger::lifeOf(row.changes));
            const RFRowLabel label = {ledger.lastSender, row.id, row.changes};
            ledger.noteOrigin(row,
                              {.label = label,
                               .message = sender.message,
                               .way = RFRowOrigin::Way::opened,
                               .name = told != notes.end() && told->second.name ? *told->second.name
                                                                                : rfNameOf(label, sender.formerCopies),
                               .isHandedOn = told != notes.end() && told->second.name,
                               .isEdited = told != notes.end() && told->second.isEdited,
                               .isNew = row.isNew(),
                               .line = line});
            if (!isNamed || told == notes.end())
                continue;
            RFRowAccount& account = ledger.openAccount(row.id);
            account.earlier = told->second.earlier;
            account.newestNumber = told->second.newestNumber;
            const bool wasSent = told->second.wasSent || told->second.wasInState;
            if (row.isNew() || wasSent)
                account.savers = rfOtherSaversOf(told->second, ledger.savedBy,
                                                 !wasSent && RFReceipts::isOfThisMachine(ledger.savedBy));
            account.mayBeAny = true;
            account.deletions = told->second.deletions;
            account.wasRequested = told->second.wasRequested;
            if (told->second.wasSent)
                account.requested = row.changes;
            if (told->second.isRefused)
                account.refused = row.changes;
            takeBlobs(row, told->second);
        }
    }
}
