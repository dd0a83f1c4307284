/*
 * Reads RTF in one pass and gathers a CVRichText: read() takes a character at a time and hands
 * braces, backslashes and letters to methods of their own. m_now is the state of the present group
 * and m_outer holds those around it, so that a closing brace brings back what stood before the
 * opening one. Bytes wait in m_bytes until a flush decodes them; they then go, as Unicode
 * characters do at once, through put(), which decides by the target of the group what becomes of
 * them. read() moves its result out, so a reader serves for one call.
 */
#include "platform/richtext/rtf_reader.h"

#include "platform/encoding.h"
#include "platform/richtext/merge_rule.h"
#include "platform/richtext/rtf_words.h"
#include "platform/richtext/signs.h"

#include <QString>

#include <climits>

namespace {

constexpr char16_t kFirstSign = 0xF000, kLastSign = 0xF0FF; // how Unicode texts have the letters of fonts of signs
constexpr size_t kDeepest = 500;                            // groups inside groups; deeper ones are passed over

int hexValue(char16_t c) {
    // Setting bit 0x20 makes large letters small: F is 0x46, becomes 0x66, and 0x66 - 0x61 = 5
    // gives 15. The 0 that take() returns at the end of the text gives -1 like other strangers.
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
        // After simplified(), "PAGE  \* roman" is "PAGE \* roman", and what stands behind the
        // first \* gives ROMAN. A bare PAGE gives an empty form, which is why the list begins with
        // an empty one.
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
    // A formula may have no space behind its sign, as in =2+3, so its first word cannot be looked
    // up like the others.
    const bool isKnown =
        words.startsWith(u'=') || std::ranges::count(kRules, words.section(u' ', 0, 0).toUpper().toStdU16String()) > 0;
    if (!isKnown && !words.contains(fieldWord, Qt::CaseInsensitive)) // in a field of its own
        return {};
    words.remove(fieldWord, Qt::CaseInsensitive);
    // The marks taken out here may have stood between two spaces, hence the second simplified().
    words.removeIf([](QChar c) { return c < u' ' || (c >= kCVFirstPicture && c <= kCVLastPicture); });
    words = words.simplified();
    return (words.size() > kEnough ? words.left(kEnough) + u'\u2026' : words).toStdU16String();
}

} // namespace

CVRtfReader::CVRtfReader(std::u16string_view text, CVRtfPart part, CVRtfUse use, bool isOfBytes)
    : m_all(text), m_rest(text), m_part(part), m_use(use), m_isOfBytes(isOfBytes) {
    // For other parts the reader starts out hidden, as isShown() and isInText() both ask for
    // isWanted.
    m_now.isWanted = part == CVRtfPart::body;
    if (part == CVRtfPart::header || part == CVRtfPart::firstHeader || use == CVRtfUse::showAsHeader)
        m_text.part = CVRichPart::header;
    else if (part == CVRtfPart::footer || part == CVRtfPart::firstFooter || use == CVRtfUse::showAsFooter)
        m_text.part = CVRichPart::footer;
    // There is an origin only in a text that is edited, so a test of m_origin elsewhere is also a
    // test for that.
    if (isEdited())
        m_origin = std::make_shared<CVRtfOrigin>();
}

CVRtfReader::CVRtfReader(const CVRtfReader& other, CVRtfPart part)
    : CVRtfReader(other.m_all, part, CVRtfUse::show, other.m_isOfBytes) {
    // m_all stays the whole text, so position() counts from its beginning here too, and not from
    // that of the group.
    m_rest = other.m_rest;
    // With one group counted as open, the brace that closes it empties m_outer and ends read()
    // there, not at the end of the whole text.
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
    // Without this, read() would return nothing for the header or footer of a first page.
    m_text.page.isFirstOther = true;
    m_text.habits = other.m_text.habits;
    chooseFont(m_defaultFont);
}

