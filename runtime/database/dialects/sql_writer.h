// The one place where names and values become SQL. No value and no name can leave its quotes: whatever a row, an
// argument or a criteria text holds, the statement stays the same statement.
#pragma once

#include "runtime/database/dialects/dialect.h"
#include "runtime/database/statement.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum class ShrSqlNameCase : uint8_t { kept, lower, upper };

struct ShrSqlNamePart {
    std::u16string text;
    bool isQuoted = false; // was quoted where it was read: its case counts
};

// Takes a name like public."My Table".id apart. Quotes may be "", `` or [].
std::vector<ShrSqlNamePart> ShrSqlSplitName(std::u16string_view name);

class ShrSqlWriter {
public:
    // How the database stores names that are written without quotes.
    explicit ShrSqlWriter(const ShrSqlDialect& dialect, ShrSqlNameCase nameCase = ShrSqlNameCase::kept,
                          const ShrDbRules& rules = {})
        : m_dialect(dialect), m_nameCase(nameCase), m_quotesEveryName(rules.quotesEveryName), m_quote(rules.quote) {}

    const ShrSqlDialect& dialect() const { return m_dialect; }

    // A name as the database wants it, all its parts or only the last one. Quoted when it has to be.
    std::u16string name(std::u16string_view name) const;
    std::u16string lastName(std::u16string_view name) const;
    // From a name as it is written to the one that the database stores, and back: in quotes where it needs them.
    std::u16string storedName(const ShrSqlNamePart& part) const;
    std::u16string spelled(std::u16string_view stored) const;
    // Whether the last part of a name means what the database stores as that. Case counts where it makes something of
    // it.
    bool isNameOf(std::u16string_view name, std::u16string_view stored) const;

    // Puts a name of two parts at most into a query: {table}, {column} as names, {'table'}, {'schema'} and {'column'}
    // as texts that spell them the way the database stores them.
    std::u16string fill(std::u16string_view query, std::u16string_view table, std::u16string_view column = {}) const;

    // Appends the value as a literal. False when this database has no safe way to write it; nothing is appended then.
    bool appendLiteral(std::u16string& sql, const ShrDbBind& value) const;

private:
    void appendPart(std::u16string& sql, const ShrSqlNamePart& part) const;
    bool appendText(std::u16string& sql, std::u16string_view text) const;
    bool appendBytes(std::u16string& sql, std::u16string_view hexadecimal) const;
    bool appendDateTime(std::u16string& sql, const ShrDbBind& bind) const;

    const ShrSqlDialect& m_dialect;
    ShrSqlNameCase m_nameCase;
    bool m_quotesEveryName;
    char16_t m_quote;
};

// Dates and times as texts that databases read and sort: 2024-01-31 10:20:30, with a fraction only when there is one.
std::u16string ShrDateTimeToText(const RFValueView& value);
std::u16string ShrDateTimeToText(const ShrDbBind& bind); // with its zone, if it has one to tell
std::u16string ShrDbTextOf(const ShrDbBind& bind);       // any value but null and bytes, as databases read it
// Writes one more value into the text of a list, and opens it before the first: {1,"a \"b\"",NULL
void ShrDbAppendToList(std::u16string& list, const ShrDbBind& bind);

// The bytes that a text of hexadecimal digits spells, with or without "0x" before them.
std::optional<std::string> ShrBytesFromHex(std::u16string_view text);
std::u16string ShrHexFromBytes(std::string_view bytes);
// As reports show them, and as people type them: "0x" and the digits.
std::u16string ShrTextOfBytes(std::string_view bytes);
