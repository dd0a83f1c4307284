/*
 * Names the column groups of a crosstab for its totals, and turns the groups' keys into
 * tab-separated texts and back. Text 0 holds the innermost key of each column. Each further text
 * goes one level outward and holds keys with the number of columns they span. In the same way, a
 * total's literal is written by one function and tested against a group by another, so each pair
 * must be changed together.
 */
#include "rf/crosstab/column_keys.h"

#include "rf/crosstab/lists.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int kLevelsWithPaths = 3;

std::vector<std::u16string_view> piecesOf(std::u16string_view text) {
    std::vector<std::u16string_view> pieces;
    // The `<=` keeps an empty last piece: "a" with a tab behind it gives "a" and "", and an empty
    // text gives one empty piece.
    for (size_t start = 0; start <= text.size(); start += pieces.back().size() + 1)
        pieces.push_back(text.substr(start, text.find(u'\t', start) - start));
    return pieces;
}

std::optional<size_t> countOf(std::u16string_view digits) {
    const std::optional<RFValue> number = RFValue::parse(digits, RFValueType::longInteger);
    if (!number || number->isNull() || number->view().longInteger < 0)
        return std::nullopt;
    return size_t(number->view().longInteger);
}

// Reads keys with their number of columns, such as "1990 4" and "1991 2", and returns one key for each column.
std::optional<std::vector<std::u16string_view>> spreadOverColumns(std::u16string_view text, size_t columnCount) {
    std::vector<std::u16string_view> keys;
    for (const std::u16string_view piece : piecesOf(text)) {
        // The last blank counts, because keys may contain blanks themselves: "New York 4" is the
        // key "New York" over 4 columns.
        const size_t blank = piece.rfind(u' ');
        if (blank == piece.npos)
            continue;
        const std::optional<size_t> span = countOf(piece.substr(blank + 1));
        // Keeps the list from growing beyond the columns there are. With 6 columns and 4 filled, a
        // span of 3 fails.
        if (!span || *span > columnCount - keys.size())
            return std::nullopt;
        keys.insert(keys.end(), *span, piece.substr(0, blank));
    }
    return keys;
}

} // namespace

// `level` must be at least 1. For the texts "1990", "Q1", "Jan", level 2 gives `last` = 1 and the
// name "1990Q1". With only "1990" and "Q1", level 1 starts at `last` and gives "Q1" alone.
std::u16string RFCrosstabKey::nameAt(int level) const {
    std::u16string name;
    const int last = levelCount() - level;
    for (int i = levelCount() < kLevelsWithPaths ? last : 0; i >= 0 && i <= last; ++i)
        name += texts[size_t(i)];
    return name;
}

bool RFCrosstabKey::hasName(int level, std::u16string_view name) const {
    if (levelCount() < kLevelsWithPaths)
        return level >= 1 && level <= levelCount() && texts[size_t(levelCount() - level)] == name;
    // Takes the joined texts off the front of the name one by one. It matches only if nothing is
    // left over at the end.
    for (int i = 0; level >= 1 && i <= levelCount() - level; ++i) {
        if (!name.starts_with(texts[size_t(i)]))
            return false;
        name.remove_prefix(texts[size_t(i)].size());
    }
    return level >= 1 && name.empty();
}

std::u16string rfCrosstabTotalLiteral(const RFCrosstabKeys& keys, size_t group, int level) {
    const std::u16string name = keys[group].nameAt(level);
    // Turns the level counted from the innermost into one counted from the outermost. At level 2,
    // a group goes on if its `closedLevels` is 0. At level 1 none does, so the run is the group
    // itself.
    const auto goesOn = [&](size_t at) { return keys[at].goesOnAt(keys[at].levelCount() - level); };
    size_t first = group, last = group;
    while (first > 0 && goesOn(first - 1))
        --first;
    while (last + 1 < keys.size() && goesOn(last))
        ++last;
    // A total over an innermost key takes all groups with this key, under whatever outer keys they stand.
    const auto named = std::ranges::count_if(keys, [&](const RFCrosstabKey& key) { return key.hasName(level, name); });
    // More groups with this name than the run holds means that the name alone would take in
    // others. The numbers are then added, counted from 1: places 3 to 5 become 4-6. The "~t" is
    // appended after the escaping, which must not change it.
    const bool isShared = level > 1 && size_t(named) > last - first + 1;
    return u'"' + rfSyntaxEscapeText(name) +
           (isShared ? u"~t" + ShrIntegerText(int64_t(first + 1)) + u'-' + ShrIntegerText(int64_t(last + 1)) : u"") +
           u'"';
}

