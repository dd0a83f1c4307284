// Writes the changed rows of a report back to its database. All of it succeeds, or the database and the rows are as
// they were. Only in a window with the habits of forms the good rows are saved without those that are refused.
#pragma once

#include "rf/data/database/row_writer.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/rows/operations/being_saved.h"
#include "rf/engine/rows/operations/row_changes.h"

class RFUpdateDbi final : public RFUpdateBase {
public:
    explicit RFUpdateDbi(RFRowframe& rowframe) : m_rowframe(rowframe), m_pass(*rowframe.instance.columns) {}
    static std::unique_ptr<RFUpdateBase> make(RFRowframe& rowframe) { return std::make_unique<RFUpdateDbi>(rowframe); }

    bool Prepare() override;
    bool Run() override;
    const RFUpdateCounts& counts() const override { return m_counts; }
    bool hasChangedItems() const override { return m_work && m_work->journal.hasReplaced(); }
    const RFRefusedRow* givenUp() const override { return m_givenUp ? &*m_givenUp : nullptr; }
    bool savesInParts() const override { return !m_leftOut.empty(); }
    void resetSavedRows() override;
    void keepSavedRows() override;

private:
    bool begin();
    RFUpdateFailure writeRows();
    RFUpdateFailure commit();
    void leaveOutIncompleteRows();
    bool savesOthers() const;
    // Gives the row that is to blame.
    std::optional<RFRefusedRow> undo(RFUpdateError& error);
    void noteConflicts(const RFUpdateError& error);
    RFRefusedRow withContested(RFRefusedRow refused) const;
    void tell(const RFUpdateError& error, const std::optional<RFRefusedRow>& refused);
    void tellLeftOut();
    std::optional<RFRefusedRow> refusedRow(const RFUpdateError& error) const; // none when it is not the row's fault

    RFRowframe& m_rowframe;
    RFDbContext m_context;
    RFWrittenRows::Target m_target;
    std::optional<RFRowPass> m_pass; // nobody moves rows about meanwhile
    std::optional<RFRowsBeingSaved> m_saving;
    std::optional<RFUpdateWork> m_work;
    bool m_asksAll = false; // what the database has of each row that came from another copy
    RFUpdateCounts m_counts;
    std::optional<RFRefusedRow> m_givenUp;
    std::vector<std::pair<RFRefusedRow, RFUpdateError>> m_leftOut;
};
