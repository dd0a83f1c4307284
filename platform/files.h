// Files that appear whole or not at all, and files that only this process sees.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

// Takes the place of the target when everything is on the disk, with owner, group and permissions of the older file.
// Until then it has no name, where the disk can do that: nothing is left of it when the process ends. Where only that
// file itself can keep them, or be written at all, it gets the content in the end. Without commit(), or when something
// failed, an older file stays as it was. Devices and pipes are written as they are.
class CVOutputFile {
public:
    explicit CVOutputFile(std::u16string_view target);
    ~CVOutputFile();
    CVOutputFile(const CVOutputFile&) = delete;

    bool isOpen() const { return m_file != nullptr; }
    // False from the first failure on.
    bool write(std::span<const std::byte> bytes);
    bool write(std::string_view text) { return write(std::as_bytes(std::span(text))); }
    bool commit();

    // For libraries that open a file by name: let them write this one, then commit.
    const std::string& path() const { return m_path; }

private:
    void openIn(const std::string& folder, unsigned permissions);
    std::string nameBeside(const std::string& folder) const;
    bool isNameless() const;
    bool takeName();
    bool takePlace();

    std::string m_target;
    std::string m_path;
    std::FILE* m_file = nullptr;
    bool m_isSound = false;
    bool m_isCopied = false; // into the older file, which stays
};

bool cvReplaceFile(std::u16string_view file, std::span<const std::byte> content);

// While it lives, it is asked on this thread before a finished file takes its place. When it says no, an older one
// stays.
class CVFileConsent {
public:
    explicit CVFileConsent(std::function<bool()> isGiven);
    ~CVFileConsent();
    CVFileConsent(const CVFileConsent&) = delete;

    static bool ask(); // for files that others put in place

private:
    const std::function<bool()> m_isGiven;
    CVFileConsent* const m_outer;
};

// What is too long to wait in memory until its place in a file is known. It lies on the disk and has no name.
class CVScratchFile {
public:
    CVScratchFile();
    ~CVScratchFile();
    CVScratchFile(const CVScratchFile&) = delete;

    bool isOpen() const { return m_file; }
    // Both are false when something failed.
    bool write(std::string_view bytes);
    bool moveTo(CVOutputFile& file); // behind what that one has
    // For libraries that open a file by name, in this process: all that was written so far.
    std::string path();

private:
    std::FILE* m_file = nullptr;
};

// The whole content. Nothing when the file cannot be read or is longer than the limit.
std::optional<std::string> cvReadFile(std::u16string_view file, uint64_t limit = UINT32_MAX);
// The same for a file that a report names, which is an ordinary one: pipes and devices make their reader wait, and some
// files of the system have no end.
std::optional<std::string> cvReadNamedFile(std::u16string_view file, uint64_t limit = 256 << 20);
bool cvFileExists(std::u16string_view file);
// A file that somebody else's report names may only be written when there is none, or it begins as this kind does.
// Devices have no content to lose.
bool cvIsNewOrBeginsWith(std::u16string_view file, std::string_view start);
// Before long work on a file: whether it could be written now.
bool cvMayWrite(std::u16string_view file);
// The file under this name: as it stands, else beside the program, else in a folder of PATH.
std::optional<std::u16string> cvFindFile(std::u16string_view name);

// A temporary file with a name, for what other programs and libraries must open. Only the user may read it; it is
// deleted with the object.
class CVTempFile {
public:
    // The suffix may be an extension like ".pdf".
    explicit CVTempFile(std::u16string_view suffix = {});
    ~CVTempFile();
    CVTempFile(CVTempFile&& other) noexcept : m_path(std::exchange(other.m_path, {})) {}
    CVTempFile& operator=(CVTempFile&& other) noexcept {
        std::swap(m_path, other.m_path);
        return *this;
    }

    bool isOpen() const { return !m_path.empty(); }
    const std::string& path() const { return m_path; }
    std::u16string name() const;

private:
    std::string m_path; // empty when none could be made
};
