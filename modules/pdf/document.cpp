#include "modules/pdf/document.h"

#include "platform/files.h"

#include <exception>

namespace pdf {

bool Document::setProperty(std::u16string_view name, const char16_t* value) {
    struct Text {
        std::u16string_view name;
        std::u16string Finishing::*text;
    };
    constexpr Text texts[] = {{u"Title", &Finishing::title},
                              {u"Author", &Finishing::author},
                              {u"Subject", &Finishing::subject},
                              {u"keywords", &Finishing::keywords},
                              {u"Creator", &Finishing::creator}};
    const std::u16string given = value ? value : u"";
    for (const Text& text : texts) {
        if (text.name == name) {
            m_finishing.*text.text = given;
            return true;
        }
    }
    if (name == u"getpdfbuffer") {
        m_keepsBytes = true;
        return true;
    }
    if (name == u"imageformat") {
        m_keepsPicturesExact = given != u"jpg";
        return true;
    }
    if (name == u"PDFStandard")
        return setStandard(given);
    if (m_finishing.archive && (name == u"masterpassword" || name == u"userpassword" || name == u"permissions"))
        return fail(u"A document for the archive cannot be protected.");
    if (name == u"masterpassword")
        m_finishing.masterPassword = given;
    else if (name == u"userpassword")
        m_finishing.userPassword = given;
    else if (name == u"permissions")
        m_finishing.restrictions = Restrictions::fromWord(std::atoi(std::string(given.begin(), given.end()).c_str()));
    else
        return false;
    return true;
}

bool Document::setStandard(std::u16string_view name) {
    struct Standard {
        std::u16string_view name;
        Archive archive;
    };
    constexpr Standard standards[] = {
        {u"PDFA-1a", {1, 'a'}}, {u"PDFA-1b", {1, 'b'}}, {u"PDFA-3a", {3, 'a'}},
        {u"PDFA-3b", {3, 'b'}}, {u"PDFA-3u", {3, 'u'}},
    };
    for (const Standard& standard : standards) {
        if (standard.name == name) {
            m_finishing.archive = standard.archive;
            return true;
        }
    }
    return fail(u"This standard is not supported.");
}

bool Document::addPage(const CVRecording& page) {
    if (!m_output) {
        CVPdfOptions options;
        options.page = page.metrics().paper;
        options.dpi = page.metrics().dpiX;
        options.title = m_finishing.title;
        options.creator = m_finishing.creator;
        options.isArchive = m_finishing.archive.has_value();
        options.keepsPicturesExact = m_keepsPicturesExact;
        m_output = isInMemory() ? std::make_unique<CVPdfFile>(options) : std::make_unique<CVPdfFile>(m_file, options);
    }
    CVDevice* device = m_output->beginSheet();
    if (!device)
        return fail(u"The file cannot be written.");
    page.replay(*device);
    return m_output->endSheet();
}

bool Document::finish() {
    if (m_isFinished)
        return true;
    if (!m_output || !m_output->finish())
        return fail(u"The file cannot be written.");
    if (isInMemory()) {
        m_bytes = m_output->takeBytes();
        if (m_finishing.isNeeded()) {
            try {
                m_bytes = pdf::finish(m_bytes, m_finishing);
            } catch (const std::exception&) {
                m_bytes.clear();
                return fail(u"The document cannot be finished.");
            }
        }
        if (!m_keepsBytes && !cvReplaceFile(m_file, m_bytes))
            return fail(u"The file cannot be written.");
    }
    m_isFinished = true;
    return true;
}

bool Document::fail(std::u16string_view message) {
    error = std::u16string(u"PDF:").append(message);
    return false;
}

} // namespace pdf
