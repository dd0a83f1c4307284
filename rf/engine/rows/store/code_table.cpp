/*
 * Parses code table text into entries and looks them up by value or display text. RFCodeTable
 * reads the text once and then fills two indexes, whose keys are views into its entries, so these
 * must neither move nor change while the table lives.
 */
#include "rf/engine/rows/store/code_table.h"

#include <algorithm>
#include <utility>

std::vector<RFCodeTableEntry> rfReadCodeTable(std::u16string_view text) {
    std::vector<RFCodeTableEntry> entries;
    RFCodeTableEntry entry;
    bool hasValue = false;
    auto finish = [&] {
        if (!hasValue && entry.display.empty())
            return;
        if (!hasValue)
            entry.value = entry.display;
        entries.push_back(std::exchange(entry, {}));
        hasValue = false;
    };
    // "Yes TAB Y/No//None TAB N/Maybe" gives Yes=Y, No/None=N and Maybe=Maybe. Only the first tab
    // of an entry separates; later ones belong to the value. The last entry needs no slash.
    for (size_t i = 0; i < text.size(); i++) {
        std::u16string& part = hasValue ? entry.value : entry.display;
        if (text[i] == u'\t' && !hasValue) {
            hasValue = true;
        } else if (text[i] != u'/') {
            part += text[i];
        } else if (i + 1 < text.size() && text[i + 1] == u'/') {
            part += text[i++];
        } else {
            finish();
        }
    }
    finish();
    return entries;
}

std::u16string rfCodeTableInFull(std::u16string_view text) {
    std::u16string full;
    // Slashes inside the texts are doubled before the closing one is added, so reading the result
    // gives the same entries.
    for (const RFCodeTableEntry& entry : rfReadCodeTable(text))
        full += ShrDoubled(entry.display + u'\t' + entry.value, u"/") + u'/';
    return full;
}

bool rfIsSameCode(std::u16string_view a, std::u16string_view b) {
    return ShrWithoutPadding(a) == ShrWithoutPadding(b);
}

void RFCodeIndex::clear() {
    m_asWritten.clear();
    m_withoutBlanks.clear();
}

void RFCodeIndex::add(std::u16string_view text, int place) {
    // emplace keeps an existing key, which is why the first of equal texts wins.
    m_asWritten.emplace(text, place);
    if (const std::u16string_view bare = m_bare(text); bare.size() < text.size())
        m_withoutBlanks.emplace(bare, place);
}

int RFCodeIndex::find(std::u16string_view text) const {
    const std::u16string_view bare = m_bare(text);
    // With "A " and "A" listed, "A " finds the first and "A   " the second; only then do listed
    // texts with blanks removed count.
    for (const std::u16string_view wanted : {text, bare})
        if (const auto found = m_asWritten.find(wanted); found != m_asWritten.end())
            return found->second;
    const auto found = m_withoutBlanks.find(bare);
    return found == m_withoutBlanks.end() ? -1 : found->second;
}

bool RFCodeTable::hasNamesakes(std::u16string_view display) const {
    const int first = findDisplay(display);
    return first >= 0 && std::ranges::any_of(entries, [&](const RFCodeTableEntry& other) {
               return other.display == entries[size_t(first)].display && other.value != entries[size_t(first)].value;
           });
}

RFCodeTable::RFCodeTable(std::u16string_view text) : text(text), entries(rfReadCodeTable(text)) {
    for (size_t i = 0; i < entries.size(); i++) {
        m_byValue.add(entries[i].value, int(i));
        m_byDisplay.add(entries[i].display, int(i));
    }
}
