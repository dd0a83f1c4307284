/*
 * Takes a complete PDF from memory, adds document facts, archive marks and encryption, and returns
 * the rewritten bytes. finish parses the content with qpdf, lets one Facts object fill the Info
 * dictionary and, for archives, the XMP metadata, and only then hands the document to a writer.
 * Archives of conformance 'a' also get a structure tree. Errors from qpdf leave finish as
 * exceptions.
 */
#include "modules/pdf/finishing.h"

#include "runtime/text/text.h"

#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFWriter.hh>
#include <qpdf/QUtil.hh>

#include <ctime>
#include <random>

namespace pdf {
namespace {

using Object = QPDFObjectHandle;

// Makes text fit between XML tags. Control characters other than tab are dropped, line breaks
// included: "A<B\n" becomes "A&lt;B". Quotes stay as they are, so the result does not suit
// attribute values. The cast to unsigned keeps UTF-8 bytes from 0x80 up, which would be negative
// where char is signed.
std::string escapeXml(std::u16string_view text) {
    std::string escaped;
    for (char c : ShrToUtf8(text)) {
        if (c == '<')
            escaped += "&lt;";
        else if (c == '>')
            escaped += "&gt;";
        else if (c == '&')
            escaped += "&amp;";
        else if (c == '\t' || static_cast<unsigned char>(c) >= ' ')
            escaped += c;
    }
    return escaped;
}

// The same facts twice: readers of the archive form compare the two.
class Facts {
public:
    Facts(const Finishing& finishing) : m_finishing(finishing) {
        // The clock is read once, so that both spellings of the date name the same second, in UTC.
        const std::time_t now = std::time(nullptr);
        std::tm utc{};
        gmtime_r(&now, &utc);
        const auto format = [&](const char* pattern) {
            char text[40];
            // strftime returns the length it wrote, which ends the string. The two patterns need
            // 17 and 20 characters, well within the buffer.
            return std::string(text, std::strftime(text, sizeof text, pattern, &utc));
        };
        m_date = format("D:%Y%m%d%H%M%SZ");
        m_xmpDate = format("%Y-%m-%dT%H:%M:%SZ");
    }

    void addTo(QPDF& document) const {
        // An Info dictionary that is already there is kept with its other keys; otherwise a new
        // one is hung into the trailer.
        Object info = document.getTrailer().getKey("/Info");
        if (!info.isDictionary()) {
            info = document.makeIndirectObject(Object::newDictionary());
            document.getTrailer().replaceKey("/Info", info);
        }
        // An empty value removes the key, so that no older entry survives. xmp() leaves out empty
        // values too, which keeps both sets of facts alike.
        const auto set = [&](const char* key, std::u16string_view value) {
            if (value.empty())
                info.removeKey(key);
            else
                info.replaceKey(key, Object::newUnicodeString(ShrToUtf8(value)));
        };
        set("/Title", m_finishing.title);
        set("/Author", m_finishing.author);
        set("/Subject", m_finishing.subject);
        set("/Keywords", m_finishing.keywords);
        set("/Creator", m_finishing.creator);
        set("/Producer", kProducer);
        info.replaceKey("/CreationDate", Object::newString(m_date));
        info.replaceKey("/ModDate", Object::newString(m_date));
    }

