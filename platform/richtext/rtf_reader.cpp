#include "platform/richtext/rtf_reader.h"

#include "platform/draw/pictures/metafile_bitmaps.h"
#include "platform/encoding.h"
#include "platform/richtext/merge_rule.h"
#include "platform/richtext/rtf_words.h"
#include "platform/richtext/signs.h"

#include <QByteArray>
#include <QImage>
#include <QString>

#include <climits>

namespace {

constexpr char16_t kFirstSign = 0xF000, kLastSign = 0xF0FF; // how Unicode texts have the letters of fonts of signs
constexpr int kTextBox = 202;                               // among the types of shapes
constexpr size_t kDeepest = 500;                            // groups inside groups; deeper ones are passed over

int hexValue(char16_t c) {
    const int letter = (c | 0x20) - u'a';
    return c >= u'0' && c <= u'9' ? c - u'0' : letter >= 0 && letter < 6 ? letter + 10 : -1;
}

bool isLetter(char16_t c) {
    return (c | 0x20) >= u'a' && (c | 0x20) <= u'z';
}

// How a page number may be written, as in PAGE \* roman. The first letter tells a large form from a small one.
constexpr std::u16string_view kNumberForms[] = {u"", u"ARABIC", u"ROMAN", u"ALPHABETIC", u"MERGEFORMAT", u"CHARFORMAT"};

// Of a field that a text fills by itself. Empty for others.
std::u16string liveField(std::u16string_view instruction) {
    const QString words = QStringView(instruction).toString().simplified();
    const QString kind = words.section(u' ', 0, 0).toUpper(), rest = words.section(u' ', 1);
    if (kind == u"PAGE" || kind == u"NUMPAGES") {
        const QString form = rest.section(QStringLiteral("\\*"), 1, 1).trimmed().toUpper();
        if ((rest.isEmpty() || rest.startsWith(u"\\*")) && std::ranges::count(kNumberForms, form.toStdU16String()) > 0)
            return kCVLiveField + words.toStdU16String();
    }
    return kind == u"DATE" || kind == u"TIME" ? kCVLiveField + words.toStdU16String() : std::u16string();
}

// The first words of a field whose answer belongs to one letter of a mail merge, such as IF. Empty for others.
std::u16string mergeRule(std::u16string_view instruction) {
    constexpr std::u16string_view kRules[] = {u"IF",       u"GREETINGLINE", u"ADDRESSBLOCK", u"NEXT",
                                              u"NEXTIF",   u"SKIPIF",       u"FILLIN",       u"MERGEREC",
                                              u"MERGESEQ", u"ASK",          u"SET",          u"COMPARE"};
    constexpr qsizetype kEnough = 40;
    const QString fieldWord = QStringLiteral("MERGEFIELD ");
    QString words = QStringView(instruction).toString().simplified();
    const bool isKnown =
        words.startsWith(u'=') || std::ranges::count(kRules, words.section(u' ', 0, 0).toUpper().toStdU16String()) > 0;
    if (!isKnown && !words.contains(fieldWord, Qt::CaseInsensitive)) // in a field of its own
        return {};
    words.remove(fieldWord, Qt::CaseInsensitive);
    words.removeIf([](QChar c) { return c < u' ' || (c >= kCVFirstPicture && c <= kCVLastPicture); });
    words = words.simplified();
    return (words.size() > kEnough ? words.left(kEnough) + u'\u2026' : words).toStdU16String();
}

std::shared_ptr<const CVRichPicture> pictureIn(const std::vector<CVRichBlock>& blocks) {
    for (const CVRichBlock& block : blocks)
        for (const CVRichRun& run : block.paragraph.runs)
            if (run.picture)
                return run.picture;
    return nullptr;
}

} // namespace

CVRtfReader::CVRtfReader(std::u16string_view text, CVRtfPart part, CVRtfUse use, bool isOfBytes)
    : m_all(text), m_rest(text), m_part(part), m_use(use), m_isOfBytes(isOfBytes) {
    m_now.isWanted = part == CVRtfPart::body;
    if (part == CVRtfPart::header || part == CVRtfPart::firstHeader || use == CVRtfUse::showAsHeader)
        m_text.part = CVRichPart::header;
    else if (part == CVRtfPart::footer || part == CVRtfPart::firstFooter || use == CVRtfUse::showAsFooter)
        m_text.part = CVRichPart::footer;
    if (isEdited())
        m_origin = std::make_shared<CVRtfOrigin>();
}

CVRtfReader::CVRtfReader(const CVRtfReader& other, CVRtfPart part)
    : CVRtfReader(other.m_all, part, CVRtfUse::show, other.m_isOfBytes) {
    m_rest = other.m_rest;
    m_outer.resize(1);
    m_now.isWanted = true;
    m_codePage = other.m_codePage;
    m_defaultFont = other.m_defaultFont;
    m_usualLanguage = other.m_usualLanguage;
    m_fonts = other.m_fonts;
    m_shownFonts = other.m_shownFonts;
    m_colors = other.m_colors;
    m_styles = other.m_styles;
    m_lists = other.m_lists;
    m_usualTab = other.m_usualTab;
    m_text.page = other.m_text.page;
    m_text.page.isFirstOther = true;
    m_text.habits = other.m_text.habits;
    chooseFont(m_defaultFont);
}

