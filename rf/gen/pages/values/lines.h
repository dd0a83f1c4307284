// Which rows stand in one line each of a select. An order stands in the line of each of its items, and its freight
// would be counted as often: a row of the items tells its order, by the order's key, but no order tells its item.
#pragma once

#include "rf/gen/pages/values/relation.h"
#include "runtime/database/select/select.h"

#include <functional>

struct RFColumnPlace {
    size_t table = 0;
    std::optional<size_t> column; // nothing: of a table whose columns nobody knows
    bool operator==(const RFColumnPlace&) const = default;
};
// Of a node that is a column of the select's own tables.
using RFFindPlace = std::function<std::optional<RFColumnPlace>(int node)>;

class RFLines {
public:
    RFLines(const ShrSqlTree&, const ShrSqlSelect&, std::span<const RFRelation* const> tables, const RFFindPlace&);

    // Whether no row of the table stands in two lines, as far as the lines differ in columns of the others that count.
    bool hasOnce(size_t table, const std::vector<bool>& counts) const;

private:
    struct Equal {
        size_t column = 0;
        std::vector<size_t> by;    // tables whose rows tell it; none: it is the same in all lines
        size_t begin = 0, end = 0; // tables that may be missing: where they are, nothing is equal
        bool isMutual = false;     // likewise those that they are joined with
    };

    void addConditions(int condition, const ShrSqlJoin*);
    void addShared(const ShrSqlJoin&);
    void add(const RFColumnPlace&, std::vector<size_t> by, const ShrSqlJoin*);
    std::optional<std::vector<size_t>> tablesIn(int node) const; // nothing: nobody can tell
    bool tells(const std::vector<bool>& told, size_t table, size_t from) const;

    const ShrSqlTree& m_tree;
    const std::span<const RFRelation* const> m_tables;
    const RFFindPlace& m_find;
    std::vector<std::vector<Equal>> m_equals; // by the table that they tell of
};
