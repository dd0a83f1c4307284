/*
 * Keeps in a database table what was saved of rows and which versions were given up, so that a
 * later save can look it up. read() loads the entries, and entryOf() does so for a row not asked
 * about before; keep() and noteGivenUp() change them in memory, and write() stores those that have
 * changed. A row is found by the digest of its name and opened with the name itself. The version
 * of an entry lets write() notice that somebody else has replaced it since read(). After a
 * failure, m_failure keeps read() and write() from sending more.
 */
#include "rf/data/database/update/stored_receipts.h"

#include "platform/keyed_hash.h"
#include "rf/engine/rows/changes/data_blob.h"
#include "rf/engine/rows/changes/row_record.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/text/base64.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <set>
#include <utility>

namespace {

constexpr std::u16string_view kTable = u"rowframe_receipts";
constexpr size_t kMostRows = 200; // of one statement
// The first save that finds the table notes the time there. Whoever clears the table of old receipts deletes that, too.
constexpr std::u16string_view kSince = u"since";

enum class Part : uint8_t { saved = 1, isNew = 2, deletion = 4, askedFor = 8 };

// A map gives its pairs in order, so equal maps give equal bytes. write() relies on that to tell
// whether an entry has changed.
void writeVersions(RF_MI_DATA_BLOB& stream, const std::map<uint64_t, int32_t>& versions) {
    stream.WriteInt32(int32_t(versions.size()));
    for (const auto& [name, version] : versions) {
        stream.writeInt64(name);
        stream.WriteInt32(version);
    }
}

std::map<uint64_t, int32_t> readVersions(RF_MI_DATA_BLOB_ITER& stream) {
    std::map<uint64_t, int32_t> versions;
    for (int count = stream.ReadInt32(); count > 0 && stream.isGood(); count--) {
        // Read in a statement of its own, because in one assignment the right side would be
        // evaluated first and the two numbers would change places.
        const uint64_t name = stream.readInt64();
        versions[name] = stream.ReadInt32();
    }
    return versions;
}

} // namespace

RFStoredReceipts::RFStoredReceipts(const RFColumnTable& columns, std::u16string_view table, CVTransaction& transaction)
    : m_columns(columns), m_table(table), m_transaction(transaction) {}

bool RFStoredReceipts::areKept(CVTransaction& transaction) {
    ShrDbConnection& connection = *transaction.connection;
    const auto now = std::chrono::steady_clock::now();
    // A yes stays with the connection until a query of read() fails, while a no is asked again
    // after a minute, so a table created meanwhile is found.
    if (!connection.keepsReceipts && now >= connection.looksForReceipts) {
        connection.keepsReceipts = !ShrDbNamingColumns(transaction, kTable).empty();
        connection.looksForReceipts = now + std::chrono::minutes(1);
    }
    return connection.keepsReceipts;
}

// Whoever can read the table is not to learn from it what other tables hold. A row's name is known to those who have
// the row: it opens the receipt, and the table has no more than its digest.
std::u16string RFStoredReceipts::nameOf(const RFRowName& row) const {
    // For a table "orders", copy 5 and number 12 give "orders", a line break and "5 12". With
    // another form, receipts stored before would be neither found nor readable.
    return m_table + u'\n' + ShrIntegerText(int64_t(row.copy)) + u' ' + ShrIntegerText(row.number);
}

static std::u16string digestOf(std::u16string_view name) {
    constexpr size_t kDigits = 32;
    return ShrFromUtf8(cvKeyedHash(ShrToUtf8(kTable), ShrToUtf8(name)).substr(0, kDigits));
}

// Mixes the bytes with a stream of hashes by XOR. Doing it twice gives the bytes back, so read()
// opens with the same call that write() seals with, given the same name and version. The version
// gives the next state of a row another stream; with the same one, two states laid side by side
// would show where they differ.
std::vector<std::byte> RFStoredReceipts::sealed(std::vector<std::byte> bytes, const RFRowName& row,
                                                int32_t version) const {
    constexpr size_t kBytes = 32; // of a hash, as twice as many digits
    const std::string key = ShrToUtf8(nameOf(row));
    std::string hash;
    for (size_t i = 0; i < bytes.size(); i++) {
        if (i % kBytes == 0)
            hash = cvKeyedHash(key, std::to_string(version) + ' ' + std::to_string(i));
        // A byte takes two hex digits: byte 33 is the second one of the hash made for position 32,
        // and takes its digits 2 and 3, counted from 0.
        bytes[i] ^= std::byte(std::stoi(hash.substr(i % kBytes * 2, 2), nullptr, 16));
    }
    return bytes;
}

