// Writes the changed rows of a report back to its database. All of it succeeds, or the database and the rows are as
// they were. Only in a window with the habits of forms the good rows are saved without those that are refused.
#pragma once

#include "rf/data/database/update/row_writer.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/rows/operations/being_saved.h"
#include "rf/engine/rows/operations/row_changes.h"

class RFUpdateDbi final : public RFUpdateBase {
public:
    explicit RFUpdateDbi(RFRowframe& report) : m_report(report), m_pass(*report.instance.columns) {}
    static std::unique_ptr<RFUpdateBase> make(RFRowframe& report) { return std::make_unique<RFUpdateDbi>(report); }

    bool Prepare() override;
    bool Run() override;
    const RFUpdateCounts& counts() const override { return m_attempt ? m_attempt->counts : kNothing; }
    bool hasChangedItems() const override { return m_attempt && m_attempt->work.journal.hasReplaced(); }
    const RFRefusedRow* givenUp() const override { return m_givenUp ? &*m_givenUp : nullptr; }
    bool savesInParts() const override { return m_attempt && (!m_leftOut.empty() || !rowsThatWait().empty()); }
    bool hasRefusedRows() const override { return !m_leftOut.empty(); }
    void resetSavedRows() override;
    void keepSavedRows() override;

private:
    static constexpr RFUpdateCounts kNothing = {};

    // An attempt to save all rows except `m_leftOut`. If it fails, it is undone in the database and in the rows, and
    // another attempt may follow without the refused row.
    struct Attempt {
        explicit Attempt(RFUpdateDbi& update)
            : work(update.m_report, *update.m_context, update.m_target), saving(update.m_report.instance) {}
        void undo() {
            saving.reset();
            work.journal.undo();
        }

        RFUpdateWork work;
        std::optional<RFRowsBeingSaved> saving; // reset before the host or the user is told
        RFUpdateCounts counts;
    };
    bool begin();
    RFUpdateFailure checkRows();
    RFUpdateFailure runOnTable(std::u16string_view query);
    void letOthersImport();
    RFUpdateFailure writeRows();
    RFUpdateFailure commit();
    bool beginAgain(const RFUpdateError& error); // when the server had ended the connection before
    void leaveOutIncompleteRows();
    void leaveOut(RFRefusedRow refused, const RFUpdateError& error, bool isSpared);
    bool looksForOthers() const;
    bool savesOthers() const;
    std::vector<const RFRow*> rowsThatWait() const;
    bool comesBack(const RFUpdateError& error) const;
    // Returns the row that caused the error.
    std::optional<RFRefusedRow> takeBack(RFUpdateError& error);
    std::vector<RFRefusedRow> noteConflicts(const RFUpdateError& error);
    bool isGone(const RFRefusedRow& refused) const;
    std::u16string contestedIn(const RFRefusedRow& refused) const;
    void tell(const RFUpdateError& error, const std::optional<RFRefusedRow>& refused);
    void tellAll();
    std::u16string withoutDetails(std::u16string_view reason) const;
    void tellLeftOut();
    void noteLeftOut() const;
    std::optional<RFRefusedRow> refusedRow(const RFUpdateError& error) const; // none when it is not the row's fault

    RFRowframe& m_report;
    RFDbContext m_context;
    RFWrittenRows::Target m_target;
    std::optional<RFRowPass> m_pass;  // the host cannot move rows during the update
    std::optional<Attempt> m_attempt; // the last one, if it has not failed
    bool m_asksAll = false;           // see rfLearnWhatIsSaved
    bool m_hasNewConnection = false;
    bool m_isAlone = false;  // no other import into the table is open
    int m_meetings = 0;      // with others who have saved the same rows at the same time
    bool m_isInVain = false; // a row is refused without which the others are not saved: the rest is only tried
    std::optional<RFRefusedRow> m_givenUp;
    std::vector<std::pair<RFRefusedRow, RFUpdateError>> m_leftOut;
};
