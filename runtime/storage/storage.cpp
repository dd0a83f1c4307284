/*
 * Builds and copies storage trees, and chooses between the two file forms. Opening goes by the
 * first eight bytes of the file: a portable one is read through a window, a compound one whole.
 * Saving goes by the form of the root.
 */
#include "runtime/storage/storage.h"

#include "platform/files.h"
#include "runtime/text/text.h"

std::u16string ShrStorage::keyOf(std::u16string_view elementName) const {
    // In the compound form "Data" and "DATA" share one key, while the element keeps the name as it
    // was given.
    return form == ShrStorageForm::compound ? ShrUpper(elementName) : std::u16string(elementName);
}

ShrStream& ShrStorage::createStream(std::u16string_view streamName, std::string bytes) {
    auto stream = std::make_shared<ShrStream>(ShrStream{std::u16string(streamName), std::move(bytes)});
    return m_streams.replace(keyOf(streamName), std::move(stream));
}

ShrStorage& ShrStorage::createStorage(std::u16string_view storageName) {
    // A child takes the form of its parent, so one rule for names holds in the whole tree.
    return m_storages.replace(keyOf(storageName), std::make_shared<ShrStorage>(form, storageName));
}

void ShrStorage::copyTo(ShrStorage& target) const {
    for (const auto& stream : m_streams)
        target.createStream(stream->name, stream->bytes);
    // A storage of the same name in the target is replaced, not merged.
    for (const auto& storage : m_storages)
        storage->copyTo(target.createStorage(storage->name));
}

namespace {

std::shared_ptr<ShrStorage> readStorage(std::u16string_view file, std::span<const std::u16string_view> mayStay) {
    std::string start(8, '\0');
    if (const auto input = CVInputFile::open(file); input && input->read(0, start) && !ShrIsCompoundImage(start))
        return ShrReadPortableFile(input, mayStay);
    // Compound files come here, and files whose start could not be read; `mayStay` has no effect
    // on them.
    const auto image = cvReadFile(file);
    if (!image)
        return nullptr;
    return ShrIsCompoundImage(*image) ? ShrReadCompoundImage(*image) : ShrReadPortableImage(*image);
}

} // namespace

std::shared_ptr<ShrStorage> ShrOpenStorage(std::u16string_view file, std::span<const std::u16string_view> mayStay) {
    auto root = readStorage(file, mayStay);
    if (root)
        root->name = file;
    return root;
}

bool ShrSaveStorage(const ShrStorage& root, std::u16string_view file) {
    if (root.form != ShrStorageForm::compound)
        return ShrSavePortableFile(root, file);
    // The image is complete before the file is touched, so a name that does not fit leaves the old
    // file alone.
    const auto image = ShrCompoundImage(root);
    return image && cvReplaceFile(file, std::as_bytes(std::span(*image)));
}