bool rfCrosstabTotalTakes(const RFCrosstabKeys& keys, size_t group, int level, std::u16string_view text) {
    const size_t tab = text.find(u'\t');
    if (!keys[group].hasName(level, text.substr(0, tab)))
        return false;
    // Without numbers, the name alone decides.
    if (tab == text.npos)
        return true;
    const size_t dash = text.find(u'-', tab);
    const auto first = countOf(text.substr(tab + 1, dash - tab - 1));
    const auto last = dash == text.npos ? std::nullopt : countOf(text.substr(dash + 1));
    // The group at place 3 is number 4, so it belongs to "4-6". Without a dash or with an
    // unreadable number, the total doesn't take the group.
    return first && last && *first <= group + 1 && group + 1 <= *last;
}

RFCrosstabKey rfCrosstabPlaceholderKey(std::span<const std::u16string> columnExpressions) {
    // Every outer level ends behind this group, since no other follows.
    RFCrosstabKey key{.closedLevels = int(columnExpressions.size()) - 1};
    for (const std::u16string& expression : columnExpressions) {
        const bool isWord =
            rfCrosstabIsPlainName(expression) && expression.find_first_of(u" \t\r\n") == expression.npos;
        key.texts.push_back(isWord ? u"@" + expression : u"@col");
    }
    return key;
}

// Needs at least one key, each with the same number of texts, and at least one value. For two
// values and the keys 1990/Q1/Jan, 1990/Q1/Feb and 1990/Q2/Apr, text 1 becomes "Q1 4" and "Q2 2".
std::vector<std::u16string> rfCrosstabWriteDataTexts(const RFCrosstabKeys& keys, int valueCount) {
    std::vector<std::u16string> texts(keys.front().texts.size());
    for (const RFCrosstabKey& key : keys)
        for (int value = 0; value < valueCount; ++value)
            texts[0] += key.texts.back() + u'\t';
    for (size_t text = 1; text < texts.size(); ++text) {
        int span = 0;
        for (const RFCrosstabKey& key : keys) {
            span += valueCount;
            // From text 2 on, a span already ends where the key one level further in changes. In
            // the example above, 1990 is written as "1990 4" and "1990 2", which reads back the
            // same as one span of 6.
            if (key.closedLevels >= std::max(int(text) - 1, 1) || &key == &keys.back())
                texts[text] +=
                    key.texts[texts.size() - 1 - text] + u' ' + ShrIntegerText(std::exchange(span, 0)) + u'\t';
        }
    }
    for (std::u16string& text : texts)
        text.pop_back();
    return texts;
}

std::optional<RFCrosstabKeys> rfCrosstabReadDataTexts(std::span<const std::u16string> texts, int groupCount,
                                                      int valueCount) {
    const size_t columnCount = size_t(groupCount) * size_t(valueCount);
    RFCrosstabKeys keys(size_t(groupCount), {std::vector<std::u16string>(texts.size())});
    for (size_t text = 0; text < texts.size(); ++text) {
        const auto byColumn = text == 0 ? piecesOf(texts[0]) : spreadOverColumns(texts[text], columnCount);
        if (!byColumn || byColumn->size() < columnCount)
            return std::nullopt;
        // All columns of a group share its key, so the first one is enough. With two values, group
        // 2 reads column 4.
        for (size_t group = 0; group < keys.size(); ++group)
            keys[group].texts[texts.size() - 1 - text] = (*byColumn)[group * size_t(valueCount)];
    }
    return texts.empty() ? std::nullopt : std::optional(std::move(keys));
}
