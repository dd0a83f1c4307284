/*
 * Matches the headings of a file with the names that each column answers to. Names are reduced to
 * keys, first by case and blanks alone, then without signs, marks and units, and looked up in one
 * index for each rank of names. matchesOf does this for both entry points: rfMapByName then gives
 * a column one field at most or states an obstacle, while rfFindColumns lets names that fit a
 * column equally well share it. The other functions compare single words and write lists for
 * messages.
 */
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

// Both are below 0, so a test for column >= 0 finds the certain ones. They must differ, as
// kSeveral ends the search for looser matches and kNone does not.
constexpr int kNone = -1, kSeveral = -2;

// Headings stand in several lines on a page.
std::u16string keyOf(std::u16string_view name) {
    // A run of blanks shrinks to one space, so "Order   No" and "order no" get the same key.
    std::u16string key;
    for (const char16_t c : ShrTrim(name))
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
    // A key that two columns share at one rank becomes kSeveral, so neither gets the field by
    // luck. At different ranks both columns keep it, and find meets the better rank first.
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

// The kinds stand from best to worst, and rfMapByName compares them by that order: a new one must
// go where it belongs.
struct Match {
    int column = kNone;
    size_t rank = 0; // of the column's name
    enum Kind { exact, alike, withoutUnit } kind = exact;
};

// The first rank that knows the key decides, even if it holds kSeveral. An empty key finds
// nothing, so callers can pass on the empty result of withoutBrackets or withoutCurrency.
Match find(const std::vector<Index>& indexes, const std::u16string& key, Match::Kind kind) {
    for (size_t rank = 0; rank < indexes.size() && !key.empty(); ++rank)
        if (const auto found = indexes[rank].find(key); found != indexes[rank].end())
            return {found->second, rank, kind};
    return {};
}

// Columns are mostly called in ASCII: "libelle", "empfaenger".
std::u16string withoutMarks(char16_t letter) {
    constexpr std::pair<char16_t, std::u16string_view> kLetters[] = {
        {u'\u00E4', u"ae"}, {u'\u00F6', u"oe"}, {u'\u00FC', u"ue"}, // German
        {u'\u0142', u"l"},  {u'\u00F8', u"o"},  {u'\u0111', u"d"},  // have no mark of their own
        {u'\u00E6', u"ae"}, {u'\u0153', u"oe"}, {u'\u00F0', u"d"},  {u'\u00FE', u"th"}, {u'\u0127', u"h"}};
    for (const auto& [other, letters] : kLetters)
        if (letter == other)
            return std::u16string(letters);
    UErrorCode error = U_ZERO_ERROR;
    char16_t parts[4];
    const bool isAlone = letter < 0x80 || letter >= u'가'; // the parts of a Korean syllable are letters
    const UNormalizer2* const normalizer = isAlone ? nullptr : unorm2_getNFDInstance(&error);
    // More than one part means a letter with marks: "é" gives "e" and an accent, and parts[0]
    // alone stays. On an error the letter is returned as it was.
    const bool hasMark = normalizer && unorm2_getDecomposition(normalizer, letter, parts, std::size(parts), &error) > 1;
    return std::u16string(1, hasMark && U_SUCCESS(error) ? parts[0] : letter);
}

// "Amount" of "Amount (EUR)". Empty without such an end.
std::u16string_view withoutBrackets(std::u16string_view field) {
    const std::u16string_view name = ShrTrim(field);
    // A ")" without a "(" leaves the name whole: rfind gives npos, which min cuts to the size of
    // the name.
    return name.ends_with(u')') ? ShrTrim(name.substr(0, std::min(name.rfind(u'('), name.size()))) : u"";
}

// "€", "EUR" or "zł". In small letters, "all" and "top" are no codes.
bool isCurrency(const std::u16string& word) {
    // The number reader must take the whole word for the currency of "1 word". A word that
    // capitals would change counts only if kShrCurrenciesAtHome has it.
    return shrReadNumberInAnyWay(u"1 " + word, ShrRegion()).currency == word &&
           (word == ShrUpper(word) || std::ranges::count(kShrCurrenciesAtHome, word, &ShrCurrencyAtHome::name) > 0);
}

struct Ending {
    std::u16string_view before, word;
};
// "Amount [EUR]" gives "Amount" and "EUR", with the gaps cut from both. For a single word, before
// is empty: find_last_of gives npos, and npos + 1 is 0.
Ending endingOf(std::u16string_view name) {
    constexpr std::u16string_view kGaps = u" /[]";
    name = name.substr(0, name.find_last_not_of(kGaps) + 1);
    const size_t begin = name.find_last_of(kGaps) + 1;
    const std::u16string_view before = name.substr(0, begin);
    return {before.substr(0, before.find_last_not_of(kGaps) + 1), name.substr(begin)};
}

// "Amount" of "Amount EUR", "Amount [EUR]" and "Amount in EUR", which is "en", "w" or "i" in other languages. But "ALL"
// is a word beside "Total NEW", and "Fr" a day beside "Hours Mo".
std::u16string_view withoutCurrency(std::u16string_view field, std::span<const std::u16string> fields) {
    constexpr size_t kLongestCode = 3, kLongestIn = 2;
    const auto [name, unit] = endingOf(field);
    // The same beginning with another short word makes a series, as "Hours Mo" beside "Hours Fr".
    // It also keeps "Amount EUR" and "Amount USD" apart, so that neither is taken for the plain
    // amount.
    const auto endsOtherwise = [&](const std::u16string& other) {
        const auto [before, word] = endingOf(other);
        return before == name && word != unit && word.size() <= kLongestCode;
    };
    if (name.empty() || !isCurrency(std::u16string(unit)) || std::ranges::any_of(fields, endsOtherwise))
        return u"";
    // Of "Amount in EUR", rest is "Amount" and in is "in". Of "Net pay EUR", "pay" has more than
    // two letters, so "Net pay" stays whole.
    const auto [rest, in] = endingOf(name);
    return in.size() <= kLongestIn && !rest.empty() ? rest : name;
}

std::u16string inQuotes(std::u16string_view name) {
    return u"\"" + ShrOnOneLine(name) + u"\"";
}

} // namespace

