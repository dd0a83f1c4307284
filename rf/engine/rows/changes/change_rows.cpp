#include "rf/engine/rows/changes/change_rows.h"

#include "rf/engine/objects/blob_source.h"
#include "rf/engine/report/instance.h"

#include <algorithm>

namespace {

// What stands before a value, before an original value, and in place of the items of a row that was sent.
enum class Mark : uint8_t { value = 0, null = 1, original = 2, nullOriginal = 3, noOriginal = 4, sentRow = 5 };

// Timestamps do not travel, and blobs only when an object shows them.
bool travels(RFValueType type) {
    return type == RFValueType::string || rfIsNumeric(type) || rfIsDateTime(type);
}

std::vector<bool> shownBlobs(const RFColumnTable& table) {
    std::vector<bool> isShown(table.rows().columns().size());
    for (size_t column = 1; column < isShown.size(); column++)
        isShown[column] =
            rfIsBlob(table.rows().columns()[column]) && rfBlobObjectOf(*table.instance.rowframe, int(column));
    return isShown;
}

void writeMark(RF_MI_DATA_BLOB& stream, Mark mark) {
    stream.WriteByte(uint8_t(mark));
}

void writeValue(RF_MI_DATA_BLOB& stream, const RFValueView& value) {
    switch (value.type) {
    case RFValueType::string:
        return stream.WriteText(value.text);
    case RFValueType::number:
        return stream.WriteDouble(value.number);
    case RFValueType::decimal:
        return stream.WriteDecimal(value.decimal);
    case RFValueType::real:
        return stream.WriteReal(value.real);
    case RFValueType::longInteger:
        return stream.WriteInt32(value.longInteger);
    case RFValueType::unsignedLong:
        return stream.WriteInt32(int32_t(value.unsignedLong));
    default:
        return stream.WriteDateTime(value.dateTime);
    }
}

void writeItem(RF_MI_DATA_BLOB& stream, const RFRow& row, int column, RFValueType type) {
    RFValueView value = row.item(column).view(type);
    writeMark(stream, value.isNull() ? Mark::null : Mark::value);
    if (!value.isNull())
        writeValue(stream, value);

    if (!row.hasOriginal(column))
        return writeMark(stream, Mark::noOriginal);
    RFValueView original = row.original(column).view(type);
    writeMark(stream, original.isNull() ? Mark::nullOriginal : Mark::original);
    if (!original.isNull())
        writeValue(stream, original);
}

// Its length stands there twice: counting the second, and then with its lowest byte first. It has no original.
void writeBlob(RF_MI_DATA_BLOB& stream, const RFBlobCell* cell) {
    const bool isNull = !cell || (cell->content.isEmpty() && !cell->isChanged);
    const std::optional<std::string> bytes = isNull ? std::nullopt : cell->content.read();
    writeMark(stream, bytes ? Mark::value : Mark::null);
    if (!bytes)
        return;
    stream.WriteInt32(int32_t(bytes->size() + 4));
    for (int shift = 0; shift < 32; shift += 8)
        stream.WriteByte(uint8_t(bytes->size() >> shift));
    for (const char byte : *bytes)
        stream.WriteByte(uint8_t(byte));
    stream.WriteByte(0);
}

std::optional<std::string> readBlob(RF_MI_DATA_BLOB_ITER& stream) {
    const Mark mark = Mark(stream.ReadByte());
    if (mark == Mark::null)
        return std::nullopt;
    const int64_t outerLength = stream.ReadInt32();
    int64_t length = 0;
    for (int shift = 0; shift < 32; shift += 8)
        length |= int64_t(stream.ReadByte()) << shift;
    if (mark != Mark::value || length + 4 != outerLength)
        stream.fail();
    std::string bytes;
    while (stream.isGood() && std::ssize(bytes) < length)
        bytes += char(stream.ReadByte());
    stream.ReadByte();
    return bytes;
}

// A date or time that no calendar and no clock knows.
bool isSound(const RFDateTime& value) {
    bool dateIsSound =
        !value.hasDate() || RFDateTime::checkedDate(value.year(), value.month + 1, value.day).has_value();
    bool timeIsSound = !value.hasTime() ||
                       RFDateTime::checkedTime(value.hour, value.minute, value.second, value.microseconds).has_value();
    return dateIsSound && timeIsSound;
}

RFValue readValue(RF_MI_DATA_BLOB_ITER& stream, RFValueType type) {
    switch (type) {
    case RFValueType::string:
        return RFValueView::ofText(stream.ReadText().value_or(u""));
    case RFValueType::number:
        return RFValueView::ofNumber(stream.ReadDouble());
    case RFValueType::decimal: {
        RFDecimal value = stream.ReadDecimal();
        if (!value.isWellFormed())
            stream.fail();
        return RFValueView::ofDecimal(value);
    }
    case RFValueType::real:
        return RFValueView::ofReal(stream.ReadReal());
    case RFValueType::longInteger:
        return RFValueView::ofLong(stream.ReadInt32());
    case RFValueType::unsignedLong:
        return RFValueView::ofUnsignedLong(uint32_t(stream.ReadInt32()));
    default: {
        RFDateTime value = stream.ReadDateTime();
        if (!isSound(value))
            stream.fail();
        return RFValueView::ofDateTime(value, type);
    }
    }
}

struct ItemRecord {
    RFValue value;
    std::optional<RFValue> original;
    std::optional<std::string> blob = {};
};

// The change count of a saved row that nobody had sent: a new row of others can have the same id.
constexpr int32_t kNoneOfYours = -1;

struct RowRecord {
    RFFlags<RFRowFlag> flags;
    int32_t peerId = 0;
    int32_t changes = 0;
    std::vector<ItemRecord> items; // by column, from 1; none of a row that was sent

