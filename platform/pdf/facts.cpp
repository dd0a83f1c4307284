/*
 * Writes a document's properties twice, as the PDF information dictionary and as an XMP packet for
 * archives. Both take their date from the moment of construction, so that the two accounts agree.
 * The options are held by reference and must outlive the object. writeArchiveMarks() stores the
 * packet and the colour profile as streams of their own and returns the catalog entries that point
 * to them; it needs options with the archive set.
 */
#include "platform/pdf/facts.h"

#include <QColorSpace>
#include <QDateTime>

namespace cvpdf {
namespace {
constexpr std::u16string_view kProducer = u"rowframe";

std::string bytesOf(const QByteArray& bytes) {
    return {bytes.constData(), std::size_t(bytes.size())};
}

// XML 1.0 forbids most control characters even when escaped, so they are removed; line breaks go
// with them, tabs stay. The markup characters are escaped after that.
std::string escapeXml(std::u16string_view text) {
    QString plain = QStringView(text).toString();
    plain.removeIf([](QChar c) { return c.unicode() < ' ' && c != QLatin1Char('\t'); });
    return bytesOf(plain.toHtmlEscaped().toUtf8());
}
} // namespace

Facts::Facts(const CVPdfOptions& options)
    : m_options(options), m_date(QDateTime::currentDateTimeUtc().toString(QStringLiteral("yyyy-MM-ddTHH:mm:ssZ"))) {}

std::string Facts::information() const {
    QString digits = m_date;
    // PDF wants the date without separators: 2001-02-03T04:05:06Z becomes (D:20010203040506Z).
    digits.removeIf([](QChar c) { return !c.isDigit(); });
    const std::string date = " (D:" + digits.toStdString() + "Z)";
    std::string text = "<< /CreationDate" + date + " /ModDate" + date;
    // An empty property leaves out its key as well.
    const auto add = [&](const char* name, std::u16string_view value) {
        if (!value.empty())
            text += name + textString(value);
    };
    add(" /Title ", m_options.title);
    add(" /Author ", m_options.author);
    add(" /Subject ", m_options.subject);
    add(" /Keywords ", m_options.keywords);
    add(" /Creator ", m_options.creator);
    add(" /Producer ", kProducer);
    return text + " >>";
}

std::string Facts::metadata() const {
    std::string text = "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n"
                       "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\">\n"
                       "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">\n"
                       "<rdf:Description rdf:about=\"\" xmlns:dc=\"http://purl.org/dc/elements/1.1/\" "
                       "xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\" xmlns:pdf=\"http://ns.adobe.com/pdf/1.3/\" "
                       "xmlns:pdfaid=\"http://www.aiim.org/pdfa/ns/id/\">\n";
    // Only the value is escaped, since the name and the texts around it are markup. An empty value
    // writes no element, which the revision below makes use of.
    const auto add = [&](std::string_view name, std::string_view before, std::u16string_view value,
                         std::string_view after) {
        if (value.empty())
            return;
        text.append("<").append(name).append(">").append(before).append(escapeXml(value));
        text.append(after).append("</").append(name).append(">\n");
    };
    // XMP keeps title and description as alternatives by language, hence the list with a default
    // entry, while authors form an ordered sequence.
    constexpr std::string_view anyLanguage = "<rdf:Alt><rdf:li xml:lang=\"x-default\">", end = "</rdf:li></rdf:Alt>";
    add("dc:title", anyLanguage, m_options.title, end);
    add("dc:creator", "<rdf:Seq><rdf:li>", m_options.author, "</rdf:li></rdf:Seq>");
    add("dc:description", anyLanguage, m_options.subject, end);
    add("pdf:Keywords", "", m_options.keywords, "");
    add("pdf:Producer", "", kProducer, "");
    add("xmp:CreatorTool", "", m_options.creator, "");
    const std::u16string date = m_date.toStdU16String();
    add("xmp:CreateDate", "", date, "");
    add("xmp:ModifyDate", "", date, "");
    const CVPdfArchive& archive = *m_options.archive;
    // The part must be a single digit: 2 gives "2", but 10 would give ":".
    add("pdfaid:part", "", std::u16string(1, char16_t(u'0' + archive.part)), "");
    // Other parts than 4 pass an empty text here, so the element is left out.
    add("pdfaid:rev", "", archive.part == 4 ? u"2020" : u"", "");
    add("pdfaid:conformance", "", std::u16string(1, char16_t(archive.conformance)), "");
    return text + "</rdf:Description>\n</rdf:RDF>\n</x:xmpmeta>\n<?xpacket end=\"w\"?>";
}

std::string Facts::writeArchiveMarks(Objects& objects) const {
    // Plain text, so that programs that know nothing of PDF find it.
    const int metadata = objects.addStream("/Type /Metadata /Subtype /XML", this->metadata(), false);
    // The 3 is the number of colour components and has to match the RGB profile.
    const int profile = objects.addStream("/N 3", bytesOf(QColorSpace(QColorSpace::SRgb).iccProfile()));
    // Such a document lists its attached files even when there are none.
    const char* files = m_options.archive->conformance == 'F' ? " /Names << /EmbeddedFiles << /Names [] >> >>" : "";
    // GTS_PDFA1 is the name of the intent for the later parts of the standard too, so it does not
    // follow the archive's part.
    return " /Metadata " + reference(metadata) + files +
           " /OutputIntents [<< /Type /OutputIntent /S /GTS_PDFA1 /OutputConditionIdentifier (sRGB) /Info (sRGB) "
           "/DestOutputProfile " +
           reference(profile) + " >>]";
}

} // namespace cvpdf
