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
    std::u16string sql;
    std::vector<ShrDbBind> values;
};

class RFWaitingRows {
public:
    explicit RFWaitingRows(RFUpdateWork& work) : m_work(work) {}

    // Writes a single row, with the handling of a statement that finds no row.
    std::function<RFUpdateFailure(const RFWaitingRow&)> writeAlone;

    bool takes(const RFUpdatedRow& row, ShrDbStatementKind kind, const RFRowStatement& statement) const;
    RFUpdateFailure add(RFWaitingRow row, const std::vector<int>& writtenColumns);
    // To be called before any other statement uses the table.
    RFUpdateFailure writeAll();

private:
    using Group = std::span<const RFWaitingRow* const>; // with the same statement

    bool mayStandBeside(const RFWaitingRow& last, const RFWaitingRow& row) const;
    bool mayGoTogether(ShrDbStatementKind kind);
    bool hasUniqueKey() const;
    bool writeTogether(const std::vector<RFWaitingRow>& rows);
    bool insert(Group rows);
    bool insertTogether(const std::u16string& sql, std::span<const ShrDbBind> values, size_t rows);
    std::u16string insertOfLists(const RFWaitingRow& row);
    bool change(Group rows);
    bool note(const ShrDbOutcome& outcome);

    RFUpdateWork& m_work;
    std::vector<RFWaitingRow> m_rows;
    std::vector<int> m_columns;                             // written by the statement of the waiting rows
    std::optional<std::vector<ShrDbListedColumn>> m_listed; // asked once
    size_t m_characters = 0;                                // of their texts
    ShrDbOutcome m_failure;                                 // of the last rows that were written together
    bool m_goesSmoothly = true; // false after a failure: the cause is likely to be the same for other rows
    std::optional<bool> m_keepsAllChanges, m_hasUniqueKey; // properties of the table, asked once
};
