#include "runtime/export/xml_table.h"

#include "platform/files.h"
#include "runtime/export/writers.h"
#include "runtime/text/text.h"

#include <libxml/parser.h>

#include <algorithm>
#include <climits>
#include <memory>

namespace {

using Document = std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)>;
using Bytes = std::unique_ptr<xmlChar, xmlFreeFunc>;

const xmlChar* xmlText(const std::string& utf8) {
    return reinterpret_cast<const xmlChar*>(utf8.c_str());
}

std::string elementName(std::u16string_view column) {
    std::u16string name;
    for (const char16_t c : column)
        if (xmlValidateNCName(xmlText(ShrToUtf8(name + c)), 0) == 0)
            name += c;
        else if (c == u' ' && !name.empty())
            name += u'_';
    return name.empty() ? "column" : ShrToUtf8(name);
}

// XML has no way to write most control characters.
std::string contentOf(const RFValueView& value) {
    std::u16string text = ShrValueText(value);
    std::ranges::replace_if(
        text, [](char16_t c) { return c >= 0xFFFE || (c < u' ' && c != u'\t' && c != u'\n' && c != u'\r'); },
        u'\uFFFD');
    return ShrToUtf8(text);
}

const char* nameOf(ShrEncoding encoding) {
    return encoding == ShrEncoding::utf16LowFirst    ? "UTF-16"
           : encoding == ShrEncoding::utf16HighFirst ? "UTF-16BE"
                                                     : "UTF-8";
}

} // namespace

bool ShrWriteXmlTable(ShrExportJob& job) {
    const Document document(xmlNewDoc(xmlText("1.0")), xmlFreeDoc);
    xmlNode* root = xmlNewDocNode(document.get(), nullptr, xmlText("rows"), nullptr);
    xmlDocSetRootElement(document.get(), root);
    std::vector<std::string> names;
    for (const ShrExportColumn& column : job.source.columns)
        names.push_back(elementName(column.name));
    job.forEachRow([&](ShrExportJob::Line values) {
        xmlNode* row = xmlNewChild(root, nullptr, xmlText("row"), nullptr);
        for (size_t i = 0; i < values.size(); i++)
            xmlNewTextChild(row, nullptr, xmlText(names[i]), xmlText(contentOf(values[i])));
    });
    xmlChar* written = nullptr;
    int size = 0;
    xmlDocDumpFormatMemoryEnc(document.get(), &written, &size, nameOf(job.options.encoding), 1);
    const Bytes bytes(written, xmlFree);
    CVOutputFile file(job.options.file);
    return bytes && file.isOpen() &&
           file.write(job.options.encoding == ShrEncoding::utf16HighFirst ? "\xFE\xFF" : "") &&
           file.write(std::as_bytes(std::span(bytes.get(), size_t(size)))) && file.commit();
}

std::optional<std::vector<std::vector<std::u16string>>> ShrReadXmlTable(std::u16string_view text) {
    const std::string utf8 = ShrToUtf8(text);
    constexpr int kOptions = XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING | XML_PARSE_IGNORE_ENC;
    const Document document(
        utf8.size() > INT_MAX ? nullptr : xmlReadMemory(utf8.data(), int(utf8.size()), nullptr, "UTF-8", kOptions),
        xmlFreeDoc);
    if (!document || (document->intSubset && document->intSubset->entities))
        return std::nullopt;
    std::vector<std::vector<std::u16string>> rows;
    for (xmlNode* row = xmlFirstElementChild(xmlDocGetRootElement(document.get())); row;
         row = xmlNextElementSibling(row)) {
        std::vector<std::u16string>& fields = rows.emplace_back();
        for (xmlNode* field = xmlFirstElementChild(row); field; field = xmlNextElementSibling(field)) {
            const Bytes content(xmlNodeGetContent(field), xmlFree);
            fields.push_back(content ? ShrFromUtf8(reinterpret_cast<const char*>(content.get())) : u"");
        }
    }
    return rows;
}