CVRichText CVRtfReader::read() {
    do {
        m_wordBegin = position();
        if (m_outer.size() == 1) {
            m_topBegin = m_wordBegin;
            if (m_origin && m_origin->headEnd > 0 && !std::exchange(m_place.isBegun, true))
                m_place.begin = uint32_t(m_wordBegin);
        }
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
    m_wordBegin = position();
    if (!m_paragraph.runs.empty())
        endParagraph();
    endInnerRows(1);
    if (OpenRow& row = m_openRows.front(); !row.cell.empty())
        row.cells.push_back(std::move(row.cell));
    endRow(1);
    setInSection();
    if (isEdited())
        keepOrigin();
    if ((m_part == CVRtfPart::firstHeader || m_part == CVRtfPart::firstFooter) && !m_text.page.isFirstOther)
        return {};
    std::ranges::move(m_notes, std::back_inserter(m_text.blocks));
    if (!m_lists.empty())
        m_text.lists = std::make_shared<const CVRichLists>(std::move(m_lists));
    cvFindLists(m_text);
    return std::move(m_text);
}

char16_t CVRtfReader::take() {
    const char16_t c = m_rest.empty() ? 0 : m_rest.front();
    m_rest.remove_prefix(m_rest.empty() ? 0 : 1);
    return c;
}

void CVRtfReader::open() {
    flushBytes();
    endRowDefinition();
    if (m_outer.size() < kDeepest) {
        m_outer.push_back(m_now);
        m_now.begin = m_wordBegin;
        if (m_now.target == Target::styles) {
            m_now.format = {};
            m_now.paragraph = {};
            m_now.frame.reset();
            m_now.style = 0;
            m_now.hasOwnFont = false;
        }
        return;
    }
    for (size_t depth = 1; depth > 0 && !m_rest.empty();) {
        const char16_t c = take();
        depth += c == u'{' ? 1 : c == u'}' ? size_t(-1) : 0;
        if (c == u'\\')
            take();
    }
}

void CVRtfReader::close() {
    flushBytes();
    endRowDefinition();
    m_toSkip = 0;
    if (m_outer.empty())
        return;
    const State& outer = m_outer.back();
    const bool hides = m_now.target == Target::skipped || (m_now.target == Target::text && m_now.isHidden);
    if (m_now.target == Target::picture && outer.target != Target::picture)
        endPicture();
    if (m_field && m_now.target == Target::instruction && outer.target != Target::instruction)
        endInstruction();
    if (m_field && m_field->depth == m_outer.size())
        endField();
    else if (m_field && m_now.target == Target::text && !m_field->emptyFormat)
        m_field->emptyFormat = currentFormat(); // the innermost group closes first
    if (m_aside && m_aside->depth == m_outer.size())
        endAside();
    else if (m_nestedRow == m_outer.size())
        endNestedRow();
    else if (hides && outer.target == Target::text && outer.isWanted && !outer.isHidden)
        keepGroup(m_now.begin);
    const bool endsPart = m_outer.size() == 1 || (m_now.isWanted && !outer.isWanted);
    if (endsPart && !m_paragraph.runs.empty())
        endParagraph();
    if (endsPart && m_partBegin > 0 && m_partEnd == 0)
        m_partEnd = m_wordBegin;
    const Target left = m_now.target;
    if (m_now.isInShape && !outer.isInShape && m_now.target == Target::text)
        endShape();
    const State last = std::exchange(m_now, std::move(m_outer.back()));
    m_outer.pop_back();
    if (left == Target::styles && m_now.target == left)
        m_styles[last.style].look = last;
    else if (left != m_now.target)
        leaveTable(left);
}

void CVRtfReader::leaveTable(Target left) {
    if (left == Target::fonts)
        chooseFont(m_defaultFont);
    const std::pair<Target, size_t CVRtfOrigin::*> ends[] = {{Target::fonts, &CVRtfOrigin::fontsEnd},
                                                             {Target::colors, &CVRtfOrigin::colorsEnd},
                                                             {Target::lists, &CVRtfOrigin::listsEnd},
                                                             {Target::listNumbers, &CVRtfOrigin::listNumbersEnd}};
    for (const auto& [target, end] : ends)
        if (m_origin && target == left)
            (*m_origin).*end = m_wordBegin;
}

void CVRtfReader::readControl() {
    const size_t length = size_t(std::ranges::find_if_not(m_rest, isLetter) - m_rest.begin());
    if (length == 0)
        return readSymbol(take());
    flushBytes();
    const std::u16string_view word = m_rest.substr(0, length);
    m_rest.remove_prefix(length);
    const int number = readNumber().value_or(1);
    const std::u16string_view whole = m_all.substr(m_wordBegin, position() - m_wordBegin);
    if (m_rest.starts_with(u' '))
        take();
    const bool mayBeUnknown = std::exchange(m_mayBeUnknown, false);
    if (word == u"bin")
        return readBinary(number);
    if (m_now.target == Target::skipped || m_now.target == Target::dropped)
        return;
    const auto found = CVRtfWords::actions().find(word);
    if (found != CVRtfWords::actions().end())
        found->second(*this, number);
    else if (mayBeUnknown)
        m_now.target = Target::skipped;
    if (m_origin && (found == CVRtfWords::actions().end() || CVRtfWords::saysMore(word, number)))
        keepWord(whole);
}

bool CVRtfReader::beginsGroup() const {
    std::u16string_view before = m_all.substr(0, m_wordBegin).substr(std::min(m_now.begin + 1, m_wordBegin));
    before.remove_prefix(std::min(before.find_first_not_of(u"\r\n"), before.size()));
    return before.empty() || before == u"\\*";
}

std::optional<int> CVRtfReader::readNumber() {
    const auto isDigitAt = [&](size_t at) { return at < m_rest.size() && m_rest[at] >= u'0' && m_rest[at] <= u'9'; };
    const bool isNegative = m_rest.starts_with(u'-') && isDigitAt(1);
    if (isNegative)
        take();
    std::optional<int> number;
    while (isDigitAt(0))
        number = int(std::min<int64_t>(int64_t(number.value_or(0)) * 10 + (take() - u'0'), INT_MAX));
    return isNegative ? -*number : number;
}

void CVRtfReader::readSymbol(char16_t c) {
    if (c == u'\'') {
        const int high = hexValue(take()), low = hexValue(take());
        if (high >= 0 && low >= 0)
            putByte(char16_t(high * 16 + low));
    } else if (c == u'*') {
        m_mayBeUnknown = beginsGroup(); // elsewhere it would hide all that follows
    } else if (c == u'\r' || c == u'\n') {
        flushBytes();
        endParagraph();
    } else if (c == u'\\' || c == u'{' || c == u'}') {
        m_bytes.empty() ? putText(c) : putByte(c);
    } else if (c == u'~' || c == u'_') {
        putText(c == u'~' ? u'\u00A0' : u'\u2011');
    }
}

void CVRtfReader::readBinary(int count) {
    const std::u16string_view data = m_rest.substr(0, size_t(std::max(count, 0)));
    m_rest.remove_prefix(data.size());
    if (m_now.target == Target::picture)
        m_picture.file.append(data.begin(), data.end());
}

// What follows a Unicode character stands for it in programs that know none.
void CVRtfReader::putByte(char16_t byte) {
    if (skipSubstitute() || m_now.target == Target::skipped || m_now.target == Target::dropped)
        return;
    if (m_bytes.empty() && isInText() && isShown())
        noticeContent(); // here, and not where the letter ends
    m_bytes += char(byte);
}

void CVRtfReader::putText(char16_t c) {
    flushBytes();
    if (!skipSubstitute())
        put(c);
}

void CVRtfReader::flushBytes() {
    if (m_bytes.empty())
        return;
    if (m_now.signFont != kNoFont && (m_now.target == Target::text || m_now.target == Target::marker || isInAnswer())) {
        for (const char byte : std::exchange(m_bytes, {}))
            put(char16_t(kFirstSign + std::uint8_t(byte)));
        return;
    }
    // The name of a font is written in its own letters.
    const int codePage = m_now.target == Target::fonts ? codePageOf(m_fonts[m_describedFont].charset) : m_now.codePage;
    for (const char16_t c : cvFromCodePage(std::exchange(m_bytes, {}), codePage ? codePage : m_codePage))
        put(c);
}

void CVRtfReader::put(char16_t c) {
    if (c < u' ' && c != u'\t' && c != u'\n' && m_now.target != Target::levelText)
        return;
    switch (m_now.target) {
    case Target::text:
        if (isShown() && isOfSigns(c))
            putSign(c & 0xFF);
        else if (isShown())
            putLetter(c);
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
    case Target::shape:
        if (constexpr size_t kLongest = 10'000; m_shape.said.size() < kLongest)
            m_shape.said += c;
        return;
    case Target::instruction:
        if (m_field)
            putInInstruction(c);
        return;
    case Target::marker:
        if (m_paragraph.marker.empty())
            m_paragraph.markerFormat = m_now.format;
        if (c >= u' ' && (c != u' ' || !m_paragraph.marker.empty()) && m_paragraph.marker.size() < 40 && isShown())
            m_paragraph.marker += inMarker(c);
        return;
    case Target::levelText:
        if (!m_list.levels.empty())
            m_list.levels.back().text += c; // its font may be named behind it
        return;
    case Target::textBefore:
    case Target::textBehind:
        if (!m_numberings.empty())
            (m_now.target == Target::textBefore ? m_numberings.back().before : m_numberings.back().behind) += c;
        return;
    default:
        return;
    }
}

void CVRtfReader::putLetter(char16_t c) {
    CVRichFormat format = currentFormat();
    const CVCapitals capitals = format.capitals;
    if (capitals == CVCapitals::asWritten || (m_field && !m_field->name.empty()))
        return void(runIn(format).text += c);
    const char16_t capital = char16_t(QChar::toUpper(c));
    format.capitals = CVCapitals::asWritten;
    if (capitals == CVCapitals::small && capital != c)
        format.halfPoints = format.smallCapitals();
    runIn(format).text += capital;
}

bool CVRtfReader::isOfSigns(char16_t c) const {
    return m_now.signFont != kNoFont && (c < 0x100 || (c >= kFirstSign && c <= kLastSign)) && c > u' ';
}

static std::u16string_view withoutBlanks(std::u16string_view font) {
    return font.substr(std::min(font.find_first_not_of(u' '), font.size()));
}

char16_t CVRtfReader::inMarker(char16_t c) const {
    const char16_t sign = isOfSigns(c) ? cvSignOf(withoutBlanks(m_fonts.at(m_now.signFont).face), c & 0xFF) : 0;
    return sign ? sign : CVRtfWords::bullet(c);
}

// Whoever lets a whole rule stand in a font of signs compares letters all the same.
bool CVRtfReader::isInAnswer() {
    constexpr int kMostSigns = 200; // each of which takes a look at the whole instruction
    return m_now.target == Target::instruction && m_field && m_field->signs++ < kMostSigns &&
           CVMergeRule::isInAnswer(m_field->instruction);
}

void CVRtfReader::putInInstruction(char16_t c) {
    if (m_field->instruction.empty())
        m_field->language = m_now.language;
    if (isOfSigns(c)) {
        const char16_t letter = c & 0xFF;
        c = letter > u' ' && letter != u'"' && isInAnswer() ? knownSign(m_fonts[m_now.signFont].face, letter) : letter;
        if (c < u' ') // an unknown sign, or what would be taken for a mark of ours
            return;
    }
    noteLook(c);
    m_field->instruction += c;
}

char16_t CVRtfReader::knownSign(std::u16string_view font, int code) {
    font = withoutBlanks(font);
    const char16_t sign = cvSignOf(font, code);
    if (sign == 0)
        m_text.unknownSigns.push_back(std::u16string(font) + u' ' + cvListNumber(code, CVListLevel::decimal));
    return sign;
}

// Whoever edits the text has the sign in one piece, which goes back with its font. A field only shows it.
void CVRtfReader::putSign(int code) {
    const char16_t sign = knownSign(m_fonts[m_now.signFont].face, code);
    if (!isEdited() || m_aside || (m_field && !m_field->name.empty())) {
        if (sign != 0)
            runIn(currentFormat()).text += sign;
        return;
    }
    noticeContent();
    const QString rtf = QStringLiteral("{\\f%1\\'%2}").arg(m_now.signFont).arg(code, 2, 16, QChar(u'0'));
    m_paragraph.runs.push_back({std::u16string(1, sign ? sign : kCVUnknown),
                                currentFormat(),
                                {},
                                {},
                                std::make_shared<const std::u16string>(rtf.toStdU16String())});
}

// Whoever edits the text has its letters as they are.
CVRichFormat CVRtfReader::currentFormat() const {
    CVRichFormat format = formatIn(m_now);
    if (!isEdited() && (m_now.isInCapitals || m_now.isInSmallCapitals))
        format.capitals = m_now.isInCapitals ? CVCapitals::all : CVCapitals::small;
    return format;
}

CVRichFormat CVRtfReader::formatIn(const State& state) {
    using enum CVTextStyle;
    CVRichFormat format = state.format;
    if (state.runsFromTheRight) {
        format.styles.set(bold, state.isBoldFromTheRight.value_or(format.styles.has(bold)));
        format.styles.set(italic, state.isItalicFromTheRight.value_or(format.styles.has(italic)));
        format.halfPoints = state.halfPointsFromTheRight.value_or(format.halfPoints);
    }
    return format;
}

CVRichRun& CVRtfReader::runIn(const CVRichFormat& format) {
    std::vector<CVRichRun>& runs = m_paragraph.runs;
    const bool isFirstOfField = m_field && !std::exchange(m_field->hasRun, true);
    if (runs.empty())
        m_linesInGroup = m_now.paragraph;
    if (m_field && !m_field->name.empty()) {
        if (isFirstOfField || runs.empty()) {
            noticeContent();
            runs.push_back({.format = format,
                            .field = m_field->name,
                            .switches = m_field->switches,
                            .language = m_field->language,
                            .looks = m_field->looks});
            if (isEdited() && m_field->language != m_now.language) // that of the instruction is written around both
                runs.back().format.others += u"\\lang" + cvListNumber(m_field->language, CVListLevel::decimal);
        }
    } else if (runs.empty() || runs.back().format != format || runs.back().picture || !runs.back().field.empty() ||
               runs.back().kept) {
        noticeContent();
        runs.push_back({{}, format});
    }
    return runs.back();
}

// Of a field in another one's instruction the result does not matter.
void CVRtfReader::beginInstruction() {
    if (m_now.target == Target::instruction && m_field)
        m_field->inner = (m_field->instruction += kCVInnerField).size();
    m_now.target = Target::instruction;
}

// Each word of an answer has the look that it is written in, and a merge field that of its first letter.
void CVRtfReader::noteLook(char16_t next) {
    Field& field = *m_field;
    const CVRichFormat format = currentFormat();
    if (isEdited() || (field.look && field.looks->formats[*field.look] == format))
        return;
    size_t place = field.instruction.size();
    if (field.inner > 0) {
        const QStringView inner = QStringView(field.instruction).sliced(qsizetype(field.inner)).trimmed();
        if (inner.isEmpty() ? next == u' ' : inner.startsWith(u'M', Qt::CaseInsensitive))
            return;
        if (inner.isEmpty())
            place = field.inner++ - 1;
    }
    if (!field.looks)
        field.looks = std::make_shared<CVRuleLooks>();
    std::vector<CVRichFormat>& formats = field.looks->formats;
    const size_t number = size_t(std::ranges::find(formats, format) - formats.begin());
    if (number > kCVLastLook - kCVFirstLook)
        return;
    if (number == formats.size())
        formats.push_back(format);
    field.look = number;
    field.instruction.insert(place, 1, char16_t(kCVFirstLook + number));
}

void CVRtfReader::beginResult() {
    if (m_now.target != Target::instruction || !m_field)
        return;
    m_field->instruction += kCVInnerFieldEnd;
    m_field->inner = 0;
    m_field->look.reset(); // an answer in it may have left another one
    m_now.target = Target::dropped;
}

// Of SYMBOL 168 \f "Wingdings" and boxes to tick, whose result is empty. 0 for other fields.
char16_t CVRtfReader::signOfField() {
    const QString words = QStringView(m_field->instruction).toString().simplified();
    const QString kind = words.section(u' ', 0, 0).toUpper();
    if (kind == u"FORMCHECKBOX")
        return m_field->isTicked.value_or(false) ? u'\u2612' : u'\u2610';
    const int code = kind == u"SYMBOL" ? words.section(u' ', 1, 1).toInt(nullptr, 0) : 0;
    if (code <= 0 || code > 0xFFFF)
        return 0;
    const QString behind = words.section(QStringLiteral("\\f "), 1, 1);
    const std::u16string font =
        (behind.startsWith(u'"') ? behind.section(u'"', 1, 1) : behind.section(u' ', 0, 0)).toStdU16String();
    return cvHasSigns(font) ? knownSign(font, code & 0xFF)
           : code < 0x100   ? cvFromCodePage(std::string(1, char(code)), 1252).front()
                            : char16_t(code);
}

// A field of another kind is only what it shows, for whoever edits the text in one piece.
void CVRtfReader::endInstruction() {
    const bool isRule = !isEdited() && CVMergeRule::read(m_field->instruction);
    // A field that keeps its format has that of its result.
    const bool keepsFormat = m_field->looks && m_field->looks->formats.size() == 1 &&
                             m_field->instruction.find(u"MERGEFORMAT") != std::u16string::npos;
    if (!isRule || keepsFormat)
        std::erase_if(m_field->instruction, [](char16_t c) { return c >= kCVFirstLook && c <= kCVLastLook; });
    if (!isRule)
        m_field->looks.reset();
    m_field->look.reset(); // a broken text may go on with the instruction
    m_field->inner = 0;
    const CVMergeField merged = CVMergeField::read(m_field->instruction);
    m_field->name = merged.name.empty() ? liveField(m_field->instruction) : merged.name;
    m_field->switches = merged.switches;
    if (isRule)
        m_field->name = kCVLiveField + m_field->instruction;
    if (m_field->name == u"#PAGE" && m_pageNumbers != CVListLevel::decimal)
        m_field->name += CVRtfWords::pageNumberForm(m_pageNumbers);
    if (!m_field->name.empty())
        return;
    m_field->sign = signOfField();
    const Field field = *m_field;
    if (field.sign == 0)
        m_field.reset();
    if (std::u16string rule = mergeRule(field.instruction); !rule.empty() && isShown())
        m_text.storedAnswers.push_back(std::move(rule));
    const State instruction = std::exchange(m_now, m_outer.back());
    if (isEdited() && isInText() && !m_aside) {
        beginAside(Aside::Kind::kept, field.begin);
        m_aside->depth = field.depth;
        m_outer.back() = m_now;
    }
    m_now = instruction;
}

void CVRtfReader::endField() {
    const CVRichFormat format = m_field->emptyFormat.value_or(currentFormat());
    if (!m_field->name.empty() && isShown())
        runIn(format);
    else if (m_field->sign != 0 && !m_field->hasRun && isShown())
        runIn(format).text += m_field->sign;
    m_field.reset();
}

void CVRtfReader::putPictureDigit(int digit) {
    if (digit < 0)
        return;
    if (m_highDigit < 0)
        m_highDigit = digit;
    else
        m_picture.file += char(std::exchange(m_highDigit, -1) * 16 + digit);
}

static std::string pngOf(const CVPicture& picture) {
    const std::vector<std::byte> png = picture.png();
    return {reinterpret_cast<const char*>(png.data()), png.size()};
}

std::optional<int> CVRtfReader::Shape::value(std::u16string_view name) const {
    const std::u16string begin = u';' + std::u16string(name) + u'=';
    const size_t at = said.find(begin);
    if (at == said.npos)
        return {};
    const QString text = QStringView(said).sliced(qsizetype(at + begin.size())).toString();
    bool isNumber = false;
    const int value = text.section(u';', 0, 0).trimmed().toInt(&isNumber);
    return isNumber ? std::optional(value) : std::nullopt;
}

int CVRtfReader::Shape::twips(std::u16string_view name, int usual) const {
    constexpr int kUnits = 635; // to the twip
    return std::clamp(value(name).value_or(usual * kUnits) / kUnits, 0, kTwipsPerInch);
}

// A shape with a text has lines around it unless it says otherwise.
CVTableCell CVRtfReader::cellOfBox() const {
    constexpr int kUsualBeside = 144, kUsualAbove = 72;
    constexpr CVTextTurn kTurns[] = {CVTextTurn::none, CVTextTurn::downwards, CVTextTurn::upwards,
                                     CVTextTurn::downwards};
    const auto flow = size_t(m_shape.value(u"txflTextFlow").value_or(0));
    const auto color = [&](std::u16string_view name) {
        const std::optional<int> value = m_shape.value(name);
        return value ? std::optional(CVColor(*value & 0xFFFFFF)) : std::nullopt;
    };
    CVTableCell cell{.place = CVCellPlace(std::clamp(m_shape.value(u"anchorText").value_or(0), 0, 2)),
                     .turn = flow < std::size(kTurns) ? kTurns[flow] : CVTextTurn::none,
                     .borderColor = color(u"lineColor"),
                     .paddingTop = m_shape.twips(u"dyTextTop", kUsualAbove),
                     .paddingLeft = m_shape.twips(u"dxTextLeft", kUsualBeside),
                     .paddingBottom = m_shape.twips(u"dyTextBottom", kUsualAbove),
                     .paddingRight = m_shape.twips(u"dxTextRight", kUsualBeside)};
    if (m_shape.value(u"fLine") != 0)
        cell.borders = kAllBorderSides;
    if (m_shape.value(u"fFilled") != 0)
        cell.ground = color(u"fillColor");
    return cell;
}

// One that runs across or down, as below a letterhead, is a picture of one colour.
void CVRtfReader::putLine() {
    constexpr int kUsualWidth = 15;
    const int thickness = std::max(m_shape.twips(u"lineWidth", kUsualWidth), 1);
    const CVColor color = CVColor(m_shape.value(u"lineColor").value_or(0) & 0xFFFFFF);
    QImage dot(1, 1, QImage::Format_RGB32);
    dot.fill(qRgb(cvRed(color), cvGreen(color), cvBlue(color)));
    CVRichPicture line{
        .picture = CVPicture(dot),
        .size = {std::max(m_shape.edges.width(), thickness), std::max(m_shape.edges.height(), thickness)},
        .place = placeOfShape()};
    line.file = pngOf(line.picture);
    line.place->wrap = CVWrap::through;
    m_paragraph.runs.push_back({{}, m_now.format, {}, std::make_shared<const CVRichPicture>(std::move(line))});
}

void CVRtfReader::endShape() {
    if (!isInText() || !isShown() || m_aside || m_shape.hasPicture || m_shape.hasText)
        return;
    constexpr std::pair<int, const char16_t*> kNames[] = {
        {1, u"a rectangle"}, {2, u"a rectangle"}, {3, u"an ellipse"}, {20, u"a line"}, {32, u"a line"}};
    constexpr int kFirstArt = 136, kLastArt = 175;
    const int type = m_shape.value(u"shapeType").value_or(0);
    const bool isStraight = m_shape.edges.width() == 0 || m_shape.edges.height() == 0;
    if ((type == 20 || type == 32) && isStraight)
        return putLine();
    const auto known = std::ranges::find(kNames, type, &std::pair<int, const char16_t*>::first);
    if (type >= kFirstArt && type <= kLastArt)
        m_text.notDrawn.insert(u"a text that is drawn as a picture");
    else if (type != kTextBox) // without a text
        m_text.notDrawn.insert(known == std::end(kNames) ? u"a drawing" : known->second);
}

CVHangingPlace CVRtfReader::placeOfShape() const {
    using From = CVHangingPlace::From;
    // Some word processors say it here alone.
    const auto fromIn = [&](std::u16string_view name, From usual) {
        const int value = m_shape.value(name).value_or(-1);
        return value == 0 ? From::margin : value == 1 ? From::sheet : value > 1 ? From::text : usual;
    };
    constexpr CVWrap kSides[] = {CVWrap::both, CVWrap::left, CVWrap::right, CVWrap::widest};
    const bool isThrough = m_shape.wrap == 3 || m_shape.wrap == 5;
    // Boxes with a text that say nothing have two millimetres on each side, and pictures an eighth of an inch beside
    // them.
    const int beside = m_shape.hasText ? 113 : 180, above = m_shape.hasText ? 113 : 0;
    return {.corner = {m_shape.edges.left, m_shape.edges.top},
            .across = fromIn(u"posrelh", m_shape.across),
            .down = fromIn(u"posrelv", m_shape.down),
            .wrap = isThrough           ? CVWrap::through
                    : m_shape.wrap == 1 ? CVWrap::below
                                        : kSides[std::clamp(m_shape.side, 0, 3)],
            .isBehindText = m_shape.isBehindText || m_shape.value(u"fBehindDocument") == 1,
            .gap = {m_shape.twips(u"dxWrapDistLeft", beside), m_shape.twips(u"dyWrapDistTop", above),
                    m_shape.twips(u"dxWrapDistRight", beside), m_shape.twips(u"dyWrapDistBottom", above)}};
}

// A rule with a picture that cannot be shown is not understood, as one with a paragraph is.
void CVRtfReader::endChoice(std::shared_ptr<const CVRichPicture> picture) {
    if (!m_field->looks)
        m_field->looks = std::make_shared<CVRuleLooks>();
    const size_t number = m_field->looks->pictures.size();
    const bool isKnown = picture && number <= kCVLastPicture - kCVFirstPicture;
    m_field->instruction += isKnown ? char16_t(kCVFirstPicture + number) : u'\r';
    if (isKnown)
        m_field->looks->pictures.push_back(std::move(picture));
}

void CVRtfReader::endPicture() {
    const bool isChoice = m_field && m_outer.back().target == Target::instruction;
    const bool isReplaced = m_field && !m_field->name.empty(); // by what the field shows
    if (!isShown() || isReplaced || (m_now.isInShape && m_shape.hasPicture))
        return;
    if (m_picture.file.starts_with("\x89PNG") || m_picture.file.starts_with("\xFF\xD8"))
        m_picture.picture = CVPicture::load(std::as_bytes(std::span(m_picture.file)));
    else if (m_isMetafile && (m_picture.picture = cvBitmapsOfMetafile(m_picture.file)))
        m_picture.file = pngOf(m_picture.picture);
    if (!m_picture.picture) {
        if (isChoice)
            return endChoice(nullptr);
        m_text.lacksPictures = true;
        return keepGroup(m_now.begin, {kCVUnknown});
    }
    const auto side = [](int wanted, int pixels, int percent) {
        const int64_t twips = wanted > 0 ? wanted : int64_t(pixels) * kTwipsPerInch / 96;
        return int(std::clamp<int64_t>(twips * percent / 100, 1, CVRtfWords::kLongest));
    };
    m_picture.size = {side(m_picture.size.width, m_picture.picture.size().width, m_pictureScale.width),
                      side(m_picture.size.height, m_picture.picture.size().height, m_pictureScale.height)};
    if (m_now.isInShape) {
        m_shape.hasPicture = true;
        if (!m_shape.edges.isEmpty()) {
            m_picture.size = {m_shape.edges.width(), m_shape.edges.height()};
            m_picture.place = placeOfShape();
        }
    }
    auto picture = std::make_shared<CVRichPicture>(std::move(m_picture));
    if (isChoice)
        return endChoice(std::move(picture));
    if (isEdited() && !m_aside)
        return keepGroup(m_now.begin, {}, std::move(picture));
    m_paragraph.runs.push_back({{}, m_now.format, {}, std::move(picture)});
}

// In the same cell, or else right before.
CVParagraph* CVRtfReader::previousParagraph() {
    std::vector<CVRichBlock>& blocks = m_now.tableDepth > 0 ? openRow(m_now.tableDepth).cell : m_text.blocks;
    return blocks.empty() || !blocks.back().cells.empty() ? nullptr : &blocks.back().paragraph;
}

// Paragraphs with the same lines around them are framed as one.
void CVRtfReader::joinLines(CVParagraphFormat& format) {
    using enum CVParagraphBit;
    RFFlags<CVParagraphBit> lines;
    for (const CVParagraphBit bit : {lineAbove, lineBelow, linesBeside})
        lines.set(bit, format.onPaper.has(bit));
    CVParagraph* const previous = previousParagraph();
    if (std::exchange(m_linesBefore, lines) != lines || !previous)
        return;
    previous->format.onPaper.set(lineBelow, false);
    format.onPaper.set(lineAbove, false);
}

// An item that says nothing stands as its list does. So does one that LibreOffice wrote: behind the indent of its style
// comes the sum of both.
void CVRtfReader::indentItem(CVParagraphFormat& format) const {
    const auto list = m_lists.find(format.list);
    if (m_now.namesIndent != m_now.namesIndentOfItem || list == m_lists.end() ||
        size_t(format.listLevel) >= list->second.levels.size())
        return;
    const CVListLevel& level = list->second.levels[size_t(format.listLevel)];
    format.leftIndent = level.leftIndent.value_or(format.leftIndent);
    format.firstIndent = level.firstIndent.value_or(format.firstIndent);
}

CVParagraph CVRtfReader::takeParagraph() {
    CVParagraph paragraph = std::exchange(m_paragraph, {});
    paragraph.format = m_now.paragraph;
    indentItem(paragraph.format);
    // Some word processors say it in the group of the first words, and mean the whole paragraph.
    const CVParagraphFormat inGroup = std::exchange(m_linesInGroup, {});
    constexpr RFFlags<CVParagraphBit> kLines{CVParagraphBit::lineAbove, CVParagraphBit::lineBelow,
                                             CVParagraphBit::linesBeside};
    if (!paragraph.runs.empty() && inGroup.onPaper.hasAny(kLines) && !paragraph.format.onPaper.hasAny(kLines)) {
        paragraph.format.onPaper = paragraph.format.onPaper | inGroup.onPaper;
        paragraph.format.lineColor = inGroup.lineColor;
        paragraph.format.linePadding = inGroup.linePadding;
    }
    paragraph.format.startsPage |= std::exchange(m_startsPage, false);
    paragraph.format.usualTab = m_usualTab;
    paragraph.endFormat = m_now.format;
    const std::optional<int> style = m_now.joinsItsLike ? std::optional(m_now.style) : std::nullopt;
    if (CVParagraph* previous = previousParagraph(); previous && style && style == m_joiningStyle)
        previous->format.joinsNext = paragraph.format.joinsPrevious = true;
    m_joiningStyle = style;
    joinLines(paragraph.format);
    endPlace(paragraph);
    const Numbering* numbering = m_now.countedAs ? &m_numberings[size_t(m_now.countedAs) - 1] : nullptr;
    const bool isCounted = numbering && numbering->level.numbers != CVListLevel::bullet;
    const int number = isCounted ? numbering->level.start + m_itemNumber : 0;
    m_itemNumber = isCounted ? m_itemNumber + 1 : 0;
    if (numbering && paragraph.marker.empty())
        paragraph.marker = isCounted
                               ? numbering->before + cvListNumber(number, numbering->level.numbers) + numbering->behind
                               : u"\u2022";
    return paragraph;
}

void CVRtfReader::endParagraph() {
    if (m_now.target == Target::instruction && m_field)
        m_field->instruction += u'\r';
    if (!isInText())
        return;
    if (m_now.tableDepth > 0) {
        CVParagraph paragraph = takeParagraph();
        endInnerRows(m_now.tableDepth);
        return openRow(m_now.tableDepth).cell.push_back({std::move(paragraph)});
    }
    endRow(1);
    std::ranges::move(std::exchange(m_openRows.front().cell, {}), std::back_inserter(m_text.blocks)); // without a cell
    CVParagraph paragraph = takeParagraph();
    if (m_now.frame && !isEdited() && !m_aside)
        putInFrame(std::move(paragraph));
    else
        m_text.blocks.push_back({std::move(paragraph)});
}

// Neighbours with the same place share a frame, which is as high as its text.
void CVRtfReader::putInFrame(CVParagraph paragraph) {
    const Hanging& hanging = *m_now.frame;
    const CVRect& edges = hanging.edges;
    const CVHangingPlace place{.corner = {edges.left, edges.top},
                               .across = hanging.across,
                               .down = hanging.down,
                               .sideAcross = hanging.sideAcross,
                               .sideDown = hanging.sideDown};
    const CVSize size{edges.width(), edges.height()};
    std::vector<CVRichBlock>& blocks = m_text.blocks;
    if (blocks.empty() || blocks.back().frame != size || blocks.back().frameLook != place)
        blocks.push_back({.cells = {{.right = size.width}}, .height = size.height, .frame = size, .frameLook = place});
    blocks.back().cells.front().blocks.push_back({std::move(paragraph)});
}

CVRtfReader::OpenRow& CVRtfReader::openRow(size_t depth) {
    m_openRows.resize(std::max(m_openRows.size(), depth));
    return m_openRows[depth - 1];
}

// Those that somebody forgot to end.
void CVRtfReader::endInnerRows(size_t depth) {
    while (m_openRows.size() > depth) {
        OpenRow& row = m_openRows.back();
        if (!row.cell.empty())
            row.cells.push_back(std::exchange(row.cell, {}));
        endRow(m_openRows.size());
        m_openRows.pop_back();
    }
}

void CVRtfReader::endCell(size_t depth) {
    if (!isInText() || openRow(depth).cells.size() == kMostCells)
        return;
    CVParagraph paragraph = takeParagraph();
    endInnerRows(depth);
    OpenRow& row = openRow(depth);
    const bool isBehindTable = !row.cell.empty() && !row.cell.back().cells.empty() && !row.cell.back().frame;
    if (!isBehindTable || !paragraph.runs.empty()) // a cell must end with one, which nobody sees then
        row.cell.push_back({std::move(paragraph)});
    row.cells.push_back(std::exchange(row.cell, {}));
}

static void joinCells(std::vector<CVTableCell>& cells) {
    for (size_t i = cells.size(); i-- > 1;) {
        if (!cells[i].goesOnFromLeft)
            continue;
        CVTableCell& first = cells[i - 1];
        first.right = cells[i].right;
        for (CVRichBlock& block : cells[i].blocks)
            if (!block.isEmpty())
                first.blocks.push_back(std::move(block));
        cells.erase(cells.begin() + std::ptrdiff_t(i));
    }
}

// The measures of a row may stand before or behind its texts.
void CVRtfReader::endRow(size_t depth) {
    endInnerRows(depth);
    std::vector<std::vector<CVRichBlock>> cells = std::exchange(openRow(depth).cells, {});
    if (cells.empty())
        return;
    CVRichBlock row = m_row;
    row.cells.resize(cells.size());
    int left = row.left;
    for (size_t i = 0; i < cells.size(); ++i) {
        CVTableCell& cell = row.cells[i];
        cell.blocks = std::move(cells[i]);
        left = cell.right = cell.right > left ? cell.right : left + kTwipsPerInch;
    }
    if (!isEdited())
        joinCells(row.cells);
    (depth > 1 ? openRow(depth - 1).cell : m_text.blocks).push_back(std::move(row));
}

void CVRtfReader::breakPage() {
    if (!isInText())
        return;
    if (!m_paragraph.runs.empty()) {
        endParagraph();
        m_place.isBegun = true;
        m_place.begin = uint32_t(m_wordBegin);
    }
    m_startsPage = true;
}

// What is said of the next one belongs to no paragraph.
void CVRtfReader::endSection() {
    breakPage();
    if (m_aside || m_now.target != Target::text)
        return;
    if (m_now.isWanted) {
        m_place.hasFormat = false;
        setInSection();
    }
    ++m_section.number;
    m_isFirstPageOther = false;
}

void CVRtfReader::setInSection() {
    // It is printed on the paper of the first one. Pages that lie on their side are upright there.
    CVTextSection section = m_section;
    if (m_sectionWidth && m_text.page.width && *m_sectionWidth < m_text.page.height.value_or(0))
        section.right -= *m_sectionWidth - *m_text.page.width;
    for (CVRichBlock& block : std::span(m_text.blocks).subspan(std::min(m_sectionBegin, m_text.blocks.size())))
        block.section = section;
    m_sectionBegin = m_text.blocks.size();
    settleFirstPage();
}

// A section that goes on where another one ends needs even columns there.
// Its header and footer are others, or empty, only if the section says so.
void CVRtfReader::settleFirstPage() {
    const auto isOwn = [&](const auto& part) { return part->isOfFirstPage && part->section == m_section.number; };
    std::vector<std::shared_ptr<const CVSectionPart>>& parts = m_text.sectionParts;
    if (!m_isFirstPageOther)
        return void(std::erase_if(parts, isOwn));
    for (const CVRichPart kind : {CVRichPart::header, CVRichPart::footer})
        if (std::ranges::none_of(parts, [&](const auto& part) { return isOwn(part) && part->text.part == kind; }))
            parts.push_back(
                std::make_shared<const CVSectionPart>(CVSectionPart{m_section.number, true, {.part = kind}}));
}

void CVRtfReader::balanceColumns() {
    if (m_sectionBegin == 0 || m_aside)
        return;
    for (size_t i = m_sectionBegin; i-- > 0 && m_text.blocks[i].section.columns.count > 1;)
        m_text.blocks[i].section.columns.isBalanced = true;
}

void CVRtfReader::beginAside(Aside::Kind kind, size_t begin) {
    if (m_aside || !isInText())
        return;
    noticeContent();
    const CVRect& edges = m_shape.edges;
    const bool isFrame = kind == Aside::Kind::box && !edges.isEmpty();
    m_aside = Aside{kind,
                    m_outer.size(),
                    begin,
                    std::exchange(m_now.tableDepth, 0),
                    std::exchange(m_paragraph, {}),
                    std::exchange(m_text.blocks, {}),
                    std::exchange(m_openRows, std::vector<OpenRow>(1)),
                    std::exchange(m_row, {}),
                    m_place,
                    isFrame ? std::optional(CVSize{edges.width(), edges.height()}) : std::nullopt,
                    placeOfShape(),
                    cellOfBox()};
    if (kind == Aside::Kind::box) // its text begins anew, also where nobody says so
        m_now.paragraph = {};
}

void CVRtfReader::endAside() {
    if (!m_paragraph.runs.empty())
        endParagraph();
    endRow(1);
    Aside aside = *std::exchange(m_aside, {});
    std::vector<CVRichBlock> content = std::exchange(m_text.blocks, std::move(aside.blocks));
    m_paragraph = std::move(aside.paragraph);
    m_openRows = std::move(aside.openRows);
    m_row = std::move(aside.row);
    m_place = aside.place;
    if (aside.kind == Aside::Kind::kept)
        return keepGroup(aside.begin, labelOf({content}), pictureIn(content));
    std::vector<CVRichBlock>& blocks = aside.kind == Aside::Kind::note ? m_notes
                                       : aside.tableDepth > 0          ? openRow(aside.tableDepth).cell
                                                                       : m_text.blocks;
    if (aside.kind == Aside::Kind::box && aside.frame && !content.empty()) {
        aside.cellLook.right = aside.frame->width;
        aside.cellLook.blocks = std::move(content);
        blocks.push_back({.cells = {std::move(aside.cellLook)},
                          .height = aside.frame->height,
                          .frame = aside.frame,
                          .frameLook = aside.look});
        return;
    }
    std::ranges::move(content, std::back_inserter(blocks));
}

// Notes are numbered where they are called, and where they begin.
void CVRtfReader::countNote() {
    const std::u16string number = cvListNumber(m_noteNumber + (m_aside ? 0 : 1), CVListLevel::decimal);
    m_noteCall = m_wordBegin;
    if (isEdited() && !m_aside)
        return keepGroup(m_wordBegin, number);
    for (const char16_t digit : number + (m_aside ? u" " : u""))
        put(digit);
}

// Whoever edits the text has its number and the note in one piece.
void CVRtfReader::beginNote() {
    ++m_noteNumber;
    std::vector<CVRichRun>& runs = m_paragraph.runs;
    const bool isCalled = !m_aside && !runs.empty() && runs.back().kept && runs.back().kept->starts_with(u"\\chftn");
    if (isCalled)
        runs.pop_back();
    beginAside(isEdited() ? Aside::Kind::kept : Aside::Kind::note, isCalled ? m_noteCall : m_now.begin);
}

void CVRtfReader::putPageNumber() {
    if (!isInText() || !isShown())
        return;
    noticeContent();
    m_paragraph.runs.push_back({u"1", currentFormat(), u"#PAGE"});
}

void CVRtfReader::keepSectionPart(CVRtfPart part) {
    const bool isOfFirstPage = part == CVRtfPart::firstHeader || part == CVRtfPart::firstFooter;
    m_text.sectionParts.push_back(std::make_shared<const CVSectionPart>(
        CVSectionPart{m_section.number, isOfFirstPage, CVRtfReader(*this, part).read()}));
}

void CVRtfReader::enterPart(CVRtfPart part) {
    if (m_partsBegin == 0 && isInHead())
        m_partsBegin = m_topBegin;
    const bool isOfFirstSection = m_section.number == 0;
    if (!isOfFirstSection && m_part == CVRtfPart::body && m_use == CVRtfUse::show && isInText() && !m_aside)
        keepSectionPart(part);
    m_now.isWanted = part == m_part && m_text.blocks.empty() && isOfFirstSection;
    if (!m_now.isWanted)
        m_now.target = Target::skipped;
    else if (m_partBegin == 0)
        m_partBegin = position();
}

std::optional<CVColor> CVRtfReader::color(int number) const {
    return size_t(number) < m_colors.size() ? m_colors[size_t(number)] : std::nullopt;
}
