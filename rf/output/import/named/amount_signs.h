// Where the amount of a row stands, and its sign: in one of two fields that the select names, or with a word beside it
// that tells debit and credit. Whatever went out is below 0.
#pragma once

#include "rf/output/import/named/field_facts.h"

// A field that fills a column.
struct RFImportTarget {
    // What the select names for it besides: another field that may have the amount, or a word for its side, in another
    // field or behind the amount itself. Beside a text or a day, the word says that the line is no row.
    struct Source {
        enum class Kind : uint8_t { amount, wordBeside, wordBehind, timeBeside } kind;
        size_t field;
        std::u16string word; // blank, too
        bool isTaken;
        bool isAmount() const { return kind == Kind::amount; }
    };
    size_t field;
    int column;
    std::optional<RFSelectAnswer> said; // by the select
    bool isNumber = false;              // also in a column without a type
    bool isMoment = false;              // whose time of day may have a field of its own
    std::vector<Source> sources = {};
    int64_t added = 0;              // to each number, so that those of two shops stay apart
    std::vector<size_t> sides = {}; // fields that tell debit and credit: the first that does so in a row
    std::u16string above = {};      // where it goes on: the last value

    bool goesOn() const { return said && said->goesOn(); }
    bool hasSource(size_t other) const { return std::ranges::count(sources, other, &Source::field) > 0; }
};

class RFAmountSigns {
public:
    RFAmountSigns(const RFNamedRows& rows, RFFieldFacts& facts) : m_rows(rows), m_facts(facts) {}

    // By the parts of the select's answer. False when the file lacks one: without it, signs would be lost.
    bool findSources(RFImportTarget& target) const;
    // Whether the field tells debit and credit for the amounts of another one.
    bool tellsSides(size_t side, size_t amount);

    struct Amount {
        size_t field;
        int sign = 0;                 // below 0 or above, when the amount does not say so itself
        std::u16string obstacle = {}; // why the row must be refused
        bool isNone = false;          // it is no record for certain
        std::u16string answer = {};   // which the select lacks, as the name of the column
    };
    Amount find(const RFImportTarget& target);
    // In the field of a column, or in another one that the select names for it.
    std::u16string_view textOf(const RFImportTarget& target) const;
    // "2026-01-31 10:20", where the select names the field of the time, too. Empty for all else.
    std::u16string withTime(const RFImportTarget& target) const;
    // Whether a word beside the text or the day says so, as in item as "Item -State=FAILED".
    bool isLeftOutBeside(const RFImportTarget& target) const;
    // Whether the amount stands in the other column of a pair, which the select leaves out.
    bool hasOpposite(size_t field) const;

private:
    struct Signs {
        size_t plain = 0, withSign = 0; // amounts
    };
    using ByWord = std::map<std::u16string, Signs>; // beside them
    const ByWord& signsBeside(size_t amount, size_t side);
    int signOfTaken(size_t amount, size_t side);
    int signByWordBehind(size_t amount, std::u16string_view word, bool isTaken);
    bool tellsDebts(const RFImportTarget& target);
    bool hasAmount(size_t field) const;
    void refuseWord(Amount& amount, const RFImportTarget& target, size_t side) const;

    const RFNamedRows& m_rows;
    RFFieldFacts& m_facts;
    std::map<std::pair<size_t, size_t>, ByWord> m_signs;
};
