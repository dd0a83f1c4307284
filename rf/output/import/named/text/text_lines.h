// Lines of fields with a separator between them, read strictly: where a quote leaves open what belongs to a field, the
// file is refused.
#pragma once

#include "rf/output/import/long_text.h"
#include "runtime/region.h"

#include <vector>

class RFTextLines {
public:
    struct Field {
        size_t at, size; // in the texts of the line
        bool isText;     // for certain, as quotes say, even if it is empty
    };
    // How a text tells its signs from those between the fields. Databases have a backslash before them, also where they
    // put texts in quotes.
    // Some programs have nothing: there, a quote ends its text only before a separator.
    enum class Marks { quotes, none, backslashes, backslashesInQuotes };

    RFTextLines(const std::u16string& file, bool hasTabs); // throws an RFUnreadableFile

    bool hasMore() { return m_text.has(1); }
    bool isAtLineEnd() { return m_text.isAtLineEnd(); }
    bool isAtEndOfFile() { return !m_text.has(1) || (m_text[0] == kEndOfFile && !m_text.has(2)); }
    // The lines may tell their separator: that of the next one counts, unless the file has named it.
    void findSeparator(const ShrRegion& region);
    bool hasTabs() const { return m_separator == u'\t'; }
    char16_t separator() const { return m_separator; }
    void readLine();
    void takeLineEnd();

    const std::vector<Field>& fields() const { return m_fields; } // of the line
    std::u16string_view textOf(const Field& field) const {
        return std::u16string_view(m_texts).substr(field.at, field.size);
    }
    size_t filled() const;                   // fields up to the last that has a value
    bool hasEnd() const { return m_hasEnd; } // the line: the last one of a file may have none
    const ShrBrokenLetters& brokenLetters() const { return m_text.brokenLetters(); } // of the file
    int line() const { return m_line; }                                              // that comes next, counted from 1

    Marks marks = Marks::quotes;
    std::u16string none; // what stands for no value where backslashes mark the signs; all else is a text then

private:
    static constexpr char16_t kEndOfFile = 0x1A; // from the days of DOS

    bool readSeparator();
    bool readPlainLine();
    void readFields();
    bool isAtFieldEnd(size_t at);
    size_t lengthOfField();
    bool readEscaped();
    bool readQuoted();
    [[noreturn]] void refuse(std::u16string_view why) const;

    RFLongText m_text;
    char16_t m_separator = u'\t';
    bool m_tellsSeparator; // else the first line does
    int m_line = 1;
    std::u16string m_texts; // without quotes
    std::vector<Field> m_fields;
    bool m_hasEnd = true;
};
