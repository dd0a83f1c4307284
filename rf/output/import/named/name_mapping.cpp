#include "rf/output/import/named/name_mapping.h"

#include "runtime/log.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/readings.h"
#include "runtime/text/region_words.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <unicode/unorm2.h>
#include <unordered_map>

namespace {

constexpr int kNone = -1, kSeveral = -2;

std::u16string keyOf(std::u16string_view name) {
    return shrFolded(ShrTrim(name));
}

using Index = std::unordered_map<std::u16string, int>;
using KeyOf = std::u16string (*)(std::u16string_view name);

// One for each rank of names, the best first.
std::vector<Index> indexesOf(std::span<const RFColumnNames> columns, KeyOf keyOf) {
    std::vector<Index> indexes;
    for (size_t column = 0; column < columns.size(); ++column)
        for (size_t rank = 0; rank < columns[column].size(); ++rank) {
            indexes.resize(std::max(indexes.size(), rank + 1));
            const auto [known, isNew] = indexes[rank].try_emplace(keyOf(columns[column][rank]), int(column));
            if (!isNew)
                known->second = kSeveral;
        }
    return indexes;
}

struct Match {
    int column = kNone;
    size_t rank = 0; // of the column's name
    enum Kind { exact, alike, withoutUnit } kind = exact;
};

Match find(const std::vector<Index>& indexes, const std::u16string& key, Match::Kind kind) {
    for (size_t rank = 0; rank < indexes.size() && !key.empty(); ++rank)
        if (const auto found = indexes[rank].find(key); found != indexes[rank].end())
            return {found->second, rank, kind};
    return {};
}

// Columns are mostly called in ASCII: "libelle", "lon".
std::u16string withoutMark(char16_t letter) {
    constexpr std::u16string_view kLetters = u"łøđæœð", kPlain = u"lodaod"; // have no mark of their own
    if (const size_t known = kLetters.find(letter); known != kLetters.npos)
        return {kPlain[known]};
    if (letter == u'þ')
        return u"th";
    UErrorCode error = U_ZERO_ERROR;
    char16_t parts[4];
    const int32_t count =
        unorm2_getDecomposition(unorm2_getNFDInstance(&error), letter, parts, int32_t(std::size(parts)), &error);
    return {count > 1 && letter < u'가' ? parts[0] : letter}; // the parts of a Korean syllable are letters
}

// "€", "EUR" or "zł". In small letters, "all" and "top" are no codes.
bool isCurrency(const std::u16string& word) {
    return shrReadNumberInAnyWay(u"1 " + word, ShrRegion()).currency == word &&
           (word == ShrUpper(word) || std::ranges::count(kShrCurrenciesAtHome, word, &ShrCurrencyAtHome::name) > 0);
}

// "Amount" of "Amount EUR" and "Amount in EUR", which is "en", "w" or "i" in other languages. But "ALL" is a word
// beside "Total NEW", and "Fr" a day beside "Hours Mo".
std::u16string_view withoutCurrency(std::u16string_view field, std::span<const std::u16string> fields) {
    constexpr size_t kLongestIn = 2, kLongestCode = 3;
    field = ShrTrim(field);
    const size_t end = field.rfind(u' ');
    if (end == field.npos || !isCurrency(std::u16string(field.substr(end + 1))))
        return u"";
    const std::u16string_view name = field.substr(0, end);
    const auto endsOtherwise = [&](const std::u16string& other) {
        return other != field && other.starts_with(name) && other.rfind(u' ') == end &&
               other.size() <= end + 1 + kLongestCode;
    };
    if (std::ranges::any_of(fields, endsOtherwise))
        return u"";
    const size_t in = name.rfind(u' ');
    return in != name.npos && name.size() <= in + 1 + kLongestIn ? name.substr(0, in) : name;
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
    constexpr std::u16string_view kSigns = u"_-.:@#/()[]'\u2019";
    std::u16string plain;
    for (const char16_t c : keyOf(name))
        if (!ShrIsBlank(c) && kSigns.find(c) == kSigns.npos)
            plain += withoutMark(c);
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
        if (beginsWord && rfPlainName(name.substr(at)) == end)
            return true;
    }
    return false;
}

