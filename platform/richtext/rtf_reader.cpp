#include "platform/richtext/rtf.h"

#include "platform/encoding.h"

#include <QByteArray>
#include <QString>

#include <map>
#include <unordered_map>

namespace {

constexpr size_t kDeepest = 500;     // groups inside groups; deeper ones are passed over
constexpr int kLongest = 100 * 1440; // of any length
constexpr size_t kMostCells = 256, kMostTabs = 64;
constexpr int kUsualCharset = 1, kSymbolCharset = 2;

constexpr std::pair<int, int> kCodePagesOfCharsets[] = {
    {0, 1252},   {77, 10000}, {128, 932},  {129, 949},  {134, 936},  {136, 950}, {161, 1253}, {162, 1254},
    {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874}, {238, 1250}, {255, 850},
};

// 0 for that of the whole text.
int codePageOf(int charset) {
    const auto found = std::ranges::find(kCodePagesOfCharsets, charset, &std::pair<int, int>::first);
    return found == std::end(kCodePagesOfCharsets) ? 0 : found->second;
}

int hexValue(char16_t c) {
    const int letter = (c | 0x20) - u'a';
    return c >= u'0' && c <= u'9' ? c - u'0' : letter >= 0 && letter < 6 ? letter + 10 : -1;
}

bool isLetter(char16_t c) {
    return (c | 0x20) >= u'a' && (c | 0x20) <= u'z';
}

bool isLetterOrNumber(char16_t c) {
    return QChar::isLetterOrNumber(c);
}

// Of an instruction like MERGEFIELD "name" \* MERGEFORMAT, or of a plain page number. Empty for fields of other kinds.
std::u16string fieldName(std::u16string_view instruction) {
    const QString words = QStringView(instruction).toString().simplified();
    const QString look = words.section(u' ', 1).toUpper();
    for (const CVPageField& field : {kCVPageNumber, kCVPageCount})
        if (words.section(u' ', 0, 0).compare(field.instruction, Qt::CaseInsensitive) == 0 &&
            (look.isEmpty() || look == u"\\* MERGEFORMAT" || look == u"\\* ARABIC"))
            return std::u16string(field.name);
    if (!words.startsWith(u"MERGEFIELD ", Qt::CaseInsensitive))
        return {};
    const QString rest = words.section(u' ', 1);
    return (rest.startsWith(u'"') ? rest.section(u'"', 1, 1) : rest.section(u' ', 0, 0)).toStdU16String();
}

class Reader {
public:
    Reader(std::u16string_view text, CVRtfPart part, bool isOfBytes)
        : m_rest(text), m_part(part), m_isOfBytes(isOfBytes) {
        m_now.isWanted = part == CVRtfPart::body;
    }

    CVRichText read() {
        do {
            const char16_t c = take();
            if (c == u'{')
                open();
            else if (c == u'}')
                close();
            else if (c == u'\\')
                readControl();
            else if (c != u'\r' && c != u'\n' && c != 0)
                // The second byte of a Japanese letter may stand there as the character that it would be alone.
                (c < 0x80 ? !m_bytes.empty() : m_isOfBytes) ? putByte(c) : putText(c);
        } while (!m_rest.empty() && !m_outer.empty());
        flushBytes();
        if (!m_paragraph.runs.empty())
            endParagraph();
        if (!m_cell.empty())
            m_cells.push_back(std::move(m_cell));
        endRow();
        return std::move(m_text);
    }

private:
    enum class Target { text, skipped, fonts, colors, picture, instruction, marker, numbering };
    struct State {
        Target target = Target::text;
        CVRichFormat format;
        CVParagraphFormat paragraph;
        int codePage = 0, substitutes = 1;
        bool isInTable = false, isHidden = false, isWanted = true;
        // Scripts that run from the right may have a look of their own, which goes before the other.
        bool runsFromTheRight = false;
        std::optional<bool> isBoldFromTheRight, isItalicFromTheRight;
    };
    struct Font {
        std::u16string face;
        CVFontFamily family = CVFontFamily::any;
        int charset = kUsualCharset; // that of the whole text
    };
    struct Field {
        size_t depth;
        std::u16string instruction = {}, name = {};
        bool hasRun = false;
        std::optional<CVRichFormat> emptyFormat = {}; // that of an empty result
    };
    // Text in a frame of its own. It goes before the paragraph that the frame hangs on.
    struct Box {
        size_t depth;
        CVParagraph around;
        bool isInCell;
    };
    using Action = void (*)(Reader&, int number);
    static const std::unordered_map<std::u16string_view, Action>& actions();