CVRichText CVRtfReader::read() {
    // The test comes last because m_outer is empty before the first brace. Later an empty one
    // means that the outermost group is closed, and what stands behind it is not read.
    do {
        m_wordBegin = position();
        if (m_outer.size() == 1) {
            m_topBegin = m_wordBegin;
            // The order of the tests matters: isBegun is only set once the end of the head is
            // known, so the first place begins with the first thing behind the head.
            if (m_origin && m_origin->headEnd > 0 && !std::exchange(m_place.isBegun, true))
                m_place.begin = uint32_t(m_wordBegin);
        }
        const char16_t c = take();
        // Line ends mean nothing by themselves, and 0 is what take() gives at the end. A plain
        // letter joins bytes that wait: in \'83A with code page 932, A is put as byte 0x41, and 83
        // 41 together make one Japanese letter.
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
    // What a text that breaks off has left open is closed from the inside out: letters, paragraph,
    // rows within cells, the open cell, its row and the section.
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
    // The header or footer of a first page counts only if the page setup says that this page
    // differs, even when its text was read.
    if ((m_part == CVRtfPart::firstHeader || m_part == CVRtfPart::firstFooter) && !m_text.page.isFirstOther)
        return {};
    std::ranges::move(m_notes, std::back_inserter(m_text.blocks));
    if (!m_lists.empty())
        m_text.lists = std::make_shared<const CVRichLists>(std::move(m_lists));
    // This waits until the blocks, the notes behind them and the lists are all in m_text.
    cvFindLists(m_text);
    return std::move(m_text);
}

char16_t CVRtfReader::take() {
    const char16_t c = m_rest.empty() ? 0 : m_rest.front();
    m_rest.remove_prefix(m_rest.empty() ? 0 : 1);
    return c;
}

void CVRtfReader::open() {
    // Bytes that wait belong to the group around this one, and must be decoded with its code page
    // and font before a word in here changes them.
    flushBytes();
    endRowDefinition();
    if (m_outer.size() < kDeepest) {
        m_outer.push_back(m_now);
        m_now.begin = m_wordBegin;
        // Each style starts from nothing, not from the look that the groups around it happen to
        // have. One that names no number is filed as style 0 by close().
        if (m_now.target == Target::styles) {
            m_now.format = {};
            m_now.paragraph = {};
            m_now.frame.reset();
            m_now.style = 0;
            m_now.hasOwnFont = false;
        }
        return;
    }
    // No state is pushed for a group that is too deep, so its closing brace has to be taken here
    // as well. Adding size_t(-1) wraps round and takes one off the depth. The character behind a
    // backslash is taken with it, so \{ and \} are not counted.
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
    // Substitutes for a Unicode character do not reach beyond its group.
    m_toSkip = 0;
    if (m_outer.empty())
        return;
    // A reference on purpose: endInstruction() may write to m_outer.back(), and the tests below
    // see that. It must not be used once the state has been moved out further down.
    const State& outer = m_outer.back();
    const bool hides = m_now.target == Target::skipped || (m_now.target == Target::text && m_now.isHidden);
    // Groups within a picture inherit its target, so only the outermost of them ends it. The same
    // holds for an instruction.
    if (m_now.target == Target::picture && outer.target != Target::picture)
        endPicture();
    if (m_field && m_now.target == Target::instruction && outer.target != Target::instruction)
        endInstruction();
    // endInstruction() may just have dropped the field, or given its depth to an aside. This brace
    // then belongs to the rest of the field and not to its end.
    if (m_field && m_field->depth == m_outer.size())
        endField();
    else if (m_field && m_now.target == Target::text && !m_field->emptyFormat)
        m_field->emptyFormat = currentFormat(); // the innermost group closes first
    // endField() has to go before, so that a sign which stands for the field still lands in the
    // aside that ends with it.
    if (m_aside && m_aside->depth == m_outer.size())
        endAside();
    else if (m_nestedRow == m_outer.size())
        endNestedRow();
    else if (hides && outer.target == Target::text && outer.isWanted && !outer.isHidden)
        keepGroup(m_now.begin);
    // The last paragraph of a text or part need not have a \par, and is ended while m_now is still
    // the state within.
    const bool endsPart = m_outer.size() == 1 || (m_now.isWanted && !outer.isWanted);
    if (endsPart && !m_paragraph.runs.empty())
        endParagraph();
    if (endsPart && m_partBegin > 0 && m_partEnd == 0)
        m_partEnd = m_wordBegin;
    const Target left = m_now.target;
    if (m_now.isInShape && !outer.isInShape && m_now.target == Target::text)
        endShape();
    // Everything above needs the inner state, and what follows the outer one. A style is complete
    // only now, when its own group closes within the table.
    const State last = std::exchange(m_now, std::move(m_outer.back()));
    m_outer.pop_back();
    if (left == Target::styles && m_now.target == left)
        m_styles[last.style].look = last;
    else if (left != m_now.target)
        leaveTable(left);
}

void CVRtfReader::leaveTable(Target left) {
    // The default font is named in the head before the table that describes it, so it is chosen
    // again when the table is there.
    if (left == Target::fonts)
        chooseFont(m_defaultFont);
    const std::pair<Target, size_t CVRtfOrigin::*> ends[] = {{Target::fonts, &CVRtfOrigin::fontsEnd},
                                                             {Target::colors, &CVRtfOrigin::colorsEnd},
                                                             {Target::lists, &CVRtfOrigin::listsEnd},
                                                             {Target::listNumbers, &CVRtfOrigin::listNumbersEnd}};
    // m_wordBegin is still at the brace that closes the table, so the end lies just behind the
    // last entry.
    for (const auto& [target, end] : ends)
        if (m_origin && target == left)
            (*m_origin).*end = m_wordBegin;
}

void CVRtfReader::readControl() {
    const size_t length = size_t(std::ranges::find_if_not(m_rest, isLetter) - m_rest.begin());
    if (length == 0)
        return readSymbol(take());
    // Symbols have returned before this without a flush, because in \'83\'41 the two bytes must
    // meet in m_bytes to be decoded as one letter.
    flushBytes();
    const std::u16string_view word = m_rest.substr(0, length);
    m_rest.remove_prefix(length);
    // A word without a number counts as 1, so \b turns on what \b0 turns off.
    const int number = readNumber().value_or(1);
    // Taken before the space that ends the word, so "\fs24 " is kept as \fs24.
    const std::u16string_view whole = m_all.substr(m_wordBegin, position() - m_wordBegin);
    if (m_rest.starts_with(u' '))
        take();
    // A \* speaks for the next word alone. If that word is unknown, its group is skipped.
    const bool mayBeUnknown = std::exchange(m_mayBeUnknown, false);
    // This goes before the test for skipped groups: the data may hold braces and backslashes, and
    // must be jumped over there too.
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
    // At the very start both positions are 0, and without std::min the view would be cut behind
    // its end, which throws. In {\*\word the text before the word is \*, which still counts as the
    // beginning of the group.
    std::u16string_view before = m_all.substr(0, m_wordBegin).substr(std::min(m_now.begin + 1, m_wordBegin));
    before.remove_prefix(std::min(before.find_first_not_of(u"\r\n"), before.size()));
    return before.empty() || before == u"\\*";
}

std::optional<int> CVRtfReader::readNumber() {
    const auto isDigitAt = [&](size_t at) { return at < m_rest.size() && m_rest[at] >= u'0' && m_rest[at] <= u'9'; };
    // A minus with no digit behind it is left in the text as a letter.
    const bool isNegative = m_rest.starts_with(u'-') && isDigitAt(1);
    if (isNegative)
        take();
    std::optional<int> number;
    // Counted in 64 bits and held at INT_MAX, so 99999999999 gives 2147483647, and its negative
    // still fits in an int.
    while (isDigitAt(0))
        number = int(std::min<int64_t>(int64_t(number.value_or(0)) * 10 + (take() - u'0'), INT_MAX));
    return isNegative ? -*number : number;
}

void CVRtfReader::readSymbol(char16_t c) {
    if (c == u'\'') {
        // \'e9 gives 14 * 16 + 9 = 233. If either digit is wrong, both characters are used up and
        // nothing is put.
        const int high = hexValue(take()), low = hexValue(take());
        if (high >= 0 && low >= 0)
            putByte(char16_t(high * 16 + low));
    } else if (c == u'*') {
        m_mayBeUnknown = beginsGroup(); // elsewhere it would hide all that follows
    } else if (c == u'\r' || c == u'\n') {
        // readControl() does not flush for symbols, so the last letters would otherwise come into
        // the next paragraph.
        flushBytes();
        endParagraph();
    } else if (c == u'\\' || c == u'{' || c == u'}') {
        // An escaped character may be the second byte of a letter: 83 5C is one in code page 932,
        // and 5C is the backslash.
        m_bytes.empty() ? putText(c) : putByte(c);
    } else if (c == u'~' || c == u'_') {
        putText(c == u'~' ? u'\u00A0' : u'\u2011');
    }
}

void CVRtfReader::readBinary(int count) {
    // A negative count takes nothing, and one beyond the end takes what is left.
    const std::u16string_view data = m_rest.substr(0, size_t(std::max(count, 0)));
    m_rest.remove_prefix(data.size());
    if (m_now.target == Target::picture)
        m_picture.file.append(data.begin(), data.end());
}

// What follows a Unicode character stands for it in programs that know none.
void CVRtfReader::putByte(char16_t byte) {
    // The substitute is counted off first, and a byte written as \'xx counts as one.
    if (skipSubstitute() || m_now.target == Target::skipped || m_now.target == Target::dropped)
        return;
    // When the bytes are flushed, m_wordBegin may already be at the next word.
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
        // Letters of signs are not decoded but moved into the range that isOfSigns() knows: byte
        // 0xB7 becomes 0xF0B7. Without the cast a signed char would give a negative number.
        for (const char byte : std::exchange(m_bytes, {}))
            put(char16_t(kFirstSign + std::uint8_t(byte)));
        return;
    }
    // The name of a font is written in its own letters.
    const int codePage = m_now.target == Target::fonts ? codePageOf(m_fonts[m_describedFont].charset) : m_now.codePage;
    // All waiting bytes are decoded at once, so that letters of several bytes stay whole.
    for (const char16_t c : cvFromCodePage(std::exchange(m_bytes, {}), codePage ? codePage : m_codePage))
        put(c);
}

