/*
 * Collects properties, queues recorded pages as steps that draw them into a PDF, and ends with a
 * file or with bytes in memory. The first page step creates m_output from m_options, so the
 * properties belong before the first page. Output that is to be protected or handed back as bytes
 * stays in memory until writeEnd; other output goes to m_file from the start. The private methods
 * report through fail, which keeps the latest message in m_error.
 */
#include "modules/pdf/document.h"

#include "platform/draw/text/glyphs.h"
#include "platform/files.h"
#include "platform/process/module.h"
#include "runtime/text/text.h"

namespace pdf {
namespace {
int numberIn(std::u16string_view text) {
    return std::atoi(std::string(text.begin(), text.end()).c_str());
}
} // namespace

bool Document::setProperty(std::u16string_view name, const char16_t* value) {
    struct Text {
        std::u16string_view name;
        std::u16string CVPdfOptions::*text;
    };
    constexpr Text texts[] = {{u"Title", &CVPdfOptions::title},     {u"Author", &CVPdfOptions::author},
                              {u"Subject", &CVPdfOptions::subject}, {u"keywords", &CVPdfOptions::keywords},
                              {u"Creator", &CVPdfOptions::creator}, {u"Language", &CVPdfOptions::language},
                              {u"PrintOf", &CVPdfOptions::printOf}};
    // Null counts as empty text. An empty password still fills its optional, so even u"" makes
    // m_protection.isWanted() true.
    const std::u16string given = value ? value : u"";
    for (const Text& text : texts) {
        if (text.name == name) {
            m_options.*text.text = given;
            return true;
        }
    }
    if (name == u"getpdfbuffer") {
        m_keepsBytes = true;
        return true;
    }
    if (name == u"imageformat") {
        m_options.keepsPicturesExact = given != u"jpg";
        return true;
    }
    // The value is in hundredths of a point: "59500" becomes 595.0. Text that starts with no
    // number gives 0.
    if (name == u"paperwidth" || name == u"paperheight") {
        (name == u"paperwidth" ? m_options.widthInPoints : m_options.heightInPoints) = numberIn(given) / 100.0;
        return true;
    }
    if (name == u"PDFStandard")
        return setStandard(given);
    if (m_options.archive && (name == u"masterpassword" || name == u"userpassword" || name == u"permissions"))
        return fail(u"A document for the archive cannot be protected.");
    if (name == u"masterpassword")
        m_protection.masterPassword = given;
    else if (name == u"userpassword")
        m_protection.userPassword = given;
    else if (name == u"permissions")
        m_protection.restrictions = Restrictions::fromWord(numberIn(given));
    else
        return false;
    return true;
}

bool Document::setStandard(std::u16string_view name) {
    struct Standard {
        std::u16string_view name;
        CVPdfArchive archive;
    };
    constexpr Standard standards[] = {
        {u"PDFA-1a", {1, 'A'}}, {u"PDFA-1b", {1, 'B'}}, {u"PDFA-3a", {3, 'A'}}, {u"PDFA-3b", {3, 'B'}},
        {u"PDFA-3u", {3, 'U'}}, {u"PDFA-4e", {4, 'E'}}, {u"PDFA-4f", {4, 'F'}},
    };
    for (const Standard& standard : standards) {
        // Names must match in case too: u"pdfa-1b" fails and leaves m_options.archive as it was.
        if (standard.name == name) {
            m_options.archive = standard.archive;
            return true;
        }
    }
    return fail(u"This standard is not supported.");
}

bool Document::addPage(CVRecording page) {
    m_hasPages = true;
    // The step shares ownership of the recording, which thus outlives this call. It also holds
    // this, so the document must stay in place until its steps have ended.
    return m_steps.add([this, page = std::make_shared<CVRecording>(std::move(page))] { return writePage(*page); });
}

bool Document::writePage(const CVRecording& page) {
    const CVFileErrors errors;
    // The first page alone decides size, resolution and colour in the options, and whether the
    // output goes to memory or to the file.
    if (!m_output) {
        m_options.page = page.metrics().size;
        m_options.dpi = page.metrics().dpiX;
        m_options.isColor = page.metrics().isColor;
        m_output =
            isInMemory() ? std::make_unique<CVPdfFile>(m_options) : std::make_unique<CVPdfFile>(m_file, m_options);
    }
    CVDevice* device = m_output->beginSheet();
    if (!device)
        return failToWrite(errors);
    m_output->addElements(page.elements);
    page.replay(*device);
    // The result waits until the font checks are done, because their messages tell more than a
    // general failure to write.
    const bool isWritten = m_output->endSheet();
    if (m_output->lacksFonts())
        return fail(std::u16string(kCVNoFonts));
    if (const std::optional<char32_t> refused = m_output->refusedCharacter())
        return fail(u"A document for the archive needs a font for every character, and none has " +
                    cvCharacterName(*refused) + u".");
    return isWritten || failToWrite(errors);
}

bool Document::finish() {
    // After a success further calls do nothing, so the bytes can be fetched after the document was
    // finished without writing it twice.
    if (m_isFinished)
        return true;
    if (!m_hasPages)
        return fail(u"No page of the report was chosen.");
    m_isFinished = m_steps.finish([this] { return writeEnd(); });
    return m_isFinished;
}

bool Document::writeEnd() {
    const CVFileErrors errors;
    if (!m_output->finish())
        return failToWrite(errors);
    if (!isInMemory())
        return true;
    const std::span<const std::byte> plain = m_output->bytes();
    // The protection module is looked up only when a password or restriction was given; plain
    // documents do without it.
    if (!m_protection.isWanted())
        m_bytes.assign(plain.begin(), plain.end());
    else if (auto* protect = CVModule("VERAZ_protection").entry<Protect>("ProtectDocument"))
        protect(plain, m_protection, m_bytes);
    else
        return fail(u"Passwords and restrictions need the file VERAZ_protection.so beside the library.");
    // ProtectDocument returns nothing, so an empty result is its only sign of failure.
    if (m_bytes.empty())
        return fail(u"The document cannot be protected.");
    return m_keepsBytes || cvReplaceFile(m_file, m_bytes) || failToWrite(errors);
}

bool Document::fail(std::u16string_view message) {
    m_error = std::u16string(u"PDF:").append(message);
    return false;
}

bool Document::failToWrite(const CVFileErrors& errors) {
    // With the reason "disk full" and the file a.pdf the message is "PDF:The file a.pdf cannot be
    // written: disk full."; without a reason it ends after "written".
    const std::string& why = errors.first();
    return fail(u"The file " + m_file + u" cannot be written" + (why.empty() ? u"" : u": " + ShrFromUtf8(why)) + u".");
}

} // namespace pdf
