// By which columns a row is found again in the database. Updates, reselects and web pages ask here, so that they mean
// the same row.
#pragma once

#include "rf/engine/rows/store/column_table.h"

// An update may write the column. The database alone makes the version of a row.
bool rfIsWritable(const RFColumnDef&);
bool rfIsKey(const RFColumnDef&);

class RFRowIdentity {
public:
    // What an update looks at besides the key, as "updatewhere" numbers it.
    enum class Compared : int16_t { none, updatable, changed, last = changed };

    explicit RFRowIdentity(const RFColumnTable& table);

    std::vector<int> keys;
    int version = 0; // a column that the database changes with every change of its row; 0: none

    // What was retrieved in the column has to be there still: in a key always, elsewhere when an update compares it.
    bool isFoundBy(const RFRow& row, int column) const;
    // Not when the row came from another copy of the report: versions do not travel.
    bool knowsVersion(const RFRow& row) const { return version != 0 && !row.original(version).isNull(); }
    // An update looks at more than the key.
    bool comparesValues() const { return m_compared != Compared::none; }
    // The columns that it compares then: all in one list, or each that may be changed in a list of its own.
    std::vector<std::vector<int>> comparedColumns() const;

private:
    bool mayBeCompared(int column) const;

    const RFColumnTable& m_table;
    Compared m_compared = Compared::none;
};
