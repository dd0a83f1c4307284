// xlsx: a package of XML.
#include "modules/workbook/package.h"
#include "modules/workbook/workbook.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <map>
#include <utility>

namespace {

const std::string kSheetSchema = "spreadsheetml/2006/main";
const std::string kTypesOfSheets = "application/vnd.openxmlformats-officedocument.spreadsheetml.";

std::string typesOfParts() {
    const auto type = [](const std::string& name, const std::string& type) {
        return "<Override PartName=\"/xl/" + name + "\" ContentType=\"" + kTypesOfSheets + type + "+xml\"/>";
    };
    return R"(<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>)"
           R"(<Default Extension="xml" ContentType="application/xml"/>)" +
           type("workbook.xml", "sheet.main") + type("worksheets/sheet1.xml", "worksheet") +
           type("styles.xml", "styles");
}

void addEscaped(std::string& xml, std::u16string_view text);

// `rows` are those with filter buttons, as "$A$1:$E$4".
std::string bookPart(bool hasHeadings, std::u16string_view sheetName, const std::string& rows) {
    std::string name, quoted;
    addEscaped(name, sheetName);
    for (const char c : name)
        quoted.append(c == '\'', '\'') += c;
    const auto named = [&](const std::string& attributes, const std::string& cells) {
        return "<definedName name=\"_xlnm." + attributes + " localSheetId=\"0\">'" + quoted + "'!" + cells +
               "</definedName>";
    };
    const std::string names = "<definedNames>" + named(R"(_FilterDatabase" hidden="1")", rows) +
                              named(R"(Print_Titles")", "$1:$1") + "</definedNames>"; // on each sheet of paper
    return xmlPart(
        "workbook", kSheetSchema,
        R"(<bookViews><workbookView xWindow="240" yWindow="15" windowWidth="16095" windowHeight="9660"/>)"
        R"(</bookViews><sheets><sheet name=")" +
            name +
            R"(" sheetId="1" )"
            R"(xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" r:id="rId1"/></sheets>)" +
            (hasHeadings ? names : ""));
}

// Readers take "_x0041_" for the letter A, unless its first character is written that way itself. A line ends with a
// line feed alone: anything else would be seen.
void addEscaped(std::string& xml, std::u16string_view text) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    const auto isDigit = [](char16_t c) { return c < 0x80 && std::isxdigit(int(c)); };
    const auto addCode = [&](char16_t c) {
        xml += "_x";
        for (int shift = 12; shift >= 0; shift -= 4)
            xml += kDigits[(c >> shift) & 15];
        xml += '_';
    };
    size_t plain = 0; // where what needs no escape begins
    const auto addPlain = [&](size_t end) { xml += ShrToUtf8(text.substr(plain, end - plain)); };
    for (size_t at = 0; at < text.size(); ++at) {
        const char16_t c = text[at];
        const bool isLine = c == u'\r' && at + 1 < text.size() && text[at + 1] == u'\n';
        const bool isCode = (c < u' ' && c != u'\n' && c != u'\t') || c >= 0xFFFE;
        const bool looksLikeCode = c == u'_' && at + 6 < text.size() && text[at + 1] == u'x' && text[at + 6] == u'_' &&
                                   std::all_of(&text[at + 2], &text[at + 6], isDigit);
        const char* const name = c == u'&'   ? "&amp;"
                                 : c == u'<' ? "&lt;"
                                 : c == u'>' ? "&gt;"
                                 : c == u'"' ? "&quot;"
                                             : "";
        if (!*name && !isCode && !looksLikeCode)
            continue;
        addPlain(at);
        plain = at + 1;
        xml += name;
        if (!*name && !isLine)
            addCode(c);
    }
    addPlain(text.size());
}

// How many lines a text takes in the widest column.
int linesOf(std::u16string_view text) {
    constexpr int kRoom = kWidestText * 10 + 20; // and a little of the margin
    int lines = 1, line = 0, word = 0;           // how wide what stands in the last ones is
    for (const char16_t c : text) {
        const int width = widthOfLetter(c);
        word = c == u' ' ? 0 : c >= kFirstWideLetter ? width : word + width; // a line may end at each wide letter
        line += width;
        if (c == u'\n') {
            ++lines;
            line = word = 0;
        } else if (line > kRoom && c != u' ') {
            ++lines;
            line = word = word > kRoom ? width : word;
        }
    }
    return lines;
}

// "AB" is column 27.
std::string lettersOf(int column) {
    std::string letters;
    for (int rest = column + 1; rest > 0; rest = (rest - 1) / 26)
        letters.insert(letters.begin(), char('A' + (rest - 1) % 26));
    return letters;
}

