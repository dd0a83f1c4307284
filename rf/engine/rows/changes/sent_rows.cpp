/*
 * Turns the rows of a table into the records that another copy is to receive, and writes them to a
 * change blob. For each row that is not passed over, rfForEachSentRow has recordOf build the
 * record, with notes from rfRowNotesOf, lets RFFirstTold add when it was first told, puts zones on
 * the times and hands it to the callback. Only then does the ledger learn that the row was told.
 * Refused, deleted and unwanted rows, which may have no row here any more, follow at the end. The
 * account of a row in the ledger is the state that all these steps share.
 */
#include "rf/engine/rows/changes/sent_rows.h"

#include "rf/engine/rows/changes/receipts.h"
#include "rf/engine/rows/store/given_item.h"
#include "rf/engine/rows/store/row_identity.h"

#include <algorithm>
#include <ctime>

namespace {

// Others were asked to save another value in this column, and may have done so.
bool isToldOtherwise(const RFRowNotes& notes, int column, const RFValueView& value) {
    return std::ranges::any_of(notes.earlier.values, [&](const auto& earlier) {
        return earlier.first == column && !rfIsSameValue(earlier.second, value);
    });
}

// Slot 0 and columns that do not travel keep an empty item, so that a column number can be used as
// the index.
std::vector<RFItemRecord> valuesOf(const RFRowStore& rows, const RFRow& row) {
    std::vector<RFItemRecord> items(rows.columns().size());
    for (int column = 1; column < int(items.size()); column++)
        if (const RFValueType type = rows.columns()[size_t(column)]; rfTravels(type))
            items[size_t(column)].value = row.item(column).view(type);
    return items;
}

// A saved row is named by its version. All others are told with their items, and so are saved ones that the database
// may have numbered.
RFRowRecord recordOf(RFColumnTable& table, const RFRow& row, const std::vector<bool>& blobs, bool hasNumbers,
                     bool isCommitted, RFOwnSaves ownSaves) {
    RFRowStore& rows = table.rows();
    const RFRowAccount& account = rows.ledger.account(row.id);
    const bool awaitsAnswer = account.awaitsAnswer(), isKnown = rows.ledger.isKnownAsItIs(row);
    // While the other copy may be saving an older version, too, it must hear of this one whole.
    const bool isOwnSave = (ownSaves == RFOwnSaves::areSaved || !row.isUnsaved()) && (isKnown || !awaitsAnswer);
    // A row written in an open transaction is not told as saved, since a rollback could still undo
    // it.
    const bool isSaved = row.flags.has(RFRowFlag::written) && isCommitted && (isOwnSave || account.origin);
    // A saved row that the ledger does not know as it is gets kNever for its version, unless an
    // origin below supplies one. With kNever it is told without items.
    RFRowRecord record{
        row.flags, row.id, isSaved && !isKnown ? RFRow::kNever : row.changes, {}, rfRowNotesOf(table, row, blobs)};
    // rfRowNotesOf has filled in both flags already; these lines may only add to them.
    record.notes.wasSent |= row.isNew() && account.mayBeSaved();
    record.notes.isRefused |= isSaved && account.origin && account.origin->isOvertaken;
    if (account.origin) {
        record.id = account.origin->label.number;
        // The comparison adds 0 or 1. A row that came as version 4 goes back as 4 when it is saved
        // or untouched here, and as 5 when it was changed here and is not saved.
        record.changes = account.origin->label.version + !(isSaved || row.changes == account.origin->changes);
    }
    const bool isBare = !hasNumbers && account.overtakenBlobs.empty();
    // Items are left out when the name is enough. A table with numbers needs them, since the
    // database may have chosen the value, and so does a row whose blobs were overtaken.
    if (isSaved && (isBare || record.isDeleted() || record.changes == RFRow::kNever)) {
        if (!record.isDeleted() && account.origin) // others know what they have saved themselves
            record.notes.saved = valuesOf(rows, row);
        return record;
    }
    // RFRowRecord::isSaved takes `written` or an empty flag word for saved. A saved row with items
    // therefore travels with no flags, and an unsaved one whose word has become 0 needs
    // `modified`, or it would be read as saved.
    record.flags.set(RFRowFlag::written, false);
    if (isSaved)
        record.flags = {};
    else if (record.flags.word() == 0)
        record.flags.set(RFRowFlag::modified);
    record.items = valuesOf(rows, row);
    for (int column = 1; column < int(blobs.size()); column++) {
        RFItemRecord& item = record.items[size_t(column)];
        // A blob that was changed and is empty now is told, too; one that was empty all along is
        // not.
        if (const RFBlobCell* cell = blobs[size_t(column)] ? rfBlobCell(row.item(column)) : nullptr;
            cell && (cell->isChanged || !cell->content.isEmpty()))
            item.blob = cell->content.read();
        // For a saved row the overtaken content replaces what was just read from the cell, and is
        // marked as changed so that the receiver can tell.
        if (const auto later = account.overtakenBlobs.find(column); isSaved && later != account.overtakenBlobs.end()) {
            item.blob = later->second.read();
            record.notes.changedBlobs[column] = true;
        }
        const RFValueType type = rows.columns()[size_t(column)];
        // The original also goes along when an earlier telling gave another value. If "A" was told
        // and the row is back at "B", the receiver may have stored "A" and has to learn what "B"
        // started from.
        if (rfTravels(type) &&
            (row.hasOriginal(column) || rfIsEmptied(row, column) || isToldOtherwise(record.notes, column, item.value)))
            item.original = rfToldOriginal(row, column, type);
    }
    return record;
}

RFRowRecord recordOf(const RFRowLabel& deleted, const std::string& key) {
    // Both flags are set: the row is deleted, and that is saved already. It carries no items, so
    // the key digest is what describes it.
    RFRowRecord record{{RFRowFlag::excluded, RFRowFlag::written}, deleted.number, deleted.version};
    record.notes.key = key;
    return record;
}

RFRowRecord recordOf(int32_t number, const RFRowLedger::Refusal& refusal, const std::vector<RFValueType>& types) {
    RFRowRecord record{RFRowFlag::modified, number, refusal.version};
    // When the database no longer has the row, the refusal is told as a deletion, and the items
    // hold just a typed value without content.
    record.flags.set(RFRowFlag::excluded, !refusal.found.exists());
    record.notes.isRefused = true;
    // Starts at 0, unlike the other loops, so that the items line up with the column numbers used
    // for the blobs below.
    for (size_t column = 0; column < types.size(); column++)
        record.items.push_back(
            {refusal.found.exists() ? refusal.found.values[column] : RFValue(RFValueView(types[column])), {}});
    for (const auto& [column, blob] : refusal.found.blobs) {
        record.items[size_t(column)].blob = blob.read();
        record.notes.changedBlobs[column] = true;
    }
    return record;
}

// Rows that the last sender hears of although they may be no rows here any more: what is deleted for it, and what
// others had changed.
std::vector<RFRowRecord> newsOfGoneRows(RFColumnTable& table, RFBufferKind kind) {
    const RFRowLedger& ledger = table.rows().ledger;
    std::vector<RFRowRecord> records;
    // Deletions are told only to the copy that they are labelled with, and only once per call,
    // with the buffer for deleted rows. Refusals are split between that buffer and the primary
    // one.
    for (const auto& [label, key] : ledger.deletions)
        if (kind == RFBufferKind::deleted && label.copy == ledger.lastSender)
            records.push_back(recordOf(label, key));
    if (ledger.hearsRefusals)
        for (RFRowRecord& record : rfRefusalsOf(table))
            if (kind == (record.isDeleted() ? RFBufferKind::deleted : RFBufferKind::primary))
                records.push_back(std::move(record));
    // Number and version are those of the last sender, so the origin can be put together from the
    // record itself. The copy goes out as a digest.
    for (RFRowRecord& record : records)
        record.notes.origin = RFRowLabel{rfCopyDigest(ledger.lastSender), record.id, record.changes};
    return records;
}

// Adds the zones to all times: whoever gets the row may be in another zone.
void tellZones(const RFColumnTable& table, RFRowRecord& record) {
    const auto tell = [&](int column, RFValue& value) { value = table.forOthers(column, value); };
    for (const int column : table.rows().moments) {
        // Records of saved or deleted rows may have no items, and `saved` is often empty, so each
        // list is checked by its own size.
        if (size_t(column) < record.items.size()) {
            tell(column, record.items[size_t(column)].value);
            if (std::optional<RFValue>& original = record.items[size_t(column)].original)
                tell(column, *original);
        }
        if (size_t(column) < record.notes.saved.size())
            tell(column, record.notes.saved[size_t(column)].value);
    }
}

} // namespace

