/*
 * Runs libxml2 over bytes in memory or in a file and passes what it finds to a ShrXmlListener;
 * TreeBuilder is the listener that makes a ShrXmlDocument of it. Raw bytes come in through
 * takeBytes. After the XML declaration they are decoded to UTF-8 in m_decoder and reach the parser
 * through takeText. The first error or exception, from the parser, a limit or the listener, is
 * kept in the Run; from then on events are dropped and the input runs out. read frees the
 * library's objects before it returns the error or rethrows.
 */
#include "runtime/xml/parser.h"

#include "platform/files.h"
#include "runtime/text/text.h"

#include <libxml/parser.h>
#include <libxml/parserInternals.h>

#include <algorithm>
#include <exception>
#include <utility>

namespace {

std::string_view viewOf(const xmlChar* text) {
    return text ? reinterpret_cast<const char*>(text) : "";
}

std::string_view viewOf(const xmlChar* text, int size) {
    return {reinterpret_cast<const char*>(text), size_t(size)};
}

// As happens when a host keeps an exported text in a file of its own making.
bool onlyClaimsUtf16(std::string_view bytes) {
    if (bytes.starts_with("\xEF\xBB\xBF"))
        return true;
    // A declaration that can be read here byte by byte cannot be UTF-16, where a zero byte would
    // stand beside each of these letters, so its claim is false.
    const std::string_view declaration = bytes.substr(0, bytes.find('>'));
    return declaration.starts_with("<?xml") && declaration.find("UTF-16") != declaration.npos;
}

// One run of libxml2, through its first interface of events: that one leaves names and "xmlns" as they stand.
class Run {
public:
    Run(ShrXmlInput input, ShrXmlListener& listener) : m_input(input), m_listener(listener) {}

    std::optional<ShrXmlError> read() {
        [[maybe_unused]] static const bool isReady = (xmlInitParser(), true);
        const bool isUtf8 = m_input.isUtf8 || onlyClaimsUtf16(beginning());
        xmlSAXHandler events = handler();
        m_parser = xmlCreateIOParserCtxt(&events, this, takeBytes, nullptr, this, XML_CHAR_ENCODING_NONE);
        if (!m_parser)
            throw std::bad_alloc();
        xmlCtxtUseOptions(m_parser,
                          XML_PARSE_NONET | XML_PARSE_NOENT | XML_PARSE_HUGE | (isUtf8 ? XML_PARSE_IGNORE_ENC : 0));
        // The handler is not this parser's own but shared with other users of libxml2, so the
        // host's is put back right after the parse.
        const xmlStructuredErrorFunc hostsHandler = xmlStructuredError;
        void* const hostsContext = xmlStructuredErrorContext;
        xmlSetStructuredErrorFunc(this, noteError);
        xmlParseDocument(m_parser);
        xmlSetStructuredErrorFunc(hostsContext, hostsHandler);
        if (!m_parser->wellFormed || !m_hasEnded)
            fail(u"The document is not complete");
        xmlFreeDoc(m_parser->myDoc);
        xmlFreeParserCtxt(m_parser);
        // readThroughDecoder took this buffer out of the parser's input, so freeing the parser
        // does not free it. It is null if the document never started.
        xmlFreeParserInputBuffer(m_decoder);
        if (m_exception)
            std::rethrow_exception(m_exception);
        return m_error;
    }

private:
    // What stands inside the document type is passed over.
    static void tell(void* context, auto event) {
        if (!static_cast<Run*>(context)->m_parser->inSubset)
            guarded(context, event);
    }

    // No exception may fly through the library.
    static void guarded(void* context, auto event) {
        Run& run = *static_cast<Run*>(context);
        if (run.hasFailed())
            return;
        try {
            event(run);
        } catch (...) {
            run.m_exception = std::current_exception();
        }
    }

