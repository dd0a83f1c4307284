/*
 * Encrypts a PDF in memory through qpdf's C interface and offers this as the single exported
 * function ProtectDocument. The inner protect checks the status of reading, preparing and writing,
 * and returns no bytes when one reports an error. The caller therefore recognises failure by an
 * empty result.
 */
#include "modules/pdf_protection/protection.h"

#include "runtime/text/text.h"

#include <qpdf/qpdf-c.h>

#include <memory>
#include <random>
#include <type_traits>

namespace pdf {
namespace {
// A random master password, so that nobody gets all rights when none was given.
std::string anyPassword() {
    std::random_device random;
    std::string password;
    while (password.size() < 32)
        password += char('!' + random() % 90);
    return password;
}

// qpdf_cleanup wants the address of the handle and clears it; here that is the parameter's own
// copy. With this deleter every return releases the document.
struct CleanUp {
    void operator()(qpdf_data document) const { qpdf_cleanup(&document); }
};
using Document = std::unique_ptr<std::remove_pointer_t<qpdf_data>, CleanUp>;

std::vector<std::byte> protect(std::span<const std::byte> content, const Protection& protection) {
    const auto may = [&](Restriction action) { return !protection.restrictions.has(action); };
    const std::string user = ShrToUtf8(protection.userPassword.value_or(u""));
    const std::string master = ShrToUtf8(protection.masterPassword.value_or(u""));
    qpdf_r3_print_e print = may(Restriction::printWell) ? qpdf_r3p_full : qpdf_r3p_low;
    if (!may(Restriction::print))
        print = qpdf_r3p_none;

    const Document document(qpdf_init());
    qpdf_set_suppress_warnings(document.get(), true);
    const auto* start = static_cast<const char*>(static_cast<const void*>(content.data()));
    // The results are bit sets: warnings alone let the work go on, an error bit ends it. The
    // memory output is prepared only after a successful read, and before any write parameters are
    // set.
    if (qpdf_read_memory(document.get(), "report", start, content.size(), nullptr) & QPDF_ERRORS ||
        qpdf_init_write_memory(document.get()) & QPDF_ERRORS)
        return {};
    qpdf_set_stream_data_mode(document.get(), qpdf_s_preserve);
    qpdf_set_r6_encryption_parameters2(document.get(), user.c_str(), (master.empty() ? anyPassword() : master).c_str(),
                                       may(Restriction::readAloud), may(Restriction::copy), may(Restriction::assemble),
                                       may(Restriction::annotate), may(Restriction::fillForms),
                                       may(Restriction::modify), print, may(Restriction::plainMetadata));
    if (qpdf_write(document.get()) & QPDF_ERRORS)
        return {};
    // The buffer belongs to the qpdf handle, so the bytes are copied out before the handle is
    // cleaned up.
    const auto bytes =
        std::as_bytes(std::span(qpdf_get_buffer(document.get()), qpdf_get_buffer_length(document.get())));
    return {bytes.begin(), bytes.end()};
}
} // namespace

// C linkage keeps the name unmangled, since Document::writeEnd looks it up as text. Declaring it
// by the type Protect ties it to the signature the caller uses.
extern "C" [[gnu::visibility("default")]] Protect ProtectDocument;

void ProtectDocument(std::span<const std::byte> document, const Protection& protection,
                     std::vector<std::byte>& result) {
    result = protect(document, protection);
}

} // namespace pdf
