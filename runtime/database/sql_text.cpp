#include "runtime/database/sql_text.h"

#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

bool isNameCharacter(char16_t c) {
    return ShrIsLetter(c) || ShrIsDigit(c) || c == u'_' || c == u'$' || c == u'#' || c == u'@' || c >= 0x80;
}

enum class Piece { blank, comment, word, text, quotedName, open, close, punctuation, end };

class SqlScanner {
public:
    explicit SqlScanner(std::u16string_view sql) : m_sql(sql) {}

    Piece next() {
        begin = end;
        if (begin == m_sql.size())
            return Piece::end;
        const char16_t c = m_sql[begin];
        const std::u16string_view rest = m_sql.substr(begin);
        if (ShrIsBlank(c)) {
            extendWhile(ShrIsBlank);
            return Piece::blank;
        }
        if (rest.starts_with(u"--") || rest.starts_with(u"/*")) {
            const bool isLine = c == u'-';
            const size_t closing = m_sql.find(isLine ? u"\n" : u"*/", begin + 2);
            end = closing == m_sql.npos ? m_sql.size() : closing + (isLine ? 1 : 2);
            return Piece::comment;
        }
        if (isNameCharacter(c)) {
            extendWhile(isNameCharacter);
            return Piece::word;
        }
        switch (c) {
        case u'\'':
            return quoted(c, Piece::text);
        case u'"':
        case u'`':
            return quoted(c, Piece::quotedName);
        case u'[':
            return quoted(u']', Piece::quotedName);
        case u'(':
            end = begin + 1;
            ++depth;
            return Piece::open;
        case u')':
            end = begin + 1;
            --depth;
            return Piece::close;
        default:
            end = begin + 1;
            return Piece::punctuation;
        }
    }
    // Without blanks and comments.
    Piece nextToken() {
        Piece piece = next();
        while (piece == Piece::blank || piece == Piece::comment)
            piece = next();
        return piece;
    }
    std::u16string_view text() const { return m_sql.substr(begin, end - begin); }
    bool isWord(std::u16string_view word) const { return ShrEqualsIgnoringCase(text(), word); }

    size_t begin = 0;
    size_t end = 0;
    int depth = 0;

private:
    void extendWhile(bool (*belongs)(char16_t)) {
        while (end < m_sql.size() && belongs(m_sql[end]))
            ++end;
    }
    // A doubled quote reads as two texts side by side, which is as good here.
    Piece quoted(char16_t closing, Piece piece) {
        const size_t found = m_sql.find(closing, begin + 1);
        end = found == m_sql.npos ? m_sql.size() : found + 1;
        return piece;
    }

    std::u16string_view m_sql;
};

bool isAnyWord(std::u16string_view text, std::initializer_list<std::u16string_view> words) {
    return std::ranges::any_of(words, [&](std::u16string_view word) { return ShrEqualsIgnoringCase(text, word); });
}

// Behind a table there may also stand how the next one is joined.
bool isAlias(Piece piece, std::u16string_view text) {
    return piece == Piece::quotedName ||
           (piece == Piece::word &&
            !isAnyWord(text, {u"join", u"on", u"using", u"left", u"right", u"inner", u"full", u"cross", u"natural",
                              u"union", u"intersect", u"except", u"offset", u"fetch"}));
}

} // namespace

