// What a PDF file gets after its pages were written: facts about the document, passwords and permissions, and the marks
// of the archive standards.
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

struct Archive {
    int part = 1;
    char conformance = 'b'; // a: with structure, b: looks the same for ever, u: b with text that can be searched
};

struct Finishing {
    std::u16string title, author, subject, keywords, creator;
    std::optional<std::u16string> masterPassword, userPassword;
    Restrictions restrictions;
    std::optional<Archive> archive;

    bool protects() const { return masterPassword || userPassword || restrictions != Restrictions(); }
    bool isNeeded() const { return protects() || archive || !author.empty() || !subject.empty() || !keywords.empty(); }
};

// Throws std::exception when the document is damaged.
std::vector<std::byte> finish(std::span<const std::byte> document, const Finishing& finishing);

} // namespace pdf
