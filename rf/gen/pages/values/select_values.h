// What the values of a select are: whether they add up, and what they are compared with. Its tree says what computes
// them, and the database's catalogue what the tables hold.
#pragma once

#include "rf/gen/pages/values/catalogue.h"
#include "rf/gen/pages/values/lines.h"
#include "runtime/database/select/select.h"

// The last part of a name as tables have it.
std::u16string rfStoredName(std::u16string_view written);
// What a plain column of that name is, as far as names tell.
RFAddend rfAddendCalled(std::u16string_view name);
// Of values that stand one below the other, or one for another.
RFAddend rfEither(RFAddend, RFAddend);
ShrDbHeld rfEither(ShrDbHeld, ShrDbHeld);

class RFSelectValues {
public:
    RFSelectValues(RFCatalogue&, std::u16string_view sql);
    RFSelectValues(const RFSelectValues&) = delete;

    const ShrSqlTree& tree() const { return m_tree; }
    const RFRelation& result() { return relationOf(m_tree.top); }
    const RFSelectValue& valueOf(int node) const { return m_values[size_t(node)]; } // wherever it stands

private:
    struct Scope { // of a select
        enum { unread, reading, read } state = unread;
        std::vector<int> nodes;
        std::vector<const RFRelation*> tables;
        std::unordered_map<std::u16string, int> named; // nodes by the names that the select gives, in small letters
        std::vector<bool> standOnce;                   // each row in one line
        RFRelation lines, result;                      // its own, and with those that "union" puts below
    };
    struct Place { // of a column
        int select = -1;
        RFColumnPlace column;
        bool operator==(const Place&) const = default;
    };
    struct Shown { // among the columns of a select
        int node = -1;
        std::optional<RFColumnPlace> place;
    };

    Scope& scopeOf(int select) { return m_scopes[size_t(select)]; }
    const ShrSqlNode& nodeAt(int node) const { return m_tree.nodes[size_t(node)]; }

    const RFRelation& relationOf(int query);
    const RFRelation& linesOf(int select);
    void findNames(int select);
    void findLines(int select);
    void writeResult(int select);
    std::vector<RFRelation::Key> keysOf(int select, std::span<const Shown> shown) const;

    std::optional<Place> find(int select, std::u16string_view name) const;
    std::optional<RFColumnPlace> ownPlace(int select, int node) const;
    int meant(int select, int node) const; // by a number or a name in "group by"

    // evaluate.cpp
    RFSelectValue evaluate(int select, int node);
    RFSelectValue ofColumn(int select, int node);
    RFSelectValue ofTable(int select, const RFColumnPlace&, std::u16string_view name);
    RFSelectValue ofOperation(const ShrSqlNode&) const;
    RFSelectValue ofCall(int select, const ShrSqlNode&) const;
    RFSelectValue ofQuery(int select, int query);

    RFCatalogue& m_catalogue;
    const std::u16string m_sql;
    const ShrSqlTree m_tree;
    std::vector<Scope> m_scopes;
    std::vector<RFSelectValue> m_values;        // by node
    std::vector<std::optional<Place>> m_places; // likewise, of columns
};
