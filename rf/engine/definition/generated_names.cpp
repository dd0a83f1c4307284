/*
 * Turns what is known of a column into a name for a definition: baseName picks the raw name, the
 * suffixes for heading and row follow, and sanitized settles length and characters last.
 * rfGenUniqueName only lowers and cuts its base, so the caller must bring one of fitting
 * characters.
 */
#include "rf/engine/definition/generated_names.h"

#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr size_t kLongestName = 390;

std::u16string numbered(std::u16string_view base, int number) {
    constexpr size_t kDigits = 4;
    // 7 becomes "0007" and 12345 stays whole, as the minimum keeps the subtraction from passing
    // below zero.
    std::u16string digits = ShrIntegerText(number);
    return std::u16string(base) + std::u16string(kDigits - std::min(digits.size(), kDigits), u'0') + digits;
}

std::u16string baseName(const RFNameSource& source) {
    if (source.isComputed)
        return numbered(u"compute_", source.number);
    if (source.name.empty())
        return numbered(u"column_", source.number);
    // Behind a point at the very end nothing would be left, so such a name is taken whole.
    const bool isWhole = source.isWhole || source.name.ends_with(u'.');
    std::u16string_view column = source.name.substr(isWhole ? 0 : source.name.rfind(u'.') + 1);
    if (!source.isQualified || source.table.empty())
        return std::u16string(column);
    return std::u16string(source.table) + u"_" + std::u16string(column);
}

std::u16string sanitized(std::u16string name) {
    name.resize(std::min(name.size(), kLongestName - 1));
    if (!name.empty() && !ShrIsAlphabetic(name[0]))
        name[0] = u'c';
    // This comes after the first letter is settled: "1olumn" has just become "column" and needs
    // the suffix, too.
    if (ShrEqualsIgnoringCase(name, u"column"))
        name += u"_c";
    for (char16_t& c : name) {
        if (!ShrIsAlphabetic(c) && !ShrIsDigit(c) && c != u'$')
            c = u'_';
    }
    return ShrLower(name);
}

} // namespace

std::u16string rfGenTableName(const RFNameSource& source) {
    std::u16string name = baseName(source);
    if (source.isHeading)
        name += u"_t";
    if (source.rowCount != 1 && source.row >= 0)
        name += u"_" + ShrIntegerText(int64_t(source.row) + 1);
    return sanitized(std::move(name));
}

std::u16string rfGenUniqueName(std::u16string_view base, bool isHeading,
                               const std::function<bool(std::u16string_view)>& isTaken) {
    for (int number = 1;; number++) {
        // For a heading, "_1_t" leaves 386 characters to the base.
        std::u16string suffix = u"_" + ShrIntegerText(number) + (isHeading ? u"_t" : u"");
        // A long base gives way to its number.
        std::u16string name = ShrLower(base.substr(0, kLongestName - suffix.size())) + suffix;
        if (!isTaken(name))
            return name;
    }
}
