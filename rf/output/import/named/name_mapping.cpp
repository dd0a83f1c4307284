#include "rf/output/import/named/name_mapping.h"

#include "runtime/log.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <unicode/unorm2.h>
#include <unordered_map>

namespace {

constexpr int kNone = -1, kSeveral = -2;

// Headings stand in several lines on a page.
std::u16string keyOf(std::u16string_view name) {
    const std::u16string line = ShrOnOneLine(name);
    std::u16string key;
    for (const char16_t c : ShrTrim(line))
        if (!ShrIsBlank(c))
            key += c;
        else if (!key.ends_with(u' '))
            key += u' ';
    return shrFolded(key);
}

using Index = std::unordered_map<std::u16string, int>;
using KeyOf = std::u16string (*)(std::u16string_view name);

// One for each rank of names, the best first.
std::vector<Index> indexesOf(std::span<const RFColumnNames> columns, KeyOf keyOf) {
    std::vector<Index> indexes;
    for (size_t column = 0; column < columns.size(); ++column)
        for (size_t rank = 0; rank < columns[column].size(); ++rank) {
            indexes.resize(std::max(indexes.size(), rank + 1));
            const std::u16string key = keyOf(columns[column][rank]);
            if (const auto [known, isNew] = indexes[rank].try_emplace(key, int(column)); !isNew && !key.empty())
                known->second = kSeveral;
        }
    return indexes;
}

struct Found {
    int column = kNone;
    size_t rank = 0;
};

Found find(const std::vector<Index>& indexes, const std::u16string& key) {
    for (size_t rank = 0; rank < indexes.size() && !key.empty(); ++rank)
        if (const auto found = indexes[rank].find(key); found != indexes[rank].end())
            return {found->second, rank};
    return {};
}

// Columns are mostly called in ASCII: "libelle", "empfaenger".
std::u16string withoutMarks(char16_t letter) {
    constexpr std::pair<char16_t, std::u16string_view> kGerman[] = {
        {u'\u00E4', u"ae"}, {u'\u00F6', u"oe"}, {u'\u00FC', u"ue"}, {u'\u00DF', u"ss"}};
    for (const auto& [other, letters] : kGerman)
        if (letter == other)
            return std::u16string(letters);
    UErrorCode error = U_ZERO_ERROR;
    char16_t parts[4];
    const UNormalizer2* const normalizer = letter < 0x80 ? nullptr : unorm2_getNFDInstance(&error);
    const bool hasMark = normalizer && unorm2_getDecomposition(normalizer, letter, parts, std::size(parts), &error) > 1;
    return std::u16string(1, hasMark && U_SUCCESS(error) ? parts[0] : letter);
}

// Germans write "ue" for an "ü", others "u".
std::u16string alikeKeyOf(std::u16string_view name) {
    std::u16string key;
    for (const char16_t c : rfPlainName(name))
        if (c != u'e' || key.empty() || std::u16string_view(u"aou").find(key.back()) == std::u16string_view::npos)
            key += c;
    return key;
}

// "Amount" of "Amount (EUR)". Empty without such an end.
std::u16string_view withoutUnit(std::u16string_view field) {
    const std::u16string_view name = ShrTrim(field);
    return name.ends_with(u')') ? ShrTrim(name.substr(0, std::min(name.rfind(u'('), name.size()))) : u"";
}

std::u16string inQuotes(std::u16string_view name) {
    return u"\"" + ShrOnOneLine(name) + u"\"";
}

} // namespace

std::u16string rfListOfNames(std::span<const std::u16string> names) {
    constexpr size_t kMostNames = 40, kLongestName = 60;
    std::u16string list;
    for (const std::u16string& name : names.first(std::min(names.size(), kMostNames)))
        list += (list.empty() ? u"" : u", ") + ShrOnOneLine(name.empty() ? u"(no name)" : name.substr(0, kLongestName));
    return names.size() > kMostNames ? list + u" ..." : list;
}

std::u16string rfPlainName(std::u16string_view name) {
    std::u16string plain;
    for (const char16_t c : keyOf(name))
        if (std::u16string_view(u" _-.:@#").find(c) == std::u16string_view::npos)
            plain += withoutMarks(c);
    return plain;
}

std::vector<std::u16string> rfSingularsOf(const std::u16string& list) {
    constexpr size_t kShortest = 3, kLongestEnding = 2;
    std::vector<std::u16string> singulars = {list};
    if (list.ends_with(u"ies"))
        singulars.push_back(list.substr(0, list.size() - 3) + u'y');
    for (size_t length = list.size(); length > kShortest && list.size() - length < kLongestEnding;)
        singulars.push_back(list.substr(0, --length));
    return singulars;
}

