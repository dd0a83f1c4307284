/*
 * Encodes a page's text and writes it to the file in order, while the body waits in a scratch
 * file. One failed step clears m_isSound, and later writes are then skipped.
 */
#include "rf/output/web/page_file.h"

#include "runtime/export/encoded_text.h"

#include <utility>

std::string RFPageFile::encoded(std::u16string_view text, bool isStart) const {
    std::string bytes = ShrEncodedMarkup(text, m_encoding);
    const bool hasMark = m_encoding == ShrEncoding::utf16LowFirst || m_encoding == ShrEncoding::utf16HighFirst;
    // Only the first text of the file keeps its byte order mark; body pieces land further down.
    if (hasMark && !isStart)
        bytes.erase(0, sizeof(char16_t));
    return bytes;
}

void RFPageFile::keepBody(std::u16string_view piece) {
    if (!m_body)
        m_body.emplace();
    m_isSound = m_isSound && m_body->write(encoded(piece, false));
}

void RFPageFile::writeTop(std::u16string_view text) {
    write(text);
    m_isSound = m_isSound && (!m_body || m_body->moveTo(m_file));
}

void RFPageFile::write(std::u16string_view text) {
    m_isSound = m_isSound && m_file.write(encoded(text, !std::exchange(m_hasStarted, true)));
}
