/*
 * Writes the two identifiers of a document and reads them back from a file that exists. For a
 * print the first is the hash of what it is a print of, and the second begins with a mark;
 * otherwise both are random. documentAt depends on the exact form that identifiers() gives, so the
 * two must change together.
 */
#include "platform/pdf/prints.h"

#include "platform/files.h"
#include "platform/input_file.h"
#include "platform/pdf/objects.h"

#include <QCryptographicHash>
#include <QUuid>

#include <algorithm>
#include <cstdint>

namespace cvpdf {
namespace {
constexpr std::string_view kPrint = "print"; // the second identifier of one begins so

std::string random() {
    const QByteArray bytes = QUuid::createUuid().toRfc4122();
    return {bytes.data(), std::size_t(bytes.size())};
}

std::string hashOf(std::u16string_view text) {
    // The hash has 16 bytes, as many as a UUID, so every identifier has 32 digits.
    const QByteArrayView bytes(reinterpret_cast<const char*>(text.data()), qsizetype(text.size() * sizeof(char16_t)));
    const QByteArray hash = QCryptographicHash::hash(bytes, QCryptographicHash::Md5);
    return {hash.data(), std::size_t(hash.size())};
}

// Whether a PDF file begins like ours, in whatever version.
bool wasMadeHere(const CVInputFile& file) {
    const std::string start = startOfDocument();
    // The version stands in the first line, so the comparison begins at its end.
    const std::size_t version = start.find('\n');
    std::string found(start.size(), '\0');
    return file.size > start.size() && file.read(0, found) && found.starts_with("%PDF-") &&
           std::string_view(found).substr(version) == std::string_view(start).substr(version);
}
} // namespace

std::string identifiers(std::u16string_view printOf) {
    std::string version = random();
    // Overwrites five of the sixteen bytes. The others stay random, so two prints of the same
    // thing still differ.
    if (!printOf.empty())
        std::ranges::copy(kPrint, version.begin());
    return "[" + hexadecimal(printOf.empty() ? random() : hashOf(printOf)) + " " + hexadecimal(version) + "]";
}

Document documentAt(std::u16string_view file, std::u16string_view printOf) {
    if (!cvFileExists(file))
        return Document::missing;
    const auto input = CVInputFile::open(file);
    // Nothing is lost by writing over an empty file.
    if (input && input->size == 0)
        return Document::missing;
    constexpr std::uint64_t kTail = 1024;
    std::string tail(input ? std::min(input->size, kTail) : 0, '\0');
    // A file that exists but cannot be read counts as some other document.
    if (!input || !wasMadeHere(*input) || !input->read(input->size - tail.size(), tail))
        return Document::other;
    constexpr std::size_t kLength = std::size("<0123456789ABCDEF0123456789ABCDEF>") - 1;
    const std::size_t at = tail.rfind("/ID [<");
    if (at == tail.npos)
        return Document::other;
    // Five characters on stands the bracket that opens the first identifier. The second follows
    // after 34 characters and a blank; min keeps substr from throwing when the tail ends early.
    const std::string_view found = std::string_view(tail).substr(at + 5);
    const std::string_view first = found.substr(0, kLength),
                           second = found.substr(std::min(kLength + 1, found.size()), kLength);
    const std::string mark = hexadecimal(kPrint);
    if (first == second)
        return Document::ofEarlierRelease;
    // Without its closing bracket the mark is the start of a longer identifier: <7072696E74.
    if (!second.starts_with(mark.substr(0, mark.size() - 1)))
        return Document::other;
    return first == hexadecimal(hashOf(printOf)) ? Document::print : Document::otherPrint;
}

} // namespace cvpdf
