// The blobs of a row, each with a statement of its own: " FROM table WHERE " and the key clause of the object that
// shows it. The row's items are bound to the clause, never written into it.
#pragma once

#include "rf/data/database/update/statement_runner.h"
#include "rf/engine/objects/blob_source.h"

// The outcome says why a call failed.
class RFBlobStatements : public ShrDbOutcome {
public:
    static constexpr int32_t kWriteFailed = -4;

    RFBlobStatements(RFRowframe& report, CVTransaction& transaction);
    static bool areNeeded(const RFRowframe& report) { return !rfBlobObjects(report).empty(); }

    // Rows count from 0. A row that the clause does not find has no blob.
    bool SelectBlobs(RFDataBuffer& rows, int row);
    // The present blobs in the database of a row that was read before, by column.
    std::map<int, RFKeptBytes> ReadBlobs(const RFDataBuffer& rows, int row);
    // Writes the blobs that were changed, or all of a row that has just been inserted. With `checks` it is a conflict
    // when somebody else changed one meanwhile.
    bool UpdateBlobs(RFDataBuffer& rows, int row, bool isInserted, bool checks);
    // Before a row is deleted that another copy of the report gave up: it is a conflict when somebody else has changed
    // a blob since that copy had it.
    bool CheckSeen(const RFDataBuffer& rows, int row);
    // Before a row is deleted and inserted again: reads the blobs that were not changed here, since somebody else may
    // have changed them.
    bool prepareMove(RFDataBuffer& rows, int row, bool checks);
    bool isBlobOf(std::u16string_view table, std::u16string_view storedColumn) const;
    std::u16string failedStatement;          // with the values in it
    std::set<std::pair<int32_t, int>> saved; // changed ones that stay as they are, by the row's id and column

private:
    struct Condition {
        std::u16string sql, shown;
        std::vector<ShrDbBind> values;
    };
    // The key is the present one, or that of the row before it was changed.
    std::optional<Condition> ExpandKeyClause(const RFBlobSource&, const RFDataBuffer& rows, int row,
                                             bool original = false);
    std::optional<RFKeptBytes> select(const RFBlobSource&, const std::u16string& column, const RFDataBuffer& rows,
                                      int row, bool original = false);
    bool isAsBefore(const RFBlobSource&, const RFBlobCell&, const RFDataBuffer& rows, int row, bool original);
    bool update(const RFBlobSource&, const RFBlobCell&, const RFDataBuffer& rows, int row);
    std::u16string nameOf(int column) const;
    bool isSaved(const RFDataBuffer& rows, int row, int column) const {
        return saved.contains({rows.row(row).id, column});
    }

    RFInstance& m_instance;
    CVTransaction& m_transaction;
    std::vector<RFBlobSource> m_sources; // copies: a host may destroy the objects between two rows
    RFStatementRunner m_runner;
};
