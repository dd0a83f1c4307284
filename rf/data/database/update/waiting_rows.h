// Rows of an update wait here for others, so that a server gets many at a time. When not all of them can be written
// just like that, they are taken back and written one by one, as if none had waited.
#pragma once

#include "rf/data/database/update/statement_runner.h"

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

    // Who writes a row alone knows what to do when its statement finds none.
    std::function<RFUpdateFailure(const RFWaitingRow&)> writeAlone;

    bool takes(const RFUpdatedRow& row, ShrDbStatementKind kind, const RFRowStatement& statement) const;
    RFUpdateFailure add(RFWaitingRow row);
    // To be called before anything else looks at the table.
    RFUpdateFailure writeAll();

private:
    using Group = std::span<const RFWaitingRow* const>; // with the same statement

    bool mayStandBeside(const RFWaitingRow& last, const RFWaitingRow& row) const;
    bool mayGoTogether(ShrDbStatementKind kind);
    bool hasUniqueKey() const;
    bool writeTogether(const std::vector<RFWaitingRow>& rows);
    bool insert(Group rows);
    bool change(Group rows);
    bool note(const ShrDbOutcome& outcome);

    RFUpdateWork& m_work;
    std::vector<RFWaitingRow> m_rows;
    size_t m_characters = 0;    // of their texts
    ShrDbOutcome m_failure;     // of those that went together
    bool m_goesSmoothly = true; // what kept some rows from going together is likely to keep others
    std::optional<bool> m_keepsAllChanges, m_hasUniqueKey; // the table, once that was asked
};
