#include "rf/storage/library.h"

#include "platform/files.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/requests/report_answers.h"
#include "rf/engine/definition/short_writer.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/nested/report_object.h"
#include "rf/engine/report/report_name.h"
#include "rf/storage/image/image.h"
#include "rf/storage/report_file.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/storage/bytes.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <filesystem>
#include <iomanip>
#include <sstream>
#include <sys/stat.h>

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
    if (auto content = cvReadNamedFile(ShrFromUtf8((folder / ShrToUtf8(name)).string())))
        return content;
    fs::path found;
    std::error_code error;
    for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error))
        if (ShrEqualsIgnoringCase(ShrFromUtf8(file->path().filename().string()), name) &&
            (found.empty() || file->path() < found))
            found = file->path();
    return found.empty() ? std::nullopt : cvReadNamedFile(ShrFromUtf8(found.string()));
}

// Exported sources have headings before the definition, and old ones name no release.
std::u16string definitionIn(const std::u16string& text) {
    const std::u16string words = ShrLower(text);
    const size_t release = words.find(u"release"), report = words.find(u"rowframe");
    if (release < report)
        return text.substr(release);
    return report == words.npos ? text : u"release 12;\r\n" + text.substr(report);
}

std::unique_ptr<RFInstance> compileSource(const RFExtensions& extensions, const std::u16string& text,
                                          std::u16string_view entry, VmContext* host) {
    const ShrReasonScope call;
    std::u16string error;
    auto instance = rfCompile(extensions, definitionIn(text), error, host);
    if (!instance)
        ShrLog(ShrLogSeverity::warning, std::u16string(entry) + u" does not compile: " + call.reason(error));
    return instance;
}

// Nothing when the library does not hold the entry; null when that is damaged.
std::optional<std::unique_ptr<RFInstance>> loadFrom(const RFExtensions& extensions, const std::u16string& library,
                                                    std::u16string_view entry, VmContext* host) {
    if (const auto folder = folderOf(library)) {
        const auto source = readFromFolder(*folder, std::u16string(stemOf(entry)) + u".srf");
        if (!source || source->empty())
            return std::nullopt;
        return compileSource(extensions, ShrDecodeText(*source), entry, host);
    }
    const auto storage = ShrOpenStorage(library);
    const auto image = storage ? rfLibraryFindEntry(*storage, entry) : nullptr;
    if (!image)
        return std::nullopt;
    return image->bytes.starts_with("ZRF") ? rfImageLoadReport(extensions, image->bytes, host) : nullptr;
}

std::u16string listEntries(const ShrStorage& library, std::u16string_view extension, std::u16string_view separator,
                           auto behindName) {
    std::u16string text;
    for (const auto& stream : library.streams())
        if (ShrLower(stream->name).ends_with(extension))
            text.append(text.empty() ? u"" : separator).append(stemOf(stream->name)).append(behindName(*stream));
    return text;
}

std::u16string localTime(std::time_t time) {
    std::tm local = {};
    std::ostringstream text;
    if (localtime_r(&time, &local))
        text << std::put_time(&local, "%m/%d/%Y %H:%M:%S");
    return ShrFromUtf8(text.str());
}

} // namespace

std::optional<std::u16string> rfLibraryEntryNames(std::u16string_view library) {
    const auto storage = ShrOpenStorage(library);
    if (!storage)
        return std::nullopt;
    return listEntries(*storage, u".rfo", u"\t", [](const ShrStream&) { return u""; });
}

std::optional<std::u16string> rfLibraryDirectory(std::u16string_view library) {
    struct stat facts = {};
    const auto storage = ShrOpenStorage(library);
    if (!storage || stat(ShrToUtf8(library).c_str(), &facts) != 0)
        return std::nullopt;
    const auto times = storage->findStorage(kLibraryTimes), comments = storage->findStorage(kLibraryComments);
    const auto told = [&](const ShrStream& entry) {
        const auto time = times ? rfLibraryFindEntry(*times, entry.name) : nullptr;
        const uint32_t seconds = time ? ShrByteReader(time->bytes).read<uint32_t>() : 0;
        const auto comment = comments ? rfLibraryFindEntry(*comments, entry.name) : nullptr;
        std::u16string line = comment ? ShrDecodeText(comment->bytes) : u"";
        line.resize(std::min(line.find(u'\0'), line.size()));
        std::ranges::replace_if(
            line, [](char16_t c) { return c == u'\t' || c == u'\r' || c == u'\n'; }, u' ');
        return u'\t' + localTime(seconds > 0 ? std::time_t(seconds) : facts.st_mtime) + u'\t' + line;
    };
    // A .cvl file lists the sources of its reports. If it has none, the compiled reports are listed.
    const std::u16string sources =
        ShrLower(library).ends_with(u".cvl") ? listEntries(*storage, u".srf", u"\r\n", told) : u"";
    return sources.empty() ? listEntries(*storage, u".rfo", u"\r\n", told) : sources;
}

