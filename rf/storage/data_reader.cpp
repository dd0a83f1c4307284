// In a stream with the other byte order, these are not swapped: counts of rows, lengths of items, column descriptors
// and texts.
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/store/given_item.h"
#include "rf/storage/data_stream.h"
#include "rf/storage/stored_value.h"
#include "runtime/text/code_page.h"
#include "runtime/value/clocks.h"

#include <charconv>
#include <set>

namespace {

// The version consists of the three digits behind the first three letters. Streams below 100 hold
// 8-bit texts, those below 105 the old form of decimals. The writer's own streams have 110 and are
// neither.
constexpr int kFirstUnicodeVersion = 100, kFirstNewDecimalVersion = 105;
constexpr int32_t kHighestRowId = RFRowStore::kHighestRestoredId;

// Reads one stream from front to back. The constructor takes the header, then either readRows or
// readOriginals takes the rest. Both choose the table and its columns through useTable, which the
// item methods rely on.
class DataReader {
public:
    DataReader(RFInstance& instance, ShrByteReader stream) : m_instance(instance), m_bytes(stream) {
        const std::string_view header = m_bytes.take(kDataHeaderSize);
        m_version = rfKVRStreamVersion(header).value_or(0);
        ShrByteReader fields(header);
        // Skips letters and version. Then come a byte for the byte order, a byte that tells
        // whether there are arguments, and the number of columns, which is the first number that
        // may be swapped.
        fields.take(6);
        m_form = {.isSwapped = fields.read<uint8_t>() != 0,
                  .isAnsi = m_version > 0 && m_version < kFirstUnicodeVersion,
                  .hasOldDecimals = m_version < kFirstNewDecimalVersion};
        m_values = RFStoredValueReader(m_form);
        m_hasArguments = fields.read<uint8_t>() != 0;
        m_columnCount = fields.read<int32_t>(m_form.isSwapped);
    }

    bool readRows(const RFDataStreamPlace& place) {
        const bool isPrimary = place.kind == RFBufferKind::primary;
        // Only the primary stream describes its columns. Other buffers rely on the saved table and
        // can merely compare the number of columns.
        if (!(isPrimary ? readColumns() : useTable(rfKVRSavedTable(m_instance))))
            return false;
        RFDataBuffer& buffer = m_table->buffer(place.kind);
        const auto count = m_bytes.read<uint32_t>();
        // The stored count may be too high, so memory is reserved only for rows that the remaining
        // bytes could hold. A row needs at least four bytes for its header and for each column:
        // with three columns that is 16, and 1600 bytes left allow 100 rows. The divisor is not
        // zero, because useTable has required a count of at least 1.
        const size_t smallestRow = size_t(m_columnCount) * sizeof(int32_t);
        buffer.GrowBy(int(std::min<size_t>(count, m_bytes.left() / smallestRow)));
        for (uint32_t row = 0; row < count; ++row)
            if (!readRow(buffer, place.hasStatus))
                return false;
        // Arguments stand behind the rows, so they can only be read once all rows were read in
        // full.
        if (!m_bytes.isSound() || (isPrimary && m_hasArguments && !readArguments()))
            return false;
        const RFStoredRows rows = {m_instance, buffer, place.nested, place.hasStatus};
        const RFInstance& owner = m_table->instance;
        bool isSound = true;
        // The owner is checked anew before each part, since the part before may have ended it. A
        // part that fails does not keep the next ones from loading.
        for (const RFStoredPart& part : m_instance.extensions.storedParts)
            if (part.loadRows &&
                !owner.hasEnded()) // loading a crosstab raises an event, in which the host may replace its columns
                isSound &= part.loadRows(rows);
        return isSound;
    }

    // Rows are matched by position, so the buffer must already hold the rows that were saved with
    // these values. The stream may cover fewer rows than the buffer has, but not more.
    bool readOriginals(RFBufferKind kind) {
        if (!useTable(rfKVRSavedTable(m_instance)))
            return false;
        RFDataBuffer& buffer = m_table->buffer(kind);
        const auto count = m_bytes.read<uint32_t>();
        if (count > uint32_t(buffer.rowCount()))
            return false;
        for (int row = 0; row < int(count); ++row) {
            if (m_bytes.read<int32_t>() != kNoStoredValue)
                return false;
            // The mark for no value means that the item has no stored original. A null original
            // has a mark of its own and goes on to readOriginal.
            for (int column : m_columns)
                if (const auto length = m_bytes.read<int32_t>();
                    length != kNoStoredValue && !readOriginal(buffer.row(row), column, length))
                    return false;
        }
        return m_bytes.isSound();
    }

private:
    // Reads a number in the byte order of the stream. Plain reads on m_bytes take the bytes as
    // they are.
    template <typename Number>
    Number swapped() {
        return m_bytes.read<Number>(m_form.isSwapped);
    }
    std::optional<RFValueView> readValue(int32_t length, RFValueType type) {
        return m_values.read(m_bytes.take(uint32_t(length)), type);
    }
    // A datetime that stores a moment may come from another time zone and becomes local time.
    std::optional<RFValueView> readValueOf(int column, int32_t length) {
        // The set of moments is filled from the primary stream's descriptors. The other buffers
        // have none and use that set, so the primary buffer has to be read first.
        std::optional<RFValueView> value = readValue(length, m_table->columns[size_t(column)].type);
        if (value && value->type == RFValueType::datetime && !value->isNull())
            value->dateTime = m_table->rows().moments.contains(column) ? shrByOwnClocks(value->dateTime)
                                                                       : value->dateTime.withoutZone();
        return value;
    }

