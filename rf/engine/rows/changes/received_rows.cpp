#include "rf/engine/rows/changes/received_rows.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/changes/row_record.h"
#include "runtime/reason.h"

#include <algorithm>

namespace {

void mergeBlob(RFItem& item, const std::string& bytes) {
    const RFBlobCell* const known = rfBlobCell(item);
    if (known && known->content.read() == bytes)
        return;
    const std::optional<RFKeptBytes> stored = known && !known->isChanged ? std::optional(known->content)
                                              : known                    ? known->stored
                                                                         : std::nullopt;
    RFBlobCell& cell = rfMakeBlobCell(item);
    cell.stored = stored;
    cell.content = RFKeptBytes(bytes);
    cell.isChanged = true;
}

// Merges the records of one section. Rows stay where they are until its end, so that they are found by their ids in no
// time.
class SectionMerger {
public:
    SectionMerger(RFColumnTable& table, RFBufferKind kind)
        : m_table(table), m_rows(table.rows()), m_ledger(table.rows().ledger), m_target(table.buffer(kind)) {
        size_t count = 0;
        for (const RFDataBuffer* buffer : table.buffers())
            count += size_t(buffer->rowCount());
        m_places.resize(std::min(2 * count, size_t(m_rows.lastId())) + 1);
        for (RFDataBuffer* buffer : table.buffers()) {
            for (int row = 0; row < buffer->rowCount(); row++)
                placeOf(buffer->row(row).id) = {buffer, row};
        }
    }

    // An answer of the saving copy: the database has the row as it was in this version.
    void hear(const RFRowRecord& record) {
        const Place place = find(record.id);
        const RFRowAccount& account = m_ledger.account(record.id);
        std::optional<RFRowVersion> saved = savedVersion(place, record);
        const size_t number = record.items.empty() ? 0 : digestOf(RFDigestOf::numbers, record);
        const size_t ours = place.buffer && !place.row().isNew() ? storedNumber(place) : 0;
        // With another number than ours it is a second row of the database: the same new row was inserted twice.
        const bool isSecond = number != 0 && (ours != 0 ? number != ours : !saved) && !account.numbers.empty();
        if (!place.buffer || isSecond)
            return hearOfUnwanted(record, number, place.buffer ? std::nullopt : saved);
        if (!saved || (saved->exists() && !isBelieved(place, record, *saved)))
            return;

        RFRow& row = place.row();
        if (row.isNew() || !saved->exists())
            noteNumber(record, saved->exists() ? number : ours);
        const bool isUnwanted = place.buffer == &m_table.deleted;
        if (isUnwanted && !saved->exists() && account.requested <= std::max(record.changes, account.answered))
            return leave(place, record);
        noteAnswer(record);
        takeFilledIn(place, record, *saved);
        place.buffer->setOriginals(place.index, *saved);
        if (row.changes == record.changes && saved->exists())
            row.flags.set(RFRowFlag::modified, false);
    }

    // What the sender wants the row to be, unless something newer is known here.
    void take(const RFRowRecord& record) {
        forgetEarlierLife(record);
        const Place place = find(record.id);
        RFRowAccount& account = m_ledger.openAccount(record.id);
        const int32_t taken = takenFrom(place, record.id);
        const size_t wanted = record.isDeleted() ? 0 : digestOf(RFDigestOf::values, record);
        if (record.changes < taken || record.changes <= account.answered || isReturned(place, record, wanted))
            return;
        if (account.isGone && record.isDeleted()) {
            account.taken = record.changes;
            return;
        }
        const bool isBack = account.isGone && taken != RFRow::kNever;
        const size_t stored = record.flags.has(RFRowFlag::isNew) ? 0 : digestOf(RFDigestOf::values, record, true);
        const auto outdated = std::ranges::find(account.outdated, stored);
        const bool isOutdated = outdated != account.outdated.end();
        if (!isOutdated && !isBack && !record.flags.has(RFRowFlag::isNew) && !isKnown(place, record)) {
            m_refused++;
            return;
        }
        account.outdated.erase(account.outdated.begin(), outdated);
        write(place.buffer ? place : makeRow(m_target, record.id), record, isOutdated, isBack);
        account.unanswered.clear();
        account.came = {stored, wanted};
    }

