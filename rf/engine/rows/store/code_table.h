// The code table of a column: what people see for each value that is stored.
#pragma once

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

// The same, made for looking things up. Of equal texts the first one counts.
class RFCodeTable {
public:
    explicit RFCodeTable(std::u16string_view text);
    RFCodeTable(const RFCodeTable&) = delete;

    const std::u16string text; // that it was made from
    const std::vector<RFCodeTableEntry> entries;

    // -1 when there is none.
    int findValue(std::u16string_view value) const { return find(m_byValue, value); }
    int findDisplay(std::u16string_view display) const { return find(m_byDisplay, display); }

private:
    using Index = std::unordered_map<std::u16string_view, int>;
    static int find(const Index& index, std::u16string_view text) {
        const auto found = index.find(text);
        return found == index.end() ? -1 : found->second;
    }

    Index m_byValue, m_byDisplay;
};
