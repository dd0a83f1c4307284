// The meaning of a select's values: whether they can be added up, and their types. It follows from the parsed select
// and the database's catalogue.
#pragma once

#include "rf/gen/pages/values/catalogue.h"
#include "rf/gen/pages/values/lines.h"
#include "runtime/database/select/select.h"

// The last part of a qualified name, without quotes.
std::u16string rfStoredName(std::u16string_view written);
// The meaning of a column, guessed from its name.
RFAddend rfAddendCalled(std::u16string_view name);
// Combines the meanings of values of one column in a "union", or of alternatives in one expression.
RFAddend rfEither(RFAddend, RFAddend);
ShrDbHeld rfEither(ShrDbHeld, ShrDbHeld);
ShrDbHeld rfHeldAs(const ShrDbColumnType*); // null: a type that only the database knows
ShrDbTaken rfTakenByType(std::u16string_view written, std::u16string_view product); // "int[]" of a cast

class RFSelectValues {
public:
    RFSelectValues(RFCatalogue&, std::u16string_view sql);
    RFSelectValues(const RFSelectValues&) = delete;

    const ShrSqlTree& tree() const { return m_tree; }
    const RFRelation& result() { return relationOf(m_tree.top); }
    const RFSelectValue& valueOf(int node) const { return m_values[size_t(node)]; } // in any select of the tree
    // The expressions in nested selects whose values a column shows, or a select that stands for a value.
    std::vector<int> behind(int node) const;

private:
    struct Place { // of a column
        int select = -1;
        RFColumnPlace column;
        bool operator==(const Place&) const = default;
    };
    struct Shown { // among the columns of a select
        int node = -1;
        std::optional<RFColumnPlace> place;
    };
    struct Scope { // of a select
        enum { unread, reading, read } state = unread;
        std::vector<int> nodes;
        std::vector<const RFRelation*> tables;
        std::unordered_map<std::u16string, int> named; // nodes by their alias in lower case
        std::optional<RFLines> joined;                 // before "group by" and "distinct"
        bool givesSets = false;                        // a function among its columns may give several lines
        std::vector<bool> standOnce;                   // by table: each row appears in only one line
        std::vector<Shown> shown;
        RFRelation lines, result; // of this select, and with all selects of the "union"
    };

    Scope& scopeOf(int select) { return m_scopes[size_t(select)]; }
    const ShrSqlNode& nodeAt(int node) const { return m_tree.nodes[size_t(node)]; }

    const RFRelation& relationOf(int query);
    const RFRelation& linesOf(int select);
    void findNames(int select);
    void findLines(int select);
    bool marksRows(const ShrSqlNode&) const;
    void writeResult(int select);
    bool givesSets(int select) const;
    void findRequirements(int select);
    std::vector<RFRelation::Key> keysOf(int select) const;

    std::optional<Place> find(int select, std::u16string_view name) const;
    std::optional<RFColumnPlace> ownPlace(int select, int node) const;
    int meant(int select, int node) const; // resolves a column's number or alias in "group by"

    // evaluate.cpp
    RFSelectValue evaluate(int select, int node);
    RFSelectValue ofColumn(int select, int node);
    RFSelectValue ofTable(int select, const RFColumnPlace&, std::u16string_view name);
    RFSelectValue ofOperation(const ShrSqlNode&) const;
    ShrDbHeld heldBy(const ShrSqlNode& operation, ShrDbHeld a, ShrDbHeld b) const;
    RFSelectValue ofCall(int select, const ShrSqlNode&) const;
    std::u16string doubtOfSum(int select, const ShrSqlNode&) const;
    RFSelectValue ofQuery(int select, int query);

    RFCatalogue& m_catalogue;
    const std::u16string m_sql;
    const ShrSqlTree m_tree;
    std::vector<Scope> m_scopes;
    std::vector<RFSelectValue> m_values;        // by node
    std::vector<std::optional<Place>> m_places; // by node; only columns have one
};
