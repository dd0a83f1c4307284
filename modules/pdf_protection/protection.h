// Passwords and permissions of a PDF document.
#pragma once

#include "runtime/flags.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace pdf {

// What readers may not do without the master password.
enum class Restriction : std::int32_t {
    print = 1 << 0,
    printWell = 1 << 1,
    modify = 1 << 2,
    assemble = 1 << 3,
    annotate = 1 << 4,
    fillForms = 1 << 5,
    copy = 1 << 6,
    readAloud = 1 << 7,
    plainMetadata = 1 << 8, // no restriction: searchers may read the facts about the document
};
using Restrictions = RFFlags<Restriction>;

struct Protection {
    std::optional<std::u16string> masterPassword, userPassword;
    Restrictions restrictions;

    bool isWanted() const { return masterPassword || userPassword || restrictions != Restrictions(); }
};

// The module's one entry point, "ProtectDocument". The result is empty when it failed.
using Protect = void(std::span<const std::byte> document, const Protection& protection, std::vector<std::byte>& result);

} // namespace pdf