template <typename Number>
void addNumberText(std::string& xml, Number number) {
    char digits[32];
    xml.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
}

// What cells look like: these, then the columns' own formats. Each has two styles, the second for rows of several
// lines, where all begins with the first.
enum Look : int {
    kFirstFormat,
    kWrapped = kFirstFormat + int(std::size(kShrCellFormats)),
    kHeading,
    kHeadingOfNumbers,
    kTotal, // also of nothing, for its line
    kTotalOfNumbers,
    kFirstIndented, // all the above once more, for texts beside another column
    kFirstOwnFormat = 2 * kFirstIndented
};
enum class Line : int { none, below, above };   // of headings and of totals, which are bold
constexpr int kLooksOfOwn = 4, kTotalOfOwn = 2; // each with its twin

const std::string kAtRight = " horizontal=\"right\" indent=\"" + std::to_string(kRoomForArrow) + '"';

class Xlsx final : public Workbook {
public:
    explicit Xlsx(std::u16string_view file) : m_file(file) {}

    void keepHeadings() override { m_hasHeadings = true; }
    void setTitle(std::u16string_view title) override { m_title = title; }
    void beginAtRight() override { m_isFromRight = true; }
    void setFormat(int column, std::u16string_view format) override {
        Column& formatted = columnAt(column);
        if (formatted.ownLook == 0) {
            formatted.ownLook = kFirstOwnFormat + kLooksOfOwn * int(m_formatted.size());
            m_formatted.push_back(column);
        }
        formatted.format = format;
    }
    void setWidth(int column, int characters) override { m_widths[column] = characters; }

    // A text that is longer than its column goes on below.
    void addText(int row, int column, std::u16string_view text) override {
        const int lines = row == 0 ? 1 : linesOf(text);
        const bool isHeading = m_hasHeadings && row == 0;
        moveTo(row);
        m_linesOfRow = std::max(m_linesOfRow, lines);
        beginCell(column, row == m_totals ? kTotal
                          : isHeading     ? columnAt(column).endsAtRight() ? kHeadingOfNumbers : kHeading
                          : lines > 1     ? kWrapped
                                          : kFirstFormat);
        if (text.empty()) {
            m_cells += "/>";
            return;
        }
        const auto isBlank = [](char16_t c) { return c <= u' '; };
        m_cells += isBlank(text.front()) || isBlank(text.back()) ? R"( t="inlineStr"><is><t xml:space="preserve">)"
                                                                 : R"( t="inlineStr"><is><t>)";
        addEscaped(m_cells, text);
        m_cells += "</t></is></c>";
    }
    void addNumber(int row, int column, const ShrCellNumber& number) override {
        if (number.format == ShrCellFormat::general) {
            beginNumber(row, column);
        } else {
            moveTo(row);
            beginCell(column, kFirstFormat + int(number.format));
        }
        m_cells += "><v>";
        addNumberText(m_cells, number.value);
        m_cells += "</v></c>";
    }

    void beginTotals() override { m_totals = m_row + 1; }
    void addSum(int row, int column, double number) override {
        constexpr std::string_view kSumOfShown = "109";
        beginNumber(row, column);
        const std::string& letters = columnAt(column).letters;
        m_cells.append("><f>SUBTOTAL(").append(kSumOfShown).append(",").append(letters);
        m_cells += (m_hasHeadings ? "2:" : "1:") + letters + std::to_string(row) + ")</f><v>";
        addNumberText(m_cells, number);
        m_cells += "</v></c>";
    }

    bool save() override {
        endRow();
        m_rows.add("</sheetData>" + (m_hasHeadings ? "<autoFilter ref=\"" + filtered() + "\"/>" : "") + paper());
        std::string sheet = xmlPart("worksheet", kSheetSchema, beforeRows());
        sheet.resize(sheet.rfind("</"));
        return writePackage(
            m_file,
            {"xml", typesOfParts(), bookPart(m_hasHeadings, sheetNameOf(m_title), filtered("$")), stylesPart(), sheet},
            m_rows);
    }

private:
    struct Column {
        std::string letters;
        int ownLook = 0; // of its plain numbers
        std::u16string format;

        bool endsAtRight() const { return ownLook != 0 && !showsWords(format); }
    };
    Column& columnAt(int column) {
        while (m_columns.size() <= size_t(column))
            m_columns.push_back({lettersOf(int(m_columns.size()))});
        return m_columns[size_t(column)];
    }

    void beginNumber(int row, int column) {
        const int own = columnAt(column).ownLook;
        moveTo(row);
        if (row == m_totals)
            writeCell(column, own ? own + kTotalOfOwn : kTotalOfNumbers);
        else
            writeCell(column, own ? own : kFirstFormat);
    }

