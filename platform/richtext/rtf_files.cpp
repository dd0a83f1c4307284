// RTF as whole texts and files, in whatever encoding they come.
#include "platform/richtext/rtf_reader.h"

#include <QByteArray>
#include <QString>

#include <cstring>

namespace {

// Tells RTF from plain text and from other files, brings its bytes into UTF-16 and hands it to
// CVRtfReader, or cuts and joins the text itself. unicodeOf makes the choice for files: with a
// text they take the way of cvReadRtf, without one each byte is passed on as one character and the
// reader is told so. The functions that cut work on the RTF as it stands and find their places by
// braces or by what a reader noted. The text given here must have a brace, or substr throws, so
// callers check with cvIsRtf first.
CVRichText read(std::u16string_view text, CVRtfPart part, CVRtfUse use, bool isOfBytes) {
    return CVRtfReader(text.substr(text.find(u'{')), part, use, isOfBytes).read();
}

// Empty when it is RTF in bytes, each of which is a letter of a code page.
std::optional<std::u16string> unicodeOf(std::string_view bytes) {
    // UTF-16 with its mark, or without it but with a zero behind each of the first two characters.
    // The length is given because the literal would end at its first zero. An odd last byte is
    // dropped.
    if (bytes.starts_with("\xFF\xFE") || bytes.starts_with(std::string_view("{\0\\\0", 4))) {
        std::u16string text(bytes.size() / 2, 0);
        std::memcpy(text.data(), bytes.data(), text.size() * 2);
        return text;
    }
    // RTF that was kept as a text comes in UTF-8, whatever code page it names.
    const QString text = QString::fromUtf8(bytes.data(), qsizetype(bytes.size()));
    // Fewer characters than bytes means that some took several, as é takes two. Plain ASCII has
    // the same number and is left to the way of bytes, where \'e9 is read by its code page.
    const bool isUtf8 = text.size() != qsizetype(bytes.size()) && !text.contains(QChar::ReplacementCharacter);
    const QString start = QString::fromLatin1(bytes.data(), qsizetype(std::min<size_t>(bytes.size(), 100)));
    // What is no RTF is returned as a text in any case, even with replacement characters in it.
    return isUtf8 || !cvIsRtf(start.toStdU16String()) ? std::optional(text.toStdU16String()) : std::nullopt;
}

// A document of another office format, whose bytes say nothing to people.
bool isPacked(std::string_view bytes) {
    return bytes.starts_with("PK\x03\x04") || bytes.starts_with("\xD0\xCF\x11\xE0");
}

} // namespace

bool cvIsRtf(std::u16string_view text) {
    // A text of blanks alone gives npos, which substr would not take, so it is held to the size.
    return text.substr(std::min(text.find_first_not_of(u" \t\r\n\uFEFF"), text.size())).starts_with(u"{\\rtf");
}

bool cvIsSameRtf(std::u16string_view text, std::u16string_view other) {
    // The sizes go first: texts of unequal length need no look at their content, and memcmp stays
    // within both.
    return text.size() == other.size() && std::memcmp(text.data(), other.data(), text.size() * sizeof(char16_t)) == 0;
}

bool cvIsRtfFile(std::string_view bytes) {
    const std::optional<std::u16string> text = unicodeOf(bytes);
    // No text means that unicodeOf has already found RTF in bytes.
    return !text || cvIsRtf(*text);
}

CVRichText cvReadRtf(std::u16string_view text, CVRtfPart part, CVRtfUse use) {
    if (cvIsRtf(text))
        return read(text, part, use, false);
    // Plain text is all body, so its headers and footers are empty.
    return part == CVRtfPart::body ? CVRichText::ofPlainText(text) : CVRichText();
}

CVRichText cvReadRtfFile(std::string_view bytes, CVRtfPart part) {
    if (isPacked(bytes))
        return {};
    if (const std::optional<std::u16string> text = unicodeOf(bytes))
        return cvReadRtf(*text, part);
    return read(QString::fromLatin1(bytes.data(), qsizetype(bytes.size())).toStdU16String(), part, CVRtfUse::show,
                true);
}

// Behind its last brace; nowhere in a text that was cut off.
static std::optional<size_t> endOfGroup(std::u16string_view text, size_t begin) {
    size_t depth = 0;
    // The character behind a backslash is skipped, so that \{ and \} count for nothing. Adding
    // size_t(-1) wraps around and takes one away. In {a{b}c}d the depth goes 1, 2, 1, 0, and the
    // result is 7, the place of the d. The text must have its opening brace at begin.
    for (size_t at = begin; (at = text.find_first_of(u"\\{}", at)) != text.npos; ++at)
        if (text[at] == u'\\')
            ++at;
        else if (depth += text[at] == u'{' ? 1 : size_t(-1); depth == 0)
            return at + 1;
    return std::nullopt;
}

