// What a select says. It is read once, into a small tree, which totals, arguments, sorts and groups ask. Only who
// changes its text looks for words there (sql_text.h).
//
// The reader knows no whole grammar, and judges nothing. What it does not understand says so (`unknown`,
// `isUnderstood`), and nobody may conclude anything from it. Whatever stands in a select, reading it takes no longer
// than its length, and nothing calls itself without a limit.
#pragma once

#include <string_view>
#include <utility>
#include <vector>

// A part of an expression. Parentheses have gone, and comments.
struct ShrSqlNode {
    enum class Kind : uint8_t {
        unknown,
        column,    // by its name as it is written, like "o.freight"
        everyone,  // "*", and "o.*"
        number,    //
        text,      //
        null,      //
        argument,  // ":name"
        operation, // by its sign, or its word in small letters: "+", "and", "in" also of "not in"; "-" may have one
                   // operand
        call,      // of a function, by its name as it is written
        cast,      // its name is the type
        choice,    // "case", of the values that it may give
        list,      // "(1, 2)"
        query,     // a select in parentheses
    };
    Kind kind = Kind::unknown;
    std::u16string_view name;
    std::vector<int> operands;                  // their numbers: they stand before this one
    int query = -1;                             // the number of that select
    int select = -1;                            // the one that it stands in
    bool isDistinct = false;                    // "count(distinct town)"
    bool isWindow = false;                      // "sum(amount) over (...)"
    bool isIn(std::u16string_view words) const; // its name, in any case, among words in small letters between blanks
};

struct ShrSqlColumn {
    int value = -1;           // a node
    std::u16string_view name; // that the select gives it; empty: it has that of its column
    std::u16string_view text; // what computes it
};

struct ShrSqlTable {
    std::u16string_view name;  // as it is written; empty for a query, and for what nobody knows, such as a function
    std::u16string_view alias; // as it is written
    int query = -1;            // that it stands for: in parentheses, or by a name that a "with" gives
    int itself = -1;           // the query that it stands in and whose lines it has, in a "with recursive"
    std::vector<std::u16string_view> columns; // their names, where the alias gives some
};

struct ShrSqlJoin {
    enum class Keeps : uint8_t { partners, left, right, all }; // also rows without a partner
    Keeps keeps = Keeps::partners;
    size_t left = 0, right = 0, end = 0;      // the tables from left on are joined with those from right on
    int condition = -1;                       // a node
    std::vector<std::u16string_view> sharing; // "using (...)"
    bool isNatural = false;
};

struct ShrSqlOrder { // one key of an "order by"
    int value = -1;  // a node
    std::u16string_view text;
    bool isDescending = false;
};

struct ShrSqlSelect {
    bool isUnderstood = true;
    std::vector<ShrSqlColumn> columns;
    std::vector<ShrSqlTable> tables;
    std::vector<ShrSqlJoin> joins;
    int where = -1;
    std::vector<int> groups; // "group by"
    bool isGrouped = false;
    bool hasSubtotals = false;       // "rollup" and its like
    bool isDistinct = false;         // by that word, or since "union" leaves one of all lines that are alike
    std::vector<ShrSqlOrder> orders; // also of all that "union" puts below it
    int outer = -1;                  // the select that it stands in, whose tables it may name
    int next = -1;                   // the one that "union" or its like puts below it
    std::vector<std::u16string_view> columnNames; // that "with", or the definition of a view, gives
};

struct ShrSqlTree {
    std::vector<ShrSqlNode> nodes;
    std::vector<ShrSqlSelect> selects;
    int top = -1; // the select of the text itself; there always is one
};

// Of a select, or of the statement that created a view. The tree points into the text.
ShrSqlTree ShrSqlRead(std::u16string_view sql);

// The nodes that "and" joins to a condition: all of them must hold.
std::vector<int> ShrSqlConditions(const ShrSqlTree&, int condition);
// The pairs of nodes that are equal wherever the condition holds, such as "o.id" and "i.order_id".
std::vector<std::pair<int, int>> ShrSqlEquals(const ShrSqlTree&, int condition);