size_t ShrSqlFindClause(std::u16string_view sql, std::u16string_view clause, ShrSqlDepth depth) {
    const size_t blank = std::min(clause.find(u' '), clause.size());
    const std::u16string_view first = clause.substr(0, blank);
    const std::u16string_view second = ShrTrim(clause.substr(blank));
    SqlScanner scanner(sql);
    for (Piece piece = scanner.nextToken(); piece != Piece::end; piece = scanner.nextToken()) {
        if (piece != Piece::word || !scanner.isWord(first) || (depth == ShrSqlDepth::statement && scanner.depth != 0))
            continue;
        SqlScanner ahead = scanner;
        if (second.empty() || (ahead.nextToken() == Piece::word && ahead.isWord(second)))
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
    std::vector<std::u16string> names;
    for (ShrSqlTable& table : ShrSqlTablesWithAliases(sql))
        names.push_back(std::move(table.name));
    return names;
}

std::vector<ShrSqlTable> ShrSqlTablesWithAliases(std::u16string_view sql) {
    constexpr std::u16string_view kBehindTables[] = {u"where", u"group",  u"having", u"window",   u"order",
                                                     u"limit", u"select", u"for",    u"returning"};
    std::vector<ShrSqlTable> tables;
    bool isAmongTables = false;
    enum { namePart, point, other } expected = other;
    SqlScanner scanner(sql);
    std::u16string_view before;
    for (Piece piece = scanner.nextToken(); piece != Piece::end; before = scanner.text(), piece = scanner.nextToken()) {
        if (piece == Piece::open && expected != other)
            tables.back() = {};
        const bool isFrom = scanner.isWord(u"from") && !ShrEqualsIgnoringCase(before, u"distinct");
        if (scanner.depth != 0) {
            expected = other;
        } else if (isFrom || (isAmongTables && (scanner.isWord(u"join") || scanner.text() == u","))) {
            isAmongTables = true;
            tables.emplace_back();
            expected = namePart;
        } else if (expected == namePart || (expected == point && scanner.text() == u".") ||
                   (expected == point && piece == Piece::quotedName && before.end() == scanner.text().begin())) {
            tables.back().name += scanner.text(); // a doubled quote reads as two names side by side
            expected = scanner.text() == u"." ? namePart : point;
        } else if (expected != point || !scanner.isWord(u"as")) {
            isAmongTables &= std::ranges::none_of(kBehindTables, [&](auto word) { return scanner.isWord(word); });
            if (expected == point && isAmongTables && isAlias(piece, scanner.text()))
                tables.back().alias = scanner.text();
            expected = other;
        }
    }
    return tables;
}

bool ShrSqlIsInSelectList(std::u16string_view sql, size_t position) {
    std::vector<bool> lists = {false}; // by depth
    SqlScanner scanner(sql);
    for (Piece piece = scanner.nextToken(); piece != Piece::end && scanner.begin <= position;
         piece = scanner.nextToken()) {
        if (piece == Piece::open)
            lists.push_back(lists.back()); // a calculation belongs to the list that it stands in
        else if (piece == Piece::close && lists.size() > 1)
            lists.pop_back();
        else if (piece == Piece::word && scanner.isWord(u"select"))
            lists.back() = true;
        else if (piece == Piece::word && scanner.isWord(u"from"))
            lists.back() = false;
    }
    return lists.back();
}

ShrDbPieceOfWork::End ShrSqlEndOfWork(std::u16string_view sql) {
    SqlScanner scanner(sql);
    scanner.nextToken();
    if (isAnyWord(scanner.text(), {u"commit", u"end"}))
        return ShrDbPieceOfWork::End::committed;
    if (!isAnyWord(scanner.text(), {u"rollback", u"abort"}))
        return ShrDbPieceOfWork::End::none;
    while (scanner.nextToken() != Piece::end)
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
    SqlScanner scanner(sql);
    Piece piece = scanner.nextToken();
    while (piece == Piece::open)
        piece = scanner.nextToken();
    if (!isAnyWord(scanner.text(), {u"select", u"with"}))
        return false;
    for (bool mayBeFunction = false; piece != Piece::end; piece = scanner.nextToken()) {
        if (scanner.text() == u";")
            return scanner.nextToken() == Piece::end;
        const bool isWord = piece == Piece::word;
        if ((piece == Piece::open && mayBeFunction) || (isWord && isAmong(scanner.text(), kChanges)))
            return false;
        mayBeFunction = piece == Piece::quotedName || (isWord && !isAmong(scanner.text(), kBeforeParenthesis));
    }
    return true;
}

std::vector<std::u16string_view> ShrSqlSplitList(std::u16string_view list) {
    std::vector<std::u16string_view> parts(1);
    SqlScanner scanner(list);
    for (Piece piece = scanner.nextToken(); piece != Piece::end; piece = scanner.nextToken()) {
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
    SqlScanner scanner(sql);
    for (Piece piece = scanner.next(); piece != Piece::end; piece = scanner.next()) {
        endsInComment =
            piece == Piece::comment && scanner.text().starts_with(u"--") && !scanner.text().ends_with(u'\n');
        if (piece != Piece::blank && piece != Piece::comment)
            semicolon = scanner.text() == u";" ? std::min(semicolon, scanner.begin) : sql.npos;
    }
    return semicolon != sql.npos ? open.erase(semicolon) : endsInComment ? open + u'\n' : open;
}

std::u16string ShrSqlJoinLines(std::u16string_view sql) {
    std::u16string joined;
    joined.reserve(sql.size());
    SqlScanner scanner(sql);
    for (Piece piece = scanner.next(); piece != Piece::end; piece = scanner.next()) {
        joined += scanner.text();
        if (piece == Piece::blank)
            std::replace_if(
                joined.end() - ptrdiff_t(scanner.text().size()), joined.end(),
                [](char16_t c) { return c == u'\r' || c == u'\n'; }, u' ');
    }
    return joined;
}

namespace {

// Behind "select" and what qualifies it, up to its "from".
std::u16string_view selectList(std::u16string_view sql) {
    SqlScanner scanner(sql.substr(std::min(ShrSqlFindClause(sql, u"select"), sql.size())));
    const auto skipOne = [&] {
        while (scanner.nextToken() != Piece::end && scanner.depth > 0) {
        }
    };
    scanner.nextToken();
    for (scanner.nextToken(); isAnyWord(scanner.text(), {u"distinct", u"all", u"on", u"top"}); scanner.nextToken())
        if (isAnyWord(scanner.text(), {u"on", u"top"}))
            skipOne();
    const char16_t* const begin = scanner.text().data();
    for (std::u16string_view before; !scanner.text().empty(); before = scanner.text(), scanner.nextToken())
        if (scanner.depth == 0 && scanner.isWord(u"from") && !isAnyWord(before, {u"distinct"}))
            break;
    return {begin, scanner.text().data()};
}

std::u16string withoutAlias(std::u16string_view entry) {
    struct Token {
        Piece piece;
        std::u16string_view text;
        bool followsGap;
    };
    std::vector<Token> tokens;
    bool isCondition = false;
    SqlScanner scanner(entry);
    for (size_t end = 0;; end = scanner.end) {
        const Piece piece = scanner.nextToken();
        if (piece == Piece::end)
            break;
        // A doubled quote reads as two names or texts side by side.
        if ((piece == Piece::quotedName || piece == Piece::text) && !tokens.empty() && tokens.back().piece == piece &&
            scanner.begin == end)
            tokens.back().text = {tokens.back().text.data(), scanner.text().data() + scanner.text().size()};
        else
            tokens.push_back({piece, scanner.text(), !tokens.empty() && scanner.begin > end});
        isCondition |= scanner.depth == 0 &&
                       isAnyWord(scanner.text(), {u"and", u"or", u"not", u"is", u"in", u"like", u"=", u"<", u">"});
    }
    if (tokens.size() >= 2) {
        const Token &last = tokens.back(), &before = tokens.end()[-2];
        // Some databases take a text for a name, unless the word before it makes a value of it.
        const bool isName = last.piece == Piece::text
                                ? last.followsGap && !isAnyWord(before.text, {u"date", u"time", u"timestamp",
                                                                              u"timestamptz", u"interval", u"zone"})
                                : (last.piece == Piece::word || last.piece == Piece::quotedName) &&
                                      !isAnyWord(last.text, {u"end", u"null", u"true", u"false"});
        const bool wantsOperand = before.piece == Piece::punctuation ||
                                  isAnyWord(before.text, {u"and", u"or", u"not", u"is", u"like", u"ilike", u"glob",
                                                          u"regexp", u"to", u"from", u"collate", u"escape"});
        if (isAnyWord(before.text, {u"as"}))
            tokens.resize(tokens.size() - 2);
        else if (isName && !wantsOperand)
            tokens.pop_back();
    }
    std::u16string expression;
    for (const Token& token : tokens)
        expression.append(token.followsGap ? u" " : u"").append(token.text);
    return isCondition ? u'(' + expression + u')' : expression;
}

} // namespace

std::optional<std::u16string> ShrSqlSelectColumnExpr(std::u16string_view sql, int column) {
    for (const std::u16string_view entry : ShrSqlSplitList(selectList(sql))) {
        const std::u16string expression = withoutAlias(entry);
        if (expression.empty() || expression.ends_with(u'*'))
            break;
        if (--column == 0)
            return expression;
    }
    return std::nullopt;
}
