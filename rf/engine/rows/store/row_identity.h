// By which columns a row is found again in the database. Updates, reselects and web pages ask here, so that they mean
// the same row.
#pragma once

#include "rf/engine/rows/store/column_table.h"

struct RFSelectedColumns;

// Whether an update may write the column. The version of a row is written by the database alone.
bool rfIsWritable(const RFColumnDef&);
bool rfIsKey(const RFColumnDef&);

class RFRowIdentity {
public:
    // What an update looks at besides the key, as "updatewhere" numbers it.
    enum class Compared : int16_t { none, updatable, changed, last = changed };

    explicit RFRowIdentity(const RFColumnTable& table);

    std::vector<int> keys;
    int version = 0; // a column that the database changes with every change of its row; 0: none

    // Whether the row is only found when the database still has the retrieved value of the column. That is so for a key
    // always, for other columns when an update compares them.
    bool isFoundBy(const RFRow& row, int column) const;
    // False for a row that came from another copy of the report: versions are not sent.
    bool knowsVersion(const RFRow& row) const { return version != 0 && !row.original(version).isNull(); }
    // Whether an update compares other columns besides the key.
    bool comparesValues() const { return m_compared != Compared::none; }
    bool comparesUnchanged() const { return m_compared == Compared::updatable; }
    // The columns that an update compares besides the key: all in one list, or each in a list of its own when only
    // changed ones are compared.
    std::vector<std::vector<int>> comparedColumns() const;

private:
    bool mayBeCompared(int column) const;

    const RFColumnTable& m_table;
    mutable const RFSelectedColumns* m_selected = nullptr; // once somebody has asked
    Compared m_compared = Compared::none;
};
