#include "runtime/database/sql_text.h"

#include "runtime/database/select/scanner.h"
#include "runtime/database/select/select.h"
#include "runtime/database/select/tokens.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

bool isAnyWord(std::u16string_view text, std::initializer_list<std::u16string_view> words) {
    return std::ranges::any_of(words, [&](std::u16string_view word) { return ShrEqualsIgnoringCase(text, word); });
}

} // namespace

size_t ShrSqlFindClause(std::u16string_view sql, std::u16string_view clause, ShrSqlDepth depth) {
    const size_t blank = std::min(clause.find(u' '), clause.size());
    const std::u16string_view first = clause.substr(0, blank);
    const std::u16string_view second = ShrTrim(clause.substr(blank));
    ShrSqlScanner scanner(sql);
    for (ShrSqlPiece piece = scanner.nextToken(); piece != ShrSqlPiece::end; piece = scanner.nextToken()) {
        if (piece != ShrSqlPiece::word || !scanner.isWord(first) ||
            (depth == ShrSqlDepth::statement && scanner.depth != 0))
            continue;
        ShrSqlScanner ahead = scanner;
        if (second.empty() || (ahead.nextToken() == ShrSqlPiece::word && ahead.isWord(second)))
            return scanner.begin;
    }
    return sql.npos;
}

size_t ShrSqlFindWhereInsertPoint(std::u16string_view sql) {
    constexpr std::u16string_view kFollowing[] = {u"group by",  u"having", u"window", u"union",
                                                  u"intersect", u"except", u"minus",  u"order by",
                                                  u"limit",     u"offset", u"fetch",  u"for"};
    size_t position = sql.size();
    for (std::u16string_view clause : kFollowing)
        position = std::min(position, ShrSqlFindClause(sql, clause));
    return position;
}

std::vector<std::u16string> ShrSqlParseTables(std::u16string_view sql) {
    const ShrSqlTree tree = ShrSqlRead(sql);
    std::vector<std::u16string> names;
    for (int select = tree.top; select >= 0; select = tree.selects[size_t(select)].next)
        for (const ShrSqlTable& table : tree.selects[size_t(select)].tables)
            names.emplace_back(table.name);
    return names;
}

ShrSqlSelectLists::ShrSqlSelectLists(std::u16string_view sql) {
    std::vector<bool> lists = {false}; // by depth
    ShrSqlScanner scanner(sql);
    for (ShrSqlPiece piece = scanner.nextToken(); piece != ShrSqlPiece::end; piece = scanner.nextToken()) {
        if (piece == ShrSqlPiece::open)
            lists.push_back(lists.back()); // a calculation belongs to the list that it stands in
        else if (piece == ShrSqlPiece::close && lists.size() > 1)
            lists.pop_back();
        else if (piece == ShrSqlPiece::word && scanner.isWord(u"select"))
            lists.back() = true;
        else if (piece == ShrSqlPiece::word && scanner.isWord(u"from"))
            lists.back() = false;
        if (lists.back() != (m_borders.size() % 2 == 1))
            m_borders.push_back(scanner.begin);
    }
}

bool ShrSqlSelectLists::has(size_t position) const {
    return (std::ranges::upper_bound(m_borders, position) - m_borders.begin()) % 2 == 1;
}

ShrDbPieceOfWork::End ShrSqlEndOfWork(std::u16string_view sql) {
    ShrSqlScanner scanner(sql);
    scanner.nextToken();
    if (isAnyWord(scanner.text(), {u"commit", u"end"}))
        return ShrDbPieceOfWork::End::committed;
    if (!isAnyWord(scanner.text(), {u"rollback", u"abort"}))
        return ShrDbPieceOfWork::End::none;
    while (scanner.nextToken() != ShrSqlPiece::end)
        if (isAnyWord(scanner.text(), {u"to"})) // a savepoint
            return ShrDbPieceOfWork::End::none;
    return ShrDbPieceOfWork::End::takenBack;
}