namespace {

// Germans write "ue" for an "ü", others "u".
std::u16string alikeKeyOf(std::u16string_view name) {
    constexpr std::u16string_view kBeforeE = u"aou";
    std::u16string key;
    for (const char16_t c : rfPlainName(name))
        if (c != u'e' || key.empty() || kBeforeE.find(key.back()) == kBeforeE.npos)
            key += c;
    return key;
}

std::vector<Match> matchesOf(std::span<const std::u16string> names, std::span<const RFColumnNames> columns,
                             const RFIsOfNumbers& isOfNumbers) {
    const std::vector<Index> indexes = indexesOf(columns, keyOf), alikeIndexes = indexesOf(columns, alikeKeyOf);
    std::vector<Match> matches;
    for (const std::u16string& name : names) {
        Match& match = matches.emplace_back(find(indexes, keyOf(name), Match::exact));
        if (match.column == kNone)
            match = find(alikeIndexes, alikeKeyOf(name), Match::alike);
        if (match.column == kNone) // "Amount (EUR)", "Weight [kg]"
            match = find(alikeIndexes, alikeKeyOf(name.substr(0, name.find_first_of(u"(["))), Match::withoutUnit);
        if (match.column == kNone) {
            const Match priced = find(alikeIndexes, alikeKeyOf(withoutCurrency(name, names)), Match::withoutUnit);
            if (priced.column >= 0 && isOfNumbers(priced.column))
                match = priced;
        }
    }
    return matches;
}

} // namespace

std::vector<int> rfFindColumns(std::span<const std::u16string> names, std::span<const RFColumnNames> columns,
                               const RFIsOfNumbers& isOfNumbers) {
    const std::vector<Match> matches = matchesOf(names, columns, isOfNumbers);
    const auto rankOf = [](const Match& match) { return 2 * match.rank + (match.kind != Match::exact); };
    std::vector<size_t> bestRanks(columns.size(), SIZE_MAX);
    for (const Match& match : matches)
        if (match.column >= 0)
            bestRanks[size_t(match.column)] = std::min(bestRanks[size_t(match.column)], rankOf(match));
    // A name finds its column only when no other name fits it better: "city" is another field beside the "billing city"
    // that the select names, and so is "_id" beside "id".
    std::vector<int> numbers;
    for (const Match& match : matches)
        numbers.push_back(match.column >= 0 && rankOf(match) > bestRanks[size_t(match.column)] ? kNone : match.column);
    return numbers;
}

RFNameMapping rfMapByName(std::span<const std::u16string> fields, std::span<const RFColumnNames> columns,
                          const RFIsOfNumbers& isOfNumbers) {
    std::vector<std::u16string> known;
    std::vector<int> inOrder;
    for (size_t column = 0; column < columns.size(); ++column)
        if (!columns[column].empty()) {
            known.push_back(columns[column].front());
            inOrder.push_back(int(column));
        }
    if (std::ranges::equal(fields, known)) // our own file, also where a select gives one name to two columns
        return {.columns = std::move(inOrder)};
    RFNameMapping mapping;
    const std::vector<Match> matches = matchesOf(fields, columns, isOfNumbers);
    const auto refuse = [&](const std::u16string& why) {
        if (mapping.obstacle.empty())
            mapping.obstacle = why;
    };
    // A column takes the field that is called most like it, if there is one alone.
    for (size_t field = 0; field < fields.size(); ++field) {
        const Match& match = matches[field];
        const auto isRival = [&](const Match& other) {
            return &other != &match && other.column == match.column && other.kind <= match.kind;
        };
        const auto rival = std::ranges::find_if(matches, isRival);
        const bool isTaken = match.column >= 0 && rival == matches.end();
        mapping.columns.push_back(isTaken ? match.column : kNone);
        if (match.column == kSeveral)
            refuse(inQuotes(fields[field]) + u" fits several columns");
        else if (!isTaken && match.column >= 0 && match.kind == Match::exact)
            refuse(inQuotes(fields[field]) + u" and " + inQuotes(fields[size_t(rival - matches.begin())]) +
                   u" both fit the column " + columns[size_t(match.column)].front());
        if (!isTaken)
            mapping.strangers.push_back(fields[field]);
        else if (match.kind == Match::withoutUnit)
            mapping.guesses.push_back(fields[field]);
    }
    if (mapping.strangers.size() == fields.size())
        refuse(u"no name fits a column");
    if (!mapping.obstacle.empty())
        mapping.obstacle += u". The file has: " + rfListOfNames(fields) + u". The report has: " + rfListOfNames(known);
    return mapping;
}
