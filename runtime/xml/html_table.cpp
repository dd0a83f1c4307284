/*
 * Reads a page of HTML into a rectangle of cells, or gives nothing when the page holds a second
 * table or text outside the cells. libxml2 parses and reports events to a TableReader, which
 * gathers the text of the open cell and stores it when the cell ends, be it by an end tag, the
 * next cell or row, or the end of the page. Once m_hasMore is set or an exception is kept, further
 * events are ignored. The table may not have more cells than the page has bytes, whatever its
 * spans claim.
 */
#include "runtime/xml/html_table.h"

#include "runtime/text/text.h"

#include <libxml/HTMLparser.h>
#include <libxml/parserInternals.h>

#include <algorithm>
#include <charconv>
#include <climits>
#include <exception>
#include <map>

namespace {

using Name = const xmlChar*;

constexpr char16_t kLineEnd = u'\u2028'; // of <br>, until it is told apart from those of the markup
constexpr char16_t kHardBlank = u'\u00A0';

bool isBlank(char16_t c) {
    return c == u' ' || c == u'\t' || c == u'\r' || c == u'\n';
}

// Where markup goes on in the next line there is one blank, or none at the edge of a line. Other blanks are the text's,
// as spreadsheets write them.
std::u16string withoutMarkupLines(std::u16string_view text) {
    std::u16string plain;
    for (size_t at = 0; at < text.size();) {
        if (!isBlank(text[at])) {
            plain += text[at++];
            continue;
        }
        const size_t end = size_t(std::find_if_not(text.begin() + ptrdiff_t(at), text.end(), isBlank) - text.begin());
        const std::u16string_view blanks = text.substr(at, end - at);
        const bool isAtEdge = plain.empty() || plain.back() == kLineEnd || end == text.size() || text[end] == kLineEnd;
        // "a \n  b" becomes "a b", while "a  b" keeps both blanks. At the start, at the end or
        // beside a kLineEnd a run with a line break vanishes.
        if (blanks.find_first_of(u"\r\n") == blanks.npos)
            plain += blanks;
        else if (!isAtEdge)
            plain += u' ';
        at = end;
    }
    return plain;
}

// Beside another blank or at an edge a hard one only keeps its place. Between two letters it is meant.
std::u16string cellText(std::u16string_view written) {
    std::u16string text = withoutMarkupLines(written);
    // For the first character at - 1 wraps round to the largest size_t, which the bounds test
    // refuses, so an edge counts as not kept.
    const auto isKept = [&](size_t at) {
        constexpr std::u16string_view kBlanks = u" \u00A0\u2028";
        return at < text.size() && kBlanks.find(text[at]) == kBlanks.npos;
    };
    for (size_t at = 0; at < text.size(); ++at)
        if (text[at] == kHardBlank && !(isKept(at - 1) && isKept(at + 1)))
            text[at] = u' ';
    if (text.size() == 1 && text.front() == kLineEnd) // that is how an empty cell has its height
        return {};
    std::ranges::replace(text, kLineEnd, u'\n');
    return text;
}

class TableReader {
public:
    std::optional<ShrHtmlTable> read(std::string_view page) {
        m_letters = page.size();
        const htmlParserCtxtPtr parser = htmlCreateMemoryParserCtxt(page.data(), int(page.size()));
        if (!parser)
            return std::nullopt;
        *parser->sax = handler();
        parser->userData = this;
        // ShrReadHtmlTable has made the bytes UTF-8, so a charset that the page declares must not
        // count.
        htmlCtxtUseOptions(parser,
                           HTML_PARSE_NONET | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING | HTML_PARSE_IGNORE_ENC);
        xmlSwitchEncoding(parser, XML_CHAR_ENCODING_UTF8);
        htmlParseDocument(parser);
        xmlFreeDoc(parser->myDoc);
        htmlFreeParserCtxt(parser);
        if (m_exception)
            std::rethrow_exception(m_exception);
        endCell();
        if (m_hasMore || m_lines.empty())
            return std::nullopt;
        return rectangle();
    }

private:
    // No exception may fly through the library.
    static void guarded(void* context, auto event) {
        auto& reader = *static_cast<TableReader*>(context);
        // The handlers assign m_hasMore plainly; stopping here keeps a later false from undoing a
        // true.
        if (reader.m_hasMore || reader.m_exception)
            return;
        try {
            event(reader);
        } catch (...) {
            reader.m_exception = std::current_exception();
        }
    }

    static xmlSAXHandler handler() {
        xmlSAXHandler events = {};
        events.startElement = [](void* reader, Name name, Name* attributes) {
            guarded(reader, [&](TableReader& r) { r.start(reinterpret_cast<const char*>(name), attributes); });
        };
        events.endElement = [](void* reader, Name name) {
            guarded(reader, [&](TableReader& r) { r.end(reinterpret_cast<const char*>(name)); });
        };
        events.characters = events.ignorableWhitespace = [](void* reader, Name text, int size) {
            guarded(reader, [&](TableReader& r) { r.text({reinterpret_cast<const char*>(text), size_t(size)}); });
        };
        // With no handler libxml2 would pass these to characters, and text outside a cell makes
        // the page be refused.
        events.cdataBlock = [](void*, Name, int) {}; // scripts and styles
        return events;
    }

