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
    // The name of the key in totals. `level` counts from the innermost, from 1. With three or more levels, the name
    // joins the texts from the outermost level to this one.
    std::u16string nameAt(int level) const;
    bool hasName(int level, std::u16string_view name) const;
    // Whether the next group is under the same heading. `level` counts from the outermost, from 0.
    bool goesOnAt(int level) const { return closedLevels < levelCount() - 1 - level; }

    bool operator==(const RFCrosstabKey&) const = default;
};
using RFCrosstabKeys = std::vector<RFCrosstabKey>;

// The literal in a total over all groups under the same heading as this one. Different keys may have the same name
// (null and "", "1" "23" and "12" "3"). Then a tab and the numbers of the groups follow: "123~t4-6".
std::u16string rfCrosstabTotalLiteral(const RFCrosstabKeys&, size_t group, int level);
// Whether a total with the text of such a literal includes the group.
bool rfCrosstabTotalTakes(const RFCrosstabKeys&, size_t group, int level, std::u16string_view text);

// The one group of the templates: "@year" stands for every year.
RFCrosstabKey rfCrosstabPlaceholderKey(std::span<const std::u16string> columnExpressions);

std::vector<std::u16string> rfCrosstabWriteDataTexts(const RFCrosstabKeys&, int valueCount);
// Nothing when the texts do not describe that many groups. `closedLevels` is not set.
std::optional<RFCrosstabKeys> rfCrosstabReadDataTexts(std::span<const std::u16string> texts, int groupCount,
                                                      int valueCount);