    // Of what begins at the left, all but plain numbers and their headings.
    void beginCell(int column, int look) {
        columnAt(column);
        writeCell(column, look + (look != kHeadingOfNumbers && column > 0 ? int(kFirstIndented) : 0));
    }

    // LibreOffice takes a number for the one before it when they differ in their formats alone, and forgets how it is
    // aligned. So each own format has a twin that only a program can tell from it.
    void writeCell(int column, int look) {
        if (std::min(look, m_lastLook) >= kFirstOwnFormat && look != m_lastLook && m_lastLook % 2 == 0)
            ++look;
        m_lastLook = look;
        m_cells += "<c r=\"";
        m_cells += columnAt(column).letters;
        m_cells += m_rowNumber;
        m_cells += "\" s=\"";
        addNumberText(m_cells, 2 * look);
        m_cells += '"';
    }

    void moveTo(int row) {
        if (row == m_row)
            return;
        endRow();
        m_row = row;
        m_rowNumber = std::to_string(row + 1);
    }
    // Excel would find the height by itself; others take a row without one to be as low as all.
    void endRow() {
        constexpr int kHighest = 409, kLine = 15;
        if (m_row < 0)
            return;
        m_rows.add("<row r=\"" + m_rowNumber + "\"");
        if (m_linesOfRow > 1)
            m_rows.add(" ht=\"" + std::to_string(std::min(m_linesOfRow * kLine, kHighest)) + "\" customHeight=\"1\"");
        m_rows.add(">");
        if (m_linesOfRow > 1)
            beginAtTop();
        m_rows.add(m_cells);
        m_rows.add("</row>");
        m_cells.clear();
        m_linesOfRow = 1;
    }

    // The second style of a look differs in the last digit. No text has a quote of its own.
    void beginAtTop() {
        constexpr std::string_view kStyle = " s=\"";
        for (size_t at = m_cells.find(kStyle); at != m_cells.npos; at = m_cells.find(kStyle, at))
            ++m_cells[(at = m_cells.find('"', at + kStyle.size())) - 1];
    }

    std::string allCells() const {
        return "A1:" + lettersOf(std::max(int(m_columns.size()) - 1, 0)) + std::to_string(std::max(m_row, 0) + 1);
    }

    // The rows with filter buttons. `fix` stands before each letter and number of a fixed place.
    std::string filtered(const std::string& fix = {}) const {
        return fix + "A" + fix + "1:" + fix + lettersOf(std::max(int(m_columns.size()) - 1, 0)) + fix +
               std::to_string(std::max(m_row, 0) + 1 - int(m_totals >= 0));
    }

    // Columns stand side by side on a sheet as long as their letters can be read.
    int allWidths() const {
        int sum = 0;
        for (const auto& [column, width] : m_widths)
            sum += width;
        return sum;
    }
    bool isFitToPaper() const { return allWidths() <= 250; }
    std::string paper() const {
        constexpr int kUpright = 90; // digits
        std::u16string title = m_title;
        for (size_t at = 0; (at = title.find(u'&', at)) != title.npos; at += 2) // else it begins a code
            title.insert(at, 1, u'&');
        std::string xml =
            R"(<pageMargins left="0.4" right="0.4" top="0.75" bottom="0.75" header="0.3" footer="0.3"/><pageSetup)" +
            std::string(isFitToPaper() ? " fitToHeight=\"0\"" : "") + " orientation=\"" +
            (allWidths() > kUpright ? "landscape" : "portrait") + "\"/><headerFooter><oddHeader>";
        addEscaped(xml, title.empty() ? u"" : u"&L&\"Calibri,Bold\"&14" + title);
        return xml + "</oddHeader><oddFooter>&amp;R&amp;P / &amp;N</oddFooter></headerFooter></worksheet>";
    }

    // With headings the first row stays when the others scroll.
    std::string beforeRows() const {
        std::string xml = isFitToPaper() ? R"(<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>)" : "";
        xml += "<dimension ref=\"" + allCells() + "\"/><sheetViews><sheetView" +
               (m_isFromRight ? " rightToLeft=\"1\"" : "") + R"( tabSelected="1" workbookViewId="0">)";
        if (m_hasHeadings)
            xml += R"(<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>)"
                   R"(<selection pane="bottomLeft"/>)";
        xml += R"(</sheetView></sheetViews><sheetFormatPr defaultRowHeight="15"/>)";
        xml += m_widths.empty() ? "" : "<cols>";
        for (const auto& [column, characters] : m_widths) {
            const std::string number = std::to_string(column + 1);
            xml += "<col min=\"" + number + "\" max=\"" + number + "\" width=\"" + std::to_string(characters) +
                   ".7109375\" customWidth=\"1\"/>"; // with the margin of a cell
        }
        return xml + (m_widths.empty() ? "" : "</cols>") + "<sheetData>";
    }

