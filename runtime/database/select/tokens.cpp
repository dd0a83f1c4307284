#include "runtime/database/select/tokens.h"

#include "runtime/database/select/scanner.h"

#include <algorithm>
#include <array>

namespace {

using Kind = ShrSqlToken::Kind;

Kind kindOf(ShrSqlPiece piece, char16_t first) {
    switch (piece) {
    case ShrSqlPiece::word:
        return ShrIsDigit(first) ? Kind::number : Kind::word;
    case ShrSqlPiece::text:
        return Kind::text;
    case ShrSqlPiece::quotedName:
        return Kind::quotedName;
    case ShrSqlPiece::open:
        return Kind::open;
    case ShrSqlPiece::close:
        return Kind::close;
    default:
        return Kind::sign;
    }
}

bool isAmong(char16_t c, std::u16string_view signs) {
    return signs.find(c) != signs.npos;
}

// Whether a piece that follows without a blank belongs to the one before it.
bool continues(const ShrSqlToken& before, Kind kind, char16_t first) {
    const std::u16string_view text = before.text;
    switch (before.kind) {
    case Kind::text:
    case Kind::quotedName: // a doubled quote reads as two side by side
        return kind == before.kind && first == text[0];
    case Kind::number: // "1.5e-3"
        return kind == Kind::number || kind == Kind::word || first == u'.' ||
               (isAmong(first, u"+-") && isAmong(text.back(), u"eE") && !text.starts_with(u"0x"));
    case Kind::sign:
        return kind == Kind::sign &&
               (text == u":"   ? first == u':'
                : text == u"-" ? first == u'>'
                               : isAmong(text.back(), u"<>=!|&~") && isAmong(first, u"<>=!|&~*") && text.size() < 3);
    default:
        return false;
    }
}

// Words that go on with a query behind its closing parenthesis.
constexpr std::u16string_view kGoOn = u" union intersect except minus order limit offset fetch ";

} // namespace

bool ShrSqlToken::isWord(std::u16string_view word) const {
    return kind == Kind::word && ShrEqualsIgnoringCase(text, word);
}

bool ShrSqlToken::isAnyWord(std::u16string_view words) const {
    constexpr size_t kLongest = 32;
    if (kind != Kind::word || text.size() > kLongest)
        return false;
    std::array<char16_t, kLongest + 2> padded{u' '};
    std::ranges::transform(text, padded.begin() + 1,
                           [](char16_t c) { return c >= u'A' && c <= u'Z' ? char16_t(c + 32) : c; });
    padded[text.size() + 1] = u' ';
    return words.find(std::u16string_view(padded.data(), text.size() + 2)) != words.npos;
}

std::vector<ShrSqlToken> ShrSqlTokens(std::u16string_view sql) {
    std::vector<ShrSqlToken> tokens;
    std::vector<size_t> open;
    ShrSqlScanner scanner(sql);
    size_t end = sql.npos; // of the token before, where nothing has parted them
    for (ShrSqlPiece piece = scanner.next(); piece != ShrSqlPiece::end; piece = scanner.next()) {
        if (piece == ShrSqlPiece::blank || piece == ShrSqlPiece::comment)
            continue;
        const char16_t first = scanner.text()[0];
        const Kind kind = kindOf(piece, first);
        const bool isAtOnce = scanner.begin == end;
        end = scanner.end;
        if (isAtOnce && !tokens.empty()) {
            ShrSqlToken& before = tokens.back();
            const bool isArgument = before.is(u":") && kind == Kind::word && ShrIsAlphabetic(first);
            const bool isFraction =
                before.is(u".") && kind == Kind::number && (tokens.size() < 2 || !tokens.end()[-2].isName());
            if (isArgument || isFraction || continues(before, kind, first)) {
                before.text = {before.text.data(), before.text.size() + scanner.text().size()};
                before.kind = isArgument ? Kind::argument : isFraction ? Kind::number : before.kind;
                continue;
            }
        }
        if (kind == Kind::open)
            open.push_back(tokens.size());
        if (kind == Kind::close && !open.empty()) {
            tokens[open.back()].closing = tokens.size();
            open.pop_back();
        }
        tokens.push_back({kind, scanner.text()});
    }
    for (const size_t place : open)
        tokens[place].closing = tokens.size();
    tokens.push_back({Kind::end, sql.substr(sql.size())});
    for (size_t i = tokens.size() - 1; i-- > 0;) {
        const ShrSqlToken& next = tokens[i + 1];
        const auto goesOn = [&] {
            const size_t behind = std::min(next.closing + 1, tokens.size() - 1);
            return behind == tokens[i].closing || tokens[behind].isAnyWord(kGoOn);
        };
        tokens[i].opensQuery =
            tokens[i].kind == Kind::open &&
            (next.isAnyWord(u" select with values ") || (next.kind == Kind::open && next.opensQuery && goesOn()));
    }
    return tokens;
}
