/*
 * Writes the rows of a report as XML, together with or apart from the schema or DTD that describes
 * them. Export gathers the settings and the template once and checks the encoding; its methods
 * then write either the rows or the metadata to a writer. Saving puts them into one or two files
 * and commits these only at the end, while textOf gives the same content as a string for the
 * answers of the report. What goes wrong with a template travels as RFXMLFailure up to the two
 * entry paths, which note its message and report failure.
 */
#include "rf/output/xml/xml_export.h"

#include "include/rowframe.h"
#include "platform/files.h"
#include "platform/input_file.h"
#include "rf/engine/definition/requests/report_answers.h"
#include "rf/engine/objects/nested/kept_connection.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/output/bands/output_locale.h"
#include "rf/output/xml/rows.h"
#include "rf/output/xml/shape.h"
#include "rf/output/xslfo/xslfo_export.h"
#include "rf/storage/report_file.h"
#include "runtime/log.h"
#include "runtime/text/text.h"
#include "runtime/xml/characters.h"
#include "runtime/xml/parser.h"

#include <algorithm>

namespace {

std::u16string_view withoutFolder(std::u16string_view file) {
    // Without a separator find_last_of gives npos, and npos + 1 is 0: the whole name stays.
    return file.substr(file.find_last_of(u"/\\") + 1);
}

// "my report.xml" gives "my_report"; empty when that is no name.
std::u16string rootNameFor(std::u16string_view file) {
    // The name ends at the first point, not the last: "sales.2.xml" gives "sales".
    std::u16string name(withoutFolder(file).substr(0, withoutFolder(file).find(u'.')));
    std::ranges::replace(name, u' ', u'_');
    return ShrIsXmlName(name) ? name : u"";
}

// A file's name as an address: some parsers look for no other spelling of a blank or a letter outside ASCII.
std::u16string addressOf(std::u16string_view file) {
    constexpr std::string_view kHexDigits = "0123456789ABCDEF", kNotInAddresses = " \"#%<>?[\\]^`{|}";
    std::u16string address;
    for (const char byte : ShrToUtf8(file)) {
        const auto code = uint8_t(byte);
        // Works on the bytes of UTF-8, so one letter may give several escapes: "a ü.xml" becomes
        // "a%20%C3%BC.xml". The percent sign is escaped too, or a name that contains "%20" would
        // be read as one with a blank.
        if (code > 0x20 && code < 0x7F && kNotInAddresses.find(byte) == kNotInAddresses.npos)
            address += char16_t(code);
        else
            address += {u'%', char16_t(kHexDigits[code >> 4]), char16_t(kHexDigits[code & 15])};
    }
    return address;
}

// While it lives the report has its data rows, and they stay where they are.
class Export {
public:
    // The file names the root, and the file of the schema. Without a kind of metadata the settings count.
    Export(RFInstance& instance, std::u16string_view file, std::optional<RFXMLMetadata> metadata = {})
        : m_dataRows(instance), m_locale(instance), m_connection(instance), m_pass(*instance.columns),
          m_context(contextFor(instance, file, metadata)), m_template(m_context) {
        // Checked while constructing, so that save finds out before it opens a file.
        if (!ShrXmlEncoder(encoding()).isKnown())
            throw RFXMLFailure{u"The XML template names the unknown encoding '" + encoding() + u"'."};
    }

    const std::u16string& encoding() const { return m_template.declaration.encoding; }
    ShrXmlStyle style() const { return {m_context.includesWhitespace, m_context.expandsEmptyTags}; }
    // Callers learn from this whether a second document is due: metadata inside the rows counts as
    // none.
    RFXMLMetadata metadataApart() const { return isInline() ? RFXMLMetadata::none : m_context.metadata; }