    // In the order of the looks.
    std::string stylesPart() const {
        constexpr int kFirstFreeFormat = 164;
        std::string formats, looks;
        int formatCount = 0, styleCount = 0;
        const auto addLook = [&](std::u16string_view format, Line line, const std::string& alignment,
                                 bool isTwin = false) {
            std::string number = "0";
            if (!format.empty()) {
                number = std::to_string(kFirstFreeFormat + formatCount++);
                formats += "<numFmt numFmtId=\"" + number + "\" formatCode=\"";
                addEscaped(formats, format);
                formats += "\"/>";
            }
            const bool isBold = line != Line::none;
            const std::string style =
                "<xf numFmtId=\"" + number + "\" fontId=\"" + (isBold ? "1" : "0") + "\" fillId=\"0\" borderId=\"" +
                std::to_string(int(line)) + R"(" xfId="0")" + (format.empty() ? "" : R"( applyNumberFormat="1")") +
                (isBold || isTwin ? R"( applyFont="1")" : "") + (isBold ? R"( applyBorder="1")" : "");
            for (const std::string vertical : {isBold ? "" : R"( vertical="center")", R"( vertical="top")"})
                looks += style + R"( applyAlignment="1"><alignment)" + vertical + alignment + "/></xf>";
            styleCount += 2;
        };
        const std::string atLeft = R"( horizontal="left")", indented = atLeft + R"( indent="1")";
        for (const std::string& indent : {std::string(), indented}) {
            addLook({}, Line::none, indent); // general: numbers at the right, texts at the left
            for (const std::string_view format : std::span(kShrCellFormats).subspan(1))
                addLook(ShrFromUtf8(format), Line::none, indent.empty() ? atLeft : indent);
            addLook({}, Line::none, indent + R"( wrapText="1")");
            for (const Line line : {Line::below, Line::above}) {
                addLook({}, line, indent);
                addLook({}, line, kAtRight);
            }
        }
        for (const int column : m_formatted) {
            const std::u16string& format = m_columns[size_t(column)].format;
            const std::string& alignment = !showsWords(format) ? kAtRight : column > 0 ? indented : atLeft;
            for (const Line line : {Line::none, Line::above})
                for (const bool isTwin : {false, true})
                    addLook(format, line, alignment, isTwin);
        }

        const auto list = [](const std::string& name, int count, const std::string& entries) {
            return count == 0 ? ""
                              : "<" + name + " count=\"" + std::to_string(count) + "\">" + entries + "</" + name + ">";
        };
        const auto font = [](const std::string& weight) {
            return "<font>" + weight + R"(<sz val="11"/><name val="Calibri"/><family val="2"/></font>)";
        };
        return xmlPart("styleSheet", kSheetSchema,
                       list("numFmts", formatCount, formats) + list("fonts", 2, font("") + font("<b/>")) +
                           list("fills", 2,
                                R"(<fill><patternFill patternType="none"/></fill>)"
                                R"(<fill><patternFill patternType="gray125"/></fill>)") +
                           list("borders", 3,
                                "<border><left/><right/><top/><bottom/><diagonal/></border>"
                                R"(<border><left/><right/><top/><bottom style="thin"><color auto="1"/></bottom>)"
                                "<diagonal/></border>"
                                R"(<border><left/><right/><top style="thin"><color auto="1"/></top><bottom/>)"
                                "<diagonal/></border>") +
                           list("cellStyleXfs", 1, R"(<xf numFmtId="0" fontId="0" fillId="0" borderId="0"/>)") +
                           list("cellXfs", styleCount, looks) +
                           list("cellStyles", 1, R"(<cellStyle name="Normal" xfId="0" builtinId="0"/>)"));
    }

    const std::u16string m_file;
    std::u16string m_title;
    std::vector<Column> m_columns;
    std::vector<int> m_formatted; // columns, in the order of their own looks
    std::map<int, int> m_widths;  // in characters, by column
    SheetRows m_rows;
    std::string m_cells, m_rowNumber; // of the last one
    bool m_hasHeadings = false, m_isFromRight = false;
    int m_totals = -1; // the row
    int m_row = -1, m_linesOfRow = 1, m_lastLook = kFirstFormat;
};

} // namespace

std::unique_ptr<Workbook> makeXlsx(std::u16string_view file) {
    return std::make_unique<Xlsx>(file);
}