    // The stored number counts the row header as a column: a table with five stored columns needs
    // a 6 here.
    bool useTable(RFColumnTable& table) {
        m_table = &table;
        m_columns = rfKVRStoredColumns(table);
        table.columnsChanged();
        return m_bytes.isSound() && int64_t(m_columns.size()) + 1 == m_columnCount;
    }

    RFColumnDef readDescriptor() {
        // The name is a field of fixed size, so a wrong width would shift everything behind it.
        // Version 80 has 41 bytes, version 81 has 262, and version 110 has 262 characters of two
        // bytes, which are 524. The text ends at its first zero.
        const bool isLong = m_version == 61 || m_version == 71 || m_version >= 81;
        const std::string_view name = m_bytes.take((isLong ? 262 : 41) * (m_form.isAnsi ? 1 : sizeof(char16_t)));
        RFColumnDef column = {.name = ShrUpToZero(m_form.isAnsi ? ShrMultiByteToWide(name) : ShrTextOf(name))};
        column.length = m_bytes.read<uint32_t>();
        column.type = m_bytes.read<RFValueType>();
        column.scale = m_bytes.read<uint8_t>();
        return column;
    }

    // Reads the column descriptors. They must have the types and lengths of the report's columns; names are not
    // compared.
    bool readColumns() {
        std::vector<RFColumnDef> stored;
        // Stops as soon as the bytes run out, so a count that is too high does not go on adding
        // descriptors. A count of zero or less leaves the list empty, which is refused.
        while (int64_t(stored.size()) < m_columnCount && m_bytes.isSound())
            stored.push_back(readDescriptor());
        if (stored.empty() || !m_bytes.isSound())
            return false;
        RFColumnTable* source = rfAskStoredParts(m_instance, &RFStoredPart::sourceToLoad, m_instance, stored);
        if (!useTable(source ? *source : *m_instance.columns))
            return false;
        std::set<int>& moments = m_table->rows().moments;
        moments.clear();
        // The first descriptor is the row header, so column i is described by entry i + 1. That
        // index is in range because useTable has compared both numbers. Marks from an earlier
        // stream are cleared before.
        for (size_t i = 0; i < m_columns.size(); ++i)
            if (stored[i + 1].type == RFValueType::datetime && stored[i + 1].scale == kHoldsMoments)
                moments.insert(m_columns[i]);
        return std::ranges::equal(m_columns, std::span(stored).subspan(1), [&](int number, const RFColumnDef& theirs) {
            const RFColumnDef& ours = m_table->columns[size_t(number)];
            return ours.type == theirs.type && (ours.type != RFValueType::string || ours.length == theirs.length) &&
                   (ours.type != RFValueType::decimal || ours.scale == theirs.scale);
        });
    }

    // Takes the fields in the order in which writeStatus puts them. All must be read, even those
    // not used, or the items behind them would be misread. An id of 0 is accepted and not
    // restored, while one that is negative or too high fails the row.
    bool readStatus(RFRow& row) {
        row.flags = RFFlags<RFRowFlag>::fromWord(swapped<uint16_t>());
        if (row.flags.word() == uint16_t(RFRowFlag::written))
            row.flags = {}; // the row was written by another copy of the report, which reports the result itself
        const auto id = swapped<int32_t>();
        swapped<int32_t>(); // a second id for other copies, which is the same
        row.changes = std::clamp(swapped<int32_t>(), 0, kHighestRowId);
        m_table->rows().ledger.note(row, row.flags.word() != 0 ? RFRowStanding::sent : RFRowStanding::named);
        swapped<int32_t>(); // the row's origin, which is now this file
        if (id > 0 && id <= kHighestRowId)
            m_table->rows().restoreId(row, id);
        return id >= 0 && id <= kHighestRowId;
    }

    // The row is added first and filled in place. If anything in it cannot be read, it is removed
    // again, so the buffer keeps complete rows only.
    bool readRow(RFDataBuffer& buffer, bool hasStatus) {
        RFRow& row = buffer.NewRow();
        const int index = buffer.rowCount() - 1;
        const bool isRead = (!hasStatus || readStatus(row)) && m_bytes.read<int32_t>() == kNoStoredValue &&
                            std::ranges::all_of(m_columns, [&](int column) { return readItem(buffer, index, column); });
        if (!isRead)
            buffer.DestroyRow(index);
        else if (row.isNew())
            buffer.leaveNullsToDatabase(index);
        return isRead;
    }

