// The code table of a column: what people see for each value that is stored.
#pragma once

#include "runtime/text/padding.h"
#include "runtime/text/text.h"

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct RFCodeTableEntry {
    std::u16string display;
    std::u16string value; // "null!" stands for null
};

// "display TAB value/display TAB value/": a doubled slash stands for one, a missing value repeats the display text.
std::vector<RFCodeTableEntry> rfReadCodeTable(std::u16string_view text);
// The same table with nothing left out: every entry has its tab, its value and its slash.
std::u16string rfCodeTableInFull(std::u16string_view text);

// Finds the place of a text in a list, which owns the texts. An exact match comes before a text with other blanks at
// its ends.
class RFCodeIndex {
public:
    using Bare = std::u16string_view (*)(std::u16string_view text);
    explicit RFCodeIndex(Bare bare) : m_bare(bare) {}

    void clear();
    void add(std::u16string_view text, int place);
    int find(std::u16string_view text) const; // the first of equal ones; -1 for none

private:
    Bare m_bare; // removes the blanks that do not matter
    std::unordered_map<std::u16string_view, int> m_asWritten, m_withoutBlanks;
};

// Whether two texts are the same code, also when a database has filled one up with blanks.
bool rfIsSameCode(std::u16string_view a, std::u16string_view b);

// A code table in which entries are found quickly. Of equal texts the first one counts. Blanks that a database adds to
// a code, or that come with a copied word, do not matter.
class RFCodeTable {
public:
    explicit RFCodeTable(std::u16string_view text);
    RFCodeTable(const RFCodeTable&) = delete;

    const std::u16string text; // that it was made from
    const std::vector<RFCodeTableEntry> entries;

    // -1 when there is none.
    int findValue(std::u16string_view value) const { return m_byValue.find(value); }
    int findDisplay(std::u16string_view display) const { return m_byDisplay.find(display); }
    bool hasNamesakes(std::u16string_view display) const; // another value has the same display text

private:
    RFCodeIndex m_byValue{ShrWithoutPadding}, m_byDisplay{ShrTrim};
};
