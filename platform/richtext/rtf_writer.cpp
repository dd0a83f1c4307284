/*
 * Turns a rich text into one string of RTF. The body is written first, since its words for fonts
 * and colors add what is lacking to shared tables, and the head with those tables is put before it
 * afterwards. A text with an origin, the RTF it came with, keeps that head, its table numbers and
 * the stretches its paragraphs point to, and new entries are set in between. Kept RTF goes through
 * asWritten and plain text through cvEscapeRtf; swapping them would show RTF words as text or let
 * letters act as RTF.
 */
#include "platform/richtext/rtf.h"
#include "platform/richtext/rtf_origin.h"
#include "platform/rows_by.h"

#include <QByteArray>
#include <QStringView>

#include <algorithm>

namespace {

// Rows are picked by enumerator here and in the tables below, so their order must follow the enum.
// An empty string is a case that needs no word.
constexpr CVRowsBy<CVFontFamily, const char*> kFamilies({"nil", "roman", "swiss", "modern", "script", "decor"});
constexpr CVRowsBy<CVAlignment, const char*> kAlignments({"", "\\qr", "\\qc", "\\qj"});
constexpr CVRowsBy<CVTabStop::Kind, const char*> kTabKinds({"", "\\tqr", "\\tqc", "\\tqdec"});
constexpr CVRowsBy<CVTabStop::Leader, const char*> kLeaders({"", "\\tldot", "\\tlmdot", "\\tlhyph", "\\tlul", "\\tlth",
                                                             "\\tleq"});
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

// A live field holds its whole instruction behind a one-letter mark, which is dropped. Any other
// field is the bare name of a merge field: "Name" becomes MERGEFIELD "Name", with the switches
// after the closing quote.
std::string instructionOf(const CVRichRun& run) {
    if (run.field.starts_with(kCVLiveField))
        return cvEscapeRtf(std::u16string_view(run.field).substr(1));
    return "MERGEFIELD \"" + cvEscapeRtf(run.field) + (run.switches.empty() ? "\"" : "\" " + cvEscapeRtf(run.switches));
}

// RTF as it was written, which may hold letters that are not ASCII.
std::string asWritten(std::u16string_view rtf) {
    if (std::ranges::all_of(rtf, [](char16_t c) { return c < 0x80; })) // pictures are long
        return QStringView(rtf).toLatin1().toStdString();
    std::string text;
    text.reserve(rtf.size());
    for (const char16_t c : rtf)
        text += c < 0x80 ? std::string(1, char(c)) : "{\\uc1\\u" + std::to_string(int16_t(c)) + " ?}";
    return text;
}

// A part of the text that may begin or end inside of groups.
std::string asWrittenAlone(std::u16string_view rtf) {
    // Counts the groups left open at the end, and the closing braces whose opening lies before the
    // part. For "a}b{c" both are 1, and the result is "{a}b{c}". The letter behind a backslash is
    // skipped, as \{ and \} are text and not groups.
    size_t open = 0, opened = 0;
    for (size_t i = 0; i < rtf.size(); ++i) {
        if (rtf[i] == u'\\')
            ++i;
        else if (rtf[i] == u'{')
            ++open;
        else if (rtf[i] == u'}')
            open > 0 ? --open : ++opened;
    }
    return std::string(opened, '{') + asWritten(rtf) + std::string(open, '}');
}

std::string hex(size_t number) {
    return "\\'" + QByteArray::number(qulonglong(number), 16).rightJustified(2, '0').toStdString();
}

// In the text of a level, letters below the space stand for the numbers of levels and the others
// are shown as they are. RTF wants the length in front, counted in letters before escaping, and
// then the places of the numbers. These count from 1 because the length takes place 0: a number 0
// followed by "." gives \'02\'00. and the place \'01.
std::string definitionOf(const CVListLevel& level) {
    std::string text, places;
    for (size_t i = 0; i < level.text.size(); ++i) {
        const bool isNumber = level.text[i] < u' ';
        text += isNumber ? hex(level.text[i]) : cvEscapeRtf(level.text.substr(i, 1));
        places += isNumber ? hex(i + 1) : "";
    }
    return "{\\listlevel\\levelnfc" + std::to_string(level.numbers) + "\\leveljc0\\levelstartat" +
           std::to_string(level.start) + "\\levelfollow0{\\leveltext" + hex(level.text.size()) + text +
           ";}{\\levelnumbers" + places + ";}}";
}

// Serves for a single write(). It owns neither the text nor the origin, so both must outlive it.
class Writer {
public:
    explicit Writer(const CVRichText& text) : m_text(text), m_origin(text.origin.get()) {
        if (!m_origin)
            return;
        // Starting from the given tables keeps the font and color numbers inside copied RTF valid.
        // An origin without colors leaves the one open entry in place, which colorWord relies on
        // when it searches from the second.
        m_fonts.assign(m_origin->fonts.begin(), m_origin->fonts.end());
        m_colors = m_origin->colors.empty() ? m_colors : m_origin->colors;
    }

