/*
 * Writes files so that new content is complete before it touches an older file, and reads files
 * whole or from an offset. CVOutputFile collects its content in a temporary file, beside the
 * target if possible; commit() brings that to the disk, asks for consent and lets takePlace()
 * link, rename or copy it. Failures of writing go through noted(), which keeps the thread's first
 * reason until a new CVFileErrors clears it. It reads errno, so nothing may change errno between
 * the failing call and noted().
 */
#include "platform/files.h"

#include "platform/file_error.h"
#include "platform/input_file.h"

#include <QtCore/QString>

#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <random>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

std::string pathOf(std::u16string_view name) {
    return QStringView(name).toUtf8().toStdString();
}

// The first one that can be written, or the one that should be. Services and containers often have only their own.
std::string temporaryFolder() {
    const char* const chosen = std::getenv("TMPDIR");
    const std::string wanted = chosen && *chosen ? chosen : "/tmp";
    std::error_code ignored;
    // Making a file in a folder takes the right to write and to search it. A current folder that
    // cannot be found gives an empty string, which access() refuses.
    for (const std::string& folder : {wanted, std::string("/tmp"), std::filesystem::current_path(ignored).string()})
        if (access(folder.c_str(), W_OK | X_OK) == 0)
            return folder;
    return wanted;
}

// Where the file really lies or will lie, so that a link stays a link.
std::string resolved(std::string path) {
    char real[PATH_MAX];
    // This fails when the file does not exist yet, also for a link to such a file. Then the links
    // are followed one by one below.
    if (realpath(path.c_str(), real))
        return real;
    // Links that lead in a circle would otherwise keep the recursion going for ever.
    if (errno == ELOOP)
        return path;
    std::error_code isNoLink;
    const std::filesystem::path next = std::filesystem::read_symlink(path, isNoLink);
    // A relative link counts from its own folder: /a/link to ../b/f gives /a/../b/f. An absolute
    // one replaces the folder altogether.
    return next.empty() ? path : resolved((std::filesystem::path(path).parent_path() / next).string());
}

thread_local std::string firstError;

// Remembers why something was not done.
bool noted(bool isDone, const std::string& where = {}) {
    // A later failure does not replace the first. With errno at 0 there is no reason to tell, and
    // strerror() would speak of success.
    if (!isDone && firstError.empty() && errno != 0)
        firstError = where + std::strerror(errno);
    return isDone;
}

constexpr size_t kRandomLetters = 10;
constexpr int kMostNames = 100; // to try

std::string randomName() {
    static constexpr char letters[] = "abcdefghijklmnopqrstuvwxyz0123456789";
    std::random_device random;
    std::string name;
    while (name.size() < kRandomLetters)
        name += letters[random() % (sizeof letters - 1)];
    return name;
}

// The disk starts on a long file while it is being written, so that little is left to wait for at its end.
void startWriteBack(std::FILE* file, size_t written) {
    constexpr off_t kStretch = 4 << 20;
    constexpr size_t kLargeWrite = 32 << 10;
    // ftello() gives -1 for what has no position, such as a pipe, which ends this just as a small
    // write does.
    const off_t end = written >= kLargeWrite ? ftello(file) : -1;
    if (end < 0)
        return;
    // Only whole stretches that this write completed are started. If 64 KiB end at 8 MiB + 10 KiB,
    // from is 4 MiB and to is 8 MiB; a write within one stretch gives from == to and starts
    // nothing. This is only a head start: commit() still needs its fsync().
    const off_t from = (end - off_t(written)) / kStretch * kStretch, to = end / kStretch * kStretch;
    if (to > from)
        sync_file_range(fileno(file), from, to - from, SYNC_FILE_RANGE_WRITE);
}

constexpr unsigned kPrivate = 0600;

std::string folderOf(const std::string& path) { // with its slash
    return path.substr(0, path.rfind('/') + 1);
}

// False when the system does not let the new file belong to others. Then nobody but the user may read it.
bool takeOwner(int file, const struct stat& older) {
    struct stat own;
    const bool isSame = fstat(file, &own) == 0 && own.st_uid == older.st_uid && own.st_gid == older.st_gid;
    const bool isTaken = isSame || fchown(file, older.st_uid, older.st_gid) == 0;
    // The permissions come after the owner, because a change of owner can clear the set-user-ID
    // and set-group-ID bits.
    return fchmod(file, isTaken ? older.st_mode & 07777 : kPrivate) == 0 && isTaken;
}

