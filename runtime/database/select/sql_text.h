// Finding one's way in the text of a select that is to be changed. Quoted texts, quoted names and comments are passed
// over.
#pragma once

#include "runtime/database/piece_of_work.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum class ShrSqlDepth {
    statement, // not inside of parentheses: the clauses of the select itself
    anywhere,
};

// Where a clause begins, such as "where", "order by" or "union"; npos when there is none. Any case and any blanks. Some
// databases take such words for columns as well: "t.offset" and "offset > 3" are no clauses.
size_t ShrSqlFindClause(std::u16string_view sql, std::u16string_view clause,
                        ShrSqlDepth depth = ShrSqlDepth::statement);
// The first of them behind the tables, or the conditions if there are any. Else the end of the text.
size_t ShrSqlFindBehindTables(std::u16string_view sql, std::initializer_list<std::u16string_view> clauses);
// Where more conditions belong, or the first ones.
size_t ShrSqlFindEndOfConditions(std::u16string_view sql);
// The tables behind every FROM and JOIN of the statement itself, as they are written there. A subselect or a function
// in the place of a table has an empty name.
std::vector<std::u16string> ShrSqlParseTables(std::u16string_view sql);
// What lies between a SELECT and its FROM, in the statement or in a subselect, and the lists of VALUES.
class ShrSqlSelectLists {
public:
    explicit ShrSqlSelectLists(std::u16string_view sql);
    bool has(size_t position) const;

private:
    std::vector<size_t> m_borders; // where such a list begins, and where it ends, in turn
};

// What the select computes for a column, counted from 1, without its alias and ready to be compared. Nothing when a "*"
// leaves that open.
std::optional<std::u16string> ShrSqlSelectColumnExpr(std::u16string_view sql, int column);

// Whether a statement is work that can be committed: it changes or locks something. So far as its own words tell, for a
// function may do anything, and only the database knows.
enum class ShrSqlWork { none, some, unknown };
ShrSqlWork ShrSqlWorkOf(std::u16string_view sql);
// What the statement makes of all the work before it.
ShrDbPieceOfWork::End ShrSqlEndOfWork(std::u16string_view sql);

// Whether it is one select, or the call of one procedure. Others may end the read-only session that they come to.
bool ShrSqlIsForReaders(std::u16string_view sql);
// Whether it calls a function that nobody knows here, and which may do more than read.
bool ShrSqlCallsStrangers(std::u16string_view sql);

// Whether another statement stands behind the first one.
bool ShrSqlHasSeveral(std::u16string_view sql);

// How people call a column: "a b" without its quotes.
std::u16string ShrSqlWithoutQuotes(std::u16string_view name);
// "sum" for "sum(amount)", as some databases call such a column; else empty.
std::u16string_view ShrSqlFunctionOf(std::u16string_view expression);

// The parts between commas that stand outside of parentheses, without the blanks and comments around them.
std::vector<std::u16string_view> ShrSqlSplitList(std::u16string_view list);

// So that more can follow: without its semicolon, and not in the middle of a comment.
std::u16string ShrSqlOpenEnded(std::u16string_view sql);

// The same select for its first rows; `limit` is the word before their number. As it was where it has such a clause of
// its own, and where it does more than read.
std::u16string ShrSqlWithLimit(std::u16string_view sql, std::u16string_view limit, int rows);

// Line breaks become blanks, except in quoted texts and where they end a comment.
std::u16string ShrSqlJoinLines(std::u16string_view sql);
