#include "platform/process/shared_marks.h"

#include "platform/keyed_hash.h"

#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <string>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// A mark has its place in one of many groups, where it makes way for the 32nd one that comes after it. A saved row has
// four marks, and one more for each column that the database has filled in.
constexpr int kGroupBits = 14;
constexpr size_t kGroups = size_t(1) << kGroupBits, kOfGroup = 32, kPlaces = kGroups * kOfGroup;
constexpr size_t kKeyWords = 4;
constexpr size_t kSize = (2 * kPlaces + kGroups + kKeyWords) * sizeof(uint64_t); // eight megabytes
constexpr int kProcessBitCount = 16;
constexpr uint64_t kProcessBits = (1 << kProcessBitCount) - 1;

// Similar numbers get places far from each other.
uint64_t scattered(uint64_t number) {
    number = (number ^ (number >> 30)) * 0xbf58476d1ce4e5b9u;
    number = (number ^ (number >> 27)) * 0x94d049bb133111ebu;
    return number ^ (number >> 31);
}

bool isOfUser(const struct stat& found) {
    return found.st_uid == geteuid();
}

// Empty for a user without a folder, and for root in somebody else's.
std::filesystem::path fileOfUser() {
    const char *const states = std::getenv("XDG_STATE_HOME"), *const home = std::getenv("HOME");
    const std::filesystem::path root = states && *states ? states : home ? home : "";
    struct stat found = {};
    if (!root.is_absolute() || stat(root.c_str(), &found) != 0 || !isOfUser(found))
        return {};
    const std::filesystem::path folder = root / (states && *states ? "rowframe" : ".local/state/rowframe");
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    return folder / "inserted-rows";
}

// Null when there is no such file, or no room for it.
void* startOf(int file) {
    if (file < 0)
        return nullptr;
    struct stat found = {};
    const bool isOurs = fstat(file, &found) == 0 && isOfUser(found) && (found.st_mode & (S_IRWXG | S_IRWXO)) == 0;
    // Room is taken at once: a full disk would end whoever writes there later.
    void* const start = isOurs && posix_fallocate(file, 0, off_t(kSize)) == 0
                            ? mmap(nullptr, kSize, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0)
                            : MAP_FAILED;
    close(file);
    return start == MAP_FAILED ? nullptr : start;
}

size_t groupOf(uint64_t what) {
    return size_t(scattered(what) >> (64 - kGroupBits));
}

} // namespace

CVSharedMarks& CVSharedMarks::ofUser() {
    static CVSharedMarks marks;
    return marks;
}

CVSharedMarks::CVSharedMarks() {
    constexpr int kFlags = O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, kForUser = S_IRUSR | S_IWUSR;
    void* start = startOf(open(fileOfUser().c_str(), kFlags, kForUser));
    if (!start) // the marks then last until the machine starts anew
        start = startOf(shm_open(("/rowframe-" + std::to_string(geteuid())).c_str(), kFlags, kForUser));
    m_marks = static_cast<Mark*>(start);
    m_numbers = m_marks ? m_marks + kPlaces : nullptr;
    m_counts = m_marks ? m_numbers + kPlaces : nullptr;
    m_key = keyFrom(m_marks ? m_counts + kGroups : nullptr);
}

// Whoever comes first writes each word of it; all others take that.
std::string CVSharedMarks::keyFrom(Mark* words) {
    std::string key = cvRandomKey();
    for (size_t at = 0; words && at < kKeyWords; at++) {
        uint64_t own = 0, before = 0;
        std::memcpy(&own, key.data() + at * sizeof own, sizeof own);
        if (!words[at].compare_exchange_strong(before, own))
            std::memcpy(key.data() + at * sizeof own, &before, sizeof own);
    }
    return key;
}

std::optional<size_t> CVSharedMarks::placeOf(uint64_t what) const {
    const size_t first = groupOf(what) * kOfGroup;
    for (size_t place = first; m_marks && place < first + kOfGroup; place++)
        if (((m_marks[place] ^ scattered(what)) & ~kProcessBits) == 0)
            return place;
    return std::nullopt;
}

// The bits that a mark has for the process tell with a number what it belongs to.
void CVSharedMarks::set(uint64_t what, uint64_t process, int64_t number) {
    if (!m_marks)
        return;
    const std::optional<size_t> before = placeOf(what);
    const size_t place = before && isRecent(*before) ? *before : nextPlace(groupOf(what));
    const int64_t kept = int64_t(uint64_t(number) << kProcessBitCount);
    const bool isKept = kept >> kProcessBitCount == number;
    m_numbers[place] = uint64_t(isKept ? kept : 0) | (scattered(what) & kProcessBits);
    m_marks[place] = (scattered(what) & ~kProcessBits) | (process & kProcessBits);
    if (before && before != place)
        forget(*before, what);
}

size_t CVSharedMarks::nextPlace(size_t group) {
    return group * kOfGroup + m_counts[group]++ % kOfGroup;
}

// A mark that is set again stays while it is not soon to make way.
bool CVSharedMarks::isRecent(size_t place) const {
    return (m_counts[place / kOfGroup] - 1 - place) % kOfGroup < kOfGroup / 2;
}

// Another process may have set its own mark there by now.
void CVSharedMarks::forget(size_t place, uint64_t what) {
    uint64_t mark = m_marks[place];
    if (((mark ^ scattered(what)) & ~kProcessBits) == 0)
        m_marks[place].compare_exchange_strong(mark, 0);
}

std::optional<int64_t> CVSharedMarks::numberOf(uint64_t what) const {
    const std::optional<size_t> place = placeOf(what);
    if (!place)
        return std::nullopt;
    const uint64_t kept = m_numbers[*place];
    const bool isOfMark = ((kept ^ scattered(what)) & kProcessBits) == 0;
    return isOfMark ? std::optional(int64_t(kept) >> kProcessBitCount) : std::nullopt;
}

bool CVSharedMarks::isSetByAnother(uint64_t what, uint64_t process) const {
    const std::optional<size_t> place = placeOf(what);
    return place && ((m_marks[*place] ^ process) & kProcessBits) != 0;
}
