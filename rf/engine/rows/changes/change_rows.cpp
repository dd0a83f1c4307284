/*
 * Writes the rows of one buffer that have something to tell as counted records, and merges such
 * records from another copy into the table. Each record carries the change count of its row, which
 * shows whether it is news, an answer to what went out from here, or stale. The journey of a row,
 * kept by id, remembers what was given, answered and received, and it stays when the row is gone.
 * Merging only notes down which rows have to change buffers, so finish must follow the last
 * record.
 */
#include "rf/engine/rows/changes/change_rows.h"

#include "rf/engine/rows/changes/row_record.h"

#include <algorithm>

namespace {

void mergeBlob(RFItem& item, const std::string& bytes) {
    const RFBlobCell* const known = rfBlobCell(item);
    if (known && known->content.read() == bytes)
        return;
    // What the database has must survive repeated changes: an unchanged cell gives its content, a
    // changed one what it already held as stored. If A is stored and B and then C arrive, A stays
    // stored. It is copied before the cell is overwritten below.
    const std::optional<RFKeptBytes> stored = known && !known->isChanged ? std::optional(known->content)
                                              : known                    ? known->stored
                                                                         : std::nullopt;
    RFBlobCell& cell = rfMakeBlobCell(item);
    cell.stored = stored;
    cell.content = RFKeptBytes(bytes);
    cell.isChanged = true;
}

// Stands for a digest where there are no values: the stored state of a new row, or the wanted
// state of a deleted one.
constexpr size_t kNoRow = 0;

// Merges the records of one section. Rows stay where they are until its end, so that they are found by their ids in no
// time.
class SectionMerger {
public:
    SectionMerger(RFColumnTable& table, RFBufferKind kind)
        : m_table(table), m_rows(table.rows()), m_target(table.buffer(kind)) {
        size_t count = 0;
        for (const RFDataBuffer* buffer : table.buffers())
            count += size_t(buffer->rowCount());
        // Ids up to twice the row count get a slot, higher ones go to the map, so that a few huge
        // ids need no huge vector. With 10 rows and a last id of 1,000,000 there are 21 slots, and
        // id 500,000 is in the map.
        m_places.resize(std::min(2 * count, size_t(m_rows.lastId())) + 1);
        for (RFDataBuffer* buffer : table.buffers()) {
            for (int row = 0; row < buffer->rowCount(); row++)
                placeOf(buffer->row(row).id) = {buffer, row};
        }
    }

    // The database has the row as it was under this count.
    void hear(const RFRowRecord& record) {
        const Place place = find(record.id);
        if (!place.buffer)
            return hearOfWithdrawn(record);
        RFRow& row = place.row();
        std::optional<RFRowVersion> saved = m_rows.version(row, record.changes);
        const bool isDeleted = place.buffer == &m_table.deleted;
        const bool isOfEarlierLife = RFRowStore::lifeOf(record.changes) < RFRowStore::lifeOf(row.changes);
        // A deletion without a journey counts as answered even if no version is known under its
        // count. A count of an earlier life does not, since the id meant another row then.
        if (isDeleted && record.isDeleted() && !isOfEarlierLife && !m_rows.journey(record.id))
            saved.emplace(); // others have asked for it, too
        if (!saved)
            return;
        const bool isLatest = row.changes == record.changes;
        const RFRowJourney* journey = m_rows.journey(record.id);
        // A deleted row may leave only if no later change of it is still out. If 7 was given and
        // this answers 5, with nothing higher answered, the row stays, because 7 may yet be saved.
        if (isDeleted && !saved->exists() &&
            (!journey || journey->given <= std::max(record.changes, journey->answered)))
            return leave(place, record);
        noteAnswer(record);
        // This comes before SetOriginals: it compares the row with the values that were sent, then
        // replaces them in saved by those of the answer, which become the originals.
        takeFilledIn(place, record, *saved);
        place.buffer->SetOriginals(place.index, *saved);
        // If the row has gone from count 5 to 6 meanwhile, an answer to 5 leaves it modified.
        if (isLatest && saved->exists())
            row.flags.set(RFRowFlag::modified, false);
    }