// A full disk must not leave half a file.
bool makeRoom(int file, off_t size, off_t before) {
    // posix_fallocate() returns its error instead of setting errno, and refuses a length of 0.
    const int error = size > 0 ? posix_fallocate(file, 0, size) : 0;
    // A failed attempt may have made the file longer, so it goes back to its former length. Then
    // errno gets the reason for noted().
    if (error != 0 && ftruncate(file, before) == 0)
        errno = error;
    return error == 0;
}

// The target is opened to be read too: where the system cannot make room, the C library does it, and has to look.
bool copyInto(const std::string& target, const std::string& path) {
    // The target is opened without O_TRUNC, so its old content is still there if makeRoom() fails,
    // and without O_CREAT, so it must exist.
    const int from = open(path.c_str(), O_RDONLY | O_CLOEXEC), to = open(target.c_str(), O_RDWR | O_CLOEXEC);
    struct stat content, older;
    bool isDone = from >= 0 && to >= 0 && fstat(from, &content) == 0 && fstat(to, &older) == 0 &&
                  makeRoom(to, content.st_size, older.st_size);
    // One call may copy less than asked and moves "at" on by what it did. A result of 0 means that
    // the source ended too early, which counts as a failure.
    for (off_t at = 0; isDone && at < content.st_size;)
        isDone = sendfile(to, from, &at, size_t(content.st_size - at)) > 0;
    // When 60 bytes replace 100, the last 40 of the old content have to be cut off.
    isDone = isDone && ftruncate(to, content.st_size) == 0 && fsync(to) == 0;
    const int error = errno;
    for (const int file : {from, to})
        if (file >= 0)
            close(file);
    errno = error;
    return isDone;
}

} // namespace

CVFileErrors::CVFileErrors() {
    firstError.clear();
}

const std::string& CVFileErrors::first() const {
    return firstError;
}

bool cvNoteTemporary(bool isDone) {
    if (isDone)
        return true;
    const int error = errno; // which the search for the folder changes
    const std::string where = "temporary files in " + temporaryFolder() + ": ";
    errno = error;
    return noted(false, where);
}

CVOutputFile::CVOutputFile(std::u16string_view target) : m_target(resolved(pathOf(target))) {
    struct stat status;
    bool exists = stat(m_target.c_str(), &status) == 0;
    if (exists && S_ISDIR(status.st_mode)) {
        // stat() succeeded, so errno holds no reason of its own.
        errno = EISDIR;
        noted(false);
        return;
    }
    if (exists && !S_ISREG(status.st_mode)) {
        // The equality of m_path and m_target marks a device or pipe from here on: commit() and
        // the destructor then neither sync, move nor delete it.
        m_path = m_target;
        m_file = std::fopen(m_target.c_str(), "wb");
    } else if (!exists || access(m_target.c_str(), W_OK) == 0) {
        // An older file with 0755 gives 0644 here, less what the umask takes away; takeOwner()
        // sets the full permissions afterwards.
        openIn(folderOf(m_target), exists ? status.st_mode & 0666 : 0666); // never more open than a private file
        const bool isBeside = m_file;
        // The folder takes no new file, but the older file itself can be written. A target that
        // does not exist gets no second try, since copyInto() could not open it.
        if (exists && !isBeside) {
            openIn(temporaryFolder() + '/', kPrivate);
            cvNoteTemporary(m_file != nullptr);
        }
        // Content from the temporary folder, or a new file that cannot have the older one's owner,
        // must be copied into the older file, which so keeps its owner and permissions.
        m_isCopied = exists && m_file && !(isBeside && takeOwner(fileno(m_file), status));
    }
    // An older file that may not be written gets here without any attempt to open one; errno is
    // then still that of access().
    m_isSound = noted(m_file != nullptr);
}

// A file without a name is opened through the process's own list.
constexpr std::string_view kOpenFiles = "/proc/self/fd/";