bool rfEndsWithWord(std::u16string_view name, std::u16string_view word) {
    const std::u16string end = rfPlainName(word);
    for (size_t at = 1; at < name.size(); ++at) {
        const bool beginsWord = !ShrIsAlphabetic(name[at - 1]) || (name[at] >= u'A' && name[at] <= u'Z');
        if (beginsWord && ShrIsAlphabetic(name[at]) && rfPlainName(name.substr(at)) == end)
            return true;
    }
    return false;
}

std::vector<int> rfFindColumns(std::span<const std::u16string> names, std::span<const RFColumnNames> columns) {
    const std::vector<Index> indexes = indexesOf(columns, keyOf), plainIndexes = indexesOf(columns, alikeKeyOf);
    std::vector<Found> found;
    std::vector<size_t> bestRanks(columns.size(), SIZE_MAX);
    for (const std::u16string& name : names) {
        Found& column = found.emplace_back(find(indexes, keyOf(name)));
        column.rank *= 2;
        for (const std::u16string_view alike : {std::u16string_view(name), withoutUnit(name)})
            if (column.column == kNone)
                if (const Found other = find(plainIndexes, alikeKeyOf(alike)); other.column >= 0)
                    column = {other.column, 2 * other.rank + 1};
        if (column.column >= 0)
            bestRanks[size_t(column.column)] = std::min(bestRanks[size_t(column.column)], column.rank);
    }
    // Where a select calls the city "billing city", no other one is meant, and beside an "id" no "_id".
    std::vector<int> numbers;
    for (const auto& [column, rank] : found)
        numbers.push_back(column >= 0 && rank > bestRanks[size_t(column)] ? kNone : column);
    return numbers;
}

RFNameMapping rfMapByName(std::span<const std::u16string> fields, std::span<const RFColumnNames> columns) {
    const std::vector<Index> indexes = indexesOf(columns, keyOf);
    std::vector<std::u16string> known;
    for (const RFColumnNames& names : columns)
        if (!names.empty())
            known.push_back(names.front());

    RFNameMapping mapping;
    if (std::ranges::equal(fields, known)) { // our own file, also where a select gives one name to two columns
        for (size_t column = 0; column < columns.size(); ++column)
            if (!columns[column].empty())
                mapping.columns.push_back(int(column));
        return mapping;
    }
    std::vector<int> takenBy(columns.size(), kNone); // fields
    const auto refuse = [&](const std::u16string& why) {
        if (mapping.obstacle.empty())
            mapping.obstacle = why;
    };
    for (size_t field = 0; field < fields.size(); ++field) {
        const int column = find(indexes, keyOf(fields[field])).column;
        mapping.columns.push_back(column);
        if (column == kNone)
            mapping.strangers.push_back(fields[field]);
        else if (column == kSeveral)
            refuse(inQuotes(fields[field]) + u" fits several columns");
        else if (int& other = takenBy[size_t(column)]; other == kNone)
            other = int(field);
        else
            refuse(inQuotes(fields[size_t(other)]) + u" and " + inQuotes(fields[field]) + u" both fit the column " +
                   columns[size_t(column)].front());
    }
    const std::vector<Index> plainIndexes = indexesOf(columns, alikeKeyOf);
    for (const bool isGuess : {false, true})
        for (size_t field = 0; field < fields.size(); ++field) {
            const auto plain = [&](std::u16string_view name) { return alikeKeyOf(isGuess ? withoutUnit(name) : name); };
            const std::u16string key = plain(fields[field]);
            const int column = mapping.columns[field] == kNone ? find(plainIndexes, key).column : kNone;
            const auto isAlike = [&](const std::u16string& other) { return plain(other) == key; };
            if (column < 0 || takenBy[size_t(column)] != kNone || std::ranges::count_if(fields, isAlike) > 1)
                continue;
            mapping.columns[field] = column;
            takenBy[size_t(column)] = int(field);
            if (isGuess)
                mapping.guesses.push_back(fields[field]);
            std::erase(mapping.strangers, fields[field]);
        }
    if (mapping.strangers.size() == fields.size())
        refuse(u"no name fits a column");
    if (mapping.obstacle.empty())
        return mapping;
    mapping.obstacle += u". The file has: " + rfListOfNames(fields) + u". The report has: " + rfListOfNames(known);
    std::vector<std::u16string> left;
    for (size_t column = 0; column < columns.size(); ++column)
        if (!columns[column].empty() && takenBy[column] == kNone)
            left.push_back(columns[column].front());
    if (!left.empty() && left.size() < known.size())
        mapping.obstacle += u". No field fits: " + rfListOfNames(left);
    return mapping;
}
