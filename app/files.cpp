#include "files.h"

#include <array>
#include <cerrno>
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

// False with the reason in errno, and then no harm is done to an old file.
bool replaceFile(const std::string& target, const std::string& text) {
    std::string beside = target + ".XXXXXX";
    const int file = mkstemp(beside.data());
    if (file < 0)
        return false;
    struct stat old {};
    const bool keepsOwner = stat(target.c_str(), &old) != 0 || fchown(file, old.st_uid, old.st_gid) == 0;
    const bool isWritten = keepsOwner && writeAll(file, text) && fchmod(file, permissionsFor(target)) == 0;
    int error = errno;
    if (close(file) == 0 && isWritten && std::rename(beside.c_str(), target.c_str()) == 0)
        return true;
    if (isWritten)
        error = errno;
    unlink(beside.c_str());
    errno = error;
    return false;
}

// The folder is closed, the file is another user's, or it is mounted by itself.
bool isOnlyFileOpen(int error) {
    return error == EACCES || error == EPERM || error == EBUSY;
}

// Its room is made first, so that a full disk leaves the old text.
bool overwriteFile(const std::string& target, const std::string& text) {
    const int file = open(target.c_str(), O_RDWR | O_CLOEXEC); // the C library may have to read it to make room
    if (file < 0)
        return false;
    const auto size = off_t(text.size()), before = lseek(file, 0, SEEK_END);
    const int noRoom = size > 0 ? posix_fallocate(file, 0, size) : 0;
    const bool isWritten = noRoom == 0 && lseek(file, 0, SEEK_SET) == 0 && writeAll(file, text);
    const bool hasLength = ftruncate(file, noRoom == 0 ? size : before) == 0;
    const bool isDone = close(file) == 0 && isWritten && hasLength;
    if (noRoom != 0)
        errno = noRoom;
    return isDone;
}

bool writeDevice(const std::string& name, const std::string& text) {
    const int file = open(name.c_str(), O_WRONLY | O_CLOEXEC);
    const bool isWritten = file >= 0 && writeAll(file, text);
    return file >= 0 && close(file) == 0 && isWritten;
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

// As the library writes its files: a link stays a link, devices and pipes are written as they are, and an old file
// keeps its owner.
void writeFile(const std::string& name, const std::string& text) {
    std::error_code ignored;
    constexpr int kMostLinks = 40;
    fs::path real = name;
    for (int links = 0; links < kMostLinks && fs::is_symlink(real, ignored); ++links)
        real = real.parent_path() / fs::read_symlink(real, ignored);
    const bool isDevice = fs::is_other(name, ignored);
    const bool isWritten = isDevice ? writeDevice(name, text)
                                    : replaceFile(real, text) || (isOnlyFileOpen(errno) && overwriteFile(real, text));
    if (!isWritten)
        fail(errno, "could not write " + name);
}

void requireWritable(const std::string& name) {
    const fs::path path = name, folder = path.has_parent_path() ? path.parent_path() : ".";
    std::error_code error;
    if (!fs::is_directory(folder, error))
        throw std::runtime_error("could not write " + name + ": there is no folder " + folder.string());
    if (fs::is_directory(path, error))
        fail(EISDIR, "could not write " + name);
    if (access((fs::exists(path, error) ? path : folder).c_str(), W_OK) != 0)
        fail(errno, "could not write " + name);
}
