// Makes the statements that write one row, and those that find it again. Rows and what is known of their table go in,
// text and values come out: no database is needed for it.
#pragma once

#include "rf/data/database/update/stored_columns.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/rows/store/row_identity.h"

// A row by its place in one of the buffers.
struct RFUpdatedRow {
    RFDataBuffer& buffer;
    int index;
    RFRow& row() const { return buffer.row(index); }
    RFValueView now(int column) const { return buffer.item(index, column); }
    RFValueView before(int column) const { return buffer.item(index, column, true); } // as it was retrieved
    RFValueView value(int column, RFValueVersion version) const {
        return buffer.item(index, column, version == RFValueVersion::original);
    }
};

struct RFRowStatement {
    std::u16string sql;
    std::vector<ShrDbBind> values = {};
    std::u16string obstacle = {};  // why it cannot run
    std::vector<int> written = {}; // columns that get a value
    std::vector<int> emptied = {}; // those where null stands for an empty text, or the other way round
    std::vector<int> made = {};    // of an INSERT: those that the database fills in, and whose values it has to tell
};

class RFStatementBuilder {
public:
    // ByMeaning: compares the key, and of the other columns only those whose values have one spelling.
    using Match = RFStoredColumns::Match;

    RFStatementBuilder(const RFTable& table, const RFColumnTable& columns, RFStoredColumns& stored,
                       const ShrDbRules& rules)
        : identity(columns), m_table(table), m_columns(columns), m_stored(stored), m_rules(rules) {}

    // An INSERT, UPDATE or DELETE. Without a text when there is nothing to write: blobs have statements of their own.
    RFRowStatement change(ShrDbStatementKind kind, const RFUpdatedRow& row, Match match = Match::exact) const;
    // Locks the row as it was retrieved.
    RFRowStatement selectBefore(const RFUpdatedRow& row, std::u16string_view fields) const;
    // Selects the row with the key, whatever its other values are. The text is empty when there is no key.
    RFRowStatement selectByKey(const RFUpdatedRow& row, RFValueVersion version, std::u16string_view fields) const;
    std::u16string fields(const std::vector<int>& columns) const;

    // Whether the key has another value than before. Setting it to its former value does not count.
    bool hasOtherKey(const RFUpdatedRow& row) const;
    // A row with another key is deleted and inserted again, unless the table changes keys in place.
    bool isMoved(const RFUpdatedRow& row) const;
    // A key with a new value that no statement would write; 0 when there is none.
    int lostKey(const RFUpdatedRow& row) const;
    bool isInsertable(int column) const; // not for identity columns and columns that no update writes
    bool isInserted(const RFUpdatedRow& row, int column) const; // also for keys of imported rows
    bool mayBeStoredOtherwise(const RFUpdatedRow& row, int column) const;

    const RFRowIdentity identity;

private:
    RFRowStatement remove(const RFUpdatedRow& row, Match match) const;
    RFRowStatement update(const RFUpdatedRow& row, Match match) const;
    RFRowStatement insert(const RFUpdatedRow& row) const;
    RFRowStatement begin(std::u16string_view verb) const;
    void appendNow(RFRowStatement& statement, const RFUpdatedRow& row, int column) const;
    void appendWhere(RFRowStatement& statement, const RFUpdatedRow& row, Match match) const;
    bool isChanged(const RFUpdatedRow& row, int column) const;
    bool isLeftOut(const RFUpdatedRow& row, int column) const;
    bool meansEmptyText(const RFUpdatedRow& row, int column) const;
    void checkEmptyInsert(RFRowStatement& statement, const RFUpdatedRow& row) const;
    std::vector<int> madeByDatabase(const RFUpdatedRow& row, const std::vector<int>& written) const;

    const RFTable& m_table;
    const RFColumnTable& m_columns;
    RFStoredColumns& m_stored;
    const ShrDbRules m_rules;
    // The columns of the last INSERT are kept, because rows that are added together mostly have the same.
    mutable std::vector<int> m_insertedColumns;
    mutable std::u16string m_insertedFields;
};
