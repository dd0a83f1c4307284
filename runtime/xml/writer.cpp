/*
 * Turns calls, or a whole tree of nodes, into XML that gathers as UTF-8 in m_out. A start tag
 * stays open after startElement so that attributes can follow; the next child or text closes it.
 * m_open and m_names hold the elements not yet ended, which endElement takes off in reverse. With
 * a file, flush encodes and writes the buffer once it has grown large at the end of an element,
 * and finish has to come last to write the rest.
 */
#include "runtime/xml/writer.h"

#include "platform/files.h"
#include "runtime/text/text.h"
#include "runtime/xml/characters.h"

#include <algorithm>
#include <utility>

namespace {

// The size is looked at in endElement alone: other methods keep positions in m_out and putRare
// looks back at its end, so the buffer must not be emptied while one of them writes.
constexpr size_t kPiece = 1 << 16;

constexpr bool isPlain(char16_t c) {
    return c >= u' ' && c < u'~' && c != u'<' && c != u'>' && c != u'&' && c != u'"' && c != u'\\';
}

// One lead byte and then six bits in each further one: U+20AC gives more = 2, so 0xE0 | 2 = 0xE2,
// then 0x82 and 0xAC.
void appendUtf8(std::string& out, char32_t c) {
    constexpr unsigned kLeads[] = {0, 0xC0, 0xE0, 0xF0};
    const int more = (c >= 0x80) + (c >= 0x800) + (c >= 0x10000);
    out += char(kLeads[more] | c >> 6 * more);
    for (int i = more - 1; i >= 0; --i)
        out += char(0x80 | (c >> 6 * i & 0x3F));
}

} // namespace

void ShrXmlWriter::put(std::u16string_view text, Place place) {
    while (!text.empty()) {
        const size_t start = m_out.size();
        const size_t plain = size_t(std::ranges::find_if_not(text, isPlain) - text.begin());
        m_out.resize(start + plain);
        std::copy_n(text.begin(), plain, m_out.data() + start);
        text.remove_prefix(plain);
        if (!text.empty())
            putRare(ShrTakeCharacter(text), place);
    }
}

void ShrXmlWriter::putRare(char32_t c, Place place) {
    if (!ShrIsXmlCharacter(c))
        return;
    // Readers turn a bare tab or line break in an attribute value into a space, so only content
    // may keep them as they are.
    const bool isEscaped = place == Place::value || (place == Place::content && c != u'"' && c != u'\n' && c != u'\t');
    auto reference = [&] { return "&#" + std::to_string(uint32_t(c)) + ';'; };
    if (isEscaped && !ShrXmlReference(c).empty())
        m_out += ShrXmlReference(c);
    else if (place == Place::cdata && c == u'>' && m_out.ends_with("]]"))
        m_out += "]]><![CDATA[>";
    else if (place == Place::cdata && (c == u'\r' || !m_encoder.holds(c)))
        m_out += "]]>" + reference() + "<![CDATA[";
    else if (place == Place::markup || m_encoder.holds(c))
        appendUtf8(m_out, c);
    else
        m_out += place == Place::remark ? "?" : reference();
}

// An address of the document type, which knows no references.
void ShrXmlWriter::putLiteral(std::u16string_view text) {
    m_out += " \"";
    for (size_t quote; (quote = text.find(u'"')) != text.npos; text.remove_prefix(quote + 1)) {
        put(text.substr(0, quote), Place::markup);
        m_out += "%22";
    }
    put(text, Place::markup);
    m_out += '"';
}

void ShrXmlWriter::closeStartTag() {
    if (std::exchange(m_isInStartTag, false))
        m_out += '>';
}

void ShrXmlWriter::beginText() {
    closeStartTag();
    if (!m_open.empty())
        m_open.back().holdsText = true;
}

void ShrXmlWriter::breakLine() {
    m_out.append("\r\n").append(2 * m_open.size(), ' ');
}

void ShrXmlWriter::beginChild() {
    closeStartTag();
    if (std::exchange(m_hasBegun, true) && m_style.indents && (m_open.empty() || !m_open.back().holdsText))
        breakLine();
}

void ShrXmlWriter::declaration(const ShrXmlDeclaration& declaration) {
    beginChild();
    m_out += "<?xml";
    attribute(u"version", declaration.version.empty() ? u"1.0" : declaration.version);
    if (!declaration.encoding.empty())
        attribute(u"encoding", declaration.encoding);
    if (!declaration.standalone.empty())
        attribute(u"standalone", declaration.standalone);
    m_out += "?>";
}

void ShrXmlWriter::documentType(const ShrXmlDocumentType& type) {
    beginChild();
    markup(u"<!DOCTYPE " + type.name);
    if (!type.publicId.empty() || !type.systemId.empty()) {
        m_out += type.publicId.empty() ? " SYSTEM" : " PUBLIC";
        if (!type.publicId.empty())
            putLiteral(type.publicId);
        putLiteral(type.systemId);
    }
    markup(type.internalSubset.empty() ? u">" : u" [" + type.internalSubset + u"]>");
}

