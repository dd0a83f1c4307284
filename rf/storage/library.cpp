#include "rf/storage/library.h"

#include "platform/files.h"
#include "rf/engine/definition/compiler.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <filesystem>

namespace {

namespace fs = std::filesystem;

std::u16string_view stemOf(std::u16string_view entry) {
    return entry.substr(0, entry.find(u'.'));
}

// A project file stands for the folder that it lies in.
std::optional<fs::path> folderOf(const std::u16string& library) {
    const fs::path path = ShrToUtf8(library);
    if (ShrLower(library).ends_with(u".cvlx"))
        return path.has_parent_path() ? path.parent_path() : ".";
    std::error_code ignored;
    return fs::is_directory(path, ignored) ? std::optional(path) : std::nullopt;
}

// The name as it is spelled, else the first file that differs from it in case only.
std::optional<std::string> readFromFolder(const fs::path& folder, const std::u16string& name) {
    if (name.find_first_of(u"/\\") != name.npos)
        return std::nullopt;
    if (auto content = cvReadFile(ShrFromUtf8((folder / ShrToUtf8(name)).string())))
        return content;
    fs::path found;
    std::error_code error;
    for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error))
        if (ShrEqualsIgnoringCase(ShrFromUtf8(file->path().filename().string()), name) &&
            (found.empty() || file->path() < found))
            found = file->path();
    return found.empty() ? std::nullopt : cvReadFile(ShrFromUtf8(found.string()));
}

// Exported sources have headings before the definition, and old ones name no release.
std::unique_ptr<RFInstance> compileSource(const RFExtensions& extensions, std::u16string text, VmContext* host) {
    const size_t release = text.find(u"release"), report = text.find(u"rowframe");
    if (report == text.npos)
        return nullptr;
    text = release < report ? text.substr(release) : u"release 12;\r\n" + text.substr(report);
    std::u16string error;
    return rfCompile(extensions, text, error, host);
}

} // namespace

std::unique_ptr<RFInstance> rfLibraryLoadReport(const RFExtensions& extensions,
                                                std::span<const std::u16string> libraries, std::u16string_view entry,
                                                VmContext* host) {
    for (const std::u16string& library : libraries) {
        const auto folder = folderOf(library);
        const auto source = folder ? readFromFolder(*folder, std::u16string(stemOf(entry)) + u".srf") : std::nullopt;
        if (!source || source->empty())
            continue;
        auto report = compileSource(extensions, ShrDecodeText(*source), host);
        if (report)
            report->libraries.assign(libraries.begin(), libraries.end());
        return report;
    }
    return nullptr;
}

std::unique_ptr<RFInstance> rfLoadNamedReport(const RFInstance& parent, std::u16string_view name) {
    return rfLibraryLoadReport(parent.extensions, parent.libraries, name, parent.host);
}
