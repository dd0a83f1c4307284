// Lines of fields with tabs, commas or semicolons between them, read strictly: where a quote leaves open what belongs
// to a field, the file is refused.
#include "rf/output/import/import.h"
#include "rf/output/import/long_text.h"
#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/readers.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

class TextRows final : public RFNamedRows {
public:
    TextRows(const RFNamedRequest& request, bool hasTabs) : m_region(request.region), m_text(open(request.file)) {
        hasNames = request.hasNames;
        hasPlainNumbers = false;
        m_tellsSeparator = hasTabs || readSeparator();
        findSeparator();
        while (m_text.has(1) && m_text.isAtLineEnd())
            takeLineEnd();
        if (!m_text.has(1))
            throw RFUnreadableFile(RF_IMPORT_NO_TEXT, u"it is empty");
        readLine();
        m_namesLine = m_rowLine;
        if (hasNames)
            takeNames();
        else
            names.assign(m_fields.size(), {});
        m_isHeld = !hasNames;
    }

    // Banks and registries write a few lines about the file above its headings. One word alone may be anything there.
    void findNames(const ColumnsOf& columnsOf) override {
        constexpr int kMostLinesAbove = 50;
        const auto countFitting = [&] {
            return std::ranges::count_if(columnsOf(names), [](int column) { return column != kNoColumn; });
        };
        if (countFitting() > 0)
            return;
        const std::vector<std::u16string> first = names;
        while (m_text.has(1) && m_line <= kMostLinesAbove) {
            findSeparator();
            readLine();
            takeNames();
            if (names.size() > 1 && countFitting() > 1) {
                m_namesLine = m_rowLine;
                return;
            }
        }
        names = first;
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
            throw RFUnreadableFile(RF_IMPORT_DAMAGED,
                                   place() + u" has " + ShrIntegerText(int64_t(m_filled)) + u" values, and " +
                                       (m_namesLine == 1 ? u"the first line" : u"line " + ShrIntegerText(m_namesLine)) +
                                       u" has " + ShrIntegerText(int64_t(names.size())));
        m_values.clear();
        for (const Field& field : m_fields)
            m_values.push_back({field.isGiven() ? RFNamedValue::Kind::text : RFNamedValue::Kind::empty, textOf(field)});
        values = std::span(m_values).first(std::min(m_values.size(), names.size()));
        return true;
    }

    std::u16string place() const override { return u"line " + ShrIntegerText(m_rowLine); }

private:
    struct Field {
        size_t at, size; // in the texts of the row
        bool isQuoted;
        bool isGiven() const { return isQuoted || size > 0; } // "" is an empty text, where nothing at all is none
    };

    std::u16string_view textOf(const Field& field) const {
        return std::u16string_view(m_texts).substr(field.at, field.size);
    }

    static ShrTextPieces open(const std::u16string& file) {
        std::optional<ShrTextPieces> pieces = ShrTextPieces::ofFile(file);
        return pieces ? std::move(*pieces) : throw RFUnreadableFile(RF_IMPORT_NO_TEXT, u"it cannot be read");
    }

    // Spreadsheets read it from a line of its own: sep=;
    bool readSeparator() {
        constexpr std::u16string_view kWord = u"sep=";
        constexpr size_t kLength = kWord.size() + 1;
        if (!m_text.has(kLength) || !ShrEqualsIgnoringCase(m_text.first(kWord.size()), kWord) ||
            (m_text.has(kLength + 1) && !RFLongText::isLineEnd(m_text[kLength])))
            return false;
        m_separator = m_text.take(kLength).back();
        return true;
    }

    void findSeparator() {
        if (!m_tellsSeparator)
            m_separator = rfSeparatorOf(m_text.beginning(), m_region);
    }

    // Spreadsheets write a separator for each column that they ever had.
    void takeNames() {
        names.clear();
        for (const Field& field : std::span(m_fields).first(m_filled))
            names.emplace_back(textOf(field));
    }

