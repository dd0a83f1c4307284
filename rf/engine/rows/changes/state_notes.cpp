/*
 * Turns the ledger's accounts of the rows into a stream of bytes that goes with a full state, and
 * puts such a stream into the ledger of the copy that opens it. The stream holds the sender, the
 * highest row number, the notes with their count, the ids of rows that are gone with their count,
 * and then pairs of row and column up to its end. Reader and writer must keep to that same order.
 * Reading joins the notes to the rows by id, so the rows have to be in their buffers before.
 */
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
        // Only a changed blob, or a blob of an excluded row, gets an expected value. For others
        // the cell is made and marked, but an earlier value in the notes is not used.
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
    // Keeps the refusals of rows whose origin is the copy that sent last. A row without an origin,
    // or one that is there for others, has no such sender to hear an answer from.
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

// What a state tells of its sender and its rows. Older releases name nobody, and tell nothing.
struct StateNotes {
    RFChangeSender sender;
    int32_t lastNumber = 0;
    std::unordered_map<int32_t, RFRowNotes> rows;
    bool isNamed = false;
};

// Rows that are gone, and columns that others have changed, go into the ledger at once.
StateNotes readState(RF_MI_DATA_BLOB_ITER& stream, RFRowStore& store) {
    StateNotes state = {.sender = rfReadSender(stream)};
    // The number comes from the stream and goes to restoreId later, so it is forced into the range
    // first: -5 becomes 0.
    state.lastNumber = std::clamp(stream.ReadInt32(), 0, RFRowStore::kHighestRestoredId);
    // A count that is larger than what follows ends the loop at the first read that fails. If a
    // row number comes twice, the later notes replace the earlier ones.
    for (int count = stream.ReadInt32(); count > 0 && stream.isGood(); count--) {
        RFRowNotes read = rfReadNotes(stream, store.columns());
        state.rows[read.number] = std::move(read);
    }
    // A read that failed may have left a broken entry in the rows, so isGood() is asked after the
    // loop. The notes are then dropped altogether, and the ledger has not been touched yet.
    state.isNamed = stream.isGood() && state.sender.name != 0;
    if (!state.isNamed) {
        state.rows.clear();
        return state;
    }
    for (int count = stream.ReadInt32(); count > 0 && stream.isGood(); count--) {
        const int32_t id = stream.ReadInt32();
        // The writer has put the notes of these rows into the list above. For an id that is not
        // there, the lookup makes empty notes.
        const RFRowNotes& notes = state.rows[id];
        RFRowAccount& account = store.ledger.openAccount(id);
        account.isGone = true;
        account.savers = RFOtherSavers::others;
        account.origin = {.label = {state.sender.name, id, notes.version}, .way = RFRowOrigin::Way::opened};
        account.earlier = notes.earlier; // nothing in files of older releases
        account.toldAt = notes.toldAt;
    }
    // The pairs have no count and go on to the end of the stream. Column 0 and numbers past the
    // last column are passed over: with 4 entries in columns(), 1 to 3 are taken.
    while (stream.isGood() && !stream.isAtEnd()) {
        const int32_t id = stream.ReadInt32();
        if (const int column = stream.ReadInt16(); column > 0 && column < int(store.columns().size()))
            store.ledger.openAccount(id).contested.insert(column);
    }
    // The sender itself becomes the last of the former copies, with the highest number that it
    // gave, because the copy that opens the state goes on from it.
    state.sender.formerCopies.push_back({state.sender.name, state.lastNumber, state.sender.message});
    return state;
}

// Has to run before takeNotes, which asks the ledger who saved the state. Where the sender names
// nobody in savedBy, its own process stands for that.
void goOnFrom(const StateNotes& state, RFRowStore& store) {
    const RFChangeSender& sender = state.sender;
    store.ledger.goOnFrom(sender.formerCopies);
    store.ledger.lastSender = sender.name;
    store.ledger.hearsRefusals = true;
    store.ledger.savedBy = sender.savedBy != 0 ? sender.savedBy : sender.process;
    RFRow last; // it may be gone, but nobody else gets its number
    store.restoreId(last, state.lastNumber);
}