    std::string write() {
        // Entries below these counts are in the head already, and just the later ones are added.
        // If the origin has no colors the count is 0, so a new table starts with the open entry
        // and the numbers still fit.
        const size_t givenFonts = m_origin ? m_fonts.size() : 0, givenColors = m_origin ? m_origin->colors.size() : 0;
        for (const CVRichBlock& block : m_text.blocks)
            block.cells.empty() ? writeParagraph(block.paragraph, "", "\\par ") : writeRow(block);
        // The tables below are complete only once all blocks are written, so this can't move
        // behind them.
        const std::string body = std::exchange(m_rtf, {});
        std::string fonts, colors, lists, listNumbers;
        for (size_t i = givenFonts; i < m_fonts.size(); ++i)
            fonts += "{\\f" + std::to_string(m_fonts[i].first) + "\\f" + kFamilies[m_fonts[i].second.second] + ' ' +
                     cvEscapeRtf(m_fonts[i].second.first) + ";}";
        for (size_t i = givenColors; i < m_colors.size(); ++i)
            colors += colorEntry(m_colors[i]);
        // With an origin, just the lists made from markers are defined here; the others are left
        // to the head that is copied.
        for (const auto& [number, list] : m_text.lists ? *m_text.lists : CVRichLists())
            if (!m_origin || list.isByMarkers)
                addList(lists, listNumbers, number, list);
        // A color table with nothing but the open entry is not worth writing. After the tail, the
        // brace closes the document in place of the one at the origin's end, and what followed
        // that brace is copied too. The std::min matters when the text stops at that end: substr
        // throws for a start beyond the size.
        return headWith({{"{\\fonttbl", fonts, &CVRtfOrigin::fontsEnd},
                         {"{\\colortbl", m_colors.size() > 1 ? colors : "", &CVRtfOrigin::colorsEnd},
                         {"{\\*\\listtable", lists, &CVRtfOrigin::listsEnd},
                         {"{\\*\\listoverridetable", listNumbers, &CVRtfOrigin::listNumbersEnd}}) +
               body + (m_origin ? asWrittenAlone(m_origin->part(m_origin->tail, m_origin->end)) : "") + '}' +
               (m_origin
                    ? asWritten(std::u16string_view(m_origin->text)
                                    .substr(std::min(m_origin->end + 1, m_origin->text.size()))) // another document
                    : "");
    }

private:
    using Font = std::pair<int, std::pair<std::u16string, CVFontFamily>>;
    // A table to be put into the head: the words that open it, the new entries, and the member of
    // the origin that tells where its own table of this kind ends, with 0 for none.
    struct Table {
        const char* begin;
        std::string added;
        size_t CVRtfOrigin::*end;
    };