    void writeRows(ShrXmlWriter& writer) const {
        // An inline schema and the rows are two elements, but a document has one root. So both go
        // into an additional element, which is closed after the rows.
        const bool hasInlineSchema = m_context.hasSchema() && isInline();
        const std::u16string rootName = m_context.qualified(m_template.root.name);
        ShrXmlDeclaration declaration = m_template.declaration;
        // Standalone says whether a document can do without declarations outside it. With the DTD
        // inside it can; with a DTD in a file of its own a template's "yes" would be untrue and
        // becomes "no". Without a DTD the template's word stands.
        if (m_context.metadata == RFXMLMetadata::dtd && (isInline() || declaration.standalone == u"yes"))
            declaration.standalone = isInline() ? u"yes" : u"no";
        writer.declaration(declaration);
        // The document type has to name the outermost element, which is the additional one when
        // the schema is inline.
        if (const auto type = documentType(hasInlineSchema ? m_context.rootName : rootName))
            writer.documentType(*type);
        rfXmlWriteRemarks(writer, m_template);
        if (hasInlineSchema) {
            writer.startElement(m_context.rootName);
            writeSchemaElement(writer, true);
        }
        rfXmlWriteRows(writer, m_context, m_template, rootName, schemaAttributes());
        if (hasInlineSchema)
            writer.endElement();
    }

    // The encoding is only declared here. It has to be the one that the writer was made with, so
    // save passes the same to both.
    void writeMetadata(ShrXmlWriter& writer, const std::u16string& declaredEncoding) const {
        writer.declaration({.encoding = declaredEncoding});
        if (m_context.hasSchema())
            writeSchemaElement(writer, false);
        else
            writer.markup(rfXmlDtdText(shape()));
    }

    // The declaration of a DTD cannot do without one.
    std::u16string metadataEncoding(bool isForFile) const {
        // A schema may go without a declared encoding, so an empty one is passed on; for a DTD the
        // default steps in.
        if (m_context.hasSchema())
            return isForFile ? encoding() : m_context.encoding;
        return isForFile && !encoding().empty() ? encoding() : std::u16string(kDefaultXmlEncoding);
    }

private:
    static RFXMLExportContext contextFor(RFInstance& instance, std::u16string_view file,
                                         std::optional<RFXMLMetadata> metadata) {
        RFXMLExportContext context(instance);
        // The name is sought in turn in the settings, in the name of the file and in the stored
        // record of the report. When all are empty it stays empty, and "data" serves for the
        // schema's file alone.
        if (context.templateName.empty())
            context.templateName = rootNameFor(file);
        if (const auto* entry = instance.states.find<RFReportFileRecord>(); entry && context.templateName.empty())
            context.templateName = entry->name;
        const bool hasOwnType =
            !context.publicId.empty() || !context.systemId.empty() || !context.internalSubset.empty();
        // What the caller asks for wins over the settings. Otherwise a document type of the
        // report's own displaces the generated DTD, since a document can have only one.
        if (metadata || (context.metadata == RFXMLMetadata::dtd && hasOwnType))
            context.metadata = metadata.value_or(RFXMLMetadata::none);
        const std::u16string unsaved = context.templateName.empty() ? u"data" : context.templateName;
        // The folder is left out, so the rows find their schema beside them, even after both files
        // have moved.
        context.schemaLocation = rfXmlSchemaFileName(file.empty() ? unsaved : withoutFolder(file), context.metadata);
        return context;
    }

    bool isInline() const { return !m_context.savesMetadataApart; }
    RFXMLShape shape() const { return RFXMLShape::of(m_context, m_template); }

    void writeSchemaElement(ShrXmlWriter& writer, bool isInline) const {
        // The schema is built as a tree and written in one go.
        ShrXmlNode schema(ShrXmlNode::Kind::element, u"xs:schema");
        rfXmlWriteSchema(m_context, shape(), schema, isInline);
        writer.node(schema);
    }

