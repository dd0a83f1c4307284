// Lines of fields with a separator between them, read strictly: where a quote leaves open what belongs to a field, the
// file is refused.
#pragma once

#include "rf/output/import/long_text.h"
#include "runtime/region.h"

#include <span>
#include <vector>

class RFTextLines {
public:
    struct Field {
        size_t at, size; // in the texts of the line
        bool isText;     // for certain, as quotes say, even if it is empty
    };
    // How a text tells its signs from those between the fields. Databases have a backslash before them, also where they
    // put texts in quotes. All is a text then but \N and NULL.
    enum class Marks { quotes, backslashes, backslashesInQuotes };

    RFTextLines(const std::u16string& file, bool hasTabs); // throws an RFUnreadableFile

    bool hasMore() { return m_text.has(1); }
    bool isAtLineEnd() { return m_text.isAtLineEnd(); }
    bool isAtEndOfFile() { return !m_text.has(1) || (m_text[0] == kEndOfFile && !m_text.has(2)); }
    // That of the next line counts, unless the file has named it.
    void findSeparator(const ShrRegion& region);
    char16_t separator() const { return m_separator; }
    void readLine();
    void takeLineEnd();

    const std::vector<Field>& fields() const { return m_fields; } // of the line
    std::u16string_view textOf(const Field& field) const {
        return std::u16string_view(m_texts).substr(field.at, field.size);
    }
    std::span<const Field> filled() const; // up to the last that has a value
    char16_t end() const { return m_end; } // the sign behind the line: 0 where the file ends without one
    const ShrBrokenLetters& brokenLetters() const { return m_text.brokenLetters(); } // of the file
    int line() const { return m_line; }                                              // that comes next, counted from 1

    Marks marks = Marks::quotes;

private:
    static constexpr char16_t kEndOfFile = 0x1A; // from the days of DOS

    bool readPlainLine();
    void readFields();
    bool isAtFieldEnd(size_t at);
    size_t lengthOfField();
    bool readText();
    [[noreturn]] void refuse(std::u16string_view why) const;

    RFLongText m_text;
    bool m_hasTabs; // unless its lines show another separator
    bool m_namesSeparator = false;
    char16_t m_separator = u'\t';
    int m_line = 1;
    std::u16string m_texts; // without quotes
    std::vector<Field> m_fields;
    char16_t m_end = 0;
};
