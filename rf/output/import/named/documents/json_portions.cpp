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
    m_rest.clear();
    m_read = 0;
    m_portion = m_depth = 0;
    m_isLast = m_isInArray = m_isInString = m_isEscaped = m_hasObject = m_isInLines = false;
    next();
}

bool RFJsonPortions::next() {
    constexpr size_t kLeast = 1 << 18;
    if (m_isLast)
        return false;
    std::string bytes = std::exchange(m_rest, {});
    size_t at = 0;
    const auto findEnd = [&] {
        for (; at < bytes.size(); ++at)
            if (endsElement(bytes, at) && at >= kLeast) {
                m_depth -= m_isInLines; // the next object begins here, and is met again
                return at - m_isInLines;
            }
        return bytes.npos;
    };
    size_t end = findEnd();
    while (end == bytes.npos && readOn(bytes))
        end = findEnd();
    m_isLast = end == bytes.npos;
    if (!m_isLast) {
        m_rest = bytes.substr(end + 1);
        bytes.replace(end, bytes.npos, "]");
    } else if (m_isInLines) {
        bytes += ']';
    }
    if (++m_portion > 1 || m_isInLines)
        bytes.insert(0, "[");
    parse(bytes);
    return true;
}

bool RFJsonPortions::readOn(std::string& bytes) {
    constexpr uint64_t kPiece = 1 << 18;
    const size_t had = bytes.size(), more = std::min(kPiece, m_file->size - m_read);
    bytes.resize(had + more);
    if (!m_file->read(m_read, std::span(bytes).subspan(had)))
        throw RFUnreadableFile(RF_IMPORT_NO_TEXT, u"it cannot be read");
    m_read += more;
    return more > 0;
}

// Whether an element ends at this place, with its comma. Objects on lines of their own have none between them, so it is
// put in here. The parser finds out whether the brackets match.
bool RFJsonPortions::endsElement(std::string& bytes, size_t at) {
    const char c = bytes[at];
    if (m_isInString) {
        m_isInString = m_isEscaped || c != '"';
        m_isEscaped = !m_isEscaped && c == '\\';
        return false;
    }
    m_isInString = c == '"';
    m_isInArray |= c == '[' && m_depth == 0;
    const bool beginsObject = c == '{' && m_depth == 0;
    if (beginsObject && std::exchange(m_hasObject, true) && at > 0 && std::isspace(uint8_t(bytes[at - 1]))) {
        bytes[at - 1] = ',';
        m_isInLines = true;
        m_depth = 1;
        return true;
    }
    m_depth += (c == '[' || c == '{') - (c == ']' || c == '}');
    return c == ',' && m_depth == 1 && m_isInArray;
}

// A zero would end the text early, and another encoding would spoil its letters.
void RFJsonPortions::parse(std::string_view bytes) {
    m_text = ShrFromUtf8(bytes);
    if (bytes.find('\0') != bytes.npos || (m_text.find(u'\ufffd') != m_text.npos && ShrToUtf8(m_text) != bytes))
        throw RFUnreadableFile(RF_IMPORT_DAMAGED, u"it is not a text in UTF-8");
    const bool isSound = m_parser->Parse(m_text.c_str()) && (m_portion == 1 || root().GetCount() > 0);
    if (isSound)
        return;
    if (m_portion > 1 && !m_isInLines) { // the error must name its place in the whole file
        std::string all(m_file->size, '\0');
        m_file->read(0, all);
        m_text = ShrFromUtf8(all);
        m_parser->Parse(m_text.c_str());
    }
    throw RFUnreadableFile(RF_IMPORT_DAMAGED, std::u16string(m_parser->GetErrorText()));
}