    char16_t take() {
        const char16_t c = m_rest.empty() ? 0 : m_rest.front();
        m_rest.remove_prefix(m_rest.empty() ? 0 : 1);
        return c;
    }

    void open() {
        flushBytes();
        if (m_outer.size() < kDeepest)
            return m_outer.push_back(m_now);
        for (size_t depth = 1; depth > 0 && !m_rest.empty();) {
            const char16_t c = take();
            depth += c == u'{' ? 1 : c == u'}' ? size_t(-1) : 0;
            if (c == u'\\')
                take();
        }
    }

    void close() {
        flushBytes();
        m_toSkip = 0;
        if (m_outer.empty())
            return;
        if (m_now.target == Target::picture && m_outer.back().target != Target::picture)
            endPicture();
        if (m_field && m_now.target == Target::instruction)
            m_field->name = fieldName(m_field->instruction);
        if (m_field && m_field->depth == m_outer.size())
            endField();
        else if (m_field && m_now.target == Target::text && !m_field->emptyFormat)
            m_field->emptyFormat = currentFormat(); // the innermost group closes first
        if (m_box && m_box->depth == m_outer.size())
            endBox();
        const bool endsPart = m_outer.size() == 1 || (m_now.isWanted && !m_outer.back().isWanted);
        if (endsPart && !m_paragraph.runs.empty())
            endParagraph();
        const bool endsFonts = m_now.target == Target::fonts && m_outer.back().target != Target::fonts;
        m_now = std::move(m_outer.back());
        m_outer.pop_back();
        if (endsFonts)
            chooseFont(m_defaultFont);
    }

    void readControl() {
        const size_t length = size_t(std::ranges::find_if_not(m_rest, isLetter) - m_rest.begin());
        if (length == 0)
            return readSymbol(take());
        flushBytes();
        const std::u16string_view word = m_rest.substr(0, length);
        m_rest.remove_prefix(length);
        const int number = readNumber().value_or(1);
        if (m_rest.starts_with(u' '))
            take();
        const bool mayBeUnknown = std::exchange(m_mayBeUnknown, false);
        if (word == u"bin")
            return readBinary(number);
        if (m_now.target == Target::skipped)
            return;
        if (const auto found = actions().find(word); found != actions().end())
            found->second(*this, number);
        else if (mayBeUnknown)
            m_now.target = Target::skipped;
    }

    std::optional<int> readNumber() {
        const auto isDigitAt = [&](size_t at) {
            return at < m_rest.size() && m_rest[at] >= u'0' && m_rest[at] <= u'9';
        };
        const bool isNegative = m_rest.starts_with(u'-') && isDigitAt(1);
        if (isNegative)
            take();
        std::optional<int> number;
        while (isDigitAt(0))
            number = std::min(number.value_or(0), 100'000'000) * 10 + (take() - u'0');
        return isNegative ? -*number : number;
    }

    void readSymbol(char16_t c) {
        if (c == u'\'') {
            const int high = hexValue(take()), low = hexValue(take());
            if (high >= 0 && low >= 0)
                putByte(char16_t(high * 16 + low));
        } else if (c == u'*') {
            m_mayBeUnknown = true;
        } else if (c == u'\r' || c == u'\n') {
            flushBytes();
            endParagraph();
        } else if (c == u'\\' || c == u'{' || c == u'}') {
            m_bytes.empty() ? putText(c) : putByte(c);
        } else if (c == u'~' || c == u'_') {
            putText(c == u'~' ? u'\u00A0' : u'\u2011');
        }
    }

    void readBinary(int count) {
        const std::u16string_view data = m_rest.substr(0, size_t(std::max(count, 0)));
        m_rest.remove_prefix(data.size());
        if (m_now.target == Target::picture)
            m_picture.file.append(data.begin(), data.end());
    }

    // What follows a Unicode character stands for it in programs that know none.
    bool isSubstitute() { return m_toSkip > 0 && m_toSkip-- > 0; }

    void putByte(char16_t byte) {
        if (!isSubstitute() && m_now.target != Target::skipped)
            m_bytes += char(byte);
    }

