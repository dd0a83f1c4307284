// The value columns of a crosstab come in groups: one for each combination of keys, with a column for each value.
// A definition keeps the keys as the texts "crosstabdata".
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

struct RFCrosstabKey {
    std::vector<std::u16string> texts; // outermost level first; never with a tab
    int closedLevels = 0;              // outer levels whose key changes behind this group

    int levelCount() const { return int(texts.size()); }
    // What totals name the key by at a level that counts from the innermost, from 1. With three levels or more that is
    // the texts from the outermost down to it, joined.
    std::u16string nameAt(int level) const;
    bool hasName(int level, std::u16string_view name) const;
    // The next group stands under the same heading at a level that counts from the outermost, from 0.
    bool goesOnAt(int level) const { return closedLevels < levelCount() - 1 - level; }

    bool operator==(const RFCrosstabKey&) const = default;
};
using RFCrosstabKeys = std::vector<RFCrosstabKey>;

// The literal by which a total takes the groups that stand under one heading with this one. Different keys may have one
// name (null and "", "1" "23" and "12" "3"); then a tab and the numbers of the groups follow it: "123~t4-6".
std::u16string rfCrosstabTotalLiteral(const RFCrosstabKeys&, size_t group, int level);
// Whether a total with the text of such a literal takes the group.
bool rfCrosstabTotalTakes(const RFCrosstabKeys&, size_t group, int level, std::u16string_view text);

// The one group of the templates: "@year" stands for every year.
RFCrosstabKey rfCrosstabPlaceholderKey(std::span<const std::u16string> columnExpressions);

std::vector<std::u16string> rfCrosstabWriteDataTexts(const RFCrosstabKeys&, int valueCount);
// Nothing when the texts do not describe so many groups. Where levels close is not told.
std::optional<RFCrosstabKeys> rfCrosstabReadDataTexts(std::span<const std::u16string> texts, int groupCount,
                                                      int valueCount);
