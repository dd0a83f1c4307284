#include "rf/output/import/named/documents/json_portions.h"

#include "rf/output/import/import.h"
#include "rf/output/import/named/named_rows.h"
#include "runtime/text/text.h"

#include <algorithm>

RFJsonPortions::RFJsonPortions(const std::u16string& file)
    : m_file(CVInputFile::open(file)), m_parser(rfLoadJsonParser()) {
    if (!m_file)
        throw RFUnreadableFile(RF_IMPORT_NO_TEXT, u"it cannot be read");
    if (!m_parser)
        throw RFUnreadableFile(RF_IMPORT_BAD_REQUEST, u"it cannot be read without the module cvjson.so");
    next();
}

void RFJsonPortions::rewind() {
    if (m_portion == 1)
        return;
    m_bytes.clear();
    m_at = m_read = m_portion = 0;
    next();
}

bool RFJsonPortions::isLast() {
    while ((m_at < m_bytes.size() || readOn()) && std::isspace(uint8_t(m_bytes[m_at])))
        ++m_at;
    return m_at == m_bytes.size();
}

bool RFJsonPortions::next() {
    if (isLast() && m_portion > 0)
        return false;
    ++m_portion;
    const size_t size = findEnd();
    std::string bytes = m_bytes.substr(m_at, size);
    m_at += size;
    if (m_at < m_bytes.size() && m_bytes[m_at] == ',') { // the array goes on in the next portion
        m_bytes[m_at] = '[';
        bytes += ']';
    }
    parse(bytes);
    return true;
}

bool RFJsonPortions::readOn() {
    constexpr uint64_t kPiece = 1 << 18;
    m_bytes.erase(0, std::exchange(m_at, 0));
    const size_t had = m_bytes.size(), more = std::min(kPiece, m_file->size - m_read);
    m_bytes.resize(had + more);
    if (!m_file->read(m_read, std::span(m_bytes).subspan(had)))
        throw RFUnreadableFile(RF_IMPORT_NO_TEXT, u"it cannot be read");
    m_read += more;
    return more > 0;
}

// The length of the next portion: up to a comma between two elements, or to the end of the outermost value. The parser
// finds out whether the brackets match.
size_t RFJsonPortions::findEnd() {
    constexpr size_t kLeast = 1 << 18;
    size_t at = 0;
    int depth = 0;
    bool isInString = false, isEscaped = false;
    for (; m_at + at < m_bytes.size() || readOn(); ++at) {
        const char c = m_bytes[m_at + at];
        if (c == '"' && !isEscaped)
            isInString = !isInString;
        isEscaped = c == '\\' && !isEscaped;
        if (isInString)
            continue;
        if (c == ',' && depth == 1 && at >= kLeast && m_bytes[m_at] == '[')
            return at;
        depth += (c == '[' || c == '{') - (c == ']' || c == '}');
        if (depth == 0 && (c == ']' || c == '}'))
            return at + 1;
    }
    return at;
}

// A zero would end the text early, and another encoding would spoil its letters.
void RFJsonPortions::parse(const std::string& bytes) {
    m_text = ShrFromUtf8(bytes);
    if (bytes.find('\0') != bytes.npos || (m_text.find(u'\ufffd') != m_text.npos && ShrToUtf8(m_text) != bytes))
        throw RFUnreadableFile(RF_IMPORT_DAMAGED, u"it is not a text in UTF-8");
    if (m_parser->Parse(m_text.c_str()))
        return;
    if (m_portion > 1 && bytes[0] == '[') { // the error must name its place in the whole file
        std::string all(m_file->size, '\0');
        m_file->read(0, all);
        m_text = ShrFromUtf8(all);
        m_parser->Parse(m_text.c_str());
    }
    throw RFUnreadableFile(RF_IMPORT_DAMAGED, std::u16string(m_parser->GetErrorText()));
}