    void putText(char16_t c) {
        flushBytes();
        if (!isSubstitute())
            put(c);
    }

    void flushBytes() {
        if (m_bytes.empty())
            return;
        // The name of a font is written in its own letters.
        const int codePage =
            m_now.target == Target::fonts ? codePageOf(m_fonts[m_describedFont].charset) : m_now.codePage;
        for (const char16_t c : cvFromCodePage(std::exchange(m_bytes, {}), codePage ? codePage : m_codePage))
            put(c);
    }

    void put(char16_t c) {
        if (c < u' ' && c != u'\t' && c != u'\n')
            return;
        switch (m_now.target) {
        case Target::text:
            if (isShown())
                runIn(currentFormat()).text += c;
            return;
        case Target::fonts:
            if (c != u';' && m_fonts[m_describedFont].face.size() < 64)
                m_fonts[m_describedFont].face += c;
            return;
        case Target::colors:
            if (c == u';')
                m_colors.push_back(std::exchange(m_color, {}));
            return;
        case Target::picture:
            return putPictureDigit(hexValue(c));
        case Target::instruction:
            if (m_field)
                m_field->instruction += c;
            return;
        case Target::marker:
            if (c != u'\t' && (c != u' ' || !m_paragraph.marker.empty()) && isShown())
                m_paragraph.marker += c == u'\u00B7' || (c >= 0xF000 && c < 0xF100) ? u'\u2022' : c;
            return;
        default:
            return;
        }
    }

    bool isShown() const { return m_now.isWanted && !m_now.isHidden; }
    bool isInText() const { return m_now.target == Target::text && m_now.isWanted; }

    CVRichFormat currentFormat() const {
        using enum CVTextStyle;
        CVRichFormat format = m_now.format;
        if (m_now.runsFromTheRight) {
            format.styles.set(bold, m_now.isBoldFromTheRight.value_or(format.styles.has(bold)));
            format.styles.set(italic, m_now.isItalicFromTheRight.value_or(format.styles.has(italic)));
        }
        return format;
    }

    CVRichRun& runIn(const CVRichFormat& format) {
        std::vector<CVRichRun>& runs = m_paragraph.runs;
        if (m_field && !m_field->name.empty()) {
            if (!std::exchange(m_field->hasRun, true) || runs.empty())
                runs.push_back({{}, format, m_field->name});
        } else if (runs.empty() || runs.back().format != format || runs.back().picture || !runs.back().field.empty()) {
            runs.push_back({{}, format});
        }
        return runs.back();
    }

    void endField() {
        if (!m_field->name.empty() && isShown())
            runIn(m_field->emptyFormat.value_or(currentFormat()));
        m_field.reset();
    }

    void putPictureDigit(int digit) {
        if (digit < 0)
            return;
        if (m_highDigit < 0)
            m_highDigit = digit;
        else
            m_picture.file += char(std::exchange(m_highDigit, -1) * 16 + digit);
    }

    void endPicture() {
        if (!isShown() || !(m_picture.file.starts_with("\x89PNG") || m_picture.file.starts_with("\xFF\xD8")))
            return;
        m_picture.picture = CVPicture::load(std::as_bytes(std::span(m_picture.file)));
        if (!m_picture.picture)
            return;
        const auto side = [](int wanted, int pixels, int percent) {
            const int64_t twips = wanted > 0 ? wanted : int64_t(pixels) * kTwipsPerInch / 96;
            return int(std::clamp<int64_t>(twips * percent / 100, 1, kLongest));
        };
        m_picture.size = {side(m_picture.size.width, m_picture.picture.size().width, m_pictureScale.width),
                          side(m_picture.size.height, m_picture.picture.size().height, m_pictureScale.height)};
        m_paragraph.runs.push_back({{}, m_now.format, {}, std::make_shared<CVRichPicture>(std::move(m_picture))});
    }

    CVParagraph takeParagraph() {
        CVParagraph paragraph = std::exchange(m_paragraph, {});
        paragraph.format = m_now.paragraph;
        paragraph.format.startsPage |= std::exchange(m_startsPage, false);
        paragraph.endFormat = m_now.format;
        CVListKind& list = paragraph.format.list;
        m_itemNumber = list == CVListKind::numbers ? m_itemNumber + 1 : 0;
        if (!paragraph.marker.empty())
            list = paragraph.marker.size() > 1 && std::ranges::any_of(paragraph.marker, isLetterOrNumber)
                       ? CVListKind::numbers
                       : CVListKind::bullets;
        else if (list != CVListKind::none)
            paragraph.marker = m_itemNumber ? QString::number(m_itemNumber).toStdU16String() + u'.' : u"\u2022";
        return paragraph;
    }