    // What nobody sees in the table, such as remarks about a cell.
    static bool isUnseen(std::string_view name) { return name == "title" || name == "comment"; }

    void start(std::string_view name, Name* attributes) {
        if (isUnseen(name)) {
            ++m_unseen;
        } else if (name == "table") {
            m_hasMore = std::exchange(m_hasTable, true);
        } else if (name == "tr") {
            // Must come before the new line is added, as endCell writes into m_lines.back().
            endCell(); // markup may leave it open
            m_lines.emplace_back();
        } else if (name == "td" || name == "th") {
            startCell(attributes);
        } else if (m_isInCell && (name == "br" || ((name == "p" || name == "div") && !ShrTrim(m_text).empty()))) {
            // A paragraph breaks the line only after some text: two paragraphs "a" and "b" give
            // "a\nb", with no empty line in front.
            m_text += kLineEnd;
        }
    }

    void end(std::string_view name) {
        if (isUnseen(name))
            --m_unseen;
        if (name == "td" || name == "th")
            endCell();
    }

    void text(std::string_view piece) {
        if (m_unseen > 0)
            return;
        const std::u16string text = ShrFromUtf8(piece);
        if (m_isInCell)
            m_text += text;
        else
            m_hasMore = !std::ranges::all_of(text, isBlank);
    }

    void endCell() {
        if (std::exchange(m_isInCell, false))
            m_lines.back()[m_column].text = cellText(m_text);
    }

    void startCell(Name* attributes) {
        endCell();
        if (m_lines.empty())
            m_lines.emplace_back();
        const size_t line = m_lines.size() - 1;
        ShrHtmlCell cell;
        size_t across = 1, down = 1;
        for (; attributes && *attributes; attributes += 2) {
            const std::string_view name = reinterpret_cast<const char*>(attributes[0]);
            const std::string_view value = attributes[1] ? reinterpret_cast<const char*>(attributes[1]) : "";
            if (name == "sdval")
                cell.value = numberIn<double>(withPoint(std::string(value)));
            else if (name == "colspan")
                across = std::clamp<size_t>(numberIn<size_t>(value).value_or(1), 1, kMostAcross);
            else if (name == "rowspan")
                down = std::clamp<size_t>(numberIn<size_t>(value).value_or(1), 1, kMostDown);
        }
        std::vector<ShrHtmlCell>& cells = m_lines[line];
        const size_t before = cells.size();
        while (isCovered(cells.size(), line))
            cells.emplace_back();
        m_column = cells.size();
        cells.push_back(std::move(cell));
        // The text goes to the first column of a span; the others stay empty.
        cells.resize(m_column + across);
        if (down > 1)
            for (size_t column = m_column; column < cells.size(); ++column)
                m_coveredUntil[column] = line + down;
        m_text.clear();
        m_isInCell = true;
        m_cellCount += cells.size() - before;
        // Filled columns count too. One short cell with a colspan of 1000 can exceed the letters
        // of a small page, which is then refused.
        m_hasMore = m_cellCount > m_letters;
    }

    bool isCovered(size_t column, size_t line) const {
        const auto covered = m_coveredUntil.find(column);
        return covered != m_coveredUntil.end() && line < covered->second;
    }

    // Some spreadsheets write their values with the decimal sign of the country.
    static std::string withPoint(std::string value) {
        // "1,5" reads as 1.5. "1.000,5" turns into "1.000.5", which numberIn refuses, so that cell
        // has no value.
        std::ranges::replace(value, ',', '.');
        return value;
    }

    // The whole text must be a number: "2px", "-1" for a size_t and values out of range give
    // nothing, which a span takes as 1.
    template <typename Number>
    static std::optional<Number> numberIn(std::string_view text) {
        Number number = 0;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
    }

    std::optional<ShrHtmlTable> rectangle() {
        const size_t width = std::ranges::max(m_lines, {}, &std::vector<ShrHtmlCell>::size).size();
        // One wide line among many short ones makes the table grow when they are padded, so the
        // full rectangle is held against the page size as well.
        if (width == 0 || width * m_lines.size() > m_letters)
            return std::nullopt;
        for (std::vector<ShrHtmlCell>& line : m_lines)
            line.resize(width);
        return std::move(m_lines);
    }

    static constexpr size_t kMostAcross = 1000, kMostDown = 65'534; // as browsers have it

    ShrHtmlTable m_lines;
    std::map<size_t, size_t> m_coveredUntil; // by columns: the line below a cell that covers several
    std::u16string m_text;                   // of the cell at hand
    size_t m_column = 0;
    size_t m_letters = 0, m_cellCount = 0; // a cell that claims a thousand columns is written in a few letters
    int m_unseen = 0;
    bool m_isInCell = false, m_hasTable = false, m_hasMore = false;
    std::exception_ptr m_exception;
};

} // namespace

std::optional<ShrHtmlTable> ShrReadHtmlTable(std::u16string_view page) {
    if (page.find(u"<t") == page.npos && page.find(u"<T") == page.npos)
        return std::nullopt;
    const std::string bytes = ShrToUtf8(page);
    // libxml2 takes the size as an int, so a longer page is refused before read casts it.
    return bytes.size() <= size_t(INT_MAX) ? TableReader().read(bytes) : std::nullopt;
}