void CVRtfReader::put(char16_t c) {
    // The text of a list level uses such characters as numbers: in \'02\'00. the first is a length
    // and the second names a level.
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
        // A semicolon ends an entry even if nothing was said before it, so the usual empty first
        // one becomes number 0 without a colour.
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
        // Blanks before the marker are dropped and those within it kept, up to 40 characters in
        // all.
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
    // Small capitals make two runs of "aB": A in the smaller size, as it was changed, and B in the
    // full one.
    if (capitals == CVCapitals::small && capital != c)
        format.halfPoints = format.smallCapitals();
    runIn(format).text += capital;
}

bool CVRtfReader::isOfSigns(char16_t c) const {
    // Both ways to write a sign are known, 0xB7 and 0xF0B7, and the callers bring them together
    // with & 0xFF.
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
    // Each call counts, whatever its answer. Beyond the limit signs in an answer are taken as
    // plain letters.
    return m_now.target == Target::instruction && m_field && m_field->signs++ < kMostSigns &&
           CVMergeRule::isInAnswer(m_field->instruction);
}

void CVRtfReader::putInInstruction(char16_t c) {
    if (m_field->instruction.empty())
        m_field->language = m_now.language;
    if (isOfSigns(c)) {
        const char16_t letter = c & 0xFF;
        // Only signs within an answer are translated. Elsewhere 0xF049 becomes a plain I, so that
        // the words of the rule can still be read.
        c = letter > u' ' && letter != u'"' && isInAnswer() ? knownSign(m_fonts[m_now.signFont].face, letter) : letter;
        if (c < u' ') // an unknown sign, or what would be taken for a mark of ours
            return;
    }
    // Before the letter is added, since the mark of its look has to stand in front of it.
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
    // Where the sign is only shown, an unknown one is left out. In the other case kCVUnknown
    // stands for it, while the RTF kept beside it, such as {\f3\'b7}, still has its code.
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
    // Also set for a field without a name, where it tells endField() that the result has letters
    // and the sign is not needed.
    const bool isFirstOfField = m_field && !std::exchange(m_field->hasRun, true);
    if (runs.empty())
        m_linesInGroup = m_now.paragraph;
    if (m_field && !m_field->name.empty()) {
        // All letters of a named field go into one run, whatever their format. If its result runs
        // into another paragraph, the field gets a run there as well.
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
    // The reference holds only until another run is added.
    return runs.back();
}

// Of a field in another one's instruction the result does not matter.
void CVRtfReader::beginInstruction() {
    // A field in an instruction gets no Field of its own. Its instruction is written into the
    // outer one, and inner is the place just behind the mark.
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
        // Blanks tell nothing yet, and a merge field has had its look before its first letter.
        if (inner.isEmpty() ? next == u' ' : inner.startsWith(u'M', Qt::CaseInsensitive))
            return;
        // The look goes in front of the mark of the inner field. With "IF " before it the mark is
        // at 3 and inner is 4; the look is put at 3, the mark moves to 4 and inner to 5.
        if (inner.isEmpty())
            place = field.inner++ - 1;
    }
    if (!field.looks)
        field.looks = std::make_shared<CVRuleLooks>();
    std::vector<CVRichFormat>& formats = field.looks->formats;
    const size_t number = size_t(std::ranges::find(formats, format) - formats.begin());
    // There are no more characters to mark looks with, so the text goes on in the look it had.
    if (number > kCVLastLook - kCVFirstLook)
        return;
    if (number == formats.size())
        formats.push_back(format);
    field.look = number;
    field.instruction.insert(place, 1, char16_t(kCVFirstLook + number));
}