std::vector<RFRowRecord> rfRefusalsOf(RFColumnTable& table) {
    const RFRowLedger& ledger = table.rows().ledger;
    std::vector<RFRowRecord> records;
    for (const auto& [number, refusal] : ledger.refusals(ledger.lastSender))
        records.push_back(recordOf(number, refusal, table.rows().columns()));
    return records;
}

// Builds deletions for rows that have to go although no row may be left to read. Everything in
// them comes from the account: the origin, and the values that were told earlier.
std::vector<RFRowRecord> rfUnwantedRows(const RFColumnTable& table) {
    const RFRowLedger& ledger = table.rows().ledger;
    std::vector<RFRowRecord> records;
    for (const auto& [id, account] : ledger.accounts()) {
        if (!account.isToDelete())
            continue;
        // The deletion needs a version above all that are unanswered: after 2 and 5 it is 6, and
        // with none it is 1.
        const int32_t version = account.unanswered.empty() ? 1 : account.unanswered.rbegin()->first + 1;
        RFRowRecord record{{RFRowFlag::isNew, RFRowFlag::excluded}, id, version};
        record.notes = {.number = id,
                        .version = version,
                        .isEdited = true,
                        .wasSent = true,
                        .earlier = ledger.earlierItems(id),
                        .deletions = {version},
                        .toldAt = account.toldAt};
        if (account.origin) {
            record.notes.origin = account.origin->label;
            record.notes.origin->copy = rfCopyDigest(account.origin->label.copy);
        }
        const std::vector<bool> blobs = rfShownBlobs(table);
        for (int column = 1; column < int(blobs.size()); column++)
            if (blobs[size_t(column)]) { // a row that somebody has signed since is not deleted
                record.notes.earlier.blobs[column].push_back(rfBlobDigest(""));
                record.notes.changedBlobs[column] = false;
            }
        for (const RFValueType type : table.rows().columns())
            record.items.push_back({RFValueView(type), {}});
        for (auto& [column, value] : record.notes.earlier.values) { // the last one counts
            // The item takes the value before forOthers changes it, because tellZones converts
            // items later but leaves `earlier` alone. The other way round, the item would be
            // converted twice.
            record.items[size_t(column)].value = value;
            value = table.forOthers(column, value);
        }
        records.push_back(std::move(record));
    }
    return records;
}

