// What users have changed in a window with the habits of forms, to be taken back as long as no database has heard of
// it.
#pragma once

#include "rf/engine/rows/current/item_changes.h"
#include "rf/engine/rows/store/row_memory.h"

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

// Notes an item of a row counted from 0, before it changes.
RFItemChange rfItemBefore(const RFDataBuffer& rows, int row, int column);

// Notes a blob of a row counted from 0, before a user works on it. rfNoteBlobChange then notes what the user has
// changed.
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

// Kept in instance.states of a report: what its users can take back.
class RFUserChanges {
public:
    void note(RFItemChange item); // typing the same value again is a change, too

    // Somebody chooses in the current item, until they confirm it or go to another one. Going through a list or radio
    // buttons is one change, to the entry where people stop; with each word that they look for begins another one.
    void beginChoice();
    void beginWord() { m_wordBegin = m_changes.size(); }
    void settle() { m_isChoosing = false; }
    bool isChoosing() const { return m_isChoosing; }
    // The item has the value again that it had before the choice, or before the word. False when nothing was chosen
    // since, or when it is saved already.
    bool takeBackChoice(RFInstance& instance) { return takeBackChoices(instance, m_choiceBegin); }
    bool takeBackWord(RFInstance& instance) { return takeBackChoices(instance, m_wordBegin); }

    // Raises events that tell the host where people go after a change. What the host sets in the row of the change then
    // belongs to the change, too. `events` gives false when people have not gone on yet.
    void hearOn(RFInstance& instance, const std::function<bool()>& events);
    void forgetLastIfSame(); // the same value typed again
    // A change of another kind. Its functions give false when nothing of it is left.
    struct Deed {
        std::function<bool()> takeBack, makeAgain;
        // Whether it is still unsaved after a save that has left out these rows. Without this function any save ends
        // it.
        std::function<bool(const std::unordered_set<int32_t>&)> isUnsaved = nullptr;
    };
    void note(Deed deed);
    void noteNewRow(int32_t rowId);
    // Whether the new row that was noted last is taken back with the change before it. It is as long as nobody has
    // asked for that row.
    void joinNewRow(bool isJoined);
    // Items and new rows that change between these two are taken back together. endBlock gives false when nothing has
    // changed.
    void beginBlock();
    bool endBlock();
    void rowsHaveNewIds(const std::unordered_map<int32_t, int32_t>& newIds); // by the ids that they had
    void forgetSaved(const std::unordered_set<int32_t>& unsavedRows);
    // While rows are on their way to a database, nobody can take back what may be saved by now. What was refused can be
    // taken back again.
    void setAside();
    void bringBack(const std::unordered_set<int32_t>& unsavedRows);

    bool areNone() const { return m_changes.empty(); }
    bool isLastOf(int32_t rowId) const; // whether that row was changed or made last
    // Asked with the number of rows that are done. When it gives false, everything becomes as it was before.
    using GoesOn = bool (*)(int rows);
    // Takes back the last change of which something is left, and goes there. False when there is none.
    bool takeBackLast(RFInstance& instance, GoesOn goesOn = nullptr);
    // Makes the change again that was taken back last. Once users change something else there is none.
    bool makeAgain(RFInstance& instance, GoesOn goesOn = nullptr);
    void forgetTakenBack() { m_takenBack.clear(); }

private:
    struct NewRow {
        int32_t id;
        int index = 0; // where it was, once it is taken back
    };
    struct Change {
        RFItemChanges items;
        Deed deed = {};
        std::vector<NewRow> newRows = {};
        bool isJoined = false;

        void rename(const std::unordered_map<int32_t, int32_t>& newIds);
    };

    Change& newChange() { return m_changes.emplace_back(Change{RFItemChanges(m_memory)}); }
    bool takeBackChoices(RFInstance& instance, size_t begin);

    std::shared_ptr<RFRowMemory> m_memory = std::make_shared<RFRowMemory>();
    std::vector<Change> m_changes, m_takenBack, m_beingSaved;
    bool m_isInBlock = false, m_isChoosing = false;
    size_t m_choiceBegin = 0, m_wordBegin = 0; // among the changes
    size_t m_countAtNote = 0;                  // of the changes, when nobody has gone on since the last one; else 0
};