    void enterBox() {
        if (!m_box && isInText())
            m_box = Box{m_outer.size(), std::exchange(m_paragraph, {}), m_now.isInTable};
    }

    void endBox() {
        if (!m_paragraph.runs.empty())
            endParagraph();
        m_paragraph = std::move(m_box->around);
        m_box.reset();
    }

    void endParagraph() {
        if (!isInText())
            return;
        if (m_now.isInTable || (m_box && m_box->isInCell))
            return m_cell.push_back(takeParagraph());
        endRow();
        m_text.blocks.push_back({takeParagraph()});
    }

    void endCell() {
        if (!isInText() || m_cells.size() == kMostCells)
            return;
        m_cell.push_back(takeParagraph());
        m_cells.push_back(std::exchange(m_cell, {}));
    }

    // The measures of a row may stand before or behind its texts.
    void endRow() {
        if (m_cells.empty())
            return;
        CVRichBlock row = m_row;
        row.cells.resize(m_cells.size());
        int left = row.left;
        for (size_t i = 0; i < m_cells.size(); ++i) {
            CVTableCell& cell = row.cells[i];
            cell.paragraphs = std::move(m_cells[i]);
            left = cell.right = cell.right > left ? cell.right : left + kTwipsPerInch;
        }
        m_cells.clear();
        m_text.blocks.push_back(std::move(row));
    }

    void breakPage() {
        if (!isInText())
            return;
        if (!m_paragraph.runs.empty())
            endParagraph();
        m_startsPage = true;
    }

    void chooseFont(int number) {
        if (m_now.target == Target::fonts)
            return void(m_describedFont = number);
        const auto found = m_fonts.find(number);
        const Font font = found == m_fonts.end() ? Font() : found->second;
        m_now.format.face =
            font.charset == kSymbolCharset ? u"" : QStringView(font.face).trimmed().toString().toStdU16String();
        m_now.format.family = font.family;
        m_now.codePage = codePageOf(font.charset);
    }

    void resetCharacters() {
        m_now.format = {};
        m_now.isHidden = m_now.runsFromTheRight = false;
        m_now.isBoldFromTheRight = m_now.isItalicFromTheRight = std::nullopt;
        chooseFont(m_defaultFont);
    }

    void addTab(int position) {
        if (m_now.paragraph.tabs.size() < kMostTabs)
            m_now.paragraph.tabs.push_back({length(position), std::exchange(m_tabKind, {})});
    }

    void addCellEdge(int right) {
        m_cellLook.right = length(right);
        if (m_row.cells.size() < kMostCells)
            m_row.cells.push_back(std::exchange(m_cellLook, {}));
    }

    void enterPart(CVRtfPart part) {
        m_now.isWanted = part == m_part && m_text.blocks.empty();
        if (!m_now.isWanted)
            m_now.target = Target::skipped;
    }

    std::optional<CVColor> color(int number) const {
        return size_t(number) < m_colors.size() ? m_colors[size_t(number)] : std::nullopt;
    }
    static int length(int twips) { return std::clamp(twips, -kLongest, kLongest); }

