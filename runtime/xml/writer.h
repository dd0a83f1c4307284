// Writes XML from the top down, into a text or piece by piece into a file. No value makes it ill-formed: what XML
// cannot hold is dropped, what the encoding lacks becomes a character reference. Names are the caller's care.
#pragma once

#include "runtime/xml/document.h"
#include "runtime/xml/encoder.h"

class CVOutputFile;

struct ShrXmlStyle {
    bool indents = false;
    bool expandsEmptyTags = false;
};

class ShrXmlWriter {
public:
    explicit ShrXmlWriter(ShrXmlStyle style = {}) : m_style(style), m_encoder({}) {}
    ShrXmlWriter(CVOutputFile& file, std::u16string_view encoding, ShrXmlStyle style = {})
        : m_style(style), m_encoder(encoding), m_file(&file) {}

    // Before the root
    void declaration(const ShrXmlDeclaration& declaration);
    void documentType(const ShrXmlDocumentType& type);

    // Nothing is indented inside an element once it has text. Say so at its start when text will follow a child.
    void startElement(std::u16string_view name, bool holdsText = false);
    void attribute(std::u16string_view name, std::u16string_view value);
    void endElement();

    void text(std::u16string_view content);
    void cdata(std::u16string_view content);
    void comment(std::u16string_view content);
    void instruction(std::u16string_view target, std::u16string_view data);
    void markup(std::u16string_view xml); // as it stands

    void node(const ShrXmlNode& node);
    void document(const ShrXmlDocument& document);

    // Without a file: all that was written.
    const std::string& utf8() const { return m_out; }
    // Writes what is left. False when the file does not hold all of it, or the encoding lacks a letter of a name.
    bool finish();
    bool lacksLetters() const { return m_lacksLetters; }

private:
    enum class Place { markup, content, value, cdata, remark };
    struct Open {
        size_t nameAt; // in m_names
        bool holdsText;
    };

    void put(std::u16string_view text, Place place);
    void putRare(char32_t c, Place place);
    void putLiteral(std::u16string_view text);
    void closeStartTag();
    void beginText();
    void beginChild();
    void breakLine();
    void flush();

    const ShrXmlStyle m_style;
    ShrXmlEncoder m_encoder;
    CVOutputFile* const m_file = nullptr;
    std::string m_out, m_names;
    std::vector<Open> m_open;
    bool m_isInStartTag = false, m_hasBegun = false, m_hasFailed = false, m_lacksLetters = false;
};

// The whole document as a text, whatever encoding it declares.
std::u16string ShrXmlDocumentText(const ShrXmlDocument& document, ShrXmlStyle style = {});
