#include "runtime/storage/zip_file.h"

#include "runtime/storage/gsf_classes.h"

#include <memory>

namespace {

using Output = std::unique_ptr<GsfOutput, void (*)(void*)>;

// The whole path goes as one name: the archive then has no entries for folders.
bool writeEntry(GsfOutfile* archive, const ShrZipEntry& entry) {
    const Output output(gsf_outfile_new_child_full(archive, entry.path.c_str(), false, "zip64", false, nullptr),
                        g_object_unref);
    if (!output)
        return false;
    bool isWritten =
        gsf_output_write(output.get(), entry.bytes.size(), reinterpret_cast<const guint8*>(entry.bytes.data()));
    if (isWritten && !entry.rest.empty()) {
        const std::unique_ptr<GsfInput, void (*)(void*)> rest(gsf_input_stdio_new(entry.rest.c_str(), nullptr),
                                                              g_object_unref);
        isWritten = rest && gsf_input_copy(rest.get(), output.get());
    }
    return gsf_output_close(output.get()) && isWritten;
}

} // namespace

std::optional<std::string> ShrZipImage(std::span<const ShrZipEntry> entries) {
    ShrRegisterGsfClasses();
    const Output memory(gsf_output_memory_new(), g_object_unref);
    const Output archive(GSF_OUTPUT(gsf_outfile_zip_new(memory.get(), nullptr)), g_object_unref);
    if (!archive)
        return std::nullopt;
    bool isWritten = true;
    for (const ShrZipEntry& entry : entries)
        isWritten = isWritten && writeEntry(GSF_OUTFILE(archive.get()), entry);
    if (!gsf_output_close(archive.get()) || !isWritten)
        return std::nullopt;
    return std::string(reinterpret_cast<const char*>(gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(memory.get()))),
                       size_t(gsf_output_size(memory.get())));
}