    // What the sender wants the row to be.
    void take(const RFRowRecord& record) {
        // This comes before the lookup, because it may take the id from the row that has it. Then
        // find returns no place and a new row is made.
        forgetEarlierLife(record);
        Place place = find(record.id);
        const auto gone = place.buffer ? m_rows.gone().end() : m_rows.gone().find(record.id);
        const bool isGone = gone != m_rows.gone().end();
        const int32_t taken = isGone ? gone->second : place.buffer ? place.row().taken : RFRow::kNever;
        RFRowJourney& journey = m_rows.makeJourney(record.id);
        // With 6 taken and 8 answered, records of 5 and 8 are passed over and one of 9 goes on.
        if (record.changes < taken || record.changes <= journey.answered || isKnown(place, record))
            return;
        // There is no row left to mark, but the newer count is kept, and rfTableWriteChangeRows
        // names the deletion under it.
        if (isGone && record.isDeleted()) {
            gone->second = record.changes;
            return;
        }
        const bool isBack = isGone && taken != RFRow::kNever; // they had asked to delete it
        if (!place.buffer)
            place = makeRow(m_target, record.id);

        // Whoever has not heard yet what was saved here does not know what the database has.
        RFRow& row = place.row();
        const size_t stored = record.flags.has(RFRowFlag::isNew) ? kNoRow : digestOf(record, true);
        const auto outdated = std::ranges::find(journey.outdated, stored);
        const bool isOutdated = outdated != journey.outdated.end();
        // The states are in order, so whoever knows one of them is past those before it. From A,
        // B, C a sender that knows B leaves B and C; one that knows none of them empties the list.
        journey.outdated.erase(journey.outdated.begin(), outdated);
        // This loop and the next line need the flags as they were before the record, so row.flags
        // is replaced only after them.
        for (int column = 1; column < int(record.items.size()); column++)
            mergeItem(place, column, record.items[size_t(column)], isOutdated && !isBack && !row.isNew());
        // A sender with an outdated view may still call a row new that has been inserted since, so
        // the flag known here wins.
        const bool isNew = isOutdated ? row.isNew() : record.flags.has(RFRowFlag::isNew);
        row.flags = record.flags;
        row.flags.set(RFRowFlag::isNew, isNew);
        row.peerId = record.id;
        row.changes = row.taken = record.changes;
        row.isShared = true;
        journey.left.clear();
        journey.came = {stored, record.isDeleted() ? kNoRow : digestOf(record, false)};
        if (isBack)
            place.buffer->SetOriginals(place.index, {});
        if (place.buffer != &m_target)
            m_moves.push_back({place});
    }

