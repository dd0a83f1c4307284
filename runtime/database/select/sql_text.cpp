#include "runtime/database/select/sql_text.h"

#include "runtime/database/select/scanner.h"
#include "runtime/database/select/select.h"
#include "runtime/database/select/tokens.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <utility>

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
    std::u16string_view before;
    for (ShrSqlPiece piece = scanner.nextToken(); piece != ShrSqlPiece::end; piece = scanner.nextToken()) {
        const bool isOfTable = std::exchange(before, scanner.text()) == u".";
        if (piece != ShrSqlPiece::word || !scanner.isWord(first) || isOfTable ||
            (depth == ShrSqlDepth::statement && scanner.depth != 0))
            continue;
        ShrSqlScanner ahead = scanner;
        ahead.nextToken();
        if (second.empty() ? !isAnyWord(ahead.text(), {u"=", u"<", u">", u","}) : ahead.isWord(second))
            return scanner.begin;
    }
    return sql.npos;
}

size_t ShrSqlFindBehindTables(std::u16string_view sql, std::initializer_list<std::u16string_view> clauses) {
    const size_t where = ShrSqlFindClause(sql, u"where");
    const size_t start = std::min(where != sql.npos ? where : ShrSqlFindClause(sql, u"from"), sql.size());
    size_t length = sql.size() - start;
    for (const std::u16string_view clause : clauses)
        length = std::min(length, ShrSqlFindClause(sql.substr(start), clause));
    return start + length;
}

size_t ShrSqlFindEndOfConditions(std::u16string_view sql) {
    return ShrSqlFindBehindTables(sql, {u"group by", u"having", u"window", u"union", u"intersect", u"except", u"minus",
                                        u"order by", u"limit", u"offset", u"fetch", u"for"});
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
        else if (piece == ShrSqlPiece::word && (scanner.isWord(u"select") || scanner.isWord(u"values")))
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
    const bool isCommit = isAnyWord(scanner.text(), {u"commit", u"end"});
    if (!isCommit && !isAnyWord(scanner.text(), {u"rollback", u"abort"}))
        return ShrDbPieceOfWork::End::none;
    while (scanner.nextToken() != ShrSqlPiece::end)
        if (isAnyWord(scanner.text(), {u"to", u"prepared"})) // a savepoint, or somebody else's work
            return ShrDbPieceOfWork::End::none;
    return isCommit ? ShrDbPieceOfWork::End::committed : ShrDbPieceOfWork::End::takenBack;
}

ShrSqlWork ShrSqlWorkOf(std::u16string_view sql) {
    ShrSqlScanner scanner(sql);
    ShrSqlPiece piece = scanner.nextToken();
    while (piece == ShrSqlPiece::open)
        piece = scanner.nextToken();
    bool isKnown = isAnyWord(scanner.text(), {u"select", u"with", u"values", u"show", u"explain"});
    if (isAnyWord(scanner.text(), {u"set"})) {
        scanner.nextToken(); // what holds for one transaction belongs to it
        isKnown = !isAnyWord(scanner.text(), {u"transaction", u"local", u"constraints"});
    }
    for (; piece != ShrSqlPiece::end; piece = scanner.nextToken()) {
        if (piece == ShrSqlPiece::word &&
            isAnyWord(scanner.text(), {u"delete", u"insert", u"into", u"merge", u"share", u"update"}))
            return ShrSqlWork::some;
        if (scanner.text() == u";")
            isKnown &= ShrSqlScanner(scanner).nextToken() == ShrSqlPiece::end;
    }
    return isKnown ? ShrSqlWork::none : ShrSqlWork::unknown;
}

