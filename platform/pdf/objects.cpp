/*
 * Builds a PDF file from pieces that all pass through put(), which counts the position in the
 * document. write() and writeStream() note that position for their object, and finish() makes the
 * closing table of these places. A number from reserve() can be referred to at once, but its
 * object must be written before finish(), or its entry stays 0. With a file, the text goes out in
 * portions, and a failure is remembered until finish() reports it.
 */
#include "platform/pdf/objects.h"

#include "platform/pdf/prints.h"

#include <libdeflate.h>

#include <charconv>
#include <cmath>

namespace cvpdf {
namespace {
constexpr int kCompression = 1; // higher levels take twice the time for a few percent
} // namespace

void appendNumber(std::string& text, double number) {
    char digits[kLongestNumber];
    const char* const end = writeThousandths(digits, std::llround(number * 1000));
    text.append(digits, std::size_t(end - digits));
}

char* writeThousandths(char* to, long long thousandths) {
    // Negated as an unsigned number, because the smallest long long has no positive counterpart.
    const auto size = thousandths < 0 ? 0 - std::uint64_t(thousandths) : std::uint64_t(thousandths);
    if (thousandths < 0)
        *to++ = '-';
    to = std::to_chars(to, to + kLongestNumber, size / 1000).ptr;
    const auto rest = unsigned(size % 1000);
    if (rest == 0)
        return to;
    // Three digits are written in any case, and the returned end cuts off the zeros: -1250 becomes
    // "-1.250" and ends after "-1.25". So the memory is touched beyond the end.
    to[0] = '.';
    to[1] = char('0' + rest / 100);
    to[2] = char('0' + rest / 10 % 10);
    to[3] = char('0' + rest % 10);
    return to + (rest % 10 != 0 ? 4 : rest % 100 != 0 ? 3 : 2);
}

void appendOperation(std::string& content, std::initializer_list<double> numbers, std::string_view operation) {
    for (double number : numbers) {
        appendNumber(content, number);
        content += ' ';
    }
    content.append(operation) += '\n';
}

std::string reference(int object) {
    return std::to_string(object) + " 0 R";
}

std::string hexadecimal(std::string_view bytes) {
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string text = "<";
    for (char c : bytes) {
        const auto byte = static_cast<unsigned char>(c);
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text += '>';
}

std::string textString(std::u16string_view text) {
    // The mark in front tells a reader that UTF-16 follows, high byte first: "A" becomes
    // <FEFF0041>.
    return hexadecimal(u"\uFEFF" + std::u16string(text));
}

std::string hexadecimal(std::u16string_view text) {
    std::string bytes;
    for (char16_t c : text) {
        bytes += char(c >> 8);
        bytes += char(c & 255);
    }
    return hexadecimal(bytes);
}

std::string startOfDocument(std::string_view version) {
    // Bytes above 127 tell whoever copies the file that it is no text.
    return std::string("%PDF-").append(version).append("\n%\xE2\xE3\xCF\xD3 rowframe\n");
}

Objects::Objects(std::u16string_view file, bool isInMemory, std::string_view version)
    : m_compressor(libdeflate_alloc_compressor(kCompression), libdeflate_free_compressor) {
    if (!m_compressor)
        throw std::bad_alloc();
    if (!isInMemory) {
        m_file = std::make_unique<CVOutputFile>(file);
        // A file that does not open stops nothing here; finish() will return false.
        m_isSound = m_file->isOpen();
    }
    put(startOfDocument(version));
}

void Objects::put(std::string_view text) {
    constexpr std::size_t kPortion = 64 << 10; // the system takes about as long for a few bytes
    // Counted apart from the memory, which is emptied after each portion while the places go on
    // from the start of the document.
    m_position += text.size();
    m_memory += text;
    if (m_file && m_memory.size() >= kPortion)
        writeOut();
}

void Objects::writeOut() {
    // After a failure nothing more is written, but the memory is still emptied and so does not
    // grow.
    m_isSound = m_isSound && m_file->write(m_memory);
    m_memory.clear();
}

int Objects::reserve() {
    m_places.push_back(0);
    return int(m_places.size());
}

void Objects::write(int object, std::string_view body) {
    // Taken before the first byte of the object, since the table must point at its number.
    m_places[std::size_t(object - 1)] = m_position;
    put(std::to_string(object) + " 0 obj\n");
    put(body);
    put("\nendobj\n");
}

int Objects::add(std::string_view body) {
    const int object = reserve();
    write(object, body);
    return object;
}

std::string_view Objects::compressed(std::string_view content) {
    // Room for the worst case, so that the compressor cannot fail for want of it.
    m_packed.resize(libdeflate_zlib_compress_bound(m_compressor.get(), content.size()));
    return {m_packed.data(), libdeflate_zlib_compress(m_compressor.get(), content.data(), content.size(),
                                                      m_packed.data(), m_packed.size())};
}

void Objects::writeStream(int object, std::string_view entries, std::string_view content, bool compresses) {
    // Packed first, because the length stands in front of the data.
    const std::string_view data = compresses ? compressed(content) : content;
    m_places[std::size_t(object - 1)] = m_position;
    put(std::to_string(object) + " 0 obj\n<< ");
    put(entries);
    put((compresses ? " /Filter /FlateDecode" : "") + std::string(" /Length ") + std::to_string(data.size()) +
        " >>\nstream\n");
    put(data);
    put("\nendstream\nendobj\n");
}

int Objects::addStream(std::string_view entries, std::string_view content, bool compresses) {
    const int object = reserve();
    writeStream(object, entries, content, compresses);
    return object;
}

bool Objects::finish(int catalog, int info, std::u16string_view printOf) {
    const std::size_t table = m_position;
    // Entry 0 heads the list of free numbers and belongs to no object, hence one entry more than
    // there are places.
    std::string text = "xref\n0 " + std::to_string(m_places.size() + 1) + "\n0000000000 65535 f \n";
    for (std::size_t place : m_places) {
        const std::string digits = std::to_string(place);
        // An entry must have exactly 20 bytes: 1234 becomes "0000001234 00000 n " and a line end.
        // The minimum keeps the subtraction from wrapping round.
        text.append(10 - std::min<std::size_t>(digits.size(), 10), '0').append(digits).append(" 00000 n \n");
    }
    text += "trailer\n<< /Size " + std::to_string(m_places.size() + 1) + " /Root " + reference(catalog) +
            (info > 0 ? " /Info " + reference(info) : "") + " /ID " + identifiers(printOf) + " >>\nstartxref\n" +
            std::to_string(table) + "\n%%EOF\n";
    put(text);
    if (!m_file)
        return true;
    writeOut();
    // Committed only when each write before it succeeded.
    return m_isSound && m_file->commit();
}

} // namespace cvpdf
