#include "platform/richtext/rtf.h"

#include <QByteArray>

#include <algorithm>

namespace {

constexpr const char* kFamilies[] = {"nil", "roman", "swiss", "modern", "script", "decor"};
constexpr const char* kAlignments[] = {"", "\\qr", "\\qc", "\\qj"};
constexpr const char* kTabKinds[] = {"", "\\tqr", "\\tqc", "\\tqdec"};
constexpr std::pair<CVTextStyle, const char*> kStyles[] = {
    {CVTextStyle::bold, "\\b"},           {CVTextStyle::italic, "\\i"},      {CVTextStyle::underlined, "\\ul"},
    {CVTextStyle::struckOut, "\\strike"}, {CVTextStyle::subscript, "\\sub"}, {CVTextStyle::superscript, "\\super"},
};
constexpr std::pair<CVBorderSide, const char*> kBorders[] = {
    {CVBorderSide::top, "\\clbrdrt\\brdrs"},
    {CVBorderSide::left, "\\clbrdrl\\brdrs"},
    {CVBorderSide::bottom, "\\clbrdrb\\brdrs"},
    {CVBorderSide::right, "\\clbrdrr\\brdrs"},
};

// Its place in the table, where it is added if need be.
template <typename Entry>
int numberIn(std::vector<Entry>& table, const Entry& entry) {
    const size_t number = size_t(std::ranges::find(table, entry) - table.begin());
    if (number == table.size())
        table.push_back(entry);
    return int(number);
}

std::string instructionOf(std::u16string_view field) {
    for (const CVPageField& known : {kCVPageNumber, kCVPageCount})
        if (field == known.name)
            return cvEscapeRtf(known.instruction);
    return "MERGEFIELD \"" + cvEscapeRtf(field) + '"';
}

class Writer {
public:
    std::string write(const CVRichText& text) {
        for (const CVRichBlock& block : text.blocks)
            block.cells.empty() ? writeParagraph(block.paragraph, "", "\\par") : writeRow(block);
        const std::string body = std::exchange(m_rtf, "{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1");
        writeTables();
        return m_rtf + body + '}';
    }

private:
    void word(const char* name, int number) { m_rtf += '\\' + (name + std::to_string(number)); }
    void wordUnlessZero(const char* name, int number) {
        if (number != 0)
            word(name, number);
    }
    void colorWord(const char* name, std::optional<CVColor> color) {
        if (color)
            word(name, numberIn(m_colors, *color) + 1);
    }

    void writeTables() {
        m_rtf += "{\\fonttbl";
        for (size_t i = 0; i < m_fonts.size(); ++i)
            m_rtf += "{\\f" + std::to_string(i) + "\\f" + kFamilies[size_t(m_fonts[i].second)] + ' ' +
                     cvEscapeRtf(m_fonts[i].first) + ";}";
        m_rtf += '}';
        if (m_colors.empty())
            return;
        m_rtf += "{\\colortbl;";
        for (const CVColor color : m_colors) {
            word("red", cvRed(color));
            word("green", cvGreen(color));
            word("blue", cvBlue(color));
            m_rtf += ';';
        }
        m_rtf += '}';
    }

    void writeRow(const CVRichBlock& row) {
        m_rtf += "\\trowd";
        word("trgaph", row.cellGap);
        word("trleft", row.left);
        for (const CVTableCell& cell : row.cells) {
            for (const auto& [side, name] : kBorders)
                m_rtf += cell.borders.has(side) ? name : "";
            colorWord("clcbpat", cell.ground);
            word("cellx", cell.right);
        }
        for (const CVTableCell& cell : row.cells) {
            if (cell.paragraphs.empty())
                writeParagraph({}, "\\intbl", "\\cell");
            for (const CVParagraph& paragraph : cell.paragraphs)
                writeParagraph(paragraph, "\\intbl", &paragraph == &cell.paragraphs.back() ? "\\cell" : "\\par");
        }
        m_rtf += "\\row";
    }