std::string CVOutputFile::nameBeside(const std::string& folder) const {
    const std::string name = m_target.substr(folderOf(m_target).size());
    // With a NAME_MAX of 255, names up to 244 bytes leave room for the dot and ten letters.
    const bool hasRoom = name.size() + 1 + kRandomLetters <= NAME_MAX;
    return folder + (hasRoom ? name : "rowframe") + '.' + randomName();
}

void CVOutputFile::openIn(const std::string& folder, unsigned permissions) {
    // O_TMPFILE makes a file without a name. O_EXCL must not be added here, as it would forbid
    // linkat() to give it one later.
    int descriptor = open(folder.empty() ? "." : folder.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, permissions);
    m_path = std::string(kOpenFiles) + std::to_string(descriptor);
    // Some disks have only files with names, and some systems no list.
    if (descriptor >= 0 && access(m_path.c_str(), F_OK) != 0)
        close(std::exchange(descriptor, -1));
    for (int attempt = 0; descriptor < 0 && attempt < kMostNames; ++attempt) {
        m_path = nameBeside(folder);
        descriptor = open(m_path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, permissions);
        // Only a name that is taken is worth another try. Otherwise m_file stays null, and the
        // constructor notes errno.
        if (descriptor < 0 && errno != EEXIST)
            return;
    }
    m_file = descriptor < 0 ? nullptr : fdopen(descriptor, "wb");
}

CVOutputFile::~CVOutputFile() {
    if (!m_file)
        return;
    std::fclose(m_file);
    // A nameless file vanishes when it is closed, and a device is the target itself. Only a
    // temporary name is left to delete. After commit() m_file is null, and the destructor does
    // nothing.
    if (m_path != m_target && !isNameless())
        unlink(m_path.c_str());
}

bool CVOutputFile::isNameless() const {
    return m_path.starts_with(kOpenFiles);
}

bool CVOutputFile::write(std::span<const std::byte> bytes) {
    if (bytes.empty())
        return m_isSound;
    // When no file could be opened, m_isSound is false from the start, which keeps fwrite() from a
    // null file.
    m_isSound = m_isSound && noted(std::fwrite(bytes.data(), 1, bytes.size(), m_file) == bytes.size());
    if (m_isSound)
        startWriteBack(m_file, bytes.size());
    return m_isSound;
}