    // The next line with a value. Empty lines are rows where there is one column alone.
    bool findRow() {
        constexpr char16_t kEndOfFile = 0x1A; // from the days of DOS
        while (m_text.has(1) && (m_text[0] != kEndOfFile || m_text.has(2))) {
            if (names.size() > 1 && m_text.isAtLineEnd()) {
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
            const bool isQuoted = readQuoted();
            if (!isQuoted)
                readPlain();
            m_fields.push_back({begin, m_texts.size() - begin, isQuoted});
            if (m_fields.back().size > 0)
                m_filled = m_fields.size();
        } while (m_text.accept(m_separator));
        if (m_text.has(1))
            takeLineEnd();
    }

    bool isAtFieldEnd(size_t at) {
        return !m_text.has(at + 1) || m_text[at] == m_separator || RFLongText::isLineEnd(m_text[at]);
    }

    void readPlain() {
        size_t size = 0;
        while (!isAtFieldEnd(size))
            ++size;
        const std::u16string_view field = m_text.take(size);
        // Such files also have a backslash before other signs, which would stay in the texts.
        if (field == u"\\N")
            throw RFUnreadableFile(
                RF_IMPORT_DAMAGED,
                u"line " + ShrIntegerText(m_line) +
                    u" has \\N, a database's own sign for no value: save it as CSV with empty fields");
        m_texts += field;
    }

    // False when the field is none in quotes. Between commas, blanks may stand around it.
    bool readQuoted() {
        const bool isTabbed = m_separator == u'\t';
        size_t at = 0;
        const auto passBlanks = [&] {
            while (!isTabbed && m_text.has(at + 1) && m_text[at] == u' ')
                ++at;
        };
        const auto isQuote = [&] { return m_text.has(at + 1) && m_text[at] == u'"'; };
        passBlanks();
        if (!isQuote())
            return false;
        const size_t begin = m_texts.size();
        int lines = 0;
        for (++at;; ++at) {
            if (isQuote() && (++at, !isQuote()))
                break;
            if (!m_text.has(at + 1))
                throw RFUnreadableFile(RF_IMPORT_DAMAGED,
                                       u"line " + ShrIntegerText(m_line) + u" has a quote that is never closed");
            m_texts += m_text[at];
            lines += m_text[at] == u'\n' || (m_text[at] == u'\r' && !(m_text.has(at + 2) && m_text[at + 1] == u'\n'));
        }
        passBlanks();
        if (!isAtFieldEnd(at)) {
            if (!isTabbed)
                throw RFUnreadableFile(RF_IMPORT_DAMAGED,
                                       u"line " + ShrIntegerText(m_line) +
                                           u" has a quote inside a text in quotes: it must be doubled");
            m_texts.resize(begin); // an ordinary text that begins with a word in quotes
            return false;
        }
        m_line += lines;
        m_text.take(at);
        return true;
    }

    void takeLineEnd() {
        ++m_line;
        m_text.take(m_text[0] == u'\r' && m_text.has(2) && m_text[1] == u'\n' ? 2 : 1);
    }

    const ShrRegion m_region;
    RFLongText m_text;
    char16_t m_separator = u'\t';
    bool m_tellsSeparator; // else the first line does

    int m_line = 1, m_rowLine = 1, m_namesLine = 1;
    std::u16string m_texts; // of the row, without quotes
    std::vector<Field> m_fields;
    size_t m_filled = 0; // fields up to the last that has a value
    std::vector<RFNamedValue> m_values;
    bool m_isHeld = false; // the row is still to be given out, behind the blank ones
    int m_blankRows = 0;
};

} // namespace

std::unique_ptr<RFNamedRows> rfOpenCsvRows(const RFNamedRequest& request) {
    return std::make_unique<TextRows>(request, false);
}

std::unique_ptr<RFNamedRows> rfOpenTabbedRows(const RFNamedRequest& request) {
    return std::make_unique<TextRows>(request, true);
}
