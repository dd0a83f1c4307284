// Rows of an update wait here for others, so that a server gets many at a time. If one of them fails, all are undone
// and written one by one.
#pragma once

#include "rf/data/database/update/statement_runner.h"
#include "runtime/database/describe/table_columns.h"

#include <functional>

struct RFUpdateWork;

struct RFWaitingRow {
    RFUpdatedRow row;
    ShrDbStatementKind kind;
    RFRowStatement statement;
};

class RFWaitingRows {
public:
    explicit RFWaitingRows(RFUpdateWork& work) : m_work(work) {}

    // Writes a single row, with the handling of a statement that finds no row.
    std::function<RFUpdateFailure(const RFWaitingRow&)> writeAlone;
    // Takes what the database has made of a column of a new row.
    std::function<void(const RFUpdatedRow&, int column, const RFValueView&)> takeMade;

    bool takes(const RFUpdatedRow& row, ShrDbStatementKind kind, const RFRowStatement& statement) const;
    RFUpdateFailure add(RFWaitingRow row);
    // To be called before any other statement uses the table.
    RFUpdateFailure writeAll();
    // The same for somebody who must know the keys of all rows: new ones may still get theirs.
    RFUpdateFailure writeNewRows() { return hasNewRows() ? writeAll() : std::nullopt; }

private:
    using Group = std::span<const RFWaitingRow* const>; // with the same statement

    bool hasNewRows() const { return !m_rows.empty() && m_rows.front().kind == ShrDbStatementKind::insert; }
    bool mayStandBeside(const RFWaitingRow& last, const RFWaitingRow& row) const;
    bool mayGoTogether(ShrDbStatementKind kind);
    bool hasUniqueKey() const;
    bool writeTogether(const std::vector<RFWaitingRow>& rows);
    bool insert(Group rows);
    bool insertTogether(std::u16string sql, std::span<const ShrDbBind> values, Group rows);
    void appendRow(std::u16string& sql, std::vector<ShrDbBind>& values, const RFRowStatement& row,
                   const std::vector<int>& columns) const;
    std::u16string insertOfLists(const RFWaitingRow& row);
    bool change(Group rows);
    bool note(const ShrDbOutcome& outcome);

    RFUpdateWork& m_work;
    std::vector<RFWaitingRow> m_rows;
    std::optional<std::vector<ShrDbListedColumn>> m_listed; // asked once
    size_t m_characters = 0;                                // of their texts
    struct Made {
        RFUpdatedRow row;
        int column;
        RFValue value;
    };
    std::vector<Made> m_made;   // to be taken once all of the waiting rows are written
    ShrDbOutcome m_failure;     // of the last rows that were written together
    bool m_goesSmoothly = true; // false after a failure: the cause is likely to be the same for other rows
    std::optional<bool> m_keepsAllChanges, m_hasUniqueKey; // properties of the table, asked once
};
