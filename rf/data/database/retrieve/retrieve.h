// Brings the rows of a select or procedure into the primary buffer.
#pragma once

#include "rf/data/database/connection.h"
#include "rf/data/database/retrieve/retrieve_text.h"
#include "rf/data/database/update/blobs.h"
#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/above/passing_rows.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/store/column_table.h"

#include <chrono>

class RFTable;
struct RFOpenColumns;

class RFRetrieveDbi final : public RFRetrieveBase {
public:
    explicit RFRetrieveDbi(RFRowframe& report, bool tellsEveryRow);
    ~RFRetrieveDbi() override;

    // Null for a table that has neither select nor procedure.
    static std::shared_ptr<RFRetrieveBase> make(RFRowframe& report, bool tellsEveryRow);

    int Run(int rows) override;
    bool FetchRows(int rows) override;
    bool hasMoreRows() const override { return m_statement != nullptr; }
    bool blocksUpdates() const override;
    void close() override;

private:
    bool open(RFRetrieveSql& sql);
    bool describe(const RFRetrieveSql& sql);
    ShrDbOutcome reasonForNoColumns();
    bool learnColumns(const RFOpenColumns& open, const RFRetrieveSql& sql);
    bool bindColumns(const std::vector<ShrDbColumn>& result);
    std::u16string misreadArgument() const;
    void leave();
    bool fetch(int rows);
    bool fetchWhole(int rows); // also asks for what the rows do not tell: the offsets of repeated times
    bool passRows();
    int rowCount() const { return m_passing.take ? m_stored : m_columns->primary.rowCount(); }
    void storeRow();
    bool runAgain();
    bool fetchBlobs(); // of the row just stored
    // Fires the event for the row, and processes keys of the user. False when no more rows are wanted.
    bool tellRow();
    bool processMessages(); // also updates the view with the new rows
    void showRows();
    bool hasOtherTable() const; // the host has replaced it in an event
    bool isOver() const;        // for that reason, or because the retrieve was cancelled
    bool fail(RFMessage message, const ShrDbOutcome& outcome);

    RFRowframe& m_report;
    const RFTable* m_table;
    const RFColumnTable* const m_ownColumns;
    RFColumnTable* m_columns;             // the table that takes the rows
    std::shared_ptr<RFInstance> m_source; // the source of a crosstab, whose columns then take the rows
    const bool m_tellsEveryRow;
    std::chrono::steady_clock::time_point m_nextMessages, m_nextView;

    RFDbContext m_context;
    std::shared_ptr<ShrDbTurns> m_turns;         // of the transaction, which the host may end before the last row
    std::unique_ptr<ShrDbStatement> m_statement; // goes before its connection
    bool m_isRunning = false;                    // true when the statement had to run before its columns were bound
    int m_stored = 0;                            // rows
    const int m_most;                            // of them
    const RFPassingRows m_passing;               // takes the rows in parts when they are not kept
    bool m_hasPassedRows = false;                // others than those that are here
    std::optional<RFBlobStatements> m_blobs;
    std::u16string m_sql;
    std::vector<int> m_targets;    // see RFColumnMatch
    std::vector<bool> m_isRounded; // by column of the result: to the places of the report's column
};
