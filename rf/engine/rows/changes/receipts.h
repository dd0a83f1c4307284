// What this process has saved for other copies. A copy whose answer got lost sends its changes again, perhaps after the
// report that saved them has retrieved, or to another one that was made meanwhile: the receipts are kept for the whole
// process. Each is a fact that the database has committed, or else known only in the transaction that may still take it
// back. Where there is none, the database is asked (rf/data/database/update/lost_answers.h). It may have a table for
// them, which knows what everybody has saved (rf/data/database/update/stored_receipts.h).
#pragma once

#include "rf/engine/rows/changes/ledger.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

class RFColumnTable;

std::string rfKeyDigest(const std::vector<RFValue>& key); // the same everywhere
// Stands for a copy's name in answers, which other users may get as well. The name itself stays secret: whoever knows
// it can ask for the rows of the copy.
uint64_t rfCopyDigest(uint64_t name);
// Whoever opens a file has the unsaved changes that are in it, and may send them. So a receipt names such a version for
// all of them, by its number alone.
uint64_t rfNameOfVersion(int32_t version);
uint64_t rfNameOfItem(uint64_t author, int column);

// A map that keeps only the newest entries.
template <typename Key, typename Value, size_t kMost>
class RFNewest {
public:
    const Value* find(const Key& key) const {
        const auto found = m_values.find(key);
        return found == m_values.end() ? nullptr : &found->second;
    }
    Value& open(const Key& key) {
        const auto [value, isNew] = m_values.try_emplace(key);
        if (isNew) {
            m_order.push_back(key);
            if (m_order.size() > kMost) {
                m_values.erase(m_order.front());
                m_order.pop_front();
            }
        }
        return value->second;
    }

private:
    std::map<Key, Value> m_values;
    std::deque<Key> m_order; // the oldest first
};

class RFReceipts {
public:
    static RFReceipts& ofProcess();
    static uint64_t process(); // a random name
    // A process of this user here. What it has inserted is known, although it may have ended.
    static bool isOfThisMachine(uint64_t process);
    // Where a report saves: the same row may go into several databases. Another way to log in is another place.
    static std::u16string placeOf(RFColumnTable&);

    // What was saved of a row, whoever has sent that: a file may be opened twice, as after a crash, and a colleague may
    // hand changes on.
    struct Receipt {
        std::map<uint64_t, int32_t> versions; // the last one of each copy, by its name and its digest
        std::map<uint64_t, int32_t> items;    // that a copy had from others: the last version of each
        std::map<uint64_t, int32_t> messages; // by which they came
        bool isNew = false;                   // it was inserted
        bool isDeletion = false;
        bool isAskedFor = false;           // the deletion, by who had sent the row
        std::vector<RFValue> written = {}; // by column, as the database has taken it; nothing elsewhere
        std::map<int, int64_t> made = {};  // digests of what triggers have made of other columns, and nobody else
        uint64_t number = 0;               // counts what this process has saved; the last one counts
        int64_t key = 0;                   // as `keyIn` gives it

        bool has(const RFRowLabel& row) const { return has(versions, row.copy, row.version); }
        bool hasItem(int column, const RFItemAuthor& author) const {
            return has(versions, author.copy, author.version) ||
                   has(items, rfNameOfItem(author.copy, column), author.version);
        }
        // A copy knows what it has sent itself, and what its former copies had sent until it was made of them. It does
        // not know what came from a later copy of the file, or from a colleague who has handed the changes on.
        bool isNewsFor(uint64_t copy, const std::vector<RFFormerCopy>& formerCopies) const;
        bool add(const Receipt& later); // false for an old message that came again

    private:
        static bool has(const std::map<uint64_t, int32_t>& saved, uint64_t name, int32_t version) {
            const auto last = saved.find(name);
            return last != saved.end() && version <= last->second;
        }
    };
    void keep(const std::u16string& place, const RFRowName&, const Receipt&);
    // For what was written in a transaction: the receipt counts once that is committed, and until then within it.
    void keepFor(ShrDbKeptPiece, const std::u16string& place, const RFRowName&, const Receipt&);
    void lookForCommits(); // other processes hear of them then
    std::optional<Receipt> find(const std::u16string& place, const RFRowName&, const ShrDbKeptPiece& within = {});
    // Whoever deletes a new row before it is saved gives up no more than a copy of it: all others may save theirs.
    static void noteGivenUp(const std::u16string& place, const RFRowName&, const RFRowLabel& version);
    uint64_t lastNumber(); // of all that are committed
    // Whether some process of this user here has saved this version, or a later one.
    static bool isMarked(const std::u16string& place, const RFRowName&, const RFRowLabel& version);
    // Whether another process of this user has inserted the row, or this one by another login, which may lead to the
    // same database.
    bool isInsertedElsewhere(const std::u16string& place, const RFRowName&);
    // The key of a row that some process of this user here has saved, as `keyIn` gives it, or one of the numbers for
    // deletions. Nothing when nobody knows of it. Whoever has sent the row may change it again, also when the
    // select leaves it out by now.
    std::optional<int64_t> keyOf(const std::u16string& place, const RFRowName&);
    // What `made` has of the column, be it from another process of this user here.
    static std::optional<int64_t> madeOf(const std::u16string& place, const RFRowName&, int column);
    static int64_t digestForMark(const std::vector<RFValue>&); // a mark has room for it
    // The number that the database has given a row, or else the digest of its key. 0 for a number that is negative.
    static int64_t keyIn(const RFColumnTable&, const std::function<RFValueView(int column)>& valueOf);
    static constexpr int64_t kDeleted = -1; // as who had sent the row has asked for
    static constexpr int64_t kDeletedByOthers = -2;