CVRtfEnd cvEndOfRtf(std::u16string_view text) {
    // Without any brace the search starts at the end, finds nothing, and the text counts as cut
    // off.
    const std::optional<size_t> end = endOfGroup(text, std::min(text.find(u'{'), text.size()));
    return !end ? CVRtfEnd::cutOff : cvIsRtf(text.substr(*end)) ? CVRtfEnd::beforeAnother : CVRtfEnd::proper;
}

std::u16string cvRtfWithoutSecondPictures(std::u16string_view text) {
    constexpr std::u16string_view kSecond = u"{\\nonshppict";
    std::u16string result;
    for (size_t begin; (begin = text.find(kSecond)) != text.npos;) {
        result += text.substr(0, begin);
        // A group that never ends takes the rest of the text with it.
        text.remove_prefix(endOfGroup(text, begin).value_or(text.size()));
    }
    return result += text;
}

std::u16string cvRtfOfPart(std::u16string_view text, CVRtfPart part) {
    if (!cvIsRtf(text))
        return {};
    text.remove_prefix(text.find(u'{'));
    if (part == CVRtfPart::firstHeader || part == CVRtfPart::firstFooter) {
        CVRtfReader alone(text, part, CVRtfUse::show, false);
        // The flag of the page decides: a first header may be written down and still not be in
        // use.
        if (!alone.read().page.isFirstOther || alone.part().empty())
            return {};
        // The braces end the last word of the head.
        return std::u16string(text.substr(0, alone.partsBegin())) + u"{}" + std::u16string(alone.part()) + u'}';
    }
    const bool isHeader = part == CVRtfPart::header;
    const CVRtfPart firstPart = isHeader ? CVRtfPart::firstHeader : CVRtfPart::firstFooter;
    CVRtfReader reader(text, part, CVRtfUse::show, false), first(text, firstPart, CVRtfUse::show, false);
    const bool isFirstOther = reader.read().page.isFirstOther;
    first.read();
    if (reader.part().empty() && (!isFirstOther || first.part().empty()))
        return {};
    // The head comes along for its tables, as fonts and colours in the part go by their numbers.
    std::u16string rtf(text.substr(0, std::max(reader.partsBegin(), first.partsBegin())));
    // The part becomes the body of a new text, and that of the first page a group before it: Hi
    // and Ho give the head, \titlepg{\headerf Ho}, then Hi and the brace that closes the head's
    // first one.
    if (isFirstOther)
        rtf += (isHeader ? u"\\titlepg{\\headerf " : u"\\titlepg{\\footerf ") + std::u16string(first.part()) + u'}';
    return rtf + std::u16string(reader.part()) + u'}';
}

// Some programs write the zero that ends a text in memory. A definition could not hold it.
static std::u16string withoutEndMark(std::u16string text) {
    // For nothing but zeros npos + 1 is 0, which leaves an empty text.
    text.resize(text.find_last_not_of(u'\0') + 1);
    return text;
}

std::u16string cvRtfOfFile(std::string_view bytes) {
    if (const std::optional<std::u16string> text = unicodeOf(bytes))
        return withoutEndMark(cvIsRtf(*text) ? *text
                                             : QString::fromStdString(cvWriteRtf(cvReadRtf(*text))).toStdU16String());
    QByteArray rtf;
    const auto hex = [](std::string_view part) { return QByteArray(part.data(), qsizetype(part.size())).toHex(); };
    for (size_t i = 0; i < bytes.size(); ++i) {
        const std::string_view rest = bytes.substr(i);
        // Raw data may hold braces, backslashes and zeros, so it is written in hexadecimal digits,
        // the other form that RTF has for it, and the word itself goes.
        if (int count = 0, length = 0;
            rest.starts_with("\\bin") && rest.size() > 4 &&
            std::sscanf(std::string(rest.substr(4, 10)).c_str(), "%9d%n", &count, &length) == 1 && count > 0) {
            // In \bin3 abc the number has length 1 and a space follows, so the data begins at 6.
            // Then i moves on by 6 + 3 - 1, and the loop's own step leads behind the c.
            const size_t data = 4 + size_t(length) + (rest.substr(4 + size_t(length)).starts_with(' ') ? 1 : 0);
            // A count beyond the end of the file takes what is there.
            rtf += ' ' + hex(rest.substr(std::min(data, rest.size()), size_t(count)));
            i += data + size_t(count) - 1;
        } else if (uint8_t(bytes[i]) >= 0x80) {
            // The byte stays one of its code page and is only spelled in ASCII: E9 becomes \'e9.
            rtf += "\\'" + hex(rest.substr(0, 1));
        } else {
            rtf += bytes[i];
        }
    }
    return withoutEndMark(QString::fromLatin1(rtf).toStdU16String());
}
