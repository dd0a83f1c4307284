// The platform-independent form of a storage: a banner, every storage and stream depth first, an end tag.
#include "platform/files.h"
#include "runtime/storage/bytes.h"
#include "runtime/storage/storage.h"
#include "runtime/text/code_page.h"

#include <functional>

namespace {

constexpr std::u16string_view kBanner = u"Platform independent KVR File Format, portable storage rev. 1997.";
constexpr uint32_t kStorage = 1, kStream = 2, kMemoryRoot = 3, kEndTag = 0xE100F17E;

class Writer {
public:
    explicit Writer(std::function<bool(std::string_view)> put) : m_put(std::move(put)) {}

    bool writeImage(const ShrStorage& root) {
        const uint32_t type = root.form == ShrStorageForm::memory ? kMemoryRoot : kStorage;
        return writeCounted(ShrBytesOf(kBanner)) && writeStorage(root, type, 0) && writeNumber(kEndTag);
    }

private:
    bool writeNumber(size_t number) {
        std::string bytes;
        ShrAppend(bytes, uint32_t(number));
        return number <= UINT32_MAX && m_put(bytes);
    }
    bool writeCounted(std::string_view bytes) { return writeNumber(bytes.size()) && m_put(bytes); }
    bool writeHead(uint32_t type, const std::u16string& name) {
        return writeNumber(type) && writeCounted(ShrBytesOf({name.c_str(), name.size() + 1}));
    }

    bool writeStorage(const ShrStorage& storage, uint32_t type, int depth) {
        if (depth > ShrStorage::kDeepest || !writeHead(type, storage.name) || !writeNumber(storage.storages().size()))
            return false;
        for (const auto& stream : storage.streams())
            if (!writeHead(kStream, stream->name) || !writeCounted(stream->bytes))
                return false;
        for (const auto& child : storage.storages())
            if (!writeStorage(*child, kStorage, depth + 1))
                return false;
        return true;
    }

    std::function<bool(std::string_view)> m_put;
};

class Reader {
public:
    explicit Reader(std::string_view image) : m_bytes(image) {}

    bool readImage(ShrStorage& root) {
        const std::string_view banner = readCounted();
        m_isAnsi = banner.size() == kBanner.size();
        if (!m_isAnsi && banner != ShrBytesOf(kBanner))
            return false;
        m_bytes.read<uint32_t>(); // the root's type and name mean nothing
        readName();
        return readBody(root, 0) && m_nextType == kEndTag;
    }

private:
    std::string_view readCounted() { return m_bytes.take(m_bytes.read<uint32_t>()); }
    std::u16string readName() {
        const std::string_view name = readCounted();
        return ShrUpToZero(m_isAnsi ? ShrMultiByteToWide(name) : ShrTextOf(name));
    }

    // Only the type of the next record tells that no stream follows, so that is always read ahead.
    bool readBody(ShrStorage& storage, int depth) {
        uint32_t children = m_bytes.read<uint32_t>();
        while ((m_nextType = m_bytes.read<uint32_t>()) == kStream) {
            const std::u16string name = readName();
            storage.createStream(name, std::string(readCounted()));
        }
        for (; children > 0 && m_bytes.isSound(); --children)
            if (m_nextType == kEndTag || depth == ShrStorage::kDeepest ||
                !readBody(storage.createStorage(readName()), depth + 1))
                return false;
        return m_bytes.isSound();
    }

    ShrByteReader m_bytes;
    bool m_isAnsi = false;
    uint32_t m_nextType = 0;
};

} // namespace

std::optional<std::string> ShrPortableImage(const ShrStorage& root) {
    std::string image;
    Writer writer([&](std::string_view bytes) {
        image += bytes;
        return true;
    });
    return writer.writeImage(root) ? std::optional(std::move(image)) : std::nullopt;
}

bool ShrSavePortableFile(const ShrStorage& root, std::u16string_view file) {
    CVOutputFile output(file);
    Writer writer([&](std::string_view bytes) { return output.write(bytes); });
    return writer.writeImage(root) && output.commit();
}

std::shared_ptr<ShrStorage> ShrReadPortableImage(std::string_view image, ShrStorageForm form) {
    auto root = std::make_shared<ShrStorage>(form, u"Temp");
    return Reader(image).readImage(*root) ? root : nullptr;
}
