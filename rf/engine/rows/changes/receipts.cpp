/*
 * Remembers which versions of which rows were saved, so that changes sent again are recognised.
 * Receipts go straight into a process-wide map or, through keepFor, wait with their transaction
 * until keepCommitted finds it ended. What gets into the map is also written as marks, numbers
 * under 64-bit names that the user's other processes can read; isMarked, keyOf and madeOf look
 * there. The names are sums of digests, so writer and reader have to build them with the same
 * functions. One mutex guards the maps, and begin, end and isLate follow the messages of a sender.
 */
#include "rf/engine/rows/changes/receipts.h"

#include "platform/keyed_hash.h"
#include "platform/process/shared_marks.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/row_record.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/database/transaction.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>
#include <unordered_map>

namespace {

// One row after the other asks for the same few texts.
uint64_t digestOf(const std::u16string& text) {
    constexpr size_t kMost = 1000;
    static thread_local std::unordered_map<std::u16string, uint64_t> known;
    if (const auto found = known.find(text); found != known.end())
        return found->second;
    if (known.size() == kMost)
        known.clear();
    // 16 hex digits are 64 bits, which just fit the result; with more, stoull could throw.
    return known[text] = std::stoull(cvKeyedHash("", ShrToUtf8(text)).substr(0, 16), nullptr, 16);
}

uint64_t markOf(const RFRowName& row) {
    return row.copy + uint64_t(row.number); // copies have random names
}
uint64_t markOf(const std::u16string& place, const RFRowName& row) {
    return digestOf(place) + markOf(row);
}
// What a copy has done with the row. Two copies may have rows of each other with the same number.
uint64_t markOf(const std::u16string& place, const RFRowName& row, uint64_t copy) {
    // The factor keeps the row's own copy and the other one apart. Leaving the place out, row 5 of
    // copy 10 with copy 20 would give 35 as a plain sum, and so would row 5 of copy 20 with copy
    // 10. Now they give 65 and 85.
    return 3 * markOf(place, row) + copy;
}

// A file without changes tells nothing of its rows, and whoever opens it gives them other names.
uint64_t markOfDeleted(const std::u16string& place, int64_t key) {
    constexpr uint64_t kFarApart = 0x9E3779B97F4A7C15; // the marks of neighbours
    return rfNameOfItem(digestOf(u"deleted " + place) + uint64_t(key) * kFarApart, 0);
}

uint64_t markOfMade(const std::u16string& place, const RFRowName& row, int column) {
    return markOf(place, row, rfNameOfItem(digestOf(u"made"), column));
}

// Two folders may have files of the same name, such as a copy to try something with. And a new file, or a backup in the
// place of the old one, has nothing of what was saved there.
std::u16string placeOfFile(const std::u16string& database) {
    std::error_code none;
    const std::filesystem::path file = database;
    if (!std::filesystem::is_regular_file(file, none))
        return database;
    struct statx found = {};
    const bool isBirthKnown =
        statx(AT_FDCWD, file.c_str(), 0, STATX_BTIME, &found) == 0 && (found.stx_mask & STATX_BTIME) != 0;
    const auto born = isBirthKnown ? found.stx_btime : statx_timestamp();
    return std::filesystem::weakly_canonical(file, none).u16string() + u'\n' + ShrIntegerText(born.tv_sec) + u' ' +
           ShrIntegerText(born.tv_nsec);
}

void keepLatest(std::map<uint64_t, int32_t>& known, const std::map<uint64_t, int32_t>& later) {
    for (const auto& [name, version] : later)
        known[name] = std::max(known[name], version);
}

} // namespace

