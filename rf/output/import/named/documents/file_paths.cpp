/*
 * Gives each path of names in a document a number, so that a second reading meets the same numbers
 * as the first. find() tries the places near the last match before it asks the map, and adds what
 * is not there. dropPrefixes() changes only the name that is shown; the key stays, and later
 * lookups go by it.
 */
#include "rf/output/import/named/documents/file_paths.h"

uint32_t RFFilePaths::find(uint32_t above, std::u16string_view name, bool isAttribute) {
    const bool isRoot = above == RFFilePath::kNone;
    // After a match at place 2, next is 3: a following name is expected there, the same one again
    // at 2, and the start of a new record at 0. When next is 0, next - 1 wraps round and fails the
    // size check.
    if (!isRoot) // most records have the names of the first, in its order
        for (const uint32_t place : {all[above].next, all[above].next - 1, 0U})
            if (place < all[above].below.size())
                if (const uint32_t path = all[above].below[place];
                    all[path].key == name && all[path].isAttribute == isAttribute) {
                    all[above].next = place + 1;
                    return path;
                }
    const auto [found, isNew] = m_numbers.try_emplace(keyOf(above, name, isAttribute), uint32_t(all.size()));
    const uint32_t path = found->second;
    if (isNew) {
        all.push_back({.name = std::u16string(name), .above = above, .isAttribute = isAttribute});
        if (!isRoot) {
            all[path].place = uint32_t(all[above].below.size());
            all[above].below.push_back(path);
        }
    }
    if (!isRoot)
        all[above].next = all[path].place + 1;
    return path;
}

bool RFFilePaths::has(uint32_t above, std::u16string_view name) const {
    return m_numbers.contains(keyOf(above, name, false)) || m_numbers.contains(keyOf(above, name, true));
}

bool RFFilePaths::isAround(uint32_t path, uint32_t other) const {
    while (other != RFFilePath::kNone && other != path)
        other = all[other].above;
    return other == path;
}

void RFFilePaths::dropPrefixes() {
    for (RFFilePath& path : all) {
        if (const size_t colon = path.key.find(u':'); colon != path.key.npos && path.isPrefixed)
            if (const std::u16string own = path.key.substr(colon + 1); !has(path.above, own))
                path.name = own;
        path.repeats |= path.name == u"Ntry"; // on some days a bank's statement has one entry alone
    }
}

std::u16string RFFilePaths::keyOf(uint32_t above, std::u16string_view name, bool isAttribute) {
    // The number takes two characters, 65538 becoming 1 and 2, and the sign a third, so no name
    // can be mistaken for a part of them.
    std::u16string key = {char16_t(above >> 16), char16_t(above), isAttribute ? u'@' : u'/'};
    return key.append(name);
}