    std::optional<ShrXmlDocumentType> documentType(const std::u16string& rootName) const {
        ShrXmlDocumentType type = {rootName, m_context.publicId, m_context.systemId, m_context.internalSubset};
        const bool isPlain = m_context.metadata == RFXMLMetadata::none;
        // The template's own name for the root is kept only where the export does not change that
        // name by an additional element or a prefix.
        if (m_template.type && (isPlain || (m_context.hasSchema() && !isInline() && !m_context.hasPrefix())))
            type.name = m_template.type->name;
        // A generated DTD goes inside the document type, or is referred to by its address. Without
        // one the type needs some content or a template that has it, or none is written. Only this
        // last kind, made of foreign parts, is tried out by the parser.
        if (m_context.metadata == RFXMLMetadata::dtd && isInline())
            type.internalSubset = rfXmlDtdText(shape());
        else if (m_context.metadata == RFXMLMetadata::dtd)
            type.systemId = addressOf(m_context.schemaLocation);
        else if (!m_template.type && type.publicId.empty() && type.systemId.empty() && type.internalSubset.empty())
            return std::nullopt;
        else
            requireWellFormed(type);
        return type;
    }

    // The parts that a template brings are written as they stand.
    static void requireWellFormed(const ShrXmlDocumentType& type) {
        ShrXmlWriter trial;
        trial.documentType(type);
        // A document type alone is no document, so the trial gets a root. The root's name is of no
        // matter, because being well-formed does not depend on it.
        trial.markup(u"<a/>");
        if (const ShrParsedXml parsed = ShrParseXml(ShrXmlInput::ofUtf8(trial.utf8())); !parsed)
            throw RFXMLFailure{u"The document type of the XML template: " + parsed.error->text()};
    }

    std::vector<ShrXmlAttribute> schemaAttributes() const {
        if (!m_context.hasSchema())
            return {};
        std::vector<ShrXmlAttribute> attributes = {{u"xmlns:xsi", std::u16string(kXmlSchemaInstanceNamespace)}};
        // The prefix xsi is already declared above, and the same attribute twice would make the
        // document malformed.
        if (!m_context.namespaceUri.empty() && m_context.prefix != u"xsi")
            attributes.push_back({m_context.namespaceAttribute(), m_context.namespaceUri});
        const std::u16string uri = shape().namespaceUri;
        // A schema without a namespace is named by its file alone; otherwise by a pair of
        // namespace and file with a blank between them. A blank in the file's name would split the
        // pair wrongly, hence addressOf.
        if (!isInline() && uri.empty())
            attributes.push_back({u"xsi:noNamespaceSchemaLocation", addressOf(m_context.schemaLocation)});
        else if (!isInline())
            attributes.push_back({u"xsi:schemaLocation", uri + u" " + addressOf(m_context.schemaLocation)});
        return attributes;
    }

