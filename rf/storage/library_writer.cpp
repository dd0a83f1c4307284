// Images as entries of libraries and as files of their own.
#include "platform/files.h"
#include "rf/storage/image/image.h"
#include "rf/storage/library.h"
#include "runtime/storage/bytes.h"
#include "runtime/storage/storage.h"
#include "runtime/text/text.h"

#include <atomic>
#include <ctime>
#include <filesystem>

namespace {

constexpr int kEntryFileVersion = 2200;

std::atomic<int32_t> lastLength = 0;
std::atomic<uint32_t> lastTime = 0;

bool saveWithEntry(ShrStorage& library, std::u16string_view file, std::u16string_view entry,
                   std::optional<std::string> image) {
    if (!image || entry.empty())
        return false;
    const auto old = rfLibraryFindEntry(library, entry);
    const std::u16string name = old ? old->name : rfLibraryEntryName(entry);
    library.createStream(name, std::move(*image));

    const auto times = library.findStorage(kLibraryTimes);
    std::string time;
    ShrAppend(time, uint32_t(std::time(nullptr)));
    (times ? *times : library.createStorage(kLibraryTimes)).createStream(name, std::move(time));
    return ShrSaveStorage(library, file);
}

// Blocks of 512 bytes, each with a tag, the offset of the next and how much of it is used.
std::string blocksOf(std::string_view content) {
    constexpr size_t kBlockSize = 512, kDataSize = 502;
    std::string blocks;
    while (!content.empty()) {
        const std::string_view data = content.substr(0, kDataSize);
        const size_t end = blocks.size() + kBlockSize;
        content.remove_prefix(data.size());
        blocks += "DAT*";
        ShrAppend(blocks, uint32_t(content.empty() ? 0 : end));
        ShrAppend(blocks, uint16_t(data.size()));
        blocks.append(data).resize(end);
    }
    return blocks;
}

} // namespace

bool rfLibraryWriteEntry(RFInstance& instance, std::u16string_view file, std::u16string_view entry) {
    const auto library = ShrOpenStorage(file);
    auto image = library ? rfImageSaveReport(instance, kImageVersion) : std::nullopt;
    const size_t length = image ? image->size() : 0;
    if (!image || !saveWithEntry(*library, file, entry, std::move(image)))
        return false;
    lastLength = int32_t(length);
    lastTime = uint32_t(std::time(nullptr));
    return true;
}

bool rfLibraryWriteNew(RFInstance& instance, std::u16string_view file, std::u16string_view entry) {
    ShrStorage library(ShrStorageForm::portable, u"Temp");
    return saveWithEntry(library, file, entry, rfImageSaveReport(instance, kEntryFileVersion));
}

bool rfEntryFileWrite(RFInstance& instance, std::u16string_view file) {
    const auto image = rfImageSaveReport(instance, kEntryFileVersion);
    if (!image)
        return false;
    std::error_code ignored; // writing the file will fail and report the reason
    std::filesystem::create_directories(std::filesystem::path(ShrToUtf8(file)).parent_path(), ignored);
    const std::string blocks = blocksOf(*image);
    return cvReplaceFile(file, std::as_bytes(std::span(blocks)));
}

RFWrittenEntry rfLastWrittenEntry() {
    return {lastLength, lastTime};
}