// Columns stand by their names: the report may have others when the receipt is read.
std::vector<std::byte> RFStoredReceipts::bytesOf(const Entry& entry) const {
    // entryIn() reads the parts in the order in which they are written here, so the two must
    // change together.
    RF_MI_DATA_BLOB stream;
    writeVersions(stream, entry.givenUp);
    RFFlags<Part> parts;
    parts.set(Part::saved, entry.receipt.has_value());
    if (!entry.receipt) {
        stream.writeByte(uint8_t(parts.word()));
        return stream.takeWithZones();
    }
    const RFReceipts::Receipt& receipt = *entry.receipt;
    parts.set(Part::isNew, receipt.isNew);
    parts.set(Part::deletion, receipt.isDeletion);
    parts.set(Part::askedFor, receipt.isAskedFor);
    stream.writeByte(uint8_t(parts.word()));
    for (const auto* const versions : {&receipt.versions, &receipt.items, &receipt.messages})
        writeVersions(stream, *versions);
    stream.writeInt64(uint64_t(receipt.key));
    stream.WriteInt32(int32_t(receipt.made.size()));
    for (const auto& [column, made] : receipt.made) {
        stream.WriteText(m_columns.columns[size_t(column)].name);
        stream.writeInt64(uint64_t(made));
    }
    const auto isTold = [](const RFValue& value) { return value.type() != RFValueType::none; };
    stream.WriteInt32(int32_t(std::ranges::count_if(receipt.written, isTold)));
    for (int column = 1; column < int(receipt.written.size()); column++) {
        const RFValue& value = receipt.written[size_t(column)];
        if (!isTold(value))
            continue;
        stream.WriteText(m_columns.columns[size_t(column)].name);
        stream.writeByte(uint8_t(value.type()));
        rfWriteItem(stream, m_columns.forOthers(column, value));
    }
    return stream.takeWithZones();
}

RFStoredReceipts::Entry RFStoredReceipts::entryIn(std::vector<std::byte> bytes) const {
    RF_MI_DATA_BLOB_ITER stream(bytes);
    Entry entry{.givenUp = readVersions(stream)};
    const auto parts = RFFlags<Part>::fromWord(stream.ReadByte());
    if (parts.has(Part::saved)) {
        RFReceipts::Receipt& receipt = entry.receipt.emplace();
        receipt.isNew = parts.has(Part::isNew);
        receipt.isDeletion = parts.has(Part::deletion);
        receipt.isAskedFor = parts.has(Part::askedFor);
        for (auto* const versions : {&receipt.versions, &receipt.items, &receipt.messages})
            *versions = readVersions(stream);
        receipt.key = int64_t(stream.readInt64());
        for (int count = stream.ReadInt32(); count > 0 && stream.isGood(); count--) {
            const int column = m_columns.numberOf(stream.ReadText().value_or(u""));
            const int64_t made = int64_t(stream.readInt64());
            // The number is read before this test: skipping it for a column that is gone would put
            // the stream out of step.
            if (column > 0)
                receipt.made[column] = made;
        }
        receipt.written.resize(receipt.isDeletion ? 0 : m_columns.columns.size());
        for (int count = stream.ReadInt32(); count > 0 && stream.isGood(); count--) {
            const int column = m_columns.numberOf(stream.ReadText().value_or(u""));
            const RFValueType type = RFValueType(stream.ReadByte());
            const RFValue value = rfReadItem(stream, type);
            // The column may have another type by now. A value that cannot be converted to it is
            // replaced by a default one.
            if (column > 0 && size_t(column) < receipt.written.size())
                receipt.written[size_t(column)] =
                    value.convertedTo(m_columns.columns[size_t(column)].type).value_or(RFValue());
        }
    }
    // Kept as read, so that write() can compare. When the stream has failed, nothing else of the
    // entry is used, because the parts read so far may be wrong.
    entry.stored = std::move(bytes);
    return stream.isGood() ? std::move(entry) : Entry{.stored = std::move(entry.stored)};
}