bool ShrSqlOnlyReads(std::u16string_view sql) {
    constexpr std::u16string_view kChanges = u" delete insert into merge share update ";
    // What stands before a parenthesis in a select: words of the language, types, and functions that only look.
    constexpr std::u16string_view kBeforeParenthesis =
        u" all and any as between by case distinct else except exists filter from having in intersect join lateral "
        u"like limit not offset on or over partition select some then union using values when where within binary "
        u"char character decimal float int integer interval numeric time timestamp varchar varying "
        u"abs array_agg array_to_string avg cast ceil ceiling char_length coalesce concat concat_ws convert count "
        u"curdate current_timestamp date date_add date_format date_part date_sub date_trunc datediff day "
        u"dense_rank extract first_value floor format from_unixtime generate_series greatest group_concat hour if "
        u"ifnull initcap instr json_agg json_extract json_value jsonb_exists jsonb_exists_all jsonb_exists_any lag "
        u"last_value lead least left length locate lower lpad ltrim make_date max min minute mod month now ntile "
        u"nullif position power quarter rank regexp_replace repeat replace reverse right round row_number rpad "
        u"rtrim second sign split_part sqrt str_to_date string_agg strpos substr substring substring_index sum "
        u"timestampdiff to_char to_date to_number to_timestamp trim trunc truncate unnest upper week weekday year ";
    const auto isAmong = [](std::u16string_view word, std::u16string_view words) {
        return words.find(u" " + ShrLower(word) + u" ") != words.npos;
    };
    ShrSqlScanner scanner(sql);
    ShrSqlPiece piece = scanner.nextToken();
    while (piece == ShrSqlPiece::open)
        piece = scanner.nextToken();
    if (!isAnyWord(scanner.text(), {u"select", u"with"}))
        return false;
    for (bool mayBeFunction = false; piece != ShrSqlPiece::end; piece = scanner.nextToken()) {
        if (scanner.text() == u";")
            return scanner.nextToken() == ShrSqlPiece::end;
        const bool isWord = piece == ShrSqlPiece::word;
        if ((piece == ShrSqlPiece::open && mayBeFunction) || (isWord && isAmong(scanner.text(), kChanges)))
            return false;
        mayBeFunction = piece == ShrSqlPiece::quotedName || (isWord && !isAmong(scanner.text(), kBeforeParenthesis));
    }
    return true;
}

std::vector<std::u16string_view> ShrSqlSplitList(std::u16string_view list) {
    std::vector<std::u16string_view> parts(1);
    ShrSqlScanner scanner(list);
    for (ShrSqlPiece piece = scanner.nextToken(); piece != ShrSqlPiece::end; piece = scanner.nextToken()) {
        std::u16string_view& part = parts.back();
        if (scanner.depth == 0 && scanner.text() == u",")
            parts.emplace_back();
        else if (part.empty())
            part = scanner.text();
        else
            part = {part.data(), scanner.text().data() + scanner.text().size()};
    }
    return parts.size() == 1 && parts[0].empty() ? std::vector<std::u16string_view>() : parts;
}

std::u16string ShrSqlOpenEnded(std::u16string_view sql) {
    std::u16string open(sql);
    size_t semicolon = sql.npos;
    bool endsInComment = false;
    ShrSqlScanner scanner(sql);
    for (ShrSqlPiece piece = scanner.next(); piece != ShrSqlPiece::end; piece = scanner.next()) {
        endsInComment =
            piece == ShrSqlPiece::comment && scanner.text().starts_with(u"--") && !scanner.text().ends_with(u'\n');
        if (piece != ShrSqlPiece::blank && piece != ShrSqlPiece::comment)
            semicolon = scanner.text() == u";" ? std::min(semicolon, scanner.begin) : sql.npos;
    }
    return semicolon != sql.npos ? open.erase(semicolon) : endsInComment ? open + u'\n' : open;
}

std::u16string ShrSqlJoinLines(std::u16string_view sql) {
    std::u16string joined;
    joined.reserve(sql.size());
    ShrSqlScanner scanner(sql);
    for (ShrSqlPiece piece = scanner.next(); piece != ShrSqlPiece::end; piece = scanner.next()) {
        joined += scanner.text();
        if (piece == ShrSqlPiece::blank)
            std::replace_if(
                joined.end() - ptrdiff_t(scanner.text().size()), joined.end(),
                [](char16_t c) { return c == u'\r' || c == u'\n'; }, u' ');
    }
    return joined;
}

std::optional<std::u16string> ShrSqlSelectColumnExpr(std::u16string_view sql, int column) {
    const ShrSqlTree tree = ShrSqlRead(sql);
    const std::vector<ShrSqlColumn>& columns = tree.selects[size_t(tree.top)].columns;
    const auto isOpen = [&](const ShrSqlColumn& each) {
        const ShrSqlNode::Kind kind = tree.nodes[size_t(each.value)].kind;
        return kind == ShrSqlNode::Kind::everyone || each.text.empty();
    };
    if (column < 1 || size_t(column) > columns.size() || std::any_of(columns.begin(), columns.begin() + column, isOpen))
        return std::nullopt;
    const ShrSqlColumn& wanted = columns[size_t(column) - 1];
    std::u16string expression; // without comments, which might end behind it
    const char16_t* end = wanted.text.data();
    for (const ShrSqlToken& token : ShrSqlTokens(wanted.text)) {
        const bool followsGap = token.text.data() != end && !token.text.empty();
        expression.append(followsGap ? u" " : u"").append(token.text);
        end = token.text.data() + token.text.size();
    }
    const ShrSqlNode& node = tree.nodes[size_t(wanted.value)];
    const bool isCondition = node.kind == ShrSqlNode::Kind::operation &&
                             node.isIn(u" and or not is in between like ilike glob regexp = == < > <= >= <> != ");
    return isCondition ? u'(' + expression + u')' : expression;
}
