// Finds the tables whose rows appear in only one line of a joined select, so that their amounts can be added up. In a
// join of orders and items, an order appears in the line of each item, and its freight would be counted several times.
// An item determines its order, by the order's key, but an order does not determine one item.
#pragma once

#include "rf/gen/pages/values/relation.h"
#include "runtime/database/select/select.h"

#include <functional>

struct RFColumnPlace {
    size_t table = 0;
    std::optional<size_t> column; // nothing: the table's columns are unknown
    bool operator==(const RFColumnPlace&) const = default;
};
// The place of a node that is a column of the select's own tables.
using RFFindPlace = std::function<std::optional<RFColumnPlace>(int node)>;

class RFLines {
public:
    RFLines(const ShrSqlTree&, const ShrSqlSelect&, std::span<const RFRelation* const> tables, const RFFindPlace&);

    // Whether each row of the table appears in only one line. `counts` marks the tables whose columns make lines
    // differ.
    bool hasOnce(size_t table, const std::vector<bool>& counts) const;

private:
    struct Equal {
        size_t column = 0;
        std::vector<size_t> by;    // tables whose rows determine the value; none: it is the same in all lines
        size_t begin = 0, end = 0; // tables that an outer join may leave empty, where the condition does not hold
        bool isMutual = false;     // a full join: the tables of the other side may be empty, too
    };

    void addConditions(int condition, const ShrSqlJoin*);
    void addShared(const ShrSqlJoin&);
    void add(const RFColumnPlace&, std::vector<size_t> by, const ShrSqlJoin*);
    std::optional<std::vector<size_t>> tablesIn(int node) const; // nothing: unknown
    bool tells(const std::vector<bool>& told, size_t table, size_t from) const;

    const ShrSqlTree& m_tree;
    const std::span<const RFRelation* const> m_tables;
    const RFFindPlace& m_find;
    std::vector<std::vector<Equal>> m_equals; // by table
};