// Only a file with a name can take the place of another.
bool CVOutputFile::takeName() {
    for (int attempt = 0; attempt < kMostNames; ++attempt) {
        const std::string name = nameBeside(folderOf(m_target));
        // The entry under /proc/self/fd is a symbolic link; without AT_SYMLINK_FOLLOW the link
        // itself would be meant, not the open file.
        if (linkat(AT_FDCWD, m_path.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0) {
            m_path = name;
            return true;
        }
        if (errno != EEXIST)
            return false;
    }
    return false;
}

bool CVOutputFile::takePlace() {
    // linkat() never replaces an existing name, so this works only while the target does not
    // exist.
    if (!m_isCopied && isNameless() &&
        linkat(AT_FDCWD, m_path.c_str(), AT_FDCWD, m_target.c_str(), AT_SYMLINK_FOLLOW) == 0)
        return true;
    // rename() replaces the older file in one step, so others see either the old or the new one.
    // takeName() changes m_path, so if rename() fails, the new name is deleted below.
    if (!m_isCopied && (!isNameless() || takeName()) && std::rename(m_path.c_str(), m_target.c_str()) == 0)
        return true;
    // A file that is mounted by itself cannot be replaced either.
    const bool isDone = copyInto(m_target, m_path);
    const int error = errno;
    if (!isNameless())
        unlink(m_path.c_str());
    errno = error;
    return isDone;
}

static thread_local CVFileConsent* consent = nullptr;

CVFileConsent::CVFileConsent(std::function<bool()> isGiven)
    : m_isGiven(std::move(isGiven)), m_outer(std::exchange(consent, this)) {}

CVFileConsent::~CVFileConsent() {
    consent = m_outer;
}

bool CVFileConsent::ask() {
    return !consent || consent->m_isGiven();
}

bool CVOutputFile::commit() {
    if (!m_file)
        return false;
    const bool isDevice = m_path == m_target;
    // fflush() hands the C library's buffer to the system, and fsync() brings it to the disk;
    // otherwise the new name could survive a crash without its content. Consent comes last, only
    // for a file that is sound, and a refusal is not noted as an error.
    m_isSound = m_isSound && noted(std::fflush(m_file) == 0 && (isDevice || fsync(fileno(m_file)) == 0)) &&
                (isDevice || CVFileConsent::ask());
    if (!isDevice && m_isSound)
        m_isSound = noted(takePlace());
    else if (!isDevice && !isNameless())
        unlink(m_path.c_str());
    // Closed only now, because the path of a nameless file works only while its descriptor is
    // open. fclose() stands first in the condition so that it runs after a failure too.
    m_isSound = noted(std::fclose(std::exchange(m_file, nullptr)) == 0) && m_isSound;
    return m_isSound;
}

bool cvReplaceFile(std::u16string_view file, std::span<const std::byte> content) {
    CVOutputFile target(file);
    // If write() fails, commit() is not called, and the destructor discards the new file.
    return target.write(content) && target.commit();
}

CVScratchFile::CVScratchFile() {
    std::string path = temporaryFolder() + "/rowframeXXXXXX";
    const int descriptor = mkostemp(path.data(), O_CLOEXEC);
    if (!cvNoteTemporary(descriptor >= 0))
        return;
    // The open descriptor keeps the content until it is closed, even if the process is killed.
    unlink(path.c_str());
    m_file = fdopen(descriptor, "w+b");
}

CVScratchFile::~CVScratchFile() {
    if (m_file)
        std::fclose(m_file);
}

bool CVScratchFile::write(std::string_view bytes) {
    return m_file && cvNoteTemporary(std::fwrite(bytes.data(), 1, bytes.size(), m_file) == bytes.size());
}

std::string CVScratchFile::path() {
    // Without the flush, whoever opens the path would miss what is still in the buffer. The path
    // is good only while this object lives.
    return m_file && cvNoteTemporary(std::fflush(m_file) == 0)
               ? std::string(kOpenFiles) + std::to_string(fileno(m_file))
               : std::string();
}

bool CVScratchFile::moveTo(CVOutputFile& file) {
    if (!m_file || !cvNoteTemporary(std::fflush(m_file) == 0))
        return false;
    std::rewind(m_file);
    std::string piece(size_t(1) << 20, '\0');
    size_t count = 0;
    while ((count = std::fread(piece.data(), 1, piece.size(), m_file)) > 0)
        if (!file.write(std::string_view(piece).substr(0, count)))
            return false;
    // Asked before rewind(), which clears the error mark.
    const bool isWhole = cvNoteTemporary(std::ferror(m_file) == 0);
    // Emptying the file does not move the position. Without this the next write would begin at the
    // old end and leave a gap of zeros before it.
    std::rewind(m_file);
    return cvNoteTemporary(ftruncate(fileno(m_file), 0) == 0) && isWhole;
}

std::optional<std::string> cvReadFile(std::u16string_view file, uint64_t limit) {
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream(std::fopen(pathOf(file).c_str(), "rb"), std::fclose);
    if (!stream)
        return std::nullopt;
    // Not every file knows its size in advance.
    std::string content;
    struct stat status;
    if (fstat(fileno(stream.get()), &status) == 0 && S_ISREG(status.st_mode) && uint64_t(status.st_size) <= limit)
        content.reserve(size_t(status.st_size));
    char block[65536];
    while (size_t count = std::fread(block, 1, sizeof block, stream.get())) {
        // Counted while reading, because a file can grow or tell a size that is too small.
        if (content.size() + count > limit)
            return std::nullopt;
        content.append(block, count);
    }
    return std::ferror(stream.get()) ? std::nullopt : std::optional(std::move(content));
}

std::optional<std::string> cvReadNamedFile(std::u16string_view file, uint64_t limit) {
    const auto input = CVInputFile::open(file);
    if (!input || input->size > limit)
        return std::nullopt;
    std::string content(size_t(input->size), '\0');
    return input->read(0, content) ? std::optional(std::move(content)) : std::nullopt;
}

bool cvMayWrite(std::u16string_view file) {
    const std::string path = resolved(pathOf(file));
    struct stat status;
    if (stat(path.c_str(), &status) == 0) {
        // Set in advance for the case of a folder, where no call fails. If access() refuses, it
        // puts its own reason here.
        errno = EISDIR;
        return noted(!S_ISDIR(status.st_mode) && access(path.c_str(), W_OK) == 0);
    }
    const std::string folder = folderOf(path);
    // A new file needs rights on its folder instead.
    return noted(access(folder.empty() ? "." : folder.c_str(), W_OK | X_OK) == 0);
}

bool cvIsNewOrBeginsWith(std::u16string_view file, std::string_view start) {
    struct stat status;
    if (stat(pathOf(file).c_str(), &status) != 0 || !S_ISREG(status.st_mode) || status.st_size == 0)
        return true;
    const auto input = CVInputFile::open(file);
    std::string found(start.size(), '\0');
    // A file shorter than the start makes read() fail: three bytes cannot begin with a start of
    // four.
    return input && input->read(0, found) && found == start;
}

bool cvFileExists(std::u16string_view file) {
    std::error_code error;
    return std::filesystem::exists(pathOf(file), error);
}

std::optional<std::u16string> cvFindFile(std::u16string_view name) {
    if (name.empty())
        return std::nullopt;
    std::filesystem::path wanted = pathOf(name);
    std::error_code error;
    auto isFile = [&](const std::filesystem::path& path) { return std::filesystem::is_regular_file(path, error); };
    if (isFile(wanted))
        return std::u16string(name);
    // A name with a folder in it is not searched for elsewhere.
    if (wanted.has_parent_path())
        return std::nullopt;
    const char* search = std::getenv("PATH");
    std::string folders =
        std::filesystem::read_symlink("/proc/self/exe", error).parent_path().string() + ":" + (search ? search : "");
    // For "/opt/x:/bin" the pieces are 0 to 6 and 7 to 11; then start is 12, beyond the size of
    // 11, and the loop ends. min() turns a missing colon into the end of the string.
    for (size_t start = 0; start <= folders.size();) {
        size_t end = std::min(folders.find(':', start), folders.size());
        std::filesystem::path candidate = std::filesystem::path(folders.substr(start, end - start)) / wanted;
        // Empty pieces, as in "a::b", are passed over and do not stand for the current folder.
        if (end > start && isFile(candidate))
            return candidate.u16string();
        start = end + 1;
    }
    return std::nullopt;
}

std::shared_ptr<const CVInputFile> CVInputFile::open(std::u16string_view file) {
    const std::string path = pathOf(file);
    struct stat status;
    if (stat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode)) // opening a pipe would use up its writer
        return nullptr;
    const int descriptor = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return nullptr;
    // The size is asked of the open descriptor, since the name may lead to another file by now.
    return std::make_shared<CVInputFile>(descriptor, fstat(descriptor, &status) == 0 ? uint64_t(status.st_size) : 0);
}

