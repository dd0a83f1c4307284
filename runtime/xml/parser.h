// Reading XML that comes from anywhere. Nothing is ever loaded from a file or the network, and no entity is expanded
// but the five that XML itself has: a document that uses another is refused, as is one nested deeper than
// kXmlDepthLimit.
#pragma once

#include "platform/input_file.h"
#include "runtime/xml/document.h"

#include <span>

inline constexpr int kXmlDepthLimit = 256;

struct ShrXmlError {
    std::u16string message;
    int line = 0, column = 0;

    std::u16string text() const; // the message with its place
};

struct ShrXmlInput {
    // In the encoding that the byte-order mark or the declaration names.
    static ShrXmlInput ofBytes(std::string_view bytes) { return {bytes, false}; }
    // Whatever it declares.
    static ShrXmlInput ofUtf8(std::string_view text) { return {text, true}; }

    std::string_view bytes;
    bool isUtf8;
    const CVInputFile* file = nullptr; // of which only a piece is in memory at a time
};

class ShrXmlFile {
public:
    explicit ShrXmlFile(std::u16string_view name);

    explicit operator bool() const { return m_file || m_piped; } // it can be read
    size_t size() const { return m_file ? m_file->size : m_piped ? m_piped->size() : 0; }
    ShrXmlInput input() const { return m_file ? ShrXmlInput{{}, false, m_file.get()} : ShrXmlInput::ofBytes(*m_piped); }

private:
    std::shared_ptr<const CVInputFile> m_file;
    std::optional<std::string> m_piped; // what has no places comes whole
};

// Hears a document from its start to its end, or to its first error. All texts are UTF-8 and last for the call.
class ShrXmlListener {
public:
    struct Attribute {
        std::string_view name, value;
    };

    virtual void startElement(std::string_view name, std::span<const Attribute> attributes) = 0;
    virtual void endElement() = 0;
    virtual void text(std::string_view piece) = 0; // one text may come in several pieces
    virtual void cdata(std::string_view content) { text(content); }
    virtual void comment(std::string_view) {}
    virtual void instruction(std::string_view /* target */, std::string_view /* data */) {}
    virtual void declaration(const ShrXmlDeclaration&) {}
    virtual void documentType(const ShrXmlDocumentType&) {}

protected:
    ~ShrXmlListener() = default;
};

// Nothing when the document is well-formed.
std::optional<ShrXmlError> ShrReadXml(ShrXmlInput input, ShrXmlListener& listener);

struct ShrParsedXml {
    explicit operator bool() const { return !error; }

    ShrXmlDocument document; // empty after an error
    std::optional<ShrXmlError> error;
};

// Indentation is dropped: the blank texts of an element that has other children, but no other text.
ShrParsedXml ShrParseXml(ShrXmlInput input);
ShrParsedXml ShrParseXml(std::u16string_view text);
