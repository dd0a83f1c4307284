/*
 * Reads whole files, and replaces files so that the old text stays until the new one is complete.
 * An OutputFile collects the text in a file without a name, or in one beside the target or in the
 * temporary folder; commit then renames it to the target or, where that is not permitted, copies
 * it over. If commit is never reached, such a target is as it was, while devices and pipes get
 * each piece at once. writeFile and turnXmlIntoUtf8 are built on that class, and requireWritable
 * finds the plain obstacles before any work is done.
 */
#include "app/files.h"

#include "app/text.h"

#include <array>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <memory>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>
#include <utility>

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
    // The mask can only be read by setting it, so it is put back at once. With a mask of 022 a new
    // file gets 0666 & ~022 = 0644.
    const mode_t denied = umask(0);
    umask(denied);
    return kEverybodyReadsAndWrites & ~denied;
}

bool writeAll(int file, std::string_view text) {
    // write may take less than it was offered, so the rest is offered again. On false, errno has
    // the reason.
    while (!text.empty()) {
        const ssize_t written = write(file, text.data(), text.size());
        if (written < 0)
            return false;
        text.remove_prefix(size_t(written));
    }
    return true;
}

// The folder is closed, the file is another user's, or it is mounted by itself.
bool isOnlyFileOpen(int error) {
    return error == EACCES || error == EPERM || error == EBUSY;
}

// Copies from where both files stand, so the caller has to go to the start first. read gives 0 at
// the end and a negative number for an error, hence the last comparison.
bool copyAll(int from, int to) {
    std::array<char, 1 << 16> block;
    ssize_t length = 0;
    while ((length = read(from, block.data(), block.size())) > 0)
        if (!writeAll(to, {block.data(), size_t(length)}))
            return false;
    return length == 0;
}

// None of them parted.
std::u16string nextCharacters(std::istream& utf16) {
    std::u16string text(1 << 16, u'\0');
    const auto read = [&](size_t place, size_t count) {
        utf16.read(reinterpret_cast<char*>(&text[place]), std::streamsize(count * sizeof(char16_t)));
        // Cut to what really came. At the end of the input that is nothing, and the empty text
        // ends the loop in turnXmlIntoUtf8.
        text.resize(place + size_t(utf16.gcount()) / sizeof(char16_t));
    };
    read(0, text.size());
    // The last unit is the first half of a surrogate pair. The other half is fetched as well,
    // because each piece is turned into UTF-8 by itself.
    if (!text.empty() && (text.back() & 0xFC00) == 0xD800) {
        text += u'\0';
        read(text.size() - 1, 1);
    }
    return text;
}

} // namespace

std::string readFile(const std::string& name) {
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(name.c_str(), "rb"), std::fclose);
    std::string text;
    std::array<char, BUFSIZ> block;
    // A file that could not be opened gives no bytes, so that both failures meet in the one check
    // below.
    while (const size_t length = file ? std::fread(block.data(), 1, block.size(), file.get()) : 0)
        text.append(block.data(), length);
    if (!file || std::ferror(file.get()))
        fail(errno, "cannot read " + name);
    return text;
}

OutputFile::OutputFile(std::string name) : m_name(std::move(name)) {
    std::error_code ignored;
    if (fs::is_other(m_name, ignored)) {
        m_file = open(m_name.c_str(), O_WRONLY | O_CLOEXEC);
    } else {
        constexpr int kMostLinks = 40;
        // Links are followed by hand, so that the file behind them is replaced and not the link. A
        // relative one counts from the link's own folder, and an absolute one takes the place of
        // the whole path. The limit ends a circle of links.
        fs::path real = m_name;
        for (int links = 0; links < kMostLinks && fs::is_symlink(real, ignored); ++links)
            real = real.parent_path() / fs::read_symlink(real, ignored);
        m_target = real;
        const fs::path folder = real.has_parent_path() ? real.parent_path() : ".";
        // Such a file is gone as soon as it is closed, even if the program is killed. Only its
        // owner may read it until takePlace sets the final permissions.
        m_file = open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, S_IRUSR | S_IWUSR);
        // Without a way to it through /proc, takeName could not give it a name later, so a file
        // with a name is used instead.
        m_isNameless = m_file >= 0 && access(openFile().c_str(), F_OK) == 0;
        if (m_isNameless)
            return;
        if (m_file >= 0)
            close(m_file);
        m_beside = m_target + ".XXXXXX";
        m_file = mkostemp(m_beside.data(), O_CLOEXEC);
        if (m_file < 0 && isOnlyFileOpen(errno)) {
            // The folder takes no new file, but the target itself may still be open to writing.
            // The name is removed at once, and the empty m_beside tells commit to copy.
            m_beside = fs::temp_directory_path() / "rowframe-XXXXXX";
            m_file = mkostemp(m_beside.data(), O_CLOEXEC);
            unlink(m_beside.c_str());
            m_beside.clear();
        }
    }
    if (m_file < 0)
        fail();
}

OutputFile::~OutputFile() {
    if (m_file >= 0)
        close(m_file);
    // Still set if commit failed, never ran, or had to copy. After a rename it is empty, as the
    // file is the target by then.
    if (!m_beside.empty())
        unlink(m_beside.c_str());
}

