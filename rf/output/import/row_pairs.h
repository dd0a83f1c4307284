// Which rows of a file a table has already. Both sides are accounted for: first the rows that are the same find each
// other, and then what is left over here and there, for somebody may have changed a row since it was saved.
#pragma once

#include "rf/data/database/update/stored_columns.h"

#include <map>
#include <span>
#include <vector>

class RFRowPairs {
public:
    RFRowPairs(const RFColumnTable& table, RFStoredColumns& stored, std::span<const int> rows, int day);

    const std::vector<int>& columns() const { return m_columns; } // that the file fills
    const std::vector<int>& keys() const { return m_keys; }       // where each row has its own: it tells the row alone
    bool areAllFound() const { return m_rows.empty() && m_awaited.empty(); }

    // A row of the table, or of an earlier file, with its values in the order of the columns.
    void meet(const std::vector<RFValueView>& row);
    void pairTheRest();

    std::vector<int> same;    // in their order; by key, those with other values, too
    std::vector<int> changed; // of these
    std::vector<int> alike;   // others, which somebody may have changed
    bool hasOthers = false;   // the table has more rows of these days, or some of the others have little in common

private:
    static constexpr int kNone = -1;
    using Values = std::vector<RFValue>;
    struct IsLess {
        bool operator()(const Values& a, const Values& b) const;
    };
    using IsCompared = std::vector<bool>; // by column

    RFValueView valueOf(int row, size_t column) const;
    bool isText(size_t column) const { return rfIsText(m_table.columns[size_t(m_columns[column])].type); }
    bool isSame(int row, const std::vector<RFValueView>& other);
    template <typename ValueOf>
    Values valuesOf(const IsCompared& isCompared, ValueOf valueOf) const;
    void pairBy(const IsCompared& isCompared, int latest = kNone); // a row that has the last day of those to pair
    void pairOfKnownDays();
    void awaitRows();

    const RFColumnTable& m_table;
    RFStoredColumns& m_stored;
    std::vector<int> m_rows; // of the file, until the first one of the table comes
    std::vector<int> m_columns, m_keys;
    IsCompared m_inAll; // the key, or else the day and all that each row has but texts
    size_t m_day;       // in the columns; without one, equal numbers say nothing
    std::multimap<Values, int, IsLess> m_awaited;
    std::vector<Values> m_others; // rows of the table that are none of the file
};