    static xmlSAXHandler handler() {
        using Text = const xmlChar*;
        xmlSAXHandler events = {};
        events.initialized = 1;
        events.startDocument = [](void* run) { tell(run, [](Run& r) { r.startDocument(); }); };
        events.internalSubset = [](void* run, Text name, Text publicId, Text systemId) {
            // Uses guarded and not tell: libxml2 already counts itself inside the document type
            // when it reports the name, and tell would drop the event.
            guarded(run, [&](Run& r) {
                r.m_listener.documentType(
                    {ShrFromUtf8(viewOf(name)), ShrFromUtf8(viewOf(publicId)), ShrFromUtf8(viewOf(systemId))});
            });
        };
        events.getEntity = [](void* run, Text name) -> xmlEntity* {
            // libxml2 resolves the five entities of XML itself before it asks, so a name that
            // arrives here from the content is refused.
            tell(run, [&](Run& r) { r.fail(u"The entity '" + ShrFromUtf8(viewOf(name)) + u"' is not read"); });
            return nullptr;
        };
        events.startElement = [](void* run, Text name, Text* attributes) {
            tell(run, [&](Run& r) { r.startElement(name, attributes); });
        };
        events.endElement = [](void* run, Text) { tell(run, [](Run& r) { r.endElement(); }); };
        events.characters = events.ignorableWhitespace = [](void* run, Text text, int size) {
            tell(run, [&](Run& r) { r.m_listener.text(viewOf(text, size)); });
        };
        events.cdataBlock = [](void* run, Text text, int size) {
            tell(run, [&](Run& r) { r.m_listener.cdata(viewOf(text, size)); });
        };
        events.comment = [](void* run, Text text) { tell(run, [&](Run& r) { r.m_listener.comment(viewOf(text)); }); };
        events.processingInstruction = [](void* run, Text target, Text data) {
            tell(run, [&](Run& r) { r.m_listener.instruction(viewOf(target), viewOf(data)); });
        };
        return events;
    }

    // libxml2 compares each attribute of an element with all before it, in a list that doubles as it grows.
    void limitAttributes() {
        // Names and values take a place each, so this is room for 11,264 / 2 = 5,632 attributes.
        // takeText checks it at each block, because the event for an element comes after its
        // attributes have been compared.
        constexpr int kRoomForAttributes = 11'264; // some 5,000, with their values
        if (m_parser->maxatts > kRoomForAttributes)
            fail(u"An element has too many attributes");
    }

    // A look ahead that consumes nothing: neither m_fileRead nor m_input.bytes moves, so takeBytes
    // still starts at the first byte.
    std::string beginning() const {
        constexpr uint64_t kRoomForDeclaration = 1024;
        if (!m_input.file)
            return std::string(m_input.bytes.substr(0, kRoomForDeclaration));
        std::string bytes(std::min(kRoomForDeclaration, m_input.file->size), '\0');
        m_input.file->read(0, bytes);
        return bytes;
    }

    // After a failure the input runs dry: the gentlest way to stop.
    static int takeBytes(void* context, char* buffer, int size) {
        Run& run = *static_cast<Run*>(context);
        return run.hasFailed()
                   ? 0
                   : int(run.m_input.file ? run.readFile({buffer, size_t(size)}) : run.copyBytes(buffer, size_t(size)));
    }

    size_t copyBytes(char* buffer, size_t size) {
        const size_t count = m_input.bytes.copy(buffer, size);
        m_input.bytes.remove_prefix(count);
        return count;
    }

    size_t readFile(std::span<char> buffer) {
        const size_t count = std::min(buffer.size(), m_input.file->size - m_fileRead);
        if (!m_input.file->read(m_fileRead, buffer.first(count)))
            return fail(u"The file cannot be read on"), 0;
        m_fileRead += count;
        return count;
    }