    // Rows that stand in another section than before change buffers.
    void finish() {
        for (RFDataBuffer* buffer : m_table.buffers()) {
            std::vector<RFRow*> leaving;
            std::vector<bool> isTaken(size_t(buffer->rowCount()));
            for (const Move& move : m_moves) {
                // Two records of one row can note the same place twice. The first move counts, or
                // the row would be appended twice.
                if (move.place.buffer != buffer || isTaken[size_t(move.place.index)])
                    continue;
                isTaken[size_t(move.place.index)] = true;
                if (move.isLeaving)
                    leaving.push_back(&move.place.row());
                else
                    m_target.AppendRow(&move.place.row());
            }
            // Places are indexes into this buffer, so it may shrink only after all its moves are
            // read. Leaving rows are destroyed last, when the buffer no longer holds them.
            buffer->ForgetRows(isTaken);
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

    // The sender has retrieved since its last changes, and the id names another row now.
    void forgetEarlierLife(const RFRowRecord& record) {
        const Place place = find(record.id);
        const auto gone = m_rows.gone().find(record.id);
        const int32_t taken = place.buffer                  ? place.row().taken
                              : gone != m_rows.gone().end() ? gone->second
                                                            : RFRow::kNever;
        if (taken == RFRow::kNever || RFRowStore::lifeOf(record.changes) <= RFRowStore::lifeOf(taken))
            return;
        // Counts and digests of the earlier row would otherwise be held against the new one.
        m_rows.makeJourney(record.id) = {};
        m_rows.gone().erase(record.id);
        if (place.buffer) {
            place.row().id = 0; // what is known of the new one stays when this one leaves
            m_moves.push_back({place, true});
        }
        placeOf(record.id) = {};
    }
    // Late answers may still speak of it.
    void leave(const Place& place, const RFRowRecord& record) {
        // noteAnswer does nothing without a journey, so one is made first. Its answered count lets
        // take pass over late records, and kNever below keeps the id from being written as a
        // deletion.
        m_rows.makeJourney(record.id);
        noteAnswer(record);
        m_rows.gone()[record.id] = RFRow::kNever;
        m_moves.push_back({place, true});
        placeOf(record.id) = {};
    }
    // A new row that was deleted here had gone in a full state before, and was inserted: it is to be deleted there.
    void hearOfWithdrawn(const RFRowRecord& record) {
        RFRowJourney* journey = m_rows.journey(record.id);
        const auto saved = journey ? journey->left.find(record.changes) : decltype(journey->left.end())();
        // The journey is tested first, since without one saved belongs to no map and must not be
        // compared.
        if (!journey || saved == journey->left.end() || !saved->second.exists())
            return;
        const Place place = makeRow(m_table.deleted, record.id);
        for (int column = 1; column < m_table.count(); column++)
            if (!rfIsBlob(m_rows.columns()[size_t(column)]))
                place.buffer->SetItem(place.index, column, saved->second.values[size_t(column)]);
        takeFilledIn(place, record, saved->second);
        // The row is made anew, but its count goes on from the highest one known. If 4 and 6 went
        // out and 5 was answered, it starts from 6.
        place.row().changes = std::max(journey->left.rbegin()->first, journey->answered);
        m_rows.beginChange(place.row());
        place.row().flags = RFRowFlag::excluded;
        // This comes last, as it erases the version that saved points to.
        noteAnswer(record);
    }
    // An answer may bring what the database made of the row. What was changed since stays.
    void takeFilledIn(const Place& place, const RFRowRecord& record, RFRowVersion& saved) const {
        for (size_t column = 1; saved.exists() && column < record.items.size(); column++) {
            if (!rfTravels(m_rows.columns()[column]))
                continue;
            RFValue& known = saved.values[column];
            const RFValueView now = place.buffer->item(place.index, int(column));
            const bool isNumber = !isCompared(int(column)) && now.isNull(); // it was to get another one
            // If "a" was sent and the database made "A" of it, a row that still has "a" gets "A".
            // One that has "b" by now keeps it, and only its original becomes "A".
            if (isNumber || rfIsSameValue(now, known))
                place.buffer->SetItem(place.index, int(column), record.items[column].value);
            known = record.items[column].value;
        }
    }
    void noteAnswer(const RFRowRecord& record) {
        if (RFRowJourney* journey = m_rows.journey(record.id)) {
            journey->answered = std::max(journey->answered, record.changes);
            // An answer to 5 settles what went out before it, too: of the versions 3, 5 and 8 only
            // 8 stays.
            journey->left.erase(journey->left.begin(), journey->left.upper_bound(record.changes));
        }
    }

    // Others return what they could not save. What happened to it since is newer.
    bool isKnown(const Place& place, const RFRowRecord& record) const {
        std::optional<RFRowVersion> version;
        if (place.buffer)
            version = m_rows.version(place.row(), record.changes);
        else if (const RFRowJourney* journey = m_rows.journey(record.id);
                 journey && journey->left.contains(record.changes))
            version = journey->left.at(record.changes);
        // A version that exists cannot match a deletion, nor a deleted one a record with values.
        // Where both are deletions, no items are compared.
        if (!version || version->exists() == record.isDeleted())
            return false;
        for (int column = 1; version->exists() && column < int(record.items.size()); column++)
            if (!isSameItem(*version, column, record.items[size_t(column)]))
                return false;
        return true;
    }
    bool isSameItem(const RFRowVersion& version, int column, const RFItemRecord& item) const {
        if (const auto blob = version.blobs.find(column); item.blob)
            return blob != version.blobs.end() && blob->second.read() == item.blob;
        return !isCompared(column) || rfIsSameValue(version.values[size_t(column)], item.value);
    }
    // Not every copy knows the numbers that the database gives.
    bool isCompared(int column) const {
        return rfTravels(m_rows.columns()[size_t(column)]) &&
               !m_table.columns[size_t(column)].flags.has(RFColumnFlag::identity);
    }
    // The values of a record, or what its sender takes for stored, short enough to be kept for each save.
    size_t digestOf(const RFRowRecord& record, bool isStored) const {
        RF_MI_DATA_BLOB stream;
        // Columns that are not compared are left out, or a copy that lacks the database's numbers
        // would get another digest for the same row.
        for (int column = 1; column < int(record.items.size()); column++)
            if (const RFItemRecord& item = record.items[size_t(column)]; isCompared(column))
                rfWriteItem(stream, isStored ? item.stored() : item.value);
        const std::vector<std::byte> bytes = stream.takeBytes();
        return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    }

    // What the sender did not change is here as the database has it, where that is known better.
    void mergeItem(const Place& place, int column, const RFItemRecord& item, bool isOutdated) const {
        if (item.blob)
            return mergeBlob(place.row().item(column), *item.blob);
        if (!rfTravels(m_rows.columns()[size_t(column)]))
            return;
        // Say 5 is stored here and an outdated sender believes 3. If it changed the value to 7,
        // the row gets 7 with the original 5; if it changed nothing, the row gets 5 and no
        // original.
        const RFValue stored = isOutdated ? RFValue(place.buffer->item(place.index, column, true)) : item.stored();
        const bool isUnknown = isOutdated && item.value.isNull() && !isCompared(column); // a number of the database
        const bool isChanged = item.original && !isUnknown;
        place.buffer->SetItem(place.index, column, isChanged ? item.value : stored);
        if (isChanged)
            m_rows.setOriginal(place.row(), column, stored);
        else
            place.buffer->DropOriginal(place.index, column);
    }

    // Both copies speak of it by the same id from now on.
    Place makeRow(RFDataBuffer& buffer, int32_t id) {
        RFRow& row = buffer.NewRow();
        // An id outside this range is not restored: the row keeps the one from NewRow and is
        // entered under that.
        if (id > 0 && id <= RFRowStore::kHighestRestoredId)
            m_rows.restoreId(row, id);
        return placeOf(row.id) = {&buffer, buffer.rowCount() - 1};
    }

    Place find(int32_t id) const {
        // A negative id becomes a huge size_t, so it is looked up in the map and never indexes the
        // vector.
        if (size_t(id) < m_places.size())
            return m_places[size_t(id)];
        const auto found = m_farPlaces.find(id);
        return found == m_farPlaces.end() ? Place() : found->second;
    }
    Place& placeOf(int32_t id) { return size_t(id) < m_places.size() ? m_places[size_t(id)] : m_farPlaces[id]; }

    RFColumnTable& m_table;
    RFRowStore& m_rows;
    RFDataBuffer& m_target;
    std::vector<Place> m_places;                    // by id
    std::unordered_map<int32_t, Place> m_farPlaces; // of the few ids that are much higher
    std::vector<Move> m_moves;
};

// Another copy was given changes of the row, and may save them at any time.
bool isAwaited(RFRowStore& rows, const RFRow& row) {
    const RFRowJourney* journey = rows.journey(row.id);
    return journey && journey->given > journey->answered;
}

// Others were told that the column is something else.
bool isToldOtherwise(const RFRowJourney& journey, int column, const RFValueView& value) {
    return std::ranges::any_of(journey.left, [&](const auto& version) {
        return version.second.exists() && !rfIsSameValue(version.second.values[size_t(column)], value);
    });
}

// Saved rows are named, all others told with their items. So are saved ones that the database may have numbered.
RFRowRecord recordOf(RFRowStore& rows, const RFRow& row, const std::vector<bool>& blobs, bool hasNumbers) {
    // A row that was sent but is still awaited from another copy counts as saved only if it is
    // shared. Otherwise it is told in full, so that the other copy learns its present state.
    const bool isTold = isAwaited(rows, row), isSaved = row.flags.has(RFRowFlag::sent) && (row.isShared || !isTold);
    RFRowRecord record{row.flags, row.id, isSaved && !row.isShared ? row.taken : row.changes};
    if (isSaved && (!hasNumbers || record.isDeleted() || record.changes == RFRow::kNever))
        return record;
    record.flags.set(RFRowFlag::sent, false);
    // A saved row told with its items has no flags at all. An awaited row without flags is
    // therefore marked modified, to be told apart from it.
    if (isSaved)
        record.flags = {};
    else if (record.flags.word() == 0)
        record.flags.set(RFRowFlag::modified);
    record.items.resize(blobs.size());
    for (int column = 1; column < int(blobs.size()); column++) {
        RFItemRecord& item = record.items[size_t(column)];
        const RFValueType type = rows.columns()[size_t(column)];
        // A blob that was emptied here is told as well, because its cell is marked changed.
        if (const RFBlobCell* cell = blobs[size_t(column)] ? rfBlobCell(row.item(column)) : nullptr;
            cell && (cell->isChanged || !cell->content.isEmpty()))
            item.blob = cell->content.read();
        if (!rfTravels(type))
            continue;
        item.value = row.item(column).view(type);
        // If 3 is stored, 7 was given away and the user went back to 3, the row has no original,
        // yet the other copy still holds 7. Sending 3 with its original makes that copy take it as
        // a change.
        if (row.hasOriginal(column) || (isTold && isToldOtherwise(*rows.journey(row.id), column, item.value)))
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
    for (RFRow* row : rows.rows(kind)) {
        // A row without flags must still be told while it is awaited, since its changes may have
        // been taken back after they were given away.
        if (row->flags.word() == 0 && !isAwaited(rows, *row))
            continue;
        // The record is made before the journey and isShared are updated below, because recordOf
        // decides by both.
        const RFRowRecord record = recordOf(rows, *row, blobs, hasNumbers);
        rfWriteRecord(records, record, blobs);
        ++count;
        row->peerId = row->id;
        if (record.isSaved())
            continue;
        // If the count equals the one taken, the state came from another copy and nothing of our
        // own is given.
        if (row->changes != row->taken)
            rows.makeJourney(row->id).given = row->changes;
        row->isShared = true;
    }
    for (const auto& [id, changes] : rows.gone()) {
        // Rows that are gone stand in no buffer, so the deleted section names them. Those with
        // kNever have no deletion to report.
        if (kind != RFBufferKind::deleted || changes == RFRow::kNever)
            continue;
        rfWriteRecord(records, {{RFRowFlag::excluded, RFRowFlag::sent}, id, changes}, blobs);
        ++count;
    }
    // The count precedes the records but is known only now, which is why they were gathered in a
    // block of their own.
    stream.WriteInt32(count);
    stream.WriteBytes(records.takeBytes());
    return count;
}

int rfInstanceApplyChangeRows(RFColumnTable& table, RFBufferKind kind, int count, RF_MI_DATA_BLOB_ITER& stream) {
    if (count <= 0)
        return 0;
    SectionMerger merger(table, kind);
    const std::vector<bool> blobs = rfShownBlobs(table);
    int applied = 0;
    for (; applied < count; applied++) {
        const RFRowRecord record = rfReadRecord(stream, table.rows().columns(), blobs);
        // A damaged record ends the reading, but those before it stay merged and finish still
        // moves their rows. A result below count tells the caller where it stopped.
        if (!stream.isGood())
            break;
        if (record.isSaved())
            merger.hear(record);
        else
            merger.take(record);
    }
    merger.finish();
    return applied;
}