RFUpdateFailure RFStoredReceipts::read(const std::set<RFRowName>& rows) {
    std::map<std::u16string, RFRowName> wanted;
    // The inner loop moves the row on: 450 unknown rows make three statements, for 200, 200 and
    // 50.
    for (auto row = rows.begin(); row != rows.end() && m_failure.succeeded();) {
        wanted.clear();
        std::u16string list;
        for (; row != rows.end() && wanted.size() < kMostRows; ++row) {
            // Reading a row again would replace what keep() and noteGivenUp() have added since.
            if (m_entries.contains(*row))
                continue;
            const std::u16string digest = digestOf(nameOf(*row));
            list.append(u", '").append(digest).append(u"'");
            wanted[digest] = *row;
            // Makes an empty entry, so that the row counts as asked. If the table has none,
            // write() finds version 0 there and takes the row for a new one.
            m_entries[*row];
        }
        if (wanted.empty())
            break;
        const auto statement =
            ShrDbAsk(m_transaction, u"select row_name, version, receipt from " + std::u16string(kTable) +
                                        u" where row_name in ('" + std::u16string(kSince) + u"'" + list + u")");
        if (!statement) {
            m_failure = m_transaction;
            m_transaction.connection->keepsReceipts = false; // the table may be gone: the next save asks again
            m_transaction.connection->looksForReceipts = {};
            break;
        }
        constexpr ShrDbWanted kWanted[] = {{RFValueType::string}, {RFValueType::longInteger}, {RFValueType::string}};
        statement->fetchAs(kWanted);
        while (statement->fetch()) {
            const std::u16string digest(ShrTrim(statement->row()[0].text));
            if (digest == kSince)
                m_since = std::atoll(ShrToUtf8(statement->row()[2].text).c_str());
            const auto name = wanted.find(digest);
            if (name == wanted.end())
                continue;
            const int32_t version = statement->row()[1].longInteger;
            const auto bytes = ShrFromBase64(statement->row()[2].text);
            Entry& entry = m_entries[name->second] =
                entryIn(sealed(bytes.value_or(std::vector<std::byte>()), name->second, version));
            // Set last, as the assignment above replaces the whole entry. write() needs the
            // version to delete just this state.
            entry.version = version;
        }
        // fetch() returns false at the end and at an error alike; only kNoRow means that there are
        // no more rows.
        if (statement->status != ShrDbOutcome::kNoRow)
            m_failure = *statement;
    }
    return m_failure.succeeded() ? std::nullopt : std::optional(RFUpdateError::of(m_failure));
}

// A failure of read() is not returned here: the row then looks as if it had no receipt, and
// write() reports the error from m_failure.
RFStoredReceipts::Entry& RFStoredReceipts::entryOf(const RFRowName& row) {
    if (!m_entries.contains(row))
        read({row});
    return m_entries[row];
}

std::optional<int64_t> RFStoredReceipts::keyOf(const RFRowName& row) {
    const std::optional<RFReceipts::Receipt>& receipt = entryOf(row).receipt;
    if (!receipt)
        return std::nullopt;
    const int64_t deleted = receipt->isAskedFor ? RFReceipts::kDeleted : RFReceipts::kDeletedByOthers;
    return receipt->isDeletion ? deleted : receipt->key;
}

std::optional<int64_t> RFStoredReceipts::madeOf(const RFRowName& row, int column) {
    const std::optional<RFReceipts::Receipt>& receipt = entryOf(row).receipt;
    const auto made = receipt ? receipt->made.find(column) : decltype(receipt->made.end())();
    return receipt && made != receipt->made.end() ? std::optional(made->second) : std::nullopt;
}

bool RFStoredReceipts::isMarked(const RFRowName& row, const RFRowLabel& version) {
    const Entry& entry = entryOf(row);
    const auto given = entry.givenUp.find(version.copy);
    return (entry.receipt && entry.receipt->has(version)) ||
           (given != entry.givenUp.end() && version.version <= given->second);
}

void RFStoredReceipts::keep(const RFRowName& row, const RFReceipts::Receipt& receipt) {
    std::optional<RFReceipts::Receipt>& known = entryOf(row).receipt;
    (known ? *known : known.emplace()).add(receipt);
}

void RFStoredReceipts::noteGivenUp(const RFRowName& row, const RFRowLabel& version) {
    int32_t& last = entryOf(row).givenUp[rfNameOfItem(version.copy, 0)];
    last = std::max(last, version.version);
}

