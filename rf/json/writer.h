// Writes a JSON text token by token, without white space. Commas are added automatically. Throws when memory runs out.
#pragma once

#include "runtime/value/value.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

class CJsonSaxGenerator {
public:
    void StartObject() { separate(1), put(u'{'); }
    void EndObject() { reserve(1), put(u'}'); }
    void StartArray() { separate(1), put(u'['); }
    void EndArray() { reserve(1), put(u']'); }

    void WriteKey(std::u16string_view name) { WriteString(name), reserve(1), put(u':'); }
    void WriteString(std::u16string_view text);
    void WriteValue(const RFValueView& value);
    void WriteInt(int32_t value) { WriteValue(RFValueView::ofLong(value)); }
    // `json` is already JSON, such as a key that was written once for all rows.
    void WriteRaw(std::u16string_view json) {
        separate(json.size());
        m_end = std::copy(json.begin(), json.end(), m_end);
    }

    void writeMember(std::u16string_view name, std::u16string_view text) { WriteKey(name), WriteString(text); }
    void writeMember(std::u16string_view name, int32_t value) { WriteKey(name), WriteInt(value); }

    // It ends with a zero, and lasts until something else is written.
    const char16_t* GetText();
    void Reset();
    void Clear() { m_end = m_text.get(); } // keeps the memory

private:
    void put(char16_t unit) { *m_end++ = unit; }
    void reserve(size_t units) {
        if (size_t(m_limit - m_end) < units)
            grow(units);
    }
    // Writes a comma if needed, and reserves memory for `units` characters.
    void separate(size_t units) {
        reserve(units + 1);
        if (m_end != m_text.get() && m_end[-1] != u':' && m_end[-1] != u'[' && m_end[-1] != u'{')
            put(u',');
    }
    void grow(size_t units);
    void putEscaped(char16_t unit);
    void writeDateTime(const RFDateTime& value);

    // Not a string: realloc moves the pages of a long text instead of copying them.
    struct Free {
        void operator()(char16_t* text) const { std::free(text); }
    };
    std::unique_ptr<char16_t, Free> m_text;
    char16_t *m_end = nullptr, *m_limit = nullptr;
};
