/*
 * Turns the rows of a buffer, or the earlier values of its changed items, into the bytes that the
 * data reader takes back. A cursor gathers the small writes and either builds a string or hands
 * the bytes to a sink while the storage is being saved. The functions that write header,
 * descriptors, status, items and arguments set the order of the format, so a change in one needs
 * the same change in the reader. Both sides use the same functions to choose the table and its
 * columns.
 */
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/store/given_item.h"
#include "rf/storage/data_stream.h"
#include "rf/storage/stored_value.h"

namespace {

constexpr size_t kNameCharacters = 262;
// Shorter timestamps are filled with zeros up to this size.
constexpr size_t kTimestampSize = 64;

// A buffer that gathers many small writes for the stream or the sink.
class Cursor {
public:
    // Without a sink, all bytes collect in m_stream. With one, each drain passes them on and frees
    // the memory.
    explicit Cursor(ShrByteSink sink = nullptr) : m_sink(std::move(sink)) {}

    void write(std::string_view bytes) {
        if (bytes.size() > m_buffer.size() - m_used)
            drain();
        // Bytes larger than the whole buffer go straight to the stream. The order holds, because
        // the drain above has just emptied the buffer: 70000 bytes land behind everything written
        // before, and the next number starts a new buffer behind them.
        if (bytes.size() > m_buffer.size())
            m_stream += bytes;
        else
            m_used += bytes.copy(m_buffer.data() + m_used, bytes.size());
    }
    template <typename Number>
    void number(Number value) {
        if (sizeof(value) > m_buffer.size() - m_used)
            drain();
        std::memcpy(m_buffer.data() + m_used, &value, sizeof(value));
        m_used += sizeof(value);
    }
    void item(const RFValueView& value, int32_t nullMark = kNoStoredValue) {
        if (value.isNull())
            return number(nullMark);
        const std::string_view bytes = rfStoredBytes(value);
        // A text is stored with a closing zero that its length includes: two characters take 4 + 2
        // = 6 bytes. A timestamp of 8 bytes gets 56 more, as 28 zero characters. Zeros are added
        // two bytes at a time, so the missing part has to be even.
        size_t size = rfIsText(value.type) ? bytes.size() + sizeof(char16_t) : bytes.size();
        if (value.type == RFValueType::timestamp)
            size = std::max(size, kTimestampSize);
        number(int32_t(size));
        write(bytes);
        for (size_t filled = bytes.size(); filled < size; filled += sizeof(char16_t))
            number(u'\0');
    }
    // After the first rows: room for the rest, if they are like these.
    void beginRow(int row, int count) {
        constexpr int kSampleRows = 4096;
        // With 40960 rows, 40960 / 4096 = 10, and 10 * 9 / 8 + 1 = 11 + 1 = 12 times the bytes so
        // far are reserved. With a sink nothing piles up, so nothing is reserved.
        if (row == kSampleRows && !m_sink)
            m_stream.reserve(flush().size() * (size_t(count / kSampleRows) * 9 / 8 + 1));
    }
    // Moves the buffer behind the stream and returns the stream. Callers may append to it
    // directly, since no earlier bytes are left waiting in the buffer.
    std::string& flush() { return m_stream.append(m_buffer.data(), std::exchange(m_used, 0)); }
    // Empties the buffer. False when the sink has refused anything.
    bool drain() {
        if (!m_sink) {
            flush();
            return true;
        }
        // The stream is older than the buffer and must go first. After a refusal the sink is not
        // called again, but both are still emptied, so writing can go on and the last drain
        // reports the failure.
        m_isSound = m_isSound && m_sink(m_stream) && m_sink({m_buffer.data(), m_used});
        m_stream.clear();
        m_used = 0;
        return m_isSound;
    }

private:
    const ShrByteSink m_sink;
    bool m_isSound = true;
    std::string m_stream;
    std::array<char, 64000> m_buffer;
    size_t m_used = 0;
};

// Twelve bytes in all: six characters, two single bytes and the number of columns, in which the
// row header counts as one.
void writeHeader(Cursor& cursor, bool hasArguments, size_t columns) {
    cursor.write("DAT110");
    cursor.number(uint8_t(0)); // lowest byte first
    cursor.number(uint8_t(hasArguments));
    cursor.number(int32_t(columns + 1));
}

// The name takes a fixed 262 characters, the width that the reader expects for this version. The
// last byte is the scale of a decimal; in a datetime column it tells whether the values are
// moments.
void writeDescriptor(Cursor& cursor, const RFColumnDef& column, bool holdsMoments = false) {
    ShrAppendField(cursor.flush(), column.name, kNameCharacters);
    cursor.number(column.length);
    cursor.number(column.type);
    cursor.number(uint8_t(column.type == RFValueType::decimal ? column.scale : holdsMoments ? kHoldsMoments : 0));
}

void writeStatus(Cursor& cursor, const RFRow& row, bool isNamedElsewhere) {
    cursor.number(row.flags.word());
    cursor.number(row.id);
    cursor.number(row.id); // a second id, for other copies of the report
    cursor.number(row.changes);
    cursor.number(int32_t(isNamedElsewhere));
}

// For an array, only the number of elements is stored.
void writeArguments(Cursor& cursor, const std::vector<RFRetrievalArgument>& arguments) {
    cursor.number(uint16_t(arguments.size()));
    for (const RFRetrievalArgument& argument : arguments) {
        const bool isSingle = !argument.isArray && argument.values.size() == 1;
        cursor.number(argument.type);
        // A count of zero or more marks an array, -1 a single value. An array of 40000 elements is
        // stored as 32767, the highest that fits.
        cursor.number(int16_t(argument.isArray ? std::min<size_t>(argument.values.size(), INT16_MAX) : -1));
        // An array, an argument without exactly one value, and a value that cannot be converted to
        // the declared type are all stored as null.
        cursor.item((isSingle ? argument.values.front().convertedTo(argument.type) : std::nullopt).value_or(RFValue()));
    }
}

// A part appends its bytes directly to the stream, so the cursor is flushed first. If no part
// takes the blob, the mark for no value stands in its place, and the reader finds a length there
// as it expects.
bool writeCell(Cursor& cursor, const RFStoredCell& cell) {
    const RFCellOutcome outcome = rfAskStoredParts(cell.instance, &RFStoredPart::saveCell, cell, cursor.flush());
    if (outcome == RFCellOutcome::notMine)
        cursor.number(kNoStoredValue);
    return outcome != RFCellOutcome::failed;
}

// Writes header, descriptors, rows and arguments in this order. False means that the rows cannot
// be saved or that a blob failed; what was written until then must not be used.
bool writeRows(Cursor& cursor, RFInstance& instance, const RFDataStreamPlace& place) {
    constexpr uint32_t kRowHeaderLength = 34;
    RFColumnTable& table = rfKVRSavedTable(instance);
    // A crosstab without a source cannot be saved with its rows. As a nested report it is saved without rows, so that
    // the parent can be saved.
    if (rfDerivationOf(instance) && &table == instance.columns.get() && !instance.isNestedChild)
        return false;
    RFDataBuffer& buffer = table.buffer(place.kind);
    const std::vector<int> columns = rfKVRStoredColumns(table);
    const bool isPrimary = place.kind == RFBufferKind::primary;
    // The flag is set if any argument has a value, and also in streams of other buffers, though
    // only the primary one holds the arguments. The reader checks the kind of buffer as well.
    const bool hasArguments =
        std::ranges::any_of(table.arguments, [](const auto& argument) { return !argument.values.empty(); });

    writeHeader(cursor, hasArguments, columns.size());
    if (isPrimary) {
        writeDescriptor(cursor, {.type = RFValueType::rowHeader, .length = kRowHeaderLength});
        for (int column : columns)
            writeDescriptor(cursor, table.columns[size_t(column)], table.rows().moments.contains(column));
    }
    cursor.number(int32_t(buffer.rowCount()));
    for (int row = 0; row < buffer.rowCount(); ++row) {
        RFDataWork::stopIfGivenUp();
        cursor.beginRow(row, buffer.rowCount());
        if (place.hasStatus) {
            const RFRow& written = buffer.row(row);
            RFRowLedger& ledger = table.rows().ledger;
            writeStatus(cursor, written, ledger.has(written, RFRowStanding::named));
            // A row counts as sent if the receiver may have to save it, or to undo an earlier save.
            if (written.isUnsaved() || !ledger.account(written.id).unanswered.empty())
                ledger.note(written, RFRowStanding::sent);
        }
        cursor.number(kNoStoredValue); // of the row header
        for (int column : columns) {
            if (!table.columns[size_t(column)].isBlob())
                cursor.item(table.forOthers(column, buffer.item(row, column)));
            else if (!writeCell(cursor, {instance, buffer, row, column}))
                return false;
        }
    }
    if (isPrimary && hasArguments)
        writeArguments(cursor, table.arguments);
    return true;
}

// Without a nested storage there is nothing to do, which counts as success.
bool writeNestedRows(RFInstance& instance, const RFDataStreamPlace& place) {
    const RFStoredRows rows = {instance, rfKVRSavedTable(instance).buffer(place.kind), place.nested, place.hasStatus};
    return !place.nested || rfRunStoredParts(instance, &RFStoredPart::saveRows, rows);
}

void writeOriginals(Cursor& cursor, RFColumnTable& table, RFBufferKind kind) {
    const RFDataBuffer& buffer = table.buffer(kind);
    const std::vector<int> columns = rfKVRStoredColumns(table);
    // A whole row of marks for no value: four bytes of 0xFF are -1. Two columns and the row header
    // make 12 bytes, which are written at once for an unchanged row.
    const std::string unchanged((columns.size() + 1) * sizeof(int32_t), '\xFF');

    writeHeader(cursor, false, columns.size());
    cursor.number(int32_t(buffer.rowCount()));
    for (int row = 0; row < buffer.rowCount(); ++row) {
        RFDataWork::stopIfGivenUp();
        cursor.beginRow(row, buffer.rowCount());
        // A new row is examined even without originals, because one of its items may have been
        // emptied.
        if (!buffer.row(row).originals && !buffer.row(row).isNew()) {
            cursor.write(unchanged);
            continue;
        }
        cursor.number(kNoStoredValue);
        for (int column : columns) {
            // A null original is written as -2, since -1 already says that there is none.
            if (!table.columns[size_t(column)].isBlob() &&
                (buffer.row(row).hasOriginal(column) || rfIsEmptied(buffer.row(row), column)))
                cursor.item(table.forOthers(column, rfToldOriginal(buffer.row(row), column,
                                                                   table.rows().columns()[size_t(column)])),
                            kNullOriginal);
            else
                cursor.number(kNoStoredValue);
        }
    }
}

} // namespace