void CVRtfReader::beginResult() {
    // An ordinary result stands beside its instruction and passes by here. Only that of a field
    // within an instruction has inherited this target, and is dropped.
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
    // Base 0 reads both 168 and 0xA8. What is no number gives 0, and so no sign.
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
    // The marks of looks must be gone before the instruction is read for names below, while a rule
    // keeps them for its answers.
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
    // Only a PAGE with no form of its own takes that of the section.
    if (m_field->name == u"#PAGE" && m_pageNumbers != CVListLevel::decimal)
        m_field->name += CVRtfWords::pageNumberForm(m_pageNumbers);
    if (!m_field->name.empty())
        return;
    m_field->sign = signOfField();
    const Field field = *m_field;
    // With a sign the field lives on until endField() knows whether its result was empty.
    // Otherwise the result is read as ordinary text.
    if (field.sign == 0)
        m_field.reset();
    if (std::u16string rule = mergeRule(field.instruction); !rule.empty() && isShown())
        m_text.storedAnswers.push_back(std::move(rule));
    // The aside has to begin in the state of the group around the instruction, as isInText() is
    // false in here. That state is then written back to m_outer, and the present one restored for
    // close(), which is about to take it off.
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
    // A field with an empty result has no run yet, and would have no place in the paragraph
    // without this one.
    if (!m_field->name.empty() && isShown())
        runIn(format);
    else if (m_field->sign != 0 && !m_field->hasRun && isShown())
        runIn(format).text += m_field->sign;
    m_field.reset();
}

std::optional<CVColor> CVRtfReader::color(int number) const {
    // A negative number becomes a huge size_t, and so has no colour, like one beyond the table.
    return size_t(number) < m_colors.size() ? m_colors[size_t(number)] : std::nullopt;
}