    std::string xmp() const {
        const Archive archive = m_finishing.archive.value_or(Archive());
        std::string text = "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n"
                           "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\">\n"
                           "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">\n"
                           "<rdf:Description rdf:about=\"\" xmlns:dc=\"http://purl.org/dc/elements/1.1/\" "
                           "xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\" xmlns:pdf=\"http://ns.adobe.com/pdf/1.3/\" "
                           "xmlns:pdfaid=\"http://www.aiim.org/pdfa/ns/id/\">\n";
        // Only the value is escaped; before and after are markup and go in unchanged.
        const auto add = [&](std::string_view name, std::string_view before, std::u16string_view value,
                             std::string_view after) {
            if (value.empty())
                return;
            text.append("<").append(name).append(">").append(before).append(escapeXml(value));
            text.append(after).append("</").append(name).append(">\n");
        };
        constexpr std::string_view language = "<rdf:Alt><rdf:li xml:lang=\"x-default\">";
        add("dc:title", language, m_finishing.title, "</rdf:li></rdf:Alt>");
        // The names cross over here: the author is dc:creator, while the creator of the Info
        // dictionary becomes xmp:CreatorTool below. Likewise the subject is dc:description.
        add("dc:creator", "<rdf:Seq><rdf:li>", m_finishing.author, "</rdf:li></rdf:Seq>");
        add("dc:description", language, m_finishing.subject, "</rdf:li></rdf:Alt>");
        add("pdf:Keywords", "", m_finishing.keywords, "");
        add("pdf:Producer", "", kProducer, "");
        add("xmp:CreatorTool", "", m_finishing.creator, "");
        // The conformance letter is written in upper case: the default Archive gives part 1 and
        // conformance B.
        text += "<xmp:CreateDate>" + m_xmpDate + "</xmp:CreateDate>\n<xmp:ModifyDate>" + m_xmpDate +
                "</xmp:ModifyDate>\n<pdfaid:part>" + std::to_string(archive.part) +
                "</pdfaid:part>\n<pdfaid:conformance>" + char(std::toupper(archive.conformance)) +
                "</pdfaid:conformance>\n</rdf:Description>\n</rdf:RDF>\n</x:xmpmeta>\n<?xpacket end=\"w\"?>";
        return text;
    }

private:
    static constexpr std::u16string_view kProducer = u"rowframe";

