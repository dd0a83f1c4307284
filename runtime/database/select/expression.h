// The expressions of a select (select.h).
#pragma once

#include "runtime/database/select/select.h"
#include "runtime/database/select/tokens.h"

// Where a reader has come to.
class ShrSqlReading {
public:
    explicit ShrSqlReading(std::u16string_view sql) : tokens(ShrSqlTokens(sql)) {}
    virtual ~ShrSqlReading() = default;

    const std::vector<ShrSqlToken> tokens;
    size_t at = 0;
    int around = -1; // the select that is being read
    ShrSqlTree tree;

    const ShrSqlToken& now() const { return tokens[at]; }
    const ShrSqlToken& ahead(size_t count = 1) const { return tokens[std::min(at + count, tokens.size() - 1)]; }
    void skip() { at += now().kind != ShrSqlToken::Kind::end; }
    void skipParentheses(); // with all that stands in them
    // The query in the parentheses that begin here, and a node for it.
    virtual int readQueryInParentheses() = 0;
    int add(ShrSqlNode node);
};

// Up to where it ends: at a comma, a parenthesis that it has not opened, or a word that goes on with the select. There
// is always a node.
int ShrSqlReadExpression(ShrSqlReading&);
