#include "rf/engine/rows/store/code_table.h"

#include "runtime/text/text.h"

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
    for (const RFCodeTableEntry& entry : rfReadCodeTable(text))
        full += ShrDoubled(entry.display + u'\t' + entry.value, u"/") + u'/';
    return full;
}

RFCodeTable::RFCodeTable(std::u16string_view text) : text(text), entries(rfReadCodeTable(text)) {
    for (size_t i = 0; i < entries.size(); i++) {
        m_byValue.emplace(entries[i].value, int(i));
        m_byDisplay.emplace(entries[i].display, int(i));
    }
}