void ShrXmlWriter::startElement(std::u16string_view name, bool holdsText) {
    beginChild();
    // Inherited, since a line break inside a child would still become part of the text around it.
    m_open.push_back({m_names.size(), holdsText || (!m_open.empty() && m_open.back().holdsText)});
    m_out += '<';
    const size_t start = m_out.size();
    put(name, Place::markup);
    // Taken from the output, so the end tag repeats the name as put left it. Names stand end to
    // end: a inside root gives roota, with nameAt 4.
    m_names.append(m_out, start);
    m_isInStartTag = true;
}

void ShrXmlWriter::attribute(std::u16string_view name, std::u16string_view value) {
    m_out += ' ';
    put(name, Place::markup);
    m_out += "=\"";
    put(value, Place::value);
    m_out += '"';
}

void ShrXmlWriter::endElement() {
    const Open element = m_open.back();
    m_open.pop_back();
    if (m_isInStartTag && !m_style.expandsEmptyTags) {
        m_isInStartTag = false;
        m_out += "/>";
    } else {
        // Still being in the start tag means an empty element with expanded tags, which stays on
        // one line. The element is already off m_open, so its end tag is indented like its start
        // tag.
        if (m_style.indents && !element.holdsText && !m_isInStartTag)
            breakLine();
        closeStartTag();
        m_out.append("</").append(m_names, element.nameAt) += '>';
    }
    m_names.resize(element.nameAt);
    if (m_file && m_out.size() >= kPiece)
        flush();
}

void ShrXmlWriter::text(std::u16string_view content) {
    if (content.empty())
        return;
    beginText();
    put(content, Place::content);
}

void ShrXmlWriter::cdata(std::u16string_view content) {
    beginText();
    m_out += "<![CDATA[";
    put(content, Place::cdata);
    m_out += "]]>";
}

void ShrXmlWriter::comment(std::u16string_view content) {
    beginChild();
    m_out += "<!--";
    const size_t start = m_out.size();
    put(content, Place::remark);
    // A comment may neither contain two hyphens in a row nor end in one: a--b- becomes a- -b- with
    // a space behind it.
    for (size_t at = start; (at = m_out.find('-', at)) != m_out.npos;)
        if (++at == m_out.size() || m_out[at] == '-')
            m_out.insert(at, 1, ' ');
    m_out += "-->";
}

void ShrXmlWriter::instruction(std::u16string_view target, std::u16string_view data) {
    beginChild();
    m_out += "<?";
    put(target, Place::markup);
    m_out += data.empty() ? "" : " ";
    const size_t start = m_out.size();
    put(data, Place::remark);
    for (size_t at = start; (at = m_out.find("?>", at)) != m_out.npos;)
        m_out.insert(++at, 1, ' ');
    m_out += "?>";
}

void ShrXmlWriter::markup(std::u16string_view xml) {
    beginText();
    put(xml, Place::markup);
}

void ShrXmlWriter::node(const ShrXmlNode& node) {
    using Kind = ShrXmlNode::Kind;
    switch (node.kind) {
    case Kind::text:
        return text(node.value);
    case Kind::cdata:
        return cdata(node.value);
    case Kind::comment:
        return comment(node.value);
    case Kind::instruction:
        return instruction(node.name, node.value);
    case Kind::element:
        // Looks ahead for text among the children, so that those before it are not indented
        // either.
        startElement(node.name, std::ranges::any_of(node.children, [](const ShrXmlNode& child) {
                         return child.kind == Kind::text || child.kind == Kind::cdata;
                     }));
        for (const ShrXmlAttribute& each : node.attributes)
            attribute(each.name, each.value);
        break;
    case Kind::document:
        break;
    }
    for (const ShrXmlNode& child : node.children)
        this->node(child);
    if (node.isElement())
        endElement();
}

void ShrXmlWriter::document(const ShrXmlDocument& document) {
    declaration(document.declaration);
    if (document.type)
        documentType(*document.type);
    node(*document.top);
}

void ShrXmlWriter::flush() {
    // After a failure nothing more is encoded or written, but the buffer is still emptied.
    m_lacksLetters = m_lacksLetters || (!m_hasFailed && !m_encoder.encode(m_out));
    m_hasFailed = m_hasFailed || m_lacksLetters || !m_file->write(m_out);
    m_out.clear();
}

bool ShrXmlWriter::finish() {
    if (m_style.indents)
        breakLine();
    if (m_file)
        flush();
    return !m_hasFailed;
}

std::u16string ShrXmlDocumentText(const ShrXmlDocument& document, ShrXmlStyle style) {
    ShrXmlWriter writer(style);
    writer.document(document);
    // Without a call of finish, no line break follows the root even when the style indents.
    return ShrFromUtf8(writer.utf8());
}