    bool isSent() const { return flags.has(RFRowFlag::sent); }
};

ItemRecord readItem(RF_MI_DATA_BLOB_ITER& stream, RFValueType type) {
    ItemRecord item{RFValueView(type), std::nullopt};
    switch (Mark(stream.ReadByte())) {
    case Mark::value:
        item.value = readValue(stream, type);
        break;
    case Mark::null:
        break;
    default:
        stream.fail();
    }
    switch (Mark(stream.ReadByte())) {
    case Mark::original:
        item.original = readValue(stream, type);
        break;
    case Mark::nullOriginal:
        item.original = RFValueView(type);
        break;
    case Mark::noOriginal:
        break;
    default:
        stream.fail();
    }
    return item;
}

RowRecord readRow(RF_MI_DATA_BLOB_ITER& stream, const std::vector<RFValueType>& types, const std::vector<bool>& blobs) {
    RowRecord record;
    record.flags = RFFlags<RFRowFlag>::fromWord(uint16_t(stream.ReadInt16()));
    stream.ReadInt32(); // the id, the same as the next
    record.peerId = stream.ReadInt32();
    record.changes = std::clamp(stream.ReadInt32(), record.isSent() ? kNoneOfYours : 0, RFRowStore::kHighestRestoredId);
    stream.ReadInt32();
    if (record.isSent()) {
        if (Mark(stream.ReadByte()) != Mark::sentRow)
            stream.fail();
        return record;
    }
    record.items.resize(types.size());
    for (size_t column = 1; column < types.size() && stream.isGood(); column++) {
        if (travels(types[column]))
            record.items[column] = readItem(stream, types[column]);
        else if (blobs[column])
            record.items[column].blob = readBlob(stream);
    }
    return record;
}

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

// Answers repeat what was saved long ago, and a full state may be a backup that nobody saves.
bool isSavedAsItIs(const RFRow& row, const RowRecord& record) {
    return row.sharing >= RFRowSharing::given ||
           (row.sharing == RFRowSharing::copied && record.changes >= row.peerChanges);
}

// Merges the records of one section. Rows stay where they are until its end, so that they are found by their ids in no
// time.
class SectionMerger {
public:
    SectionMerger(RFColumnTable& table, RFBufferKind kind) : m_table(table), m_target(table.buffer(kind)) {
        size_t count = 0;
        for (const RFDataBuffer* buffer : table.buffers())
            count += size_t(buffer->rowCount());
        m_places.resize(std::min(2 * count, size_t(table.rows().lastId())) + 1);
        for (RFDataBuffer* buffer : table.buffers()) {
            for (int row = 0; row < buffer->rowCount(); row++)
                placeOf(buffer->row(row).id) = {buffer, row};
        }
    }

    // One that was deleted there only is still to be seen here, and is inserted again if that was asked from here.
    void noteSaved(const RowRecord& record, RFChangeMerge& merge) const {
        const Place place = find(record);
        if (!place.buffer)
            return;
        RFRow& row = place.buffer->row(place.row);
        const bool isDeletedThere = &m_target == &m_table.deleted, isDeletedHere = place.buffer == &m_table.deleted;
        if (isDeletedThere && !isDeletedHere) {
            if (wasSent(std::exchange(row.restoredFrom, RFRowSharing::none)))
                renew(place);
            return;
        }
        if (isDeletedThere || (!isDeletedHere && isSavedAsItIs(row, record)))
            merge.saved.insert(&row);
        else if (!row.isNew() || record.changes != kNoneOfYours)
            merge.savedOlder.emplace(&row, record.changes);
    }