    // Inside a name or an instruction, libxml2 fetches its next block late and then misreads a letter of several bytes
    // that begins there. A letter that began before is read rightly, so each block ends inside one or before ASCII.
    static int takeText(void* context, char* buffer, int size) {
        Run& run = *static_cast<Run*>(context);
        xmlParserInputBuffer* decoder = run.m_decoder;
        run.limitAttributes();
        // One byte more than the block is wanted, so that text[count] can show what the next block
        // would begin with. At the end of the input the buffer stays shorter and is given whole.
        while (!run.hasFailed() && run.m_decodingError.empty() && xmlBufUse(decoder->buffer) <= size_t(size) &&
               xmlParserInputBufferGrow(decoder, size) > 0) {
        }
        const std::string_view text = viewOf(xmlBufContent(decoder->buffer), int(xmlBufUse(decoder->buffer)));
        size_t count = text.copy(buffer, size_t(size));
        // 0xC0 and above begins a letter of several bytes. With room for 4 and "abcdé" waiting,
        // text[4] is 0xC3, so "abc" is given and the next block begins with "d". Behind another
        // such letter the next block would begin with that letter's last byte.
        if (count < text.size() && uint8_t(text[count]) >= 0xC0)
            --count;
        xmlBufShrink(decoder->buffer, count);
        // The text before the faulty bytes is handed out first, so its events are heard and the
        // error gets a place closer to the fault.
        if (count == 0 && !run.m_decodingError.empty())
            run.fail(run.m_decodingError);
        return int(count);
    }

    // The parser's own buffer knows the encoding once the declaration is read. From then on it only decodes.
    void readThroughDecoder() {
        xmlParserInputBuffer* blocks = xmlParserInputBufferCreateIO(takeText, nullptr, this, XML_CHAR_ENCODING_NONE);
        if (!blocks)
            throw std::bad_alloc();
        xmlParserInput& input = *m_parser->input;
        m_decoder = std::exchange(input.buf, blocks);
        // The part already parsed is measured while cur and base still point into the old buffer;
        // then they move to the new, empty one. Without that the parser would go on reading in a
        // buffer that now belongs to m_decoder.
        xmlBufShrink(m_decoder->buffer, size_t(input.cur - input.base));
        input.base = input.cur = input.end = xmlBufContent(blocks->buffer);
        xmlParserInputGrow(&input, 1);
    }

    static void noteError(void* context, xmlError* error) {
        if (error->level != XML_ERR_FATAL || !error->message)
            return;
        Run& run = *static_cast<Run*>(context);
        const std::u16string message(ShrTrim(ShrFromUtf8(error->message)));
        if (run.m_decoder && error->domain == XML_FROM_I18N)
            run.m_decodingError = message; // the parser is not there yet
        else
            run.fail(message);
    }

    bool hasFailed() const { return m_error || m_exception; }

    void fail(std::u16string_view message) {
        const xmlParserInput* place = m_parser->input;
        // The first error stays; those that come from cutting the input short must not replace it.
        if (!m_error)
            m_error = {std::u16string(message), place ? place->line : 0, place ? place->col : 0};
    }

    void startDocument() {
        // Has to happen in this event: the declaration has been read, so the encoding is known,
        // but the content has not been parsed.
        readThroughDecoder();
        const xmlChar* encoding = m_parser->encoding ? m_parser->encoding : m_parser->input->encoding;
        m_listener.declaration({ShrFromUtf8(viewOf(m_parser->version)), ShrFromUtf8(viewOf(encoding)),
                                m_parser->standalone == 1   ? u"yes"
                                : m_parser->standalone == 0 ? u"no"
                                                            : u""});
    }

    void startElement(const xmlChar* name, const xmlChar** attributes) {
        // The root counts as 1, so 256 levels pass and an element on the 257th fails. The depth
        // need not be set back, as no event is heard after a failure.
        if (++m_depth > kXmlDepthLimit)
            return fail(u"Elements are nested too deeply");
        m_attributes.clear();
        for (; attributes && *attributes; attributes += 2)
            m_attributes.push_back({viewOf(attributes[0]), viewOf(attributes[1])});
        m_listener.startElement(viewOf(name), m_attributes);
    }

