// Writes the changed rows of a report back to its database: deleted rows first, then rows whose key moves away, then
// everything new and modified. All of it succeeds, or the database and the rows are as they were.
#pragma once

#include "rf/data/database/blobs.h"
#include "rf/data/database/connection.h"
#include "rf/data/database/stored_columns.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/above/data_source.h"
#include "rf/engine/rows/operations/being_saved.h"
#include "rf/engine/rows/operations/row_changes.h"

#include <unordered_map>

struct RFMethodArgument;
struct RFUpdateMethod;
struct ShrDbProcedureArgument;

class RFUpdateDbi final : public RFUpdateBase {
public:
    explicit RFUpdateDbi(RFRowframe& rowframe);
    static std::unique_ptr<RFUpdateBase> make(RFRowframe& rowframe) { return std::make_unique<RFUpdateDbi>(rowframe); }

    bool Prepare() override;
    bool Run() override;
    const RFUpdateCounts& counts() const override { return m_counts; }
    bool hasChangedItems() const override { return !m_replaced.empty(); }

private:
    enum class Outcome { done, skipped, failed };
    static constexpr std::u16string_view kStoppedByHost = u"The update was stopped before this statement.";

    // A row that is being written
    struct Row {
        RFDataBuffer& buffer;
        int index;
        RFRow& row() const { return buffer.row(index); }
    };

    void setUpColumns();
    void findTimestamp();

    // Passes over the buffers (update.cpp)
    bool deleteRows();
    bool deleteMovedRows(RFDataBuffer& buffer);
    bool writeRows(RFDataBuffer& buffer);
    bool writeRow(const Row& row);
    bool writeBlobs(const Row& row, bool isInserted);
    bool hasChangedBlobs(const Row& row) const;
    bool failBlobs(const Row& row);
    bool checksValues() const { return m_table.updateWhere != 0 || m_timestamp != 0; } // besides keys
    bool hasOtherKey(const Row& row);
    bool isMoved(const Row& row) { return !m_table.updatesKeyInPlace && hasOtherKey(row); }
    bool arrives(const Row& row, int key);
    bool checkNewKeys(RFDataBuffer& buffer);
    void setCurrent(const Row& row);
    bool finish();
    void undo();
    void clearMarks();

    // One row (update_row.cpp). A method of the definition takes the place of the statement.
    bool DeleteRow(const Row& row);
    bool InsertRow(const Row& row);
    bool UpdateRow(const Row& row);
    bool insertByStatement(const Row& row);
    bool updateByStatement(const Row& row);
    void beginStatement(std::u16string_view verb);
    void appendValue(const Row& row, int column, bool original);
    ShrDbBind bindFor(int column, const RFValueView& value, bool original);
    const ShrDbTarget& storedAs(int column) { return (*m_stored)[column]; }
    bool isInserted(int column) const;
    bool isChanged(const Row& row, int column);
    bool isWritten(int column) const;
    Outcome execute(const Row& row, ShrDbStatementKind kind);
    bool executeInsert(ShrDbStatement& statement, const Row& row, bool isOurs);
    bool executeBatch();
    bool failBatch(const ShrDbStatement& statement);
    bool isConnected();
    ShrDbStatement* statementFor(const std::u16string& sql);
    bool checkAffected(std::optional<int64_t> count);

    // What the database made of the row (update_answers.cpp)
    std::vector<int> madeByDatabase(const Row& row, const std::vector<int>& written);
    bool appendReturning(std::u16string& sql);
    bool takeMade(ShrDbStatement& statement, const Row& row);
    bool askForMade(const Row& row);
    bool fetchTimestamp(const Row& row);
    bool fetchItem(const Row& row, int column, const std::u16string& query, std::span<const ShrDbBind> values);
    void noteFilled(const Row& row, bool isInserted);
    bool readFilled();
    bool isOfTable(int column) const;
    std::u16string selectByKey(const Row& row, const std::vector<int>& columns, std::vector<ShrDbBind>& values);
    void takeItem(const Row& row, int column, const RFValueView& value);
    void replaceItem(const Row& row, int column, const RFValueView& value);

    // Finding the row (update_where.cpp)
    enum class Match { exact, byKey };
    void appendWhere(const Row& row, Match match = Match::exact);
    void appendComparison(const Row& row, int column, Match match);
    bool isInWhere(const Row& row, int column) const;
    bool mayBeStoredOtherwise(const Row& row, int column);
    bool isUntouched(const Row& row);
    bool checkTime(const Row& row, int column);
    bool checkKeyTimes(const Row& row);
    bool executeByKey(const Row& row, ShrDbStatementKind kind);

    // Rows that are deleted and inserted again (update_move.cpp)
    bool readMoving(const Row& row);
    void takeMoving(const Row& row);
    bool findHidden();

    // Procedures (update_procedure.cpp)
    std::optional<bool> byMethod(const Row& row, const RFUpdateMethod& method, ShrDbStatementKind kind);
    ShrDbProcedureArgument argumentFor(const Row& row, const RFMethodArgument& source);
    bool callProcedure(const Row& row, const RFUpdateMethod& method, ShrDbStatementKind kind);
    bool hasKnownKey(const Row& row) const;

    bool fail(const ShrDbOutcome& outcome);
    bool failRow(int message);
    bool isSame(int column, const RFValueView& a, const RFValueView& b);

    RFRowframe& m_rowframe;
    const RFTable& m_table;
    RFColumnTable& m_columns;
    RFDbContext m_context;
    std::optional<RFRowPass> m_pass; // nobody moves rows about meanwhile
    std::optional<RFRowsBeingSaved> m_saving;
    std::optional<RFBlobStatements> m_blobs;
    RFUpdateCounts m_counts;

    // How the database names things
    std::u16string m_tableName;
    std::vector<std::u16string> m_names; // by column
    std::optional<RFStoredColumns> m_stored;
    int m_timestamp = 0; // column that tells one version of a row from the next
    ShrDbRules m_rules;

    // The statement being built, and those that may be needed again
    std::u16string m_sql;
    std::vector<ShrDbBind> m_values;
    std::u16string m_obstacle; // why it cannot run
    bool m_isSkipped = false;  // by the host
    std::vector<int> m_made;   // columns of the new row whose values the database makes
    bool m_isReturned = false; // by the INSERT itself
    size_t m_whereBegin = 0, m_valuesBeforeWhere = 0;
    std::unordered_map<std::u16string, std::unique_ptr<ShrDbStatement>> m_statements;
    ShrDbStatement* m_batch = nullptr; // rows wait in it
    std::u16string m_batchSql;
    std::vector<Row> m_batchRows;

    // What the database has of a row that moves, and the columns that an INSERT would not give back
    std::vector<int> m_movingColumns;
    std::vector<RFValue> m_moving;
    std::optional<std::u16string> m_hidden; // a condition; empty when there are none

    // Columns that the database filled in, to be read when all is written
    struct Filled {
        Row row;
        std::vector<int> columns;
    };
    std::vector<Filled> m_filled;

    // Items that the database replaced, with what they held before
    struct Replaced {
        RFDataBuffer& buffer;
        int row, column;
        RFValue before;
        bool hadOriginal;
    };
    std::vector<Replaced> m_replaced;

    // What went wrong
    int32_t m_errorCode = 0;
    std::u16string m_errorText;
    bool m_isPlainMessage = false;
    int m_currentBuffer = 0;
    int m_currentRow = 0; // counted from 1
};
