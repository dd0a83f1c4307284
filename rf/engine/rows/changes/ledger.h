// A report can be edited in one copy and saved by another (docs/updates.md). Each copy has a ledger of what others know
// of its rows. A row is called by its copy and its number there, and its versions are counted:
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
// Answers get lost, come late or twice, and a process may end before it answers. No work is lost by that, nor undone:
// each row brings what its sender knows, and the database decides (rf/data/database/update/lost_answers.h).
//
// - An item is written only if its sender has set it. It comes with the value on which the change rests, and with those
//   that were sent since and not answered. The database has one of them: it is written. It has the new one: that is
//   done. It has another one, which is somebody else's: a conflict, and the change stays at its sender.
// - It also comes with the name of who has set it (RFItemAuthor), whoever hands it on. What was saved once is not
//   written again, whoever had sent it then.
// - A new row is inserted unless it is there already. Its name (copy_names.h) goes with it wherever it travels, and by
//   that the processes of this machine know what they have inserted (receipts.h). Where others may have done it, the
//   database is asked, and in the end somebody who can look: a new row that is changed after that is another one.
// - What somebody types here and has not saved stays. Other changes of the same item wait until it is, unless their
//   author had seen it (handed_rows.h).
// - What is in no commit yet is not saved. Whoever does not hear that it is sends it again.
//
// The row store tells the ledger what happens to a row: it changes, leaves, or counts as saved. What travels is noted
// by sent_rows.cpp and received_rows.cpp, which read the ledger too, and for full states by rf/storage/. An account is
// opened for a row once it changes after it was sent, or when it comes from another copy.
//
// The ledger hears of an update only when its rows count as saved. Until then they have no more than the mark
// RFRowFlag::written, which a failure takes back: an update that fails half way leaves nothing here.
#pragma once

#include "rf/engine/rows/changes/copy_names.h"
#include "rf/engine/rows/store/row_version.h"
#include "runtime/database/piece_of_work.h"
#include "runtime/flags.h"

#include <functional>
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

class RFColumnTable;
class RFReceiptStore;
class RFRowStore;

// What the database may have of a row by now, since nobody has answered yet: values that were sent before, by column,
// and of blobs their digests.
struct RFEarlierItems {
    std::vector<std::pair<int, RFValue>> values;
    std::map<int, std::vector<std::string>> blobs;

    bool has(int column, const RFValueView& value) const;
    // What the item held before its user changed it, since others were first told of the row.
    const RFValue* before(int column, const RFValueView& now) const;
};

// A row as it was sent, and which of its items had been set by then since it was last known to be saved.
struct RFSentVersion : RFRowVersion {
    std::vector<int> given = {}; // columns
};

// How other copies know a row. The last two end with its next change.
enum class RFRowStanding : uint8_t {
    named = 1, // by its id
    sent = 2,  // it was sent as it is now, to be saved or as a backup
    taken = 4, // it came from another copy as it is now, to be saved here
};

// Where a row came from, and what it was for that copy.
struct RFRowOrigin {
    enum class Way : uint8_t {
        opened, // with a full state: it is edited here, or saved once
        taken,  // with the sender's changes, to be saved here
        posted, // by a web page that another process had made
    };
    RFRowLabel label;
    int32_t changes = 0; // how often it had changed here by then
    int32_t message = 0; // by which it came
    Way way = Way::taken;
    RFRowName name = {};
    bool isHandedOn = false;  // that copy had it from another one
    bool isEdited = false;    // there, since it came or was made
    bool isNew = false;       // for the copy that it came from; or it is to be inserted again
    bool isOvertaken = false; // it was saved before as it came, and others have changed it since
    bool isCorrected = false; // a new one that was refused before
    // Who has sent it, and which copies that was before: the oldest first.
    std::shared_ptr<const std::vector<RFFormerCopy>> line = {};

    const std::vector<RFFormerCopy>& senders() const;
    // The row by all names that its senders gave it: the last one first.
    std::vector<RFRowLabel> names() const;
    // The sender has it from a file, and goes on with the versions there. Whoever hands a row on counts anew.
    bool isOfFile() const { return !isHandedOn && names().size() > 1; }
};

// Who may have saved a row, or a change, without anybody hearing of it here.
enum class RFOtherSavers : uint8_t {
    none,
    replayed, // nobody, unless somebody was given the same message, too
    others,   // another process or machine, or this one before it started anew
};

struct RFRowAccount {
    bool isGone = false;     // the row was deleted, and the other copy may still speak of it
    bool hasChanged = false; // since this copy was opened
    std::optional<RFRowOrigin> origin;
    std::vector<RFRowOrigin> others; // who has sent changes of the same row: they want to hear that it is saved, too
    // Of changed items that others were told of. Whoever has sent the row has set the others, or nobody else knows of
    // them yet.
    RFItemAuthors authors;
    RFItemAuthors savedAuthors; // of what is stored, where that is known
    RFSeenVersions seen;        // besides those of this copy
    // What the database may have by now: versions that were sent from here since the last answer, and values that were
    // sent by who has sent the row, or before it was opened from a full state.
    std::map<int32_t, RFSentVersion> unanswered;
    RFEarlierItems earlier;
    // Versions in which others were to delete the row before it came here, or was opened. Later ones are `unanswered`.
    std::vector<int32_t> deletions;