    // Whether the sender deleted a row that there is nothing to do about: this report has deleted it, and is to say so,
    // or has inserted it for the sender, which did not know that yet.
    bool isDeletedAlready(const RowRecord& record) {
        if (&m_target != &m_table.deleted)
            return false;
        if (const Place place = find(record); place.buffer) {
            const RFRow& row = place.buffer->row(place.row);
            return record.flags.has(RFRowFlag::isNew) && !row.isNew() && row.sharing != RFRowSharing::none;
        }
        std::map<int32_t, bool>& deletions = m_table.rows().deletions();
        const auto deletion = deletions.find(record.peerId);
        return deletion != deletions.end() && (deletion->second = true);
    }

    const RFRow* merge(const RowRecord& record) {
        Place place = find(record);
        if (place.buffer && comesBack(place.buffer->row(place.row), record)) {
            RFRow& row = place.buffer->row(place.row);
            row.peerId = record.peerId;
            if (row.sharing == RFRowSharing::copied)
                row.sharing = RFRowSharing::given; // no backup: the sender has it
            if (row.flags.word() == 0)
                row.setModified(); // so that the sender hears of it
            return &row;
        }
        if (!place.buffer) {
            RFRow& row = m_target.NewRow();
            // Both copies speak of it by the same id from now on.
            if (record.peerId > 0 && record.peerId <= RFRowStore::kHighestRestoredId)
                m_table.rows().restoreId(row, record.peerId);
            place = {&m_target, m_target.rowCount() - 1};
            placeOf(row.id) = place;
        }
        for (int column = 1; column < int(record.items.size()); column++) {
            if (isNumberedHere(record, column))
                continue;
            if (travels(m_table.rows().columns()[column]))
                place.buffer->MergeItem(place.row, column, record.items[column].value, record.items[column].original);
            else if (record.items[column].blob)
                mergeBlob(place.buffer->row(place.row).item(column), *record.items[column].blob);
        }
        RFRow& row = place.buffer->row(place.row);
        row.flags = record.flags;
        row.peerId = record.peerId;
        row.changes = row.peerChanges = record.changes;
        if (row.sharing != RFRowSharing::given)
            row.sharing = RFRowSharing::taken;
        if (place.buffer != &m_target)
            m_moving.push_back(place);
        return &row;
    }

    // Rows that stand in another section than before change buffers.
    void finish() {
        for (RFDataBuffer* buffer : m_table.buffers()) {
            std::vector<bool> isMoving(buffer->rowCount());
            for (const Place& place : m_moving) {
                if (place.buffer == buffer && !isMoving[place.row]) {
                    isMoving[place.row] = true;
                    m_target.AppendRow(&buffer->row(place.row));
                }
            }
            if (buffer != &m_target && !m_moving.empty())
                buffer->ForgetRows(isMoving);
        }
    }

private:
    struct Place {
        RFDataBuffer* buffer = nullptr;
        int row = 0;
    };

    // The database is to insert the row again. Somebody else's may have its number by now.
    void renew(const Place& place) const {
        place.buffer->SetRowStatus(place.row, RFRowStatus::newModified);
        for (int column = 1; column < m_table.count(); column++)
            if (m_table.columns[size_t(column)].flags.has(RFColumnFlag::identity))
                place.buffer->SetItem(place.row, column, RFValueView(m_table.rows().columns()[size_t(column)]));
    }
    // Whether a deletion went away: a full state may have been a backup that nobody saves.
    bool wasSent(RFRowSharing deletion) const {
        return deletion >= RFRowSharing::given ||
               (deletion == RFRowSharing::copied && !m_table.rows().isAwaitingAnswer());
    }
    // Whether others could not save the row and return it as it was sent. What happened to it since is newer.
    bool comesBack(const RFRow& row, const RowRecord& record) const {
        if (row.sharing == RFRowSharing::copied)
            m_table.rows().keepShared(row);
        const RFSharedRow* sent =
            row.sharing < RFRowSharing::given ? m_table.rows().shared(row, record.changes) : nullptr;
        if (!sent || sent->sharing == RFRowSharing::taken)
            return false;
        if (!(record.flags.has(RFRowFlag::excluded) ? sent->wasDeleted : sent->wasThere))
            return false;
        for (int column = 1; column < int(record.items.size()); column++) {
            const ItemRecord& item = record.items[size_t(column)];
            const auto blob = sent->blobs.find(column);
            const bool isSame = item.blob ? blob != sent->blobs.end() && blob->second.read() == item.blob
                                          : !travels(m_table.rows().columns()[column]) ||
                                                rfIsSameValue(sent->values[size_t(column)], item.value);
            if (!isSame)
                return false;
        }
        return true;
    }
    // The database gave a number to the row that this report inserted for the sender, which never heard of it.
    bool isNumberedHere(const RowRecord& record, int column) const {
        const ItemRecord& item = record.items[size_t(column)];
        return m_table.columns[size_t(column)].flags.has(RFColumnFlag::identity) &&
               !record.flags.has(RFRowFlag::isNew) && item.value.isNull() && !item.original;
    }