// Needs notes whose wasSent and wasInState are set already, as they decide whether this is the
// first telling. A deleted new row gets only the time that is known, and never starts one.
void RFFirstTold::tell(const RFRow& row, RFRowNotes& notes) {
    if (!row.isNew())
        return;
    RFRowLedger& ledger = m_table.rows().ledger;
    notes.toldAt = ledger.account(row.id).toldAt;
    if (row.flags.has(RFRowFlag::excluded))
        return;
    RFRowAccount& account = ledger.openAccount(row.id);
    const bool isFirst = !notes.wasSent && !notes.wasInState;
    // Time and number are set once and kept, so each later telling repeats those of the first.
    if (isFirst && account.toldAt == 0)
        account.toldAt = std::time(nullptr);
    if (isFirst && account.newestNumber.empty()) {
        // The buffers are searched once per RFFirstTold, and rows first told together share the
        // result. An empty string counts as a result, too, so a table without numbers is not
        // looked at again.
        if (!m_highest)
            m_highest = highestNumber();
        account.newestNumber = *m_highest;
    }
    notes.toldAt = account.toldAt;
    notes.newestNumber = account.newestNumber;
}

// Gives "" when no column is numbered by the database, and "0" when there is one but no row has a
// number from it yet.
std::string RFFirstTold::highestNumber() const {
    const auto numbered = std::ranges::find_if(
        m_table.columns, [](const RFColumnDef& column) { return column.flags.has(RFColumnFlag::identity); });
    if (numbered == m_table.columns.end())
        return "";
    std::string highest = "0";
    for (const RFDataBuffer* buffer : m_table.buffers()) {
        for (int row = 0; row < buffer->rowCount(); row++) {
            // New rows have no number from the database, so what they hold must not raise the
            // highest one.
            if (buffer->row(row).isNew())
                continue;
            const std::string number =
                ShrToUtf8(buffer->item(row, int(numbered - m_table.columns.begin()), true).asText());
            const auto isDigit = [](char each) { return each >= '0' && each <= '9'; };
            // Numbers are compared as text, by length first, so "100" beats "99" and no integer
            // type sets a limit. Negative ones fail the digit test, and an empty text is shorter
            // than "0".
            if (std::ranges::all_of(number, isDigit) &&
                std::pair(number.size(), number) > std::pair(highest.size(), highest))
                highest = number;
        }
    }
    return highest;
}