    // Actions that several words share
    template <Target kTarget>
    static void enter(Reader& r, int) {
        r.m_now.target = kTarget;
    }
    template <char16_t kCharacter>
    static void type(Reader& r, int) {
        r.putText(kCharacter);
    }
    template <CVTextStyle kStyle>
    static void style(Reader& r, int isOn) {
        r.m_now.format.styles.set(kStyle, isOn != 0);
    }
    // A letter is raised or lowered, never both.
    template <CVTextStyle kStyle>
    static void shift(Reader& r, int isOn) {
        r.m_now.format.styles.set(CVTextStyle::superscript, false);
        r.m_now.format.styles.set(CVTextStyle::subscript, false);
        r.m_now.format.styles.set(kStyle, isOn != 0);
    }
    template <CVFontFamily kFamily>
    static void family(Reader& r, int) {
        r.m_fonts[r.m_describedFont].family = kFamily;
    }
    template <int kShift>
    static void channel(Reader& r, int value) {
        r.m_color = r.m_color.value_or(0) | CVColor(value & 255) << kShift;
    }
    template <auto kMember, auto kValue>
    static void mark(Reader& r, int) {
        r.m_now.paragraph.*kMember = kValue;
    }
    template <auto kMember>
    static void measure(Reader& r, int twips) {
        r.m_now.paragraph.*kMember = length(twips);
    }
    template <CVTabStop::Kind kKind>
    static void tabKind(Reader& r, int) {
        r.m_tabKind = kKind;
    }
    static void ground(Reader& r, int number) { r.m_now.format.ground = number ? r.color(number) : std::nullopt; }
    template <CVBorderSide kSide>
    static void borderSide(Reader& r, int) {
        r.m_borderSide = kSide;
    }
    static void border(Reader& r, int) { r.m_cellLook.borders = r.m_cellLook.borders | r.m_borderSide; }
    static void hide(Reader& r, int isOn) { r.m_now.isHidden = isOn != 0; }
    static void nothing(Reader&, int) {}

    std::u16string_view m_rest;
    const CVRtfPart m_part;
    const bool m_isOfBytes;
    State m_now;
    std::vector<State> m_outer;
    bool m_mayBeUnknown = false;
    int m_toSkip = 0;
    std::string m_bytes; // in the code page; a character may have several

    int m_codePage = 1252, m_defaultFont = 0, m_describedFont = 0;
    std::map<int, Font> m_fonts;
    std::vector<std::optional<CVColor>> m_colors;
    std::optional<CVColor> m_color;

    CVRichText m_text;
    CVParagraph m_paragraph;
    bool m_startsPage = false;
    int m_itemNumber = 0;
    CVTabStop::Kind m_tabKind = {};
    std::optional<Field> m_field;
    std::optional<Box> m_box;
    CVRichPicture m_picture;
    CVSize m_pictureScale;
    int m_highDigit = -1;