    // For the copy in which the row is edited, by versions: the last one that was
    int32_t requested = RFRow::kNever; // sent to be saved, and not as a backup
    int32_t answered = RFRow::kNever;  // saved, or refused
    int32_t replaced = RFRow::kNever;  // replaced by one of the saving copy
    int32_t refused = RFRow::kNever;   // refused, because others had changed the row
    // By columns:
    std::set<int> contested;                         // others had changed them, too, and nobody has set them since
    std::map<int, std::pair<RFValue, RFValue>> made; // of which value that was sent the database has made which one
    // What was stored here before a colleague's changes came. Who types over those has seen it.
    std::map<int, RFValue> shown;

    // For the copy that saves the row.
    RFOtherSavers savers = RFOtherSavers::none;
    // Of a new row: the highest number that its copy knew when others were first told of it. If the database has the
    // row, it has a higher one.
    std::string newestNumber;
    int64_t toldAt = 0; // of a new row: when others were first told of it; 0 when nobody knows
    // It may be any row of the table that has its key: nobody has retrieved those here.
    bool mayBeAny = false;
    // It came with a full state, and the select of the report that was to save it has no such row: nothing is written.
    bool isLeftOut = false;
    int32_t settled = RFRow::kNever; // the version that has its receipt, which counts once it is committed
    // The row as an open transaction has written it. It is kept once the sender wants other values.
    std::optional<RFRowVersion> written;
    // Columns in which the database has something that the sender does not know:
    std::set<int> filledIn;  // the sender had not set them when the row was saved
    std::set<int> overtaken; // the sender had, and somebody else has changed them since they were saved first
    std::map<int, RFKeptBytes> overtakenBlobs; // the same of blobs, as they are now

    bool awaitsAnswer() const { return requested > answered; }
    // Nobody has answered, so the database is asked what it has of the row.
    bool mayBeSaved() const { return savers != RFOtherSavers::none; }
    // The row is deleted here, but somebody who got a full state may have inserted it.
    bool isToDelete() const { return isGone && mayBeSaved(); }
    bool isForOthers() const { return origin && origin->way == RFRowOrigin::Way::taken; }
    // It came with a full state as new and deleted. If it was inserted meanwhile, only that copy hears of it.
    bool isOthersToDelete(const RFRow& row) const {
        return origin && !isForOthers() && row.isNew() && row.flags.has(RFRowFlag::written) &&
               row.flags.has(RFRowFlag::excluded);
    }
};

// The name of a row whose copy has had other names before. The oldest stand first.
RFRowName rfNameOf(const RFRowLabel& row, const std::vector<RFFormerCopy>& formerCopies);

class RFRowLedger {
public:
    explicit RFRowLedger(RFRowStore& store) : m_store(store) {}
    ~RFRowLedger();
    RFRowLedger(const RFRowLedger&) = delete;

    // Changes in this copy.
    void rowChanges(RFRow&); // to be called before the row changes
    void itemIsSet(const RFRow&, int column);
    void itemIsFilledIn(const RFRow&, int column); // by the database, while the row is saved; nobody had set it
    void itemIsMade(const RFRow&, int column, const RFValueView& given, const RFValueView& made); // of what was set
    void rowIsSaved(const RFRow&);
    void deletionIsSaved(const RFRow&);
    void rowLeaves(const RFRow&);
    // For whoever sent the row: it is saved as it is now, unless a transaction that has it is taken back.
    void keepReceipt(const RFRow&, const ShrDbKeptPiece& within = {});
    // The same, wherever receipts are kept, and tells for whom the row is saved.
    void writeReceipts(const RFRow&, RFReceiptStore&, const std::function<void(const RFRowOrigin&)>& isSavedFor = {});
    void allRowsLeave();
    void columnsChange();

    // The names by which other copies know this one.
    uint64_t name();
    std::vector<RFFormerCopy> formerCopies() const;
    int32_t nextMessage() { return ++m_message; }
    void goOnFrom(const std::vector<RFFormerCopy>& copies);
    void goOnFrom(RFGoneCopies copies) { m_gone = std::move(copies); }
    // The number of a row here that another copy names. 0 when that row is gone, nothing when it is none of this copy.
    std::optional<int32_t> ownNumber(const RFRowLabel&);
    uint64_t lastSender = 0;    // whose changes came last: it waits for an answer
    bool hearsRefusals = false; // unlike older releases
    bool saves = false;         // this copy saves what others have sent, and does not hand it on
    // The last save failed, and rows that others had sent for it would make the next one fail, too.
    bool isSaveRefused = false;
    // Such a row, or one that is left out. It is not saved, whatever else the host has committed.
    bool isRefusedHere(const RFRow& row) const {
        const RFRowAccount& account = this->account(row.id);
        return account.isLeftOut ||
               (isSaveRefused && row.isUnsaved() && !row.flags.has(RFRowFlag::written) && account.isForOthers());
    }
    std::u16string untaken; // names the rows of a full state that are left out, for who saves the others
    uint64_t savedBy = 0;   // the process that answered last, or handed out the rows

