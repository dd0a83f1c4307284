// What this process has saved for other copies. A copy whose answer got lost sends its changes again, perhaps after the
// report that saved them has retrieved, or to another one that was made meanwhile: the receipts are kept for the whole
// process. Each is a fact that the database has committed. Where there is none, the database is asked
// (rf/data/database/update/lost_answers.h).
#pragma once

#include "rf/engine/rows/changes/copy_names.h"
#include "rf/engine/rows/store/row_version.h"

#include <algorithm>
#include <deque>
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
    // Where a report saves: the same row may go into several databases. Another way to log in is another place.
    static std::u16string placeOf(RFColumnTable&);

    // What was saved of a row, whoever of its copies has sent that: a file may be opened twice, as after a crash, and
    // each opening has a name of its own. The row is called by the first copy that had it.
    struct Receipt {
        std::map<uint64_t, int32_t> versions; // the last one of each copy
        bool isNew = false;                   // it was inserted
        bool isDeletion = false;
        std::vector<RFValue> written = {}; // by column, as the database has taken it; nothing elsewhere

        bool has(const RFRowLabel& row) const {
            const auto version = versions.find(row.copy);
            return version != versions.end() && row.version <= version->second;
        }
        // Its sender may have opened an older file: what was saved since then it does not know.
        bool isNewerThan(const RFRowLabel& row) const {
            return std::ranges::any_of(versions, [&](const auto& each) { return each.second > row.version; });
        }
    };
    void keep(const std::u16string& place, const RFRowLabel& first, const Receipt& receipt);
    std::optional<Receipt> find(const std::u16string& place, const RFRowLabel& first) const;
    // Whether another process of this user has inserted the row, or this one by another login, which may lead to the
    // same database.
    bool isInsertedElsewhere(const std::u16string& place, const RFRowLabel& first) const;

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

    mutable std::mutex m_mutex;
    RFNewest<std::pair<std::u16string, uint64_t>, Customer, 10'000> m_customers; // most of them never come back
    RFNewest<std::pair<uint64_t, int32_t>, std::map<std::u16string, Receipt>, 50'000> m_rows;
};
