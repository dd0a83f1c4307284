#include "rf/output/import/named/documents/file_paths.h"

uint32_t RFFilePaths::find(uint32_t above, std::u16string_view name) {
    if (above != RFFilePath::kNone) { // most records have the names of the first one, in its order
        RFFilePath& around = all[above];
        for (const size_t place : {around.next, around.next + 1, size_t(0)})
            if (place < around.below.size() && all[around.below[place]].name == name) {
                around.next = place + 1;
                return around.below[place];
            }
    }
    m_key.assign({char16_t(above >> 16), char16_t(above)}).append(name);
    const auto [found, isNew] = m_numbers.try_emplace(m_key, uint32_t(all.size()));
    if (isNew && above != RFFilePath::kNone)
        all[above].below.push_back(found->second);
    if (isNew)
        all.push_back({.name = std::u16string(name), .above = above});
    return found->second;
}

bool RFFilePaths::has(uint32_t above, std::u16string_view name) const {
    return m_numbers.contains(std::u16string{char16_t(above >> 16), char16_t(above)}.append(name));
}