    // The parentheses are needed: a char plus a const char* would move the pointer instead of
    // joining text.
    void word(const char* name, int number) { m_rtf += '\\' + (name + std::to_string(number)); }
    void wordUnlessZero(const char* name, int number) {
        if (number != 0)
            word(name, number);
    }
    // Gives the number of a color and adds it when it is new. With an open entry and red in the
    // table, blue is not found, so the search yields 2, which is the size; blue is pushed and gets
    // number 2. Entry 0 is skipped because it stands for no color of its own.
    void colorWord(const char* name, std::optional<CVColor> color) {
        if (!color)
            return;
        const size_t number = size_t(std::find(m_colors.begin() + 1, m_colors.end(), color) - m_colors.begin());
        if (number == m_colors.size())
            m_colors.push_back(color);
        word(name, int(number));
    }
    static std::string colorEntry(std::optional<CVColor> color) {
        return color ? "\\red" + std::to_string(cvRed(*color)) + "\\green" + std::to_string(cvGreen(*color)) +
                           "\\blue" + std::to_string(cvBlue(*color)) + ';'
                     : ";";
    }
    // With an origin, an empty face writes no word, so the font is left to the words around it.
    // Fonts match by face and family together.
    void fontWord(const CVRichFormat& format) {
        if (m_origin && format.face.empty())
            return;
        const std::pair wanted(format.face, format.family);
        auto font = std::ranges::find(m_fonts, wanted, &Font::second);
        if (font == m_fonts.end()) {
            // Numbers in a given table may have gaps, so the size is no free number: after fonts
            // 0, 4 and 31 the next is 32. The iterator is taken anew because inserting may move
            // the vector.
            const int free = m_fonts.empty() ? 0 : std::ranges::max_element(m_fonts, {}, &Font::first)->first + 1;
            font = m_fonts.insert(font, {free, wanted});
        }
        word("f", font->first);
    }

    // The same id ties the list to its override, and \ls carries the number that paragraphs use
    // for the list. List 3 gets \listid1900000003 and \ls3.
    void addList(std::string& lists, std::string& listNumbers, int number, const CVRichList& list) const {
        constexpr int kFirstId = 1'900'000'000; // documents choose lower ones by chance
        const std::string id = "\\listid" + std::to_string(kFirstId + number);
        lists += "{\\list\\listtemplateid" + std::to_string(number);
        for (const CVListLevel& level : list.levels)
            lists += definitionOf(level);
        lists += id + '}';
        listNumbers += "{\\listoverride" + id + "\\listoverridecount0\\ls" + std::to_string(number) + '}';
    }

    // The head that the text came with, and what its tables lack.
    std::string headWith(std::vector<Table> tables) const {
        std::erase_if(tables, [](const Table& table) { return table.added.empty(); });
        std::string head;
        if (!m_origin) {
            for (const Table& table : tables)
                head += table.begin + table.added + '}';
            return "{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1" + head;
        }
        // A table that the origin lacks goes whole to the place for new tables.
        const auto placeOf = [&](const Table& table) {
            const size_t end = m_origin->*table.end;
            return end > 0 ? end : m_origin->newTables;
        };
        // The head is copied from front to back, so the places must rise, whatever order the
        // origin has its tables in. A stable sort keeps our order for those that share a place,
        // with the lists before their overrides.
        std::ranges::stable_sort(tables, {}, placeOf);
        size_t written = 0;
        for (const Table& table : tables) {
            head += asWritten(m_origin->part(written, placeOf(table)));
            // At the end of a given table its group is still open, so the bare entries go in and
            // the closing brace follows with the next copied part.
            head += m_origin->*table.end > 0 ? table.added : table.begin + table.added + '}';
            written = placeOf(table);
        }
        return head + asWritten(m_origin->part(written, m_origin->headEnd));
    }

