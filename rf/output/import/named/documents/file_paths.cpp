#include "rf/output/import/named/documents/file_paths.h"

uint32_t RFFilePaths::find(uint32_t above, std::u16string_view name, bool isAttribute) {
    const auto [found, isNew] = m_numbers.try_emplace(keyOf(above, name, isAttribute), uint32_t(all.size()));
    if (!isNew)
        return found->second;
    RFFilePath path{.name = std::u16string(name), .above = above, .isAttribute = isAttribute};
    if (above != RFFilePath::kNone) {
        path.place = uint32_t(all[above].below.size());
        all[above].below.push_back(found->second);
    }
    all.push_back(std::move(path));
    return found->second;
}

uint32_t RFFilePaths::findNext(uint32_t above, uint32_t& next, std::u16string_view name, bool isAttribute) {
    const std::vector<uint32_t>& below = all[above].below;
    for (const uint32_t place : {next, next - 1})
        if (place < below.size() && all[below[place]].isAttribute == isAttribute && all[below[place]].key == name) {
            next = place + 1;
            return below[place];
        }
    const uint32_t path = find(above, name, isAttribute);
    next = all[path].place + 1;
    return path;
}

bool RFFilePaths::has(uint32_t above, std::u16string_view name) const {
    return m_numbers.contains(keyOf(above, name, false)) || m_numbers.contains(keyOf(above, name, true));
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
    std::u16string key = {char16_t(above >> 16), char16_t(above), isAttribute ? u'@' : u'/'};
    return key.append(name);
}
