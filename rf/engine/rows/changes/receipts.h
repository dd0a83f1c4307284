// What was saved for other copies, or could not be, as long as they may not know it. A copy whose answer got lost sends
// its changes again, perhaps after the report that saved them has retrieved, or to another one that was made meanwhile:
// the receipts are kept for the whole process.
#pragma once

#include "rf/engine/rows/changes/copy_names.h"
#include "rf/engine/rows/store/row_version.h"

#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

class RFColumnTable;

std::string rfKeyDigest(const std::vector<RFValue>& key); // the same everywhere
// Whoever knows the name of a copy can ask for its rows. Answers may come to other users, too: they call it by this,
// and only the copy itself, and who knows it already, can tell who is meant.
uint64_t rfCopyDigest(uint64_t name);

// Of what may be asked for later, the newest ones.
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
    struct Receipt {
        int32_t version = 0; // the last one that is saved
        bool isDeletion = false;
        std::vector<RFValue> values; // by column: what the database has of the row since then, or had
        int64_t moment = 0;          // they are counted

        RFValueView value(int column) const {
            return size_t(column) < values.size() ? values[size_t(column)].view() : RFValueView();
        }
    };
    // Somebody else had changed the row before this version of it could be saved.
    struct Refusal {
        int32_t version = 0;
        RFRowVersion found; // in the database, unless the row was deleted there
        int64_t moment = 0;
    };
    static RFReceipts& ofProcess();
    static uint64_t process(); // a random name
    int64_t now() const;
    // Where a report saves: the same row may go into several databases.
    static std::u16string placeOf(RFColumnTable&);

    void keep(const std::u16string& place, const RFRowLabel& row, Receipt receipt);
    std::optional<Receipt> find(const std::u16string& place, const RFRowLabel& row) const;
    std::map<int32_t, Receipt> deletions(const std::u16string& place, uint64_t copy) const; // by number

    // A file may be opened twice, as after a crash, and each opening has a name of its own. Both may bring a new row of
    // the file, or want to delete one: it is the same row, which whoever wrote the file named first.
    void introduce(uint64_t copy, std::vector<RFFormerCopy> formerCopies);
    // What another opening did to such a row. They count their versions each for itself, so this one has no number.
    std::optional<Receipt> findOfFile(const std::u16string& place, const RFRowLabel& row, bool isNew) const;

    // Until the row is saved in a later version.
    void refuse(const std::u16string& place, const RFRowLabel& row, RFRowVersion found);
    std::map<int32_t, Refusal> refusals(const std::u16string& place, uint64_t copy) const; // by number

    // A message tells all that its sender wants to be saved: an older one that comes late counts for nothing.
    bool isLate(const std::u16string& place, uint64_t copy, int32_t message) const;
    // What the message does not name any more the sender has heard of, or given up.
    void begin(const std::u16string& place, uint64_t copy, int32_t message, const std::vector<int32_t>& numbers);
    // Somebody else goes on for the copy, which may still send newer ones.
    void end(const std::u16string& place, uint64_t copy, int32_t lastMessage);

private:
    struct Customer {
        int32_t lastMessage = 0;
        std::map<int32_t, Receipt> rows; // by number
        std::map<int32_t, Refusal> refusals;
    };
    using Name = std::pair<std::u16string, uint64_t>;

    struct FileRow {
        uint64_t savedFor = 0;
        Receipt receipt;
    };
    std::pair<Name, int32_t> nameInFile(const std::u16string& place, const RFRowLabel& row) const;

    mutable std::mutex m_mutex;
    int64_t m_moment = 0;
    RFNewest<Name, Customer, 10'000> m_customers; // most of them never come back
    RFNewest<uint64_t, std::vector<RFFormerCopy>, 10'000> m_formerCopies;
    RFNewest<std::pair<Name, int32_t>, FileRow, 50'000> m_fileRows;
};
