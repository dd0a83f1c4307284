/*
 * Guesses the code page of a text by reading its words in several pages and comparing how badly
 * they come out. foreignWordsIn() gathers the words with bytes from 0x80 on; read() decodes them
 * in one page and adds up a cost from isOdd(), isAwkward() and the alphabets of the languages that
 * use the page. shrGuessCodePage() starts with the pages of the user's country, stops when the
 * usual one costs nothing, and otherwise takes the cheapest of them all. If a rival comes too
 * close, the guess also carries the first word in which the two differ, with both readings.
 */
#include "runtime/text/code_page_guess.h"

#include "platform/locale.h"
#include "runtime/text/characters.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <unicode/uchar.h>
#include <unicode/ulocdata.h>
#include <unicode/uset.h>

#include <algorithm>
#include <array>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

namespace {

// The code pages in which programs save texts of some languages: those of today, those of DOS, and old ones of Unix.
struct CodePages {
    // The same number twice means that there is nothing to choose between: shrGuessCodePage() then
    // neither guesses for users of that page nor tries it for others.
    int usual, ofDos;
    std::string_view languages;
    int ofUnix = 0; // where its letters are other ones
};
// The first entry also serves users whose language is in no list. Between foreign pages of equal
// cost the earlier one wins.
constexpr CodePages kCodePages[] = {{1252, 850, "da de en es fi fr it nb nl pt sv", 28605},
                                    {1250, 852, "cs hr hu pl ro sk sl bs sq", 28592},
                                    {1251, 866, "ru uk bg be kk mk sr"},
                                    {1253, 737, "el"},
                                    {1254, 857, "tr az"},
                                    {1257, 775, "et lt lv"},
                                    {1255, 862, "he"},
                                    {1256, 1256, "ar fa ur"},
                                    {932, 932, "ja"},
                                    {936, 936, "zh"},
                                    {950, 950, "zh-TW"},
                                    {949, 949, "ko"}};

std::vector<std::string> partsOf(std::string_view list) {
    std::vector<std::string> parts;
    // The blank goes away with the part before it; the last part has none, so min keeps the cut
    // inside the list.
    for (size_t end; !list.empty(); list.remove_prefix(std::min(end + 1, list.size()))) {
        end = std::min(list.find(' '), list.size());
        parts.emplace_back(list.substr(0, end));
    }
    return parts;
}

// The letters of a language's own words.
class Alphabet {
public:
    // The set is the object's own and is filled here, so the locale data can be closed at once.
    // Ignoring case brings in the capitals.
    explicit Alphabet(std::string ofLanguage)
        : language(std::move(ofLanguage)), m_letters(uset_openEmpty(), uset_close) {
        UErrorCode status = U_ZERO_ERROR;
        ULocaleData* const data = ulocdata_open(language.c_str(), &status);
        ulocdata_getExemplarSet(data, m_letters.get(), USET_CASE_INSENSITIVE, ULOCDATA_ES_STANDARD, &status);
        ulocdata_close(data);
    }
    bool has(char16_t letter) const {
        // Before Unicode the Romanian ones had a cedilla.
        constexpr std::u16string_view kOld = u"ŞşŢţ", kNew = u"ȘșȚț";
        const size_t old = kOld.find(letter);
        // The two lists go by position: "ş" has index 1 in kOld and is looked up as "ș", index 1
        // in kNew.
        return uset_contains(m_letters.get(), letter) ||
               (old != kOld.npos && uset_contains(m_letters.get(), kNew[old]));
    }