// Notes are filled in stages: who and which version for every row, authors of saved items for
// those concerned, and the rest only for rows that are unsaved or await an answer.
RFRowNotes rfRowNotesOf(RFColumnTable& table, const RFRow& row, const std::vector<bool>& blobs) {
    RFRowLedger& ledger = table.rows().ledger;
    const RFRowAccount& account = ledger.account(row.id);
    RFRowNotes notes{.number = row.id,
                     .version = row.changes,
                     .isEdited = !account.origin || row.changes != account.origin->changes,
                     .wasSent = account.awaitsAnswer() || !account.unanswered.empty(),
                     .isRefused = ledger.isRefused(row)};
    if (account.origin) {
        notes.origin = account.origin->label;
        notes.origin->copy = rfCopyDigest(notes.origin->copy);
        if (account.isForOthers() || account.origin->isHandedOn)
            notes.name = account.origin->name;
    }
    // Deletions up to the answered version are settled. Those still open come from two places: the
    // account's own list, and unanswered versions in which the row did not exist.
    for (const int32_t deletion : account.deletions)
        if (deletion > account.answered)
            notes.deletions.push_back(deletion);
    for (const auto& [number, version] : account.unanswered)
        if (!version.exists())
            notes.deletions.push_back(number);
    if (row.isNew())
        notes.place = table.rows().imported.placeOf(row.id);
    if (!ledger.saves || notes.isEdited) {
        notes.savedAuthors = account.savedAuthors;
        notes.seen = ledger.seenOfOthers(row);
    }
    // What follows stays at its defaults here. In particular `answered` remains kNever, so
    // isCorrected() is false for such a row.
    if (!row.isUnsaved() && !notes.wasSent)
        return notes;
    // A colleague's deletion rests on what they have seen, not on what was sent from here.
    const bool isColleaguesWish = row.flags.has(RFRowFlag::excluded) && !notes.isEdited;
    notes.earlier = isColleaguesWish ? account.earlier : ledger.earlierItems(row.id);
    if (row.flags.has(RFRowFlag::excluded) && notes.isEdited) // who deletes the row here has seen that, too
        notes.earlier.values.insert(notes.earlier.values.end(), account.shown.begin(), account.shown.end());
    // Has to follow the insertion above, so that the shown values get their zones as well.
    for (auto& [column, value] : notes.earlier.values)
        value = table.forOthers(column, value);
    notes.answered = account.answered;
    if (!notes.isEdited || !account.authors.empty())
        notes.authors = ledger.authorsOf(row);
    if (notes.isEdited) // all others are of this version
        std::erase_if(notes.authors, [&](const auto& each) { return !account.authors.contains(each.first); });
    for (int column = 1; column < int(blobs.size()); column++) {
        if (!blobs[size_t(column)])
            continue;
        const RFBlobCell* const cell = rfBlobCell(row.item(column));
        const bool isDeleted = row.flags.has(RFRowFlag::excluded);
        if (!cell && isDeleted) { // the row is only deleted when nobody has signed it meanwhile
            notes.earlier.blobs[column].push_back(rfBlobDigest(""));
            notes.changedBlobs[column] = false;
        }
        // A row that is not deleted and has no cell says nothing about the blob.
        if (!cell)
            continue;
        // What was sent and taken back here may be stored by now.
        std::vector<std::string>& known = notes.earlier.blobs[column];
        if (const auto author = account.authors.find(column);
            cell->isChanged && author != account.authors.end() && !ledger.wasHere(author->second.copy))
            known.clear(); // a colleague's drawing rests on what they have seen
        const std::string now = rfBlobDigest(cell->content.read().value_or(""));
        // With known digests {a, b} and b now, one match out of two means changed; with {b, b} or
        // none at all it does not. This has to be worked out before the digests below are added,
        // as they would alter the count.
        const bool isChanged = cell->isChanged || std::ranges::count(known, now) < std::ssize(known);
        notes.changedBlobs[column] = isChanged;
        const auto add = [&](const std::string& digest) { // once: each opening of a file adds its own
            if (std::ranges::count(known, digest) == 0)
                known.push_back(digest);
        };
        std::ranges::for_each(cell->expected, add);
        // A drawing changed here is what is to be saved, not what may be stored, so its digest is
        // left out unless the row is deleted.
        if (!isColleaguesWish && (!cell->isChanged || isDeleted))
            add(now);
        // With no expected digests, the stored content is the one that the change started from.
        if (cell->isChanged && cell->stored && cell->expected.empty())
            add(rfBlobDigest(cell->stored->read().value_or("")));
    }
    return notes;
}