void OutputFile::fail() const {
    ::fail(errno, "could not write " + m_name);
}

void OutputFile::write(std::string_view text) {
    if (!writeAll(m_file, text))
        fail();
}

// Through the program's own list of open files.
std::string OutputFile::openFile() const {
    return "/proc/self/fd/" + std::to_string(m_file);
}

// Only a file with a name can take the place of another.
bool OutputFile::takeName() {
    constexpr int kMostNames = 100;
    for (int attempt = 0; attempt < kMostNames; ++attempt) {
        const std::string name = m_target + "." + std::to_string(getpid()) + "-" + std::to_string(attempt);
        // linkat replaces nothing: if "out.pdf.4711-0" exists, the next attempt is
        // "out.pdf.4711-1", and any other error ends the search. The path is itself a link in
        // /proc, so it must be followed to reach the file.
        if (linkat(AT_FDCWD, openFile().c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0) {
            m_beside = name;
            return true;
        }
        if (errno != EEXIST)
            break;
    }
    return false;
}

void OutputFile::commit() {
    if (m_isNameless && !takeName())
        fail();
    // No target means a device that has everything already. Otherwise the rename is tried if there
    // is a name beside, and copying follows if there is none or the rename was not permitted. That
    // reads the errno of takePlace, so nothing may come between the two.
    const bool isDone = m_target.empty() || (!m_beside.empty() && takePlace()) ||
                        ((m_beside.empty() || isOnlyFileOpen(errno)) && overwriteTarget());
    // Closing may bring up a late write error, so it counts. The -1 keeps the destructor from
    // closing the same number again.
    if (!isDone || close(std::exchange(m_file, -1)) != 0)
        fail();
}

bool OutputFile::takePlace() {
    struct stat old {};
    // Owner and permissions are set before the rename, so the target never shows up with others.
    // The owner goes first, since changing it can clear permission bits. If it may not be changed,
    // EPERM makes commit copy, which leaves the target's owner alone.
    const bool keepsOwner = stat(m_target.c_str(), &old) != 0 || fchown(m_file, old.st_uid, old.st_gid) == 0;
    if (!keepsOwner || fchmod(m_file, permissionsFor(m_target)) != 0 ||
        std::rename(m_beside.c_str(), m_target.c_str()) != 0)
        return false;
    m_beside.clear();
    return true;
}

// Room for the new text is made first, so that a full disk leaves the old text.
bool OutputFile::overwriteTarget() const {
    const int file = open(m_target.c_str(), O_RDWR | O_CLOEXEC); // the C library may have to read it to make room
    if (file < 0)
        return false;
    const auto size = lseek(m_file, 0, SEEK_END), before = lseek(file, 0, SEEK_END);
    // posix_fallocate returns its error and does not set errno, which is why that is done below.
    // It refuses a length of 0, so an empty text skips it.
    const int noRoom = size > 0 ? posix_fallocate(file, 0, size) : 0;
    const bool isWritten =
        noRoom == 0 && lseek(file, 0, SEEK_SET) == 0 && lseek(m_file, 0, SEEK_SET) == 0 && copyAll(m_file, file);
    // New text of 100 bytes over 300 old ones leaves a tail of 200, which is cut off here. If
    // there was no room, the file goes back to its old length.
    const bool hasLength = ftruncate(file, noRoom == 0 ? size : before) == 0;
    const bool isDone = close(file) == 0 && isWritten && hasLength;
    if (noRoom != 0)
        errno = noRoom;
    return isDone;
}

void writeFile(const std::string& name, std::string_view text) {
    OutputFile file(name);
    file.write(text);
    file.commit();
}

void requirePrinted() {
    // What is still in the buffer could fail later without notice, so it is written out before the
    // state is asked.
    if (!std::cout.flush())
        throw std::runtime_error("could not write to the standard output");
}

void requireWritable(const std::string& name) {
    const fs::path path = name, folder = path.has_parent_path() ? path.parent_path() : ".";
    std::error_code error;
    if (!fs::is_directory(folder, error))
        throw std::runtime_error("could not write " + name + ": there is no folder " + folder.string());
    if (fs::is_directory(path, error))
        fail(EISDIR, "could not write " + name);
    // A file that exists must be writable itself; for a new one the folder must be.
    if (access((fs::exists(path, error) ? path : folder).c_str(), W_OK) != 0)
        fail(errno, "could not write " + name);
}

void turnXmlIntoUtf8(const std::string& name) {
    constexpr std::u16string_view kMark = u"\uFEFF", kDeclared = u"\"UTF-16LE\"";
    std::ifstream in(fs::is_regular_file(name) ? name : "", std::ios::binary);
    std::u16string piece = nextCharacters(in);
    const size_t declared = piece.find(kDeclared);
    if (!piece.starts_with(kMark) || declared == piece.npos)
        return;
    // The declaration is replaced before the mark goes, since erasing the mark first would move
    // the place that was found by one.
    piece.replace(declared, kDeclared.size(), u"\"UTF-8\"").erase(0, kMark.size());
    OutputFile out(name);
    // The old file can be read to its end while the new one grows, because only commit touches it.
    for (; !piece.empty(); piece = nextCharacters(in))
        out.write(toUtf8(piece));
    out.commit();
}