RFUpdateFailure RFStoredReceipts::write() {
    const std::u16string today =
        ShrDateTimeToText(RFValueView::ofDateTime(RFDateTime::now().dateOnly(), RFValueType::date));
    std::vector<Written> rows;
    for (auto& [row, entry] : m_entries) {
        std::vector<std::byte> bytes = bytesOf(entry);
        // The second test is for rows that have nothing to store and no entry in the table. Their
        // bytes are not empty, as they hold a count and the flags, so the comparison alone would
        // store them.
        if (bytes == entry.stored || (entry.version == 0 && !entry.receipt && entry.givenUp.empty()))
            continue;
        // The version read before goes into the delete, the raised one into the insert and the
        // sealing: an entry read with 3 is stored with 4, a new one with 1.
        const int32_t before = std::exchange(entry.version, entry.version + 1);
        entry.stored = bytes;
        rows.push_back({digestOf(nameOf(row)), before, entry.version, today,
                        ShrToBase64(sealed(std::move(bytes), row, entry.version))});
    }
    // Added only when read() has not found the time. With 0 as the version before, replace()
    // deletes nothing for it. It is not sealed, because it belongs to no row.
    if (!rows.empty() && !m_since)
        rows.push_back({std::u16string(kSince), 0, 1, today, ShrIntegerText(std::time(nullptr))});
    hasWritten |= !rows.empty();
    for (std::span<const Written> rest = rows; !rest.empty();) {
        const auto group = rest.first(std::min(rest.size(), kMostRows));
        rest = rest.subspan(group.size());
        // An error of read() ends the work here before a row is touched, as the entries may lack
        // what the table holds.
        if (!m_failure.succeeded() || !replace(group))
            return RFUpdateError::of(m_failure);
    }
    return std::nullopt;
}

bool RFStoredReceipts::replace(std::span<const Written> rows) {
    std::u16string before;
    int count = 0;
    for (const Written& row : rows)
        if (row.before > 0) {
            before.append(count++ == 0 ? u"" : u" or ").append(u"(row_name = '").append(row.name);
            before.append(u"' and version = ").append(ShrIntegerText(row.before)).append(u")");
        }
    // The delete names the versions that were read. If somebody has raised a row from 3 to 4
    // meanwhile, it is not matched, fewer rows than count are deleted, and run() fails.
    if (count > 0 && !run(u"delete from " + std::u16string(kTable) + u" where " + before, {}, count))
        return false;
    // At least 1: with 0 the loop below would take no rows and never end.
    const size_t most = std::max<size_t>(m_transaction.connection->writer().dialect().rowsOfInsert, 1);
    while (!rows.empty()) {
        const auto group = rows.first(std::min(rows.size(), most));
        rows = rows.subspan(group.size());
        std::u16string insert = u"insert into " + std::u16string(kTable) + u" (row_name, version, saved_on, receipt)";
        std::vector<ShrDbBind> receipts;
        for (const Written& row : group) {
            insert.append(&row == &group.front() ? u" values ('" : u", ('").append(row.name).append(u"', ");
            insert.append(ShrIntegerText(row.version)).append(u", '").append(row.day).append(u"', ");
            receipts.push_back({RFValueView::ofText(row.receipt)});
            if (m_transaction.rules.bindsValues)
                insert += u'?';
            else
                m_transaction.connection->writer().appendLiteral(insert, receipts.back());
            insert += u')';
        }
        if (!m_transaction.rules.bindsValues)
            receipts.clear();
        if (!run(insert, receipts, int64_t(group.size())))
            return false;
    }
    return true;
}

// Fails when it does not change as many rows: somebody else has saved the same ones since they were read.
bool RFStoredReceipts::run(const std::u16string& sql, std::span<const ShrDbBind> values, int64_t rows) {
    const auto statement = ShrDbPrepare(m_transaction, sql);
    const bool isDone = statement && statement->executeFully(values);
    // When the number of changed rows is not told, the expected one is put in its place and the
    // statement counts as done.
    if (isDone && statement->affectedRows.value_or(rows) == rows)
        return true;
    m_failure = statement ? static_cast<const ShrDbOutcome&>(*statement) : m_transaction;
    // A statement that was done but changed another number of rows, and a key that exists already,
    // both mean that another save came first. They end as the same kind of failure, locked,
    // whatever the database has called it.
    hasMetOthers = isDone || m_failure.kind == ShrFailureKind::duplicate;
    if (hasMetOthers)
        m_failure.fail(-1, u"Somebody else has saved the same rows at this moment.", ShrFailureKind::locked);
    return false;
}
