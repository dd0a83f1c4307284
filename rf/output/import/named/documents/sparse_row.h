// The values of a row whose source names each of them: XML and JSON, where every row may have other names.
#pragma once

#include "rf/output/import/named/named_rows.h"
#include "runtime/text/text.h"

#include <unordered_map>

class RFNameList {
public:
    // Counted from 0, in the order in which they were met.
    size_t numberOf(std::u16string_view name) {
        const auto [found, isNew] = m_numbers.try_emplace(std::u16string(name), m_numbers.size());
        if (isNew)
            names.emplace_back(name);
        return found->second;
    }
    std::vector<std::u16string> names;

private:
    std::unordered_map<std::u16string, size_t> m_numbers;
};

// What a row costs does not grow with the names that others have.
class RFSparseRow {
public:
    RFSparseRow(std::vector<RFNamedValue>& values, size_t nameCount) : m_values(values), m_sources(nameCount) {
        m_values.assign(nameCount, {});
    }
    void begin() {
        for (const size_t number : m_given)
            m_values[number] = {};
        m_given.clear();
    }
    // Two fields may give the same value under one name. Different values, or one field twice, fit no item.
    void add(size_t number, const RFNamedValue& value, uint32_t source) {
        uint32_t& last = m_sources[number];
        RFNamedValue& known = m_values[number];
        const bool isSame = last != source && known.text == value.text && known.kind == value.kind;
        if (known.kind == RFNamedValue::Kind::missing)
            known = value;
        else if (!isSame)
            known = {RFNamedValue::Kind::several};
        last = source;
        m_given.push_back(number);
    }
    bool has(size_t number) const { return m_values[number].kind != RFNamedValue::Kind::missing; }

private:
    std::vector<RFNamedValue>& m_values;
    std::vector<uint32_t> m_sources; // of the last values
    std::vector<size_t> m_given;
};
