// What a host's transaction has of the rows already, as long as the host may still take it back (docs/updates.md). Such
// rows stay marked as changed. The next update writes what has changed since, and after a rollback the rows hold what
// they held before.
#pragma once

#include "rf/engine/rows/store/given_item.h"
#include "rf/engine/rows/store/row_version.h"
#include "runtime/database/piece_of_work.h"

class RFRowStore;
struct RFInstance;

class RFWrittenRows {
public:
    // The same rows may go into several tables, or databases.
    struct Target {
        std::shared_ptr<const void> database;
        std::u16string table;
        bool operator==(const Target&) const = default;
    };
    // The database put its own value into an item.
    struct MadeItem {
        int32_t rowId;
        int column;
        RFValue before;
        RFNullKind nullKind;
        bool hadOriginal;
        RFValue made;
    };
    struct Save {
        Target target;
        ShrDbKeptPiece piece;
        // By their ids, with the version that was written once they have changed since.
        std::unordered_map<int32_t, std::optional<RFRowVersion>> rows = {};
        std::vector<MadeItem> made = {};
    };

    bool isEmpty() const { return m_saves.empty(); }
    bool has(int32_t rowId) const;
    void rowChanges(const RFRow&, const RFRowStore&); // to be called before the row changes
    // To be called when the row counts as saved, or is gone.
    void forget(int32_t rowId);
    void forgetAll() { m_saves.clear(); }

    // The rows whose transaction is committed, by id, as they were written.
    std::unordered_map<int32_t, std::optional<RFRowVersion>> committed() const;

    const Save* find(const Target&, const ShrDbKeptPiece&) const;
    Save& saveFor(const Target&, const ShrDbKeptPiece&);
    // Takes out the saves whose transaction has ended in this way, of one target or of all.
    std::vector<Save> takeEnded(ShrDbPieceOfWork::End, const Target* of = nullptr);

private:
    std::vector<Save> m_saves;
};

// After a commit or a rollback, whoever did it. Rows that were taken back hold again what they held before. Those that
// are committed count as saved before the same table gets more of them, unless the host said so earlier.
void rfFollowRollback(RFInstance&);
void rfSettleCommitted(RFInstance&, const RFWrittenRows::Target* only = nullptr);