    // A message tells all that its sender wants to be saved: an older one that comes late counts for nothing.
    bool isLate(const std::u16string& place, uint64_t copy, int32_t message) const;
    // Notes a message. `rows` has the numbers of the rows that it names, and whether each was sent before, to anybody.
    // Of rows that are no longer named the sender has heard, or has given them up.
    void begin(const std::u16string& place, uint64_t copy, int32_t message, const std::map<int32_t, bool>& rows);
    // The copy goes on under another name. Its messages up to the last one are late from now on; newer ones may still
    // come.
    void end(const std::u16string& place, uint64_t copy, int32_t lastMessage);
    // Each message that named the row has come here: nobody else can have inserted it.
    bool hasFollowed(const std::u16string& place, const RFRowLabel& row) const;

private:
    struct Customer {
        int32_t lastMessage = 0;
        std::set<int32_t> followed; // by number
    };
    using PendingRows = std::map<std::pair<std::u16string, RFRowName>, Receipt>;

    void keepCommitted();
    void add(const std::u16string& place, const RFRowName&, const Receipt&);
    const Receipt* knownOf(const std::u16string& place, const RFRowName&) const;

    mutable std::mutex m_mutex;
    uint64_t m_lastNumber = 0;
    std::map<ShrDbKeptPiece, PendingRows> m_pending;                             // by transactions: there are few
    RFNewest<std::pair<std::u16string, uint64_t>, Customer, 10'000> m_customers; // most of them never come back
    RFNewest<RFRowName, std::map<std::u16string, Receipt>, 50'000> m_rows;
};

// The receipts for one table of one database, wherever they are kept.
class RFReceiptStore {
public:
    virtual ~RFReceiptStore() = default;

    virtual std::optional<RFReceipts::Receipt> find(const RFRowName&) = 0;
    virtual std::optional<int64_t> keyOf(const RFRowName&) = 0; // see RFReceipts
    virtual std::optional<int64_t> madeOf(const RFRowName&, int column) = 0;
    virtual bool isMarked(const RFRowName&, const RFRowLabel& version) = 0;
    virtual void keep(const RFRowName&, const RFReceipts::Receipt&) = 0;
    virtual void noteGivenUp(const RFRowName&, const RFRowLabel& version) = 0;
    // Whoever saves leaves a receipt there: what has none was never saved.
    virtual bool isComplete() const { return false; }
};

// What this process knows, and what the others of its user here have told.
class RFProcessReceipts final : public RFReceiptStore {
public:
    // What was written in a transaction counts once that is committed, and until then within it.
    explicit RFProcessReceipts(std::u16string place, ShrDbKeptPiece within = {})
        : m_place(std::move(place)), m_within(std::move(within)) {}

    std::optional<RFReceipts::Receipt> find(const RFRowName& row) override {
        return m_receipts.find(m_place, row, m_within);
    }
    std::optional<int64_t> keyOf(const RFRowName& row) override { return m_receipts.keyOf(m_place, row); }
    std::optional<int64_t> madeOf(const RFRowName& row, int column) override {
        return RFReceipts::madeOf(m_place, row, column);
    }
    bool isMarked(const RFRowName& row, const RFRowLabel& version) override {
        return RFReceipts::isMarked(m_place, row, version);
    }
    void keep(const RFRowName& row, const RFReceipts::Receipt& receipt) override {
        m_within ? m_receipts.keepFor(m_within, m_place, row, receipt) : m_receipts.keep(m_place, row, receipt);
    }
    void noteGivenUp(const RFRowName& row, const RFRowLabel& version) override {
        RFReceipts::noteGivenUp(m_place, row, version);
    }

private:
    RFReceipts& m_receipts = RFReceipts::ofProcess();
    const std::u16string m_place;
    const ShrDbKeptPiece m_within;
};
