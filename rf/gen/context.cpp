/*
 * Builds up generated syntax piece by piece: patterns are copied into text and their {} places
 * filled with values, from single attributes up to the start of a whole text object.
 */
#include "rf/gen/context.h"

#include "rf/engine/objects/gob.h"
#include "runtime/text/text.h"

#include <algorithm>

// The pattern must still hold a {}; what follows it is returned for the next value.
std::u16string_view RFSyntaxGenContext::writeUpToPlace(std::u16string_view pattern) {
    const size_t place = pattern.find(u"{}");
    text += pattern.substr(0, place);
    return pattern.substr(place + 2);
}

// Numbers out of range are cut to the nearest limit: 3000000000 becomes 2147483647.
void RFSyntaxGenContext::writeNumber(int64_t value) {
    text += ShrIntegerText(std::clamp<int64_t>(value, -INT32_MAX, INT32_MAX));
}

void RFSyntaxGenContext::writeQuoted(std::u16string_view name, std::u16string_view value) {
    write(u"{}=\"{}\" ", name, rfSyntaxGenEscaped(value));
}

void RFSyntaxGenContext::writePlace(int64_t x, int64_t y, RFSyntaxGenSize size) {
    write(uR"(x="{}" y="{}" height="{}" width="{}" )", x, y, size.height, size.width);
}

// Places in the tab order end before kNotInTabOrder, which means that the tab key skips the object. Further objects
// share the last place.
void RFSyntaxGenContext::writeTabSequence(int64_t place) {
    write(u"tabsequence={} ", std::min<int64_t>(place, kNotInTabOrder - 1));
}

void RFSyntaxGenContext::writeTextObject(std::u16string_view band, std::u16string_view words, int64_t x, int64_t y,
                                         RFSyntaxGenSize size) {
    write(u"\r\ntext(band={} ", band);
    writeQuoted(u"text", rfSyntaxPlainText(words));
    writePlace(x, y, size);
}

// Returns false so that a caller can note the error and leave in one statement.
bool RFSyntaxGenContext::fail(std::u16string message) {
    error = std::move(message);
    return false;
}

// A tilde goes before each quote and tilde, and a line feed becomes ~n.
std::u16string rfSyntaxGenEscaped(std::u16string_view text) {
    std::u16string escaped;
    for (const char16_t c : text) {
        if (c == u'"' || c == u'~' || c == u'\n' || c == u'\r')
            escaped += u'~';
        escaped += c == u'\n' ? u'n' : c == u'\r' ? u'r' : c;
    }
    return escaped;
}

// An empty text counts as one line, and a final line feed adds another.
int64_t rfLineCount(std::u16string_view text) {
    return 1 + std::ranges::count(text, u'\n');
}
