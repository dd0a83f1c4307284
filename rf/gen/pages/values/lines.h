// Finds the tables whose rows appear in only one line of a joined select, so that their amounts can be added up. In a
// join of orders and items, an order appears in the line of each item, and its freight would be counted several times.
// An item determines its order, by the order's key, but an order does not determine one item. Whatever is no proof of
// that counts for nothing.
#pragma once

#include "rf/gen/pages/values/relation.h"
#include "runtime/database/select/select.h"

#include <functional>

struct RFColumnPlace {
    size_t table = 0;
    std::optional<size_t> column; // nothing: the table's columns are unknown
    bool operator==(const RFColumnPlace&) const = default;
};
std::vector<size_t> rfTablesOf(const std::vector<RFColumnPlace>&);
// Whether it gives one value, which depends on its operands alone.
bool rfIsKnownFunction(const ShrSqlNode& call);
// The place of a node that is a column of the select's own tables.
using RFFindPlace = std::function<std::optional<RFColumnPlace>(int node)>;

class RFLines {
public:
    RFLines(const ShrSqlTree&, const ShrSqlSelect&, std::span<const RFRelation* const> tables, RFFindPlace);

    // Whether these rows, one of each table, appear together in only one line. `counts` marks the tables whose columns
    // make lines differ.
    bool haveOnce(const std::vector<size_t>& tables, const std::vector<bool>& counts) const;
    std::vector<RFColumnPlace> placesIn(int node) const; // the columns that the expression names

private:
    struct Equal {
        size_t column = 0;
        std::vector<size_t> by;    // tables whose rows determine the value; none: it is the same in all lines
        size_t begin = 0, end = 0; // tables that an outer join may leave empty, where the condition does not hold
        bool isMutual = false;     // a full join: the tables of the other side may be empty, too
    };

    void addConditions(int condition, const ShrSqlJoin*);
    bool isDetermined(int node) const;
    bool isLooser(const RFColumnPlace&, const RFColumnPlace& other) const;
    bool isLooser(const RFColumnPlace&, int other) const;
    void addShared(const ShrSqlJoin&);
    void add(const RFColumnPlace&, std::vector<size_t> by, const ShrSqlJoin*);
    bool tells(const std::vector<bool>& told, size_t table, const std::vector<size_t>& from) const;

    const ShrSqlTree& m_tree;
    const std::span<const RFRelation* const> m_tables;
    const RFFindPlace m_find;
    std::vector<std::vector<Equal>> m_equals; // by table
};
