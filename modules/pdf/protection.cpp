/*
 * Encrypts a finished PDF held in memory and returns the new bytes, leaving the streams' existing
 * compression alone. protect reads the content with qpdf's C++ classes, turns restrictions into
 * permissions and writes to a memory buffer. Errors from qpdf pass to the caller as exceptions.
 */
#include "modules/pdf/protection.h"

#include "runtime/text/text.h"

#include <qpdf/QPDF.hh>
#include <qpdf/QPDFWriter.hh>

#include <random>

namespace pdf {
namespace {
// Nobody shall open the document with rights that nobody was given.
std::string anyPassword() {
    std::random_device random;
    std::string password;
    while (password.size() < 32)
        password += char('!' + random() % 90);
    return password;
}
} // namespace

std::vector<std::byte> protect(std::span<const std::byte> content, const Protection& protection) {
    QPDF document;
    document.setSuppressWarnings(true);
    document.processMemoryFile("report", static_cast<const char*>(static_cast<const void*>(content.data())),
                               content.size());

    // Turns a ban into a permission. For plainMetadata the result means "encrypt the metadata",
    // since that flag asks for readable facts.
    const auto may = [&](Restriction action) { return !protection.restrictions.has(action); };
    const std::string user = ShrToUtf8(protection.userPassword.value_or(u""));
    const std::string master = ShrToUtf8(protection.masterPassword.value_or(u""));
    // Starts from the choice between full and low quality; a ban on printing then overrides
    // either.
    qpdf_r3_print_e print = may(Restriction::printWell) ? qpdf_r3p_full : qpdf_r3p_low;
    if (!may(Restriction::print))
        print = qpdf_r3p_none;

    QPDFWriter writer(document);
    writer.setOutputMemory();
    writer.setStreamDataMode(qpdf_s_preserve);
    // An empty user password lets readers open the document unasked, but under the restrictions;
    // an empty master password is replaced by a random one.
    writer.setR6EncryptionParameters(user.c_str(), (master.empty() ? anyPassword() : master).c_str(),
                                     may(Restriction::readAloud), may(Restriction::copy), may(Restriction::assemble),
                                     may(Restriction::annotate), may(Restriction::fillForms), may(Restriction::modify),
                                     print, may(Restriction::plainMetadata));
    writer.write();
    const std::shared_ptr<Buffer> result = writer.getBufferSharedPointer();
    const auto bytes = std::as_bytes(std::span(result->getBuffer(), result->getSize()));
    return {bytes.begin(), bytes.end()};
}

} // namespace pdf
