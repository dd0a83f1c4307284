// What a table of a select gives: a table of the database, a view, or a select that stands in the place of one.
#pragma once

#include "runtime/database/describe/table_columns.h"

#include <optional>
#include <unordered_map>

// What adding up the values of a column would say.
enum class RFAddend : uint8_t {
    nothing,  // null or 0: stands beside anything
    constant, // that somebody has written into the select
    key,      // names something
    measure,  // of a row, such as a price: the average says something
    amount,   // of a row: adds up
    sum,      // of several rows: adds up
    repeated, // an amount, but lines of the select may have it several times, or not at all
    figure,   // of several rows, such as an average or a rank: nothing says anything
};

struct RFSelectValue {
    RFAddend addend = RFAddend::figure;
    ShrDbHeld held = ShrDbHeld::unknown;
    bool isAggregate = false;
    bool isCalculated = false; // multiplied, divided or averaged: it has decimals that say little
    bool isPlain = false;      // a column, as some table has it
    std::u16string doubt;      // why it is not added up, where people might expect it
};

class RFRelation {
public:
    struct Column {
        std::u16string name;
        RFSelectValue value;
    };
    using Key = std::vector<size_t>; // columns; each value stands in one row alone

    void add(std::u16string name, RFSelectValue value);
    std::optional<size_t> find(std::u16string_view name) const; // in any case
    const std::vector<Column>& columns() const { return m_columns; }

    std::vector<Key> keys; // one without columns: there is one row
    bool isWhole = false;  // it has no other columns than these
    std::u16string doubt;  // of one that nobody knows: why

private:
    std::vector<Column> m_columns;
    std::unordered_map<std::u16string, size_t> m_places; // by the name in small letters
};