    void writeRow(const CVRichBlock& row) {
        // A row that kept its definition repeats it word for word; the model's own values are used
        // only where there is none.
        row.definition.empty() ? defineRow(row) : void(m_rtf += asWritten(row.definition));
        for (const CVTableCell& cell : row.cells) {
            // Gathered first, because the last paragraph of a cell ends with \cell and not with
            // \par. An empty cell still writes one, or else the later cells would move up a
            // column.
            std::vector<const CVParagraph*> paragraphs;
            cvForEachParagraph(cell.blocks, [&](const CVParagraph& paragraph) { paragraphs.push_back(&paragraph); });
            if (paragraphs.empty())
                writeParagraph({}, "\\intbl", "\\cell ");
            for (const CVParagraph* paragraph : paragraphs)
                writeParagraph(*paragraph, "\\intbl", paragraph == paragraphs.back() ? "\\cell " : "\\par ");
        }
        m_rtf += "\\row\\pard "; // or else office programs may take the next paragraph for a part of the table
    }

    // Order matters: what is said about a cell counts for the next \cellx, which closes that cell.
    // Its number is the right edge and not a width.
    void defineRow(const CVRichBlock& row) {
        constexpr CVRowsBy<CVAlignment, const char*> kRowAlignments({"", "\\trqr", "\\trqc", ""});
        m_rtf += "\\trowd";
        m_rtf += kRowAlignments[row.alignment];
        m_rtf += row.isRightToLeft ? "\\rtlrow" : "";
        word("trgaph", row.cellGap);
        word("trleft", row.left);
        wordUnlessZero("trrh", row.height);
        for (const CVTableCell& cell : row.cells) {
            // All programs read "clpadl" as the top padding and "clpadt" as the left one, against their names.
            for (const auto& [name, padding] :
                 {std::pair("clpadfl3\\clpadl", cell.paddingTop), std::pair("clpadft3\\clpadt", cell.paddingLeft),
                  std::pair("clpadfb3\\clpadb", cell.paddingBottom), std::pair("clpadfr3\\clpadr", cell.paddingRight)})
                if (padding)
                    word(name, *padding);
            for (const auto& [side, name] : kBorders)
                if (cell.borders.has(side)) {
                    // The color belongs to the border named last, so it must follow at once.
                    m_rtf += name;
                    colorWord("brdrcf", cell.borderColor);
                }
            m_rtf += cell.merged == CVTableCell::Merged::no          ? ""
                     : cell.merged == CVTableCell::Merged::withBelow ? "\\clvmgf"
                                                                     : "\\clvmrg";
            m_rtf += cell.place == CVCellPlace::top      ? ""
                     : cell.place == CVCellPlace::middle ? "\\clvertalc"
                                                         : "\\clvertalb";
            colorWord("clcbpat", cell.ground);
            word("cellx", cell.right);
        }
    }

    // A row of a table in a cell ends itself. What somebody wrote beside it is a paragraph of its own.
    static bool isNestedRow(const CVRichRun& run) {
        // Kept RTF that starts with a group or is the mark of a footnote stays within its line;
        // other kept RTF counts as a nested row.
        return run.kept && !run.kept->starts_with(u'{') && !run.kept->starts_with(u"\\chftn");
    }

