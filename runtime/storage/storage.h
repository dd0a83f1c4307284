// A tree of named storages and streams, whole in memory. Report files, libraries and old workbooks are such trees. It
// has two forms as a file, both read and written whole: the compound file, and our own platform-independent image.
#pragma once

#include "runtime/storage/file_part.h"

#include <array>
#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

enum class ShrStorageForm {
    portable,
    compound, // names have at most 31 characters and ignore case
    memory,   // portable, but never a file
};

using ShrByteSink = std::function<bool(std::string_view)>; // false: it takes no more

struct ShrStream {
    std::u16string name;
    std::string bytes;

    // Very long streams need not pass through memory. Both of these stand in the place of the bytes, and only where
    // they were asked for: see ShrOpenStorage and ShrStorage::takesProducers.
    std::optional<ShrFilePart> inFile;
    std::function<bool(const ShrByteSink&)> produce; // runs twice, first to be measured
};

// The streams or the storages of one storage, in the order in which they were made.
template <typename Element>
class ShrElements {
public:
    auto begin() const { return m_list.begin(); }
    auto end() const { return m_list.end(); }
    size_t size() const { return m_list.size(); }

    std::shared_ptr<Element> find(const std::u16string& key) const {
        const auto found = m_byKey.find(key);
        return found == m_byKey.end() ? nullptr : *found->second;
    }
    Element& replace(const std::u16string& key, std::shared_ptr<Element> element) {
        if (const auto old = m_byKey.find(key); old != m_byKey.end())
            m_list.erase(old->second);
        return **(m_byKey[key] = m_list.insert(m_list.end(), std::move(element)));
    }

private:
    using List = std::list<std::shared_ptr<Element>>;
    List m_list;
    std::unordered_map<std::u16string, typename List::iterator> m_byKey;
};

class ShrStorage {
public:
    static constexpr int kDeepest = 64; // files with deeper trees are refused

    explicit ShrStorage(ShrStorageForm form = ShrStorageForm::portable, std::u16string_view name = {})
        : form(form), name(name) {}
    ShrStorage(const ShrStorage&) = delete;

    // Null when there is none. An element outlives its storage as long as somebody holds it.
    std::shared_ptr<ShrStream> findStream(std::u16string_view name) const { return m_streams.find(keyOf(name)); }
    std::shared_ptr<ShrStorage> findStorage(std::u16string_view name) const { return m_storages.find(keyOf(name)); }
    // The new element replaces one of the same name, and stands last.
    ShrStream& createStream(std::u16string_view name, std::string bytes = {});
    ShrStorage& createStorage(std::u16string_view name);
    void copyTo(ShrStorage& target) const;

    const ShrElements<ShrStream>& streams() const { return m_streams; }
    const ShrElements<ShrStorage>& storages() const { return m_storages; }

    const ShrStorageForm form;
    std::u16string name;
    std::array<uint8_t, 16> classId = {}; // only compound files keep it
    bool takesProducers = false;          // it is saved in the portable form at once, and nobody looks into it

private:
    std::u16string keyOf(std::u16string_view name) const;

    ShrElements<ShrStream> m_streams;
    ShrElements<ShrStorage> m_storages;
};

// Files of either form. Opening gives null for anything else; a failed save leaves an older file as it was.
// Long streams of the root that are named here may stay in the file; such a storage is only good for reading.
std::shared_ptr<ShrStorage> ShrOpenStorage(std::u16string_view file, std::span<const std::u16string_view> mayStay = {});
bool ShrSaveStorage(const ShrStorage&, std::u16string_view file);

// The platform-independent image (portable_file.cpp). Nothing when a stream is too long or the tree too deep for it.
std::optional<std::string> ShrPortableImage(const ShrStorage&);
bool ShrSavePortableFile(const ShrStorage&, std::u16string_view file);
std::shared_ptr<ShrStorage> ShrReadPortableImage(std::string_view image, ShrStorageForm = ShrStorageForm::portable);
std::shared_ptr<ShrStorage> ShrReadPortableFile(std::shared_ptr<const CVInputFile>,
                                                std::span<const std::u16string_view> mayStay);

// The compound file (compound_file.cpp). Nothing when an element has a name that it cannot hold.
std::optional<std::string> ShrCompoundImage(const ShrStorage&);
bool ShrIsCompoundName(std::u16string_view name);
bool ShrIsCompoundImage(std::string_view image);
std::shared_ptr<ShrStorage> ShrReadCompoundImage(std::string_view image);
