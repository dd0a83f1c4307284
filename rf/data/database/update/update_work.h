// What the parts of an update share while it runs.
#pragma once

#include "rf/data/database/retrieve/result_columns.h"
#include "rf/data/database/update/earlier_save.h"
#include "rf/data/database/update/statement_runner.h"
#include "rf/data/database/update/stored_receipts.h"
#include "rf/data/database/update/waiting_rows.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/given_item.h"

#include <deque>
#include <set>
#include <unordered_set>

// Notes what an update changes in the rows of the report, so that it can be undone when the update fails.
class RFUpdateJournal {
public:
    void markWritten(const RFUpdatedRow& row) {
        row.row().flags.set(RFRowFlag::written);
        m_written.push_back(&row.row());
    }
    // Replaces an item by the value that the database has stored. The retrieved value is kept until the update has
    // succeeded.
    void replace(const RFUpdatedRow& row, int column, const RFValueView& value) {
        const bool hadOriginal = row.row().isNew() || row.row().hasOriginal(column);
        const RFItem item = row.row().item(column);
        m_replaced.push_back(
            {row, column, row.now(column), item.isNull() ? rfNullKindOf(item) : RFNullKind::given, hadOriginal});
        row.buffer.setItemWhileSaved(row.index, column, value);
    }
    // The database has this new row already.
    void noteFound(const RFUpdatedRow& row) { m_found.push_back(row); }
    bool hasReplaced() const { return !m_replaced.empty(); }
    const std::deque<RFRow*>& written() const { return m_written; }

    // Restores the rows, so that the next attempt starts from the same state.
    void undo() {
        for (auto item = m_replaced.rbegin(); item != m_replaced.rend(); ++item) {
            item->row.buffer.SetItem(item->row.index, item->column, item->before);
            if (item->before.isNull())
                item->row.row().item(item->column) = rfNullItem(item->nullKind);
            if (!item->hadOriginal)
                item->row.buffer.dropOriginal(item->row.index, item->column);
        }
        m_replaced.clear();
        // Who deletes such a row before it counts as saved deletes none in the database.
        for (const RFUpdatedRow& row : std::exchange(m_found, {}))
            row.buffer.setOriginals(row.index, {});
        for (RFRow* row : std::exchange(m_written, {}))
            row->flags.set(RFRowFlag::written, false);
    }
    // Keeps the journal for a host's transaction, which may still be rolled back.
    void noteIn(RFWrittenRows::Save& save) const {
        for (const RFRow* row : m_written)
            save.rows[row->id].reset();
        for (const Replaced& item : m_replaced)
            save.made.push_back({item.row.row().id, item.column, item.before, item.nullKind, item.hadOriginal,
                                 RFValue(item.row.now(item.column))});
    }

private:
    struct Replaced {
        RFUpdatedRow row;
        int column;
        RFValue before;
        RFNullKind nullKind;
        bool hadOriginal;
    };
    std::deque<RFRow*> m_written; // a deque, because it may hold all rows and must not be copied when it grows
    std::deque<Replaced> m_replaced;
    std::deque<RFUpdatedRow> m_found;
};

struct RFUpdateWork {
    RFUpdateWork(RFRowframe& report, CVTransaction& transaction, const RFWrittenRows::Target& target)
        : report(report), table(*report.table), columns(*report.instance.columns), transaction(transaction),
          stored(report, transaction), builder(table, columns, stored, transaction.rules),
          runner(transaction, keptBy(report)), waiting(*this), piece(transaction.piece()),
          earlier(columns, target, piece) {}

    static RFKeptStatements* keptBy(const RFRowframe& report) {
        RFSavesForWindow* const saves = report.instance.states.find<RFSavesForWindow>();
        return saves ? &saves->statements : nullptr;
    }

    RFStatementRunner::Found find(const RFRowStatement& select, const std::vector<int>& columns) {
        return runner.find(select.sql, select.values, rfWantedFor(this->columns, columns));
    }

    // Reads the row with this key as the database has it now.
    RFStatementRunner::Found findNow(const RFUpdatedRow& row, RFValueVersion version, const std::vector<int>& columns) {
        RFRowStatement select = builder.selectByKey(row, version, builder.fields(columns));
        if (select.sql.empty())
            return {};
        select.sql.append(u" ").append(stored.lockToReadNow());
        return find(select, columns);
    }

    RFRowframe& report;
    const RFTable& table;
    RFColumnTable& columns;
    CVTransaction& transaction;
    RFStoredColumns stored;
    const RFStatementBuilder builder;
    RFStatementRunner runner;
    RFWaitingRows waiting;
    RFUpdateJournal journal;
    const ShrDbKeptPiece piece;
    const RFEarlierSave earlier;
    std::unique_ptr<RFStoredReceipts> receipts;   // of rows that others have sent, where the database keeps them
    std::unordered_set<int32_t> leftOut;          // the ids of rows that stay unsaved
    std::unordered_set<int32_t> alreadyThere;     // the ids of rows whose changes the database has already
    std::set<std::pair<int32_t, int>> savedBlobs; // changed ones that it has had, by the row's id and column
};