    // Takes one of three ways: a nested row is split off first, a paragraph with a known stretch
    // in the origin is copied, and the rest is written from the model.
    void writeParagraph(const CVParagraph& paragraph, const char* place, const char* end) {
        const auto nested = std::ranges::find_if(paragraph.runs, isNestedRow);
        if (nested != paragraph.runs.end()) {
            m_rtf += asWritten(*nested->kept) + "{\\nonesttables\\par}";
            // The copy lacks the row just written, so the recursion deals with any further rows
            // one by one and comes to an end. If no runs are left, \par would only add an empty
            // paragraph, but \cell is still needed to close the cell.
            CVParagraph others = paragraph;
            others.runs.erase(others.runs.begin() + (nested - paragraph.runs.begin()));
            if (!others.runs.empty() || std::string_view(end) != "\\par ")
                writeParagraph(others, place, end);
            return;
        }
        const CVRtfPlace& from = paragraph.place;
        if (m_origin && from.end > 0) {
            m_rtf += asWrittenAlone(m_origin->part(from.begin, from.end)) + end;
            return;
        }
        // What stood before the paragraph's own format, such as a break, is kept. If that starts a
        // page already, \pagebb is left out below.
        const std::u16string_view lead = m_origin ? m_origin->part(from.begin, from.format) : u"";
        const bool isOnNewPage = lead.find(u"\\page") != lead.npos || lead.find(u"\\sect") != lead.npos;
        // The reset keeps the paragraph before from leaking into this one, and lets writeFormat
        // leave out zeros. The place comes after it, since \pard would clear \intbl.
        m_rtf += asWrittenAlone(lead) + "\\pard\\plain" + place;
        writeFormat(paragraph.format, isOnNewPage);
        // Readers that know lists skip this group and count for themselves; older ones show the
        // marker as text.
        if (!paragraph.marker.empty())
            m_rtf += "{\\listtext" + substitutes() + ' ' + cvEscapeRtf(paragraph.marker) + "\\tab}";
        for (const CVRichRun& run : paragraph.runs)
            writeRun(run);
        // Written outside of the runs' groups, this reaches the mark that ends the paragraph. An
        // empty paragraph has nothing else to give its line a height.
        if (paragraph.runs.empty() || m_origin)
            writeFormat(paragraph.endFormat);
        m_rtf += end;
    }

    // The kept words go first, so that ours win where both speak of the same thing.
    void writeFormat(const CVParagraphFormat& format, bool isOnNewPage) {
        m_rtf += asWritten(format.others);
        m_rtf += kAlignments[format.alignment];
        wordUnlessZero("li", format.leftIndent);
        wordUnlessZero("ri", format.rightIndent);
        wordUnlessZero("fi", format.firstIndent);
        wordUnlessZero("sb", format.spaceBefore);
        wordUnlessZero("sa", format.spaceAfter);
        wordUnlessZero("sl", format.lineSpacing);
        wordUnlessZero("slmult", format.isSpacingMultiple);
        m_rtf += format.startsPage && !isOnNewPage ? "\\pagebb" : "";
        m_rtf += format.isRightToLeft ? "\\rtlpar" : "";
        for (const CVTabStop& tab : format.tabs) {
            // Kind and leader count for the next \tx, so they have to come before it.
            m_rtf += kTabKinds[tab.kind];
            m_rtf += kLeaders[tab.leader];
            word("tx", tab.position);
        }
        if (format.list != 0) {
            word("ls", format.list);
            word("ilvl", format.listLevel);
        }
    }

    void writeFormat(const CVRichFormat& format) {
        m_rtf += asWritten(format.others);
        // The words for East Asian letters come last, and the font that follows is for the others.
        m_rtf +=
            format.others.find(u"\\dbch") != format.others.npos && !format.others.ends_with(u"\\loch") ? "\\loch" : "";
        fontWord(format);
        wordUnlessZero("fs", format.halfPoints);
        for (const auto& [style, name] : kStyles)
            m_rtf += format.styles.has(style) ? name : "";
        // If the last direction word is \rtlch, the letters take their size, bold and italic from
        // the \a words, so the look is repeated there. "\ltrch\rtlch" needs this and
        // "\rtlch\ltrch" does not. Off is written out too, or else an \ab among the kept words
        // would stay on.
        if (const size_t fromRight = format.others.rfind(u"\\rtlch"); // which has a look of its own
            fromRight != format.others.npos && format.others.find(u"\\ltrch", fromRight) == format.others.npos) {
            wordUnlessZero("afs", format.halfPoints);
            m_rtf += format.styles.has(CVTextStyle::bold) ? "\\ab" : "\\ab0";
            m_rtf += format.styles.has(CVTextStyle::italic) ? "\\ai" : "\\ai0";
        }
        colorWord("cf", format.color);
        colorWord("highlight", format.ground);
    }

    // What our letters count on, where the text around them has other habits.
    std::string substitutes() const { return m_origin && m_origin->changesSubstitutes ? "\\uc1" : ""; }