    void endElement() {
        m_hasEnded = --m_depth == 0;
        m_listener.endElement();
    }

    ShrXmlInput m_input;
    uint64_t m_fileRead = 0;
    ShrXmlListener& m_listener;
    xmlParserCtxt* m_parser = nullptr;
    xmlParserInputBuffer* m_decoder = nullptr;
    std::vector<ShrXmlListener::Attribute> m_attributes;
    int m_depth = 0;
    bool m_hasEnded = false;
    std::u16string m_decodingError;
    std::optional<ShrXmlError> m_error;
    std::exception_ptr m_exception;
};

// m_open is the innermost element still open, or the document node before and after the root, so
// comments and instructions there become children of top.
class TreeBuilder final : public ShrXmlListener {
public:
    using Kind = ShrXmlNode::Kind;

    void startElement(std::string_view name, std::span<const Attribute> attributes) override {
        m_open = &m_open->addElement(ShrFromUtf8(name));
        for (const Attribute& attribute : attributes)
            m_open->attributes.push_back({ShrFromUtf8(attribute.name), ShrFromUtf8(attribute.value)});
    }
    void endElement() override {
        auto isText = [](const ShrXmlNode& node) { return node.kind == Kind::text; };
        // A carriage return gets here only as a reference, so somebody meant it.
        auto saysSomething = [&](const ShrXmlNode& node) {
            return isText(node) && node.value.find_first_not_of(u" \t\n") != node.value.npos;
        };
        // Of a line break, an element and another line break just the element is left. A blank
        // text that is the only child stays, and so do blanks between elements when some other
        // text beside them says something. A CDATA section does not count as such a text.
        if (m_open->children.size() > 1 && std::ranges::none_of(m_open->children, saysSomething))
            m_open->children.remove_if(isText);
        m_open = m_open->parent;
    }
    void text(std::string_view piece) override {
        // Pieces that follow each other join in one node, so a text that came in parts is still a
        // single child and endElement does not take it for indentation.
        if (m_open->children.empty() || m_open->children.back().kind != Kind::text)
            m_open->addText({});
        m_open->children.back().value += ShrFromUtf8(piece);
    }
    void cdata(std::string_view content) override { m_open->add(Kind::cdata, {}, ShrFromUtf8(content)); }
    void comment(std::string_view content) override { m_open->add(Kind::comment, {}, ShrFromUtf8(content)); }
    void instruction(std::string_view target, std::string_view data) override {
        m_open->add(Kind::instruction, ShrFromUtf8(target), ShrFromUtf8(data));
    }
    void declaration(const ShrXmlDeclaration& found) override { document.declaration = found; }
    void documentType(const ShrXmlDocumentType& found) override { document.type = found; }

    ShrXmlDocument document;

private:
    // Takes its value from document, which must therefore be declared first.
    ShrXmlNode* m_open = document.top.get();
};

} // namespace

std::u16string ShrXmlError::text() const {
    return message + u" (line " + ShrIntegerText(line) + u", column " + ShrIntegerText(column) + u")";
}

ShrXmlFile::ShrXmlFile(std::u16string_view name) : m_file(CVInputFile::open(name)) {
    // input() uses m_piped unchecked when there is no m_file, so callers must test the object
    // before.
    if (!m_file)
        m_piped = cvReadFile(name);
}

std::optional<ShrXmlError> ShrReadXml(ShrXmlInput input, ShrXmlListener& listener) {
    return Run(input, listener).read();
}

ShrParsedXml ShrParseXml(ShrXmlInput input) {
    TreeBuilder builder;
    if (std::optional<ShrXmlError> error = ShrReadXml(input, builder))
        return {{}, std::move(error)};
    return {std::move(builder.document), {}};
}

ShrParsedXml ShrParseXml(std::u16string_view text) {
    // The input merely views the UTF-8 text, a temporary that lives until this full expression,
    // and with it the parse, is over.
    return ShrParseXml(ShrXmlInput::ofUtf8(ShrToUtf8(text)));
}