    // Only a reference: the Finishing must outlive this object.
    const Finishing& m_finishing;
    std::string m_date, m_xmpDate;
};

// Every page becomes a section of the document, read in the order in which it was drawn.
void addStructure(QPDF& document) {
    Object catalog = document.getRoot();
    // The elements are indirect objects because they point at each other: the root to the whole
    // and back, the whole to its sections and back.
    Object root = document.makeIndirectObject(Object::parse("<< /Type /StructTreeRoot >>"));
    Object whole = document.makeIndirectObject(Object::parse("<< /Type /StructElem /S /Document >>"));
    Object sections = Object::newArray(), parents = Object::newArray();
    whole.replaceKey("/P", root);

    int number = 0;
    for (QPDFPageObjectHelper& page : QPDFPageDocumentHelper(document).getAllPages()) {
        // /K 0 names the marked content with /MCID 0 on the page in /Pg. Every page has just one
        // such piece, so the number can be 0 each time.
        Object section = document.makeIndirectObject(Object::parse("<< /Type /StructElem /S /Sect /K 0 >>"));
        section.replaceKey("/P", whole);
        section.replaceKey("/Pg", page.getObjectHandle());
        sections.appendItem(section);
        // Keys and values alternate in a number tree: two pages give [0 [first] 1 [second]]. The
        // key must equal the page's /StructParents, and the place in the inner array is the MCID.
        parents.appendItem(Object::newInteger(number));
        parents.appendItem(Object::newArray(std::vector<Object>{section}));
        page.getObjectHandle().replaceKey("/StructParents", Object::newInteger(number++));
        // One stream goes before the page's contents and one behind them, so that everything drawn
        // lies inside the marked section. The line breaks keep the operators apart from their
        // neighbours.
        page.getObjectHandle().addPageContents(document.newStream("/Sect << /MCID 0 >> BDC\n"), true);
        page.getObjectHandle().addPageContents(document.newStream("\nEMC\n"), false);
    }
    whole.replaceKey("/K", sections);
    root.replaceKey("/K", whole);
    Object tree = Object::newDictionary();
    tree.replaceKey("/Nums", parents);
    root.replaceKey("/ParentTree", document.makeIndirectObject(tree));
    // The first unused key: three pages take 0 to 2, so this is 3.
    root.replaceKey("/ParentTreeNextKey", Object::newInteger(number));
    catalog.replaceKey("/StructTreeRoot", root);
    catalog.replaceKey("/MarkInfo", Object::parse("<< /Marked true >>"));
    // A language that the content already names is kept.
    if (!catalog.hasKey("/Lang"))
        catalog.replaceKey("/Lang", Object::newString("x-unknown"));
}

// Needs finishing.archive to be set. The structure depends on a lower-case 'a', though xmp() would
// accept either case.
void makeArchive(QPDF& document, const Finishing& finishing, const Facts& facts) {
    Object metadata = document.newStream(facts.xmp());
    metadata.getDict().replaceKey("/Type", Object::newName("/Metadata"));
    metadata.getDict().replaceKey("/Subtype", Object::newName("/XML"));
    document.getRoot().replaceKey("/Metadata", metadata);
    if (finishing.archive->conformance == 'a')
        addStructure(document);
}

// Nobody shall open the document with rights that nobody was given.
std::string anyPassword() {
    std::random_device random;
    std::string password;
    while (password.size() < 32)
        password += char('!' + random() % 90);
    return password;
}

void protect(QPDFWriter& writer, const Finishing& finishing) {
    const Restrictions& not_ = finishing.restrictions;
    const std::string user = ShrToUtf8(finishing.userPassword.value_or(u""));
    const std::string master = ShrToUtf8(finishing.masterPassword.value_or(u""));
    // A ban on printing outweighs the one on good printing when both are set.
    qpdf_r3_print_e print = qpdf_r3p_full;
    if (not_.has(Restriction::print))
        print = qpdf_r3p_none;
    else if (not_.has(Restriction::printWell))
        print = qpdf_r3p_low;
    // Restrictions say what is forbidden, qpdf asks what is allowed, hence the negations. The last
    // argument asks whether to encrypt the metadata, so plainMetadata turns that off. A random
    // master password lives until the call ends, which keeps its c_str() valid.
    writer.setR6EncryptionParameters(user.c_str(), (master.empty() ? anyPassword() : master).c_str(),
                                     !not_.has(Restriction::readAloud), !not_.has(Restriction::copy),
                                     !not_.has(Restriction::assemble), !not_.has(Restriction::annotate),
                                     !not_.has(Restriction::fillForms), !not_.has(Restriction::modify), print,
                                     !not_.has(Restriction::plainMetadata));
}

} // namespace

std::vector<std::byte> finish(std::span<const std::byte> content, const Finishing& finishing) {
    QPDF document;
    document.setSuppressWarnings(true);
    const auto* start = static_cast<const char*>(static_cast<const void*>(content.data()));
    // qpdf reads from this memory without copying it, so content must stay valid until the
    // document is written. "report" is merely the name used in messages.
    document.processMemoryFile("report", start, content.size());

    const Facts facts(finishing);
    facts.addTo(document);
    if (finishing.archive)
        makeArchive(document, finishing, facts);

    QPDFWriter writer(document);
    writer.setOutputMemory();
    writer.setStreamDataMode(finishing.archive ? qpdf_s_compress : qpdf_s_preserve);
    writer.setObjectStreamMode(qpdf_o_disable); // older archive forms know none
    // Part 1 builds on PDF 1.4 and gets no minimum; for the later parts the version is raised to
    // 1.7 if it is lower.
    if (finishing.archive && finishing.archive->part > 1)
        writer.setMinimumPDFVersion("1.7");
    if (finishing.protects())
        protect(writer, finishing);
    writer.write();
    const std::shared_ptr<Buffer> result = writer.getBufferSharedPointer();
    // The span only looks into the writer's buffer; the return copies the bytes before result lets
    // go of it.
    const auto bytes = std::as_bytes(std::span(result->getBuffer(), result->getSize()));
    return {bytes.begin(), bytes.end()};
}

} // namespace pdf