    bool readItem(RFDataBuffer& buffer, int row, int column) {
        const RFColumnDef& definition = m_table->columns[size_t(column)];
        if (definition.isBlob())
            return readCell({m_instance, buffer, row, column});
        const auto length = m_bytes.read<int32_t>();
        // The item stays as NewRow made it.
        if (length == kNoStoredValue)
            return true;
        const auto value = readValueOf(column, length);
        if (value)
            buffer.row(row).item(column) = m_table->rows().makeItem(*value);
        return value.has_value();
    }

    bool readCell(const RFStoredCell& cell) {
        const RFCellOutcome outcome = rfAskStoredParts(m_instance, &RFStoredPart::loadCell, cell, m_bytes);
        // No part has taken the cell, so its length is read here and its bytes are skipped to
        // reach the next item. A part that answers notMine must not have read anything.
        if (outcome == RFCellOutcome::notMine)
            if (const auto length = m_bytes.read<int32_t>(); length != kNoStoredValue)
                m_bytes.take(uint32_t(length));
        return outcome != RFCellOutcome::failed && m_bytes.isSound();
    }

    bool readOriginal(RFRow& row, int column, int32_t length) {
        const RFValueType type = m_table->columns[size_t(column)].type;
        const auto value = length == kNullOriginal ? RFValueView(type) : readValueOf(column, length);
        if (!value)
            return false;
        m_table->rows().setOriginal(row, column, *value);
        // A new row can hold an item that was emptied. The original tells which kind of null it
        // is, and the item takes that over.
        if (row.isNew() && row.item(column).isNull())
            row.item(column) = rfNullItem(rfNullKindToldBy(*value));
        return true;
    }

    // Arguments that the definition does not declare with the same type are skipped.
    bool readArguments() {
        // All values are dropped first, so an argument that the stream does not give ends up
        // without one.
        std::vector<RFRetrievalArgument>& declared = m_table->arguments;
        for (RFRetrievalArgument& argument : declared)
            argument.values.clear();
        for (size_t index = 0, count = swapped<uint16_t>(); index < count; ++index) {
            const auto type = m_bytes.read<RFValueType>();
            const bool isArray = swapped<int16_t>() >= 0;
            const auto length = swapped<int32_t>();
            // The value is read before it is decided whether it is wanted, because the next
            // argument starts behind it.
            const auto value = length == kNoStoredValue ? RFValueView() : readValue(length, type);
            if (!value)
                return false;
            if (index >= declared.size() || isArray || declared[index].isArray)
                continue;
            const RFValueType wanted = declared[index].type;
            // A value of another type is converted to the declared one. If that fails, the
            // argument becomes a null of the declared type.
            declared[index].values = {RFValue(*value).convertedTo(wanted).value_or(RFValueView(wanted))};
        }
        return m_bytes.isSound();
    }

    RFInstance& m_instance;
    ShrByteReader m_bytes;
    int m_version;
    RFStoredForm m_form;
    RFStoredValueReader m_values{{}};
    bool m_hasArguments = false;
    int32_t m_columnCount = 0; // with the row header
    RFColumnTable* m_table = nullptr;
    std::vector<int> m_columns;
};

// The window must live as long as the reader that reads through it, so the work is done in here
// and no reader is returned.
bool withReader(RFInstance& instance, const ShrStream& stream, auto read) {
    if (!stream.inFile)
        return read(DataReader(instance, ShrByteReader(stream.bytes)));
    ShrFileWindow window(*stream.inFile);
    return read(DataReader(instance, ShrByteReader(window)));
}

} // namespace

std::optional<int> rfKVRStreamVersion(std::string_view stream) {
    if (stream.size() < kDataHeaderSize)
        return std::nullopt;
    unsigned version = 0;
    // Takes characters 3 to 5, so "DAT110" gives 110. If no digit stands there, the version stays
    // 0.
    std::from_chars(&stream[3], &stream[6], version);
    return int(version);
}

bool rfKVRReadRows(RFInstance& instance, std::string_view stream, const RFDataStreamPlace& place) {
    return DataReader(instance, ShrByteReader(stream)).readRows(place);
}

bool rfKVRReadRows(RFInstance& instance, const ShrStream& stream, const RFDataStreamPlace& place) {
    return withReader(instance, stream, [&](DataReader&& reader) { return reader.readRows(place); });
}

bool rfKVRReadOriginalValues(RFInstance& instance, const ShrStream& stream, RFBufferKind kind) {
    return withReader(instance, stream, [&](DataReader&& reader) { return reader.readOriginals(kind); });
}