    CVRichBlock m_row; // its measures
    CVTableCell m_cellLook;
    CVBorderSides m_borderSide; // whose look comes next; none for borders of other things
    std::vector<std::vector<CVParagraph>> m_cells;
    std::vector<CVParagraph> m_cell;
};

const std::unordered_map<std::u16string_view, Reader::Action>& Reader::actions() {
    using Format = CVParagraphFormat;
    using enum CVTextStyle;
    constexpr Action skip = enter<Target::skipped>;
    // clang-format off
    static const std::unordered_map<std::u16string_view, Action> table = {
        // Where text goes
        {u"fonttbl", enter<Target::fonts>}, {u"colortbl", enter<Target::colors>},
        {u"pntext", enter<Target::marker>}, {u"listtext", enter<Target::marker>}, {u"pn", enter<Target::numbering>},
        {u"fldinst", enter<Target::instruction>}, {u"shppict", nothing},
        {u"shpinst", nothing}, {u"shptxt", [](Reader& r, int) { r.enterBox(); }}, {u"shprslt", skip},
        {u"sn", enter<Target::numbering>}, {u"sv", enter<Target::numbering>},
        {u"info", skip}, {u"stylesheet", skip}, {u"nonshppict", skip}, {u"footnote", skip}, {u"objdata", skip},
        {u"filetbl", skip}, {u"listtable", skip}, {u"revtbl", skip}, {u"xe", skip}, {u"tc", skip},
        {u"headerl", skip}, {u"headerf", skip}, {u"footerl", skip}, {u"footerf", skip},
        {u"header", [](Reader& r, int) { r.enterPart(CVRtfPart::header); }},
        {u"headerr", [](Reader& r, int) { r.enterPart(CVRtfPart::header); }},
        {u"footer", [](Reader& r, int) { r.enterPart(CVRtfPart::footer); }},
        {u"footerr", [](Reader& r, int) { r.enterPart(CVRtfPart::footer); }},
        {u"field", [](Reader& r, int) { if (!r.m_field) r.m_field = Field{r.m_outer.size()}; }},

        // Fonts, colours, code pages
        {u"ansicpg", [](Reader& r, int n) { r.m_codePage = n; }},
        {u"mac", [](Reader& r, int) { r.m_codePage = 10000; }},
        {u"pc", [](Reader& r, int) { r.m_codePage = 437; }},
        {u"pca", [](Reader& r, int) { r.m_codePage = 850; }},
        {u"deff", [](Reader& r, int n) { r.m_defaultFont = n; }},
        {u"f", [](Reader& r, int n) { r.chooseFont(n); }},
        {u"fcharset", [](Reader& r, int n) { r.m_fonts[r.m_describedFont].charset = n; }},
        {u"froman", family<CVFontFamily::roman>}, {u"fswiss", family<CVFontFamily::swiss>},
        {u"fmodern", family<CVFontFamily::modern>}, {u"fscript", family<CVFontFamily::script>},
        {u"red", channel<0>}, {u"green", channel<8>}, {u"blue", channel<16>},

        // Characters
        {u"uc", [](Reader& r, int n) { r.m_now.substitutes = std::clamp(n, 0, 8); }},
        {u"u", [](Reader& r, int n) { r.put(char16_t(n)); r.m_toSkip = r.m_now.substitutes; }},
        {u"tab", type<u'\t'>}, {u"line", type<u'\n'>}, {u"nestcell", type<u'\t'>}, {u"bullet", type<u'\u2022'>},
        {u"emdash", type<u'\u2014'>}, {u"endash", type<u'\u2013'>}, {u"emspace", type<u'\u2003'>},
        {u"enspace", type<u'\u2002'>}, {u"lquote", type<u'\u2018'>}, {u"rquote", type<u'\u2019'>},
        {u"ldblquote", type<u'\u201C'>}, {u"rdblquote", type<u'\u201D'>},
        {u"zwnj", type<u'\u200C'>}, {u"zwj", type<u'\u200D'>}, {u"ltrmark", type<u'\u200E'>}, {u"rtlmark", type<u'\u200F'>},
        {u"plain", [](Reader& r, int) { r.resetCharacters(); }},
        {u"rtlch", [](Reader& r, int) { r.m_now.runsFromTheRight = true; }},
        {u"ltrch", [](Reader& r, int) { r.m_now.runsFromTheRight = false; }},
        {u"ab", [](Reader& r, int n) { r.m_now.isBoldFromTheRight = n != 0; }},
        {u"ai", [](Reader& r, int n) { r.m_now.isItalicFromTheRight = n != 0; }},
        {u"b", style<bold>}, {u"i", style<italic>}, {u"strike", style<struckOut>}, {u"striked", style<struckOut>},
        {u"ul", style<underlined>}, {u"uld", style<underlined>}, {u"uldb", style<underlined>},
        {u"ulw", style<underlined>}, {u"ulth", style<underlined>}, {u"ulwave", style<underlined>},
        {u"ulnone", [](Reader& r, int) { style<underlined>(r, 0); }},
        {u"super", shift<superscript>}, {u"up", shift<superscript>}, {u"sub", shift<subscript>}, {u"dn", shift<subscript>},
        {u"nosupersub", [](Reader& r, int) { shift<superscript>(r, 0); }},
        {u"v", hide}, {u"deleted", hide}, // by somebody whose changes were tracked
        {u"fs", [](Reader& r, int n) { r.m_now.format.halfPoints = std::clamp(n, 2, 1000); }},
        {u"cf", [](Reader& r, int n) { r.m_now.format.color = r.color(n); }},
        {u"cb", ground}, {u"highlight", ground}, {u"chcbpat", ground},

        // Paragraphs
        {u"par", [](Reader& r, int) { r.endParagraph(); }},
        {u"page", [](Reader& r, int) { r.breakPage(); }}, {u"sect", [](Reader& r, int) { r.breakPage(); }},
        {u"sbknone", [](Reader& r, int) { r.m_startsPage = false; }},
        {u"pard", [](Reader& r, int) { r.m_now.paragraph = {}; r.m_now.isInTable = false; }},
        {u"ql", mark<&Format::alignment, CVAlignment::left>}, {u"qr", mark<&Format::alignment, CVAlignment::right>},
        {u"qc", mark<&Format::alignment, CVAlignment::center>}, {u"qj", mark<&Format::alignment, CVAlignment::justified>},
        {u"li", measure<&Format::leftIndent>}, {u"ri", measure<&Format::rightIndent>}, {u"fi", measure<&Format::firstIndent>},
        {u"sb", measure<&Format::spaceBefore>}, {u"sa", measure<&Format::spaceAfter>}, {u"sl", measure<&Format::lineSpacing>},
        {u"slmult", [](Reader& r, int n) { r.m_now.paragraph.isSpacingMultiple = n != 0; }},
        {u"pagebb", mark<&Format::startsPage, true>},
        {u"rtlpar", mark<&Format::isRightToLeft, true>}, {u"ltrpar", mark<&Format::isRightToLeft, false>},
        {u"tqr", tabKind<CVTabStop::Kind::right>}, {u"tqc", tabKind<CVTabStop::Kind::center>},
        {u"tqdec", tabKind<CVTabStop::Kind::decimal>}, {u"tx", [](Reader& r, int n) { r.addTab(n); }},
        // These stand in a group of their own, and count for the paragraph around it.
        {u"pnlvlblt", [](Reader& r, int) { r.m_outer.back().paragraph.list = CVListKind::bullets; }},
        {u"pnlvlbody", [](Reader& r, int) { r.m_outer.back().paragraph.list = CVListKind::numbers; }},

        // Tables
        {u"trowd", [](Reader& r, int) { r.m_row = {}; r.m_cellLook = {}; r.m_borderSide = {}; }},
        {u"trleft", [](Reader& r, int n) { r.m_row.left = length(n); }},
        {u"trgaph", [](Reader& r, int n) { r.m_row.cellGap = length(std::max(n, 0)); }},
        {u"clbrdrt", borderSide<CVBorderSide::top>}, {u"clbrdrl", borderSide<CVBorderSide::left>},
        {u"clbrdrb", borderSide<CVBorderSide::bottom>}, {u"clbrdrr", borderSide<CVBorderSide::right>},
        {u"brdrs", border}, {u"brdrth", border}, {u"brdrdb", border}, {u"brdrdot", border}, {u"brdrdash", border},
        {u"brdrhair", border},
        {u"clcbpat", [](Reader& r, int n) { r.m_cellLook.ground = r.color(n); }},
        {u"cellx", [](Reader& r, int n) { r.addCellEdge(n); }},
        {u"intbl", [](Reader& r, int) { r.m_now.isInTable = true; }},
        {u"cell", [](Reader& r, int) { r.endCell(); }}, {u"row", [](Reader& r, int) { r.endRow(); }},

        // Pictures
        {u"pict", [](Reader& r, int) {
             r.m_now.target = Target::picture;
             r.m_picture = {};
             r.m_pictureScale = {100, 100};
             r.m_highDigit = -1;
         }},
        {u"picwgoal", [](Reader& r, int n) { r.m_picture.size.width = n; }},
        {u"pichgoal", [](Reader& r, int n) { r.m_picture.size.height = n; }},
        {u"picscalex", [](Reader& r, int n) { r.m_pictureScale.width = n; }},
        {u"picscaley", [](Reader& r, int n) { r.m_pictureScale.height = n; }},
    };
    // clang-format on
    return table;
}

CVRichText read(std::u16string_view text, CVRtfPart part, bool isOfBytes) {
    return Reader(text.substr(text.find(u'{')), part, isOfBytes).read();
}

} // namespace

