// What other copies of a report know of its rows: docs/updates.md tells the rules. The row store only says what happens
// to a row. The ledger opens an account for it once it changes after it went to others, or once they ask for something.
#pragma once

#include "rf/engine/rows/store/blob_cell.h"
#include "runtime/flags.h"

#include <functional>
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

class RFColumnTable;
class RFRowStore;

// What a row was at one time, by column. A row that was deleted has no values.
struct RFRowVersion {
    std::vector<RFValue> values;
    std::map<int, RFKeptBytes> blobs;
    bool exists() const { return !values.empty(); }
};

// How others know a row. The last two end with its next change.
enum class RFRowStanding : uint8_t {
    named = 1, // by its id
    sent = 2,  // they may have it as it is now, to save it or as a backup
    taken = 4, // they asked for it as it is now
};

// Versions are named by how often the row had changed.
struct RFRowAccount {
    std::map<int32_t, RFRowVersion> sent; // nobody has said yet that they are saved
    int32_t given = RFRow::kNever;        // the last that went as a change: its reader must hear what becomes of it
    int32_t answered = RFRow::kNever;     // the last that is saved
    int32_t taken = RFRow::kNever;        // the last that others asked for
    bool isGone = false;                  // the row was deleted, and others may still speak of it
    // Digests of what others take for stored: with their last changes, and before these were saved here, oldest first.
    std::vector<size_t> came, outdated;
    std::map<size_t, int32_t> numbers; // that the database gave the row, as digests, and the versions that got them
    std::vector<int32_t> deletions;    // those that went as changes

    bool isAwaited() const { return given > answered; }
    // Whether the database has a second row of this one, under another number.
    bool hasTwin(size_t number, int32_t version) const;
};

class RFRowLedger {
public:
    explicit RFRowLedger(RFRowStore& store) : m_store(store) {}

    // What happens here.
    void rowChanges(RFRow&); // it is about to
    void rowIsSaved(const RFRow&);
    void deletionIsSaved(const RFRow&);
    void rowLeaves(const RFRow&);
    void allRowsLeave();
    void columnsChange();

    // What travels.
    void note(const RFRow&, RFRowStanding);
    void noteGiven(const RFRow&); // it went as a change

    bool has(const RFRow& row, RFFlags<RFRowStanding> any) const {
        return size_t(row.place) < m_standings.size() && m_standings[size_t(row.place)].hasAny(any);
    }
    bool isKnownAsItIs(const RFRow& row) const { return has(row, {RFRowStanding::sent, RFRowStanding::taken}); }
    int32_t taken(const RFRow&) const;
    // The row as others know it in this version. There may be no row any more.
    std::optional<RFRowVersion> version(int32_t id, const RFRow*, int32_t version) const;

    bool hasAccount(int32_t id) const { return m_accounts.contains(id); }
    const RFRowAccount& account(int32_t id) const; // an empty one when there is none
    RFRowAccount& openAccount(int32_t id) { return m_accounts[id]; }
    std::map<int32_t, int32_t> deletionsToTell() const; // the versions that others asked for, by id

    // Ids begin anew with each retrieve, and versions with a higher range: so others see that an id they know has come
    // to name another row.
    static int32_t lifeOf(int32_t version) { return version / kVersionsOfLife; }
    int32_t life() const { return lifeOf(m_firstVersion); }
    int32_t firstVersion() const { return m_firstVersion; }
    // A retrieve gives up what is not saved. Others may return it later, and must take back what they did not save.
    bool isGivenUp(int32_t id, int32_t version, size_t digest) const {
        return m_givenUp.contains({id, version, digest});
    }
    bool isGivenUpByOthers(const RFRow&) const;

private:
    static constexpr int32_t kVersionsOfLife = 1 << 14;

    RFRowStore& m_store;
    std::vector<RFFlags<RFRowStanding>> m_standings;      // by the row's place
    std::unordered_map<int32_t, RFRowAccount> m_accounts; // by the row's id
    std::set<std::tuple<int32_t, int32_t, size_t>> m_givenUp;
    int32_t m_firstVersion = 0, m_lastVersion = 0, m_lastTaken = 0;
};

// The values that all copies know of a row, or the numbers from the database that not every copy knows, short enough to
// be kept for each save. 0 when there are none.
enum class RFDigestOf { values, numbers };
size_t rfRowDigest(const RFColumnTable&, RFDigestOf, const std::function<RFValueView(int column)>& valueOf);
size_t rfRowDigest(const RFColumnTable&, const RFRowVersion&);
