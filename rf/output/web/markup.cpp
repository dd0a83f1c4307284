/*
 * Collects page text in a growing buffer and escapes what goes into it by the place where it will
 * stand: element, attribute, address, part of a URL or script. The writeTo methods for text give
 * writeEscaped a quick test that picks characters and a second function that writes a replacement
 * or declines. RFMarkup keeps its string longer than what has been written and counts the written
 * part in m_size, so release() must cut it before handing it out. The functions at the end form
 * script names and judge the scheme of an address.
 */
#include "rf/output/web/markup.h"

#include "platform/process/large_pages.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::u16string_view kHexDigits = u"0123456789ABCDEF";

// Copies the text, but for the characters that `escape` writes itself: it answers true then. It is only asked about
// those that `mayNeedEscape` picks.
void writeEscaped(RFMarkup& out, std::u16string_view text, auto mayNeedEscape, auto escape) {
    size_t start = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        if (!mayNeedEscape(text[at]))
            continue;
        out << text.substr(start, at - start);
        // A declined character starts the next run and is copied with it. In "a&b" the run "a"
        // goes out first, then the entity, and start moves to 2 for "b".
        start = escape(at) ? at + 1 : at;
    }
    out << text.substr(start);
}

constexpr auto isMarkup = [](char16_t c) {
    constexpr uint64_t kSigns =
        1ull << u'\n' | 1ull << u'\r' | 1ull << u'"' | 1ull << u'&' | 1ull << u'<' | 1ull << u'>';
    // Each sign has one bit, as all their codes are below 64. The range test must come first,
    // because shifting by 64 or more is undefined.
    return c < 64 && (kSigns >> c & 1);
};

// Whatever is no line end, quote or angle bracket is written as an ampersand, so callers may pass
// nothing but characters that isMarkup picks. The constant result lets a call end a chain of
// conditions.
bool writeEntity(RFMarkup& out, char16_t c) {
    if (c == u'\n' || c == u'\r')
        out << u"&#" << int(c) << u';';
    else
        out << std::u16string_view(c == u'"' ? u"&quot;" : c == u'<' ? u"&lt;" : c == u'>' ? u"&gt;" : u"&amp;");
    return true;
}

// An ampersand that begins one of these two is not escaped again. Before another name, such as lt,
// it is.
bool isPassingEntity(std::u16string_view rest) {
    return rest.starts_with(u"&amp;") || rest.starts_with(u"&nbsp;");
}

bool isAsciiLetterOrDigit(char16_t c) {
    return ShrIsDigit(c) || (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z');
}

// Browsers know some old names without their semicolon, unless "=" follows.
bool mayBeReference(std::u16string_view behindAmpersand) {
    constexpr std::u16string_view kOldNames =
        u" acute aelig amp aring brvbar ccedil cedil cent copy curren deg divide eth frac12 frac14 frac34 gt iexcl"
        u" iquest laquo lt macr micro middot nbsp not ordf ordm oslash para plusmn pound quot raquo reg sect shy sup1"
        u" sup2 sup3 szlig thorn times uml yen ";
    constexpr std::u16string_view kAccents = u" acute circ grave tilde uml ";
    const size_t length =
        size_t(std::ranges::find_if_not(behindAmpersand, isAsciiLetterOrDigit) - behindAmpersand.begin());
    const std::u16string_view rest = behindAmpersand.substr(length);
    if (length == 0 || rest.starts_with(u'='))
        return rest.starts_with(u'#');
    const std::u16string name = ShrLower(behindAmpersand.substr(0, length)) + u' ';
    // find() + 1 is 0 when nothing is found. The blanks on both sides make whole names match, and
    // dropping the first letter finds accented letters: eacute leaves acute.
    return rest.starts_with(u';') || kOldNames.find(u' ' + name) + 1 || kAccents.find(u' ' + name.substr(1)) + 1;
}

} // namespace

