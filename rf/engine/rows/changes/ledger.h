// A report can be edited in one copy and saved by another (docs/updates.md). Each copy has a ledger of what the other
// one knows of its rows. A row's versions are named by how often it had changed:
//
//     editing copy                                 saving copy
//     the user changes row 7: version 1
//     sends its changes: row 7, version 1      ->  takes them, and updates the database
//     the user changes row 7 again: version 2
//     hears the answer                         <-  sends its changes: row 7, version 1 is saved
//
// The editing copy kept version 1 when version 2 began. Now it knows that the database has that, and what differs from
// it in version 2 stays to be saved.
//
// The row store tells the ledger what happens to a row: it changes, leaves, or counts as saved. What travels is noted
// by sent_rows.cpp and received_rows.cpp, which read the ledger too, and for full states by rf/storage/. An account is
// opened for a row once it changes after it was sent, or when it comes from the other copy.
//
// The ledger hears of an update only when its rows count as saved. Until then they have no more than the mark
// RFRowFlag::written, which a failure takes back: an update that fails half way leaves nothing here.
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

// How the other copy knows a row. The last two end with its next change.
enum class RFRowStanding : uint8_t {
    named = 1, // by its id
    sent = 2,  // it was sent as it is now, to be saved or as a backup
    taken = 4, // it came from there as it is now, to be saved here
};

struct RFRowAccount {
    bool isGone = false; // the row was deleted, and the other copy may still speak of it

    // Where the row is edited
    std::map<int32_t, RFRowVersion> unanswered; // earlier versions that were sent, and may be saved by now
    int32_t requested = RFRow::kNever;          // the last version that was sent to be saved, and not as a backup
    int32_t answered = RFRow::kNever;           // the last version that is saved
    std::vector<int32_t> deletions;             // versions in which the saving copy was to delete the row
    std::map<size_t, int32_t> numbers; // that the database gave the row, as digests, and the versions that got them

    // Where it is saved
    int32_t taken = RFRow::kNever; // the last version that came
    // Digests of what the editing copy may take for stored: before and with the changes that came last, and what has
    // become outdated as such changes were saved here, oldest first.
    std::vector<size_t> came, outdated;

    bool awaitsAnswer() const { return requested > answered; }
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
    void noteRequested(const RFRow&); // the other copy is to save it

    bool has(const RFRow& row, RFFlags<RFRowStanding> any) const {
        return size_t(row.place) < m_standings.size() && m_standings[size_t(row.place)].hasAny(any);
    }
    bool isKnownAsItIs(const RFRow& row) const { return has(row, {RFRowStanding::sent, RFRowStanding::taken}); }
    int32_t taken(const RFRow&) const;
    // The row as the other copy knows it in this version. There may be no row any more.
    std::optional<RFRowVersion> version(int32_t id, const RFRow*, int32_t version) const;

    bool hasAccount(int32_t id) const { return m_accounts.contains(id); }
    const RFRowAccount& account(int32_t id) const; // an empty one when there is none
    RFRowAccount& openAccount(int32_t id) { return m_accounts[id]; }
    std::map<int32_t, int32_t> deletionsToTell() const; // the versions in which the editing copy deleted them, by id

    // Ids begin anew with each retrieve, and versions with a higher range: so the other copy sees that an id it knows
    // has come to name another row.
    static int32_t lifeOf(int32_t version) { return version / kVersionsOfLife; }
    int32_t life() const { return lifeOf(m_firstVersion); }
    int32_t firstVersion() const { return m_firstVersion; }
    // A retrieve gave this version up before it was saved. The saving copy may still return it.
    bool isGivenUp(int32_t id, int32_t version, size_t digest) const {
        return m_givenUp.contains({id, version, digest});
    }
    // The editing copy has retrieved since it sent this row, and gave it up.
    bool isGivenUpBySender(const RFRow&) const;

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