std::u16string rfLibraryEntryName(std::u16string_view entry) {
    return std::u16string(entry) + (stemOf(entry) == entry ? u".rfo" : u"");
}

std::shared_ptr<ShrStream> rfLibraryFindEntry(const ShrStorage& library, std::u16string_view entry) {
    const std::u16string name = rfLibraryEntryName(entry);
    for (const auto& stream : library.streams())
        if (ShrEqualsIgnoringCase(stream->name, name))
            return stream;
    return nullptr;
}

std::optional<std::string> rfLibraryReadCompanion(const RFInstance& instance) {
    const auto* record = instance.states.find<RFReportFileRecord>();
    if (!record || record->library.empty())
        return std::nullopt;
    const std::u16string name = std::u16string(stemOf(record->name)) + u".bin";
    if (const auto folder = folderOf(record->library))
        return readFromFolder(*folder, name);
    const auto storage = ShrOpenStorage(record->library);
    const auto companion = storage ? rfLibraryFindEntry(*storage, name) : nullptr;
    return companion ? std::optional(std::move(companion->bytes)) : std::nullopt;
}

std::unique_ptr<RFInstance> rfLibraryLoadReport(const RFExtensions& extensions,
                                                std::span<const std::u16string> libraries, std::u16string_view entry,
                                                VmContext* host) {
    if (entry.empty())
        return nullptr;
    for (const std::u16string& library : libraries) {
        auto loaded = loadFrom(extensions, library, entry, host);
        if (!loaded)
            continue;
        if (RFInstance* instance = loaded->get()) {
            instance->libraries.assign(libraries.begin(), libraries.end());
            instance->states.of<RFReportFileRecord>() = {.name = std::u16string(entry), .library = library};
            instance->states.of<RFReportName>().text = entry;
        }
        return std::move(*loaded);
    }
    std::u16string places;
    for (const std::u16string& library : libraries)
        places += (places.empty() ? u" in " : u", ") + library;
    ShrLog(ShrLogSeverity::warning, u"There is no report \"" + std::u16string(entry) + u"\"" + places + u".");
    return nullptr;
}

// The nested reports and lists that a definition names.
static std::vector<std::u16string> namesIn(const RFRowframe& report) {
    std::vector<std::u16string> names;
    const_cast<RFRowframe&>(report).forEachObject([&](const RFGob& object) {
        if (object.kind == RFObjectKind::report)
            names.push_back(static_cast<const RFReportGob&>(object).dataObject);
        if (object.kind == RFObjectKind::column)
            if (const auto* list = static_cast<const RFColumnGob&>(object).editAs<RFDropDownSettings>())
                names.push_back(list->name);
    });
    return names;
}

// As texts, each under its name, wherever they come from, and with those that they name themselves.
static std::u16string syntaxOfNamedReports(const RFRowframe& report) {
    std::u16string text;
    std::vector<std::u16string> names = namesIn(report);
    for (size_t next = 0; next < names.size(); ++next) {
        const std::u16string name = names[next];
        const auto isSame = [&](const std::u16string& other) { return ShrEqualsIgnoringCase(other, name); };
        if (name.empty() || std::any_of(names.begin(), names.begin() + int(next), isSame))
            continue;
        const std::unique_ptr<RFInstance> named = rfLoadNamedReport(report.instance, name);
        text += u"\r\n" + name + u":\r\n\r\n" + (named ? rfShortSyntaxOf(*named->report) : u"(missing)\r\n");
        if (named)
            std::ranges::copy(namesIn(*named->report), std::back_inserter(names));
    }
    return text;
}

std::span<const RFAttribute> rfLibraryAnswers() {
    static constexpr RFAttribute kAnswers[] = {answer<syntaxOfNamedReports>(u"syntax.named").unlisted()};
    return kAnswers;
}

std::unique_ptr<RFInstance> rfLoadNamedReport(const RFInstance& parent, std::u16string_view name) {
    auto child = rfKVRLoadNestedObject(parent, name);
    if (!child)
        return rfLibraryLoadReport(parent.extensions, parent.libraries, name, parent.host);
    child->libraries = parent.libraries;
    return child;
}