    std::string language;

private:
    std::unique_ptr<USet, void (*)(USet*)> m_letters;
};

bool isVowel(char16_t letter) {
    constexpr std::u16string_view kVowels =
        u"aeiouyàáâãäåæèéêëìíîïòóôõöøùúûüýÿāăąēėęěīįıōőœūůűųαεηιουωάέήίόύώаеёиоуыэюяіїє";
    return kVowels.find(ShrLower(letter)) != kVowels.npos;
}

constexpr char16_t kCopyright = u'\u00A9'; // in front of names: elsewhere it is a letter of another code page

bool isSmall(char16_t letter) {
    return u_islower(letter) && ShrUpper(letter) != letter; // "ß" stands among capitals, too
}

// Signs where only letters can stand, or letters that no word has together.
bool isOdd(std::u16string_view word) {
    constexpr std::u16string_view kInside = u"\u2019\u2013\u2014\u00AD\u00B7\u00A0",
                                  kBefore =
                                      u"\u201E\u201C\u201D\u00AB\u00BB\u2039\u203A\u2018\u201A\u2019\u00BF\u00A1"
                                      u"\u00A7\u20AC\u00A3\u00A5\u00A9\u00B0\u2013\u2014\u2026\u2022\u00B7\u00A0\u00AD",
                                  kBehind =
                                      u"\u201D\u201C\u2019\u2018\u00BB\u00AB\u203A\u2039\u2026\u2013\u2014\u2122\u00AE"
                                      u"\u00A9\u00B2\u00B3\u00B9\u00B0\u00B7\u00AD\u00A0\u00A7\u2020";
    constexpr char16_t kFirstSign = 0xA0, kFirstOfOtherScripts = 0x370, kAnyMoney = 0xA4;
    bool hasPlain = false, hasLatin = false, hasOthers = false;
    for (size_t i = 0; i < word.size(); ++i) {
        const char16_t c = word[i], before = i > 0 ? word[i - 1] : u'\0';
        const char16_t next = i + 1 < word.size() ? word[i + 1] : u'\0';
        // Control characters from 0x80 to 0x9F and accents without a letter are odd whatever
        // stands beside them.
        if (c == u'\uFFFD' || c == kAnyMoney || (c >= 0x80 && (c < kFirstSign || u_charType(c) == U_MODIFIER_SYMBOL)))
            return true;
        const bool isBehind = u_isalpha(before), isAhead = u_isalpha(next);
        if (!u_isalpha(c)) {
            // A sign between letters is also before one and behind one, so it has to be in all
            // three lists. A sign added to kInside alone would still be odd.
            const bool isInside = isBehind && isAhead;
            if ((isInside && kInside.find(c) == word.npos) || (isAhead && kBefore.find(c) == word.npos) ||
                (isBehind && kBehind.find(c) == word.npos) || (c == kCopyright && isSmall(next)))
                return true;
            continue;
        }
        hasPlain |= c < 0x80;
        (c < kFirstOfOtherScripts ? hasLatin : hasOthers) = true;
        const bool isCapital = u_isupper(c), isBehindCapital = u_isupper(before);
        // Capitals and small letters have to go together: "hÄr", "HÄr" and "HäR" are odd, "Här"
        // and "Ärger" are not. Plain letters are not tested for this.
        if (c >= 0x80 && (isCapital ? isSmall(before) || (isBehindCapital && isSmall(next))
                                    : isSmall(c) && isBehindCapital && u_isupper(next)))
            return true;
    }
    constexpr size_t kMostAccents = 4; // side by side, as in "żółć"
    // Latin letters beside those of another script, or five and more characters without a single
    // plain letter.
    return (hasLatin && hasOthers) || (word.size() > kMostAccents && !hasPlain && !hasOthers);
}

// A vowel between vowels, or a consonant between consonants; or a sign that mostly has a blank beside it.
bool isAwkward(std::u16string_view word) {
    constexpr std::u16string_view kLast = u"\u201D\u201C\u2013\u2014", kFirst = u"\u201E\u201C\u00AB";
    // A closing quotation mark behind a letter is fine when the same word starts with an opening
    // one.
    if (word.size() > 1 && u_isalpha(word[word.size() - 2]) && kLast.find(word.back()) != word.npos &&
        kFirst.find(word.front()) == word.npos)
        return true;
    if (word.size() > 1 && word.front() == kCopyright && u_isalpha(word[1]))
        return true;
    constexpr char16_t kFirstWithoutVowels = 0x590; // Hebrew and Arabic
    // The Danish "bøger" becomes "břger" in 1250: "ř" is no vowel, nor are "b" and "g", so it is
    // awkward. In 1252 "ø" is a vowel between consonants and passes.
    for (size_t i = 1; i + 1 < word.size(); ++i)
        if (word[i] >= 0x80 && word[i] < kFirstWithoutVowels && u_isalpha(word[i - 1]) && u_isalpha(word[i + 1]) &&
            (word[i] == u'\u00A0' || word[i] == u'\u00AD' ||
             (u_isalpha(word[i]) && isVowel(word[i]) == isVowel(word[i - 1]) &&
              isVowel(word[i]) == isVowel(word[i + 1]))))
            return true;
    return false;
}

struct Word {
    std::string_view bytes;
    int line;
};

// With foreign letters, each once.
std::vector<Word> foreignWordsIn(std::string_view bytes) {
    constexpr size_t kMost = 10'000;
    std::unordered_map<std::string_view, int> lines;
    std::vector<Word> words;
    const auto isForeign = [](char c) { return uint8_t(c) >= 0x80; };
    const auto isInWord = [&](char c) { return isForeign(c) || ShrIsLetter(uint8_t(c)); };
    int line = 1;
    for (size_t at = 0; at < bytes.size() && words.size() < kMost;) {
        size_t end = at;
        while (end < bytes.size() && isInWord(bytes[end]))
            ++end;
        const std::string_view word = bytes.substr(at, end - at);
        // A word that comes again keeps the line where it was first seen.
        if (std::ranges::any_of(word, isForeign) && lines.try_emplace(word, line).second)
            words.push_back({word, line});
        line += end < bytes.size() && bytes[end] == '\n';
        at = end + 1;
    }
    return words;
}

// How badly a text reads in a code page.
struct Reading {
    int codePage;
    // One for each word given, in the same order, odd ones too; shrGuessCodePage() compares
    // readings by index.
    std::vector<std::u16string> words;
    int cost;
};

Reading read(std::span<const Word> words, int codePage, const std::string& ownLanguage, std::string_view languages,
             int unlikely) {
    Reading reading{codePage, {}, 0};
    std::vector<Alphabet> alphabets;
    for (const std::string& language : partsOf(languages))
        alphabets.emplace_back(language);
    std::vector<int> foreign(alphabets.size()); // words that need another language
    int quotes = 0;                             // that are open
    for (const Word& word : words) {
        const std::u16string& text = reading.words.emplace_back(ShrMultiByteToWide(word.bytes, codePage));
        // An odd word costs 5 and is not tested further, so it tells nothing about quotes or
        // languages.
        if (isOdd(text)) {
            reading.cost += 5;
            continue;
        }
        reading.cost += isAwkward(text) ? 2 : 0;
        // Only the balance over the whole text counts, as the two marks of a pair mostly stand at
        // different words.
        quotes += int(std::ranges::count(text, u'«') - std::ranges::count(text, u'»'));
        std::vector<bool> fits;
        for (const Alphabet& alphabet : alphabets)
            fits.push_back(
                std::ranges::all_of(text, [&](char16_t c) { return c < 0x80 || !u_isalpha(c) || alphabet.has(c); }));
        const bool isKnown = std::ranges::count(fits, true) > 0;
        // For a language that it does not fit, a word costs 1 if another language of the page has
        // its letters, else 2.
        for (size_t i = 0; i < fits.size(); ++i)
            foreign[i] += fits[i] ? 0 : isKnown ? 1 : 2;
    }
    for (size_t i = 0; i < foreign.size(); ++i)
        foreign[i] += alphabets[i].language != ownLanguage;
    // The text is taken to be in the one language that costs least. For a German user, a word that
    // only French can spell makes 1 for "de" and 0 + 1 for "fr", so it adds 1 either way.
    reading.cost += unlikely + (quotes == 0 ? 0 : 2) + std::ranges::min(foreign);
    return reading;
}

std::string userLanguage() {
    const std::string country = cvUserLanguage();
    // These have a code page of their own. Elsewhere the region is cut off, so "de-AT" becomes
    // "de".
    for (const std::string_view traditional : {"zh-TW", "zh-HK", "zh-MO"})
        if (country == traditional)
            return "zh-TW";
    return country.substr(0, country.find('-'));
}

// Returns an entry of kCodePages itself, not a copy: shrGuessCodePage() tells the user's own entry
// from others by its address.
const CodePages& codePagesOfCountry() {
    const auto isOwn = [language = userLanguage()](const CodePages& pages) {
        return std::ranges::count(partsOf(pages.languages), language) > 0;
    };
    const CodePages* const own = std::ranges::find_if(kCodePages, isOwn);
    return own == std::end(kCodePages) ? kCodePages[0] : *own;
}

} // namespace