RFRowOrigin originOf(const RFRow& row, const RFRowNotes* notes, const StateNotes& state, uint64_t copy,
                     const std::shared_ptr<const std::vector<RFFormerCopy>>& line) {
    const RFRowLabel label = {copy, row.id, row.changes};
    // A name in the notes means that the row was handed on, and it goes before the name that
    // follows from the label and the former copies. Without notes the row counts as neither handed
    // on, edited nor corrected.
    const bool isHandedOn = notes && notes->name;
    return {.label = label,
            .message = state.sender.message,
            .way = RFRowOrigin::Way::opened,
            .name = isHandedOn ? *notes->name : rfNameOf(label, state.sender.formerCopies),
            .isHandedOn = isHandedOn,
            .isEdited = notes && notes->isEdited,
            .isNew = row.isNew(),
            .isCorrected = row.isNew() && notes && notes->isCorrected(),
            .line = line};
}

void takeNotes(RFRow& row, const RFRowNotes& notes, RFRowLedger& ledger) {
    RFRowAccount& account = ledger.openAccount(row.id);
    account.earlier = notes.earlier;
    account.authors = notes.authors;
    account.newestNumber = notes.newestNumber;
    account.toldAt = notes.toldAt;
    const bool wasSent = notes.wasSent || notes.wasInState;
    account.answered = notes.answered;
    // Who was told that a new row may have been saved says by a change that it is another one, in this copy or before.
    const bool isOtherRow = notes.isOtherRow() || (notes.isRefused && !notes.wasInState);
    // A new row that was neither sent nor in a state becomes "replayed" if this machine saved the
    // state, and "others" if not. Once it was sent or in a state, it is "others" in both cases. A
    // row that is not new and was not sent keeps the savers that its account has.
    if ((row.isNew() && !isOtherRow) || wasSent)
        account.savers =
            !wasSent && RFReceipts::isOfThisMachine(ledger.savedBy) ? RFOtherSavers::replayed : RFOtherSavers::others;
    account.mayBeAny = true;
    account.deletions = notes.deletions;
    // The notes only say yes or no here. The number that the answer belongs to is the one that the
    // row has now.
    if (notes.wasSent)
        account.requested = row.changes;
    if (notes.isRefused)
        account.refused = row.changes;
    takeBlobs(row, notes);
}

} // namespace

std::vector<std::byte> rfNotesOfState(RFColumnTable& table) {
    // Comes first because it may change the accounts and rows that the notes are made from.
    hearOfRefusals(table);
    const std::vector<bool> blobs = rfShownBlobs(table);
    // The notes are gathered in a stream of their own, since their count stands before them and is
    // known only after the loop.
    RF_MI_DATA_BLOB stream, rows;
    int count = 0;
    RFFirstTold first(table);
    for (const RFDataBuffer* buffer : table.buffers()) {
        for (int index = 0; index < buffer->rowCount(); index++) {
            const RFRow& row = buffer->row(index);
            const RFRowAccount& account = table.rows().ledger.account(row.id);
            // A colleague whose row it was may hand it on once more.
            const bool isOfOthers = account.origin && (account.isForOthers() || account.origin->isHandedOn);
            // A row to which none of this applies gets no notes, which keeps the state small. The
            // reader passes over a row that has neither flags nor notes.
            if (!row.isUnsaved() && !account.awaitsAnswer() && account.unanswered.empty() && !isOfOthers &&
                account.seen.byCopies().empty())
                continue;
            RFRowNotes notes = rfRowNotesOf(table, row, blobs);
            // The reader makes "others" of this when it sets the savers. A new row that may be
            // saved already is therefore told as well, even if the ledger does not have it as
            // sent.
            notes.wasInState =
                table.rows().ledger.has(row, RFRowStanding::sent) || (row.isNew() && account.mayBeSaved());
            first.tell(row, notes);
            rfWriteNotes(rows, notes);
            ++count;
        }
    }
    const std::vector<RFRowRecord> unwanted = rfUnwantedRows(table);
    for (const RFRowRecord& record : unwanted)
        rfWriteNotes(rows, record.notes);
    // The reader looks these notes up when it comes to the ids of the rows that are gone, so they
    // belong to the first count, too. With 3 noted rows and 2 unwanted ones the first count is 5,
    // and the later one is 2.
    count += int(unwanted.size());
    rfWriteSender(stream, table.rows());
    stream.WriteInt32(table.rows().lastId());
    stream.WriteInt32(count);
    stream.append(std::move(rows));
    // The set orders the pairs by row and column, whatever order the accounts have.
    std::set<std::pair<int32_t, int>> contested;
    for (const auto& [id, account] : table.rows().ledger.accounts())
        for (const int column : account.contested)
            contested.emplace(id, column);
    stream.WriteInt32(int32_t(unwanted.size()));
    for (const RFRowRecord& record : unwanted)
        stream.WriteInt32(record.id);
    // Nothing may be written after these pairs, because the reader takes all that is left of the
    // stream for them.
    for (const auto& [id, column] : contested) { // older releases do not look for them
        stream.WriteInt32(id);
        stream.WriteInt16(int16_t(column));
    }
    return stream.takeWithZones();
}

