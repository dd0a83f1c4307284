// What users have changed in a window with the habits of forms, to be taken back as long as no database has heard of
// it.
#pragma once

#include "rf/engine/rows/store/blob_cell.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class RFDataBuffer;
class RFRowStore;
struct RFInstance;

struct RFItemChange {
    int32_t rowId = 0;
    int column = 0;
    RFValue before;
    RFValue after;
    bool wasChanged = false, wasRowChanged = false;
    std::optional<RFKeptBytes> blobBefore = {}; // of a blob alone, whose item is null
    RFKeptBytes blobAfter = {};
    std::vector<RFItemChange> along = {}; // that the host has set with it

    bool isOf(int32_t id, int number) const { return rowId == id && column == number; }
    void goOn(RFItemChange later); // the same item has changed again
};

// An item in a row counted from 0, before it changes. Back again, its row counts as what it was. The host hears of it
// first, and may refuse.
RFItemChange rfItemBefore(const RFDataBuffer& rows, int row, int column);
bool rfPutItemBack(RFInstance&, const RFItemChange&);

// A blob in a row counted from 0, before a user works on it; and once they have, to note what came of that.
RFItemChange rfBlobBefore(const RFInstance&, int row, int column);
void rfNoteBlobChange(RFInstance&, RFItemChange begun);

// A user's change of an item, while the host hears of it. What the host sets meanwhile, such as the price of the
// article that was typed, belongs to it.
class RFHeardChange {
public:
    RFHeardChange(RFInstance&, int row, int column); // from 0
    ~RFHeardChange();
    RFHeardChange(const RFHeardChange&) = delete;

    void noteBefore(const RFDataBuffer& rows, int row, int column); // an item is set
    // With the values that are there now. Nothing when the host has taken the row away.
    std::optional<RFItemChange> outcome() const;

private:
    RFInstance& m_instance;
    const std::shared_ptr<RFRowStore> m_store; // the host may give the report other rows
    const uint64_t m_life;
    RFHeardChange* const m_outer;
    struct Noted {
        RFItemChange item;
        int row; // where it was then
    };
    std::vector<Noted> m_items; // the user's own one first
};

// The state of a report.
class RFUserChanges {
public:
    // Who goes through a list or radio buttons has chosen once, where they stop. The same value typed again counts,
    // too.
    void note(RFItemChange item, bool isChosen = false);
    void settle() { m_isChoosing = false; } // another item is the current one
    // Events that tell where people go on after a change: what the host sets in its row then belongs to it, too. They
    // are false when people have not gone on yet.
    void hearOn(RFInstance& instance, const std::function<bool()>& events);
    // What was chosen in an item since there were so many changes; it has its value of then again.
    void giveUp(size_t count, const RFItemChange& item);
    std::vector<RFItemChange> setAlongSince(size_t count, const RFItemChange& item) const;
    size_t count() const { return m_changes.size(); }
    void forgetLastIfSame(); // the same value typed again
    // False of what takes it back or makes it again: nothing of it is left.
    struct Deed {
        std::function<bool()> takeBack, makeAgain;
        // Asked with the unsaved rows after a save that may have left it out; without this any save ends it.
        std::function<bool(const std::unordered_set<int32_t>&)> isUnsaved = nullptr;
    };
    void note(Deed deed);
    void noteNewRow(int32_t rowId);
    // Nobody has asked for the new row that was noted last: it belongs to the change before it, until somebody does.
    void joinNewRow(bool isJoined);
    // What changes until its end, items and new rows, is taken back together. False at the end when nothing did.
    void beginBlock();
    bool endBlock();
    void rowsHaveNewIds(const std::unordered_map<int32_t, int32_t>& newIds); // by the ids that they had
    void forgetSaved(const std::unordered_set<int32_t>& unsavedRows);

    bool areNone() const { return m_changes.empty(); }
    bool isLastOf(int32_t rowId) const; // whether that row was changed or made last
    // Asked with the number of rows that are done. Once it is false, all is as it was before.
    using GoesOn = bool (*)(int rows);
    // The last one of which something is left. The cursor goes there. False when there is none.
    bool takeBackLast(RFInstance& instance, GoesOn goesOn = nullptr);
    // What was taken back last, until users change something else.
    bool makeAgain(RFInstance& instance, GoesOn goesOn = nullptr);
    void forgetTakenBack() { m_takenBack.clear(); }

private:
    struct NewRow {
        int32_t id;
        int index = 0; // where it was, once it is taken back
    };
    struct Change {
        std::vector<RFItemChange> items;
        Deed deed = {};
        std::vector<NewRow> newRows = {};
        bool isJoined = false;

        void rename(const std::unordered_map<int32_t, int32_t>& newIds);
        bool isOf(int32_t rowId, int column) const { return items.size() == 1 && items.front().isOf(rowId, column); }
    };

    std::vector<Change> m_changes, m_takenBack;
    bool m_isInBlock = false, m_isChoosing = false;
    size_t m_countAtNote = 0; // of the changes, when nobody has gone on since the last one; else 0
};
