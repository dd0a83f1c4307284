// Lines of fields with tabs, commas or semicolons between them, read strictly: where a quote leaves open what belongs
// to a field, the file is refused.
#include "platform/files.h"
#include "rf/output/import/import.h"
#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/readers.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

class TextRows final : public RFNamedRows {
public:
    TextRows(const RFNamedRequest& request, std::string bytes, bool hasTabs) : m_file(std::move(bytes)) {
        hasNames = request.hasNames;
        hasPlainNumbers = false;
        has(kPiece);
        m_separator = hasTabs ? u'\t' : rfSeparatorOf(m_rest, request.region);
        while (has(1) && isLineEnd(m_rest[0]))
            takeLineEnd();
        if (!has(1))
            throw RFUnreadableFile(RF_IMPORT_NO_TEXT, u"it is empty");
        readLine();
        // Spreadsheets write a separator for each column that they ever had.
        names.assign(hasNames ? m_filled : m_fields.size(), {});
        for (size_t i = 0; i < names.size() && hasNames; ++i)
            names[i] = textOf(m_fields[i]);
        m_isHeld = !hasNames;
    }

    // Lines without any value are rows among others, and none at the end.
    bool next() override {
        if (m_blankRows == 0 && !m_isHeld)
            m_isHeld = findRow();
        if (m_blankRows > 0 && m_isHeld) {
            --m_blankRows;
            m_values.assign(names.size(), {RFNamedValue::Kind::empty});
            values = m_values;
            return true;
        }
        if (!std::exchange(m_isHeld, false))
            return false;
        if (m_filled > names.size())
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, place() + u" has " + ShrIntegerText(int64_t(m_filled)) +
                                                          u" values, and the first line has " +
                                                          ShrIntegerText(int64_t(names.size())));
        m_values.clear();
        for (const Field& field : m_fields)
            m_values.push_back({field.size > 0 ? RFNamedValue::Kind::text : RFNamedValue::Kind::empty, textOf(field)});
        values = std::span(m_values).first(std::min(m_values.size(), names.size()));
        return true;
    }

    std::u16string place() const override { return u"line " + ShrIntegerText(m_rowLine); }

private:
    struct Field {
        size_t at, size; // in the texts of the row
    };

    static bool isLineEnd(char16_t c) { return c == u'\r' || c == u'\n'; }

    std::u16string_view textOf(const Field& field) const {
        return std::u16string_view(m_texts).substr(field.at, field.size);
    }

    // The next line with a value. Empty lines are rows where there is one column alone.
    bool findRow() {
        constexpr char16_t kEndOfFile = 0x1A; // from the days of DOS
        while (has(1) && (m_rest[0] != kEndOfFile || has(2))) {
            if (names.size() > 1 && isLineEnd(m_rest[0])) {
                takeLineEnd();
                continue;
            }
            readLine();
            if (m_filled > 0 || names.size() < 2)
                return true;
            ++m_blankRows;
        }
        return false;
    }

    void readLine() {
        m_texts.clear();
        m_fields.clear();
        m_filled = 0;
        m_rowLine = m_line;
        do {
            const size_t begin = m_texts.size();
            if (!readQuoted())
                readPlain();
            m_fields.push_back({begin, m_texts.size() - begin});
            if (m_fields.back().size > 0)
                m_filled = m_fields.size();
        } while (has(1) && m_rest[0] == m_separator && skip(1));
        if (has(1))
            takeLineEnd();
    }

    void readPlain() {
        size_t size = 0;
        while (has(size + 1) && m_rest[size] != m_separator && !isLineEnd(m_rest[size]))
            ++size;
        // Such files also have a backslash before other signs, which would stay in the texts.
        if (m_rest.substr(0, size) == u"\\N")
            throw RFUnreadableFile(
                RF_IMPORT_DAMAGED,
                u"line " + ShrIntegerText(m_line) +
                    u" has \\N, a database's own sign for no value: save it as CSV with empty fields");
        m_texts += m_rest.substr(0, size);
        skip(size);
    }

    // False when the field is none in quotes. Between commas, blanks may stand around it.
    bool readQuoted() {
        const bool isTabbed = m_separator == u'\t';
        size_t at = 0;
        const auto passBlanks = [&] {
            while (!isTabbed && has(at + 1) && m_rest[at] == u' ')
                ++at;
        };
        passBlanks();
        if (!has(at + 1) || m_rest[at] != u'"')
            return false;
        const size_t begin = m_texts.size();
        int lines = 0;
        for (++at;; ++at) {
            if (has(at + 1) && m_rest[at] == u'"' && (!has(++at + 1) || m_rest[at] != u'"'))
                break;
            if (!has(at + 1))
                throw RFUnreadableFile(RF_IMPORT_DAMAGED,
                                       u"line " + ShrIntegerText(m_line) + u" has a quote that is never closed");
            m_texts += m_rest[at];
            lines += m_rest[at] == u'\n' || (m_rest[at] == u'\r' && !(has(at + 2) && m_rest[at + 1] == u'\n'));
        }
        passBlanks();
        if (has(at + 1) && m_rest[at] != m_separator && !isLineEnd(m_rest[at])) {
            if (!isTabbed)
                throw RFUnreadableFile(RF_IMPORT_DAMAGED,
                                       u"line " + ShrIntegerText(m_line) +
                                           u" has a quote inside a text in quotes: it must be doubled");
            m_texts.resize(begin); // an ordinary text that begins with a word in quotes
            return false;
        }
        m_line += lines;
        return skip(at);
    }

    bool takeLineEnd() {
        ++m_line;
        return skip(m_rest[0] == u'\r' && has(2) && m_rest[1] == u'\n' ? 2 : 1);
    }

    bool skip(size_t count) {
        m_rest.remove_prefix(count);
        return true;
    }

    // A long file is read piece by piece.
    bool has(size_t count) {
        while (m_rest.size() < count) {
            const std::u16string more = m_file.next(std::max(kPiece, m_rest.size()));
            if (more.empty())
                return false;
            m_text = std::u16string(m_rest) + more;
            m_rest = m_text;
        }
        return true;
    }

    static constexpr size_t kPiece = 1 << 16;
    char16_t m_separator;
    ShrTextPieces m_file;
    std::u16string m_text;
    std::u16string_view m_rest;

    int m_line = 1, m_rowLine = 1;
    std::u16string m_texts; // of the row, without quotes
    std::vector<Field> m_fields;
    size_t m_filled = 0; // fields up to the last that has a value
    std::vector<RFNamedValue> m_values;
    bool m_isHeld = false; // the row is still to be given out, behind the blank ones
    int m_blankRows = 0;
};

std::string readFile(const std::u16string& name) {
    std::optional<std::string> bytes = cvReadFile(name);
    if (!bytes)
        throw RFUnreadableFile(RF_IMPORT_NO_TEXT, u"it cannot be read");
    return std::move(*bytes);
}

} // namespace

std::unique_ptr<RFNamedRows> rfOpenCsvRows(const RFNamedRequest& request) {
    return std::make_unique<TextRows>(request, readFile(request.file), false);
}

std::unique_ptr<RFNamedRows> rfOpenTabbedRows(const RFNamedRequest& request) {
    return std::make_unique<TextRows>(request, readFile(request.file), true);
}
