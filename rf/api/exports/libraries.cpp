// Exported functions: reports by name, in libraries.
#include "rf/api/assembly.h"
#include "rf/api/entry.h"
#include "rf/storage/library.h"

// Loads a report by its entry name from a list of libraries, taking a null list as empty, and
// hands it to the caller, or returns null after a standard exception.
RFInstance* rfLoadLibrary(const char16_t* const* libraries, int16_t count, const char16_t* entry, void* host) try {
    std::vector<std::u16string> paths;
    for (int index = 0; libraries && index < count; ++index)
        paths.emplace_back(rfHostText(libraries[index]));
    return rfLibraryLoadReport(rfExtensions(), paths, rfHostText(entry), static_cast<VmContext*>(host)).release();
} catch (const std::exception&) {
    return nullptr;
}