void rfForEachSentRow(RFColumnTable& table, RFBufferKind kind, RFOwnSaves ownSaves,
                      const std::function<void(const RFRowRecord&)>& send) {
    RFRowStore& rows = table.rows();
    const std::vector<bool> blobs = rfShownBlobs(table);
    const bool hasNumbers = std::ranges::any_of(
        table.owner().columns, [](const RFColumnDef& column) { return column.flags.has(RFColumnFlag::identity); });
    const auto committed = rows.written.committed();
    RFFirstTold first(table);
    for (const RFRow* row : rows.rows(kind)) {
        const RFRowAccount& account = rows.ledger.account(row->id);
        // Passed over are unchanged rows for which no answer is due, rows that others are to
        // delete, and rows left out on purpose.
        if ((row->flags.word() == 0 && !account.awaitsAnswer()) || account.isOthersToDelete(*row) || account.isLeftOut)
            continue;
        // A row that is not in `written` has no open transaction behind it, and counts as
        // committed.
        const bool isCommitted = !rows.written.has(row->id) || committed.contains(row->id);
        const bool isSaved = row->flags.has(RFRowFlag::written) && isCommitted;
        const bool isToAnswer = rows.ledger.saves && !isSaved && account.isForOthers();
        // A row that waits to be saved for somebody goes back to its sender only. The origin is
        // read without a test, so isForOthers() must imply that there is one.
        if (isToAnswer && account.origin->label.copy != rows.ledger.lastSender)
            continue;
        RFRowRecord record = recordOf(table, *row, blobs, hasNumbers, isCommitted, ownSaves);
        if (isToAnswer && account.origin->changes == row->changes)
            record.notes.number = 0; // who has sent it knows the row, and nobody else is to save it
        // The order matters: tell() reads the flags that recordOf has set, and the zones must be
        // in place before the record leaves.
        first.tell(*row, record.notes);
        tellZones(table, record);
        send(record);
        // Noted after `send` has returned, so a callback that throws leaves the row untold in the
        // ledger. Only an unsaved record also counts as a request to save.
        rows.ledger.note(*row, RFRowStanding::named);
        if (!record.isSaved())
            rows.ledger.noteRequested(*row);
    }
    std::vector<RFRowRecord> gone = newsOfGoneRows(table, kind);
    if (kind == RFBufferKind::deleted)
        std::ranges::move(rfUnwantedRows(table), std::back_inserter(gone));
    // These records get their zones too, but nothing is noted in the ledger for them.
    for (RFRowRecord& record : gone) {
        tellZones(table, record);
        send(record);
    }
}

int rfTableWriteChangeRows(RFColumnTable& table, RFBufferKind kind, RF_MI_DATA_BLOB& stream, RF_MI_DATA_BLOB& notes) {
    const std::vector<bool> blobs = rfShownBlobs(table);
    // The count stands before the rows but is known only after the last callback, so the rows are
    // gathered here first. Notes go to a stream of their own, in the same order and without a
    // count.
    RF_MI_DATA_BLOB records;
    int count = 0;
    rfForEachSentRow(table, kind, RFOwnSaves::areSaved, [&](const RFRowRecord& record) {
        rfWriteRecord(records, record, blobs);
        rfWriteNotes(notes, record.notes);
        ++count;
    });
    stream.WriteInt32(count);
    stream.append(std::move(records));
    return count;
}