bool cvIsRtf(std::u16string_view text) {
    return text.substr(std::min(text.find_first_not_of(u" \t\r\n\uFEFF"), text.size())).starts_with(u"{\\rtf");
}

CVRichText cvReadRtf(std::u16string_view text, CVRtfPart part) {
    if (cvIsRtf(text))
        return read(text, part, false);
    return part == CVRtfPart::body ? CVRichText::ofPlainText(text) : CVRichText();
}

CVRichText cvReadRtfFile(std::string_view bytes, CVRtfPart part) {
    if (bytes.starts_with("\xFF\xFE") || bytes.starts_with(std::string_view("{\0\\\0", 4))) {
        std::u16string text(bytes.size() / 2, 0);
        std::memcpy(text.data(), bytes.data(), text.size() * 2);
        return cvReadRtf(text, part);
    }
    const std::u16string widened = QString::fromLatin1(bytes.data(), qsizetype(bytes.size())).toStdU16String();
    // RTF that was kept as a text comes in UTF-8, whatever code page it names.
    const QString text = QString::fromUtf8(bytes.data(), qsizetype(bytes.size()));
    const bool isUtf8 = text.size() != qsizetype(bytes.size()) && !text.contains(QChar::ReplacementCharacter);
    return cvIsRtf(widened) && !isUtf8 ? read(widened, part, true) : cvReadRtf(text.toStdU16String(), part);
}
