// Which columns of joined tables can be added up. An order stands in the line of each of its items, and its freight
// would be counted as often.
#pragma once

#include "runtime/database/sql_writer.h"
#include "runtime/database/transaction.h"

class RFJoinedTables {
public:
    RFJoinedTables(CVTransaction&, std::u16string_view select);

    // Whether the table of this column, such as "o.freight", has a row of its own in each line: no row stands in two.
    bool standsOnce(std::u16string_view column) const;

private:
    struct Table {
        std::u16string name, alias;
        std::vector<std::u16string> key, columns;
        bool standsOnce = false;
    };
    struct Column {
        const Table* table = nullptr; // null: nobody knows
        std::u16string name;
    };
    using Equals = std::vector<std::pair<Column, Column>>;

    Column find(std::u16string_view column) const;
    Equals findEquals(std::u16string_view select) const;
    bool tellsAll(const Table&, const Equals&) const;

    std::vector<Table> m_tables;
};
