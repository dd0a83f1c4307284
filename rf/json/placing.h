// Finds the column for each value of a JSON row. The result is reused as long as the members have the same names as in
// the row before.
#pragma once

#include "rf/engine/rows/store/column_table.h"
#include "runtime/json_parser.h"

#include <span>

// Counted from 1; below that they are not given.
struct RFJsonColumnRange {
    int first = -1, last = -1; // of a row's values
    int target = -1;           // the column of the first one
};

class RFJsonPlacing {
public:
    // Values go to the columns that a retrieve fills, in order. Any other column takes only a value of its own name.
    static RFJsonPlacing byPosition(const RFColumnTable&, const RFJsonColumnRange& = {});
    // The same, in the order that the "index" of the meta columns gives to their names.
    static RFJsonPlacing byMetaIndex(const RFColumnTable&, const RFJsonColumnRange&, const JsonNode& metaColumns);
    static RFJsonPlacing byName(const RFColumnTable&);

    struct Cell {
        int column;
        std::u16string_view name; // for messages
        size_t member;            // its position in the row
        const JsonNode* value = nullptr;
    };
    // In the order of the columns. They last until the next row.
    std::span<const Cell> cellsOf(const JsonNode& row);

private:
    RFJsonPlacing(const RFColumnTable& table, const RFJsonColumnRange& range) : m_table(&table), m_range(range) {}

    // An element of an array has no name, which is a text whose data() is null.
    std::vector<Cell> inOrder(std::span<const std::u16string_view> names) const;
    std::vector<Cell> wantedOf(const JsonNode& row) const;
    bool takeMembers(const JsonNode& row);

    const RFColumnTable* m_table;
    RFJsonColumnRange m_range;
    std::optional<std::vector<Cell>> m_wanted; // when values are looked up by their names

    // Of the last row
    std::vector<const JsonNode*> m_members;
    std::vector<std::u16string_view> m_names;
    std::vector<Cell> m_cells;
};