    // Deleted rows of which the last sender is to hear, with their keys as digests. They may be gone here.
    std::vector<std::pair<RFRowLabel, std::string>> deletions;
    // A row that could not be saved for its sender, because somebody else had changed it.
    struct Refusal {
        int32_t version = 0;
        RFRowVersion found; // in the database, unless the row was deleted there
    };
    void refuse(const RFRowLabel&, RFRowVersion found);
    const Refusal* refusal(const RFRowLabel&) const;
    const std::map<int32_t, Refusal>& refusals(uint64_t copy) const; // by number
    // Forgets rows that the copy's next message does not name: it has heard of them, or given them up.
    void forgetRefusals(uint64_t copy, const std::map<int32_t, bool>& named);

    // What is sent to other copies and comes from them.
    void note(const RFRow&, RFRowStanding);
    void noteRequested(const RFRow&); // the other copy is to save it
    void noteOrigin(const RFRow&, RFRowOrigin);
    void noteOther(const RFRow&, RFRowOrigin); // whose changes were merged into the row
    // The process that had made a web page may have saved its new row.
    void noteDoubt(const RFRow& row) {
        noteOrigin(row, {.way = RFRowOrigin::Way::posted, .isNew = true});
        m_accounts[row.id].savers = RFOtherSavers::others;
    }
    // Somebody else had changed the row before this version could be saved. What the database has counts as retrieved
    // from then on, but the row is saved only once somebody has corrected it, and has seen what would be overwritten.
    void noteRefusal(const RFRow&, int32_t version, const std::set<int>& contested);
    bool isRefused(const RFRow&) const;
    // The database has no row that was to be deleted. Its sender hears that, unless it has brought the row back since.
    void passOverDeletion(RFRow&);

    bool has(const RFRow& row, RFFlags<RFRowStanding> any) const {
        return size_t(row.place) < m_standings.size() && m_standings[size_t(row.place)].hasAny(any);
    }
    // No other copy has had changes of this one, or the other way round.
    bool isAlone() const { return m_accounts.empty() && !m_hasSentChanges; }
    // Others have got the row, and nobody has answered since.
    bool wasSent(const RFRow& row) const {
        return has(row, RFRowStanding::sent) || !account(row.id).unanswered.empty();
    }
    bool isKnownAsItIs(const RFRow& row) const { return has(row, {RFRowStanding::sent, RFRowStanding::taken}); }
    // The row as other copies know it in this version. There may be no row any more.
    std::optional<RFSentVersion> version(int32_t id, const RFRow*, int32_t version) const;
    RFItemAuthor authorOf(const RFRow&, int column);
    RFItemAuthors authorsOf(const RFRow&);           // of all changed items
    bool wasHere(uint64_t author);                   // this copy, or one of which it was made
    RFSeenVersions seenOfOthers(const RFRow&) const; // in the row, besides all that this copy has made of it
    bool isChanged(const RFRow&, int column) const;
    bool isChanged(const RFRow&) const;              // and not only marked so
    RFSentVersion sentVersionOf(const RFRow&) const; // as it is now
    RFEarlierItems earlierItems(int32_t id) const;

    bool hasAccount(int32_t id) const { return m_accounts.contains(id); }
    const RFRowAccount& account(int32_t id) const; // an empty one when there is none
    RFRowAccount& openAccount(int32_t id) { return m_accounts[id]; }
    const std::unordered_map<int32_t, RFRowAccount>& accounts() const { return m_accounts; }

    // Copies that do not tell their names begin their versions in a higher range with each retrieve. Each such life
    // gets a name here.
    uint64_t nameOfLife(int32_t life) { return name() + 1 + uint64_t(life); }
    static int32_t lifeOf(int32_t version) { return version / kVersionsOfLife; }
    int32_t firstVersion() const { return m_firstVersion; }
    // A retrieve gave this version up before it was saved. Such a copy may still return it.
    bool isGivenUp(int32_t id, int32_t version) const { return m_givenUp.contains({id, version}); }

private:
    static constexpr int32_t kVersionsOfLife = 1 << 14;

    bool writeReceipt(const RFRow&, const RFRowOrigin&, RFReceiptStore&);
    void noteEarlier(const RFRow&);
    bool isAsItWasOpened(const RFRow&) const;
    int32_t firstStep();

    RFRowStore& m_store;
    uint64_t m_name = 0; // made when somebody asks
    int32_t m_message = 0;
    std::vector<RFFormerCopy> m_former;
    RFGoneCopies m_gone;
    bool m_hasSentChanges = false;
    std::vector<RFFlags<RFRowStanding>> m_standings;      // by the row's place
    std::unordered_map<int32_t, RFRowAccount> m_accounts; // by the row's id
    std::set<std::pair<int32_t, int32_t>> m_givenUp;
    std::map<uint64_t, std::map<int32_t, Refusal>> m_refusals; // by copies
    int32_t m_firstVersion = 0, m_lastVersion = 0;
};

// The same everywhere, so that it can travel in the place of the bytes.
std::string rfBlobDigest(std::string_view bytes);
