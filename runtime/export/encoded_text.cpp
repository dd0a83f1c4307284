/*
 * Encodes a whole text as UTF-8, UTF-16 or in the user's code page. Markup takes the same way
 * unless the code page lacks some character; then it is rebuilt with numeric references before it
 * is converted.
 */
#include "runtime/export/encoded_text.h"

#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// The value none counts as a code page too.
bool isInCodePage(ShrEncoding encoding) {
    using enum ShrEncoding;
    return encoding != utf8 && encoding != utf16LowFirst && encoding != utf16HighFirst;
}

} // namespace

// Question marks of the text itself must not count as losses, so the two numbers are compared.
bool ShrLosesCharacters(std::u16string_view text, ShrEncoding encoding) {
    return isInCodePage(encoding) && std::ranges::count(ShrWideToMultiByte(text), '?') > std::ranges::count(text, u'?');
}

std::string ShrEncodedMarkup(std::u16string_view text, ShrEncoding encoding) {
    if (!ShrLosesCharacters(text, encoding))
        return ShrEncodedText(text, encoding);
    std::u16string referred;
    for (size_t at = 0, length = 1; at < text.size(); at += length) {
        const bool isPair = (text[at] & 0xFC00) == 0xD800 && at + 1 < text.size() && (text[at + 1] & 0xFC00) == 0xDC00;
        length = isPair ? 2 : 1;
        const std::u16string_view character = text.substr(at, length);
        // ASCII needs no trial conversion. For a pair the reference names the one character that
        // both halves form: D83D DE00 gives "&#128512;".
        if (text[at] < 0x80 || !ShrLosesCharacters(character, encoding))
            referred += character;
        else
            referred +=
                u"&#" +
                ShrIntegerText(isPair ? 0x10000 + ((text[at] & 0x3FF) << 10) + (text[at + 1] & 0x3FF) : text[at]) +
                u";";
    }
    return ShrWideToMultiByte(referred);
}

std::string ShrEncodedText(std::u16string_view text, ShrEncoding encoding) {
    if (encoding == ShrEncoding::utf8)
        return ShrToUtf8(text);
    if (isInCodePage(encoding))
        return ShrWideToMultiByte(text);
    std::string bytes = "\xFF\xFE" + ShrToUtf16Bytes(text);
    // Swaps the mark together with the text, so FF FE becomes FE FF.
    for (size_t at = 0; encoding == ShrEncoding::utf16HighFirst && at < bytes.size(); at += 2)
        std::swap(bytes[at], bytes[at + 1]);
    return bytes;
}