// New memory is filled with zeros, so it grows by no more than stays in the cache until it is written.
void RFMarkup::grow(size_t by) {
    constexpr size_t kLeast = 128, kMost = 8192;
    // With 1000 characters written and 50 to come, the size becomes 2050. When the capacity is
    // exceeded it at least doubles, so many small writes cause few copies.
    const size_t size = m_size + by + std::clamp(m_size, kLeast, kMost);
    if (size > m_text.capacity())
        reserve(std::max(size, 2 * m_text.capacity()));
    m_text.resize(size);
}

void RFMarkup::reserve(size_t size) {
    if (size <= m_text.capacity())
        return;
    std::u16string larger;
    larger.reserve(size);
    cvPreferLargePages(larger.data(), size * sizeof(char16_t));
    // Afterwards m_text is just as long as view(), which is why grow() resizes after this call and
    // not before.
    m_text = std::move(larger.append(view()));
}

std::u16string RFMarkup::release() {
    // Cuts off the unwritten rest. With both members emptied, the object can be filled anew.
    m_text.resize(std::exchange(m_size, 0));
    return std::exchange(m_text, {});
}

void RFElementText::writeTo(RFMarkup& out) const {
    const auto isAt = [&](size_t at, char16_t c) { return at < text.size() && text[at] == c; };
    const auto escape = [&](size_t at) {
        const char16_t c = text[at];
        // At the first character, at - 1 wraps to the largest size_t, which isAt rejects. Of three
        // blanks in a row the middle one alone is replaced, unless blanks are never to break.
        if (c == u' ' && (blanks == Blanks::neverBreak || (isAt(at - 1, u' ') && isAt(at + 1, u' '))))
            return out << u"&nbsp;", true;
        // A carriage return next to a line feed is dropped without a replacement, so that the pair
        // gives one line break and not two.
        if (c == u'\r' && (isAt(at + 1, u'\n') || isAt(at - 1, u'\n')))
            return true;
        if (c == u'\r' || c == u'\n')
            return !keepsLineEnds && (out << u"<BR>", true);
        // A blank that got this far stays as it is. A value is escaped in full, while other text
        // may already contain the two passing entities.
        return c != u' ' && (isValue || !isPassingEntity(text.substr(at))) && writeEntity(out, c);
    };
    if (blanks == Blanks::plain)
        writeEscaped(out, text, isMarkup, escape);
    else
        writeEscaped(
            out, text, [](char16_t c) { return c == u' ' || isMarkup(c); }, escape);
}

void RFAttributeText::writeTo(RFMarkup& out) const {
    writeEscaped(out, text, isMarkup, [&](size_t at) {
        return (isExact || !isPassingEntity(text.substr(at))) && writeEntity(out, text[at]);
    });
}

void RFAddressText::writeTo(RFMarkup& out) const {
    writeEscaped(out, text, isMarkup, [&](size_t at) {
        const std::u16string_view rest = text.substr(at + 1);
        // An ampersand is escaped just where a browser could take it for a reference: that of
        // "a=1&copy" is, those of "a=1&copy=2" and "a=1&b=2" stay.
        return (text[at] != u'&' || (!rest.starts_with(u"amp;") && mayBeReference(rest))) && writeEntity(out, text[at]);
    });
}

void RFUrlText::writeTo(RFMarkup& out) const {
    const auto isReserved = [](char16_t c) {
        // Characters from 128 on are not picked, so two hexadecimal digits suffice: a blank
        // becomes %20.
        return c < 128 && !isAsciiLetterOrDigit(c) && !(std::u16string_view(u"!$'()*,-._").find(c) + 1);
    };
    writeEscaped(out, text, isReserved, [&](size_t at) {
        return out << u'%' << kHexDigits[text[at] >> 4] << kHexDigits[text[at] & 15], true;
    });
}

