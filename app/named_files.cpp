#include "app/named_files.h"

#include "app/progress.h"
#include "app/report.h"

#include <algorithm>
#include <filesystem>
#include <strings.h>

namespace {

struct Named {
    const char *file, *without; // the attribute, and the request that makes the report go on without it
    std::initializer_list<const char*> endings;
};
const Named kNamed[] = {
    {"rowframe.print.filename", "rowframe.print.filename=''", {".pdf"}},
    {"rowframe.import.xml.tracefile", "rowframe.import.xml.trace=no", {".log", ".txt"}},
};

// Where programs look for their settings, or the system for what it runs.
bool isForPrograms(const std::filesystem::path& folder) {
    const std::string name = folder.string();
    return name.starts_with('.') || name.ends_with(".d") || name == "etc" || name == "bin" || name == "sbin";
}

bool isDocument(const std::string& name, std::initializer_list<const char*> endings) {
    std::error_code error;
    if (std::filesystem::is_symlink(name, error)) // one that came along may lead to a file that is not there yet
        return false;
    const std::filesystem::path file = std::filesystem::weakly_canonical(std::filesystem::absolute(name), error);
    return !error && std::ranges::none_of(file, isForPrograms) && std::ranges::any_of(endings, [&](const char* ending) {
        return strcasecmp(file.extension().c_str(), ending) == 0;
    });
}

} // namespace

void refuseStrangeFiles(Report& report) {
    for (const Named& named : kNamed) {
        const std::string name = report.answerTo(named.file);
        if (name.empty() || name == "?" || name == "!" || isDocument(name, named.endings))
            continue;
        Progress::say("rowframe: warning: nothing is written into " + name + ", which the report names: that takes a " +
                      *named.endings.begin() + " file among your documents");
        report.modify(named.without);
    }
}
