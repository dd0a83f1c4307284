// The columns and keys of a table in a select: a table of the database, a view, or a nested select.
#pragma once

#include "runtime/database/describe/table_columns.h"

#include <optional>
#include <unordered_map>

// Whether the values of a column can be added up.
enum class RFAddend : uint8_t {
    nothing,  // null or 0: combines with anything
    constant, // a literal or an argument
    key,      // a number that names something
    measure,  // of a row: a price, or an amount that nobody calls so
    amount,   // of a row: adds up
    sum,      // of several rows: adds up
    repeated, // an amount that lines of the select may repeat or omit
    figure,   // of several rows, such as an average or a rank: neither sum nor average is useful
};

// A column of the database's tables whose values are counted somewhere, or the rows of a table.
struct RFCounted {
    static constexpr int kRows = -1;
    int table = 0; // its number in the catalogue; 0: nobody knows what is counted
    int column = kRows;
    auto operator<=>(const RFCounted&) const = default;
};

// All that is counted in two values.
std::vector<RFCounted> rfTogether(const std::vector<RFCounted>&, const std::vector<RFCounted>&);

struct RFSelectValue {
    RFAddend addend = RFAddend::figure;
    ShrDbHeld held = ShrDbHeld::unknown;
    bool isAggregate = false;
    bool isCalculated = false;      // multiplied, divided or averaged: not all decimals are significant
    bool isPlain = false;           // a column of a table without a calculation
    bool isLoose = false;           // its collation takes other texts for the same, also in a comparison
    bool isCount = false;           // of something, also where the counts do not add up
    bool isRepeated = false;        // by lines of the select, or left out by them
    std::vector<RFCounted> counted; // in order; empty: its own lines, as "count(*)" does
    std::u16string doubt;           // why it is not added up, where people might expect it
};

// What "where" requires of a column in all lines: "kind = 'lamp'".
struct RFRequirement {
    RFCounted column;
    std::u16string operation;
    RFValue value;                                   // of an argument, its name
    bool isArgument = false;                         // two of them may have the same value
    bool isOfTexts = false;                          // the column
    bool excludes(const RFRequirement& other) const; // no row meets both
};

class RFRelation {
public:
    struct Column {
        std::u16string name;
        RFSelectValue value;
    };
    using Key = std::vector<size_t>; // columns whose values together are unique

    void add(std::u16string name, RFSelectValue value);
    std::optional<size_t> find(std::u16string_view name) const; // ignores case
    const std::vector<Column>& columns() const { return m_columns; }

    std::vector<Key> keys;       // a key without columns: there is only one row
    std::vector<Key> uniqueKeys; // the same, but several rows may have null there, which equals nothing
    std::vector<RFCounted> rows; // of the database's tables that make its lines
    std::vector<RFRequirement> requirements;
    bool isWhole = false; // all its columns are known
    std::u16string doubt; // why its columns are unknown

private:
    std::vector<Column> m_columns;
    std::unordered_map<std::u16string, size_t> m_places; // by the name in small letters
};