std::string rfKeyDigest(const std::vector<RFValue>& key) {
    RF_MI_DATA_BLOB stream;
    for (const RFValue& value : key)
        rfWriteItem(stream, value);
    const std::vector<std::byte> bytes = stream.takeBytes();
    return rfBlobDigest({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

uint64_t rfNewCopyName() {
    uint64_t name = 0;
    // Draws again in the rare case of 0, so a name is nonzero.
    while (name == 0)
        std::memcpy(&name, cvRandomKey().data(), sizeof(name));
    return name;
}

uint64_t rfCopyDigest(uint64_t name) {
    return digestOf(ShrIntegerText(int64_t(name)));
}

uint64_t rfNameOfVersion(int32_t version) {
    return rfCopyDigest(uint64_t(version));
}

uint64_t rfNameOfItem(uint64_t author, int column) {
    return author + rfNameOfVersion(column);
}

uint64_t RFReceipts::process() {
    static std::mutex mutex;
    static std::pair<pid_t, uint64_t> named;
    const std::scoped_lock lock(mutex);
    // A forked child inherits the name but has another pid, so it draws its own. With a shared
    // name, isSetByAnother would take the insertions of one for those of the other.
    if (named.first != getpid()) // servers fork their workers from a process that may have worked already
        named = {getpid(), rfNewCopyName()};
    // Set anew on each call, as other marks may have taken its place meanwhile.
    CVSharedMarks::ofUser().set(named.second, named.second);
    return named.second;
}

bool RFReceipts::isOfThisMachine(uint64_t process) {
    return CVSharedMarks::ofUser().numberOf(process).has_value();
}

RFReceipts& RFReceipts::ofProcess() {
    static RFReceipts receipts;
    return receipts;
}

std::u16string RFReceipts::placeOf(RFColumnTable& table) {
    const RFTable* const definition = table.instance.report ? table.instance.report->table.get() : nullptr;
    if (definition) {
        const RFTableConnection& connection = rfConnectedReport(*table.instance.report).table->connection;
        const ShrDbLogin& login = connection.transaction ? connection.transaction->login : connection.login;
        const std::u16string parameters = login.parameters.value_or(u"");
        const std::u16string names = login.server.value_or(u"") + u'\n' + placeOfFile(login.database.value_or(u""));
        // A connection string may hold a password, which is not to outlive its connection.
        if (names.size() > 1 || !parameters.empty())
            return definition->updateTable + u'\n' + names + u'\n' +
                   ShrFromUtf8(parameters.empty() ? "" : rfBlobDigest(ShrToUtf8(parameters)));
    }
    return ShrIntegerText(int64_t(table.rows().ledger.name())); // what nobody else can mean
}

bool RFReceipts::Receipt::isNewsFor(uint64_t copy, const std::vector<RFFormerCopy>& formerCopies) const {
    // If message 3 of copy A brought the changes, a copy made of A after its message 5 knows of
    // them, but one made after message 2 gets news.
    return std::ranges::any_of(messages, [&](const auto& each) {
        const auto isSource = [&](const RFFormerCopy& former) {
            return former.copy == each.first && former.message >= each.second;
        };
        return each.first != copy && std::ranges::none_of(formerCopies, isSource);
    });
}

bool RFReceipts::Receipt::add(const Receipt& later) {
    // One older version refuses the whole receipt before anything is merged. Equal versions pass:
    // after {A: 4}, another {A: 4} is merged again, while {A: 3} is refused.
    for (const auto& [copy, version] : later.versions)
        if (version < versions[copy])
            return false;
    keepLatest(versions, later.versions);
    keepLatest(items, later.items);
    if (later.isDeletion != isDeletion) // nothing is left of what the others had saved
        messages.clear();
    keepLatest(messages, later.messages);
    isNew = !later.isDeletion && (isNew || later.isNew);
    isDeletion = later.isDeletion;
    isAskedFor = later.isAskedFor;
    key = later.key;
    written.resize(later.isDeletion ? 0 : std::max(written.size(), later.written.size()));
    for (size_t column = 0; column < std::min(written.size(), later.written.size()); column++) {
        const RFValue& now = later.written[column];
        RFValue& last = written[column];
        if (now.type() == RFValueType::none)
            continue;
        // A new value outdates the digest of what a trigger had made of the column. Digests that
        // come with the later receipt are put in after this loop, or they could be erased here.
        if (last.type() == RFValueType::none || !rfIsSameValue(last, now)) // or the row was only sent again
            made.erase(int(column));
        last = now;
    }
    for (const auto& [column, value] : later.made)
        made[column] = value;
    return true;
}

void RFReceipts::keep(const std::u16string& place, const RFRowName& row, const Receipt& receipt) {
    const std::scoped_lock lock(m_mutex);
    keepCommitted();
    // A later version may wait for its commit.
    const auto isOlder = [&](const auto& pending) {
        // A waiting receipt stays if it has a later version of a copy that this receipt names as
        // well: {A: 5} outlasts {A: 4}, but not another {A: 5}. Otherwise its commit would lay
        // equal versions over this receipt.
        return pending.first == std::pair(place, row) &&
               std::ranges::none_of(pending.second.versions, [&](const auto& each) {
                   const auto kept = receipt.versions.find(each.first);
                   return kept != receipt.versions.end() && kept->second < each.second;
               });
    };
    for (auto& [piece, rows] : m_pending)
        std::erase_if(rows, isOlder);
    add(place, row, receipt);
}

void RFReceipts::keepFor(ShrDbKeptPiece piece, const std::u16string& place, const RFRowName& row,
                         const Receipt& receipt) {
    const std::scoped_lock lock(m_mutex);
    keepCommitted();
    // Several receipts for a row in one transaction merge into one. The piece must not be null, as
    // keepCommitted reads its end.
    m_pending[std::move(piece)][{place, row}].add(receipt);
}

void RFReceipts::lookForCommits() {
    const std::scoped_lock lock(m_mutex);
    keepCommitted();
}

// Settles the transactions that are over: receipts of committed ones go into the map, those of the
// others are dropped, and the rest wait on. The caller holds m_mutex, and runs this before it
// reads or adds receipts.
void RFReceipts::keepCommitted() {
    std::erase_if(m_pending, [&](const auto& each) {
        const auto& [piece, rows] = each;
        const ShrDbPieceOfWork::End end = piece->end;
        if (end == ShrDbPieceOfWork::End::committed)
            for (const auto& [row, pending] : rows)
                add(row.first, row.second, pending);
        return end != ShrDbPieceOfWork::End::none;
    });
}

void RFReceipts::add(const std::u16string& place, const RFRowName& row, const Receipt& receipt) {
    CVSharedMarks& marks = CVSharedMarks::ofUser();
    Receipt& known = m_rows.open(row)[place];
    // Copied because the merge changes them: the number rises for new versions, but not when the
    // same ones come again.
    const std::map<uint64_t, int32_t> versions = known.versions;
    if (!known.add(receipt))
        return;
    if (known.versions != versions)
        known.number = ++m_lastNumber;
    for (const auto& [item, version] : receipt.items)
        marks.set(markOf(place, row, item), process(), version);
    for (const auto& [copy, version] : receipt.versions)
        marks.set(markOf(place, row, copy), process(), version);
    for (const auto& [column, value] : receipt.made)
        marks.set(markOfMade(place, row, column), process(), value);
    const int64_t deleted = receipt.isAskedFor ? kDeleted : kDeletedByOthers;
    marks.set(markOf(place, row), process(), receipt.isDeletion ? deleted : receipt.key);
    const auto isTold = [](const RFValue& written) { return written.type() != RFValueType::none; };
    const bool isThere = receipt.isNew || std::ranges::any_of(receipt.written, isTold); // be it in a later table
    // Deletions are also marked by key, for whoever knows the row by another name. When a row with
    // that key is there again, 0 takes the mark back, and is written just where there is one. Key
    // 0 is left out, since unrelated rows may share it.
    if (receipt.key != 0 && (receipt.isDeletion || (isThere && marks.numberOf(markOfDeleted(place, receipt.key)))))
        marks.set(markOfDeleted(place, receipt.key), process(), receipt.isDeletion ? deleted : 0);
    // Without the place, so that isInsertedElsewhere also finds insertions into other databases.
    if (receipt.isNew)
        marks.set(markOf(row), process());
}

uint64_t RFReceipts::lastNumber() {
    const std::scoped_lock lock(m_mutex);
    keepCommitted();
    return m_lastNumber;
}

const RFReceipts::Receipt* RFReceipts::knownOf(const std::u16string& place, const RFRowName& row) const {
    const auto* const places = m_rows.find(row);
    return places && places->contains(place) ? &places->at(place) : nullptr;
}

std::optional<RFReceipts::Receipt> RFReceipts::find(const std::u16string& place, const RFRowName& row,
                                                    const ShrDbKeptPiece& within) {
    const std::scoped_lock lock(m_mutex);
    keepCommitted();
    const Receipt* const known = knownOf(place, row);
    std::optional<Receipt> found = known ? std::optional(*known) : std::nullopt;
    const auto pending = within ? m_pending.find(within) : m_pending.end();
    if (pending == m_pending.end())
        return found;
    // Merges into a copy, so that callers outside the transaction do not see what it has written.
    if (const auto written = pending->second.find({place, row}); written != pending->second.end())
        (found ? *found : found.emplace()).add(written->second);
    return found;
}

bool RFReceipts::isMarked(const std::u16string& place, const RFRowName& row, const RFRowLabel& version) {
    const std::optional<int64_t> saved = CVSharedMarks::ofUser().numberOf(markOf(place, row, version.copy));
    return saved && version.version <= *saved;
}

void RFReceipts::noteGivenUp(const std::u16string& place, const RFRowName& row, const RFRowLabel& version) {
    // isMarked builds another name from the same label, so a row that was given up does not count
    // as saved.
    CVSharedMarks::ofUser().set(markOf(place, row, rfNameOfItem(version.copy, 0)), process(), version.version);
}

std::optional<int64_t> RFReceipts::madeOf(const std::u16string& place, const RFRowName& row, int column) {
    return CVSharedMarks::ofUser().numberOf(markOfMade(place, row, column));
}

int64_t RFReceipts::digestForMark(const std::vector<RFValue>& values) {
    constexpr size_t kDigits = 11;
    // 11 hex digits are 44 bits, so the number is not negative and cannot be taken for kDeleted or
    // kDeletedByOthers.
    return std::stoll(rfKeyDigest(values).substr(0, kDigits), nullptr, 16);
}

int64_t RFReceipts::keyIn(const RFColumnTable& table, const std::function<RFValueView(int column)>& valueOf) {
    std::vector<RFValue> key;
    for (const int column : RFRowIdentity(table).keys) {
        // A number from the database is enough, whatever other columns the key has: a region with
        // number 42 gives 42, and number -3 gives 0.
        if (table.columns[size_t(column)].flags.has(RFColumnFlag::identity))
            return std::max<int64_t>(0, int64_t(valueOf(column).asNumber()));
        key.emplace_back(valueOf(column));
    }
    return digestForMark(key);
}

std::optional<int64_t> RFReceipts::keyOf(const std::u16string& place, const RFRowName& row) {
    const std::scoped_lock lock(m_mutex);
    keepCommitted();
    const CVSharedMarks& marks = CVSharedMarks::ofUser();
    std::optional<int64_t> key = marks.numberOf(markOf(place, row));
    const Receipt* const known = key ? nullptr : knownOf(place, row);
    if (known && !known->isDeletion) // another mark has taken the place
        key = known->key;
    // The row may have been deleted under another name, which its key reveals. For key 42 with a
    // mark of -1 the answer is -1; with 0, after the key has come back, it is 42.
    const int64_t deleted = key && *key > 0 ? marks.numberOf(markOfDeleted(place, *key)).value_or(0) : 0;
    return deleted < 0 ? deleted : key;
}

bool RFReceipts::isInsertedElsewhere(const std::u16string& place, const RFRowName& row) {
    const std::scoped_lock lock(m_mutex);
    keepCommitted();
    if (CVSharedMarks::ofUser().isSetByAnother(markOf(row), process()))
        return true;
    const auto* const places = m_rows.find(row);
    return places &&
           std::ranges::any_of(*places, [&](const auto& each) { return each.first != place && each.second.isNew; });
}

bool RFReceipts::isLate(const std::u16string& place, uint64_t copy, int32_t message) const {
    const std::scoped_lock lock(m_mutex);
    const Customer* const customer = m_customers.find({place, copy});
    // The last message itself is not late and may come again: after begin with 7, message 6 is
    // late and 7 is not.
    return customer && message < customer->lastMessage;
}

void RFReceipts::begin(const std::u16string& place, uint64_t copy, int32_t message,
                       const std::map<int32_t, bool>& rows) {
    const std::scoped_lock lock(m_mutex);
    const bool isKnown = m_customers.find({place, copy}) != nullptr;
    Customer& customer = m_customers.open({place, copy});
    std::erase_if(customer.followed, [&](int32_t number) { return !rows.contains(number); });
    // When 5 follows 3, nobody here knows where 4 went, so the rows followed so far are dropped.
    // This comes before the loop below, because rows that are first sent with 5 can still be
    // followed.
    if (message > customer.lastMessage + 1) // others may have got those between
        customer.followed.clear();
    for (const auto& [number, wasSent] : rows)
        if (!wasSent && (isKnown || message > 0)) // older releases do not tell either
            customer.followed.insert(number);
    customer.lastMessage = std::max(customer.lastMessage, message);
}

void RFReceipts::end(const std::u16string& place, uint64_t copy, int32_t lastMessage) {
    const std::scoped_lock lock(m_mutex);
    Customer& customer = m_customers.open({place, copy});
    // One more than the last message, since isLate asks for less: after end with 7, lastMessage is
    // at least 8, and 7 is late.
    customer.lastMessage = std::max(customer.lastMessage, lastMessage + 1);
}

bool RFReceipts::hasFollowed(const std::u16string& place, const RFRowLabel& row) const {
    const std::scoped_lock lock(m_mutex);
    const Customer* const customer = m_customers.find({place, row.copy});
    // Also false for a sender that newer ones have pushed out of the map: what is not known is not
    // claimed.
    return customer && customer->followed.contains(row.number);
}