RFColumnTable& rfKVRSavedTable(RFInstance& instance) {
    RFColumnTable* source = rfAskStoredParts(instance, &RFStoredPart::sourceToSave, instance);
    return source ? *source : *instance.columns;
}

// Gives the numbers in ascending order, starting at 1. Streams hold no column numbers, so an
// item's place in the row is all that ties it to its column.
std::vector<int> rfKVRStoredColumns(const RFColumnTable& table) {
    std::vector<int> numbers;
    for (int number = 1; number < table.count(); ++number)
        if (table.isColumn(number))
            numbers.push_back(number);
    return numbers;
}

std::optional<std::string> rfKVRWriteDataStream(RFInstance& instance, const RFDataStreamPlace& place) {
    Cursor cursor;
    if (!writeRows(cursor, instance, place) || !writeNestedRows(instance, place))
        return std::nullopt;
    return std::move(cursor.flush());
}

bool rfKVRPutDataStream(ShrStorage& storage, std::u16string_view name, RFInstance& instance,
                        const RFDataStreamPlace& place) {
    // Blobs are written at once, because their bytes come from files and controls and must be read only once.
    if (storage.takesProducers && std::ranges::none_of(rfKVRSavedTable(instance).columns, &RFColumnDef::isBlob)) {
        // The producer runs only when the storage is saved. It holds the instance by reference, so
        // that must still exist then, but it has its own copy of the place.
        storage.createStream(name).produce = [&instance, place](const ShrByteSink& sink) {
            Cursor cursor(sink);
            // The last drain hands over what is still in the buffer. It also reports a refusal
            // from any earlier drain, which write and number do not pass on.
            return writeRows(cursor, instance, place) && cursor.drain();
        };
        // Nested rows go into their own storage right away, even though the bytes of this stream
        // are made later.
        return writeNestedRows(instance, place);
    }
    auto stream = rfKVRWriteDataStream(instance, place);
    // The stream is created only after everything was written, so a failure leaves none under this
    // name.
    if (stream)
        storage.createStream(name, std::move(*stream));
    return stream.has_value();
}

void rfKVRWriteOriginalValues(ShrStorage& storage, std::u16string_view name, RFInstance& instance, RFBufferKind kind) {
    ShrStream& stream = storage.createStream(name);
    if (storage.takesProducers) {
        stream.produce = [&instance, kind](const ShrByteSink& sink) {
            Cursor cursor(sink);
            writeOriginals(cursor, rfKVRSavedTable(instance), kind);
            return cursor.drain();
        };
        return;
    }
    Cursor cursor;
    writeOriginals(cursor, rfKVRSavedTable(instance), kind);
    stream.bytes = std::move(cursor.flush());
}