    void writeParagraph(const CVParagraph& paragraph, const char* place, const char* end) {
        m_rtf += std::string("\\pard\\plain") + place;
        writeFormat(paragraph.format);
        if (!paragraph.marker.empty())
            m_rtf += "{\\pntext " + cvEscapeRtf(paragraph.marker) + "\\tab}";
        for (const CVRichRun& run : paragraph.runs)
            writeRun(run);
        if (paragraph.runs.empty())
            writeFormat(paragraph.endFormat);
        m_rtf += end;
    }

    void writeFormat(const CVParagraphFormat& format) {
        m_rtf += kAlignments[size_t(format.alignment)];
        wordUnlessZero("li", format.leftIndent);
        wordUnlessZero("ri", format.rightIndent);
        wordUnlessZero("fi", format.firstIndent);
        wordUnlessZero("sb", format.spaceBefore);
        wordUnlessZero("sa", format.spaceAfter);
        wordUnlessZero("sl", format.lineSpacing);
        wordUnlessZero("slmult", format.isSpacingMultiple);
        m_rtf += format.startsPage ? "\\pagebb" : "";
        m_rtf += format.isRightToLeft ? "\\rtlpar" : "";
        for (const CVTabStop& tab : format.tabs) {
            m_rtf += kTabKinds[size_t(tab.kind)];
            word("tx", tab.position);
        }
        if (format.list == CVListKind::bullets)
            m_rtf += "{\\*\\pn\\pnlvlblt{\\pntxtb\\bullet}}";
        else if (format.list == CVListKind::numbers)
            m_rtf += "{\\*\\pn\\pnlvlbody\\pndec\\pnstart1{\\pntxta.}}";
    }

    void writeFormat(const CVRichFormat& format) {
        word("f", numberIn(m_fonts, {format.face, format.family}));
        wordUnlessZero("fs", format.halfPoints);
        for (const auto& [style, name] : kStyles)
            m_rtf += format.styles.has(style) ? name : "";
        colorWord("cf", format.color);
        colorWord("highlight", format.ground);
    }

    void writeRun(const CVRichRun& run) {
        if (run.picture)
            return writePicture(*run.picture);
        if (!run.field.empty())
            m_rtf += "{\\field{\\*\\fldinst " + instructionOf(run.field) + "}{\\fldrslt";
        m_rtf += '{';
        writeFormat(run.format);
        m_rtf += ' ' + cvEscapeRtf(run.text) + (run.field.empty() ? "}" : "}}}");
    }

    void writePicture(const CVRichPicture& picture) {
        m_rtf += picture.file.starts_with("\x89") ? "{\\pict\\pngblip" : "{\\pict\\jpegblip";
        word("picw", picture.picture.size().width);
        word("pich", picture.picture.size().height);
        word("picwgoal", picture.size.width);
        word("pichgoal", picture.size.height);
        m_rtf += ' ' + QByteArray::fromStdString(picture.file).toHex().toStdString() + '}';
    }

    std::string m_rtf;
    std::vector<std::pair<std::u16string, CVFontFamily>> m_fonts = {{}}; // the first leaves the font open
    std::vector<CVColor> m_colors;
};

} // namespace

std::string cvWriteRtf(const CVRichText& text) {
    return Writer().write(text);
}

std::string cvEscapeRtf(std::u16string_view text) {
    std::string escaped;
    for (const char16_t c : text) {
        if (c == u'\\' || c == u'{' || c == u'}')
            escaped += {'\\', char(c)};
        else if (c == u'\t' || c == u'\n')
            escaped += c == u'\t' ? "\\tab " : "\\line ";
        else if (c >= 0xA0 && c <= 0xFF)
            escaped += "\\'" + QByteArray::number(int(c), 16).toStdString();
        else if (c >= 0x7F)
            escaped += "\\u" + std::to_string(int16_t(c)) + " ?";
        else if (c >= u' ')
            escaped += char(c);
    }
    return escaped;
}
