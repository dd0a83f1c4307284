// The platform-independent form of a storage: a banner, every storage and stream depth first, an end tag.
#include "platform/files.h"
#include "runtime/storage/bytes.h"
#include "runtime/storage/storage.h"
#include "runtime/text/code_page.h"

namespace {

constexpr std::u16string_view kBanner = u"Platform independent KVR File Format, portable storage rev. 1997.";
constexpr uint32_t kStorage = 1, kStream = 2, kMemoryRoot = 3, kEndTag = 0xE100F17E;

// Sends the image to a sink in small pieces and stops at the first refusal. The sink may then hold
// the beginning of an image, which the callers drop.
class Writer {
public:
    explicit Writer(ShrByteSink put) : m_put(std::move(put)) {}

    bool writeImage(const ShrStorage& root) {
        const uint32_t type = root.form == ShrStorageForm::memory ? kMemoryRoot : kStorage;
        return writeCounted(ShrBytesOf(kBanner)) && writeStorage(root, type, 0) && writeNumber(kEndTag);
    }

private:
    // Takes a `size_t` so that a number too large for the field is refused: 4294967296 would
    // otherwise be written as 0.
    bool writeNumber(size_t number) {
        std::string bytes;
        ShrAppend(bytes, uint32_t(number));
        return number <= UINT32_MAX && m_put(bytes);
    }
    bool writeCounted(std::string_view bytes) { return writeNumber(bytes.size()) && m_put(bytes); }
    // The terminating zero is counted and written too: a name of 4 characters takes (4 + 1) * 2 =
    // 10 bytes.
    bool writeHead(uint32_t type, const std::u16string& name) {
        return writeNumber(type) && writeCounted(ShrBytesOf({name.c_str(), name.size() + 1}));
    }

    bool writeContent(const ShrStream& stream) {
        // A stream that stayed in its file has no bytes here, so the whole image fails rather than
        // hold an empty stream in its place.
        if (!stream.produce)
            return !stream.inFile && writeCounted(stream.bytes);
        // The length stands before the content, so the producer runs once to be measured and once
        // to be written. A second run of another length would make the written number false, and
        // fails.
        size_t measured = 0, written = 0;
        // Refusing here ends the first run as soon as the content outgrows the 32-bit length,
        // before anything of it is written.
        const auto measure = [&](std::string_view bytes) { return (measured += bytes.size()) <= UINT32_MAX; };
        const auto put = [&](std::string_view bytes) {
            written += bytes.size();
            return m_put(bytes);
        };
        return stream.produce(measure) && writeNumber(measured) && stream.produce(put) && written == measured;
    }

    // A record is its type, its name, the number of child storages, the streams and then the
    // children. The number of streams is not written; `readBody` knows a stream by its type. The
    // root has depth 0, so 64 levels may lie below it.
    bool writeStorage(const ShrStorage& storage, uint32_t type, int depth) {
        if (depth > ShrStorage::kDeepest || !writeHead(type, storage.name) || !writeNumber(storage.storages().size()))
            return false;
        for (const auto& stream : storage.streams())
            if (!writeHead(kStream, stream->name) || !writeContent(*stream))
                return false;
        for (const auto& child : storage.storages())
            if (!writeStorage(*child, kStorage, depth + 1))
                return false;
        return true;
    }

    ShrByteSink m_put;
};

// Reads an image from memory, or from a file through a window. In the second case the window must
// reach to the end of the file, since offsets are reckoned from there.
class Reader {
public:
    explicit Reader(std::string_view image) : m_bytes(image) {}
    Reader(std::shared_ptr<const CVInputFile> file, ShrByteSource& window, std::span<const std::u16string_view> mayStay)
        : m_bytes(window), m_file(std::move(file)), m_mayStay(mayStay) {}

    bool readImage(ShrStorage& root) {
        const std::string_view banner = readCounted();
        // The banner has 65 characters: 65 bytes mean that names are in the ANSI code page, 130
        // bytes that they are UTF-16. The view is valid only until the next reading, so it is
        // compared first.
        m_isAnsi = banner.size() == kBanner.size();
        if (!m_isAnsi && banner != ShrBytesOf(kBanner))
            return false;
        m_bytes.read<uint32_t>(); // the root's type and name mean nothing
        readName();
        // The root's body leaves the type that follows it in `m_nextType`, and after a whole tree
        // that must be the end tag.
        return readBody(root, 0) && m_nextType == kEndTag;
    }

private:
    // A count beyond the end gives an empty view and makes the reader unsound, which `readBody`
    // notices later.
    std::string_view readCounted() { return m_bytes.take(m_bytes.read<uint32_t>()); }
    std::u16string readName() {
        const std::string_view name = readCounted();
        return ShrUpToZero(m_isAnsi ? ShrMultiByteToWide(name) : ShrTextOf(name));
    }

    // A long stream of a file passes by the window.
    bool readContent(ShrStream& stream, bool isInRoot) {
        const size_t size = m_bytes.read<uint32_t>();
        // A size beyond what is left goes to `take`, which fails, so a false length never leads to
        // a huge allocation below.
        if (!m_file || size <= ShrFileWindow::kSize || size > m_bytes.left()) {
            stream.bytes = m_bytes.take(size);
            return m_bytes.isSound();
        }
        // Whatever the window has already fetched, the position is the file's size less what is
        // left: with 1000000 bytes and 300000 left, it is 700000.
        const uint64_t offset = m_file->size - m_bytes.left();
        // Moves the reader behind the content, which is then either left in the file or read from
        // `offset` directly.
        m_bytes.skip(size);
        if (isInRoot && std::ranges::find(m_mayStay, stream.name) != m_mayStay.end()) {
            stream.inFile = ShrFilePart{m_file, offset, size};
            return true;
        }
        stream.bytes.resize(size);
        return m_file->read(offset, stream.bytes);
    }

    // Only the type of the next record tells that no stream follows, so that is always read ahead.
    bool readBody(ShrStorage& storage, int depth) {
        uint32_t children = m_bytes.read<uint32_t>();
        // The name is an argument, so it is read before `readContent` starts on the content.
        while ((m_nextType = m_bytes.read<uint32_t>()) == kStream)
            if (!readContent(storage.createStream(readName()), depth == 0))
                return false;
        // The type of each child has been read already, by the loop above or by the child before
        // it. An end tag while children are still due means a broken image, and an unsound reader
        // ends the loop however large the count is.
        for (; children > 0 && m_bytes.isSound(); --children)
            if (m_nextType == kEndTag || depth == ShrStorage::kDeepest ||
                !readBody(storage.createStorage(readName()), depth + 1))
                return false;
        return m_bytes.isSound();
    }

    ShrByteReader m_bytes;
    std::shared_ptr<const CVInputFile> m_file;
    std::span<const std::u16string_view> m_mayStay;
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
    // The file is committed only after the end tag has been written.
    return writer.writeImage(root) && output.commit();
}

std::shared_ptr<ShrStorage> ShrReadPortableImage(std::string_view image, ShrStorageForm form) {
    auto root = std::make_shared<ShrStorage>(form, u"Temp");
    return Reader(image).readImage(*root) ? root : nullptr;
}

std::shared_ptr<ShrStorage> ShrReadPortableFile(std::shared_ptr<const CVInputFile> file,
                                                std::span<const std::u16string_view> mayStay) {
    auto root = std::make_shared<ShrStorage>();
    // The window may end with this call: streams own copies of their bytes, or share the file
    // itself.
    ShrFileWindow window({file, 0, file->size});
    return Reader(file, window, mayStay).readImage(*root) ? root : nullptr;
}
