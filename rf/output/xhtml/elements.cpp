/*
 * Fills elements from loose attribute text and writes nodes as markup. rfAppendXhtml and
 * rfAppendStartTag share appendOpenTag, and attribute values and text nodes go through appendText,
 * which escapes them; rfAppendRawText escapes nothing and only drops characters. The parsing
 * helpers eat from the front of a view that their caller holds, so each goes on where the last one
 * stopped.
 */
#include "rf/output/xhtml/elements.h"

#include "runtime/text/text.h"
#include "runtime/value/number_text.h"
#include "runtime/xml/characters.h"

#include <algorithm>

namespace {

constexpr std::u16string_view kEmptyElements[] = {u"input", u"img",   u"hr",   u"br",     u"link",  u"area", u"base",
                                                  u"col",   u"embed", u"meta", u"source", u"track", u"wbr",  u"param"};

bool isBlank(char16_t c) {
    return c <= u' ';
}

// The character that ends the run stays in the text. Without one the whole text is taken.
std::u16string_view takeUntil(std::u16string_view& text, auto isEnd) {
    const std::u16string_view taken(text.begin(), std::ranges::find_if(text, isEnd));
    text.remove_prefix(taken.size());
    return taken;
}

void skipBlanks(std::u16string_view& text) {
    takeUntil(text, [](char16_t c) { return !isBlank(c); });
}

std::u16string_view takeValue(std::u16string_view& text) {
    skipBlanks(text);
    if (!text.starts_with(u'"') && !text.starts_with(u'\''))
        return takeUntil(text, isBlank);
    const char16_t quote = text.front();
    text.remove_prefix(1);
    const std::u16string_view value = takeUntil(text, [&](char16_t c) { return c == quote; });
    text.remove_prefix(!text.empty());
    return value;
}

void appendText(RFMarkup& page, std::u16string_view text) {
    const auto isPlain = [](char16_t c) {
        return c >= u' ' && c < 0xD800 && c != u'&' && c != u'<' && c != u'>' && c != u'"';
    };
    // Surrogates, tabs and line breaks are not plain either: a single one sends the whole text
    // through ShrAppendXmlText.
    if (std::ranges::all_of(text, isPlain)) {
        page << text;
        return;
    }
    std::u16string escaped;
    ShrAppendXmlText(escaped, text);
    page << escaped;
}

void appendOpenTag(RFMarkup& page, const ShrXmlNode& element) {
    page << u'<' << element.name;
    for (const ShrXmlAttribute& attribute : element.attributes) {
        page << u' ' << attribute.name << u"=\"";
        appendText(page, attribute.value);
        page << u'"';
    }
}

} // namespace

void rfApplyAttributeText(ShrXmlNode& element, std::u16string_view text, std::u16string_view prefix) {
    std::u16string name;
    for (skipBlanks(text); !text.empty(); skipBlanks(text)) {
        name = takeUntil(text, [](char16_t c) { return c == u'=' || isBlank(c); });
        if (text.empty())
            return;
        for (char16_t& c : name)
            c = c >= u'A' && c <= u'Z' ? char16_t(c + (u'a' - u'A')) : c;
        skipBlanks(text);
        // Blanks may stand on both sides of the sign: a = 1 gives a the value 1. Without a sign
        // the name is its own value, so nowrap gets nowrap.
        const bool hasValue = text.starts_with(u'=');
        text.remove_prefix(hasValue);
        const std::u16string_view value = hasValue ? takeValue(text) : name;
        if (ShrIsXmlName(name) && name != u"xmlns")
            element.setAttribute(prefix.empty() ? name : std::u16string(prefix) + name, value);
    }
}

// Between two marks stands a row's place in its line, and the sum replaces marks and all: with
// firstRow 10, a 2 between marks becomes 12. When the closing mark is missing, npos is cut to the
// last index and the rest of the text is dropped.
std::u16string rfWithRowNumbers(std::u16string_view text, int firstRow) {
    std::u16string result;
    for (size_t mark; (mark = text.find(kRowMark)) != text.npos;) {
        const size_t end = text.find(kRowMark, mark + 1);
        result += text.substr(0, mark);
        result += ShrIntegerText(rfReadLeadingInteger(text.substr(mark + 1)) + firstRow);
        text.remove_prefix(std::min(end, text.size() - 1) + 1);
    }
    return result += text;
}

void rfAppendStartTag(RFMarkup& page, const ShrXmlNode& element) {
    appendOpenTag(page, element);
    page << u'>';
}

void rfAppendXhtml(RFMarkup& page, const ShrXmlNode& node) {
    if (node.kind == ShrXmlNode::Kind::text || node.kind == ShrXmlNode::Kind::cdata)
        appendText(page, node.value);
    if (!node.isElement())
        return;
    appendOpenTag(page, node);
    // An HTML parser does not take a slash as the end of a div, so childless elements outside the
    // list get an end tag.
    if (node.children.empty() && std::ranges::find(kEmptyElements, node.name) != std::end(kEmptyElements)) {
        page << u" />";
        return;
    }
    page << u'>';
    for (const ShrXmlNode& child : node.children)
        rfAppendXhtml(page, child);
    page << u"</" << node.name << u'>';
}

void rfAppendRawText(RFMarkup& page, std::u16string_view text) {
    for (;;) {
        page << takeUntil(text, [](char16_t c) { return !ShrIsXmlCharacter(c); });
        if (text.empty())
            return;
        // The unit that stopped the run may begin a pair, which makes one character above 0xFFFF:
        // its two units are written. Anything else is dropped.
        const std::u16string_view before = text;
        if (ShrTakeCharacter(text) > 0xFFFF)
            page << before.substr(0, 2);
    }
}
