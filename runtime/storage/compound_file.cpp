/*
 * Turns a storage into the bytes of a compound file and back through two functions looked up by
 * name in a module, whose object is made at the first need and then kept. The tests of names and
 * of the leading mark work without it.
 */
#include "runtime/module.h"
#include "runtime/storage/compound_module.h"

namespace {

constexpr size_t kLongestName = 31; // libgsf would cut longer ones without a word

const ShrModule& module() {
    static const ShrModule loaded("cvcompound");
    return loaded;
}

} // namespace

bool ShrIsCompoundName(std::u16string_view name) {
    return !name.empty() && name.size() <= kLongestName && name.find_first_of(u"/\\:!") == name.npos;
}

bool ShrIsCompoundImage(std::string_view image) {
    return image.starts_with("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
}

std::optional<std::string> ShrCompoundImage(const ShrStorage& root) {
    const auto write = module().entry<decltype(WriteCompoundFile)>("WriteCompoundFile");
    std::string image;
    return write && write(root, image) ? std::optional(std::move(image)) : std::nullopt;
}

std::shared_ptr<ShrStorage> ShrReadCompoundImage(std::string_view image) {
    const auto read = module().entry<decltype(ReadCompoundFile)>("ReadCompoundFile");
    // Stays null when the entry is not found, just as for an image that cannot be read.
    std::shared_ptr<ShrStorage> root;
    if (read)
        read(image, root);
    return root;
}
