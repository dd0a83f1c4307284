#include "files.h"

#include <array>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

constexpr mode_t kEverybodyReadsAndWrites = 0666;

[[noreturn]] void fail(int error, const std::string& what) {
    throw std::system_error(error, std::generic_category(), what);
}

// A file that is replaced keeps its permissions; a new one gets those of any new file.
mode_t permissionsFor(const std::string& name) {
    struct stat old {};
    if (stat(name.c_str(), &old) == 0)
        return old.st_mode & ACCESSPERMS;
    const mode_t denied = umask(0);
    umask(denied);
    return kEverybodyReadsAndWrites & ~denied;
}

bool writeAll(int file, std::string_view text) {
    while (!text.empty()) {
        const ssize_t written = write(file, text.data(), text.size());
        if (written < 0)
            return false;
        text.remove_prefix(size_t(written));
    }
    return true;
}

} // namespace

std::string readFile(const std::string& name) {
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(name.c_str(), "rb"), std::fclose);
    std::string text;
    std::array<char, BUFSIZ> block;
    while (const size_t length = file ? std::fread(block.data(), 1, block.size(), file.get()) : 0)
        text.append(block.data(), length);
    if (!file || std::ferror(file.get()))
        fail(errno, "cannot read " + name);
    return text;
}

// As the library writes its files: a link stays a link, and devices and pipes are written as they are.
void writeFile(const std::string& name, const std::string& text) {
    std::error_code ignored;
    const bool isDevice = fs::is_other(name, ignored);
    constexpr int kMostLinks = 40;
    fs::path real = name;
    for (int links = 0; links < kMostLinks && fs::is_symlink(real, ignored); ++links)
        real = real.parent_path() / fs::read_symlink(real, ignored);
    const std::string target = real.string();
    std::string beside = target + ".XXXXXX";
    const int file = isDevice ? open(name.c_str(), O_WRONLY | O_CLOEXEC) : mkstemp(beside.data());
    if (file < 0)
        fail(errno, "could not write " + name);
    const bool isWritten = writeAll(file, text) && (isDevice || fchmod(file, permissionsFor(target)) == 0);
    if (close(file) == 0 && isWritten && (isDevice || std::rename(beside.c_str(), target.c_str()) == 0))
        return;
    const int error = errno;
    if (!isDevice)
        unlink(beside.c_str());
    fail(error, "could not write " + name);
}

void requireWritable(const std::string& name) {
    const fs::path path = name, folder = path.has_parent_path() ? path.parent_path() : ".";
    std::error_code error;
    if (!fs::is_directory(folder, error))
        throw std::runtime_error("could not write " + name + ": there is no folder " + folder.string());
    if (fs::is_directory(path, error))
        fail(EISDIR, "could not write " + name);
    const bool isProtected = fs::exists(path, error) && access(path.c_str(), W_OK) != 0;
    if (isProtected || (!fs::is_other(path, error) && access(folder.c_str(), W_OK) != 0))
        fail(errno, "could not write " + name);
}