    int refused() const { return m_refused; }

    // Rows that stand in another section than before change buffers.
    void finish() {
        for (RFDataBuffer* buffer : m_table.buffers()) {
            std::vector<RFRow*> leaving;
            std::vector<bool> isTaken(size_t(buffer->rowCount()));
            for (const Move& move : m_moves) {
                if (move.place.buffer != buffer || isTaken[size_t(move.place.index)])
                    continue;
                isTaken[size_t(move.place.index)] = true;
                if (move.isLeaving)
                    leaving.push_back(&move.place.row());
                else
                    m_target.AppendRow(&move.place.row());
            }
            buffer->forgetRows(isTaken);
            std::ranges::for_each(leaving, [&](RFRow* row) { m_rows.destroyRow(row); });
        }
    }

private:
    struct Place {
        RFDataBuffer* buffer = nullptr;
        int index = 0;
        RFRow& row() const { return buffer->row(index); }
    };
    struct Move {
        Place place;
        bool isLeaving = false; // for good
    };

    std::optional<RFRowVersion> versionOf(const Place& place, const RFRowRecord& record) const {
        return m_ledger.version(record.id, place.buffer ? &place.row() : nullptr, record.changes);
    }
    size_t digestOf(RFDigestOf what, const RFRowRecord& record, bool isStored = false) const {
        return rfRowDigest(m_table, what, [&](int column) {
            const RFItemRecord& item = record.items[size_t(column)];
            return (isStored ? item.stored() : item.value).view();
        });
    }
    size_t storedNumber(const Place& place) const {
        return rfRowDigest(m_table, RFDigestOf::numbers,
                           [&](int column) { return place.buffer->item(place.index, column, true); });
    }

    // What an answer says is stored, as this copy remembers it. Nothing for a version that it has forgotten.
    std::optional<RFRowVersion> savedVersion(const Place& place, const RFRowRecord& record) const {
        const bool isDeletedTwice = place.buffer == &m_table.deleted && record.isDeleted() &&
                                    RFRowLedger::lifeOf(record.changes) >= RFRowLedger::lifeOf(place.row().changes) &&
                                    !m_ledger.hasAccount(record.id); // here, and by another copy that had it saved
        return isDeletedTwice ? std::optional<RFRowVersion>(std::in_place) : versionOf(place, record);
    }
    // The last version that came from the sender; kNever without one.
    int32_t takenFrom(const Place& place, int32_t id) const {
        return place.buffer ? m_ledger.taken(place.row()) : m_ledger.account(id).taken;
    }

    // The row becomes what the sender has. An outdated sender does not know yet what was saved here: that stays where
    // it changed nothing. A row is back when its deletion, which was saved, is taken back.
    void write(const Place& place, const RFRowRecord& record, bool isOutdated, bool isBack) {
        RFRow& row = place.row();
        for (int column = 1; column < int(record.items.size()); column++)
            mergeItem(place, column, record.items[size_t(column)], isOutdated && !isBack && !row.isNew());
        const bool isNew = isOutdated ? row.isNew() : record.flags.has(RFRowFlag::isNew);
        row.flags = record.flags;
        row.flags.set(RFRowFlag::isNew, isNew);
        row.changes = record.changes;
        if (isNew)
            place.buffer->leaveNullsToDatabase(place.index);
        m_ledger.note(row, RFRowStanding::taken);
        if (isBack)
            place.buffer->setOriginals(place.index, {});
        if (place.buffer != &m_target)
            m_moves.push_back({place});
    }