CVInputFile::~CVInputFile() {
    close(m_descriptor);
}

bool CVInputFile::read(uint64_t offset, std::span<char> bytes) const {
    while (!bytes.empty()) {
        // pread() leaves the file's position alone, so several readers can share one object.
        const ssize_t count = pread(m_descriptor, bytes.data(), bytes.size(), off_t(offset));
        if (count < 0 && errno == EINTR)
            continue;
        // All or nothing: 10 bytes from offset 95 of a file of 100 yield 5, then 0, and the result
        // is false, although the first 5 were filled in.
        if (count <= 0)
            return false;
        offset += uint64_t(count);
        bytes = bytes.subspan(size_t(count));
    }
    return true;
}

CVTempFile::CVTempFile(std::u16string_view suffix) {
    std::string ending = pathOf(suffix);
    std::string pattern = temporaryFolder() + "/rowframe-XXXXXX" + ending;
    // The length of the ending tells where the X letters are, which are replaced in place: for
    // ".pdf" it is 4.
    int descriptor = mkostemps(pattern.data(), int(ending.size()), O_CLOEXEC);
    if (!cvNoteTemporary(descriptor >= 0))
        return;
    close(descriptor);
    m_path = std::move(pattern);
}

CVTempFile::~CVTempFile() {
    // The path is also empty after a move, so the file is deleted once, by its last owner.
    if (!m_path.empty())
        unlink(m_path.c_str());
}

std::u16string CVTempFile::name() const {
    return QString::fromStdString(m_path).toStdU16String();
}
