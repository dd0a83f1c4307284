// Brings the rows of a select or procedure into the primary buffer. One object lives for each retrieve; it stays as
// long as more rows can be had on demand.
#pragma once

#include "rf/data/classic/connection.h"
#include "rf/data/classic/retrieve_text.h"
#include "rf/engine/common/column_table.h"

#include <chrono>
#include <climits>

class RFTable;

// Columns of a result and of the report meet in order. What the result has beyond the report's columns is left out;
// what it lacks stays null.
struct RFColumnMatch {
    std::vector<int> targets; // the report's column for each one of the result, 0 for none
    bool isComplete = true;   // nothing is left over on either side
};
// Nothing when a column cannot hold what it would get.
std::optional<RFColumnMatch> rfMatchColumns(const RFColumnTable& table, const std::vector<ShrDbColumn>& result);

class RFRetrieveDbi {
public:
    explicit RFRetrieveDbi(RFRowframe& rowframe, bool tellsEveryRow);

    static constexpr int kAllRows = INT_MAX;

    // Sends the statement and fetches its first rows. 1 when that went well, also if the host stopped the fetch; 0 when
    // it failed or was cancelled; otherwise the host's answer to the preview of the statement.
    int Run(int rows);
    // False when the fetch failed. The rows that came stay.
    bool FetchRows(int rows);
    bool hasMoreRows() const { return m_statement != nullptr; }
    void Cancel() { m_isCancelled = true; }
    void Close() { m_statement = nullptr; }

private:
    bool open(RFRetrieveSql& sql);
    bool describe();
    bool bindColumns(const std::vector<ShrDbColumn>& result);
    void storeRow();
    // The host hears of the row, and users may press a key meanwhile. False when no more rows are wanted.
    bool tellRow();
    // Host code may have put another table in the place of this one.
    bool isOver() const;
    bool fail(int message, const ShrDbOutcome& outcome);

    RFRowframe& m_rowframe;
    const RFTable* m_table;
    RFColumnTable* m_columns;
    const bool m_tellsEveryRow;
    bool m_isCancelled = false;
    std::chrono::steady_clock::time_point m_nextMessages;

    RFDbContext m_context;
    std::unique_ptr<ShrDbStatement> m_statement; // goes before its connection
    std::u16string m_sql;
    std::vector<int> m_targets; // see RFColumnMatch
};

// How many rows fill the view of a report that retrieves as needed; all of them when something depends on every row.
int rfInstanceRowsToFillView(const RFInstance& instance);