    // Members are constructed in this order: the template is read by means of the context, so it
    // has to stay behind it. The first four are merely held for as long as the export lives.
    const RFDataRows m_dataRows;
    const RFOutputLocale m_locale;
    const RFKeptConnection m_connection;
    const RFRowPass m_pass;
    const RFXMLExportContext m_context;
    const RFXMLReadTemplate m_template;
};

// No box is shown: the host may ask, and the log knows.
void note(RFInstance& instance, const RFXMLFailure& failure) {
    instance.lastMessage = failure.message;
    ShrLog(ShrLogSeverity::warning, failure.message);
}

bool finish(ShrXmlWriter& writer) {
    // Asked after finishing, for both files. In text a character reference can stand for a letter
    // that the encoding lacks, but XML allows none in a name.
    const bool isWritten = writer.finish();
    if (writer.lacksLetters())
        throw RFXMLFailure{u"The encoding of the XML template lacks a letter of one of its names."};
    return isWritten;
}

// The definition says that there is a schema, and nobody has named its file. An older one goes when the older rows name
// it.
bool mayReplace(const std::u16string& schema, const std::u16string& rows) {
    constexpr size_t kHead = 4096;
    const auto older = cvFileExists(schema) ? CVInputFile::open(rows) : nullptr;
    std::string head(older ? std::min<uint64_t>(older->size, kHead) : 0, '\0');
    // Without the zero bytes the ASCII letters of UTF-16 read like UTF-8, and an address is ASCII
    // throughout. If the older rows cannot be opened or read, nothing is found and an existing
    // schema stays.
    if (older && older->read(0, head))
        std::erase(head, '\0'); // of UTF-16
    return !cvFileExists(schema) || head.find(ShrToUtf8(addressOf(withoutFolder(schema)))) != head.npos;
}

// Neither file takes the place of an older one before both are written.
bool save(RFInstance& instance, const std::u16string& name) {
    // Constructed first, so that a faulty template is noticed before an output file exists.
    const Export run(instance, name);
    CVOutputFile file(name);
    if (!file.isOpen())
        return false;
    ShrXmlWriter writer(file, run.encoding(), run.style());
    run.writeRows(writer);
    if (!finish(writer))
        return false;
    if (run.metadataApart() == RFXMLMetadata::none)
        return file.commit();

    const std::u16string otherName = rfXmlSchemaFileName(name, run.metadataApart());
    if (otherName == name)
        throw RFXMLFailure{u"The rows and their schema cannot share the file " + name + u"."};
    // The new rows are not committed yet, so the older file can still be read under this name.
    if (!mayReplace(otherName, name))
        throw RFXMLFailure{otherName + u" would be replaced by the schema of the rows. Give them another name."};
    CVOutputFile other(otherName);
    if (!other.isOpen())
        return false;
    ShrXmlWriter otherWriter(other, run.metadataEncoding(true), {.indents = run.style().indents});
    run.writeMetadata(otherWriter, run.metadataEncoding(true));
    // The schema is committed before the rows, and each step needs the one before it: when the
    // schema fails, the older rows stay in place.
    return finish(otherWriter) && other.commit() && file.commit();
}

// The rows, or what describes them.
template <RFXMLMetadata Wanted>
std::u16string textOf(const RFRowframe& report) {
    constexpr bool wantsRows = Wanted == RFXMLMetadata::none;
    // The rows have to be complete before they are written. Metadata describes the report without
    // them and does not wait.
    if (wantsRows && !rfRetrieveRemainingRows(report.instance))
        return {};
    const RFDataWork work(report.instance, RFDataWork::Kind::leavesSource);
    try {
        // Without a file the names come from the settings or the stored record. For rows the
        // settings decide on the metadata; the other two answers force their own kind.
        const Export run(report.instance, {}, wantsRows ? std::nullopt : std::optional(Wanted));
        ShrXmlWriter writer({.indents = run.style().indents}); // only files spell empty elements out
        if (wantsRows)
            run.writeRows(writer);
        else
            run.writeMetadata(writer, run.metadataEncoding(false));
        // Reached only when everything is written; a failure leaves by the handler below without
        // it.
        work.finish();
        return ShrFromUtf8(writer.utf8());
    } catch (const RFXMLFailure& failure) {
        note(report.instance, failure);
        return {};
    }
}

constexpr RFAttribute kAnswers[] = {
    answer<textOf<RFXMLMetadata::none>>(u"data.xml"),
    answer<textOf<RFXMLMetadata::dtd>>(u"data.xmldtd"),
    answer<textOf<RFXMLMetadata::schema>>(u"data.xmlschema"),
    answer<rfXslfoTextOf>(u"data.xslfo"),
};

} // namespace

int rfSaveAsXmlWithSchema(RFRowframe& report, const RFSaveAsInfo& info) {
    try {
        return save(report.instance, info.file) ? 1 : RF_FAILED;
    } catch (const RFXMLFailure& failure) {
        note(report.instance, failure);
        return RF_FAILED;
    }
}

std::span<const RFAttribute> rfXmlAnswers() {
    // The table has static storage, so the span stays valid for good.
    return kAnswers;
}