void RFScriptText::writeTo(RFMarkup& out) const {
    const auto isSpecial = [](char16_t c) {
        return c < u' ' || c == u'"' || c == u'\'' || c == u'<' || c == u'>' || c == u'\\' || (c | 1) == 0x2029;
    };
    const auto escape = [&](size_t at) {
        const char16_t c = text[at];
        // An apostrophe matters when it is the quote around the text, and ">" when it would
        // complete the "]]>" that ends a CDATA section.
        if ((c == u'\'' && quote != c) || (c == u'>' && !text.substr(0, at).ends_with(u"]]")))
            return false;
        out << u'\\';
        if (c == u'\n' || c == u'\r')
            out << (c == u'\n' ? u'n' : u'r');
        else if (c == u'"' || c == u'\\')
            out << c;
        else if (c > 127) // these two end a line of script as well
            out << u"u202" << kHexDigits[c & 15];
        else
            out << kHexDigits[c >> 6] << kHexDigits[c >> 3 & 7] << kHexDigits[c & 7];
        return true;
    };
    const std::u16string_view around(&quote, quote ? 1 : 0);
    out << around;
    writeEscaped(out, text, isSpecial, escape);
    out << around;
}

void RFLengthText::writeTo(RFMarkup& out) const {
    if (isInPixels) {
        out << length << u"px";
        return;
    }
    // The sign is written apart because -50 / 1000 is 0 and would lose it: -50 gives -0.050in.
    // Widening first keeps abs() from overflowing at the smallest int.
    const int64_t size = std::abs(int64_t(length));
    if (length < 0)
        out << u'-';
    out << size / 1000 << u'.' << kHexDigits[size_t(size / 100 % 10)] << kHexDigits[size_t(size / 10 % 10)]
        << kHexDigits[size_t(size % 10)] << u"in";
}

std::u16string rfScriptIdentifier(std::u16string_view name) {
    // An identifier may not be empty or begin with a digit: "2nd item" becomes _2nd_item.
    std::u16string identifier(name.empty() || ShrIsDigit(name.front()) ? u"_" : u"");
    for (const char16_t c : name)
        identifier += isAsciiLetterOrDigit(c) || (c > 127 && ShrIsAlphabetic(c)) ? c : u'_';
    return identifier;
}

std::u16string rfScriptVariable(std::u16string_view name) {
    constexpr std::u16string_view kTaken =
        u" arguments await break case catch class const continue debugger default delete do else enum eval export "
        u"extends"
        u" false finally for function if implements import in instanceof interface let new null package private "
        u"protected"
        u" public return static super switch this throw true try typeof undefined var void while with yield "
        // Of the window: what cannot be replaced, or would lead elsewhere
        u" addEventListener alert closed credentialless crossOriginIsolated crypto customElements document event fence"
        u" fetch frameElement frames history indexedDB isFinite isNaN isSecureContext launchQueue length localStorage"
        u" location name navigator onblur onchange onclick onerror onfocus oninput onkeydown onload onmessage "
        u"onmousedown"
        u" onresize onscroll onsubmit onunload opener origin originAgentCluster parent parseFloat print screen self"
        u" sessionStorage setTimeout speechSynthesis status styleMedia top trustedTypes window "
        // Of the language, as the client script uses it
        u" Array BigInt Boolean CSS DOMParser Date Element FormData HTMLFormElement Infinity Intl JSON Map Math NaN "
        u"Node"
        u" Number Object Option RegExp Set String URLSearchParams XMLHttpRequest XSLTProcessor ";
    std::u16string variable = rfScriptIdentifier(name);
    const bool isOurs = variable.starts_with(u"RF_") || variable.starts_with(u"HTRF_") || variable.starts_with(u"CV_");
    // An identifier contains no blank, so the blanks around it make the search match whole words:
    // "top" becomes top_, but "to" stays. Names with our own prefixes get the underscore too,
    // which keeps them apart from the client script's.
    if (isOurs || kTaken.find(u' ' + variable + u' ') != kTaken.npos)
        variable += u'_';
    return variable;
}

bool rfIsHarmlessAddress(std::u16string_view address, std::u16string_view definedAs) {
    // Browsers pass over blanks and control characters.
    std::u16string scheme = ShrLower(address.substr(0, address.find(u':') + 1));
    std::erase_if(scheme, [](char16_t c) { return c <= u' '; });
    const bool isActive = scheme == u"javascript:" || scheme == u"vbscript:" || scheme == u"data:";
    // An active scheme is still accepted if the definition itself contains it, so that data alone
    // cannot bring one in.
    return !isActive || ShrLower(definedAs).find(scheme) + 1;
}
