/*
 * Gathers text as UTF-8 in one buffer and turns it into the encoding of the file piece by piece.
 * Of m_bytes just the first m_size bytes count; flush() writes them and starts again at the front.
 * commit() writes the rest, so it comes last and needs a file.
 */
#include "runtime/export/text_output.h"

#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

ShrTextOutput::ShrTextOutput(ShrExportJob& job, ShrEncoding encoding, CVOutputFile* file)
    : m_job(job), m_encoding(encoding), m_file(file) {
    // The mark goes through the buffer like other text, so flush() gives it the right byte order.
    if (encoding == ShrEncoding::utf16LowFirst || encoding == ShrEncoding::utf16HighFirst)
        *this << u"\uFEFF";
}

ShrTextOutput& ShrTextOutput::operator<<(std::u16string_view text) {
    char* const out = room(text.size());
    char16_t bits = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        out[i] = char(text[i]);
        bits |= text[i];
    }
    // m_size has not moved yet, so the bytes copied above are overwritten by the converted text.
    if (bits >= 0x80)
        return *this << ShrToUtf8(text);
    m_size += text.size();
    return *this;
}

ShrTextOutput& ShrTextOutput::operator<<(int number) {
    return *this << std::to_string(number);
}

void ShrTextOutput::addQuoted(std::u16string_view text) {
    *this << '"';
    // Each round copies up to and with a quote and adds a second one: a"b becomes "a""b".
    for (size_t quote; (quote = text.find(u'"')) != text.npos; text.remove_prefix(quote + 1))
        *this << text.substr(0, quote + 1) << '"';
    *this << text << '"';
}

void ShrTextOutput::flush() {
    if (m_encoding == ShrEncoding::utf8) {
        m_file->write(text());
    } else if (m_encoding == ShrEncoding::utf16LowFirst || m_encoding == ShrEncoding::utf16HighFirst) {
        std::string bytes = ShrToUtf16Bytes(ShrFromUtf8(text()));
        for (size_t i = 0; m_encoding == ShrEncoding::utf16HighFirst && i < bytes.size(); i += 2)
            std::swap(bytes[i], bytes[i + 1]);
        m_file->write(bytes);
    } else {
        m_file->write(m_job.encoded(ShrFromUtf8(text()), kUserCodePage));
    }
    m_size = 0;
}

bool ShrTextOutput::commit() {
    flush();
    return m_file->commit();
}