int shrCodePageOfCountry() {
    return codePagesOfCountry().usual;
}

ShrCodePageGuess shrGuessCodePage(std::string_view bytes) {
    const std::string language = userLanguage();
    const CodePages& own = codePagesOfCountry();
    const std::vector<Word> words = foreignWordsIn(bytes);
    // Without foreign letters, or with one page for both uses, there is nothing to compare.
    if (own.usual == own.ofDos || words.empty())
        return {own.usual};

    // Files of other countries are rarer than one's own, and those of DOS rarer than others.
    constexpr int kOfDos = 2, kOfUnix = 1, kForeign = 1;
    const std::string ownLanguages = std::string(own.languages) + ' ' + language; // also one that no list has
    std::vector<Reading> readings;
    const auto add = [&](const CodePages& pages, int unlikely) {
        const std::string_view languages = &pages == &own ? ownLanguages : pages.languages;
        readings.push_back(read(words, pages.usual, language, languages, unlikely));
        readings.push_back(read(words, pages.ofDos, language, languages, unlikely + kOfDos));
        if (pages.ofUnix != 0)
            readings.push_back(read(words, pages.ofUnix, language, languages, unlikely + kOfUnix));
    };
    // Has to be the first call, as readings[0] stands for the usual page of the user's country
    // from here on.
    add(own, 0);
    // No cost is below 0, so no other page could do better.
    if (readings[0].cost == 0)
        return {own.usual, true};
    for (const CodePages& pages : kCodePages)
        if (&pages != &own && pages.usual != pages.ofDos)
            add(pages, kForeign);

    // Of equal costs the first is taken, so the user's own pages win a tie. The reference holds
    // because no reading is added any more.
    const Reading& best = *std::ranges::min_element(readings, {}, &Reading::cost);
    const bool isForeign = std::ranges::count(std::array{own.usual, own.ofDos, own.ofUnix}, best.codePage) == 0;
    const Reading* other = nullptr;
    // A page that gives the same words is no rival, since choosing it would change none of them.
    for (const Reading& reading : readings)
        if (reading.words != best.words && (!other || reading.cost < other->cost))
            other = &reading;
    constexpr int kAbsurd = 20; // several words make no sense
    // A foreign page is believed only against a page that fails clearly. Five odd words cost 25
    // and are enough against a best cost of 4, as 25 > 24; four make 20 and are not.
    const bool isCertain = !isForeign || readings[0].cost > best.cost + kAbsurd;
    // In doubt the rival is the user's usual page, even if another page is cheaper. If both give
    // the same words, the doubt does not matter.
    if (!isCertain)
        other = readings[0].words == best.words ? nullptr : &readings[0];
    const std::array ownPages = {own.usual, own.ofDos, own.ofUnix};
    const bool isOtherForeign = other && std::ranges::count(ownPages, other->codePage) == 0;
    const int doubtful = best.codePage == own.usual && isOtherForeign ? 0 : 1; // a word of some neighbour is enough
    // If the usual page costs 3, a foreign rival at 4 is too far off and only one at 3 raises
    // doubt. A rival in the user's own DOS page raises it at 4, too, as 4 > 3 + 1 is false.
    if (!other || (isCertain && other->cost > best.cost + doubtful))
        return {best.codePage, true};
    // The rival differs in at least one word, so mismatch stops before the end, and its index also
    // finds the line in words.
    const size_t word = size_t(std::ranges::mismatch(best.words, other->words).in1 - best.words.begin());
    return {best.codePage, true, words[word].line, best.words[word], other->words[word], other->codePage};
}