    // The row that the sender means is one that was retrieved here.
    bool isKnown(const Place& place, const RFRowRecord& record) const {
        const auto stored = [&](int column) { return record.items[size_t(column)].stored().view(); };
        const auto ours = [&](int column) { return place.buffer->item(place.index, column, true); };
        return (place.buffer && !place.row().isNew() && !m_knownRows.isClaimed(place.row()) &&
                RFKnownRows::isSame(m_table, stored, ours)) ||
               m_knownRows.has(m_table, stored);
    }
    // The copy that a row came from may say that it is saved, but not give it the key of another one by that.
    bool isBelieved(const Place& place, const RFRowRecord& record, const RFRowVersion& saved) const {
        return !m_ledger.has(place.row(), RFRowStanding::taken) || m_ledger.account(record.id).awaitsAnswer() ||
               m_knownRows.has(m_table, [&](int column) {
                   return record.items.empty() ? saved.values[size_t(column)].view()
                                               : record.items[size_t(column)].value.view();
               });
    }

    // The sender has retrieved since its last changes, and the id names another row now.
    void forgetEarlierLife(const RFRowRecord& record) {
        const Place place = find(record.id);
        const int32_t taken = takenFrom(place, record.id);
        if (taken == RFRow::kNever || RFRowLedger::lifeOf(record.changes) <= RFRowLedger::lifeOf(taken))
            return;
        m_ledger.openAccount(record.id) = {};
        if (place.buffer) {
            place.row().id = 0; // what is known of the new one stays when this one leaves
            m_moves.push_back({place, true});
        }
        placeOf(record.id) = {};
    }
    // Late answers may still speak of it.
    void leave(const Place& place, const RFRowRecord& record) {
        RFRowAccount& account = m_ledger.openAccount(record.id);
        noteAnswer(record);
        account.isGone = true;
        account.taken = RFRow::kNever;
        m_moves.push_back({place, true});
        placeOf(record.id) = {};
    }

    // A new row went in full states, and was inserted although it was deleted here meanwhile; or several states were
    // saved, each by a copy that knew nothing of the others. What nobody wants is to be deleted in the database.
    void hearOfUnwanted(const RFRowRecord& record, size_t number, std::optional<RFRowVersion> saved) {
        if (!(saved && saved->exists()) && !m_ledger.account(record.id).hasTwin(number, record.changes))
            return;
        if (!saved) {
            saved.emplace();
            for (const RFItemRecord& item : record.items)
                saved->values.push_back(item.value);
        }
        // Who takes the deletion back finds the row as it was then.
        const auto& versions = m_ledger.account(record.id).unanswered;
        const auto later = versions.upper_bound(record.changes);
        const RFRowVersion last =
            later != versions.end() && versions.rbegin()->second.exists() ? versions.rbegin()->second : *saved;
        RFRow& row = m_table.deleted.NewRow();
        const Place place = {&m_table.deleted, m_table.deleted.rowCount() - 1};
        for (int column = 1; column < m_table.count(); column++)
            if (!rfIsBlob(m_rows.columns()[size_t(column)]))
                place.buffer->SetItem(place.index, column, last.values[size_t(column)]);
        takeFilledIn(place, record, *saved);
        m_rows.beginChange(row);
        row.flags = RFRowFlag::excluded;
        place.buffer->setOriginals(place.index, *saved);
        placeOf(row.id) = place;
        if (!find(record.id).buffer)
            noteAnswer(record);
        noteNumber(record, number);
    }
    void noteNumber(const RFRowRecord& record, size_t number) {
        if (number != 0)
            m_ledger.openAccount(record.id).numbers.emplace(number, record.changes - record.isDeleted());
    }

    // An answer may bring what the database made of the row. What was changed since stays.
    void takeFilledIn(const Place& place, const RFRowRecord& record, RFRowVersion& saved) const {
        for (size_t column = 1; saved.exists() && column < record.items.size(); column++) {
            if (!rfTravels(m_rows.columns()[column]))
                continue;
            RFValue& known = saved.values[column];
            const RFValueView now = place.buffer->item(place.index, int(column));
            const bool isNumber = isNumbered(int(column)) && now.isNull(); // it was to get another one
            if (isNumber || rfIsSameValue(now, known))
                place.buffer->SetItem(place.index, int(column), record.items[column].value);
            known = record.items[column].value;
        }
    }
    void noteAnswer(const RFRowRecord& record) {
        if (!m_ledger.hasAccount(record.id))
            return;
        RFRowAccount& account = m_ledger.openAccount(record.id);
        account.answered = std::max(account.answered, record.changes);
        account.unanswered.erase(account.unanswered.begin(), account.unanswered.upper_bound(record.changes));
    }