std::u16string rfListOfNames(std::span<const std::u16string> names) {
    constexpr size_t kMostNames = 40, kLongestName = 60;
    std::u16string list;
    for (const std::u16string& name : names.first(std::min(names.size(), kMostNames)))
        list += (list.empty() ? u"" : u", ") +
                ShrOnOneLine(name.empty() ? kRFNoName : std::u16string_view(name).substr(0, kLongestName));
    return names.size() > kMostNames ? list + u" ..." : list;
}

// "Order-No. (2)" becomes "orderno2". A name of signs alone becomes empty, which find matches with
// nothing.
std::u16string rfPlainName(std::u16string_view name) {
    std::u16string plain;
    for (const char16_t c : keyOf(name))
        if (std::u16string_view(u" _-.:@#/()[]'\u2019?*").find(c) == std::u16string_view::npos)
            plain += withoutMarks(c);
    return plain;
}

// Drops an "e" after a, o or u: "Tür" and "Tuer" are both "tuer" as plain names, and "tur" here.
// Names of fields and of columns must both pass through it, since "value" becomes "valu".
std::u16string rfAlikeName(std::u16string_view name) {
    std::u16string key;
    for (const char16_t c : rfPlainName(name))
        if (c != u'e' || key.empty() || std::u16string_view(u"aou").find(key.back()) == std::u16string_view::npos)
            key += c;
    return key;
}

// "orders" adds "order" and "orde"; "entries" adds "entry" before its shortened forms. The loop
// cuts two letters at most and leaves at least three. The later ones are rough guesses, so the
// order matters.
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
    // Starting at 1 asks for something before the word: "id" alone does not end with "id". A
    // capital begins a word as well, so "orderId" does.
    for (size_t at = 1; at < name.size(); ++at) {
        const bool beginsWord = !ShrIsAlphabetic(name[at - 1]) || (name[at] >= u'A' && name[at] <= u'Z');
        if (beginsWord && ShrIsAlphabetic(name[at]) && rfPlainName(name.substr(at)) == end)
            return true;
    }
    return false;
}