    Place find(const RowRecord& record) const {
        if (size_t(record.peerId) < m_places.size())
            return m_places[size_t(record.peerId)];
        const auto found = m_farPlaces.find(record.peerId);
        return found == m_farPlaces.end() ? Place() : found->second;
    }
    Place& placeOf(int32_t id) { return size_t(id) < m_places.size() ? m_places[size_t(id)] : m_farPlaces[id]; }

    RFColumnTable& m_table;
    RFDataBuffer& m_target;
    std::vector<Place> m_places;                    // by id
    std::unordered_map<int32_t, Place> m_farPlaces; // of the few ids that are much higher
    std::vector<Place> m_moving;
};

void writeHeader(RF_MI_DATA_BLOB& stream, RFFlags<RFRowFlag> flags, int32_t id, int32_t changes) {
    stream.WriteInt16(int16_t(flags.word()));
    stream.WriteInt32(id);
    stream.WriteInt32(id); // by which the reader finds it
    stream.WriteInt32(changes);
    stream.WriteInt32(0);
}

} // namespace

int rfTableCountChangeRows(RFColumnTable& table, RFBufferKind kind) {
    const auto isAsked = [](const auto& deletion) { return deletion.second; };
    return table.buffer(kind).CountFlaggedRows() +
           (kind == RFBufferKind::deleted ? int(std::ranges::count_if(table.rows().deletions(), isAsked)) : 0);
}

void rfTableWriteChangeRows(RFColumnTable& table, RFBufferKind kind, RF_MI_DATA_BLOB& stream) {
    const std::vector<RFValueType>& types = table.rows().columns();
    const std::vector<bool> blobs = shownBlobs(table);
    RFDataBuffer& buffer = table.buffer(kind);
    for (int index = 0; index < buffer.rowCount(); index++) {
        RFRow& row = buffer.row(index);
        if (row.flags.word() == 0)
            continue;
        row.peerId = row.id;
        const bool isSent = row.flags.has(RFRowFlag::sent);
        // Others must know which of their changes are in it.
        const bool isTheirs = isSent || row.sharing == RFRowSharing::taken;
        writeHeader(stream, row.flags, row.id, isTheirs ? row.peerChanges : row.changes);
        if (isSent) {
            writeMark(stream, Mark::sentRow);
            continue;
        }
        for (int column = 1; column < int(types.size()); column++) {
            if (travels(types[column]))
                writeItem(stream, row, column, types[column]);
            else if (blobs[column])
                writeBlob(stream, rfBlobCell(row.item(column)));
        }
        if (row.sharing != RFRowSharing::taken) {
            row.sharing = RFRowSharing::given;
            row.peerChanges = row.changes;
        }
    }
    if (kind != RFBufferKind::deleted)
        return;
    for (const auto& [id, isAsked] : table.rows().deletions()) {
        if (!isAsked)
            continue;
        writeHeader(stream, {RFRowFlag::excluded, RFRowFlag::sent}, id, 0);
        writeMark(stream, Mark::sentRow);
    }
}

bool rfInstanceApplyChangeRows(RFColumnTable& table, RFBufferKind kind, int count, RF_MI_DATA_BLOB_ITER& stream,
                               RFChangeMerge& merge) {
    if (count <= 0)
        return true;
    SectionMerger merger(table, kind);
    const std::vector<bool> blobs = shownBlobs(table);
    for (; count > 0; count--) {
        RowRecord record = readRow(stream, table.rows().columns(), blobs);
        if (!stream.isGood())
            break;
        if (record.isSent()) {
            merge.hasSaved = true;
            merger.noteSaved(record, merge);
        } else if (!merger.isDeletedAlready(record)) {
            merge.unsaved.insert(merger.merge(record));
        }
        merge.rowsApplied++;
    }
    merger.finish();
    return count <= 0;
}
