// Writes the changed rows of a report back to its database: deleted rows first, then rows whose key moves away, then
// everything new and modified. All of it succeeds, or the database and the rows are as they were.
#pragma once

#include "rf/data/database/blobs.h"
#include "rf/data/database/connection.h"
#include "rf/data/database/stored_columns.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/rows/operations/being_saved.h"
#include "rf/engine/rows/operations/row_changes.h"

#include <map>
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
    const RFRefusedRow* givenUp() const override { return m_givenUp ? &*m_givenUp : nullptr; }

private:
    enum class Outcome { done, skipped, failed }; // skipped: by the host
    static Outcome outcomeOf(bool isDone);
    static constexpr std::u16string_view kStoppedByHost = u"The update was stopped before this statement.";

    // A row that is being written
    struct Row {
        RFDataBuffer& buffer;
        int index;
        RFRow& row() const { return buffer.row(index); }
    };

    // A statement that is being built
    struct Draft {
        std::u16string sql;
        std::vector<ShrDbBind> values = {};
        std::u16string obstacle = {}; // why it cannot run
        size_t whereBegin = 0, valuesBeforeWhere = 0;
        std::vector<int> made = {}; // of an INSERT: columns whose values the database makes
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
    bool finish();
    void undo();
    std::optional<RFRefusedRow> refusedRow(); // none when it is not the row's fault
    void clearMarks();

    // One row (update_row.cpp). A method of the definition takes the place of the statement.
    bool DeleteRow(const Row& row);
    Outcome InsertRow(const Row& row);
    Outcome UpdateRow(const Row& row);
    Draft beginStatement(std::u16string_view verb) const;
    void appendValue(Draft& draft, const Row& row, int column, bool original);
    bool mayBeFlag(const RFValueView& value, bool original) const;
    ShrDbBind bindFor(Draft& draft, int column, const RFValueView& value, bool original);
    const ShrDbTarget& storedAs(int column) { return (*m_stored)[column]; }
    bool isInsertable(int column) const; // unlike one that the database counts, or no update may write
    bool isChanged(const Row& row, int column);
    bool isWritten(int column) const;
    Outcome execute(Draft& draft, const Row& row, ShrDbStatementKind kind);
    bool executeInsert(ShrDbStatement& statement, const Draft& draft, const Row& row, bool isOurs, bool isReturned);
    bool executeBatch();
    bool failBatch(const ShrDbStatement& statement);
    bool isConnected();
    ShrDbStatement* statementFor(const std::u16string& sql);
    bool keepsAllChanges();
    bool checkAffected(std::optional<int64_t> count);

    // What the database made of the row (update_answers.cpp)
    std::vector<int> madeByDatabase(const Row& row);
    bool appendReturning(Draft& draft, std::u16string& sql);
    bool takeMade(ShrDbStatement& statement, const Row& row, const std::vector<int>& made);
    bool askForMade(const Row& row, const std::vector<int>& made);
    bool fetchTimestamp(const Row& row);
    bool fetchItem(const Row& row, int column, const std::u16string& query, std::span<const ShrDbBind> values);
    const std::vector<int>& fillable();
    void noteFilled(const Row& row, bool isInserted);
    bool readFilled();
    bool isOfTable(int column) const;
    std::u16string selectByKey(const Row& row, const std::vector<int>& columns, std::vector<ShrDbBind>& values);
    void takeItem(const Row& row, int column, const RFValueView& value);
    void replaceItem(const Row& row, int column, const RFValueView& value);

    // Finding the row (update_where.cpp)
    enum class Match { exact, byKey };
    void appendWhere(Draft& draft, const Row& row, Match match = Match::exact);
    void appendComparison(Draft& draft, const Row& row, int column, Match match);
    bool knowsTimestamp(const Row& row) const;
    bool isInWhere(const Row& row, int column) const;
    bool mayBeStoredOtherwise(const Row& row, int column);
    bool isUntouched(const Row& row);
    bool checkTime(const Row& row, int column);
    bool isSkippedTime(int column, const RFValueView& value);
    bool checkKeyTimes(const Row& row);
    bool executeByKey(Draft& draft, const Row& row, ShrDbStatementKind kind);

    // Rows that are deleted and inserted again (update_move.cpp)
    struct Moving { // what the database has of the row
        std::vector<int> columns = {};
        std::vector<RFValue> values = {};
    };
    std::optional<Moving> readMoving(const Row& row);
    void takeMoving(const Row& row, const Moving& moving);
    bool findHidden();

    // Procedures (update_procedure.cpp)
    std::optional<bool> byMethod(const Row& row, const RFUpdateMethod& method, ShrDbStatementKind kind);
    ShrDbProcedureArgument argumentFor(const Row& row, const RFMethodArgument& source);
    bool callProcedure(const Row& row, const RFUpdateMethod& method, ShrDbStatementKind kind);
    bool hasKnownKey(const Row& row) const;

    // What fails from now on is told with this row and statement.
    void blame(const Row& row, std::u16string_view sql = {});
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
    std::map<std::u16string, bool> m_skippedTimes;
    std::optional<RFStoredColumns> m_stored;
    int m_timestamp = 0; // column that tells one version of a row from the next
    ShrDbRules m_rules;

    // Statements that may be needed again
    std::unordered_map<std::u16string, std::unique_ptr<ShrDbStatement>> m_statements;
    ShrDbStatement* m_batch = nullptr; // rows wait in it
    std::u16string m_batchSql;
    std::vector<Row> m_batchRows;

    // Whether a row has something that an INSERT would not give back: a condition, empty when nothing can be lost
    std::optional<std::u16string> m_hidden;

    // Columns that the last INSERT wrote, those that the database may fill in, and those that it did, to be read when
    // all is written
    std::vector<int> m_inserted;
    std::optional<std::vector<int>> m_fillable;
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
    std::u16string m_blamedSql;
    int m_blamedBuffer = 0;
    int m_blamedRow = 0; // counted from 1
    std::optional<RFRefusedRow> m_givenUp;
};
