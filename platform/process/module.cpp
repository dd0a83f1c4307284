/*
 * Looks for a module's file by the library that holds this code, opens it, and keeps either the
 * handle or the reason why there is none. The free functions at the end ask only about what the
 * process has loaded already.
 */
#include "platform/process/module.h"

#include <dlfcn.h>

#include <filesystem>

namespace {
// Only our own folder: whatever else the system's search would find under the name is not ours.
std::filesystem::path ownFolder() {
    // Its address lies inside this library, which is how dladdr finds the file.
    static const char inThisLibrary = 0;
    Dl_info info{};
    if (!dladdr(&inThisLibrary, &info) || !info.dli_fname)
        return {};
    std::error_code error;
    std::filesystem::path self = std::filesystem::canonical(info.dli_fname, error);
    if (error) // a program that was found through the search path
        self = std::filesystem::canonical("/proc/self/exe", error);
    return self.parent_path();
}
} // namespace

std::string cvFileBesideLibrary(std::string_view name) {
    const std::filesystem::path folder = ownFolder();
    std::error_code error;
    // A file directly beside the library wins over the subfolder.
    const bool isInstalled =
        std::filesystem::is_directory(folder / "rowframe", error) && !std::filesystem::exists(folder / name, error);
    return folder.empty() ? std::string() : (isInstalled ? folder / "rowframe" / name : folder / name).string();
}

CVModule::CVModule(std::string_view name) {
    const std::string file = cvFileBesideLibrary(std::string(name) + ".so");
    if (!file.empty())
        m_handle = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    // dlerror tells of the latest failure, so it is read before any other dl call.
    if (!m_handle)
        m_failure = file.empty() ? std::string(name) + ".so" : dlerror();
}

void* CVModule::address(const char* name) const {
    return m_handle ? dlsym(m_handle, name) : nullptr;
}

bool cvIsModuleLoaded(std::string_view name) {
    // RTLD_NOLOAD loads nothing, but a handle that it gives counts as one more use, which dlclose
    // takes back.
    void* const handle = dlopen((std::string(name) + ".so").c_str(), RTLD_LAZY | RTLD_NOLOAD);
    return handle && dlclose(handle) == 0;
}

void* cvLoadedAddress(const char* name) {
    return dlsym(RTLD_DEFAULT, name);
}