    // The saving copy returns what it could not save. What happened to it since is newer, a retrieve as well.
    bool isReturned(const Place& place, const RFRowRecord& record, size_t digest) const {
        const std::optional<RFRowVersion> version = versionOf(place, record);
        return m_ledger.isGivenUp(record.id, record.changes, digest) ||
               (version && digest == rfRowDigest(m_table, *version));
    }
    bool isNumbered(int column) const { return m_table.columns[size_t(column)].flags.has(RFColumnFlag::identity); }

    // What the sender did not change is here as the database has it, where that is known better.
    void mergeItem(const Place& place, int column, const RFItemRecord& item, bool isOutdated) const {
        if (item.blob)
            return mergeBlob(place.row().item(column), *item.blob);
        if (!rfTravels(m_rows.columns()[size_t(column)]))
            return;
        const RFValue stored = isOutdated ? RFValue(place.buffer->item(place.index, column, true)) : item.stored();
        const bool isUnknown = isOutdated && item.value.isNull() && isNumbered(column); // by the database
        const bool isChanged = item.original && !isUnknown;
        place.buffer->SetItem(place.index, column, isChanged ? item.value : stored);
        if (isChanged)
            m_rows.setOriginal(place.row(), column, stored);
        else
            place.buffer->dropOriginal(place.index, column);
    }

    // Both copies speak of it by the same id from now on.
    Place makeRow(RFDataBuffer& buffer, int32_t id) {
        RFRow& row = buffer.NewRow();
        if (id > 0 && id <= RFRowStore::kHighestRestoredId)
            m_rows.restoreId(row, id);
        m_ledger.openAccount(row.id).isGone = false;
        return placeOf(row.id) = {&buffer, buffer.rowCount() - 1};
    }

    Place find(int32_t id) const {
        if (size_t(id) < m_places.size())
            return m_places[size_t(id)];
        const auto found = m_farPlaces.find(id);
        return found == m_farPlaces.end() ? Place() : found->second;
    }
    Place& placeOf(int32_t id) { return size_t(id) < m_places.size() ? m_places[size_t(id)] : m_farPlaces[id]; }

    RFColumnTable& m_table;
    RFRowStore& m_rows;
    RFRowLedger& m_ledger;
    RFDataBuffer& m_target;
    RFKnownRows& m_knownRows = m_table.instance.states.of<RFKnownRows>();
    int m_refused = 0;
    std::vector<Place> m_places;                    // by id
    std::unordered_map<int32_t, Place> m_farPlaces; // of the few ids that are much higher
    std::vector<Move> m_moves;
};

} // namespace

int rfInstanceApplyChangeRows(RFColumnTable& table, RFBufferKind kind, int count, RF_MI_DATA_BLOB_ITER& stream) {
    if (count <= 0)
        return 0;
    SectionMerger merger(table, kind);
    const std::vector<bool> blobs = rfShownBlobs(table);
    int applied = 0;
    for (; applied < count; applied++) {
        const RFRowRecord record = rfReadRecord(stream, table.rows().columns(), blobs);
        if (!stream.isGood())
            break;
        if (record.isSaved())
            merger.hear(record);
        else
            merger.take(record);
    }
    merger.finish();
    if (merger.refused() > 0)
        ShrNoteReason(u"The changes name a row that this report has not retrieved.");
    return applied - merger.refused();
}

void rfTableUndoGivenUp(RFColumnTable& table) {
    for (RFDataBuffer* buffer : table.buffers()) {
        for (int row = buffer->rowCount() - 1; row >= 0; row--) {
            if (!table.rows().ledger.isGivenUpBySender(buffer->row(row)))
                continue;
            if (buffer->row(row).isNew()) {
                buffer->DestroyRow(row);
                continue;
            }
            buffer->restoreRow(row);
            if (buffer == &table.deleted)
                table.primary.AppendRow(buffer->RemoveRowAt(row));
        }
    }
}