void rfTakeNotesOfState(RFColumnTable& table, std::span<const std::byte> bytes) {
    RF_MI_DATA_BLOB_ITER stream(bytes);
    const StateNotes state = readState(stream, table.rows());
    if (state.isNamed)
        goOnFrom(state, table.rows());
    RFRowLedger& ledger = table.rows().ledger;
    // The origins of all rows share this one list instead of holding a copy each.
    const auto line = std::make_shared<const std::vector<RFFormerCopy>>(state.sender.formerCopies);
    std::map<int32_t, std::u16string_view> imported; // by ids
    for (const RFDataBuffer* buffer : table.buffers()) {
        for (int index = 0; index < buffer->rowCount(); index++) {
            RFRow& row = buffer->row(index);
            const auto told = state.rows.find(row.id);
            const RFRowNotes* const notes = told != state.rows.end() ? &told->second : nullptr;
            if (row.flags.word() == 0 && !notes)
                continue;
            // Without a named sender the copy is found from the row's own change number. originOf
            // gets it by way of lastSender below, so this has to be set anew for each row.
            if (!state.isNamed)
                ledger.lastSender = ledger.nameOfLife(RFRowLedger::lifeOf(row.changes));
            // Stands before the next test, so that a row with nothing else to tell keeps what was
            // seen of it.
            if (notes && notes->seen) {
                ledger.openAccount(row.id).savedAuthors = notes->savedAuthors;
                ledger.openAccount(row.id).seen = *notes->seen;
            }
            // There are notes here if the flags are empty, since a row with neither was left
            // above.
            if (row.flags.word() == 0 && !notes->wasSent && !notes->name) // its user has what is stored
                continue;
            ledger.noteOrigin(row, originOf(row, notes, state, ledger.lastSender, line));
            if (notes)
                takeNotes(row, *notes, ledger);
            if (notes && row.isNew())
                imported[row.id] = notes->place;
        }
    }
    // Runs after the loop, when the accounts are filled, and in the order of the ids rather than
    // that of the buffers.
    for (const auto& [id, place] : imported)
        rfNoteImported(table.rows(), id, place);
}

void rfCountAsOpened(RFColumnTable& table, RFRow& row) {
    RFRowLedger& ledger = table.rows().ledger;
    const RFRowAccount& account = ledger.account(row.id);
    const bool isOwn = !account.origin || account.origin->label.copy == ledger.name();
    // Leaves the row alone if it was never sent, came from another copy, was refused, or has
    // neither unsaved changes nor an answer to wait for.
    if (!ledger.wasSent(row) || !isOwn || !(row.isUnsaved() || account.awaitsAnswer()) || ledger.isRefused(row))
        return;
    // Made while the account is still that of a sent row. What it says of earlier values and
    // deletions goes into the account again after the new origin is noted.
    const RFRowNotes notes = rfRowNotesOf(table, row, rfShownBlobs(table));
    const RFRowLabel label = {ledger.name(), row.id, row.changes};
    ledger.noteOrigin(row, {.label = label,
                            .way = RFRowOrigin::Way::opened,
                            .name = rfNameOf(label, ledger.formerCopies()),
                            .isEdited = true,
                            .isNew = row.isNew()});
    RFRowAccount& opened = ledger.openAccount(row.id);
    opened.earlier = notes.earlier;
    opened.deletions = notes.deletions;
    if (opened.awaitsAnswer()) // a mere backup saves nothing
        opened.savers = RFOtherSavers::others;
    takeBlobs(row, notes);
}