bool ShrSqlIsForReaders(std::u16string_view sql) {
    ShrSqlScanner scanner(sql);
    bool isFirst = true, isOver = false;
    for (ShrSqlPiece piece = scanner.next(); piece != ShrSqlPiece::end; piece = scanner.next()) {
        if (scanner.text().starts_with(u"/*!") || scanner.text().starts_with(u"/*M!")) // MariaDB runs such comments
            return false;
        if (piece == ShrSqlPiece::blank || piece == ShrSqlPiece::comment)
            continue;
        if (scanner.text() == u";") {
            isOver = true;
            continue;
        }
        if (isOver || (piece == ShrSqlPiece::word && scanner.isWord(u"into"))) // a table, or a file on the server
            return false;
        if (!isFirst || piece == ShrSqlPiece::open || scanner.text() == u"{")
            continue;
        if (!isAnyWord(scanner.text(),
                       {u"select", u"with", u"values", u"table", u"show", u"explain", u"describe", u"desc", u"call"}))
            return false;
        isFirst = false;
    }
    return !isFirst;
}

bool ShrSqlCallsStrangers(std::u16string_view sql) {
    constexpr std::u16string_view kKnown =
        u" abs age all and any array array_agg as avg between bool_and bool_or btrim by case cast ceil char coalesce "
        u"concat concat_ws count date_part date_trunc decimal dense_rank distinct else except exists extract filter "
        u"first_value floor from generate_series greatest group having in initcap intersect interval is join "
        u"json_agg json_build_object jsonb_agg lag last_value lateral lead least left length like limit lower ltrim "
        u"make_date max md5 min mod not now nullif numeric offset on or order over partition percentile_cont "
        u"position rank regexp_replace replace right round row_number rtrim select sign some split_part sqrt stddev "
        u"string_agg strpos substr substring sum then to_char to_date to_number trim union unnest upper using "
        u"values varchar when where with within ";
    ShrSqlScanner scanner(sql);
    std::u16string before;
    bool followsName = false;
    for (ShrSqlPiece piece = scanner.nextToken(); piece != ShrSqlPiece::end; piece = scanner.nextToken()) {
        if (piece == ShrSqlPiece::open && followsName && kKnown.find(u' ' + before + u' ') == kKnown.npos)
            return true;
        followsName = piece == ShrSqlPiece::word || piece == ShrSqlPiece::quotedName;
        before = followsName ? ShrLower(scanner.text()) : u"";
    }
    return false;
}

bool ShrSqlHasSeveral(std::u16string_view sql) {
    ShrSqlScanner scanner(sql);
    for (ShrSqlPiece piece = scanner.nextToken(); piece != ShrSqlPiece::end; piece = scanner.nextToken())
        if (scanner.text() == u";") {
            while (scanner.text() == u";")
                piece = scanner.nextToken();
            return piece != ShrSqlPiece::end && !scanner.text().starts_with(u'#'); // which begins a comment of MariaDB
        }
    return false;
}

std::u16string ShrSqlWithoutQuotes(std::u16string_view name) {
    const size_t kind = name.size() < 2 ? name.npos : std::u16string_view(u"\"'`[").find(name[0]);
    const bool isQuoted = kind != name.npos && name.find(u"\"'`]"[kind], 1) == name.size() - 1;
    return std::u16string(isQuoted ? name.substr(1, name.size() - 2) : name);
}

std::u16string_view ShrSqlFunctionOf(std::u16string_view expression) {
    return expression.ends_with(u')') ? expression.substr(0, std::min(expression.find(u'('), expression.size()))
                                      : std::u16string_view();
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

std::u16string ShrSqlWithLimit(std::u16string_view sql, std::u16string_view limit, int rows) {
    constexpr std::u16string_view kLastClauses[] = {u"limit", u"offset", u"fetch", u"for", u"lock", u"procedure"};
    const auto has = [&](std::u16string_view clause) { return ShrSqlFindClause(sql, clause) != sql.npos; };
    ShrSqlScanner scanner(sql);
    scanner.nextToken();
    const bool isSelect = isAnyWord(scanner.text(), {u"select", u"with"}) && ShrSqlWorkOf(sql) == ShrSqlWork::none;
    if (!isSelect || limit.empty() || std::ranges::any_of(kLastClauses, has))
        return std::u16string(sql);
    return ShrSqlOpenEnded(sql) + u' ' + std::u16string(limit) + ShrIntegerText(rows);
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