bool rfBeginsWithWord(std::u16string_view name, std::u16string_view word) {
    const std::u16string begin = rfPlainName(word);
    // The name must go on behind the word with something other than a letter, so neither "price"
    // nor "prices" begins with "price" here.
    for (size_t end = 1; end < name.size(); ++end)
        if (!ShrIsAlphabetic(name[end]) && ShrIsAlphabetic(name[end - 1]) && rfPlainName(name.substr(0, end)) == begin)
            return true;
    return false;
}

namespace {

std::vector<Match> matchesOf(std::span<const std::u16string> names, std::span<const RFColumnNames> columns,
                             const RFIsOfNumbers& isOfNumbers) {
    const std::vector<Index> indexes = indexesOf(columns, keyOf), plainIndexes = indexesOf(columns, rfAlikeName);
    std::vector<Match> matches;
    for (const std::u16string& name : names) {
        // Keys are tried from strict to loose, a looser one only while the column is kNone. An
        // exact name of several columns stays kSeveral, but a loose key that is ambiguous counts
        // as no match.
        Match& match = matches.emplace_back(find(indexes, keyOf(name), Match::exact));
        for (const auto& [alike, kind] :
             {std::pair(std::u16string_view(name), Match::alike), std::pair(withoutBrackets(name), Match::withoutUnit)})
            if (match.column == kNone)
                if (const Match other = find(plainIndexes, rfAlikeName(alike), kind); other.column >= 0)
                    match = other;
        if (match.column == kNone && isOfNumbers) {
            const Match priced = find(plainIndexes, rfAlikeName(withoutCurrency(name, names)), Match::withoutUnit);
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
    // Lower is better, and the rank counts before the kind: 0 for an exact first name, 1 for a
    // looser form of it, 2 for an exact second name.
    const auto rankOf = [](const Match& match) { return 2 * match.rank + (match.kind != Match::exact); };
    std::vector<size_t> bestRanks(columns.size(), SIZE_MAX);
    for (const Match& match : matches)
        if (match.column >= 0)
            bestRanks[size_t(match.column)] = std::min(bestRanks[size_t(match.column)], rankOf(match));
    // A name finds its column only when no other name fits it better: "city" is another field beside the "billing city"
    // that the select names, and so is "_id" beside "id".
    std::vector<int> numbers;
    // Names that tie for the best both keep the column. kSeveral passes through unchanged.
    for (const Match& match : matches)
        numbers.push_back(match.column >= 0 && rankOf(match) > bestRanks[size_t(match.column)] ? kNone : match.column);
    return numbers;
}

RFNameMapping rfMapByName(std::span<const std::u16string> fields, std::span<const RFColumnNames> columns,
                          const RFIsOfNumbers& isOfNumbers) {
    std::vector<std::u16string> known, left;
    for (const RFColumnNames& names : columns)
        if (!names.empty())
            known.push_back(names.front());
    RFNameMapping mapping;
    // Two columns with equal first names would be kSeveral in the index, and the file would be
    // refused.
    if (std::ranges::equal(fields, known)) { // our own file, also where a select gives one name to two columns
        for (size_t column = 0; column < columns.size(); ++column)
            if (!columns[column].empty())
                mapping.columns.push_back(int(column));
        return mapping;
    }
    const std::vector<Match> matches = matchesOf(fields, columns, isOfNumbers);
    const auto refuse = [&](const std::u16string& why) {
        if (mapping.obstacle.empty())
            mapping.obstacle = why;
    };
    // A column takes the field that is called most like it, if there is one alone.
    for (size_t field = 0; field < fields.size(); ++field) {
        const Match& match = matches[field];
        // An exact match has only other exact ones as rivals, and looser fields give way to it.
        // Two loose ones of the same kind rule each other out: both become strangers, without an
        // obstacle.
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
    if (mapping.obstacle.empty())
        return mapping;
    mapping.obstacle += u". The file has: " + rfListOfNames(fields) + u". The report has: " + rfListOfNames(known);
    for (size_t column = 0; column < columns.size(); ++column)
        if (!columns[column].empty() && std::ranges::count(matches, int(column), &Match::column) == 0)
            left.push_back(columns[column].front());
    // If no column was fitted at all, this would repeat the list of the report.
    if (!left.empty() && left.size() < known.size())
        mapping.obstacle += u". No field fits: " + rfListOfNames(left);
    return mapping;
}