    // A picture without kept RTF writes its own group. Otherwise kept RTF takes precedence over
    // the text, and the group around the run ends its format. With a field, the three braces at
    // the end close the result, the field and the run.
    void writeRun(const CVRichRun& run) {
        if (run.picture && !run.kept)
            return writePicture(*run.picture);
        m_rtf += '{' + substitutes();
        writeFormat(run.format); // around a whole field, whose instruction has the language of its value
        if (!run.field.empty())
            m_rtf += "{\\field{\\*\\fldinst " + instructionOf(run) + "}{\\fldrslt";
        m_rtf += m_rtf.ends_with('{') ? "" : " "; // which ends a word, and is a letter behind anything else
        m_rtf += (run.kept ? asWritten(*run.kept) : cvEscapeRtf(run.text)) + (run.field.empty() ? "}" : "}}}");
    }

    void writePlace(const CVHangingPlace& place, CVSize size) {
        // These rows follow the enums as well. Each pair in kWraps is the kind of wrapping and the
        // side that it applies to.
        constexpr CVRowsBy<CVHangingPlace::From, const char*> kAcross({"shpbxcolumn", "shpbxmargin", "shpbxpage"}),
            kDown({"shpbypara", "shpbymargin", "shpbypage"});
        constexpr CVRowsBy<CVWrap, std::pair<int, int>> kWraps({{2, 0}, {2, 1}, {2, 2}, {2, 3}, {1, 0}, {3, 0}});
        word("shpleft", place.corner.x);
        word("shptop", place.corner.y);
        word("shpright", place.corner.x + size.width);
        word("shpbottom", place.corner.y + size.height);
        m_rtf += std::string("\\") + kAcross[place.across] + '\\' + kDown[place.down];
        word("shpwr", kWraps[place.wrap].first);
        word("shpwrk", kWraps[place.wrap].second);
        word("shpfblwtxt", place.isBehindText);
        const auto say = [&](const char* name, int value) {
            m_rtf += std::string("{\\sp{\\sn ") + name + "}{\\sv " + std::to_string(value) + "}}";
        };
        // Shape properties are in EMUs, 914400 to the inch against 1440 twips: a gap of 180 twips
        // becomes 114300.
        constexpr int kUnits = 635; // to the twip
        say("dxWrapDistLeft", place.gap.left * kUnits);
        say("dyWrapDistTop", place.gap.top * kUnits);
        say("dxWrapDistRight", place.gap.right * kUnits);
        say("dyWrapDistBottom", place.gap.bottom * kUnits);
    }

    // A picture with a place is wrapped in a shape, which leaves four groups open: \shp, \shpinst,
    // \sp and \sv. The last line closes them, so both ends must change together.
    void writePicture(const CVRichPicture& picture) {
        if (picture.place) {
            m_rtf += "{\\shp{\\*\\shpinst";
            writePlace(*picture.place, picture.size);
            m_rtf += "{\\sp{\\sn shapeType}{\\sv 75}}{\\sp{\\sn pib}{\\sv ";
        }
        // PNG files start with the byte 0x89; anything else is declared as JPEG. The goal words
        // give the size on the page in twips, apart from the picture's own size.
        m_rtf += picture.file.starts_with("\x89") ? "{\\pict\\pngblip" : "{\\pict\\jpegblip";
        word("picw", picture.picture.size().width);
        word("pich", picture.picture.size().height);
        word("picwgoal", picture.size.width);
        word("pichgoal", picture.size.height);
        m_rtf += ' ' + QByteArray::fromStdString(picture.file).toHex().toStdString() + '}';
        m_rtf += picture.place ? "}}}}" : "";
    }

    const CVRichText& m_text;
    const CVRtfOrigin* const m_origin;
    std::string m_rtf;
    std::vector<Font> m_fonts = {{}}; // the first leaves the font open
    std::vector<std::optional<CVColor>> m_colors = {{}};
};

} // namespace

std::string cvWriteRtf(const CVRichText& text) {
    return Writer(text).write();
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
