/*
 * Looks for a picture in the report's libraries in their order; empty names and those from the
 * root skip the search.
 */
#include "rf/engine/report/picture_files.h"

#include "rf/engine/report/instance.h"
#include "runtime/text/text.h"

#include <filesystem>

std::u16string rfPictureFile(const RFInstance& instance, std::u16string_view name) {
    if (name.empty() || name.starts_with(u'/'))
        return std::u16string(name);
    for (const std::u16string& library : instance.libraries) {
        std::u16string file = library + u'/';
        file += name;
        // An empty library would turn "a.png" into "/a.png". With the error code, a failed look-up
        // counts as not found instead of throwing.
        if (std::error_code error; !library.empty() && std::filesystem::is_regular_file(ShrToUtf8(file), error))
            return file;
    }
    return std::u16string(name);
}
